// Undoable edits of a chord as a whole.

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/TiedStems.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceChange.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Measure.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>

namespace vx {

namespace {

/// Edits sort the stem's own list anew, so they walk a copy.
std::vector<CNoteChunk*> CopyNotes(const CStemChunk& stem)
{
    std::vector<CNoteChunk*> copy;
    for (const auto& note : stem.GetNotes())
        copy.push_back(note.get());
    return copy;
}

bool IsTiedFromSelection(const CNoteChunk& note)
{
    // Follows the ties back as far as needed, so a selected note counts even if unselected ones
    // lie between. The note itself is not asked.
    const CNoteChunk* earlier = note.GetPrevTiedNote();
    while (earlier != nullptr && !earlier->IsSelected())
        earlier = earlier->GetPrevTiedNote();
    return earlier != nullptr;
}

int32_t Transposed(int32_t notePosition, int32_t steps, int staves)
{
    const int32_t flag = StaffFlagOf(notePosition);
    // The staff is counted from the stem's own: -1 above, 0 own, 1 below. A note on the staff
    // above that moves by one staff comes to -1 + 1 = 0, its own staff. A note on the staff below
    // stays there when moved further down, as only the adjacent staves can be expressed.
    const int staff = staves + (flag == PositionOnStaffAbove ? -1 : flag == PositionOnStaffBelow ? 1 : 0);
    const int32_t newFlag = staff < 0 ? PositionOnStaffAbove : staff > 0 ? PositionOnStaffBelow : PositionOnOwnStaff;
    return newFlag + StepOf(notePosition) + steps;
}

/// Returns the beam of the neighbour in the voice when this stem may join it: grace notes keep to themselves.
CBeamChunkData* BeamOfNeighbour(const CStemChunk& stem, bool next)
{
    const CDurationChunk* neighbour = FindVoiceNeighbour(stem, stem.GetVoice(), next);
    // Only a chord suits, and both must be grace notes or neither. A suitable neighbour without a
    // beam gives null as well, for which JoinBeam makes a new one.
    const bool suits = neighbour != nullptr && neighbour->tag == tags::Stem &&
                       (neighbour->GetGraceKind() == 0) == (stem.GetGraceKind() == 0);
    return suits ? neighbour->GetBeam() : nullptr;
}

/// Puts the stem under a beam, or under a new one for null. A beam that it leaves behind empty goes.
CBeamChunkData& JoinBeam(CEditTransaction& transaction, CStemChunk& stem, CBeamChunkData* beam)
{
    if (beam == nullptr)
        beam = &CreateBeam(transaction, stem.GetMeasure()->GetStaff());
    CBeamChunkData* former = stem.GetBeam();
    // A stem that is already under this beam must not leave it first, or the beam could become
    // incomplete and be deleted while it is still needed.
    if (former == beam)
        return *beam;
    if (former != nullptr) {
        former->DeassociateWithUndo(transaction, stem);
        if (!former->IsComplete())
            former->DeleteWithUndo(transaction);
    }
    beam->AssociateWithUndo(transaction, stem);
    return *beam;
}

/// The number of a tuplet that stood where its stems ended goes with them to the other side, once all have turned.
void TakeTupletsAlong(CEditTransaction& transaction, const CStemChunk& turned)
{
    const bool isDown = turned.IsStemDown();
    for (CLongChunkData* spanner : turned.GetSpanners(tags::Tuplet)) {
        auto& tuplet = static_cast<CTupletChunkData&>(*spanner);
        const std::vector<CDurationChunk*>& covered = tuplet.GetCovered();
        // Called after each stem that turns, this takes effect only with the last one. While one
        // of three chords still points the other way, the bracket stays. Rests have no say, and a
        // bracket already on the right side is left alone.
        if (tuplet.IsBelow() != isDown && std::all_of(covered.begin(), covered.end(), [&](const CDurationChunk* chunk) {
                return !chunk->HoldsNotes() || chunk->IsStemDown() == isDown;
            }))
            tuplet.PlaceBracket(transaction, isDown);
    }
}

} // namespace

CStemChunk* GetOrInsertStem(CEditTransaction& transaction, CVerticalEventChunk& event, int voice, int32_t durationCode)
{
    // A voice out of range means any free one.
    if (voice < 0 || voice >= CVerticalEventChunk::VoiceCount)
        voice = event.FirstFreeVoice();
    // A rest gives way to the new stem. If a stem is already there, it is returned unchanged and
    // durationCode is not used.
    if (CDurationChunk* present = event.GetVoiceChunk(voice); present != nullptr && present->tag == tags::Rest)
        present->DeleteWithUndo(transaction);
    if (event.IsVoiceFree(voice)) {
        transaction.Run<COpStemIns>(
            StemPlace{ScoreIdPath::To(event), voice, tags::Stem, durationCode, transaction.NextObjectId()});
    }
    // Gives null when the voice holds something other than a stem.
    return dynamic_cast<CStemChunk*>(event.GetVoiceChunk(voice));
}

bool CStemChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::EraseNote);
    // Links to the chord and its parts are cut while they can still be collected. The deletion
    // comes last.
    ScoreObjectList contents;
    CollectInto(contents);
    CutLinksWithUndo(transaction, contents);
    return transaction.Run<COpStemDel>(*this);
}

bool CStemChunk::DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item)
{
    if (!item.Has(HitItem::MarksAbove | HitItem::MarksBelow)) {
        const EditLevel level(transaction, undo::EraseNote);
        // Later notes in the bar may depend on an accidental of this chord. Their pitches are
        // noted before the deletion, and accidentals are written afterwards where needed to keep
        // them.
        const KeptPitches pitches(GetMeasure()->GetSystem());
        const bool isDeleted = DeleteWithUndo(transaction);
        pitches.WriteAccidentals(transaction);
        return isDeleted;
    }
    const bool above = item.Has(HitItem::MarksAbove);
    const EditLevel level(transaction, undo::DeleteArticulation);
    // The sign of the fermata tells its side: negative is above, positive below. One on the other
    // side stays, as do the articulations there.
    if (above ? GetFermata() < 0 : GetFermata() > 0)
        SetFermataWithUndo(transaction, 0);
    ChangeStemArticulations(transaction, articulations->WithoutSide(above));
    return true;
}

// Length and direction

void CStemChunk::ChangeStemHeight(CEditTransaction& transaction, int32_t length)
{
    transaction.Run<COpStemHeight>(*this, length);
}

void CStemChunk::DragTo(const PaintItem& handle, int32_t, int32_t height, CEditTransaction& transaction)
{
    // The stem is measured from the nearest end of the chord. If the notes span heights 400 to
    // 800, a drag to 1000 gives a length of 200 and one to 300 gives -100. A drag to 600 ends
    // within the chord and changes nothing, which avoids a stem of length 0.
    const int32_t chordHeight = std::clamp(height, lowestNote * HeightOfStep, highestNote * HeightOfStep);
    if (handle.kind == EndHandle && height != chordHeight)
        ChangeStemHeight(transaction, height - chordHeight);
}

void CStemChunk::FlipStem(CEditTransaction& transaction, bool force)
{
    // With force only this stem is mirrored, even under a beam. Otherwise the beam turns as a
    // whole, and only for its first stem, so that a loop over all its stems turns it once and not
    // back again.
    if (force || !HasBeam())
        ChangeStemHeight(transaction, -stemLength);
    else if (IsBeamStart())
        GetBeam()->FlipWithUndo(transaction);
}

void CStemChunk::TurnToUsualSide(CEditTransaction& transaction)
{
    // Under a beam the first stem decides for all, so the others have nothing to do.
    if (GetDurationCode() < duration::Half || (HasBeam() && !IsBeamStart()))
        return;
    // Sums the distances of all notes from the middle line, over the whole beam if there is one.
    // Notes 3 steps above and 1 below give 2, so the stem points down, and so does a sum of 0. A
    // single chord with a note on another staff leaves everything as it is.
    int64_t aboveMiddle = 0;
    for (const CDurationChunk* chord : HasBeam() ? GetBeam()->GetStems() : std::vector<CDurationChunk*>{this}) {
        if (!chord->IsAllOnOwnStaff())
            return;
        for (const auto& note : static_cast<const CStemChunk*>(chord)->GetNotes())
            aboveMiddle += StepOf(note->GetPosition()) - StepOf(NotePositionAt(4));
    }
    const bool isDown = GetGraceKind() == 0 && aboveMiddle >= 0; // Those of small notes go up.
    if (isDown == IsStemDown())
        return;
    FlipStem(transaction);
    // Comes after the turn, since it reads the new directions of the stems.
    TakeTupletsAlong(transaction, *this);
}

void CStemChunk::FollowNoteAcrossMiddle(CEditTransaction& transaction, int32_t oldPosition, int32_t newPosition)
{
    // On the middle line it may have pointed either way.
    const bool formerSide = oldPosition == NotePositionAt(4) ? IsStemDown() : CallsForStemDown(oldPosition);
    // The stem turns only when the note changes the side it calls for, not whenever it differs
    // from the usual one. A stem that was set against the rule keeps its direction while the note
    // stays on one side.
    if (CallsForStemDown(newPosition) != formerSide)
        FlipStem(transaction);
}

// Notes

void CStemChunk::TransposeWithUndo(CEditTransaction& transaction, int32_t steps, int staves)
{
    // The sum of the steps of the notes that moved. In a chord of three with one tied from the
    // selection, 2 steps give 4. FollowAcrossMiddle needs it together with the new positions, so
    // it is called after the loop.
    int32_t risen = 0;
    for (CNoteChunk* note : CopyNotes(*this)) {
        if (IsTiedFromSelection(*note)) // It has moved with that note.
            continue;
        note->SetPositionWithUndo(transaction, Transposed(note->GetPosition(), steps, staves));
        risen += steps;
    }
    FollowAcrossMiddle(transaction, *this, risen);
    // Last, because the side of a slur depends on the directions that the stems have by now.
    ReplaceSlurs(transaction);
}

void CStemChunk::SplitChord(CEditTransaction& transaction) { SplitChordsWithUndo(transaction, {this}); }

void CStemChunk::SetHeadKindOfMatching(CEditTransaction& transaction, const CNoteChunk* model, uint8_t kind)
{
    // The head kind is not compared, so the model may be changed itself without ending the matches
    // for notes that come later.
    const auto matches = [&](const CNoteChunk& note) {
        const CStemChunk& other = *model->GetStem();
        return other.GetDurationCode() == GetDurationCode() && other.GetDots() == GetDots() &&
               other.HasBeam() == HasBeam() && model->GetPosition() == note.GetPosition() &&
               model->GetAccidental() == note.GetAccidental() && model->GetMidiKey() == note.GetMidiKey();
    };
    for (CNoteChunk* note : CopyNotes(*this)) {
        // Without a model every note is changed. The test for null has to stand first, as matches
        // reads the model.
        if (model == nullptr || matches(*note))
            note->SetHeadKindWithUndo(transaction, kind);
    }
}

// Articulations

void CStemChunk::ChangeStemArticulations(CEditTransaction& transaction, const StemArticulations& marks)
{
    transaction.Run<COpStemArticulationChg>(*this, marks);
}

void CStemChunk::ApplyArticulationCommand(CEditTransaction& transaction, ArticulationKind kind, bool above)
{
    const EditLevel level(transaction, undo::ChangeArticulation);
    ChangeStemArticulations(transaction, articulations->With(kind, above));
}

// Beams

void CStemChunk::JoinBeamNext(CEditTransaction& transaction)
{
    CBeamChunkData& joined = JoinBeam(transaction, *this, BeamOfNeighbour(*this, true));
    // The stem may have come under a beam that also covers chords before it. The split leaves it
    // joined only to what follows, and the beam is fitted to what remains. JoinBeamPrevious
    // mirrors this with a split after the stem.
    joined.SplitBeforeWithUndo(transaction, *this);
    joined.FitToStems(transaction);
}

void CStemChunk::JoinBeamPrevious(CEditTransaction& transaction)
{
    CBeamChunkData& joined = JoinBeam(transaction, *this, BeamOfNeighbour(*this, false));
    joined.SplitAfterWithUndo(transaction, *this);
    joined.FitToStems(transaction);
}

void CStemChunk::JoinBeamBoth(CEditTransaction& transaction)
{
    CBeamChunkData* previous = BeamOfNeighbour(*this, false);
    CBeamChunkData* next = BeamOfNeighbour(*this, true);
    // Both beams become one before the stem joins, and previous is the one that is used from then
    // on. With a beam on one side only, the stem joins that one. With none it gets a new one.
    if (previous != nullptr && next != nullptr)
        previous->MergeWithUndo(transaction, *next);
    JoinBeam(transaction, *this, previous != nullptr ? previous : next).FitToStems(transaction);
}

void CStemChunk::ToggleHalfBeamDirection(CEditTransaction& transaction)
{
    SetParamWithUndo(transaction, HookDirection, HooksForward() ? 0 : 1);
}

// Ties and slurs

void CStemChunk::TieAllNotes(CEditTransaction& transaction, bool flip)
{
    const EditLevel level(transaction, undo::InsertMultipleTie);
    for (CNoteChunk* note : CopyNotes(*this)) {
        // Notes that cannot be tied are skipped, and a tie that did not come about is null. To
        // flip means to take the side opposite to the one the new tie was given, not a fixed side.
        CTieChunkData* tie = note->CanTie() ? note->TieToNextWithUndo(transaction, false) : nullptr;
        if (tie != nullptr && flip)
            tie->ChangeProperty(transaction, CTieChunkData::Below, !tie->IsBelow());
    }
}

void CStemChunk::DeleteTies(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteMultipleTie);
    // A tied note can owe its accidental to the note before the barline or earlier in the bar. The
    // pitches are noted while the ties still exist, and the accidentals are written when they are
    // gone.
    const KeptPitches pitches(GetMeasure()->GetSystem());
    for (const CNoteChunk* note : CopyNotes(*this)) {
        if (note->GetOutgoingTie() != nullptr)
            note->GetOutgoingTie()->EraseWithUndo(transaction);
    }
    pitches.WriteAccidentals(transaction);
}

void CStemChunk::RelinkTies(CEditTransaction& transaction)
{
    const auto relink = [&](CTieChunkData* tie) {
        if (tie == nullptr || !tie->IsComplete())
            return;
        // The start is taken from the tie, because an incoming tie starts at a note of another
        // chord.
        auto& start = static_cast<CNoteChunk&>(*tie->GetStartNote());
        const CNoteBaseChunk& end = *tie->GetEndNote();
        const CDurationChunk* next = FindVoiceNeighbour(*start.GetStem(), start.GetVoice(), true);
        const int64_t endPlace = end.GetVerticalEvent()->GetBarPositionKey();
        // A tie must lead to the next thing in its voice. If it runs from the first beat to the
        // third and a chord now stands on the second, it skips that one and is made anew. At the
        // end of the voice nothing can be skipped.
        const bool skipsNothing = next == nullptr || next->GetVerticalEvent()->GetBarPositionKey() >= endPlace;
        if (tie->IsSamePitch() && start.GetVerticalEvent()->GetBarPositionKey() < endPlace && skipsNothing)
            return;
        // Both values are read before the tie is deleted and are given to its successor. The
        // qualified call asks the base class and passes over an override in the tie's own class.
        const bool hidden = tie->CLongChunkData::IsHidden();
        const bool below = tie->IsBelow();
        tie->DeleteWithUndo(transaction);
        start.TieToTargetWithUndo(transaction, hidden, below);
    };
    // Both ends are checked, as a chord that has moved may have broken the tie that leads to it as
    // well as the one that leaves it.
    for (const CNoteChunk* note : CopyNotes(*this)) {
        relink(note->GetIncomingTie());
        relink(note->GetOutgoingTie());
    }
}

void CStemChunk::ReplaceSlurs(CEditTransaction& transaction)
{
    // Over stems in both directions it lies above, or it would cut through those that point down.
    const auto pointsDown = [](const CDurationChunk* stem) { return stem->IsStemDown(); };
    // Among several voices its side tells whose it is.
    const auto hasNeighbours = [](const CDurationChunk* stem) {
        return ShowsSeveralVoices(*stem->GetMeasure()) || HasGuests(*stem->GetMeasure());
    };
    for (CLongChunkData* spanner : GetSpanners(tags::Slur)) {
        auto& slur = static_cast<CSlurChunkData&>(*spanner);
        const std::vector<CDurationChunk*>& stems = slur.GetCovered();
        // One covered stem in a bar with several voices or guests is enough to keep the side.
        const bool keepsSide = std::any_of(stems.begin(), stems.end(), hasNeighbours);
        // True means below, which needs all stems to point up, this one included. Stems that go
        // up, up and down give false, so the slur lies above.
        const bool usual = !IsStemDown() && std::none_of(stems.begin(), stems.end(), pointsDown);
        // The slur is placed even when it keeps its side, as its notes may have moved.
        slur.PlaceSlur(transaction, keepsSide ? slur.IsBelow() : usual);
    }
}

} // namespace vx
