/*
 * Tries the operations on grey and colour images with tiny pictures whose results can be worked
 * out by hand. Filled makes evenly coloured input and InkBox measures where ink ended up, so that
 * the fitting test compares boxes while the others compare pixels. Each test builds its own images
 * and shares nothing with the next.
 */
#include "Recognition/neural/ImageOperations.h"

#include <gtest/gtest.h>

#include <numeric>
#include <stdexcept>

namespace vx::trevakin {

static Image Filled(int width, int height, std::uint8_t value)
{
    Image image = CreateImage(width, height, ImageType::Grey);
    FillImageRect(image, ImageExtent(image), value);
    return image;
}

/// The box of everything that is not white.
static XYWHRect InkBox(const Image& image)
{
    int left = image.width, top = image.height, right = 0, bottom = 0;
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            if (image.Row(y)[x] != 255) {
                left = std::min(left, x), right = std::max(right, x + 1);
                top = std::min(top, y), bottom = std::max(bottom, y + 1);
            }
    return {left, top, right - left, bottom - top};
}

TEST(ImageOperations, FitToCanvasKeepsProportionsAndCentres)
{
    struct Case
    {
        int width, height;
        XYWHRect placed;
    };
    // The longer side fills the canvas and the shorter one is rounded, but keeps at least one
    // pixel: 58 x 29 becomes 29 x 15 with (29 - 15) / 2 = 7 rows above, and 4000 x 1 still has one
    // row.
    for (const Case& c : {Case{58, 29, {0, 7, 29, 15}}, Case{1, 40, {14, 0, 1, 29}}, Case{10, 20, {7, 0, 15, 29}},
                          Case{29, 29, {0, 0, 29, 29}}, Case{4000, 1, {0, 14, 29, 1}}})
        EXPECT_EQ(InkBox(FitToCanvas(Filled(c.width, c.height, 0), 29, 29)), c.placed) << c.width << " x " << c.height;
}

TEST(ImageOperations, BoxAverageRoundsItsSpansAndLeavesOutTheLastPixel)
{
    Image ramp = CreateImage(7, 2, ImageType::Grey);
    for (int x = 0; x < 7; ++x)
        ramp.Row(0)[x] = ramp.Row(1)[x] = std::uint8_t(10 * x);
    // The spans end at 7 / 3 and 14 / 3, rounded to 2 and 5: columns 0-1 give 5, columns 2-4 give
    // 30, and column 5 alone gives 50 because column 6 is left out.
    EXPECT_EQ(ScaleGreyImage(ramp, 3, 2, false).pixels, (std::vector<std::uint8_t>{5, 30, 50, 5, 30, 50}));
    EXPECT_EQ(ScaleGreyImage(ramp, 7, 2, false).pixels, ramp.pixels);
}

TEST(ImageOperations, EnlargingInterpolatesFromEdgeToEdge)
{
    Image pair = CreateImage(2, 1, ImageType::Grey);
    pair.pixels = {0, 200};
    EXPECT_EQ(ScaleGreyImage(pair, 5, 1, false).pixels, (std::vector<std::uint8_t>{0, 50, 100, 150, 200}));
}

TEST(ImageOperations, CropFillsWithInkOutsideThePage)
{
    const Image page = Filled(10, 10, 200);
    EXPECT_EQ(CropImage(page, {8, -1, 3, 2}).pixels, (std::vector<std::uint8_t>{0, 0, 0, 200, 200, 0}));
    EXPECT_EQ(CropImage(page, {50, 50, 2, 1}).pixels, (std::vector<std::uint8_t>{0, 0}));
    EXPECT_TRUE(CropImage(page, {0, 0, -3, 5}).pixels.empty());
}

TEST(ImageOperations, DarkPagesAndColours)
{
    Image page = Filled(4, 2, 255);
    // The box is clipped to columns 2 and 3, which makes four dark pixels of eight; one more tips
    // the balance.
    FillImageRect(page, {2, -5, 90, 90}, 127);
    EXPECT_FALSE(IsPageMostlyDark(page)) << "as many light pixels as dark ones";
    FillImageRect(page, {1, 0, 1, 1}, 0);
    EXPECT_TRUE(IsPageMostlyDark(page));
    InvertGreyImage(page);
    EXPECT_FALSE(IsPageMostlyDark(page));

    Image colour = CreateImage(1, 1, ImageType::Colour);
    FillImageRect(colour, {0, 0, 1, 1}, 0x102030);
    EXPECT_EQ(colour.pixels, (std::vector<std::uint8_t>{0x10, 0x20, 0x30}));
    EXPECT_THROW(ScaleGreyImage(colour, 1, 1, true), std::runtime_error);
}

} // namespace vx::trevakin
