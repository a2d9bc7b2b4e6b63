// The pieces of tempo changes, octave lines, glissandi and tremolos between two stems.

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/StaffObstacles.h"

namespace vx {

namespace {

// Draws the word of a tempo change, either the user's own or the standard one for its kind, with a
// line that can show how far it reaches.
class CAccelerandoChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    uint32_t GetCommandId() const override
    {
        switch (GetData().GetKind()) {
        case CAccelerandoChunkData::Decelerando:
            return commands::PaletteDecelerando;
        case CAccelerandoChunkData::Ritenuto:
            return commands::PaletteRitenuto;
        // Any kind besides the two above counts as an accelerando.
        default:
            return commands::PaletteAccelerando;
        }
    }

    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override
    {
        ToolQuery withoutVoices = tool; // A tempo belongs to all of them.
        // Only the copy loses the bit. A tool that asks for nothing but a change of voice is then
        // refused by the base class, while its other modes still count.
        withoutVoices.mode &= ~editmode::ChangeVoice;
        return CLongChunk::IsCommandEnabled(item, withoutVoices);
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const ChunkColour colour(context, drawFlags);
        if (GetData().HasName()) {
            SpannerWord word = GetWord(item, drawFlags);
            // The first piece moves its word left by the excess that the layout found. The stretch
            // stays as it was, so the line does not move along with the word.
            word.x -= IsFirstPiece() ? StaffObstacles::FindExcessOfWord(GetData()) : 0;
            DrawTempoChangeText(context, word, GetData().GetName());
        }
        else
            DrawTempoChangeWord(context, GetWord(item, drawFlags), GetData().GetKind());
    }

protected:
    bool IsOwnCommand(uint32_t command) const override
    {
        // Each of the three commands fits all three kinds, so the base class lets a ritenuto tool
        // in delete mode remove an accelerando too.
        return command == commands::PaletteAccelerando || command == commands::PaletteDecelerando ||
               command == commands::PaletteRitenuto;
    }
};

// A dashed octave line whose first piece also writes the word. Any kind other than OctaveUp is
// treated as an octave down.
class CAll8Chunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    uint32_t GetCommandId() const override
    {
        return IsUp() ? commands::PaletteOttavaAlta : commands::PaletteOttavaBassa;
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const ChunkColour colour(context, drawFlags, GetVoice());
        DrawOctaveLine(context, GetStretch(item), IsFirstPiece(), IsUp(), GetBasePitch());
    }

protected:
    bool IsOwnCommand(uint32_t command) const override
    {
        return command == commands::PaletteOttavaAlta || command == commands::PaletteOttavaBassa;
    }

private:
    bool IsUp() const { return GetData().GetKind() == CAll8ChunkData::OctaveUp; }
};

/// A piece without handles, which the tools reach through the notes or stems that it joins.
class PassivePiece : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override
    {
        // The item is still needed, since Draw takes its left and right edges from it. Its band
        // lies eight steps above the top line of a five-line staff and is one step high.
        AddBand(items, x, unit, flags, HeightAt(16), HeightAt(17));
    }
    void AddDisplayItems(PaintItemList&, const HitItem&) override {}
    bool IsCommandEnabled(const HitItem&, const ToolQuery&) const override { return false; }
};

class CGlissChunk : public PassivePiece
{
public:
    using PassivePiece::PassivePiece;

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        // The cast holds because this class is local to the file and CGlissChunkData::CreatePiece,
        // which passes itself, is its only maker.
        const auto& glissando = static_cast<const CGlissChunkData&>(GetData());
        const CNoteChunk* from = glissando.GetStartNote();
        const CNoteChunk* to = glissando.GetEndNote();
        // With either note gone there is no height to draw to, so nothing appears.
        if (from == nullptr || to == nullptr)
            return;
        // In staff spaces from a stem to the line: a gap, or a head and that gap.
        constexpr double Gap = 0.3;
        constexpr double HeadAndGap = 1.3;
        SpannerStretch stretch = GetStretch(item);
        // The stretch runs from stem to stem. A head left of the first stem is out of the way, so
        // the gap is enough; a head on the right must be passed first. At the second stem the
        // sides are reversed. With a staff space of 100 the line is shortened by 30 or 130 at each
        // end.
        stretch.start += static_cast<int>(item.GetStaffSpace() * (from->IsLeftOfStem() ? Gap : HeadAndGap));
        stretch.end -= static_cast<int>(item.GetStaffSpace() * (to->IsLeftOfStem() ? HeadAndGap : Gap));

        const ChunkColour colour(context, drawFlags, from->GetVoice());
        DrawGlissando(context, stretch, from->GetPosition() * HeightOfStep, to->GetPosition() * HeightOfStep);
    }
};

class CLongTremoloChunk : public PassivePiece
{
public:
    using PassivePiece::PassivePiece;

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const auto& tremolo = static_cast<const CLongTremoloChunkData&>(GetData());
        if (tremolo.GetFirstStem() == nullptr || tremolo.GetSecondStem() == nullptr)
            return;
        DrawnBeam line;
        // Each piece describes the whole tremolo, from its first stem over its total length, and
        // the clip edges keep what lies in this measure. Slope and strokes therefore agree where
        // pieces meet.
        line.left = item.left - GetExtent().lengthBefore;
        line.width = tremolo.GetTotalLength();
        line.height = EndOf(*tremolo.GetFirstStem());
        // Heights grow upward, so a positive rise means that the second stem ends higher than the
        // first.
        line.rise = EndOf(*tremolo.GetSecondStem()) - line.height;
        line.clipLeft = item.left;
        line.clipRight = item.right;
        line.belowNotes = tremolo.IsStemDown();

        const ChunkColour colour(context, drawFlags, GetVoice());
        DrawTremoloBeams(context, tremolo.GetStrokes(), line);
    }

private:
    /// Whole notes have no stem. Their strokes stand where one would end, clear of the heads.
    static int32_t EndOf(const CStemChunk& stem)
    {
        constexpr int32_t UsualStemLength = 7 * HeightOfStep;
        // Seven steps below the bottom of the stem's notes, whichever way the stem is said to
        // point.
        if (stem.GetDurationCode() < duration::Half)
            return stem.GetBottom(true) - UsualStemLength;
        return stem.IsStemDown() ? stem.GetBottom(true) : stem.GetTop(true);
    }
};

} // namespace

// These four functions are how the rest of the program gets at the local classes, seen from
// outside as plain CLongChunk. The caller owns the piece, which refers back to its data, so the
// data must outlive it.
std::unique_ptr<CLongChunk> CAccelerandoChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CAccelerandoChunk>(*this, measure);
}

std::unique_ptr<CLongChunk> CAll8ChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CAll8Chunk>(*this, measure);
}

std::unique_ptr<CLongChunk> CGlissChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CGlissChunk>(*this, measure);
}

std::unique_ptr<CLongChunk> CLongTremoloChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CLongTremoloChunk>(*this, measure);
}

} // namespace vx
