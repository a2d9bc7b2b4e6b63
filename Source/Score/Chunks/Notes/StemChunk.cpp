#include "Score/Chunks/Notes/StemChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

constexpr int32_t NewStemLength = 7 * HeightOfStep;

CStemChunk::CStemChunk(int32_t id, int32_t durationCode, int32_t dots)
    : CDurationChunk(tags::Stem, id, durationCode, dots), stemLength(durationCode < duration::Half ? 0 : NewStemLength)
{}

CStemChunk::~CStemChunk()
{
    if (tremolo != nullptr)
        tremolo->RemoveStem(*this);
}

CNoteChunk& CStemChunk::AddNote(std::unique_ptr<CNoteChunk> note)
{
    note->SetStem(this);
    const auto above = std::upper_bound(notes.begin(), notes.end(), note, [](const auto& a, const auto& b) {
        return a->GetPosition() < b->GetPosition();
    });
    return **notes.insert(above, std::move(note));
}

std::unique_ptr<CNoteChunk> CStemChunk::RemoveNote(CNoteChunk& note)
{
    const auto found = std::find_if(notes.begin(), notes.end(), [&](const auto& own) { return own.get() == &note; });
    if (found == notes.end())
        return nullptr;
    std::unique_ptr<CNoteChunk> removed = std::move(*found);
    notes.erase(found);
    removed->SetStem(nullptr);
    return removed;
}

CNoteBaseChunk* CStemChunk::GetFirstNote() const { return notes.empty() ? nullptr : notes.front().get(); }

CNoteBaseChunk* CStemChunk::GetLastNote() const { return notes.empty() ? nullptr : notes.back().get(); }

CChunk* CStemChunk::FindChild(int32_t id) const
{
    const auto found = std::find_if(notes.begin(), notes.end(), [&](const auto& note) { return note->GetId() == id; });
    return found == notes.end() ? nullptr : found->get();
}

void CStemChunk::Select()
{
    selected = true;
    for (const auto& note : notes)
        note->Select();
}

void CStemChunk::Deselect()
{
    selected = false;
    for (const auto& note : notes)
        note->Deselect();
}

void CStemChunk::SetMarked(bool on)
{
    marked = on;
    for (const auto& note : notes)
        note->SetMarked(on);
}

void CStemChunk::ReadBody(CEnfInStream& stream)
{
    CDurationChunk::ReadBody(stream);
    articulations.Read(stream);
    stemLength = stream.Read<int32_t>();
    if (stream.GetVersion() >= 519)
        hookDirection = stream.Read<uint8_t>();
    SetLinks(NoteIds, stream.ReadIntArray());
    stream.ReadIntArray(); // its beam and its tremolo, which name their stems themselves
}

void CStemChunk::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(NoteIds)) {
        if (auto note = loaded.Take<CNoteChunk>(id, *this))
            AddNote(std::move(note));
    }
}

void CStemChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CDurationChunk::WriteBody(stream, markedOnly);
    articulations.Write(stream);
    stream.Write<int32_t>(stemLength);
    stream.Write<uint8_t>(hookDirection);
    stream.Write<uint16_t>(static_cast<uint16_t>(notes.size()));
    for (const auto& note : notes)
        stream.Write<int32_t>(note->GetId());
    stream.Write<uint16_t>((GetBeam() != nullptr) + (tremolo != nullptr));
    if (GetBeam() != nullptr)
        stream.Write<int32_t>(GetBeam()->GetId());
    if (tremolo != nullptr)
        stream.Write<int32_t>(tremolo->GetId());
}

void CStemChunk::WriteTrailer(CEnfOutStream& stream, bool markedOnly) const
{
    for (const auto& note : notes)
        note->Write(stream, markedOnly);
}

void CStemChunk::CollectInto(ScoreObjectList& list)
{
    for (const auto& note : notes)
        note->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
