// The shapes of 64th and 128th rests: four or five knobs, a space apart, left of a slanted stroke.

#include "Recognition/SignSizes.h"
#include "Recognition/rests/ShapeAnalyzer.h"

#include <cmath>

namespace vx {

namespace {

constexpr int FewestFlags = 4;

// In spaces
constexpr double StrokeBelowFlags = 0.9; // on average
constexpr double Narrowest = 1, Widest = 2.6;
constexpr double LeastSlant = 0.5, ThickestStroke = 0.45;
constexpr double LeastKnob = 0.3, MostBetweenKnobs = 0.25; // ink left of the stroke
constexpr double MostUnevenKnobs = 0.3;

constexpr int LeastInkedPercent = 90; // of the stroke

} // namespace

int CShapeAnalyzer::TestRestOfManyFlags(const CRect& box) const
{
    const int flags = int(std::lround(Spaces(box.Height()) - StrokeBelowFlags));
    if (flags < FewestFlags || flags > sizes::MostFlags || box.Width() < Narrowest * s || box.Width() > Widest * s)
        return RestKind::None;
    const int bottomRow = box.bottom - 1 - lineThickness;
    const Run foot = image.BlackRunFrom(box.left, bottomRow);
    if (!foot.black || foot.end > box.right || foot.Length() > ThickestStroke * s)
        return RestKind::None;

    const int thickness = foot.Length();
    const double slant = double(box.right - thickness - foot.start) / (bottomRow - box.top);
    if (slant * box.Height() < LeastSlant * s)
        return RestKind::None;
    int rows = 0, inkedRows = 0;
    std::vector<double> knobs; // their middles
    int knobTop = -1;
    for (int y = box.top; y < bottomRow; ++y) {
        const int strokeLeft = foot.start + int(std::lround(slant * (bottomRow - y)));
        ++rows;
        inkedRows += image.BlackCount(CRect(strokeLeft - 1, y, strokeLeft + thickness + 1, y + 1)) > 0;
        const bool isLine = std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                                        [&](int line) { return 2 * std::abs(y - line) <= lineThickness + 2; });
        if (isLine)
            continue;
        const int ink = image.BlackCount(CRect(box.left, y, strokeLeft, y + 1));
        if (knobTop < 0 && ink >= LeastKnob * s)
            knobTop = y;
        if (knobTop >= 0 && ink <= MostBetweenKnobs * s) {
            knobs.push_back((knobTop + y) / 2.);
            knobTop = -1;
        }
    }
    const auto isUneven = [&](double upper, double lower) { return std::abs(lower - upper - s) > MostUnevenKnobs * s; };
    if (int(knobs.size()) != flags || 100 * inkedRows < LeastInkedPercent * rows ||
        std::adjacent_find(knobs.begin(), knobs.end(), isUneven) != knobs.end())
        return RestKind::None;
    return RestKind::SixtyFourth + flags - FewestFlags;
}

} // namespace vx
