// How dynamic marks, expressions and breath marks look, and the pieces of crescendo words and hairpins.

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Signs/BreathChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Drawing/MarkSymbols.h"
#include "Score/Drawing/ReachOfWords.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vx {

// Single signs

/// Marks at one place stand side by side. Equal ones, as of two voices, are seen as one.
void CDynaSymbolChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags)
{
    constexpr double Gap = 0.5; // staff spaces
    const auto looksLike = [](const CDynaSymbolChunk* mark) {
        return [mark](const CDynaSymbolChunk* other) { return other->kind == mark->kind && other->text == mark->text; };
    };
    // Holds one mark for each look, in the order of the bar's chunks, which becomes their order
    // from left to right. Hidden marks take no room.
    std::vector<const CDynaSymbolChunk*> marks;
    for (const auto& chunk : GetMeasure()->GetChunks()) {
        const auto* mark = chunk->tag == tags::Dynamic ? static_cast<const CDynaSymbolChunk*>(chunk.get()) : nullptr;
        if (mark != nullptr && !mark->IsHidden() && mark->GetPosition() == GetPosition() &&
            mark->GetPitch() == GetPitch() && std::none_of(marks.begin(), marks.end(), looksLike(mark)))
            marks.push_back(mark);
    }
    // Stops at the first mark that looks like this one, so equal marks get the same x. With a unit
    // of 100, a reach of 1.0 to the right and 0.8 to the left, the next mark lies (1.0 + 0.5 +
    // 0.8) * 100 = 230 further on.
    for (size_t i = 1; i < marks.size() && !looksLike(this)(marks[i - 1]); ++i)
        x += static_cast<int32_t>((marks[i - 1]->GetReach().second + Gap + marks[i]->GetReach().first) * unit);
    CSimpleMeasureChunk::AddHandleRects(items, x, unit, flags);
}

void CDynaSymbolChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    if (text.IsEmpty())
        DrawDynamicMark(context, item.anchor, GetPitch(), kind);
    else
        DrawDynamicText(context, item.anchor, GetPitch(), text);
}

// Insert and Delete accept the command of any dynamic, not just this mark's own, and command 0 as
// well.
bool CDynaSymbolChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    return tool.picks || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Delete | editmode::Insert) && (tool.command == 0 || IsDynamicCommand(tool.command)));
}

void CExpressionChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    DrawExpressionText(context, item.anchor, GetPitch(), text);
}

bool CExpressionChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select | editmode::Properties) ||
           (tool.HasAny(editmode::Delete) && tool.command == 0) ||
           (tool.HasAny(editmode::Delete | editmode::Insert) && tool.command == GetCommandId());
}

void CBreathChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    DrawBreathMark(context, item.anchor, GetPitch());
}

bool CBreathChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::Select) ||
           (tool.HasAny(editmode::Delete) && (tool.command == 0 || tool.command == GetCommandId()));
}

// Spanners

namespace {

// Finds which marks stand at the height of a word or hairpin and how far it must give way to them.
// FindRoomForMarks only reports the amounts; the derived classes apply them, each in its own way.
class CDynamicCommonChunk : public CLongChunk
{
public:
    using CLongChunk::CLongChunk;

protected:
    bool Grows() const { return GetData().GetKind() == CRelativeDynamicChunkData::Crescendo; }

    /// The height may be that of an element of the staff above, -1, or below, 1.
    bool IsBeside(int32_t height, int staff = 0) const
    {
        const auto staffOf = [](int32_t counted) {
            const int32_t flag = counted & HeightFlags;
            return flag == HeightFromStaffAbove ? -1 : flag == HeightFromStaffBelow ? 1 : 0;
        };
        const int32_t distance = (height & ~HeightFlags) - (GetBasePitch() & ~HeightFlags);
        // Both sides name a staff as seen from the spanner's own. A mark in the staff below (1)
        // whose height is counted from the staff above it (-1) gives 0 and matches a base pitch
        // without flags. Bare heights are comparable only if the staves agree; two steps apart
        // still counts as beside.
        return staff + staffOf(height) == staffOf(GetBasePitch()) && std::abs(distance) <= 2 * HeightOfStep;
    }

    /// Returns how much shorter it gets at its two ends, where dynamic marks stand at its own height, or a word begins.
    std::pair<int32_t, int32_t> FindRoomForMarks(int32_t unit) const
    {
        const CMeasureChunk* start = GetData().GetStartMarker();
        const CMeasureChunk* end = GetData().GetEndMarker();
        std::pair<int32_t, int32_t> room = {0, 0};
        // Hands over each visible dynamic mark at this height with its distance from the marker,
        // negative if it stands before it. The neighbouring shown staves are searched too, since
        // heights may be counted from there; a null neighbour is passed over.
        const auto forEachMarkAt = [&](const CMeasureChunk& marker, auto function) {
            const CMeasure& own = *marker.GetMeasure();
            const std::pair<const CMeasure*, int> staves[] = {
                {&own, 0}, {own.GetPrevShownStaffMeasure(), -1}, {own.GetNextShownStaffMeasure(), 1}};
            for (const auto& [measure, staff] : staves) {
                for (size_t i = 0; measure != nullptr && i < measure->GetChunks().size(); ++i) {
                    const CMeasureChunk& chunk = *measure->GetChunks()[i];
                    if (chunk.tag == tags::Dynamic && !chunk.IsHidden() && IsBeside(chunk.GetPitch(), staff))
                        function(static_cast<const CDynaSymbolChunk&>(chunk), chunk.GetLinearX() - marker.GetLinearX());
                }
            }
        };
        if (start == nullptr || end == nullptr)
            return room;
        // A mark of width 1 at the start itself takes (5 * 1 + 3) / 4 = 2 staff spaces, one that
        // stands a space earlier takes 1. Marks far to the left give a negative amount, which the
        // maximum with 0 drops.
        forEachMarkAt(*start, [&](const CDynaSymbolChunk& mark, int32_t x) {
            if (x < 3 * unit)
                room.first = std::max(room.first, x + (5 * mark.GetWidth() + 3) * unit / 4);
        });
        // The width plays no part, as the spanner stops before the mark: 1.75 spaces for a mark at
        // the end marker, 2.75 for one a space earlier. A mark further behind the end than 1.75
        // spaces changes nothing.
        forEachMarkAt(*end, [&](const CDynaSymbolChunk&, int32_t x) {
            if (x > -3 * unit)
                room.second = std::max(room.second, unit * 7 / 4 - x);
        });
        for (const auto& chunk : end->GetMeasure()->GetChunks()) {
            const CLongChunkData* word = chunk->tag == StartMarkerTag(tags::Crescendo)
                                             ? static_cast<const CLongChunkEnd&>(*chunk).GetData()
                                             : nullptr;
            const int32_t x = chunk->GetLinearX() - end->GetLinearX();
            if (word != nullptr && !word->IsHidden() && IsBeside(word->GetBasePitch()) && std::abs(x) < 3 * unit)
                room.second = std::max(room.second, 2 * unit - x);
        }
        return room;
    }

    // The ids are taken as a range, so their order matters. A word also accepts commands of
    // hairpins, and a hairpin those of words.
    bool IsOwnCommand(uint32_t command) const override
    {
        return command >= commands::PaletteCrescendoHairpin && command <= commands::PaletteDecrescendoWord;
    }
};

// A crescendo or decrescendo written as a word. Draw and HasWordsAt both take the place from
// GetWordX, so the word is found where it is seen.
class CCrescendoChunk : public CDynamicCommonChunk
{
public:
    using CDynamicCommonChunk::CDynamicCommonChunk;

    uint32_t GetCommandId() const override
    {
        return Grows() ? commands::PaletteCrescendoWord : commands::PaletteDecrescendoWord;
    }

    /// At the last note of a line it begins earlier than run into the margin.
    int32_t GetWordX(ScoreDrawContext& context, const HitItem& item) const
    {
        const int32_t atStart = FindRoomForMarks(item.GetStaffSpace()).first;
        const CMeasure& measure = *GetMeasure();
        // The word keeps its start if a mark pushes it, if it is a later piece or not in the last
        // bar of the line, or if the staff fonts cannot be used to measure it.
        if (atStart > 0 || !IsFirstPiece() || &measure != &item.GetStaffLine().LastMeasure() ||
            !context.UseStaffFonts())
            return item.left + atStart;
        const int32_t bar = item.left - GetExtent().startX - GetStartExtension(item.GetStaffSpace());
        const int32_t width = context.ToLayout(context.MeasureText(ScoreFont::Dynamics, GetText()));
        // Puts the end of the word at the right edge of the bar. With the bar at 1000 and 2000
        // wide and a word of 900, this is 2100.
        const int32_t wanted = bar + measure.GetSystemWidth() - width;
        // Moves the word only to the left, and not over what ends before it. From a left of 2600
        // it goes to 2100 if the mark before ends 500 into the bar, but to 2300 if that ends at
        // 1300.
        return std::min(item.left, std::max(wanted, bar + FindEndOfMarkBefore(item.GetStaffSpace())));
    }

    CString GetText() const { return GetData().HasName() ? GetData().GetName() : GetCrescendoWord(Grows()); }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const ChunkColour colour(context, drawFlags, GetVoice());
        SpannerWord word = GetWord(item, drawFlags);
        word.x = GetWordX(context, item);
        DrawCrescendoText(context, word, GetText());
    }

private:
    /// Returns where in its bar a dynamic mark or a hairpin ends that stands before it at its height, or else where the
    /// notes begin.
    int32_t FindEndOfMarkBefore(int32_t unit) const
    {
        const CMeasureChunk& start = *GetData().GetStartMarker();
        int32_t end = GetMeasure()->GetContentLeft();
        for (const auto& chunk : GetMeasure()->GetChunks()) {
            // The order of the bar's list decides what stands before the word, so the search ends
            // at its own start marker.
            if (chunk.get() == &start)
                break;
            if (chunk->tag == tags::Dynamic && !chunk->IsHidden() && IsBeside(chunk->GetPitch()))
                end = std::max(end, chunk->GetLinearX() +
                                        (5 * static_cast<const CDynaSymbolChunk&>(*chunk).GetWidth() + 3) * unit / 4);
            const CLongChunkData* hairpin = chunk->tag == EndMarkerTag(tags::Hairpin)
                                                ? static_cast<const CLongChunkEnd&>(*chunk).GetData()
                                                : nullptr;
            if (hairpin != nullptr && !hairpin->IsHidden() && IsBeside(hairpin->GetBasePitch()))
                end = std::max(end, chunk->GetLinearX() + unit);
        }
        return end;
    }
};

/// A hairpin, or its part in one line.
class CHarpinChunk : public CDynamicCommonChunk
{
public:
    using CDynamicCommonChunk::CDynamicCommonChunk;

    uint32_t GetCommandId() const override
    {
        return Grows() ? commands::PaletteCrescendoHairpin : commands::PaletteDecrescendoHairpin;
    }

    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override
    {
        AddBand(items, x, unit, flags, GetBasePitch() - GetOpening(), GetBasePitch() + GetOpening());
    }

    // A crescendo is open at its end, a decrescendo at its start. The open end gets two corner
    // handles, the point one, and pieces in the middle none.
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override
    {
        if (IsFirstPiece())
            AddHandlesOfEnd(handles, item.left, MovesStart, !Grows());
        if (IsLastPiece())
            AddHandlesOfEnd(handles, item.right, MovesEnd, Grows());
    }

    // A corner handle carries MovesOpening together with the bit of its marker, so one drag
    // changes the opening and is then passed to the base class within the same transaction.
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override
    {
        constexpr int32_t LeastOpening = HeightOfStep / 2;
        if ((handle.kind & MovesOpening) != 0) {
            // The flags have to go before subtracting. As the sign is dropped, either corner works
            // alike: with a base of 20, heights of 26 and 14 both give 6.
            const int32_t opening = std::abs((height & ~HeightFlags) - (GetBasePitch() & ~HeightFlags));
            GetData().ChangeProperty(transaction, CHairpinChunkData::Opening, std::max(opening, LeastOpening));
        }
        CLongChunk::DragTo(handle, x, height, transaction);
    }

    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const override
    {
        const ChunkColour colour(context, drawFlags, GetVoice());
        SpannerStretch stretch = GetStretch(item);
        const auto [atStart, atEnd] = FindRoomForMarks(item.GetStaffSpace());
        // Both ends give way only if more than a staff space is left. With a space of 100 and room
        // of 200 and 175, a length of 500 leaves 125 and is cut; one of 400 would leave 25 and is
        // not.
        if (stretch.end - stretch.start - atStart - atEnd > item.GetStaffSpace()) {
            stretch.start += atStart;
            stretch.end -= atEnd;
        }
        else if (atStart > 0 && IsFirstPiece() && IsLastPiece()) { // A short one goes on behind the mark.
            stretch.start += atStart;
            stretch.end = std::max(stretch.end, stretch.start + 3 * item.GetStaffSpace() / 2);
        }
        // Nothing is left of one that ends at the first note of a new line.
        if (!IsFirstPiece() && std::min(stretch.end, stretch.clipRight) - stretch.clipLeft < item.GetStaffSpace() &&
            GetMeasure() == &item.GetStaffLine().FirstMeasure() && IsLastPiece())
            return;
        // Has to follow the shortening, whose start and end it keeps where the hairpin really
        // begins or ends in this line.
        ShapeInLine(stretch, item);
        DrawHairpin(context, stretch, Grows(), GetBasePitch() + GetOpening(), GetBasePitch() - GetOpening());
    }

private:
    // Further bits of a handle's kind
    static constexpr int32_t MovesOpening = 8;
    static constexpr int32_t UpperCorner = 16;
    static constexpr int32_t LowerCorner = 32;

    /// Over the end of a line each part is a wedge of its own. Where the hairpin comes from the line before or goes to
    /// the next one, it is a quarter open on the side of its point, and three quarters on the other.
    void ShapeInLine(SpannerStretch& stretch, const HitItem& item) const
    {
        // Each piece in a line looks up the same two outermost ones, so they all compute the same
        // wedge and draw it with their own clip.
        const HitItem& first = GetOutermostInLine(item, true);
        const HitItem& last = GetOutermostInLine(item, false);
        const auto& firstPiece = static_cast<const CHarpinChunk&>(first.GetChunk());
        const auto& lastPiece = static_cast<const CHarpinChunk&>(last.GetChunk());
        const int32_t left = firstPiece.IsFirstPiece() ? stretch.start : firstPiece.GetStretch(first).clipLeft;
        const int32_t right = lastPiece.IsLastPiece() ? stretch.end : lastPiece.GetStretch(last).clipRight;
        const bool isMiddle = !firstPiece.IsFirstPiece() && !lastPiece.IsLastPiece();
        // With 600 visible and one end in another line, 200 is added there, so 600 of 800 is seen
        // and the edge is a quarter away from the far end. With both ends elsewhere, 300 on each
        // side makes 1200, and the edges again lie a quarter in from each end.
        const int32_t unseen = std::max(right - left, 0) / (isMiddle ? 2 : 3);
        stretch.start = firstPiece.IsFirstPiece() ? left : left - unseen;
        stretch.end = lastPiece.IsLastPiece() ? right : right + unseen;
    }

    int32_t GetOpening() const { return GetData().GetProperty(CHairpinChunkData::Opening); }

    void AddHandlesOfEnd(PaintItemList& handles, int32_t x, int32_t movesMarker, bool isOpen)
    {
        if (isOpen) {
            AddHandle(handles, x, GetBasePitch() + GetOpening(), movesMarker | MovesOpening | UpperCorner);
            AddHandle(handles, x, GetBasePitch() - GetOpening(), movesMarker | MovesOpening | LowerCorner);
        }
        else {
            AddHandle(handles, x, GetBasePitch(), movesMarker | MovesHeight);
        }
    }
};

} // namespace

// Tells whether x lies on the item's words, give or take a quarter of a staff space. A text item's
// own box is enough; the others are measured from where their word begins.
bool HasWordsAt(ScoreDrawContext& context, const HitItem& item, int32_t x)
{
    constexpr int LongestMark = 4;
    constexpr int WidestLetter = 2; // staff spaces
    const int32_t space = item.GetStaffSpace();
    const int32_t gap = space / 4;
    const auto covers = [&](int32_t left, ScoreFont font, const CString& text) {
        // The cheap tests come first: with 6 letters and a space of 100, an x beyond left + 1200
        // is refused without measuring. UseStaffFonts has to succeed before MeasureText is called.
        return x >= left - gap && x <= left + text.GetLength() * WidestLetter * space && context.UseStaffFonts() &&
               x <= left + context.ToLayout(context.MeasureText(font, text)) + gap;
    };
    const CChunk& chunk = item.GetChunk();
    if (chunk.tag == tags::Text)
        return x >= item.left - gap && x <= item.right + gap;
    if (chunk.tag == tags::Dynamic) {
        const CString text = static_cast<const CDynaSymbolChunk&>(chunk).GetName();
        return text.GetLength() > LongestMark && covers(item.anchor, ScoreFont::Dynamics, text);
    }
    if (chunk.tag == tags::Expression)
        return covers(item.anchor, ScoreFont::Expressions, static_cast<const CExpressionChunk&>(chunk).GetName());
    if (chunk.tag == PieceTag(tags::Accelerando)) {
        const auto& piece = static_cast<const CLongChunk&>(chunk);
        const CLongChunkData& line = piece.GetData();
        return piece.IsFirstPiece() &&
               covers(item.left, ScoreFont::Tempo,
                      line.HasName() ? line.GetName() : ScoreFontSet::GetTempoChangeWord(line.GetKind()));
    }
    const auto* crescendo =
        chunk.tag == PieceTag(tags::Crescendo) ? dynamic_cast<const CCrescendoChunk*>(&chunk) : nullptr;
    return crescendo != nullptr && crescendo->IsFirstPiece() &&
           covers(crescendo->GetWordX(context, item), ScoreFont::Dynamics, crescendo->GetText());
}

// The piece classes are local to this file, so other code gets them through these two functions
// and sees them as CLongChunk.
std::unique_ptr<CLongChunk> CCrescendoChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CCrescendoChunk>(*this, measure);
}

std::unique_ptr<CLongChunk> CHairpinChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CHarpinChunk>(*this, measure);
}

} // namespace vx
