/*
 * Links two notes by a tie and keeps the chain of ties that runs through them. Each tie points to
 * its notes and they point back, as outgoing tie on the first and incoming tie on the second, so
 * both sides must change together. The first note of a chain is found on demand and remembered in
 * the ties passed on the way; whatever changes a link must call ForgetFirstOfChain. Chains must
 * not close to a ring, as walks along them would not end. AssociateChunk and ResolveLinks test for
 * this before they link notes.
 */
#include "Score/Chunks/Spanners/TieChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

namespace vx {

/// Ties that all run forward cannot close to a ring.
static bool ComesBefore(const CNoteBaseChunk& first, const CNoteBaseChunk& second)
{
    const CVerticalEventChunk& a = *first.GetStem()->GetVerticalEvent();
    const CVerticalEventChunk& b = *second.GetStem()->GetVerticalEvent();
    // The order is by measure, then by position, then by place within the measure. A note does not
    // come before itself, so a tie from a note to itself fails too.
    if (a.GetMeasure()->GetIndex() != b.GetMeasure()->GetIndex())
        return a.GetMeasure()->GetIndex() < b.GetMeasure()->GetIndex();
    if (a.GetPosition() != b.GetPosition())
        return a.GetPosition() < b.GetPosition();
    return a.GetMeasure()->GetIndexOf(a) < b.GetMeasure()->GetIndexOf(b);
}

CTieChunkData::~CTieChunkData()
{
    // This has to come first: the later ties are reached through the end note, which loses its
    // link below.
    ForgetFirstOfChain();
    if (startNote != nullptr)
        startNote->SetOutgoingTie(nullptr);
    if (endNote != nullptr)
        endNote->SetIncomingTie(nullptr);
}

// Walks back to a tie that knows the answer or to one whose start note has no tie before it, then
// stores the result in each tie it passed. With notes 1 to 4 tied in a row and nothing remembered,
// asking the third tie stores note 1 in all three. The start note must be set.
const CNoteBaseChunk& CTieChunkData::GetFirstOfChain() const
{
    const CTieChunkData* earliest = this;
    while (earliest->firstOfChain == nullptr && earliest->startNote->GetPrevTiedNote() != nullptr)
        earliest = earliest->startNote->GetIncomingTie();
    if (earliest->firstOfChain == nullptr)
        earliest->firstOfChain = earliest->startNote;
    for (const CTieChunkData* tie = this; tie != earliest; tie = tie->startNote->GetIncomingTie())
        tie->firstOfChain = earliest->firstOfChain.load();
    return *firstOfChain;
}

/// The later ties of the chain forget it too, so this runs before the tie leaves a note and after it has taken one.
void CTieChunkData::ForgetFirstOfChain()
{
    CTieChunkData* tie = this;
    // A tie that remembers the first note implies that those before it do too, so the walk can
    // stop at the first later tie that remembers nothing. The tie itself does not end the walk: a
    // new one remembers nothing, yet the chain it now leads into may.
    do {
        tie->firstOfChain = nullptr;
        tie = tie->endNote == nullptr ? nullptr : tie->endNote->GetOutgoingTie();
    } while (tie != nullptr && tie->firstOfChain != nullptr);
}

// The start is filled before the end, and a tie that has both takes no more.
void CTieChunkData::AddNote(CNoteBaseChunk& note)
{
    if (startNote == nullptr) {
        startNote = &note;
        note.SetOutgoingTie(this);
    }
    else if (endNote == nullptr) {
        SetEndNote(note);
    }
    ForgetFirstOfChain();
}

void CTieChunkData::SetEndNote(CNoteBaseChunk& note)
{
    endNote = &note;
    note.SetIncomingTie(this);
    ForgetFirstOfChain();
}

void CTieChunkData::RemoveNote(CNoteBaseChunk& note)
{
    // Must run while the end note is still known, or the later ties would keep a first note that
    // is no longer theirs.
    ForgetFirstOfChain();
    if (startNote == &note) {
        startNote = nullptr;
        note.SetOutgoingTie(nullptr);
    }
    if (endNote == &note) {
        endNote = nullptr;
        note.SetIncomingTie(nullptr);
    }
}

/// Ties that lead back to their first note would never end.
static bool AreTied(const CNoteBaseChunk* from, const CNoteBaseChunk* to)
{
    // Counts a note as tied to itself, and gives false when there is no note to start from.
    while (from != nullptr && from != to)
        from = from->GetNextTiedNote();
    return from != nullptr;
}

bool CTieChunkData::AssociateChunk(CChunk& note)
{
    auto* head = dynamic_cast<CNoteBaseChunk*>(&note);
    const CNoteBaseChunk* other = startNote != nullptr ? startNote : endNote;
    // The note takes the place that is free, the start if both are. It is refused if it has
    // another tag than the other note, has a tie on that side already, or would close a ring: with
    // 1 tied to 2 and 2 to 3, a tie starting at 3 cannot end at 1.
    if (head == nullptr || (startNote != nullptr && endNote != nullptr) ||
        (other != nullptr && other->tag != head->tag) ||
        (startNote == nullptr ? head->GetOutgoingTie() : head->GetIncomingTie()) != nullptr ||
        (startNote == nullptr ? AreTied(endNote, head) : AreTied(head, startNote)))
        return false;
    AddNote(*head);
    return true;
}

bool CTieChunkData::DeassociateChunk(CChunk& note)
{
    if (&note != startNote && &note != endNote)
        return false;
    // The cast holds because the chunk was just found to be one of the two notes.
    RemoveNote(static_cast<CNoteBaseChunk&>(note));
    return true;
}

// Whatever is not tagged as a note is taken for a tablature note, so no other kind may get here.
static int32_t PositionOf(const CNoteBaseChunk& note)
{
    return note.tag == tags::Note ? static_cast<const CNoteChunk&>(note).GetPosition()
                                  : static_cast<const CTabulatureNoteChunk&>(note).GetPosition();
}

// Needs its start note; IsSamePitch tests both notes before it asks.
int32_t CTieChunkData::GetStartPosition() const { return PositionOf(*startNote); }

int32_t CTieChunkData::GetEndPosition() const { return PositionOf(*endNote); }

bool CTieChunkData::IsSamePitch() const
{
    return startNote != nullptr && endNote != nullptr && GetStartPosition() == GetEndPosition();
}

int32_t CTieChunkData::ArcHeight(int32_t staffSpace, int32_t length) const
{
    // The arc grows in steps with its length: at a staff space of 10, a length of 80 gives one
    // step, 81 gives two and 161 gives three.
    const int32_t height = length < staffSpace         ? 48
                           : length < 4 * staffSpace   ? HeightOfStep / 2
                           : length <= 8 * staffSpace  ? HeightOfStep
                           : length <= 16 * staffSpace ? 2 * HeightOfStep
                                                       : 3 * HeightOfStep;
    return below ? -height : height;
}

bool CTieChunkData::IsHidden() const
{
    // The last test also hides a tie whose start note does not lead on to its end note.
    return CArcChunkData::IsHidden() || startNote == nullptr || endNote == nullptr || startNote->IsHidden() ||
           endNote->IsHidden() || startNote->GetNextTiedNote() != endNote;
}

void CTieChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CArcChunkData::CopyAttributesWithUndo(transaction, source);
    ChangeProperty(transaction, Below, source.GetProperty(Below));
}

void CTieChunkData::SetProperty(int which, int32_t value)
{
    if (which == Below)
        below = value != 0;
}

ScoreObjectList CTieChunkData::GetAnchors() const { return {startNote, endNote}; }

int CTieChunkData::GetVoice() const { return startNote == nullptr ? AllVoices : startNote->GetVoice(); }

bool CTieChunkData::UpdateMarked()
{
    marked = IsComplete() && startNote->GetStem()->IsMarked() && endNote->GetStem()->IsMarked();
    return marked;
}

void CTieChunkData::ReadBody(CEnfInStream& stream)
{
    CArcChunkData::ReadBody(stream);
    const int32_t startId = stream.Read<int32_t>();
    const int32_t endId = stream.Read<int32_t>();
    SetLinks(ChunkIds, {startId, endId});
    below = stream.Read<bool>();
}

void CTieChunkData::ResolveLinks(LoadedObjects& loaded)
{
    auto* start = loaded.Find<CNoteBaseChunk>(GetLinks(ChunkIds)[0]);
    auto* end = loaded.Find<CNoteBaseChunk>(GetLinks(ChunkIds)[1]);
    // ComesBefore reads the stems of both notes, so the null tests have to stand before it.
    const bool isSound = start != nullptr && end != nullptr && start->GetOutgoingTie() == nullptr &&
                         end->GetIncomingTie() == nullptr && start->tag == end->tag && ComesBefore(*start, *end);
    // A tie from undo is restored even with one note missing, and each note that was found is
    // linked on its own. Any other that fails stays without notes, and AfterLoad takes it off the
    // staff.
    if (!isSound && !loaded.IsFromUndo())
        return;
    startNote = start;
    endNote = end;
    if (start != nullptr)
        start->SetOutgoingTie(this);
    if (end != nullptr)
        end->SetIncomingTie(this);
    ForgetFirstOfChain();
}

void CTieChunkData::AfterLoad(ScoreObjectList& removed)
{
    if (startNote != nullptr && endNote != nullptr)
        return;
    removed.push_back(this);
    GetStaff()->RemoveLongChunkData(*this);
}

// The ids are written start first, as ReadBody and ResolveLinks expect them.
void CTieChunkData::WriteBody(CEnfOutStream& stream) const
{
    CArcChunkData::WriteBody(stream);
    stream.Write<int32_t>(IdOf(startNote));
    stream.Write<int32_t>(IdOf(endNote));
    stream.Write<bool>(below);
}

} // namespace vx
