#include "Score/Chunks/Spanners/BeamChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Files/LoadedObjects.h"

#include <algorithm>

namespace vx {

CBeamChunkData::~CBeamChunkData()
{
    for (CDurationChunk* stem : stems)
        stem->SetBeam(nullptr);
}

void CBeamChunkData::AddStem(CDurationChunk& stem)
{
    if (stem.GetBeam() == this)
        return;
    if (stem.GetBeam() != nullptr)
        stem.GetBeam()->RemoveStem(stem);
    stem.SetBeam(this);
    stems.push_back(&stem);
}

void CBeamChunkData::RemoveStem(CDurationChunk& stem)
{
    stem.SetBeam(nullptr);
    stems.erase(std::remove(stems.begin(), stems.end(), &stem), stems.end());
}

void CBeamChunkData::SetPitches(int32_t start, int32_t end)
{
    startHeight = start;
    endHeight = end;
}

ScoreObjectList CBeamChunkData::GetAnchors() const { return ScoreObjectList(stems.begin(), stems.end()); }

int CBeamChunkData::GetVoice() const { return stems.empty() ? AllVoices : stems.front()->GetVoice(); }

bool CBeamChunkData::UpdateMarked()
{
    return marked = std::count_if(stems.begin(), stems.end(), [](auto* stem) { return stem->IsMarked(); }) >= 2;
}

void CBeamChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    SetLinks(ChunkIds, stream.ReadIntArray());
    startHeight = stream.Read<int32_t>();
    endHeight = stream.Read<int32_t>();
}

void CBeamChunkData::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(ChunkIds)) {
        CDurationChunk* stem = loaded.Find<CDurationChunk>(id);
        if (stem != nullptr && stem->HoldsNotes() && stem->GetBeam() == nullptr)
            AddStem(*stem);
    }
}

void CBeamChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<uint16_t>(static_cast<uint16_t>(stems.size()));
    for (const CDurationChunk* stem : stems)
        stream.Write<int32_t>(stem->GetId());
    stream.Write<int32_t>(startHeight);
    stream.Write<int32_t>(endHeight);
}

} // namespace vx
