#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;

/// Stems under one beam, and single ones with flags, by their ids.
using StemGroups = std::vector<std::vector<int32_t>>;

/// Returns the groups that do not follow the metre. See Edits/MeasureBeaming.h.
StemGroups FindGroupsByHand(const CMeasure& measure);
/// Like Rebeam, but leaves these groups alone, also when some of their stems are gone, unless others have
/// joined them.
void RebeamAround(CEditTransaction& transaction, CMeasure& measure, const StemGroups& kept);

/// A chord that has come to its voice joins the beam of its beat there. Where a single other one stands in that beat,
/// the two get a new beam if told so. Sung notes keep their flags.
void JoinBeamOfBeat(CEditTransaction& transaction, CDurationChunk& stem, bool mayBeginBeam = true);

} // namespace vx
