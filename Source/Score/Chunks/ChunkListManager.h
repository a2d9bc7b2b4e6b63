#pragma once

#include "Score/ScoreObject.h"

#include <utility>
#include <vector>

namespace vx {

class CDurationChunk;
class CNoteChunk;
class CStaff;
class CStemChunk;
class CVerticalEventChunk;

/// Gathers the chunks of one class out of a selection, for a command that puts something over them:
///
///     CStemListManager stems;
///     if (stems.CollectChunks(selection) == 0 || stems.KeepStaff(staff) == 0)
///         return;
///     stems.Sort();
///     ... stems.GetFirst(), stems.GetLast(), stems.GetHighestTop()
template <class Chunk>
class CChunkListManager
{
public:
    size_t CollectChunks(const ScoreObjectList& objects); ///< Returns how many it has added.
    // Both return how many are left.
    size_t KeepStaff(const CStaff& staff);
    size_t KeepVerticalEvent(const CVerticalEventChunk& event);
    void Sort(); ///< By bar and position; the notes of one event from the lowest to the highest.

    const std::vector<Chunk*>& GetChunks() const { return chunks; }
    Chunk& GetFirst() const { return *chunks.front(); } ///< The list must not be empty.
    Chunk& GetLast() const { return *chunks.back(); }

    // The heights that all voices of their events reach; the largest number and 0 for an empty list
    int32_t GetLowestBottom() const;
    int32_t GetHighestTop() const;

private:
    std::vector<Chunk*> chunks;
};

using CDurationChunkListManager = CChunkListManager<CDurationChunk>;
using CStemListManager = CChunkListManager<CStemChunk>;
using CVeListManager = CChunkListManager<CVerticalEventChunk>;

class CNoteChunkListManager : public CChunkListManager<CNoteChunk>
{
public:
    /// Returns the lowest and the highest note position; the largest number and 0 for an empty list.
    std::pair<int32_t, int32_t> GetPositionRange() const;
};

} // namespace vx
