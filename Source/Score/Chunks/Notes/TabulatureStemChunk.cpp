#include "Score/Chunks/Notes/TabulatureStemChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Files/LoadedObjects.h"

#include <algorithm>

namespace vx {

CTabulatureStemChunk::CTabulatureStemChunk(int32_t id, int32_t durationCode, int32_t dots)
    : CDurationChunk(tags::TabulatureStem, id, durationCode, dots)
{}

CTabulatureStemChunk::~CTabulatureStemChunk() = default;

CTabulatureNoteChunk& CTabulatureStemChunk::AddNote(std::unique_ptr<CTabulatureNoteChunk> note)
{
    note->SetStem(this);
    return *notes.emplace_back(std::move(note));
}

std::unique_ptr<CTabulatureNoteChunk> CTabulatureStemChunk::RemoveNote(CTabulatureNoteChunk& note)
{
    const auto found = std::find_if(notes.begin(), notes.end(), [&](const auto& own) { return own.get() == &note; });
    if (found == notes.end())
        return nullptr;
    std::unique_ptr<CTabulatureNoteChunk> removed = std::move(*found);
    notes.erase(found);
    removed->SetStem(nullptr);
    return removed;
}

CNoteBaseChunk* CTabulatureStemChunk::GetFirstNote() const { return notes.empty() ? nullptr : notes.front().get(); }

CNoteBaseChunk* CTabulatureStemChunk::GetLastNote() const { return notes.empty() ? nullptr : notes.back().get(); }

CChunk* CTabulatureStemChunk::FindChild(int32_t id) const
{
    const auto found = std::find_if(notes.begin(), notes.end(), [&](const auto& note) { return note->GetId() == id; });
    return found == notes.end() ? nullptr : found->get();
}

void CTabulatureStemChunk::ReadBody(CEnfInStream& stream)
{
    CDurationChunk::ReadBody(stream);
    SetLinks(NoteIds, stream.ReadIntArray());
    if (stream.GetVersion() >= 579)
        stream.ReadIntArray(); // its beam, which names its stems itself
}

void CTabulatureStemChunk::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(NoteIds)) {
        if (auto note = loaded.Take<CTabulatureNoteChunk>(id, *this))
            AddNote(std::move(note));
    }
}

void CTabulatureStemChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CDurationChunk::WriteBody(stream, markedOnly);
    stream.Write<uint16_t>(static_cast<uint16_t>(notes.size()));
    for (const auto& note : notes)
        stream.Write<int32_t>(note->GetId());
    stream.Write<uint16_t>(GetBeam() != nullptr);
    if (GetBeam() != nullptr)
        stream.Write<int32_t>(GetBeam()->GetId());
}

void CTabulatureStemChunk::WriteTrailer(CEnfOutStream& stream, bool markedOnly) const
{
    for (const auto& note : notes)
        note->Write(stream, markedOnly);
}

void CTabulatureStemChunk::CollectInto(ScoreObjectList& list)
{
    for (const auto& note : notes)
        note->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
