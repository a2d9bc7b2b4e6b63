#pragma once

#include "Resources/Commands.h"
#include "Score/Chunks/SimpleMeasureChunk.h"

namespace vx {

/// The sign that presses the damper pedal or lets it go.
class CPedalChunk : public CSimpleMeasureChunk
{
public:
    enum Kind : int32_t
    {
        Release,
        Press
    };

    explicit CPedalChunk(int32_t id, int32_t newKind = Release) : CSimpleMeasureChunk(id, tags::Pedal, 0x087FF900)
    {
        kind = newKind;
        CPedalChunk::UpdateWidth();
    }

    void UpdateWidth() override { width = kind == Press ? 3 : 2; }
    uint32_t GetCommandId() const override
    {
        return kind == Press ? commands::PalettePedalDown : commands::PalettePedalUp;
    }
};

} // namespace vx
