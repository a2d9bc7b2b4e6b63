// The handlers that nobody has overridden leave the event to Qt.

#include "Framework/Windows/WndHandlers.h"

namespace vx {

// Gives the event handlers their default behaviour, which is to call DefaultHandler and so mark
// the event as not handled, leaving it to Qt. An override that doesn't call its base version
// therefore keeps the event from Qt. The scroll handlers differ: they pass on only what has no
// scroll bar object.
void WndHandlers::OnLeftButtonDown(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnLeftButtonUp(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnLeftButtonDoubleClick(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnMiddleButtonDown(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnMiddleButtonUp(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnMiddleButtonDoubleClick(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnRightButtonDown(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnRightButtonUp(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnRightButtonDoubleClick(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnMouseMove(uint32_t, CPoint) { DefaultHandler(); }
void WndHandlers::OnMouseLeave() { DefaultHandler(); }
void WndHandlers::OnContextMenu(CWnd*, CPoint) { DefaultHandler(); }
void WndHandlers::OnKeyDown(uint32_t, uint32_t, uint32_t) { DefaultHandler(); }
void WndHandlers::OnKeyUp(uint32_t, uint32_t, uint32_t) { DefaultHandler(); }
void WndHandlers::OnChar(uint32_t, uint32_t, uint32_t) { DefaultHandler(); }
void WndHandlers::OnActivate(uint32_t, CWnd*, bool) { DefaultHandler(); }
void WndHandlers::OnSetFocus(CWnd*) { DefaultHandler(); }
void WndHandlers::OnShowWindow(bool, uint32_t) { DefaultHandler(); }
void WndHandlers::OnSize(uint32_t, int, int) { DefaultHandler(); }
void WndHandlers::OnMove(int, int) { DefaultHandler(); }
void WndHandlers::OnTimer(uint32_t) { DefaultHandler(); }

bool WndHandlers::OnMouseWheel(uint32_t, int, CPoint)
{
    DefaultHandler();
    // DispatchMessage takes a zero result for a wheel message as not handled, so false lets the
    // default processing follow.
    return false;
}

int WndHandlers::OnMouseActivate(CWnd*, int, uint32_t)
{
    DefaultHandler();
    return 0;
}

void WndHandlers::OnHorizontalScroll(uint32_t, int, CWnd* scrollBar)
{
    // A notice that comes from a scroll bar object ends here, without being handed back to Qt.
    if (scrollBar == nullptr)
        DefaultHandler();
}

void WndHandlers::OnVerticalScroll(uint32_t, int, CWnd* scrollBar)
{
    // Same rule as for horizontal scrolling: only a null scrollBar goes on to Qt.
    if (scrollBar == nullptr)
        DefaultHandler();
}

} // namespace vx
