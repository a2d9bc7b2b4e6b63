/*
 * Checks scrolling in views whose contents are larger or smaller than their window. Input goes to
 * the real widgets as wheel, key and mouse events, or straight to the scroll handlers, and the
 * device scroll position shows the result. The tests cover reaching the very end, when bars
 * appear, fine wheel steps, hidden bars, bars of other views and centred contents.
 */
#include "Framework/Document/ScrView.h"

#include "Framework/Document/ScrollView.h"
#include "Framework/Document/ViewTest.h"
#include "Framework/GDI/Brush.h"
#include "Framework/GDI/DC.h"

#include <QScrollBar>
#include <QStyleOptionSlider>
#include <QTest>

namespace vx {

namespace {

// More than 16 bits can hold, so a position cut to 16 bits anywhere on its way would miss the end.
constexpr CSize Contents(100000, 100000);
constexpr CSize Line(700, 700);

/// With the left button held.
void MoveMouse(QWidget& widget, QPoint point)
{
    // A move is caused by no button, so the held one appears only among the pressed buttons.
    QMouseEvent event(QEvent::MouseMove, point, widget.mapToGlobal(point), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(&widget, &event);
}

QRect PartOf(const QScrollBar& bar, QStyle::SubControl part)
{
    // The bar's own way to fill such an option is protected, so its state is copied here by hand.
    QStyleOptionSlider option;
    option.initFrom(&bar);
    option.orientation = bar.orientation();
    option.minimum = bar.minimum();
    option.maximum = bar.maximum();
    option.sliderPosition = option.sliderValue = bar.value();
    option.singleStep = bar.singleStep();
    option.pageStep = bar.pageStep();
    if (bar.orientation() == Qt::Horizontal)
        option.state |= QStyle::State_Horizontal;
    return bar.style()->subControlRect(QStyle::CC_ScrollBar, &option, part, &bar);
}

/// Draws one black pixel, the last of its contents.
class LastPixelView : public CScrView
{
public:
    void OnDraw(CDC& context) override
    {
        const CBrush black(0x000000);
        const CBrush white(0xFFFFFF);
        // Filled before PrepareContext, while coordinates still count from the window's corner.
        // After it they count from the contents, so the black pixel shows only when the view is
        // scrolled to the end.
        context.FillRect(GetClientArea(), &white);
        PrepareContext(context, nullptr);
        context.FillRect({CPoint(Contents.cx - 1, Contents.cy - 1), CSize(1, 1)}, &black);
    }
};

} // namespace

using ScrViewTest = ViewTest;

TEST_F(ScrViewTest, EveryWayLeadsToTheLastPixel)
{
    LastPixelView view;
    QAbstractScrollArea& area = Show(view);
    view.SetScrollExtents(Contents, Line);
    QWidget& canvas = *area.viewport();
    QScrollBar* const bars[] = {area.horizontalScrollBar(), area.verticalScrollBar()};
    const CSize page = view.GetClientArea().GetSize();
    const CPoint end = CPoint() + Contents - page;
    // With a page 785 wide, end.x is 99215 and start.x is 305, exactly 126 pages before it.
    const CPoint start(end.x % page.cx,
                       end.y % page.cy); // whole pages from the end, else the last bit of trough is too small

    struct Way
    {
        const char* name;
        std::function<void()> go;
    };
    // Each way makes one step in both directions; the loop below repeats it.
    for (const Way& way : {
             Way{"wheel",
                 [&] {
                     TurnWheel(canvas, {-120, 0});
                     TurnWheel(canvas, {0, -120});
                 }},
             Way{"keys",
                 [&] {
                     QTest::keyClick(&area, Qt::Key_PageDown);
                     QTest::keyClick(&area, Qt::Key_Right);
                 }},
             Way{"trough",
                 [&] {
                     // At the end of the range no trough is left behind the handle, so there is
                     // nothing to click.
                     for (QScrollBar* bar : bars)
                         if (const QRect trough = PartOf(*bar, QStyle::SC_ScrollBarAddPage); !trough.isEmpty())
                             QTest::mouseClick(bar, Qt::LeftButton, {}, trough.center());
                 }},
             Way{"drag",
                 [&] {
                     for (QScrollBar* bar : bars) {
                         const QPoint handle = PartOf(*bar, QStyle::SC_ScrollBarSlider).center();
                         QTest::mousePress(bar, Qt::LeftButton, {}, handle);
                         MoveMouse(*bar, bar->rect().bottomRight());
                         QTest::mouseRelease(bar, Qt::LeftButton, {}, bar->rect().bottomRight());
                     }
                 }},
         }) {
        SCOPED_TRACE(way.name);
        view.ScrollToPosition(start);
        CPoint before;
        // Stops at the first step that moves nothing. A way without any effect therefore stops at
        // start and fails the comparison with end.
        do {
            before = view.GetDeviceScrollPosition();
            way.go();
        } while (view.GetDeviceScrollPosition() != before);
        EXPECT_EQ(before, end);
    }
    const QImage picture = canvas.grab().toImage();
    EXPECT_EQ(picture.pixelColor(picture.width() - 1, picture.height() - 1), QColor(Qt::black));
    // The neighbour must be white: a view off by one pixel would show black there or not at all.
    EXPECT_EQ(picture.pixelColor(picture.width() - 2, picture.height() - 1), QColor(Qt::white));
}

TEST_F(ScrViewTest, BarsTakeRoomOnlyWhenTheyAreNeeded)
{
    CScrView view;
    QAbstractScrollArea& area = Show(view);
    const int across = area.horizontalScrollBar()->sizeHint().height();
    const int down = area.verticalScrollBar()->sizeHint().width();
    struct Case
    {
        CSize contents;
        QSize room;
    };
    // A bar takes its thickness from the other direction. In the fifth case the height of 601
    // needs the vertical bar, which leaves a width of 800 - down, one less than the contents, so
    // the horizontal bar comes too.
    for (const Case& test : {
             Case{{800, 600}, {800, 600}},
             Case{{801, 600 - across}, {800, 600 - across}},
             Case{{801, 601 - across}, {800 - down, 600 - across}}, // the first bar makes the second one necessary
             Case{{800 - down, 601}, {800 - down, 600}},
             Case{{801 - down, 601}, {800 - down, 600 - across}},
             Case{{0, 0}, {800, 600}},
         }) {
        // Puts both sizes into one number: 801 by 600 reads 8010600.
        SCOPED_TRACE(test.contents.cx * 10000 + test.contents.cy);
        view.SetScrollExtents(test.contents, Line);
        EXPECT_EQ(area.viewport()->size(), test.room);
        // Beyond the end on purpose: the position must be cut to what the contents leave, and to 0
        // when they fit.
        view.ScrollToPosition({9999, 9999});
        EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(std::max(0, test.contents.cx - test.room.width()),
                                                         std::max(0, test.contents.cy - test.room.height())));
    }
}

TEST_F(ScrViewTest, ANotchIsALineHoweverFineTheWheelTurns)
{
    CScrView view;
    QWidget& canvas = *Show(view).viewport();
    view.SetScrollExtents(Contents, {50, 70});
    TurnWheel(canvas, {0, -120});
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(0, 70));
    // Thirty turns of 4 make one notch of 120, so 70 more. A single turn is worth 2.33; rounding
    // each to 2 would end 10 short.
    for (int turn = 0; turn < 30; ++turn)
        TurnWheel(canvas, {0, -4});
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(0, 140));
    // Two notches across at 50 each, and one back up.
    TurnWheel(canvas, {-240, 120});
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(100, 70));
    // With Ctrl held the wheel does not scroll.
    TurnWheel(canvas, {0, -120}, Qt::ControlModifier);
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(100, 70));
}

TEST_F(ScrViewTest, ScrollsWithoutItsBars)
{
    CScrView view;
    QAbstractScrollArea& area = Show(view);
    view.SetScrollExtents(Contents, Line);
    view.ShowScrollBar(CWnd::BothScrollBars, false);
    EXPECT_EQ(area.viewport()->size(), area.size());
    view.ScrollToPosition(CPoint() + Contents);
    // Without bars the page is the whole area, so the end lies nearer to the start than it would
    // with them.
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint() + Contents - CSize::FromQSize(area.size()));
}

/// The bar of another view has not moved this one yet.
TEST_F(ScrViewTest, GoesAlongWithTheBarOfAnother)
{
    CScrView view;
    Show(view);
    view.SetScrollExtents(Contents, {50, 70});
    CScrollBar other;
    // A line step ignores the position passed along: it moves by 70, not to 5000. ThumbTrack below
    // does take it.
    view.OnVerticalScroll(scroll::LineDown, 5000, &other);
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(0, 70));
    view.OnVerticalScroll(scroll::ThumbTrack, 5000, &other);
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(0, 5000));
    view.OnHorizontalScroll(scroll::Bottom, 0, &other);
    EXPECT_EQ(view.GetDeviceScrollPosition().x, Contents.cx - view.GetClientArea().Width());
}

class CentredView : public CScrollView
{
public:
    CentredView() { centred = true; }
};

TEST_F(ScrViewTest, SmallContentsStandInTheMiddle)
{
    CentredView view;
    Show(view);
    view.SetScrollSizes({200, 50000});
    const int room = view.GetClientArea().Width();
    // Contents narrower than the window get a negative position: with a width of 785 it is -292,
    // which leaves that much room on the left.
    EXPECT_EQ(view.GetDeviceScrollPosition(), CPoint(-(room - 200) / 2, 0));
    view.OnVerticalScrollCode(scroll::PageDown, 0);
    EXPECT_EQ(view.GetDeviceScrollPosition().y, 5000) << "a tenth";
    view.OnVerticalScrollCode(scroll::LineUp, 0);
    // A line is a tenth of a page here: 5000 - 500.
    EXPECT_EQ(view.GetDeviceScrollPosition().y, 4500);
}

} // namespace vx
