/*
 * Checks how the window with the scanned page works together with the score view. The fixture
 * gives the score's part a scan and opens both panes, so its tests start with the image pane
 * visible. From there they follow when the window and the pane replace each other, how the scan is
 * laid behind the score, and which place of the scan is shown for the music under the mouse. What
 * is drawn is judged by counting pixels in grabbed pictures. The last test uses the plain base
 * fixture and deals with the banner for drum patterns.
 */
#include "UI/EditorTest.h"

#include "ImageEditor/ZoomWnd.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Staff.h"
#include "UI/ScoreView/EMFSplitter.h"

namespace vx {
namespace {

using Panes = CEMFSplitter::Panes;

class ScanViewTest : public EditorTest
{
protected:
    /// The score's page gets a scan, which is open in the image pane.
    void SetUp() override
    {
        // Has to come first, since the lines below need the open score and its view.
        EditorTest::SetUp();
        Bars().GetPart().pageImages = {{TEST_DATA "/pages/piano.tif", 0}};
        View().GetSplitter().ShowPanes(Panes::Both);
    }

    CZoomWnd& Window() const { return app->GetFrame()->GetZoomWindow(); }
    Panes OpenPanes() const { return View().GetSplitter().GetVisiblePanes(); }

    // Counts exact matches only, so pixels blended at the edges of signs are left out.
    int CountPixels(QRgb colour) const
    {
        const QImage shown = Window().GetWidget()->grab().toImage();
        int count = 0;
        for (int y = 0; y < shown.height(); ++y)
            for (int x = 0; x < shown.width(); ++x)
                count += shown.pixel(x, y) == colour;
        return count;
    }
};

TEST_F(ScanViewTest, TakesTurnsWithTheImagePane)
{
    Run(commands::ScanViewZoomHalf);
    EXPECT_TRUE(Window().IsVisible());
    EXPECT_EQ(Window().GetZoomPercent(), 50);
    EXPECT_EQ(OpenPanes(), Panes::ScoreOnly);
    // Going to the long view and back must not close a window that was opened by command.
    Run(commands::ViewLong);
    Run(commands::ViewVertical);
    EXPECT_TRUE(Window().IsVisible()) << "the user has opened it himself";

    // Closing the window by hand gives its place back to the image pane.
    Window().GetWidget()->close();
    Settle();
    EXPECT_FALSE(Window().IsVisible());
    EXPECT_EQ(OpenPanes(), Panes::Both);

    // This time the long view itself brings up the window, so going back to the vertical view
    // takes it away and the pane returns.
    Run(commands::ViewLong);
    EXPECT_TRUE(ActionOf(commands::ScanViewWindow).isChecked());
    Run(commands::ViewVertical);
    EXPECT_EQ(OpenPanes(), Panes::Both);
}

TEST_F(ScanViewTest, ComesWhenTheMusicLeavesItsPrintedPlacesAndGoesWithTheLastScore)
{
    // The flag stands for music that still lies where it was printed. The window follows each
    // change of it: closed while it is set, open once it is cleared.
    Score().laidOutByRecognition = true;
    ShowScore();
    EXPECT_FALSE(Window().IsVisible());
    Score().laidOutByRecognition = false;
    ShowScore();
    EXPECT_TRUE(Window().IsVisible());
    Score().laidOutByRecognition = true; // as when the edit is undone
    ShowScore();
    EXPECT_FALSE(Window().IsVisible());
    EXPECT_EQ(OpenPanes(), Panes::Both);
    Score().laidOutByRecognition = false;
    ShowScore();
    // The window had come by itself here, so closing it counts as a refusal and the image pane
    // stays away as well, unlike in the test before.
    Window().GetWidget()->close();
    Settle();
    EXPECT_EQ(OpenPanes(), Panes::ScoreOnly) << "the user wants to see no scan";

    Run(commands::ScanViewWindow);
    // Keeps Close from asking whether to save, as no reply is waiting for such a question.
    ActiveDocument()->SetModified(false);
    Run(commands::Close);
    EXPECT_FALSE(Window().IsVisible());
    EXPECT_EQ(Window().GetLoadedImage(), nullptr);
}

TEST_F(ScanViewTest, TheScanCanLieBehindTheScore)
{
    // A pixel counts as blue when its blue exceeds its red by more than 80: blue 200 with red 100
    // counts, while white, grey and black never do.
    const auto countBlue = [&] {
        Settle();
        const QImage shown = Canvas().grab().toImage();
        int count = 0;
        for (int y = 0; y < shown.height(); ++y)
            for (int x = 0; x < shown.width(); ++x)
                count += qBlue(shown.pixel(x, y)) > qRed(shown.pixel(x, y)) + 80;
        return count;
    };
    Run(commands::Overlay);
    EXPECT_EQ(OpenPanes(), Panes::ScoreOnly);
    EXPECT_GT(countBlue(), 5000);
    Run(commands::SplitVertical);
    EXPECT_EQ(OpenPanes(), Panes::Both);
    EXPECT_LT(countBlue(), 500) << "the rulers have some";

    Run(commands::Overlay);
    // Has to be set before the command runs, because the window is answered while the command is
    // still at work.
    replies = {Click("firstButton")};
    Run(commands::CloseOverlay);
    EXPECT_TRUE(app->GetPageBool(app_setting::AlwaysUseOverlay));
    EXPECT_EQ(View().GetSplitter().GetSplitMode(), CEMFSplitter::SplitMode::Horizontal);
    EXPECT_FALSE(ActionOf(commands::CloseOverlay).isEnabled());

    // The score is stored with the flag set and opened again under another name, which shows that
    // the overlay setting takes effect on opening.
    Score().laidOutByRecognition = true;
    const std::vector<uint8_t> bytes = Stored();
    EXPECT_TRUE(Open(MakeFile("kept.enf", {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())})));
    EXPECT_EQ(View().GetSplitter().GetSplitMode(), CEMFSplitter::SplitMode::Overlay);
}

TEST_F(ScanViewTest, ShowsWhereTheMusicUnderTheMouseWasPrinted)
{
    constexpr QRgb Paper = qRgb(0xFF, 0xFF, 0xC0), White = qRgb(0xFF, 0xFF, 0xFF);
    const CRect printed(1000, 500, 1400, 580);
    Measure(0, 1).SetRecogRect({printed, 0});
    Run(commands::ScanViewWindow);
    MoveMouse(PointOf({0, 1, 2}));
    // The mouse need not be at the middle of the bar, so x may lie anywhere from 1000 to 1400,
    // while y has to be within 4 of the centre, 540.
    EXPECT_TRUE(printed.Contains(Window().GetViewPoint()));
    EXPECT_NEAR(Window().GetViewPoint().y, printed.Center().y, 4);
    EXPECT_GT(CountPixels(Paper), 10000);
    // More than 2000 pixels must have another colour, so an evenly filled window does not pass.
    EXPECT_LT(CountPixels(Paper), Window().GetClientArea().Width() * Window().GetClientArea().Height() - 2000);

    // Music that was not recognised is looked for at its own place on the page.
    const QPoint mouse = PointOf({1, 3, 2});
    MoveMouse(mouse);
    const CRect page = Context().GetPageRect();
    // The mouse's distance from the left edge as a part of the page's width. A mouse 200 into a
    // page 800 wide gives 0.25, which is x = 500 on an image 2000 wide.
    const double share = double(View().ToCanvas(CPoint::FromQPoint(mouse)).x - page.left) / page.Width();
    EXPECT_NEAR(Window().GetViewPoint().x, share * Window().GetLoadedImage()->GetImageSize().cx, 2);

    // The key stays down until keyRelease below; meanwhile the scan is shown in plain black and
    // white, without the paper colour.
    QTest::keyPress(View().GetWidget(), Qt::Key_Shift);
    EXPECT_EQ(CountPixels(Paper), 0);
    EXPECT_GT(CountPixels(White), 10000);
    EXPECT_GT(CountPixels(qRgb(0, 0, 0)), 500);
    QTest::keyRelease(View().GetWidget(), Qt::Key_Shift);
    EXPECT_GT(CountPixels(Paper), 10000);
}

TEST_F(EditorTest, ALonePercussionStaffOpensWithTheButtonsForDrumPatterns)
{
    // Stores the present score and opens it from a new file, since the banner is decided on
    // opening. Returns null if the new canvas has none.
    const auto reopen = [&](const char* name) {
        const std::vector<uint8_t> bytes = Stored();
        EXPECT_TRUE(Open(MakeFile(name, {reinterpret_cast<const char*>(bytes.data()), int(bytes.size())})));
        return Canvas().findChild<QWidget*>(QStringLiteral("CDrumPatternBanner"));
    };
    // One percussion staff beside another staff brings no banner; it appears once the second staff
    // is deleted.
    Bars().GetStaff(0)->ConvertToPercussionWithUndo(Edit());
    EXPECT_EQ(reopen("two.enf"), nullptr);
    Bars().GetStaff(1)->DeleteWithUndo(Edit());
    QWidget* banner = reopen("one.enf");
    ASSERT_NE(banner, nullptr);

    bool showsMap = false;
    replies = {[&](QWidget& window) {
        showsMap = window.objectName() == QLatin1String("CDrumSetDlg");
        window.close();
    }};
    // A click on a disabled button does nothing, so the states are brought up to date first.
    GetAcceleratorManager().UpdateCommandStates();
    Find<QPushButton>(*banner, "btnOpenMap").click();
    EXPECT_TRUE(showsMap);
    Find<QPushButton>(*banner, "btnCancel").click();
    // The banner is hidden and not destroyed, so the pointer can still be asked.
    EXPECT_TRUE(banner->isHidden());
}

} // namespace
} // namespace vx
