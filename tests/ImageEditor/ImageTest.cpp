/*
 * Checks that pasting is clipped at the edges of the page, and that parts, an empty rectangle and
 * detaching give the expected images.
 */
#include "ImageEditor/Image.h"
#include "ImageEditor/Pictures.h"

#include <gmock/gmock.h>

namespace vx {

using testing::ElementsAre;

TEST(Image, PastesWhatFits)
{
    CImage page(6, 3);
    ASSERT_EQ(page.Fill(1), ImageOk);
    // Pasted at (4, 2), only its top left "#." fits, so the last row ends that way.
    const CImage glyph(BilevelPicture({"#..#", ".#.."}));
    page.Paste(4, 2, glyph);
    page.Paste(-2, 0, glyph);
    EXPECT_THAT(RowsOf(page.GetImage()), ElementsAre(".#####", "..####", "#####."));
}

TEST(Image, GivesPartsAndItself)
{
    CImage page(BilevelPicture({"#..", ".#.", "..#"}));
    EXPECT_THAT(RowsOf(page.GetSubImage({1, 1, 3, 3}).GetImage()), ElementsAre("#.", ".#"));
    EXPECT_EQ(page.GetSubImage({}).Width(), 3);
    const ToolkitImage image = page.Detach();
    EXPECT_TRUE(page.IsEmpty());
    EXPECT_EQ(ImageWidth(image), 3);
}

} // namespace vx
