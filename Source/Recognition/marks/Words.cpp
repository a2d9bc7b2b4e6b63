#include "Recognition/marks/Words.h"

#include "Recognition/SignSizes.h"

namespace vx {

namespace {

// In spaces
constexpr double NeighbourReach = 0.45; // from one letter of a word to the next
constexpr double ShortestLetterStroke = 0.35, LongestLetterStroke = 2.1;
constexpr double WidestRow = 3;        // of letters that touch; worn lines are as thick as letters, but longer
constexpr double LeastLetterInk = 1.2; // the strokes of all columns, put end to end

bool HasLetterStrokes(const StaveParams& staff, int left, const CRect& glyph)
{
    const int s = staff.Space();
    // The edge of a stem is ragged, and a finger beside it may have worn gaps into it.
    const auto isOfStem = [&](int x, int y) {
        const auto isLong = [&](int column) {
            Run run = staff.image->ColumnRunAt(column, y);
            if (!run.black)
                return false;
            while (run.Length() <= LongestLetterStroke * s) {
                const Run gap = staff.image->ColumnRunAt(column, run.end);
                if (gap.Length() > sizes::WidestGapInStem * s || gap.end >= staff.image->Height())
                    return false;
                run.end = staff.image->ColumnRunAt(column, gap.end).end;
            }
            return true;
        };
        return isLong(x - 1) || isLong(x + 1) || isLong(x - 2) || isLong(x + 2);
    };
    int ink = 0;
    for (int x = left; x < left + NeighbourReach * s; ++x)
        staff.image->ForEachBlackRunOfColumn(x, glyph.top, glyph.bottom, [&](const Run& run) {
            if (run.Length() >= ShortestLetterStroke * s && run.Length() <= LongestLetterStroke * s &&
                staff.image->RowRunAt(x, run.Middle()).Length() <= WidestRow * s && !isOfStem(x, run.Middle()))
                ink += std::min(run.end, glyph.bottom) - std::max(run.start, glyph.top);
        });
    return ink >= LeastLetterInk * s;
}

} // namespace

bool HasLetterBefore(const StaveParams& staff, const CRect& glyph)
{
    return HasLetterStrokes(staff, glyph.left - int(NeighbourReach * staff.Space()) - 2, glyph);
}

bool HasLetterBehind(const StaveParams& staff, const CRect& glyph)
{
    return HasLetterStrokes(staff, glyph.right + 1, glyph);
}

} // namespace vx
