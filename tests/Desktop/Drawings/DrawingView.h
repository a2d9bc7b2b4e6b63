#pragma once

#include "Desktop/Drawings/Drawing.h"
#include "Framework/Document/ScrollZoomView.h"

namespace vx {

class CDrawingDocument;

/// Shows a drawing and draws on it: a line where the mouse is dragged, a rectangle with Shift, a stamp where it clicks.
/// What is typed stands along the last line.
class CDrawingView : public CScrollZoomView
{
    VX_CREATABLE_CLASS(CDrawingView, CScrollZoomView)

public:
    static void RegisterCommands();

    void OnFirstUpdate() override;
    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override;
    void OnDraw(CDC& context) override;
    CSize GetLayoutSize() override { return DrawingSize; }

    bool PreparePrinting(PrintJobInfo& job) override;
    void OnPrintPage(CDC& context, PrintJobInfo& job) override;

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnChar(uint32_t character, uint32_t repeats, uint32_t flags) override;

private:
    CDrawingDocument& GetDrawing() const;
    CPoint ToDrawing(CPoint windowPoint);
    void ShowInStatusBar(int pane, const char* text);

    bool drawing = false;
};

} // namespace vx
