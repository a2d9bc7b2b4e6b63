// A chord symbol on the page: its looks, where it can be hit, and by which tools.

#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/DrawFlags.h"
#include "Score/Drawing/GuitarChordDrawer.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/HitItem.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <algorithm>

namespace vx {

namespace {

// In layout units, at a size of 100 percent
constexpr int32_t StringSpacing = 408;
constexpr int32_t RowHeight = 454;
constexpr int32_t LetterWidth = 430;
constexpr int32_t NameHeight = 840;
constexpr int32_t UsualRows = 5; // Without a diagram the name stands as high as those beside it.

constexpr int32_t LargestPercent = 1000; // A damaged file may hold any size.
constexpr int32_t StepsToSpare = 2;      // above the symbol, for the marks of open and muted strings

} // namespace

void CGuitarChordChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags)
{
    const CScoreDocument& document = GetMeasure()->GetScore().GetDocument();
    const auto sized = [&](int32_t length, uint32_t percentSetting) {
        return length * std::clamp(document.GetPageInt(percentSetting), 0, LargestPercent) / 100;
    };
    const int32_t shown = GetAppearanceInForce();
    int32_t width = sized(static_cast<int32_t>(chord.GetStringCount() + 1) * StringSpacing, setting::ChordScale);
    int32_t extent = 0;
    if (shown == setting::ChordNameAndFretboard || shown == setting::FretboardOnly)
        extent += sized((chord.GetRowCount() > 0 ? chord.GetRowCount() : UsualRows) * RowHeight, setting::ChordScale);
    if (shown == setting::ChordNameAndFretboard || shown == setting::ChordNameOnly) {
        width = std::max(width, sized(BuildDocumentChordName().GetLength() * LetterWidth, setting::ChordNameSize));
        extent += sized(NameHeight, setting::ChordNameSize);
    }
    const int32_t middle = x + GetLinearX();
    const int32_t steps = 2 * extent / std::max(unit, 1) + StepsToSpare;
    items.Add(*this, middle - width / 2, GetPitch(), middle + width / 2, GetPitch() + steps * HeightOfStep, middle,
              flags);
}

void CGuitarChordChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    if (context.GetDC() == nullptr || !context.HasCurrentStaff())
        return;
    const CScoreDocument& document = GetMeasure()->GetScore().GetDocument();
    CGuitarChordChunkDrawer drawer(chord, BuildDocumentChordName(), &document, context.GetScale(),
                                   document.GetPageInt(setting::ChordScale));
    drawer.gridColour = drawer.dotColour = context.ColorForFlags(GetVoice(), drawFlags);
    drawer.nameColour =
        context.ColorForFlags(GetVoice(), drawFlags | DrawInOwnColour, document.GetPageDword(setting::ChordNameColour));
    drawer.PlaceOn(context.DeviceX(item.anchor), context.DeviceYOfFinePosition(GetPitch()));
    drawer.Draw(*context.GetDC(), GetAppearanceInForce());
}

bool CGuitarChordChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Delete) && tool.command == 0) ||
           (tool.HasAny(editmode::Delete | editmode::Insert) && tool.command == GetCommandId());
}

} // namespace vx
