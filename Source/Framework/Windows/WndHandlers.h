#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Windows/CmdTarget.h"
#include "Framework/Windows/ItemRecords.h"

#include <cstdint>

namespace vx {

class CWnd;
struct CreateRecord;
struct DataExchangeContext;

/// A message that has not been delivered yet.
struct MessageRecord
{
    QWidget* widget = nullptr;
    uint32_t message = 0;
    uintptr_t w = 0;
    intptr_t l = 0;
};

/// What a window may override to answer the user and the system; Wnd.h has what it can be asked to do.
///
/// These are the counterparts of QWidget's mousePressEvent, keyPressEvent and so on. A window names the events that it
/// wants with CWnd::RouteQtEvents. A handler that is not overridden leaves its event to Qt (DefaultHandler); one that
/// is overridden consumes it, unless it calls the base class's.
class WndHandlers : public CCmdTarget
{
public:
    // Mouse. Flags are made of held:: bits; positions are the watched object's, unless told

    virtual void OnLeftButtonDown(uint32_t flags, CPoint point);
    virtual void OnLeftButtonUp(uint32_t flags, CPoint point);
    virtual void OnLeftButtonDoubleClick(uint32_t flags, CPoint point);
    virtual void OnMiddleButtonDown(uint32_t flags, CPoint point);
    virtual void OnMiddleButtonUp(uint32_t flags, CPoint point);
    virtual void OnMiddleButtonDoubleClick(uint32_t flags, CPoint point);
    virtual void OnRightButtonDown(uint32_t flags, CPoint point);
    virtual void OnRightButtonUp(uint32_t flags, CPoint point);
    virtual void OnRightButtonDoubleClick(uint32_t flags, CPoint point);
    virtual void OnMouseMove(uint32_t flags, CPoint point);
    virtual void OnMouseLeave();
    virtual bool OnMouseWheel(uint32_t flags, int delta,
                              CPoint screenPoint); ///< 120 a notch, positive away from the user
    virtual int OnMouseActivate(CWnd* frame, int hitTest, uint32_t message); ///< before every button press
    virtual void OnContextMenu(CWnd* window, CPoint screenPoint);

    // Keys

    virtual void OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags);
    virtual void OnKeyUp(uint32_t virtualKey, uint32_t repeats, uint32_t flags);
    virtual void OnChar(uint32_t character, uint32_t repeats, uint32_t flags); ///< a whole Unicode character
    /// The first look at msg::KeyDown and msg::KeyUp, with the virtual key in w, for this window or one inside it.
    /// True swallows the key.
    virtual bool PreTranslateEvent(const MessageRecord&) { return false; }

    // Painting

    virtual bool OnEraseBackground(CDC*) { return false; } ///< comes before each of the two others
    virtual void OnDraw(CDC&) {}                           ///< for views, and for the paint window of a VXQtPaintFrame
    virtual void OnPaint() {}                              ///< for dialogs, under their controls; draws with a CPaintDC

    // The window's own life

    virtual bool BeforeCreate(CreateRecord&) { return true; }             ///< false: don't create it
    virtual void OnActivate(uint32_t state, CWnd* other, bool minimized); ///< state 0: deactivated
    virtual void OnSetFocus(CWnd* previous);                              ///< Qt does not tell who had it: null
    virtual void OnShowWindow(bool shown, uint32_t reason);
    virtual void OnSize(uint32_t kind, int width, int height); ///< kind 1: minimised
    virtual void OnMove(int x, int y);
    virtual void OnTimer(uint32_t id); ///< see CWnd::StartTimer
    virtual void AfterDestroy() {}     ///< the very last call: frames and views delete themselves here

    // Its controls and scroll bars

    virtual void ExchangeData(DataExchangeContext&) {} ///< see CWnd::ExchangeDialogData
    virtual void OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar);
    virtual void OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar);
    virtual void OnDrawItem(uint32_t, DrawItemRecord*) {}
    virtual void OnMeasureItem(uint32_t, MeasureItemRecord*) {}

protected:
    /// Lets Qt deal with the event that is being delivered.
    void DefaultHandler() { SetEventHandled(false); }
};

} // namespace vx
