#pragma once

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiDataEvent.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Operations/MidiAtomOperation.h"

#include <memory>
#include <utility>
#include <vector>

namespace vx {

/// An event with all that it takes to put it into its track: a note has the length of its whole tie chain.
struct MidiEventRecord
{
    MidiIdPath path;
    std::shared_ptr<const CMidiTrackEvent> values;
    MidiInstrumentRef instrument;

    static MidiEventRecord Of(const CMidiTrackEvent& event);
};

class COpMidiEventIns : public CMidiAtomOperation
{
public:
    explicit COpMidiEventIns(MidiEventRecord record) : record(std::move(record)) {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const MidiEventRecord record;
};

/// It keeps the whole event, so that its undo needs no other operation.
class COpMidiEventDel : public CMidiAtomOperation
{
public:
    explicit COpMidiEventDel(const CMidiTrackEvent& event) : record(MidiEventRecord::Of(event)) {}
    explicit COpMidiEventDel(MidiEventRecord record) : record(std::move(record)) {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const MidiEventRecord record;
};

/// Moves an event within its track. A note gets a new length for its tie chain too. The bars must be there.
class COpMidiEventTimeChg : public CMidiAtomOperation
{
public:
    struct Place
    {
        MidiIdPath path;
        int32_t offset;
        int32_t duration;
    };

    COpMidiEventTimeChg(const CMidiTrackEvent& event, const CMidiSystem& system, int32_t time, int32_t duration = 0);
    COpMidiEventTimeChg(const Place& from, const Place& to) : from(from), to(to) {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    Place from;
    Place to;
};

class COpMidiEventInstrChg : public CMidiAtomOperation
{
public:
    COpMidiEventInstrChg(const CMidiTrackEvent& event, const CMidiInstrument* instrument)
        : COpMidiEventInstrChg(MidiIdPath::To(event), MidiInstrumentRef(event.GetInstrument()),
                               MidiInstrumentRef(instrument))
    {}
    COpMidiEventInstrChg(const MidiIdPath& path, MidiInstrumentRef from, MidiInstrumentRef to)
        : path(path), from(from), to(to)
    {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const MidiIdPath path;
    const MidiInstrumentRef from;
    const MidiInstrumentRef to;
};

/// Makes a free note of one that is derived from the score, with its whole tie chain; see CMidiTrack::releasedNotes.
/// Its undo deletes the free note and lets the track derive the score's again.
class COpMidiNoteRelease : public CMidiAtomOperation
{
public:
    struct Piece
    {
        MidiIdPath measure;
        int32_t noteId;
    };

    explicit COpMidiNoteRelease(const CMidiNote& note);
    COpMidiNoteRelease(const MidiIdPath& path, std::vector<Piece> pieces, bool releases)
        : path(path), pieces(std::move(pieces)), releases(releases)
    {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const MidiIdPath path;
    std::vector<Piece> pieces;
    const bool releases = true;
};

/// Gives an event a value through one of its setters, and takes it back.
template <class EventType, class ValueType, auto Getter, auto Setter>
class MidiValueOperation : public CMidiAtomOperation
{
public:
    using Event = EventType;
    using Value = ValueType;
    static Value Get(const Event& event) { return (event.*Getter)(); }
    static void Set(Event& event, const Value& value) { (event.*Setter)(value); }

    MidiValueOperation(const Event& event, Value value)
        : MidiValueOperation(MidiIdPath::To(event), Get(event), std::move(value))
    {}
    MidiValueOperation(const MidiIdPath& path, Value from, Value to)
        : path(path), from(std::move(from)), to(std::move(to))
    {}

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<MidiValueOperation>(path, to, from);
    }

private:
    bool ApplyTo(CMidi& midi) override
    {
        auto* event = dynamic_cast<Event*>(path.FindEvent(midi));
        if (event != nullptr)
            Set(*event, to);
        return event != nullptr;
    }

    const MidiIdPath path;
    const Value from;
    const Value to;
};

using COpMidiNoteChg = MidiValueOperation<CMidiNote, NoteSound, &CMidiNote::GetSound, &CMidiNote::SetSound>;
using COpMidiChannelPressureChg = MidiValueOperation<CMidiChannelPressure, int32_t, &CMidiChannelPressure::GetPressure,
                                                     &CMidiChannelPressure::SetPressure>;
using COpMidiKeyPressureChg =
    MidiValueOperation<CMidiKeyPressure, int32_t, &CMidiKeyPressure::GetKey, &CMidiKeyPressure::SetKey>;
using COpMidiControlChg = MidiValueOperation<CMidiControlEvent, ControllerValue, &CMidiControlEvent::GetControl,
                                             &CMidiControlEvent::SetControl>;
using COpMidiPitchBendChg =
    MidiValueOperation<CMidiPitchBend, int32_t, &CMidiPitchBend::GetValue, &CMidiPitchBend::SetValue>;
using COpMidiPChChg =
    MidiValueOperation<CMidiProgramChange, int32_t, &CMidiProgramChange::GetProgram, &CMidiProgramChange::SetProgram>;
/// For all system messages and meta events: texts, tempos, keys and the rest are changed as their bytes.
using COpMidiDataChg =
    MidiValueOperation<CMidiDataEvent, MidiBytes, &CMidiDataEvent::GetData, &CMidiDataEvent::SetData>;

} // namespace vx
