// Scores that come from MusicXML and MIDI files, and go to MusicXML.

#include "FullDisk.h"
#include "IO/MusicXmlComposer.h"
#include "MIDI/Listening.h"
#include "MIDI/MidiComposer.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"
#include "ProgramTest.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ShortScore.h"

#include <QCheckBox>
#include <QComboBox>

namespace vx {

namespace {

// SetUp() starts the program for each test. Some tests call Start() again in a loop to begin every
// round afresh.
class OtherFormats : public ProgramTest
{
protected:
    void SetUp() override { Start(); }

    CString MakeSong() const { return MakeFile("song.xml", QByteArray::fromStdString(compose::Song())); }

    CString MakeMidiFile() const
    {
        // The notes are played slightly off the beat: 60 starts at tick 2, and 64 at 118 instead
        // of 120. The conversion has to straighten them.
        const MidiBytes bytes = MidiComposer().Track().Track().Note(2, 115, 60).Note(118, 480, 64).Finish();
        // QByteArray copies the data, so the local bytes may go when the function returns.
        return MakeFile("played.mid", QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size())));
    }

    static std::string ListMusic(CVexmora4Doc& document)
    {
        return ListShortScore(document.GetScore().GetParts().front()->GetSystemManager(), 0);
    }
};

TEST_F(OtherFormats, AScoreIsSavedAsMp3OrTheFailureIsTold)
{
    // A soundfont has to be set before the export, which needs one to produce any sound.
    app->SetString(FluidSynthProperties[0].soundfonts, SmallSoundfont);
    Open(MakeSong());
    replies = {ChooseFile(PathOf("sung"))};
    Run(commands::SaveAsMp3);
    // The name was given without a suffix, and ".mp3" is added. Key 65 is the first note of the
    // song.
    EXPECT_EQ(Sound::OfMp3(PathOf("sung.mp3").ToQString()).FindKey(0.05, 0.2), 65);
    EXPECT_TRUE(messages.isEmpty());

    // The disk counts as full for as long as this object lives, here until the end of the test.
    const FullDisk full;
    replies = {ChooseFile(PathOf("other"))};
    Run(commands::SaveAsMp3);
    EXPECT_EQ(messages.filter(QStringLiteral("Exporting to MP3 failed\n")).size(), 1);
}

TEST_F(OtherFormats, AMusicXmlFileOpensAsAScoreOrIsCalledCorrupted)
{
    // The first 900 bytes are XML that breaks off, while the next file is well-formed but has the
    // wrong root element. Both get the same message.
    EXPECT_EQ(Open(MakeFile("cut.xml", Contents(MakeSong()).left(900))), nullptr);
    EXPECT_EQ(Open(MakeFile("other.xml", "<html/>")), nullptr);
    EXPECT_EQ(messages.filter(QStringLiteral("File corrupted")).size(), 2);
    // "PK" is how a ZIP archive begins.
    EXPECT_EQ(Open(MakeFile("song.mxl", "PK")), nullptr);
    EXPECT_TRUE(messages.last().contains(QStringLiteral("song.mxl is compressed MusicXML")));
    EXPECT_EQ(Open(MakeFile("turned.xml", "<score-timewise><measure/></score-timewise>")), nullptr);
    EXPECT_TRUE(messages.last().contains(QStringLiteral("turned.xml is timewise MusicXML")));
    EXPECT_EQ(Open(MakeFile("page.JPG", "\xFF\xD8")), nullptr);
    EXPECT_TRUE(messages.last().contains(QStringLiteral("save it as TIFF")));
    EXPECT_EQ(CountWindows(), 0);

    CVexmora4Doc* song = Open(MakeFile("song.musicxml", Contents(MakeSong())));
    ASSERT_NE(song, nullptr);
    // The first bar is an upbeat of one quarter in a metre of three. A "t" marks triplets and "~"
    // a tie into the next bar.
    EXPECT_EQ(ListMusic(*song), "4:65 | 4.:70 8:72 8t:74 8t:73 8t:74 | 2:77~ 4:77 | 4:67 4:r");
    // Opening a file is not a step that could be undone. The five messages are those of the
    // refused files above, so the good one adds none.
    EXPECT_FALSE(song->GetHistory().CanUndo());
    EXPECT_EQ(messages.size(), 5);
}

TEST_F(OtherFormats, TheFileThatAScoreWasOpenedFromIsNotOfferedForItsExport)
{
    Open(MakeSong());
    replies = {[](QWidget& dialog) {
        EXPECT_EQ(Find<QLineEdit>(dialog, "fileNameEdit").text(), QStringLiteral("song 2.xml"));
        dialog.close();
    }};
    Run(commands::SaveAsMusicXml);
    // The name is checked inside the reply, so without this line the test would pass even if no
    // dialog appeared.
    EXPECT_TRUE(replies.empty());
}

TEST_F(OtherFormats, AFailedExportIsToldAndLeavesTheOlderFile)
{
    CVexmora4Doc& song = *Open(MakeSong());
    const CString path = MakeFile("older.xml", "older");
    {
        const FullDisk disk;
        EXPECT_FALSE(song.SaveInFormat(path, SaveFormat::MusicXml));
    }
    // Linux lets nobody create files in /proc, so this fails at opening and not at writing.
    EXPECT_FALSE(song.SaveInFormat("/proc/song.xml", SaveFormat::MusicXml));
    EXPECT_EQ(messages.size(), 2);
    EXPECT_EQ(Contents(path), "older");
    // These are "song.xml" and "older.xml". A temporary file left behind would be counted as well,
    // even a hidden one.
    EXPECT_EQ(QDir(PathOf("").ToQString()).entryList(QDir::Files | QDir::Hidden).size(), 2);

    EXPECT_TRUE(song.SaveInFormat(path, SaveFormat::MusicXml));
    EXPECT_TRUE(Contents(path).contains("<text>riv</text>"));
}

TEST_F(OtherFormats, AnExportOfSeveralPartsReplacesNoFileWithoutAQuestion)
{
    CVexmora4Doc& song = *Open(MakeSong());
    // With two parts the export writes one file for each, "new_part1.xml" and "new_part2.xml", and
    // not "new.xml".
    song.GetScore().InsertPartWithUndo(song.GetTransaction(), 1);
    MakeFile("new_part2.xml", "older");
    const Reply ok = Press(QDialogButtonBox::Ok), no = Press(QDialogButtonBox::No), yes = Press(QDialogButtonBox::Yes);
    // Each attempt brings two messages: one to confirm with OK, then the question about the
    // existing file. "No" stops the whole export before anything is written, so the first part
    // must not appear either.
    replies = {ok, no, ok, yes};
    EXPECT_FALSE(song.SaveInFormat(PathOf("new.xml"), SaveFormat::MusicXml));
    EXPECT_EQ(Contents(PathOf("new_part2.xml")), "older");
    EXPECT_FALSE(QFile::exists(PathOf("new_part1.xml").ToQString()));
    EXPECT_TRUE(song.SaveInFormat(PathOf("new.xml"), SaveFormat::MusicXml));
    EXPECT_TRUE(Contents(PathOf("new_part2.xml")).startsWith("<?xml"));
    EXPECT_EQ(messages.size(), 4);
}

TEST_F(OtherFormats, AMidiDocumentBecomesANewScore)
{
    CVexmora4Doc* played = Open(MakeMidiFile());
    replies = {Press(QDialogButtonBox::Cancel)};
    Run(commands::MidiToScore);
    EXPECT_EQ(CountWindows(), 1);

    replies = {Press(QDialogButtonBox::Ok)};
    ASSERT_TRUE(ActionOf(commands::MidiToScore).isEnabled());
    Run(commands::MidiToScore);
    ASSERT_EQ(CountWindows(), 2);
    // 64 begins at 118, which becomes 120, and ends at 598, which becomes 600. That makes three
    // quarters in the first bar, tied to one in the second.
    EXPECT_EQ(ListMusic(*ActiveDocument()), "4:60 2.:64~ | 4:64 2.:r");
    EXPECT_TRUE(ActiveDocument()->IsModified());
    // The conversion makes a new document and leaves the MIDI document as it was. The command is
    // disabled afterwards because the active document is now a score.
    EXPECT_FALSE(played->IsModified());
    EXPECT_FALSE(ActionOf(commands::MidiToScore).isEnabled());
    EXPECT_EQ(messages, QStringList());
}

// A MIDI document has no score to show, so the command leads to the same dialog as the conversion.
TEST_F(OtherFormats, AskingForTheScoreOfAMidiDocumentConvertsIt)
{
    Open(MakeMidiFile());
    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::ScoreView);
    ASSERT_EQ(CountWindows(), 2);
    EXPECT_TRUE(ActiveDocument()->IsScoreDocument());
}

TEST_F(OtherFormats, ImportingAMidiFileOpensAndConvertsIt)
{
    replies = {ChooseFile(MakeMidiFile()), Press(QDialogButtonBox::Ok)};
    Run(commands::ImportMidiFile);
    ASSERT_EQ(CountWindows(), 2);
    EXPECT_TRUE(ActiveDocument()->IsScoreDocument());
}

TEST_F(OtherFormats, TheNotationShowsTheChosenGrid)
{
    // The first note lasts 85 ticks of a quarter's 120. Grids of 120, 60, 30 and 40 ticks round
    // that to 120, 60, 90 and 80: a quarter, an eighth, a dotted eighth and a triplet quarter. The
    // space after each expected note rules out a tie.
    const MidiBytes bytes = MidiComposer().Track().Track().Note(0, 85, 60).Note(85, 395, 64).Finish();
    const CString path =
        MakeFile("grid.mid", QByteArray(reinterpret_cast<const char*>(bytes.data()), int(bytes.size())));
    const std::pair<const char*, const char*> cases[] = {
        {"1/4", "4:60 "}, {"1/8", "8:60 "}, {"1/16", "8.:60 "}, {"1/8 Triplet", "4t:60 "}};
    for (const auto& row : cases) {
        Start();
        replies = {ChooseFile(path), [&](QWidget& dialog) {
                       Find<QComboBox>(dialog, "comboBox1").setCurrentText(QLatin1String(row.first));
                       Press(QDialogButtonBox::Ok)(dialog);
                   }};
        Run(commands::ImportMidiFile);
        EXPECT_THAT(ListMusic(*ActiveDocument()), testing::StartsWith(row.second)) << row.first;
    }
}

TEST_F(OtherFormats, TheGridsOfTheConversionGoTogether)
{
    Open(MakeMidiFile());
    replies = {[](QWidget& dialog) {
        QComboBox* const lists[] = {&Find<QComboBox>(dialog, "comboBox1"), &Find<QComboBox>(dialog, "comboBox2")};
        const struct
        {
            int list;
            const char* chosen;
            const char* other;
        } cases[] = {{0, "1/32 Triplet", "1/16 Triplet"},
                     {1, "1/8 Triplet", "1/16 Triplet"},
                     {1, "1/32", "1/32"},
                     {1, "1/128", "1/16"},
                     {0, "1/4", "1/4"}};
        for (const auto& row : cases) {
            // Each case starts from 1/16 in both lists, whatever the one before has changed.
            for (QComboBox* list : lists)
                list->setCurrentText(QStringLiteral("1/16"));
            lists[row.list]->setCurrentText(QLatin1String(row.chosen));
            // The list that was changed must keep the choice. It is the other one that gives way.
            EXPECT_EQ(lists[row.list]->currentText(), QLatin1String(row.chosen));
            EXPECT_EQ(lists[1 - row.list]->currentText(), QLatin1String(row.other)) << row.chosen;
        }
        lists[0]->setCurrentIndex(0);
        EXPECT_TRUE(Find<QCheckBox>(dialog, "checkBox1").isChecked());
        dialog.close();
    }};
    Run(commands::MidiToScore);
    EXPECT_TRUE(replies.empty());
}

} // namespace

} // namespace vx
