/*
 * Turns MIDI models into text that tests can compare, and checks models for consistency. The
 * listing functions write an event, and with it a whole model, without ids and, for scores,
 * without channels, so that two equal models give equal text; SameListing then shows where two
 * such texts part. CheckInvariants walks through parts, bars, tracks and events and compares the
 * stored times, ties and use counts with those it works out anew. The checks use ASSERT macros, so
 * they return void and stop at the first failure.
 */
#pragma once

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Files/MidiFileBuffer.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiEventOrder.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/Staff.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <map>
#include <string>

namespace vx {

/// Its bytes as a file has them. An instrument of a staff goes by staff and voice, since its channel may change.
inline std::string ListEvent(const CMidiTrackEvent& event)
{
    CMidiFileBuffer buffer;
    event.WriteEvent(buffer, ValueMode::Current);
    MidiBytes bytes = buffer.TakeBytes();
    const CMidiInstrument* instrument = event.GetInstrument();
    // In a score the status byte gives way to the bare kind, so 93 3C 5A on channel 3 is listed as
    // 90 3C 5A. Kinds from SysEx upwards have no channel and keep their bytes.
    if (event.GetKind() < status::SysEx && event.GetMidi()->GetScore() != nullptr) {
        for (size_t message = 0; message < bytes.size(); message += 4) // three bytes and the time of the next
            bytes[message] = static_cast<uint8_t>(event.GetKind());
    }

    std::string text;
    for (const uint8_t byte : bytes) {
        // Room for a space, two digits and the closing zero.
        char digits[4];
        std::snprintf(digits, sizeof digits, " %02X", byte);
        text += digits;
    }
    if (event.HasDuration()) {
        // The cast relies on notes being the only events with a duration.
        const auto& note = static_cast<const CMidiNote&>(event);
        text +=
            " for " + std::to_string(note.GetDuration()) + "/" + std::to_string(note.GetDuration(ValueMode::Original));
        text += note.IsDependent() ? " tied" : "";
    }
    // An instrument without a staff has no such place to be named by and is listed with its
    // program.
    if (instrument != nullptr && instrument->GetStaff() != nullptr)
        text += " staff " + std::to_string(instrument->GetStaff()->GetIndex()) + "." +
                std::to_string(instrument->GetVoice());
    else if (instrument != nullptr)
        text += " program " + std::to_string(instrument->GetProgram());
    return text;
}

/// What the event list shows of it, whether a file has that or not.
inline std::string ListValues(const CMidiTrackEvent& event)
{
    std::string text = " |";
    for (int column = param::Duration; column < event.GetParamCount(); ++column)
        text += " " + std::to_string(event.GetParamValue(column, ValueMode::Original));
    return text;
}

/// All bars, tracks and events of a model, a line for each, without ids.
inline std::string ListModel(const CMidi& midi)
{
    std::string text;
    for (const auto& part : midi.GetParts()) {
        for (const auto& system : part->GetSystems()) {
            text += "bar at " + std::to_string(system->GetStartTime()) + " " +
                    std::to_string(system->GetMetre().numerator) + "/" +
                    std::to_string(system->GetMetre().denominator) + "\n";
        }
        for (const auto& track : part->GetTracks()) {
            text += "track " + track->GetName().ToStdString() + "\n";
            for (const CMidiTrackEvent* event : track->CollectEvents()) {
                text +=
                    std::string(part->FormatTime(event->GetAbsoluteTime())) + ListEvent(*event) + ListValues(*event);
                // A bar that repeats the one before keeps its own events in the model, though the
                // earlier bar's are played in their place.
                text += event->GetMeasure()->RepeatsPrevious() ? " unheard\n" : "\n";
            }
        }
    }
    return text;
}

/// Shows only where two long listings begin to differ.
inline testing::AssertionResult SameListing(const std::string& found, const std::string& expected)
{
    if (found == expected)
        return testing::AssertionSuccess();
    // Stops at the first differing character, or at the end of the shorter text if the other one
    // begins with it.
    size_t at = 0;
    while (at < found.size() && at < expected.size() && found[at] == expected[at])
        ++at;
    // The excerpt begins 120 characters before the difference and has 300: a difference at 500
    // shows 380 to 679. The start cannot lie beyond the end of either text, for which substr would
    // throw.
    const size_t from = at < 120 ? 0 : at - 120;
    return testing::AssertionFailure() << "found:\n"
                                       << found.substr(from, 300) << "\nexpected:\n"
                                       << expected.substr(from, 300);
}

inline void CheckNote(const CMidiNote& note)
{
    const CMidiNote* next = note.GetNextTiedNote();
    // The last note of a tied chain has an end event, at the end of its own duration, while a note
    // that is tied on has none. A derived note without tied duration has none either, even if no
    // note follows it.
    if (next == nullptr && (!note.IsDerived() || note.GetTiedDuration() > 0)) {
        ASSERT_NE(note.GetEndEvent(), nullptr);
        ASSERT_EQ(note.GetEndEvent()->GetAbsoluteTime(), note.GetAbsoluteTime() + note.GetDuration());
        return;
    }
    ASSERT_EQ(note.GetEndEvent(), nullptr);
    if (next != nullptr) {
        ASSERT_EQ(next->GetPrevTiedNote(), &note);
        ASSERT_EQ(next->GetPitch(), note.GetPitch());
        ASSERT_EQ(next->GetInstrument(), note.GetInstrument());
        // A derived note may miss the next one by a tick, others must meet it exactly: a note at 0
        // with 480 ticks needs its successor at 480.
        ASSERT_NEAR(next->GetAbsoluteTime(), note.GetAbsoluteTime() + note.GetDuration(), note.IsDerived() ? 1 : 0);
    }
}

/// What must hold of a model after every edit.
inline void CheckInvariants(const CMidi& midi)
{
    // Counted afresh over all parts, for comparison with the counts that the instruments hold.
    std::map<const CMidiInstrument*, int> uses;
    for (const auto& part : midi.GetParts()) {
        int32_t time = 0;
        for (const auto& system : part->GetSystems()) {
            // Bars lie end to end from 0, so each starts at the sum of the durations before it.
            ASSERT_EQ(system->GetStartTime(), time);
            time += system->GetDuration();
        }
        for (const auto& track : part->GetTracks()) {
            ASSERT_EQ(track->GetMeasureCount(), part->GetSystemCount());
            std::map<const CMidiInstrument*, int> trackUses;
            const CMidiTrackEvent* previous = nullptr;
            for (CMidiTrackEvent* event : track->CollectEvents()) {
                ASSERT_EQ(event->GetMeasure(), event->GetMeasure()->GetSystem().GetTrackMeasure(*track));
                ASSERT_GE(event->GetTimeOffset(), 0);
                // An offset equal to the duration is allowed: an event on the barline may still
                // belong to the bar before it.
                ASSERT_LE(event->GetTimeOffset(), event->GetMeasure()->GetDuration());
                // Equal neighbours pass; only an event that sorts before its predecessor fails.
                ASSERT_FALSE(previous != nullptr && GroupEventLess(event, previous));
                ASSERT_LE(event->GetAbsoluteTime(), track->GetEndOfTrack()->GetAbsoluteTime());
                if (event->IsChannelEvent() && event->GetInstrument() != nullptr) {
                    ++uses[event->GetInstrument()];
                    ++trackUses[event->GetInstrument()];
                }
                if (const CMidiNote* note = AsNote(event)) {
                    // An ASSERT leaves only the function it stands in, so a failure in CheckNote
                    // has to be passed on here.
                    ASSERT_NO_FATAL_FAILURE(CheckNote(*note));
                }
                previous = event;
            }
            // With equal sizes, and the right count for each instrument met in the track, the two
            // sets agree.
            ASSERT_EQ(track->GetInstrumentUses().size(), trackUses.size());
            for (const auto& use : trackUses)
                ASSERT_EQ(track->GetInstrumentUseCount(*use.first), use.second);
        }
    }
    for (const auto& instrument : midi.GetInstrumentList().GetInstruments()) {
        // The index operator gives 0 for an instrument without events, which must then hold a
        // count of 0 itself. What is left in the map after the loop belongs to no list.
        ASSERT_EQ(instrument->GetEventCount(), uses[instrument.get()]);
        uses.erase(instrument.get());
    }
    ASSERT_TRUE(uses.empty()) << "an event has an instrument that is in no list";
}

} // namespace vx
