#include "Recognition/detection/CandidateSegmentation.h"

#include "Framework/Threads/SharedWork.h"

#include <climits>
#include <utility>

namespace vx {

namespace {

// In pixels
constexpr int LeastRise = 4;  // of the ink from one column to the next, at the left edge of a glyph
constexpr int AboveLines = 2; // in a column of a glyph, beyond the ink of the lines that cross it
constexpr int LeastRowInk = 2;

/// Calls visit with each stretch that begins at a count of at least one level and ends before one below another.
template <class Visit>
void ForEachStretch(const Profile& ink, int begins, int goesOn, Visit visit)
{
    for (int i = 0; i < ink.Size(); ++i)
        if (ink[i] >= begins) {
            const int end = ink.Widened({i, i}, goesOn).end;
            visit(i, end);
            i = end;
        }
}

/// The changes from column to column, with each rise summed up in its first column and each fall in its last.
std::vector<int> EdgesOf(const Profile& ink)
{
    std::vector<int> edges(ink.Size());
    for (int i = 0, rise = 0, before = 0; i + 1 < ink.Size(); ++i) {
        const int change = ink[i + 1] - ink[i];
        if (change > 0)
            edges[rise = before > 0 ? rise : i] += change;
        else if (change < 0)
            edges[i] = change + (before < 0 ? std::exchange(edges[i - 1], 0) : 0);
        before = change;
    }
    return edges;
}

bool HasCornerIn(const Rect16& a, const Rect16& b)
{
    const auto isWithin = [](int value, int first, int last) { return first <= value && value <= last; };
    return (isWithin(a.left, b.left, b.right) || isWithin(a.right, b.left, b.right)) &&
           (isWithin(a.top, b.top, b.bottom) || isWithin(a.bottom, b.top, b.bottom));
}

/// Cuts a region of the page into pieces that hang together.
class Segmentation
{
public:
    explicit Segmentation(const CRunLengthImage& image) : image(image) {}

    /// A band reaches from a rise to the fall, within so many columns, that takes most of it back.
    std::vector<Rect16> SplitRegion(Rect16 region, int window)
    {
        region = image.Clipped(region);
        const std::vector<int> edges = EdgesOf(image.Columns(region));
        for (int i = 0, size = int(edges.size()); i < size; ++i) {
            if (edges[i] < LeastRise)
                continue;
            int last = i;
            for (int j = i + 1, sum = edges[i], least = INT_MAX; j < std::min(i + window, size); ++j)
                if (sum += edges[j]; edges[j] < 0 && std::abs(sum) < least)
                    last = j, least = std::abs(sum);
            if (last - i > 1)
                SplitBand({region.left + i, region.top, region.left + last + 1, region.bottom});
            i = (i + last) / 2 + 1;
        }
        return std::move(pieces);
    }

private:
    void SplitBand(const Rect16& band)
    {
        ForEachStretch(image.RowProfile(band, bandRows), LeastRowInk, 1, [&](int first, int end) {
            SplitPiece({band.left, band.top + first, band.right, band.top + end});
        });
    }

    void SplitPiece(const Rect16& piece)
    {
        const int level = image.ColumnProfile(piece, pieceColumns).min + AboveLines;
        ForEachStretch(pieceColumns, level + 1, level, [&](int first, int end) {
            AddPieceRows({piece.left + first, piece.top, piece.left + end, piece.bottom});
        });
    }

    void AddPieceRows(const Rect16& piece)
    {
        ForEachStretch(image.RowProfile(piece, pieceRows), LeastRowInk, 1, [&](int first, int end) {
            pieces.push_back({piece.left, piece.top + first, piece.right, std::min(piece.top + end, piece.bottom - 1)});
        });
    }

    const CRunLengthImage& image;
    Profile bandRows, pieceColumns, pieceRows;
    std::vector<Rect16> pieces;
};

/// Takes the last candidate that the rectangle touches out of the list and into the rectangle.
bool MergeWithOverlapping(Rect16& rect, std::vector<Rect16>& candidates)
{
    const auto other = std::find_if(candidates.rbegin(), candidates.rend(), [&](const Rect16& stored) {
        return RectsMeet(stored, rect) && (HasCornerIn(stored, rect) || HasCornerIn(rect, stored));
    });
    if (other == candidates.rend())
        return false;
    rect = BoundsOf(rect, *other);
    *other = candidates.back();
    candidates.pop_back();
    return true;
}

/// From the highest point of the top line to the lowest of the bottom line.
Rect16 BoundsOfStaff(const StaffRecord& staff)
{
    return {staff.xStart, std::min(staff.First().Top(), staff.Last().Top()), staff.xEnd,
            std::max(staff.First().Bottom(), staff.Last().Bottom())};
}

/// What has the size of a whole note in a staff. Where a fermata stands above one, the columns of both together do not
/// show where the note ends.
std::vector<Rect16> FindWholeHeads(const CRunLengthImage& image, const StaffTable& staves)
{
    constexpr double Narrowest = 1.3, Widest = 2.5, Lowest = 0.8, Highest = 1.5; // in spaces
    std::vector<Rect16> heads;
    for (const std::vector<Rect16>& onStaff : ShareResults(staves.Count(), [&](int i) {
             const int space = staves[i].space;
             Rect16 region = BoundsOfStaff(staves[i]);
             region.top -= space / 2, region.bottom += space / 2;
             std::vector<Rect16> pieces = Segmentation(image).SplitRegion(region, int(Widest * space));
             const auto isOther = [=](const Rect16& piece) {
                 return piece.Width() < Narrowest * space || piece.Width() > Widest * space ||
                        piece.Height() < Lowest * space || piece.Height() > Highest * space;
             };
             pieces.erase(std::remove_if(pieces.begin(), pieces.end(), isOther), pieces.end());
             return pieces;
         }))
        heads.insert(heads.end(), onStaff.begin(), onStaff.end());
    return heads;
}

} // namespace

std::vector<Rect16> CollectCandidates(const CRunLengthImage& image, const StaffTable& staves, bool alsoOnStaves)
{
    std::vector<std::pair<Rect16, int>> regions; // with the widest band
    const auto heightOf = [&](int staff) {
        return std::max(staves[staff].First().OuterHeight(), 4 * staves[staff].space);
    };
    for (int i = 0; i < staves.Count(); ++i) {
        const StaffRecord& staff = staves[i];
        const Rect16 bounds = BoundsOfStaff(staff);
        const int h = heightOf(i);
        if (i == 0)
            regions.push_back({{bounds.left, 0, bounds.right, bounds.top}, h / 2});
        if (alsoOnStaves)
            regions.push_back({{bounds.left, bounds.top - h / 2, bounds.right, bounds.bottom + h / 2}, h / 2});
        if (i + 1 == staves.Count()) {
            regions.push_back({{bounds.left, bounds.bottom, bounds.right, image.Height()}, h / 2});
            break;
        }
        const StaffRecord& next = staves[i + 1];
        regions.push_back(
            {{std::min(staff.xStart, next.xStart), std::min(staff.First().Bottom(), staff.Last().Bottom()),
              std::max(staff.xEnd, next.xEnd), std::max(next.First().Top(), next.Last().Top())},
             (h + heightOf(i + 1)) / 4});
    }
    std::vector<std::vector<Rect16>> found = ShareResults(int(regions.size()), [&](int i) {
        return Segmentation(image).SplitRegion(regions[i].first, regions[i].second);
    });
    if (alsoOnStaves)
        found.push_back(FindWholeHeads(image, staves));
    std::vector<Rect16> candidates;
    for (const std::vector<Rect16>& pieces : found)
        for (Rect16 piece : pieces) {
            while (MergeWithOverlapping(piece, candidates)) {
            }
            candidates.push_back(piece);
        }
    return candidates;
}

} // namespace vx
