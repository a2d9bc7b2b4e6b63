#pragma once

#include <vector>

namespace vx {

/// The black pixels in the rows, or in the columns, of a rectangle: in the emptiest, in the fullest, on average, in
/// all.
struct ProfileStats
{
    int min = 0;
    int max = 0;
    int mean = 0; ///< rounded
    int total = 0;

    int Range() const { return max - min; }
};

/// The indices from first to end - 1.
struct Span
{
    int first = 0;
    int end = 0;

    int Length() const { return end - first; }
    bool IsEmpty() const { return end <= first; }
};

/// The same with the count of each row or column, from the rectangle's top or left. One that is kept and handed to the
/// next measurement needs no new memory.
struct Profile : ProfileStats
{
    std::vector<int> counts;

    int Size() const { return int(counts.size()); }
    /// What was not measured is 0, so a test may look beyond both ends.
    int operator[](int index) const { return index >= 0 && index < Size() ? counts[index] : 0; }

    // Of a span; 0 for an empty one
    int Sum(Span span) const;
    int Mean(Span span) const; ///< rounded
    int Min(Span span) const;
    int Max(Span span) const { return span.IsEmpty() ? 0 : (*this)[IndexOfMax(span)]; }
    int IndexOfMax(Span span) const; ///< the first of equals

    // Searching from the end; -1 when there is no such count
    int LastAtLeast(int threshold) const;
    int LastBelow(int threshold) const;

    int CountAtLeast(int threshold) const { return CountAtLeast(threshold, {0, Size()}); }
    int CountAtLeast(int threshold, Span span) const;
    /// The span grown on both sides over the counts that reach the threshold.
    Span Widened(Span span, int threshold) const;
    /// Every stretch of counts that reach the threshold, in order.
    std::vector<Span> StretchesAtLeast(int threshold) const;
};

/// The count that the columns across a staff most often have, and a little more: the black of its lines alone. Counts
/// of much more than a staff space are taken only when nothing less is frequent. 0 for a band without lines.
int HistogramPeakValue(const Profile& columns, int bandHeight, int staffSpace);

/// For each level from 0 to height - 1, how many columns of the span reach it.
std::vector<int> ColumnReachCounts(const Profile& columns, Span span, int height);

/// value = a i^2 + b i + c, by least squares. No points: there was too little to fit.
struct CurveFit
{
    int points = 0;
    double a = 0;
    double b = 0;
    double c = 0;
    double meanSquare = 0; ///< of what the curve misses
};

// Both fit the values from index 1 up to the first 0; they need a quarter of all values, and two units of the page.
CurveFit FitLine(const std::vector<int>& values, int unit);
CurveFit FitParabola(const std::vector<int>& values, int unit);

} // namespace vx
