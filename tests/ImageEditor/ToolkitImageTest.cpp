/*
 * Checks the packed bitmap inside a ToolkitImage (header, palette and rows in one byte buffer) and
 * the functions that create, classify, copy and paint it. Pictures are written as text, where # is
 * a black pixel, or as grey levels, go through a call, and are read back as text, levels or header
 * fields. Calls with impossible sizes or rectangles must be refused or cut to the picture.
 */
#include "ImageEditor/ToolkitImage.h"
#include "ImageEditor/Pictures.h"

#include <gmock/gmock.h>

namespace vx {

using testing::ElementsAre;

TEST(ToolkitImage, IsAPackedBitmap)
{
    // Nine pixels need two bytes, filled up to four, so three rows take 12. The ninth is the top
    // bit of the second byte: 0, 0x80, 0, 0.
    ToolkitImage image = BilevelPicture({"#........", ".......#.", "........#"});
    const DibHeader& header = image.Header();
    EXPECT_EQ(header.headerSize, 40u);
    EXPECT_EQ(header.width, 9);
    EXPECT_EQ(header.height, 3);
    EXPECT_EQ(header.bitCount, 1);
    EXPECT_EQ(header.imageSize, 12u);
    EXPECT_EQ(header.xPixelsPerMeter, 7800);
    EXPECT_EQ(header.colorsUsed, 2u);
    // Behind the header: white, black, then the rows from the bottom up, each filled up to 4 bytes.
    const std::vector<uint8_t> rest(image.dib.begin() + 40, image.dib.end());
    EXPECT_THAT(rest, ElementsAre(255, 255, 255, 0, 0, 0, 0, 0, 0, 0x80, 0, 0, 0x01, 0, 0, 0, 0x80, 0, 0, 0));
}

TEST(ToolkitImage, KnowsItsKind)
{
    for (const PixelType type : {PixelType::Bilevel, PixelType::Grey, PixelType::Rgb, PixelType::Grey16,
                                 PixelType::Rgba, PixelType::GreyAndOne}) {
        ToolkitImage image, copy;
        ASSERT_EQ(CreateImage(image, 2, 5, type), ImageOk);
        EXPECT_EQ(ImageType(image), type);
        ASSERT_EQ(CopyImage(copy, image), ImageOk);
        EXPECT_EQ(ImageType(copy), type);
    }
    ToolkitImage image = GreyPicture({{1, 2}});
    image.dib[sizeof(DibHeader) + 4 * 77] = 78; // one palette entry that is not grey
    EXPECT_EQ(ImageType(image), PixelType::Palette);
    EXPECT_EQ(ImageType(ToolkitImage()), PixelType::Unknown);
}

TEST(ToolkitImage, RefusesSizesThatCannotBe)
{
    ToolkitImage image = BilevelPicture({"#"});
    const struct
    {
        int height, width;
        PixelType type;
    } cases[] = {
        {0, 5, PixelType::Bilevel},
        {5, -1, PixelType::Bilevel},
        {2147483647, 2147483647, PixelType::Rgba}, // its size fits in no 64 bits
        {40000, 40000, PixelType::Grey},
        {5, 5, PixelType::Unknown},
    };
    // The image already holds a picture, so a refusal must come before its buffer is touched.
    // 40000 x 40000 grey bytes would still fit in an int: the limit lies lower.
    for (const auto& [height, width, type] : cases)
        EXPECT_EQ(CreateImage(image, height, width, type), ImageNotSupported) << height << " x " << width;
    EXPECT_THAT(RowsOf(image), ElementsAre("#")); // still what it was
}

TEST(ToolkitImage, CopiesRectangles)
{
    const ToolkitImage bits = BilevelPicture({
        "..........................",
        "...#.#.#.#.#.#.###.#.#..#.",
        "..#.#.#.#.#.#.#..##.#.##..",
    });
    ToolkitImage copy;
    // Column 3 is no byte boundary, so bits must move across bytes. Below, 3 + 24 passes the width
    // of 26 and is refused, not cut.
    ASSERT_EQ(CopySubImageInto(copy, bits, 3, 1, 21, 2), ImageOk);
    EXPECT_THAT(RowsOf(copy), ElementsAre("#.#.#.#.#.#.###.#.#..", ".#.#.#.#.#.#..##.#.##"));
    EXPECT_EQ(copy.originX, -3);
    EXPECT_EQ(copy.originY, -1);
    EXPECT_EQ(CopySubImageInto(copy, bits, 3, 1, 24, 1), ImageNotSupported);

    // The other one stops at the edge.
    const ToolkitImage grey = GreyPicture({{1, 2, 3}, {4, 5, 6}});
    EXPECT_THAT(LevelsOf(CopySubImage(grey, 1, 1, 200, 200)), ElementsAre(ElementsAre(5, 6)));
    EXPECT_TRUE(CopySubImage(grey, 3, 0, 5, 5).IsEmpty());
    EXPECT_TRUE(CopySubImage(grey, -1, 0, 2, 2).IsEmpty());
}

TEST(ToolkitImage, SetsAndClearsRectangles)
{
    ToolkitImage image = BilevelPicture(Rows(3, std::string(20, '.')));
    SetImageBits(image, 3, 1, 14, 1, true);
    SetImageBits(image, 5, 0, 2, 3, false);
    SetImageBits(image, 18, 2, 100, 100, true);
    // A negative corner is clipped here, while CopySubImage gives an empty image for one: -5 with
    // a size of 6 reaches pixel 0, 0 only.
    SetImageBits(image, -5, -5, 6, 6, true);
    EXPECT_THAT(RowsOf(image), ElementsAre("#...................", "...##..##########...", "..................##"));
}

TEST(ToolkitImage, CountsResolutionInDots)
{
    ToolkitImage image = BilevelPicture({"#"}), copy;
    SetImageResolutionX(image, 300);
    EXPECT_EQ(image.Header().xPixelsPerMeter, 11700);
    image.Header().yPixelsPerMeter = 11811; // a true 300 dpi, as BMP files have it
    // A dot per inch counts as 39 per metre, rounded down: 11811 / 39 is 302. A copy keeps whole
    // dots only, hence 302 * 39 = 11778.
    EXPECT_EQ(GetImageResolutionY(image), 302);
    ASSERT_EQ(CopyImage(copy, image), ImageOk);
    EXPECT_EQ(copy.Header().yPixelsPerMeter, 11778);
}

} // namespace vx
