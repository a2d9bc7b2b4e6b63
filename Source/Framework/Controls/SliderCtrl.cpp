/*
 * Gives access to a QSlider by plain calls that do nothing, or answer 0, when there is none.
 * Setters block the slider's signals; MarkSubclassed connects the user's actions to
 * OnSliderAction, which passes them on as sliderActionTriggered.
 */
#include "Framework/Controls/SliderCtrl.h"

#include "Framework/WinApi/ControlID.h"

#include <QSignalBlocker>
#include <QSlider>

namespace vx {

CSliderCtrl::CSliderCtrl() { typeTag = tag::Slider; }

// Done here, while virtual calls still reach this class's overrides.
CSliderCtrl::~CSliderCtrl() { DestroyWindow(); }

bool CSliderCtrl::CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    return Create("", style, rect, parentWindow, id);
}

bool CSliderCtrl::CreateQtWidget(QWidget* parentWidget, CreateRecord& record)
{
    // The style in the record is not consulted; only its rectangle is.
    auto* const slider = new QSlider(Qt::Vertical, parentWidget);
    slider->setRange(0, 100);
    slider->setValue(50);
    slider->setGeometry(record.rect.ToQRect());
    controlWidget = slider;
    return true;
}

void CSliderCtrl::MarkSubclassed()
{
    // Keeps a repeated call from reporting each action twice. On the first call the connection is
    // empty and this does nothing.
    disconnect(connection);
    if (const QSlider* const slider = GetSlider())
        connection = connect(slider, &QSlider::actionTriggered, this, &CSliderCtrl::OnSliderAction);
    CWnd::MarkSubclassed();
}

QSlider* CSliderCtrl::GetSlider() const { return qobject_cast<QSlider*>(widget); }

int CSliderCtrl::GetPosition() const
{
    const QSlider* const slider = GetSlider();
    return slider != nullptr ? slider->value() : 0;
}

void CSliderCtrl::SetPosition(int position)
{
    if (QSlider* const slider = GetSlider()) {
        const QSignalBlocker silence(slider);
        slider->setValue(position);
    }
}

int CSliderCtrl::GetRangeMin() const
{
    const QSlider* const slider = GetSlider();
    return slider != nullptr ? slider->minimum() : 0;
}

int CSliderCtrl::GetRangeMax() const
{
    const QSlider* const slider = GetSlider();
    return slider != nullptr ? slider->maximum() : 0;
}

void CSliderCtrl::SetRange(int minimum, int maximum)
{
    if (QSlider* const slider = GetSlider()) {
        const QSignalBlocker silence(slider);
        // Qt keeps the two ends in order after each step: going from 0..100 to 200..300, the first
        // call lifts the maximum to 200 and the second sets 300. A value of 50 becomes 200. With a
        // minimum above the maximum, both end at the maximum.
        slider->setMinimum(minimum);
        slider->setMaximum(maximum);
    }
}

void CSliderCtrl::SetPageSize(int size)
{
    if (QSlider* const slider = GetSlider()) {
        const QSignalBlocker silence(slider);
        slider->setPageStep(size);
    }
}

void CSliderCtrl::OnSliderAction(int action)
{
    QSlider* const slider = GetSlider();
    // The value still lags behind the slider's position when Qt reports an action; receivers that
    // call GetPosition need the new one.
    slider->setValue(slider->sliderPosition());
    emit sliderActionTriggered(scroll::FromSliderAction(action), slider->sliderPosition(), this);
}

} // namespace vx
