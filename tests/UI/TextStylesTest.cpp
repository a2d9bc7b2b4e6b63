/*
 * Checks how changes to text styles reach the texts of a score, its layout, its undo history and
 * the style library on disk. Most of it goes through EditTextStyles, which runs a modal dialog and
 * does not return until that is closed. The answers are therefore set up first, as WhenModal
 * objects that must be alive when their window opens; a window opened from another needs its own,
 * nested inside. The fixture gives each test an empty library folder and a score with one history,
 * and the library tests compare the file byte for byte.
 */
#include "App/FullDisk.h"
#include "Framework/GuiTest.h"
#include "Framework/ModalWindows.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/ETextStyleLib.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/ScoreFixture.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/Palettes/PaletteManager.h"

#include <QDialogButtonBox>
#include <QDir>
#include <QFileInfo>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>

#include <gmock/gmock.h>

#include <unistd.h>

using namespace vx;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

tagETextStyle StyleNamed(const CString& name, uint32_t colour = 0)
{
    // Starts from a complete built-in style, so that fields other than name and colour have
    // settled values, such as the font height that the library test looks up in the file.
    tagETextStyle style = CETextStyleMgr().GetStyle(CETextStyleMgr::TitleStyle);
    style.name = name;
    style.colour = colour;
    return style;
}

void Click(QWidget& dialog, const char* button)
{
    dialog.findChild<QPushButton*>(QString::fromLatin1(button))->click();
}

void Answer(QWidget& dialog, QDialogButtonBox::StandardButton button)
{
    dialog.findChild<QDialogButtonBox*>()->button(button)->click();
}

/// Clicks a button that shows a message, and returns that.
std::string ClickAndRead(QWidget& dialog, const char* button)
{
    std::string message;
    // Has to exist before the click, which returns only once the message is closed. The cast
    // throws if a window other than a message box appears.
    const WhenModal reader([&](QWidget& window) {
        message = dynamic_cast<QMessageBox&>(window).text().toStdString();
        Answer(window, QDialogButtonBox::Ok);
    });
    Click(dialog, button);
    return message;
}

class TextStylesTest : public GuiTest
{
protected:
    // The members are set before this body runs, so path is known here. Without the removal,
    // styles saved by one test would turn up in the next.
    TextStylesTest() { QFileInfo(path).dir().removeRecursively(); }

    CTextChunk& AddText(int style)
    {
        CTextChunk& text = *CTextChunk::Insert(building, part.GetMeasure(0, 0), 0);
        text.SetTextData(TextData("text", style));
        return text;
    }
    QByteArray ReadFile(const QString& suffix = {}) const
    {
        QFile file(path + suffix);
        // A file that cannot be opened reads as empty, so comparisons with expected bytes fail
        // instead of stopping the test.
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    // The order of these members matters: score refers into part, and building needs its document.
    const QString path = CETextStyleLib::GetPath().ToQString();
    PartFixture part;
    CScore& score = part.document.GetScore();
    CEditTransaction building{part.document, nullptr};
};

} // namespace

TEST_F(TextStylesTest, DeletingAStyleLeavesTheOthersToTheirTexts)
{
    for (const char* name : {"Red", "Green", "Blue"})
        score.textStyles.styles.push_back(StyleNamed(name));
    // The three own styles follow six built-in ones, so Red is 6, Green 7 and Blue 8.
    const std::vector<CTextChunk*> texts = {&AddText(2), &AddText(6), &AddText(6),
                                            &AddText(7), &AddText(8), &AddText(0)};
    // Only the selected text is to take on the style with which the dialog is left.
    texts.back()->Select();
    const auto styleNames = [&] {
        std::vector<std::string> names;
        for (const CTextChunk* text : texts)
            names.emplace_back(score.textStyles.GetStyle(text->GetTextData().styleIndex).name);
        return names;
    };

    // The dialog opens on style 6, Red. Once that is gone Green moves up to 6 and Blue to 7, which
    // is why row 7 is chosen for the second deletion.
    const WhenModal user([](QWidget& dialog) {
        EXPECT_THAT(ClickAndRead(dialog, "btnDeleteStyle"), HasSubstr("'Red'"));
        dialog.findChild<QListWidget*>()->setCurrentRow(7);
        EXPECT_THAT(ClickAndRead(dialog, "btnDeleteStyle"), HasSubstr("'Blue'"));
        Answer(dialog, QDialogButtonBox::Ok);
    });
    // The 6 passed in meant Red, the 6 returned means Green.
    EXPECT_EQ(EditTextStyles(score, 6, false), 6);
    // Texts of a deleted style fall back to Default, the Green one follows its style from 7 to 6,
    // and the selected last one changes from Default to Green.
    EXPECT_THAT(styleNames(), ElementsAre(" Title", "Default", "Default", "Green", "Default", "Green"));

    // Two deletions, the renumbering and the new style of the selected text make one step, so a
    // single undo brings back all names.
    EXPECT_EQ(part.document.GetHistory().UndoCount(), 1u);
    part.document.GetHistory().Undo();
    EXPECT_THAT(styleNames(), ElementsAre(" Title", "Red", "Red", "Green", "Blue", "Default"));
}

TEST_F(TextStylesTest, LargerWordsOfASongGetTheirRoom)
{
    constexpr int BarCount = 12;
    PartFixture song(1, BarCount);
    CEditTransaction& edit = song.document.GetTransaction();
    song.GetStaff(0).SetAllMeasuresVisibleWithUndo(edit, true);
    const CSystemManager& bars = song.GetManager();
    for (int bar = 0; bar < BarCount; ++bar) {
        const char* words[] = {"Pear", "ly", "Queen's", "a"};
        for (int beat = 0; beat < 4; ++beat) {
            CVerticalEventChunk& event = InsertVerticalEvent(edit, song.GetMeasure(0, bar), 4000 + beat * 7000);
            InsertNote(edit, *GetOrInsertStem(edit, event, 0, duration::Quarter), NotePositionAt(4));
            event.SetLyricTextWithUndo(edit, 0, words[beat], ' ');
        }
    }
    LayOutNewMusic(edit, *song.part);
    song.document.GetScore().ScaleWithUndo(edit, 150);
    song.part->Relayout();
    // Looked up afresh at each use, because a new layout may put another staff last or replace the
    // line objects.
    const auto findLastStaff = [&]() -> const StaffLine& { return *song.part->CollectLines().back()->FirstStaff(); };
    auto& verse = *CTextChunk::Insert(edit, findLastStaff().FirstMeasure(), 0);
    TextData lines("The pale moon was rising", 0);
    lines.lines.push_back(U"above the green mountain");
    verse.SetTextData(lines);
    verse.SetPitch(HeightAt(-20));
    song.part->Relayout();
    Palette().SetModeBits(0, editmode::AutoSpacing);
    // The dialog's own list is altered and then accepted, as if the user had chosen the size. No
    // Relayout follows in this loop, so what is checked is the layout that closing the dialog
    // leaves behind.
    for (int size = 12; size < 40; size += 2) {
        const WhenModal user([&](QWidget& dialog) {
            auto& styles = static_cast<CTextStylesDlg&>(*CWnd::FromWidget(&dialog)).styles.styles;
            styles[CETextStyleMgr::LyricStyle].font.height = -size;
            Answer(dialog, QDialogButtonBox::Ok);
        });
        EditTextStyles(song.document.GetScore(), 0, false);
        for (const auto& bar : bars.GetSystems())
            EXPECT_FALSE(HasCrowdedLyrics(*bar->GetMeasure(0), 0)) << size << ", bar " << bar->GetIndex();
        const std::vector<PlacedText> below = FindPlacedTexts(&findLastStaff(), IsAnyText);
        ASSERT_EQ(below.size(), 1U) << size;
        constexpr int32_t UnitsPerPixel = UnitsPerInch / 96;
        // Turns the lyrics' pitch into a distance on the page: a step is half a staff space, so
        // lyrics 10 steps below HeightAt(8) lie 5 spaces under it.
        const int32_t toWords =
            (HeightAt(8) - findLastStaff().GetLyricPosition()) / HeightOfStep * findLastStaff().GetStaffSpace() / 2;
        // The verse has to begin lower than the line of lyrics by more than the font size, or the
        // growing words would run into it.
        EXPECT_GT(below.front().box.top,
                  findLastStaff().GetSystemLine().GetStaffLineY(findLastStaff()) + toWords + size * UnitsPerPixel)
            << size;
    }
}

TEST_F(TextStylesTest, LargerTextsKeepOffTheNotesAndTheFootOfThePageStaysThere)
{
    constexpr int BarCount = 120;
    PartFixture piece(1, BarCount);
    CEditTransaction& edit = piece.document.GetTransaction();
    piece.GetStaff(0).SetAllMeasuresVisibleWithUndo(edit, true);
    for (int bar = 0; bar < BarCount; ++bar) {
        CVerticalEventChunk& event = InsertVerticalEvent(edit, piece.GetMeasure(0, bar), 4000);
        InsertNote(edit, *GetOrInsertStem(edit, event, 0, duration::Whole), NotePositionAt(4));
    }
    LayOutNewMusic(edit, *piece.part);
    CScore& music = piece.document.GetScore();
    music.textStyles.styles.push_back(StyleNamed("Words"));
    tagETextStyle& words = music.textStyles.styles.back();
    // Set before the next style could be added, since growth of the vector would leave this
    // reference dangling.
    words.font.height = -12;
    const auto add = [&](CMeasure& measure, const char* text, int32_t height) {
        auto* chunk = CTextChunk::Insert(edit, measure, 4000);
        chunk->SetTextData(TextData(text, CETextStyleMgr::FirstOwnStyle));
        chunk->SetPitch(height);
    };
    piece.part->Relayout();
    const ScorePage& first = *piece.part->FirstPage();
    for (const auto& line : first.GetLines())
        add(line->FirstStaff()->FirstMeasure(), "legato", HeightAt(13));
    const StaffLine& last = *first.GetLines().back()->FirstStaff();
    for (const int millimetres : {17, 12}) {
        // The inverse conversion, from a distance on the page to a pitch. A point 10 staff spaces
        // below the top of the line becomes step 8 - 20 = -12.
        const int32_t below =
            first.GetFormat().height - millimetres * UnitsPerMillimetre - first.GetLineTop(last.GetSystemLine());
        add(last.FirstMeasure(), "Copyright", HeightAt(8 - 2 * below / last.GetStaffSpace()));
    }
    piece.part->Relayout();
    // Makes sure that both lines count as foot of the page before the style grows, so the same
    // count afterwards means that neither was moved away.
    ASSERT_EQ(FindFoot(*piece.part->FirstPage()).size(), 2U);
    const WhenModal user([&](QWidget& dialog) {
        // The last style in the list is "Words", which the directions and the foot share, so
        // doubling its height enlarges both.
        static_cast<CTextStylesDlg&>(*CWnd::FromWidget(&dialog)).styles.styles.back().font.height = -24;
        Answer(dialog, QDialogButtonBox::Ok);
    });
    EditTextStyles(music, 0, false);
    piece.part->Relayout();
    const std::vector<PlacedText> foot = FindFoot(*piece.part->FirstPage());
    ASSERT_EQ(foot.size(), 2U);
    // The two lines began 5 mm apart; with larger letters one must still end before the other
    // begins, whichever is on top.
    EXPECT_TRUE(foot[0].box.bottom <= foot[1].box.top || foot[1].box.bottom <= foot[0].box.top);
    for (const SystemLine* line : piece.part->CollectLines()) {
        for (const PlacedText& placed : FindPlacedTexts(line->FirstStaff(), IsAnyText)) {
            // The foot texts belong to a staff too but lie below it, so only the directions are
            // held to ending above the staff.
            const bool isDirection = placed.text->GetTextData().OnOneLine() == CString("legato");
            EXPECT_TRUE(!isDirection || placed.box.bottom <= line->GetStaffLineY(*line->FirstStaff()));
        }
    }
}

TEST_F(TextStylesTest, ANewStyleGoesThroughTheLibraryIntoAnotherScore)
{
    // In UTF-8 this takes 62 + 2 = 64 bytes, one more than a 64-byte name field holds beside its
    // closing zero.
    const QString longName = QString(62, u'x') + QStringLiteral("ü");
    {
        const WhenModal user([&](QWidget& dialog) {
            // These outlive the handlers that fill them. Each naming window opens after the
            // handler that prepared its answer has returned, so a local object there would be gone
            // too early.
            std::unique_ptr<WhenModal> namers[2];
            const auto name = [](QWidget& naming, const QString& text) {
                naming.findChild<QLineEdit*>()->setText(text);
                Answer(naming, QDialogButtonBox::Ok);
            };
            const WhenModal font([&](QWidget& fontDialog) {
                namers[0] = std::make_unique<WhenModal>([&](QWidget& naming) {
                    // Differs from the built-in "Default" only in case and must be refused, which
                    // brings up the second naming window.
                    name(naming, QStringLiteral("DEFAULT"));
                    namers[1] = std::make_unique<WhenModal>([&](QWidget& again) { name(again, longName); });
                });
                Answer(fontDialog, QDialogButtonBox::Ok);
            });
            Click(dialog, "btnAddStyle");
            dialog.findChild<QAbstractButton*>(QStringLiteral("checkBoxFrame"))->click();
            EXPECT_THAT(ClickAndRead(dialog, "btnSaveStyle"), HasSubstr("successfully"));
            Answer(dialog, QDialogButtonBox::Ok);
        });
        ASSERT_EQ(EditTextStyles(score, 0, false), 6);
    }
    // The ü is dropped whole, since cutting at 63 bytes would leave half a character.
    EXPECT_EQ(score.textStyles.GetStyle(6).name.ToQString(), longName.chopped(1));
    // A header of 8 bytes and one record of 356.
    EXPECT_EQ(ReadFile().size(), 8 + 356);

    PartFixture other;
    const WhenModal user([](QWidget& dialog) {
        // The second round loads a style that is already there. The equal lists below show that it
        // adds no duplicate.
        for (int round = 0; round < 2; ++round) {
            const WhenModal chooser([](QWidget& library) {
                library.findChild<QListWidget*>()->selectAll();
                Answer(library, QDialogButtonBox::Ok);
            });
            Click(dialog, "btnLoadStyles");
        }
        Answer(dialog, QDialogButtonBox::Ok);
    });
    EditTextStyles(other.document.GetScore(), 0, false);
    EXPECT_EQ(other.document.GetScore().textStyles.styles, score.textStyles.styles);
    EXPECT_EQ(other.document.GetScore().textStyles.GetStyle(6).frame, tagETextStyle::Framed);
}

TEST_F(TextStylesTest, TheLibraryHasItsLayoutAndLosesNothing)
{
    CETextStyleLib library;
    library.Put(StyleNamed("Lyric", 1));
    library.Put(StyleNamed("lyric", 2));
    // Replaces the first entry in its place, while "lyric" counts as another name: three calls
    // leave two records.
    library.Put(StyleNamed("Lyric", 0x030201));
    ASSERT_TRUE(library.Save());
    const QByteArray good = ReadFile();
    ASSERT_EQ(good.size(), 8 + 2 * 356);
    // The length is given because of the zeros inside; 14 takes in the signature, the four bytes
    // after it, the name and its closing zero.
    EXPECT_EQ(good.left(14), QByteArray("VTSL\0\0\0\1Lyric", 14));
    // The font height, -32 as a little-endian 32-bit number, straight after the 64 bytes of the
    // name.
    EXPECT_EQ(good.mid(8 + 64, 4), QByteArray("\xE0\xFF\xFF\xFF"));
    EXPECT_EQ(good.mid(8 + 92, 5), QByteArray("Times"));
    // The colour 0x030201 is stored lowest byte first.
    EXPECT_EQ(good.mid(8 + 348, 3), QByteArray("\1\2\3"));

    score.textStyles.styles.push_back(StyleNamed("Own"));
    std::string message;
    const WhenModal user([&](QWidget& dialog) {
        {
            // Lasts just for the save, so that the dialog is closed under normal conditions.
            const FullDisk disk;
            message = ClickAndRead(dialog, "btnSaveStyle");
        }
        Answer(dialog, QDialogButtonBox::Cancel);
    });
    // Cancelling returns -1, not a style index, and the failed save must have left the earlier
    // file whole.
    EXPECT_EQ(EditTextStyles(score, 6, false), -1);
    EXPECT_THAT(message, HasSubstr("could not be written"));
    EXPECT_EQ(ReadFile(), good);

    // Root may write anywhere, so it acts as somebody else.
    constexpr uid_t Nobody = 65534;
    const uid_t self = geteuid();
    QFile folder(QFileInfo(path).path());
    const QFile::Permissions rights = folder.permissions();
    folder.setPermissions(rights & ~(QFile::WriteOwner | QFile::WriteUser | QFile::WriteGroup | QFile::WriteOther));
    ASSERT_EQ(seteuid(self == 0 ? Nobody : self), 0);
    library.Put(StyleNamed("More"));
    EXPECT_FALSE(library.Save());
    // Takes "More" out again, because library is compared with the unchanged file further down.
    library.styles.pop_back();
    // The identity comes back first, as only the owner or root may restore the folder's rights.
    ASSERT_EQ(seteuid(self), 0);
    folder.setPermissions(rights);
    EXPECT_EQ(ReadFile(), good);

    // A failed ASSERT leaves only this lambda, not the test. The file is closed, and so written
    // out, when the lambda ends.
    const auto replaceFile = [&](const QByteArray& bytes) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    };
    // 100 bytes are less than a record, so the tail is ignored and the two whole records are still
    // read.
    replaceFile(good + QByteArray(100, 'x'));
    EXPECT_EQ(CETextStyleLib().styles, library.styles);

    // With another signature the file is not read as a library, yet saving must keep its bytes
    // under a new name before writing its own.
    const QByteArray foreign = "XTSL" + good.mid(4);
    replaceFile(foreign);
    CETextStyleLib afresh;
    EXPECT_TRUE(afresh.styles.empty());
    EXPECT_TRUE(afresh.Save());
    EXPECT_EQ(ReadFile(QStringLiteral(".old1")), foreign);
}
