#include "Recognition/page/FaintStrokes.h"

#include <algorithm>
#include <array>

namespace vx {

namespace {

// Percent of black ink. What is lighter all along is dirt, or the back of the paper.
constexpr int FaintInk = 18, FaintestInk = 7;
constexpr int PartForThickness = 600; // of the page's width, since files often state a false resolution
constexpr int LeastThickness = 3;     // pixels
constexpr int LeastLength = 4;        // times the largest thickness; less is a speck, or a part of a letter

/// The level that most of the paper has.
int LevelOfPaper(const ToolkitImage& grey, int threshold)
{
    constexpr int SampledRows = 16;
    std::array<int, 256> counts{};
    for (int y = 0; y < ImageHeight(grey); y += SampledRows)
        std::for_each_n(ImageRow(grey, y), ImageWidth(grey), [&](uint8_t level) { ++counts[level]; });
    return int(std::max_element(counts.begin() + threshold, counts.end()) - counts.begin());
}

/// A stroke as far as it has been followed, along a row or down a column.
struct Stroke
{
    int start = 0, end = 0; ///< both 0 before the first
    int faint = 0;          ///< how many of its pixels are so
};

class FaintStrokes
{
public:
    FaintStrokes(ToolkitImage& bilevel, const ToolkitImage& grey, int threshold)
        : bilevel(bilevel), grey(grey), threshold(threshold), paper(LevelOfPaper(grey, threshold)),
          faint(ShareOfInk(FaintInk)), faintest(ShareOfInk(FaintestInk)),
          thickest(std::max(LeastThickness, ImageWidth(grey) / PartForThickness))
    {}

    void Ink()
    {
        const int width = ImageWidth(grey), height = ImageHeight(grey);
        const ptrdiff_t down = ImageRowStep(grey);
        std::vector<Stroke> columns(width);
        const auto inkColumn = [&](int x) {
            if (columns[x].faint >= LeastLength * thickest)
                SetImageBits(bilevel, x, columns[x].start, 1, columns[x].end - columns[x].start, true);
        };
        for (int y = thickest; y < height - thickest; ++y) {
            const uint8_t* row = ImageRow(grey, y);
            Stroke along;
            const auto inkRow = [&] {
                if (along.faint >= LeastLength * thickest)
                    SetImageBits(bilevel, along.start, y, along.end - along.start, 1, true);
            };
            for (int x = thickest; x < width - thickest; ++x) {
                GoOn(along, x, row + x, down, inkRow);
                GoOn(columns[x], y, row + x, 1, [&] { inkColumn(x); });
            }
            inkRow();
        }
        for (int x = 0; x < width; ++x)
            inkColumn(x);
    }

private:
    int ShareOfInk(int percent) const { return std::max(1, paper * percent / 100); }

    /// How much lighter the paper on both sides of a thin stroke is; 0 beside ink.
    int ContrastOf(const uint8_t* pixel, ptrdiff_t across) const
    {
        const int beside = std::min(pixel[thickest * across], pixel[-thickest * across]), contrast = beside - *pixel;
        if (contrast < faintest)
            return 0;
        int darkest = 255;
        for (int i = 1; i < thickest; ++i)
            darkest = std::min({darkest, int(pixel[i * across]), int(pixel[-i * across])});
        const bool isEdge = 2 * contrast < beside - darkest; // where it fades into the paper
        return darkest < threshold || isEdge ? 0 : contrast;
    }

    /// Takes the pixel to the stroke, be it faint or not. One that begins anew behind a gap finishes the last.
    template <class Finish>
    void GoOn(Stroke& stroke, int position, const uint8_t* pixel, ptrdiff_t across, Finish finish) const
    {
        const int contrast = *pixel < threshold ? 0 : ContrastOf(pixel, across);
        if (*pixel >= threshold && contrast == 0)
            return;
        if (stroke.end == 0 || position - stroke.end > thickest) {
            finish();
            stroke = {position, position, 0};
        }
        stroke.end = position + 1;
        stroke.faint += contrast >= faint;
    }

    ToolkitImage& bilevel;
    const ToolkitImage& grey;
    const int threshold, paper, faint, faintest, thickest;
};

} // namespace

void InkFaintStrokes(ToolkitImage& bilevel, const ToolkitImage& grey, int threshold)
{
    FaintStrokes(bilevel, grey, threshold).Ink();
}

} // namespace vx
