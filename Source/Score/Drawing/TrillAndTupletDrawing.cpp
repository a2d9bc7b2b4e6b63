// Trills and tuplets on the page: their pieces with hit items and handles.

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Drawing/TablatureRhythm.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/SignTable.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

// The part of a trill that lies in one measure. What holds for the whole trill is kept in
// CTrillChunkData, which creates these pieces and is reached through GetData.
class CTrillChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    uint32_t GetCommandId() const override { return commands::PaletteTrill; }

    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override
    {
        // Accidentals may be put on a trill with the insertion tool; everything else is left to
        // the base class.
        return (tool.HasAny(editmode::Insert) && IsAccidental(tool.command)) ||
               CLongChunk::IsCommandEnabled(item, tool);
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const ChunkColour colour(context, drawFlags, GetVoice());
        // The cast holds because only CTrillChunkData creates this class.
        DrawTrill(context, GetStretch(item), IsFirstPiece(), GetBasePitch(),
                  static_cast<const CTrillChunkData&>(GetData()).GetAccidental());
    }

private:
    static bool IsAccidental(uint32_t command)
    {
        return command == commands::PaletteSharp || command == commands::PaletteFlat ||
               command == commands::PaletteNatural;
    }

    bool IsOwnCommand(uint32_t command) const override { return command == GetCommandId() || IsAccidental(command); }
};

// The part of a tuplet that lies in one measure. Heights and text belong to the shared
// CTupletChunkData, so a change made through one piece shows in all of them. Hit items, handles
// and drawing take the end height from GetDrawnEndHeight and so stay together.
class CTupletChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    uint32_t GetCommandId() const override { return GetTuplet().GetCommandId(); }

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override
    {
        // The bracket may rise or fall, so the lower end is found first. The band then grows by
        // the number's height on the side where the number stands and by the hook's on the other.
        // Above the notes, heights 400 and 300 give a band from 300 - HookOfTuplet to 400 +
        // number.
        const auto [lower, upper] = std::minmax({GetTuplet().GetStartHeight(), GetDrawnEndHeight()});
        const int32_t number = SignOf(tags::Tuplet).above;
        const bool below = GetTuplet().IsBelow();
        AddBand(items, x, unit, flags, lower - (below ? number : HookOfTuplet),
                upper + (below ? HookOfTuplet : number));
    }

    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override
    {
        // A tuplet in several pieces gets one handle at each true end, none where it merely passes
        // from piece to piece.
        if (IsFirstPiece())
            AddHandle(handles, item.left, GetTuplet().GetStartHeight(), MovesStart);
        if (IsLastPiece())
            AddHandle(handles, item.right, GetDrawnEndHeight(), MovesEnd);
    }

    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override
    {
        // A level bracket has one height, so either handle sets both values; the stored end then
        // agrees if a sloping style is chosen later. A sloping bracket changes only at the end
        // that is dragged.
        if (IsLevel() || handle.kind == MovesStart)
            GetTuplet().SetTupletParamWithUndo(transaction, CTupletChunkData::StartHeight, height);
        if (IsLevel() || handle.kind == MovesEnd)
            GetTuplet().SetTupletParamWithUndo(transaction, CTupletChunkData::EndHeight, height);
        CLongChunk::DragTo(handle, x, height, transaction);
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        TupletLooks looks;
        looks.bracketStyle = GetSettings().GetPageInt(setting::TupletBracket);
        looks.small = GetStaff()->IsTablature();
        looks.numberInside = GetSettings().GetPageBool(setting::TupletNumberInsideBracket);
        // Asked for tablatures only, as the call may add DrawHidden to drawFlags. It must precede
        // the choice of colour, which depends on these flags.
        if (looks.small && !ShowsTablatureRhythm(context, drawFlags))
            return;
        const ChunkColour colour(context, drawFlags, GetVoice());
        DrawTuplet(context, GetStretch(item), GetTuplet().GetStartHeight(), GetDrawnEndHeight(), GetTuplet().GetText(),
                   looks);
    }

private:
    // The data belongs to the whole tuplet and not to this piece, so even const methods get it
    // changeable.
    CTupletChunkData& GetTuplet() const { return static_cast<CTupletChunkData&>(GetData()); }
    const IPropertiesOwner& GetSettings() const { return GetMeasure()->GetScore().GetDocument(); }

    bool IsLevel() const
    {
        // Only these two styles can slope. The setting is read anew at each call, so another style
        // takes effect without touching the tuplets.
        const int32_t style = GetSettings().GetPageInt(setting::TupletBracket);
        return style != setting::BeamedBracket && style != setting::RoundBracket;
    }

    // A level bracket ignores the stored end height without overwriting it.
    int32_t GetDrawnEndHeight() const { return IsLevel() ? GetTuplet().GetStartHeight() : GetTuplet().GetEndHeight(); }

    bool IsOwnCommand(uint32_t command) const override
    {
        // The range relies on the palette's tuplet commands having consecutive numbers; the
        // septuplet is tested separately.
        return (command >= commands::PaletteDuplet && command <= commands::PaletteCustomTuplet) ||
               command == commands::PaletteSeptuplet;
    }
};

} // namespace

// Defined beside the piece classes, which are visible in this source only.
std::unique_ptr<CLongChunk> CTrillChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CTrillChunk>(*this, measure);
}

std::unique_ptr<CLongChunk> CTupletChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CTupletChunk>(*this, measure);
}

} // namespace vx
