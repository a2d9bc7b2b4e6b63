#include "Recognition/page/PagePreparation.h"

#include "ImageEditor/BitRow.h"
#include "ImageEditor/ImageConversion.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace vx {

namespace {

constexpr int UsualDpi = 300;
constexpr int ToolkitFieldPerDpi = 39;

// A rim is higher than what is printed may be thick where it leads to the edge, and wider than a barline: so much of
// the page's height, but not less than so many pixels where only a scrap was scanned.
constexpr int HeightOfRim = 30, LeastHeightOfRim = 120;
constexpr int WidthOfRim = 250, LeastWidthOfRim = 14;
constexpr int LargestHole = 3; // pixels of paper in a row of the black

/// How many pixels of a row are black from its left or right end on.
int BlackAtEnd(const uint8_t* row, int width, bool fromRight)
{
    int black = 0;
    for (int x = 0; x < width && x - black <= LargestHole; ++x)
        if (!GetBit(row, fromRight ? width - 1 - x : x))
            black = x + 1;
    return black;
}

/// Gives each row the value that is chosen among it and those near it.
template <class Choose>
std::vector<int> ChooseNear(const std::vector<int>& values, int reach, Choose choose)
{
    std::vector<int> chosen;
    for (auto value = values.begin(); value != values.end(); ++value)
        chosen.push_back(*choose(value - std::min<ptrdiff_t>(reach, value - values.begin()),
                                 value + std::min<ptrdiff_t>(reach + 1, values.end() - value)));
    return chosen;
}

} // namespace

int ResolutionOfPage(const DibHeader& dib)
{
    // No usual resolution in true pixels per metre divides by the toolkit's factor.
    const long long field = (static_cast<long long>(dib.xPixelsPerMeter) + dib.yPixelsPerMeter) / 2;
    const int dpi =
        int(field % ToolkitFieldPerDpi == 0 ? field / ToolkitFieldPerDpi : std::lround(field * MetersPerInch));
    return dpi > 0 ? dpi : UsualDpi;
}

double DeskewAngle(int skew) { return skew == 0 ? 0 : -std::atan(1.0 / skew) * 180 / M_PI; }

void EraseBlackRims(ToolkitImage& bilevel)
{
    const int width = ImageWidth(bilevel), height = ImageHeight(bilevel);
    const int reach = std::max(height / HeightOfRim, LeastHeightOfRim) / 2;
    const int leastWidth = std::max(height / WidthOfRim, LeastWidthOfRim);
    if (BlackRatio(bilevel) < 0.5)
        return; // white print on black paper
    for (const bool atRight : {false, true}) {
        std::vector<int> black;
        for (int y = 0; y < height; ++y)
            black.push_back(BlackAtEnd(ImageRow(bilevel, y), width, atRight));
        using Iterator = std::vector<int>::const_iterator;
        std::vector<int> rim = ChooseNear(black, reach, std::min_element<Iterator>);
        rim = ChooseNear(rim, reach, std::max_element<Iterator>);
        for (int y = 0; y < height; ++y) {
            if (rim[y] < leastWidth)
                continue;
            // The edge is ragged, and leans where the page lies askew.
            const int end = black[y] <= rim[y] + leastWidth ? black[y] : rim[y];
            SetImageBits(bilevel, atRight ? width - end : 0, y, end, 1, true);
        }
    }
}

} // namespace vx
