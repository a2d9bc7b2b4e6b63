#include "Recognition/page/RegionFill.h"

#include "ImageEditor/Image.h"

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

} // namespace

XYWHRect RegionFill::Fill(CPoint seed, CSize sizeLimit, const XYWHRect& area)
{
    for (const Entry& entry : queue)
        rows[entry.row].clear();
    queue.clear();
    bounds = PartInImage(image, area.IsEmpty() ? XYWHRect{0, 0, image.width, image.height} : area);
    if (!bounds.Contains(seed))
        return {};

    CRect box;
    AddRun(seed.y, RunAt(seed));
    for (size_t i = 0; i < queue.size(); ++i) {
        const Entry entry = queue[i];
        box.UnionWith({entry.run.first, entry.row, entry.run.last + 1, entry.row + 1});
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
    for (int x = std::max(bounds.left, entry.run.first - 1); x <= std::min(bounds.right - 1, entry.run.last + 1); ++x) {
        if (image.Row(y)[x] != value)
            continue;
        const Interval run = RunAt({x, y});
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
    for (int leg = 0;; ++leg)
        for (int step = 0; step <= leg / 2; ++step, point += Headings[leg % 4]) {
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
            const int first = std::max(run.start - area.left, 0), end = std::min(run.end - area.left, image.width);
            std::fill(image.Row(y) + first, image.Row(y) + end, 0);
        });
    return image;
}

} // namespace vx
