#pragma once

#include "Framework/Windows/Wnd.h"

#include <QAbstractScrollArea>

namespace vx {

/// The widget of a view that scrolls: its viewport shows what the view draws.
/// Once it has taken a view's scroll bars in, it deletes their widgets; the CScrollBars stay the view's.
class VXQtScrollArea : public QAbstractScrollArea
{
    Q_OBJECT

public:
    VXQtScrollArea(QWidget* parent, CWnd& view);

    /// What the user does to the bars goes to the receiver's scroll handlers.
    void AttachScrollBars(CScrollBar& horizontal, CScrollBar& vertical, CWnd& receiver);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    WndPointer view;
};

} // namespace vx
