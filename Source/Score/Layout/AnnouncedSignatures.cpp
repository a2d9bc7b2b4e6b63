/*
 * Decides what the end of a line shows of the signatures with which the next one begins, and how
 * much room a clef needs there. The three searches look at the next bar, ask whether it brings a
 * change that is to be shown, and return null where a movement begins. They do not test whether
 * the line ends at the given bar: the caller has to know that.
 */
#include "Score/Layout/AnnouncedSignatures.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Layout/Movements.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

namespace vx {

CClefChunk* FindAnnouncedClef(const CMeasure& lastMeasure)
{
    const CMeasure* next = lastMeasure.GetNextSystemMeasure();
    if (next == nullptr || !next->IsVisible() || BeginsMovement(next->GetSystem()) || lastMeasure.GetStaff().IsOssia())
        return nullptr;
    const CClefChunk* before = lastMeasure.GetEndClef();
    CClefChunk* clef = next->FindClefAtStart();
    // A change needs both clefs, the one in force at the end of this measure and the one at the
    // start of the next.
    const bool changes = clef != nullptr && before != nullptr && clef->GetKind() != before->GetKind();
    return changes && !clef->IsHidden() ? clef : nullptr;
}

CKeySignatureChunk* FindAnnouncedKey(const CMeasure& lastMeasure)
{
    const CMeasure* next = lastMeasure.GetNextSystemMeasure();
    const bool announced = next != nullptr && next->BeginsKeySignature() &&
                           next->GetKeySignature()->ShowsChangeAtLineEnd() && !BeginsMovement(next->GetSystem());
    return announced ? next->GetKeySignature().get() : nullptr;
}

CTimeSignatureChunk* FindAnnouncedMetre(const CSystem& lastBar)
{
    const CSystem* next = lastBar.GetNextSystem();
    const bool announced = next != nullptr && next->BeginsTimeSignature() &&
                           next->GetTimeSignature()->ShowsAtSystemEnd() && !BeginsMovement(*next);
    return announced ? next->GetTimeSignature().get() : nullptr;
}

int32_t RoomOfAnnouncedClef(const CMeasure& lastMeasure, int32_t staffSpace)
{
    if (FindAnnouncedClef(lastMeasure) == nullptr)
        return 0;
    // Multiplying first keeps the half space in whole numbers: a staff space of 250 gives 625. The
    // depth of the barline is added because the clef stands before it.
    return staffSpace * 5 / 2 + DepthOfLastBarline(lastMeasure.GetSystem().GetEndBarline()->GetKind(), staffSpace);
}

} // namespace vx
