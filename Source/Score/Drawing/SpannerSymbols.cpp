/*
 * Draws the curves, lines, brackets and words of spanners, one measure's piece at a time. A caller
 * passes the ends of the whole shape and the two edges between which its piece shows; most
 * functions lay out the whole shape and let PieceInk cut it, so that slopes, dashes and waves
 * continue across barlines. Heights and x positions come in score units and are turned into pixels
 * here. The staff's fonts have to be chosen before anything is measured or drawn, and when that
 * fails nothing appears.
 */
#include "Score/Drawing/SpannerSymbols.h"

#include "Framework/Core/String.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

namespace {

// In staff spaces
constexpr double ArcThickness = 0.22; // in the middle
constexpr double Dash = 0.75;
constexpr double DashGap = 0.5;
constexpr double TrillSignWidth = 2;

// Arcs reach this floor when the line spacing falls below about 5.5 pixels: at 5, 0.22 * 5 gives
// 1.1 and 1.2 is used.
constexpr double ThinnestArc = 1.2; // pixels

/// Ink that shows only on the stretch of one piece. Neighbouring pieces meet without a gap and without overlapping,
/// which would darken smooth edges; at the ends of the whole shape nothing is cut off.
class PieceInk : public Ink
{
public:
    PieceInk(const ScoreDrawContext& context, const SpannerStretch& stretch) : Ink(*context.GetDC())
    {
        // The room past a true end is one line spacing, for hooks, thick strokes and curves that
        // reach beyond it. A shape from 100 to 900 shown from 100 to 500 gets that room on the
        // left, but is cut exactly at 500.
        const int overhang = context.GetLineSpacing();
        ClipToColumns(context.DeviceX(stretch.clipLeft) - (stretch.clipLeft <= stretch.start ? overhang : 0),
                      context.DeviceX(stretch.clipRight) + (stretch.clipRight >= stretch.end ? overhang : 0));
    }
};

QPointF InkPoint(const ScoreDrawContext& context, int x, int height)
{
    return {double(context.DeviceX(x)), context.InkYOfHeight(height)};
}

/// A corner of a line of this thickness, placed so that its level and upright stretches are sharp.
QPointF SharpPoint(const ScoreDrawContext& context, int x, int height, int thickness)
{
    return {MiddleOfLine(context.DeviceX(x), thickness),
            MiddleOfLine(context.DeviceYOfFinePosition(height), thickness)};
}

double GetArcThickness(const ScoreDrawContext& context)
{
    return std::max(ThinnestArc, ArcThickness * context.GetLineSpacing());
}

// A height on the middle line itself does not count as below.
bool IsBelowMiddleLine(int height) { return CompleteHeight(height) < HeightAt(4); }

/// A dashed line that begins some pixels after the start, and ends in a hook toward the staff.
void DrawExtensionLine(ScoreDrawContext& context, const SpannerStretch& stretch, int height, int indent)
{
    const int from = context.DeviceX(stretch.start) + indent;
    const int to = context.DeviceX(stretch.end);
    // A word that takes up the whole stretch leaves no room for a line, and then the hook is
    // dropped too.
    if (from >= to)
        return;
    const int space = context.GetLineSpacing();
    const int thickness = context.LineWidth();
    const int y = context.DeviceYOfFinePosition(height);
    const int dash = std::max(2, qRound(Dash * space));
    // With a spacing of 10, a dash is 8 pixels and a gap 5, so the period is 13. The minimum of 2
    // for each keeps dashes apart at small sizes and the period above zero, which the division and
    // the loop below rely on.
    const int period = dash + std::max(2, qRound(DashGap * space));

    PieceInk ink(context, stretch);
    // Laid from the end, so that the hook always has a whole dash.
    const int firstShown = std::max(from, context.DeviceX(stretch.clipLeft));
    // Whole periods beyond the visible edge are skipped. With the end at 500, the edge at 300 and
    // a period of 13, 15 are skipped and the first dash runs from 297 to 305, to be cut at 300.
    // Counting from the common end keeps the dashes of neighbouring pieces in step.
    const int skipped = std::max(0, to - context.DeviceX(stretch.clipRight)) / period;
    for (int right = to - skipped * period; right > firstShown; right -= period)
        ink.LevelLine(std::max(from, right - dash), right, y, thickness);
    const int top = y - thickness / 2;
    const int hook = std::max(2, 3 * space / 4);
    // A line at the middle of the staff or lower hooks upward, a higher one downward. Unlike
    // IsBelowMiddleLine, this counts the middle itself as low.
    if (CompleteHeight(height) <= HeightAt(4))
        ink.FillBox(to - thickness, top - hook, to, top);
    else
        ink.FillBox(to - thickness, top, to, top + thickness + hook);
}

/// Draws the word's line, which leaves so many spaces for the word. True when this piece also writes the word.
bool DrawLineOfWord(ScoreDrawContext& context, const SpannerWord& word, int wordSpaces)
{
    if (!context.UseStaffFonts())
        return false;
    if (word.withLine) {
        // The line is coloured as something hidden. The colour object ends with this block, so it
        // does not cover the word that the caller writes next.
        const ChunkColour colour(context, word.flags | DrawHidden);
        DrawExtensionLine(context, word.stretch, word.height, wordSpaces * context.GetLineSpacing());
    }
    // Start and left clip edge coincide only where the spanner begins; a later piece has its start
    // further left.
    return word.stretch.start == word.stretch.clipLeft;
}

/// How many spaces a word of the user's takes, with a little room behind it.
int SpacesFor(ScoreDrawContext& context, ScoreFont font, const CString& text)
{
    // The division drops part of a space, and the 2 makes up for that: text 47 pixels wide at a
    // spacing of 10 gives 4 + 2 = 6 spaces.
    return context.UseStaffFonts() ? context.MeasureText(font, text) / context.GetLineSpacing() + 2 : 0;
}

} // namespace

void DrawArc(ScoreDrawContext& context, const std::array<CPoint, 4>& points, int clipLeft, int clipRight)
{
    if (!context.UseStaffFonts())
        return;
    std::array<QPointF, 4> curve;
    std::transform(points.begin(), points.end(), curve.begin(),
                   [&](CPoint point) { return InkPoint(context, point.x, point.y); });
    // The y of each point is a height, not a pixel. The outer two points are the true ends, so
    // only there may the thick curve overhang.
    PieceInk(context, {points[0].x, clipLeft, clipRight, points[3].x}).DrawBezier(curve, GetArcThickness(context));
}

void DrawHairpin(ScoreDrawContext& context, const SpannerStretch& stretch, bool crescendo, int height1, int height2)
{
    if (!context.UseStaffFonts())
        return;
    const int open = crescendo ? stretch.end : stretch.start;
    const QPointF upper = InkPoint(context, open, height1);
    const QPointF lower = InkPoint(context, open, height2);
    // The tip lies halfway between the two open ends: pixels 40 and 60 put it at 50. All three
    // points are joined in one stroke, tip in the middle.
    const QPointF tip(context.DeviceX(crescendo ? stretch.start : stretch.end), (upper.y() + lower.y()) / 2);
    PieceInk(context, stretch).StrokeLine({upper, tip, lower}, context.ThinStroke());
}

void DrawGlissando(ScoreDrawContext& context, const SpannerStretch& stretch, int startHeight, int endHeight)
{
    if (!context.UseStaffFonts())
        return;
    const QVector<QPointF> line(
        {InkPoint(context, stretch.start, startHeight), InkPoint(context, stretch.end, endHeight)});
    PieceInk(context, stretch).StrokeLine(line, context.ThinStroke());
}

void DrawTrill(ScoreDrawContext& context, const SpannerStretch& stretch, bool withSign, int height, int accidental)
{
    if (!context.UseStaffFonts())
        return;
    const QPointF start = InkPoint(context, stretch.start, height);
    if (withSign)
        context.PutTrillSign(start.x(), start.y(), accidental);
    // The room for the sign is left in pieces without it too, so the wave starts from the same
    // point in each and its phase carries over.
    const double waveStart = start.x() + TrillSignWidth * context.GetLineSpacing();
    // Set up after the sign has been drawn, so the sign is not cut at the piece's edge. The object
    // must live until the wave is drawn.
    const PieceInk clip(context, stretch);
    context.PutTrillWave(waveStart, start.y(), context.DeviceX(stretch.end) - waveStart);
}

void DrawTuplet(ScoreDrawContext& context, const SpannerStretch& stretch, int startHeight, int endHeight,
                const CString& number, const TupletLooks& looks)
{
    constexpr int Curve = 2;
    const int space = context.GetLineSpacing();
    // Small tuplets choose fonts at half the spacing, but space keeps the full value for the
    // distances below.
    if (!context.UseStaffFonts(looks.small ? space / 2 : space))
        return;
    const bool below = IsBelowMiddleLine(startHeight);
    const int thickness = context.LineWidth();
    const QPointF start = SharpPoint(context, stretch.start, startHeight, thickness);
    const QPointF end = SharpPoint(context, stretch.end, endHeight, thickness);
    // Pixels count downward, so a tuplet below the middle line has its notes at smaller y.
    const QPointF towardNotes(0, below ? -space : space);

    PieceInk ink(context, stretch);
    if (looks.bracketStyle == Curve) {
        const QPointF quarter((end.x() - start.x()) / 4, 0);
        // Control points one space out put the middle of the curve three quarters of a space out,
        // as a Bezier curve does not reach them.
        ink.DrawBezier({start, start + quarter - towardNotes, end - quarter - towardNotes, end},
                       GetArcThickness(context));
    }
    else if (looks.bracketStyle >= 0 && looks.bracketStyle < Curve) {
        // Styles 0 and 1 come here. A negative style, or one above Curve, leaves the number
        // standing alone.
        const QPointF hook = looks.small ? towardNotes / 2 : towardNotes;
        ink.StrokeLine({start + hook, start, end, end + hook}, thickness);
    }

    const QPointF middle = (start + end) / 2;
    const bool beyondCurve = looks.bracketStyle == Curve && !looks.numberInside;
    // Past a curve the number needs 1.25 spaces: at a spacing of 10 the curve bulges 7.5 pixels,
    // which leaves 5 of the 12.5. Inside a curve it stands at the level of the ends.
    const double distance = beyondCurve ? 1.25 * space : looks.bracketStyle == Curve ? 0 : 0.5 * space;
    // The number goes under the line when it is outside a low tuplet or inside a high one, and
    // over it in the other two cases.
    if (below != looks.numberInside)
        context.PutTextTopCentred(middle.x(), middle.y() + distance, ScoreFont::Tuplets, number);
    else
        context.PutText(middle.x(), middle.y() - distance, ScoreFont::Tuplets, number);
}

void DrawPedalLine(ScoreDrawContext& context, const SpannerStretch& stretch, int lineHeight, int topHeight,
                   const std::vector<int>& steps)
{
    if (!context.UseStaffFonts())
        return;
    const int thickness = context.ThinStroke();
    const auto point = [&](int x, int height) { return SharpPoint(context, x, height, thickness); };
    const QPointF aside(context.GetLineSpacing(), 0);

    QVector<QPointF> line({point(stretch.start, topHeight), point(stretch.start, lineHeight)});
    for (const int step : steps) {
        // Steps count from the left clip edge, not from the start of the whole line. They should
        // ascend, or the stroke would run back over itself.
        const QPointF foot = point(stretch.clipLeft + step, lineHeight);
        // Each step makes a notch half as high as the hooks: with a spacing of 10, a foot at (200,
        // 100) and the top at 80, the line passes (190, 100), (200, 90) and (210, 100).
        line << foot - aside << (foot + point(stretch.clipLeft + step, topHeight)) / 2 << foot + aside;
    }
    line << point(stretch.end, lineHeight) << point(stretch.end, topHeight);
    PieceInk(context, stretch).StrokeLine(line, thickness);
}

void DrawPedalBracket(ScoreDrawContext& context, const SpannerStretch& stretch, int lineHeight, int topHeight)
{
    if (!context.UseStaffFonts())
        return;
    const int thickness = context.ThinStroke();
    const auto point = [&](int x, int height) { return SharpPoint(context, x, height, thickness); };
    const QVector<QPointF> line({point(stretch.start, topHeight), point(stretch.start, lineHeight),
                                 point(stretch.end, topHeight), point(stretch.end, lineHeight)});
    PieceInk(context, stretch).StrokeLine(line, thickness);
}

void DrawArpeggio(ScoreDrawContext& context, int x, const StaffLine* topStaff, int topHeight,
                  const StaffLine* bottomStaff, int bottomHeight, bool arrow)
{
    const SavedPlace place(context);
    context.SetCurrentStaff(bottomStaff);
    if (!context.HasCurrentStaff())
        return;
    // A height becomes a pixel relative to the current staff, so the lower end is worked out
    // before the upper staff takes over. The wave is then drawn with the upper staff's fonts.
    const double bottom = context.InkYOfHeight(bottomHeight);
    context.SetCurrentStaff(topStaff);
    if (context.UseStaffFonts())
        context.PutArpeggioWave(context.DeviceX(x), context.InkYOfHeight(topHeight), bottom, arrow);
}

// Words with a line

void DrawTempoChangeWord(ScoreDrawContext& context, const SpannerWord& word, int kind)
{
    DrawTempoChangeText(context, word, ScoreFontSet::GetTempoChangeWord(kind));
}

void DrawTempoChangeText(ScoreDrawContext& context, const SpannerWord& word, const CString& text)
{
    // The line comes first, since its function also decides whether this piece writes the word at
    // all.
    if (DrawLineOfWord(context, word, SpacesFor(context, ScoreFont::Tempo, text)))
        context.PutTempoText(context.DeviceX(word.x), context.InkYOfHeight(word.height), text);
}

CString GetCrescendoWord(bool crescendo) { return crescendo ? "crescendo" : "decrescendo"; }

void DrawCrescendoText(ScoreDrawContext& context, const SpannerWord& word, const CString& text)
{
    if (DrawLineOfWord(context, word, SpacesFor(context, ScoreFont::Dynamics, text)))
        context.PutDynamicText(context.DeviceX(word.x), context.InkYOfHeight(word.height), text);
}

void DrawOctaveLine(ScoreDrawContext& context, const SpannerStretch& stretch, bool withWord, bool above, int height)
{
    if (!context.UseStaffFonts())
        return;
    if (withWord)
        context.PutOctaveText(context.DeviceX(stretch.start), context.InkYOfHeight(height), above);
    // The 3.5 spaces for the word count from the start of the whole line, so in later pieces they
    // usually fall outside the visible part.
    DrawExtensionLine(context, stretch, height, 7 * context.GetLineSpacing() / 2);
}

} // namespace vx
