#include "Score/Operations/ScoreOperations.h"

#include "Score/Part.h"

namespace vx {

ScoreDrumTrackSetting::Value ScoreDrumTrackSetting::Get(const CScore& score) const
{
    return {score.GetDrumTrackPlan(), score.GetDrumPart() == nullptr ? 0 : score.GetDrumPart()->GetId()};
}

void ScoreDrumTrackSetting::Set(CScore& score, const Value& drumTrack) const
{
    score.SetDrumTrack(drumTrack.first, score.FindPartById(drumTrack.second));
}

} // namespace vx
