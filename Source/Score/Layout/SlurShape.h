#pragma once

#include "Framework/Core/Geometry.h"

#include <array>
#include <cstdint>
#include <vector>

/// The curve of a slur over what lies under it. Lengths run along the slur in layout units, heights count as those of
/// elements, and "outwards" is away from the notes.
namespace vx {

/// What a slur has to keep clear of.
struct SlurObstacle
{
    double x;
    double height; ///< with the distance that the curve keeps
};

/// Returns how far the control points of a slur usually lie outwards from its ends.
double UsualSlurBend(double length, int32_t staffSpace);

/// Returns the points of CArcChunkData for a slur from one height to another. It bends further where the obstacles need
/// it; where that is too far, its nearer end moves out too.
std::array<CPoint, 4> ShapeSlur(double length, int32_t staffSpace, bool below, int32_t start, int32_t end,
                                const std::vector<SlurObstacle>& obstacles);

/// Returns whether a slur with these points keeps clear of the obstacles.
bool ClearsObstacles(const std::array<CPoint, 4>& points, double length, bool below,
                     const std::vector<SlurObstacle>& obstacles);

} // namespace vx
