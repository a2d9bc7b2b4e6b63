#include "MIDI/MidiClipboard.h"
#include "Framework/IO/EnfOutStream.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/MidiFixture.h"

#include <QFile>
#include <QTemporaryDir>

namespace vx {

namespace {

using Mode = MidiClipboard::PasteMode;
constexpr int32_t BarTicks = 480;

/// Two tracks of twelve bars, in a MIDI document or in a score. Bars 3 and 4 hold a note across their barline; bar 9
/// has one that sounds into bar 10.
class MidiClipboardTest : public MidiFixture, public testing::WithParamInterface<bool>
{
protected:
    void SetUp() override
    {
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
                first.TieToNext(edit, *Write(0, bar + 1, duration::Whole, {key}).front(), false);
            }
            Write(0, 11, duration::Whole, {67});
            Write(1, 2, duration::Whole, {72});
            Write(1, 9, duration::Whole, {74});
        }
        InsertMidiControlEventWithUndo(edit, MidiMeasure(1, 2), Track(1).GetInstrument(), 120, 91, 33);
        Part().SelectRange(2 * BarTicks, 4 * BarTicks, CMidi::AllChannels);
        midi.SaveSelectionAll(false);
    }

    int CountControllers()
    {
        const std::vector<CMidiTrackEvent*> events = Track(1).CollectEvents();
        return static_cast<int>(std::count_if(events.begin(), events.end(),
                                              [](auto* event) { return event->Is(status::ControlChange, 91); }));
    }

    QByteArray ScoreFile()
    {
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
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        midi.DeselectAll(true);
        Part().SelectRange(2 * BarTicks, 4 * BarTicks, CMidi::AllChannels);
        midi.SaveSelectionAll(false);
        ASSERT_TRUE(row.allTracks ? clipboard.CopyPart(Part()) : clipboard.CopyTrack(Track(1)));
        ASSERT_NO_FATAL_FAILURE(CheckStep([&] {
            ASSERT_TRUE(clipboard.Paste(Part(), {9 * BarTicks, 1, 3, row.mode}));
        }));
        EXPECT_EQ(Notes(1), cases[(&row - cases) % 3].first);
        EXPECT_EQ(Notes(2), row.second);
        EXPECT_EQ(CountControllers(), 4);
        EXPECT_EQ(clipboard.GetTouchedMeasures(midi).front(), &MidiMeasure(row.mode == Mode::MakeRoom ? 0 : 1, 9));

        history.Undo();
        EXPECT_TRUE(ScoreFile() == scoreBefore);
        EXPECT_EQ(Part().GetSystemCount(), 12);
        EXPECT_EQ(clipboard.GetTouchedMeasures(midi).back()->GetSystem().GetIndex(), 11);
        EXPECT_EQ(First(1, status::NoteOn).GetPartner() != nullptr, GetParam());
    }
}

TEST_P(MidiClipboardTest, CutsAndPastesIntoOtherTracks)
{
    CheckStep([&] { clipboard.CutPart(Part()); });
    EXPECT_EQ(Notes(1) + "|" + Notes(2), "3840+960:64 5280+480:67|4320+480:74");
    EXPECT_EQ(CountControllers(), 0);

    CheckStep([&] { clipboard.Paste(Part(), {0, 2, 1, Mode::Add, true}); });
    EXPECT_EQ(Notes(2), "0+960:60 0+480:72 4320+480:74");
    CheckStep([&] { clipboard.Paste(Part(), {60, 1, 1, Mode::Add, false, true}); });
    EXPECT_EQ(Notes(3) + "|" + Notes(4), "60+960:60|60+480:72");
}

TEST_P(MidiClipboardTest, KeepsNoteValuesFromADocumentWithFinerTicks)
{
    {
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
    EXPECT_EQ(Notes(2), "0+120:50 120+1:51 180+60:52 240+120:50 360+1:51 420+60:52 960+480:72 4320+480:74");
}

TEST_P(MidiClipboardTest, RefusesWhatCannotBeDone)
{
    const size_t steps = history.UndoCount();
    EXPECT_FALSE(clipboard.Paste(Part(), {}));
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    EXPECT_FALSE(clipboard.Paste(Part(), {0, 1, MostBars / 2 + 1, Mode::Add, false, true}));
    EXPECT_FALSE(clipboard.Paste(Part(), {0, 1, INT32_MAX}));
    EXPECT_EQ(history.UndoCount(), steps);

    midi.SetSavedSelectionAll(false, false);
    EXPECT_FALSE(clipboard.CopyPart(Part()));
    EXPECT_EQ(clipboard.GetLength(), 2 * BarTicks);
}

INSTANTIATE_TEST_SUITE_P(, MidiClipboardTest, testing::Bool(),
                         [](const auto& isScore) { return isScore.param ? "Score" : "Midi"; });

} // namespace

} // namespace vx
