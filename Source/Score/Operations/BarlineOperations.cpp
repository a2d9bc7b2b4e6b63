/*
 * Adds, restores and removes the jumps of a barline. The barline is found by path and the jump in
 * it by id, and each successful change is reported through the barline's path.
 */
#include "Score/Operations/BarlineOperations.h"

namespace vx {

JumpPlace JumpPlace::Of(const CJumpChunk& jump)
{
    const CBarlineChunk& barline = *jump.GetBarline();
    return {ScoreIdPath::To(barline), jump.GetId(), jump.GetKind(), barline.GetIndexOf(jump)};
}

bool JumpPlace::Create(CScore& score) const
{
    auto* owner = barline.Find<CBarlineChunk>(score);
    if (owner == nullptr)
        return false;
    owner->AddJump(std::make_unique<CJumpChunk>(id, kind));
    barline.TellChanged(score);
    return true;
}

bool JumpPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* owner = barline.Find<CBarlineChunk>(score);
    std::unique_ptr<CJumpChunk> jump = owner == nullptr ? nullptr : loaded.Take<CJumpChunk>(id, *owner);
    if (jump == nullptr)
        return false;
    // The index returns the jump to its old place among the others, whereas Create names no place
    // for a new one.
    owner->AddJump(std::move(jump), index);
    barline.TellChanged(score);
    return true;
}

bool JumpPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    auto* owner = barline.Find<CBarlineChunk>(score);
    CJumpChunk* jump = owner == nullptr ? nullptr : owner->FindJump(id);
    if (jump == nullptr)
        return false;
    // Written while the barline still holds it, since RemoveJump takes it out of the list.
    jump->Write(kept, false);
    owner->RemoveJump(*jump);
    barline.TellChanged(score);
    return true;
}

} // namespace vx
