/*
 * Measures the lines of a text and draws them with their frame, caret and selection. The
 * constructor takes font, line pitch and frame from the style and the scale. Vertical places
 * follow from the pitch and horizontal ones from measured text, so hit testing, caret and
 * selection agree on where a character stands. Without a device context that has a painter,
 * measuring still works and the public drawing methods do nothing.
 */
#include "Score/Drawing/TextDataDrawer.h"

#include "Framework/GDI/DC.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/InkFont.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <limits>

namespace vx {

namespace {

// Upper bound of a font's height in pixels. The lower bound of 1 matters as well: it keeps the
// pitch from becoming 0, by which HitTest divides.
constexpr double TallestLine = 16000;

/// In pixels, of which it may have a part: so a text has the same width at every zoom.
double FindFontHeight(const tagETextStyle& style, double scale)
{
    // A style's height counts 96ths of an inch: three quarters of a point, which has 127 layout units.
    return std::clamp(std::abs(style.font.height * 127.0) * scale * 0.75 / 100, 1.0, TallestLine);
}

/// Draws in black while it lives.
class InBlack
{
public:
    // SetTextColour returns the colour that was set before, and the destructor puts it back.
    // Copying is ruled out because a copy would restore it a second time.
    explicit InBlack(CDC& dc) : dc(dc), before(dc.SetTextColour(0)) {}
    ~InBlack() { dc.SetTextColour(before); }
    InBlack(const InBlack&) = delete;
    InBlack& operator=(const InBlack&) = delete;

private:
    CDC& dc;
    ColorRef before;
};

} // namespace

CTextDataDrawer::CTextDataDrawer(CDC& dc, const TextData& text, const CETextStyleMgr& styles, double scale,
                                 bool centred)
    : CTextDataDrawer(text, styles, scale)
{
    // The parameter hides the member of the same name, hence this->. A null member is what Draw,
    // DrawCaret and DrawSelection test for.
    this->dc = dc.GetPainter() != nullptr ? &dc : nullptr;
    this->centred = centred;
}

CTextDataDrawer::CTextDataDrawer(const TextData& text, const CETextStyleMgr& styles, double scale)
    : text(text), scale(scale)
{
    const tagETextStyle& style = styles.GetStyle(text.styleIndex);
    frame = style.frame;
    pitch = GetLinePitch(style, scale);
    font = InkFont::Get(style.font, FindFontHeight(style, scale));
}

// Measuring

int CTextDataDrawer::GetLinePitch(const tagETextStyle& style, double scale)
{
    // The fraction is cut off, while the font keeps its exact height. A style height of 16 gives
    // 16 * 127 * 0.75 = 1524 at scale 100; at scale 1 the font is 15.24 high and the pitch 15.
    return int(FindFontHeight(style, scale));
}

int CTextDataDrawer::GetHeight() const { return int(text.lines.size()) * pitch; }

int CTextDataDrawer::MeasurePrefix(int line, int characters) const
{
    // A negative count, such as the column -1 of HitTest, would become a huge size_t and take the
    // whole line, so it counts as 0. Counts beyond the end are cut by substr, on which
    // GetLineWidth relies.
    const std::u32string prefix = text.GetLine(line).substr(0, size_t(std::max(0, characters)));
    return int(std::lround(font->Measure(QString::fromStdU32String(prefix))));
}

int CTextDataDrawer::GetLineWidth(int line) const { return MeasurePrefix(line, std::numeric_limits<int>::max()); }

int CTextDataDrawer::GetMaxLineWidth() const
{
    int widest = 0;
    for (int line = 0; line < int(text.lines.size()); ++line)
        widest = std::max(widest, GetLineWidth(line));
    return widest;
}

// Drawing

void CTextDataDrawer::Draw(int x, int top)
{
    if (dc == nullptr)
        return;
    Ink ink(*dc);
    // Starts a quarter of the pitch above the top, since the loop adds a whole pitch before each
    // line. With top 100 and pitch 20 the baselines are 115, 135 and so on, leaving a quarter of
    // each line for descenders.
    int baseline = top - pitch / 4;
    for (const std::u32string& line : text.lines) {
        baseline += pitch;
        const QString letters = QString::fromStdU32String(line);
        ink.Write(*font, QPointF(centred ? x - font->Measure(letters) / 2 : x, baseline), letters);
    }
    if ((frame & tagETextStyle::Framed) != 0)
        DrawFrame(x, top);
}

void CTextDataDrawer::DrawFrame(int x, int top)
{
    const int width = GetMaxLineWidth();
    const int gap = int(6 * scale);
    // A small scale would round the line down to nothing, so it stays at least one pixel thick.
    // The gap may become 0.
    const int thickness = std::max(1, int(2 * scale));
    const QPointF corner(MiddleOfLine(centred ? x - width / 2 : x, thickness), MiddleOfLine(top, thickness));
    // The box surrounds the widest line and all pitches, with the gap on every side. An ellipse is
    // widened by another half gap at left and right.
    const QRectF box = QRectF(corner, QSizeF(width, GetHeight())).adjusted(-gap, -gap, gap, gap);

    QPainterPath outline;
    if ((frame & tagETextStyle::FrameShape) != 0)
        outline.addRect(box);
    else
        outline.addEllipse(box.adjusted(-(gap / 2), 0, gap / 2, 0));
    // The frame is black whatever colour the letters have.
    const InBlack black(*dc);
    Ink(*dc).StrokePath(outline, thickness);
}

// For the editor

CTextDataDrawer::Place CTextDataDrawer::HitTest(int x, int y) const
{
    // The line is not limited to those of the text, so a point far below gives a line number past
    // the last one.
    Place place{-1, y / pitch};
    if (x <= 0)
        return place;
    const int length = int(text.GetLine(place.line).size());
    place.column = 0;
    // Stops at the character under the point. With prefixes 10, 20 and 30 wide, x = 15 gives
    // column 1, and x = 99 gives column 3, behind the last character.
    while (place.column < length && MeasurePrefix(place.line, place.column + 1) < x)
        ++place.column;
    return place;
}

/// A little taller than the line.
CRect CTextDataDrawer::GetBand(int top, int line, int left, int right) const
{
    const int bottom = top + (line + 1) * pitch + pitch / 10;
    return {left, bottom - pitch - pitch / 5, right, bottom};
}

void CTextDataDrawer::DrawCaret(int x, int top, Place place)
{
    if (dc == nullptr)
        return;
    const int middle = x + MeasurePrefix(place.line, place.column);
    const CRect caret = GetBand(top, place.line, middle - 1, middle + 1);
    const InBlack black(*dc);
    Ink(*dc).FillBox(caret.left, caret.top, caret.right, caret.bottom);
}

void CTextDataDrawer::DrawSelection(int x, int top, Place start, Place end)
{
    // The first line is marked from the start column, the last one up to the end column, and those
    // between over their full width. The start must not come after the end. The shift by one pixel
    // matches the left edge of the caret.
    for (int line = start.line; dc != nullptr && line <= end.line; ++line) {
        const int from = line == start.line ? MeasurePrefix(line, start.column) : 0;
        const int to = line == end.line ? MeasurePrefix(line, end.column) : GetLineWidth(line);
        dc->DrawRectangleRect(GetBand(top, line, x - 1 + from, x - 1 + to));
    }
}

} // namespace vx
