/*
 * Finds connected regions and single zero pixels in images with a byte for each pixel, and makes
 * such images from the runs of a page. RegionFill grows from one seed, run by run, through a queue
 * that the object keeps until its next fill, so two fills must not share an object at the same
 * time. FindInkPieces passes over the whole image once, from the top row down, and merges pieces
 * when a later row shows that they meet. Both take pixels that touch at a corner as connected.
 */
#include "Recognition/page/RegionFill.h"

#include "ImageEditor/Image.h"

#include <cstring>

namespace vx {

namespace {

CRect PartInImage(const trevakin::Image& image, const XYWHRect& box)
{
    CRect part;
    return IntersectRect16(part, RectFromXYWH(box), {0, 0, image.width, image.height}) ? part : CRect();
}

std::optional<CPoint> FindZeroByRows(const trevakin::Image& image, const XYWHRect& box, bool downward)
{
    const CRect rect = PartInImage(image, box);
    for (int i = 0; i < rect.Height(); ++i) {
        const int y = downward ? rect.top + i : rect.bottom - 1 - i;
        const std::uint8_t* row = image.Row(y);
        if (const std::uint8_t* zero = std::find(row + rect.left, row + rect.right, 0); zero != row + rect.right)
            return CPoint(int(zero - row), y);
    }
    return std::nullopt;
}

/// Puts the runs of row after row together.
class PieceAssembly
{
public:
    static constexpr int Ink = 0, Paper = 255;

    // Rows have to come in order and without gaps, as only the runs of the last call are kept. A
    // run that touches none of them starts a piece; one that touches several joins them, as at the
    // bottom of a U.
    void AddRow(const trevakin::Image& image, int y)
    {
        before.swap(here);
        here.clear();
        size_t above = 0; // the first run of the row before that may still touch
        const std::uint8_t *const row = image.Row(y), *const end = row + image.width;
        for (const std::uint8_t* from = row; from != end;) {
            from = Find(from, end, Ink);
            if (from == end)
                break;
            const std::uint8_t* const to = Find(from, end, Paper);
            const int left = int(from - row), right = int(to - row);
            // A run of columns 3 and 4 has right 5 and touches one that starts at 5 at the corner,
            // so equality must not be skipped. Runs go from left to right, so a skipped one cannot
            // touch a later run either.
            while (above < before.size() && before[above].right < left)
                ++above;
            int piece = -1;
            // The index above stays put, because a wide run may also touch the next run of this
            // row. Root is needed, as an earlier run of this row may have joined the piece to
            // another.
            for (size_t i = above; i < before.size() && before[i].left <= right; ++i)
                piece = piece < 0 ? Root(before[i].piece) : Join(piece, Root(before[i].piece));
            if (piece < 0) {
                piece = int(pieces.size());
                pieces.push_back({{left, y, right, y + 1}, 0});
                parents.push_back(piece);
            }
            pieces[piece].rect.UnionWith({left, y, right, y + 1});
            pieces[piece].area += right - left;
            here.push_back({left, right, piece});
            from = to;
        }
    }

    std::vector<InkPiece> Take() const
    {
        std::vector<InkPiece> whole;
        // A piece that was taken in keeps its entry, but its box and area are already part of its
        // root's.
        for (size_t i = 0; i < pieces.size(); ++i)
            if (parents[i] == int(i))
                whole.push_back(pieces[i]);
        return whole;
    }

private:
    struct Run
    {
        int left, right, piece;
    };

    static const std::uint8_t* Find(const std::uint8_t* from, const std::uint8_t* end, int value)
    {
        const void* const found = std::memchr(from, value, end - from);
        return found != nullptr ? static_cast<const std::uint8_t*>(found) : end;
    }

    int Root(int piece)
    {
        while (parents[piece] != piece)
            piece = parents[piece] = parents[parents[piece]];
        return piece;
    }

    // Both have to be roots, or box and area would be added from a mere part. The first one stays
    // a root, so AddRow can go on with its number.
    int Join(int piece, int other)
    {
        if (piece != other) {
            parents[other] = piece;
            pieces[piece].rect.UnionWith(pieces[other].rect);
            pieces[piece].area += pieces[other].area;
        }
        return piece;
    }

    std::vector<Run> before, here; ///< from left to right
    std::vector<InkPiece> pieces;
    std::vector<int> parents; ///< by piece: itself, or one that has taken it in
};

} // namespace

XYWHRect RegionFill::Fill(CPoint seed, CSize sizeLimit, const XYWHRect& area)
{
    // Only the rows that the last fill touched are emptied. The queue names them, so it is cleared
    // after them.
    for (const Entry& entry : queue)
        rows[entry.row].clear();
    queue.clear();
    bounds = PartInImage(image, area.IsEmpty() ? XYWHRect{0, 0, image.width, image.height} : area);
    if (!bounds.Contains(seed))
        return {};

    CRect box;
    AddRun(seed.y, RunAt(seed));
    for (size_t i = 0; i < queue.size(); ++i) {
        // A copy, since ScanNeighbourRow appends to the queue and may move its entries.
        const Entry entry = queue[i];
        box.UnionWith({entry.run.first, entry.row, entry.run.last + 1, entry.row + 1});
        // A limit with just one side 0 rejects every region. The early return leaves rows and
        // queue filled for the next call to clear.
        if (sizeLimit != CSize() && (box.Width() > sizeLimit.cx || box.Height() > sizeLimit.cy))
            return {};
        ScanNeighbourRow(entry, -1);
        ScanNeighbourRow(entry, +1);
    }
    return RectToXYWH(box);
}

Interval RegionFill::RunAt(CPoint point) const
{
    const std::uint8_t* row = image.Row(point.y);
    Interval run{point.x, point.x};
    while (run.first > bounds.left && row[run.first - 1] == row[point.x])
        --run.first;
    while (run.last + 1 < bounds.right && row[run.last + 1] == row[point.x])
        ++run.last;
    return run;
}

// Both lists must get the run: rows marks it as taken, queue has its neighbours looked at and its
// row cleared later.
void RegionFill::AddRun(int row, Interval run)
{
    rows[row].push_back(run);
    queue.push_back({row, run});
}

void RegionFill::ScanNeighbourRow(const Entry& entry, int direction)
{
    const int y = entry.row + direction;
    if (y < bounds.top || y >= bounds.bottom)
        return;
    const std::uint8_t value = image.Row(entry.row)[entry.run.first];
    // One column more on each side finds the corners: a run from 4 to 6 looks at 3 to 7, as far as
    // the bounds allow.
    for (int x = std::max(bounds.left, entry.run.first - 1); x <= std::min(bounds.right - 1, entry.run.last + 1); ++x) {
        if (image.Row(y)[x] != value)
            continue;
        const Interval run = RunAt({x, y});
        // RunAt gives the longest run around a pixel, so the first column is enough to recognise a
        // run of this row.
        if (std::none_of(rows[y].begin(), rows[y].end(),
                         [&](const Interval& taken) { return taken.first == run.first; }))
            AddRun(y, run);
        x = run.last;
    }
}

std::optional<CPoint> FindZeroFromTop(const trevakin::Image& image, const XYWHRect& box)
{
    return FindZeroByRows(image, box, true);
}

std::optional<CPoint> FindZeroFromBottom(const trevakin::Image& image, const XYWHRect& box)
{
    return FindZeroByRows(image, box, false);
}

std::optional<CPoint> FindZeroSpiral(const trevakin::Image& image, const XYWHRect& box)
{
    constexpr CSize Headings[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    const CRect rect = PartInImage(image, box);
    CPoint point(box.CentreX(), box.CentreY());
    // The legs are 1, 1, 2, 2, 3, 3 and so on steps long: right, down, left, up. That way no pixel
    // is visited twice.
    for (int leg = 0;; ++leg)
        for (int step = 0; step <= leg / 2; ++step, point += Headings[leg % 4]) {
            // In a wide, flat box the spiral leaves at the top or bottom first, so a zero far to
            // the side stays unfound.
            if (!rect.Contains(point))
                return std::nullopt;
            if (image.Row(point.y)[point.x] == 0)
                return point;
        }
}

CImage GlyphImage(const CRunLengthImage& page, const CRect& box)
{
    CImage glyph(box.Width(), box.Height());
    for (int y = box.top; y < box.bottom; ++y)
        page.ForEachBlackRunOfRow(y, box.left, box.right, [&](const Run& run) {
            for (int x = std::max(run.start, box.left); x < std::min(run.end, box.right); ++x)
                glyph.SetPixel(x - box.left, y - box.top, 1);
        });
    return glyph;
}

trevakin::Image MakePageInkImage(const CRunLengthImage& page)
{
    return MakeInkImage(page, {0, 0, page.Width(), page.Height()});
}

trevakin::Image MakeInkImage(const CRunLengthImage& page, const CRect& area)
{
    trevakin::Image image{area.Width(), area.Height(), 1, {}};
    image.pixels.assign(image.PlaneSize(), 255);
    for (int y = 0; y < image.height; ++y)
        page.ForEachBlackRunOfRow(area.top + y, area.left, area.right, [&](const Run& run) {
            // Runs arrive uncut and in page columns: with area.left 100, a run from 90 to 120
            // fills columns 0 to 19 of an image wide enough.
            const int first = std::max(run.start - area.left, 0), end = std::min(run.end - area.left, image.width);
            std::fill(image.Row(y) + first, image.Row(y) + end, 0);
        });
    return image;
}

std::vector<InkPiece> FindInkPieces(const trevakin::Image& image)
{
    PieceAssembly assembly;
    for (int y = 0; y < image.height; ++y)
        assembly.AddRow(image, y);
    return assembly.Take();
}

// The largest square with its lower right corner at an ink pixel has a side one longer than the
// smallest of those at the left, above and diagonal neighbours. In a block of 2 by 2 the last
// pixel gets 1 + min(1, 1, 1) = 2. The part has to lie inside the image, as it is not clipped.
int ThicknessOfInk(const trevakin::Image& image, const CRect& part)
{
    int largest = 0;
    std::vector<int> above(part.Width() + 1), here(part.Width() + 1); // the largest that ends at each column
    for (int y = part.top; y < part.bottom; ++y, std::swap(above, here))
        for (int i = 1; i <= part.Width(); ++i) {
            here[i] = image.Row(y)[part.left + i - 1] == PieceAssembly::Ink
                          ? 1 + std::min({above[i - 1], above[i], here[i - 1]})
                          : 0;
            largest = std::max(largest, here[i]);
        }
    return largest;
}

} // namespace vx
