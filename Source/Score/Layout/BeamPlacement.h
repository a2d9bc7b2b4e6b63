#pragma once

namespace vx {

class CStaff;
class CSystemManager;

/// Gives the beams of a staff their heights for the first layout. One between two staves is level, near its own notes:
/// it waits for CentreBeamsBetweenStaves.
void PlaceBeams(const CStaff& staff);

/// Puts the beams that lead from one staff to another halfway between the two, so that their stems are about equally
/// long on both sides. Takes the distance of the staves from the spaces around their measures. Returns whether there
/// are such beams.
bool CentreBeamsBetweenStaves(const CSystemManager& manager);

} // namespace vx
