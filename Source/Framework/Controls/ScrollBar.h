#pragma once

#include "Framework/Controls/ScrollInfo.h"
#include "Framework/Windows/Wnd.h"

#include <QObject>

class QAbstractSlider;

namespace vx {

/// A scroll bar, or a form's slider used as one. Reports only what the user does; setting values is silent.
class CScrollBar : public QObject, public CWnd
{
    Q_OBJECT
    VX_CLASS(CScrollBar, CWnd)

public:
    static constexpr uint32_t Vertical = 1; ///< in the style; else the bar is horizontal

    CScrollBar();
    ~CScrollBar() override;

    virtual bool CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id);

    int GetPosition() const;
    int SetPosition(int position); ///< answers 1

    // The range that the bar can move in: without the page
    void GetRange(int* minimum, int* maximum) const; ///< either may be null
    void SetRange(int minimum, int maximum);

    /// With the page in its maximum.
    ScrollInfo GetScrollInfo(uint32_t mask) const;
    void ApplyScrollInfo(const ScrollInfo& info);

    /// Dresses a slider in the program's own pictures: groove, handle, and the handle pressed, under the mouse and
    /// disabled. Any other bar loses its style sheet.
    void SetSliderStyle(int groove, int handle, int pressedHandle, int hoverHandle, int disabledHandle);

    void MarkSubclassed() override;
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;

signals:
    /// The user has moved the bar to this position. The code is one of scroll::.
    void scrollActionTriggered(uint32_t code, int position, vx::CScrollBar* scrollBar);

private:
    void OnSliderAction(int action);
    void OnSliderReleased();
    void RefreshScrollArea();
    QAbstractSlider* GetSlider() const;

    int32_t pageSize = 0;
    std::vector<QMetaObject::Connection> connections;
};

} // namespace vx
