/*
 * Makes the passage of an ossia staff and keeps its ends tidy at the barlines. MarkerMoved pulls
 * markers that stand close to an edge of their bar onto it, and FindStartX and FindEndX then draw
 * on those exact positions to place the passage at the bar's edge instead of at an anchor.
 */
#include "Score/Chunks/Spanners/OssiaChunkData.h"

#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"

#include <tuple>

namespace vx {

namespace {

constexpr int32_t SnapDistance = MeasureWidth / 20;

class COssiaChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    /// Its passage is clicked along the middle line: there is no sign of its own.
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override
    {
        AddBand(items, x, unit, flags, GetBasePitch() - HeightOfStep, GetBasePitch() + HeightOfStep);
    }

    bool IsCommandEnabled(const HitItem&, const ToolQuery& tool) const override
    {
        return tool.HasAny(editmode::Select) && !tool.picks;
    }
};

// The limits themselves do not snap: a marker at SnapDistance - 1 goes to 0, while one at
// SnapDistance stays where it is.
int32_t Snapped(int32_t position)
{
    return position < SnapDistance ? 0 : position > MeasureWidth - SnapDistance ? COssiaChunkData::RightEdge : position;
}

} // namespace

COssiaChunkData* CreateOssia(CEditTransaction& transaction, MeasurePosition start, MeasurePosition end)
{
    // Both measures must exist, as the loop compares their indices. It includes the last measure,
    // and those that are visible already add nothing to the transaction.
    for (CMeasure* measure = start.measure; measure != nullptr && measure->GetIndex() <= end.measure->GetIndex();
         measure = measure->GetNextSystemMeasure()) {
        if (!measure->IsVisible())
            measure->SetVisibleWithUndo(transaction, true);
    }
    return static_cast<COssiaChunkData*>(CLongChunkData::CreateWithUndo(transaction, tags::Ossia, 0, start, end));
}

void COssiaChunkData::MarkerMoved(CEditTransaction& transaction)
{
    CLongChunkEnd* start = GetStartMarker();
    CLongChunkEnd* end = GetEndMarker();
    if (start == nullptr || end == nullptr)
        return;
    // Both markers are looked at, whichever of them moved.
    int32_t from = Snapped(start->GetPosition());
    int32_t to = Snapped(end->GetPosition());
    // Both may have snapped to the same edge.
    if (start->GetMeasure() == end->GetMeasure() && from >= to)
        std::tie(from, to) = std::pair(to - 1, from + 1);
    // Writing only real changes keeps steps without effect out of the transaction.
    if (from != start->GetPosition())
        start->SetPositionWithUndo(transaction, from);
    if (to != end->GetPosition())
        end->SetPositionWithUndo(transaction, to);
}

int32_t COssiaChunkData::FindStartX(const CScoreObject& firstAnchor) const
{
    const CLongChunkEnd* start = GetStartMarker();
    return start != nullptr && start->GetPosition() == 0 ? 0 : CLongChunkData::FindStartX(firstAnchor);
}

int32_t COssiaChunkData::FindEndX(const CScoreObject& lastAnchor) const
{
    const CLongChunkEnd* end = GetEndMarker();
    const bool atEdge = end != nullptr && end->GetMeasure() != nullptr && end->GetPosition() == RightEdge;
    // The measure's width is its right edge; a marker anywhere else is placed by the base class.
    return atEdge ? end->GetMeasure()->GetSystemWidth() : CLongChunkData::FindEndX(lastAnchor);
}

std::unique_ptr<CLongChunk> COssiaChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<COssiaChunk>(*this, measure);
}

} // namespace vx
