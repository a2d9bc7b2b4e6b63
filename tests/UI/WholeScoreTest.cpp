/*
 * Tests commands that work on a score as a whole, mostly through their dialogs. Use queues the
 * user's answers, runs the command and demands that every answer was needed; Enter, SelectRows and
 * Ok build such answers. CheckRows takes tables of an action and the check of its result. Later
 * tests add pages, pair them with scanned images, save and reopen the score, and watch whether an
 * image file is still held open. The checks look at the score, its layout or its stored bytes, so
 * a dialog that closes without applying anything is noticed.
 */
#include "ImageEditor/ImageFiles.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/PageImageCache.h"

#include <QCheckBox>
#include <QDir>
#include <QListWidget>
#include <QPainter>
#include <QPdfWriter>
#include <QSpinBox>
#include <QTableWidget>

namespace vx {

namespace {

using namespace commands;
using testing::ElementsAre;

class WholeScore : public EditingTest
{
protected:
    // Runs a command whose windows take the replies in the given order. An answer left over means
    // that a window closed too early or never opened.
    void Use(CommandId command, std::deque<Reply> userDoes)
    {
        replies = std::move(userDoes);
        ASSERT_TRUE(ActionOf(command).isEnabled());
        Run(command);
        EXPECT_TRUE(replies.empty());
    }

    // Selects the old content first, so that the text replaces it, and types with keys, so that
    // the field treats it as a user's input. The reply keeps just the two pointers, so pass
    // literals or text that outlives the dialog.
    static Reply Enter(const char* field, const char* text)
    {
        return [=](QWidget& window) {
            QWidget& edit = Find<QWidget>(window, field);
            QTest::keyClick(&edit, Qt::Key_A, Qt::ControlModifier);
            QTest::keyClicks(&edit, QLatin1String(text));
        };
    }
    static Reply SelectRows(std::vector<int> rows)
    {
        return [=](QWidget& window) {
            auto& list = Find<QListWidget>(window, "listWidget");
            // Rows that the dialog selected by itself would otherwise be changed along with the
            // wanted ones.
            list.clearSelection();
            for (const int row : rows)
                list.item(row)->setSelected(true);
        };
    }
    /// The message that it may bring gets the next reply.
    static void Ok(QWidget& window)
    {
        // The press waits until this reply has returned, and a message that it opens can then take
        // the next one. With the window as context, the timer is dropped if the window is
        // destroyed first.
        QTimer::singleShot(0, &window, [&window] { Press(QDialogButtonBox::Ok)(window); });
    }

    // Appends one line of three bars at a time until the page count reaches the total, so it need
    // not know how many lines fit on a page. Pages that exist already count towards the total.
    void AddPages(size_t total)
    {
        while (Score().GetPages().size() < total)
            Bars().GetPart().AppendLines(Edit(), 1, 3);
        ShowScore();
    }
    int32_t StaffSpace() const { return Measure(0, 0).GetParam(CMeasure::LineSpacing); }
    int32_t Flags(int staff) const { return Bars().GetStaff(staff)->GetBracketing(); }
};

TEST_F(WholeScore, EachDialogMakesOneStep)
{
    CheckRows({
        {"empty pages",
         [&] {
             Use(AddEmptyPages, {Enter("spinBoxNSystems", "4"), Ok});
         },
         [&] {
             // Four new lines of three bars join the six bars in two lines, which makes 18 bars in
             // 6 lines.
             EXPECT_EQ(Bars().GetSystemCount(), 6 + 4 * 3);
             EXPECT_EQ(Bars().GetPart().CollectLines().size(), 6u);
         }},
        {"header",
         [&] {
             Use(ScoreHeader, {Enter("lineEditComposer", "Clara"), Enter("lineEditPartName", "II"), Ok});
         },
         [&] {
             EXPECT_EQ(Score().composer, "Clara");
             EXPECT_EQ(Bars().GetPart().name, "II");
             EXPECT_TRUE(Bars().GetPart().showComposer && !Bars().GetPart().showTitle);
         }},
        {"brackets",
         [&] {
             Use(Bracketing, {SelectRows({0, 1}), Click("btnGrandStaffClear"), Click("btnBraceSet"),
                              Click("checkBoxByBrackets"), Ok});
         },
         [&] { EXPECT_EQ(std::pair(Flags(0), Flags(1)), std::pair(0x33, 0x55)); }},
        {"two bars to a line",
         [&] {
             // The scale is ticked, set to 50 and unticked again, so the number typed there must
             // have no effect.
             Use(FormatScore, {Click("checkBoxScaleScore"), Enter("spinBoxScale", "50"), Click("checkBoxScaleScore"),
                               Click("checkBoxNumOfMeasures"), Enter("spinBoxMeasures", "2"), Ok});
         },
         [&] {
             // Six bars at two to a line make three lines; the bars added in the first row are not
             // there any more. The staff space stays 609, where half the scale would have made it
             // 304.
             EXPECT_EQ(Bars().GetPart().CollectLines().size(), 3u);
             EXPECT_EQ(StaffSpace(), 609);
         }},
    });
}

TEST_F(WholeScore, TheDrumTrackCountsMeasuresAsThePagesDo)
{
    ActiveDocument()->SetPageInt(setting::FirstBarNumber, 0); // The first bar is an upbeat.
    Bars().RenumberBars();
    ShowScore();
    CheckRows({{"a pattern from measure 1 on",
                [&] {
                    Use(AutomaticDrumTrack,
                        {[](QWidget& window) { Find<QTableWidget>(window, "tableWidgetDrum").selectRow(0); },
                         Click("btnInsert"),
                         [](QWidget& window) {
                             auto& list = Find<QListWidget>(window, "listWidgetSelected");
                             // The upbeat has the number 0, so the first entry shrinks to "0 - 0"
                             // and the inserted pattern begins at 1. Just the text before the
                             // first tab is compared.
                             EXPECT_EQ(list.item(0)->text().section(u'\t', 0, 0).simplified(), QLatin1String("0 - 0"));
                             EXPECT_EQ(Find<QSpinBox>(window, "spinBoxBegin").value(), 1);
                         },
                         Ok});
                },
                [&] { EXPECT_EQ(Score().GetDrumTrackPlan().GetEntries().at(1).firstMeasure, 1); }}});
}

TEST_F(WholeScore, ATitleThatWasReadFromAPageIsChangedWhereItStands)
{
    // The title exists only as a text in the score, not in the title field. The dialog has to find
    // it there, show it as ticked and write the new wording into the same chunk.
    CTextChunk& title = *CTextChunk::Insert(Edit(), Measure(0, 1), PositionOf({0, 1, 1.2}));
    title.SetTextDataWithUndo(Edit(), {"Minuet", CETextStyleMgr::PartNameStyle});
    title.SetPitchWithUndo(Edit(), HeightAt(40));
    ShowScore();
    CheckRows({{"title",
                [&] {
                    Use(ScoreHeader, {[](QWidget& window) {
                                          EXPECT_EQ(Find<QLineEdit>(window, "lineEditTitle").text().toStdString(),
                                                    "Minuet");
                                          EXPECT_TRUE(Find<QCheckBox>(window, "checkBoxTitle").isChecked());
                                      },
                                      Enter("lineEditTitle", "Menuet"), Ok});
                },
                [&] {
                    EXPECT_TRUE(title.GetTextData().lines == std::vector<std::u32string>{U"Menuet"});
                    EXPECT_FALSE(Bars().GetPart().showTitle) << "it would stand there twice";
                }}});
}

TEST_F(WholeScore, TheSubtitleStaysUnderTheTitleWhenTheComposerGoes)
{
    CPart& part = Bars().GetPart();
    // The score has a title of its own here, so a text of the same style below it must not be
    // taken for the title.
    Score().title = "Suite";
    Score().composer = "Clara";
    part.showTitle = part.showComposer = true;
    CTextChunk& subtitle = *CTextChunk::Insert(Edit(), Measure(0, 1), PositionOf({0, 1, 1.2}));
    subtitle.SetTextDataWithUndo(Edit(), {"Second movement", CETextStyleMgr::PartNameStyle});
    subtitle.SetPitchWithUndo(Edit(), HeightAt(30));
    ShowScore();
    CheckRows({{"composer",
                [&] {
                    Use(ScoreHeader, {Click("checkBoxComposer"), Ok});
                },
                [&] {
                    // The line stays switched on but empty. Switching it off would take away its
                    // room, and the subtitle could move up.
                    EXPECT_TRUE(part.showComposer) << "the room for its line";
                    EXPECT_EQ(Score().composer, "");
                }}});
}

TEST_F(WholeScore, AWrongBracketIsNamedAndNotApplied)
{
    // The first Ok brings the message, Retry returns to the dialog, the second Ok brings it again,
    // and Cancel gives up. That makes two messages and no change.
    Use(Bracketing, {Click("checkBoxGroupsCorrection"), SelectRows({0}), Click("btnGrandStaffClear"), Ok,
                     Press(QDialogButtonBox::Retry), Ok, Press(QDialogButtonBox::Cancel)});
    ASSERT_EQ(messages.size(), 2);
    EXPECT_TRUE(messages[0].startsWith(QLatin1String("Error at part 2 (")));
    EXPECT_EQ(Flags(0), 0x300);
}

TEST_F(WholeScore, TheListOfBracketingShowsWhereTheKeysGo)
{
    Use(Bracketing, {[](QWidget& window) {
                         ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
                         auto& list = Find<QListWidget>(window, "listWidget");
                         const auto picture = [&] { return list.viewport()->grab().toImage(); };
                         Find<QWidget>(window, "checkBoxGroupsCorrection").setFocus();
                         const QImage without = picture();
                         // The keys go to the window, which passes them to whatever has the focus,
                         // as with a real keyboard. The loop ends once Tab has reached the list.
                         while (!list.hasFocus())
                             QTest::keyClick(window.windowHandle(), Qt::Key_Tab);
                         EXPECT_NE(picture(), without);
                         QTest::keyClick(window.windowHandle(), Qt::Key_Space);
                         EXPECT_TRUE(list.item(0)->isSelected());
                     },
                     Press(QDialogButtonBox::Cancel)});
}

TEST_F(WholeScore, LengthsAreExactInBothUnitsAndStayWhenLeftAlone)
{
    // Opening these groups and leaving their fields alone must not write back lengths that were
    // rounded for display.
    const std::vector<uint8_t> before = Stored();
    Use(FormatScore, {Click("checkBoxSetupSpacing"), Click("checkBoxSetupIndents"), Ok});
    EXPECT_TRUE(Stored() == before);

    // Bar 3 begins the second line, which has no indent, so its left edge serves as the margin for
    // measuring the first line.
    const int32_t margin = LineOf(0, 3).GetRect().left;
    // A centimetre is 3600 units and an inch 2.54 times that, 9144, so half an inch is exactly
    // 4572. The comma is the decimal sign here.
    for (const auto& [unit, typed, wanted] :
         {std::tuple(app_setting::Centimetres, "1", 3600), {app_setting::Inches, "0,5", 4572}}) {
        app->SetPageInt(app_setting::PageUnits, unit);
        // The "x" is refused with a message, which the next reply confirms. The dialog must still
        // be open afterwards to take the proper value.
        Use(FormatScore, {Click("checkBoxSetupIndents"), Enter("lineEditIndent", "x"), Ok, Press(QDialogButtonBox::Ok),
                          Enter("lineEditIndent", typed), Ok});
        EXPECT_EQ(LineOf(0, 0).GetRect().left - margin, wanted);
    }
}

TEST_F(WholeScore, FittingToThePageGivesTheOptimalScaleFromBothDialogs)
{
    DocumentPageSetup& setup = Bars().GetPart().pageSetup;
    PageFormat large;
    // Between its margins the recognized page is 136800 wide, twice the 68400 that the paper
    // offers. Fitting therefore needs half the scale, and the staff space goes from 609 to 304.
    large.width = 2 * 68400 + large.leftMargin + large.rightMargin;
    setup.mode = DocumentPageSetup::FromRecognition;
    setup.AddRecognizedPage(large);
    ShowScore();
    const auto isHalved = [&] { EXPECT_EQ(StaffSpace(), 304); };
    const auto isFitted = [&] {
        isHalved();
        EXPECT_EQ(setup.mode, DocumentPageSetup::CenterOnPage);
        const PageFormat paper = setup.GetPageFormat(0);
        EXPECT_NEAR(paper.width - paper.leftMargin - paper.rightMargin, 68400, 2);
        EXPECT_GT(paper.leftMargin, 0) << "the music is on the paper";
    };
    // The first row changes the scale alone, while the other three also centre the music on the
    // page. No Ok follows btnFitToPage, so that button has to close the dialogs itself, also where
    // one was opened from the other.
    CheckRows({
        {"optimal",
         [&] {
             Use(FormatScore, {Click("checkBoxScaleScore"), Click("btnFingOptimal"), Ok});
         },
         isHalved},
        {"fit", [&] { Use(FormatScore, {Click("btnFitToPage")}); }, isFitted},
        {"to page setup",
         [&] {
             Use(FormatScore, {Click("btnOpenPageSetup"), Click("btnFitToPage")});
         },
         isFitted},
        {"and back",
         [&] {
             Use(PageSetup, {Click("btnFormatScore"), Click("btnFitToPage")});
         },
         isFitted},
    });
}

TEST_F(WholeScore, GoToBeginsWithTheKindAskedForOrUsedLast)
{
    AddPages(3);
    const auto isChosen = [](const char* button) -> Reply {
        return [=](QWidget& window) { EXPECT_TRUE(Find<QAbstractButton>(window, button).isChecked()) << button; };
    };
    app->goToField = 2;
    // There are three pages, so 99 is cut to the last, index 2. Switching to the other kind and
    // back must not lose the number.
    Use(GoTo, {isChosen("radioButton2"), Enter("scrollBar1", "99"), Click("radioButton3"), Click("radioButton2"), Ok});
    EXPECT_EQ(Context().GetPageIndex(), 2);
    // Measure 5 lies in the second line, whose first bar has index 3. The choice of radioButton3
    // must be remembered for the next call.
    Use(GoTo, {isChosen("radioButton2"), Click("radioButton3"), Enter("scrollBar1", "5"), Ok});
    EXPECT_EQ(Context().GetCurrentSystemLine().FirstBar().GetIndex(), 3);

    // Taken before checkBox1 opens a second window, because Context() then answers for the new
    // one. The first must stay on page 0 while the new one shows page 1.
    const ScoreContext& first = Context();
    Use(GoTo, {isChosen("radioButton3"), Click("radioButton2"), Enter("scrollBar1", "2"), Click("checkBox1"), Ok});
    EXPECT_EQ(CountWindows(), 2);
    EXPECT_EQ(std::pair(first.GetPageIndex(), Context().GetPageIndex()), std::pair(0, 1));
}

TEST_F(WholeScore, FiveClicksPairFivePagesWhichAreSavedAndShown)
{
    AddPages(5);
    // The first image starts the file and the later ones are appended to it as further pages.
    for (int page = 0; page < 3; ++page)
        WriteTiffImage(PathOf("three.tif"), NewBilevelImage(300, 400), TiffGroup4, page > 0);
    {
        // The painter and then the writer end with this block, which completes the file before it
        // is loaded. The capitals in its extension must not matter.
        QPdfWriter pdf(PathOf("two.PDF").ToQString());
        pdf.setPageSize(QPageSize(QPageSize::A9));
        QPainter painter(&pdf);
        pdf.newPage();
    }
    const auto load = [&](const char* name) { return ChooseFile(PathOf(name)); };
    const auto cells = [](QStringList wanted) -> Reply {
        return [=](QWidget& window) {
            for (int row = 0; row < wanted.size(); ++row)
                EXPECT_EQ(Find<QTableWidget>(window, "tableWidget1").item(row, 1)->text(), wanted[row]);
        };
    };
    // Puts itself back at the front of the queue until all five images are listed, three from the
    // TIFF and two from the PDF. A window without the list counts as not ready.
    const Reply firstImage = [&](QWidget& window) {
        auto* list = window.findChild<QListWidget*>(QStringLiteral("listWidget1"));
        if (list == nullptr || list->count() < 5)
            return replies.push_front(firstImage); // the converter is still at work
        list->setCurrentRow(0);
    };
    const Reply pair = Click("pushButton2"), open = Click("pushButton1");
    // The row is set just once, so the selection has to move on by itself after each click. The
    // sixth click finds no page left and must add nothing.
    Use(AssociateImageFiles,
        {open, load("three.tif"), open, load("two.PDF"), firstImage, pair, pair, pair, pair, pair, pair, Ok});
    EXPECT_EQ(static_cast<CEMFSplitter*>(View().GetParentWnd())->GetVisiblePanes(), CEMFSplitter::Panes::Both);
    ASSERT_TRUE(ActiveDocument()->IsModified() && ActiveDocument()->Save());
    Run(Close);

    Open(PathOf("edited.enf"));
    std::vector<std::string> images;
    for (const PageImage& image : Bars().GetPart().pageImages)
        images.push_back(QFileInfo(image.path.ToQString()).fileName().toStdString() + std::to_string(image.page));
    // The number after each name is the page within the file, counted from 0. The pages of the PDF
    // are kept as a TIFF of the same name.
    EXPECT_THAT(images, ElementsAre("three.tif0", "three.tif1", "three.tif2", "two.tif0", "two.tif1"));

    // The stored page 0 is shown as "p. 1". Clearing the pair must leave the page without an
    // image.
    Use(AssociateImageFiles,
        {cells({QStringLiteral("three.tif, p. 1")}), Click("pushButton3"), cells({QString()}), Ok});
    EXPECT_EQ(Context().GetPageImageInfo(), nullptr);
}

TEST_F(WholeScore, ThePagesBehindADeletedOneKeepTheirScans)
{
    AddPages(4);
    const auto scans = [&] {
        std::vector<int> found;
        for (const auto& page : Score().GetPages())
            found.push_back(FindPageImage(*page)->page);
        return found;
    };
    const std::vector<int> before = {0, 1, 2, 3};
    for (const int scan : before) {
        // Page and scan get the same number, and each bar records which scan it was read from.
        // This lets a page be matched to its scan even when its own place has changed.
        Bars().GetPart().pageImages.push_back({PathOf("pages.tif"), uint16_t(scan)});
        for (const auto& line : Score().GetPages()[size_t(scan)]->GetLines()) {
            for (CSystem* bar : line->GetBars())
                bar->GetMeasure(0)->SetRecogRect({CRect(0, 0, 100, 100), scan});
        }
    }
    // Delete removes the page because every measure on it is selected.
    for (const auto& line : Score().GetPages()[1]->GetLines()) {
        for (const CSystem* bar : line->GetBars()) {
            for (const auto& measure : bar->GetMeasures())
                measure->SelectMeasure();
        }
    }
    Run(Delete);
    // Counting by position would give 0, 1, 2 here and show the wrong scans behind the gap.
    EXPECT_THAT(scans(), ElementsAre(0, 2, 3));
    Run(Undo);
    EXPECT_EQ(scans(), before);
}

TEST_F(WholeScore, TheStickWithAScanCanBeTakenOutWhileItsPageIsShown)
{
    const CString path = PathOf("page.tif");
    WriteTiffImage(path, NewBilevelImage(300, 400), TiffGroup4, false);
    const auto isOpen = [&] {
        // Linux lists the open files of the process here as links, so the image is held open while
        // one of them points to its path.
        const QFileInfoList files = QDir(QStringLiteral("/proc/self/fd")).entryInfoList(QDir::Files);
        return std::any_of(files.begin(), files.end(),
                           [&](const QFileInfo& file) { return file.symLinkTarget() == path.ToQString(); });
    };
    PageImageCache cache;
    EXPECT_NE(cache.Get({path, 0}, {100, 100}), nullptr);
    EXPECT_TRUE(isOpen()) << "for the next page";
    // Nothing calls the cache meanwhile and it still exists, so it has to let go of the file by
    // itself within a minute.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !isOpen(); }, 60000));
}

} // namespace

} // namespace vx
