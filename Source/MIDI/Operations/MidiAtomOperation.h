#pragma once

#include "Score/Operations/AtomOperation.h"

#include <cstdint>

namespace vx {

class CMidi;
class CMidiInstrument;
class CMidiMeasure;
class CMidiPart;
class CMidiSystem;
class CMidiTrack;
class CMidiTrackEvent;

/// Names an object of a MIDI model by the ids on the way to it. A measure is named by its bar and its track.
struct MidiIdPath
{
    static constexpr int32_t SpecialTrack = 0; ///< It is made anew with its part, and so is not named by its id.

    int32_t part = 0;
    int32_t system = 0;
    int32_t track = SpecialTrack;
    int32_t event = 0;
    int systemIndex = 0; ///< Where the bar is looked for first.

    static MidiIdPath To(const CMidiPart& part);
    static MidiIdPath To(const CMidiSystem& system);
    static MidiIdPath To(const CMidiTrack& track);
    static MidiIdPath To(const CMidiMeasure& measure);
    static MidiIdPath To(const CMidiTrackEvent& event); ///< For a tied note, the way to the first of its chain.

    // These return null when the object, or one on the way to it, is not there.
    CMidiPart* FindPart(const CMidi& midi) const;
    CMidiSystem* FindSystem(const CMidi& midi) const;
    CMidiTrack* FindTrack(const CMidi& midi) const;
    CMidiMeasure* FindMeasure(const CMidi& midi) const;
    CMidiTrackEvent* FindEvent(const CMidi& midi) const;
};

/// Names an instrument, or none. That of a staff gets a new id when the staff comes back, so it goes by staff and
/// voice.
class MidiInstrumentRef
{
public:
    explicit MidiInstrumentRef(const CMidiInstrument* instrument);
    CMidiInstrument* Find(const CMidi& midi) const;

private:
    int32_t id = 0;
    int32_t staff = 0;
    int voice = 0;
};

/// A change to a MIDI model. Concrete operations are called COpMidi and what they change. None of them is ever merged.
class CMidiAtomOperation : public CAtomOperation
{
public:
    void Bind(CScoreDocument& document) override;
    bool Execute() final;

protected:
    virtual bool ApplyTo(CMidi& model) = 0;

private:
    CMidi* midi = nullptr;
};

} // namespace vx
