/*
 * Shows a drawing on the screen and on paper, and lets the user draw with the mouse and write with
 * the keyboard. Painter does both kinds of output and differs only in its scale. Input goes the
 * other way: window points become places in the drawing, the document is changed, and its
 * notification leads back to OnDocumentUpdate, which asks for a redraw. The view keeps no shapes
 * itself, only whether a button press is being followed.
 */
#include "Desktop/Drawings/DrawingView.h"

#include "Desktop/Drawings/DrawingDocument.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/PrintJobInfo.h"
#include "Framework/GDI/Bitmap.h"
#include "Framework/GDI/Brush.h"
#include "Framework/GDI/DC.h"
#include "Framework/GDI/Font.h"
#include "Framework/GDI/Pen.h"
#include "Resources/Commands.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

// Starts at 1 because pane 0 shows the prompts of the commands.
enum StatusPane
{
    PlacePane = 1,
    ZoomPane,
    CountPane
};

constexpr int StampSize = 16;

/// A grey ball.
CBitmap MakeStamp()
{
    uint8_t pixels[StampSize * StampSize];
    for (int i = 0; i < StampSize * StampSize; ++i) {
        // Doubled, so that the centre between pixels 7 and 8 falls on zero: column 7 gives -1,
        // column 8 gives 1, and the columns at the edge -15 and 15.
        const int x = i % StampSize * 2 - StampSize + 1;
        const int y = i / StampSize * 2 - StampSize + 1;
        const int distance = x * x + y * y;
        // Inside the circle the squared distance is below 256 and fits a byte as the grey value: 2
        // next to the centre, nearly black, and brighter towards the rim. The rest is white.
        pixels[i] = distance < StampSize * StampSize ? static_cast<uint8_t>(distance) : 255;
    }
    CBitmap stamp;
    stamp.CreateFromGray8(StampSize, StampSize, pixels, sizeof pixels);
    return stamp;
}

/// Draws a drawing so that a hundredth of its pixels becomes scale pixels of the context.
class Painter
{
public:
    Painter(CDC& context, double scale) : context(context), scale(scale)
    {
        context.SelectPen(&pen);
        context.SelectBrush(&paper);
    }
    // The context outlives the pen and the brush, so both are taken out before they are destroyed.
    ~Painter()
    {
        context.SelectPen(nullptr);
        context.SelectBrush(nullptr);
    }

    void Draw(const Shape& shape)
    {
        const CPoint start = ToDevice(shape.start);
        const CPoint end = ToDevice(shape.end);
        switch (shape.kind) {
        case ShapeKind::Line:
            context.MoveToPoint(start);
            context.LineToPoint(end);
            break;
        case ShapeKind::Rectangle:
            context.DrawRectangle(start.x, start.y, end.x, end.y);
            break;
        case ShapeKind::Stamp:
            // The origin of the context is added for the bitmap only; lines, rectangles and text
            // are given without it. The size is in hundredths as well: 1600 at a scale of 0.01
            // makes 16 pixels.
            context.DrawBitmap({start + context.GetOrigin(), ToDevice({StampSize * 100, StampSize * 100})},
                               MakeStamp());
            break;
        }
        if (!shape.text.IsEmpty())
            Write(shape.text, start, std::abs(end.y - start.y) > std::abs(end.x - start.x));
    }

private:
    // Cuts off fractions: 1250 at a scale of 0.01 becomes 12.
    CPoint ToDevice(CPoint point) const { return {int(point.x * scale), int(point.y * scale)}; }

    void Write(const CString& text, CPoint start, bool upwards)
    {
        FontDescription description;
        description.SetFaceName("Liberation Sans");
        // 24 pixels at normal size. At a very small scale the product would be cut to 0, hence the
        // lower limit.
        description.height = std::max(1, int(2400 * scale));
        description.orientation = upwards ? CFont::Upwards : 0;
        CFont font;
        font.SetDescription(description);
        context.SelectFont(&font);
        context.SetTextAlignment(AlignLeft | AlignBottom);
        context.DrawStringAt(start.x, start.y, text);
        // The font ends with this method, so the context must let go of it first.
        context.SelectFont(nullptr);
    }

    CDC& context;
    double scale;
    CPen pen{PenSolid, 2, 0xA04000};
    CBrush paper{0xE0F8FF};
};

} // namespace

void CDrawingView::RegisterCommands()
{
    RegisterCommandTable<CDrawingView>(CommandTarget::View, {{commands::Print, &CDrawingView::PrintDocument}});
}

// The cast is unchecked and relies on the template, which pairs this view with drawings only.
CDrawingDocument& CDrawingView::GetDrawing() const { return *static_cast<CDrawingDocument*>(GetDocument()); }

void CDrawingView::OnFirstUpdate()
{
    // Fetched before the first update, because ShowInStatusBar writes nothing as long as the frame
    // has no status bar.
    FindParentFrame()->GetStatusBar();
    CScrollZoomView::OnFirstUpdate();
}

void CDrawingView::OnDocumentUpdate(CView*, int64_t, CObject*)
{
    const double zoom = GetZoomFactor();
    // At a zoom of 1 this makes 1200 by 900 pixels, at 2 twice as much each way.
    SetScrollExtents({int(DrawingSize.cx * zoom / 100), int(DrawingSize.cy * zoom / 100)}, {20, 20});
    ShowInStatusBar(ZoomPane, (std::to_string(int(zoom * 100)) + " %").c_str());
    ShowInStatusBar(CountPane, (std::to_string(GetDrawing().GetShapes().size()) + " shapes").c_str());
    Invalidate();
}

void CDrawingView::ShowInStatusBar(int pane, const char* text)
{
    if (CStatusBarMac* statusBar = FindParentFrame()->FindStatusBar())
        statusBar->SetPaneText(pane, text);
}

// Drawing

void CDrawingView::OnDraw(CDC& context)
{
    const CRect client = GetClientArea();
    // Filled before the context is prepared for scrolling, so that 0, 0 is still the corner of the
    // window.
    context.FillAreaColor(0, 0, client.Width(), client.Height(), 0xFFFFFF);
    PrepareContext(context, nullptr);
    // The zoom is 1 at normal size and places are in hundredths, hence the division.
    Painter painter(context, GetZoomFactor() / 100);
    for (const Shape& shape : GetDrawing().GetShapes())
        painter.Draw(shape);
}

bool CDrawingView::PreparePrinting(PrintJobInfo& job)
{
    job.pageCount = 1;
    return RunPrintDialog(job);
}

void CDrawingView::OnPrintPage(CDC& context, PrintJobInfo& job)
{
    // The smaller of the two ratios, so the whole drawing fits the page without distortion. On an
    // area of 2400 by 900 the height decides: 900 / 90000 is 0.01, while the width would allow
    // 0.02.
    Painter painter(context, std::min(double(job.drawRect.Width()) / DrawingSize.cx,
                                      double(job.drawRect.Height()) / DrawingSize.cy));
    for (const Shape& shape : GetDrawing().GetShapes())
        painter.Draw(shape);
}

// Mouse and keys

CPoint CDrawingView::ToDrawing(CPoint windowPoint)
{
    // The reverse of the way to the screen: at zoom 2, scrolled by 100, window point 200 is 300 *
    // 100 / 2, so 15000 in the drawing.
    const CPoint point = GetDeviceScrollPosition() + windowPoint;
    return {int(point.x * 100 / GetZoomFactor()), int(point.y * 100 / GetZoomFactor())};
}

void CDrawingView::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    const CPoint start = ToDrawing(point);
    // The shape is in the document from the press on, with no length yet. Moving the mouse then
    // only replaces its end.
    GetDrawing().Add({flags & held::Shift ? ShapeKind::Rectangle : ShapeKind::Line, start, start, {}});
    drawing = true;
    DefaultHandler(); // gives the view the focus
}

void CDrawingView::OnMouseMove(uint32_t flags, CPoint point)
{
    const CPoint place = ToDrawing(point);
    CString text;
    text.Format("%d, %d", place.x / 100, place.y / 100);
    ShowInStatusBar(PlacePane, text);
    if (drawing) {
        // Works on a copy, since the document hands out its shapes as constant and ReplaceLast has
        // to tell the views.
        Shape shape = GetDrawing().GetShapes().back();
        shape.end = place;
        GetDrawing().ReplaceLast(shape);
    }
    CScrollZoomView::OnMouseMove(flags, point);
}

void CDrawingView::OnLeftButtonUp(uint32_t, CPoint)
{
    // A release without a press in this view changes nothing, and the flag is cleared in the same
    // step.
    if (!std::exchange(drawing, false))
        return;
    Shape shape = GetDrawing().GetShapes().back();
    // A click without a move becomes a stamp, also with Shift held. So does a line drawn back
    // exactly to its start.
    if (shape.start == shape.end) {
        shape.kind = ShapeKind::Stamp;
        GetDrawing().ReplaceLast(shape);
    }
}

void CDrawingView::OnChar(uint32_t character, uint32_t, uint32_t)
{
    const auto& shapes = GetDrawing().GetShapes();
    // Typing goes to the last shape, so there must be one. Control characters such as Return or
    // Backspace are left out.
    if (shapes.empty() || !QChar::isPrint(character))
        return;
    Shape shape = shapes.back();
    // Taken as a whole code point, so that characters beyond 16 bits work too.
    shape.text += CString(QString::fromUcs4(&character, 1));
    GetDrawing().ReplaceLast(shape);
}

} // namespace vx
