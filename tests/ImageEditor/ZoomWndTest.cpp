/*
 * Opens real zoom windows and checks what they draw and what they remember. A page written to a
 * temporary TIFF file is loaded by the window, painted through a PagePainter set as its view, and
 * judged by single pixels of a screenshot. The second test passes place, zoom and options from one
 * window to the next through the stored profile, so the first must be destroyed before the second
 * is created.
 */
#include "ImageEditor/ZoomWnd.h"

#include "Framework/GDI/Brush.h"
#include "Framework/GDI/DC.h"
#include "Framework/IO/ProfileEntries.h"
#include "Framework/Threads/WinApp.h"
#include "ImageEditor/ImageFiles.h"
#include "ImageEditor/Pictures.h"
#include "Resources/Commands.h"

#include <QScreen>
#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace vx {

/// Shows the page from the view point on.
class PagePainter : public ScanViewPainter
{
public:
    explicit PagePainter(CZoomWnd& window) : window(window) {}

    // The zoomed page is shifted by the negated view point, so the view point lands in the
    // window's top left corner. There is no bitmap until an image is loaded; then only paper is
    // drawn.
    void DrawScanView(CDC& context) override
    {
        const CBrush paper(0xC0FFFF);
        context.FillRect(window.GetClientArea(), &paper);
        if (const CBitmap* page = window.GetZoomedBitmap(window.GetZoomPercent()))
            context.DrawBitmap({-window.GetViewPoint(), page->GetSize()}, *page);
    }

private:
    CZoomWnd& window;
};

class ZoomWnd : public testing::Test
{
protected:
    // Settings outlive a test, and the defaults checked below hold only if none are stored.
    void SetUp() override { application.DeleteProfileSection("Settings"); }
    static void SetUpTestSuite() { QCoreApplication::setOrganizationName(QStringLiteral("Test")); }

    static void Show(CZoomWnd& window)
    {
        ASSERT_TRUE(window.CreateForm());
        window.ShowWindow(show::Normal);
        QApplication::processEvents();
    }

    // A Qt application goes on using its argc and argv, so these members must stand before it:
    // they are built earlier and destroyed later.
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    CWinApp application{"ZoomWndTest", argumentCount, arguments};
};

TEST_F(ZoomWnd, ShowsTheScannedPageOnPaper)
{
    const QTemporaryDir folder;
    const CString path = folder.filePath(QStringLiteral("page.tif"));
    ImageList pages(1);
    pages[0] = NewBilevelImage(300, 400);
    SetImageBits(pages[0], 120, 80, 20, 20, true);
    ASSERT_EQ(WriteImageList(path, pages, TiffGroup4), 0);

    CZoomWnd window;
    Show(window);
    EXPECT_EQ(window.GetZoomedBitmap(100), nullptr);
    EXPECT_FALSE(window.SetImage(folder.filePath(QStringLiteral("missing.tif")), 1));
    EXPECT_TRUE(window.SetImage(path, 1));
    EXPECT_FALSE(window.SetImage(path, 1)) << "it is there already";
    EXPECT_EQ(window.GetLoadedImage()->GetImageSize(), CSize(400, 300));

    PagePainter painter(window);
    window.SetView(&painter);
    window.SetZoomMode(CZoomWnd::ZoomIndexOfCommand(commands::ScanViewZoomHalf));
    window.SetViewPoint({50, 30});
    // The square covers columns 120 to 139 and rows 80 to 99. At half size it starts at 60, 40,
    // and less the view point at 10, 10, so it fills 10 to 19 both ways. Column 22 is outside it.
    const QImage shown = window.GetWidget()->grab().toImage();
    EXPECT_EQ(shown.pixelColor(11, 11), QColor(Qt::black));
    EXPECT_EQ(shown.pixelColor(18, 18), QColor(Qt::black));
    EXPECT_EQ(shown.pixelColor(22, 11), QColor(0xFF, 0xFF, 0xC0)) << "paper can be seen through";
    // The painter is destroyed before the window, which must not keep a pointer to it.
    window.SetView(nullptr);
}

TEST_F(ZoomWnd, ComesBackWhereItWas)
{
    const CRect screen = CRect::FromQRect(QGuiApplication::primaryScreen()->availableGeometry());
    const auto placeOf = [](CZoomWnd& window) { return CRect::FromQRect(window.GetWidget()->geometry()); };
    CRect place;
    {
        CZoomWnd window;
        Show(window);
        EXPECT_EQ(placeOf(window), CRect(CPoint(screen.right - 256, screen.top + 100), CSize(256, 256)));
        EXPECT_EQ(window.GetZoomPercent(), 25);
        EXPECT_TRUE(window.HasOption(CZoomWnd::FollowMouse));
        window.SetZoomMode(0);
        // The first argument tells which bits may change, the second their new values: ShowScore
        // is set and ShowImage cleared.
        window.SetOptionBits(CZoomWnd::ShowImage | CZoomWnd::ShowScore, CZoomWnd::ShowScore);
        window.SetGeometry(30, 40, 250, 260);
        place = window.GetScreenRect();
    }
    {
        CZoomWnd window;
        Show(window);
        EXPECT_EQ(window.GetScreenRect(), place);
        EXPECT_TRUE(window.IsZoomSet(0));
        EXPECT_TRUE(window.HasOption(CZoomWnd::ShowScore));
        EXPECT_FALSE(window.HasOption(CZoomWnd::ShowImage));
        window.GetWidget()->close(); // no view shows it again
        EXPECT_FALSE(window.IsVisible());
    }

    // As when the screen was larger
    constexpr TextId PlaceEntry = 297;
    ASSERT_TRUE(WriteProfileRectById(PlaceEntry, {5000, 30, 5250, 300}));
    CZoomWnd window;
    Show(window);
    // The window keeps its width of 250 and its height, and is moved left until its right edge
    // meets that of the screen.
    EXPECT_EQ(placeOf(window), CRect(screen.right - 250, 30, screen.right, 300));
}

} // namespace vx
