#pragma once

#include "MIDI/MidiTypes.h"

#include <memory>
#include <tuple>
#include <vector>

/// Walks through events in the order in which they sound:
///
///     CMidiFlatIterator iterator(true, midi, true);
///     while (iterator.Next())
///         Play(iterator.GetReference(), iterator.GetCurrentTime());
///
/// Along a play order their times count through it, so that a repeated bar has other times in each pass. Without one
/// they are the times of the model. An iterator must not outlive its tracks, nor a change of their bars.
namespace vx {

class CMidi;
class CMidiMeasure;
class CMidiPart;
class CMidiSystem;
class CMidiTrack;
class CMidiTrackEvent;
class PlayOrder;

/// What an iterator stands on: an event, a jump of the play order, or nothing.
struct MidiEventRef
{
    /// Where the event is played, when that is not its own measure: one that repeats an earlier one. For a jump, the
    /// measure that the walk has entered.
    CMidiMeasure* measure = nullptr;
    CMidiTrackEvent* event = nullptr;
    int message = 0; ///< The first one to send: 1 when it was reached going forwards, -1 going backwards.

    bool IsJump() const { return event == nullptr && measure != nullptr; }
};

class IMidiIterator
{
public:
    virtual ~IMidiIterator() = default;

    /// The next step yields the first event at or after the time, or going backwards the last one before it. A negative
    /// time stands for the end of the music at which the walk begins.
    virtual void Seek(ValueMode mode, int32_t time) = 0;
    /// The same for a time of the model. A bar that is played several times is found in its first pass.
    virtual void SeekScoreTime(ValueMode mode, int32_t time) = 0;
    void SeekInDirection(bool forward, ValueMode mode, int32_t time);
    /// Turns round on the spot. An iterator that has not started is at its end then, and the other way round.
    virtual void SetDirection(bool forward) = 0;
    virtual bool Next() = 0; ///< Returns false when nothing is left.

    virtual MidiEventRef GetReference() const = 0;
    virtual CMidiSystem* GetSystem() const = 0;
    /// Before the start and at the end it is the least or the greatest number, as the direction has it.
    virtual int32_t GetTime(ValueMode mode) const = 0;
    int32_t GetCurrentTime() const { return GetTime(ValueMode::Current); }

    virtual bool IsForward() const = 0;
    virtual bool IsAtStart() const = 0; ///< It was made or positioned, and has not stepped since.
    virtual bool IsAtEnd() const = 0;
    bool IsValid() const { return !IsAtStart() && !IsAtEnd(); }
};

/// Walks one track. Wherever the play order leaves the order of the bars, it yields a jump.
class CMidiTrackIterator : public IMidiIterator
{
public:
    CMidiTrackIterator(bool forward, CMidiTrack& track, std::shared_ptr<const PlayOrder> order = nullptr)
        : track(track), order(std::move(order)), forward(forward)
    {}

    void Seek(ValueMode mode, int32_t time) override;
    void SeekScoreTime(ValueMode mode, int32_t time) override;
    void SetDirection(bool newForward) override;
    bool Next() override;

    MidiEventRef GetReference() const override;
    CMidiSystem* GetSystem() const override;
    int32_t GetTime(ValueMode mode) const override;
    bool IsForward() const override { return forward; }
    bool IsAtStart() const override { return state == State::BeforeStart; }
    bool IsAtEnd() const override { return state == State::AtEnd; }

    CMidiTrack& GetTrack() const { return track; }
    const std::shared_ptr<const PlayOrder>& GetPlayOrder() const { return order; }
    /// How many bars are played before the present one. A jump counts with the bar that it leads to going forwards.
    int GetPlayIndex() const { return entry; }
    CMidiSystem* GetPrecedingSystem() const; ///< The bar that the walk has come from; null when there is none.

private:
    enum class State
    {
        BeforeStart,
        OnEvent,
        OnJump,
        AtEnd
    };
    static constexpr int NoEntry = -1;

    int CountEntries() const;
    CMidiSystem* SystemAt(int index) const;
    bool JumpsInto(int index) const;
    const CMidiMeasure& GetWalkedMeasure() const;
    size_t CountWalkedEvents() const; ///< Without those of a longer measure that come after the end of this one.
    void Position(int index, int32_t offset, ValueMode mode);
    size_t FindPresentEvent() const;
    bool StepForwardsFrom(size_t gap);
    bool StepBackwardsFrom(size_t gap);
    size_t EnterPrevious();
    bool Land(State newState);

    CMidiTrack& track;
    std::shared_ptr<const PlayOrder> order;
    bool forward;
    State state = State::BeforeStart;
    int entry = NoEntry;  ///< In the play order, or without one among the bars.
    int32_t baseTime = 0; ///< When that bar begins.

    CMidiTrackEvent* event = nullptr;
    size_t eventIndex = 0; ///< Where it was in its measure; edits may have moved it since.
    int message = 0;

    int32_t seekOffset = 0;
    ValueMode seekMode = ValueMode::Current;
};

/// Walks several tracks as one. At the same time the earlier part comes first; within a part the bar that is played
/// earlier, then the jump, of which each part reports only one, then the lower track.
class CMidiFlatIterator : public IMidiIterator
{
public:
    CMidiFlatIterator(bool forward, const CMidi& midi, bool withPlayOrders);
    CMidiFlatIterator(bool forward, const CMidiPart& part, std::shared_ptr<const PlayOrder> order);
    CMidiFlatIterator(bool forward, const std::vector<CMidiTrack*>& tracks, bool withPlayOrders);

    void Seek(ValueMode newMode, int32_t time) override;
    void SeekScoreTime(ValueMode newMode, int32_t time) override;
    void SetDirection(bool newForward) override;
    bool Next() override;

    MidiEventRef GetReference() const override;
    CMidiSystem* GetSystem() const override;
    int32_t GetTime(ValueMode timeMode) const override;
    bool IsForward() const override { return forward; }
    bool IsAtStart() const override { return !started && !lanes.empty(); }
    bool IsAtEnd() const override;

    const CMidiTrackIterator* GetCurrent() const;                               ///< Returns null without tracks.
    std::shared_ptr<const PlayOrder> GetPlayOrder(const CMidiPart& part) const; ///< Returns null when none is used.

    // Tell a running iterator of changes. When it stands on what goes, it steps on to the next reference.
    void AddTrack(CMidiTrack& track);
    void RemoveTrack(const CMidiTrack& track);
    void EventRemoved(const CMidiTrackEvent& event); ///< Call it while the event is still in its measure.

private:
    /// The iterator of one track, standing on the next reference that the track has to offer.
    struct Lane
    {
        std::unique_ptr<CMidiTrackIterator> iterator;
        bool reportsJumps;
        std::tuple<int32_t, int, int, int> place; ///< Time, part, bar and track; a jump has track -1.
    };

    void AddLane(CMidiTrack& track, std::shared_ptr<const PlayOrder> order);
    void Step(Lane& lane) const;
    bool ComesLater(const Lane& a, const Lane& b) const;
    void Reorder();

    std::vector<Lane> lanes; ///< A heap once it has started, with the present one in front.
    bool forward;
    bool withPlayOrders;
    bool started = false;
    ValueMode mode = ValueMode::Current;
};

} // namespace vx
