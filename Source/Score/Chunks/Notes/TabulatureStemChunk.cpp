/*
 * Holds the notes of one tablature chord and passes selection, marks and highlights on to them.
 * The notes are owned here and kept in the order of their ids, not of their strings. AddNote and
 * RemoveNote keep the back pointer of the note and the layout in step. Loading takes two steps:
 * ReadBody keeps only the ids of the notes, and ResolveLinks later takes over the notes
 * themselves.
 */
#include "Score/Chunks/Notes/TabulatureStemChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace vx {

CTabulatureStemChunk::CTabulatureStemChunk(int32_t id, int32_t durationCode, int32_t dots)
    : CDurationChunk(tags::TabulatureStem, id, durationCode, dots)
{}

CTabulatureStemChunk::~CTabulatureStemChunk() = default;

CTabulatureNoteChunk& CTabulatureStemChunk::AddNote(std::unique_ptr<CTabulatureNoteChunk> note)
{
    // This refers to the note and not to its slot in the vector, so it stays valid when sorting
    // moves the pointers.
    CTabulatureNoteChunk& added = *notes.emplace_back(std::move(note));
    added.SetStem(this);
    SortNotes();
    Relayout();
    return added;
}

/// An undo brings a note back under its id, and so to its old place.
void CTabulatureStemChunk::SortNotes()
{
    std::stable_sort(notes.begin(), notes.end(), [](const auto& a, const auto& b) { return a->GetId() < b->GetId(); });
}

std::unique_ptr<CTabulatureNoteChunk> CTabulatureStemChunk::RemoveNote(CTabulatureNoteChunk& note)
{
    const auto found = std::find_if(notes.begin(), notes.end(), [&](const auto& own) { return own.get() == &note; });
    // A note of another stem is left untouched.
    if (found == notes.end())
        return nullptr;
    std::unique_ptr<CTabulatureNoteChunk> removed = std::move(*found);
    notes.erase(found);
    // The caller owns the note from here on, and it must not point back to a stem that no longer
    // holds it.
    removed->SetStem(nullptr);
    Relayout();
    return removed;
}

CNoteBaseChunk* CTabulatureStemChunk::GetFirstNote() const { return notes.empty() ? nullptr : notes.front().get(); }

CNoteBaseChunk* CTabulatureStemChunk::GetLastNote() const { return notes.empty() ? nullptr : notes.back().get(); }

CNoteBaseChunk* CTabulatureStemChunk::GetNextNote(const CNoteBaseChunk* after) const
{
    const CNoteBaseChunk* previous = nullptr;
    for (const auto& note : notes) {
        // The exchange compares the note before this one and then steps on. For notes A, B, C and
        // after = B, the third round finds B and returns C. Null matches in the first round and so
        // gives the first note; the last note, or one from elsewhere, gives null.
        if (std::exchange(previous, note.get()) == after)
            return note.get();
    }
    return nullptr;
}

CTabulatureNoteChunk* CTabulatureStemChunk::FindNoteOnString(int string) const
{
    const auto found =
        std::find_if(notes.begin(), notes.end(), [=](const auto& note) { return note->GetString() == string; });
    return found == notes.end() ? nullptr : found->get();
}

int CTabulatureStemChunk::GetLowestFret() const
{
    // Open strings don't count: frets 0, 3 and 5 give 3. A chord with no stopped string returns
    // the largest int, so callers must expect that value.
    int lowest = std::numeric_limits<int>::max();
    for (const auto& note : notes) {
        if (note->GetFret() != 0)
            lowest = std::min(lowest, note->GetFret());
    }
    return lowest;
}

int32_t CTabulatureStemChunk::GetBottomNotePosition() const
{
    const CMeasure* measure = GetMeasure();
    return measure != nullptr ? PositionOnOwnStaff + StepOf(measure->GetBottomLinePosition()) : NotePositionAt(0);
}

int32_t CTabulatureStemChunk::GetTopNotePosition() const
{
    const CMeasure* measure = GetMeasure();
    return GetBottomNotePosition() +
           2 * ((measure != nullptr ? measure->GetLineCount() : CMeasure::DefaultLineCount) - 1);
}

int32_t CTabulatureStemChunk::GetX(int32_t glyphUnit) const
{
    const CMeasure* measure = GetMeasure();
    if (measure == nullptr)
        return 0;
    // A negative unit, such as -1, stands for the line spacing of the measure's row.
    const int32_t unit = glyphUnit < 0 ? measure->GetRowLineSpacing() : glyphUnit;
    // A stem that points up stands half a unit further right than one that points down.
    return measure->XOfPosition(GetPosition()) + (IsStemDown() ? 0 : unit / 2);
}

void CTabulatureStemChunk::Select()
{
    selected = true;
    for (const auto& note : notes)
        note->Select();
}

void CTabulatureStemChunk::Deselect()
{
    selected = false;
    for (const auto& note : notes)
        note->Deselect();
}

void CTabulatureStemChunk::ClearHighlight()
{
    Unhighlight();
    for (const auto& note : notes)
        note->Unhighlight();
}

void CTabulatureStemChunk::SetMarked(bool on)
{
    marked = on;
    for (const auto& note : notes)
        note->SetMarked(on);
}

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
        // Ids for which no such note was loaded are skipped. The notes keep the order of the
        // stored ids, and nothing is laid out yet.
        if (auto note = loaded.Take<CTabulatureNoteChunk>(id, *this))
            notes.emplace_back(std::move(note))->SetStem(this);
    }
}

void CTabulatureStemChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CDurationChunk::WriteBody(stream, markedOnly);
    stream.WriteCount(notes.size());
    // The ids of all notes are written, whatever markedOnly says.
    for (const auto& note : notes)
        stream.Write<int32_t>(note->GetId());
    // This is the count of an array with no or one id, which is how ReadBody reads it back.
    stream.Write<uint16_t>(GetBeam() != nullptr);
    if (GetBeam() != nullptr)
        stream.Write<int32_t>(GetBeam()->GetId());
}

void CTabulatureStemChunk::WriteTrailer(CEnfOutStream& stream, bool markedOnly) const
{
    // The notes follow as chunks of their own; the body above has only their ids.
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
