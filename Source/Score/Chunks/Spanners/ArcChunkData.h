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

    enum PointIndex : size_t
    {
        Start,
        FirstControl,
        SecondControl,
        End
    };
    /// Returns the start, two control points and the end. The y of an end is a height; control points count from them.
    const std::array<CPoint, 4>& GetPoints() const { return points; }
    void SetPoint(size_t index, CPoint point) { points[index] = point; }
    void SetPointWithUndo(CEditTransaction& transaction, size_t index, CPoint point);

    // Edits/SlurEdits.cpp
    void SetDirection(CEditTransaction& transaction, bool up);
    void SetEndHeight(CEditTransaction& transaction, bool start, int32_t height);
    void NormaliseHeights(CEditTransaction& transaction); ///< Gives it the bend that suits the heights of its ends.

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream) const override;

    std::array<CPoint, 4> points = {{{}, {1200, -256}, {1200, -256}, {}}};
};

} // namespace vx
