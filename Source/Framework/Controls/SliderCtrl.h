#pragma once

#include "Framework/Controls/ScrollInfo.h"
#include "Framework/Windows/Wnd.h"

#include <QObject>

class QSlider;

namespace vx {

/// Wraps a QSlider for code that knows only its id. With the form at hand call the widget itself. Reports only what the
/// user does; setting values is silent.
class CSliderCtrl : public QObject, public CWnd
{
    Q_OBJECT
    VX_CLASS(CSliderCtrl, CWnd)

public:
    CSliderCtrl();
    ~CSliderCtrl() override;

    /// Always upright, from 0 to 100, at 50.
    virtual bool CreateControl(uint32_t style, const CRect& rect, CWnd* parentWindow, int id);

    int GetPosition() const;
    void SetPosition(int position);
    int GetRangeMin() const;
    int GetRangeMax() const;
    void SetRange(int minimum, int maximum);
    void SetPageSize(int size);

    void MarkSubclassed() override;
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord& record) override;

signals:
    /// The user has moved the slider to this position. The code is one of scroll::.
    void sliderActionTriggered(uint32_t code, int position, vx::CSliderCtrl* slider);

private:
    void OnSliderAction(int action);
    QSlider* GetSlider() const;

    QMetaObject::Connection connection;
};

} // namespace vx
