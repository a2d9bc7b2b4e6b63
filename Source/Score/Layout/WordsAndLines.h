#pragma once

#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/NoteExtents.h"

namespace vx {

class CStaff;
class StaffLine;
class StaffObstacles;

// The first layout of what stands around a staff beside dynamics, chord symbols and tempos. Each sign whose side is
// given takes the next free height; all others stay where they are.

/// Numbers of fingers go to their notes: slurs pass over them.
void PlaceFingerings(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides);
/// Trills, and octave lines over them.
void PlaceLinesOverNotes(StaffObstacles& obstacles, const CStaff& staff, const SymbolSides& sides);
constexpr int32_t HeightOfPedalHook = Steps(3);
/// Those that begin in a line of music have the same height.
void PlacePedalLines(StaffObstacles& obstacles, const StaffLine& line, const SymbolSides& sides);
/// Texts and rehearsal marks.
void PlaceWords(StaffObstacles& obstacles, const StaffLine& line, const SymbolSides& sides);

} // namespace vx
