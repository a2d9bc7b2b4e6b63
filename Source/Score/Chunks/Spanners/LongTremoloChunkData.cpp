/*
 * Keeps a tremolo between two stems and the links that run both ways between them. Each stem holds
 * a pointer back, so a stem pointer changes here together with SetTremoloData on that stem.
 * Loading takes two steps: ReadBody keeps the ids, and ResolveLinks later turns them into stems;
 * AfterLoad then drops a tremolo that lacks one. Voice and stem direction come from the first
 * stem, while hiding and marking depend on both.
 */
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Staff.h"

namespace vx {

CLongTremoloChunkData::~CLongTremoloChunkData()
{
    // Without this the stems would keep a pointer to a deleted object.
    for (CStemChunk* stem : {firstStem, secondStem}) {
        if (stem != nullptr)
            stem->SetTremoloData(nullptr);
    }
}

// Fills the first place if it is free, so a stem added after the first one was removed becomes the
// first again. With both places taken it would overwrite the second; AssociateChunk checks for a
// free one.
void CLongTremoloChunkData::AddStem(CStemChunk& stem)
{
    (firstStem == nullptr ? firstStem : secondStem) = &stem;
    stem.SetTremoloData(this);
}

// The stem must be one of the two, since any other would clear the second place. DeassociateChunk
// checks this before it calls.
void CLongTremoloChunkData::RemoveStem(CStemChunk& stem)
{
    (firstStem == &stem ? firstStem : secondStem) = nullptr;
    stem.SetTremoloData(nullptr);
}

bool CLongTremoloChunkData::AssociateChunk(CChunk& chunk)
{
    auto* stem = dynamic_cast<CStemChunk*>(&chunk);
    const bool fits = stem != nullptr && !stem->IsTremoloPart() && (firstStem == nullptr || secondStem == nullptr);
    if (fits)
        AddStem(*stem);
    return fits;
}

bool CLongTremoloChunkData::DeassociateChunk(CChunk& stem)
{
    const bool isOwn = &stem == firstStem || &stem == secondStem;
    if (isOwn)
        RemoveStem(static_cast<CStemChunk&>(stem));
    return isOwn;
}

bool CLongTremoloChunkData::IsStemDown() const { return firstStem != nullptr && firstStem->IsStemDown(); }

bool CLongTremoloChunkData::IsHidden() const
{
    return firstStem == nullptr || secondStem == nullptr || firstStem->IsHidden() || secondStem->IsHidden();
}

void CLongTremoloChunkData::SetProperty(int which, int32_t value)
{
    if (which == Strokes)
        strokes = static_cast<uint8_t>(value);
}

ScoreObjectList CLongTremoloChunkData::GetAnchors() const { return {firstStem, secondStem}; }

int CLongTremoloChunkData::GetVoice() const { return firstStem == nullptr ? AllVoices : firstStem->GetVoice(); }

bool CLongTremoloChunkData::UpdateMarked()
{
    marked = firstStem != nullptr && secondStem != nullptr && firstStem->IsMarked() && secondStem->IsMarked();
    return marked;
}

void CLongTremoloChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    const int32_t firstId = stream.Read<int32_t>();
    const int32_t secondId = stream.Read<int32_t>();
    SetLinks(ChunkIds, {firstId, secondId});
    strokes = stream.Read<uint8_t>();
}

void CLongTremoloChunkData::ResolveLinks(LoadedObjects& loaded)
{
    auto* first = loaded.Find<CStemChunk>(GetLinks(ChunkIds)[0]);
    auto* second = loaded.Find<CStemChunk>(GetLinks(ChunkIds)[1]);
    const bool isSound = first != nullptr && second != nullptr && first != second &&
                         first->GetTremoloData() == nullptr && second->GetTremoloData() == nullptr;
    // A record from undo is taken even with a stem missing. Any other that fails the checks leaves
    // both pointers as they were, null for a new object, and AfterLoad then removes it.
    if (!isSound && !loaded.IsFromUndo())
        return;
    firstStem = first;
    secondStem = second;
    for (CStemChunk* stem : {first, second}) {
        if (stem != nullptr)
            stem->SetTremoloData(this);
    }
}

void CLongTremoloChunkData::AfterLoad(ScoreObjectList& removed)
{
    if (firstStem != nullptr && secondStem != nullptr)
        return;
    removed.push_back(this);
    GetStaff()->RemoveLongChunkData(*this);
}

void CLongTremoloChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.Write<int32_t>(IdOf(firstStem));
    stream.Write<int32_t>(IdOf(secondStem));
    stream.Write<uint8_t>(strokes);
}

} // namespace vx
