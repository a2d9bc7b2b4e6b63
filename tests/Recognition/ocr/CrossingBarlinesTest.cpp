/*
 * Draws two staves with two vertical strokes running from one to the other, and checks that
 * EraseCrossingBarlines clears the strokes between the staves while the ink of letters they cross
 * or touch stays complete. The pixels are counted box by box afterwards.
 */
#include "Recognition/ocr/CrossingBarlines.h"

#include "ImageEditor/Image.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/ocr/Blob.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

TEST(CrossingBarlines, GoAndLeaveTheLettersThatTheyCross)
{
    DrawnPage drawn(400, 400);
    const StaffTable staves{{drawn.Staff(20, 380, 50), drawn.Staff(20, 380, 250)}};
    CImage page(400, 400);
    const auto fill = [&](const CRect& box) {
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x)
                page.SetPixel(x, y, 1);
    };
    // The stroke at 100 runs through both arms and the gap from 183 to 197; the one at 200 ends
    // where the stem begins, at 204.
    const CRect upperArm(90, 180, 112, 183), lowerArm(90, 197, 112, 200), stem(204, 170, 208, 200),
        word(300, 170, 330, 200);
    for (const CRect& box : {upperArm, lowerArm, stem, word})
        fill(box);
    const CRect throughLetter(100, 50, 104, 330), besideStem(200, 50, 204, 330);
    fill(throughLetter);
    fill(besideStem);

    EXPECT_EQ(EraseCrossingBarlines(page, staves), (std::vector<CRect>{{100, 132, 104, 248}, {200, 132, 204, 248}}));
    for (const CRect& box : {upperArm, lowerArm, stem, word})
        EXPECT_EQ(CountInk(page, box), box.Width() * box.Height()) << box.left;
    EXPECT_EQ(CountInk(page, {90, 183, 112, 197}), 0);
    EXPECT_EQ(CountInk(page, {190, 140, 204, 240}), 0);
    EXPECT_EQ(CountInk(page, {100, 50, 104, 130}), 4 * 80) << "on the staff it stays";
}

} // namespace
} // namespace vx
