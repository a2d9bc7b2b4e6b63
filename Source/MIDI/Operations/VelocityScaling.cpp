/*
 * Scales the length and loudness of selected notes by two factors, for a part, a track or a single
 * measure. The wider functions pass the work on to the narrower ones, and the notes themselves are
 * changed at measure level. There they are collected first and changed afterwards, because a
 * change can replace notes in the measure.
 */
#include "MIDI/Operations/VelocityScaling.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>
#include <deque>

namespace vx {

namespace {

int32_t ScaleBy(double factor, int32_t value)
{
    // Adding 0.5 and cutting off rounds to the nearest: 85 * 1.25 is 106.25, then 106.75, so 106.
    // The limit applies before the cast, where too large a value would be undefined.
    return static_cast<int32_t>(std::min<double>(value * factor + 0.5, MostTicks));
}

} // namespace

void ScaleVelocityDurationInMeasure(CEditTransaction& transaction, CMidiMeasure& measure, NoteFactors factors)
{
    const EditLevel level(transaction, undo::ChangeVelocitiesAndDurations);
    std::deque<MidiEventWatch> selected;
    for (CMidiNote* note : measure.CollectNotes()) {
        if (!note->IsDependent() && note->IsSelected())
            selected.emplace_back(*note);
    }
    for (const MidiEventWatch& watch : selected) {
        CMidiNote* note = AsNote(watch.GetEvent());
        // A change to an earlier note may have removed this one.
        if (note == nullptr)
            continue;
        // A new length takes a note from the score, with the velocity that it has then. So the length comes first.
        if (factors.duration != 1 && note->CanEdit(ValueMode::Original))
            note->SetTiedDuration(transaction,
                                  std::max(ScaleBy(factors.duration, note->GetTiedDuration(ValueMode::Original)), 1));
        // At a velocity of 0 the note would be lost in a file.
        const int32_t velocity = ScaleBy(factors.velocity, note->GetVelocity(ValueMode::Original));
        if (factors.velocity != 1)
            note->SetVelocityWithUndo(transaction, std::clamp(velocity, 1, MostMidiData));
    }
}

void ScaleVelocityDurationInTrack(CEditTransaction& transaction, CMidiTrack& track, NoteFactors factors)
{
    const EditLevel level(transaction, undo::ChangeVelocitiesAndDurations);
    // Asked again before each measure, since the measure function itself does not check it.
    for (int bar = 0; bar < track.GetMeasureCount() && track.IsEditable(); ++bar)
        ScaleVelocityDurationInMeasure(transaction, *track.GetMeasure(bar), factors);
}

void ScaleVelocityDurationInPart(CEditTransaction& transaction, CMidiPart& part, NoteFactors factors)
{
    const EditLevel level(transaction, undo::ChangeVelocitiesAndDurations);
    for (const auto& track : part.GetTracks())
        ScaleVelocityDurationInTrack(transaction, *track, factors);
}

} // namespace vx
