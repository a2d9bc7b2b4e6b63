#pragma once

#include <cstdint>

/// The ids by which LoadCursorById knows the system's own cursors.
namespace vx::system_cursor {

constexpr int32_t Arrow = 32512;
constexpr int32_t Cross = 32515;

// For sizing and moving
constexpr int32_t NorthWestSouthEast = 32642;
constexpr int32_t NorthEastSouthWest = 32643;
constexpr int32_t WestEast = 32644;
constexpr int32_t NorthSouth = 32645;
constexpr int32_t AllDirections = 32646;

} // namespace vx::system_cursor
