/*
 * Recognises a mordent by walking along one pixel column away from a note, run by run. Each black
 * run met after the first becomes a seed, from which the shape is followed to both sides into one
 * vertical run per column. An upright stroke near the middle is then smoothed out of these runs
 * and remembered, since it decides which mark is reported. The upper and lower outlines of the
 * rest are reduced to peaks and valleys, whose number and order give a score. Attempts overwrite
 * the box, the side and the stroke flag, so these describe a sign only after a search has returned
 * true.
 */
#include "Recognition/marks/MordentTracer.h"

#include "Recognition/marks/Articulations.h"

#include <array>
#include <optional>

namespace vx {

namespace {

// In spaces
constexpr double SearchReach = 2.7, WidestSign = 3.2, TallestSign = 2.1, Roughness = 0.05;
// With three turns in all four lists, an order of 16/20 passes: (0.8 + 1) / 2 = 0.9. If one list
// has another length, the order must reach 19/20, as (0.9 + 0.875) / 2 is just too low; two such
// lists fail even with a perfect order.
constexpr double LeastScore = 0.89;
constexpr double StrokeFrom = 0.35, StrokeUpTo = 0.6; // of the width

/// Columns over which an outline has its highest or its lowest point.
struct Extremum
{
    // x1 is one past the last column. y is an image row and grows downwards, so a peak has a
    // smaller y than the valleys beside it.
    int x0 = 0, x1 = 0, y = 0;

    int Middle() const { return (x0 + x1) / 2; }
};
using Extrema = std::vector<Extremum>;

/// The upper or the lower outline of a shape, without the turns that only its rough edge makes.
class Contour
{
public:
    Contour(const std::vector<Run>& runs, int Run::*edge, int space) : width(int(runs.size()))
    {
        // Columns of equal height are taken as one plateau. Heights 5 5 4 4 6 give a valley over
        // columns 0 to 1, a peak over 2 to 3 and a valley at 4; a plateau between a higher and a
        // lower one is neither.
        for (int first = 0, end = 0; first < width; first = end) {
            const int y = runs[first].*edge;
            while (end < width && runs[end].*edge == y)
                ++end;
            // A missing neighbour counts as level, so each end of the outline becomes a peak or a
            // valley, and a wholly flat outline becomes both.
            const int before = first > 0 ? runs[first - 1].*edge : y, after = end < width ? runs[end].*edge : y;
            if (std::min(before, after) >= y)
                peaks.push_back({first, end, y});
            if (std::max(before, after) <= y)
                valleys.push_back({first, end, y});
        }
        // Rounded down: 2 pixels for a space of 50, but 0 below a space of 20. Then isShallow
        // matches nothing, while isClose still matches extrema that touch, because its limit is at
        // least 1.
        const int tolerance = int(Roughness * space);
        const auto isClose = [&](const Extremum& a, const Extremum& b) {
            return std::max(a.x0 - b.x1, b.x0 - a.x1) < std::max(1, tolerance);
        };
        const auto isShallow = [&](const Extremum& a, const Extremum& b) { return std::abs(a.y - b.y) < tolerance; };
        Prune(peaks, valleys, isClose);
        Prune(valleys, peaks, isClose);
        Prune(peaks, valleys, isShallow);
        Prune(valleys, peaks, isShallow);
    }

    Extrema peaks, valleys;

private:
    /// The indices of the opposite extrema on both sides of one.
    struct Neighbours
    {
        // Relies on the list running from left to right: the last one that ends before this one is
        // its left neighbour, the first that begins after it the right one. An overlapping one is
        // neither.
        Neighbours(const Extremum& of, const Extrema& opposite)
        {
            for (int i = 0; i < int(opposite.size()); ++i)
                if (opposite[i].x1 <= of.x0)
                    left = i;
                else if (opposite[i].x0 >= of.x1 && !right)
                    right = i;
        }
        std::optional<int> left, right;
    };

    template <class Test>
    void Prune(Extrema& list, Extrema& opposite, Test isNoise)
    {
        for (int i = 0; i < int(list.size()) && list.size() >= 2; ++i) {
            const Extremum one = list[i];
            const Neighbours near(one, opposite);
            // A plateau of two or more columns is never removed here, however near or shallow it
            // is.
            if (one.x1 - one.x0 > 1 || !((near.left && isNoise(one, opposite[*near.left])) ||
                                         (near.right && isNoise(one, opposite[*near.right]))))
                continue;
            // Right beside an end of the outline, it is the end that goes.
            if (i == 0 && one.x0 == 1 && opposite.front().x1 == one.x0)
                RemoveExtremum(opposite, 0, list);
            else if (i + 1 == int(list.size()) && one.x1 == width - 1 && opposite.back().x0 == one.x1)
                RemoveExtremum(opposite, int(opposite.size()) - 1, list);
            else
                RemoveExtremum(list, i, opposite);
            // A removal shifts the indices and widens neighbours in the other list, so the scan
            // starts afresh. It comes to an end because each removal shortens one of the lists.
            i = -1;
        }
    }

    /// Its neighbours become one, at the height of the one that differs more from it.
    static void RemoveExtremum(Extrema& list, int index, Extrema& opposite)
    {
        const Extremum gone = list[index];
        list.erase(list.begin() + index);
        const Neighbours near(gone, opposite);
        if (!near.left && !near.right)
            return;
        // At an end of the outline there is one neighbour, which then serves as both and is just
        // stretched over the gap.
        const int left = near.left ? *near.left : *near.right, right = near.right.value_or(left);
        // When a peak at row 10 goes from between valleys at rows 12 and 20, the merged valley
        // gets row 20. At equal difference the right one gives the height.
        const bool keepsLeft = std::abs(opposite[left].y - gone.y) > std::abs(opposite[right].y - gone.y);
        opposite[left] = {std::min(opposite[left].x0, gone.x0), std::max(opposite[right].x1, gone.x1),
                          opposite[keepsLeft ? left : right].y};
        if (right != left)
            opposite.erase(opposite.begin() + right);
    }

    const int width;
};

/// How well the turns of both outlines follow each other as in a zigzag that rises from its left end; 1 at best.
double OrderScore(const Contour& top, const Contour& bottom)
{
    const auto precedes = [](const Extrema& a, size_t i, const Extrema& b, size_t j) {
        return i < a.size() && j < b.size() && a[i].Middle() < b[j].Middle();
    };
    // Two points when the upper peak lies before the next lower valley, one when they merely
    // overlap at an edge, none when either is absent.
    const auto peakBeforeValley = [&](size_t i) {
        if (i >= top.peaks.size() || i + 1 >= bottom.valleys.size())
            return 0;
        const Extremum &peak = top.peaks[i], &valley = bottom.valleys[i + 1];
        const bool overlap =
            (valley.x0 <= peak.x0 && peak.x0 < valley.x1) || (valley.x0 < peak.x1 && peak.x1 <= valley.x1);
        return peak.Middle() < valley.Middle() ? 2 : int(overlap);
    };
    const auto endsRising = [](const Contour& contour) {
        return contour.valleys.size() >= 3 && contour.peaks.size() >= 3 &&
               contour.valleys.back().Middle() < contour.peaks.back().Middle();
    };
    // These terms add up to at most 8, and each of the two turns below to at most 6, which makes
    // 20. An extremum that does not exist earns nothing.
    int twentieths = precedes(top.valleys, 0, top.peaks, 0) + 2 * precedes(bottom.valleys, 0, bottom.peaks, 0) +
                     2 * precedes(top.valleys, 1, bottom.peaks, 1) + 2 * endsRising(bottom) + endsRising(top);
    for (const size_t turn : {0, 1})
        twentieths += 2 * precedes(bottom.peaks, turn, top.peaks, turn) + peakBeforeValley(turn) +
                      2 * precedes(bottom.valleys, turn + 1, top.valleys, turn + 1);
    return twentieths / 20.0;
}

} // namespace

std::uint32_t CMordentTracer::Mark() const
{
    if (hasMiddleStroke)
        return foundAbove ? NoteMark::MordentAbove : NoteMark::MordentBelow;
    return foundAbove ? NoteMark::InvertedMordentAbove : NoteMark::InvertedMordentBelow;
}

bool CMordentTracer::SearchAround(const CRect& noteBox)
{
    // Cleared here and not in FindInColumn, so that shapes rejected around the note are not scored
    // again from the end of the stem.
    tried.clear();
    const int x = noteBox.Center().x;
    return FindInColumn({x, noteBox.top}, -1) || FindInColumn({x, noteBox.bottom}, +1);
}

bool CMordentTracer::SearchFromStem(const CRect& noteBox, const CRect& stemBox, int direction)
{
    if (SearchAround(noteBox))
        return true;
    // The ink through the middle row of the stem box shows how far the stem really goes. If that
    // is just the edge of the box, there is no other place to start from.
    const CPoint middle = stemBox.Center();
    int end = middle.y;
    for (int x = stemBox.left; x < stemBox.right; ++x)
        if (const Run run = image.ColumnRunAt(x, middle.y); run.black)
            end = direction < 0 ? std::min(end, run.start) : std::max(end, run.end);
    return end != (direction < 0 ? stemBox.top : stemBox.bottom) && FindInColumn({middle.x, end}, direction);
}

bool CMordentTracer::FindInColumn(CPoint start, int step)
{
    foundAbove = step < 0;
    // Above low notes and below high ones, the sign stands outside the staff.
    const StaffSegment lines = staff.LinesAt(start.x);
    // The reach counts from the note or from the outer staff line, whichever is farther out. With
    // a space of 20, a note top at row 300 and the upper line at 240, the limit is 240 - 54 = 186.
    const int reach = int(SearchReach * staff.Space()), highest = std::min(start.y, lines.Top()) - reach,
              lowest = std::max(start.y, lines.Bottom()) + reach;
    // The ink at the start is the note's own.
    Run run = image.ColumnRunAt(start.x, start.y + step);
    while (run.Length() > 0 && (step < 0 ? run.start > highest : run.end <= lowest)) {
        run = image.ColumnRunAt(start.x, step < 0 ? run.start - 1 : run.end);
        if (run.black && IsMordentAt(start.x, run))
            return true;
    }
    return false;
}

bool CMordentTracer::IsMordentAt(int x, const Run& seed)
{
    // While tracing, left and right are both columns of the shape, so Width() is one less than the
    // number of runs. The increment below makes the right edge exclusive.
    box = {x, seed.start, x, seed.end};
    runs.assign(1, seed);
    if (!TraceSide(box.left, -1, seed) || !TraceSide(box.right, +1, seed) || box.Width() < staff.Space())
        return false;
    ++box.right;
    if (std::find(tried.begin(), tried.end(), box) != tried.end())
        return false;
    tried.push_back(box);
    hasMiddleStroke = EraseMiddleStroke();
    return ZigzagScore() >= LeastScore;
}

/// False when the shape grows too large.
bool CMordentTracer::TraceSide(int& edge, int step, Run run)
{
    for (int x = edge + step; x >= 0 && x < image.Width(); x += step) {
        // The next column is looked up at the middle of the current run. If that is white, ink
        // above or below still counts as connected when it shares a row with the current run; the
        // upper one is tried first.
        Run next = image.ColumnRunAt(x, run.Middle());
        if (!next.black) {
            if (next.start > run.start)
                next = image.ColumnRunAt(x, next.start - 1);
            else if (next.end < run.end)
                next = image.ColumnRunAt(x, next.end);
        }
        // Without the staff line test, the trace would run on along a line that the sign touches.
        if (!next.black || IsStaffLine(x, next))
            break;
        run = next;
        // Keeps the runs in column order on both sides, so that runs[0] belongs to box.left.
        runs.insert(step < 0 ? runs.begin() : runs.end(), run);
        edge = x;
        box.top = std::min(box.top, run.start);
        box.bottom = std::max(box.bottom, run.end);
        if (box.Width() > int(WidestSign * staff.Space()) || box.Height() > int(TallestSign * staff.Space()))
            return false;
    }
    return true;
}

bool CMordentTracer::IsStaffLine(int x, const Run& run) const
{
    // A thicker run is ink of the sign, even where it crosses a line.
    if (run.Length() > staff.LineSum() / staff.LineCount() + int(Roughness * staff.Space()))
        return false;
    const StaffSegment lines = staff.LinesAt(x);
    return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                       [&](int y) { return y >= run.start && y < run.end; });
}

/// Puts the mean of its neighbours in the place of an upright stroke near the middle. False when there is none.
bool CMordentTracer::EraseMiddleStroke()
{
    // The stroke must touch the top or the bottom of the box exactly and may miss the other by a
    // twentieth of the height. Of 42 columns, 14 to 24 are searched.
    const int count = int(runs.size()), slack = int(Roughness * box.Height());
    const auto spansBox = [&](const Run& run) {
        return (run.start == box.top && run.end >= box.bottom - slack) ||
               (run.start <= box.top + slack && run.end == box.bottom);
    };
    const auto touchesBox = [&](int i) { return runs[i].start == box.top || runs[i].end == box.bottom; };
    const auto last = runs.begin() + int(StrokeUpTo * count);
    const auto found = std::find_if(runs.begin() + int(StrokeFrom * count), last, spansBox);
    if (found == last)
        return false;

    const int stroke = int(found - runs.begin());
    int left = stroke, right = stroke;
    // Goes left while the upper edge falls or stays level, and through columns that touch the box.
    // The next loop returns over a level stretch towards the stroke, so that no more than needed
    // is replaced. The right side does the same with the lower edge.
    while (left > 0 && (touchesBox(left - 1) || runs[left - 1].start >= runs[left].start))
        --left;
    while (left < stroke && runs[left + 1].start == runs[left].start && !touchesBox(left + 1))
        ++left;
    while (right + 1 < count && (touchesBox(right + 1) || runs[right + 1].end <= runs[right].end))
        ++right;
    while (right > stroke && runs[right - 1].end == runs[right].end && !touchesBox(right - 1))
        --right;
    // With {40, 48} on the left and {44, 52} on the right, each column between becomes {42, 50}.
    // The box is left as it was and still includes the stroke.
    for (int i = left + 1; i < right; ++i)
        runs[i] = {(runs[left].start + runs[right].start) / 2, (runs[left].end + runs[right].end) / 2, true};
    return true;
}

/// Each outline of the sign has three peaks and three valleys, that of a long one four.
double CMordentTracer::ZigzagScore() const
{
    const Contour top(runs, &Run::start, staff.Space()), bottom(runs, &Run::end, staff.Space());
    const std::array lists = {&top.peaks, &top.valleys, &bottom.peaks, &bottom.valleys};
    const bool isLong = std::all_of(lists.begin(), lists.end(), [](const Extrema* list) { return list->size() == 4; });
    double mean = 0;
    for (const Extrema* list : lists) {
        if (list->size() < 2 || list->size() > 4)
            return 0;
        // Four turns count in full only when all four lists have them; a single list of two or
        // four gets half its share.
        mean += list->size() == 3 || isLong ? 0.25 : 0.125;
    }
    const double order = OrderScore(top, bottom);
    return order < 0.5 ? 0 : (order + mean) / 2;
}

} // namespace vx
