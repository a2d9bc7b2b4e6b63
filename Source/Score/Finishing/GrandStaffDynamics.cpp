/*
 * Copies visible crescendos, hairpins and dynamic marks from one staff of a braced pair to the
 * other, as hidden elements at the same bar index and position. CPart::ShareGrandStaffDynamics
 * walks through all measures and picks the sharing function by the tag of each element; both
 * functions ask FindGrandStaffPartner for the target staff and do nothing without one. The copies
 * must be hidden, since the same walk also reaches the partner staff and would otherwise copy them
 * back.
 */
#include "Score/Finishing/GrandStaffDynamics.h"

#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/StaffBracketing.h"
#include "Score/SystemManager.h"

namespace vx {

namespace {

bool HasBassClef(const CMeasure& measure)
{
    // A measure without a start clef counts as one that has no bass clef.
    const CClefChunk* clef = measure.GetStartClef();
    return clef != nullptr && (clef->GetKind() == CClefChunk::Bass || clef->GetKind() == CClefChunk::BassUp ||
                               clef->GetKind() == CClefChunk::BassDown);
}

bool IsUnderBrace(const CMeasure& measure)
{
    return (measure.GetStaff().GetBracketing() & bracketing::Brace.member) != 0;
}

} // namespace

CStaff* FindGrandStaffPartner(const CMeasureChunk& chunk)
{
    const CMeasure& own = *chunk.GetMeasure();
    const CMeasure* other = HasBassClef(own) ? own.GetPrevStaffMeasure() : own.GetNextStaffMeasure();
    // Exactly one of the two must have a bass clef, so two treble staves under a brace are no
    // pair.
    const bool isPair =
        other != nullptr && HasBassClef(own) != HasBassClef(*other) && IsUnderBrace(own) && IsUnderBrace(*other);
    return isPair ? &other->GetStaff() : nullptr;
}

void ShareSpannerWithPartner(CEditTransaction& transaction, const CLongChunkEnd& start)
{
    const CStaff* partner = FindGrandStaffPartner(start);
    const CLongChunkData* spanner = start.GetData();
    if (partner == nullptr || spanner == nullptr || spanner->GetEndMarker() == nullptr)
        return;
    // The partner is chosen once, at the start marker, and both ends go to that staff even if its
    // clefs differ by the end.
    const auto beside = [&](const CLongChunkEnd& marker) {
        return MeasurePosition{partner->GetMeasure(marker.GetMeasure()->GetIndex()), marker.GetPosition()};
    };
    CLongChunkData* copy = CLongChunkData::CreateWithUndo(transaction, spanner->tag, spanner->GetKind(), beside(start),
                                                          beside(*spanner->GetEndMarker()));
    if (copy == nullptr)
        return;
    copy->CopyAttributesWithUndo(transaction, *spanner);
    copy->HideWithUndo(transaction, true);
    // The walk in ShareGrandStaffDynamics tests the start marker and not the spanner, so the
    // marker needs its own hidden flag.
    copy->GetStartMarker()->SetHiddenWithUndo(transaction, true);
    copy->GetEndMarker()->SetHiddenWithUndo(transaction, true);
}

void ShareDynamicWithPartner(CEditTransaction& transaction, const CDynaSymbolChunk& mark)
{
    const CStaff* partner = FindGrandStaffPartner(mark);
    // On a bass staff the mark must be at HeightAt(4) or higher, on any other staff lower than
    // that.
    if (partner == nullptr || (mark.GetPitch() >= HeightAt(4)) != HasBassClef(*mark.GetMeasure()))
        return;
    CDynaSymbolChunk& copy = InsertDynamic(transaction, *partner->GetMeasure(mark.GetMeasure()->GetIndex()),
                                           mark.GetKind(), mark.GetPosition());
    copy.SetPitchWithUndo(transaction, mark.GetPitch());
    copy.SetHiddenWithUndo(transaction, true);
}

void CPart::ShareGrandStaffDynamics(CEditTransaction& transaction)
{
    for (const auto& staff : systemManager->GetStaves())
        for (const CMeasure* measure : staff->GetMeasures())
            for (const auto& chunk : measure->GetChunks()) { // the copies go into other measures
                if (chunk->IsHidden())
                    continue;
                // Only start markers are matched, so a spanner is shared once and not again at its
                // end.
                if (chunk->tag == StartMarkerTag(tags::Crescendo) || chunk->tag == StartMarkerTag(tags::Hairpin))
                    ShareSpannerWithPartner(transaction, static_cast<const CLongChunkEnd&>(*chunk));
                else if (chunk->tag == tags::Dynamic)
                    ShareDynamicWithPartner(transaction, static_cast<const CDynaSymbolChunk&>(*chunk));
            }
}

} // namespace vx
