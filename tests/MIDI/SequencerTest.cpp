// The sequencer by itself: its rings, its ports, its clock and its input.

#include "MIDI/LogDevices.h"
#include "MIDI/Timer/CircularEventBuffer.h"
#include "MIDI/Timer/SequencerListener.h"

#include <gmock/gmock.h>

#include <future>

namespace vx {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using namespace sequencer;

// Exercises the sequencer through its free functions and compares what reaches a log of sent
// messages, stamped by a timer that moves by hand. The fixture is itself the listener, and the
// clock takes events from the ring it owns. A test fills the ring, then calls Start or GoToTime16,
// then reads the log. From the lowest byte up a message holds status, key or controller, value and
// port, so 0x01643C90 strikes key 60 with velocity 100 on port 1.
constexpr uint32_t PortA = 1 << 24;

class SequencerTest : public testing::Test, protected ISequencerListener
{
protected:
    ~SequencerTest() override { FreeCircularBuffer16(buffer); }

    void OnPeriod(int32_t tick) override { periods.push_back(tick); }
    void OnTakenEvent(int32_t, uint64_t cookie) override { cookies.push_back(cookie); }
    void OnBufferEmpty() override { ++requests; }

    // The time doubles as the cookie, so the cookies collected by OnTakenEvent show which events
    // were taken.
    void Put(int32_t time, uint32_t message) { PutEvent16(buffer, {time, message, 0, uint64_t(time), 0}); }

    /// At 240 ticks a second.
    void Start(uint16_t flags = 0)
    {
        // A whole note gets 480 ticks, hence a quarter 120, and 500000 microseconds a quarter make
        // 240 ticks a second. This tempo is sent with 0 and not with Now, so tempos in the music
        // can still replace it.
        MidiMessage16(Command(SetResolution, 480 << 8), 0);
        MidiMessage16(Command(SetTempo, 500000), 0);
        log.Clear();
        ASSERT_TRUE(StartTimer16({1, 2000, 500, 20, 0, this, buffer, flags, 0b110}));
    }

    std::vector<uint32_t> Sent(const std::set<int32_t>& kinds = {}) const
    {
        std::vector<uint32_t> messages;
        for (const LogDevices::Entry& entry : log.Get(kinds))
            messages.push_back(entry.message);
        return messages;
    }

    std::vector<int> TimesOfNotes() const
    {
        std::vector<int> times;
        for (const LogDevices::Entry& entry : log.Get({status::NoteOn}))
            times.push_back(int(entry.time));
        return times;
    }

    EventLoop loop;
    ManualTimer timer;
    // Has to stand behind timer, whose address it holds.
    LogDevices log{&timer};
    CircularEventBuffer* buffer = AllocCircularBuffer16(4096);
    std::vector<int32_t> periods;
    std::vector<uint64_t> cookies;
    int requests = 0;
};

TEST_F(SequencerTest, ARingTakesAQuarterAheadAndKeepsAThirdBehind)
{
    int32_t put = 0;
    while (PutEvent16(buffer, {put}))
        ++put;
    EXPECT_EQ(put, 1024);
    EXPECT_TRUE(IsBufFull16(buffer));
    // 9000 events go round a ring of 4096 more than twice, so both ends wrap while it stays full.
    for (int32_t taken = 0; taken < 9000; ++taken) {
        ASSERT_EQ(GetEvent16(buffer)->time, taken);
        ASSERT_TRUE(PutEvent16(buffer, {put++}));
    }
    EXPECT_EQ(GetLastPutTime16(buffer), put - 1);

    // Turned round, the ring offers what it kept: 4096 / 3 = 1365 events, the last taken first.
    ChangeDir16(buffer);
    EXPECT_EQ(CountEventsAhead16(buffer), 1365);
    for (int32_t time = 8999; time > 7700; --time)
        ASSERT_EQ(GetEvent16(buffer)->time, time);

    ClearCircularBuffer16(buffer);
    EXPECT_EQ(GetLastPutTime16(buffer), INT32_MAX);
    Put(7, 0);
    Put(5, 0);
    EXPECT_EQ(GetEvent16(buffer)->time, 7);
    EXPECT_EQ(GetEvent16(buffer)->time, 5);
    EXPECT_FALSE(GetEvent16(buffer));
}

TEST_F(SequencerTest, MessagesAreFilteredTransposedAndScaled)
{
    struct Case
    {
        uint32_t command;
        uint32_t played;
        std::vector<uint32_t> sent;
    };
    const Case cases[] = {
        {ChannelCommand(SetTransposition, 1, 2, -3), 0x01643C92, {0x01643992}},
        {ChannelCommand(SetTransposition, 1, 2, -3), 0x01643C93, {0x01643C93}},
        {Command(SetTransposition, EveryChannel | 12), 0x02643C93, {0x02644893}},
        {Command(SetTransposition, EveryChannel | 12), 0x01647890, {}},
        {Command(ClearFilters, 0), 0x01640090, {}},
        {PortCommand(SetVelocityScale, 1, 50), 0x01653C90, {0x01323C90}},
        {PortCommand(SetVelocityScale, 1, 200), 0x01653C90, {0x017F3C90}},
        {ChannelCommand(SetFilter, 1, 0, FilterVolume), 0x014007B0, {}},
        {ChannelCommand(SetFilter, 1, 0, FilterVolume), 0x01400AB0, {0x01400AB0}},
        {ChannelCommand(SetFilter, 1, 0, FilterPrograms), 0x010005C0, {}},
        {ChannelCommand(SetFilter, 1, 0, FilterAll), 0x01643C90, {}},
        {ChannelCommand(SetFilter, 1, 0, FilterTransposition), 0x01643C90, {0x01643C90}},
        {RerouteCommand(1, 0, 2, 3), 0x01643C90, {0x02643C93}},
    };
    for (const Case& one : cases) {
        MidiMessage16(Command(Reset, 0), 0);
        GoToTime16(0, this, buffer);
        Put(0, one.played);
        // Sent after the event was put but before GoToTime16 takes it, so a filter acts when an
        // event leaves the ring. Velocity 101 at 50 percent gives 50, at 200 percent it stops at
        // 127, and key 120 raised by 12 is dropped.
        MidiMessage16(one.command, 0);
        log.Clear();
        GoToTime16(0, this, buffer);
        EXPECT_EQ(Sent(), one.sent) << std::hex << one.command << " " << one.played;
    }
}

// The filter is itself an event in the ring. It comes before the release of 62, which still gets
// through, so 60 is the one key left.
TEST_F(SequencerTest, SilencingEndsTheKeysThatAreDown)
{
    Put(0, PortA | 0x643C90);
    Put(0, PortA | 0x643E90);
    Put(0, ChannelCommand(SetFilter, 1, 0, FilterAll));
    Put(0, PortA | 0x003E80);
    GoToTime16(0, this, buffer);
    EXPECT_THAT(log.GetSounding(), ElementsAre(60));

    log.Clear();
    AllNotesOff16();
    std::vector<uint32_t> sent = Sent();
    // Two ports with 16 channels get three controllers each, pedal up, sound off and notes off,
    // and the key that is down gets one release.
    EXPECT_EQ(sent.size(), 2u * 16 * 3 + 1);
    sent.resize(4);
    EXPECT_THAT(sent, ElementsAre(0x010040B0, 0x01003C80, 0x010078B0, 0x01007BB0));
}

// Port n is bit n of the mask. Port 0x7F reaches the ports that are open by then, and 9, which
// does not exist, opens and sends nothing.
TEST_F(SequencerTest, AMessageOpensItsPort)
{
    EnableSound16(0b010);
    EXPECT_EQ(GetOpenPorts16(), 0b010u);
    log.Clear();
    MidiMessage16(0x020005C0, 0);
    MidiMessage16(0x7F0006C0, 0);
    MidiMessage16(0x090007C0, 0);
    EXPECT_EQ(GetOpenPorts16(), 0b110u);
    EXPECT_THAT(Sent(), ElementsAre(0x020005C0, 0x010006C0, 0x020006C0));
}

// The clock sets out from the first event, at 480. 240 ticks take 1000 ms, then 500 ms after the
// change at 720, then 2000 ms at the tempo of the user, which the one at 1200 no longer alters.
TEST_F(SequencerTest, TemposOfTheMusicCountUntilTheUserSetsOne)
{
    for (const int32_t time : {480, 720, 960, 1200, 1440}) {
        if (time == 720 || time == 1200)
            Put(time, Command(SetTempo, 250000));
        Put(time, PortA | 0x643C90);
    }
    Start();
    timer.Pass(1500);
    MidiMessage16(Command(SetTempo, 1000000), Now);
    timer.Pass(5000);
    EXPECT_THAT(TimesOfNotes(), ElementsAre(10, 1000, 1500, 3500, 5500));
}

// 110 ms have brought one period and no request. At 320 ms the clock stands at 76.8, so the events
// 0 to 76 make 77 cookies. Calls still waiting when the clock is stopped are dropped.
TEST_F(SequencerTest, ABusyListenerIsNotFloodedAndHearsNothingAfterAStop)
{
    for (int32_t time = 0; time < 300; ++time)
        Put(time, 0);
    Start();
    timer.Pass(100, false);
    timer.Pass(10);
    EXPECT_EQ(periods.size(), 1u);
    EXPECT_EQ(requests, 0);
    timer.Pass(200, false);
    timer.Pass(10);
    EXPECT_EQ(requests, 1);
    EXPECT_EQ(cookies.size(), 77u);

    timer.Pass(100, false);
    StopTimer16();
    timer.Pass(100);
    EXPECT_EQ(cookies.size(), 77u);
}

TEST_F(SequencerTest, ATickDoesNotWaitForTheLock)
{
    Put(0, PortA | 0x643C90);
    Start();
    {
        const MidiLock lock;
        // get() waits for the tick while this thread holds the lock, so a tick that waited for the
        // lock would hang here.
        std::async(std::launch::async, SequencerTick).get();
    }
    EXPECT_THAT(Sent(), IsEmpty());
    timer.Pass(10);
    EXPECT_EQ(Sent().size(), 1u);
}

TEST_F(SequencerTest, TheMetronomeAccentsTheBars)
{
    Start(clock_flag::PrimaryClick | clock_flag::SecondaryClick);
    timer.Pass(2100);
    EXPECT_THAT(TimesOfNotes(), ElementsAre(10, 510, 1010, 1510, 2010));
    EXPECT_THAT(Sent({status::NoteOn}), ElementsAre(0x01782A99, 0x015A2A99, 0x015A2A99, 0x015A2A99, 0x01782A99));
    // The fifth click began 90 ms ago and still sounds.
    EXPECT_EQ(Sent({status::NoteOff}).size(), 4u);
}

// A quarter has 24 clocks and 120 ticks, so a clock is worth 5. Those before the start and after
// the stop do not count; the three between stand for 0, 5 and 10, and the one after 0xFB reaches
// 15 and plays the note at 12.
TEST_F(SequencerTest, AnExternalClockDrivesIt)
{
    Put(0, PortA | 0x643C90);
    Put(12, PortA | 0x643E90); // after 50 ms
    Start(clock_flag::ExternalSync);
    for (const uint32_t status : {0xF8, 0xFA, 0xF8, 0xF8, 0xF8, 0xFC, 0xF8})
        MidiMessage16(Command(InjectInput, status), 0);
    EXPECT_THAT(log.GetSounding(), ElementsAre(60));
    for (const uint32_t status : {0xFB, 0xF8})
        MidiMessage16(Command(InjectInput, status), 0);
    EXPECT_THAT(log.GetSounding(), ElementsAre(60, 62));
}

TEST_F(SequencerTest, InputIsRecordedWithItsTimeAndPassedThrough)
{
    CircularEventBuffer* recorded = AllocCircularBuffer16(64);
    Start(clock_flag::Thru);
    StopTimer16();
    MidiMessage16(ChannelCommand(RouteEcho, 2, 3, 0), 0);
    ASSERT_TRUE(StartRecord16({1, this, buffer, recorded, 100, 400, true, 0}));
    for (const uint32_t message : {0x403C92, 0xF8, 0x003C82}) {
        timer.Pass(500);
        MidiMessage16(Command(InjectInput, message), 0);
    }
    timer.Pass(500);
    MidiMessage16(Command(InjectInput, 0x403E92), 0);
    StopRecord16();

    EXPECT_THAT(Sent(), ElementsAre(0x02403C93, 0x02003C83, 0x02403E93));
    std::vector<std::pair<int32_t, uint32_t>> events;
    while (const auto event = GetEvent16(recorded))
        events.emplace_back(event->time, event->forwardMessage);
    // Recording waits for the first note, which gets 100; the release comes 1000 ms or 240 ticks
    // later. The last note would be at 460, behind the end at 400, so it is echoed but not
    // recorded.
    EXPECT_THAT(events, ElementsAre(std::pair(100, 0x403C92), std::pair(340, 0x003C82), std::pair(400, 0xFC)));
    FreeCircularBuffer16(recorded);
}

} // namespace

} // namespace vx
