#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"

namespace vx {

/// The passage in which an ossia staff is shown.
class COssiaChunkData : public CLongChunkData
{
public:
    explicit COssiaChunkData(int32_t id) : CLongChunkData(tags::Ossia, id) {}

    int32_t GetBasePitch() const override { return 0x08800400; } ///< always the middle of its staff
};

} // namespace vx
