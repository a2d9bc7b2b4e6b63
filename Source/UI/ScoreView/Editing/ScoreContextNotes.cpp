// Notes and rests that the user puts in, changes and takes out.

#include "Framework/Threads/GuiTasks.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>

namespace vx {

namespace {

// The boundary itself counts as high: a note exactly at NotePositionAt(4) gets its stem downwards,
// and one below it upwards.
bool CallsForStemDown(int32_t notePosition) { return notePosition >= NotePositionAt(4); }

/// Gives it the usual length, or half of that for a grace note. Values without a stem get none.
void ResetStem(CEditTransaction& transaction, CStemChunk& stem, bool down)
{
    // The sign of the height holds the direction, negative being down. The usual length is read at
    // this moment, so the value and the grace state must be set before the stem is reset.
    stem.ChangeStemHeight(transaction, down ? -stem.GetUsualLength() : stem.GetUsualLength());
}

void LeaveBeam(CEditTransaction& transaction, CStemChunk& stem)
{
    // No beam, nothing to leave: callers need not ask first.
    CBeamChunkData* beam = stem.GetBeam();
    if (beam == nullptr)
        return;
    beam->DeassociateWithUndo(transaction, stem);
    // Validity is asked after the stem has left. What remains is either fitted anew to its stems
    // or, when it no longer makes a beam, taken out within the same transaction.
    if (beam->IsValid())
        beam->FitToStems(transaction);
    else
        beam->DeleteWithUndo(transaction);
}

/// The buttons for the two ends of a beam take turns, so that pairs of notes are entered without choosing anew.
void BeamAsPaletteSays(CEditTransaction& transaction, CStemChunk& stem, PaletteManager& palette)
{
    // The branches must exclude one another. Joining to the left selects the right button at once,
    // and a separate test after it would find that button active and join the same stem a second
    // time.
    if (palette.IsActive(commands::PaletteBeamLeft)) {
        stem.JoinBeamPrevious(transaction);
        palette.SelectCommand(commands::PaletteBeamRight);
    }
    else if (palette.IsActive(commands::PaletteBeamRight)) {
        stem.JoinBeamNext(transaction);
        palette.SelectCommand(commands::PaletteBeamLeft);
    }
    else if (palette.IsActive(commands::PaletteBeamMiddle)) {
        stem.JoinBeamBoth(transaction);
    }
}

} // namespace

// What follows each edit

void ScoreContext::AutoSpace(CSystem& bar)
{
    if (palette.HasMode(editmode::AutoSpacing))
        bar.Respace(transaction);
}

void ScoreContext::AutoBeamAndSpace(CMeasure& measure)
{
    // An active beam symbol in the palette holds automatic beaming back, since Rebeam would
    // otherwise decide again over what BeamAsPaletteSays has just joined.
    const bool beamsByHand = FindActive(palette, symbols::Beams) != 0;
    if (palette.HasMode(editmode::AutoBeaming) && !beamsByHand)
        measure.Rebeam(transaction);
    // Spacing comes after beaming and has a mode of its own, so it can run even where the beams
    // are left alone.
    AutoSpace(measure.GetSystem());
}

// Putting in

void ScoreContext::AddNoteHead(CStemChunk& stem, int32_t position)
{
    // A chord holds one head per position; a second one at the same place is ignored and leaves no
    // undo step.
    if (stem.FindNoteAt(position) != nullptr)
        return;
    const EditLevel step(transaction, undo::AddNotehead);
    CNoteChunk& note = InsertNote(transaction, stem, position);
    // The new head is already in the chord here, so it is compared with outer positions that
    // include it. A head between the outer ones leaves them as they were, and the beam needs no
    // new fit.
    if (stem.HasBeam() && (position == stem.GetTopNotePosition() || position == stem.GetBottomNotePosition()))
        stem.GetBeam()->FitToStems(transaction);
    // Kind 0 means that the palette asks for no special head, and the note keeps the one it was
    // inserted with.
    if (const uint8_t kind = GetActiveHeadKind(palette); kind != 0)
        note.SetHeadKindWithUndo(transaction, kind);
    AutoSpace(stem.GetMeasure()->GetSystem());
    PlayPreview(note);
}

// Room is made first, then the stem is found or inserted, and the head goes in through
// AddNoteHead. Direction, voice, beam and spacing follow in that order, since each relies on what
// was set before it. The nested edit level of AddNoteHead lies inside the one opened here.
void ScoreContext::InsertNoteInEvent(CVerticalEventChunk& event, NoteValue value, int32_t position, bool reverseStem)
{
    const EditLevel step(transaction, undo::InsertStem);
    const int voice =
        MakeRoomFor(transaction, event, {DurationLength(value.code, value.dots), position, !IsHiddenMode()});
    // A negative voice means that no room was found for the value, and nothing is put in.
    if (voice < 0)
        return;
    // The voice may already have a stem, and then the note joins that chord.
    CStemChunk& stem = *GetOrInsertStem(transaction, event, voice, value.code);
    stem.HideWithUndo(transaction, IsHiddenMode());
    AddNoteHead(stem, position);
    stem.ChangeDots(transaction, value.dots, false);

    // Two reversals cancel each other. A high note calls for down: with reverseStem alone this is
    // true != true, so the stem goes up; with StemsReversed active as well it is true != false,
    // and it goes down again.
    const bool down = CallsForStemDown(position) != (reverseStem != palette.HasMode(editmode::StemsReversed));
    ResetStem(transaction, stem, down);
    // One number holds both voice and direction: voice 1 is stored as 1 with the stem down and as
    // 1 + VoiceCount with the stem up.
    stem.SetLayoutParamWithUndo(transaction, voice + (down ? 0 : CVerticalEventChunk::VoiceCount));
    event.GetMeasure()->UpdateVoices(transaction);
    BeamAsPaletteSays(transaction, stem, palette);
    AutoBeamAndSpace(*event.GetMeasure());
}

void ScoreContext::InsertRestInEvent(CVerticalEventChunk& event, NoteValue value, int32_t position, int tablatureVoice)
{
    CMeasure& measure = *event.GetMeasure();
    const bool onTablature = measure.GetStaff().IsTablature();
    const EditLevel step(transaction, undo::InsertRestAgain);
    const NewChord added = {DurationLength(value.code, value.dots), position, !IsHiddenMode()};
    // A tablature takes the voice that the caller names and makes no room. That is why the voice
    // must still be free below, or the rest is not put in.
    const int voice = onTablature ? tablatureVoice : MakeRoomFor(transaction, event, added);
    if (voice < 0 || !event.IsVoiceFree(voice))
        return;
    CRestChunk& rest = *InsertRest(transaction, event, voice, value.code);
    rest.ChangeDots(transaction, value.dots, false);
    rest.HideWithUndo(transaction, IsHiddenMode());
    // The new rest is already counted here, so more than one means that it shares the event with
    // another voice. Then it moves to the clicked position; alone it stays where rests usually
    // stand.
    if (event.CountVoices() > 1)
        rest.SetRestPositionWithUndo(transaction, position);
    if (onTablature)
        return AutoSpace(measure.GetSystem());
    measure.UpdateVoices(transaction);
    AutoBeamAndSpace(measure);
}

void ScoreContext::AddTabNote(CTabulatureStemChunk& stem, int32_t position)
{
    // Lines lie two steps apart, and string 0 is the top line. A position 4 steps from the top
    // line gives string 2, and one 5 steps from it is rounded to 2 as well.
    const int string = (StepOf(position) - StepOf(stem.GetMeasure()->GetTopLinePosition())) / 2;
    if (string < 0 || string >= stem.GetMeasure()->GetLineCount())
        return;
    // A string sounds one note at a time, so a click on a taken string starts typing the fret of
    // the note that is there.
    if (CTabulatureNoteChunk* present = stem.FindNoteOnString(string))
        return typing->StartFret(*present, true);
    const EditLevel step(transaction, undo::AddNotehead);
    CTabulatureNoteChunk& note = InsertTabNote(transaction, stem, string);
    AutoSpace(stem.GetMeasure()->GetSystem());
    typing->StartFret(note, true);
    PlayPreview(note);
}

void ScoreContext::InsertTabNoteInEvent(CVerticalEventChunk& event, NoteValue value, int32_t position, int voice)
{
    const EditLevel step(transaction, undo::InsertStem);
    CDurationChunk* present = event.GetVoiceChunk(voice);
    // Something other than a tablature stem, such as a rest, gives up the voice to the new stem. A
    // chord stays and takes the note in.
    const bool hasChord = present != nullptr && present->tag == tags::TabulatureStem;
    if (present != nullptr && !hasChord)
        present->DeleteWithUndo(transaction);
    CTabulatureStemChunk& stem = *GetOrInsertTabStem(transaction, event, voice, value.code);
    AddTabNote(stem, position);
    // A chord that was there before keeps its dots; the chosen ones go to a stem that this step
    // has brought in.
    if (!hasChord)
        stem.ChangeDots(transaction, value.dots, false);
    AutoBeamAndSpace(*event.GetMeasure());
}

// Changing

void ScoreContext::ChangeDots(CDurationChunk& chunk, int delta)
{
    // The delta is added to the present dots while the value code stays: one dot and a delta of -1
    // give none.
    const EditLevel step(transaction, undo::ChangeNumberOfDots);
    ChangeValueWithUndo(transaction, chunk, chunk.GetDurationCode(), chunk.GetDots() + delta);
    AutoBeamAndSpace(*chunk.GetMeasure());
}

void ScoreContext::ChangeWrittenValue(CDurationChunk& stemOrRest, NoteValue value)
{
    // Codes grow as values get shorter, and stems begin with the half note. This must be read
    // before the change, which overwrites the code.
    const bool hadStem = stemOrRest.GetDurationCode() >= duration::Half;
    ChangeValueWithUndo(transaction, stemOrRest, value.code, value.dots);
    if (auto* stem = dynamic_cast<CStemChunk*>(&stemOrRest)) {
        // Values longer than an eighth carry no flags and so cannot stay under a beam.
        if (value.code < duration::Eighth)
            LeaveBeam(transaction, *stem);
        // A whole note that becomes a half note has no direction to keep, so the middle of the
        // chord decides. A stem that was there keeps its direction.
        if (!hadStem)
            ResetStem(transaction, *stem, CallsForStemDown(stem->GetMiddle()));
    }
    stemOrRest.GetMeasure()->UpdateVoices(transaction);
    AutoBeamAndSpace(*stemOrRest.GetMeasure());
}

void ScoreContext::ChangeRestValue(CRestChunk& rest, NoteValue value)
{
    const EditLevel step(transaction, undo::ChangeRest);
    ChangeValueWithUndo(transaction, rest, value.code, value.dots);
    rest.HideWithUndo(transaction, IsHiddenMode());
    rest.GetMeasure()->UpdateVoices(transaction);
    AutoBeamAndSpace(*rest.GetMeasure());
}

// One click can mean three things: flip the stem, add a head to a chord of the same value, or give
// the chord a new value.
void ScoreContext::ChangeNoteValue(CStemChunk& stem, NoteValue value, int32_t position, bool onlyFlip)
{
    if (onlyFlip) {
        const EditLevel step(transaction, undo::FlipSelectedStems);
        return stem.FlipStem(transaction);
    }
    // Dots are not compared, so a free position in a chord of the same code gets a head even when
    // the chosen dots differ. A click on a head that is there goes on to the change of value.
    if (value.code == stem.GetDurationCode() && stem.FindNoteAt(position) == nullptr)
        return AddNoteHead(stem, position);

    const EditLevel step(transaction, undo::ChangeNote);
    const bool hadStem = stem.GetDurationCode() >= duration::Half;
    ChangeValueWithUndo(transaction, stem, value.code, value.dots);
    stem.HideWithUndo(transaction, IsHiddenMode());
    // The old beam is left whatever the new value is. The palette or automatic beaming may join
    // the stem again further down.
    LeaveBeam(transaction, stem);
    if (!hadStem)
        ResetStem(transaction, stem, CallsForStemDown(position));
    stem.GetMeasure()->UpdateVoices(transaction);

    CVerticalEventChunk& event = *stem.GetVerticalEvent();
    // A grace note has a shorter usual length, so the stem is reset once the event has become one,
    // in the direction it has by then.
    if (const auto grace = GetActiveGraceKind(palette); grace != CVerticalEventChunk::NoGrace && !event.IsGrace()) {
        event.SetGraceWithUndo(transaction, grace);
        ResetStem(transaction, stem, stem.IsStemDown());
    }
    BeamAsPaletteSays(transaction, stem, palette);
    AutoBeamAndSpace(*stem.GetMeasure());
}

void ScoreContext::ChangeTablatureValue(CTabulatureStemChunk& stem, NoteValue value)
{
    // Without this test an unchanged value would still open a step.
    if (value.code == stem.GetDurationCode() && value.dots == stem.GetDots())
        return;
    const EditLevel step(transaction, undo::ChangeNote);
    stem.SetDurationCodeWithUndo(transaction, value.code);
    stem.ChangeDots(transaction, value.dots, false);
    AutoBeamAndSpace(*stem.GetMeasure());
}

// Taking out

void ScoreContext::DeleteNote(CDurationChunk& chordOrRest)
{
    const EditLevel step(transaction, chordOrRest.tag == tags::Rest ? undo::DeleteRest : undo::DeleteNote);
    CMeasure& measure = *chordOrRest.GetMeasure();
    // The pitches are taken down while the chord is still there. An accidental that goes with it
    // may also have held for later notes of the bar, which need signs of their own afterwards.
    const KeptPitches pitches(measure.GetSystem());
    DeleteFromVoices(transaction, measure, {&chordOrRest});
    pitches.WriteAccidentals(transaction);
    if (!measure.GetStaff().IsTablature())
        measure.UpdateVoices(transaction);
    AutoBeamAndSpace(measure);
}

/// A new note gets its MIDI note only when the step is over, and one that is dragged its new key.
void ScoreContext::PlayPreview(const CNoteBaseChunk& note)
{
    // The task runs later, when view, context or note may be gone. So it holds a path of ids
    // instead of the reference, and asks whether the view is alive before it touches any member.
    PostTask([this, alive = WndPointer(&view), path = ScoreIdPath::To(note)] {
        const auto* written = alive && view.GetContext() != nullptr ? path.Find<CNoteBaseChunk>(score) : nullptr;
        // Notes without a MIDI partner stay silent. The preview lasts half the written sound: a
        // duration of 480 is played for 240.
        if (const auto* played = written == nullptr ? nullptr : dynamic_cast<const CMidiNote*>(written->GetPartner()))
            PlayPreviewNote(written->GetMidiKey(), played->GetDuration() / 2, played->GetInstrument());
    });
}

} // namespace vx
