/*
 * Turns mouse drags into a value between minimum and maximum and draws the result as a groove with
 * a knob on it. Qt mouse events are routed to the CWnd handlers; a move with the button held
 * computes a value and passes it to SetValue, which stores it, tells listeners, runs the bound
 * action and asks for a repaint. Call Setup before use, as it supplies the action, the pictures
 * and the size.
 */
#include "UI/Controls/VXToolBoxSlider.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "UI/Theme/ImageIcons.h"
#include "UI/Theme/Theme.h"

#include <QPainter>
#include <QScopedValueRollback>

#include <algorithm>

namespace vx {

CVXToolBoxSlider::CVXToolBoxSlider(QWidget* parentWidget) : QWidget(parentWidget)
{
    setMouseTracking(true);
    AttachWidget(this);
    RouteQtEvents({QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseMove, QEvent::Leave});
}

void CVXToolBoxSlider::Setup(int command, QSize knob, QSize size)
{
    action = GetAcceleratorManager().FindAction(command);
    for (size_t part = 0; part < images.size(); ++part)
        images[part] = GetCurrentTheme().GetFaderImage(FaderImages(command), FaderPart(part));
    knobSize = knob;
    setFixedSize(size);
}

void CVXToolBoxSlider::SetValue(int newValue, bool silent)
{
    // With a minimum above the maximum this still gives a defined result, the minimum, where
    // std::clamp would not.
    newValue = std::max(minimum, std::min(newValue, maximum));
    if (isChanging || newValue == value)
        return;
    // A listener or command that calls SetValue again during the change is turned away by the
    // check above, so changes cannot nest. The new value is stored before the signal, so GetValue
    // already returns it to listeners.
    const QScopedValueRollback changing(isChanging, true);
    const int oldValue = std::exchange(value, newValue);
    if (!silent)
        emit ValueChanged(oldValue, newValue);
    RunBoundCommand();
    update();
}

void CVXToolBoxSlider::RunBoundCommand()
{
    if (action)
        action->trigger();
}

// The mouse

void CVXToolBoxSlider::OnLeftButtonDown(uint32_t, CPoint)
{
    isPressed = true;
    update();
    SetMouseCapture(this);
}

void CVXToolBoxSlider::OnLeftButtonUp(uint32_t, CPoint)
{
    ReleaseMouseCapture();
    isPressed = false;
    update();
    // The command runs once more on release, even if the value never moved.
    RunBoundCommand();
}

void CVXToolBoxSlider::OnMouseMove(uint32_t flags, CPoint point)
{
    if (isPressed && (flags & held::LeftButton) != 0 && GetTravel() > 0) {
        // Half the knob's width is taken off so that its middle follows the pointer. With a width
        // of 129, a knob of 29 and a range of 0 to 100, x = 64 gives 64 - 14 = 50 of 100 pixels,
        // thus the value 50.
        const int64_t along = std::clamp(point.x - knobSize.width() / 2, 0, GetTravel());
        SetValue(minimum + int((int64_t(maximum) - minimum) * along / GetTravel()));
    }
    isHovered = true;
    update();
}

void CVXToolBoxSlider::OnMouseLeave()
{
    isHovered = false;
    update();
}

bool CVXToolBoxSlider::OnCursorRequest(CWnd*, int, uint32_t)
{
    setCursor(Qt::ArrowCursor);
    return true;
}

// Painting

QRect CVXToolBoxSlider::GetKnobRect() const
{
    const int64_t range = int64_t(maximum) - minimum;
    // The range may have changed under the value, so it is clamped here for drawing only: 50 in a
    // range of 0 to 40 puts the knob at the right end. An empty range puts it at the left.
    const int64_t x = range > 0 ? GetTravel() * std::clamp<int64_t>(int64_t(value) - minimum, 0, range) / range : 0;
    return {QPoint(int(x), (height() - knobSize.height()) / 2), knobSize};
}

void CVXToolBoxSlider::paintEvent(QPaintEvent*)
{
    const FaderPart groove = isEnabled() ? FaderPart::Groove : FaderPart::DisabledGroove;
    const FaderPart knob = !isEnabled() ? FaderPart::DisabledKnob
                           : isPressed  ? FaderPart::PressedKnob
                           : isHovered  ? FaderPart::HoverKnob
                                        : FaderPart::Knob;
    QPainter painter(this);
    DrawImageStretched(painter, rect(), images[size_t(groove)]);
    DrawImageStretched(painter, GetKnobRect(), images[size_t(knob)]);
}

} // namespace vx
