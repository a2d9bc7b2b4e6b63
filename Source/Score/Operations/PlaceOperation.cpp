#include "Score/Operations/PlaceOperation.h"

#include "Framework/IO/EnfInStream.h"
#include "Score/Files/EnfReadContext.h"

namespace vx {

void ReadKeptRecords(LoadedObjects& loaded, const CEnfOutStream& kept, CScoreDocument& document)
{
    auto context = std::make_shared<EnfReadContext>();
    context->document = &document;
    CEnfInStream stream(kept, context);
    ReadChunkList(loaded, stream);
}

} // namespace vx
