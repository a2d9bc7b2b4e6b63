// The pieces of pedal lines, and the handles of their steps.

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

namespace {

/// The kinds of a step's handles are made of these bits.
enum StepHandleBits : int32_t
{
    // AddDisplayItems combines these into a handle's kind and DragTo tests them with a mask, so
    // each needs a bit of its own: 1 | 2 = 3 moves step and line, 1 | 4 = 5 step and hooks.
    MovesStep = 1,
    MovesLine = 2,
    MovesHooks = 4
};

// The part of a pedal line that lies in one measure. It keeps no pitch, hook height or steps
// itself but reads them from the line's data, so that all pieces of a line agree.
class CLongPedalChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    uint32_t GetCommandId() const override
    {
        return IsRamp() ? commands::PalettePedalRamp : commands::PalettePedalLine;
    }

    bool IsCommandEnabled(const HitItem&, const ToolQuery& tool) const override
    {
        const bool isPedalTool =
            tool.command == commands::PalettePedalLine || tool.command == commands::PalettePedalRamp;
        // Either pedal tool deletes either kind, so the line tool removes a ramp too.
        if (tool.picks || (tool.HasAny(editmode::Delete) && (tool.command == 0 || isPedalTool)))
            return true;
        if (tool.HasAny(editmode::Insert) && tool.command == commands::PalettePedalLine)
            return !IsRamp(); // The click adds a step, which a ramp cannot show.
        return tool.HasAny(editmode::Select) || tool.TogglesHidden();
    }

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override
    {
        AddBand(items, x, unit, flags, GetBasePitch(), GetHookTop());
    }

    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override
    {
        // The steps belong to the whole line. Each piece passes on only those in its own measure,
        // or a step would get its handles once for every piece.
        for (CLongChunkEnd* step : GetLine().GetSteps()) {
            if (step->GetMeasure() == GetMeasure())
                step->AddDisplayItems(handles, item);
        }
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const ChunkColour colour(context, drawFlags);
        const SpannerStretch stretch = GetStretch(item);
        if (IsRamp())
            return DrawPedalBracket(context, stretch, GetBasePitch(), GetHookTop());
        std::vector<int> notches = FindNotches();
        // From the start of the piece to the start of the clipped stretch: with item.left 500 and
        // clipLeft 450, a notch at 120 goes to 170.
        for (int& notch : notches)
            notch += item.left - stretch.clipLeft;
        DrawPedalLine(context, stretch, GetBasePitch(), GetHookTop(), notches);
    }

private:
    // The cast holds because CreatePiece, which alone makes these pieces, hands over a
    // CLongPedalChunkData.
    const CLongPedalChunkData& GetLine() const { return static_cast<const CLongPedalChunkData&>(GetData()); }
    bool IsRamp() const { return GetData().GetKind() == CLongPedalChunkData::Ramp; }
    int32_t GetHookTop() const { return GetBasePitch() + GetLine().GetHookHeight(); }

    /// They count from the start of the piece.
    std::vector<int> FindNotches() const
    {
        std::vector<int> notches;
        const std::vector<CLongChunkEnd*>& steps = GetLine().GetSteps();
        // The first and the last step are the line's ends and make no notch. Written as i + 1 <
        // size, because size() - 1 would wrap around for an empty list.
        for (size_t i = 1; i + 1 < steps.size(); ++i) {
            if (steps[i]->GetMeasure() == GetMeasure())
                notches.push_back(steps[i]->GetLinearX() - GetExtent().startX);
        }
        return notches;
    }
};

} // namespace

std::unique_ptr<CLongChunk> CLongPedalChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CLongPedalChunk>(*this, measure);
}

void CLongPedalStepChunk::AddDisplayItems(PaintItemList& handles, const HitItem&)
{
    const CLongPedalChunkData* line = GetLine();
    if (line == nullptr)
        return;
    const auto add = [&](int32_t aboveLine, int32_t moves, int32_t kind) {
        const int32_t x = GetMeasure()->GetDrawnX() + GetLinearX();
        handles.Add(x, line->GetBasePitch() + aboveLine, moves, *this, kind).dragsAlongLine = true;
    };
    // A change has one handle, halfway up the hooks, that only goes sideways. Other steps have
    // two: the lower takes the line along, the upper sets the hook height.
    if (GetAction() == Change) {
        add(line->GetHookHeight() / 2, PaintItem::Horizontally, MovesStep);
    }
    else {
        add(0, PaintItem::Freely, MovesStep | MovesLine);
        add(line->GetHookHeight(), PaintItem::Freely, MovesStep | MovesHooks);
    }
}

void CLongPedalStepChunk::DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction)
{
    CLongPedalChunkData* line = GetLine();
    if (line == nullptr)
        return;
    if ((handle.kind & MovesLine) != 0)
        line->ChangeBasePitch(transaction, height);
    // A height that counts from another staff says nothing about the distance from the line.
    if ((handle.kind & MovesHooks) != 0 && (height & HeightFlags) == (line->GetBasePitch() & HeightFlags))
        line->ChangeProperty(transaction, CLongPedalChunkData::HookHeight, height - line->GetBasePitch());
    // Sideways movement applies to every kind of handle, even when the height was refused above.
    MoveToX(transaction, handle.GetStaffLine(), x);
}

} // namespace vx
