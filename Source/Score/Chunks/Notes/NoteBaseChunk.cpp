/*
 * Lets a note answer through its stem: event, measure, voice and hiding come from there, and read
 * as null, -1 or false while it has none. The velocity is the note's own, and is scaled on each
 * request by the dynamic mark that the stem finds, so a changed mark needs no update here. Ties
 * lead to the notes before and after. For recognised pages, a head is also measured against the
 * end of an arc.
 */
#include "Score/Chunks/Notes/NoteBaseChunk.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Measure.h"

#include <algorithm>
#include <cstdint>

namespace vx {

CNoteBaseChunk::~CNoteBaseChunk()
{
    // The list copies both pointers first, so the loop does not depend on what a tie does to these
    // fields.
    for (CTieChunkData* tie : {incomingTie, outgoingTie}) {
        if (tie != nullptr)
            tie->RemoveNote(*this);
    }
}

CNoteBaseChunk* CNoteBaseChunk::GetNextTiedNote() const
{
    return outgoingTie == nullptr ? nullptr : outgoingTie->GetEndNote();
}

CNoteBaseChunk* CNoteBaseChunk::GetPrevTiedNote() const
{
    return incomingTie == nullptr ? nullptr : incomingTie->GetStartNote();
}

CVerticalEventChunk* CNoteBaseChunk::GetVerticalEvent() const
{
    return stem == nullptr ? nullptr : stem->GetVerticalEvent();
}

CMeasure* CNoteBaseChunk::GetMeasure() const { return stem == nullptr ? nullptr : stem->GetMeasure(); }

bool CNoteBaseChunk::IsGrace() const { return stem != nullptr && stem->GetGraceKind() != CVerticalEventChunk::NoGrace; }

bool CNoteBaseChunk::IsHighlighted() const { return highlighted || (stem != nullptr && stem->IsHighlighted()); }

bool CNoteBaseChunk::IsHidden() const { return stem != nullptr && stem->IsHidden(); }

int CNoteBaseChunk::GetVoice() const { return stem == nullptr ? -1 : stem->GetVoice(); }

// Velocity

int32_t CNoteBaseChunk::GetDynamicVelocity() const
{
    const CDynaSymbolChunk* dynamic = stem == nullptr ? nullptr : stem->GetDynamicsSource();
    return dynamic == nullptr ? DefaultVelocity : dynamic->GetVolume();
}

int32_t CNoteBaseChunk::GetVelocity() const
{
    // Multiplying first keeps the precision: a stored 60 under a mark of 100 gives 6000 / 85 = 70.
    // Without a mark the stored value comes out unchanged.
    const int32_t played = velocity * GetDynamicVelocity() / DefaultVelocity;
    return stem != nullptr && stem->GetGraceKind() == CVerticalEventChunk::Acciaccatura ? played * 5 / 4 : played;
}

void CNoteBaseChunk::SetStoredVelocity(int32_t value)
{
    // Without the clamp the cast would wrap, and 300 would become 44 instead of 255.
    velocity = static_cast<uint8_t>(std::clamp<int32_t>(value, 0, UINT8_MAX));
    if (GetMeasure() != nullptr)
        GetMeasure()->ContentsChanged();
}

int32_t CNoteBaseChunk::GetParam(Param param) const { return param == VelocityParam ? velocity : 0; }

void CNoteBaseChunk::SetParam(Param param, int32_t value)
{
    if (param == VelocityParam)
        SetStoredVelocity(value);
}

// Recognition

std::optional<int64_t> CNoteBaseChunk::IsNearRecognisedPoint(const ArcEnd& end) const
{
    constexpr int ReachAcrossInWidths = 3;
    constexpr int ReachInDiagonals = 5;
    const CRect& head = recogRect.rect;
    const int64_t width = head.Width();
    const int64_t height = head.Height();

    // An arc bends away from its notes, so it may end further off on that side.
    const int64_t farReach = height * 6 / 5;
    // For a head 20 high the reaches are 24 and 10, so an arc below may end from 10 above its top
    // to 24 below its bottom.
    const int64_t nearReach = height / 2;
    const bool inColumn = end.isStart ? end.point.x >= head.left - ReachAcrossInWidths * width
                                      : end.point.x <= head.right + ReachAcrossInWidths * width;
    const bool inRow = end.point.y >= head.top - (end.belowNotes ? nearReach : farReach) &&
                       end.point.y <= head.bottom + (end.belowNotes ? farReach : nearReach);
    if (!inColumn || !inRow)
        return std::nullopt;

    const int64_t dx = end.point.x - (head.left + head.right) / 2;
    int64_t dy = end.point.y - (head.top + head.bottom) / 2;
    // Height on the arc's own side counts double: 10 below the centre adds 400 for an arc below,
    // but 100 for one above.
    if ((dy > 0) == end.belowNotes)
        dy *= 2;
    const int64_t squared = dx * dx + dy * dy;
    // Squares are compared, so no root is needed. A head without any size has a limit of 0 and
    // never matches.
    if (squared >= ReachInDiagonals * ReachInDiagonals * (width * width + height * height))
        return std::nullopt;
    return squared;
}

} // namespace vx
