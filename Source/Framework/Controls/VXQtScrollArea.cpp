#include "Framework/Controls/VXQtScrollArea.h"

#include "Framework/Controls/ScrollBar.h"
#include "Framework/GDI/DC.h"

#include <QPainter>
#include <QScrollBar>

namespace vx {

VXQtScrollArea::VXQtScrollArea(QWidget* parent, CWnd& view) : QAbstractScrollArea(parent), view(&view)
{
    setFrameShape(NoFrame); // positions in the viewport are also positions in the view
    viewport()->setMouseTracking(true);
    setAttribute(Qt::WA_InputMethodEnabled);
}

void VXQtScrollArea::AttachScrollBars(CScrollBar& horizontal, CScrollBar& vertical, CWnd& receiver)
{
    setHorizontalScrollBar(qobject_cast<QScrollBar*>(horizontal.LendWidget()));
    setVerticalScrollBar(qobject_cast<QScrollBar*>(vertical.LendWidget()));
    const auto connectTo = [window = WndPointer(&receiver)](CScrollBar& bar, auto handler) {
        connect(&bar, &CScrollBar::scrollActionTriggered, &bar,
                [window, handler](uint32_t code, int position, CScrollBar* sender) {
                    if (window)
                        (window.Get()->*handler)(code, position, sender);
                });
    };
    connectTo(horizontal, &CWnd::OnHorizontalScroll);
    connectTo(vertical, &CWnd::OnVerticalScroll);
}

void VXQtScrollArea::paintEvent(QPaintEvent* event)
{
    if (!view)
        return;
    CDC context(view.Get(), std::make_unique<QPainter>(viewport()), event);
    view->OnDraw(context);
}

} // namespace vx
