/*
 * Turns a bilevel bitmap into the places where the colour changes, along the rows and along the
 * columns, and answers questions about runs and black counts from them. Rebuild goes over the
 * bitmap twice, with the work shared out: the first pass counts the changes of each line, which
 * fixes where its boundaries lie, and the second writes them. Outside the page all is white, so
 * boundaries come in pairs, the start and end of a black run. Profiles, run lists and band counts
 * all rest on the lookups of RunLines, which tick the watch and may therefore throw.
 */
#include "Recognition/page/RunLengthImage.h"

#include "Framework/GDI/DibHeader.h"
#include "Framework/Threads/SharedWork.h"

#include <climits>
#include <numeric>

namespace vx {

namespace {

constexpr int WordBits = 32;
constexpr int LongestBand = 10000; // columns

/// A row of the page in words of 32 pixels, the leftmost in the highest bit, with ink set. Outside the page there is
/// none.
class InkOfRow
{
public:
    // The row just below the page reads as white, which lets a scan close the runs that reach the
    // bottom edge.
    InkOfRow(const PageBitmapInfo& bitmap, int y)
        : width(y < bitmap.height ? bitmap.width : 0), row(width > 0 ? bitmap.Row(y) : nullptr)
    {}

    std::uint32_t WordAt(int x) const
    {
        if (x >= width)
            return 0;
        const std::uint8_t* bytes = row + x / 8;
        const std::uint32_t ink = ~(std::uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]);
        // Bits behind the right edge are cleared, or padding could pass for ink: with a width of
        // 40 the word at 32 has a padding of 24 and keeps its upper 8 bits.
        const int padding = x + WordBits - width;
        return padding > 0 ? ink >> padding << padding : ink;
    }

private:
    const int width;
    const std::uint8_t* const row;
};

/// Calls visit with the column of every set bit, from the left.
template <class Visit>
void ForEachBit(std::uint32_t word, int x, Visit visit)
{
    // The test for 0 has to come first, as __builtin_clz is undefined there.
    while (word != 0) {
        const int bit = __builtin_clz(word);
        visit(x + bit);
        word ^= 0x80000000u >> bit;
    }
}

/// Calls one function with the bounds of some equal parts of its range, and another one with those of its own, all side
/// by side.
template <class VisitFirst, class VisitSecond>
void ShareRanges(int firstCount, VisitFirst visitFirst, int secondCount, VisitSecond visitSecond)
{
    constexpr int Parts = 8;
    ShareWork(2 * Parts, [&](int number) {
        // Neighbouring parts share a bound, so nothing is left out or done twice: 100 rows are
        // split into 0 to 12, 12 to 25 and so on. A count below 8 makes some parts empty.
        const int part = number / 2;
        if (number % 2 == 0)
            visitFirst(firstCount * part / Parts, firstCount * (part + 1) / Parts);
        else
            visitSecond(secondCount * part / Parts, secondCount * (part + 1) / Parts);
    });
}

/// Calls visit with the changes of colour in each word of a row, one bit for each pixel that differs from the one
/// before it.
template <class Visit>
void ForEachChangedWord(const PageBitmapInfo& bitmap, int y, Visit visit)
{
    const InkOfRow row(bitmap, y);
    std::uint32_t before = 0;
    // x may equal the width: a row of 64 pixels gets a third, white word, whose change at 64
    // closes a run that reaches the edge.
    for (int x = 0; x <= bitmap.width; x += WordBits) {
        const std::uint32_t ink = row.WordAt(x);
        // Each pixel is compared with its left neighbour, the first of a word with the last of the
        // word before. Ink 0110 against 0011 gives 0101: a start at 1 and an end at 3.
        visit(ink ^ (ink >> 1 | before << (WordBits - 1)), x);
        before = ink;
    }
}

/// Calls visit with every pixel whose colour differs from the one above it, from the top down, in some words of the
/// rows.
template <class Visit>
void ForEachVerticalChange(const PageBitmapInfo& bitmap, int firstWord, int endWord, Visit visit)
{
    std::vector<std::uint32_t> above(endWord - firstWord);
    // The extra white row gives a column that is black at the bottom its last boundary, at height.
    // Going down row by row also puts the changes of each column in ascending order.
    for (int y = 0; y <= bitmap.height; ++y) {
        const InkOfRow row(bitmap, y);
        for (int word = firstWord; word < endWord; ++word) {
            const std::uint32_t ink = row.WordAt(word * WordBits);
            ForEachBit(ink ^ above[word - firstWord], word * WordBits, [&](int column) { visit(column, y); });
            above[word - firstWord] = ink;
        }
    }
}

/// Counts the lines from firstLine on, each between from and to. Where there is room for the counts they are kept.
ProfileStats Measure(const RunLines& lines, int firstLine, int lineCount, int from, int to, int* counts)
{
    // There has to be at least one line, or min would stay INT_MAX.
    ProfileStats stats{INT_MAX};
    for (int i = 0; i < lineCount; ++i) {
        const int count = lines.BlackCount(firstLine + i, from, to);
        stats.min = std::min(stats.min, count);
        stats.max = std::max(stats.max, count);
        stats.total += count;
        if (counts)
            counts[i] = count;
    }
    stats.mean = RoundedMean(stats.total, lineCount);
    return stats;
}

// Resets the statistics and sets the counts to zeros, their number limited to a valid range. The
// pointer holds until the counts are resized.
int* Emptied(Profile& profile, int size)
{
    static_cast<ProfileStats&>(profile) = {};
    profile.counts.assign(std::clamp(size, 0, 2 * LargestPageSide), 0);
    return profile.counts.data();
}

} // namespace

PageBitmapInfo PageBitmapInfo::OfDib(const DibHeader& dib)
{
    // Rows are padded to 4 bytes, so a width of 33 takes 8. The result points into the DIB, which
    // has to outlive it.
    constexpr int PaletteBytes = 2 * 4;
    return {dib.width, dib.height, (dib.width + 31) / 32 * 4,
            reinterpret_cast<const std::uint8_t*>(&dib + 1) + PaletteBytes};
}

// The index of the first boundary behind the position tells the colour, odd for black. With
// boundaries 10 and 20, position 15 finds the 20 at index 1, a black run from 10 to 20; position 5
// finds the 10 at index 0, a white run from 0 to 10.
Run RunLines::RunAt(int line, int position) const
{
    watch.Tick();
    if (line < 0 || line >= Count() || position < 0)
        return {};
    // The empty run at the end stops loops that go on from run to run.
    if (position >= length)
        return {length, length};
    const std::int16_t *first = boundaries.data() + starts[line], *end = boundaries.data() + starts[line + 1];
    const std::int16_t* next = BoundaryBehind(line, position);
    return {next == first ? 0 : next[-1], next == end ? length : *next, (next - first) % 2 == 1};
}

// Notes for every 64th position how many boundaries lie before it, so that BoundaryBehind steps
// through one block at most. Boundaries 10 and 70 give 0, 1 and 2 for the positions 0, 64 and 128.
// The boundaries of these lines have to be written before.
void RunLines::FillBlocks(int firstLine, int endLine)
{
    std::uint16_t* block = blocks.data() + std::size_t(firstLine) * BlocksOfLine();
    for (int line = firstLine; line < endLine; ++line) {
        const std::int16_t *first = boundaries.data() + starts[line], *end = boundaries.data() + starts[line + 1];
        const std::int16_t* next = first;
        for (int position = 0; position <= length; position += BlockSize) {
            while (next != end && *next < position)
                ++next;
            *block++ = std::uint16_t(next - first);
        }
    }
}

int RunLines::BlackCount(int line, int from, int to) const
{
    int count = 0;
    // Runs arrive uncut: one from 10 to 20 counts 5 between 15 and 40.
    ForEachBlackRun(line, from, to,
                    [&](const Run& run) { count += std::min(run.end, to) - std::max(run.start, from); });
    return count;
}

bool CRunLengthImage::Rebuild(const PageBitmapInfo& bitmap)
{
    // Clearing first leaves an empty image when the page is refused. It also drops the watch,
    // which has to be set again after each Rebuild.
    Clear();
    if (bitmap.width <= 0 || bitmap.height <= 0 || std::max(bitmap.width, bitmap.height) > LargestPageSide)
        return false;
    rows.length = bitmap.width;
    columns.length = bitmap.height;
    const int words = (bitmap.width + WordBits - 1) / WordBits;

    // First the changes of colour are counted, then there is room for them.
    rows.starts.resize(bitmap.height + 1);
    std::vector<std::uint32_t> next(bitmap.width + 1); // the place of the next change in each column
    ShareRanges(
        bitmap.height,
        [&](int top, int bottom) {
            for (int y = top; y < bottom; ++y)
                ForEachChangedWord(
                    bitmap, y, [&](std::uint32_t changes, int) { rows.starts[y + 1] += __builtin_popcount(changes); });
        },
        words,
        [&](int first, int end) { ForEachVerticalChange(bitmap, first, end, [&](int x, int) { ++next[x + 1]; }); });
    // Each count was kept one place behind its line, so the sums are the starts: counts of 2, 0
    // and 4 give 0, 2, 2 and 6, the last being the total.
    std::partial_sum(rows.starts.begin(), rows.starts.end(), rows.starts.begin());
    std::partial_sum(next.begin(), next.end(), next.begin());
    // The copy keeps the starts, while next moves on as the write position of each column in the
    // second pass.
    columns.starts = next;
    for (RunLines* lines : {&rows, &columns}) {
        lines->boundaries.resize(lines->starts.back());
        lines->blocks.resize(std::size_t(lines->Count()) * lines->BlocksOfLine());
    }

    ShareRanges(
        bitmap.height,
        [&](int top, int bottom) {
            // The boundaries of the rows are found in the order in which they are stored, so one
            // pointer serves the whole part.
            std::int16_t* change = rows.boundaries.data() + rows.starts[top];
            for (int y = top; y < bottom; ++y)
                ForEachChangedWord(bitmap, y, [&](std::uint32_t changes, int x) {
                    ForEachBit(changes, x, [&](int column) { *change++ = std::int16_t(column); });
                });
            rows.FillBlocks(top, bottom);
        },
        words,
        [&](int first, int end) {
            ForEachVerticalChange(bitmap, first, end,
                                  [&](int x, int y) { columns.boundaries[next[x]++] = std::int16_t(y); });
            // The part has finished all its columns here, so their blocks can be filled. The last
            // word may reach beyond the page: at a width of 40, two words span 64 columns.
            columns.FillBlocks(first * WordBits, std::min(end * WordBits, bitmap.width));
        });
    return true;
}

void CRunLengthImage::Clear()
{
    rows = {};
    columns = {};
}

bool CRunLengthImage::RowRunList(const std::vector<Interval>& ranges, int y, RunKind kind, std::vector<Interval>& runs,
                                 int capacity) const
{
    // x is carried from range to range, so that a run is appended once even if it meets two.
    // Ranges 0 to 5 and 8 to 12 with black from 3 to 9 give one entry, 3 to 9.
    int x = 0;
    for (const Interval& range : ranges)
        for (x = std::max(x, range.first); x <= range.last;) {
            const Run run = RowRunAt(x, y);
            if (run.Length() == 0)
                return true;
            if (run.black == (kind == RunKind::Black)) {
                // The capacity includes what the list held before the call, and the runs found so
                // far stay in it.
                if (int(runs.size()) >= capacity)
                    return false;
                runs.push_back({run.start, run.end - 1});
            }
            x = run.end;
        }
    return true;
}

void CRunLengthImage::ColumnRunList(const std::vector<Interval>& ranges, int x, RunKind kind,
                                    std::vector<Interval>& runs, const XYWHRect& clip, bool widen) const
{
    const int top = clip.IsEmpty() ? 0 : std::max(clip.y, 0);
    const int last = (clip.IsEmpty() ? Height() : clip.Bottom()) - 1;
    int y = top;
    for (const Interval& range : ranges)
        for (y = std::max(y, range.first - widen); y <= std::min(range.last + widen, last);) {
            const Run run = ColumnRunAt(x, y);
            if (run.Length() == 0)
                return;
            if (run.black == (kind == RunKind::Black))
                runs.push_back({std::max(run.start, top), std::min(run.end - 1, last)});
            y = run.end;
        }
}

ProfileStats CRunLengthImage::RowProfile(const Rect16& rect) const
{
    return IsOnPage(rect) ? Measure(rows, rect.top, rect.Height(), rect.left, rect.right, nullptr) : ProfileStats();
}

ProfileStats CRunLengthImage::ColumnProfile(const Rect16& rect) const
{
    return IsOnPage(rect) ? Measure(columns, rect.left, rect.Width(), rect.top, rect.bottom, nullptr) : ProfileStats();
}

const Profile& CRunLengthImage::RowProfile(const Rect16& rect, Profile& buffer) const
{
    // The buffer gets its zeros even when the rectangle is not wholly on the page.
    int* counts = Emptied(buffer, rect.Height());
    if (IsOnPage(rect))
        static_cast<ProfileStats&>(buffer) = Measure(rows, rect.top, rect.Height(), rect.left, rect.right, counts);
    return buffer;
}

const Profile& CRunLengthImage::ColumnProfile(const Rect16& rect, Profile& buffer) const
{
    int* counts = Emptied(buffer, rect.Width());
    if (IsOnPage(rect))
        static_cast<ProfileStats&>(buffer) = Measure(columns, rect.left, rect.Width(), rect.top, rect.bottom, counts);
    return buffer;
}

Profile CRunLengthImage::Rows(const Rect16& rect) const
{
    Profile profile;
    int* counts = Emptied(profile, rect.Height());
    // Measure gets the size of the profile, not the height, because Emptied may have limited it.
    if (!rect.IsEmpty())
        static_cast<ProfileStats&>(profile) = Measure(rows, rect.top, profile.Size(), rect.left, rect.right, counts);
    return profile;
}

Profile CRunLengthImage::Columns(const Rect16& rect) const
{
    Profile profile;
    int* counts = Emptied(profile, rect.Width());
    if (!rect.IsEmpty())
        static_cast<ProfileStats&>(profile) =
            Measure(columns, rect.left, profile.Size(), rect.top, rect.bottom, counts);
    return profile;
}

Run CRunLengthImage::BlackRunFrom(int x, int y) const
{
    const Run run = RowRunAt(std::max(x, 0), y);
    // A white run ends where a black one starts or at the width, where the lookup gives an empty
    // run.
    return run.black ? run : RowRunAt(run.end, y);
}

Run CRunLengthImage::BlackRunUpTo(int x, int y) const
{
    const Run run = RowRunAt(std::min(x, Width() - 1), y);
    // A white run from 0 leads to position -1, which also gives an empty run.
    return run.black ? run : RowRunAt(run.start - 1, y);
}

int CRunLengthImage::BlackCount(const Rect16& rect) const
{
    // The shorter side needs fewer lookups: a box 10 wide and 1000 high takes 10 columns instead
    // of 1000 rows.
    return (rect.Width() < rect.Height() ? ColumnProfile(rect) : RowProfile(rect)).total;
}

int CRunLengthImage::RectRunProfile(const XYWHRect& box, Profile& buffer) const
{
    const Rect16 rect = RectFromXYWH(box);
    return (box.width < box.height ? ColumnProfile(rect, buffer) : RowProfile(rect, buffer)).total;
}

int CRunLengthImage::BandProfile(const SlantedBand& band, Profile& buffer) const
{
    Emptied(buffer, 0);
    if (band.x2 - band.x1 + 1 > LongestBand)
        return -1;
    LineRowsPerColumn({band.x1, band.y1}, {band.x2, band.y2}, buffer.counts);
    for (int i = 0; i < buffer.Size(); ++i) {
        // The counts still hold the rows of the upper edge, so each is read before its count
        // replaces it.
        const int x = band.x1 + i, y = buffer.counts[i];
        const int count =
            IsOnPage({x, y, x + 1, y + band.thickness}) ? columns.BlackCount(x, y, y + band.thickness) : 0;
        buffer.counts[i] = count;
        buffer.min = i == 0 ? count : std::min(buffer.min, count);
        buffer.max = std::max(buffer.max, count);
        buffer.total += count;
    }
    buffer.mean = RoundedMean(buffer.total, buffer.Size());
    return buffer.total;
}

bool CRunLengthImage::IsOnPage(const Rect16& rect) const
{
    return !rect.IsEmpty() && rect.left >= 0 && rect.top >= 0 && rect.right <= Width() && rect.bottom <= Height();
}

Rect16 CRunLengthImage::Clipped(const Rect16& rect) const
{
    // A rectangle beyond the right edge comes out with its sides crossed: on a page 100 wide, 120
    // to 150 becomes 120 to 100.
    return {std::max(rect.left, 0), std::max(rect.top, 0), std::clamp(rect.right, 0, Width()),
            std::clamp(rect.bottom, 0, Height())};
}

bool CRunLengthImage::ClipRect(Rect16& rect) const
{
    if (!rect.IsEmpty())
        rect = Clipped(rect);
    return !rect.IsEmpty();
}

bool CRunLengthImage::InflateAndClip(Rect16& rect, int dx, int dy) const
{
    rect.Grow(dx, dy);
    const Rect16 inflated = rect;
    ClipRect(rect);
    return rect == inflated;
}

// Bresenham's line from left to right; an end left of the start gives no rows. Steep lines visit a
// column several times and the last row stays: from (0, 0) to (1, 3) column 0 gets 0, then 1, and
// column 1 gets 2, then 3.
void LineRowsPerColumn(CPoint from, CPoint to, std::vector<int>& rows)
{
    const int dx = to.x - from.x, dy = std::abs(to.y - from.y), stepY = from.y < to.y ? 1 : -1;
    rows.resize(std::max(dx + 1, 0));
    if (rows.empty())
        return;
    CPoint point = from;
    for (int error = dx - dy;;) {
        rows[point.x - from.x] = point.y;
        if (point == to)
            return;
        // Both tests need the error from before either step, as one point may move in both
        // directions.
        const int twice = 2 * error;
        if (twice > -dy)
            error -= dy, ++point.x;
        if (twice < dx)
            error += dx, point.y += stepY;
    }
}

} // namespace vx
