#pragma once

#include "Score/ScoreUnits.h"

#include <array>
#include <cstddef>
#include <stdexcept>
#include <vector>

namespace vx {

/// The chunks of one moment, one for each voice at most. It needs no memory of its own, because layouts ask for it all
/// the time. It becomes a vector where one is wanted.
template <class Chunk>
class VoiceList
{
public:
    void Add(Chunk* chunk) { chunks[count++] = chunk; }

    size_t size() const { return count; }
    bool empty() const { return count == 0; }
    Chunk* front() const { return chunks.front(); }
    Chunk* operator[](size_t index) const { return chunks[index]; }
    Chunk* at(size_t index) const { return index < count ? chunks[index] : throw std::out_of_range("VoiceList"); }
    Chunk** begin() { return chunks.data(); }
    Chunk** end() { return chunks.data() + count; }
    Chunk* const* begin() const { return chunks.data(); }
    Chunk* const* end() const { return chunks.data() + count; }
    operator std::vector<Chunk*>() const { return {begin(), end()}; }

private:
    static constexpr size_t VoiceCount = VoicesOfStaff;

    std::array<Chunk*, VoiceCount> chunks = {};
    size_t count = 0;
};

} // namespace vx
