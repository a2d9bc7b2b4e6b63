#pragma once

#include "MIDI/MidiInstrument.h"

#include <cstdint>
#include <map>

namespace vx {

class CMidiChunk;
class CMidiPart;
class CMidiTrackEvent;

/// What the events of a channel have set by some time, as far as it holds for the notes behind them: its program,
/// volume, pedals, bend, how far that reaches, and so on.
class ChannelState
{
public:
    /// By numbers of its own: controllers have theirs, and all others come behind.
    using Settings = std::map<int32_t, int32_t>;
    static constexpr int32_t Program = 128; ///< That of its bank has the number of the controller.
    static constexpr int32_t Bend = 129;
    static constexpr int32_t Pressure = 130;
    static constexpr int32_t FirstParameter = 0x8000; ///< of a maker
    static constexpr int32_t FirstCommonParameter = 0xC000;
    static constexpr int32_t NoParameter = 0x3FFF; ///< counted from the first

    void Follow(const CMidiTrackEvent& event);
    void Follow(const CMidiChunk& event); ///< of a score
    int GetProgram() const;
    void SetProgram(int program); ///< on the bank that it has
    const Settings& GetSettings() const { return settings; }
    void Set(int32_t setting, int32_t value) { settings[setting] = value; }
    bool HasSame(int32_t setting, const ChannelState& other) const;
    /// What has to be set so that it becomes the other. What nobody has set there goes back to where synthesizers
    /// begin.
    Settings FindChangesTo(const ChannelState& other) const;

    /// It belongs to single notes, such as a pedal or a bend. Whoever writes new notes begins without.
    static bool IsPassing(int32_t setting);

private:
    static int32_t GetUnsetValue(int32_t setting); ///< what synthesizers assume
    static bool SurvivesReset(int32_t setting);
    void FollowController(int32_t number, int32_t value);

    Settings settings;
    int32_t bank = 0;
    int32_t parameter = -1; ///< the one that the next data entry sets
};

/// By port and channel
using ChannelStates = std::map<CMidiInstrument::PortAndChannel, ChannelState>;
/// How many ticks before a barline the players of some channels come in.
using EarlyPlayers = std::map<CMidiInstrument::PortAndChannel, int32_t>;

CMidiInstrument::PortAndChannel GetOutputOf(const CMidiInstrument& instrument);

/// How channels are set at a time, or when their players come in. What is set at just that time counts as well.
ChannelStates GetChannelStatesAt(const CMidiPart& part, int32_t time, const EarlyPlayers& early = {});

/// Whether the event has a value that holds until the next one. A bank doesn't: it only counts with a program.
bool SetsChannel(const CMidiTrackEvent& event);
/// Whether it only has a meaning together with others, such as the range of a bend: the number of a parameter, and its
/// value.
bool SetsParameter(const CMidiTrackEvent& event);

} // namespace vx
