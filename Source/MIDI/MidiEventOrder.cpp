/*
 * Builds the sort orders for events, measures and instruments by turning each item into a tuple,
 * whose fields are compared from left to right. Two events are compared by offset first, and only
 * at a tie by rank, order number and end flag. Comparing across measures puts the bar before all
 * this, then hands events of the same bar to the comparison within a measure.
 */
#include "MIDI/MidiEventOrder.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Part.h"
#include "Score/Staff.h"

#include <tuple>

namespace vx {

namespace {

// The tuples compare these by value, so the sequence of the enumerators is itself the sorting
// order.
enum class Rank
{
    NoteEnd,
    Setup,
    PedalRelease,
    Ordinary,
    EndOfTrack
};

// Both bank bytes rank with program changes, so among them the order number alone decides.
Rank RankOfController(const CMidiControlEvent& event)
{
    const int32_t number = event.GetController();
    if (number == controller::Bank || number == controller::Bank + controller::FirstLowByte)
        return Rank::Setup;
    return number == controller::Sustain && event.GetValue() < controller::LeastPressedPedal ? Rank::PedalRelease
                                                                                             : Rank::Ordinary;
}

/// The rank, the order within it, and whether it is an end that follows its own note.
std::tuple<Rank, int32_t, bool> PlaceAtSameTime(const CMidiTrackEvent& event, ValueMode mode)
{
    switch (event.GetKind()) {
    case status::NoteOff: {
        // The negated order number ends the latest note first: notes with orders 3 and 7 give -3
        // and -7, and -7 sorts before -3.
        const CMidiDurationEvent& start = static_cast<const CMidiDurationEndEvent&>(event).GetStartEvent();
        if (start.GetTimeOffset(mode) < event.GetTimeOffset(mode))
            return {Rank::NoteEnd, -start.GetOrder(), false};
        // The end borrows its start's order number, and the flag then puts it after the start, as
        // false sorts before true.
        return {Rank::Ordinary, start.GetOrder(), true};
    }
    case status::ControlChange:
        return {RankOfController(static_cast<const CMidiControlEvent&>(event)), event.GetOrder(), false};
    case status::Meta:
        return {event.GetSubType() == meta::EndOfTrack ? Rank::EndOfTrack : Rank::Setup, event.GetOrder(), false};
    case status::SysEx:
    case status::SysCommon:
    case status::ProgramChange:
        return {Rank::Setup, event.GetOrder(), false};
    default:
        return {Rank::Ordinary, event.GetOrder(), false};
    }
}

std::tuple<bool, int, int, int> PlaceInList(const CMidiInstrument& instrument)
{
    if (const CStaff* staff = instrument.GetStaff())
        return {false, staff->GetPart().GetIndex(), staff->GetIndex(), instrument.GetVoice()};
    return {true, instrument.GetPortIndex(), instrument.GetChannel(), 0};
}

} // namespace

bool MeasureEventLess(const CMidiTrackEvent& a, const CMidiTrackEvent& b, ValueMode mode)
{
    if (a.GetTimeOffset(mode) != b.GetTimeOffset(mode))
        return a.GetTimeOffset(mode) < b.GetTimeOffset(mode);
    return PlaceAtSameTime(a, mode) < PlaceAtSameTime(b, mode);
}

bool GroupEventLess(const CMidiTrackEvent* a, const CMidiTrackEvent* b)
{
    // With both outside a measure this returns false, so they count as equal, as a sort requires.
    if (a->GetMeasure() == nullptr || b->GetMeasure() == nullptr)
        return a->GetMeasure() != nullptr;
    const int barA = a->GetMeasure()->GetSystem().GetIndex();
    const int barB = b->GetMeasure()->GetSystem().GetIndex();
    return barA != barB ? barA < barB : MeasureEventLess(*a, *b);
}

bool MeasureOrderLess(const CMidiMeasure* a, const CMidiMeasure* b)
{
    if (a->GetSystem().GetIndex() != b->GetSystem().GetIndex())
        return a->GetSystem().GetIndex() < b->GetSystem().GetIndex();
    // The comparison is turned round on purpose: higher track numbers come first.
    return a->GetTrack().GetNumber() > b->GetTrack().GetNumber();
}

bool InstrumentOrderLess(const CMidiInstrument& a, const CMidiInstrument& b) { return PlaceInList(a) < PlaceInList(b); }

} // namespace vx
