// A chord symbol on the page: its looks, where it can be hit, and by which tools.

#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/DrawFlags.h"
#include "Score/Drawing/GuitarChordDrawer.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <algorithm>

namespace vx {

// The box stands on the chord's pitch and is centred on its anchor, as wide as the whole symbol.
// Draw places the drawer by the same anchor and pitch, so what can be clicked on matches what is
// seen.
void CGuitarChordChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t, uint32_t flags)
{
    constexpr int32_t Least = Steps(2); // One that shows neither its name nor its diagram can still be clicked on.
    const int32_t middle = x + GetLinearX();
    const int32_t half = ChordSymbolSize(*this).width / 2;
    // Heights grow upward, so the larger value wins: a symbol whose extent ends one step above its
    // foot still gets a box two steps high.
    const int32_t top = std::max(StaffSign(*this).GetExtent().top, GetPitch() + Least);
    items.Add(*this, middle - half, GetPitch(), middle + half, top, middle, flags);
}

void CGuitarChordChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    if (context.GetDC() == nullptr || !context.HasCurrentStaff())
        return;
    const CScoreDocument& document = GetMeasure()->GetScore().GetDocument();
    CGuitarChordChunkDrawer drawer(chord, BuildDocumentChordName(), &document, context.GetScale(),
                                   document.GetPageInt(setting::ChordScale));
    // Grid and dots share the colour of the voice. The name is asked for separately with
    // DrawInOwnColour, because the page settings give it a colour of its own.
    drawer.gridColour = drawer.dotColour = context.ColorForFlags(GetVoice(), drawFlags);
    drawer.nameColour =
        context.ColorForFlags(GetVoice(), drawFlags | DrawInOwnColour, document.GetPageDword(setting::ChordNameColour));
    drawer.PlaceOn(context.DeviceX(item.anchor), context.DeviceYOfFinePosition(GetPitch()));
    drawer.Draw(*context.GetDC(), GetAppearanceInForce());
}

bool CGuitarChordChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // Deleting works without a command or with the chord's own; inserting needs the chord's own.
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Delete) && tool.command == 0) ||
           (tool.HasAny(editmode::Delete | editmode::Insert) && tool.command == GetCommandId());
}

} // namespace vx
