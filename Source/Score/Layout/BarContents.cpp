/*
 * Lists what a staff shows in one bar, as stretches with a height, for code that has to keep clear
 * of it. ForEachAtStaff takes the chunks of the measure first, then the points of slurs, then the
 * pieces of spanners that run through the bar. Each find passes through one filter for its height
 * before the caller's function sees it. KindsInside and KindsOutside derive lists of kinds from
 * the order of SignTable, which can serve to choose what is told.
 */
#include "Score/Layout/BarContents.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Layout/Fermatas.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

/// The number stands beyond the bracket, and takes only the room of its letters.
template <class Function>
void TellTuplet(const CTupletChunkData& tuplet, const CMeasure& measure, int32_t from, int32_t to, Function tell)
{
    // With a list in braces, minmax returns values. With two plain arguments it would return
    // references to temporaries that end with this statement.
    const auto [lower, upper] =
        std::minmax({CompleteHeight(tuplet.GetStartHeight()), CompleteHeight(tuplet.GetEndHeight())});
    const Extent number = ExtentOfTuplet(tuplet);
    // A tuplet in several pieces has no single middle in this bar, so the whole stretch gets the
    // height of the number.
    if (tuplet.GetPieces().size() != 1)
        return tell(tags::Tuplet, from, to, number);
    // The hooks point to the notes, up from a bracket below them and down from one above, and
    // widen the extent on that side.
    if (measure.GetScore().GetDocument().GetPageInt(setting::TupletBracket) != setting::NoBracket)
        tell(tags::Tuplet, from, to,
             {upper + (tuplet.IsBelow() ? HookOfTuplet : 0), lower - (tuplet.IsBelow() ? 0 : HookOfTuplet)});
    // The number is centred: between 100 and 500, with a half width of 40, it takes 260 to 340.
    const int32_t half = HalfWidthOfNumber(tuplet, measure);
    tell(tags::Tuplet, (from + to) / 2 - half, (from + to) / 2 + half, number);
}

Extent ExtentOfSlur(const CSlurChunkData& slur)
{
    // A cubic curve whose two controls lie equally high above its ends rises to three quarters of
    // that height in the middle.
    constexpr double ShareAtMiddle = 0.75; // of its bend
    const auto [lower, upper] =
        std::minmax({CompleteHeight(slur.GetEndHeight(true)), CompleteHeight(slur.GetEndHeight(false))});
    // The 0 stands for the line between the ends, so that a slur bent to one side does not shrink
    // on the other. Ends at 100 and 120 with controls at 40 and 60 give an extent from 100 to 165.
    const auto [least, most] = std::minmax(
        {slur.GetPoints()[CSlurChunkData::FirstControl].y, slur.GetPoints()[CSlurChunkData::SecondControl].y, 0});
    return {upper + static_cast<int32_t>(most * ShareAtMiddle), lower + static_cast<int32_t>(least * ShareAtMiddle)};
}

} // namespace

void ForEachAtStaff(const CMeasure& measure, const std::vector<RecordTag>& kinds,
                    const std::function<void(const AtStaff&)>& function, SlursAtStaff slurs)
{
    const auto isWanted = [&](RecordTag tag) { return std::find(kinds.begin(), kinds.end(), tag) != kinds.end(); };
    const auto tell = [&](RecordTag tag, int32_t from, int32_t to, Extent extent) {
        // Both edges must be heights of this staff: what has been moved to another one is dropped
        // here, whatever its kind.
        if (IsOwnHeight(extent.top) && IsOwnHeight(extent.bottom))
            function({tag, from, to, extent});
    };
    const bool wantsChords = isWanted(tags::VerticalEvent);
    const bool wantsFermatas = isWanted(tags::Fermata);
    const int32_t widthOfHead = measure.GetLayoutClearance();
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag != tags::VerticalEvent) {
            // A chunk for which StaffSign finds no sign is passed over; of a sign in the bar the
            // first stretch is enough.
            if (const auto sign = isWanted(chunk->tag) ? StaffSign::Find(*chunk) : std::nullopt)
                tell(chunk->tag, sign->GetStretches().front().from, sign->GetStretches().front().to, sign->GetExtent());
            continue;
        }
        if (!wantsChords && !wantsFermatas)
            continue;
        const int32_t from = chunk->GetPosition();
        for (const CDurationChunk* voice : static_cast<const CVerticalEventChunk&>(*chunk).CollectVoices()) {
            if (wantsFermatas && voice->GetFermata() != 0 && !voice->IsHidden())
                tell(tags::Fermata, from, from + widthOfHead, ExtentOfFermata(*voice, slurs));
            // A hidden chord still counts when it has a beam, but its fermata does not.
            if (wantsChords && (!voice->IsHidden() || voice->HasBeam()))
                tell(tags::VerticalEvent, from, from + widthOfHead, ExtentOf(*voice));
        }
    }
    if (isWanted(tags::Slur) && slurs == SlursAtStaff::Points) {
        ForEachPointOfSlurs(measure, [&](int32_t x, int32_t height) {
            tell(tags::Slur, measure.PositionOfX(x), measure.PositionOfX(x), {height, height});
        });
    }
    for (const CLongChunk* piece : measure.GetPieces()) {
        CLongChunkData& spanner = piece->GetData();
        // Slurs that have been told as points above must not come again as wholes.
        if (!isWanted(spanner.tag) || spanner.IsHidden() ||
            (spanner.tag == tags::Slur && slurs == SlursAtStaff::Points))
            continue;
        if (spanner.tag == tags::Tuplet || spanner.tag == tags::Slur) {
            // Where the spanner goes on into a neighbouring bar, its piece reaches to the edge of
            // this one, at 0 or MeasureWidth.
            const int32_t from = piece->IsFirstPiece() ? spanner.GetStartMarker()->GetPosition() : 0;
            const int32_t to = piece->IsLastPiece() ? spanner.GetEndMarker()->GetPosition() : MeasureWidth;
            if (spanner.tag == tags::Tuplet)
                TellTuplet(static_cast<const CTupletChunkData&>(spanner), measure, from, to, tell);
            else
                tell(spanner.tag, from, to, ExtentOfSlur(static_cast<const CSlurChunkData&>(spanner)));
            continue;
        }
        const StaffSign sign(spanner);
        for (const StaffSign::Stretch& stretch : sign.GetStretches()) {
            // The sign may have stretches in several bars, but all share its one extent.
            if (stretch.measure == &measure)
                tell(spanner.tag, stretch.from, stretch.to, sign.GetExtent());
        }
    }
}

std::vector<RecordTag> KindsInside(RecordTag kind)
{
    std::vector<RecordTag> kinds = {tags::VerticalEvent, tags::Slur};
    // SignTable is ordered from the inside outwards. The kind has to be in it, because nothing
    // else ends this loop.
    for (const Sign* sign = std::begin(SignTable); sign->tag != kind; ++sign)
        kinds.push_back(sign->tag);
    return kinds;
}

std::vector<RecordTag> KindsOutside(RecordTag kind)
{
    std::vector<RecordTag> kinds;
    // This walks on from the entry itself, so SignOf has to return a reference into SignTable and
    // not to a copy.
    for (const Sign* sign = &SignOf(kind) + 1; sign != std::end(SignTable); ++sign)
        kinds.push_back(sign->tag);
    return kinds;
}

} // namespace vx
