/*
 * Feeds small hand-made images through the conversions between pixel kinds and compares every
 * resulting level or bit. Colour goes to grey first and grey to bilevel by a threshold, where
 * levels below it become ink, stored as set bits. The conversions that take one image change it in
 * place, and kinds they cannot handle are answered with an error code.
 */
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/Pictures.h"

#include <gmock/gmock.h>

namespace vx {

using testing::ElementsAre;

TEST(ImageConversion, EveryKindBecomesGrey)
{
    // A set bit becomes 0 and a clear one 255, and nine pixels reach into a second byte. Colours
    // become the plain mean, rounded down: (10 + 20 + 31) / 3 = 20. The fourth byte of Rgba and
    // the second of GreyAndOne have no influence. Grey16 holds two pixels in a byte, the high half
    // first, each multiplied by 17.
    const struct
    {
        PixelType type;
        std::vector<uint8_t> firstRow;
        std::vector<int> grey;
    } cases[] = {
        {PixelType::Bilevel, {0b01000000, 0b10000000}, {255, 0, 255, 255, 255, 255, 255, 255, 0}},
        {PixelType::Grey, {7, 8, 9}, {7, 8, 9}},
        {PixelType::Rgb, {0, 0, 255, 10, 20, 31}, {85, 20}},
        {PixelType::Rgba, {0, 0, 255, 99, 10, 20, 31, 99}, {85, 20}},
        {PixelType::GreyAndOne, {50, 1, 60, 2}, {50, 60}},
        {PixelType::Grey16, {0x0F, 0x10}, {0, 255, 17}},
    };
    for (const auto& [type, firstRow, grey] : cases) {
        ToolkitImage image;
        ASSERT_EQ(CreateImage(image, 2, int(grey.size()), type), ImageOk);
        std::copy(firstRow.begin(), firstRow.end(), ImageRow(image, 0));
        ASSERT_EQ(ConvertToGrey(image), ImageOk);
        EXPECT_EQ(LevelsOf(image)[0], grey) << "kind " << int(type);
        EXPECT_EQ(ImageType(image), PixelType::Grey);
    }
    ToolkitImage none;
    EXPECT_EQ(ConvertToGrey(none), ImageFailed);
}

TEST(ImageConversion, ThresholdPartsInkFromPaper)
{
    const Levels page = {{240, 250, 40, 60, 245, 235, 250, 240, 50, 245},
                         {60, 40, 50, 240, 250, 245, 245, 240, 240, 42}};
    const ToolkitImage grey = GreyPicture(page);
    EXPECT_EQ(FindAutoThreshold(grey), 80); // the darkest level that parts them best, 60, and the margin
    ToolkitImage ink;
    ASSERT_EQ(ThresholdImage(ink, grey, 80), ImageOk);
    EXPECT_THAT(RowsOf(ink), ElementsAre("..##....#.", "###......#"));

    const ToolkitImage plain = GreyPicture({{200, 200, 200}});
    // A page of a single level has nothing to part, so just the margin of 20 comes back.
    EXPECT_EQ(FindAutoThreshold(plain), 20);
    ASSERT_EQ(ThresholdImage(ink, plain, 200), ImageOk); // the threshold itself is paper
    EXPECT_THAT(RowsOf(ink), ElementsAre("..."));
    // Adding 20 to any of these levels would pass 255, so the result is held at 254.
    EXPECT_EQ(FindAutoThreshold(GreyPicture({{250, 252, 255}})), 254);
}

TEST(ImageConversion, OnlyPaleInkBecomesDarker)
{
    // In the first case 180 and darker go to 0 and 250 goes to 255, with the levels between
    // stretched evenly: (215 - 180) * 255 / 70 = 127. The second page differs just in having dark
    // ink already, and must stay untouched.
    const struct
    {
        Levels page, expected;
    } cases[] = {
        {{{250, 180, 180, 250, 250, 215, 170}}, {{255, 0, 0, 255, 255, 127, 0}}},
        {{{250, 90, 90, 250, 250, 215, 80}}, {{250, 90, 90, 250, 250, 215, 80}}},
        {{{250, 249, 235, 250, 251, 252, 250}}, {{250, 249, 235, 250, 251, 252, 250}}}, // bare paper
    };
    for (const auto& [page, expected] : cases) {
        ToolkitImage grey = GreyPicture(page);
        DarkenPaleInk(grey);
        EXPECT_EQ(LevelsOf(grey), expected);
    }
}

TEST(ImageConversion, MakesAnyKindBilevel)
{
    ToolkitImage colour;
    ASSERT_EQ(CreateImage(colour, 1, 2, PixelType::Rgb), ImageOk);
    // Only the first pixel is filled. The second stays as CreateImage left it and has to come out
    // black.
    std::fill_n(ImageRow(colour, 0), 3, 200);
    SetImageResolutionX(colour, 300);
    ASSERT_EQ(ConvertToBilevel(colour, 128), ImageOk);
    EXPECT_THAT(RowsOf(colour), ElementsAre(".#"));
    EXPECT_EQ(GetImageResolutionX(colour), 300);
}

TEST(ImageConversion, InvertsInkAndLight)
{
    ToolkitImage bits = BilevelPicture({"#..#......", "##........"});
    // Ten pixels do not fill their bytes. The ratios 4 / 20 and, inverted, 16 / 20 come out right
    // only if the spare bits at the row ends are not counted.
    EXPECT_DOUBLE_EQ(BlackRatio(bits), 0.2);
    ASSERT_EQ(InvertImage(bits), ImageOk);
    EXPECT_THAT(RowsOf(bits), ElementsAre(".##.######", "..########"));
    EXPECT_DOUBLE_EQ(BlackRatio(bits), 0.8);

    ToolkitImage grey = GreyPicture({{0, 100, 255}});
    ASSERT_EQ(InvertImage(grey), ImageOk);
    EXPECT_THAT(LevelsOf(grey), ElementsAre(ElementsAre(255, 155, 0)));

    ToolkitImage colour;
    ASSERT_EQ(CreateImage(colour, 1, 1, PixelType::Rgb), ImageOk);
    EXPECT_EQ(InvertImage(colour), ImageNotSupported);
}

} // namespace vx
