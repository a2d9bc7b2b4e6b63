/*
 * Works the chord dialog as a user would, and compares the chords it shows and leaves behind. A
 * test first fills replies with functions that are handed the windows to come, and then runs the
 * command that opens the dialog. Describe turns a chord into a short text, so that name and
 * fingering are compared at once. The last edited chord and the user's library file outlast a
 * dialog; some tests build on that, and the fixture clears both for the next one.
 */
#include "App/FullDisk.h"
#include "App/ProgramTest.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"
#include "UI/Dialogs/Chords/GuchClipboard.h"
#include "UI/Dialogs/Chords/GuchMainDlg.h"

#include <QComboBox>
#include <QListWidget>
#include <QSpinBox>

namespace vx {

namespace {

using Chord = CGuitarChunkData;

class ChordDialog : public ProgramTest
{
protected:
    ChordDialog()
    {
        Start({MakeScore("a.enf")});
        QFile::remove(CGuchLibrary::GetUsersFile().ToQString());
        // With an empty last chord the dialog opens on a plain C.
        GetLastEditedChord().SetChord({}, 0);
    }
    ~ChordDialog() override { QFile::remove(CGuchLibrary::GetUsersFile().ToQString()); }

    // The cast is unchecked: the window must be the chord dialog itself, not a message that came
    // up over it.
    static CGuchMainDlg& DialogOf(QWidget& window) { return static_cast<CGuchMainDlg&>(*CWnd::FromWidget(&window)); }

    // Strings count from 0, in the order in which Describe writes them, and row 0 is for open and
    // muted strings. With from equal to to this is a click, otherwise a stroke across strings.
    static void Stroke(QWidget& window, int row, int from, int to, Qt::MouseButton button = Qt::LeftButton)
    {
        const CGuchCtrl& diagram = DialogOf(window).GetDiagramControl();
        QTest::mousePress(diagram.GetWidget(), button, {}, diagram.GetPlace(from, row).ToQPoint());
        QTest::mouseRelease(diagram.GetWidget(), button, {}, diagram.GetPlace(to, row).ToQPoint());
    }

    static void Choose(QWidget& window, const char* box, const char* text)
    {
        Find<QComboBox>(window, box).setCurrentText(QLatin1String(text));
    }

    /// "Am x02210": a dot for a string without a mark, and "_" before one where a barre begins.
    static std::string Describe(const Chord& chord)
    {
        std::string text = chord.BuildChordName(false).ToStdString() + ' ';
        // A chord without a diagram has no strings, and gives the name and a space. One with an
        // empty diagram gives a dot for each string.
        for (size_t string = 0; string < chord.GetStringCount(); ++string) {
            const auto [row, mark] = chord.GetStringFret(string);
            text += chord.GetBarre(string) ? "_" : "";
            // An open string is a finger in row 0, and so reads 0. Rows have one digit here.
            text += mark == Chord::Muted ? 'x' : mark == Chord::Finger ? char('0' + row) : '.';
        }
        return text;
    }
    static std::string Shown(QWidget& window) { return Describe(DialogOf(window).chord); }
};

TEST_F(ChordDialog, ANameBringsItsDiagrams)
{
    replies = {[](QWidget& window) {
        EXPECT_EQ(Shown(window), "C x32010");
        Choose(window, "root", "A");
        Choose(window, "kind", "min");
        EXPECT_EQ(Shown(window), "Am x02210");
        EXPECT_FALSE(Find<QPushButton>(window, "add").isEnabled());
        Find<QListWidget>(window, "matches").setCurrentRow(1);
        EXPECT_EQ(Shown(window), "Am _133111");
        // Rows count from the first fret shown, so the 1 and 3 of this barre chord lie at frets 5
        // and 7.
        EXPECT_EQ(Find<QSpinBox>(window, "firstFret").value(), 5);
        // Copied before the bass changes the diagram; the second dialog below pastes it.
        Find<QPushButton>(window, "copy").click();
        Choose(window, "bass", "G");
        EXPECT_EQ(Shown(window), "Am/G 302210");
        Choose(window, "bass", "C#");
        // No diagram is found for this bass, and the one before must not stay under the new name.
        EXPECT_EQ(Shown(window), "Am/C# ......");
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::ChordLibrary);
    // Six unmarked strings are kept as no diagram at all, so no dots follow the name.
    EXPECT_EQ(Describe(GetLastEditedChord().GetChord()), "Am/C# ") << "nobody drew a diagram";

    replies = {[](QWidget& window) {
        EXPECT_EQ(Shown(window), "Am/C# ......");
        Find<QPushButton>(window, "paste").click();
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::ChordLibrary);
    EXPECT_EQ(Describe(GetLastEditedChord().GetChord()), "Am _133111");
}

TEST_F(ChordDialog, AnotherRootKeepsNothingOfTheChordBefore)
{
    Chord last;
    // Roots count from 1 for C, so this is a chord on D, with a bass and all further parts of a
    // name set.
    last.SetChordName(2, 7, "min", "7", "(b5)");
    GetLastEditedChord().SetChord(last, 0);
    replies = {[](QWidget& window) {
        // The kind came with the old chord, so a new root drops it. A kind chosen in this window
        // stays when the root changes again.
        Choose(window, "root", "F");
        EXPECT_EQ(DialogOf(window).chord.BuildChordName(false).ToStdString(), "F");
        EXPECT_EQ(Find<QComboBox>(window, "kind").currentText(), QString());
        Choose(window, "kind", "min");
        Choose(window, "root", "G");
        EXPECT_EQ(DialogOf(window).chord.BuildChordName(false).ToStdString(), "Gm") << "which he has chosen himself";
        Press(QDialogButtonBox::Cancel)(window);
    }};
    Run(commands::ChordLibrary);
}

TEST_F(ChordDialog, AUkuleleKeepsItsStrings)
{
    Chord last;
    last.ResetDiagram();
    // The 4 is the number of strings, as the four marks shown below tell.
    last.stringsAndRows = 0x45;
    last.SetStringFret(3, 3, Chord::Finger);
    last.SetChordName(1, 0, "", "", "");
    GetLastEditedChord().SetChord(last, 0);
    replies = {[](QWidget& window) {
        EXPECT_EQ(Shown(window), "C ...3");
        Choose(window, "root", "F");
        // The name brings a diagram for four strings, and clearing keeps their number. Picking one
        // from the list brings that diagram as it is, here with six.
        EXPECT_EQ(Shown(window), "F 2010");
        Find<QPushButton>(window, "clear").click();
        EXPECT_EQ(Shown(window), "F ....");
        Find<QListWidget>(window, "matches").setCurrentRow(0);
        EXPECT_EQ(Shown(window), "F _133211") << "a guitar's";
        Press(QDialogButtonBox::Cancel)(window);
    }};
    Run(commands::ChordLibrary);
}

TEST_F(ChordDialog, AChordDrawnByHandIsFoundAfterARestart)
{
    replies = {[](QWidget& window) {
        Find<QPushButton>(window, "clear").click();
        Stroke(window, 3, 2, 2);
        // Drawn from the last string to the second, and taken away further below by a stroke the
        // other way: the direction makes no difference. The finger in row 3 stays in front of the
        // barre.
        Stroke(window, 1, 5, 1);
        Stroke(window, 4, 3, 3);
        Stroke(window, 0, 0, 0);
        EXPECT_EQ(Shown(window), "C 0_13411");
        Stroke(window, 4, 3, 3);
        // A second click on the open string mutes it.
        Stroke(window, 0, 0, 0);
        EXPECT_EQ(Shown(window), "C x_13111") << "without its finger the string lies under the barre again";
        Stroke(window, 1, 1, 5);
        EXPECT_EQ(Shown(window), "C x.3...");
        Stroke(window, 2, 3, 5);
        // The right button frees one string in the middle of a barre, and its two neighbours stay
        // as single fingers.
        Stroke(window, 2, 4, 4, Qt::RightButton);
        EXPECT_EQ(Shown(window), "C x.32.2");

        Choose(window, "root", "F#");
        Choose(window, "alteration", "(odd)");
        Find<QPushButton>(window, "add").click();
        Stroke(window, 4, 4, 4);
        // Changes the chord just added instead of adding a second, so one match is left. The
        // dialog is then cancelled, yet the chord is found below: adding and replacing don't wait
        // for Ok.
        Find<QPushButton>(window, "replace").click();
        EXPECT_EQ(Find<QListWidget>(window, "matches").count(), 1);
        Press(QDialogButtonBox::Cancel)(window);
    }};
    Run(commands::ChordLibrary);

    Start();
    CGuchLibrary library;
    library.Load();
    Chord byName;
    byName.SetChordName(4 | Chord::Sharp, 0, "", "", "(odd)");
    library.GetChord(library.FindChord(byName), byName);
    EXPECT_EQ(Describe(byName), "F#(odd) x.3242");
    // Keeps the diagram and drops the name, which the search by shape has to bring back.
    Chord byShape = byName;
    byShape.SetChordName(0, 0, "", "", "");
    FindLibraryChordByShape(byShape, library.GetChords(), false, false);
    EXPECT_EQ(Describe(byShape), "F#(odd) x.3242");
}

TEST_F(ChordDialog, AFailedSaveSaysSoAndChangesNothing)
{
    {
        // Must last until the dialog has closed, for the save is tried while the command runs.
        const FullDisk full;
        replies = {Click("remove"), Press(QDialogButtonBox::Ok), [](QWidget& window) {
                       // The chord to be removed is still listed, because its removal could not be
                       // stored.
                       EXPECT_EQ(Find<QListWidget>(window, "matches").count(), 3);
                       Press(QDialogButtonBox::Cancel)(window);
                   }};
        Run(commands::ChordLibrary);
    }
    EXPECT_THAT(messages.join(QString()).toStdString(), testing::HasSubstr("could not be saved"));
}

TEST_F(ChordDialog, ARenamedSymbolGetsItsDiagram)
{
    CScore& score = ActiveDocument()->GetScore();
    CMeasure& measure = *score.GetParts().front()->GetSystemManager().GetStaves().front()->GetMeasures().front();
    CEditTransaction& transaction = ActiveDocument()->GetTransaction();
    const EditLevel step(transaction, undo::InsertGuitarChord);
    const auto choose = [&](const char* alteration, ChordAsking asking) {
        Chord chord;
        chord.ResetDiagram();
        // This finger appears in none of the results below: the diagram of the old name must not
        // survive under the new one.
        chord.SetStringFret(0, 4, Chord::Finger);
        chord.SetChordName(2, 0, "", "", alteration);
        CGuitarChordChunk& symbol = CGuitarChordChunk::Insert(transaction, measure, 0, chord);
        ChooseLibraryChord(symbol, transaction, asking);
        return Describe(symbol.GetChord());
    };
    const auto drawAnd = [](QDialogButtonBox::StandardButton button) {
        // Copies the button, for the returned function runs after drawAnd has ended.
        return [=](QWidget& window) {
            Stroke(window, 1, 0, 0);
            Press(button)(window);
        };
    };

    EXPECT_EQ(choose("", ChordAsking::WhenNotFound), "D xx0232");
    // Nothing is found and nobody is asked, so the symbol is left with its name alone.
    EXPECT_EQ(choose("(odd)", ChordAsking::Never), "D(odd) ");
    replies = {drawAnd(QDialogButtonBox::Ok), drawAnd(QDialogButtonBox::Cancel)};
    EXPECT_EQ(choose("(odd)", ChordAsking::WhenNotFound), "D(odd) 1.....");
    // The dialog opens although the chord is known. It is cancelled, so the stroke is dropped and
    // the library's diagram stays.
    EXPECT_EQ(choose("", ChordAsking::Always), "D xx0232");
    // Both replies were used, so the dialog did open for the last two calls.
    EXPECT_TRUE(replies.empty());
}

} // namespace

} // namespace vx
