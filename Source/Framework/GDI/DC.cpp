/*
 * Draws lines, shapes, fills, pictures and text through a QPainter that is either lent to the
 * context or owned by it. The selected pen, brush and font are only remembered and reach the
 * painter when something is drawn; what is set on the painter then stays there unless a
 * PainterState takes it back. Clipping uses the painter's save and restore too, with clipApplied
 * marking its one saved state, so saved states must end in reverse order. Living contexts are
 * listed in a registry, where one can be found by its painter. Without a painter nothing is drawn.
 */
#include "Framework/GDI/DC.h"

#include "Framework/GDI/Bitmap.h"
#include "Framework/GDI/Brush.h"
#include "Framework/GDI/Font.h"
#include "Framework/GDI/Pen.h"
#include "Framework/WinApi/NotImplemented.h"
#include "Framework/Windows/Wnd.h"

#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr double ToCenter = 0.5; // of a pixel, from its corner
// Its width and height are 1 << 29, which still fits an int; the full range of int would overflow
// there.
constexpr CRect Everywhere{-(1 << 28), -(1 << 28), 1 << 28, 1 << 28};

/// All living contexts, the oldest first.
struct Registry
{
    std::mutex lock;
    std::vector<CDC*> contexts;
};

Registry& GetRegistry()
{
    static Registry registry;
    return registry;
}

CFont* GetDefaultFont()
{
    // Made once and shared by the contexts that start with it. SelectFont hands this pointer out
    // as the former font, so a caller must not delete what it gets back.
    static CFont* const font = [] {
        auto* const made = new CFont; // never deleted: contexts may live until the very end
        made->CreateFromAttributes(10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Geneva");
        return made;
    }();
    return font;
}

CRect Normalized(CRect rect)
{
    rect.Normalize();
    return rect;
}

/// Through the middles of the rectangle's outer pixels.
QRectF ToOutline(const CRect& rect)
{
    // The right and bottom edges don't belong to the rectangle: from 2 to 6 the outline runs from
    // 2.5 to 5.5, and a pen one pixel wide covers pixels 2 to 5.
    return {rect.left + ToCenter, rect.top + ToCenter, rect.Width() - 1.0, rect.Height() - 1.0};
}

/// The pixel that a fill starts at; left of and above 0 it is the next one.
int ToFillStart(int coordinate) { return int(coordinate + ToCenter); }

QPointF ToPolygonPoint(CPoint point) { return {double(ToFillStart(point.x)), double(ToFillStart(point.y))}; }

QPointF ToPixelCenter(CPoint point) { return {point.x + ToCenter, point.y + ToCenter}; }

class PainterState
{
public:
    explicit PainterState(QPainter& painter) : painter(painter) { painter.save(); }
    ~PainterState() { painter.restore(); }
    PainterState(const PainterState&) = delete;
    PainterState& operator=(const PainterState&) = delete;

private:
    QPainter& painter;
};

/// Draws antialiased while it lives. The thinnest pens become a whole pixel wide meanwhile, so that the level and
/// upright stretches of a smooth shape keep their full colour.
class Smoothing
{
public:
    // The state is saved before the hint and the pen change, so both are undone at the end. The
    // pen has to be applied before this, or it would replace the widened one. The clip must not
    // change meanwhile, as it uses the same stack of saved states.
    explicit Smoothing(QPainter& painter) : state(painter)
    {
        painter.setRenderHint(QPainter::Antialiasing);
        QPen pen = painter.pen();
        pen.setWidthF(std::max(pen.widthF(), 1.0));
        painter.setPen(pen);
    }

private:
    PainterState state;
};

bool IsSlanted(CPoint from, CPoint to) { return from.x != to.x && from.y != to.y; }

bool HasSlantedEdge(const CPoint* corners, int count)
{
    // The remainder leads from the last corner back to the first, so the closing edge is tested
    // too. With a count of 0 the loop doesn't run and nothing is divided by 0.
    for (int index = 0; index < count; ++index)
        if (IsSlanted(corners[index], corners[(index + 1) % count]))
            return true;
    return false;
}

/// How far a smooth outline must lie from the corners of pixels for the pen to cover whole ones.
double GetSharpOffset(const QPen& pen) { return pen.style() != Qt::NoPen && pen.width() % 2 != 0 ? ToCenter : 0; }

} // namespace

CDC::CDC() : font(GetDefaultFont())
{
    // The region holds a rectangle and yet is marked null: GetClipBounds has bounds to ask for,
    // while ApplyClipRegion sets no clip.
    clipRegion.SetRectangleFrom(&Everywhere);
    clipRegion.SetNull(true);
    Registry& registry = GetRegistry();
    const std::lock_guard guard(registry.lock);
    registry.contexts.push_back(this);
}

CDC::CDC(CWnd* window, std::unique_ptr<QPainter> painter, const QPaintEvent* event) : CDC(window, *painter)
{
    // The painter is taken over only now, because attaching it by reference in the other
    // constructor resets ownPainter. It must not be null, as it is dereferenced before.
    ownPainter = std::move(painter);
    this->event = event;
}

CDC::CDC(CWnd* window, QPainter& painter) : CDC()
{
    this->window = window;
    AttachPainter(painter);
    MakeBrushTransparent(); // nothing is filled until a brush is selected or given
    SelectClipRegion(nullptr);
}

CDC::~CDC()
{
    // Ends an own painter before the members are destroyed, so it can't outlive ownImage, and
    // gives a lent painter back without the clip.
    DetachPainter();
    Registry& registry = GetRegistry();
    const std::lock_guard guard(registry.lock);
    registry.contexts.erase(std::find(registry.contexts.begin(), registry.contexts.end(), this));
}

std::unique_ptr<CDC> CDC::CreateForMeasuring(CWnd* window)
{
    // One pixel is enough, since the image only gives the painter a device to measure fonts on.
    // Moving the pointer later doesn't move the image, so the painter's device stays valid.
    auto image = std::make_unique<QImage>(1, 1, QImage::Format_ARGB32_Premultiplied);
    auto painter = std::make_unique<QPainter>(image.get());
    auto context = std::make_unique<CDC>(window, std::move(painter));
    context->ownImage = std::move(image);
    return context;
}

CDC* FindDCForPainter(const QPainter* painter)
{
    Registry& registry = GetRegistry();
    const std::lock_guard guard(registry.lock);
    // If several contexts use the painter, the oldest is found. The lock covers only the search,
    // so the answer can be used just as long as that context lives.
    const auto found = std::find_if(registry.contexts.begin(), registry.contexts.end(),
                                    [=](const CDC* context) { return context->GetPainter() == painter; });
    return found != registry.contexts.end() ? *found : nullptr;
}

CPaintDC::CPaintDC(CWnd* window)
{
    QWidget* const widget = window != nullptr ? window->GetWidget() : nullptr;
    // Qt lets a widget be painted only during its paint event and by one painter at a time.
    // Otherwise the context stays without a painter.
    if (widget != nullptr && widget->testAttribute(Qt::WA_WState_InPaintEvent) && !widget->paintingActive())
        AttachPainter(std::make_unique<QPainter>(widget));
}

// The painter

bool CDC::AttachPainter(std::unique_ptr<QPainter> newPainter)
{
    if (newPainter == nullptr)
        return false;
    // The order matters: this call detaches the former painter and resets ownPainter, which would
    // delete the new one if it were already stored there.
    AttachPainter(*newPainter);
    ownPainter = std::move(newPainter);
    return true;
}

bool CDC::AttachPainter(QPainter& newPainter)
{
    // The stored clip region isn't set on the new painter here; that waits for the next call that
    // goes through ApplyClipRegion.
    DetachPainter();
    painter = &newPainter;
    return true;
}

bool CDC::AttachBitmapPainter(CBitmap& target)
{
    // A bitmap without pixels of its own answers false, and the painter attached before stays. The
    // bitmap has to outlive the new painter, which paints straight on its pixels.
    QImage* const pixels = target.GetPixels();
    return pixels != nullptr && AttachPainter(std::make_unique<QPainter>(pixels));
}

bool CDC::DetachPainter()
{
    if (painter == nullptr)
        return false;
    // Undoes the clip while the painter still exists, so a lent one goes back with the state it
    // had before clipping.
    if (std::exchange(clipApplied, false))
        painter->restore();
    painter = nullptr;
    ownPainter.reset();
    return true;
}

// What is drawn with

CPen* CDC::SelectPen(CPen* newPen) { return std::exchange(pen, newPen); }

// Like the other selections it stores just the pointer and answers the former one, so that the
// caller can select that again. The object must live as long as it is selected.
CBrush* CDC::SelectBrush(CBrush* newBrush) { return std::exchange(brush, newBrush); }

CFont* CDC::SelectFont(CFont* newFont) { return std::exchange(font, newFont); }

CBitmap* CDC::SelectBitmap(CBitmap* newBitmap) { return std::exchange(bitmap, newBitmap); }

ColorRef CDC::SetTextColour(ColorRef color) { return std::exchange(textColor, color); }

ColorRef CDC::SetBackgroundColour(ColorRef color) { return std::exchange(backgroundColor, color); }

int CDC::SetBackgroundMode(int mode) { return std::exchange(backgroundMode, mode); }

uint32_t CDC::SetTextAlignment(uint32_t alignment) { return std::exchange(textAlignment, alignment); }

int CDC::SetRasterOperation(int mode)
{
    constexpr int Invert = 6;
    if (mode != Invert)
        WarnNotImplemented("SetROP2::Mode", __FILE__, __LINE__);
    else if (painter != nullptr)
        painter->setCompositionMode(QPainter::RasterOp_NotSource);
    return 0;
}

void CDC::SetBrushAlpha(int alpha)
{
    if (painter == nullptr)
        return;
    // Changes the painter's brush, not the selected one. A later shape or fill that applies a
    // brush of its own therefore loses this alpha.
    QColor color = painter->brush().color();
    color.setAlpha(alpha);
    painter->setBrush(color);
}

int CDC::GetDeviceCapability(int index) const
{
    constexpr int DotsPerInchAcross = 88;
    constexpr int DotsPerInchDown = 90;
    if (painter == nullptr)
        return 0;
    if (index == DotsPerInchAcross)
        return painter->device()->logicalDpiX();
    return index == DotsPerInchDown ? painter->device()->logicalDpiY() : 0;
}

// Origin and lines

CPoint CDC::SetOrigin(int x, int y) { return std::exchange(origin, {x, y}); }

CPoint CDC::OffsetOrigin(int dx, int dy) { return SetOrigin(origin.x + dx, origin.y + dy); }

// The position is kept with the origin added, so a later SetOrigin doesn't move the start of the
// next line, and LineTo can use the answer as it is.
CPoint CDC::MoveTo(int x, int y) { return std::exchange(position, CPoint(x, y) + origin); }

bool CDC::LineTo(int x, int y)
{
    const CPoint start = MoveTo(x, y);
    if (painter == nullptr)
        return false;
    ApplyPen();
    std::optional<Smoothing> smoothing;
    // MoveTo has already made position the end of the line. Only slanted lines are smoothed; level
    // and upright ones stay on whole pixels.
    if (IsSlanted(start, position))
        smoothing.emplace(*painter);
    painter->drawLine(ToPixelCenter(start), ToPixelCenter(position));
    return true;
}

bool CDC::DrawBezier(const CPoint* points, int count)
{
    if (painter == nullptr || count < 4)
        return false;
    const PainterState state(*painter);
    ApplyPen();
    // Without this the painter would fill the area between the curve and its chord.
    painter->setBrush(Qt::NoBrush);
    const Smoothing smoothing(*painter);
    QPainterPath path(ToPixelCenter(points[0] + origin));
    path.cubicTo(ToPixelCenter(points[1] + origin), ToPixelCenter(points[2] + origin),
                 ToPixelCenter(points[3] + origin));
    painter->drawPath(path);
    return true;
}

// Shapes and fills

void CDC::ApplyPen()
{
    // Without a selected pen the painter keeps the one it has, whoever set it; ApplyBrush does the
    // same for brushes.
    if (pen != nullptr)
        painter->setPen(pen->GetQPen());
}

void CDC::ApplyBrush(const CBrush* newBrush)
{
    if (newBrush != nullptr)
        painter->setBrush(newBrush->GetQBrush());
}

bool CDC::DrawRectangle(int x1, int y1, int x2, int y2) { return DrawRectangleRect({x1, y1, x2, y2}); }

bool CDC::DrawRectangleRect(const CRect& rect)
{
    if (painter == nullptr)
        return false;
    ApplyBrush(brush);
    painter->setPen(pen != nullptr ? pen->GetQPen() : CPen(PenSolid, 0, 0).GetQPen());
    const CRect area = Normalized(rect.Moved(origin));
    // The last column and row are left to the outline. For an area of 10 by 5 pixels at 0 the fill
    // covers columns 0 to 8 and rows 0 to 3, and the pen draws column 9 and row 4. With a null pen
    // these stay unpainted.
    painter->fillRect(area.left, area.top, area.Width() - 1, area.Height() - 1, painter->brush());
    if (pen == nullptr || pen->GetStyle() != PenNull)
        painter->drawRects({ToOutline(area)});
    return true;
}

bool CDC::DrawEllipse(int x1, int y1, int x2, int y2) { return DrawEllipseRect({x1, y1, x2, y2}); }

bool CDC::DrawEllipseRect(const CRect& rect)
{
    if (painter == nullptr)
        return false;
    ApplyBrush(brush);
    ApplyPen();
    const Smoothing smoothing(*painter);
    painter->drawEllipse(ToOutline(Normalized(rect.Moved(origin))));
    return true;
}

bool CDC::DrawPolygon(const CPoint* points, int count)
{
    if (painter == nullptr)
        return false;
    ApplyBrush(brush);
    ApplyPen();
    std::optional<Smoothing> smoothing;
    if (HasSlantedEdge(points, count))
        smoothing.emplace(*painter);
    // Read after the smoothing has set its pen, so a pen of width 0 already counts as 1 and gets
    // the offset of 0.5. Unsmoothed polygons keep whole coordinates.
    const double offset = smoothing ? GetSharpOffset(painter->pen()) : 0;
    std::vector<QPointF> corners;
    for (int index = 0; index < count; ++index)
        corners.push_back(ToPolygonPoint(points[index] + origin) + QPointF(offset, offset));
    painter->drawPolygon(corners.data(), int(corners.size()), Qt::OddEvenFill);
    return true;
}

bool CDC::FrameRect(const CRect& rect, const CBrush& frameBrush)
{
    if (painter == nullptr)
        return false;
    const PainterState state(*painter);
    // The frame takes its colour from the given brush, not from the selected pen, and lies on the
    // rectangle's outer pixels. The saved state keeps both settings from later drawing.
    painter->setPen(QPen(frameBrush.GetQBrush(), 1, Qt::SolidLine, Qt::SquareCap, Qt::BevelJoin));
    painter->setBrush(Qt::NoBrush);
    painter->drawRects({ToOutline(Normalized(rect.Moved(origin)))});
    return true;
}

void CDC::DrawSelectionRect(const CRect& rect)
{
    if (painter == nullptr)
        return;
    const QRectF outline = ToOutline(rect.Moved(origin));
    // An alpha of 51 out of 255 lets four fifths of the picture through. The brush is then
    // switched off, or drawing the border would fill the area a second time.
    painter->fillRect(outline.adjusted(0, 0, 1, 1), QColor(127, 127, 255, 51));
    painter->setPen(QPen(QColor(127, 127, 255, 229), 2));
    painter->setBrush(Qt::NoBrush);
    painter->drawRects({outline});
}

void CDC::FillRect(const CRect& rect, const CBrush* fillBrush)
{
    if (painter == nullptr)
        return;
    // A null brush means the painter's present one. Only the start is rounded and the size stays,
    // so an area that starts below 0 moves by a pixel but doesn't shrink.
    ApplyBrush(fillBrush);
    painter->fillRect(ToFillStart(origin.x + rect.left), ToFillStart(origin.y + rect.top), rect.Width(), rect.Height(),
                      painter->brush());
}

bool CDC::FillArea(int x, int y, int width, int height)
{
    FillRect({CPoint(x, y), CSize(width, height)}, brush);
    return painter != nullptr;
}

void CDC::FillAreaColor(int x, int y, int width, int height, ColorRef color)
{
    FillRectColor({CPoint(x, y), CSize(width, height)}, color);
}

void CDC::FillRectColor(const CRect& rect, ColorRef color)
{
    if (painter == nullptr)
        return;
    painter->setBrush(QColorFromColorRef(color));
    // The adjustment gives back the pixel that ToOutline takes off: a rectangle from 2 to 6 is
    // filled from 2.5 to 6.5. The colour stays as the painter's brush.
    painter->fillRect(ToOutline(rect.Moved(origin)).adjusted(0, 0, 1, 1), painter->brush());
}

void CDC::DrawBitmap(const CRect& target, const CBitmap& picture, const CRect& source)
{
    if (painter == nullptr || !picture.HasPixmap())
        return;
    const QPixmap& pixmap = *picture.GetPixmap();
    // An empty source stands for the whole picture, which is scaled into the target. The target is
    // in the painter's coordinates, without the origin.
    painter->drawPixmap(target.ToQRect(), pixmap, source.IsEmpty() ? pixmap.rect() : source.ToQRect());
}

// Texts

bool CDC::DrawStringAt(int x, int y, const CString& text) { return DrawTextAt(x, y, text, text.GetLength()); }

bool CDC::DrawTextAt(int x, int y, const char* text, int count)
{
    if (painter == nullptr || text == nullptr)
        return false;
    const QColor color = QColorFromColorRef(textColor);
    x += origin.x;
    y += origin.y;
    if (font == nullptr) {
        painter->setBrush(color);
        const PainterState state(*painter);
        painter->setPen(color);
        painter->drawText(x, y, QString::fromLatin1(text, count));
        return true;
    }

    const FontDescription& description = font->GetDescription();
    // AlignCenter and, below, AlignBaseline serve as masks, so their results are compared as a
    // whole and not tested for single bits.
    const uint32_t across = textAlignment & AlignCenter;
    const int width = description.width != 0 || across != AlignLeft ? font->MeasureText(*painter, text, count) : 0;
    // The description's width is meant for one character: width 6 with 10 characters measured as
    // 80 gives 60 / 80 = 0.75. An empty measure gives 1 instead of a division by 0.
    const double stretch = description.width != 0 && width != 0 ? double(description.width) * count / width : 1;

    // Back along the line, and down from its top (or up from its bottom) to the baseline. The lines of upward texts
    // are turned by a quarter.
    int back = 0;
    if (across == AlignCenter)
        back = int(width * stretch * 0.5);
    else if (across == AlignRight)
        back = int(width * stretch);
    int down = 0;
    // With a height of 12 and a stretch of 0.75, top alignment puts the baseline 9 lower and
    // bottom alignment 2 higher, from 12 / 4 * 0.75 = 2.25.
    if ((textAlignment & AlignBaseline) == AlignTop)
        down = int(std::abs(description.height) * stretch);
    else if ((textAlignment & AlignBaseline) == AlignBottom)
        down = -int(std::abs(description.height / 4) * stretch);
    const bool upwards = description.orientation == CFont::Upwards;
    // An upward line advances towards smaller y, so going back along it adds to y, and going down
    // from its top adds to x.
    x += upwards ? down : -back;
    y += upwards ? back : down;

    if (font->IsSymbolFont()) {
        painter->setBrush(color);
        font->ApplyToPainter(*painter);
        const PainterState state(*painter);
        painter->setPen(color);
        painter->drawText(x, y, font->ToQString(text, count));
        return true;
    }
    const PainterState state(*painter);
    painter->setPen(color);
    font->ApplyToPainter(*painter);
    painter->scale(stretch, 1);
    if (upwards) {
        painter->rotate(-90);
        // The transformation added last works first: the point 0, 0 goes to -y, x / stretch, the
        // turn makes that x / stretch, y, and the scale x, y. The division makes up for the scale,
        // as in the level case below.
        painter->translate(-y, x / stretch);
        painter->drawText(0, 0, QString::fromUtf8(text));
    }
    else if (description.orientation == 0) {
        painter->drawText(int(x / stretch), y, QString::fromUtf8(text));
    }
    return true;
}

int CDC::DrawTextInRectString(const CString& text, const CRect& rect, uint32_t format)
{
    return DrawTextInRect(text, text.GetLength(), rect, format);
}

int CDC::DrawTextInRect(const char* text, int, const CRect& rect, uint32_t format)
{
    if (painter == nullptr || font == nullptr || text == nullptr)
        return 0;
    const CRect area = rect.Moved(origin);
    CString shown(text);
    int width = MeasureString(shown).cx;
    if ((format & TextEndEllipsis) != 0 && width > area.Width()) {
        const CString ellipsis("...");
        // The dots are taken off first: in an area 100 wide with dots of 12, the text gets 88. The
        // width is then measured again, as centring and right alignment need that of the shortened
        // text.
        const int room = area.Width() - MeasureString(ellipsis).cx;
        shown = shown.Left(font->FitChars(*painter, shown, shown.GetLength(), room)) + ellipsis;
        width = MeasureString(shown).cx;
    }

    int x = area.left;
    if ((format & TextCenter) != 0)
        x = (area.left - width + area.right) / 2;
    else if ((format & TextRight) != 0)
        x = area.right - width;
    const int height = std::abs(font->GetDescription().height);
    // The baseline is estimated from the height alone. With height 12 and an area from 20 to 50 it
    // lies at 29 for the top, at 41 for the middle and at 44 for the bottom.
    int y = area.top + 3 * height / 4;
    if ((format & TextMiddle) != 0)
        y = (height + area.top + area.bottom) / 2;
    else if ((format & TextBottom) != 0)
        y = area.bottom - height / 2;

    const bool clip = (format & TextNoClip) == 0;
    if (clip) {
        CRgn inside;
        inside.SetRectangleFrom(&area);
        // This clip stands in for the stored region, not intersected with it. The stored one is
        // set again after the text, and only once the inner state has ended, because restoring now
        // would take the wrong state off the painter's stack.
        ApplyClipRegion(inside);
    }
    {
        const PainterState state(*painter);
        painter->setPen(QColorFromColorRef(textColor));
        font->ApplyToPainter(*painter);
        painter->drawText(x, y, font->ToQString(shown, shown.GetLength()));
    }
    if (clip)
        ApplyClipRegion(clipRegion);
    return 0;
}

int CDC::DrawTextClipped(int x, int, uint32_t options, const CRect& rect, const CString& text)
{
    if (painter == nullptr || font == nullptr)
        return 0;
    constexpr uint32_t ClipToRect = 4;
    const CRect area = rect.Moved(origin);
    const bool clip = (options & ClipToRect) != 0;
    if (clip) {
        CRgn inside;
        if (clipRegion.IsNull())
            inside.SetRectangleFrom(&area);
        else {
            // Works on a copy, so the stored region is unchanged and can be applied again below.
            inside.CopyFrom(&clipRegion);
            inside.IntersectWith(area);
        }
        ApplyClipRegion(inside);
    }
    const QColor color = QColorFromColorRef(textColor);
    // Brush and font are set after the clip, since ApplyClipRegion may restore the painter and
    // would take them away again.
    painter->setBrush(color);
    font->ApplyToPainter(*painter);
    {
        const PainterState state(*painter);
        painter->setPen(color);
        painter->drawText(x, area.top + std::abs(font->GetDescription().height), text.ToQString());
    }
    if (clip)
        ApplyClipRegion(clipRegion);
    return 0;
}

CSize CDC::MeasureString(const CString& text) const
{
    if (painter == nullptr || font == nullptr)
        return {};
    // The height keeps the sign it has in the description, whereas MeasureChars answers it without
    // one.
    return {font->MeasureText(*painter, text, text.GetLength()), font->GetDescription().height};
}

CSize CDC::MeasureChars(const char* text, int count) const
{
    if (painter == nullptr || font == nullptr)
        return {};
    return {font->MeasureText(*painter, text, count), std::abs(font->GetDescription().height)};
}

bool CDC::GetFontMetrics(TextMetrics& metrics) const
{
    if (painter == nullptr || font == nullptr || font->GetDescription().faceName[0] == 0)
        return false;
    const FontDescription& description = font->GetDescription();
    const QFontMetrics fontMetrics = font->GetMetrics(painter->device());
    metrics = {};
    metrics.height = description.height;
    metrics.ascent = fontMetrics.ascent();
    metrics.descent = fontMetrics.descent();
    // What the font needs beyond the stated height: ascent 10 and descent 3 with height 12 leave
    // 1.
    metrics.internalLeading = std::max(0, metrics.ascent + metrics.descent - metrics.height);
    metrics.externalLeading = fontMetrics.leading();
    metrics.averageCharWidth = fontMetrics.averageCharWidth();
    metrics.maxCharWidth = fontMetrics.maxWidth();
    metrics.weight = description.weight;
    metrics.italic = description.italic;
    metrics.underlined = description.underline;
    metrics.struckOut = description.strikeOut;
    metrics.pitchAndFamily = description.pitchAndFamily;
    return true;
}

// Clipping

bool CDC::SelectClipRegion(const CRgn* region)
{
    if (region != nullptr) {
        clipRegion.CopyFrom(region);
    }
    else if (window != nullptr) {
        const CRect client = window->GetClientArea();
        clipRegion.SetRectangleFrom(&client);
    }
    // Comes after the rectangle is set. Without a given region the window's client area thus only
    // serves GetClipBounds, and the painter isn't clipped.
    clipRegion.SetNull(region == nullptr);
    ApplyClipRegion(clipRegion);
    return true;
}

bool CDC::IntersectClipRect(int x1, int y1, int x2, int y2) { return IntersectClipRectRect({x1, y1, x2, y2}); }

bool CDC::IntersectClipRectRect(const CRect& rect)
{
    clipRegion.IntersectWith(rect);
    ApplyClipRegion(clipRegion);
    return true;
}

RegionKind CDC::GetClipBounds(CRect& bounds) const { return clipRegion.GetBox(bounds); }

void CDC::ApplyClipRegion(const CRgn& region)
{
    if (painter == nullptr)
        return;
    // Takes back the former clip first, so clips replace each other and at most one state is
    // saved. Pen, brush, font and other settings made since that save are lost with it.
    if (std::exchange(clipApplied, false))
        painter->restore();
    if (region.IsNull())
        return;
    painter->save();
    clipApplied = true;
    // A region without a list of rectangles is described by its bounds alone.
    if (region.GetRectangles().empty()) {
        painter->setClipRect(region.GetBounds().ToQRect());
        return;
    }
    QRegion area;
    for (const CRect& rect : region.GetRectangles())
        area += rect.ToQRect();
    painter->setClipRegion(area);
}

} // namespace vx
