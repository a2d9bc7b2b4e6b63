// A column through a staff gets darker five times at equal distances, however faint the lines are, and also when they
// are white on black. These places tell the spacing, and the slope along which they line up tells the angle.

#include "ImageEditor/Scanning/FaintStaves.h"

#include "ImageEditor/LineSkew.h"

#include <QtMath>

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

namespace vx {

namespace {

constexpr int Columns = 120;
constexpr int LeastContrast = 24;   // grey levels; the grain of the paper has less
constexpr int NarrowestSpacing = 4; // pixels; a miniature score has that at 100 dpi
constexpr size_t LinesOfStaff = 5;
constexpr size_t LeastCrossings = 20; // of a page; print and specks make a few by chance

/// Where a column runs through a whole staff.
struct Crossing
{
    CPoint middleLine;
    int spacing;
};

/// The rows in which a column gets darker most steeply.
std::vector<int> FindEdges(const ToolkitImage& grey, int x)
{
    std::vector<int> edges;
    int steepest = 0; // of the edge that is being passed
    for (int y = 1; y + 1 < ImageHeight(grey); ++y) {
        const int darkening = ImageRow(grey, y - 1)[x] - ImageRow(grey, y + 1)[x];
        if (darkening < LeastContrast) {
            steepest = 0;
        }
        else if (darkening > steepest) {
            (steepest == 0 ? edges.emplace_back() : edges.back()) = y;
            steepest = darkening;
        }
    }
    return edges;
}

bool AreEvenlySpaced(const int* lines, int spacing)
{
    const int tolerance = 1 + spacing / 12; // pixels
    const auto isOutOfStep = [=](int upper, int lower) { return std::abs(lower - upper - spacing) > tolerance; };
    return std::adjacent_find(lines, lines + LinesOfStaff, isOutOfStep) == lines + LinesOfStaff;
}

std::vector<Crossing> FindCrossings(const ToolkitImage& grey)
{
    std::vector<Crossing> crossings;
    for (int x = 0; x < ImageWidth(grey); x += ImageWidth(grey) / Columns + 1) {
        const std::vector<int> edges = FindEdges(grey, x);
        for (size_t first = 0; first + LinesOfStaff <= edges.size(); ++first) {
            const int* lines = &edges[first];
            const int spacing = qRound(double(lines[LinesOfStaff - 1] - lines[0]) / (LinesOfStaff - 1));
            if (spacing >= NarrowestSpacing && AreEvenlySpaced(lines, spacing))
                crossings.push_back({{x, lines[LinesOfStaff / 2]}, spacing});
        }
    }
    return crossings;
}

int FindCommonestSpacing(const std::vector<Crossing>& crossings)
{
    std::map<int, int> counts;
    int commonest = 0;
    for (const Crossing& crossing : crossings)
        if (++counts[crossing.spacing] > counts[commonest])
            commonest = crossing.spacing;
    return commonest;
}

} // namespace

std::optional<StaffGeometry> MeasureFaintStaves(const ToolkitImage& grey)
{
    if (ImageBitCount(grey) != 8)
        return std::nullopt;
    const std::vector<Crossing> crossings = FindCrossings(grey);
    const int spacing = FindCommonestSpacing(crossings);
    std::vector<CPoint> points;
    for (const Crossing& crossing : crossings)
        if (std::abs(crossing.spacing - spacing) <= 1)
            points.push_back(crossing.middleLine);
    if (points.size() < LeastCrossings)
        return std::nullopt;
    const int drop = FindDropOfLines(points, {ImageWidth(grey), ImageHeight(grey)}, spacing);
    return StaffGeometry{-qRadiansToDegrees(std::atan2(drop, ImageWidth(grey))), spacing};
}

} // namespace vx
