#include "Framework/Windows/VXQtPaintFrame.h"

#include "Framework/GDI/DC.h"
#include "Framework/Windows/Wnd.h"

#include <QPainter>

namespace vx {

void VXQtPaintFrame::paintEvent(QPaintEvent* event)
{
    if (!paintWindow)
        return;
    {
        CDC context(paintWindow.Get(), std::make_unique<QPainter>(this), event);
        paintWindow->OnEraseBackground(&context);
        paintWindow->OnDraw(context);
    } // the border needs a painter of its own: Qt allows one at a time
    QFrame::paintEvent(event);
}

} // namespace vx
