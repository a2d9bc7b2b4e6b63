#pragma once

#include "Framework/Document/View.h"
#include "Framework/GuiTest.h"

#include <QAbstractScrollArea>
#include <QWheelEvent>

namespace vx {

/// Shows a view that fills a window of 800 x 600 pixels.
class ViewTest : public GuiTest
{
protected:
    ViewTest()
    {
        window.resize(800, 600);
        frame.AttachWidget(&window);
    }

    /// Answers the view's scroll area.
    QAbstractScrollArea& Show(CView& view)
    {
        EXPECT_TRUE(view.Create("", style::Visible, CRect(), &frame, 1));
        view.SetGeometry(0, 0, 800, 600);
        window.show();
        QApplication::processEvents();
        return static_cast<QAbstractScrollArea&>(*view.GetWidget());
    }

    QWidget window;
    CWnd frame;
};

/// 120 is a notch; positive to the left and away from the user.
inline void TurnWheel(QWidget& widget, QPoint delta, Qt::KeyboardModifiers keys = Qt::NoModifier)
{
    const QPoint point = widget.rect().center();
    QWheelEvent event(point, widget.mapToGlobal(point), QPoint(), delta, Qt::NoButton, keys, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&widget, &event);
}

} // namespace vx
