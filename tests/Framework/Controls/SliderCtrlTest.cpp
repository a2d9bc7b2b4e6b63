/*
 * Drives a slider with key presses and checks what it reports. The fixture creates the control
 * inside a wrapped window before each test. Reports arrive through a signal that carries a code
 * and a position.
 */
#include "Framework/Controls/SliderCtrl.h"

#include "Framework/GuiTest.h"

#include <QSlider>
#include <QTest>

namespace vx {

class SliderCtrlTest : public GuiTest
{
protected:
    SliderCtrlTest()
    {
        frame.AttachWidget(&window);
        slider = std::make_unique<CSliderCtrl>();
        EXPECT_TRUE(slider->CreateControl(style::Visible, CRect(0, 0, 30, 200), &frame, 5));
    }

    QWidget window;
    CWnd frame;
    std::unique_ptr<CSliderCtrl> slider;
};

TEST_F(SliderCtrlTest, TellsWhatTheUserDoes)
{
    std::vector<std::pair<uint32_t, int>> reports;
    QObject::connect(slider.get(), &CSliderCtrl::sliderActionTriggered,
                     [&](uint32_t code, int position) { reports.emplace_back(code, position); });
    EXPECT_EQ(slider->GetPosition(), 50);
    slider->SetPageSize(20);
    slider->SetRange(10, 60);
    // A page of 20 from 50 would reach 70, so the report says 60, the end of the range.
    QTest::keyClick(slider->GetWidget(), Qt::Key_PageUp);
    QTest::keyClick(slider->GetWidget(), Qt::Key_Home);
    EXPECT_EQ(reports, (std::vector<std::pair<uint32_t, int>>{{scroll::PageDown, 60}, {scroll::Top, 10}}));
}

/// As when it closes the dialog that it is in.
TEST_F(SliderCtrlTest, MayEndInItsOwnReport)
{
    const QPointer<QWidget> widget = slider->GetWidget();
    QObject::connect(slider.get(), &CSliderCtrl::sliderActionTriggered, [this] { slider.reset(); });
    QTest::keyClick(widget, Qt::Key_Up);
    EXPECT_EQ(slider, nullptr);
    // The widget goes by a deferred delete, which needs this call because no event loop runs here.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(widget, nullptr);
}

} // namespace vx
