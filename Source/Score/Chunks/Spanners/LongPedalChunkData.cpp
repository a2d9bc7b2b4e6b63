#include "Score/Chunks/Spanners/LongPedalChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Files/LoadedObjects.h"

#include <algorithm>

namespace vx {

CLongPedalChunkData::~CLongPedalChunkData()
{
    for (CLongChunkEnd* step : steps)
        step->SetData(nullptr);
}

void CLongPedalChunkData::AttachMarker(CLongChunkEnd& step)
{
    steps.push_back(&step);
    step.SetData(this);
}

void CLongPedalChunkData::DetachMarker(CLongChunkEnd& step)
{
    steps.erase(std::remove(steps.begin(), steps.end(), &step), steps.end());
    step.SetData(nullptr);
}

ScoreObjectList CLongPedalChunkData::GetAnchors() const { return ScoreObjectList(steps.begin(), steps.end()); }

void CLongPedalChunkData::SetMarked(bool on)
{
    marked = on;
    for (CLongChunkEnd* step : steps) {
        if (step->IsMarked() != on)
            step->SetMarked(on);
    }
}

bool CLongPedalChunkData::UpdateMarked()
{
    marked = false;
    if (selected && !steps.empty())
        SetMarked(true);
    return marked;
}

void CLongPedalChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    kind = stream.Read<uint16_t>();
    height = stream.Read<int32_t>();
    hookHeight = stream.Read<int32_t>();
    SetLinks(ChunkIds, stream.ReadIntArray());
}

void CLongPedalChunkData::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(ChunkIds)) {
        auto* step = loaded.Find<CLongPedalStepChunk>(id);
        if (step != nullptr && step->GetData() == nullptr)
            AttachMarker(*step);
    }
}

void CLongPedalChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<uint16_t>(static_cast<uint16_t>(kind));
    stream.Write<int32_t>(height);
    stream.Write<int32_t>(hookHeight);
    stream.Write<uint16_t>(static_cast<uint16_t>(steps.size()));
    for (const CLongChunkEnd* step : steps)
        stream.Write<int32_t>(step->GetId());
}

} // namespace vx
