#pragma once

#include "MIDI/MidiHint.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace vx {

class CMidi;
class CMidiPlaybackFeeder;
class CMidiSystem;
class CMidiTrack;
class CMidiTrackEvent;
class PlayOrder;

/// Where and how one model is played: its range, position and tempo. The model owns it (CMidi::GetPlaybackSession), and
/// has the commands to play, pause and rewind. Only the GUI thread uses it.
///
/// It counts two kinds of ticks. A *time* counts through the bars of a part as they are written. A *play time* counts
/// along the play order, in which a repeated bar comes several times.
class CMidiPlaybackSession
{
public:
    explicit CMidiPlaybackSession(CMidi& midi);
    ~CMidiPlaybackSession(); ///< stops it

    CMidi& GetMidi() const { return midi; }
    bool IsPlaying() const;
    bool IsPrepared() const { return prepared; } ///< it has not played since it was rewound

    // The position. Moves keep it playing.
    int32_t GetPosition() const { return position; }         ///< the time in the first part
    int32_t GetPlayPosition() const { return playPosition; } ///< a play time
    /// Null when the part is played as it is written. While it plays, it keeps the order with which it began.
    std::shared_ptr<const PlayOrder> GetPlayOrder(int partIndex) const;
    void Seek(int32_t time); ///< not before the range; in the first pass of a repeat
    void SetPosition(int32_t playTime);
    void SkipMeasures(int count); ///< along the play order; backwards when negative
    void PreparePlayRange();      ///< stops, takes the model's range and rewinds to its start
    int32_t MapTimeToPlayOrder(int partIndex, int32_t time) const;
    int32_t MapPlayOrderToTime(int partIndex, int32_t playTime) const;

    // The tempo, in microseconds a quarter note
    int32_t GetTempo() const { return tempo; }
    void SetTempo(int32_t microseconds); ///< overrules the tempos of the music until SendTempoAt
    void SendTempoAt();                  ///< goes back to the tempo that the music has at the position

    void ResendSetup(); ///< after a change of ports, channels or the master transposition

    // Scrubbing: it follows the pointer in a view, not the clock, and ignores repeats.
    bool IsScrubbing() const { return scrubbing; }
    void SetScrubMode(bool on);
    void ScrubTo(int32_t time);

    // The model tells it of changes.
    void StopForEdit(); ///< parts, tracks or bars are about to come, go or change their lengths
    void AddTrack(CMidiTrack& track);
    void OnTrackRemoved(CMidiTrack& track);
    void OnEventDeleted(CMidiTrackEvent& event); ///< while the event is still in its measure

private:
    friend class CMidiPlayback;
    friend class CMidiPlaybackFeeder;

    // For CMidiPlayback
    void PrepareStart();
    void ShowStart();
    void Finish();
    void OnPeriod(int32_t tick);
    void OnBufferEmpty();
    const CMidiSystem* GetCurrentSystem() const;

    // For the feeder
    void OnTempoPlayed(int32_t microseconds);
    int32_t GetFirstTempo() const;

    int32_t GetPartLength(int partIndex) const;
    void ReadRange();
    bool PlaysSelection() const;
    bool HasBarsInRange(int32_t rangeEnd) const;
    bool FindWholeRange(int32_t rangeEnd); ///< Sets start and end to where the range is played in one go.
    int32_t FindEndWithinRange(int firstIndex, int32_t rangeEnd) const; ///< Of the play order; 0 when it leaves before.
    void SetPositions(int32_t playTime);
    void ShowPosition(bool goesOn = true);
    void ShowStop();
    int32_t FindTempoAtPosition() const;
    void SendTiming();
    void SendTempo();
    void Tell(MidiHint::Code code) const;

    CMidi& midi;
    std::unique_ptr<CMidiPlaybackFeeder> feeder;

    int32_t rangeStart = 0; ///< a time
    int32_t startTime = 0;  ///< the same as a play time
    int32_t endTime = 0;    ///< a play time
    int32_t playPosition = 0;
    int32_t position = 0;
    std::vector<int32_t> partPositions;
    bool prepared = true;
    bool rewound = true; ///< it stands at the start of the range, wherever that is by the time it plays
    bool loop = false;
    bool scrubbing = false;
    bool userTempo = false;
    int32_t tempo = 0;

    /// Set while a stop for an edit has not been shown yet. The task that shows it only holds it weakly.
    std::shared_ptr<CMidiPlaybackSession*> unshownStop;
};

} // namespace vx
