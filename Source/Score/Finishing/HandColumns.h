#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace vx {

class CMeasure;
class CVerticalEventChunk;

/// The two staves of a piano in one bar, the upper one first.
using Hands = std::array<CMeasure*, 2>;

/// What begins at one moment on both staves.
struct HandColumn
{
    int32_t position = 0;
    int32_t time = 0;
    std::array<CVerticalEventChunk*, 2> events{}; ///< null on a staff that begins nothing
};

/// By what stands above one another, without grace notes. The times are left at 0.
std::vector<HandColumn> CollectColumns(const Hands& hands);

} // namespace vx
