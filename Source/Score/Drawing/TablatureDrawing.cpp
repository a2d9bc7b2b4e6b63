// The stems and notes of a tablature on the page: their hit items, their handles and their drawing.

#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TablatureRhythm.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/SignTable.h"

#include <algorithm>

namespace vx {

void CTabulatureStemChunk::AddHandleRects(HitItemList& items, HitItem& eventItem, int32_t x, int32_t unit)
{
    // Only the rhythm beside the staff is the stem's.
    const int32_t eventX = x + GetVerticalEvent()->GetLinearX();
    // Multiplied before dividing, since the integer division would otherwise lose the fraction: a
    // unit of 100 gives 56.
    const int32_t halfWidth = unit * 9 / 16;
    const auto [top, bottom] = RhythmBeside(ExtentOfLines(*GetMeasure()), GetVoice() == 0);
    // The stem's own item also enlarges that of the event. The notes add their items separately,
    // around the same eventX, so that frets and rhythm share one anchor.
    eventItem.Include(items.Add(*this, eventX - halfWidth, bottom, eventX + halfWidth, top, eventX));
    for (const auto& note : notes)
        note->AddHandleRects(items, eventX, unit);
}

void CTabulatureStemChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags,
                                bool withChildren) const
{
    // Notes come before the test of the rhythm, so the frets are drawn even when the rhythm beside
    // them is switched off. A note without a hit item has no place yet and is passed over.
    for (const auto& note : notes) {
        if (const HitItem* noteItem = note->GetFirstHandleItem(); withChildren && noteItem != nullptr)
            noteItem->Draw(context, drawFlags, nullptr, true);
    }
    // Has to come before the colour is chosen, because it may add DrawHidden to drawFlags. The
    // notes above were drawn with the flags as they came in.
    if (!ShowsTablatureRhythm(context, drawFlags))
        return;
    const ChunkColour colour(context, drawFlags, GetVoice());
    const bool beamed = HasBeam() && GetBeam()->IsValid();
    // Longer values have smaller codes, so the minimum turns an eighth under a beam into a
    // quarter: the stem remains and the beam shows the value. Longer values stay as they are.
    DrawTabStem(context, item.anchor, beamed ? std::min(GetDurationCode(), duration::Quarter) : GetDurationCode(),
                GetDots(), GetVoice() == 0);
}

void CTabulatureNoteChunk::AddHandleRects(HitItemList& items, int32_t eventX, int32_t unit)
{
    const int32_t halfWidth = unit * 27 / 32;
    // A position counts steps, so the line's height is position times HeightOfStep. The rectangle
    // reaches one step to either side of it.
    const int32_t line = GetPosition() * HeightOfStep;
    items.Add(*this, eventX - halfWidth, line - HeightOfStep, eventX + halfWidth, line + HeightOfStep, eventX);
}

void CTabulatureNoteChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    // The handle moves vertically only: dragging it changes the string, not the time.
    handles.Add(item.anchor, GetPosition() * HeightOfStep, PaintItem::Vertically, *this, StringHandle);
}

void CTabulatureNoteChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    constexpr int32_t BoxMargin = 170; // a height
    const ChunkColour colour(context, drawFlags, GetVoice());
    DrawTabFret(context, item.anchor, GetPosition(), fret);
    // The box marks a fret that is being typed, and so never gets onto paper. It reaches BoxMargin
    // beyond the hit item at both top and bottom.
    if (typing != NotTyped && !context.IsNotScreen())
        DrawTabBox(context, item.left, item.top - BoxMargin, item.right, item.bottom + BoxMargin);
}

} // namespace vx
