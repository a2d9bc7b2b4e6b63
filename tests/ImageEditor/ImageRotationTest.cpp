/*
 * Turns small pictures by quarter turns, by free angles and by shearing, then looks at where known
 * pixels went. Positive degrees turn anticlockwise in RotateImageInPlace and clockwise in
 * ShearRotate. Free turns enlarge the image to hold all of it, whereas shearing keeps the size.
 * Both report in originX and originY where the old top left corner now lies, which may be outside
 * the image.
 */
#include "ImageEditor/ImageRotation.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/Pictures.h"

#include <gmock/gmock.h>

namespace vx {

using testing::ElementsAre;

TEST(ImageRotation, QuarterAndHalfTurnsAreExact)
{
    const Rows page = {
        "###.......",
        "#........#",
        "..........",
    };
    // At 90 degrees the top left pixel goes to the bottom left: the last row "##." is the page's
    // first column read downwards.
    const struct
    {
        double degrees;
        Rows turned;
    } cases[] = {
        {90, {".#.", "...", "...", "...", "...", "...", "...", "#..", "#..", "##."}},
        {-90, {".##", "..#", "..#", "...", "...", "...", "...", "...", "...", ".#."}},
        {180, {"..........", "#........#", ".......###"}},
        {360, page},
    };
    for (const auto& [degrees, turned] : cases) {
        ToolkitImage bits = BilevelPicture(page);
        ASSERT_EQ(RotateImageInPlace(bits, degrees), ImageOk);
        EXPECT_EQ(RowsOf(bits), turned) << degrees;

        ToolkitImage grey = BilevelPicture(page);
        ConvertToGrey(grey);
        // A full turn less must give the same picture, which also covers angles down to -450.
        ASSERT_EQ(RotateImageInPlace(grey, degrees - 360), ImageOk);
        ConvertToBilevel(grey, 128);
        EXPECT_EQ(RowsOf(grey), turned) << degrees << ", grey";
    }
}

TEST(ImageRotation, ResolutionTurnsWithThePage)
{
    // A quarter turn swaps width and height, so the two resolutions have to change places too.
    for (const double degrees : {90.0, 270.0}) {
        ToolkitImage fax = BilevelPicture({"#.."});
        SetImageResolutionX(fax, 204);
        SetImageResolutionY(fax, 98);
        ASSERT_EQ(RotateImageInPlace(fax, degrees), ImageOk);
        EXPECT_EQ(GetImageResolutionX(fax), 98);
        EXPECT_EQ(GetImageResolutionY(fax), 204);
    }
}

/// A large black square with one corner cut out, to see which way it was turned and whether it has holes.
ToolkitImage CutSquare()
{
    // The square lies around the middle of the image at 100, 100 and holds 10000 - 400 = 9600 ink
    // pixels. The tests rely on both.
    ToolkitImage image = NewBilevelImage(200, 200);
    SetImageBits(image, 50, 50, 100, 100, true);
    SetImageBits(image, 50, 50, 20, 20, false);
    return image;
}

TEST(ImageRotation, FreeTurnsLeaveNoHolesAndGoOneWay)
{
    for (const bool isGrey : {false, true}) {
        ToolkitImage image = CutSquare();
        if (isGrey)
            ConvertToGrey(image);
        ASSERT_EQ(RotateImageInPlace(image, 30), ImageOk);
        // The top left corner sinks by 200 * sin(30°) = 100.
        EXPECT_NEAR(image.originX, 0, 1); // the old corner went down the left side
        EXPECT_NEAR(image.originY, 100, 1);
        ConvertToBilevel(image, 128);
        // 200 * (cos(30°) + sin(30°)) is 273.2.
        ASSERT_EQ(ImageWidth(image), 273);
        ASSERT_EQ(ImageHeight(image), 273);
        // The ink is counted with a tolerance, because pixels at slanting edges may fall either
        // way.
        EXPECT_NEAR(BlackRatio(image) * 273 * 273, 100 * 100 - 20 * 20, 60);
        const int middle = 136;
        EXPECT_EQ(CountBits(ImageRow(image, middle), middle - 45, middle + 45), 90) << "holes";
        // The missing corner lies at 135 degrees, so now at 165: left, and a little up.
        EXPECT_FALSE(GetBit(ImageRow(image, middle - 15), middle - 58));
        // The lower left corner, which is whole, went from 225 to 255 degrees and so lies almost
        // at the bottom.
        EXPECT_TRUE(GetBit(ImageRow(image, middle + 58), middle - 15));
    }
    ToolkitImage colour;
    ASSERT_EQ(CreateImage(colour, 4, 4, PixelType::Rgb), ImageOk);
    EXPECT_EQ(RotateImageInPlace(colour, 30), ImageNotSupported);
}

TEST(ImageRotation, ShearKeepsSizeInkAndPaper)
{
    // Ink may be the set bits or the clear ones. Either way the corners that become free have to
    // be filled with paper, or the count of ink below is wrong.
    for (const bool inkIsSet : {true, false})
        for (const bool isGrey : {false, true}) {
            ToolkitImage image = CutSquare();
            if (!inkIsSet)
                InvertImage(image);
            if (isGrey)
                ConvertToGrey(image);
            ASSERT_EQ(ShearRotate(image, 30), ImageOk);
            // The corner lies 100 left of and above the middle. Turned by 30 degrees it is at 100
            // - 86.6 + 50 = 63.4 across and 100 - 50 - 86.6 = -36.6 down.
            EXPECT_NEAR(image.originX, 63.4, 0.1);
            EXPECT_NEAR(image.originY, -36.6, 0.1);
            ConvertToBilevel(image, 128);
            if (!inkIsSet)
                InvertImage(image);
            ASSERT_EQ(ImageWidth(image), 200);
            // Shearing only shifts pixels along rows and columns, so the ink must match exactly,
            // without the tolerance of the free turn.
            EXPECT_EQ(BlackRatio(image) * 200 * 200, 100 * 100 - 20 * 20) << "pixels were lost or doubled";
            // Clockwise: the missing corner went from 135 to 105 degrees, so almost to the top.
            EXPECT_FALSE(GetBit(ImageRow(image, 100 - 58), 100 - 15));
            EXPECT_TRUE(GetBit(ImageRow(image, 100 + 15), 100 - 58));
        }
}

TEST(ImageRotation, AnUprightLineLeansByAPixelAtATime)
{
    for (const double degrees : {0.3, -0.7}) {
        ToolkitImage image = NewBilevelImage(1000, 200);
        for (int y = 0; y < 1000; ++y)
            SetImageBits(image, 100, y, 1, 1, true);
        ASSERT_EQ(ShearRotate(image, degrees), ImageOk);
        // Finds the first ink pixel of a row. A row without ink gives 200, a jump that the
        // comparison of neighbouring rows would catch.
        const auto columnOf = [&](int y) {
            int x = 0;
            while (x < 200 && !GetBit(ImageRow(image, y), x))
                ++x;
            return x;
        };
        for (int y = 1; y < 1000; ++y)
            ASSERT_LE(std::abs(columnOf(y) - columnOf(y - 1)), 1) << degrees << " " << y;
        // The line must really lean: over 1000 rows even 0.3 degrees make about 5 pixels.
        EXPECT_GT(std::abs(columnOf(999) - columnOf(0)), 3);
    }
}

} // namespace vx
