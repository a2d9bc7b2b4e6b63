/*
 * A pedal sign is either a press or a release, and its kind decides both its width and its palette
 * command. The width is stored, so UpdateWidth must run after each change of kind.
 */
#pragma once

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/ScoreUnits.h"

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

    explicit CPedalChunk(int32_t id, Kind newKind = Release) : CSimpleMeasureChunk(id, tags::Pedal, HeightAt(-7))
    {
        // The kind has to be set first, because the width is derived from it.
        kind = newKind;
        CPedalChunk::UpdateWidth();
    }

    // On the page: Drawing/MarkDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    // Three for a press; any other kind counts as a release and gets two.
    void UpdateWidth() override { width = kind == Press ? 3 : 2; }
    uint32_t GetCommandId() const override
    {
        return kind == Press ? commands::PalettePedalDown : commands::PalettePedalUp;
    }
};

} // namespace vx
