// The first half of the staff detector. Needs the run-length image; leaves every long thin line of the page.

#include "Recognition/staves/StaffDetector.h"

#include "Framework/Threads/SharedWork.h"

#include <cmath>
#include <tuple>

namespace vx {

namespace {

constexpr int StripCount = 16;      // narrow enough for a line that is bent or askew to look level
constexpr int WidestBridgedGap = 4; // pixels of a broken line
constexpr int LeastLinePart = 10;   // a line is at least this part of the page's width,
constexpr int ShortestLine = 9;     // or so many spacings, if its whole staff is as short
// Of a line with the name before it; less leaves the staff whole.
constexpr int ShortestNamePart = 20, LongestNamePart = 3;
constexpr int WidestNumber = 3; // spacings; the line of a tablature stops for one of two digits

/// From the first to the last index whose count passes; both 0 when none does.
template <class Test>
Interval Extent(const Profile& profile, Test passes)
{
    const auto first = std::find_if(profile.counts.begin(), profile.counts.end(), passes);
    if (first == profile.counts.end())
        return {};
    const auto last = std::find_if(profile.counts.rbegin(), profile.counts.rend(), passes);
    return {int(first - profile.counts.begin()), int(profile.counts.rend() - last) - 1};
}

/// The stretches that hold ink, small gaps included.
std::vector<Span> InkedStretches(const Profile& columns)
{
    std::vector<Span> stretches;
    for (const Span& stretch : columns.StretchesAtLeast(1)) {
        if (!stretches.empty() && stretch.first - stretches.back().end <= WidestBridgedGap)
            stretches.back().end = stretch.end;
        else
            stretches.push_back(stretch);
    }
    return stretches;
}

/// Whether the ink gets much thicker or thinner from one column to another: there a line meets a symbol.
bool IsStep(int a, int b) { return std::abs(a - b) > 2 && (2 * a <= b || 2 * b <= a); }

void SortByLeft(std::vector<CRect>& rects)
{
    std::stable_sort(rects.begin(), rects.end(), [](const CRect& a, const CRect& b) { return a.left < b.left; });
}

/// Strips overlap, so one piece of line may have been found twice.
void MergeDuplicates(std::vector<CRect>& segments)
{
    std::sort(segments.begin(), segments.end(), [](const CRect& a, const CRect& b) {
        return std::tie(a.top, a.bottom, a.left, a.right) < std::tie(b.top, b.bottom, b.left, b.right);
    });
    std::vector<CRect> merged;
    for (const CRect& segment : segments) {
        CRect* last = merged.empty() ? nullptr : &merged.back();
        if (last && last->top == segment.top && last->bottom == segment.bottom && segment.left <= last->right)
            last->right = std::max(last->right, segment.right);
        else
            merged.push_back(segment);
    }
    segments = std::move(merged);
}

double MeanThickness(const std::vector<CRect>& segments)
{
    double area = 0, length = 0;
    for (const CRect& segment : segments)
        area += segment.Height() * segment.Width(), length += segment.Width();
    return length > 0 ? area / length : 0;
}

/// A beam may hide a line: one of its slices will fit on.
void SliceThickSegments(std::vector<CRect>& segments, double meanThickness)
{
    for (size_t i = 0, count = segments.size(); i < count; ++i) {
        const CRect whole = segments[i];
        const int slices = whole.Height() / (2 * int(std::ceil(meanThickness)));
        if (whole.Height() <= 4 * meanThickness || slices < 2)
            continue;
        const auto cut = [&](int slice) { return whole.top + whole.Height() * slice / slices; };
        segments[i].bottom = cut(1);
        for (int slice = 1; slice < slices; ++slice)
            segments.emplace_back(whole.left, cut(slice), whole.right, cut(slice + 1));
    }
}

/// How well a segment continues one of a line; less is better.
struct Fit
{
    double distance = HUGE_VAL;
    int thicknessDifference = 0;
    int line = -1;

    bool operator<(const Fit& other) const
    {
        return std::tie(distance, thicknessDifference, line) <
               std::tie(other.distance, other.thicknessDifference, other.line);
    }
};

/// How far from the end of a segment its line may go on at the same height.
int ReachOf(int thickness, int spacing) { return std::max(20 * std::max(thickness, 2), WidestNumber * spacing); }

Fit FitOf(const CRect& segment, const CRect& earlier, int spacing, int line)
{
    if (segment.top - earlier.bottom >= 2 || earlier.top - segment.bottom >= 2)
        return {};
    const int topStep = std::abs(segment.top - earlier.top), bottomStep = std::abs(segment.bottom - earlier.bottom);
    const int thinner = std::min(segment.Height(), earlier.Height());
    const int reach = topStep < 2 && bottomStep < 2 ? ReachOf(thinner, spacing) : 8 * std::max(thinner, 2);
    if (segment.left - earlier.right >= reach)
        return {};
    const int across = std::min(std::abs(earlier.top - segment.bottom), std::abs(earlier.bottom - segment.top));
    const double middleStep = std::abs(earlier.top + earlier.bottom - segment.top - segment.bottom) / 2.0;
    const double distance = (middleStep + std::min({topStep, bottomStep, 2 * across})) / 2;
    return distance <= thinner + 1 ? Fit{distance, std::abs(earlier.Height() - segment.Height()), line} : Fit();
}

/// The segments from left to right without those that lie within the columns of another.
std::vector<CRect> PruneSegments(std::vector<CRect> segments)
{
    std::stable_sort(segments.begin(), segments.end(), [](const CRect& a, const CRect& b) {
        return std::tuple(a.left, -a.right, a.Height()) < std::tuple(b.left, -b.right, b.Height());
    });
    std::vector<CRect> kept;
    for (const CRect& segment : segments)
        if (!segment.IsEmpty() && (kept.empty() || segment.right > kept.back().right))
            kept.push_back(segment);
    return kept;
}

} // namespace

void DetectedLine::UpdateBounds()
{
    bounds.Clear();
    int sum = 0;
    for (const CRect& segment : segments) {
        bounds.UnionWith(segment);
        sum += segment.top + segment.bottom;
    }
    centre = segments.empty() ? 0 : sum / (2 * int(segments.size()));
}

void DetectedLine::CutBefore(int x)
{
    const auto isBefore = [&](const CRect& segment) { return segment.left < x; };
    segments.erase(std::remove_if(segments.begin(), segments.end(), isBefore), segments.end());
    UpdateBounds();
}

void DetectedLine::ChainSegments()
{
    std::vector<CRect> pruned = PruneSegments(std::move(segments));
    segments.clear();
    for (size_t i = 0; i < pruned.size(); ++i) {
        CRect& piece = pruned[i];
        if (i + 1 == pruned.size()) {
            segments.push_back(piece);
            break;
        }
        // Both reach across a gap between them; the junction, inside out there, takes the doubled columns back.
        CRect& next = pruned[i + 1];
        const CRect junction(next.left, (piece.top + next.top) / 2, piece.right, (piece.bottom + next.bottom) / 2);
        std::swap(piece.right, next.left);
        segments.push_back(piece);
        segments.push_back(junction);
    }
    UpdateBounds();
}

int DetectedLine::RowAt(int x) const
{
    CPoint knot(segments.front().left, segments.front().Center().y);
    if (x <= knot.x)
        return knot.y;
    for (size_t i = 1; i <= segments.size(); ++i) {
        const CRect& before = segments[i - 1];
        CPoint next(before.right, before.Center().y);
        if (i < segments.size()) {
            const CRect& after = segments[i];
            next = {(before.right + after.left) / 2, (before.top + before.bottom + after.top + after.bottom) / 4};
        }
        if (x <= next.x)
            return knot.y + (next.y - knot.y) * (x - knot.x) / (next.x - knot.x);
        knot = next;
    }
    return knot.y;
}

CRect CStaffDetector::Clamped(const CRect& rect) const
{
    return {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, image.Width() - 1),
            std::min(rect.bottom, image.Height() - 1)};
}

/// The page without the scanner's black edges and without its white margins.
CRect CStaffDetector::FindContentRect() const
{
    Profile rows, columns;
    const CRect page(0, 0, image.Width() - 1, image.Height() - 1);
    const Interval paperRows = Extent(image.RowProfile(page, rows), [&](int ink) { return ink < image.Width() / 2; });
    const Interval paperColumns =
        Extent(image.ColumnProfile(page, columns), [&](int ink) { return ink < image.Height() / 2; });
    const CRect paper(paperColumns.first, paperRows.first, paperColumns.last, paperRows.last);

    const auto moreThanSpecks = [](int length) { return [=](int ink) { return ink > std::max(3, length / 500); }; };
    const Interval inkRows = Extent(image.RowProfile(paper, rows), moreThanSpecks(paper.Height()));
    const Interval inkColumns = Extent(image.ColumnProfile(paper, columns), moreThanSpecks(paper.Width()));
    return CRect(inkColumns.first, inkRows.first, inkColumns.last + 1, inkRows.last + 1).Moved(paper.TopLeft());
}

void CStaffDetector::FindSegments()
{
    const int overlap = content.Width() / StripCount / 4;
    for (const std::vector<CRect>& found : ShareResults(StripCount, [&](int k) {
             CStaffDetector own(image, metrics);
             own.FindSegmentsInStrip(
                 {content.left + k * content.Width() / StripCount - (k > 0 ? overlap : 0), content.top,
                  content.left + (k + 1) * content.Width() / StripCount - 1 + (k + 1 < StripCount ? overlap : 0),
                  content.bottom});
             return std::move(own.segments);
         }))
        segments.insert(segments.end(), found.begin(), found.end());
}

void CStaffDetector::FindSegmentsInStrip(const CRect& strip)
{
    const Profile rows = image.Rows(strip);
    const int threshold = rows.min + std::max(5, (rows.mean - rows.min) / 4);
    for (const Span& inked : rows.StretchesAtLeast(threshold + 1))
        FindSegmentsInBand(
            Clamped({strip.left - 2, strip.top + inked.first - 2, strip.right + 2, strip.top + inked.end + 2}));
}

void CStaffDetector::FindSegmentsInBand(const CRect& band)
{
    for (const Span& inked : InkedStretches(image.ColumnProfile(band, runColumns)))
        SplitCandidate({band.left + inked.first, band.top, band.left + inked.end, band.bottom});
}

void CStaffDetector::SplitCandidate(const CRect& candidate)
{
    image.RowProfile(candidate, candidateRows);
    for (const Span& dark : candidateRows.StretchesAtLeast((candidateRows.max + 2 * candidateRows.mean) / 3)) {
        const CRect run(candidate.left, candidate.top + dark.first, candidate.right, candidate.top + dark.end);
        if (run.Height() < run.Width() && IsThinRun(run))
            CutIntoPieces(run);
    }
}

/// Whether dark rows have some paper above and below them.
bool CStaffDetector::IsThinRun(const CRect& run)
{
    CRect around = run;
    around.Grow(0, 2 * run.Height() + 5);
    const int heavyColumns = image.ColumnProfile(Clamped(around), runColumns).CountAtLeast(3 * run.Height() + 1);
    return heavyColumns < std::min(9 * run.Width() / 10, run.Width() - 1);
}

/// Makes a segment of each stretch of dark rows in which the ink keeps its thickness.
void CStaffDetector::CutIntoPieces(const CRect& run)
{
    const Profile& ink = image.ColumnProfile(Clamped({run.left, run.top - 3, run.right, run.bottom + 3}), runColumns);
    const auto endsAt = [&](int start, int x) {
        return ink[x] == 0 || (x > start + 2 && IsStep(ink[x], ink[x - 2])) ||
               (x > start + 1 && IsStep(ink[x], ink[x - 1])) || (x - start > 5 && 2 * ink[x] < run.Height());
    };
    for (int start = 0, end = 1; start < ink.Size(); start = end++) {
        if (ink[start] == 0)
            continue;
        while (!endsAt(start, end))
            ++end;
        const CRect piece(run.left + start, run.top, run.left + end, run.bottom);
        if (image.RowProfile(piece, pieceRows).max == 0)
            continue;
        const Interval inked = Extent(pieceRows, [](int count) { return count > 0; });
        segments.emplace_back(piece.left, piece.top + inked.first, piece.right, piece.top + inked.last + 1);
    }
}

void CStaffDetector::BuildLines()
{
    MergeDuplicates(segments);
    const double meanThickness = MeanThickness(segments);
    SliceThickSegments(segments, meanThickness);
    SortByLeft(segments);
    GroupSegments(meanThickness);

    for (DetectedLine& line : lines)
        line.UpdateBounds();
    DropShortLines();
    CutOffNames();
    for (DetectedLine& line : lines)
        line.ChainSegments();
    std::stable_sort(lines.begin(), lines.end(), [](const auto& a, const auto& b) { return a.centre < b.centre; });
}

/// The last bar of a song may be a staff with a single note. What else is as short has no such company.
void CStaffDetector::DropShortLines()
{
    const int s = metrics.spacing;
    const auto dropIf = [&](auto isWrong) {
        std::vector<DetectedLine> kept;
        std::remove_copy_if(lines.begin(), lines.end(), std::back_inserter(kept), isWrong);
        lines = std::move(kept);
    };
    const auto isShort = [&](const DetectedLine& line) { return line.bounds.Width() < image.Width() / LeastLinePart; };
    const auto isBesideLineOfStaff = [&](const DetectedLine& line, const DetectedLine& other) {
        return std::abs(line.bounds.left - other.bounds.left) <= s &&
               std::abs(line.bounds.right - other.bounds.right) <= s &&
               std::abs(line.centre - other.centre) < FullStaffLines * s;
    };
    dropIf([&](const DetectedLine& line) { return isShort(line) && line.bounds.Width() < ShortestLine * s; });
    dropIf([&](const DetectedLine& line) {
        return isShort(line) && std::count_if(lines.begin(), lines.end(), [&](const DetectedLine& other) {
                                    return isBesideLineOfStaff(line, other);
                                }) < FullStaffLines;
    });
}

/// The letters of a name before the staff seem to belong to the lines beside them. Such a line begins with another one
/// of its staff, if there is only paper before both.
void CStaffDetector::CutOffNames()
{
    const int s = metrics.spacing;
    for (DetectedLine& line : lines)
        for (const DetectedLine& other : lines) {
            const int start = other.bounds.left, length = start - line.bounds.left;
            if (ShortestNamePart * length <= line.bounds.Width() || LongestNamePart * length >= line.bounds.Width() ||
                std::abs(line.centre - other.centre) >= FullStaffLines * s ||
                std::abs(line.bounds.right - other.bounds.right) > s)
                continue;
            CRect before(start - std::max(2, s / 4), std::min(line.centre, other.centre), start,
                         std::max(line.centre, other.centre));
            before.Grow(0, 5 * s / 4); // also over the next lines, which go on where these two are only broken
            if (image.ColumnProfile(Clamped(before), runColumns).min == 0)
                line.CutBefore(start - s / 4);
        }
}

void CStaffDetector::GroupSegments(double meanThickness)
{
    // For each row, the segments of lines that touch it: only those can be continued there.
    struct Placed
    {
        CRect rect;
        int line;
    };
    std::vector<std::vector<Placed>> byRow(image.Height() + 1);
    const int thickestStart = 2 * int(meanThickness + 0.5) + 1;

    for (const CRect& segment : segments) {
        const auto outOfReach = [&](const Placed& placed) {
            return segment.left - placed.rect.right >= ReachOf(placed.rect.Height(), metrics.spacing);
        };
        Fit best;
        for (int y = std::max(segment.top - 1, 0); y <= std::min(segment.bottom + 1, image.Height()); ++y) {
            std::vector<Placed>& row = byRow[y];
            row.erase(std::remove_if(row.begin(), row.end(), outOfReach), row.end());
            for (const Placed& placed : row)
                best = std::min(best, FitOf(segment, placed.rect, metrics.spacing, placed.line));
        }
        if (best.line < 0) {
            if (segment.Height() > thickestStart || 4 * segment.Height() >= segment.Width())
                continue;
            best.line = int(lines.size());
            lines.emplace_back();
        }
        lines[best.line].segments.push_back(segment);
        for (int y = segment.top; y <= segment.bottom; ++y)
            byRow[y].push_back({segment, best.line});
    }
}

} // namespace vx
