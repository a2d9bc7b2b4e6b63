/*
 * Compares the flat iterator over a MIDI model with a plain sort of the same events. The sort lays
 * the bars out in play order, puts an entry without an event at each jump, and gives one list of
 * times and events that walks in both directions, random turns and seeks must reproduce. Files and
 * a score with repeats go through that comparison. A last test changes the model under a running
 * iterator, which is told of an added or removed track and of a removed event that still lies
 * ahead.
 */
#include "MIDI/MidiIterators.h"
#include "MIDI/MidiFixture.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/PlayOrder.h"

namespace vx {

namespace {

class MidiIteratorsTest : public MidiFixture
{
protected:
    /// Time, part, index in the play order, track (-1 for a jump), index in the measure, and the event.
    using Item = std::tuple<int32_t, int, int, int, size_t, const CMidiTrackEvent*>;
    using Seen = std::pair<int32_t, const CMidiTrackEvent*>;

    /// What a plain sort makes of all events.
    std::vector<Seen> SortAll()
    {
        // The counter in the fifth field keeps events of one track and time in the order in which
        // they were collected, so the sort never gets as far as comparing pointers.
        std::vector<Item> items;
        for (const auto& part : midi.GetParts()) {
            const auto order = part->CreatePlayOrder();
            int32_t start = 0;
            for (int entry = 0; entry < (order ? order->GetCount() : part->GetSystemCount()); ++entry) {
                const CMidiSystem& system = order ? *order->MidiSystemAt(entry) : *part->GetSystem(entry);
                // A bar whose predecessor in the model was not the one just played is reached by a
                // jump. Track -1 puts the jump before the events of the new bar, but behind those
                // that the earlier entry has at the same time.
                if (order && entry > 0 && order->MidiSystemAt(entry - 1) != system.GetPrevious())
                    items.emplace_back(start, part->GetIndex(), entry, -1, 0, nullptr);
                for (const auto& track : part->GetTracks()) {
                    const CMidiMeasure* measure = system.GetTrackMeasure(*track);
                    // A bar that repeats the one before is heard with that bar's events, and its
                    // own are passed over.
                    for (const CMidiTrackEvent* event :
                         (measure->RepeatsPrevious() ? measure->GetPrevious() : measure)->CollectEvents())
                        items.emplace_back(start + event->GetTimeOffset(), part->GetIndex(), entry, track->GetIndex(),
                                           items.size(), event);
                }
                // Time runs on along the play order, so a repeated bar gets later times in its
                // second pass.
                start += system.GetDuration();
            }
        }
        std::sort(items.begin(), items.end());
        std::vector<Seen> all;
        for (const Item& item : items)
            all.emplace_back(std::get<0>(item), std::get<5>(item));
        return all;
    }

    static Seen At(const IMidiIterator& iterator) { return {iterator.GetCurrentTime(), iterator.GetReference().event}; }

    static std::vector<Seen> Walk(IMidiIterator& iterator)
    {
        std::vector<Seen> seen;
        while (iterator.Next())
            seen.push_back(At(iterator));
        return seen;
    }

    void CheckAgainstSort()
    {
        const std::vector<Seen> all = SortAll();
        CMidiFlatIterator iterator(true, midi, true);
        ASSERT_EQ(Walk(iterator), all);
        // Next has just returned false at the end, so the turned iterator must begin with the last
        // event again.
        iterator.SetDirection(false);
        ASSERT_EQ(Walk(iterator), std::vector(all.rbegin(), all.rend()));

        // The fixed seed makes a failure come back at the same step.
        std::mt19937 random(1);
        // Time -1 lies before all events, which fits index -1: the first Next must give event 0.
        iterator.SeekInDirection(true, ValueMode::Current, -1);
        for (int step = 0, index = -1; step < 5000; ++step) {
            // At either end the walk has to turn. In between it picks a direction at about one
            // step in eight, forwards two times in three. After a turn at event 5 the next one is
            // 4, not 5 again.
            if (index == 0 || index + 1 == static_cast<int>(all.size()) || (index > 0 && random() % 8 == 0))
                iterator.SetDirection(index == 0 || (index + 1 < static_cast<int>(all.size()) && random() % 3 != 0));
            index += iterator.IsForward() ? 1 : -1;
            ASSERT_TRUE(iterator.Next());
            ASSERT_EQ(At(iterator), all[index]) << "step " << step;
            ASSERT_EQ(iterator.GetReference().message, iterator.IsForward() ? 1 : -1);
        }

        // A seek splits the list at its time: forwards come the events at or after it, backwards
        // those strictly before it. An event at exactly 300 is met only by the forward walk from
        // 300.
        for (int32_t time = 60; time < all.back().first; time += 240) {
            const auto first =
                std::partition_point(all.begin(), all.end(), [&](const Seen& seen) { return seen.first < time; });
            iterator.SeekInDirection(true, ValueMode::Current, time);
            ASSERT_EQ(Walk(iterator), std::vector(first, all.end())) << "from " << time;
            iterator.SeekInDirection(false, ValueMode::Current, time);
            ASSERT_EQ(Walk(iterator), std::vector(std::make_reverse_iterator(first), all.rend()))
                << "back from " << time;
        }
    }

    /// Bars 2 and 3 are repeated; on the second staff bar 3 repeats bar 2.
    void MakeRepeats()
    {
        MakeScore(3, 5);
        // The staves get 8, 4 and 2 notes a bar, each twice as long as on the staff above. The bar
        // with index 3 gets none.
        for (const int bar : {0, 1, 2, 4}) {
            for (int staff = 0; staff < 3; ++staff)
                Write(staff, bar, duration::Eighth - staff, std::vector<int>(8 >> staff, 60 + bar));
        }
        Bar(1).GetStartBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
        Bar(2).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
        Measure(1, 2).SetRepeatLastWithUndo(edit, true);
    }
};

TEST_F(MidiIteratorsTest, WalkAFileAsASortWould)
{
    Open(MidiComposer::Band(6, 12, 8));
    CheckAgainstSort();
    // Several events fall on time 480 here, among them a note without duration, so the order
    // within one time counts.
    Open(MidiComposer(2)
             .Track()
             .Note(0, 480, 60)
             .Note(480, 480, 60)
             .Track()
             .Metre(0, 3, 2)
             .Note(0, 480, 61)
             .Note(480, 0, 61)
             .Finish());
    CheckAgainstSort();
}

TEST_F(MidiIteratorsTest, WalkAScoreInItsPlayOrder)
{
    MakeRepeats();
    CheckAgainstSort();

    // The last bar begins at 1920 in the model, and two bars later when it is played.
    CMidiFlatIterator iterator(true, midi, true);
    // Bars 0 1 2 1 2 3 4 are played, 480 ticks each, so bar 4 comes after six others, at 6 * 480 =
    // 2880.
    iterator.SeekScoreTime(ValueMode::Current, 1920);
    ASSERT_TRUE(iterator.Next());
    EXPECT_EQ(iterator.GetCurrentTime(), 2880);
}

TEST_F(MidiIteratorsTest, GoOnWhenEventsAndTracksComeAndGo)
{
    Open(MidiComposer()
             .Track()
             .Text(0, 1, "a")
             .Text(10, 1, "b")
             .Text(30, 1, "c")
             .Track()
             .Text(20, 1, "d")
             .Text(40, 1, "e")
             .Finish());
    CMidiFlatIterator iterator(true, midi, false);
    ASSERT_TRUE(iterator.Next() && iterator.Next());
    First(0, status::Meta, meta::Text).DetachFromMeasure(); // an earlier one: the present one changes its index
    CMidiTrackEvent& waiting = First(1, status::Meta, meta::Text);
    // The iterator is told while the event is still in its measure.
    iterator.EventRemoved(waiting);
    waiting.DetachFromMeasure();

    CMidiTrack& added = Part().AppendTrack();
    for (const int32_t time : {5, 35})
        added.AddEventAt(CreateMidiTrackEvent(midi.NextObjectId(), status::Meta, meta::Marker), time);
    iterator.AddTrack(added);
    // The event at 20 is gone and the one added at 5 lies behind the present time 10, so 30 comes
    // next.
    ASSERT_TRUE(iterator.Next());
    EXPECT_EQ(iterator.GetCurrentTime(), 30);
    iterator.RemoveTrack(Track(0));
    // The event at 30 went with its track, and the iterator stands at 35 without a call of Next.
    EXPECT_EQ(iterator.GetCurrentTime(), 35);
    EXPECT_EQ(Walk(iterator).size(), 2u);
}

} // namespace

} // namespace vx
