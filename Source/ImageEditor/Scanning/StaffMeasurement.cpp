// Staff lines are looked for in narrow upright strips of a band across the page, where even a page that lies askew has
// level ones. Following one line from strip to strip gives the angle.

#include "ImageEditor/Scanning/StaffMeasurement.h"

#include "ImageEditor/BitRow.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace vx {

namespace {

constexpr int MostBandRows = 1024;
constexpr int StripWidth = 16; // pixels: two bytes of a row
constexpr int StripDistance = 17;
constexpr size_t LeastStrips = 5; // with staves, in a band; also the least points of a line that give an angle
constexpr size_t MostStrips = 20;
constexpr size_t MostLinesInStrip = 32;
constexpr size_t MostGroupsInStrip = 20;
constexpr int ThickestLinesPerInch = 5; // what is thicker is a beam or a shadow
constexpr int SpacingTolerance = 3;     // pixels, between the lines of one group
constexpr int WidestSpacing = 149;      // pixels
constexpr int SmoothingReach = 2;       // spacings that differ by this much count for each other
constexpr int LineJump = 16;            // rows; a point that far from the last one lies on another line in any staff

constexpr int BestSpacing = 23;      // pixels
constexpr int HarmlessDeviation = 4; // from that
constexpr int ResolutionStep = 10;   // dots per inch

constexpr double DegreesPerRadian = 57.29577950560105;

/// A strip in which staves were seen. Four lines at equal distances are a group, so a staff makes two.
struct Strip
{
    int x;
    std::vector<int> groups; ///< The row of the second line of each.
};

struct Point
{
    int x, y;
};

class StaffFinder
{
public:
    explicit StaffFinder(const ToolkitImage& page)
        : page(page), thickestLine(GetImageResolutionY(page) / ThickestLinesPerInch + 1)
    {}

    /// Moves the band down the page until it holds enough strips with staves. Empty when it never does.
    std::vector<Strip> FindStrips()
    {
        const int height = ImageHeight(page), margin = height / 8, bandRows = std::min(height / 2, MostBandRows);
        if (bandRows < 2)
            return {};
        int top = margin;
        do {
            if (std::vector<Strip> strips = FindStripsInBand(top, top + bandRows); strips.size() >= LeastStrips)
                return strips;
            top += bandRows / 2;
        } while (top + bandRows < height - margin);
        return {};
    }

    int GetLastSpacing() const { return lastSpacing; }

    int FindCommonestSpacing() const
    {
        int commonest = 0, most = 0;
        for (int spacing = 0; spacing <= WidestSpacing; ++spacing) {
            int smoothed = spacingCounts[spacing];
            for (int near = std::max(spacing - SmoothingReach, 1);
                 near <= std::min(spacing + SmoothingReach, WidestSpacing); ++near)
                smoothed += spacingCounts[near];
            if (smoothed > most) {
                most = smoothed;
                commonest = spacing;
            }
        }
        return commonest;
    }

private:
    std::vector<Strip> FindStripsInBand(int top, int bottom)
    {
        const int margin = ImageWidth(page) / 4, end = ImageWidth(page) - margin;
        std::vector<Strip> strips;
        for (int x = margin / 8 * 8; x + StripWidth < end && strips.size() < MostStrips; x += StripDistance) {
            const std::vector<int> lines = FindLines(x, top, bottom);
            CountSpacings(lines);
            if (std::vector<int> groups = FindGroups(lines); !groups.empty())
                strips.push_back({x, std::move(groups)});
        }
        return strips;
    }

    bool IsDark(int x, int y) const
    {
        const int first = x / 8 * 8;
        return CountBits(ImageRow(page, y), first, first + StripWidth) < StripWidth / 2;
    }

    /// Returns their middle rows.
    std::vector<int> FindLines(int x, int top, int bottom) const
    {
        std::vector<int> lines;
        int firstDark = top;
        for (int y = top; y < bottom && lines.size() < MostLinesInStrip; ++y) {
            if (IsDark(x, y))
                continue;
            if (y > firstDark && y - firstDark <= thickestLine)
                lines.push_back((firstDark + y - 1) / 2);
            firstDark = y + 1;
        }
        return lines;
    }

    void CountSpacings(const std::vector<int>& lines)
    {
        for (size_t i = 1; i < lines.size(); ++i) {
            lastSpacing = lines[i] - lines[i - 1];
            if (lastSpacing <= WidestSpacing)
                ++spacingCounts[lastSpacing];
        }
    }

    static std::vector<int> FindGroups(const std::vector<int>& lines)
    {
        std::vector<int> groups;
        for (size_t second = 1; second + 2 < lines.size() && groups.size() < MostGroupsInStrip; ++second) {
            const auto spaceAbove = [&](size_t line) { return lines[line] - lines[line - 1]; };
            const auto fits = [&](size_t line) {
                return std::abs(spaceAbove(line) - spaceAbove(second)) <= SpacingTolerance;
            };
            if (fits(second + 1) && fits(second + 2))
                groups.push_back(lines[second]);
        }
        return groups;
    }

    const ToolkitImage& page;
    const int thickestLine;
    std::array<int, WidestSpacing + 1> spacingCounts = {}; // of all bands
    int lastSpacing = 0;
};

/// Follows the line through a row of one strip to both sides, as far as the strips go. Where a note hides
/// it, the next line of the staff must not be taken for it.
std::vector<Point> FollowLine(const std::vector<Strip>& strips, int start, int startRow, int spacing)
{
    const int jump = std::min((spacing + 1) / 2, LineJump);
    std::vector<Point> chain = {{strips[start].x, startRow}};
    for (const int step : {-1, 1}) {
        int row = startRow;
        for (int index = start + step; index >= 0 && index < int(strips.size()); index += step) {
            const std::vector<int>& groups = strips[index].groups;
            const int nearest = *std::min_element(groups.begin(), groups.end(),
                                                  [&](int a, int b) { return std::abs(a - row) < std::abs(b - row); });
            if (std::abs(nearest - row) < jump) {
                row = nearest;
                chain.push_back({strips[index].x, row});
            }
        }
    }
    return chain;
}

/// Of the lines through the strip that has the most groups.
std::vector<Point> FindLongestLine(const std::vector<Strip>& strips, int spacing)
{
    const auto reference = std::max_element(
        strips.begin(), strips.end(), [](const Strip& a, const Strip& b) { return a.groups.size() < b.groups.size(); });
    std::vector<Point> longest;
    for (const int row : reference->groups)
        if (std::vector<Point> chain = FollowLine(strips, int(reference - strips.begin()), row, spacing);
            chain.size() > longest.size())
            longest = std::move(chain);
    return longest;
}

/// Of the straight line that fits the points best.
double SlopeOf(const std::vector<Point>& points)
{
    const double count = double(points.size());
    double sumX = 0, sumY = 0, sumXY = 0, sumXX = 0;
    for (const auto [x, y] : points) {
        sumX += x;
        sumY += y;
        sumXY += double(x) * y;
        sumXX += double(x) * x;
    }
    return (count * sumXY - sumX * sumY) / (count * sumXX - sumX * sumX);
}

} // namespace

double MeasureStaffLines(const ToolkitImage& page, int& spacing)
{
    spacing = 0;
    if (ImageBitCount(page) != 1)
        return 0;
    StaffFinder finder(page);
    const std::vector<Strip> strips = finder.FindStrips();
    if (strips.empty()) {
        spacing = finder.GetLastSpacing();
        return 0;
    }
    spacing = finder.FindCommonestSpacing();
    const std::vector<Point> line = FindLongestLine(strips, spacing);
    return line.size() < LeastStrips ? 0 : -std::atan(SlopeOf(line)) * DegreesPerRadian;
}

int SuggestScanResolution(const ToolkitImage& page, int spacing)
{
    if (spacing <= 0 || std::abs(spacing - BestSpacing) <= HarmlessDeviation)
        return GetImageResolutionX(page);
    const int exact = GetImageResolutionY(page) * BestSpacing / spacing;
    return std::clamp(exact / ResolutionStep * ResolutionStep, LeastScanResolution, MostScanResolution);
}

} // namespace vx
