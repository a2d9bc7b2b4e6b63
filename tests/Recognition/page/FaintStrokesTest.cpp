/*
 * Checks that faint lines and stems are added to a thresholded page while stains and shadows stay
 * paper. A drawing in characters is turned into grey levels, thresholded, completed by
 * InkFaintStrokes and compared as rows of characters.
 */
#include "Recognition/page/FaintStrokes.h"

#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/Pictures.h"

#include <gmock/gmock.h>

#include <map>

namespace vx {

TEST(FaintStrokes, LinesAndStemsAreInkAndDirtIsNot)
{
    const Rows drawn = {
        "                             ", "                             ", "                             ",
        "                         -   ",
        "   ---------##----:::::  -   ", // fades towards its end
        "            ##           -   ", "    ---     ##   .....   -   ",
        "            ##   .....   -   ", // a stain
        "            ##   .....   -   ",
        "   ###############...    -   ", // a black line with a soft end
        "   :::::::::::::::       -   ", "                         -   ",
        "   ..................    -   ", // the back of the paper
        "                         -   ", "                         -   ", "                         -   ",
        "                             ", "                             ", "                             ",
    };
    // Lower is darker. With the threshold of 160 just "#" is ink at first; the other levels are
    // lighter, so any further ink must come from InkFaintStrokes.
    const std::map<char, int> levels = {{' ', 250}, {'.', 238}, {':', 220}, {'-', 190}, {'#', 10}};
    Levels page;
    for (const std::string& row : drawn) {
        page.emplace_back();
        for (const char c : row)
            page.back().push_back(levels.at(c));
    }
    const ToolkitImage grey = GreyPicture(page);
    ToolkitImage ink;
    ASSERT_EQ(ThresholdImage(ink, grey, 160), ImageOk);
    // Adds to the ink that is already there, so the threshold has to be applied first.
    InkFaintStrokes(ink, grey, 160);
    // Here "." means no ink, not a grey level as above. The fading line is filled over all its 20
    // columns, ":" included, and the stem over its 13 rows. The same ":" below the black line
    // stays paper, and so does the speck of three "-".
    const Rows expected = {
        ".............................", ".............................", ".............................",
        ".........................#...", "...####################..#...", "............##...........#...",
        "............##...........#...", "............##...........#...", "............##...........#...",
        "...###############.......#...", ".........................#...", ".........................#...",
        ".........................#...", ".........................#...", ".........................#...",
        ".........................#...", ".............................", ".............................",
        ".............................",
    };
    EXPECT_EQ(RowsOf(ink), expected);
}

} // namespace vx
