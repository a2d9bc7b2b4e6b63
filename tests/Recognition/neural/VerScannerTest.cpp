/*
 * Runs the scanner over small pages drawn as strings and compares the objects it finds, first by
 * their boxes and then run by run. The order of the results is part of what is checked.
 */
#include "Recognition/neural/VerScanner.h"

#include <gtest/gtest.h>

#include <array>
#include <string>

namespace vx::trevakin {

/// A page of as many rows as are given; "#" is ink.
static Image PageOf(const std::vector<std::string>& rows)
{
    Image page{int(rows[0].size()), int(rows.size()), 1, {}};
    // The two values lie on either side of the limit for ink: 170 still counts, 171 no longer
    // does.
    for (const std::string& row : rows)
        for (char pixel : row)
            page.pixels.push_back(pixel == '#' ? 170 : 171);
    return page;
}

TEST(VerScanner, CutsInkIntoConnectedObjects)
{
    struct Case
    {
        std::vector<std::string> rows;
        std::vector<XYWHRect> boxes;
        XYWHRect area{0, 0, 100, 100}; // larger than any page
    };
    // An object that ends further left comes first, so the dot inside the arch precedes the arch.
    // Of those that end in the same column, the lower one comes first. The last three areas cut
    // the ink: from -5 with a width of 6, only column 0 remains.
    const Case cases[] = {
        {{"...", ".#.", "..."}, {{1, 1, 1, 1}}},
        {{"#..", ".#.", "..#"}, {{0, 0, 3, 3}}},       // joined at the corners
        {{"##...", "..##.", "##.##"}, {{0, 0, 5, 3}}}, // two arms that meet
        {{"#####", "#...#", "#.#.#"}, {{2, 2, 1, 1}, {0, 0, 5, 3}}},
        {{"#.#", "...", "#.#"}, {{0, 2, 1, 1}, {0, 0, 1, 1}, {2, 2, 1, 1}, {2, 0, 1, 1}}},
        {{"####", "####", "####"}, {{1, 1, 2, 1}}, {1, 1, 2, 1}},
        {{"##", "##"}, {{0, 0, 1, 2}}, {-5, -5, 6, 9}},
        {{"##", "##"}, {}, {2, 0, 5, 5}},
    };
    for (const Case& c : cases) {
        const Image page = PageOf(c.rows);
        VerScanner scanner(page, c.area);
        scanner.Run();
        std::vector<XYWHRect> boxes;
        for (const VerObject& object : scanner.GetObjects())
            boxes.push_back(VerObjectBounds(object));
        EXPECT_EQ(boxes, c.boxes) << testing::PrintToString(c.rows);
    }
}

TEST(VerScanner, RunsOfJoinedArmsStandFromTopToBottom)
{
    const Image page = PageOf({"##.", "..#", "##."});
    VerScanner scanner(page, {0, 0, 3, 3});
    scanner.Run();
    ASSERT_EQ(scanner.GetObjects().size(), 1U);
    std::vector<std::array<int, 3>> runs; // column, first row, last row
    for (const VerticalRun& run : scanner.GetObjects()[0])
        runs.push_back({run.column, run.start, run.end});
    // The arms meet only in column 2, yet their runs are interleaved by column and then by row
    // instead of one arm following the other. Both rows of a run are inclusive.
    EXPECT_EQ(runs, (std::vector<std::array<int, 3>>{{0, 0, 0}, {0, 2, 2}, {1, 0, 0}, {1, 2, 2}, {2, 1, 1}}));
}

} // namespace vx::trevakin
