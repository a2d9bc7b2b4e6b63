/*
 * Describes a breath mark as a measure chunk with a single sign and a fixed width.
 */
#pragma once

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A breath mark.
class CBreathChunk : public CSimpleMeasureChunk
{
public:
    // The width is set once here and stays, because UpdateWidth, which other signs use to fit
    // theirs, does nothing for this one.
    explicit CBreathChunk(int32_t id) : CSimpleMeasureChunk(id, tags::Breath, HeightAt(12)) { width = 1; }

    uint32_t GetCommandId() const override { return commands::PaletteBreath; }
    void UpdateWidth() override {} // There is only one sign.
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;
};

} // namespace vx
