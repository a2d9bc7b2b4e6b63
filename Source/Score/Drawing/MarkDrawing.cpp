// Texts, tempo marks, pedal marks and program changes on the page: how they are drawn and hit.

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Drawing/MarkSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Score.h"

#include <algorithm>

namespace vx {

namespace {

/// The item of a mark that stands on its height, with a note or a few letters and a number.
void AddFormulaItem(HitItemList& items, CMeasureSimplePosChunk& mark, int32_t barX, int32_t unit)
{
    // The box begins half a unit before the mark, but the anchor passed last is the mark's own x,
    // and that is where the Draw methods put it.
    const int32_t x = barX + mark.GetLinearX();
    items.Add(mark, x - unit / 2, mark.GetPitch(), x + SignOf(mark.tag).width * unit,
              ExtentOfSign(mark.tag, mark.GetPitch()).top, x);
}

/// Any tempo tool deletes a tempo. The commands of the words stand side by side, and are followed by others.
bool TempoTakesTool(const ToolQuery& tool, uint32_t lastCommand)
{
    // Each caller passes the last command of its range: metronome marks reach up to
    // PaletteMetronomeMark, tempo words up to PalettePrestissimo. PaletteATempo is tested on its
    // own, and no command at all deletes too.
    const bool deletes = tool.command == 0 || tool.command == commands::PaletteATempo ||
                         (tool.command >= commands::PaletteLento && tool.command <= lastCommand);
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Delete) && deletes);
}

/// The signs of the two upper voices stand above the staff, those of the lower ones below it.
int32_t HeightOfProgramChange(int voice) { return HeightAt(voice >= 2 ? -4 : 12); }

} // namespace

// Texts

void CTextChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    constexpr int64_t TallestText = 1000 * HeightOfStep; // so that its foot stays on the staff that it is measured from
    const ShownText shown(*this);
    const CTextDataDrawer drawer(shown.text, GetMeasure()->GetScore().textStyles, CTextDataDrawer::InLayoutUnits);
    // Converts layout units to heights, where one unit is as much as two steps: a text three units
    // tall is six steps deep. The product is made in 64 bits, and the limit is applied before
    // narrowing, so a huge text cannot overflow. The depth is taken off the height, as the text
    // hangs down from it.
    const auto depth = int32_t(std::min(int64_t(drawer.GetHeight()) * 2 * HeightOfStep / unit, TallestText));
    x += GetLinearX();
    items.Add(*this, x, shown.height, x + drawer.GetMaxLineWidth(), shown.height - depth, x);
}

void CTextChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    // While the text is being edited the page leaves its place empty.
    if (editing)
        return;
    // The colour object is named so that it lives until the end of the method, past the drawing
    // call. The colour of the text's style goes along with DrawInOwnColour.
    const ChunkColour colour(context, drawFlags | DrawInOwnColour, -1,
                             context.GetTextStyles().GetStyle(text.styleIndex).colour);
    const ShownText shown(*this);
    DrawTextData(context, item.anchor, shown.height, shown.text);
}

bool CTextChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    const bool isOwnCommand = tool.command == GetCommandId();
    // Inserting needs the text's own command, while deleting also works with none.
    return tool.picks || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Insert) && isOwnCommand) ||
           (tool.HasAny(editmode::Delete) && (isOwnCommand || tool.command == 0));
}

// Tempo

void CTempoMarkChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    // A mark that is not shown gets no item, so there is nothing of it to click on.
    if (!shown)
        return;
    const CTempoSymbolChunk* word = FindWordBeside(*this);
    // Positive when the mark stands higher than the word, negative when it stands lower.
    const int32_t above = word == nullptr ? 0 : GetPitch() - word->GetPitch();
    // They are beside each other if their heights overlap. A mark two steps above the foot of a
    // word that is six steps high does; one six steps above it is clear and keeps its place. A
    // mark that is lower must clear its own height and one step more.
    const bool isBeside =
        word != nullptr && above < SignOf(tags::TempoSymbol).above && -above < SignOf(tag).above + HeightOfStep;
    // Only the x handed on is moved, by the room of the word; the stored position stays as it is.
    AddFormulaItem(items, *this, isBeside ? x + RoomOfWord(*word, unit) : x, unit);
}

void CTempoMarkChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    // The size comes from the bar, as it does for tempo words, so a mark and the word in the same
    // bar match.
    DrawMetronomeMark(context, item.anchor, GetPitch(), beatUnit, beatDots, beatsPerMinute,
                      FindSizeOfTempo(*GetMeasure()));
}

bool CTempoMarkChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    return TempoTakesTool(tool, commands::PaletteMetronomeMark);
}

void CTempoSymbolChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    x += GetLinearX();
    // The extent is measured from the word's pitch, and gives the top and bottom of the box.
    const auto [top, bottom] = ExtentOfSign(tag, GetPitch());
    items.Add(*this, x - unit / 2, bottom, x + WidthOfWord(*this, unit), top, x);
}

void CTempoSymbolChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    const double size = FindSizeOfTempo(*GetMeasure());
    // A text of its own takes the place of the word that belongs to the kind.
    if (text.IsEmpty())
        DrawTempoWord(context, item.anchor, GetPitch(), kind, size);
    else
        DrawTempoText(context, item.anchor, GetPitch(), text, size);
}

bool CTempoSymbolChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    return TempoTakesTool(tool, commands::PalettePrestissimo);
}

void CTempoRubatoChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    AddFormulaItem(items, *this, x, unit);
}

void CTempoRubatoChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    DrawRubatoMark(context, item.anchor, GetPitch(), rubato);
}

// Pedal marks

/// The star stands clear of the signs beside it: before the next "Ped", and behind the last one.
void CPedalChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags)
{
    // Only the star is moved aside; a press keeps the ordinary box of a simple sign.
    if (kind == Press)
        return CSimpleMeasureChunk::AddHandleRects(items, x, unit, flags);
    // Takes null, for a neighbour that was not found. The cast relies on the signs having been
    // looked up by tags::Pedal.
    const auto presses = [](const CMeasureChunk* sign) {
        return sign != nullptr && static_cast<const CPedalChunk*>(sign)->kind == Press;
    };
    const int32_t widthOfPress = unit * 3;
    const int32_t widthOfRelease = unit * 7 / 4;
    const CMeasure& measure = *GetMeasure();
    const int32_t own = GetLinearX();
    // The place where the star is drawn is worked out apart from its own place, which stays the
    // anchor.
    int32_t drawn = own;
    // Signs at the start of the next bar and at the end of the last one are near too.
    const CMeasureChunk* next = measure.FindNextChunkByTag(this, tags::Pedal);
    // The next bar only matters if no further pedal sign follows in this one. A bar found here
    // therefore also tells that the next sign counts its x from that bar.
    const CMeasure* nextMeasure = next == nullptr ? measure.GetNextSystemMeasure() : nullptr;
    if (nextMeasure != nullptr)
        next = nextMeasure->FindChunkByTag(tags::Pedal);
    // A sign in the next bar is a whole bar width further on. With a unit of 100 the star is 175
    // wide, so a press at 600 moves a star from 500 back to 425.
    if (presses(next))
        drawn = std::min(drawn,
                         next->GetLinearX() + (nextMeasure == nullptr ? 0 : measure.GetSystemWidth()) - widthOfRelease);
    const CMeasureChunk* previous = measure.FindPrevChunkByTag(this, tags::Pedal);
    // Comes last, so that the press before wins where there is no room for both: with one at 200,
    // the star moved to 425 goes forward again to 500.
    if (presses(previous))
        drawn = std::max(drawn, previous->GetLinearX() + widthOfPress);
    const auto [top, bottom] = ExtentOfSign(tag, GetPitch());
    // The left edge carries the moved place to Draw, while the anchor keeps the place that the
    // sign has in the bar.
    items.Add(*this, x + drawn, bottom, x + drawn + widthOfRelease, top, x + own);
}

void CPedalChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    // A press is drawn at its anchor, a star at the left edge of its box, where AddHandleRects has
    // moved it.
    DrawPedalMark(context, kind == Press ? item.anchor : item.left, GetPitch(), kind);
}

bool CPedalChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // Either pedal command deletes either kind of mark, so the tool need not match the sign.
    const bool isPedalCommand = tool.command == commands::PalettePedalDown || tool.command == commands::PalettePedalUp;
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select) ||
           (tool.HasAny(editmode::Delete) && isPedalCommand);
}

// Program changes

void CProgramChangeChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t)
{
    // The height follows from the voice alone, and Draw asks the same function, so the box of two
    // steps and one unit stays centred on the mark.
    const int32_t middle = HeightOfProgramChange(GetVoice());
    x += GetLinearX();
    items.Add(*this, x - unit / 2, middle - HeightOfStep, x + unit / 2, middle + HeightOfStep, x);
}

void CProgramChangeChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    // The mark is an aid for editing and is left out on anything but the screen.
    if (context.IsNotScreen())
        return;
    const ChunkColour colour(context, drawFlags, GetVoice());
    DrawProgramChangeMark(context, item.anchor, HeightOfProgramChange(GetVoice()));
}

bool CProgramChangeChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // Deletes with its own palette command or with none.
    const bool deletes = tool.command == 0 || tool.command == commands::PaletteProgramChange;
    return tool.HasAny(editmode::Select | editmode::Properties) || (tool.HasAny(editmode::Delete) && deletes);
}

} // namespace vx
