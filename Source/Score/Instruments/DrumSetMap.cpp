/*
 * Looks up and changes percussion keys in one table per number of staff lines. GetSet picks the
 * table, and subtracting FirstPosition turns a note position into an index. AssignUsedKeys fits a
 * table to the keys of a track and returns the line count that leads back to it. The tables are
 * read and written as raw bytes, so their number, order and size are part of the file format.
 */
#include "Score/Instruments/DrumSetMap.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <algorithm>
#include <vector>

namespace vx {

/// The widest set; each smaller one lacks two more places at either end.
constexpr std::array<uint8_t, DrumSetMap::PositionCount> DefaultKeys = {
    36, 61, 60, 63, 35, 37, 38, 42, 46, 44, 45, 69, 49, 51, 53, 74, 54, 55, 56, 76, 57, 75, 59, 79, 81,
};
constexpr int Middle = DrumSetMap::PositionCount / 2;

void DrumSetMap::ResetToDefaults()
{
    for (int set = 0; set < SetCount; ++set) {
        // 0 for the widest set and 8 for the first, which keeps only the 9 keys at places 8 to 16.
        const int missing = 2 * (SetCount - 1 - set);
        keys[set].fill(0);
        std::copy(DefaultKeys.begin() + missing, DefaultKeys.end() - missing, keys[set].begin() + missing);
    }
}

// 0 and 1 lines both give index 0, 5 gives 4, and 6 wraps round to 0.
DrumSetMap::Set& DrumSetMap::GetSet(int lineCount) { return keys[(std::max(lineCount, 1) - 1) % SetCount]; }

int DrumSetMap::KeyForPosition(int lineCount, int32_t position) const
{
    return position < FirstPosition || position > LastPosition ? 0 : GetSet(lineCount)[position - FirstPosition];
}

int32_t DrumSetMap::PositionForKey(int lineCount, int key) const
{
    const Set& set = GetSet(lineCount);
    const auto found = std::find(set.begin(), set.end(), key);
    return found == set.end() ? -1 : FirstPosition + static_cast<int32_t>(found - set.begin());
}

void DrumSetMap::SetKey(int lineCount, int32_t position, int key)
{
    if (position >= FirstPosition && position <= LastPosition)
        GetSet(lineCount)[position - FirstPosition] = static_cast<uint8_t>(key);
}

// The index is not checked and must be from 0 to PositionCount - 1.
void DrumSetMap::PlaceKey(int lineCount, int index, int key)
{
    Set& set = GetSet(lineCount);
    const auto holder = std::find(set.begin(), set.end(), key);
    // The old holder must get its new key before set[index] is overwritten.
    if (holder != set.end())
        *holder = set[index];
    set[index] = static_cast<uint8_t>(key);
}

int DrumSetMap::AssignUsedKeys(const std::bitset<256>& usedKeys)
{
    std::vector<int> used;
    // Goes upwards, so used is sorted as the places in the layouts expect.
    for (size_t key = 0; key < usedKeys.size(); ++key) {
        if (usedKeys[key])
            used.push_back(static_cast<int>(key));
    }

    struct Layout
    {
        int lineCount;
        std::vector<int> places; ///< for the keys, from the lowest one on
    };
    static const Layout layouts[] = {
        {1, {12}},                    // one key
        {2, {10, 14}},                // two
        {3, {10, 12, 14}},            //
        {3, {10, 11, 12, 14}},        //
        {3, {10, 11, 12, 13, 14}},    //
        {2, {9, 10, 11, 13, 14, 15}}, // six
    };
    // Each layout has as many places as its number in the list, counted from 1. No key at all, or
    // more than six, goes on to the widest set.
    if (!used.empty() && used.size() <= std::size(layouts)) {
        const Layout& layout = layouts[used.size() - 1];
        for (size_t i = 0; i < used.size(); ++i)
            PlaceKey(layout.lineCount, layout.places[i], used[i]);
        return layout.lineCount;
    }

    // More keys stay where the widest set has them; the others go to places that are not needed, from the middle out.
    Set& set = GetSet(SetCount);
    const auto findFreePlace = [&]() -> int {
        // Tries 12, 13, 11, 14, 10 and so on. A place is free if its key is unused; once filled it
        // holds a used key and is not offered again.
        for (int distance = 0; distance < Middle; ++distance) {
            for (const int place : {Middle + distance, Middle - distance}) {
                if (!usedKeys[set[place]])
                    return place;
            }
        }
        return -1;
    };
    for (const int key : used) {
        if (std::find(set.begin(), set.end(), key) != set.end())
            continue;
        const int place = findFreePlace();
        // The remaining keys would find no place either.
        if (place < 0)
            break;
        set[place] = static_cast<uint8_t>(key);
    }
    return SetCount;
}

void DrumSetMap::Read(CEnfInStream& stream)
{
    for (Set& set : keys)
        stream.ReadRaw(set.data(), set.size());
}

// Leaves the other four sets as they were.
void DrumSetMap::ReadLastSet(CEnfInStream& stream) { stream.ReadRaw(keys.back().data(), keys.back().size()); }

void DrumSetMap::Write(CEnfOutStream& stream) const
{
    for (const Set& set : keys)
        stream.WriteRaw(set.data(), set.size());
}

} // namespace vx
