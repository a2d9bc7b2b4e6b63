#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// Bends the tempo a little at its place.
class CTempoRubatoChunk : public CMeasureSimplePosChunk
{
public:
    static constexpr int32_t MostRubato = 150;

    explicit CTempoRubatoChunk(int32_t id) : CMeasureSimplePosChunk(id, tags::TempoRubato, HeightAt(12)) {}

    int32_t GetRubato() const { return rubato; } ///< in thousandths of the tempo, up to MostRubato either way
    void SetRubato(int32_t permill) { rubato = permill; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t rubato = 0;
};

} // namespace vx
