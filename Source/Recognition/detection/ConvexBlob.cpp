/*
 * Searches part of a run-length image for one compact, filled spot by trying seed points until one
 * passes. Seeds come from the middle row of each band of rows with enough ink. Each gets its own
 * test, which follows the ink up and down, records the columns of every row, checks size and
 * balance, then weighs outward steps of the outline against inward ones. These stages build on
 * each other's stored results, so their order matters.
 */
#include "Recognition/detection/ConvexBlob.h"

#include <climits>

namespace vx {

namespace {

// Of the length of the outline
constexpr double MostConcavity = 0.3, LeastConvexity = 0.16, LeastConvexLead = 0.05;

/// The steps of an outline that make it round, and the size of those that make it hollow.
struct Roundness
{
    int convexity = 0;
    int concavity = 0;

    void Step(int outward)
    {
        // A step of 3 outward adds 1 here, while a step of 3 inward adds 3 below, so one long jump
        // cannot make up for a deep notch.
        convexity += outward > 0;
        concavity += std::max(0, -outward);
    }
};

/// The blob that a column crosses at a row.
class BlobTest
{
public:
    BlobTest(const CRunLengthImage& image, const Rect16& box, const BlobLimits& limits, CPoint seed)
        : image(image), box(box), limits(limits), seed(seed)
    {}

    // Call it once per object: extents and step counts accumulate and are not reset.
    std::optional<Rect16> Run()
    {
        if (!FindRows() || !MeasureRows() || !HasSizeAndShape())
            return std::nullopt;
        MeasureColumns();
        // With 10 inner columns and 10 rows the outline is 40: concavity may reach 12, convexity
        // must be at least 7 and lead by 2. The inner columns keep a spur one row high from
        // lengthening it.
        const double outline = 2.0 * (inner.last - inner.first + 1 + Height());
        const bool isRound = roundness.concavity <= MostConcavity * outline &&
                             roundness.convexity >= LeastConvexity * outline &&
                             roundness.convexity - roundness.concavity >= LeastConvexLead * outline;
        // Without a single inward step the blob passes whatever its convexity, as a filled
        // rectangle does.
        if (roundness.concavity > 0 && !isRound)
            return std::nullopt;
        // May reach past the searched box, since neither the trace nor the runs are cut at its
        // edges.
        return Rect16(outer.first, top, outer.last + 1, bottom + 1);
    }

private:
    int Height() const { return bottom - top + 1; }

    /// The last row in a direction that hangs on the seed.
    int Trace(int direction) const
    {
        const int limit = direction < 0 ? box.top - box.Height() : box.bottom + box.Height();
        Interval span{seed.x, seed.x};
        int y = seed.y;
        for (bool goesOn = true; goesOn && y != limit;) {
            goesOn = false;
            image.ForEachBlackRunOfRow(y + direction, span.first, span.last + 1, [&](const vx::Run& run) {
                // Only the first run that is long enough counts. With a least of 8, a run of 5
                // pixels keeps the trace going, but the span moves only to runs from 8 up to the
                // most, so a crossing line does not widen it.
                if (goesOn || run.Length() <= std::max(2, limits.least / 2))
                    return;
                goesOn = true;
                if (run.Length() >= limits.least && run.Length() <= limits.most)
                    span = {run.start, run.end - 1};
            });
            y += goesOn ? direction : 0;
        }
        return y;
    }

    /// Without the rows at its ends that lie beside the seed's column, or are a line.
    bool FindRows()
    {
        const int tracedTop = Trace(-1), tracedBottom = Trace(+1);
        const auto trimmed = [&](int y, int direction, bool& wasBeside) {
            wasBeside = !image.IsBlack(seed.x, y);
            while (y != seed.y && !image.IsBlack(seed.x, y))
                y += direction;
            while (y != seed.y && image.RowRunAt(seed.x, y).Length() > limits.most)
                y += direction;
            return y;
        };
        bool leansAtTop = false, leansAtBottom = false;
        top = trimmed(tracedTop, +1, leansAtTop);
        bottom = trimmed(tracedBottom, -1, leansAtBottom);
        // Measured on the trimmed height: at 12 rows the limit is 15, so an end that drifted off
        // the seed's column and lies 16 rows from the opposite end rejects the blob.
        const int most = Height() + Height() / 4;
        return Height() >= limits.least && Height() <= limits.most && !(leansAtTop && bottom - tracedTop > most) &&
               !(leansAtBottom && tracedBottom - top > most);
    }

    bool MeasureRows()
    {
        rows.clear();
        int tooWide = 0;
        for (int y = top; y <= bottom; ++y) {
            const vx::Run run = image.RowRunAt(seed.x, y);
            // White in the seed's column between the ends means that the blob is not solid.
            if (!run.black)
                return false;
            const Interval before = rows.empty() ? Interval{seed.x, seed.x} : rows.back();
            const bool isLine = run.Length() - 1 > limits.most;
            tooWide += isLine;
            // A line repeats the columns of the row before, so it adds no steps to the outline.
            rows.push_back(isLine ? before : Interval{run.start, run.end - 1});
            // The upper half should widen and the lower half narrow. Below the middle, going from
            // columns 10-20 to 11-19 gives +1 on both sides.
            const int growth = y <= top + Height() / 2 ? 1 : -1;
            roundness.Step(growth * (before.first - rows.back().first));
            roundness.Step(growth * (rows.back().last - before.last));
        }
        for (const Interval& row : rows) {
            // Must precede the update of outer, whose old value makes this the second-best extent:
            // left edges 5, 3, 4 end with outer 3 and inner 4.
            inner = {std::min(inner.first, std::max(outer.first, row.first)),
                     std::max(inner.last, std::min(outer.last, row.last))};
            outer = {std::min(outer.first, row.first), std::max(outer.last, row.last)};
        }
        // A single row would leave inner at its starting extremes, which later arithmetic cannot
        // use.
        return 2 * tooWide < Height() && rows.size() > 1;
    }

    bool HasSizeAndShape() const
    {
        const int width = outer.last - outer.first + 1, core = outer.last - inner.first + 1;
        if ((width > Height() && core >= 2 * Height()) || (width < Height() && Height() >= 2 * core))
            return false;
        const Interval waist = rows[rows.size() / 2];
        const int right = waist.last - Centre(), left = Centre() - waist.first;
        // With 4 columns left of the centre and 8 right of it, the waist just passes, and the
        // whole blob may be up to 18 wide.
        const bool isBalanced =
            2 * std::min(left, right) >= std::max(left, right) && width <= left + right + (left + right + 1) / 2;
        return isBalanced && width >= limits.least && width <= limits.most &&
               (limits.rightMargin <= 0 || outer.last < box.right - limits.rightMargin);
    }

    int Centre() const { return outer.first + (outer.last - outer.first) / 2; }

    /// Away from the middle, a round blob gets lower at its top and higher at its bottom.
    void MeasureColumns()
    {
        for (const int direction : {-1, +1}) {
            Interval before{0, int(rows.size()) - 1};
            // Within the inner columns at least two rows reach x on this side, so both searches
            // below find one.
            for (int x = Centre(); x >= inner.first && x <= inner.last; x += direction) {
                const auto reaches = [&](const Interval& row) {
                    return direction < 0 ? row.first <= x : row.last >= x;
                };
                const Interval covered{int(std::find_if(rows.begin(), rows.end(), reaches) - rows.begin()),
                                       int(rows.rend() - std::find_if(rows.rbegin(), rows.rend(), reaches)) - 1};
                roundness.Step(covered.first - before.first);
                roundness.Step(before.last - covered.last);
                before = covered;
            }
        }
    }

    const CRunLengthImage& image;
    const Rect16 box;
    const BlobLimits limits;
    const CPoint seed;
    int top = 0, bottom = 0;                                   // both belong to it
    Interval outer{INT_MAX, INT_MIN}, inner{INT_MAX, INT_MIN}; // the columns that one row reaches, and that two do
    Roundness roundness;
    // Shared by all tests on a thread, so two of them must not be interleaved.
    static inline thread_local std::vector<Interval> rows; // kept, so that no search allocates
};

} // namespace

std::optional<Rect16> FindConvexBlob(const CRunLengthImage& image, const Rect16& searched, const BlobLimits& limits)
{
    const Rect16 box = image.Clipped(searched);
    // With 0, the scan along the row would start one column left of the box.
    const int least = std::max(1, limits.least);
    thread_local Profile rows;
    image.RowProfile(box, rows);
    for (int first = 0; first < rows.Size(); ++first) {
        const Span band = rows.Widened({first, first}, least);
        first = band.end;
        if (band.Length() < least)
            continue;
        // Only this row supplies seeds, so a blob that does not cross the middle of its band is
        // missed.
        const int y = box.top + band.first + band.Length() / 2;
        for (int x = box.left + least - 1; x < box.right - least;) {
            const Run run = image.RowRunAt(x, y);
            x = run.end;
            if (!run.black)
                continue;
            // The run may stick out of the box; cutting it first keeps the seed inside, on black.
            const int centre = (std::max(run.start, box.left) + std::min(run.end, box.right)) / 2;
            if (const std::optional<Rect16> blob = BlobTest(image, box, limits, {centre, y}).Run())
                return blob;
        }
    }
    return std::nullopt;
}

} // namespace vx
