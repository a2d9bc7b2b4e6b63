#pragma once

#include "Score/Chunks/Spanners/LongChunkEnd.h"

namespace vx {

/// One place of a pedal line, where the pedal is pressed, changed or let go.
class CLongPedalStepChunk : public CLongChunkEnd
{
public:
    explicit CLongPedalStepChunk(int32_t id) : CLongChunkEnd(id, tags::PedalStep) {}
};

} // namespace vx
