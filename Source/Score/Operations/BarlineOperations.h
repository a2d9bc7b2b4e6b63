/*
 * Describes the changes to a barline's parameters and endings, and to the jumps that hang on it.
 * Barlines have settings here but no place of their own, while jumps have both. A jump is known by
 * the path of its barline and its own id, so it can be found again after it was deleted and
 * restored.
 */
#pragma once

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Operations/PlaceOperation.h"
#include "Score/Operations/ValueOperation.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <utility>

namespace vx {

// Barlines come and go with their bars.

struct BarlineParamSetting : ScoreSetting<CBarlineChunk, int32_t, CBarlineChunk::Param>
{
    int32_t Get(const CBarlineChunk& barline) const { return barline.GetParam(which); }
    void Set(CBarlineChunk& barline, int32_t value) const { barline.SetParam(which, value); }
};
using COpBarlineParam = ValueOperation<BarlineParamSetting>;

// More than a flag on the barline: the numbers of the bars behind it depend on it as well.
struct BarlineEndingClosesSetting : ScoreSetting<CBarlineChunk, bool>
{
    bool Get(const CBarlineChunk& barline) const { return barline.ClosesEnding(); }
    void Set(CBarlineChunk& barline, bool on) const
    {
        // The flag has to be set before the bars are renumbered, so that the count sees the new
        // state. It starts at the following bar, and without one there is nothing to renumber.
        barline.SetEndingCloses(on);
        if (const CSystem* next = barline.GetFollowingBar()) // It may begin with the rest of a divided bar.
            next->GetManager().RenumberBars(next->GetIndex());
    }
};
using COpBarlineAltRepeatEnd = ValueOperation<BarlineEndingClosesSetting>;

// The endings are held in one number, so a change replaces the whole set and undoing it brings the
// whole former set back.
struct BarlineEndingNumbersSetting : ScoreSetting<CBarlineChunk, uint32_t>
{
    uint32_t Get(const CBarlineChunk& barline) const { return barline.GetStartingEndings(); }
    void Set(CBarlineChunk& barline, uint32_t bits) const { barline.SetEndingNumbers(bits); }
};
using COpBarlineAltRepeatNum = ValueOperation<BarlineEndingNumbersSetting>;

struct JumpPlace
{
    using Object = CJumpChunk;

    ScoreIdPath barline;
    int32_t id;
    // Needed to make a new jump. Restore does not read it, because there the object comes from its
    // record.
    CJumpChunk::Kind kind;
    // Used by Restore alone, to keep the order of several jumps.
    size_t index; ///< Its index in the barline's list.

    static JumpPlace Of(const CJumpChunk& jump);
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpJumpSymbolIns = InsertOperation<JumpPlace>;
using COpJumpSymbolDel = DeleteOperation<JumpPlace>;

/// The value is the height and the distance from the barline.
struct JumpPositionSetting : ScoreSetting<CJumpChunk, std::pair<int32_t, int32_t>>
{
    // Height and distance form one value, so a drag that changes both can still merge into one
    // change.
    static constexpr bool Merges = true;

    Value Get(const CJumpChunk& jump) const { return {jump.GetPitch(), jump.GetXOffset()}; }
    void Set(CJumpChunk& jump, const Value& position) const { jump.SetPlace(position.first, position.second); }
};
using COpJumpSymbolPos = ValueOperation<JumpPositionSetting>;

// Sets a flag on the jump, which stays in the barline's list, unlike with COpJumpSymbolDel.
struct JumpHiddenSetting : ScoreSetting<CJumpChunk, bool>
{
    bool Get(const CJumpChunk& jump) const { return jump.IsHidden(); }
    void Set(CJumpChunk& jump, bool hidden) const { jump.SetHidden(hidden); }
};
using COpHideJumpSymbol = ValueOperation<JumpHiddenSetting>;

} // namespace vx
