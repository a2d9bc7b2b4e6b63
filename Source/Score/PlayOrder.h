#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CBarlineChunk;
class CMidiSystem;
class CSystem;

/// Whether repeated music ends or begins at the barline. What follows may then be repeated from there without a sign.
bool DividesRepeats(const CBarlineChunk& barline);

/// Whether a piece is over at the barline and another one begins, so that no repeat leads back over it.
bool DividesPieces(const CBarlineChunk& barline);

/// Whether the music from the bar on is repeated, when no sign says where from.
bool IsRepeatedFrom(const CSystem& bar);

struct PlayOrderEntry
{
    int barIndex;
    CSystem* bar;
    int pass; ///< how often the bar has been played before
};

/// The bars of a part in the order in which they are played, with repeats, endings and jumps written out; see
/// CPart::BuildPlayOrder. It holds until bars come or go.
///
/// Its times are ticks along this order, in which a repeated bar has several. A bar without a MIDI partner takes none.
class PlayOrder
{
public:
    const std::vector<PlayOrderEntry>& GetEntries() const { return entries; }
    int GetCount() const { return static_cast<int>(entries.size()); }
    bool IsEmpty() const { return entries.empty(); }
    void Append(const PlayOrderEntry& entry) { entries.push_back(entry); }
    void Reset() { entries.clear(); }

    /// Where the bar is first played. For one that never is, the nearest bar that is, on the sides that are asked for.
    /// -1 when there is none.
    int IndexOfBar(const CSystem& bar, bool searchForwards, bool searchBackwards) const;

    CMidiSystem* MidiSystemAt(int index) const; ///< null outside the range
    int32_t TicksBefore(int index) const;
    int32_t TotalTicks() const { return TicksBefore(GetCount()); }
    int IndexAtTime(int32_t time) const; ///< the first entry for earlier times, the last one for later times

private:
    int32_t EndOf(int index, int32_t start) const;

    std::vector<PlayOrderEntry> entries;
};

} // namespace vx
