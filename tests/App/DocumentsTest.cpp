/*
 * Checks how documents and their files stay in step: opening, reloading, saving, exporting and
 * closing, with the failures in between. A test prepares files in a temporary folder, queues its
 * answers to the coming dialogs in the order in which they appear and then runs a command.
 * Afterwards it compares the messages, the windows, the modified flag and the bytes on disk. A
 * tempo serves as the mark that tells changed contents from stored ones.
 */
#include "App/FullDisk.h"
#include "App/ProgramTest.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Framework/Core/Paths.h"
#include "MIDI/Midi.h"
#include "Score/DocumentSettings.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <cstdio>

#include <QDir>
#include <QStorageInfo>
#include <QTemporaryDir>

namespace vx {

namespace {

class Documents : public ProgramTest
{
protected:
    Documents() { Start(); }

    // Changes the tempo through the transaction, so the document counts as modified and the change
    // can be undone. The value can be read back after a reload with TempoOf().
    static void ChangeTempo(CVexmora4Doc& document, int beats)
    {
        document.GetScore().SetDefaultTempoWithUndo(document.GetTransaction(), {duration::Quarter, 0, beats});
        ASSERT_TRUE(document.IsModified());
    }
    static int TempoOf(const CVexmora4Doc* document) { return document->GetScore().GetDefaultTempo().beatsPerMinute; }
};

} // namespace

// The absence of messages shows that neither the save nor the close asked anything. The second
// opening needs no reply, because the path is remembered.
TEST_F(Documents, AChangedScoreIsSavedAndComesBack)
{
    const CString path = MakeScore("a.enf");
    EXPECT_FALSE(ActionOf(commands::OpenLastScore).isEnabled());
    replies = {ChooseFile(path)};
    Run(commands::Open);
    ASSERT_EQ(CountWindows(), 1);
    ChangeTempo(*ActiveDocument(), 77);
    Run(commands::Save);
    Run(commands::Close);
    EXPECT_EQ(CountWindows(), 0);
    EXPECT_TRUE(messages.isEmpty());

    Run(commands::OpenLastScore);
    ASSERT_EQ(CountWindows(), 1);
    EXPECT_EQ(TempoOf(ActiveDocument()), 77);
    EXPECT_FALSE(ActiveDocument()->IsModified());
}

// A path that is open already gives no second document, hence the null result; its window comes to
// the front instead. With unsaved changes the user is asked: No keeps the 77, Yes loads the stored
// tempo.
TEST_F(Documents, OpeningOneAgainShowsItOrReloadsIt)
{
    const CString path = MakeScore("a.enf");
    CVexmora4Doc* first = Open(path);
    const int stored = TempoOf(first);
    Open(MakeScore("b.enf"));
    EXPECT_EQ(Open(path), nullptr);
    EXPECT_EQ(ActiveDocument(), first);
    EXPECT_EQ(messages, QStringList(("Document " + path + " is already open.").ToQString()));

    ChangeTempo(*first, 77);
    replies = {Press(QDialogButtonBox::No), Press(QDialogButtonBox::Yes)};
    Open(path);
    EXPECT_EQ(TempoOf(ActiveDocument()), 77);
    Open(path);
    // From here on the test goes by the active document and not by the first pointer, which was
    // taken before the reload.
    EXPECT_EQ(TempoOf(ActiveDocument()), stored);
    EXPECT_EQ(CountWindows(), 2);

    ChangeTempo(*ActiveDocument(), 77);
    ASSERT_TRUE(QFile::remove(path.ToQString()));
    // The user agrees to reload, but the file is gone. The open document must stay, with its
    // changes.
    replies = {Press(QDialogButtonBox::Yes)};
    EXPECT_EQ(Open(path), nullptr);
    EXPECT_EQ(CountWindows(), 2) << "the changes are all that is left";
    EXPECT_EQ(TempoOf(ActiveDocument()), 77);
}

// A document without changes may still need saving when its file no longer holds them. This
// applies when the file is missing and also when an older state has been put back in its place.
TEST_F(Documents, WhatWasSavedIsAskedForOnceMoreWhenItsFileIsLost)
{
    const CString path = MakeScore("a.enf");
    const QByteArray old = Contents(path);
    CVexmora4Doc* document = Open(path);
    ASSERT_TRUE(document->SaveIfModified());
    EXPECT_TRUE(messages.isEmpty());
    ChangeTempo(*document, 77);
    Run(commands::Save);

    ASSERT_TRUE(QFile::remove(path.ToQString()));
    replies = {Press(QDialogButtonBox::Cancel)};
    EXPECT_FALSE(document->SaveIfModified());
    EXPECT_TRUE(messages.last().contains(QLatin1String("deleted or moved")));

    QFile older(path.ToQString());
    ASSERT_TRUE(older.open(QIODevice::WriteOnly) && older.write(old) == old.size());
    older.close();
    // The answer leads to a new name, so the older file keeps its bytes and the document moves on
    // to b.enf.
    replies = {Press(QDialogButtonBox::Yes), ChooseFile(PathOf("b.enf"))};
    EXPECT_TRUE(document->SaveIfModified());
    EXPECT_EQ(Contents(path), old);
    EXPECT_EQ(document->GetPathName(), PathOf("b.enf"));
}

TEST_F(Documents, AFileWhoseNameComesFromAnOldSystemIsToBeRenamed)
{
    // The single byte 0xE4 followed by an s is not valid UTF-8. The C functions take such a name
    // as raw bytes, which a QString could not carry unchanged.
    const std::string path = PathOf("").ToStdString() + "G\344ste.enf"; // in Latin-1
    ASSERT_EQ(std::rename(MakeScore("a.enf").ToStdString().c_str(), path.c_str()), 0);
    EXPECT_EQ(Open(path.c_str()), nullptr);
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages[0].endsWith(QLatin1String("Please rename the file or its folder first.")))
        << messages[0].toStdString();
    EXPECT_EQ(CountWindows(), 0);
    std::remove(path.c_str()); // which the temporary folder could not do
}

// The user even agrees to replace the file, yet it belongs to another open document, so nothing is
// written. Saving under the document's own name with the same two answers works.
TEST_F(Documents, NoneIsSavedOverTheFileOfAnother)
{
    const CString path = MakeScore("a.enf");
    const QByteArray stored = Contents(path);
    Open(path);
    ChangeTempo(*Open(MakeScore("b.enf")), 77);
    const Reply replace = Press(QDialogButtonBox::Yes);
    replies = {ChooseFile(path), replace};
    Run(commands::SaveAs);
    EXPECT_EQ(messages.last(), ("Document " + path + " is already open.").ToQString());
    EXPECT_EQ(Contents(path), stored);
    EXPECT_TRUE(ActiveDocument()->IsModified());
    replies = {ChooseFile(PathOf("b.enf")), replace};
    Run(commands::SaveAs);
    EXPECT_FALSE(ActiveDocument()->IsModified());
}

// The link points to the folder it lies in, so link/a.enf and a.enf are two paths to one file.
// Comparing the paths as text would open it twice.
TEST_F(Documents, AFileInALinkedFolderIsTheSameFile)
{
    CVexmora4Doc* document = Open(MakeScore("a.enf"));
    ASSERT_TRUE(QFile::link(PathOf("").ToQString(), PathOf("link").ToQString()));
    EXPECT_EQ(Open(PathOf("link/a.enf")), nullptr);
    EXPECT_EQ(messages.size(), 1);
    EXPECT_EQ(ActiveDocument(), document);
}

// A save of our own must not raise the question later, while a foreign one must. After the user
// has agreed once, the file counts as ours again and the next save is silent.
TEST_F(Documents, WhatAnotherProgramHasSavedIsOnlyReplacedWhenTheUserAgrees)
{
    const CString path = MakeScore("a.enf");
    CVexmora4Doc& document = *Open(path);
    ChangeTempo(document, 77);
    Run(commands::Save);
    EXPECT_TRUE(messages.isEmpty());

    MakeFile("a.enf", "from elsewhere");
    ChangeTempo(document, 78);
    const Reply enter = [](QWidget& window) { QTest::keyClick(&window, Qt::Key_Return); };
    // Return takes the default button of the first question, which leaves the file alone. The
    // close then asks whether to save (Yes) and whether to replace (No), and so the window stays
    // open.
    replies = {enter, Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::No)};
    Run(commands::Save);
    Run(commands::Close);
    EXPECT_EQ(messages.size(), 3);
    EXPECT_EQ(CountWindows(), 1);
    EXPECT_TRUE(document.IsModified());
    EXPECT_EQ(Contents(path), "from elsewhere");

    replies = {Press(QDialogButtonBox::Yes)};
    Run(commands::Save);
    EXPECT_TRUE(Contents(path).startsWith("ENF "));
    ChangeTempo(document, 79);
    Run(commands::Save);
    EXPECT_FALSE(document.IsModified());
    EXPECT_EQ(messages.size(), 4);
}

// Imitates a drive that vanishes and leaves an empty folder at its mount point. A link to another
// file system stands for the mounted drive.
TEST_F(Documents, AFileWhoseStickHasComeLooseIsNotWrittenElsewhereUnasked)
{
    const QTemporaryDir stick(QStringLiteral("/dev/shm/stick-XXXXXX"));
    const QString folder = PathOf("stick").ToQString();
    // Needs two file systems: /dev/shm usually lies in memory. When the temporary folder is there
    // too, the change of disk can't be shown.
    if (QStorageInfo(stick.path()).rootPath() == QStorageInfo(PathOf("").ToQString()).rootPath())
        GTEST_SKIP() << "This machine has one disk.";
    ASSERT_TRUE(QFile::copy(MakeScore("a.enf").ToQString(), stick.filePath(QStringLiteral("a.enf"))));
    ASSERT_TRUE(QFile::link(stick.path(), folder));
    CVexmora4Doc& document = *Open(PathOf("stick/a.enf"));
    // Removes the link, not its target, and puts a plain folder in its place. The path is valid
    // again but leads to another disk.
    ASSERT_TRUE(QFile::remove(folder) && QDir().mkdir(folder));
    ChangeTempo(document, 77);
    replies = {Press(QDialogButtonBox::No)};
    Run(commands::Save);
    EXPECT_EQ(messages.size(), 1);
    EXPECT_TRUE(document.IsModified());
    EXPECT_TRUE(QDir(folder).isEmpty());
}

// The saved state is a place in the history: an undo moves away from it, a redo returns to it.
TEST_F(Documents, AnUndoAfterSavingIsAChange)
{
    CVexmora4Doc& document = *Open(MakeScore("a.enf"));
    ChangeTempo(document, 77);
    Run(commands::Save);
    Run(commands::Undo);
    EXPECT_TRUE(document.IsModified());
    Run(commands::Redo);
    EXPECT_FALSE(document.IsModified());
}

TEST_F(Documents, WhatCannotBeReadGivesOneMessageAndNoWindow)
{
    // This file is just the source for the halved one and isn't opened itself.
    const QByteArray score = Contents(MakeScore("whole.enf"));
    for (const CString& path :
         {MakeFile("cut.enf", score.left(score.size() / 2)), MakeFile("empty.enf", {}), MakeFile("no extension", "ENF"),
          PathOf("missing.enf"), MakeFile("cut.mid", QByteArray::fromHex("4d546864000000060001"))}) {
        messages.clear();
        EXPECT_EQ(Open(path), nullptr) << path;
        ASSERT_EQ(messages.size(), 1) << path;
        EXPECT_TRUE(messages.front().contains(FileTitleOf(path).ToQString())) << messages.front().toStdString();
        EXPECT_EQ(CountWindows() + app->CountDocuments(~0u), 0) << path;
    }
    EXPECT_TRUE(app->GetString(app_setting::LastScoreFile).IsEmpty());
}

// What follows the dot is no known ending. The save must keep the name as it is and add none.
TEST_F(Documents, AScoreOpensByWhatItHoldsWhenItsNameDoesNotTell)
{
    const CString path = MakeScore("Op. 12");
    ASSERT_NE(Open(path), nullptr);
    ChangeTempo(*ActiveDocument(), 77);
    Run(commands::Save);
    EXPECT_EQ(ActiveDocument()->GetPathName(), path);
    EXPECT_TRUE(messages.isEmpty());
}

// The drum keys stand once in the record of the whole score, and the staff must have taken them
// over. The first round reads that form, the second what the program has written itself.
TEST_F(Documents, AnOldScoreKeepsTheDrumsThatItHasForAllItsStaves)
{
    QByteArray listing = Contents(TEST_DATA "/enf/small.txt");
    QByteArray keys;
    // The keys rise by one from 40, so each position has a key of its own. The last one expected
    // is 64, 24 positions after the first.
    for (int key = 40; key < 40 + DrumSetMap::PositionCount; ++key)
        keys += ' ' + QByteArray::number(key);
    listing.replace("ENF\n", "ENF 575\n").replace("scor 0 ;", "scor 0 ; drumMap" + keys + " ;");
    const CString path = ComposeScore("old.enf", MakeFile("old.txt", listing));
    for (const bool isSavedAnew : {false, true}) {
        ASSERT_NE(Open(path), nullptr);
        const CStaff& staff = *ActiveDocument()->GetScore().GetParts().front()->GetSystemManager().GetStaff(0);
        EXPECT_EQ(staff.GetDrumSetMap().KeyForPosition(5, DrumSetMap::FirstPosition), 40) << isSavedAnew;
        EXPECT_EQ(staff.GetDrumSetMap().KeyForPosition(5, DrumSetMap::LastPosition), 64) << isSavedAnew;
        // Marks the unchanged score so that it is written anew. Closing it lets the next round
        // read the file instead of finding the document open.
        ActiveDocument()->SetModified(true);
        Run(commands::Save);
        Run(commands::Close);
    }
}

// Quotes are part of the name, even a single one at the end, and the ending comes after them.
TEST_F(Documents, WhatIsTypedIsTheNameQuotesAndAll)
{
    CVexmora4Doc& document = *Open(MakeScore("a.enf"));
    for (const char* name : {"Lied \"Heimat\" 1", "Single 12\""}) {
        replies = {ChooseFile(PathOf(name))};
        Run(commands::SaveAs);
        EXPECT_EQ(document.GetPathName(), PathOf(name) + ".enf");
    }
}

TEST_F(Documents, AMidiFileThatOpensCutShortSaysSo)
{
    // The second note lies far behind the last bar that a part can have.
    const QByteArray file = QByteArray::fromHex("4d546864 00000006 0001 0001 0078 4d54726b 0000000f"
                                                "00903c40 0a803c40 ffffff7f903e40");
    const CString path = MakeFile("long.mid", file);
    EXPECT_NE(Open(path), nullptr);
    EXPECT_EQ(messages, QStringList(("Event delta-time too big, track droped at position 22\n" + path).ToQString()));
}

// Three saves fail: the command, the save on closing and the one into a folder that doesn't exist.
// None may touch the old file, the name or the changes, and closing must be called off.
TEST_F(Documents, AFailedSaveIsToldAndChangesNothing)
{
    const CString path = MakeScore("a.enf");
    const QByteArray old = Contents(path);
    CVexmora4Doc& document = *Open(path);
    ChangeTempo(document, 77);
    {
        // The disk counts as full until the end of this block.
        const FullDisk disk;
        Run(commands::Save);
        replies = {Press(QDialogButtonBox::Yes)};
        Run(commands::Close);
    }
    EXPECT_FALSE(document.SaveInFormat(PathOf("no folder/b.enf"), SaveFormat::Enf));
    EXPECT_EQ(messages.filter(QStringLiteral("File save failed")).size(), 3);
    // Linux answers each write to this device with the error for a full disk, which gives the
    // message its reason.
    EXPECT_FALSE(document.SaveInFormat("/dev/full", SaveFormat::Enf));
    EXPECT_TRUE(messages.back().endsWith(QLatin1String("The disk is full"))) << messages.back().toStdString();
    ASSERT_EQ(CountWindows(), 1);
    EXPECT_TRUE(document.IsModified());
    EXPECT_EQ(document.GetPathName(), path);
    EXPECT_EQ(app->GetString(app_setting::LastScoreFile), path);
    EXPECT_EQ(Contents(path), old);
    // Hidden files count as well, so a temporary file left by a failed save would be found.
    EXPECT_EQ(QDir(PathOf("").ToQString()).entryList(QDir::Files | QDir::Hidden).size(), 1);
}

// The Yes to saving is followed by a file dialog, since the old place can't be written. The
// protected file stays as it was.
TEST_F(Documents, WhoClosesAScoreThatIsWriteProtectedChoosesAnotherPlace)
{
    const CString path = MakeScore("a.enf");
    const QByteArray old = Contents(path);
    CVexmora4Doc& document = *Open(path);
    ChangeTempo(document, 77);
    ASSERT_TRUE(QFile::setPermissions(path.ToQString(), QFile::ReadOwner));
    replies = {Press(QDialogButtonBox::Yes), ChooseFile(PathOf("b.enf"))};
    EXPECT_TRUE(document.SaveIfModified());
    EXPECT_EQ(document.GetPathName(), PathOf("b.enf"));
    EXPECT_EQ(Contents(path), old);
}

TEST_F(Documents, ACopyIsUntitledAndItsFirstSaveAsksForAName)
{
    CVexmora4Doc& source = *Open(MakeScore("a.enf"));
    source.SetPageInt(setting::FirstBarNumber, 17);
    // Set before the copy is made, so that the copy inherits the title. A slash can't be part of a
    // file name and becomes a hyphen in the proposal.
    source.GetScore().title = "Air / Dance";
    auto& scores = static_cast<CVexmoraMultiDocTemplate&>(*app->GetTemplateByMask(window_kind::Score));
    auto& copy = static_cast<CVexmora4Doc&>(*scores.OpenCopyOfDocument(source, nullptr));
    EXPECT_EQ(copy.GetPageInt(setting::FirstBarNumber), 17);
    EXPECT_EQ(copy.GetScore().GetParts().size(), source.GetScore().GetParts().size());
    EXPECT_EQ(copy.DefaultSaveName(), PathOf("Air - Dance"));
    copy.GetScore().title = "Op. 10";
    EXPECT_EQ(copy.DefaultSaveName(), PathOf("Op. 10"));
    copy.GetScore().title.Clear();
    EXPECT_EQ(copy.DefaultSaveName(), PathOf("Unnamed")) << "each format adds its own ending";
    EXPECT_TRUE(copy.IsModified()) << "no file has it";

    // The part after the dot is not taken for an ending, so .enf is added.
    replies = {ChooseFile(PathOf("Op.12"))};
    Run(commands::Save);
    EXPECT_EQ(copy.GetPathName(), PathOf("Op.12.enf"));
    EXPECT_TRUE(Contents(copy.GetPathName()).startsWith("ENF "));
}

// An export writes a file but leaves the score with its own name and its changes. The chosen
// filter decides for format 0; the typed ending .mid alone gives format 1.
TEST_F(Documents, AScoreExportedAsMidiKeepsItsNameAndTheFileOpens)
{
    const CString path = MakeScore("a.enf");
    CVexmora4Doc& score = *Open(path);
    ChangeTempo(score, 77);
    // Closing the question without an answer still lets the export go on.
    const Reply keepArticulations = [](QWidget& question) { question.close(); };
    replies = {ChooseFile(PathOf("chosen"), "MIDI Format 0"), keepArticulations, ChooseFile(PathOf("typed.mid")),
               keepArticulations};
    Run(commands::SaveAs);
    Run(commands::SaveAs);
    EXPECT_TRUE(score.IsModified());
    EXPECT_EQ(score.GetPathName(), path);
    // The header has four bytes of mark, four of length and then the format in two bytes, high
    // byte first. Its low byte is thus at index 9.
    constexpr int FormatByte = 9;
    EXPECT_EQ(Contents(PathOf("chosen.mid")).at(FormatByte), 0);
    EXPECT_EQ(Contents(PathOf("typed.mid")).at(FormatByte), 1);

    CVexmora4Doc* midi = Open(PathOf("typed.mid"));
    ASSERT_NE(midi, nullptr);
    EXPECT_FALSE(midi->IsScoreDocument());
    midi->SetModified(true);
    Run(commands::Save);
    EXPECT_FALSE(midi->IsModified());
    // Saving the opened MIDI file again must keep its format 1.
    EXPECT_EQ(Contents(PathOf("typed.mid")).left(FormatByte + 1), QByteArray::fromHex("4d546864000000060001"));
}

// Format 0 has room for one track, so saving two tracks of notes that way loses their separation
// and needs consent. Format 1 is written without a question; after the No there is no file at all.
TEST_F(Documents, TheTracksOfABandAreJoinedOnlyAfterAQuestion)
{
    const QByteArray head =
        QByteArray::fromHex("4d54686400000006000100030078") + QByteArray::fromHex("4d54726b0000000400ff2f00");
    const QByteArray notes = QByteArray::fromHex("4d54726b0000000c00903c4078803c0000ff2f00");
    Open(MakeFile("band.mid", head + notes + notes));
    constexpr int FormatByte = 9;
    replies = {ChooseFile(PathOf("again")), ChooseFile(PathOf("joined"), "MIDI Format 0"), Press(QDialogButtonBox::No)};
    Run(commands::SaveAs);
    EXPECT_EQ(Contents(PathOf("again.mid")).at(FormatByte), 1);
    Run(commands::SaveAs);
    EXPECT_EQ(messages.size(), 1);
    EXPECT_FALSE(QFile::exists(PathOf("joined.mid").ToQString()));
}

TEST_F(Documents, AFailedSaveOfAMidiFileIsToldAndChangesNothing)
{
    // One note, ended by velocity 0, which a save would turn into a note-off.
    const QByteArray old = QByteArray::fromHex("4d546864000000060000000100784d54726b0000000b00903c40783c0000ff2f00");
    const CString path = MakeFile("a.mid", old);
    CVexmora4Doc* document = Open(path);
    ASSERT_NE(document, nullptr);
    // Doubles the ticks of a quarter from 120 to 240, a change that is sure to show in the header.
    document->GetMidi().ChangeDivisionWithUndo(document->GetTransaction(), 240);
    ASSERT_TRUE(document->IsModified());
    {
        const FullDisk disk;
        Run(commands::Save);
    }
    EXPECT_FALSE(document->SaveInFormat(PathOf("no folder/b.mid"), SaveFormat::MidiFormat1));
    EXPECT_EQ(messages.filter(QStringLiteral("File save failed")).size(), 2);
    EXPECT_TRUE(document->IsModified());
    EXPECT_EQ(document->GetPathName(), path);
    EXPECT_EQ(Contents(path), old);
    EXPECT_EQ(QDir(PathOf("").ToQString()).entryList(QDir::Files | QDir::Hidden).size(), 1);

    // With space on the disk again the same document can be saved, so the failures have left it in
    // working order.
    Run(commands::Save);
    EXPECT_FALSE(document->IsModified());
    EXPECT_NE(Contents(path), old);
}

} // namespace vx
