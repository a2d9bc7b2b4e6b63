#pragma once

#include "MIDI/ChannelState.h"

#include <map>
#include <vector>

namespace vx {

class CEditTransaction;
class CMidiTrack;

/// The first note of a channel in bars that are pasted, and how the channel has to be set for them.
struct ChannelEntrance
{
    int32_t time = 0; ///< below 0 when the player was early
    CMidiTrack* track = nullptr;
    CMidiInstrument* instrument = nullptr; ///< that will play it
    ChannelState state;                    ///< at the barline
    ChannelState earlyState;               ///< when the player comes in
    ChannelState opening;                  ///< what the bars begin with themselves
};

/// Returns when each channel is struck first behind a barline. Players may be a little early.
std::map<CMidiInstrument::PortAndChannel, int32_t> FindFirstNotes(const CMidiPart& part, int32_t barline);
EarlyPlayers FindEarlyPlayers(const CMidiPart& part, int32_t barline);

/// Sets the channels of a MIDI file so that the music from some time on sounds as it should, whatever comes before it.
class ChannelSetter
{
public:
    /// The events go to the track that tells the program of their channel, else to the first of these that uses it.
    ChannelSetter(CEditTransaction& transaction, CMidiPart& part, const std::vector<CMidiTrack*>& preferred);

    /// Deletes all that the preferred tracks set on a channel from the start to before the end.
    void Clear(const CMidiInstrument& instrument, int32_t start, int32_t end);
    /// Leads into pasted bars, from the states of their channel at that time and when its player comes in.
    void Open(const ChannelEntrance& entrance, int32_t time, const ChannelState& now, const ChannelState& early);
    void LiftPedals(int32_t time); ///< where new bars part the music
    /// When those bars have their own pedals: each is pressed behind that lift, on whichever tracks the two stand.
    void PressBehindLifts();
    /// Gives the music from a time on the states that it had, behind new music from that start on. Where no note is
    /// left, only pedals, bends and the like end.
    void Resume(int32_t start, int32_t time, ChannelStates wanted);
    void ResumeEarly(int32_t time, const ChannelStates& wanted, const EarlyPlayers& early); ///< to be called before

private:
    void LiftBetween(const CMidiInstrument::PortAndChannel& channel, int32_t time, ChannelState& state);
    void ResumeChannel(const CMidiInstrument::PortAndChannel& channel, int32_t time, const ChannelState& now,
                       const ChannelState& wanted, bool isHeard);
    void Change(const CMidiInstrument::PortAndChannel& channel, int32_t time, const ChannelState::Settings& changes,
                int program);

    CEditTransaction& transaction;
    CMidiPart& part;
    std::vector<CMidiTrack*> preferred;
    std::map<CMidiInstrument::PortAndChannel, CMidiTrack*> tracks; ///< that get the events
    int32_t liftedAt = -1;                                         ///< where the pedals have been lifted
};

} // namespace vx
