/*
 * Ties an element to its measure and works out when it sounds. Staff and part are reached through
 * the measure and are null while there is none. The time comes from the nearest beat over a rest,
 * from the event the sign belongs to, or from interpolation between the neighbouring events, in
 * that order.
 */
#include "Score/Chunks/MeasureChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/SignsOverRests.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

CStaff* CMeasureChunk::GetStaff() const { return measure == nullptr ? nullptr : &measure->GetStaff(); }

CPart* CMeasureChunk::GetPart() const { return measure == nullptr ? nullptr : &measure->GetSystem().GetPart(); }

// The element must be in a measure, which gives up its ownership to the caller.
std::unique_ptr<CMeasureChunk> CMeasureChunk::DetachFromMeasure() { return measure->RemoveChunk(*this); }

bool CMeasureChunk::HasSelection(RecordTag wanted) const { return IsSelected() && (wanted == 0 || wanted == tag); }

// The bar index fills the upper 32 bits, so it outweighs any position: bar 1 at position 5 gives
// 4294967301. Adding the signed position keeps a text at -1 in bar 1 behind everything in bar 0.
int64_t CMeasureChunk::GetBarPositionKey() const { return (int64_t{measure->GetIndex()} << 32) + position; }

int32_t CMeasureChunk::GetTime() const
{
    // Vertical events stop here, so this version never searches for neighbours on their behalf.
    if (measure == nullptr || tag == tags::VerticalEvent)
        return 0;
    const bool isPlaced = !IsHidden() || tag == tags::TempoSymbol; // A player may hide the words that others show.
    if (CountsWithNotes() && isPlaced && tag != tags::TempoRubato && StandsOverRest(*measure, position))
        return NearestBeatOverRest(*measure, position);
    if (const CVerticalEventChunk* event = CountsWithNotes() ? measure->FindEventOfSign(*this) : nullptr)
        return std::max(event->GetTime(), 0);
    const CMeasureChunk* before = measure->FindPrevChunkByTag(this, tags::VerticalEvent);
    const CMeasureChunk* after = measure->FindNextChunkByTag(this, tags::VerticalEvent);
    // Without a neighbour, the edges of the measure stand in for it. The values are 64 bits wide
    // so that the product below cannot overflow.
    const int64_t fromPosition = before == nullptr ? 0 : before->position;
    const int64_t toPosition = after == nullptr ? MeasureWidth : after->position;
    const int64_t fromTime = before == nullptr ? 0 : before->GetTime();
    const int64_t toTime = after == nullptr ? measure->GetMeasureLength() : after->GetTime();
    // This also keeps the division below from dividing by zero when both neighbours share a
    // position.
    if (toPosition <= fromPosition || toTime < fromTime) // behind all that the metre has room for
        return static_cast<int32_t>(fromTime);
    // Between events at position 1000, time 0 and position 3000, time 480, an element at 1500 gets
    // 480 * 500 / 2000 = 120. A position left of the measure counts as 0.
    return static_cast<int32_t>(fromTime + (toTime - fromTime) * (std::max(position, 0) - fromPosition) /
                                               (toPosition - fromPosition));
}

int32_t CMeasureChunk::GetLinearX() const { return measure->XOfPosition(position); }

void CMeasureChunk::ReadBody(CEnfInStream& stream)
{
    SetLink(OwnerLink, stream.Read<int32_t>());
    position = stream.Read<int32_t>();
}

void CMeasureChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    // An id of 0 stands for no measure.
    stream.Write<int32_t>(measure == nullptr ? 0 : measure->GetId());
    stream.Write<int32_t>(position);
}

} // namespace vx
