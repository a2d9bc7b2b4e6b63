/*
 * Runs the program with a score of two parts in a small window and checks what its view shows. The
 * tests give commands and keys as a user would, then read the result from the scroll position, the
 * status bar, the state of actions or the pixels of a grabbed picture. Music positions are turned
 * into device coordinates before they are compared with the visible area. Changes to the score
 * made directly by a test have to be announced to the view before it is asked anything.
 */
#include "App/ProgramTest.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/EMFFrame.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QAbstractScrollArea>
#include <QScrollBar>
#include <QSpinBox>
#include <QToolButton>

namespace vx {

namespace {

class ScoreView : public ProgramTest
{
protected:
    /// Two parts, each on a page of its own.
    ScoreView()
    {
        Start({MakeScore("duet.enf")});
        // A maximized window would not keep the size that is set next.
        app->GetFrame()->showNormal();
        app->GetFrame()->resize(700, 500);
        CScore& score = ActiveDocument()->GetScore();
        // The size of the list as index puts the new part at the end.
        score.InsertPartWithUndo(ActiveDocument()->GetTransaction(), score.GetParts().size());
        ActiveDocument()->NotifyAllViews(nullptr);
        Settle();
    }

    // Looks up the active view on each call, so after a change of window it gives another one.
    CVexmora4View& View() const { return static_cast<CVexmora4View&>(*app->GetActiveView()); }
    CEMFSplitter& Splitter() const { return static_cast<CEMFFrame*>(View().FindParentFrame())->GetSplitter(); }
    static QAbstractScrollArea& AreaOf(CWnd& pane) { return static_cast<QAbstractScrollArea&>(*pane.GetWidget()); }

    // The texts are joined without a separator, so tests should look for pieces of it and not
    // compare the whole.
    QString StatusText() const
    {
        QString text;
        for (const QToolButton* pane : View().FindParentFrame()->GetStatusBar()->findChildren<QToolButton*>())
            text += pane->text();
        return text;
    }
};

} // namespace

TEST_F(ScoreView, ShowsMusicOnPaperAsWideAsTheWindow)
{
    EXPECT_THAT(StatusText().toStdString(), testing::HasSubstr("100%"));
    Run(commands::ZoomPageWidth);
    EXPECT_NEAR(View().GetContext()->GetPageRect().Width(), View().GetClientArea().Width(), 20);
    const QImage shown = AreaOf(View()).viewport()->grab().toImage();
    int paper = 0, ink = 0;
    // Leaves out 20 pixels on either side, so that the edges of the window do not count.
    for (int y = 0; y < shown.height(); ++y)
        for (int x = 20; x < shown.width() - 20; ++x) {
            // Greys from 100 to 220 count as neither, which keeps blended edges out of both sums.
            paper += qGray(shown.pixel(x, y)) > 220;
            ink += qGray(shown.pixel(x, y)) < 100;
        }
    EXPECT_GT(paper, shown.width() * shown.height() / 2);
    // Five lines, each at least half as long as the window is wide: 1500 dark pixels at a width of
    // 600.
    EXPECT_GT(ink, 5 * shown.width() / 2) << "the lines of one staff at least";
}

TEST_F(ScoreView, TurnsPagesInEveryArrangement)
{
    const int last = int(ActiveDocument()->GetScore().GetPages().size()) - 1;
    ASSERT_GT(last, 0);
    for (const CommandId arrangement :
         {commands::ViewHorizontal, commands::ViewFacing, commands::ViewLong, commands::ViewVertical}) {
        Run(arrangement);
        View().GoToPage(0);
        EXPECT_FALSE(ActionOf(commands::PreviousPage).isEnabled());
        // Presses the key once more than there are pages to turn: with two pages it is pressed
        // twice, and the extra press must not leave the last page.
        for (int page = 0; page <= last; ++page)
            QTest::keyClick(View().GetWidget(), Qt::Key_PageDown);
        EXPECT_FALSE(ActionOf(commands::NextPage).isEnabled());
        // The visible part of the canvas; the corner of the current page has to lie in it in each
        // arrangement.
        const QRect window(View().GetDeviceScrollPosition().ToQPoint(), AreaOf(View()).viewport()->size());
        EXPECT_TRUE(window.contains(View().GetContext()->GetPageRect().TopLeft().ToQPoint())) << arrangement;
    }
    const int parts = int(ActiveDocument()->GetScore().GetParts().size());
    // Both markers take the same number, so with two parts this looks for "Part 2 / 2".
    EXPECT_TRUE(StatusText().contains(QStringLiteral("Part %1 / %1").arg(parts)));
    QTest::keyClick(View().GetWidget(), Qt::Key_Home);
    EXPECT_TRUE(StatusText().contains(QStringLiteral("Part 1 /")));
}

TEST_F(ScoreView, GoesToABarOfALongRow)
{
    CPart& part = *ActiveDocument()->GetScore().GetParts().front();
    // Makes the row much longer than the window, so that going to a bar has to scroll.
    while (part.GetSystemManager().GetSystemCount() < 40)
        part.GetSystemManager().InsertSystemWithUndo(ActiveDocument()->GetTransaction(), 0, false);
    View().ShowEditedScore();
    View().GoToPage(0);
    Run(commands::ViewLong);
    // First far forward, then back to near the beginning, so that scrolling is tested both ways.
    for (const int number : {30, 2}) {
        replies = {[=](QWidget& dialog) {
            Find<QSpinBox>(dialog, "scrollBar1").setValue(number);
            Press(QDialogButtonBox::Ok)(dialog);
        }};
        Run(commands::GoTo);
        ScoreContext& context = *View().GetContext();
        const CSystem& bar = *part.GetSystemManager().FindBarByNumber(number);
        StaffLine& line = *context.GetCurrentSystemLine().FirstStaff();
        line.EnsureDisplayItems();
        const CMeasure& measure = *bar.GetMeasures().front();
        // The bar's place is relative to its line, so the line's left edge is added before the
        // change to device units.
        const int x = context.GetDrawContext().ToDevice(line.GetRect().left + measure.GetDrawnX());
        const CRect window = View().GetVisibleCanvas();
        EXPECT_TRUE(x >= window.left && x < window.right) << number;
    }
}

TEST_F(ScoreView, TheStavesOfTheFirstLineShowAlsoWhereThePageHasMuchRoomAboveThem)
{
    CMeasure& first = *ActiveDocument()->GetScore().GetParts().front()->GetSystemManager().GetSystem(0)->GetMeasure(0);
    // Pushes the staves far down from the top of the line. Scrolling just to the top of the line
    // would leave them below the window at 200%.
    first.SetParamWithUndo(ActiveDocument()->GetTransaction(), CMeasure::SpaceAbove, 12000);
    View().ShowEditedScore();
    Run(commands::Zoom200);
    ScoreContext& context = *View().GetContext();
    // With null as the line before, this gives the first line of the page.
    context.GoToLine(*context.GetCurrentPage().NextLine(nullptr, false));
    const CRect staff = context.GetCurrentSystemLine().LastStaff()->GetRect();
    const CRect window = View().GetVisibleCanvas();
    EXPECT_GT(context.GetDrawContext().ToDevice(staff.top), window.top);
    EXPECT_LT(context.GetDrawContext().ToDevice(staff.bottom), window.bottom);
}

TEST_F(ScoreView, ThePanesScrollAndZoomTogetherHoweverTheyStand)
{
    EXPECT_TRUE(ActionOf(commands::ViewScoreOnly).isChecked());
    Run(commands::ViewImageAndScore);
    Run(commands::Zoom200);
    // The references are kept across both splits, so a split must rearrange the panes and not
    // replace them.
    CVexmora4View &score = *Splitter().GetScorePane(), &image = *Splitter().GetImagePane();
    for (const CommandId split : {commands::SplitVertical, commands::SplitHorizontal}) {
        Run(split);
        EXPECT_TRUE(ActionOf(commands::ViewImageAndScore).isChecked());
        // Holds for both splits in one line: with the vertical one the score stands left of the
        // image, and with the horizontal one it must not. The next line checks likewise that it
        // then stands below.
        EXPECT_EQ(score.GetWidget()->x() < image.GetWidget()->x(), split == commands::SplitVertical);
        EXPECT_EQ(score.GetWidget()->y() > image.GetWidget()->y(), split == commands::SplitHorizontal);
        score.ScrollToPosition({100, 100});
        // One step to the side on the score's bar and one down on the image's bar. Both panes must
        // follow both: with a step of 20 each ends at 120, 120.
        AreaOf(score).horizontalScrollBar()->triggerAction(QAbstractSlider::SliderSingleStepAdd);
        AreaOf(image).verticalScrollBar()->triggerAction(QAbstractSlider::SliderSingleStepAdd);
        const int step = AreaOf(score).horizontalScrollBar()->singleStep();
        for (CVexmora4View* pane : {&score, &image}) {
            EXPECT_EQ(pane->GetDeviceScrollPosition(), CPoint(100 + step, 100 + step));
            EXPECT_NEAR(pane->GetZoomPercent(), 200, 0.01);
        }
    }
}

TEST_F(ScoreView, ClosingOneOfTwoWindowsKeepsTheDocument)
{
    Run(commands::NewWindow);
    ASSERT_EQ(CountWindows(), 2);
    // The other window still shows the document, so nothing may be asked about saving it.
    View().FindParentFrame()->GetWidget()->close();
    EXPECT_EQ(CountWindows(), 1);
    EXPECT_TRUE(messages.isEmpty());
}

} // namespace vx
