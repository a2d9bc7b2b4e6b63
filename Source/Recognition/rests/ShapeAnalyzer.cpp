// The order of the tests for rests, and the measurements that they share. Works on the erased page.

#include "Recognition/rests/ShapeAnalyzer.h"

#include <cmath>

namespace vx {

namespace {

// In spaces
constexpr double NearLine = 0.3, ClearOfLine = 0.35, UsualWidth = 1.12;
constexpr int FarthestFromStaff = 4;
constexpr int LongestRunOfBareLine = 10; // pixels

/// The rows of a box above, between and below the lines, each so many rows clear of them.
template <class Visit>
void ForEachGap(const StaffSegment& lines, const CRect& box, int clearance, Visit visit)
{
    for (int line = 0; line <= lines.lineCount; ++line) {
        const int top = line == 0 ? box.top : std::max(box.top, lines.lineY[line - 1] + clearance);
        const int bottom = line == lines.lineCount ? box.bottom : std::min(box.bottom, lines.lineY[line] - clearance);
        if (top < bottom)
            visit(top, bottom);
    }
}

} // namespace

CShapeAnalyzer::CShapeAnalyzer(const StaveParams& staff, const CRect& candidate)
    : image(*staff.image), staff(staff), candidate(candidate), s(staff.Space()),
      lineThickness(staff.LineSum() / std::max(staff.LineCount(), 1)), staffHeight(staff.LineSum() + 4 * s),
      lines(staff.LinesAt(candidate.Center().x))
{}

FoundRest CShapeAnalyzer::ClassifyRest()
{
    if (const int kind = TestWholeHalfRest(candidate))
        return {kind, candidate};

    CRect box = candidate;
    WidenByBands(box);
    WidenByBands(box);
    TrimEmptyEdgeColumns(box);
    if (const int kind = TestRestOfManyFlags(box))
        return {kind, box};
    if (box.bottom < lines.Top() - FarthestFromStaff * s || box.top > lines.Bottom() + FarthestFromStaff * s ||
        std::max(box.Width(), box.Height()) >= staffHeight || box.Height() <= s || 2 * box.Width() <= s)
        return {};
    const int kind = TestEighthRest(box)         ? RestKind::Eighth
                     : TestSixteenthRest(box)    ? RestKind::Sixteenth
                     : TestThirtySecondRest(box) ? RestKind::ThirtySecond
                     : TestQuarterRest(box)      ? RestKind::Quarter
                                                 : RestKind::None;
    return {kind, box};
}

double CShapeAnalyzer::SumOf(std::initializer_list<Feature> features)
{
    double sum = 0;
    for (const Feature& feature : features)
        if (feature.low < feature.value && feature.value < feature.high)
            sum += 1 - std::abs(feature.value - feature.centre);
    return sum;
}

bool CShapeAnalyzer::IsNearLine(int y) const
{
    return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                       [&](int line) { return std::abs(y - line) <= NearLine * s; });
}

bool CShapeAnalyzer::IsWhiteColumn(int x, int top, int bottom) const
{
    return image.BlackCount(CRect(x, top, x + 1, bottom)) == 0;
}

/// Fits top and bottom to the ink between two columns. A row of one colour holds nothing but a staff line.
void CShapeAnalyzer::FitVertical(CRect& box, Span columns) const
{
    const Span whole{box.left, box.right};
    const auto isUniform = [&](int y, Span across) {
        const Run run = image.RowRunAt(across.first, y);
        return run.end >= across.end || run.Length() == 0;
    };
    const auto isBare = [&](int y, Span across) {
        return isUniform(y, across) && (!image.IsBlack(across.first, y) || IsNearLine(y));
    };
    // A single uneven row is the rough edge of a line.
    while (box.bottom > box.top &&
           (isUniform(box.bottom, columns) ? isBare(box.bottom, columns) : isBare(box.bottom - 1, whole)))
        --box.bottom;
    while (box.top < box.bottom && (isUniform(box.top, whole) ? isBare(box.top, whole) : isBare(box.top + 1, columns)))
        ++box.top;

    while (box.Height() < staffHeight && !isUniform(box.bottom + 1, columns))
        ++box.bottom;
    ++box.bottom;
    while (box.Height() < staffHeight && !isUniform(box.top - 1, columns))
        --box.top;
}

/// Takes in the ink that hangs on the box between the lines.
void CShapeAnalyzer::WidenByBands(CRect& box) const
{
    FitVertical(box, {box.left, box.right});
    const int start = box.left;
    ForEachGap(lines, box, Pixels(NearLine), [&](int top, int bottom) {
        while (box.right < start + staffHeight && !IsWhiteColumn(box.right, top, bottom))
            ++box.right;
        while (box.left > start - staffHeight && !IsWhiteColumn(box.left, top, bottom))
            --box.left;
    });
    ++box.left;
}

void CShapeAnalyzer::TrimEmptyEdgeColumns(CRect& box) const
{
    const auto isEmpty = [&](int x) {
        bool empty = true;
        ForEachGap(lines, box, Pixels(ClearOfLine),
                   [&](int top, int bottom) { empty = empty && IsWhiteColumn(x, top, bottom); });
        for (int line = 1; line < lines.lineCount && empty; ++line)
            if (const Run run = image.ColumnRunAt(x, lines.lineY[line]);
                lines.lineY[line - 1] >= box.top && lines.lineY[line] <= box.bottom)
                empty = !run.black || run.Length() <= LongestRunOfBareLine;
        return empty;
    };
    while (box.left <= box.right && isEmpty(box.left))
        ++box.left;
    while (box.right >= box.left && isEmpty(box.right))
        --box.right;
    ++box.right;
}

/// The ink of a rest rises once from column to column, and never by much: the strokes of accidentals do otherwise.
bool CShapeAnalyzer::HasIrregularColumns(const CRect& box) const
{
    const Profile ink = image.Columns(box);
    const int leap = s >= 20 ? 3 * s / 4 : s, step = Pixels(0.3);
    int rises = 0;
    bool isRising = false;
    for (int i = 1; i < ink.Size(); ++i) {
        const int change = ink[i] - ink[i - 1];
        if (std::abs(change) > leap)
            return true;
        rises += change > step && !isRising;
        if (std::abs(change) > step)
            isRising = change > 0;
    }
    return rises >= 2;
}

double CShapeAnalyzer::LineFreeFraction(const CRect& box) const
{
    const Profile ink = image.Rows(box);
    int full = 0;
    for (int i = 0; i < ink.Size(); ++i)
        full += ink[i] >= box.Width() && !IsNearLine(box.top + i);
    return box.IsEmpty() ? 0 : 1 - double(full) / box.Height();
}

double CShapeAnalyzer::ColumnFillFraction(const CRect& box) const
{
    return box.IsEmpty() ? 0 : 1 - double(image.Columns(box).CountAtLeast(box.Height())) / box.Width();
}

/// 1 for the usual width of a rest, less for any other.
double CShapeAnalyzer::WidthRatio(const CRect& box) const
{
    const double ratio = Spaces(box.Width()) / UsualWidth;
    return ratio > 1 ? 1 / ratio : ratio;
}

} // namespace vx
