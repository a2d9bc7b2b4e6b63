#pragma once

#include "Score/ScoreUnits.h"

#include <array>
#include <bitset>
#include <cstdint>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// Which General MIDI percussion key a note plays on a percussion staff, by its note position. There are five
/// sets, one for each number of visible staff lines, so staves of one line and of five lines can be laid out
/// differently.
///
/// It maps the note positions from FirstPosition to LastPosition; key 0 means none. A set is chosen by the number of
/// lines: 1 to 5, then 1 again for 6; no line at all counts as one.
class DrumSetMap
{
public:
    static constexpr int SetCount = 5;
    static constexpr int PositionCount = 25;
    static constexpr int32_t FirstPosition = NotePositionAt(-8);
    static constexpr int32_t LastPosition = FirstPosition + PositionCount - 1;

    DrumSetMap() { ResetToDefaults(); }
    void ResetToDefaults();

    int KeyForPosition(int lineCount, int32_t position) const; ///< Returns 0 outside the map.
    int32_t PositionForKey(int lineCount, int key) const; ///< Returns the lowest one, or -1 when the set lacks the key.
    void SetKey(int lineCount, int32_t position, int key); ///< Does nothing outside the map.

    /// Puts a key at FirstPosition + index. If the set had it elsewhere, the two note positions swap their keys.
    void PlaceKey(int lineCount, int index, int key);
    /// Makes room for the keys that a drum track uses. Returns the number of staff lines to write it on.
    int AssignUsedKeys(const std::bitset<256>& usedKeys);

    void Read(CEnfInStream& stream);
    void ReadLastSet(CEnfInStream& stream); ///< Files before version 576 have only this set.
    void Write(CEnfOutStream& stream) const;

    friend bool operator==(const DrumSetMap& a, const DrumSetMap& b) { return a.keys == b.keys; }
    friend bool operator!=(const DrumSetMap& a, const DrumSetMap& b) { return a.keys != b.keys; }

private:
    using Set = std::array<uint8_t, PositionCount>;

    Set& GetSet(int lineCount);
    const Set& GetSet(int lineCount) const { return const_cast<DrumSetMap*>(this)->GetSet(lineCount); }

    std::array<Set, SetCount> keys;
};

} // namespace vx
