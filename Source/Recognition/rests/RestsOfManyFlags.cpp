// The shapes of 64th and 128th rests: four or five knobs, a space apart, left of a slanted stroke. Those of the longer
// ones are counted where something hides their foot, so that their height says nothing.

#include "Recognition/SignSizes.h"
#include "Recognition/rests/ShapeAnalyzer.h"

#include <cmath>

namespace vx {

namespace {

constexpr int FewestFlags = 4;

// In spaces
constexpr double StrokeBelowFlags = 0.9; // on average
constexpr double Narrowest = 0.9, Widest = 2.6;
constexpr double ThickestStroke = 0.45;
constexpr double LeastKnob = 0.3, MostBetweenKnobs = 0.25; // ink left of the stroke
constexpr double MostUnevenKnobs = 0.3;
constexpr double MostBehindStroke = 0.2;

// Likewise, where the foot is hidden. Fingers and scraps have a knob with a stroke, too.
constexpr double LowestFirstKnob = 0.45, StrokeBelowKnobs = 0.3, StrokeBelowOnlyKnob = 0.7;
constexpr double ThickestBelowKnobs = 0.28;

constexpr double LeastSlant = 0.1;    // columns to a row
constexpr int LeastInkedPercent = 85; // of the stroke

} // namespace

int CShapeAnalyzer::TestRestOfManyFlags(const CRect& box) const
{
    const int flags = int(std::lround(Spaces(box.Height()) - StrokeBelowFlags));
    return flags >= FewestFlags &&
                   int(FindKnobs({box.left, box.top, box.right, box.bottom - 1 - lineThickness}).size()) == flags
               ? RestKind::SixtyFourth + flags - FewestFlags
               : int(RestKind::None);
}

FoundRest CShapeAnalyzer::RestWithoutFoot(int bottom) const
{
    CRect box(candidate.left, candidate.top, candidate.right, bottom);
    const auto isFoot = [&](int y) { // no staff line, and no gap left by what was erased
        const Run run = image.BlackRunFrom(box.left, y);
        return run.black && run.end <= box.right && run.Length() <= ThickestBelowKnobs * s;
    };
    while (box.Height() > s && !isFoot(box.bottom))
        --box.bottom;
    const std::vector<double> knobs = FindKnobs(box);
    const int flags = int(knobs.size());
    if (flags == 0 || !isFoot(box.bottom) || knobs.front() - box.top > LowestFirstKnob * s ||
        box.bottom - knobs.back() < (flags == 1 ? StrokeBelowOnlyKnob : StrokeBelowKnobs) * s)
        return {};
    return {RestKind::Eighth + flags - 1, box};
}

/// The middles of those at the left of a stroke that rises from the bottom row to the top right corner; none where the
/// glyph is no such rest.
std::vector<double> CShapeAnalyzer::FindKnobs(const CRect& box) const
{
    if (box.Width() < Narrowest * s || box.Width() > Widest * s)
        return {};
    const Run foot = image.BlackRunFrom(box.left, box.bottom);
    if (!foot.black || foot.end > box.right || foot.Length() > ThickestStroke * s)
        return {};

    const int thickness = foot.Length();
    const double slant = double(box.right - thickness - foot.start) / box.Height();
    if (slant < LeastSlant)
        return {};
    int inkedRows = 0, rowsWithMore = 0; // behind the stroke, as digits have it
    std::vector<double> knobs;
    int knobTop = -1;
    for (int y = box.top; y < box.bottom; ++y) {
        const int strokeLeft = foot.start + int(std::lround(slant * (box.bottom - y)));
        const int strokeEnd = strokeLeft + thickness + 1;
        inkedRows += image.BlackCount(CRect(strokeLeft - 1, y, strokeEnd, y + 1)) > 0;
        const bool isLine = std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                                        [&](int line) { return 2 * std::abs(y - line) <= lineThickness + 2; });
        if (isLine)
            continue;
        rowsWithMore +=
            strokeEnd < box.right && image.BlackCount(CRect(strokeEnd, y, box.right, y + 1)) > MostBehindStroke * s;
        const int ink = image.BlackCount(CRect(box.left, y, strokeLeft, y + 1));
        if (knobTop < 0 && ink >= LeastKnob * s)
            knobTop = y;
        if (knobTop >= 0 && ink <= MostBetweenKnobs * s) {
            knobs.push_back((knobTop + y) / 2.);
            knobTop = -1;
        }
    }
    const auto isUneven = [&](double upper, double lower) { return std::abs(lower - upper - s) > MostUnevenKnobs * s; };
    const bool isRest = int(knobs.size()) <= sizes::MostFlags &&
                        100 * (inkedRows - rowsWithMore) >= LeastInkedPercent * box.Height() &&
                        std::adjacent_find(knobs.begin(), knobs.end(), isUneven) == knobs.end();
    return isRest ? knobs : std::vector<double>();
}

} // namespace vx
