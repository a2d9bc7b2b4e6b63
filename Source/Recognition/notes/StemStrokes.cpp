#include "Recognition/notes/StemStrokes.h"

#include <cmath>
#include <cstdlib>

namespace vx {

namespace {

constexpr int MostStrokes = 4, FewestWithoutHead = 2;
constexpr double Slopes[] = {0, 0.2, 0.35, 0.5}; // rows for each column; under beams they are level

// In spaces
constexpr double SureReach = 0.4;    // to both sides of the stem
constexpr double LongestReach = 1.1; // others are beams, or lines that cross the stem
constexpr double ThinnestStroke = 0.33, ThickestStroke = 0.75;
constexpr double ShortestArm = 0.25, LongestArm = 0.78; // to each side of a stem, in widths of a head
constexpr double LeastOfLine = 1.7;                     // how much thicker a stroke is than a line of the staff
constexpr double RoomBesideHeads = 0.3, RoomBesideBeams = 0.2;

class StrokesAcrossStem
{
public:
    StrokesAcrossStem(const CRunLengthImage& image, const StaveParams& staff, const CRect& stem, double slope)
        : image(image), s(staff.Space()), line(staff.LineSum() / std::max(staff.LineCount(), 1)), stem(stem),
          slope(slope)
    {}

    /// Those between two rows of the stem.
    StemStrokes Find(int top, int bottom) const
    {
        StemStrokes strokes;
        for (int y = top; y < bottom; ++y) {
            const int first = y;
            while (y < bottom && Reaches(y, int(SureReach * s)))
                ++y;
            const int thickness = y - first, middle = (first + y) / 2;
            if (thickness < std::max(ThinnestStroke * s, LeastOfLine * line)) // a line of the staff
                continue;
            if (thickness > ThickestStroke * s || GoesOn(stem.left, -1, middle) || GoesOn(stem.right - 1, +1, middle))
                return {};
            ++strokes.count;
            const int reach = int(std::ceil(LongestReach * s));
            strokes.rect.UnionWith({stem.left - reach, first, stem.right + reach, y});
        }
        return strokes.count <= MostStrokes ? strokes : StemStrokes();
    }

private:
    int RowAt(int x, int y) const { return y - int(std::lround(slope * (x - stem.Center().x))); }
    bool IsInk(int x, int y) const { return image.IsBlack(x, RowAt(x, y)); }

    /// A barline or a note behind the end of a stroke is none of it, nor are the lines of the staff.
    bool GoesOn(int edge, int step, int y) const
    {
        for (int distance = int(std::ceil(LongestReach * s)); distance > SureReach * s; --distance) {
            const int x = edge + distance * step;
            if (const Run ink = image.ColumnRunAt(x, RowAt(x, y)); !ink.black || ink.Length() <= line + 2)
                return false;
        }
        return true;
    }

    bool Reaches(int y, int reach) const
    {
        for (int x = stem.left - reach; x < stem.right + reach; ++x)
            if (!IsInk(x, y))
                return false;
        return true;
    }

    const CRunLengthImage& image;
    const int s;
    const int line; ///< how thick one of the staff is
    const CRect& stem;
    const double slope;
};

/// Those of a whole note stand free, so they have to rise like strokes: rests, tenutos and letters don't.
class StrokesBesideHead
{
public:
    StrokesBesideHead(const CRunLengthImage& image, const StaveParams& staff, int x)
        : image(image), s(staff.Space()), line(staff.LineSum() / std::max(staff.LineCount(), 1)), x(x)
    {}

    /// On the way from a row in a direction.
    StemStrokes Find(int from, int direction) const
    {
        StemStrokes strokes;
        int last = from;
        for (int y = from; (y - last) * direction < (strokes.count == 0 ? FarthestFirst : WidestGap) * s;) {
            const Run run = image.ColumnRunAt(x, y);
            if (run.Length() == 0)
                break;
            if (run.black && run.Length() > line + 2) {
                const Span columns = Extent(run);
                if (columns.IsEmpty())
                    return {};
                ++strokes.count;
                strokes.rect.UnionWith({columns.first, run.start, columns.end, run.end});
                last = direction > 0 ? run.end : run.start - 1;
            }
            y = direction > 0 ? run.end : run.start - 1;
        }
        return strokes.count <= MostStrokes ? strokes : StemStrokes();
    }

private:
    static constexpr double FarthestFirst = 2.2, WidestGap = 1, ShortestArm = 0.35, LongestArm = 1,
                            LeastRise = 0.08; // of an arm

    /// Empty when it is no stroke that rises to the right on both sides.
    Span Extent(const Run& middle) const
    {
        if (middle.Length() < ThinnestStroke * s || middle.Length() > ThickestStroke * s + line)
            return {};
        int ends[2];
        for (const int step : {-1, +1}) {
            Run run = middle;
            int column = x, rise = 0;
            while (run.black && 2 * run.Length() > middle.Length() && run.Length() <= ThickestStroke * s + line &&
                   std::abs(column - x) <= LongestArm * s) {
                // A line of the staff may hide one edge.
                rise = std::max({rise, (middle.start - run.start) * step, (middle.end - run.end) * step});
                column += step;
                run = image.ColumnRunAt(column, run.Middle());
            }
            const int length = std::abs(column - x);
            if (length < ShortestArm * s || length > LongestArm * s || rise < LeastRise * s)
                return {};
            ends[step > 0] = column;
        }
        return {ends[0], ends[1]};
    }

    const CRunLengthImage& image;
    const int s;
    const int line;
    const int x;
};

/// At the slope that shows most of them.
StemStrokes FindSlantedStrokes(const CRunLengthImage& image, const StaveParams& staff, const CRect& stem, Span rows,
                               bool mayBeLevel)
{
    StemStrokes best;
    for (const double slope : Slopes)
        if (slope == 0 && !mayBeLevel)
            continue;
        else if (const StemStrokes strokes = StrokesAcrossStem(image, staff, stem, slope).Find(rows.first, rows.end);
                 strokes.count > best.count)
            best = strokes;
    return best;
}

StemStrokes FindStrokesOfWholeNote(const CRunLengthImage& image, const StaveParams& staff, const CRect& notes)
{
    const StrokesBesideHead finder(image, staff, notes.Center().x);
    const int room = std::max(staff.Space() / 10, 1);
    const StemStrokes above = finder.Find(notes.top - room, -1), below = finder.Find(notes.bottom + room, +1);
    return above.count > below.count ? above : below;
}

} // namespace

StemStrokes FindStemStrokes(const CRunLengthImage& image, const StaveParams& staff, const CLocStem& stem)
{
    if (stem.stemless && !stem.notes.IsEmpty())
        return FindStrokesOfWholeNote(image, staff, stem.notesRect);
    if (stem.stemless || stem.notes.IsEmpty() || stem.flags > 0)
        return {};
    const int s = staff.Space();
    const StemEnd &upper = stem.ends[CLocStem::Upper], &lower = stem.ends[CLocStem::Lower];
    int top = stem.stemRect.top, bottom = stem.stemRect.bottom;
    if (stem.pointsDown)
        top = std::max(top, stem.notesRect.bottom + int(RoomBesideHeads * s));
    else
        bottom = std::min(bottom, stem.notesRect.top - int(RoomBesideHeads * s));
    const int room = int(RoomBesideBeams * s);
    if (upper.HasBeams())
        top = std::max(upper.lastBeamY[0], upper.lastBeamY[1]) + room;
    if (lower.HasBeams())
        bottom = std::min(lower.lastBeamY[0], lower.lastBeamY[1]) - room;
    return FindSlantedStrokes(image, staff, stem.stemRect, {top, bottom}, stem.HasBeams());
}

bool HasTremoloStrokes(const CRect& stem, const StaveParams& staff)
{
    return FindSlantedStrokes(*staff.image, staff, stem, {stem.top, stem.bottom}, false).count >= FewestWithoutHead;
}

bool IsStrokeAcrossStem(const CLocNote& head, const CLocStem& stem, const StaveParams& staff)
{
    const int line = staff.LineSum() / std::max(staff.LineCount(), 1), width = staff.filledHeadWidth.Mean();
    const auto reachAt = [&](int x, int step, int y) {
        int length = 0;
        for (; length <= width; ++length) {
            const Run ink = staff.image->ColumnRunAt(x + length * step, y);
            if (!ink.black || ink.Length() <= line + 2)
                break;
            if (ink.Length() <= staff.Space()) // or else it is still the stem
                y = ink.Middle();
        }
        return length;
    };
    const int middle = head.headRect.Center().y, quarter = staff.Space() / 4;
    const auto isArm = [&](int x, int step) {
        const int reach = std::max(
            {reachAt(x, step, middle - quarter), reachAt(x, step, middle), reachAt(x, step, middle + quarter)});
        return reach >= ShortestArm * width && reach <= LongestArm * width;
    };
    return head.filled && !stem.HasBeams() && isArm(stem.stemRect.left - 1, -1) && isArm(stem.stemRect.right, +1);
}

} // namespace vx
