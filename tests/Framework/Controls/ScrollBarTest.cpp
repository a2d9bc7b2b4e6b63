/*
 * Checks that a CScrollBar reports the actions of the user with the matching scroll code and
 * position, and stays silent when the program changes it. The fixture creates the bar in a parent
 * window and collects its signals as pairs of code and position; the tests act on the QScrollBar
 * beneath it.
 */
#include "Framework/GuiTest.h"

#include "Framework/Controls/ScrollBar.h"

#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

#include <vector>

using namespace vx;

namespace {

class ScrollBarTest : public GuiTest
{
protected:
    ScrollBarTest()
    {
        parent.AttachWidget(&widget);
        bar.CreateControl(style::Visible | CScrollBar::Vertical, {0, 0, 40, 10}, &parent, 2);
        QObject::connect(&bar, &CScrollBar::scrollActionTriggered, [this](uint32_t code, int position) {
            reports.push_back({int(code), position});
        });
    }
    QScrollBar& Slider() { return *qobject_cast<QScrollBar*>(bar.GetWidget()); }

    using Reports = std::vector<std::pair<int, int>>;

    QWidget widget;
    CWnd parent;
    CScrollBar bar;
    Reports reports;
};

} // namespace

TEST_F(ScrollBarTest, TellsWhatTheUserDoes)
{
    // The bar was created with {0, 0, 40, 10} but does not take its size from there.
    EXPECT_EQ(Slider().size(), QSize(15, 30));
    // With a range up to 1000 and a page of 100 the slider ends at 1000 - 100 = 900, the position
    // reported for Bottom.
    bar.ApplyScrollInfo({ScrollInfo::Range | ScrollInfo::Page, 0, 1000, 100});
    Slider().triggerAction(QAbstractSlider::SliderPageStepAdd);
    Slider().triggerAction(QAbstractSlider::SliderSingleStepSub);
    // While the slider is held, a move is reported as ThumbTrack; letting go reports ThumbPosition
    // with the same 500.
    Slider().setSliderDown(true);
    Slider().setSliderPosition(500);
    Slider().setSliderDown(false);
    Slider().triggerAction(QAbstractSlider::SliderToMaximum);
    EXPECT_EQ(reports, (Reports{{scroll::PageDown, 100},
                                {scroll::LineUp, 99},
                                {scroll::ThumbTrack, 500},
                                {scroll::ThumbPosition, 500},
                                {scroll::Bottom, 900}}));
}

TEST_F(ScrollBarTest, ChangesByTheProgramAreSilent)
{
    QSignalSpy changed(&Slider(), &QScrollBar::valueChanged);
    bar.ApplyScrollInfo({ScrollInfo::Page, 0, 0, 100});
    bar.ApplyScrollInfo({ScrollInfo::Range, 0, 1000}); // keeps the page
    bar.SetPosition(300);
    EXPECT_EQ(Slider().maximum(), 900);
    // The wrapper returns the range as it was set, not the 900 that the slider uses as its
    // maximum.
    EXPECT_EQ(bar.GetScrollInfo(ScrollInfo::Range).maximum, 1000);
    EXPECT_EQ(bar.GetPosition(), 300);
    EXPECT_TRUE(changed.isEmpty());
    EXPECT_TRUE(reports.empty());
}

TEST_F(ScrollBarTest, ReportsOnceAfterItIsAttachedAgain)
{
    // Attaches the bar a second time. If its signals were connected twice, one step would give two
    // reports.
    bar.MarkSubclassed();
    Slider().triggerAction(QAbstractSlider::SliderSingleStepAdd);
    EXPECT_EQ(reports.size(), 1u);
}
