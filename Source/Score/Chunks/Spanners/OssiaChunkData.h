#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// The passage in which an ossia staff is shown.
class COssiaChunkData : public CLongChunkData
{
public:
    explicit COssiaChunkData(int32_t id) : CLongChunkData(tags::Ossia, id) {}

    int32_t GetBasePitch() const override { return HeightAt(4); } ///< It always lies in the middle of its staff.
};

} // namespace vx
