#pragma once

#include <cstdint>
#include <map>
#include <vector>

namespace vx {

class CBeamChunkData;
class CEditTransaction;
class CMeasure;
class CSystemManager;
class CTimeSignatureChunk;

/// Whether the length of a measure tells something about its metre and its rhythm.
bool CanBeJudged(const CMeasure& measure);

bool HoldsThreeEighths(const CBeamChunkData& beam);

/// Whether its beats are dotted, as in 6/8.
bool HasCompoundTime(const CMeasure& measure);

/// Those that can be judged, without those that hold only a whole rest. Null stands for the bars before the first time
/// signature.
std::vector<const CMeasure*> MeasuresUnder(const CSystemManager& manager, const CTimeSignatureChunk* metre);

using LengthVotes = std::map<int32_t, int>; ///< how many measures are so long
LengthVotes CountLengths(const std::vector<const CMeasure*>& measures);

/// Time signatures that were misread are corrected, or go, where their measures agree on it.
void RepairMetres(CEditTransaction& transaction, CSystemManager& manager);

} // namespace vx
