/*
 * Draws the events of MIDI views and finds them under the mouse. A CMidiMeasureRect owns the
 * rectangles of its events, whose edges are in view units relative to its corner; the scales turn
 * them into pixels only when they are drawn or tested. Rectangles that show parts of one note are
 * linked through previous and next, and share their highlight and outline as if they were one bar.
 * Program changes replace the bar with a triangle that has its own drawing and hit test.
 */
#include "UI/MidiViews/MidiRects.h"

#include "Framework/GDI/DC.h"
#include "Framework/GDI/Font.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "Score/Drawing/InkFont.h"
#include "Score/Drawing/MusicGlyphs.h"
#include "UI/MidiViews/MidiViewBase.h"

#include <QPainter>

#include <cstdlib>

namespace vx {

namespace {

constexpr ColorRef LitEventColour = 0x00FF00;
constexpr ColorRef SelectedEventOutline = 0x0000FF;
constexpr ColorRef LitGreenEventColour = 0x006000; // the two above are also colours of channels
constexpr ColorRef SelectedRedEventOutline = midi_colour::Black;
constexpr int SelectedEventOutlineWidth = 2;
constexpr int ThinnestEvent = 2;         // pixels
constexpr int SmallestOutlinedEvent = 4; // pixels; the white line would leave nothing of a smaller one

ColorRef OutlineOfSelected(ColorRef fill)
{
    // An outline in the colour of the fill would not be seen, so a red event gets a black one.
    return fill != SelectedEventOutline ? SelectedEventOutline : SelectedRedEventOutline;
}

void DrawRepeatSign(CDC& dc, const CRect& area)
{
    constexpr int StaffSpacesInRow = 16;
    constexpr int LargestStaffSpace = 16; // pixels; the row of a piano roll is the whole keyboard
    FontDescription description;
    description.SetFaceName(MusicFontFace);
    description.characterSet = CFont::SymbolCharacterSet;
    // A staff space is a sixteenth of the row, within limits: a row of 128 pixels gives 8, one of
    // 10 gives 1, and one of 2000 gives 16.
    description.height = int(MusicFontHeight * std::clamp(area.Height() / StaffSpacesInRow, 1, LargestStaffSpace));

    QPainter& painter = *dc.GetPainter();
    const QFont former = painter.font();
    painter.setFont(InkFont::Get(description)->GetQFont());
    painter.setPen(Qt::black);
    const QString sign = MusicFontChar(glyph::RepeatLastMeasure);
    // The painter is used directly here, so the origin of the device context has to be added by
    // hand.
    const QPoint middle = (area.Center() + dc.GetOrigin()).ToQPoint();
    // The ink of the sign is centred, not its baseline or its advance width.
    painter.drawText(middle - painter.fontMetrics().tightBoundingRect(sign).center(), sign);
    painter.setFont(former);
}

} // namespace

// Events

CMidiRect::CMidiRect(const CRect& edges, CMidiTrackEvent& event, const CMidiMeasureRect& measureRect)
    : CRect(edges), MidiEventWatch(event, &measureRect.GetView()), measureRect(measureRect)
{}

// The neighbours must not keep pointers to a piece that is gone. They are not joined to each
// other, so the chain falls into two.
CMidiRect::~CMidiRect()
{
    if (previous != nullptr)
        previous->next = nullptr;
    if (next != nullptr)
        next->previous = nullptr;
}

CRect CMidiRect::GetPixels(MidiScales scales) const
{
    return scales.ToPixels(*this).Moved(scales.ToPixels(measureRect.TopLeft()));
}

// The result is in view units, not pixels. Each piece is moved by the corner of its own measure,
// because the pieces may lie in different ones.
CRect CMidiRect::GetUnionRect() const
{
    CRect all = Moved(measureRect.TopLeft());
    for (const auto onward : {&CMidiRect::previous, &CMidiRect::next})
        for (const CMidiRect* piece = this->*onward; piece != nullptr; piece = piece->*onward)
            all.UnionWith(piece->Moved(piece->measureRect.TopLeft()));
    return all;
}

void CMidiRect::SetPreviousPiece(CMidiRect& piece)
{
    // A piece has one successor at most. If A led to B and C now follows A, then B must stop
    // pointing back to A.
    if (piece.next != nullptr)
        piece.next->previous = nullptr;
    piece.next = this;
    previous = &piece;
}

// Highlights are counted, so that after two calls with true and one with false the note is still
// lit. Every piece of the chain changes, whichever one is called, and the count stops at zero.
void CMidiRect::ChangeHighlight(bool on)
{
    CMidiRect* piece = this;
    while (piece->previous != nullptr)
        piece = piece->previous;
    for (; piece != nullptr; piece = piece->next)
        piece->highlights = std::max(piece->highlights + (on ? 1 : -1), 0);
}

ColorRef CMidiRect::GetColour() const
{
    // An event is lit either by a highlight or by its own mark. The event may be null, and then
    // the highlight alone decides.
    if (highlights == 0 && (GetEvent() == nullptr || !GetEvent()->GetMark()))
        return fillColour;
    return fillColour != LitEventColour ? LitEventColour : LitGreenEventColour;
}

void CMidiRect::Draw(CDC& dc, MidiScales scales, bool outlined) const
{
    CRect area = GetPixels(scales);
    // With edges at 10 and 30, a last piece ends at 29 and leaves a gap, while one that continues
    // ends at 31 and meets the next. At least one pixel of width remains.
    area.right = std::max(area.right - (next == nullptr ? 1 : -1), area.left + 1); // pieces join, neighbours do not
    area.bottom = std::max(area.bottom, area.top + ThinnestEvent);
    FillPixels(dc, area, GetColour());

    const bool selected = IsSelected();
    if (!selected && !(outlined && std::min(area.Width(), area.Height()) >= SmallestOutlinedEvent))
        return;
    const ColorRef colour = selected ? OutlineOfSelected(fillColour) : midi_colour::White;
    const int width = selected ? SelectedEventOutlineWidth : 1;
    DrawLevelLine(dc, area.left, area.right + 1, area.top, colour, width);
    DrawLevelLine(dc, area.left, area.right + 1, area.bottom, colour, width);
    // The upright lines are drawn only at the outer ends of a chain, so no line cuts through a
    // note that continues.
    if (previous == nullptr)
        DrawUprightLine(dc, area.left, area.top, area.bottom, colour, width);
    if (next == nullptr)
        DrawUprightLine(dc, area.right, area.top, area.bottom, colour, width);
}

CRect CMidiPChRect::GetDeviceRect(MidiScales scales) const
{
    CRect area = GetPixels(scales);
    // The mark is a line without width in units, so half its height on either side makes it as
    // wide as it is high.
    area.Grow(area.Height() / 2, 0);
    return area;
}

bool CMidiPChRect::HitTest(CPoint pixel, MidiScales scales) const
{
    const CRect axis = GetPixels(scales);
    // This is the triangle that Draw paints, with its tip at the bottom. For a height of 22, a
    // pixel 5 to the side hits down to 12 below the top, and one 11 to the side only at the top
    // edge.
    return pixel.y >= axis.top && pixel.y <= axis.bottom - 2 * std::abs(axis.left - pixel.x);
}

void CMidiPChRect::Draw(CDC& dc, MidiScales scales, bool) const
{
    const CRect area = GetDeviceRect(scales).Moved(dc.GetOrigin());
    const QPoint corners[] = {{area.left, area.top}, {area.Center().x, area.bottom}, {area.right, area.top}};
    QPainter& painter = *dc.GetPainter();
    const QColor colour = QColorFromColorRef(GetColour());
    painter.setBrush(colour);
    // The pen of an unselected mark has the colour of its fill, so no separate outline shows.
    painter.setPen(IsSelected() ? QPen(QColorFromColorRef(OutlineOfSelected(fillColour)), SelectedEventOutlineWidth)
                                : QPen(colour));
    painter.drawPolygon(corners, int(std::size(corners)));
}

// Measures

CMidiMeasureRect::CMidiMeasureRect(const CRect& edges, const CMidiViewBase& view, Place place)
    : CRect(edges), view(view), place(place)
{}

CMidiMeasure* CMidiMeasureRect::GetMeasure() const
{
    // The measure is looked up by its place on each call, so no pointer to it is kept here.
    // Without a part or a system at that index the result is null.
    const CMidiSystem* system = view.GetPart() != nullptr ? view.GetPart()->GetSystem(place.systemIndex) : nullptr;
    return system != nullptr ? view.GetRowMeasure(*system, place.row) : nullptr;
}

int32_t CMidiMeasureRect::FindPositionOf(const CMidiTrackEvent& event) const
{
    // The pass offset is taken off, so that each pass shows its own events. With an offset and a
    // width of 960, an event at 1440 lies at 480, while those at 480 and at 1920 give -1.
    const int32_t position = event.GetTimeOffset(view.GetValueMode()) - place.passOffset;
    return position >= 0 && position < Width() && IsEventShownInView(view, event) ? position : -1;
}

CMidiRect* CMidiMeasureRect::FindRectAt(CPoint pixel, MidiScales scales) const
{
    // The first match in the list wins, and the pixel must be relative to the same origin as the
    // rectangles.
    for (const auto& rect : rects)
        if (RectsMeet(rect->GetPixels(scales), {pixel, pixel}))
            return rect.get();
    return nullptr;
}

void CMidiMeasureRect::Draw(CDC& dc, MidiScales scales) const
{
    // A measure that repeats the one before shows the sign in place of its events.
    if (const CMidiMeasure* measure = GetMeasure(); measure != nullptr && measure->RepeatsPrevious()) {
        CRect area = scales.ToPixels(*this);
        // The middle of a row that is higher than the plot, such as a whole keyboard, may be out of sight.
        if (const CRect plot = view.GetPlotArea().Moved(-dc.GetOrigin()); area.Height() > plot.Height())
            area = {area.left, std::max(area.top, plot.top), area.right, std::min(area.bottom, plot.bottom)};
        return DrawRepeatSign(dc, area);
    }
    for (const auto& rect : rects)
        rect->Draw(dc, scales, outlined);
}

} // namespace vx
