#pragma once

#include <vector>

/// Beams that follow from the metre, or from another measure. These read the times of the events.
namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;

void AutoBeam(CEditTransaction& transaction, CMeasure& measure); ///< Keeps all beams, and joins the stems without one.
void AutoBeamVoice(CEditTransaction& transaction, CMeasure& measure, const std::vector<CDurationChunk*>& stems);
/// Also replaces the beams that do not follow the metre. Those of grace notes and those over a barline stay.
void Rebeam(CEditTransaction& transaction, CMeasure& measure);
/// Beams its stems over the same stretches of time as those of the other measure.
void CopyBeamingFrom(CEditTransaction& transaction, CMeasure& measure, const CMeasure& other);

} // namespace vx
