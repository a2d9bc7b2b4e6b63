/*
 * Scales the tempo found before the mark by a small deviation in thousandths. The same deviation
 * maps to and from a height on the staff, where both conversions clamp. The stored value stays as
 * it was set or read, and ApplyTo limits it only when a tempo is computed.
 */
#include "Score/Chunks/Signs/TempoRubatoChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int32_t SlowestHeight = HeightAt(-7);
constexpr int32_t CurveHeight = HeightAt(15) - SlowestHeight;

} // namespace

int32_t CTempoRubatoChunk::RubatoFromHeight(int32_t height)
{
    const int32_t onOwnStaff = CompleteHeight(height & ~HeightFlags);
    // Multiplies before it divides, or the integer quotient would be 0 for heights below the top.
    // Half of CurveHeight gives 150 - 150 = 0, the unchanged tempo.
    return std::clamp(onOwnStaff - SlowestHeight, 0, CurveHeight) * 2 * MostRubato / CurveHeight - MostRubato;
}

int32_t CTempoRubatoChunk::HeightFromRubato(int32_t permill)
{
    return SlowestHeight + (std::clamp(permill, -MostRubato, MostRubato) + MostRubato) * CurveHeight / (2 * MostRubato);
}

int32_t CTempoRubatoChunk::GetBaseTempo() const
{
    constexpr int32_t TempoOutsideScore = 120;
    if (GetMeasure() == nullptr || GetMeasure()->FindScore() == nullptr)
        return TempoOutsideScore;
    return FindTempoBefore(*this, true);
}

int32_t CTempoRubatoChunk::ApplyTo(int32_t baseTempo) const
{
    const int32_t permill = std::clamp(rubato, -MostRubato, MostRubato); // A file may hold any value.
    return baseTempo + (baseTempo * permill + 500) / 1000;
}

void CTempoRubatoChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureSimplePosChunk::ReadBody(stream);
    rubato = stream.Read<int32_t>();
}

void CTempoRubatoChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureSimplePosChunk::WriteBody(stream, markedOnly);
    stream.Write<int32_t>(rubato);
}

} // namespace vx
