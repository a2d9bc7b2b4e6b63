#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SymbolSides.h"

#include <array>
#include <functional>
#include <optional>
#include <vector>

namespace vx {

class CDurationChunk;
class CMeasure;
class CNoteChunk;
class CSlurChunkData;
class CStaff;
class SystemLine;

/// Returns on which side the program puts a slur. Alone on its staff it lies at the heads, among other voices at the
/// stems. One between two staves lies above, and so does one over a phrase that is sung.
bool SlurLiesBelow(const CSlurChunkData& slur, const SymbolSides& sides);

/// Shapes the slurs of a staff, once its bars stand in their lines: each passes over its notes, and over the ties and
/// the shorter slurs under it. Those that lead to another staff wait for BendSlursBetweenStaves.
///
/// Tells the function what ties and slurs take: a measure, two x in it, and the heights between which they lie there.
void PlaceSlurs(CStaff& staff, const SymbolSides& sides, const std::vector<SystemLine*>& lines,
                const std::function<void(const CMeasure&, int32_t, int32_t, Extent)>& takeRoom);

using AddObstacle = std::function<void(int32_t, int32_t)>; ///< with its x in the bar and its height
using CollectObstacles = std::function<void(const CMeasure&, const AddObstacle&)>;

/// Tells the function what a slur has to pass over in one of the bars that it crosses: the x in the bar and the height,
/// with the distance that it keeps, of its chords with their marks, and of their accidentals.
void CollectSlurObstacles(const CSlurChunkData& slur, const CMeasure& measure, bool below, const AddObstacle& add);

/// Calls the function with points of the slurs in the measure, as they are drawn at the ends of their lines.
void ForEachPointOfSlurs(const CMeasure& measure, const AddObstacle& function, int pointsInBar = 8);

/// Returns the points of a slur that is drawn in parts because a line ends under it; nothing for any other. It begins
/// and ends at the heights that it has.
std::optional<std::array<CPoint, 4>> ShapeSlurOverLineEnd(const CSlurChunkData& slur, bool below,
                                                          const CollectObstacles& collect);

/// Tells the function what else a slur may not run through in the measure, each with the x of its two sides: the new
/// clefs, and the rests but for those at its ends.
void CollectSlurSigns(const CSlurChunkData& slur, const CMeasure& measure,
                      const std::function<void(int32_t, int32_t, Extent)>& add);

/// Returns the points of a slur in a line that it crosses from end to end, in bars that are so long together: it is
/// nearly level, beyond all its notes there.
std::array<CPoint, 4> MiddleOfSlur(const CSlurChunkData& slur, bool below, const CMeasure& first, const CMeasure& last,
                                   int32_t length);

} // namespace vx
