#pragma once

#include "MIDI/MidiIterators.h"
#include "MIDI/Timer/CircularEventBuffer.h"

#include <deque>
#include <memory>
#include <optional>
#include <vector>

namespace vx {

class CMidiNote;
class CMidiPlaybackSession;
class CMidiTrackEvent;

/// Walks the model of a session ahead of the clock, and puts its events into the play buffer. When the sequencer has
/// sent one, it tells the views and the output manager. The session owns it.
///
/// Any event may be deleted while its messages wait in the buffer. So the buffer holds no pointers, only serial
/// numbers, and each note that has begun is remembered with the message that ends it.
class CMidiPlaybackFeeder
{
public:
    explicit CMidiPlaybackFeeder(CMidiPlaybackSession& session);
    ~CMidiPlaybackFeeder();
    CMidiPlaybackFeeder(const CMidiPlaybackFeeder&) = delete;
    CMidiPlaybackFeeder& operator=(const CMidiPlaybackFeeder&) = delete;

    CircularEventBuffer* GetBuffer() const { return buffer; }
    const CMidiFlatIterator* GetIterator() const { return iterator.get(); } ///< null unless it is prepared

    void Open();    ///< takes the play orders that the parts have now
    void Prepare(); ///< fills the buffer from the session's position on
    void Reset();   ///< lets go of the buffer's events and of its place in the model; tells nobody
    void ClearHighlights();
    /// Returns false when all has been played; when scrubbing, when the window holds nothing more.
    bool Refill();
    void OnEventTaken(uint64_t cookie);

    void ScrubTo(int32_t time);
    int32_t GetScrubPosition() const { return scrubPosition; }

    void AddTrack(CMidiTrack& track);
    void OnTrackRemoved(CMidiTrack& track);
    void OnEventDeleted(CMidiTrackEvent& event);

private:
    /// A message that somebody must hear of when it has been sent.
    struct InFlight
    {
        uint64_t serial;
        MidiEventRef reference; ///< for the end of a note, the note; without an event when that has been deleted
        uint32_t message;
    };

    struct SoundingNote
    {
        MidiEventRef reference;
        uint32_t endMessage;
        int32_t end;
        int part;
        const CMidiNote* heldAs = nullptr; ///< the note in which it has gone on behind a jump

        const CMidiNote* GetNote() const; ///< the struck one or heldAs; null when it has been deleted
    };

    std::vector<CMidiTrackEvent*> FindSettingsBehindJump() const;
    std::vector<uint32_t> FindControlsBehindJump() const; ///< as messages
    bool IsPlayed(const MidiEventRef& reference) const;
    bool IsHeldOver(const CMidiNote& note) const;
    bool IsMeantBehindEnd(const CMidiTrackEvent& event) const;
    void StartAt(int32_t time);
    /// Also strikes the notes that files have a little before the time, as played and rounded ones do at a barline.
    void BeginAt(int32_t time);
    std::vector<uint32_t> CollectStateAt(int32_t time);

    void FillForward();
    void QueueNext();
    void HoldOverJump(const CMidiSystem& entered, int32_t time);
    void QueueEvent(const MidiEventRef& reference, int32_t time);
    void QueueEnd(int32_t time);
    template <class Test>
    void EndNotes(int32_t latest, Test test);
    void Queue(int32_t time, uint32_t message, const MidiEventRef& reference = {});
    bool PutWaiting(); ///< returns false when the buffer is full
    bool FillWindow();

    void ApplyTakenEvent(const InFlight& taken);
    void Highlight(const MidiEventRef& reference, bool on);

    CMidiPlaybackSession& session;
    CircularEventBuffer* const buffer;
    std::unique_ptr<CMidiFlatIterator> iterator; ///< stands on the next thing to put
    bool finished = false;                       ///< it has come to the end, and does not loop
    std::optional<std::vector<uint32_t>> loopState;

    std::deque<SequencerEvent> waiting; ///< for room in the buffer
    std::deque<InFlight> inFlight;
    uint64_t lastSerial = 0;
    std::vector<SoundingNote> sounding; ///< their beginnings have been put, their ends not yet
    std::vector<MidiEventRef> highlighted;

    int32_t scrubPosition = 0;
};

} // namespace vx
