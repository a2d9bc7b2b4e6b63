// The tempos that marks, words and rubato marks stand for.

#include "Score/Chunks/TempoChange.h"

#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

constexpr TextId RubatoPropertiesText = 64753;
// In quarters a minute, for words without a tempo of their own and rubato marks that belong to no
// score.
constexpr int32_t TempoOutsideScore = 120;

/// Returns the last mark or word of the bar, on any staff, that stands before the element.
const ITempoChange* FindTempoBefore(const CSystem& bar, const CMeasureChunk& element)
{
    const CMeasureChunk* latest = nullptr;
    for (const auto& measure : bar.GetMeasures()) {
        for (const auto& chunk : measure->GetChunks()) {
            const bool setsTempo = chunk->tag == tags::TempoMark || chunk->tag == tags::TempoSymbol;
            // Only in the element's own bar does position matter; in an earlier bar every mark
            // counts. At equal positions the one found later wins, so a later staff goes before an
            // earlier one. Rubato marks are passed over, so one never builds on another.
            if (setsTempo &&
                (&bar != &element.GetMeasure()->GetSystem() || chunk->GetPosition() < element.GetPosition()) &&
                (latest == nullptr || chunk->GetPosition() >= latest->GetPosition()))
                latest = chunk.get();
        }
    }
    return dynamic_cast<const ITempoChange*>(latest);
}

} // namespace

void MoveChunkToTime(CEditTransaction& transaction, CMeasureChunk& chunk, CSystem& bar, int32_t time)
{
    // The element keeps its staff index; if it has no measure, or the bar has none for that staff,
    // nothing happens.
    CMeasure* target = chunk.GetMeasure() == nullptr ? nullptr : bar.GetMeasure(chunk.GetMeasure()->GetStaffIndex());
    if (target == nullptr)
        return;
    const int32_t position = target->TimeToSymbolPosition(time);
    // Skips the move when measure and position are already right, so the transaction gets no
    // needless step.
    if (target != chunk.GetMeasure() || position != chunk.GetPosition())
        chunk.MoveToMeasure(transaction, *target, position);
}

void ITempoChange::MoveToTime(CEditTransaction& transaction, CSystem& bar, int32_t time)
{
    // The reference cast throws if a class implements this interface without being a measure
    // element.
    MoveChunkToTime(transaction, dynamic_cast<CMeasureChunk&>(*this), bar, time);
}

// Metronome marks

int32_t CTempoMarkChunk::GetTempo() const
{
    // Converts beats to quarters, dropping fractions: 60 dotted quarters a minute are 90. The
    // product is formed in 64 bits so that it cannot overflow.
    return static_cast<int32_t>(int64_t{beatsPerMinute} * DurationLength(beatUnit, beatDots) / QuarterNote);
}

void CTempoMarkChunk::SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    // The inverse of GetTempo: 90 quarters on a dotted quarter give 60 beats. The divisor is at
    // least 1, and the result is capped at 16 bits.
    const int64_t beats = int64_t{quarters} * QuarterNote / std::max(DurationLength(beatUnit, beatDots), 1);
    ChangeWithUndo(transaction, beatUnit, beatDots, static_cast<int32_t>(std::min<int64_t>(beats, UINT16_MAX)));
}

// Tempo words

int32_t CTempoSymbolChunk::GetTempo() const
{
    // A stored 0 means that the word has no tempo of its own; it then takes the score's default,
    // not the tempo of an earlier mark.
    if (tempo != 0)
        return tempo;
    return GetMeasure() == nullptr ? TempoOutsideScore : GetMeasure()->GetScore().GetDefaultQuarterTempo();
}

// Rubato marks

int32_t CTempoRubatoChunk::GetBaseTempo() const
{
    if (GetMeasure() == nullptr || GetMeasure()->FindScore() == nullptr)
        return TempoOutsideScore;
    // Starts in the mark's own bar and goes back bar by bar until one sets a tempo.
    for (const CSystem* bar = &GetMeasure()->GetSystem(); bar != nullptr; bar = bar->GetPrevSystem()) {
        if (const ITempoChange* change = FindTempoBefore(*bar, *this))
            return change->GetTempo();
    }
    return GetMeasure()->GetScore().GetDefaultQuarterTempo();
}

int32_t CTempoRubatoChunk::GetTempo() const
{
    // The rubato counts thousandths of the base tempo. At a base of 120, a rubato of 96 gives
    // 11520 + 500, which divides to 12, so the result is 132.
    const int64_t base = GetBaseTempo();
    return static_cast<int32_t>(base + (base * std::clamp(rubato, -MostRubato, MostRubato) + 500) / 1000);
}

void CTempoRubatoChunk::SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters)
{
    const int64_t base = GetBaseTempo();
    // A base of 0 or less could not be divided by. A mark that already reads as wanted keeps its
    // exact rubato.
    if (base <= 0 || quarters == GetTempo())
        return;
    // GetTempo rounds toward zero, so this rounds away from it: then the mark reads as it was set.
    const int64_t excess = quarters == base ? 0 : (quarters - base) * 1000 - 500;
    // Divides rounding up. From 120 to 132 the excess is 11500 and the size 96; down to 108 it is
    // -12500 and the size 105, which GetTempo turns back into 108. MostRubato limits the size, so
    // a tempo too far from the base is only approached.
    const auto size = static_cast<int32_t>(std::min<int64_t>((std::abs(excess) + base - 1) / base, MostRubato));
    const EditLevel level(transaction, RubatoPropertiesText);
    SetRubatoWithUndo(transaction, excess < 0 ? -size : size);
}

} // namespace vx
