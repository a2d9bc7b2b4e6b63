// The beams of NoteSymbols.h.
#include "Score/Drawing/NoteSymbols.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/ScoreDrawContext.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// In staff spaces, for beams of full size
constexpr double BeamThickness = 0.48;
constexpr double BeamPitch = 375.0 / 512;
constexpr double BeyondStemEnds = 0.06; // so that no corner of a stem shows on a slanted beam

/// Returns whether a line of the staff lies between the two rows, or partly.
bool HasStaffLine(const ScoreDrawContext& context, int top, int bottom)
{
    constexpr int TopLine = 8;
    for (int step = 0; step <= TopLine; step += 2) {
        const int line = context.DeviceYOfPosition(NotePositionAt(step)) - context.ThinStroke() / 2;
        if (line < bottom && line + context.ThinStroke() > top)
            return true;
    }
    return false;
}

/// Paints the beams along one line. Their ends are flush with the outer edges of the stems.
class BeamPainter
{
public:
    BeamPainter(ScoreDrawContext& context, const DrawnBeam& line, double size)
        : ink(*context.GetDC()), inward(line.belowNotes ? -1 : 1), level(line.rise == 0),
          space(context.GetLineSpacing() * size)
    {
        const int stem = context.LineWidth();
        left = context.DeviceX(std::max(line.clipLeft, line.left)) - stem / 2;
        right = context.DeviceX(std::min(line.clipRight, line.left + line.width)) - stem / 2 + stem;
        const double outward = -inward * BeyondStemEnds * space;
        start = {context.DeviceX(line.left) + stem % 2 / 2.0, context.InkYOfHeight(line.height) + outward};
        const double run = context.DeviceX(line.left + line.width) - context.DeviceX(line.left);
        const double fall = context.InkYOfHeight(line.height + line.rise) - context.InkYOfHeight(line.height);
        slope = run > 0 ? fall / run : 0;
        if (level)
            start.ry() -= inward * FindShiftOffLine(context);
    }

    /// Beam 0 is the outermost one. The weight is its share of the usual thickness.
    void Paint(int index, double weight = 1)
    {
        const double thickness = std::max(1.0, BeamThickness * space * weight);
        if (level) {
            // In whole pixels, with paper between all beams
            const int rows = qRound(thickness);
            const int edge = qRound(start.y()) + inward * index * LevelPitch();
            ink.FillBox(left, edge, right, edge + inward * rows);
            return;
        }
        const QPointF across(0, inward * thickness);
        const QPointF first = PointAt(left, index);
        const QPointF last = PointAt(right, index);
        ink.FillPolygon({first, last, last + across, first + across});
    }

private:
    int LevelRows() const { return std::max(1, qRound(BeamThickness * space)); }
    int LevelPitch() const { return std::max(qRound(BeamPitch * space), LevelRows() + 1); }

    /// A staff line in the gap between the first two beams makes them look like one. Returns by how many rows they move
    /// outward, so that the second one covers it; the stems still end within the first.
    int FindShiftOffLine(const ScoreDrawContext& context) const
    {
        const int gap = LevelPitch() - LevelRows();
        const int firstGap = qRound(start.y()) + (inward > 0 ? LevelRows() : -LevelPitch());
        for (int shift = 0; shift < std::max(LevelRows(), 2); ++shift) {
            const int top = firstGap - inward * shift;
            if (!HasStaffLine(context, top, top + gap))
                return shift;
        }
        return 0;
    }

    QPointF PointAt(double x, int index) const
    {
        return {x, start.y() + (x - start.x()) * slope + inward * index * BeamPitch * space};
    }

    Ink ink;
    int inward; ///< the direction of y from the line to the notes
    bool level;
    double space;
    int left;
    int right;
    QPointF start;
    double slope;
};

bool HasStretch(const DrawnBeam& line)
{
    return std::max(line.clipLeft, line.left) < std::min(line.clipRight, line.left + line.width);
}

} // namespace

void DrawBeams(ScoreDrawContext& context, int count, const DrawnBeam& line, bool small)
{
    if (!HasStretch(line) || !context.UseStaffFonts())
        return;
    BeamPainter beams(context, line, small ? 0.5 : 1);
    for (int index = 0; index < count; ++index)
        beams.Paint(index);
}

void DrawTremoloBeams(ScoreDrawContext& context, int count, const DrawnBeam& line)
{
    if (count <= 0 || !HasStretch(line) || !context.UseStaffFonts())
        return;
    BeamPainter beams(context, line, 1);
    beams.Paint(0);
    // The others are lighter and stay clear of the stems; where the line is only cut, they go on.
    constexpr double Lighter = 0.625;
    DrawnBeam inner = line;
    const int clearance = context.ToLayout(context.GetLineSpacing() / 2 + context.LineWidth());
    inner.clipLeft = std::max(line.clipLeft, line.left + clearance);
    inner.clipRight = std::min(line.clipRight, line.left + line.width - clearance);
    if (!HasStretch(inner))
        return;
    BeamPainter strokes(context, inner, 1);
    for (int index = 1; index < count; ++index)
        strokes.Paint(index, Lighter);
}

} // namespace vx
