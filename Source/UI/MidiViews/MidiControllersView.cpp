/*
 * Lays out and paints one row of values below the bars: upright lines for velocities, or a stepped
 * line for the tempo or one controller. The chosen lane decides which branch the layout, the
 * heights and the scale take. A stepped line runs on through bars without events, so each bar
 * leaves its last value in finalValues for the next one. Bars must therefore be filled from left
 * to right, starting from an empty map. Painting reads the same rectangles and the same map.
 */
#include "UI/MidiViews/MidiControllersView.h"

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiMeasure.h"
#include "UI/MidiViews/MidiFrame.h"

#include <QComboBox>

#include <cmath>
#include <string>

namespace vx {

namespace {

constexpr ColorRef VelocityLineColour = 0x00AA00;
constexpr ColorRef ValueLineColour = 0x0080FF;
constexpr int LaneLineWidth = 3;
// A MIDI file without a tempo event plays at 120 beats a minute, so the line begins there.
constexpr int32_t TempoBeforeFirst = 120;
constexpr int32_t ControllerBeforeFirst = 85;

// The scale in the header, in pixels
constexpr int ValueScaleWidth = 100;
constexpr int ScaleFontHeight = 12;
constexpr int ClosestScaleLabels = 15;
constexpr int ScaleLabelWidth = 30;

} // namespace

CMidiControllersView::CMidiControllersView()
{
    reserved.cx = ValueScaleWidth;
    scales = {0.25, 1};
    leastVerticalScale = 0.01;
    plotColour = midi_colour::White;
}

int CMidiControllersView::OnCreate(CreateRecord& record)
{
    // The selector is created only when the view itself exists; -1 reports the failure of either.
    if (CMidiViewBase::OnCreate(record) == -1 || !selector.CreateInView(*this))
        return -1;
    ShowScrollBar(1, false); // the row always fits
    selector.PlaceAt(GetHeaderWidth(), GetRulerHeight());
    // Connected after the selector has been set up, so nothing that happens during its creation
    // reaches the handler.
    QObject::connect(selector.GetComboBox(), qOverload<int>(&QComboBox::currentIndexChanged), GetWidget(),
                     [this] { OnControllerChanged(); });
    return 0;
}

void CMidiControllersView::OnControllerChanged()
{
    // A running stroke has to be closed while the lane is still the one it writes to.
    EndDrag();
    lane = selector.GetCurrentIndex();
    InvalidateLayout();
    TakeFocus();
}

void CMidiControllersView::OnSnap(int command)
{
    EndDrag();
    // The lane has nothing to snap itself, so the command goes to the other pane of the paired
    // frame; without such a frame nothing happens.
    if (CMidiViewBase* notes = FindPairedFrame() != nullptr ? FindPairedFrame()->GetOtherPane(*this) : nullptr)
        notes->OnSnap(command);
}

// Geometry

void CMidiControllersView::SetRulerHeight(int pixels)
{
    CMidiViewBase::SetRulerHeight(pixels);
    selector.PlaceAt(GetHeaderWidth(), GetRulerHeight());
}

void CMidiControllersView::SetHeaderWidth(int pixels)
{
    CMidiViewBase::SetHeaderWidth(pixels);
    selector.PlaceAt(GetHeaderWidth(), GetRulerHeight());
}

void CMidiControllersView::UpdateExtents()
{
    // The row is stretched to the pane: 256 pixels for a row of 128 units give a scale of 2. It is
    // set first, so that the base class works out its extents with the new scale.
    SetVerticalScale(double(GetPlotArea().Height()) / GetRowHeight());
    CMidiViewBase::UpdateExtents();
}

// Heights count downwards from the top of the row. Velocity 100 lies at 127 - 100 = 27. A tempo is
// spread over the same 127 steps: 300 lies at 0, 20 at 127, and 120 at -100 * 127 / 280 + 127 =
// 82.
int CMidiControllersView::HeightOfValue(int32_t value) const
{
    if (!ShowsTempo())
        return MostMidiData - value;
    return int((int64_t{SlowestTempo} - value) * MostMidiData / (FastestTempo - SlowestTempo)) + MostMidiData;
}

// Turns a height back into a value, after clamping it to the row. One step of height is worth
// about 2.2 beats a minute and the division drops the rest, so a tempo comes back only roughly:
// height 82 gives 45 * 280 / 127 + 20 = 119.
int32_t CMidiControllersView::ValueAtHeight(int y) const
{
    const int32_t value = MostMidiData - ClampMidiData(y);
    return ShowsTempo() ? value * (FastestTempo - SlowestTempo) / MostMidiData + SlowestTempo : value;
}

CMidiViewBase::Hover CMidiControllersView::FindHover(CPoint point)
{
    const Hover found = CMidiViewBase::FindHover(point);
    Hover boundaries; // the row always fills the lane, and the piano roll decides on the header
    if (found.rowBoundary == 0)
        boundaries.rowBoundary = 0;
    if (found.columnBoundary > 0)
        boundaries.columnBoundary = found.columnBoundary;
    return boundaries;
}

// The rectangles

std::vector<CMidiTrackEvent*> CMidiControllersView::CollectLaneEvents(const CMidiSystem& system) const
{
    std::vector<CMidiTrackEvent*> found;
    // Tempos are taken from the first measure of the system, whatever track the view shows;
    // controllers come from the measure of the view's own row.
    for (const auto& event : (ShowsTempo() ? &system.GetFirstMeasure() : GetRowMeasure(system, 0))->GetEvents()) {
        const bool fits = ShowsTempo() ? event->IsMeta(meta::Tempo) : event->Is(status::ControlChange, GetController());
        if (fits && IsEventShownInView(*this, *event))
            found.push_back(event.get());
    }
    return found;
}

void CMidiControllersView::RebuildLayout()
{
    // AddValues recognises the first bar by the empty map; values left from an earlier layout
    // would be carried into it.
    finalValues.clear();
    CMidiViewBase::RebuildLayout();
}

void CMidiControllersView::FillMeasureRect(CMidiMeasureRect& rect, CMidiMeasure& measure, int)
{
    if (ShowsVelocity())
        AddVelocities(rect, measure);
    else
        AddValues(rect, measure.GetSystem());
}

void CMidiControllersView::AddVelocities(CMidiMeasureRect& rect, const CMidiMeasure& measure)
{
    for (CMidiNote* note : measure.CollectNotes()) {
        const int32_t x = rect.FindPositionOf(*note);
        // The rectangle has no width: it stands at the note's start and reaches from the height of
        // its velocity to the bottom of the row.
        if (x >= 0 && !note->IsDependent() && note->GetDuration(GetValueMode()) > 0)
            rect.AddRect<CMidiControllerRect>({x, HeightOfValue(note->GetVelocity(GetValueMode())), x, GetRowHeight()},
                                              *note);
    }
}

/// An event's rectangle is the level line that leads up to it.
void CMidiControllersView::AddValues(CMidiMeasureRect& rect, const CMidiSystem& system)
{
    const bool isFirst = finalValues.empty();
    // The map is ordered by left edge, so its last entry belongs to the bar filled just before.
    int32_t value = !isFirst ? finalValues.rbegin()->second : ShowsTempo() ? TempoBeforeFirst : ControllerBeforeFirst;
    int32_t left = 0;
    for (CMidiTrackEvent* event : CollectLaneEvents(system)) {
        const int32_t x = rect.FindPositionOf(*event);
        if (x < 0)
            continue;
        const int32_t next = ShowsTempo() ? static_cast<CMidiTempo*>(event)->GetBpm()
                                          : static_cast<CMidiControlEvent*>(event)->GetDataByte();
        // Before its first event a controller is drawn with that event's own value: if 64 comes
        // first at x = 500, the line runs at height 63 from 0 to 500. A tempo does so only at x =
        // 0; otherwise the default tempo leads up to it.
        const bool opens = isFirst && rect.GetRects().empty() && (x == 0 || !ShowsTempo());
        const int y = HeightOfValue(opens ? next : value);
        rect.AddRect<CMidiControllerRect>({left, y, x, y}, *event);
        left = x;
        value = next;
    }
    // Stored for bars without events too, since the next bar and DrawValues both rely on the
    // entry.
    finalValues[rect.left] = value;
}

// Painting

void CMidiControllersView::DrawEvents(CDC& dc, const CRect& area)
{
    CMidiViewBase::DrawEvents(dc, area);
    VisitMeasureRects(area, [&](const CMidiMeasureRect& measure) {
        if (!ShowsVelocity())
            return DrawValues(dc, measure);
        for (const auto& rect : measure.GetRects()) {
            const CRect line = rect->GetPixels(scales);
            DrawUprightLine(dc, line.left, line.top, line.bottom, VelocityLineColour, LaneLineWidth);
        }
    });
}

void CMidiControllersView::DrawValues(CDC& dc, const CMidiMeasureRect& measure)
{
    const auto final = finalValues.find(measure.left);
    if (final == finalValues.end())
        return;
    const CRect whole = scales.ToPixels(measure);
    const int finalY = ScaleValue(HeightOfValue(final->second), scales.y);
    // The pen starts at the height of the first line, so no upright is drawn at the bar's left
    // edge unless the value changes there.
    CPoint pen(whole.left, measure.GetRects().empty() ? finalY : measure.GetRects().front()->GetPixels(scales).top);
    // Draws the upright from the old height to the new one, then the level line. The upright
    // reaches 3 / 2 = 1 pixel further at both ends, which closes the corners between lines three
    // pixels wide.
    const auto stepTo = [&](int y, int right) {
        constexpr int Corner = LaneLineWidth / 2;
        DrawUprightLine(dc, pen.x, std::min(pen.y, y) - Corner, std::max(pen.y, y) + Corner + 1, ValueLineColour,
                        LaneLineWidth);
        DrawLevelLine(dc, pen.x, right, y, ValueLineColour, LaneLineWidth);
        pen = {right, y};
    };
    for (const auto& rect : measure.GetRects())
        stepTo(rect->GetPixels(scales).top, rect->GetPixels(scales).right);
    // After the last event its value holds until the end of the bar; the extra pixel joins it to
    // the next bar.
    stepTo(finalY, whole.right + 1);
}

void CMidiControllersView::DrawRowHeader(CDC& dc, int top, int bottom, int)
{
    const int least = ShowsTempo() ? SlowestTempo : 0;
    const int most = ShowsTempo() ? FastestTempo : GetRowHeight();
    const double pixelsForOne = double(bottom - top) / (most - least);
    int step = 100;
    // The steps get finer, so the last one that fits wins. With 2 pixels for one unit, 10 takes 20
    // pixels and fits, 5 takes only 10 and does not: the step is 10.
    for (const int finer : {50, 20, 10, 5, 2, 1})
        if (finer * pixelsForOne >= ClosestScaleLabels)
            step = finer;

    const int labelLeft = GetHeaderWidth() - ScaleLabelWidth;
    // Starts at the first multiple of the step that is not below the least value: from 20 with a
    // step of 50 it is 69 / 50 * 50 = 50.
    for (int value = (least + step - 1) / step * step; value < most; value += step) {
        const int y = bottom - ScaleValue(value - least, pixelsForOne);
        // The lowest label is lifted by half the font height, so that it is not cut off at the
        // bottom edge.
        const int middle = std::min(y, bottom - ScaleFontHeight / 2);
        DrawLevelLine(dc, 0, labelLeft, y, midi_colour::Black);
        DrawLabel(dc, std::to_string(value).c_str(), {labelLeft, middle - 10, GetHeaderWidth() - 5, middle + 10},
                  ScaleFontHeight, Qt::AlignRight);
    }
}

} // namespace vx
