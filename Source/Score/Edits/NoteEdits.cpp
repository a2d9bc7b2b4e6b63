// Undoable edits of single notes and of rests.

#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/PitchSpelling.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/TieSides.h"
#include "Score/Edits/TiedStems.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/ArcSides.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

// Moves one note and lets the beam follow. A beam is held by the pitches at its two ends, so it
// must be shifted when its first or last stem gets another outermost note.
void MoveNote(CEditTransaction& transaction, CNoteChunk& note, int32_t position)
{
    const CStemChunk& stem = *note.GetStem();
    const bool down = stem.IsStemDown();
    // The outermost note towards the stem's end: the bottom one when the stem points down, else
    // the top one. It is looked up before and after the move, because the moved note may pass
    // another one of the chord.
    const auto noteAtStemEnd = [&] { return down ? stem.GetBottomNotePosition() : stem.GetTopNotePosition(); };
    const int32_t before = noteAtStemEnd();
    note.SetParamWithUndo(transaction, CNoteBaseChunk::PositionParam, position);
    const int32_t after = noteAtStemEnd();

    CBeamChunkData* beam = stem.GetBeam();
    // The beam stays if an inner note moved, or if the outermost note went to the other staff,
    // where a difference of positions is no distance.
    if (beam == nullptr || after == before || StaffFlagOf(after) != StaffFlagOf(before))
        return;
    // Two steps up, say from 4 to 6, raise the beam's end by twice HeightOfStep. A stem in the
    // middle of the beam shifts neither end.
    const int32_t rise = (after - before) * HeightOfStep;
    if (beam->GetFirstStem() == &stem)
        beam->SetStartPitchWithUndo(transaction, beam->GetStartPitch() + rise);
    if (beam->GetLastStem() == &stem)
        beam->SetEndPitchWithUndo(transaction, beam->GetEndPitch() + rise);
}

/// Returns the notes whose sound an accidental of these ones can change, in the order in which they are read.
std::vector<CNoteChunk*> CollectNotesAround(const std::vector<CNoteChunk*>& chain)
{
    std::vector<CMeasure*> measures;
    const auto add = [&](CMeasure& measure) {
        if (std::find(measures.begin(), measures.end(), &measure) == measures.end())
            measures.push_back(&measure);
    };
    // A note may be shown in another staff than its own, and accidentals count where it is read.
    // So the measure that shows it is taken, with the neighbours that have notes on it.
    for (const CNoteChunk* note : chain) {
        CMeasure& shownIn = *note->GetVerticalEvent()->GetMeasureForStaff(note->GetPosition());
        add(shownIn);
        ForEachNeighbourWithNotesOn(shownIn, add);
    }
    std::vector<CNoteChunk*> notes;
    for (const CMeasure* measure : measures) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            for (CNoteBaseChunk* note : event->CollectNotes()) {
                if (note->tag == tags::Note)
                    notes.push_back(static_cast<CNoteChunk*>(note));
            }
        }
    }
    // The measures were gathered one after another, so their events must be merged by time. The
    // stable sort keeps notes of equal time in the order in which they were collected.
    std::stable_sort(notes.begin(), notes.end(), [](const CNoteChunk* a, const CNoteChunk* b) {
        return a->GetVerticalEvent()->GetBarPositionKey() < b->GetVerticalEvent()->GetBarPositionKey();
    });
    return notes;
}

// The start is attached before the end. Nothing is checked here: callers make sure that both ends
// are free and that the first note comes earlier.
CLongChunkData* JoinNotes(CEditTransaction& transaction, RecordTag tag, CNoteBaseChunk& start, CNoteBaseChunk& end)
{
    CLongChunkData* spanner = CLongChunkData::CreateWithUndo(transaction, start.GetMeasure()->GetStaff(), tag);
    spanner->AssociateWithUndo(transaction, start);
    spanner->AssociateWithUndo(transaction, end);
    return spanner;
}

} // namespace

// All kinds of notes

void CNoteBaseChunk::SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value)
{
    transaction.Run<COpNoteParam>(*this, param, value);
}

void CNoteBaseChunk::SetVelocityWithUndo(CEditTransaction& transaction, int32_t value)
{
    SetParamWithUndo(transaction, VelocityParam, value);
}

void CNoteBaseChunk::SetRelativeVelocityWithUndo(CEditTransaction& transaction, int32_t played)
{
    // Rounded up, because playing rounds down. An acciaccatura is played louder by a quarter.
    if (stem != nullptr && stem->GetGraceKind() == CVerticalEventChunk::Acciaccatura)
        played = (played * 4 + 4) / 5;
    // The floor of 1 prevents a division by zero. Adding the divisor less one rounds up: a product
    // of 1000 with a dynamic of 90 gives 1089 / 90 = 12, where plain division would give 11.
    const int32_t dynamic = std::max(GetDynamicVelocity(), 1);
    SetVelocityWithUndo(transaction, (played * DefaultVelocity + dynamic - 1) / dynamic);
}

// Note heads

CNoteChunk& InsertNote(CEditTransaction& transaction, CStemChunk& stem, int32_t notePosition)
{
    // The id is reserved before the operation runs, since it is the means to find the new note in
    // the stem afterwards.
    const int32_t id = transaction.NextObjectId();
    transaction.Run<COpNoteIns>(NotePlace{ScoreIdPath::To(stem), id, notePosition});
    return static_cast<CNoteChunk&>(*stem.FindChild(id));
}

bool CNoteChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::EraseNotehead);
    // Links go first, while the note is still in its chord. The common level joins both steps.
    CutLinksWithUndo(transaction, {this});
    return transaction.Run<COpNoteDel>(*this);
}

bool CNoteChunk::DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item)
{
    // A hit on the accidental takes away just that, and the head stays.
    if (item.Has(HitItem::AccidentalArea)) {
        SetAccidentalWithUndo(transaction, NoAccidental);
        return true;
    }
    const EditLevel level(transaction, undo::EraseNotehead);
    // Pitches and ties are recorded while the note is still there, and both are put in order after
    // it has gone. The stem is asked for now for the same reason.
    const KeptPitches pitches(GetMeasure()->GetSystem());
    const TieSides ties(*GetStem());
    const bool isDeleted = DeleteWithUndo(transaction);
    ties.Renew(transaction);
    pitches.WriteAccidentals(transaction);
    return isDeleted;
}

void CNoteChunk::SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition, bool alone)
{
    // Tied notes are one sound, so the chain moves together unless the caller wants this note
    // alone. Those that already stand at the new position are skipped.
    for (CNoteChunk* note : alone ? std::vector{this} : CollectTiedChain()) {
        if (note->position != newPosition)
            MoveNote(transaction, *note, newPosition);
    }
}

void CNoteChunk::SetAccidentalWithUndo(CEditTransaction& transaction, uint8_t code)
{
    const EditLevel level(transaction, undo::InsertAccidental);
    SetParamWithUndo(transaction, AccidentalParam, code);
}

void CNoteChunk::SetAlterationWithUndo(CEditTransaction& transaction, int alteration)
{
    // An accidental is written just where the alteration isn't in force yet. If a sharp already
    // holds on this step, alteration 1 results in no accidental. The answer depends on the
    // position, so a note that also moves must do that first.
    const bool inForce = GetVerticalEvent()->GetAlterationAt(position, this) == alteration;
    const uint8_t code = inForce ? uint8_t{NoAccidental} : AccidentalOf(alteration);
    if (code != accidental)
        SetAccidentalWithUndo(transaction, code);
}

void CNoteChunk::SetHeadKindWithUndo(CEditTransaction& transaction, uint8_t kind)
{
    SetParamWithUndo(transaction, HeadKindParam, kind);
}

void CNoteChunk::ChangeStemWithUndo(CEditTransaction& transaction, CStemChunk& target)
{
    transaction.Run<COpNoteHeadChgStem>(*this, target);
}

void CNoteChunk::DragTo(const PaintItem& handle, int32_t, int32_t height, CEditTransaction& transaction)
{
    const int32_t from = position;
    const int32_t to = LimitNotePosition(height / HeightOfStep);
    if (handle.kind != HeadHandle || to == from)
        return;
    // Dragging one note of a selection transposes the whole selection by the same number of steps,
    // and this note isn't moved separately.
    if (IsSelected()) {
        // Zero within the same staff. Across staves only the direction counts: 1 when the new
        // position has the smaller value, else -1.
        const int staves = StaffFlagOf(to) == StaffFlagOf(from) ? 0 : to < from ? 1 : -1;
        return handle.GetStaffLine().TransposeSelectedWithUndo(transaction, StepOf(to) - StepOf(from), staves);
    }
    SetPositionWithUndo(transaction, to);
    // Stem, beam and slurs are adjusted in this order after the note has its new place, since they
    // take their shape from it.
    FollowAcrossMiddle(transaction, *GetStem(), StepOf(to) - StepOf(from));
    if (GetStem()->HasBeam())
        GetStem()->GetBeam()->FitToStems(transaction);
    GetStem()->ReplaceSlurs(transaction);
}

// Keys

void CNoteChunk::SpellFromMidiKey(CEditTransaction& transaction, int key, std::optional<SpelledPitch> name)
{
    const CMeasure& measure = *GetVerticalEvent()->GetMeasureForStaff(position);
    const CClefChunk& clef = GetVerticalEvent()->GetClefForStaff(position);
    if (clef.GetKind() == CClefChunk::Percussion) {
        // A key without a place in the drum set gives a negative position, and the note then stays
        // where it is. Otherwise it keeps its staff and takes just the step.
        const int32_t drum = measure.GetStaff().GetDrumSetMap().PositionForKey(measure.GetVisibleLineCount(), key);
        if (drum >= 0)
            SetPositionWithUndo(transaction, StaffFlagOf(position) + StepOf(drum));
        return;
    }
    if (clef.GetKind() == CClefChunk::Tablature)
        return;

    const CKeySignatureChunk* signature = measure.GetKeySignature().get();
    // A name that the caller gives wins. Without one the key signature decides the spelling, and a
    // missing signature counts as 0.
    const SpelledPitch spelled = name ? *name : SpellPitch(key, signature == nullptr ? 0 : signature->GetKeyValue());
    // The octave sign is taken off, because the position is the written one: a note in octave 6
    // under a shift of 1 is written in octave 5.
    const int32_t octave = spelled.octave - GetStem()->GetOctaveShift();
    // Position before alteration: whether an accidental is needed is judged at the step where the
    // note now stands.
    SetPositionWithUndo(transaction, StaffFlagOf(position) + clef.StepToPosition(spelled.step, octave));
    SetAlterationWithUndo(transaction, spelled.alteration);
}

// Gives the tied chain a new key while the notes around it go on sounding as before. Their
// alterations are noted first, then the chain is respelled, then those that would now differ are
// corrected.
void CNoteChunk::SetMidiKeyWithUndo(CEditTransaction& transaction, int key)
{
    const std::vector<CNoteChunk*> chain = CollectTiedChain();
    // A note that already has the key keeps its spelling and its accidentals, even superfluous
    // ones.
    if (GetMidiKey() == key)
        return;
    const auto isInForce = [](const CNoteChunk& note, int alteration) {
        return note.GetVerticalEvent()->GetAlterationAt(note.position, &note) == alteration;
    };
    // What a note nearby sounded like before the change, to be compared with the state afterwards.
    struct Neighbour
    {
        CNoteChunk* note;
        int alteration;
        bool needsAccidental; // One that only reminds the reader stays.
    };
    std::vector<Neighbour> neighbours;
    for (CNoteChunk* note : CollectNotesAround(chain)) {
        const int alteration = note->ComputeAlteration();
        // A note at the end of a tie is left out, as is the head of the chain, which gets its new
        // spelling below. An accidental is needed if the alteration wouldn't be in force without
        // it.
        if (note->GetIncomingTie() == nullptr && note != chain.front())
            neighbours.push_back({note, alteration, note->accidental != NoAccidental && !isInForce(*note, alteration)});
    }

    // Old accidentals go from the whole chain first, so that none of them remains on a tied note
    // once the first one carries the new spelling.
    for (CNoteChunk* note : chain) {
        if (note->accidental != NoAccidental)
            note->SetAccidentalWithUndo(transaction, NoAccidental);
    }
    chain.front()->SpellFromMidiKey(transaction, key);
    // If an F sharp moves away, a later F that relied on its sharp gets one of its own, and a
    // later F natural loses a natural that has become needless. The reading order matters, because
    // a correction can already serve the notes behind it.
    for (const auto& [note, alteration, needsAccidental] : neighbours) {
        if (note->ComputeAlteration() != alteration || (needsAccidental && isInForce(*note, alteration)))
            note->SetAlterationWithUndo(transaction, alteration);
    }
    // A neighbour on the same step of the chord may have got an accidental that now reaches this note too.
    if (GetMidiKey() != key)
        chain.front()->SpellFromMidiKey(transaction, key);
}

// Ties and glissandi

CTieChunkData* CNoteBaseChunk::CreateTieTo(CEditTransaction& transaction, CNoteBaseChunk& target, bool hidden,
                                           bool below)
{
    // The comparison is strict, so two notes at the same time can't be tied. A note has at most
    // one tie on either side, and a refusal comes before any edit.
    const bool runsForward = GetVerticalEvent()->GetBarPositionKey() < target.GetVerticalEvent()->GetBarPositionKey();
    if (outgoingTie != nullptr || target.incomingTie != nullptr || !runsForward)
        return nullptr;
    const EditLevel level(transaction, undo::InsertTie);
    auto* tie = static_cast<CTieChunkData*>(JoinNotes(transaction, tags::Tie, *this, target));
    if (hidden)
        tie->HideWithUndo(transaction, true);
    tie->ChangeProperty(transaction, CTieChunkData::Below, below);
    return tie;
}

void CTieChunkData::EraseWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteTie);
    // The measure is reached through the end note, so this comes before the deletion. A tie may
    // also lack its end note.
    if (endNote != nullptr)
        endNote->GetMeasure()->SetDoubtfulWithUndo(transaction, false);
    DeleteWithUndo(transaction);
}

bool CNoteChunk::TiesBelow() const
{
    // A single note in a measure that it doesn't share is judged by height: the fifth position,
    // counted from 0, and those under it get the tie below. Chords and shared measures need a look
    // at the other notes.
    const bool isAlone = GetStem()->GetNotes().size() == 1 && !SharesMeasure(*GetStem());
    return isAlone ? StepOf(position) <= StepOf(NotePositionAt(4)) : TieLiesBelow(*this);
}

CTieChunkData* CNoteChunk::TieToNext(CEditTransaction& transaction, CNoteChunk& target, bool hidden)
{
    return CreateTieTo(transaction, target, hidden, TiesBelow());
}

CTieChunkData* CNoteChunk::TieToNextWithUndo(CEditTransaction& transaction, bool hidden)
{
    CNoteChunk* target = FindTieTarget();
    return target == nullptr ? nullptr : TieToNext(transaction, *target, hidden);
}

// Unlike TieToNextWithUndo, this takes the side from the caller instead of deriving it from the
// chord.
CTieChunkData* CNoteChunk::TieToTargetWithUndo(CEditTransaction& transaction, bool hidden, bool below)
{
    CNoteChunk* target = FindTieTarget();
    return target == nullptr ? nullptr : CreateTieTo(transaction, *target, hidden, below);
}

CGlissChunkData* CNoteChunk::AddGlissando(CEditTransaction& transaction)
{
    CNoteChunk* target = FindGlissTarget();
    return target == nullptr ? nullptr : AddGlissandoTo(transaction, *target);
}

CGlissChunkData* CNoteChunk::AddGlissandoTo(CEditTransaction& transaction, CNoteChunk& target)
{
    // The conditions are those of a tie, and in addition both notes must belong to the same staff,
    // because the new line is created in the staff of the first.
    const bool runsForward = GetVerticalEvent()->GetBarPositionKey() < target.GetVerticalEvent()->GetBarPositionKey();
    if (outgoingGlissando != nullptr || target.incomingGlissando != nullptr || !runsForward ||
        &GetMeasure()->GetStaff() != &target.GetMeasure()->GetStaff())
        return nullptr;
    const EditLevel level(transaction, undo::InsertGlissando);
    return static_cast<CGlissChunkData*>(JoinNotes(transaction, tags::Glissando, *this, target));
}

// Rests

CRestChunk* InsertRest(CEditTransaction& transaction, CVerticalEventChunk& event, int voice, int32_t durationCode)
{
    const int32_t id = transaction.NextObjectId();
    // A negative voice asks for the first one that is free in this event. The id is reserved
    // beforehand, as for notes, to find the new rest.
    transaction.Run<COpStemIns>(
        StemPlace{ScoreIdPath::To(event), voice < 0 ? event.FirstFreeVoice() : voice, tags::Rest, durationCode, id});
    return static_cast<CRestChunk*>(event.FindChild(id));
}

void CRestChunk::SetRestPositionWithUndo(CEditTransaction& transaction, int32_t position)
{
    transaction.Run<COpRestBasePitch>(*this, position);
}

// The second number is ignored, so a rest moves by steps within its staff even when notes change
// theirs.
void CRestChunk::TransposeWithUndo(CEditTransaction& transaction, int32_t steps, int)
{
    SetRestPositionWithUndo(transaction, notePosition + steps);
}

void CRestChunk::DragTo(const PaintItem& handle, int32_t, int32_t height, CEditTransaction& transaction)
{
    // The division drops what is less than a full step, so the rest moves in whole steps.
    if (handle.kind == RestHandle)
        SetRestPositionWithUndo(transaction, height / HeightOfStep);
}

bool CRestChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::EraseRest);
    return transaction.Run<COpStemDel>(*this);
}

bool CRestChunk::DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item)
{
    // A hit on the marks above or below removes the fermata and leaves the rest in place. Any
    // other hit deletes the rest itself.
    if (!item.Has(HitItem::MarksAbove | HitItem::MarksBelow))
        return DeleteWithUndo(transaction);
    const EditLevel level(transaction, undo::DeleteArticulation);
    SetFermataWithUndo(transaction, 0);
    return true;
}

} // namespace vx
