/*
 * Paints the view from back to front. OnDraw brings the rectangles up to date and turns the stale
 * part of the window into content pixels; DrawView then fills plot, ruler and header, each clipped
 * and with its own origin. Events and selected ranges come from the measure rectangles, whereas
 * grid and ruler get their bars from VisitBars, which reads the systems of the part and can go on
 * behind the last one. Drag feedback and play cursor come last, in window coordinates.
 */
#include "App/Vexmora4Doc.h"
#include "Framework/GDI/DC.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "UI/MidiViews/MidiViewBase.h"

#include <QPaintEvent>
#include <QWidget>

#include <cmath>
#include <string>

namespace vx {

namespace {

constexpr ColorRef PlayCursorColour = 0x80A000;
constexpr ColorRef BeatLineColour = 0xE08080;
constexpr ColorRef BarLineColour = 0x0000A0;
constexpr ColorRef CurrentTimeColour = 0x0000FF;
constexpr ColorRef SelectedRangeColour = 0xB4B4B4;
constexpr ColorRef ThinRowLineColour = 0xA8B4B4;
constexpr ColorRef GuideLineColour = 0x808080;
constexpr int BandBorderWidth = 2;
// Beats narrower than this get no lines; barlines are drawn regardless.
constexpr int ClosestBeatLines = 4;     // pixels
constexpr int LowestRowWithBorder = 40; // pixels; between lower rows a black line would outweigh the notes
constexpr int MostRulerFontPoints = 20;
constexpr int MillisecondsUntilRetry = 200; // of painting, while the document is busy

} // namespace

void CMidiViewBase::OnDraw(CDC& dc)
{
    const CRect window = GetClientArea();
    FillPixels(dc, window, midi_colour::White);
    // The model must not be read while a job works on it. Only the white background appears, and
    // the timer leads to another attempt.
    if (GetMidiDocument() == nullptr || GetMidiDocument()->IsBusy()) {
        StartTimer(BusyTimer, MillisecondsUntilRetry);
        return;
    }
    EnsureLayout();
    // Without a paint event, the whole window is drawn.
    CRect area = dc.GetPaintEvent() != nullptr ? CRect::FromQRect(dc.GetPaintEvent()->rect()) : window;
    area.Grow(BandBorderWidth, BandBorderWidth); // lines reach in from just outside
    DrawView(dc, area.Moved(-GetContentOrigin()));
    DrawTrackingFeedback(dc);
    DrawPlayCursor(dc);
}

void CMidiViewBase::DrawView(CDC& dc, const CRect& area)
{
    const CPoint origin = GetContentOrigin();
    CRect plot = GetPlotArea();
    // Below the last row the white of OnDraw remains. The extra pixel makes room for the line
    // under that row.
    plot.bottom = std::min(plot.bottom, origin.y + GetContentSize().cy + 1);
    FillPixels(dc, plot, plotColour);
    {
        // Clip and offset last until the end of the block, so they must end before the ruler sets
        // its own. Inside, selected ranges lie under the grid and events over it.
        const ClippedDrawing inPlot(dc, plot, origin);
        DrawSelectedRanges(dc, area);
        DrawGrid(dc, area);
        DrawEvents(dc, area);
    }
    if (area.top + origin.y < plot.top) {
        // The ruler follows the scrolling only across, the header below only down.
        const ClippedDrawing inRuler(dc, {plot.left, 0, plot.right, plot.top}, {origin.x, 0});
        DrawRuler(dc, area);
    }
    if (area.left + origin.x < plot.left) {
        const ClippedDrawing inHeader(dc, {0, plot.top, plot.left, plot.bottom}, {0, origin.y});
        DrawRowHeaders(dc, area);
    }
    DrawLevelLine(dc, 0, plot.right, plot.top - 1, midi_colour::Black, BandBorderWidth);
    DrawUprightLine(dc, plot.left - 1, 0, plot.bottom, midi_colour::Black, BandBorderWidth);
}

int CMidiViewBase::GetHeaderFontHeight(int labelUnits, int mostPoints) const
{
    // Points become pixels at 72 to the inch: 12 points at 96 dpi are 16 pixels.
    return std::min(ScaleValue(labelUnits, scales.y) - 2, mostPoints * GetWidget()->logicalDpiY() / 72);
}

void CMidiViewBase::VisitBars(const CRect& area, const std::function<void(int64_t, int64_t, int32_t, int)>& visit) const
{
    // Clamped as a double, since a far scroll at a small scale could exceed 32 bits.
    const CMidiSystem* system =
        part != nullptr ? part->FindSystemAt(int32_t(std::clamp<double>(area.left / scales.x, 0, MostTicks))) : nullptr;
    for (; system != nullptr; system = system->GetNext()) {
        // At least 1, so that the passes of an empty system still advance.
        const int64_t length = std::max(system->GetLength(), 1);
        // Behind the end, only the right edge of the area stops the loop. With bars under a pixel
        // wide that could take very many passes, so then it does not go on.
        const bool goesOn = system->GetNext() == nullptr && length * scales.x >= 1;
        for (int pass = 0; pass < system->GetRepeatCount() || goesOn; ++pass) {
            const int64_t left = system->GetStartTime() + pass * length;
            if (left * scales.x > area.right)
                return;
            // The count from the system starts at 0. A system at 4 that is repeated three times
            // gives the numbers 5, 6 and 7.
            visit(left, left + length, system->GetBeatTicks(), part->GetMeasureNumber(*system) + pass + 1);
        }
    }
}

/// Where the bars are too narrow for their numbers, only every second, fifth, tenth one and so on is written.
void CMidiViewBase::DrawRuler(CDC& dc, const CRect& area)
{
    const CMidiSystem* last = part != nullptr ? part->GetSystem(part->GetSystemCount() - 1) : nullptr;
    if (last == nullptr)
        return;
    const int fontHeight = std::min(2 * GetRulerHeight() / 3, MostRulerFontPoints * GetWidget()->logicalDpiY() / 72);
    const int barCount = std::max(part->GetMeasureNumber(*last) + last->GetRepeatCount(), 1);
    const int widest = LabelWidth(dc, std::to_string(barCount).c_str(), fontHeight) + 2;
    const double usualWidth = part->GetEndTime() * scales.x / barCount;
    int step = 1;
    // The steps run 1, 2, 5, 10, 20, 50. For numbers 30 pixels wide and bars of 8, steps 1 and 2
    // give 8 and 16, and 5 gives 40, which is enough. The bar count ends the loop even if the bars
    // have no width.
    for (int next = 0; step * usualWidth < widest && step < barCount; ++next)
        step = next % 3 == 1 ? step * 5 / 2 : step * 2;

    // A number can be wider than its bar, so bars just outside the area may reach into it.
    CRect reached = area;
    reached.Grow(widest, 0);
    VisitBars(reached, [&](int64_t left, int64_t right, int32_t, int number) {
        CRect cell(ScaleValue(left, scales.x) + 1, 1, ScaleValue(right, scales.x), GetRulerHeight() - 1);
        DrawUprightLine(dc, cell.right, 0, GetRulerHeight(), midi_colour::Black);
        if (number % step != 0)
            return;
        // A cell of 8 pixels for a number of 30 grows by 11 on each side.
        cell.Grow(std::max(widest - cell.Width() + 1, 0) / 2, 0);
        DrawLabel(dc, std::to_string(number).c_str(), cell, fontHeight, Qt::AlignHCenter);
    });
}

void CMidiViewBase::DrawRowHeaders(CDC& dc, const CRect& area)
{
    for (int row = GetFirstRow(); row < GetRowCount(); ++row) {
        // Both edges are scaled from the top of the plot, not added up, so rounding errors do not
        // build up and neighbouring rows meet without a gap.
        const int top = ScaleValue((row - GetFirstRow()) * GetRowHeight(), scales.y);
        const int bottom = ScaleValue((row - GetFirstRow() + 1) * GetRowHeight(), scales.y);
        if (bottom >= area.top && top <= area.bottom)
            DrawRowHeader(dc, top, bottom, row);
    }
}

void CMidiViewBase::DrawSelectedRanges(CDC& dc, const CRect& area)
{
    VisitMeasureRects(area, [&](const CMidiMeasureRect& rect) {
        const CMidiMeasure* measure = rect.GetMeasure();
        if (measure == nullptr || !measure->IsSelected())
            return;
        CRect range = rect;
        // The range counts from the first pass of the bar, so the offset of this pass is taken
        // off. A negative start or end leaves that side at the edge of the rectangle.
        const int32_t start = rect.left - rect.GetPassOffset();
        if (measure->GetRangeStart() >= 0)
            range.left = std::max(rect.left, start + measure->GetRangeStart());
        // Added in 64 bits, as a very large range end would overflow 32.
        if (measure->GetRangeEnd() >= 0)
            range.right = int32_t(std::min<int64_t>(rect.right, int64_t{start} + measure->GetRangeEnd()));
        FillPixels(dc, scales.ToPixels(range), SelectedRangeColour);
    });
}

void CMidiViewBase::DrawGrid(CDC& dc, const CRect& area)
{
    // Rows of 160 units at a scale of 0.25 are 40 pixels high and just get the thick line.
    const bool hasBorders = GetRowHeight() * scales.y >= LowestRowWithBorder;
    for (int shown = 1; shown <= GetRowCount() - GetFirstRow(); ++shown)
        if (const int y = ScaleValue(shown * GetRowHeight(), scales.y); y >= area.top && y <= area.bottom)
            DrawLevelLine(dc, area.left, area.right, y, hasBorders ? midi_colour::Black : ThinRowLineColour,
                          hasBorders ? BandBorderWidth : 1);

    const auto drawLine = [&](int64_t time, ColorRef colour) {
        DrawUprightLine(dc, ScaleValue(time, scales.x), area.top, area.bottom, colour);
    };
    VisitBars(area, [&](int64_t left, int64_t right, int32_t beat, int) {
        // For a bar of 1920 ticks and a beat of 480, lines fall at 480, 960 and 1440; 1920 is the
        // barline. The test also keeps a beat of 0 from looping forever.
        if (beat * scales.x >= ClosestBeatLines)
            for (int64_t time = left + beat; time < right; time += beat)
                drawLine(time, BeatLineColour);
        drawLine(right, BarLineColour);
    });
    if (GetMidi()->GetCursorTime() >= 0)
        drawLine(GetMidi()->GetCursorTime(), CurrentTimeColour);
}

void CMidiViewBase::DrawEvents(CDC& dc, const CRect& area)
{
    VisitMeasureRects(area, [&](const CMidiMeasureRect& rect) { rect.Draw(dc, scales); });
}

void CMidiViewBase::DrawTrackingFeedback(CDC& dc)
{
    const CRect window = GetClientArea();
    // The hover stays as it was at the press, so it still tells which way the boundary moves.
    if (tracking == Tracking::Boundary && hover.rowBoundary != NoBoundary)
        DrawLevelLine(dc, 0, window.right, mousePosition.y, GuideLineColour);
    else if (tracking == Tracking::Boundary)
        DrawUprightLine(dc, mousePosition.x, 0, window.bottom, GuideLineColour);

    if (CRect shown; dragFeedback) {
        CRect around = window; // the painter cannot take the coordinates of a long note at a high zoom
        around.Grow(BandBorderWidth, BandBorderWidth);
        // Feedback centred in the ruler may be drawn there; otherwise it is cut off at the plot's
        // upper edge.
        const bool isInRuler = dragFeedback->Center().y < GetRulerHeight() && dragFeedback->top > 0;
        const ClippedDrawing beside(
            dc, {GetHeaderWidth(), isInRuler ? 0 : GetRulerHeight(), window.right, window.bottom}, {});
        // Cut to slightly more than the window, so that the edges made by cutting stay out of
        // sight.
        if (shown.Intersect(*dragFeedback, around))
            dc.DrawSelectionRect(shown);
    }
}

void CMidiViewBase::DrawPlayCursor(CDC& dc)
{
    // The line runs from the top of the window, across the ruler, down to the end of the content.
    // It is left out where the header would be crossed.
    const CPoint foot = TimeToDevice({playCursor, 0}) + CSize(0, GetContentSize().cy);
    if (playCursor >= 0 && playCursor <= contentLength && foot.x >= GetHeaderWidth())
        DrawUprightLine(dc, foot.x, 0, foot.y, PlayCursorColour);
}

} // namespace vx
