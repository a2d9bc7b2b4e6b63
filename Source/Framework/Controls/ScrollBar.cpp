/*
 * Translates between two ways of describing a scroll bar: ScrollInfo, whose maximum includes the
 * page, and Qt's slider, whose maximum is the last position it can reach. The page size is kept
 * here to convert one into the other. Setters block the slider's signals, while the user's actions
 * arrive through the connections made in MarkSubclassed and leave as scrollActionTriggered.
 */
#include "Framework/Controls/ScrollBar.h"

#include "Framework/ShellServices.h"
#include "Framework/WinApi/ControlID.h"

#include <QAbstractScrollArea>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QSlider>

#include <algorithm>
#include <utility>

namespace vx {

CScrollBar::CScrollBar() { typeTag = tag::ScrollBar; }

// Here virtual calls still reach the overrides of this class; in the base destructor they no
// longer would.
CScrollBar::~CScrollBar() { DestroyWindow(); }

bool CScrollBar::CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id)
{
    return Create("", style, rect, parentWindow, id);
}

bool CScrollBar::CreateQtWidget(QWidget* parentWidget, CreateRecord& record)
{
    constexpr int Thickness = 15;
    constexpr int Shortest = 30;
    const bool vertical = (record.style & Vertical) != 0;
    // A reference, so the adjusted size also goes back into the record. The thickness is fixed and
    // only the length follows the caller: an upright bar with left 10 gets right 25, and a height
    // of at least 30.
    CRect& rect = record.rect;
    rect.right = vertical ? rect.left + Thickness : std::max(rect.right, rect.left + Shortest);
    rect.bottom = vertical ? std::max(rect.bottom, rect.top + Shortest) : rect.top + Thickness;

    constexpr int FirstPageSize = 100;
    pageSize = FirstPageSize;
    controlWidget = new QScrollBar(vertical ? Qt::Vertical : Qt::Horizontal, parentWidget);
    controlWidget->setGeometry(rect.ToQRect());
    return true;
}

void CScrollBar::MarkSubclassed()
{
    // A repeated call would otherwise leave the old connections in place, and each action would be
    // reported twice.
    for (const QMetaObject::Connection& connection : connections)
        disconnect(connection);
    connections.clear();
    if (const QAbstractSlider* const slider = GetSlider())
        connections = {connect(slider, &QAbstractSlider::actionTriggered, this, &CScrollBar::OnSliderAction),
                       connect(slider, &QAbstractSlider::sliderReleased, this, &CScrollBar::OnSliderReleased)};
    CWnd::MarkSubclassed();
}

QAbstractSlider* CScrollBar::GetSlider() const { return qobject_cast<QAbstractSlider*>(widget); }

int CScrollBar::GetPosition() const
{
    const QAbstractSlider* const slider = GetSlider();
    return slider != nullptr ? slider->value() : 0;
}

int CScrollBar::SetPosition(int position)
{
    // Goes through ApplyScrollInfo to stay silent; Qt moves a position outside the range to its
    // nearer end.
    ScrollInfo info;
    info.mask = ScrollInfo::Position;
    info.position = position;
    ApplyScrollInfo(info);
    return 1;
}

void CScrollBar::GetRange(int* minimum, int* maximum) const
{
    const QAbstractSlider* const slider = GetSlider();
    if (minimum != nullptr)
        *minimum = slider != nullptr ? slider->minimum() : 0;
    if (maximum != nullptr)
        *maximum = slider != nullptr ? slider->maximum() : 0;
}

void CScrollBar::SetRange(int minimum, int maximum)
{
    QAbstractSlider* const slider = GetSlider();
    if (slider == nullptr)
        return;
    // Also called from ApplyScrollInfo, which blocks already. The inner blocker restores the state
    // it found, so the slider stays silent there.
    const QSignalBlocker silence(slider);
    slider->setRange(minimum, maximum);
    RefreshScrollArea();
}

ScrollInfo CScrollBar::GetScrollInfo(uint32_t mask) const
{
    ScrollInfo info;
    const QAbstractSlider* const slider = GetSlider();
    if (slider == nullptr)
        return info;
    info.mask = mask;
    if ((mask & ScrollInfo::Page) != 0)
        info.page = pageSize;
    if ((mask & ScrollInfo::Position) != 0)
        info.position = slider->value();
    if ((mask & ScrollInfo::Range) != 0) {
        info.minimum = slider->minimum();
        // The reverse of the step in ApplyScrollInfo: a slider that ends at 80 with a page of 20
        // answers 100.
        info.maximum = slider->maximum() + pageSize;
    }
    if ((mask & ScrollInfo::TrackPosition) != 0)
        info.trackPosition = slider->value();
    if ((mask & ScrollInfo::LineStep) != 0)
        info.lineStep = slider->singleStep();
    return info;
}

void CScrollBar::ApplyScrollInfo(const ScrollInfo& info)
{
    QAbstractSlider* const slider = GetSlider();
    if (slider == nullptr)
        return;
    const QSignalBlocker silence(slider);
    // The order matters. The page comes first because the range is computed with it: maximum 100
    // and page 20 let the slider go up to 80. The position comes last because setValue confines it
    // to the range then in force. Without the Page bit the former page size counts.
    if ((info.mask & ScrollInfo::Page) != 0) {
        pageSize = info.page;
        slider->setPageStep(pageSize);
    }
    if ((info.mask & ScrollInfo::LineStep) != 0)
        slider->setSingleStep(info.lineStep);
    if ((info.mask & ScrollInfo::Range) != 0)
        SetRange(info.minimum, info.maximum - pageSize);
    if ((info.mask & ScrollInfo::Position) != 0)
        slider->setValue(info.position);
}

/// The bar's own signal, which would make the area show or hide the bar, has been silent.
void CScrollBar::RefreshScrollArea()
{
    // Within a scroll area the bar's parent is a container, and only the container's parent is the
    // area.
    const QWidget* const container = widget->parentWidget();
    auto* const area = container != nullptr ? qobject_cast<QAbstractScrollArea*>(container->parentWidget()) : nullptr;
    if (area == nullptr)
        return;
    // Setting the same policy again changes nothing in it, but makes a visible area lay out its
    // bars anew.
    area->setVerticalScrollBarPolicy(area->verticalScrollBarPolicy());
    area->setHorizontalScrollBarPolicy(area->horizontalScrollBarPolicy());
}

void CScrollBar::SetSliderStyle(int groove, int handle, int pressedHandle, int hoverHandle, int disabledHandle)
{
    if (widget != nullptr)
        widget->setStyleSheet(
            qobject_cast<QSlider*>(widget) != nullptr
                ? Shell().SliderStyleSheet({groove, handle, pressedHandle, hoverHandle, disabledHandle})
                : QString());
}

void CScrollBar::OnSliderAction(int action)
{
    QAbstractSlider* const slider = GetSlider();
    // Qt reports the action before it changes the value. Setting it here lets receivers that call
    // GetPosition see the new position.
    slider->setValue(slider->sliderPosition());
    emit scrollActionTriggered(scroll::FromSliderAction(action), slider->sliderPosition(), this);
}

void CScrollBar::OnSliderReleased()
{
    QAbstractSlider* const slider = GetSlider();
    slider->setValue(slider->sliderPosition());
    emit scrollActionTriggered(scroll::ThumbPosition, slider->sliderPosition(), this);
}

} // namespace vx
