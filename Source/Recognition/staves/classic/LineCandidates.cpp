/*
 * Finds dark horizontal lines in a strip of columns around the middle of the page and follows them
 * outward to both ends. Find runs its steps in a fixed order on one list of candidates: bands of
 * dark rows become candidates, their ends are traced, short ones go, near ones are merged, and the
 * remaining distances give the gaps that callers read. The list stays sorted from the top down
 * throughout, and the distance steps rely on that because they compare neighbours only.
 * FindBetween uses the same scanning and tracing without touching the list.
 */
#include "Recognition/staves/classic/LineCandidates.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

constexpr size_t MostCandidates = 198; // the lines of a full table of staves, and a few beams
// One staff of five lines has only four such distances, so it takes further lines to make a
// distance frequent.
constexpr int LeastGapsOfAKind = 5;    // for a distance to be that of staff lines

/// Distances that are nearly the same, with how often they were met.
struct GapCluster
{
    int gap = 0;
    int count = 0;
};

// The first cluster within the tolerance takes the gap, not the nearest one, and its mean moves
// with each gap added. A cluster of two gaps at 20 that takes a 23 becomes 21 with a count of
// three.
void AddToClusters(std::vector<GapCluster>& clusters, int gap, int tolerance)
{
    for (GapCluster& cluster : clusters)
        if (std::abs(cluster.gap - gap) <= tolerance) {
            cluster.gap = RoundedMean(cluster.gap * cluster.count + gap, cluster.count + 1);
            ++cluster.count;
            return;
        }
    clusters.push_back({gap, 1});
}

// The sort is stable, so on a tie the cluster that was met first, higher on the page, stays in
// front.
void SortByFrequency(std::vector<GapCluster>& clusters)
{
    std::stable_sort(clusters.begin(), clusters.end(),
                     [](const GapCluster& a, const GapCluster& b) { return a.count > b.count; });
}

/// For pages whose lines are too few or too short to tell their distance.
int FallbackLineGap(int dpi)
{
    // The correction flattens the growth with resolution: 200 dpi gives 6 + 1 + 2 = 9, 300 dpi
    // gives 9 + 2 = 11, 400 dpi gives 12 + 3 - 4 = 11, and 600 dpi gives 18 + 4 - 8 = 14.
    const int correction = dpi > 512 ? (dpi >> 6) & ~7 : dpi >= 306 ? (dpi >> 6) & ~3 : dpi < 206 ? -2 : 0;
    return dpi / 32 + dpi / 128 - correction;
}

int MeanRow(const LineCandidate& line) { return (line.left.y + line.right.y + line.centreRow) / 3; }

} // namespace

Run BridgedRunAt(const CRunLengthImage& image, int x, int y)
{
    constexpr int MostPiecesJoined = 2; // on each side
    const int dpi = image.Scale().dpi;
    Run run = image.RowRunAt(x, y);
    if (!run.black) {
        // A white pixel counts as a hole in a line only when the hole is narrow and both
        // neighbours are at least twice as long. At 300 dpi the hole must be below 9 pixels, and
        // one of 4 needs 8 black pixels on either side.
        const Run before = image.RowRunAt(run.start - 1, y), behind = image.RowRunAt(run.end, y);
        if (run.Length() == 0 || run.Length() >= dpi / 32 ||
            std::min(before.Length(), behind.Length()) < 2 * run.Length())
            return {x, x, false};
        run = {before.start, behind.end, true};
    }
    if (run.Length() > dpi / 8)
        return run;
    // The limits use the run as it has grown so far, so a piece joined on the left can let a wider
    // hole be bridged on the right.
    for (int piece = 0; piece < MostPiecesJoined; ++piece) {
        const Run holeBefore = image.RowRunAt(run.start - 1, y), before = image.RowRunAt(holeBefore.start - 1, y);
        if (before.black && holeBefore.Length() < std::min(dpi / 16, 2 * run.Length()))
            run.start = before.start;
        const Run holeBehind = image.RowRunAt(run.end, y), behind = image.RowRunAt(holeBehind.end, y);
        if (behind.black && holeBehind.Length() > 0 && holeBehind.Length() < std::min(dpi / 32, 2 * run.Length()))
            run.end = behind.end;
    }
    return run;
}

// Equal columns give 0 instead of a division by zero. A drop of 5 rows over 1000 columns gives
// 5120 / 1000 = 5.
int SlopeBetween(CPoint from, CPoint to) { return to.x == from.x ? 0 : 1024 * (to.y - from.y) / (to.x - from.x); }

LineCandidates::LineCandidates(const CRunLengthImage& image, int leastGap)
    : image(image), dpi(image.Scale().dpi), unit(image.Scale().unit), sixth(image.Scale().sixth),
      leastGap(std::max(leastGap, unit)), strip{image.Width() / 2 - 2 * sixth, image.Width() / 2 + 2 * sixth}
{}

bool LineCandidates::Find()
{
    FindLineCandidates();
    TraceCandidateEnds();
    KeepLongCandidates(MeanLength() / 8);
    MergeCandidates();
    // TraceEnd allows a limited number of row changes per call, so calling it again from the new
    // ends can follow a slanted line farther out.
    TraceCandidateEnds();
    TraceCandidateEnds();
    const int mean = MeanLength();
    // The longer the lines are on average, the stricter the limit. On a page 2400 wide, a mean of
    // 1000 drops lines up to 200, a mean of 1500 those up to 500, and a mean of 2000 those up to
    // 1000.
    KeepLongCandidates(mean / (mean < image.Width() / 2 ? 5 : mean < 2 * image.Width() / 3 ? 3 : 2));
    LineGapStatistics();
    // A single line has no neighbour, so LineGapStatistics has dropped it and the result is false.
    return !lines.empty() && lines.size() <= MostCandidates;
}

// Dark rows

void LineCandidates::FindLineCandidates()
{
    // At the top and the bottom of a scan, such rows are the shadow of the paper's edge.
    const auto isEdge = [&](int y) {
        return (y < sixth + 2 * unit || y >= image.Height() - 2 * unit - sixth) &&
               BlackInRow(y, 0, image.Width()) > 3 * image.Width() / 4;
    };
    // ScanBand returns a row behind the one it was given even when it finds nothing, so the loop
    // cannot stand still.
    for (int y = 4 * unit; y < image.Height() - unit;) {
        const Band band = isEdge(y) ? Band{std::nullopt, y + 1} : ScanBand(y);
        if (band.line)
            lines.push_back(*band.line);
        y = band.endRow;
    }
}

// The edge test, the merging and the length limits of Find do not apply here, and the ends are
// traced only once.
std::optional<LineCandidate> LineCandidates::FindBetween(int top, int bottom) const
{
    for (int y = std::max(top, 0); y < std::min(bottom, image.Height()); ++y)
        if (Band band = ScanBand(y); band.line) {
            band.line->left = TraceEnd(band.line->left, -1);
            band.line->right = TraceEnd(band.line->right, +1);
            return band.line;
        }
    return std::nullopt;
}

/// A row belongs to a band when half of the strip is black. Where a line has a hole in the strip, the black beside
/// the strip counts too.
LineCandidates::Band LineCandidates::ScanBand(int firstRow) const
{
    const int half = strip.Length() / 2;
    LineCandidate line;
    int most = 0, y = firstRow;
    bool looksBeside = false;
    // The height of a band is limited, so a thick line yields several candidates, which
    // MergeCandidates brings together later.
    for (; y < firstRow + std::max(sixth / 8, 1); ++y) {
        const int inside = BlackInRow(y, strip.first, strip.end);
        const int all = BlackInRow(y, std::max(strip.first - half, 0), std::min(strip.end + half, image.Width()));
        // Once set, this holds for the rest of the band. With a strip of 200 columns, a row with
        // 80 black pixels inside and 180 in the doubled width passes the limit of 100, and counts
        // as 180 / 2 = 90.
        looksBeside = looksBeside || (inside <= half && all > 2 * inside);
        if ((looksBeside ? all : inside) <= half)
            break;
        if (const int black = inside > half ? inside : all / 2; black > most) {
            most = black;
            line.bestRow = y;
        }
    }
    if (y == firstRow)
        return {std::nullopt, y + 1};

    // Only the number of black pixels is known, so they are placed in the middle: 90 of 200 leave
    // a margin of 55 on each side. Widen then replaces the ends where a run reaches farther.
    const int margin = (strip.Length() - most) / 2;
    line.span = {strip.first + margin, strip.end - margin};
    line.left = {line.span.first, line.bestRow};
    line.right = {line.span.end, line.bestRow};
    line.centreRow = line.bestRow;
    Widen(line, firstRow, std::min(y, line.bestRow + unit + 1));
    // The product is positive when the best row lies between the rows of the two ends, as on a
    // slanted line. With ends in rows 100 and 106 and the best row 102, it is 4 * 2 = 8, and for a
    // unit up to 8 the centre becomes 103.
    if ((line.right.y - line.centreRow) * (line.bestRow - line.left.y) >= unit)
        line.centreRow = (line.left.y + line.right.y) / 2;
    return {line, y};
}

/// To the ends of the long runs that leave the strip.
void LineCandidates::Widen(LineCandidate& line, int firstRow, int endRow) const
{
    for (int y = firstRow; y < endRow; ++y)
        for (const auto& [edge, direction] : {std::pair(strip.first, -1), {strip.end, +1}})
            for (const int distance : {unit, sixth / 2, sixth}) {
                // The nearest probe that meets a long run settles this side of the row; the
                // farther ones serve when it falls into a gap.
                const Run run = BridgedRunAt(image, edge + direction * distance, y);
                if (run.Length() < strip.Length() / 2)
                    continue;
                if (run.start < line.left.x)
                    line.left = {run.start, y};
                if (run.end > line.right.x)
                    line.right = {run.end, y};
                break;
            }
}

// Their lengths

void LineCandidates::TraceCandidateEnds()
{
    for (LineCandidate& line : lines) {
        line.left = TraceEnd(line.left, -1);
        line.right = TraceEnd(line.right, +1);
    }
}

CPoint LineCandidates::TraceEnd(CPoint end, int direction) const
{
    // Steps along the same row are not limited, but after more than unit changes of row the trace
    // stops, so it cannot wander off along a steep stroke.
    for (int rowChanges = 0; rowChanges <= unit;) {
        CPoint farthest = end;
        for (const int distance : {sixth / 2, sixth}) {
            // The end's own row is tried first and only a run that reaches farther replaces it, so
            // on a tie the trace stays in its row.
            for (const int y : {end.y, end.y - 1, end.y + 1}) {
                const Run run = BridgedRunAt(image, end.x + direction * distance, y);
                const int x = direction < 0 ? run.start : run.end;
                if (run.Length() > sixth / 2 && (x - farthest.x) * direction > 0)
                    farthest = {x, y};
            }
            if (farthest != end)
                break;
        }
        if (farthest == end)
            break;
        rowChanges += farthest.y != end.y;
        end = farthest;
    }
    return end;
}

int LineCandidates::MeanLength() const
{
    int64_t sum = 0;
    for (const LineCandidate& line : lines)
        sum += line.Length();
    // The extra one in the divisor keeps an empty list from dividing by zero and makes the mean
    // slightly low: three lines of 1000 give 750.
    return int(sum / int64_t(lines.size() + 1));
}

void LineCandidates::KeepLongCandidates(int least)
{
    const auto isShort = [=](const LineCandidate& line) { return line.Length() <= least; };
    lines.erase(std::remove_if(lines.begin(), lines.end(), isShort), lines.end());
}

// Their distances

/// Three quarters of the most frequent distance between long lines; 0 when there are no such lines.
int LineCandidates::EstimateLineGap() const
{
    std::vector<GapCluster> clusters;
    for (size_t i = 1; i < lines.size(); ++i) {
        const LineCandidate &upper = lines[i - 1], &lower = lines[i];
        const int gap = (lower.left.y + lower.right.y) / 2 - (upper.left.y + upper.right.y) / 2;
        if (std::min(upper.Length(), lower.Length()) > image.Width() / 4 && gap > leastGap && gap < dpi / 8)
            AddToClusters(clusters, gap, (unit + 1) / 2);
    }
    SortByFrequency(clusters);
    // Three quarters, rounded: a gap of 20 gives 20 - 22 / 4 = 15.
    return clusters.empty() ? 0 : clusters.front().gap - (clusters.front().gap + 2) / 4;
}

/// A thick or slanted line, and a beam that lies on a line, have given several candidates. The longest stays.
void LineCandidates::MergeCandidates()
{
    const int estimate = EstimateLineGap();
    smallestGap = estimate > 0 ? estimate : FallbackLineGap(dpi);
    const int apart = estimate > 0 ? estimate - unit : smallestGap;
    std::vector<LineCandidate> merged;
    for (const LineCandidate& line : lines) {
        // The distance is taken from the candidate kept last. When a longer one replaces it, the
        // following lines are measured from the new row.
        if (merged.empty() || line.bestRow - merged.back().bestRow >= apart)
            merged.push_back(line);
        else if (line.Length() > merged.back().Length())
            merged.back() = line;
    }
    lines = std::move(merged);
}

void LineCandidates::LineGapStatistics()
{
    std::vector<GapCluster> clusters;
    for (size_t i = 1; i < lines.size(); ++i)
        if (const int gap = MeanRow(lines[i]) - MeanRow(lines[i - 1]); gap > leastGap && gap < sixth)
            AddToClusters(clusters, gap, std::max(3, unit) - 1);
    SortByFrequency(clusters);
    const auto isFrequent = [&](size_t rank) {
        return rank < clusters.size() && clusters[rank].count >= LeastGapsOfAKind;
    };
    frequentGap = isFrequent(0) ? clusters[0].gap : 0;
    if (isFrequent(1)) // a page with staves of two sizes
        smallestGap = std::min({smallestGap, clusters[0].gap, clusters[1].gap});

    // At 300 dpi, with a frequent gap up to 37, this is 37 + 18 = 55 rows. A line with no
    // neighbour that near, above or below, is dropped.
    const int farthest = std::max(frequentGap, dpi / 8) + dpi / 16;
    // The neighbours are looked up in the old list, so dropping one line does not change the
    // verdict on the next.
    std::vector<LineCandidate> accompanied;
    for (size_t i = 0; i < lines.size(); ++i)
        if ((i > 0 && lines[i].centreRow - lines[i - 1].centreRow <= farthest) ||
            (i + 1 < lines.size() && lines[i + 1].centreRow - lines[i].centreRow <= farthest))
            accompanied.push_back(lines[i]);
    lines = std::move(accompanied);
}

} // namespace vx
