/*
 * Measures the staff lines of a page by a vote over sampled columns, and does two jobs that rest
 * on the result. Of fills the metrics. MendDottedLines uses them to tell thin ink from other ink
 * and to limit the holes it closes. MeasureSkewOfLines uses them to pick line points, from whose
 * common drop it works out the skew.
 */
#include "Recognition/staves/StaffMetrics.h"

#include "ImageEditor/LineSkew.h"

#include <cmath>

namespace vx {

namespace {

constexpr int WidestSpacing = 150; // pixels: a large staff at 1200 dpi

// The first of equal values wins, so a histogram without votes gives 0, which stands for a page
// without lines.
int IndexOfLargest(const std::vector<int>& values)
{
    return int(std::max_element(values.begin(), values.end()) - values.begin());
}

} // namespace

StaffMetrics StaffMetrics::Of(const CRunLengthImage& image)
{
    // Three runs at the same distance are nearly always lines of a staff.
    constexpr int Columns = 200, NarrowestSpacing = 5;
    std::vector<int> thicknesses(WidestSpacing), spacings(WidestSpacing);
    int samples = 0, shortPieces = 0;
    for (int x = 0; x < image.Width(); x += image.Width() / Columns + 1) {
        int lastStart = 0, lastSpacing = 0;
        image.ForEachBlackRunOfColumn(x, 0, image.Height(), [&](const Run& run) {
            // Distances go from the start of one run to the start of the next; two in a row that
            // differ by at most a pixel mean three evenly spaced runs.
            const int spacing = run.start - lastStart;
            // These limits also keep both histogram indexes below WidestSpacing.
            if (std::abs(spacing - lastSpacing) <= 1 && spacing >= NarrowestSpacing && spacing < WidestSpacing &&
                run.Length() < spacing) {
                ++spacings[spacing], ++thicknesses[run.Length()];
                ++samples;
                // A line that is whole runs on sideways for more than a spacing; when over half of
                // the samples are shorter, the lines count as dotted.
                shortPieces += image.RowRunAt(x, run.Middle()).Length() < spacing;
            }
            lastStart = run.start, lastSpacing = spacing;
        });
    }
    return {IndexOfLargest(thicknesses), IndexOfLargest(spacings), 2 * shortPieces > samples};
}

CRunLengthImage MendDottedLines(const CRunLengthImage& image, const StaffMetrics& metrics)
{
    // Rows are padded to 32 bits: a width of 100 gives 16 bytes. Every bit starts as 1, which is
    // paper, and ink clears it.
    const std::ptrdiff_t stride = (image.Width() + 31) / 32 * 4;
    std::vector<std::uint8_t> bits(size_t(stride) * image.Height(), 0xFF);
    const PageBitmapInfo bitmap{image.Width(), image.Height(), stride, bits.data()};
    const auto ink = [&](int y, int left, int right) {
        // The bitmap is stored bottom row first, so row 0 of the page comes last.
        std::uint8_t* row = bits.data() + (image.Height() - 1 - y) * stride;
        for (int x = left; x < right; ++x)
            row[x / 8] &= ~(0x80 >> x % 8);
    };
    const auto isThinAt = [&](int x, int y) { return metrics.IsThin(image.ColumnRunAt(x, y)); };
    for (int y = 0; y < image.Height(); ++y)
        image.ForEachBlackRunOfRow(y, 0, image.Width(), [&](const Run& piece) {
            ink(y, piece.start, piece.end);
            // The next piece of a line may lie a row higher or lower.
            int next = image.Width();
            // Pieces are looked up in the unmended image, so a hole closed here cannot lead on to
            // further ones. A piece on either side of the hole has to be thin.
            for (const int row : {y - 1, y, y + 1})
                if (const Run other = image.BlackRunFrom(piece.end + 1, row);
                    other.black && other.start > piece.end &&
                    (isThinAt(piece.end - 1, y) || isThinAt(other.start, row)))
                    next = std::min(next, other.start);
            if (next < image.Width() && next - piece.end <= metrics.spacing)
                ink(y, piece.end, next);
        });
    CRunLengthImage mended;
    mended.Rebuild(bitmap);
    mended.SetScale(image.Scale());
    mended.SetWatch(image.Watch());
    return mended;
}

int MeasureSkewOfLines(const CRunLengthImage& image, const StaffMetrics& metrics)
{
    constexpr int Columns = 120;
    constexpr int LargestLevelDrop = 12; // pixels from one side of the page to the other

    std::vector<CPoint> points;
    for (int x = 0; x < image.Width(); x += image.Width() / Columns + 1)
        image.ForEachBlackRunOfColumn(x, 0, image.Height(), [&](const Run& run) {
            // The paper below the run ends where the next ink starts, so gap.end - run.start is
            // the distance between two lines.
            const Run gap = image.ColumnRunAt(x, run.end);
            if (metrics.IsThin(run) && std::abs(gap.end - run.start - metrics.spacing) <= 2)
                points.emplace_back(x, run.Middle());
        });

    const int drop = FindDropOfLines(points, {image.Width(), image.Height()}, metrics.spacing);
    // A width of 2400 with a drop of 30 gives 80 columns per pixel. Small drops count as level,
    // which also keeps 0 out of the division.
    return std::abs(drop) <= LargestLevelDrop ? 0 : int(std::lround(double(image.Width()) / drop));
}

} // namespace vx
