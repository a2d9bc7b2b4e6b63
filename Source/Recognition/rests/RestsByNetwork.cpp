// The glyphs that no test of shapes has taken are shown to the network. Works on the unerased page.

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Words.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/rests/ShapeAnalyzer.h"

#include <climits>

namespace vx {

namespace {

constexpr int Unmeasurable = -1;
constexpr int FarthestRest = 2;  // spaces from the staff, where the rests of a second voice stand
constexpr int LeastBarInk = 750; // per mille; the middle of a tie has less
// In spaces. What is smaller is a tie, or a dot that touches something.
constexpr double NarrowestBar = 1, NarrowestRest = 0.8, LowestQuarter = 1.5, LowestEighth = 1;
constexpr int WindowColumns = 3;
constexpr int LeastBarPerMille = 800, MostBarPerMille = 1200; // of the ink that the windows of a bar have on average

} // namespace

FoundRest CShapeAnalyzer::RestByNetwork(const CLocMgrSet& set) const
{
    using namespace trevakin::SymbolCode;
    if (!image.IsOnPage(candidate))
        return {};
    XYWHRect box = ExtendBarRight(RectToXYWH(candidate));
    const int halfSpace = (s + 1) / 2, side = lines.OuterHeight() + 1;
    const XYWHRect square{box.CentreX() - side / 2, box.CentreY() - side / 2, side, side};
    const int distance = std::max(lines.OuterTop() - box.Bottom() + 1, box.y - lines.OuterBottom());
    const bool isOnStaff = distance <= halfSpace;
    const bool isBesideStaff = distance <= FarthestRest * s && box.height >= s && !IsPartOfWord(staff, candidate);
    if (box.width < halfSpace || box.width > side || box.height < (2 * s + 3) / 6 || box.height > side ||
        !(isOnStaff || isBesideStaff) || !set.IsInsidePage(square))
        return {};

    switch (const int code = set.engine->RecognizeRest(square).code) {
    case RestBar: {
        if (!isOnStaff || box.height > s || box.width < NarrowestBar * s || image.BlackPerMille(box) < LeastBarInk)
            return {};
        const int kind = KindOfBar(box);
        if (BendsToLine(RectFromXYWH(box), kind == RestKind::Whole))
            return {};
        return {kind, RectFromXYWH(box), kind == RestKind::Whole ? WholeRest : HalfRest};
    }
    case QuarterRestTop:
    case QuarterRestBottom:
        if (const int height = (9 * s + 2) / 4; box.height < height) {
            const XYWHRect whole{box.x, code == QuarterRestTop ? box.y : box.Bottom() - height, box.width, height};
            if (set.IsInsidePage(whole))
                return {RestKind::Quarter, RectFromXYWH(whole), QuarterRest};
        }
        [[fallthrough]];
    case QuarterRest:
    case OldQuarterRest:
        if (box.width < NarrowestRest * s || box.height < LowestQuarter * s)
            return {};
        return {RestKind::Quarter, RectFromXYWH(box), code};
    case EighthRest:
    case EighthRestTop:
    case EighthRestBottom:
        if (box.width < NarrowestRest * s || box.height < LowestEighth * s)
            return {};
        return {RestKind::Eighth, RectFromXYWH(box), code};
    case SixteenthRest:
        return {RestKind::Sixteenth, RectFromXYWH(box), code};
    case ThirtySecondRest:
        return {RestKind::ThirtySecond, RectFromXYWH(box), code};
    default:
        return {};
    }
}

/// The box of a thin bar takes in the columns at its right that are as dark as its own.
XYWHRect CShapeAnalyzer::ExtendBarRight(XYWHRect box) const
{
    const int t = staff.LineSum(), reach = (3 * t + 1) / 2;
    if (box.height < (2 * t + 3) / 6 || box.height > reach || box.width < WindowColumns ||
        box.width > lines.Height() + 1)
        return box;
    const auto inkAt = [&](int x) { return image.BlackCount(XYWHRect{x, box.y, WindowColumns, box.height}); };
    const int windows = box.width - WindowColumns + 1, firstBeyond = box.x + windows;
    int sum = 0;
    for (int x = box.x; x < firstBeyond; ++x)
        sum += inkAt(x);
    for (int x = firstBeyond; x < firstBeyond + reach; ++x) {
        if (const int share = PerMille(inkAt(x), sum / windows); share < LeastBarPerMille || share > MostBarPerMille)
            break;
        box.width = x + WindowColumns - box.x;
    }
    return box;
}

/// A half rest has paper between itself and the line above it, a whole rest between itself and the line below.
int CShapeAnalyzer::KindOfBar(const XYWHRect& box) const
{
    const bool isInStaff = lines.OuterTop() < box.CentreY() && box.CentreY() < lines.OuterBottom();
    const bool sits = isInStaff ? LineGapMeasure(box, true) < LineGapMeasure(box, false)
                                : std::abs(box.Bottom() - 1 - lines.OuterTop()) < 2 * s;
    return sits ? RestKind::Half : RestKind::Whole;
}

/// The least ink in two rows of the box's columns, between its middle and the line above or below that.
int CShapeAnalyzer::LineGapMeasure(const XYWHRect& box, bool above) const
{
    const int middle = box.CentreY(), slack = (s + 2) / 4;
    const auto first = lines.lineY.begin(), below = std::upper_bound(first, first + lines.lineCount, middle);
    if (lines.lineCount != 5 || below == first || below == first + lines.lineCount || below[-1] == middle)
        return Unmeasurable;

    const int left = box.CentreX() - 2 * s + 1;
    const CRect band(left, above ? below[-1] - slack : middle + 1, left + 4 * s, (above ? middle : *below + slack) + 1);
    if (!image.IsOnPage(band))
        return Unmeasurable;
    const Profile wide = image.Rows(band);
    int line = 0;
    for (int i = 1; i + 1 < wide.Size(); ++i)
        if (wide.Sum({i, i + 2}) > wide.Sum({line, line + 2}))
            line = i;

    const auto [top, bottom] = std::minmax({band.top + line, middle});
    int least = INT_MAX;
    for (int y = top; y < std::max(bottom, top + 1); ++y)
        least = std::min(least, image.BlackCount(XYWHRect{box.x, y, box.width, 2}));
    return least;
}

} // namespace vx
