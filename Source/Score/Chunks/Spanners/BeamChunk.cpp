/*
 * Turns the stems of a beam into the lines that one measure draws. GetSegments first collects
 * joints: the stems of this bar, plus at most one neighbour from an earlier bar and one from a
 * later bar. It then goes through neighbouring pairs of joints and gives shared beams and short
 * hooks. This needs the stems in score order.
 */
#include "Score/Chunks/Spanners/BeamChunk.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VoicePlacement.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

/// A stem as one piece sees it. Those in other bars stand at the piece's edges.
struct Joint
{
    int32_t x;
    CDurationChunk::BeamLevels levels;
    bool inThisBar;
};

} // namespace

CBeamChunk::CBeamChunk(CBeamChunkData& beam, CMeasure& measure) : CLongChunk(beam, measure) {}

CBeamChunkData& CBeamChunk::GetBeam() const { return static_cast<CBeamChunkData&>(GetData()); }

std::vector<CBeamChunk::Segment> CBeamChunk::GetSegments(int32_t leftEdge, int32_t rightEdge, int32_t hookLength) const
{
    std::vector<Joint> joints;
    const int bar = GetMeasure()->GetIndex();
    for (const CDurationChunk* stem : GetBeam().GetStems()) {
        // A hidden stem still counts when the whole beam is hidden or when FindPrintedTwin finds a
        // chunk for it.
        const bool isGone = stem->IsHidden() && !GetBeam().IsHidden() && FindPrintedTwin(*stem) == nullptr;
        if (stem->GetMeasure() == nullptr || isGone || GetBeam().IsAloneInLine(*stem))
            continue;
        const int stemBar = stem->GetMeasure()->GetIndex();
        // Drops earlier stems collected so far, so that only the nearest one before this bar is
        // left at the left edge.
        if (stemBar < bar)
            joints.clear();
        const int32_t x = stemBar < bar ? leftEdge : stemBar > bar ? rightEdge : stem->GetX();
        joints.push_back({x, stem->GetBeamLevels(false), stemBar == bar});
        if (stemBar > bar)
            break;
    }

    std::vector<Segment> segments;
    for (size_t i = 1; i < joints.size(); ++i) {
        const Joint& left = joints[i - 1];
        const Joint& right = joints[i];
        const int shared = std::min(left.levels.right, right.levels.left);
        if (shared > 0)
            segments.push_back({shared, left.x, right.x});
        // The hook counts all levels of its stem, shared ones included. With 3 levels on the left
        // and 1 on the right, one beam runs the whole way and a segment of 3 levels covers its
        // first hookLength. Stems of other bars get no hook here, as they only stand at the edge.
        if (left.inThisBar && left.levels.right > shared)
            segments.push_back({left.levels.right, left.x, left.x + hookLength});
        if (right.inThisBar && right.levels.left > shared)
            segments.push_back({right.levels.left, right.x - hookLength, right.x});
    }
    return segments;
}

} // namespace vx
