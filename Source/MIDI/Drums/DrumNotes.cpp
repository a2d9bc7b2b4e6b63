/*
 * Turns drum patterns into notes, and notes back into patterns. GetDrumNotes places a pattern's
 * hits in one bar, FillFromDrumPattern writes these as events into a track, and
 * CDrumData::AddNotesOf reads the percussion notes of some bars into a pattern. Both directions
 * convert between beats and ticks by the full length of the metre, not by the bar's own. A bar
 * with repeats stands for as many measures of the pattern.
 */
#include "MIDI/Drums/DrumNotes.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiIterators.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>

namespace vx {

std::vector<DrumNote> GetDrumNotes(const CDrumData& pattern, const CMidiSystem& bar)
{
    const int32_t length = bar.GetLength();
    const int32_t beats = bar.GetMetre().numerator;
    // Hits are placed as if the bar were full and then cut to its real length. With 480 ticks to a
    // beat, a 4/4 bar of only 480 ticks keeps the first beat; a hit on the second would start at
    // 480 and is left out.
    const int32_t fullLength = bar.GetMetre().GetBarTicks(bar.GetPart().GetMidi().GetDivision());
    std::vector<DrumNote> notes;
    for (int32_t pass = 0; pass < bar.GetRepeatCount(); ++pass) {
        for (const DrumEvent& hit : pattern.GetEventsOfMeasure(bar.GetIndex() + pass)) {
            if (const int32_t start = hit.StartTicks(fullLength, beats); start < length) {
                notes.push_back({pass * length + start, std::min(hit.DurationTicks(fullLength, beats), length - start),
                                 hit.key, hit.velocity});
            }
        }
    }
    return notes;
}

void FillFromDrumPattern(CMidiTrack& track, const CDrumData& pattern)
{
    CMidiPart& part = track.GetPart();
    CMidi& midi = track.GetMidi();
    MidiMetre metre;
    metre.numerator = std::min<int32_t>(pattern.beatsPerBar, UINT8_MAX);
    part.GetFirstSystem()->SetMetre(metre);
    // The bars must exist before the loop below, which writes notes only into measures that the
    // track already has.
    while (part.GetSystemCount() < pattern.barCount)
        part.AppendSystem();
    for (const auto& measure : track.GetMeasures()) {
        for (const DrumNote& hit : GetDrumNotes(pattern, measure->GetSystem())) {
            auto note = std::make_unique<CMidiNote>(midi.NextObjectId(), hit.key, hit.velocity, hit.offset, hit.length);
            // AddNotesOf passes over notes without a drum instrument, so this is needed to read
            // them back into a pattern.
            note->SetInstrument(midi.GetInstrumentList().GetDrumInstrument().get());
            measure->AddEvent(std::move(note));
        }
    }
    for (const auto& own : part.GetTracks())
        own->SetEndOfTrackAt(part.GetEndTime());
    midi.FlushChanges();
}

void CDrumData::AddNotesOf(const CMidi& midi, CMidiTrack* track, int firstBar, int count)
{
    const CMidiPart* part = track != nullptr ? &track->GetPart() : midi.GetPart(0);
    const CMidiSystem* first = part == nullptr ? nullptr : part->GetSystem(firstBar);
    if (first == nullptr || count < 1)
        return;
    // The range may reach past the end: from bar 6, four bars of a part with 8 stop at index 7.
    // The pattern still gets all four, the last two empty.
    const CMidiSystem& last = *part->GetSystem(std::min(firstBar + count, part->GetSystemCount()) - 1);
    beatsPerBar = static_cast<uint16_t>(std::max(first->GetMetre().numerator, 1));
    EnsureBars(count);

    CMidiFlatIterator iterator(true, track != nullptr ? std::vector{track} : midi.CollectTracks(), false);
    iterator.Seek(ValueMode::Current, first->GetStartTime());
    while (iterator.Next() && iterator.GetCurrentTime() < last.GetEndTime()) {
        const CMidiNote* note = AsNote(iterator.GetReference().event);
        if (note == nullptr || note->IsDependent() || note->GetInstrument() == nullptr ||
            !note->GetInstrument()->IsDrum() || !note->CanEdit(ValueMode::Current))
            continue;
        const CMidiSystem& bar = *part->FindSystemAt(iterator.GetCurrentTime());
        const int32_t offset = iterator.GetCurrentTime() - bar.GetStartTime();
        DrumEvent hit;
        // Offset 2000 in a bar of 960 ticks is in its third pass, so the hit goes two pattern bars
        // further on and 80 ticks in.
        hit.bar = static_cast<uint16_t>(part->GetMeasureNumber(bar) + offset / bar.GetLength() -
                                        part->GetMeasureNumber(*first));
        hit.key = static_cast<uint8_t>(note->GetPitch());
        hit.velocity = static_cast<uint8_t>(note->GetVelocity());
        hit.SetFromTicks(offset % bar.GetLength(), note->GetTiedDuration(),
                         bar.GetMetre().GetBarTicks(midi.GetDivision()), bar.GetMetre().numerator);
        AddEvent(hit);
    }
}

} // namespace vx
