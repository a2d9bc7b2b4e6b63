/*
 * Stores the list as its count followed by the objects from head to tail; loading appends that
 * many in the same order.
 */
#include "Framework/Core/List.h"

#include "Framework/IO/Archive.h"

namespace vx {

void CObList::Serialize(CArchive& archive)
{
    if (archive.IsLoading()) {
        for (uint32_t count = archive.ReadCount(); count > 0; --count)
            Append(archive.ReadObject());
        return;
    }
    archive.WriteCount(static_cast<uint32_t>(GetCount()));
    for (const Node* node = GetHead(); node != nullptr; node = node->next)
        archive.WriteObject(node->data);
}

} // namespace vx
