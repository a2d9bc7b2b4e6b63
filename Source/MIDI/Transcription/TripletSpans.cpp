/*
 * Decides which stretches of a bar are divided into three. The constructor does all the deciding:
 * it gathers the note starts of its own measure and of each track in the bar, tries spans from the
 * longest to the shortest, and keeps those that fit. The queries afterwards only look a time up
 * among the spans kept.
 */
#include "MIDI/Transcription/TripletSpans.h"

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

std::vector<int32_t> CollectStarts(const CMidiMeasure& measure)
{
    std::vector<int32_t> starts;
    for (const CMidiNote* note : measure.CollectNotes()) {
        if (note->CanEdit(ValueMode::Original) && note->GetPrevTiedNote() == nullptr)
            starts.push_back(note->GetTimeOffset(ValueMode::Original));
    }
    return starts;
}

/// The longest note that the metre divides into halves, and that may so be divided into three instead.
int32_t FindLongestSpan(const CMidiSystem& bar)
{
    const MidiMetre& metre = bar.GetMetre();
    const int32_t quarter = bar.GetPart().GetMidi().GetDivision();
    // So 3/8 and 6/8 begin with a beat, but 3/4 and 4/4 with a half note.
    const bool isCompound = metre.denominator >= 8 && metre.numerator % 3 == 0;
    return isCompound ? bar.GetBeatTicks() : 2 * quarter;
}

} // namespace

// A time midway between two thirds goes to the earlier. 3 is the end of the span, which a note's
// end may need.
int TripletSpans::Span::FindNearest(int32_t time) const
{
    int nearest = 0;
    for (int number = 1; number <= 3; ++number) {
        if (std::abs(GetThird(number) - time) < std::abs(GetThird(nearest) - time))
            nearest = number;
    }
    return nearest;
}

// The window lies earlier by the latitude, so that a note played slightly early belongs to the
// span it opens. From 480, with length 480 and latitude 15, it holds 465 to 944.
bool TripletSpans::Span::Holds(int32_t time) const
{
    return time >= start - latitude && time < start + length - latitude;
}

bool TripletSpans::Span::Fits(const std::vector<int32_t>& starts) const
{
    return std::all_of(starts.begin(), starts.end(), [&](int32_t time) {
        return !Holds(time) || std::abs(GetThird(FindNearest(time)) - time) <= latitude;
    });
}

// The first third may be silent or tied over.
bool TripletSpans::Span::IsPlayedWhole(const std::vector<int32_t>& starts) const
{
    const auto has = [&](int number) {
        return std::any_of(starts.begin(), starts.end(),
                           [&](int32_t time) { return std::abs(GetThird(number) - time) <= latitude; });
    };
    return has(1) && has(2) && Fits(starts);
}

TripletSpans::TripletSpans(const CMidiMeasure& measure, int32_t grid)
{
    constexpr int32_t PartOfStep = 8;
    const CMidiSystem& bar = measure.GetSystem();
    const std::vector<int32_t> own = CollectStarts(measure);
    std::vector<std::vector<int32_t>> all;
    for (const auto& track : bar.GetPart().GetTracks())
        all.push_back(CollectStarts(*bar.GetTrackMeasure(*track)));
    // With a grid of 120 and quarters of 480, 4/4 tries 960, 480 and 240. Longer spans come first
    // and keep shorter ones out. At least 3 ticks keep FindUnit above 0.
    for (int32_t length = FindLongestSpan(bar); length >= 2 * grid && length >= 3; length /= 2) {
        for (int32_t start = 0; start + length <= bar.GetDuration(); start += length) {
            const Span span = {start, length, std::max(grid / PartOfStep, 1)};
            if (FindSpan(start) == nullptr && span.Fits(own) &&
                std::any_of(all.begin(), all.end(), [&](const auto& starts) { return span.IsPlayedWhole(starts); }))
                spans.push_back(span);
        }
    }
}

const TripletSpans::Span* TripletSpans::FindSpan(int32_t time) const
{
    const auto found = std::find_if(spans.begin(), spans.end(), [&](const Span& span) { return span.Holds(time); });
    return found == spans.end() ? nullptr : &*found;
}

std::optional<int32_t> TripletSpans::FindThird(int32_t time) const
{
    const Span* span = FindSpan(time);
    return span == nullptr ? std::nullopt : std::optional(span->GetThird(span->FindNearest(time)));
}

int32_t TripletSpans::FindUnit(int32_t time, int32_t grid) const
{
    const Span* span = FindSpan(time);
    return span == nullptr ? grid : span->length / 3;
}

} // namespace vx
