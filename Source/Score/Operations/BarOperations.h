/*
 * Describes bars and time signatures, and the values in them that can change, for the generic
 * insert, delete and value operations. A place holds ids and positions instead of pointers, so
 * that its object can be found, or made again under the same ids. A setting pairs a reader with a
 * writer of one value, and the aliases turn each place or setting into an operation.
 */
#pragma once

#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Operations/PlaceOperation.h"
#include "Score/Operations/ValueOperation.h"
#include "Score/System.h"

#include <vector>

namespace vx {

/// A bar with its measures, and the one of its barlines that comes and goes with it.
struct BarPlace
{
    using Object = CSystem;

    int32_t part;
    int32_t id;
    // The id of the barline that goes with the bar. Remove compares it with the start barline to
    // learn which side to drop.
    int32_t barline;
    // Where the bar is made or restored. Remove finds the bar by id and does not read this.
    int index;
    bool barlineBefore;            ///< See CSystemManager::CreateSystem.
    std::vector<int32_t> measures; ///< Their ids, in the order of the staves.

    static BarPlace Of(const CSystem& bar); ///< Takes the start barline as the one that goes.
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpSystemIns = InsertOperation<BarPlace>;
using COpSystemDel = DeleteOperation<BarPlace>;

// Marked as merging, because a width may change in many small steps while it is dragged.
struct BarWidthSetting : ScoreSetting<CSystem, int32_t>
{
    static constexpr bool Merges = true;

    int32_t Get(const CSystem& bar) const { return bar.GetNominalWidth(); }
    void Set(CSystem& bar, int32_t width) const { bar.SetWidth(width); }
};
using COpSystemResize = ValueOperation<BarWidthSetting>;

struct BarMultiRestSetting : ScoreSetting<CSystem, int32_t>
{
    int32_t Get(const CSystem& bar) const { return bar.GetMultiRestCount(); }
    void Set(CSystem& bar, int32_t count) const { bar.SetMultiRestCount(count); }
};
using COpSystemSetMultiRest = ValueOperation<BarMultiRestSetting>;

// One setting serves all bar parameters: which selects the parameter, and Get and Set both go by
// it.
struct BarParamSetting : ScoreSetting<CSystem, int32_t, CSystem::Param>
{
    int32_t Get(const CSystem& bar) const { return bar.GetParam(which); }
    void Set(CSystem& bar, int32_t value) const { bar.SetParam(which, value); }
};
using COpSystemFavSysParam = ValueOperation<BarParamSetting>;

/// A time signature, which holds from its bar up to the next time signature.
struct TimeSignaturePlace
{
    using Object = CTimeSignatureChunk;

    // The bar in which the signature begins. Remove fails for a later bar, even if the signature
    // still holds there.
    ScoreIdPath bar;
    int32_t id;

    static TimeSignaturePlace Of(const CTimeSignatureChunk& signature);
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpTimeSignatureIns = InsertOperation<TimeSignaturePlace>;
using COpTimeSignatureDel = DeleteOperation<TimeSignaturePlace>;

// What SetSignature takes in one call. Kept together, the values go back together: undoing a
// change from 3/4 to 6/8 returns numerator, denominator and display at once.
struct WrittenMetre
{
    int32_t numerator;
    int32_t denominator;
    bool showAtSystemEnd;
};

struct TimeSignatureSetting : ScoreSetting<CTimeSignatureChunk, WrittenMetre>
{
    WrittenMetre Get(const CTimeSignatureChunk& signature) const
    {
        return {signature.GetWrittenNumerator(), signature.GetWrittenDenominator(), signature.ShowsAtSystemEnd()};
    }
    void Set(CTimeSignatureChunk& signature, const WrittenMetre& metre) const
    {
        signature.SetSignature(metre.numerator, metre.denominator, metre.showAtSystemEnd);
    }
};
using COpTimeSignatureChg = ValueOperation<TimeSignatureSetting>;

} // namespace vx
