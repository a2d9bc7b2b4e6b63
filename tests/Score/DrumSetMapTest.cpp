/*
 * Drum keys and staff places are looked up in both directions here. First the built-in map is
 * asked, where 0 means a place without a key and -1 a key without a place. Then AssignUsedKeys
 * spreads the keys that a track uses over as many lines as it returns.
 */
#include "Score/Instruments/DrumSetMap.h"

#include <gtest/gtest.h>

namespace vx {

TEST(DrumSetMap, EverySetHasItsOwnPlaces)
{
    DrumSetMap map;
    EXPECT_EQ(map.KeyForPosition(5, 0x88004), 49);
    EXPECT_EQ(map.KeyForPosition(1, 0x87FFF), 0);
    EXPECT_EQ(map.KeyForPosition(5, 0x87FF7), 0);
    EXPECT_EQ(map.KeyForPosition(5, 0x88011), 0);
    EXPECT_EQ(map.PositionForKey(3, 38), 0x87FFE);
    EXPECT_EQ(map.PositionForKey(1, 38), -1);
    // What is set for 6 must also be found for 1 and 0.
    map.SetKey(6, 0x88000, 99);
    EXPECT_EQ(map.KeyForPosition(1, 0x88000), 99);
    EXPECT_EQ(map.KeyForPosition(0, 0x88000), 99);
    EXPECT_NE(map, DrumSetMap());
}

TEST(DrumSetMap, TheKeysOfADrumTrackFindPlaces)
{
    struct Case
    {
        std::vector<int> keys;
        int lineCount;
        std::vector<int32_t> steps; ///< from the bottom line
    };
    for (const Case& c : {Case{{42}, 1, {4}},
                          {{35, 42}, 2, {2, 6}},
                          {{35, 38, 42, 49}, 3, {2, 3, 4, 6}},
                          {{30, 31, 32, 33, 34, 35}, 2, {1, 2, 3, 5, 6, 7}},
                          {{30, 36, 38, 42, 46, 49, 51}, 5, {3, -8, -2, -1, 0, 4, 5}}}) {
        SCOPED_TRACE(c.keys.size());
        std::bitset<256> used;
        for (const int key : c.keys)
            used.set(key);
        DrumSetMap map;
        EXPECT_EQ(map.AssignUsedKeys(used), c.lineCount);
        // For the keys 35 and 42 on two lines the steps are 2 and 6, so they must lie at 0x88002
        // and 0x88006.
        for (size_t i = 0; i < c.keys.size(); ++i)
            EXPECT_EQ(map.PositionForKey(c.lineCount, c.keys[i]), 0x88000 + c.steps[i]) << c.keys[i];
    }
}

} // namespace vx
