// Texts on the page: how they are drawn and hit.

#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Drawing/MarkSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/HitItem.h"
#include "Score/Measure.h"
#include "Score/Score.h"

#include <algorithm>

namespace vx {

// Texts

void CTextChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    constexpr double InLayoutUnits = 100;
    constexpr int64_t TallestText = 1000 * HeightOfStep; // so that its foot stays on the staff that it is measured from
    const CTextDataDrawer drawer(text, GetMeasure()->GetScore().textStyles, InLayoutUnits);
    const auto depth = int32_t(std::min(int64_t(drawer.GetHeight()) * 2 * HeightOfStep / unit, TallestText));
    x += GetLinearX();
    items.Add(*this, x, GetPitch(), x + drawer.GetMaxLineWidth(), GetPitch() - depth, x);
}

void CTextChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    if (editing)
        return;
    const ChunkColour colour(context, drawFlags | DrawInOwnColour, -1,
                             context.GetTextStyles().GetStyle(text.styleIndex).colour);
    DrawTextData(context, item.anchor, GetPitch(), text);
}

bool CTextChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    const bool isOwnCommand = tool.command == GetCommandId();
    return tool.picks || tool.HasAny(editmode::Select) || (tool.HasAny(editmode::Insert) && isOwnCommand) ||
           (tool.HasAny(editmode::Delete) && (isOwnCommand || tool.command == 0));
}

} // namespace vx
