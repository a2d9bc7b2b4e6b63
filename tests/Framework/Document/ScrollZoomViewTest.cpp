/*
 * Zooms a scrolled view by wheel, command, drag and click, and checks the new factor and what then
 * stands in the window. The fixture shows the view in a real window at factor 5 and scrolls it
 * away from its edges, so that there is room to move either way. The middle of the window is noted
 * in logical units, which stay comparable when the factor changes, whereas pixel positions do not.
 */
#include "Framework/Document/ScrollZoomView.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Document/ViewTest.h"
#include "Resources/Commands.h"

#include <QAction>

namespace vx {

namespace {

constexpr CPoint Corner(500, 300);
constexpr CSize Page(80000, 120000);

/// One page, and room beside it.
class PageView : public CScrollZoomView
{
public:
    PageView() { SetZoomFactor(5); }

    CSize GetLayoutSize() override { return Page; }
    CPoint GetPageLayoutSize() override { return Corner; }
    void OnDocumentUpdate(CView*, int64_t, CObject*) override
    {
        // The extents are in pixels, so they hold only for the factor at the time of this call.
        SetScrollExtents({ToPixels(2 * Page.cx), ToPixels(2 * Page.cy)}, {20, 20});
    }

    // Cuts off fractions: at factor 5, 80000 units are 4000 pixels, and 39 units are 1.
    int ToPixels(int logical) const { return int(logical * GetZoomFactor() / 100); }
    /// In logical units.
    QPointF GetMiddle()
    {
        // Halves are kept, as the client area may have an odd size. Scrolled to 1500 with 800
        // pixels of room, the middle is at 1900, which is 38000 units at factor 5.
        const CPoint position = GetDeviceScrollPosition();
        const CSize room = GetClientArea().GetSize();
        return QPointF(position.x + room.cx / 2.0, position.y + room.cy / 2.0) * 100 / GetZoomFactor();
    }
};

} // namespace

class ScrollZoomViewTest : public ViewTest
{
protected:
    // The view is declared before canvas, so it exists when Show creates its widget here.
    ScrollZoomViewTest() : canvas(*Show(view).viewport())
    {
        view.OnFirstUpdate();
        view.ScrollToPosition({1500, 2500});
    }

    /// As exactly as pixels can show it.
    void ExpectMiddle(QPointF middle)
    {
        // Two pixels in logical units: 40 at factor 5, but 20 at factor 10.
        const double pixels = 2 * 100 / view.GetZoomFactor();
        EXPECT_NEAR(view.GetMiddle().x(), middle.x(), pixels);
        EXPECT_NEAR(view.GetMiddle().y(), middle.y(), pixels);
    }

    PageView view;
    QWidget& canvas;
};

TEST_F(ScrollZoomViewTest, TheWheelKeepsTheMiddleOfTheWindow)
{
    const QPointF middle = view.GetMiddle();
    for (int notch = 0; notch < 4; ++notch)
        TurnWheel(canvas, {0, 120}, Qt::ControlModifier);
    // Four notches double the factor, so one multiplies it by the fourth root of 2, about 1.19.
    EXPECT_NEAR(view.GetZoomFactor(), 10, 1e-9);
    ExpectMiddle(middle);
    for (int notch = 0; notch < 8; ++notch)
        TurnWheel(canvas, {0, -120}, Qt::ControlModifier);
    EXPECT_NEAR(view.GetZoomFactor(), 2.5, 1e-9);
    ExpectMiddle(middle);
    for (int notch = 0; notch < 30; ++notch)
        TurnWheel(canvas, {0, 120}, Qt::ControlModifier);
    // Without a limit, thirty notches would lead from 2.5 to about 453.
    EXPECT_EQ(view.GetZoomFactor(), CScrollZoomView::LargestZoom);
}

TEST_F(ScrollZoomViewTest, CommandsGiveThePercentThatTheyName)
{
    const QPointF middle = view.GetMiddle();
    const double scale = CScrollZoomView::GetZoomPercentScale();
    QAction action;
    for (const auto& [command, percent] :
         {std::pair(commands::Zoom200, 200), std::pair(commands::Zoom1600, 1600), std::pair(commands::Zoom10, 10)}) {
        SCOPED_TRACE(percent);
        view.OnZoomCommand(command);
        const double factor = percent / scale;
        const bool possible = factor >= CScrollZoomView::SmallestZoom && factor <= CScrollZoomView::LargestZoom;
        EXPECT_EQ(possible, percent == 200) << "the case is there for this";
        // The action is shared by all rounds: 200 percent leaves it enabled and checked, so the
        // next command has to clear both states.
        CCmdUI ui(command, &action);
        view.ZoomCommandForScale(&ui);
        EXPECT_EQ(action.isEnabled(), possible);
        EXPECT_EQ(action.isChecked(), possible);
        if (possible)
            ExpectMiddle(middle);
    }
}

TEST_F(ScrollZoomViewTest, FitsThePageAndWhatTheUserDraws)
{
    const auto pixels = [&](int logical) { return view.ToPixels(logical); };
    view.OnZoomCommand(commands::ZoomPageWidth);
    EXPECT_NEAR(pixels(Page.cx), view.GetClientArea().Width(), 1);
    EXPECT_NEAR(view.GetDeviceScrollPosition().x, pixels(Corner.x), 1);
    EXPECT_NEAR(view.GetDeviceScrollPosition().y, pixels(Corner.y), 1) << "its top";
    view.OnZoomCommand(commands::ZoomPageHeight);
    EXPECT_LE(pixels(Page.cy), view.GetClientArea().Height());
    EXPECT_GE(pixels(Page.cy), view.GetClientArea().Height() - 20) << "a scroll bar may have gone";

    // Drawn upwards and to the left
    view.ZoomToFit({{4000, 3000}, {80000, 60000}}, {{3900, 2950}, {70000, 58000}}, false);
    // The second points of the two pairs lie 10000 units apart across and 2000 down. In this
    // window the width is the tighter fit, and (75000, 59000) is halfway between them.
    EXPECT_NEAR(pixels(10000), view.GetClientArea().Width(), 1);
    ExpectMiddle({75000, 59000});
}

TEST_F(ScrollZoomViewTest, AClickZoomsInAroundItsPoint)
{
    const double factor = view.GetZoomFactor();
    const CPoint point(40000, 60000);
    const auto placeInWindow = [&] {
        return CPoint(view.ToPixels(point.x), view.ToPixels(point.y)) - view.GetDeviceScrollPosition();
    };
    // At factor 5 the point is at pixel (2000, 3000), so scrolled to (1500, 2500) it stands at
    // (500, 500) in the window.
    const CPoint place = placeInWindow();
    view.ZoomToFit({{2000, 3000}, {39900, 59900}}, {{2040, 3040}, {40100, 60100}}, false);
    // The factor grows by the square root of 2, from 5 to about 7.07. The point moves to pixel
    // (2828, 4242), so the view has to scroll along to keep it in place.
    EXPECT_NEAR(view.GetZoomFactor(), factor * 1.41421356, 1e-6);
    EXPECT_NEAR(placeInWindow().x, place.x, 2);
    EXPECT_NEAR(placeInWindow().y, place.y, 2);
}

} // namespace vx
