/*
 * Measures and searches the ink counts of rows or columns, and fits lines and parabolas to lists
 * of values. The Profile methods work on half-open spans; those that read through the index
 * operator see 0 beyond the ends, while those that read the counts directly stay within bounds
 * themselves. Both fits gather their sums in PowerSums, solve the normal equations by determinants
 * and pass the result through WithResidual. A fit that is refused comes back with 0 points.
 */
#include "Recognition/page/Profile.h"

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr double LeastDeterminant = 1e-10;

/// What the normal equations need. Index 0 adds nothing to the sums but counts as a point: the limits that callers
/// put on the coefficients allow for that.
struct PowerSums
{
    explicit PowerSums(const std::vector<int>& values)
    {
        // The first 0 ends the data, so values behind a gap have no influence on the fit.
        for (; points < int(values.size()) && values[points] != 0; ++points) {
            const double i = points, value = values[points];
            x += i, x2 += i * i, x3 += i * i * i, x4 += i * i * i * i;
            y += value, xy += i * value, x2y += i * i * value;
        }
    }

    bool AreEnough(const std::vector<int>& values, int unit) const
    {
        // With 100 values and a unit of 10, at least 25 points are needed, index 0 included.
        return points >= std::max(int(values.size()) / 4, 2 * unit);
    }

    int points = 1;
    double x = 0, x2 = 0, x3 = 0, x4 = 0, y = 0, xy = 0, x2y = 0;
};

CurveFit WithResidual(CurveFit fit, const std::vector<int>& values)
{
    // The sum starts at index 1 but is divided by all points, index 0 included.
    for (int i = 1; i < fit.points; ++i)
        fit.meanSquare += std::pow(values[i] - (fit.a * i * i + fit.b * i + fit.c), 2) / fit.points;
    return fit;
}

struct Column3
{
    double top, middle, bottom;
};

double Determinant(Column3 a, Column3 b, Column3 c)
{
    return a.top * (b.middle * c.bottom - b.bottom * c.middle) - b.top * (a.middle * c.bottom - a.bottom * c.middle) +
           c.top * (a.middle * b.bottom - a.bottom * b.middle);
}

} // namespace

int Profile::Sum(Span span) const
{
    int sum = 0;
    for (int i = span.first; i < span.end; ++i)
        sum += (*this)[i];
    return sum;
}

// Half the length is added before dividing: a sum of 7 over 2 gives 8 / 2 = 4.
int Profile::Mean(Span span) const { return span.IsEmpty() ? 0 : (Sum(span) + span.Length() / 2) / span.Length(); }

int Profile::Min(Span span) const
{
    int least = span.IsEmpty() ? 0 : (*this)[span.first];
    for (int i = span.first; i < span.end; ++i)
        least = std::min(least, (*this)[i]);
    return least;
}

int Profile::IndexOfMax(Span span) const
{
    // An empty span gives its own first index, which need not lie within the profile.
    int best = span.first;
    for (int i = span.first; i < span.end; ++i)
        if ((*this)[i] > (*this)[best])
            best = i;
    return best;
}

int Profile::LastAtLeast(int threshold) const
{
    int i = Size() - 1;
    while (i >= 0 && counts[i] < threshold)
        --i;
    return i;
}

int Profile::LastBelow(int threshold) const
{
    int i = Size() - 1;
    while (i >= 0 && counts[i] >= threshold)
        --i;
    return i;
}

int Profile::CountAtLeast(int threshold, Span span) const
{
    int count = 0;
    for (int i = std::max(span.first, 0); i < std::min(span.end, Size()); ++i)
        count += counts[i] >= threshold;
    return count;
}

Span Profile::Widened(Span span, int threshold) const
{
    // The bounds are tested as well because counts beyond the ends read as 0, and a threshold of 0
    // or less would never stop there.
    while (span.first > 0 && (*this)[span.first - 1] >= threshold)
        --span.first;
    while (span.end < Size() && (*this)[span.end] >= threshold)
        ++span.end;
    return span;
}

std::vector<Span> Profile::StretchesAtLeast(int threshold) const
{
    std::vector<Span> stretches;
    for (int i = 0; i < Size(); ++i)
        if (counts[i] >= threshold) {
            // The count before i is too low or does not exist, so the empty span grows only to the
            // right.
            stretches.push_back(Widened({i, i}, threshold));
            // The index at the end of the stretch is known to fail, so the loop's own step may
            // skip it.
            i = stretches.back().end;
        }
    return stretches;
}

int HistogramPeakValue(const Profile& columns, int bandHeight, int staffSpace)
{
    constexpr int LeastCount = 2; // less is a speck
    // At least three entries, so that the search for the peak, which leaves out the first two, has
    // something to look at.
    std::vector<int> histogram(std::max(bandHeight, LeastCount + 1));
    for (int count : columns.counts)
        if (count < bandHeight)
            ++histogram[count];
    const int size = int(histogram.size());
    const int peak = *std::max_element(histogram.begin() + LeastCount, histogram.end());

    int value = 0;
    // The level falls with each pass, also when nothing is found, so the loop ends. A peak of 40
    // is tried at levels 25, 20 and 15.
    for (int level = peak - peak / 4; level >= peak / 2 && peak > 0;) {
        level -= std::max(1, peak / 8);
        int first = LeastCount;
        while (first < size && histogram[first] <= level)
            ++first;
        if (first + 1 >= size)
            continue;
        // The search begins one above the first frequent count, so the result is always a little
        // more than that count.
        int best = first + 1;
        for (int i = first + 2; i < size && histogram[i] > level; ++i)
            if (histogram[i] > histogram[best])
                best = i;
        // When a lower level finds the same count again, one less is taken.
        value = best == value ? best - 1 : best;
        // With a staff space of 20, a value up to 25 is accepted at once; otherwise the last one
        // found stands.
        if (value <= staffSpace + staffSpace / 4)
            break;
    }
    return value;
}

std::vector<int> ColumnReachCounts(const Profile& columns, Span span, int height)
{
    std::vector<int> reach(std::max(height, 0));
    // A column with a count of 3 adds to levels 0 to 3, as far as the height allows.
    for (int i = std::max(span.first, 0); i < std::min(span.end, columns.Size()); ++i)
        for (int level = 0; level < height && level <= columns[i]; ++level)
            ++reach[level];
    return reach;
}

CurveFit FitLine(const std::vector<int>& values, int unit)
{
    const PowerSums s(values);
    const double determinant = s.points * s.x2 - s.x * s.x;
    // The determinant is 0 when index 0 is the only point, which would otherwise mean a division
    // by 0.
    if (!s.AreEnough(values, unit) || std::abs(determinant) < LeastDeterminant)
        return {};
    // Index 0 acts as a point of value 0: three values of 5 behind it give b = 1.5 and c = 1.5.
    return WithResidual(
        {s.points, 0, (s.points * s.xy - s.y * s.x) / determinant, (s.y * s.x2 - s.xy * s.x) / determinant}, values);
}

CurveFit FitParabola(const std::vector<int>& values, int unit)
{
    const PowerSums s(values);
    const Column3 a{s.x4, s.x3, s.x2}, b{s.x3, s.x2, s.x}, c{s.x2, s.x, double(s.points)}, sums{s.x2y, s.xy, s.y};
    const double determinant = Determinant(a, b, c);
    if (!s.AreEnough(values, unit) || std::abs(determinant) < LeastDeterminant)
        return {};
    // Cramer's rule: each coefficient has the sums in place of its own column.
    return WithResidual({s.points, Determinant(sums, b, c) / determinant, Determinant(a, sums, c) / determinant,
                         Determinant(a, b, sums) / determinant},
                        values);
}

} // namespace vx
