#pragma once

#include "Framework/Core/Geometry.h"
#include "Score/Chunks/Spanners/LongChunkData.h"

#include <array>

namespace vx {

/// What slurs and ties have in common: their curve.
class CArcChunkData : public CLongChunkData
{
public:
    using CLongChunkData::CLongChunkData;

    /// Start, two control points, end. Of the first and the last one y is a height; the others count from these.
    const std::array<CPoint, 4>& GetPoints() const { return points; }
    void SetPoint(size_t index, CPoint point) { points[index] = point; }
    void SetPointWithUndo(CEditTransaction& transaction, size_t index, CPoint point);

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream) const override;

    std::array<CPoint, 4> points = {{{}, {1200, -256}, {1200, -256}, {}}};
};

} // namespace vx
