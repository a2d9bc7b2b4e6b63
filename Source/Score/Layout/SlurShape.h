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

/// A clef or a rest, with the distance that the curve keeps. What would run through it passes over it.
struct SlurSign
{
    double left;
    double right;
    double top;
    double bottom;
};

/// Returns how far the control points of a slur usually lie outwards from its ends.
double UsualSlurBend(double length, int32_t staffSpace);

/// Returns the points of CArcChunkData for a slur from one height to another. It bends further where the obstacles need
/// it; where that is too far, its nearer end moves out too.
std::array<CPoint, 4> ShapeSlur(double length, int32_t staffSpace, bool below, int32_t start, int32_t end,
                                const std::vector<SlurObstacle>& obstacles, const std::vector<SlurSign>& signs = {});

/// A slur over the end of a line shows each of its halves as an arc of its own: it rises from its note, and runs out
/// where the line ends. Returns the points of a half that is so long, from those of the slur.
std::array<CPoint, 4> HalfOfSlur(const std::array<CPoint, 4>& points, bool first, double length);

/// The end of a slur and the control point beside it.
struct SlurEnd
{
    CPoint end;
    CPoint control;
};
/// Returns the end of a slur so that its half passes over the obstacles. Their x counts from that end.
SlurEnd ShapeHalfSlur(double length, int32_t staffSpace, bool below, int32_t height,
                      const std::vector<SlurObstacle>& obstacles, const std::vector<SlurSign>& signs = {});

/// Returns the height of a slur with these points at an x between its ends.
double SlurHeightAt(const std::array<CPoint, 4>& points, double length, double x);

/// Returns whether a slur with these points keeps clear of the obstacles.
bool ClearsObstacles(const std::array<CPoint, 4>& points, double length, bool below,
                     const std::vector<SlurObstacle>& obstacles);
bool CrossesSign(const std::array<CPoint, 4>& points, double length, const SlurSign& sign);

} // namespace vx
