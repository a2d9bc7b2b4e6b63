/*
 * Checks copying, cutting, deleting and pasting of music by comparing what the tracks hold
 * afterwards, written as "start+length:key" in ticks. Two fixtures prepare a document: one runs
 * its tests on both a plain MIDI file and a score, the other on MIDI bars with changing metre,
 * tempo and program. The usual path is to select a range, store it with SaveSelectionAll, let the
 * clipboard copy from that stored selection, and paste or delete inside CheckStep. Tests that go
 * on from the starting document call Undo once first, so a paste or delete has to be a single undo
 * step.
 */
#include "MIDI/MidiClipboard.h"
#include "Framework/IO/EnfOutStream.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/Playback/MidiOutputManager.h"

#include <QFile>
#include <QTemporaryDir>

namespace vx {

namespace {

using Mode = MidiClipboard::PasteMode;
// A bar of 4/4 at 120 ticks per quarter: 4 * 120. It is the length of a whole note as well, which
// lets the score variant expect the same strings as the MIDI one.
constexpr int32_t BarTicks = 480;

/// Two tracks of twelve bars, in a MIDI document or in a score. Bars 3 and 4 hold a note across their barline; bar 9
/// has one that sounds into bar 10.
class MidiClipboardTest : public MidiFixture, public testing::WithParamInterface<bool>
{
protected:
    void SetUp() override
    {
        // Both branches must give the same notes, as the tests compare them with one set of
        // expected strings. Bar numbers in the score branch count from 0, so bar 2 begins at tick
        // 960.
        if (!GetParam()) {
            Open(MidiComposer()
                     .Track()
                     .Metre(0, 4, 2)
                     .Text(12 * BarTicks - 1, 1, "end")
                     .Track()
                     .Note(960, 960, 60)
                     .Note(3840, 960, 64)
                     .Note(5280, 480, 67)
                     .Track()
                     .Note(960, 480, 72, 1)
                     .Note(4320, 480, 74, 1)
                     .Finish());
        }
        else {
            MakeScore(2, 12);
            for (const auto& [bar, key] : {std::pair(2, 60), {8, 64}}) {
                CNoteChunk& first = *Write(0, bar, duration::Whole, {key}).front();
                // The two tied whole notes count as one note of 960 ticks, like the 960+960:60 and
                // 3840+960:64 of the MIDI branch.
                first.TieToNext(edit, *Write(0, bar + 1, duration::Whole, {key}).front(), false);
            }
            Write(0, 11, duration::Whole, {67});
            Write(1, 2, duration::Whole, {72});
            Write(1, 9, duration::Whole, {74});
        }
        // Lands at tick 1080, 120 ticks into the third bar and thus inside the range selected
        // below, so each pasted copy brings one more of these events.
        InsertMidiControlEventWithUndo(edit, MidiMeasure(1, 2), Track(1).GetInstrument(), 120, 91, 33);
        Part().SelectRange(2 * BarTicks, 4 * BarTicks, CMidi::AllChannels);
        midi.SaveSelectionAll(false);
    }

    // Number 91 is the controller that SetUp inserts. A paste of three copies gives 1 + 3 = 4, a
    // cut of the selection gives 0.
    int CountControllers()
    {
        const std::vector<CMidiTrackEvent*> events = Track(1).CollectEvents();
        return static_cast<int>(std::count_if(events.begin(), events.end(),
                                              [](auto* event) { return event->Is(status::ControlChange, 91); }));
    }

    // Saves the score to a temporary file and returns its bytes, so that two states can be
    // compared as a whole and not just by their notes.
    QByteArray ScoreFile()
    {
        // Declared before the file so that it is destroyed after it: the file is closed by the
        // time the folder is removed.
        const QTemporaryDir folder;
        QFile file(folder.filePath(QStringLiteral("score.enf")));
        CEnfOutStream out{CString(file.fileName())};
        document.GetScore().Write(out);
        EXPECT_TRUE(out.SaveFile() && file.open(QIODevice::ReadOnly));
        return file.readAll();
    }

    MidiClipboard clipboard;
};

TEST_P(MidiClipboardTest, PastesInEachMode)
{
    // Expected notes after pasting the two copied bars three times at tick 4320, so that the
    // copies fill 4320 to 7200. Replace cuts 3840+960:64 at 4320 and drops the 67 at 5280, which
    // lies in that range. MakeRoom splits the 64 and moves its second half by 2880 to 7200, and
    // the 67 to 8160. It also moves the 74 of the second track when just the first was copied,
    // since the tracks must stay together.
    const struct
    {
        Mode mode;
        bool allTracks;
        const char* first;
        const char* second;
    } cases[] = {
        {Mode::Add, false, "960+960:60 3840+960:64 4320+960:60 5280+480:67 5280+960:60 6240+960:60",
         "960+480:72 4320+480:74"},
        {Mode::Replace, false, "960+960:60 3840+480:64 4320+960:60 5280+960:60 6240+960:60", "960+480:72 4320+480:74"},
        {Mode::MakeRoom, false, "960+960:60 3840+480:64 4320+960:60 5280+960:60 6240+960:60 7200+480:64 8160+480:67",
         "960+480:72 7200+480:74"},
        {Mode::Add, true, nullptr, "960+480:72 4320+480:74 4320+480:72 5280+480:72 6240+480:72"},
        {Mode::Replace, true, nullptr, "960+480:72 4320+480:72 5280+480:72 6240+480:72"},
        {Mode::MakeRoom, true, nullptr, "960+480:72 4320+480:72 5280+480:72 6240+480:72 7200+480:74"},
    };
    const QByteArray scoreBefore = ScoreFile();
    // The last three rows leave the first track's notes out, because copying the second track too
    // must not change them; they are looked up in the row of the same mode, three places earlier.
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        // Copying reads the saved selection, so it is set up anew for each row after the paste and
        // Undo of the one before.
        midi.DeselectAll(true);
        Part().SelectRange(2 * BarTicks, 4 * BarTicks, CMidi::AllChannels);
        midi.SaveSelectionAll(false);
        ASSERT_TRUE(row.allTracks ? clipboard.CopyPart(Part()) : clipboard.CopyTrack(Track(1)));
        // An ASSERT inside the lambda leaves just the lambda. The outer macro makes such a failure
        // end the test, so that the checks below don't run on a failed paste.
        ASSERT_NO_FATAL_FAILURE(CheckStep([&] {
            ASSERT_TRUE(clipboard.Paste(Part(), {9 * BarTicks, 1, 3, row.mode}));
        }));
        EXPECT_EQ(Notes(1), cases[(&row - cases) % 3].first);
        EXPECT_EQ(Notes(2), row.second);
        EXPECT_EQ(CountControllers(), 4);
        // Making room shifts the whole system, so the touched measures begin in track 0; otherwise
        // they begin in the track that was pasted into.
        EXPECT_EQ(clipboard.GetTouchedMeasures(midi).front(), &MidiMeasure(row.mode == Mode::MakeRoom ? 0 : 1, 9));

        history.Undo();
        EXPECT_TRUE(ScoreFile() == scoreBefore);
        // The paste had reached past the twelfth bar. After Undo the list of touched measures must
        // end at the last bar that still exists, index 11.
        EXPECT_EQ(Part().GetSystemCount(), 12);
        EXPECT_EQ(clipboard.GetTouchedMeasures(midi).back()->GetSystem().GetIndex(), 11);
        // In a score the note event has its partner again after Undo; in a plain MIDI document it
        // has none.
        EXPECT_EQ(First(1, status::NoteOn).GetPartner() != nullptr, GetParam());
    }
}

TEST_P(MidiClipboardTest, CutsAndPastesIntoOtherTracks)
{
    // The note and the controller in the selected bars go from the document but stay in the
    // clipboard, from which both pastes below are served.
    CheckStep([&] { clipboard.CutPart(Part()); });
    EXPECT_EQ(Notes(1) + "|" + Notes(2), "3840+960:64 5280+480:67|4320+480:74");
    EXPECT_EQ(CountControllers(), 0);

    // The fifth value puts the music of both copied tracks into the one target track: 60 and 72
    // both arrive in track 2.
    CheckStep([&] { clipboard.Paste(Part(), {0, 2, 1, Mode::Add, true}); });
    EXPECT_EQ(Notes(2), "0+960:60 0+480:72 4320+480:74");
    // The sixth value asks for new tracks, which come after the existing ones as tracks 3 and 4.
    // The target need not be a barline: tick 60 is kept as it is.
    CheckStep([&] { clipboard.Paste(Part(), {60, 1, 1, Mode::Add, false, true}); });
    EXPECT_EQ(Notes(3) + "|" + Notes(4), "60+960:60|60+480:72");
}

TEST_P(MidiClipboardTest, KeepsNoteValuesFromADocumentWithFinerTicks)
{
    {
        // The source document is gone at the end of this block, before the paste, so the clipboard
        // must hold its content without leaning on the document it came from.
        CScoreDocument other;
        CMidi& source = other.GetMidi();
        ASSERT_TRUE(CMidiFileReader().ReadBytes(
            source,
            MidiComposer(1, 960).Track().Track().Note(960, 960, 50).Note(1920, 1, 51).Note(2400, 480, 52).Finish()));
        source.GetPart(0)->SelectRange(0, 3840, CMidi::AllChannels);
        source.SaveSelectionAll(false);
        ASSERT_TRUE(clipboard.CopyPart(*source.GetPart(0)));
    }
    CheckStep([&] { clipboard.Paste(Part(), {0, 2, 2}); });
    // With 960 ticks per quarter against 120, times are divided by 8. The copy runs from the first
    // note to the end of the last, 960 to 2880, which gives 1920 / 8 = 240 ticks between the two
    // copies. The note of 1 tick would become 0 long and is held at 1.
    EXPECT_EQ(Notes(2), "0+120:50 120+1:51 180+60:52 240+120:50 360+1:51 420+60:52 960+480:72 4320+480:74");
}

TEST_P(MidiClipboardTest, RefusesWhatCannotBeDone)
{
    const size_t steps = history.UndoCount();
    // Nothing has been copied yet. This and the other refused pastes must leave no undo step
    // behind, which the count below checks.
    EXPECT_FALSE(clipboard.Paste(Part(), {}));
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    // The clipboard holds two bars, so MostBars / 2 + 1 copies go past MostBars whether that is
    // odd or even.
    EXPECT_FALSE(clipboard.Paste(Part(), {0, 1, MostBars / 2 + 1, Mode::Add, false, true}));
    // This many copies of 960 ticks would overflow a 32-bit tick count, so the limit has to be
    // tested before the total length is worked out in that type.
    EXPECT_FALSE(clipboard.Paste(Part(), {0, 1, INT32_MAX}));
    EXPECT_EQ(history.UndoCount(), steps);

    // With the saved selection emptied a copy is refused, and the clipboard keeps what it held
    // before, still two bars long.
    midi.SetSavedSelectionAll(false, false);
    EXPECT_FALSE(clipboard.CopyPart(Part()));
    EXPECT_EQ(clipboard.GetLength(), 2 * BarTicks);
}

/// Four bars in which the drums end early, a key is held over a barline, and tempo, metre and program change at bar 3.
class MidiBarsTest : public MidiFixture
{
protected:
    void SetUp() override
    {
        // The bars begin at ticks 0, 480, 960 and 1320: two of 4/4 with 480 ticks, then 3/4 with
        // 360. The 38 at 480 ends at 1080, 120 ticks behind the barline. Tempo is given in
        // microseconds per quarter, so 400000 is 150 beats a minute and 500000 is 120.
        Open(MidiComposer()
                 .Track()
                 .Text(0, meta::TrackName, "Song")
                 .Tempo(0, 400000)
                 .Metre(0, 4, 2)
                 .Tempo(960, 500000)
                 .Metre(960, 3, 2)
                 .Track()
                 .At(0, {0xC0, 5})
                 .At(0, {0xB0, controller::Volume, 90})
                 .Note(120, 60, 36)
                 .Note(480, 600, 38)
                 .At(960, {0xC0, 6})
                 .Note(960, 60, 40)
                 .Note(1320, 60, 42)
                 .Finish());
    }

    // Drops the earlier selection first, as ranges would otherwise add up, and saves the new one
    // for the clipboard to copy from.
    void Select(int32_t from, int32_t to)
    {
        midi.DeselectAll(true);
        Part().SelectRange(from, to, CMidi::AllChannels);
        midi.SaveSelectionAll(true);
    }

    /// The times of all events of a kind.
    std::string Times(int track, int32_t kind, int32_t subType = 0)
    {
        std::string times;
        for (const CMidiTrackEvent* event : Track(track).CollectEvents())
            times += event->Is(kind, subType) ? " " + std::to_string(event->GetAbsoluteTime()) : "";
        return times;
    }
    // Times of name, tempo and metre in track 0 and of program changes in track 1, parted by bars.
    // The starting document gives " 0 | 0 960 | 0 960 | 0 960".
    std::string Settings()
    {
        return Times(0, status::Meta, meta::TrackName) + " |" + Times(0, status::Meta, meta::Tempo) + " |" +
               Times(0, status::Meta, meta::TimeSignature) + " |" + Times(1, status::ProgramChange);
    }

    MidiClipboard clipboard;
};

TEST_F(MidiBarsTest, KeepTheirLengthAndMoveWhatFollows)
{
    Select(480, 960);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    // The held note ends 120 ticks behind the bar, but the length stays that of the bar; otherwise
    // two copies would not follow each other on barlines.
    EXPECT_EQ(clipboard.GetLength(), BarTicks);
    CheckStep([&] { clipboard.Paste(Part(), {2 * BarTicks, 1, 2, Mode::MakeRoom}); });
    // The old 38 is cut at 960, where room is made, and its last 120 ticks go on behind the two
    // copies at 1920. The copied notes keep their full 600 ticks.
    EXPECT_EQ(Notes(1), "120+60:36 480+480:38 960+600:38 1440+600:38 1920+60:40 1920+120:38 2280+60:42");
    EXPECT_EQ(Settings(), " 0 | 0 1920 | 0 1920 | 0 1920");
    history.Undo();

    // Over the first bar, whose settings hold for the others
    CheckStep([&] { clipboard.Paste(Part(), {0, 1, 1, Mode::Replace}); });
    EXPECT_EQ(Notes(1), "0+600:38 480+600:38 960+60:40 1320+60:42");
    EXPECT_EQ(Settings(), " 0 | 0 960 | 0 960 | 0 960");
    history.Undo();

    // Before all others, and then a frame around one note, which is shorter than any bar
    CheckStep([&] { clipboard.Paste(Part(), {0, 1, 1, Mode::MakeRoom}); });
    EXPECT_EQ(Notes(1), "0+600:38 600+60:36 960+600:38 1440+60:40 1800+60:42");
    EXPECT_EQ(Settings(), " 0 | 0 1440 | 0 1440 | 0 1440");
    history.Undo();
    midi.DeselectAll(true);
    First(1, status::NoteOn).Select();
    midi.SaveSelectionAll(true);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] { clipboard.Paste(Part(), {480, 1, 1, Mode::MakeRoom}); });
    EXPECT_EQ(Notes(1), "120+60:36 480+60:36 540+600:38 1020+60:40 1380+60:42");
    // The gap is 60 ticks, the length of the one note. Tempo and program move with the music to
    // 1020, but the metre stays at 960, since 1020 is no barline.
    EXPECT_EQ(Settings(), " 0 | 0 1020 | 0 960 | 0 1020");
}

TEST_F(MidiBarsTest, LeaveTheMusicBehindThemItsTempoAndPrograms)
{
    Select(0, 480);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] { // Among bars of 3/4, where it takes two
        // Lives to the end of the lambda, so that it spans the paste and the reassignment of
        // instruments.
        const EditLevel level(edit, undo::Paste);
        clipboard.Paste(Part(), {1320, 1, 1, Mode::MakeRoom});
        Part().ReassignInstruments(edit);
    });
    // The 480 ticks take two bars of 360, so the 42 moves by 720 from 1320 to 2040, not by 480 to
    // a place within a bar.
    EXPECT_EQ(Notes(1), "120+60:36 480+600:38 960+60:40 1440+60:36 2040+60:42");
    // The copied bar brings its own tempo and program to 1320. At 2040 those of the old music are
    // set again, 120 beats a minute and program 6. The metre of the target stays.
    EXPECT_EQ(Settings(), " 0 | 0 960 1320 2040 | 0 960 | 0 960 1320 2040");
    EXPECT_EQ(static_cast<const CMidiTempo&>(*Track(0).FindEventAt(2040, status::Meta, meta::Tempo)).GetBpm(), 120);
    EXPECT_EQ(Track(1).FindEventAt(2040, status::NoteOn)->GetInstrument()->GetProgram(), 6);
}

TEST_F(MidiBarsTest, BeginInTheTempoInWhichTheyBeganBefore)
{
    Select(480, 1320); // The tempo is that of the first bar, and changes after one.
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] { clipboard.Paste(Part(), {1320, 1, 2, Mode::Replace}); });
    std::string tempos;
    for (const CMidiTrackEvent* event : Track(0).CollectEvents())
        if (event->IsMeta(meta::Tempo))
            tempos += std::to_string(event->GetAbsoluteTime()) + ":" +
                      std::to_string(static_cast<const CMidiTempo*>(event)->GetMicroseconds() / 1000) + " ";
    // The copy is 840 ticks long and holds no tempo event at its start, so the 400 in force there
    // is written at 1320 and again at 2160. Without it the second copy would begin in the 500 with
    // which the first one ends.
    EXPECT_EQ(tempos, "0:400 960:500 1320:400 1800:500 2160:400 2640:500 ");
}

TEST_F(MidiBarsTest, AreGoneWhenTheyAreTheLastOnes)
{
    const auto listEnds = [&] {
        return Times(0, status::Meta, meta::EndOfTrack) + Times(1, status::Meta, meta::EndOfTrack);
    };
    const std::string ends = listEnds();
    Select(480, 960);
    // A bar in the middle is emptied but keeps its time, so the track ends don't move.
    CheckStep([&] { clipboard.DeletePart(Part()); });
    EXPECT_EQ(listEnds(), ends);
    history.Undo();

    Select(960, 1680);
    CheckStep([&] { clipboard.DeletePart(Part()); });
    // The document now ends at 960, and the 38 that was held over that barline is shortened to end
    // with it.
    EXPECT_EQ(Notes(1), "120+60:36 480+480:38");
    EXPECT_EQ(listEnds(), " 960 960");
    history.Undo();
    EXPECT_EQ(listEnds(), ends);
}

TEST_F(MidiBarsTest, AreClearedOfMusicAlone)
{
    const std::string settings = Settings();
    Select(0, 480);
    CheckStep([&] { clipboard.DeletePart(Part()); });
    EXPECT_EQ(Notes(1), "480+600:38 960+60:40 1320+60:42");
    // Name, tempo, metre and program at tick 0 lie in the selected bar, yet stay because later
    // bars depend on them.
    EXPECT_EQ(Settings(), settings);

    // What sounds into a bar is no music of that bar.
    Select(960, 1320);
    CheckStep([&] { clipboard.CutTrack(Track(1)); });
    EXPECT_EQ(Notes(1), "480+480:38 1320+60:42");
    CheckStep([&] { clipboard.Paste(Part(), {1320, 1, 1}); });
    // The end of the 38 that reached into the cut bar was cut off but is not pasted. With no mode
    // given, the 42 already at 1320 stays beside the new note.
    EXPECT_EQ(Notes(1), "480+480:38 1320+60:42 1320+60:40");

    // An event that is chosen by itself goes.
    midi.DeselectAll(true);
    First(0, status::Meta, meta::Tempo).Select();
    midi.SaveSelectionAll(true);
    CheckStep([&] { clipboard.DeleteTrack(Track(0)); });
    EXPECT_EQ(Times(0, status::Meta, meta::Tempo), " 960");
}

/// Played notes begin a little before their barline, and end a little behind the next one.
TEST_F(MidiBarsTest, HoldWhatWasPlayedTooEarlyOrTooLong)
{
    Open(MidiComposer()
             .Track()
             .Track()
             .Note(0, 470, 60)
             .Note(479, 240, 62)
             .Note(840, 150, 64)
             .Note(958, 482, 65)
             .Note(1320, 300, 67) // Really held
             .Note(1500, 60, 69)
             .Note(1920, 60, 71)
             .Track()
             .Note(900, 200, 38, DrumChannel)
             .Note(1430, 40, 36, DrumChannel)
             .Finish());
    // A note slightly before a barline counts to the bar behind it: 479 to the bar at 480, 958 to
    // that at 960, the drum at 1430 to that at 1440. Copied to 1440, the 62 therefore starts at
    // 1439. A held note goes on behind a replaced bar, so of 1320+300:67 the part 1440+180
    // remains. The overhang of 30 ticks on the 64 is dropped instead, and so is that of 140 on the
    // drum.
    const struct
    {
        int32_t copied; ///< the start of a bar
        int32_t target; ///< -1 to delete the bar
        Mode mode;
        const char* piano;
        const char* drums;
    } cases[] = {
        {480, 1440, Mode::Replace,
         "0+470:60 479+240:62 840+150:64 958+482:65 1320+120:67 1439+240:62 1800+150:64 1920+60:71",
         "900+200:38 1860+200:38"},
        {480, 960, Mode::MakeRoom,
         "0+470:60 479+240:62 840+120:64 959+240:62 1320+150:64 1438+482:65 1800+300:67 1980+60:69 2400+60:71",
         "900+60:38 1380+200:38 1910+40:36"},
        {0, 960, Mode::Replace, "0+470:60 479+240:62 840+120:64 960+470:60 1440+180:67 1500+60:69 1920+60:71",
         "900+60:38 1430+40:36"},
        {480, -1, Mode::Replace, "0+470:60 958+482:65 1320+300:67 1500+60:69 1920+60:71", "1430+40:36"},
        {1440, -1, Mode::Replace, "0+470:60 479+240:62 840+150:64 958+482:65 1320+120:67 1920+60:71", "900+200:38"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        Select(row.copied, row.copied + BarTicks);
        ASSERT_TRUE(clipboard.CopyPart(Part()));
        CheckStep([&] {
            if (row.target < 0)
                clipboard.DeletePart(Part());
            else
                clipboard.Paste(Part(), {row.target, clipboard.GetFirstTrack(), 1, row.mode});
        });
        EXPECT_EQ(Notes(1), row.piano);
        EXPECT_EQ(Notes(2), row.drums);
        history.Undo();
    }
}

/// A volume that stands in a cleared bar also holds for all later ones, and a pedal that is lifted there stays up.
TEST_F(MidiBarsTest, LeaveTheControlsOfLaterMusicWhenTheyAreCleared)
{
    constexpr int Control = 0xB0;
    constexpr int Bend = 0xE0;
    Open(MidiComposer()
             .Track()
             .Track()
             .At(0, {Control, controller::Volume, 100})
             .At(0, {Control, controller::Sustain, 127})
             .Note(0, 60, 60)
             .At(480, {Control, controller::Sustain, 0})
             .At(490, {Control, controller::Volume, 50})
             .At(500, {Control, controller::Volume, 70})
             .At(500, {Bend, 0, 10})
             .At(600, {Bend, 0, 64})
             .Note(480, 60, 62)
             .At(960, {Control, controller::Volume, 80})
             .At(970, {Control, controller::Sustain, 127})
             .At(980, {Control, controller::Sustain, 0})
             .Note(960, 60, 64)
             .Note(1440, 60, 65)
             .Finish());
    const auto controls = [&] {
        std::string text;
        for (const CMidiTrackEvent* event : Track(1).CollectEvents()) {
            if (event->GetKind() == status::ControlChange || event->GetKind() == status::PitchBend)
                text += std::to_string(event->GetAbsoluteTime()) + ":" +
                        std::to_string(event->GetMessage(1) >> 16 & 0x7F) + " ";
        }
        return text;
    };
    Select(0, 480);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] { clipboard.Paste(Part(), {480, clipboard.GetFirstTrack(), 1, Mode::Replace}); });
    // The pedal and the bend that the replaced bar had left behind, 0 and 64, are set at 960, or
    // the pasted pedal would stay down. Volume needs no such event, as 80 is already there.
    EXPECT_EQ(controls(), "0:100 0:127 480:100 480:127 960:0 960:80 960:64 970:127 980:0 ");
    history.Undo();

    Select(480, 960);
    CheckStep([&] { clipboard.DeletePart(Part()); });
    // The last value of each control survives at its own time; 490:50 and 500:10 go because later
    // events in the bar override them.
    EXPECT_EQ(controls(), "0:100 0:127 480:0 500:70 600:64 960:80 970:127 980:0 ");
    Select(960, 1440);
    CheckStep([&] { clipboard.DeletePart(Part()); });
    // The pedal is pressed and lifted within this bar, so it is up before and after, and both
    // events can go. The volume still matters for the note at 1440.
    EXPECT_EQ(controls(), "0:100 0:127 480:0 500:70 600:64 960:80 ");
    EXPECT_EQ(Notes(1), "0+60:60 1440+60:65");
}

/// Nothing behind pasted bars tells that their pedal is up again, when it was never down before.
TEST_F(MidiBarsTest, TakeTheirControlsBackBehindThem)
{
    constexpr int Control = 0xB0;
    Open(MidiComposer()
             .Track()
             .Track()
             .Note(0, 60, 60)
             .Note(480, 60, 62)
             .At(960, {Control, controller::Volume, 40})
             .At(960, {Control, controller::Sustain, 127})
             .At(960, {0xD0, 50})
             .At(1000, {0xE0, 0, 96})
             .Note(960, 60, 64)
             .Finish());
    Select(960, 1440);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] { clipboard.Paste(Part(), {0, clipboard.GetFirstTrack(), 1, Mode::Replace}); });
    // Gives the data bytes of the event at 480, the first in the low byte and the second above it,
    // or -1 if there is no such event.
    const auto valueAt = [&](int32_t kind, int32_t number = 0) {
        const CMidiTrackEvent* event = Track(1).FindEventAt(480, kind, number);
        return event == nullptr ? -1 : static_cast<int>(event->GetMessage(1) >> 8);
    };
    // The first bar never set these controls, so defaults must be written behind the pasted bar:
    // volume 100, pedal up, bend in the middle at 64 and pressure 0.
    EXPECT_EQ(valueAt(status::ControlChange, controller::Volume), 100 << 8 | controller::Volume);
    EXPECT_EQ(valueAt(status::ControlChange, controller::Sustain), controller::Sustain);
    EXPECT_EQ(valueAt(status::PitchBend), 64 << 8);
    EXPECT_EQ(valueAt(status::ChannelPressure), 0);
}

/// Or what was struck before them, or in them, would sound on.
TEST_F(MidiBarsTest, ChangeThePedalWhereItIsDownOnBothSidesOfTheirBarlines)
{
    constexpr int Control = 0xB0;
    Open(MidiComposer()
             .Track()
             .Track()
             .Note(0, 60, 60)
             .At(480, {Control, controller::Sustain, 127})
             .Note(480, 60, 62)
             .Note(960, 60, 64)
             .At(1400, {Control, controller::Sustain, 0})
             .Finish());
    const auto pedals = [&] {
        std::string text;
        for (const CMidiTrackEvent* event : Track(1).CollectEvents()) {
            if (event->Is(status::ControlChange, controller::Sustain))
                text += std::to_string(event->GetAbsoluteTime()) +
                        (static_cast<const CMidiControlEvent*>(event)->GetValue() > 0 ? "v " : "^ ");
        }
        return text;
    };
    Select(480, 960);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] { clipboard.Paste(Part(), {960, clipboard.GetFirstTrack(), 1, Mode::MakeRoom}); });
    // The pedal is down on both sides of 960 and 1440, so it is lifted and pressed again at each
    // barline. The final lift moves with its music from 1400 to 1880.
    EXPECT_EQ(pedals(), "480v 960^ 960v 1440^ 1440v 1880^ ");
}

/// How far a bend reaches is told by several events together, mostly in the first bar.
TEST_F(MidiBarsTest, KeepTheParametersOfTheirChannelsWhenTheyAreCleared)
{
    MidiComposer file;
    file.Track().Track().At(0, {0xF0, 5, 0x7E, 0x7F, 9, 1, 0xF7});
    // Controls 101 and 100 choose a parameter, 6 and 38 set its value, and 127 in both ends the
    // choice. Keeping the last event of each number alone would lose the parameter and leave just
    // the ending, so all six have to stay in order.
    for (const auto& [number, value] : {std::pair{101, 0}, {100, 0}, {6, 12}, {38, 0}, {101, 127}, {100, 127}})
        file.At(0, {0xB0, number, value});
    Open(file.Note(0, 60, 60).Note(480, 60, 62).Finish());
    const size_t count = Track(1).CollectEvents().size();
    Select(0, 480);
    CheckStep([&] { clipboard.DeletePart(Part()); });
    EXPECT_EQ(Notes(1), "480+60:62");
    EXPECT_EQ(Track(1).CollectEvents().size(), count - 2) << "the beginning and the end of a note";
}

/// What a track plays is replaced by the silence of another bar too, but no track that was not copied.
TEST_F(MidiBarsTest, AreCopiedWithTheirSilence)
{
    Open(MidiComposer()
             .Track()
             .Track()
             .Note(0, 60, 60)
             .Track()
             .Note(0, 60, 62, 1)
             .Note(480, 60, 64, 1)
             .Track()
             .Note(0, 60, 65, 2)
             .Track()
             .Note(0, 60, 67, 3)
             .Note(1440, 60, 69, 3)
             .Finish());
    const auto select = [&](const std::vector<int>& tracks, int32_t bar) {
        midi.DeselectAll(true);
        for (const int track : tracks)
            Track(track).SelectRange(bar, bar + BarTicks, CMidi::AllChannels);
        midi.SaveSelectionAll(true);
        ASSERT_TRUE(clipboard.CopyPart(Part()));
    };
    const auto notes = [&] { return Notes(1) + "|" + Notes(2) + "|" + Notes(3) + "|" + Notes(4); };

    select({1, 2, 4}, BarTicks);
    CheckStep([&] { clipboard.Paste(Part(), {0, clipboard.GetFirstTrack(), 1, Mode::Replace}); });
    // Track 1 and track 4 were selected but silent, so their notes in the first bar are replaced
    // by nothing. Track 3 lies between the copied ones and keeps its 65.
    EXPECT_EQ(notes(), "|0+60:64 480+60:64|0+60:65|1440+60:69");
    history.Undo();

    // A bar without any note, to insert
    select({0, 1, 2, 3, 4}, 2 * BarTicks);
    CheckStep([&] { clipboard.Paste(Part(), {BarTicks, clipboard.GetFirstTrack(), 2, Mode::MakeRoom}); });
    // Two empty bars go in at 480, so whatever began there or later moves by 960 ticks in each
    // track, although no note was copied.
    EXPECT_EQ(notes(), "0+60:60|0+60:62 1440+60:64|0+60:65|0+60:67 2400+60:69");

    // A new track is another one than that from which its music comes.
    Track(2).SetNameWithUndo(edit, "Flute");
    select({2}, 0);
    CheckStep([&] { clipboard.Paste(Part(), {0, 1, 1, Mode::Add, false, true}); });
    // The name is appended to the notes, so the match shows that the new track did not take over
    // "Flute".
    EXPECT_EQ(Notes(5) + Track(5).GetName().ToStdString(), "0+60:62");
}

/// Who plays what in the saved file: "channel:program" of each program change.
TEST_F(MidiBarsTest, KeepEverySoundInTheFile)
{
    Open(MidiComposer().Track().Track().Note(0, 60, 60).Finish());
    const auto programs = [&] {
        std::string text;
        for (const std::string& line : LinesOf(RunMidicsv(Save()), "Program_c"))
            text += line.substr(line.find_last_of(',', line.find_last_of(',') - 1));
        return text;
    };
    CMidiInstrument& violin = *Track(1).GetInstrument();
    CheckStep([&] { violin.SetProgramWithUndo(edit, 40); });
    EXPECT_EQ(programs(), ", 0, 40");

    CMidiTrack& added = *InsertMidiTrackOp(edit, Part(), 2, "Flute");
    CMidiInstrument& flute = midi.GetInstrumentList().GetInstrumentForNewTrack(edit, added);
    InsertMidiNoteWithUndo(edit, *added.GetFirstMeasure(), &flute, 0, 60, 72, 80);
    flute.SetProgramWithUndo(edit, 73);
    EXPECT_EQ(programs(), ", 0, 40, 1, 73");
    // Moving the flute to channel 5 leaves channel 1 free, which the paste below makes use of.
    CheckStep([&] { EXPECT_TRUE(GetMidiOutputManager().MoveInstrument(flute, 0, 5)); });
    EXPECT_EQ(programs(), ", 0, 40, 5, 73");

    // Another file has its own sound on the channel of the violin.
    CScoreDocument other;
    ASSERT_TRUE(CMidiFileReader().ReadBytes(
        other.GetMidi(), MidiComposer().Track().Track().At(0, {0xC0, 19}).Note(480, 60, 48).Finish()));
    other.GetMidi().GetPart(0)->SelectRange(480, 960, CMidi::AllChannels);
    other.GetMidi().SaveSelectionAll(true);
    ASSERT_TRUE(clipboard.CopyPart(*other.GetMidi().GetPart(0)));
    CheckStep([&] { clipboard.Paste(Part(), {0, 1, 1}); });
    // The pasted notes used channel 0 with program 19, where the violin plays program 40 here.
    // They get channel 1 instead, so both sounds remain although they share a track.
    EXPECT_EQ(programs(), ", 0, 40, 1, 19, 5, 73");
}

// The parameter is true for the score and false for the plain MIDI document, and the names end up
// in those of the tests.
INSTANTIATE_TEST_SUITE_P(, MidiClipboardTest, testing::Bool(),
                         [](const auto& isScore) { return isScore.param ? "Score" : "Midi"; });

} // namespace

} // namespace vx
