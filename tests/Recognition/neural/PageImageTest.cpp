/*
 * Checks that the pixels of a grey page come out row after row from the top, and that a bilevel
 * page gives none.
 */
#include "Recognition/neural/PageImage.h"
#include "ImageEditor/Pictures.h"

#include <gmock/gmock.h>

namespace vx::trevakin {

TEST(PageImage, HoldsTheRowsOfAGreyPage)
{
    const Image image = ImageOfPage(GreyPicture({{1, 2, 3}, {4, 5, 6}}));
    EXPECT_EQ(image.width, 3);
    EXPECT_THAT(image.pixels, testing::ElementsAre(1, 2, 3, 4, 5, 6));
    EXPECT_TRUE(ImageOfPage(BilevelPicture({"#"})).pixels.empty());
}

} // namespace vx::trevakin
