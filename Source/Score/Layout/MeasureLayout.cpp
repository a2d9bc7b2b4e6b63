// Where the contents of a measure stand on the page.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

/// Keeps what is worked out from the numbers of a damaged file far from overflowing.
int32_t Bounded(double length) { return static_cast<int32_t>(std::clamp(length, -1e8, 1e8)); }

int32_t HeadWidthAsPositions(int32_t staffSpace, int32_t width)
{
    return Bounded(static_cast<double>(staffSpace * 9 / 8) / width * MeasureWidth);
}

} // namespace

int32_t CMeasure::GetSystemWidth() const { return bar->GetWidth(); }

int32_t CMeasure::GetSystemNominalWidth() const { return bar->GetNominalWidth(); }

int32_t CMeasure::GetContentLeft() const { return bar->GetContentLeft(); }

int32_t CMeasure::GetContentWidth() const
{
    return std::max(bar->GetWidth() - bar->GetContentLeft() - bar->GetContentRight(), 1);
}

int32_t CMeasure::XOfPosition(int32_t position) const
{
    return Bounded(GetContentLeft() + static_cast<double>(GetContentWidth()) * position / MeasureWidth);
}

int32_t CMeasure::PositionOfX(int32_t x) const
{
    return Bounded(static_cast<double>(x - GetContentLeft()) / GetContentWidth() * MeasureWidth);
}

void CMeasure::SetRowLineSpacing(int32_t staffSpace)
{
    if (rowLineSpacing != staffSpace)
        bar->SpannersAreOutdated();
    rowLineSpacing = staffSpace;
}

CMeasure* CMeasure::GetNextShownStaffMeasure() const
{
    CMeasure* measure = GetNextStaffMeasure();
    while (measure != nullptr && !measure->shownInLine)
        measure = measure->GetNextStaffMeasure();
    return measure;
}

CMeasure* CMeasure::GetPrevShownStaffMeasure() const
{
    CMeasure* measure = GetPrevStaffMeasure();
    while (measure != nullptr && !measure->shownInLine)
        measure = measure->GetPrevStaffMeasure();
    return measure;
}

int32_t CMeasure::GetLayoutClearance() const { return HeadWidthAsPositions(rowLineSpacing, GetContentWidth()); }

int32_t CMeasure::GetNominalClearance() const
{
    return HeadWidthAsPositions(params[LineSpacing], bar->GetRoomForNotes());
}

CVerticalEventChunk* CMeasure::FindEventOfSign(int32_t position) const
{
    CMeasureChunk* before = nullptr;
    CMeasureChunk* after = nullptr;
    for (const auto& chunk : chunks) {
        if (chunk->tag != tags::VerticalEvent)
            continue;
        if (chunk->GetPosition() > position) {
            after = chunk.get();
            break;
        }
        before = chunk.get();
    }
    const int64_t head = GetNominalClearance();
    const int64_t behind = before == nullptr ? INT32_MAX : int64_t{position} - before->GetPosition();
    const int64_t ahead = after == nullptr ? INT32_MAX : int64_t{after->GetPosition()} - position;
    if (behind + ahead < head || head > MeasureWidth) // The bar has not been laid out yet.
        return nullptr;
    // More signs begin behind the start of their head than before it, and some only at its end.
    const bool isOfNext = 2 * ahead <= behind;
    const bool standsAtHead = isOfNext ? ahead <= head : behind <= head * 3 / 2;
    return standsAtHead ? static_cast<CVerticalEventChunk*>(isOfNext ? after : before) : nullptr;
}

CVerticalEventChunk* CMeasure::FindEventOfSign(const CMeasureChunk& sign) const
{
    CVerticalEventChunk* event = FindEventOfSign(sign.GetPosition());
    const CMeasureChunk* shown = event == nullptr ? nullptr : FindShownTwin(sign);
    const CMeasure* otherHand = shown == nullptr ? nullptr : shown->GetMeasure();
    if (otherHand == nullptr || otherHand->GetWholeMeasureRest() != nullptr) // That stands in the middle.
        return event;
    // Lines find their notes before these have their times, so the places have to tell which notes begin together.
    const CVerticalEventChunk* other = otherHand->FindEventOfSign(shown->GetPosition());
    const bool beginTogether =
        other == nullptr || std::abs(other->GetPosition() - event->GetPosition()) <= GetNominalClearance() / 2;
    return beginTogether ? event : nullptr;
}

} // namespace vx
