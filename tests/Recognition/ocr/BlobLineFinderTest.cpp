#include "Recognition/ocr/BlobLineFinder.h"

#include <gtest/gtest.h>

#include <sstream>

namespace vx {
namespace {

struct Ink
{
    int x, y, width, height;
};

/// The blobs as "x,y WxH", with what they know of umlauts; "|" ends a line.
std::string FindBlobs(const std::vector<Ink>& drawing, const std::vector<CRect>& regions)
{
    CImage image(403, 300);
    for (const Ink& ink : drawing)
        SetImageBits(image.GetImage(), ink.x, ink.y, ink.width, ink.height, true);
    const int allInk = CountInk(image, {0, 0, 403, 300});
    BlobLineFinder finder;
    finder.SetImage(std::move(image));
    finder.SetRegions(regions);
    finder.Run();

    std::ostringstream text;
    for (const BlobLine& line : finder.Lines()) {
        for (const CBlob& blob : line) {
            text << blob.x << ',' << blob.y << ' ' << blob.width << 'x' << blob.height << ' ';
            if (blob.umlautOffset != CBlob::NoUmlaut)
                text << "umlaut " << blob.umlautOffset << ' ';
            EXPECT_EQ(CountInk(*blob.image, {0, 0, blob.width, blob.height}), blob.pixelCount);
            EXPECT_LE(blob.pixelCount, allInk);
        }
        text << '|';
    }
    return text.str();
}

TEST(BlobLineFinder, CutsAnImageIntoCharactersAndLines)
{
    const struct
    {
        const char* what;
        std::vector<Ink> drawing;
        const char* blobs;
        std::vector<CRect> regions = {};
    } cases[] = {
        {"nothing", {}, ""},
        {"corners that touch, up to the last pixel", {{393, 290, 5, 5}, {398, 295, 5, 5}}, "393,290 10x10 |"},
        {"the largest", {{0, 0, 350, 250}}, "0,0 350x250 |"},
        {"too wide, too high", {{0, 0, 351, 5}, {0, 20, 5, 251}}, ""},
        {"a speck and a dot", {{10, 10, 2, 4}, {50, 10, 3, 3}}, "50,10 3x3 |"},
        {"an i", {{10, 10, 4, 4}, {10, 16, 4, 14}}, "10,10 4x20 |"},
        {"a full stop above an l", {{10, 10, 4, 4}, {10, 23, 4, 28}}, "10,10 4x4 |10,23 4x28 |"},
        {"a dash above a stem is no dot", {{10, 10, 8, 4}, {10, 16, 4, 14}}, "10,10 8x4 |10,16 4x14 |"},
        {"a letter at the end of an extender",
         {{10, 37, 100, 2}, {110, 10, 4, 30}, {114, 22, 8, 3}, {122, 22, 4, 18}},
         "110,10 16x30 |"},
        {"an exclamation mark", {{10, 10, 4, 20}, {10, 33, 4, 4}}, "10,10 4x27 |"},
        {"a full stop under the arm of an r",
         {{10, 10, 4, 20}, {14, 10, 12, 4}, {20, 26, 4, 4}},
         "10,10 16x20 20,26 4x4 |"},
        {"a colon", {{10, 10, 5, 5}, {10, 22, 5, 5}}, "10,10 5x17 |"},
        {"an umlaut",
         {{12, 10, 4, 4}, {21, 10, 4, 4}, {10, 17, 18, 20}},
         "12,10 13x4 umlaut 0 |10,17 18x20 umlaut 7 |"},
        {"two lines, the upper one falling",
         {{70, 18, 15, 20}, {40, 14, 15, 20}, {10, 10, 15, 20}, {40, 50, 15, 20}, {5, 52, 15, 20}},
         "10,10 15x20 40,14 15x20 70,18 15x20 |5,52 15x20 40,50 15x20 |"},
        {"a letter that touches the one below it",
         {{10, 10, 10, 14}, {30, 10, 10, 14}, {50, 10, 10, 44}, {10, 40, 10, 14}, {30, 40, 10, 14}},
         "10,10 10x14 30,10 10x14 50,10 10x22 |10,40 10x14 30,40 10x14 50,32 10x22 |"},
        {"a tall letter among small ones",
         {{10, 30, 10, 14}, {30, 30, 10, 14}, {50, 10, 10, 44}, {70, 30, 10, 14}},
         "10,30 10x14 30,30 10x14 50,10 10x44 70,30 10x14 |"},
        {"regions, two of them empty",
         {{0, 0, 9, 20}, {0, 50, 9, 20}, {0, 90, 9, 20}, {0, 250, 9, 20}},
         "0,50 9x20 |0,250 9x20 |",
         {{0, 30, 403, 99}, {0, 120, 403, 140}, {0, 160, 403, 180}, {0, 200, 403, 299}}},
    };
    for (const auto& test : cases)
        EXPECT_EQ(FindBlobs(test.drawing, test.regions), test.blobs) << test.what;
}

} // namespace
} // namespace vx
