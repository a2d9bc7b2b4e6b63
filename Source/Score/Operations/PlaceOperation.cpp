/*
 * Reads kept records back into objects, through a context that names the document they belong to.
 */
#include "Score/Operations/PlaceOperation.h"

#include "Score/Files/EnfReadContext.h"

namespace vx {

static std::shared_ptr<EnfReadContext> MakeContext(CScoreDocument& document)
{
    auto context = std::make_shared<EnfReadContext>();
    context->document = &document;
    return context;
}

KeptRecordsReader::KeptRecordsReader(const CEnfOutStream& kept, CScoreDocument& document)
    : stream(kept, MakeContext(document))
{}

// Reads only the records from begin to end, so a part of the stream can be read by itself.
void KeptRecordsReader::Read(LoadedObjects& loaded, size_t begin, size_t end)
{
    stream.SetPosition(begin);
    ReadChunkList(loaded, stream, end);
}

} // namespace vx
