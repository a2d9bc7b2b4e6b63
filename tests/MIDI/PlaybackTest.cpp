// Scores and MIDI files as they reach the devices and the views.

#include "MIDI/LogDevices.h"
#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "MIDI/Playback/PlayHints.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"

#include <gmock/gmock.h>

namespace vx {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Allowed on either side of the expected time.
constexpr double MostLateness = 15; // milliseconds

// As the first base of the test class this is built before the fixture and destroyed after it, so
// the devices are still there when the fixture's members go. The timer stands before the log,
// which is given its address.
struct Devices
{
    EventLoop loop;
    ManualTimer timer;
    LogDevices log{&timer};
};

/// Scores have 100 beats a minute: a bar takes 2400 ms.
class PlaybackTest : protected Devices, public MidiFixture
{
protected:
    CMidiPlaybackSession& Session() { return midi.GetPlaybackSession(); }

    /// A whole note in each bar, from key 60 upwards.
    void MakeScale(int barCount)
    {
        MakeScore(1, barCount);
        // The key, 60 plus the bar, tells in the log which bar was heard.
        for (int bar = 0; bar < barCount; ++bar)
            Write(0, bar, duration::Whole, {60 + bar});
    }

    void Start()
    {
        // The times that the tests expect count from the start, so the log is cleared just before
        // playing.
        log.Clear();
        midi.Play();
    }

    void PlayToEnd()
    {
        Start();
        // The timer is moved by hand, a second at a time. With the limit of 1000 seconds, playback
        // that does not end makes the test fail instead of blocking it.
        for (int second = 0; second < 1000 && midi.IsPlaying(); ++second)
            timer.Pass(1000);
        ASSERT_FALSE(midi.IsPlaying());
    }

    // Lists the keys in the order in which they were struck since the log was last cleared.
    std::vector<int> Struck() const
    {
        std::vector<int> keys;
        for (const LogDevices::Entry& entry : log.Get({status::NoteOn}))
            keys.push_back(FirstData(entry.message));
        return keys;
    }

    /// Times and keys; a negative key is the end of a note.
    void ExpectNotes(const std::vector<std::pair<double, int>>& expected)
    {
        const auto sent = log.Get({status::NoteOn, status::NoteOff});
        // The sizes are compared first, since the loop takes both lists by the same index.
        ASSERT_EQ(sent.size(), expected.size());
        for (size_t index = 0; index < sent.size(); ++index) {
            const auto& [time, message] = sent[index];
            ASSERT_EQ(FirstData(message) * (MessageKind(message) == status::NoteOn ? 1 : -1), expected[index].second);
            ASSERT_NEAR(time, expected[index].first, MostLateness) << "message " << index;
        }
    }

    // The sign goes on the barline at the end of the bar, so a StartRepeat behind bar 0 makes bar
    // 1 the first of the repeat.
    void SetBarline(int behindBar, CBarlineChunk::Kind kind)
    {
        Bar(behindBar).GetEndBarline()->SetParam(CBarlineChunk::KindParam, kind);
    }
    void AddJump(int behindBar, CJumpChunk::Kind kind)
    {
        // The barline becomes the owner of the jump.
        Bar(behindBar).GetEndBarline()->AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), kind));
    }
    void SetTempoMark(int bar, int beats)
    {
        CTempoMarkChunk::Insert(edit, Measure(0, bar), 0)->ChangeWithUndo(edit, duration::Quarter, 0, beats);
    }
};

TEST_F(PlaybackTest, EndingsJumpsAndTemposAreOnTime)
{
    MakeScale(6);
    // An ending begins behind the barline that has its numbers as bits: bar 1 is the first ending
    // and bar 2 the second, which closes behind it. The segno stands before bar 3, and behind bar
    // 4 the music goes back to it.
    Bar(0).GetEndBarline()->SetEndingNumbers(0b01);
    SetBarline(1, CBarlineChunk::EndRepeat);
    Bar(1).GetEndBarline()->SetEndingNumbers(0b10);
    Bar(2).GetEndBarline()->SetEndingCloses(true);
    AddJump(2, CJumpChunk::Segno);
    AddJump(4, CJumpChunk::DalSegno);
    SetTempoMark(2, 77);
    SetTempoMark(4, 163);
    PlayToEnd();

    std::vector<std::pair<double, int>> expected;
    double time = 0;
    // After the jump back from bar 4, bar 3 must have 77 again and not keep 163. A bar at 77 takes
    // 4 * 60000 / 77, about 3117 ms.
    for (const auto& [bar, beats] : std::vector<std::pair<int, int>>{
             {0, 100}, {1, 100}, {0, 100}, {2, 77}, {3, 77}, {4, 163}, {3, 77}, {4, 163}, {5, 163}}) {
        expected.emplace_back(time, 60 + bar);
        // The sum in this line moves the time on, so the end of one note is also the start of the
        // next.
        expected.emplace_back(time += 4 * 60000.0 / beats, -60 - bar);
    }
    ExpectNotes(expected);
    // After the end the session is ready to start over from the beginning.
    EXPECT_TRUE(Session().IsPrepared());
    EXPECT_EQ(Session().GetPosition(), 0);
}

TEST_F(PlaybackTest, ARepeatedSectionHasItsSoundAgain)
{
    constexpr int Piano = 0, Harmonium = 20;
    MakeScale(3);
    MidiChunkData change;
    change.value2 = Harmonium;
    {
        const EditLevel level(edit, undo::Properties);
        CMidiChunk::Insert(edit, Measure(0, 2), tags::ProgramChange, change);
    }
    SetBarline(0, CBarlineChunk::StartRepeat);
    SetBarline(2, CBarlineChunk::EndRepeat);
    const auto listSounds = [&] { // those of the notes, with their keys
        std::vector<std::pair<int, int>> sounds;
        // Stays -1 until a program is sent, so a note that is struck before that shows up in the
        // list.
        int program = -1;
        for (const LogDevices::Entry& entry : log.Get({status::NoteOn, status::ProgramChange})) {
            if (MessageKind(entry.message) == status::ProgramChange)
                program = FirstData(entry.message);
            else
                sounds.emplace_back(FirstData(entry.message), program);
        }
        return sounds;
    };
    PlayToEnd();
    // The order is 0 1 2 1 2. The change stands in bar 2, so bar 1 must get the piano back in the
    // second pass.
    EXPECT_THAT(listSounds(), ElementsAre(std::pair(60, Piano), std::pair(61, Piano), std::pair(62, Harmonium),
                                          std::pair(61, Piano), std::pair(62, Harmonium)));
    // This position counts along the play order: three bars have gone by, although bar 1 begins at
    // 480 in the score.
    Session().SetPosition(3 * 480); // where the second pass begins
    PlayToEnd();
    EXPECT_THAT(listSounds(), ElementsAre(std::pair(61, Piano), std::pair(62, Harmonium)));
}

TEST_F(PlaybackTest, ARepeatedSectionIsAsLoudAsBefore)
{
    constexpr int Usual = 100, Soft = 20;
    MakeScale(3);
    MidiChunkData change;
    change.value2 = controller::Volume;
    // The value is kept seven bits higher than the device gets it: 20 << 7 = 2560 is sent as 20.
    change.value3 = Soft << 7;
    {
        const EditLevel level(edit, undo::Properties);
        CMidiChunk::Insert(edit, Measure(0, 2), tags::ControlEvent, change);
    }
    // Without a start sign the repeat goes back to the beginning, which gives 0 1 2 0 1 2.
    SetBarline(2, CBarlineChunk::EndRepeat);
    const auto listVolumes = [&] { // of the notes
        std::vector<int> volumes;
        // Until a volume is sent, notes count as played at the usual one.
        int volume = Usual;
        for (const LogDevices::Entry& entry : log.Get({status::NoteOn, status::ControlChange})) {
            if (MessageKind(entry.message) == status::NoteOn)
                volumes.push_back(volume);
            else if (FirstData(entry.message) == controller::Volume)
                volume = static_cast<int>(SecondData(entry.message));
        }
        return volumes;
    };
    PlayToEnd();
    EXPECT_THAT(listVolumes(), ElementsAre(Usual, Usual, Soft, Usual, Usual, Soft));
    // Four bars lead to bar 1 in its second pass, which must have the usual volume although bar 2
    // was soft in the first.
    Session().SetPosition(4 * 480); // in the second pass
    PlayToEnd();
    EXPECT_THAT(listVolumes(), ElementsAre(Usual, Soft));
}

// Thousands of notes, with a tempo for each that no whole number of ticks a second would give.
TEST_F(PlaybackTest, AFineFileIsOnTimeAfterHalfAnHour)
{
    constexpr int Division = 960;
    constexpr int FirstBeat = 3200;
    constexpr int NoteCount = 3000;
    MidiComposer file(0, Division);
    // The notes begin 3200 quarters into the file, which at 0.470001 seconds each is about 25
    // minutes.
    file.Track().Tempo(0, 470001);
    std::vector<std::pair<double, int>> expected;
    double time = 0;
    for (int note = 0; note < NoteCount; ++note) {
        // Seven tempos take turns, from 400003 to 466669 microseconds a quarter.
        const int tempo = 400003 + note % 7 * 11111;
        // Notes follow each other after 120 ticks and last 60, an eighth and a sixteenth of a
        // quarter. In milliseconds that is tempo / 8000 and tempo / 16000, so 400003 gives about
        // 50 and 25.
        const int64_t tick = FirstBeat * Division + note * Division / 8;
        file.Tempo(tick, tempo).Note(tick, Division / 16, 40 + note % 40);
        expected.emplace_back(time, 40 + note % 40);
        expected.emplace_back(time + tempo / 16000.0, -40 - note % 40);
        time += tempo / 8000.0;
    }
    Open(file.Finish());
    // Starting at the first note makes the expected times count from 0. An error of only 0.01 ms a
    // note would add up to 30 ms over 3000 notes, twice what is allowed.
    Session().Seek(FirstBeat * Division);
    PlayToEnd();
    ExpectNotes(expected);
}

TEST_F(PlaybackTest, PositionsCountInBarsAndAlongThePlayOrder)
{
    MakeScale(3);
    SetBarline(0, CBarlineChunk::StartRepeat);
    SetBarline(1, CBarlineChunk::EndRepeat);
    // The order is 0 1 1 2, so bar 2 begins at 960 in the score and at 1440 when it is played. 40
    // ticks into it are therefore 1000 and 1480.
    EXPECT_EQ(Session().MapTimeToPlayOrder(0, 1000), 1480);
    EXPECT_EQ(Session().MapPlayOrderToTime(0, 1480), 1000);

    // Two entries on is bar 1 in its second pass: 960 along the play order, but 480 in the score.
    Session().SkipMeasures(2);
    EXPECT_EQ(Session().GetPlayPosition(), 960);
    EXPECT_EQ(Session().GetPosition(), 480);
    Start();
    timer.Pass(1200);
    midi.StopPlayback();
    EXPECT_TRUE(midi.IsPlaybackIdle());
    // 1200 ms are half a bar, so 240 ticks are added to 480.
    EXPECT_EQ(Session().GetPosition(), 720);
    EXPECT_THAT(Struck(), ElementsAre(61));

    Start();
    timer.Pass(1300);
    // By now 1200 ms have finished bar 1, whose note is not struck anew, and bar 2 has begun. Ten
    // bars back are more than there are, so the skip stops at the first bar and playback goes on
    // from there.
    Session().SkipMeasures(-10);
    timer.Pass(100);
    EXPECT_THAT(Struck(), ElementsAre(62, 60));
}

TEST_F(PlaybackTest, ARangeIsPlayedAloneAndLoopsInItsOwnTempo)
{
    MakeScale(5);
    SetTempoMark(2, 200);
    // The ends may come in either order: 2 to 1 plays bars 1 and 2.
    midi.playRange = {2, 1, false, false};
    PlayToEnd();
    // Bar 2 takes 1200 ms at 200 beats, bar 1 has the usual 2400, so a round lasts 3600 ms.
    ExpectNotes({{0, 61}, {2400, -61}, {2400, 62}, {3600, -62}});

    midi.playRange.loop = true;
    Start();
    // After 200 rounds of two notes the first note of the next round has just been struck, which
    // makes 401.
    timer.Pass(3600 * 200 + 100);
    const auto struck = log.Get({status::NoteOn});
    ASSERT_EQ(struck.size(), 401u);
    EXPECT_NEAR(struck.back().time, 3600 * 200, MostLateness);
    // 100 ms at 100 beats are 100 / 2400 * 480 = 20 ticks. If the tempo of bar 2 were kept in the
    // new round, it would be 40.
    EXPECT_NEAR(Session().GetPosition(), 480 + 20, 3);
}

TEST_F(PlaybackTest, ARangeEndsBeforeARepeatLeadsOutOfIt)
{
    MakeScale(6); // with the third bar as the first ending
    Bar(1).GetEndBarline()->SetEndingNumbers(0b01);
    SetBarline(2, CBarlineChunk::EndRepeat);
    Bar(2).GetEndBarline()->SetEndingNumbers(0b10);
    Bar(3).GetEndBarline()->SetEndingCloses(true);
    // The whole order is 0 1 2 0 1 3 4 5. Bars 1 to 3 give 61 63, because from the first pass of
    // bar 1 the way to bar 3 leads through bar 0, outside the range.
    const std::tuple<int, int, std::vector<int>> ranges[] = {{2, 2, {62}},         {1, 2, {61, 62}},
                                                             {0, 2, {60, 61, 62}}, {0, 4, {60, 61, 62, 60, 61, 63, 64}},
                                                             {3, 4, {63, 64}},     {1, 3, {61, 63}}};
    for (const auto& [first, last, keys] : ranges) {
        midi.playRange = {first, last, false, false};
        PlayToEnd();
        EXPECT_EQ(Struck(), keys) << first << " to " << last;
    }
}

TEST_F(PlaybackTest, ABarOfAFileBeginsWithNotesThatAreStruckBeforeItsBarline)
{
    // The barlines are at 480 and 960, each a tick after a note is struck.
    Open(MidiComposer().Track().Note(0, 478, 60).Note(479, 480, 61).Note(959, 480, 62).Finish());
    midi.playRange = {1, 1, false, true};
    Start();
    // A round takes 2000 ms, so 3900 ms end just before the third one.
    timer.Pass(3900);
    EXPECT_THAT(Struck(), ElementsAre(61, 61)) << "in each round once, without the next bar";
    midi.StopPlayback();
    midi.playRange = {};
    // The note at 959 lies a tick before this position and still has to be heard.
    Session().Seek(960);
    Start();
    timer.Pass(500);
    EXPECT_THAT(Struck(), ElementsAre(62));
}

TEST_F(PlaybackTest, TheStateAtABarlineIsThatAfterTheBarBefore)
{
    MakeScale(3);
    // The fermata is in the first bar. A start behind it must find the usual tempo, with 2400 ms
    // for each bar.
    Measure(0, 0).CollectVerticalEvents().front()->CollectStems().front()->SetFermataWithUndo(edit, 1);
    midi.FlushChanges();
    Session().Seek(480);
    PlayToEnd();
    ExpectNotes({{0, 61}, {2400, -61}, {2400, 62}, {4800, -62}});
}

TEST_F(PlaybackTest, SelectedMeasuresAndNewBarsCountAtTheNextStart)
{
    MakeScale(3);
    // This run comes before the insertion, so the next start has to take in a bar that the first
    // did not know.
    PlayToEnd();
    Manager().InsertSystemWithUndo(edit, 3, false);
    Write(0, 3, duration::Whole, {70});
    PlayToEnd();
    EXPECT_THAT(Struck(), ElementsAre(60, 61, 62, 70));
    Measure(0, 1).SelectMeasure();
    Measure(0, 2).SelectMeasure();
    PlayToEnd();
    EXPECT_THAT(Struck(), ElementsAre(61, 62));
    for (const int rangeBar : {3, 1, 2}) { // beside the selected bars, and at either end of them
        // The selected bars take precedence over the range, whether it touches them or not.
        midi.playRange = {rangeBar, rangeBar, false, false};
        PlayToEnd();
        EXPECT_THAT(Struck(), ElementsAre(61, 62)) << "range " << rangeBar;
    }
}

TEST_F(PlaybackTest, AnInterludeBehindARepeatIsNoPartOfItAndBringsNoSilence)
{
    MakeScale(4);
    // Freed from the metre, the bar holds just one half note.
    Bar(1).SetParam(CSystem::FollowMetre, 0);
    Measure(0, 1).DeleteAllChunks();
    Write(0, 1, duration::Half, {61});
    SetBarline(1, CBarlineChunk::EndRepeat);
    midi.FlushChanges();
    CMidiPart& part = *midi.GetPart(0);
    // The last bar, with key 63, is copied to the start of bar 2, which makes room for it. The
    // keys of the five bars are then 60 61 63 62 63.
    part.SelectRange(part.GetSystem(3)->GetStartTime(), part.GetEndTime(), CMidi::AllChannels);
    midi.SaveSelectionAll(true);
    MidiClipboard clipboard;
    ASSERT_TRUE(clipboard.CopyPart(part));
    ASSERT_TRUE(clipboard.Paste(
        part, {part.GetSystem(2)->GetStartTime(), clipboard.GetFirstTrack(), 1, MidiClipboard::PasteMode::MakeRoom}));
    EXPECT_EQ(part.GetSystemCount(), 5);
    PlayToEnd();
    // The pasted bar comes after the second pass only; as a part of the repeat it would be heard
    // in both.
    EXPECT_THAT(Struck(), ElementsAre(60, 61, 60, 61, 63, 62, 63));
}

TEST_F(PlaybackTest, TheUsersTempoOverrulesTheMusicsAndSurvivesAMove)
{
    MakeScale(4);
    SetTempoMark(2, 50);
    midi.Play();
    timer.Pass(100);
    // 250000 microseconds a quarter make 1000 ms a bar, and the tempo mark at bar 2 must not
    // change that.
    Session().SetTempo(250000);
    Session().Seek(480);
    // Cleared after the move, so that the expected times count from bar 1.
    log.Clear();
    // Stops just short of 2000 ms, where the note of bar 2 would end.
    timer.Pass(1990);
    ExpectNotes({{0, 61}, {1000, -61}, {1000, 62}});
    // Gives the tempo back to the music, which has 60000000 / 50 = 1200000 in bar 2.
    Session().SendTempoAt();
    EXPECT_EQ(Session().GetTempo(), 1200000);
}

TEST_F(PlaybackTest, AStartInTheMiddleHasTheSoundsOfThatPlace)
{
    MidiComposer file;
    file.Track().At(0, {0xC0, 5}).At(0, {0xB0, 7, 20}).Note(0, 50, 50).At(100, {0xC0, 9}).At(100, {0xB0, 7, 33});
    Open(file.Note(480, 100, 60).At(960, {0xC0, 70}).Note(960, 100, 61).Finish());
    // The start lies behind the changes at 100 and before the one at 960, so program 9 and volume
    // 33 are due, but not yet program 70.
    Session().Seek(480);
    Start();
    timer.Pass(100);
    int program = -1;
    int volume = -1;
    for (const auto& [time, message] : log.Get()) {
        // A message has its status in the lowest byte and the data above it: 0x07B0 is a change of
        // controller 7 on the first channel. The last value in the log is the one that counts.
        program = message % 256 == 0xC0 ? FirstData(message) : program;
        volume = message % 65536 == 0x07B0 ? SecondData(message) : volume;
    }
    EXPECT_EQ(program, 9);
    EXPECT_EQ(volume, 33);
    // The file sets no tempo, so the usual 500000 microseconds a quarter apply.
    EXPECT_EQ(Session().GetTempo(), 500000);
}

TEST_F(PlaybackTest, TiesAreHeldAcrossAJumpWhereOneLeadsIntoIt)
{
    MakeScore(1, 3);
    for (int bar = 0; bar < 3; ++bar)
        Write(0, bar, duration::Whole, {60});
    SetBarline(0, CBarlineChunk::StartRepeat);
    SetBarline(1, CBarlineChunk::EndRepeat);
    // In the order 0 1 1 2 the first tie holds the note of bar 0 through bar 1, from 0 to 4800.
    // With bar 1 tied as well, its note leads back into itself and then on to bar 2, so one strike
    // lasts until 9600.
    const std::vector<std::pair<double, int>> passes[] = {
        {{0, 60}, {4800, -60}, {4800, 60}, {7200, -60}, {7200, 60}, {9600, -60}}, {{0, 60}, {9600, -60}}};
    for (int bar = 0; bar < 2; ++bar) { // The second tie leads back over the repeat, and on.
        // The ties add up: in the second round the first one is still there.
        static_cast<CNoteChunk*>(MidiMeasure(1, bar).CollectNotes()[0]->GetNoteChunk())->TieToNextWithUndo(edit, false);
        log.Clear();
        PlayToEnd();
        ExpectNotes(passes[bar]);
        // Half of the expected messages are strikes, and the saved file must have as many.
        EXPECT_EQ(LinesOf(RunMidicsv(Save()), "Note_on_c").size(), passes[bar].size() / 2);
    }
}

TEST_F(PlaybackTest, TiesLeadFromOneEndingBackToTheRepeatAndIntoTheNext)
{
    // C~ |: ~C E | E C~ [1. ~C~ :| [2. ~C E
    MakeScore(1, 5);
    std::vector<CNoteChunk*> tied;
    for (const auto& [bar, value, keys] :
         std::vector<std::tuple<int, int, std::vector<int>>>{{0, duration::Whole, {60}},
                                                             {1, duration::Half, {60, 64}},
                                                             {2, duration::Half, {64, 60}},
                                                             {3, duration::Whole, {60}},
                                                             {4, duration::Half, {60, 64}}})
        for (CNoteChunk* note : Write(0, bar, value, keys))
            if (note->GetMidiKey() == 60)
                tied.push_back(note);
    // Each bar has one note on key 60, so the index is the bar: bars 0, 2 and 3 get a tie.
    for (const size_t first : {0, 2, 3})
        tied[first]->TieToNextWithUndo(edit, false);
    SetBarline(0, CBarlineChunk::StartRepeat);
    Bar(2).GetEndBarline()->SetEndingNumbers(0b01);
    SetBarline(3, CBarlineChunk::EndRepeat);
    Bar(3).GetEndBarline()->SetEndingNumbers(0b10);
    Bar(4).GetEndBarline()->SetEndingCloses(true);
    PlayToEnd();
    // The order is 0 1 2 3 1 2 4. The C struck in bar 2 at 6000 lasts through bar 3 into bar 1,
    // 1200 + 2400 + 1200 ms, and ends at 10800. In the second pass the same tie leads past bar 3
    // into bar 4, from 13200 to 15600.
    ExpectNotes({{0, 60},
                 {3600, -60},
                 {3600, 64},
                 {4800, -64},
                 {4800, 64},
                 {6000, -64},
                 {6000, 60},
                 {10800, -60},
                 {10800, 64},
                 {12000, -64},
                 {12000, 64},
                 {13200, -64},
                 {13200, 60},
                 {15600, -60},
                 {15600, 64},
                 {16800, -64}});
    EXPECT_EQ(LinesOf(RunMidicsv(Save()), "Note_on_c").size(), 8u);
}

TEST_F(PlaybackTest, ASlurThatLeadsIntoARepeatIsHeardOnceOnly)
{
    MakeScale(3);
    // The slur covers bars 0 and 1 and so reaches over the start of the repeat. In the second pass
    // bar 1 comes after bar 2 instead.
    CLongChunkData::CreateWithUndo(edit, tags::Slur, 0, {&Measure(0, 0), 0}, {&Measure(0, 1), MeasureWidth});
    SetBarline(0, CBarlineChunk::StartRepeat);
    SetBarline(2, CBarlineChunk::EndRepeat);
    PlayToEnd();
    EXPECT_THAT(Struck(), ElementsAre(60, 61, 62, 61, 62));
    int struckInFile = 0;
    // A strike with velocity 0 is the end of a note. Such lines end in ", 0" and are not counted.
    for (const std::string& line : RunMidicsv(Save()))
        struckInFile += line.find("Note_on_c") != std::string::npos && line.substr(line.size() - 3) != ", 0";
    EXPECT_EQ(struckInFile, 5);
}

TEST_F(PlaybackTest, ANoteDoesNotEndAnotherOnItsKey)
{
    MidiComposer file;
    Open(file.Track().Note(0, 240, 60).Track().Note(120, 240, 60).Track().Note(120, 60, 60, 1).Finish());
    PlayToEnd();
    // 120 ticks take 500 ms. The first note is over at 1000, but no end is sent then, since the
    // second holds the same key until 1500. The third ends at 750 without cutting off the others.
    ExpectNotes({{0, 60}, {500, 60}, {500, 60}, {750, -60}, {1500, -60}});
}

TEST_F(PlaybackTest, NothingHangs)
{
    MakeScale(4);
    // The cases below refer to this document, so it has to outlive the loop.
    CScoreDocument other;
    const std::vector<std::pair<const char*, std::function<void()>>> cases = {
        {"pause", [&] { midi.StopPlayback(); }},
        {"stop", [&] { midi.ResetPlayback(); }},
        {"seek", [&] { Session().Seek(1000); }},
        {"skip", [&] { Session().SkipMeasures(1); }},
        {"another document", [&] { other.GetMidi().Play(); }},
        {"new bar", [&] { Manager().InsertSystemWithUndo(edit, 1, false); }},
        {"other ports", [&] { GetMidiOutputManager().ApplyPortSelection(EnumerateMidiOutPorts(), 0b100); }},
        {"end of the program", StopSoundSystem},
    };
    for (const auto& [name, interrupt] : cases) {
        // Lets each case begin again with the first note, wherever the one before has left the
        // position.
        midi.ResetPlayback();
        Start();
        timer.Pass(500, false);
        ASSERT_THAT(log.GetSounding(), ElementsAre(60)) << name;
        interrupt();
        // Checked before the timer moves on: the interruption itself has to end the note.
        EXPECT_THAT(log.GetSounding(), IsEmpty()) << name;
        timer.Pass(100);
    }
}

TEST_F(PlaybackTest, ADocumentMayGoWhileItPlays)
{
    auto going = std::make_unique<CScoreDocument>();
    ASSERT_TRUE(CMidiFileReader().ReadBytes(going->GetMidi(), MidiComposer::Band(4, 20)));
    going->GetMidi().Play();
    // Goes on in small steps until a note sounds, so that the document is destroyed in the middle
    // of one.
    while (log.GetSounding().empty())
        timer.Pass(10, false);
    going.reset();
    EXPECT_THAT(log.GetSounding(), IsEmpty());
    timer.Pass(100);
    // Playback must not keep a pointer to the document that is gone.
    EXPECT_EQ(GetMidiPlayback().GetMidi(), nullptr);
}

// The long note begins in one filling of the buffer and ends in a later one.
TEST_F(PlaybackTest, ANoteThatIsEditedWhileItSoundsStillEnds)
{
    MidiComposer file;
    // The two notes last 3000 ticks, or 12500 ms, beside 2000 short ones on key 30.
    file.Track().Note(0, 3000, 100, 1).Note(0, 3000, 102, 1).Track();
    for (int time = 0; time < 4000; time += 2)
        file.Note(time, 1, 30);
    Open(file.Finish());
    Start();
    timer.Pass(100);
    // Both notes have been struck by now, so the ends for keys 100 and 102 must still be sent,
    // although the model no longer has notes on these keys.
    MidiMeasure(0, 0).FindNote(0, 100)->DeleteWithUndo(edit);
    MidiMeasure(0, 0).FindNote(0, 102)->SetPitchWithUndo(edit, 110);
    timer.Pass(13000);
    // After 13100 ms the long notes are over, while the short ones go on to 4000 ticks, about
    // 16700 ms. Key 30 may sound at this moment, or nothing.
    ASSERT_TRUE(midi.IsPlaying());
    EXPECT_THAT(log.GetSounding(), testing::Each(30));
}

TEST_F(PlaybackTest, ViewsHearOfNotesAndOfThePosition)
{
    struct Watched : CScoreDocument
    {
        void UpdateMidiViews(const MidiHint& hint) override
        {
            // Hints carry objects of different types, and a cast that does not fit gives null. A
            // positive key is a light that goes on, a negative one a light that goes off.
            if (const auto* light = dynamic_cast<CPlayHighlight*>(hint.object))
                lights.push_back(light->note.GetPitch() * (light->on ? 1 : -1));
            if (const auto* time = dynamic_cast<CPlayTimeHint*>(hint.object))
                positions.push_back(time->playing ? time->GetPartPosition(GetMidi().GetPart(0)) : -1);
        }
        std::vector<int> lights;
        std::vector<int> positions;
    } watched;
    struct : CMidiPlaybackListener
    {
        void OnPlaybackStarted(bool) override { heard += "started "; }
        void OnPlaybackStopped() override { heard += "stopped "; }
        std::string heard;
    } listener;
    const MidiBytes file = MidiComposer().Track().Note(0, 120, 60).Note(120, 900, 62).Finish();
    ASSERT_TRUE(CMidiFileReader().ReadBytes(watched.GetMidi(), file));
    GetMidiPlayback().AddListener(&listener);

    watched.GetMidi().Play();
    // 2500 ms are 600 ticks: the first note is over, and the second, from 120 to 1020, still
    // sounds.
    timer.Pass(2500);
    EXPECT_THAT(watched.lights, ElementsAre(60, -60, 62));
    EXPECT_EQ(watched.positions.back(), 600);
    watched.GetMidi().StopPlayback();
    // The views learn of the end within StopPlayback, the listener only when the timer moves on.
    EXPECT_THAT(watched.lights, ElementsAre(60, -60, 62, -62));
    EXPECT_EQ(watched.positions.back(), -1);
    EXPECT_EQ(listener.heard, "started ");
    timer.Pass(10);
    EXPECT_EQ(listener.heard, "started stopped ");
}

TEST_F(PlaybackTest, ScrubbingPlaysWhatThePointerPasses)
{
    MakeScale(4);
    SetBarline(0, CBarlineChunk::EndRepeat);
    midi.PlayFromView();
    log.Clear();
    // The key is 60 plus the bar of the score: 1000 / 480 leads to bar 2 and key 62. The pointer
    // may also go back, and the repeat behind bar 0 does not shift the times.
    for (const auto& [time, key] : {std::pair(100, 60), {1000, 62}, {1100, 62}, {700, 61}, {10, 60}, {1500, 63}}) {
        Session().ScrubTo(time);
        timer.Pass(10);
        EXPECT_THAT(log.GetSounding(), ElementsAre(key)) << time;
        EXPECT_EQ(Session().GetPosition(), time);
    }
    midi.StopPlayback();
    Session().Seek(480);
    PlayToEnd();
    EXPECT_THAT(Struck(), ElementsAre(61, 62, 63));
}

TEST_F(PlaybackTest, APreviewSoundsAsItsInstrumentAndEndsWithIt)
{
    MakeScale(1);
    CMidiInstrument& horn = *Track(1).GetInstrument();
    // Key 72 is heard as 72 - 7 = 65.
    horn.SetTranspose(-7);
    PlayPreviewNote(72, 0, &horn, true);
    EXPECT_THAT(log.GetSounding(), ElementsAre(65));
    // With true as the last argument the note before was left sounding; this call ends it and
    // leaves none.
    PlayPreviewNote(72, 0, &horn);
    EXPECT_THAT(log.GetSounding(), IsEmpty());
    EXPECT_FALSE(horn.IsRegistered());

    midi.Play();
    // Playback uses the horn as well, so the end of a preview must not take its registration away.
    PlayPreviewNote(72, 10, &horn);
    StopPreviewNote();
    EXPECT_TRUE(horn.IsRegistered());
    midi.StopPlayback();

    // This instrument belongs to no document, and its destruction alone has to end the note.
    auto guest = std::make_unique<CMidiInstrument>();
    PlayPreviewNote(40, 0, guest.get(), true);
    EXPECT_THAT(log.GetSounding(), ElementsAre(40));
    guest.reset();
    EXPECT_THAT(log.GetSounding(), IsEmpty());
}

// Two documents share the output

TEST_F(PlaybackTest, EachDocumentIsHeardAtItsOwnVolume)
{
    constexpr uint32_t HalfVolume = (CMidi::FullPortVolume + 1) / 2;
    MakeScale(1);
    CScoreDocument quiet;
    ASSERT_TRUE(CMidiFileReader().ReadBytes(quiet.GetMidi(), MidiComposer().Track().Note(0, 120, 72).Finish()));
    for (const CMidiOutPort& port : GetMidiOutputManager().GetPorts()) {
        quiet.GetMidi().SetPortVolumeA(HalfVolume, port.Index());
        quiet.GetMidi().SetPortVolumeB(HalfVolume, port.Index());
    }
    std::vector<int> velocities;
    // The score plays again after the quiet document, whose volume must not stay behind.
    for (CMidi* played : {&midi, &quiet.GetMidi(), &midi}) {
        played->ResetPlayback();
        log.Clear();
        played->Play();
        timer.Pass(100);
        velocities.push_back(SecondData(log.Get({status::NoteOn}).at(0).message));
    }
    // Half the port volume shows up as half the velocity.
    EXPECT_EQ(velocities[1], 90 / 2);
    EXPECT_EQ(velocities[2], velocities[0]);
    EXPECT_GT(velocities[0], 60);
}

TEST_F(PlaybackTest, NoPreviewChangesTheSoundsOfAnotherDocumentThatPlays)
{
    MakeScale(2);
    CScoreDocument other;
    const MidiBytes flute = MidiComposer().Track().At(0, {0xC0, 73}).Note(0, 120, 72).Finish();
    ASSERT_TRUE(CMidiFileReader().ReadBytes(other.GetMidi(), flute));
    CMidiInstrument& player = *other.GetMidi().GetFirstTrack()->GetInstrument();
    Start();
    timer.Pass(100);
    // The score's next strike is due at 2400 ms and the timer stands still, so new entries could
    // only come from the calls below.
    log.Clear();
    PlayPreviewNote(72, 0, &player, true);
    StopPreviewNote();
    other.GetMidi().ResetPlayback();
    EXPECT_THAT(log.Get(), IsEmpty());

    // Once the score has stopped, the same preview is heard.
    midi.StopPlayback();
    PlayPreviewNote(72, 0, &player, true);
    EXPECT_THAT(log.GetSounding(), ElementsAre(72));
}

// Ports and channels

TEST_F(PlaybackTest, EachNoteOfAnOrchestraHasItsOwnProgram)
{
    constexpr int Players = 28;
    constexpr int DrumKey = 100;
    MakeScore(Players, 1);
    for (int staff = 0; staff < Players; ++staff) {
        // Key and program both follow from the staff, so the key of a note tells which program it
        // needs: 53 is staff 3 with program 13. The drum key lies above the highest of these keys,
        // 77.
        Manager().GetStaff(staff)->GetVoiceInstrument(0).SetProgramWithUndo(edit, 1 + staff * 4);
        Write(staff, 0, duration::Half, {50 + staff, 50 + staff});
    }
    InsertMidiNoteWithUndo(edit, MidiMeasure(1, 0), midi.GetInstrumentList().GetDrumInstrument().get(), 0, 9, DrumKey,
                           90);

    // From 240 only the second note of each staff is left, and it must have its program at that
    // start too.
    for (const int32_t start : {0, 240}) {
        Session().Seek(start);
        PlayToEnd();
        // Holds the latest program for each port and channel. As the log is read in order, this is
        // what a note is struck with.
        std::map<std::pair<int, int>, int> programs;
        for (const auto& [time, message] : log.Get({status::ProgramChange, status::NoteOn})) {
            const std::pair place(MessagePort(message), MessageChannel(message));
            if (MessageKind(message) == status::ProgramChange) {
                programs[place] = FirstData(message);
                continue;
            }
            // The drum channel carries the drum note and no other, on whatever port.
            EXPECT_EQ(place.second == DrumChannel, FirstData(message) == DrumKey);
            EXPECT_EQ(programs[place], FirstData(message) == DrumKey ? 0 : 1 + (FirstData(message) - 50) * 4);
        }
        EXPECT_EQ(Struck().size(), start == 0 ? 2u * Players + 1 : Players);
    }
}

TEST_F(PlaybackTest, InstrumentsShareChannelsOnlyWhenTheyMust)
{
    struct Case
    {
        const char* programs; ///< a capital for an instrument with notes, a small letter for one without
        const char* channels;
        bool fits;
    };
    // Each digit is the expected channel of the instrument at the same place. Channel 9 is not
    // given out, which leaves 15. In the second row those without notes share f, in the third
    // equal programs share a channel, and in the last 16 different programs all have notes, so the
    // first and the last must share channel 0.
    const Case cases[] = {
        {"ABCDEFGHIJKLMNo", "012345678abcdef", true},
        {"xABCDEFGHIJKLMNyz", "f012345678abcdeff", true},
        {"AAAABBBBCCCCDDDDz", "33332222111100004", true},
        {"PONMLKJIHGFEDCBA", "012345678abcdef0", false},
    };
    // Leaves a single port, so that the channels can run out.
    ASSERT_TRUE(GetMidiOutputManager().ApplyPortSelection(EnumerateMidiOutPorts(), 0b100));
    for (const Case& one : cases) {
        CScoreDocument band;
        for (const char* letter = one.programs; *letter != 0; ++letter) {
            const auto instrument = band.GetInstrumentList().NewInstrument();
            instrument->SetProgramValue(*letter);
            // Only a capital gets an event and so counts as an instrument with notes.
            instrument->CountEvent(std::isupper(*letter) != 0, 1);
        }
        EXPECT_EQ(GetMidiOutputManager().AssignInstruments(band.GetMidi()), one.fits);
        std::string channels;
        for (const auto& instrument : band.GetInstrumentList().GetInstruments())
            channels += "0123456789abcdef"[instrument->GetChannel()];
        EXPECT_EQ(channels, one.channels);
    }
}

TEST_F(PlaybackTest, AnInstrumentMovesWhileItPlays)
{
    MakeScale(2);
    Start();
    timer.Pass(100);
    EXPECT_FALSE(GetMidiOutputManager().MoveInstrument(*Track(1).GetInstrument(), 3, 0));
    EXPECT_TRUE(GetMidiOutputManager().MoveInstrument(*Track(1).GetInstrument(), 2, 3));
    // Goes past 2400 ms, where the note of the second bar is struck.
    timer.Pass(2400);
    // The mask hides the velocity. The rest says port 2, key 0x3D = 61 and status 0x93, a strike
    // on channel 3.
    EXPECT_EQ(log.Get({status::NoteOn}).back().message & 0xFF00FFFF, 0x02003D93u);
    EXPECT_EQ(GetMidiOutputManager().GetPorts()[1].channels[0].program, CMidiOutChannel::Unused);
}

TEST_F(PlaybackTest, AFileDoesNotDependOnThePortsThatPlayTheScore)
{
    MakeScore(20, 1);
    for (int staff = 0; staff < 20; ++staff) {
        // Two neighbouring staves share each of the ten programs.
        Manager().GetStaff(staff)->GetVoiceInstrument(0).SetProgramWithUndo(edit, staff / 2);
        Write(staff, 0, duration::Whole, {60});
    }
    std::set<std::string> channelsAndPrograms;
    // Cuts off the track number before the first comma, so tracks with the same channel and
    // program make one entry. Ten entries mean that the two staves of a program have one channel
    // in the file.
    for (const std::string& line : LinesOf(RunMidicsv(Save()), "Program_c"))
        channelsAndPrograms.insert(line.substr(line.find(',')));
    EXPECT_EQ(channelsAndPrograms.size(), 10u);
    // On the devices each staff keeps a place of its own: fifteen fill one port, and the twentieth
    // is the fifth on another, with channel 4. Saving must leave that as it was.
    EXPECT_EQ(Track(20).GetInstrument()->GetPortIndex(), 2);
    EXPECT_EQ(Track(20).GetInstrument()->GetChannel(), 4);
}

} // namespace

} // namespace vx
