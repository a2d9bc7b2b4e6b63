/*
 * Says how the values peculiar to slurs, trills and tuplets are read and written, so that each can
 * be changed by a ValueOperation. Values that the spanner sets in one call are bundled into a pair
 * or tuple, so they change together.
 */
#pragma once

#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Operations/ValueOperation.h"

#include <tuple>
#include <utility>

namespace vx {

// The values that slurs, trills and tuplets have beyond those of all spanners (SpannerOperations.h).

/// The percentage, and whether it is applied.
struct SlurExtensionSetting : ScoreSetting<CSlurChunkData, std::pair<int, bool>>
{
    // The getter tells whether the extension is off, while SetExtendDuration takes whether it is
    // on, hence the negation. A slur with 80 percent switched off reads as {80, false}, so the
    // percentage is kept even while it is not applied.
    Value Get(const CSlurChunkData& slur) const { return {slur.GetExtendDuration(), !slur.IsExtendOff()}; }
    void Set(CSlurChunkData& slur, const Value& value) const { slur.SetExtendDuration(value.first, value.second); }
};
using COpSlurExtendDurationValue = ValueOperation<SlurExtensionSetting>;

struct TrillAccidentalSetting : ScoreSetting<CTrillChunkData, uint8_t>
{
    uint8_t Get(const CTrillChunkData& trill) const { return trill.GetAccidental(); }
    void Set(CTrillChunkData& trill, uint8_t code) const { trill.SetAccidental(code); }
};
using COpTrillChangeAccdt = ValueOperation<TrillAccidentalSetting>;

struct TrillSpeedSetting : ScoreSetting<CTrillChunkData, uint16_t>
{
    // Takes the stored speed, since this is the value that goes back through SetSpeed.
    uint16_t Get(const CTrillChunkData& trill) const { return trill.GetStoredSpeed(); }
    void Set(CTrillChunkData& trill, uint16_t speed) const { trill.SetSpeed(speed); }
};
using COpTrillChangeValue = ValueOperation<TrillSpeedSetting>;

struct TupletHeightSetting : ScoreSetting<CTupletChunkData, int32_t, CTupletChunkData::Param>
{
    // Lets successive changes of a height become one operation, as when it is adjusted in many
    // small moves.
    static constexpr bool Merges = true;

    // The same selector serves reading and writing, so both concern the same height.
    int32_t Get(const CTupletChunkData& tuplet) const { return tuplet.GetBracketHeight(which); }
    void Set(CTupletChunkData& tuplet, int32_t height) const { tuplet.SetParam(which, height); }
};
using COpTupletParam = ValueOperation<TupletHeightSetting>;

/// The actual count, the normal count and the text.
struct TupletRatioSetting : ScoreSetting<CTupletChunkData, std::tuple<int, int, CString>>
{
    // The order must match the one in Set: both counts are int, and a swap would go unnoticed. A
    // triplet, three in the time of two, gives {3, 2} and its text.
    Value Get(const CTupletChunkData& tuplet) const
    {
        return {tuplet.GetActualCount(), tuplet.GetNormalCount(), tuplet.GetText()};
    }
    void Set(CTupletChunkData& tuplet, const Value& ratio) const
    {
        tuplet.SetRatio(std::get<0>(ratio), std::get<1>(ratio), std::get<2>(ratio));
    }
};
using COpTupletSetData = ValueOperation<TupletRatioSetting>;

} // namespace vx
