#pragma once

#include "Framework/Controls/ScrollBar.h"
#include "Framework/Document/View.h"

namespace vx {

class VXQtScrollArea;

/// A view of something larger than its window: it is told the size of its contents, and the user scrolls over them with
/// bars, wheel and keys. All sizes and positions are in pixels.
///
/// The widget is a scroll area; the client area is its viewport. The view owns its scroll bars, Qt owns their widgets.
class CScrView : public CView
{
    VX_CREATABLE_CLASS(CScrView, CView)

public:
    CScrView();

    /// Call it whenever the size of the contents changes. A line is the step of the wheel and the arrow keys.
    void SetScrollExtents(CSize contents, CSize line);
    /// Off: the user never sees the bar, but the view still scrolls in its direction.
    void ShowScrollBar(int bar, bool shown) override;

    // Scrolling. The position is the point of the contents that the window begins with

    virtual CPoint GetDeviceScrollPosition();
    void ScrollToPosition(CPoint position);
    void OnHorizontalScrollCode(uint32_t code, int position); ///< a code of scroll::
    void OnVerticalScrollCode(uint32_t code, int position);
    bool OnScrollRequest(uint32_t codes, int position, bool doScroll) override;
    bool ScrollByOffset(CSize offset, bool doScroll) override;

    // Replaced operations

    void OnDraw(CDC&) override {}
    void PrepareContext(CDC& context, PrintJobInfo* job) override;
    CScrollBar* GetScrollBarControl(int bar) override { return &scrollBars[bar]; }
    bool CreateQtWidget(QWidget* container, CreateRecord& record) override;
    void OnSize(uint32_t kind, int width, int height) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    bool OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint) override;
    void OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar) override;
    void OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar) override;

protected:
    QWidget* GetCanvas() const override;

    // The wheel was turned by a notch while Control was held
    virtual void OnControlWheelUp() {}
    virtual void OnControlWheelDown() {}

    virtual CSize GetPageStep() { return pageSize; }
    void ScrollByWheel(uint32_t flags, int delta, int linesPerNotch);

    CSize contentSize;
    CSize lineSize;
    CSize pageSize;       ///< what of the contents is visible
    CSize reserved;       ///< strips at the left and at the top under which the contents do not scroll
    CPoint mousePosition; ///< in the window, of the latest move

private:
    VXQtScrollArea* GetScrollArea() const;
    CWnd& GetScrollReceiver(); ///< whom the bars report to: the splitter that the view is a pane of, else the view
    CPoint GetBarPositions() const;

    CScrollBar scrollBars[2]; ///< horizontal, vertical

    // What the wheel has been turned, but not enough for a step yet
    CSize scrollRest;
    int zoomRest = 0;
};

} // namespace vx
