/*
 * Merges recognised places and moves them to and from a stream, in which an unrecognised one takes
 * up only its page number.
 */
#include "Score/RecogRect.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

namespace vx {

void RecogRect::Unite(const RecogRect& other)
{
    if (!other.IsRecognized())
        return;
    if (IsRecognized())
        rect.UnionWith(other.rect);
    else
        *this = other;
}

void RecogRect::Read(CEnfInStream& stream)
{
    // Read and Write must agree on 16 bits here. The type is signed, so NoPage comes back as -1
    // and ends the record.
    page = stream.Read<int16_t>();
    if (!IsRecognized())
        return;
    rect.left = stream.Read<int32_t>();
    rect.right = stream.Read<int32_t>();
    rect.top = stream.Read<int32_t>();
    rect.bottom = stream.Read<int32_t>();
}

void RecogRect::Write(CEnfOutStream& stream) const
{
    stream.Write<int16_t>(page);
    if (!IsRecognized())
        return;
    stream.Write<int32_t>(rect.left);
    stream.Write<int32_t>(rect.right);
    stream.Write<int32_t>(rect.top);
    stream.Write<int32_t>(rect.bottom);
}

} // namespace vx
