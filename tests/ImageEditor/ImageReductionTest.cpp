/*
 * Shrinks and enlarges bilevel pictures and checks how dark each resulting pixel is, given the ink
 * in the part it stands for. Width comes before height in the target size.
 */
#include "ImageEditor/ImageReduction.h"
#include "ImageEditor/Pictures.h"

#include <gmock/gmock.h>

namespace vx {

using testing::Each;
using testing::ElementsAre;

TEST(ImageReduction, HalfSizeCountsFourPixels)
{
    const ToolkitImage image = BilevelPicture({
        "..#.##.###.#",
        "....#..###.#",
    });
    ToolkitImage half;
    ASSERT_EQ(ReduceToGrey(half, image, 6, 1), ImageOk);
    // Each 2 by 2 block gives 255 times its share of paper, rounded down: one ink pixel leaves 255
    // * 3 / 4 = 191.
    EXPECT_THAT(LevelsOf(half), ElementsAre(ElementsAre(255, 191, 63, 127, 0, 127)));
}

TEST(ImageReduction, AnySizeIsAsDarkAsItsPart)
{
    const ToolkitImage image = BilevelPicture({
        "###......",
        "###...#..",
        "###......",
        "#........",
    });
    ToolkitImage reduced;
    ASSERT_EQ(ReduceToGrey(reduced, image, 3, 1), ImageOk);
    EXPECT_THAT(LevelsOf(reduced), ElementsAre(ElementsAre(255 - 255 * 10 / 12, 255, 255 - 255 / 12)));
    // The first part has ink in 10 of its 12 pixels and stays black. One in 12 is too little.
    EXPECT_THAT(RowsOf(ReduceToBilevel(image, 3, 1, 60)), ElementsAre("#.."));

    // Larger: each pixel is one of the old ones.
    ASSERT_EQ(ReduceToGrey(reduced, BilevelPicture({"#.", ".#"}), 4, 3), ImageOk);
    EXPECT_THAT(LevelsOf(reduced),
                ElementsAre(ElementsAre(0, 0, 255, 255), ElementsAre(0, 0, 255, 255), ElementsAre(255, 255, 0, 0)));
    EXPECT_TRUE(ReduceToBilevel(GreyPicture({{1}}), 1, 1, 20).IsEmpty());
}

} // namespace vx
