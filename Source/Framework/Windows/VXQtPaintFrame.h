#pragma once

#include "Framework/Windows/WndPointer.h"

#include <QFrame>

namespace vx {

/// A frame in a form whose inside a window draws, in CWnd::OnDraw. Empty, and without its border, until it has one.
class VXQtPaintFrame : public QFrame
{
    Q_OBJECT

public:
    using QFrame::QFrame;

    void SetPaintWindow(CWnd* window) { paintWindow = window; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    WndPointer paintWindow;
};

} // namespace vx
