/*
 * Keeps a marker and its spanner in step: a marker that is destroyed detaches itself, marking it
 * marks the spanner, and its voice is whatever the spanner answers. Each method also copes with a
 * marker that has no spanner.
 */
#include "Score/Chunks/Spanners/LongChunkEnd.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Spanners/LongChunkData.h"

namespace vx {

CLongChunkEnd::~CLongChunkEnd()
{
    if (data != nullptr)
        data->DetachMarker(*this);
}

bool CLongChunkEnd::IsStartMarker() const { return data != nullptr && data->GetStartMarker() == this; }

bool CLongChunkEnd::IsEndMarker() const { return data != nullptr && data->GetEndMarker() == this; }

int CLongChunkEnd::GetVoice() const { return data == nullptr ? -1 : data->GetVoice(); }

void CLongChunkEnd::SetMarked(bool on)
{
    marked = on;
    // The comparison ends the mutual calls, since a spanner marks its markers in turn.
    if (data != nullptr && data->IsMarked() != on)
        data->SetMarked(on);
}

void CLongChunkEnd::ReadBody(CEnfInStream& stream)
{
    CMeasureChunk::ReadBody(stream);
    stream.Read<int32_t>(); // the spanner, which names its markers itself
}

void CLongChunkEnd::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(data == nullptr ? 0 : data->GetId());
}

} // namespace vx
