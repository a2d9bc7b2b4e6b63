#pragma once

#include "Recognition/page/Profile.h"
#include "Recognition/page/RectGeometry.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

namespace vx {

struct DibHeader;

constexpr int LargestPageSide = 32767; ///< pixels: places on a page are kept in 16 bits

/// The lengths, in pixels, that follow from a page's resolution. Most thresholds are multiples of the unit.
struct PageScale
{
    explicit PageScale(int dpi = 300) : dpi(dpi), unit(std::max(1, dpi / 64)), sixth(std::max(1, dpi / 6)) {}

    /// Coarser pages cannot bear the tests that look at a few pixels beside a stroke.
    bool IsFine() const { return dpi > 192; }

    int dpi;
    int unit;  ///< 0.4 mm: somewhat more than a staff line is thick
    int sixth; ///< of an inch: more than half the height of a staff
};

/// A bilevel page in memory, not owned: the lowest row first, the leftmost pixel in the highest bit, a clear bit is
/// ink.
struct PageBitmapInfo
{
    static PageBitmapInfo OfDib(const DibHeader& dib);

    int width = 0;
    int height = 0;
    std::ptrdiff_t stride = 0; ///< bytes of a row, a multiple of 4
    const std::uint8_t* pixels = nullptr;

    const std::uint8_t* Row(int y) const { return pixels + (height - 1 - y) * stride; } ///< 0 is the top one
};

enum class RunKind
{
    Black,
    White
};

/// The pixels of one colour from start to end - 1 along a row or a column.
struct Run
{
    int start = 0;
    int end = 0;
    bool black = false;

    int Length() const { return end - start; }
    int Middle() const { return (start + end) / 2; }
};

/// The places from first to last, both included.
struct Interval
{
    int first = 0;
    int last = 0;
};

/// A band of a thickness whose upper edge runs from (x1, y1) to (x2, y2), both columns included.
struct SlantedBand
{
    int x1 = 0;
    int y1 = 0;
    int x2 = 0;
    int y2 = 0;
    int thickness = 0;
};

/// The ends of a traced stroke. The last lies one pixel behind it.
struct StrokeEnds
{
    CPoint first;
    CPoint last;
};

/// Is called at every few thousandth question that a thread asks about the ink of a page, and may throw: however long a
/// loop goes on looking at the ink, it can be ended from outside.
class PageWatch
{
public:
    explicit PageWatch(std::function<void()> check = nullptr) : check(std::move(check)) {}

    void Tick() const
    {
        static thread_local std::uint32_t questions = 0;
        if (++questions % QuestionsBetweenChecks == 0 && check)
            check();
    }

private:
    static constexpr std::uint32_t QuestionsBetweenChecks = 4096; // at most some ten milliseconds

    std::function<void()> check;
};

/// All rows of a page, or all its columns, as the places where black runs start and end.
class RunLines
{
public:
    int Count() const { return int(starts.size()) - 1; }
    int Length() const { return length; }

    Run RunAt(int line, int position) const; ///< an empty white run outside the page
    int BlackCount(int line, int from, int to) const;

    template <class Visit>
    void ForEachBlackRun(int line, int from, int to, Visit visit) const
    {
        watch.Tick();
        if (line < 0 || line >= Count())
            return;
        const std::int16_t *first = boundaries.data() + starts[line], *end = boundaries.data() + starts[line + 1];
        for (const std::int16_t* run = first + (BoundaryBehind(line, from) - first) / 2 * 2; run != end && run[0] < to;
             run += 2)
            visit(Run{run[0], run[1], true});
    }

private:
    friend class CRunLengthImage;

    static constexpr int BlockSize = 64; ///< pixels

    int BlocksOfLine() const { return length / BlockSize + 1; }
    void FillBlocks(int firstLine, int endLine);

    /// The first one on an existing line that lies behind a position.
    const std::int16_t* BoundaryBehind(int line, int position) const
    {
        const std::int16_t *next = boundaries.data() + starts[line], *end = boundaries.data() + starts[line + 1];
        if (position >= BlockSize)
            next += blocks[std::size_t(line) * BlocksOfLine() + std::min(position, length) / BlockSize];
        while (next != end && *next <= position)
            ++next;
        return next;
    }

    PageWatch watch;
    int length = 0;
    std::vector<std::uint32_t> starts{0}; ///< where the boundaries of each line begin, and those of the last one end
    std::vector<std::int16_t> boundaries;
    std::vector<std::uint16_t> blocks; ///< how many boundaries of its line lie before each block of pixels
};

/// The recogniser's view of a page: its black runs along every row and along every column. The page recogniser owns it.
/// No question fails, unless the watch throws: outside the page there is nothing.
class CRunLengthImage
{
public:
    /// False, and an image without pixels, for a page that is empty or larger than LargestPageSide.
    bool Rebuild(const PageBitmapInfo& bitmap);
    void Clear(); ///< also forgets the watch

    void SetWatch(const PageWatch& watch) { rows.watch = columns.watch = watch; }
    const PageWatch& Watch() const { return rows.watch; }

    int Width() const { return rows.Length(); }
    int Height() const { return columns.Length(); }
    const PageScale& Scale() const { return scale; }
    void SetScale(const PageScale& newScale) { scale = newScale; }

    // The run, black or white, that holds a pixel
    Run RowRunAt(int x, int y) const { return rows.RunAt(y, x); }
    Run ColumnRunAt(int x, int y) const { return columns.RunAt(x, y); }
    // The black run that holds a pixel, or else the next one in a direction; an empty one when there is none
    Run BlackRunFrom(int x, int y) const;
    Run BlackRunUpTo(int x, int y) const;
    bool IsBlack(int x, int y) const { return rows.RunAt(y, x).black; }

    /// Calls visit with every black run that meets the rows from top to bottom - 1.
    template <class Visit>
    void ForEachBlackRunOfColumn(int x, int top, int bottom, Visit visit) const
    {
        columns.ForEachBlackRun(x, top, bottom, visit);
    }
    template <class Visit>
    void ForEachBlackRunOfRow(int y, int left, int right, Visit visit) const
    {
        rows.ForEachBlackRun(y, left, right, visit);
    }

    /// Appends the runs of a row that meet ascending ranges of columns. False when there are more than the capacity.
    bool RowRunList(const std::vector<Interval>& ranges, int y, RunKind kind, std::vector<Interval>& runs,
                    int capacity = LargestPageSide) const;
    /// The same for a column, cut to the rows of clip unless that is empty. Widened ranges also find the runs that
    /// touch them at a corner.
    void ColumnRunList(const std::vector<Interval>& ranges, int x, RunKind kind, std::vector<Interval>& runs,
                       const XYWHRect& clip = {}, bool widen = false) const;

    // Profiles. A rectangle that is not wholly on the page measures as white: clip it first where that matters.
    ProfileStats RowProfile(const Rect16& rect) const;
    ProfileStats ColumnProfile(const Rect16& rect) const;
    const Profile& RowProfile(const Rect16& rect, Profile& buffer) const;
    const Profile& ColumnProfile(const Rect16& rect, Profile& buffer) const;

    // The same by value; here only what lies outside the page is white
    Profile Rows(const Rect16& rect) const;
    Profile Columns(const Rect16& rect) const;

    int ColumnBlackCount(int x, int top, int bottom) const { return columns.BlackCount(x, top, bottom); }
    int BlackCount(const Rect16& rect) const;
    int BlackCount(const XYWHRect& box) const { return BlackCount(RectFromXYWH(box)); }
    int BlackPerMille(const XYWHRect& box) const { return PerMille(BlackCount(box), box.Area()); }
    int ColumnBlackTotal(const XYWHRect& box, Profile& buffer) const
    {
        return ColumnProfile(RectFromXYWH(box), buffer).total;
    }
    /// The black pixels of the box; the buffer gets the columns of a tall one and the rows of any other.
    int RectRunProfile(const XYWHRect& box, Profile& buffer) const;
    /// The black pixels of the band and of each of its columns; -1 for a band of more than 10,000 columns.
    int BandProfile(const SlantedBand& band, Profile& buffer) const;

    // Rectangles and the page
    bool IsOnPage(const Rect16& rect) const; ///< wholly, and not empty
    Rect16 Clipped(const Rect16& rect) const;
    bool ClipRect(Rect16& rect) const;                       ///< whether anything is left
    bool InflateAndClip(Rect16& rect, int dx, int dy) const; ///< whether nothing had to be cut off

    // Strokes (StrokeTracing.cpp): the longest black run that meets the box, with one gap shorter than the tolerance
    // bridged at each end, followed through the neighbouring lines as far as it goes. (0, 0) twice in a white box.
    StrokeEnds TraceHorizontalStroke(const Rect16& box, int gapTolerance) const;
    StrokeEnds TraceVerticalStroke(const Rect16& box, int gapTolerance) const;

    // Growing a box over the black that touches it (StrokeTracing.cpp). Here right and bottom belong to the box.
    void GrowBoxHorizontally(Rect16& box) const;
    bool GrowBoxLimited(Rect16& box, int limit) const;  ///< on all sides; false when the box reaches the limit
    void GrowBoxDown(Rect16& box, int runLength) const; ///< over rows with a run that long, or with several

private:
    PageScale scale;
    RunLines rows;
    RunLines columns;
};

/// For each column from x1 to x2, the row at which the straight line leaves it.
void LineRowsPerColumn(CPoint from, CPoint to, std::vector<int>& rows);

} // namespace vx
