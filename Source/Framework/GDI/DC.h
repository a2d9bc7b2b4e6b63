#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"
#include "Framework/GDI/ColorRef.h"
#include "Framework/GDI/Rgn.h"

#include <QImage>

#include <memory>

class QPaintEvent;
class QPainter;

namespace vx {

class CBitmap;
class CBrush;
class CFont;
class CPen;
class CWnd;

/// How DrawTextAt places a text at its point: one across and one down, combined.
enum TextAlignment : uint32_t
{
    AlignLeft = 0,
    AlignRight = 2,
    AlignCenter = 6,

    AlignTop = 0,
    AlignBottom = 8,
    AlignBaseline = 0x18,
};

/// How DrawTextInRect places a text in its rectangle.
enum TextFormat : uint32_t
{
    TextCenter = 1,
    TextRight = 2, // else left
    TextMiddle = 4,
    TextBottom = 8, // else top
    TextNoClip = 0x100,
    TextEndEllipsis = 0x8000,
};

struct TextMetrics
{
    int32_t height = 0, ascent = 0, descent = 0, internalLeading = 0, externalLeading = 0;
    int32_t averageCharWidth = 0, maxCharWidth = 0, weight = 0;
    int32_t overhang = 0, digitizedAspectX = 0, digitizedAspectY = 0;
    uint8_t firstChar = 0, lastChar = 0, defaultChar = 0, breakChar = 0;
    uint8_t italic = 0, underlined = 0, struckOut = 0, pitchAndFamily = 0, characterSet = 0;
};

/// What paint handlers, controls and printing draw with: Win32-style drawing in whole pixels on a QPainter.
///
/// Coordinates are device pixels moved by the origin; there is no other mapping. Outlines run through the middles of
/// pixels. Pen, brush and font are only pointed at: they must outlive the context or be taken out again. Without a
/// painter nothing is drawn and texts have no size.
///
/// A context belongs to the thread that made it. Worker threads may have contexts of their own, to measure texts.
class CDC : public CObject
{
    VX_CLASS(CDC, CObject)

public:
    /// An empty context; it needs a painter.
    CDC();
    /// Owns the painter. The window and the event may be null.
    CDC(CWnd* window, std::unique_ptr<QPainter> painter, const QPaintEvent* event = nullptr);
    /// Draws with a painter that somebody else keeps, as for printing.
    CDC(CWnd* window, QPainter& painter);
    ~CDC() override;
    CDC(const CDC&) = delete;
    CDC& operator=(const CDC&) = delete;

    /// A context outside painting, to measure texts: it draws on an image of its own, one pixel large.
    static std::unique_ptr<CDC> CreateForMeasuring(CWnd* window = nullptr);

    // The painter
    QPainter* GetPainter() const { return painter; }
    const QPaintEvent* GetPaintEvent() const { return event; }
    CWnd* GetWindow() const { return window; }
    bool AttachPainter(std::unique_ptr<QPainter> newPainter);
    bool AttachPainter(QPainter& newPainter); ///< that somebody else keeps
    /// Draws on the pixels of a bitmap made from pixels; false for any other. See CBitmap::GetPixels.
    bool AttachBitmapPainter(CBitmap& bitmap);
    bool DetachPainter(); ///< ends drawing and deletes an own painter; false when there was none

    // What is drawn with. Each answers what was selected before.
    CPen* SelectPen(CPen* pen);
    CBrush* SelectBrush(CBrush* brush);
    virtual CFont* SelectFont(CFont* font);
    CBitmap* SelectBitmap(CBitmap* bitmap); ///< only remembered: draw a bitmap with DrawBitmap
    CPen* GetCurrentPen() const { return pen; }
    CBrush* GetCurrentBrush() const { return brush; }
    virtual ColorRef SetTextColour(ColorRef color);
    virtual ColorRef SetBackgroundColour(ColorRef color);
    ColorRef GetTextColour() const { return textColor; }
    int SetBackgroundMode(int mode);
    uint32_t SetTextAlignment(uint32_t alignment); ///< of TextAlignment
    /// Mode 6 inverts; every other mode leaves drawing as it is. Answers 0.
    int SetRasterOperation(int mode);
    void MakeBrushOpaque() { SetBrushAlpha(255); }
    void MakeBrushTransparent() { SetBrushAlpha(0); }

    // The device
    bool IsPrinting() const { return printing; }
    void SetPrinting(bool on) { printing = on; }
    /// 88 and 90: dots per inch across and down. Others: 0.
    int GetDeviceCapability(int index) const;
    ColorRef GetNearestColour(ColorRef color) const { return color; }

    // The origin, which is added to every coordinate. Setting answers the previous one.
    CPoint GetOrigin() const { return origin; }
    virtual CPoint SetOrigin(int x, int y);
    virtual CPoint OffsetOrigin(int dx, int dy);
    CPoint SetOriginPoint(CPoint point) { return SetOrigin(point.x, point.y); }

    // Mappings are accepted and change nothing.
    virtual int SetMappingMode(int) { return 0; }
    virtual CSize SetDeviceExtent(int, int) { return {}; }
    virtual CSize SetLogicalExtent(int, int) { return {}; }
    CSize SetDeviceExtentSize(CSize size) { return SetDeviceExtent(size.cx, size.cy); }
    CSize SetLogicalExtentSize(CSize size) { return SetLogicalExtent(size.cx, size.cy); }

    // Lines, with the current pen. The position is kept, and answered, in device pixels.
    CPoint MoveTo(int x, int y);
    CPoint MoveToPoint(CPoint point) { return MoveTo(point.x, point.y); }
    bool LineTo(int x, int y);
    bool LineToPoint(CPoint point) { return LineTo(point.x, point.y); }
    bool DrawBezier(const CPoint* points, int count); ///< one curve: start, two control points, end

    // Shapes, with the current pen and brush; any two opposite corners
    bool DrawRectangle(int x1, int y1, int x2, int y2);
    bool DrawRectangleRect(const CRect& rect);
    bool DrawEllipse(int x1, int y1, int x2, int y2);
    bool DrawEllipseRect(const CRect& rect);
    bool DrawPolygon(const CPoint* points, int count);
    bool FrameRect(const CRect& rect, const CBrush& frameBrush);
    void DrawSelectionRect(const CRect& rect);

    // Fills. A null brush: what was filled with last.
    void FillRect(const CRect& rect, const CBrush* fillBrush);
    bool FillArea(int x, int y, int width, int height);
    void FillAreaColor(int x, int y, int width, int height, ColorRef color);
    void FillRectColor(const CRect& rect, ColorRef color);

    /// Scales the source, or the whole bitmap when the source is empty, into the target (in device pixels).
    void DrawBitmap(const CRect& target, const CBitmap& bitmap, const CRect& source = CRect());

    // Texts, in UTF-8 and zero-terminated; the count, in bytes, only measures
    virtual bool DrawTextAt(int x, int y, const char* text, int count);
    bool DrawStringAt(int x, int y, const CString& text);
    virtual int DrawTextInRect(const char* text, int count, const CRect& rect, uint32_t format); ///< of TextFormat
    int DrawTextInRectString(const CString& text, const CRect& rect, uint32_t format);
    /// In the first line of the rectangle, starting at the device pixel x; y does not count. Option 4 clips.
    int DrawTextClipped(int x, int y, uint32_t options, const CRect& rect, const CString& text);
    CSize MeasureString(const CString& text) const; ///< its height has the sign of the font's
    CSize MeasureChars(const char* text, int count) const;
    bool GetFontMetrics(TextMetrics& metrics) const;

    // Clipping, in device pixels. Every change drops pens, brushes and fonts set on the painter since the last one.
    bool SelectClipRegion(const CRgn* region); ///< null: no clipping
    bool IntersectClipRect(int x1, int y1, int x2, int y2);
    bool IntersectClipRectRect(const CRect& rect);
    virtual RegionKind GetClipBounds(CRect& bounds) const;

private:
    void ApplyPen();
    void ApplyBrush(const CBrush* newBrush);
    void ApplyClipRegion(const CRgn& region);
    void SetBrushAlpha(int alpha);

    CWnd* window = nullptr;
    const QPaintEvent* event = nullptr;
    std::unique_ptr<QImage> ownImage; // outlives the painter on it
    std::unique_ptr<QPainter> ownPainter;
    QPainter* painter = nullptr;

    CPen* pen = nullptr;
    CBrush* brush = nullptr;
    CFont* font = nullptr;
    CBitmap* bitmap = nullptr;
    ColorRef textColor = 0;
    ColorRef backgroundColor = 0xFFFFFF;
    int backgroundMode = 1;
    uint32_t textAlignment = AlignLeft | AlignTop;

    CPoint position;
    CPoint origin;
    CRgn clipRegion;
    bool clipApplied = false;
    bool printing = false;
};

/// The oldest living context that draws with the painter, or null.
CDC* FindDCForPainter(const QPainter* painter);

/// Draws on the window in its OnPaint. At any other time it needs a painter attached.
class CPaintDC : public CDC
{
    VX_CLASS(CPaintDC, CDC)

public:
    explicit CPaintDC(CWnd* window);
};

} // namespace vx
