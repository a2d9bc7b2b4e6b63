// Needs the staves grouped into systems; leaves their gapLineLinks (brackets) and marginShapeLinks (braces).
// A bracket is a narrow line across a gap. A brace is known by how its ink is spread: each height is reached by a
// few columns less than the one before.

#include "Recognition/staves/BarlineSearch.h"

namespace vx {

namespace {

constexpr size_t MostStructures = 4; // left of one staff

/// What the fits through the heights that a brace's columns reach may look like.
struct BraceLimits
{
    double steepestSlope;
    double flattestParabola;
    double widestBase; // columns
};
constexpr BraceLimits BesideStaff{-0.55, -0.2, 30}, BesideGap{-0.5, -0.12, 40};

/// The margin beside a staff or a gap, and the upright structures in it.
class Margin
{
public:
    Margin(const CRunLengthImage& image, const Rect16& rect) : u(image.Scale().unit), window(image.Clipped(rect))
    {
        image.ColumnProfile(window, columns);
        const std::vector<Span> tall =
            columns.StretchesAtLeast(std::max(1, window.Height() - (window.Height() + 4) / 8));
        for (auto span = tall.rbegin(); span != tall.rend() && structures.size() < MostStructures; ++span)
            structures.push_back(WithFlanks(*span));
    }

    /// Whether there is a brace. It no longer counts among the structures then.
    bool TakeBrace(const BraceLimits& limits)
    {
        for (size_t i = structures.size(); i-- > 0;)
            if (IsBraceShape(structures[i], limits)) {
                structures.erase(structures.begin() + i);
                return true;
            }
        // A brace bends, so none of its columns may be tall: look at what stands beyond the structures.
        const int end = structures.empty() ? columns.Size() : structures.back().first;
        Span beyond;
        for (const Span& span : columns.StretchesAtLeast(std::max(1, (window.Height() + 2) / 4)))
            if (span.end <= end)
                beyond = span;
        return !beyond.IsEmpty() && IsBraceShape({columns.Widened(beyond, 1).first, end}, limits);
    }

    /// Whether a narrow line stands left of a column, or left of the line at that column.
    bool HasBracket(int start, int widest) const
    {
        if (structures.empty())
            return false;
        const Span nearest = OnPage(structures[0]);
        if (std::abs(nearest.first - start) > u && std::abs(nearest.end - 1 - start) > u)
            return nearest.end <= start && nearest.Length() <= widest + 1;
        return structures.size() > 1 && structures[1].Length() <= widest + 1 &&
               structures[0].first - structures[1].end < widest;
    }

private:
    Span OnPage(Span span) const { return {window.left + span.first, window.left + span.end}; }

    /// The span with the columns on both sides in which the ink keeps falling off.
    Span WithFlanks(Span span) const
    {
        while (columns[span.first - 1] > 0 && columns[span.first - 2] < columns[span.first - 1])
            --span.first;
        while (columns[span.end] > 0 && columns[span.end + 1] < columns[span.end])
            ++span.end;
        return span;
    }

    bool IsBraceShape(Span span, const BraceLimits& limits) const
    {
        const std::vector<int> reach = ColumnReachCounts(columns, span, window.Height());
        const int leastPoints = window.Height() / 4 + 1;
        const CurveFit line = FitLine(reach, u);
        if (line.points >= std::max(leastPoints, 2) && line.b > limits.steepestSlope && line.b < -0.1 &&
            std::abs(line.c - reach[1]) + line.meanSquare < 8)
            return true;
        const CurveFit curve = FitParabola(reach, u);
        return curve.points >= leastPoints && curve.meanSquare < line.meanSquare && curve.a > 0 && curve.a < 0.05 &&
               curve.b > -1.2 && curve.b < limits.flattestParabola && curve.c > 10 && curve.c < limits.widestBase;
    }

    const int u;
    const Rect16 window;
    Profile columns;
    std::vector<Span> structures; // from the staff outwards
};

bool HasBraceBeside(const CRunLengthImage& image, const StaffRecord& staff)
{
    const StaffSegment& lines = staff.First();
    return Margin(image,
                  {lines.x - lines.OuterHeight(), lines.OuterTop(), lines.x + image.Scale().unit, lines.OuterBottom()})
        .TakeBrace(BesideStaff);
}

} // namespace

void FindMarginStructures(const CRunLengthImage& image, StaffTable& table)
{
    const int u = image.Scale().unit;
    for (StaffRecord& staff : table.staves)
        staff.gapLineLinks = staff.marginShapeLinks = 0;
    for (int i = 1; i < table.Count(); ++i) {
        StaffRecord &upper = table[i - 1], &lower = table[i];
        if (!(lower.flags & StaffLink::Above))
            continue;
        const int x = std::max(upper.First().x, lower.First().x);
        const int height = std::max(upper.First().OuterHeight(), lower.First().OuterHeight());
        Margin gap(image, {x - height, upper.First().Bottom() + u, x + u, lower.First().Top() - u});
        if (gap.TakeBrace(BesideGap) && HasBraceBeside(image, upper) && HasBraceBeside(image, lower)) {
            upper.marginShapeLinks |= StaffLink::Below;
            lower.marginShapeLinks |= StaffLink::Above;
        }
        if (gap.HasBracket(x, (height + 2) / 4)) {
            upper.gapLineLinks |= StaffLink::Below;
            lower.gapLineLinks |= StaffLink::Above;
        }
    }
}

} // namespace vx
