#pragma once

#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/ScoreContext.h"

namespace vx {

/// One click with a tool on the current staff line: where it lies, and on what. It lasts until the next layout.
class ToolClick
{
protected:
    ToolClick(ScoreContext& context, const ViewPosition& position)
        : context(context), transaction(context.GetTransaction()), palette(PaletteManager::Instance()),
          line(*context.GetCurrentStaffLine()), tool(palette.GetCurrentTool()), item(FindAcceptingItem()),
          position(position), x(position.logical.x), notePosition(context.NotePositionUnder(position)),
          height(context.HeightUnder(position))
    {}

    // These return null when the click is on nothing that takes the tool, or on something of another class.
    template <class Chunk>
    Chunk* Clicked() const
    {
        return item == nullptr ? nullptr : dynamic_cast<Chunk*>(&item->GetChunk());
    }
    template <class Spanner>
    Spanner* ClickedSpanner() const
    {
        const auto* piece = Clicked<CLongChunk>();
        return piece == nullptr ? nullptr : dynamic_cast<Spanner*>(&piece->GetData());
    }

    /// Returns null unless the click lies on the lines of a measure, or at most a step beyond them.
    CMeasure* FindMeasureWithinLines() const
    {
        CMeasure* measure = line.MeasureAt(x, false).measure;
        const int32_t step = measure == nullptr ? 0 : StepOf(notePosition) - StepOf(measure->GetBottomLinePosition());
        return measure != nullptr && step >= -1 && step < 2 * measure->GetLineCount() ? measure : nullptr;
    }

    ScoreContext& context;
    CEditTransaction& transaction;
    PaletteManager& palette;
    StaffLine& line;
    CommandId tool; ///< The symbol that is chosen on the palettes, or 0.
    const HitItem* const item;
    const ViewPosition position;
    const int32_t x; ///< On the canvas, in layout units.
    const int32_t notePosition;
    const int32_t height;

private:
    const HitItem* FindAcceptingItem() const
    {
        const HitItem* hot = context.GetHotItem();
        return hot != nullptr && hot->IsCommandEnabled(palette.GetHidingToolQuery()) ? hot : nullptr;
    }
};

} // namespace vx
