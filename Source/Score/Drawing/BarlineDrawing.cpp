// Barlines and their jumps on the page: how they are drawn, hit and dragged.

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/BarNumbers.h"
#include "Score/Drawing/ReachOfWords.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/BarlineOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

namespace vx {

namespace {

/// The kinds of a barline's handle
enum BarlineHandle : int32_t
{
    // The last barline of a line: dragging it changes the length of the line itself.
    StretchesLine = 2,
    // A barline between two bars: what one gains the other loses, so the rest of the line stays in
    // place.
    SharesTwoBars = 4
};

bool IsBarlineCommand(uint32_t command)
{
    // Takes in the whole run of ids between the two, so an id placed within it counts as a barline
    // command too.
    return command >= commands::PaletteBarline && command <= commands::PaletteDoubleRepeat;
}

bool IsJumpCommand(uint32_t command)
{
    // The jump commands lie in two runs of ids and two single ones; a new one outside the runs has
    // to be added here.
    return (command >= commands::PaletteDaCapoAlCoda && command <= commands::PaletteSegno) ||
           (command >= commands::PaletteDalSegnoAlFine && command <= commands::PaletteToCoda) ||
           command == commands::PaletteDaCapo || command == commands::PaletteDalSegno;
}

/// Returns the x of the barline up to which the ending over a bar reaches in the line.
int32_t FindEndOfEnding(const SystemLine& line, const CSystem& firstBar)
{
    int32_t x = 0;
    bool reached = false;
    for (const SystemColumn& column : line.GetColumns()) {
        // The x after adding is the right end of this bar. With bars 100, 120 and 90 wide, an
        // ending over the second bar that closes there ends at 220, less the column's courtesyEnd.
        x += column.bar->GetWidth();
        reached |= column.bar == &firstBar;
        if (reached && column.bar->GetEndBarline()->ClosesEnding())
            return x - column.courtesyEnd;
    }
    // No barline from the first bar on closes the ending in this line, so it runs to the line's
    // end.
    return x - line.GetColumns().back().courtesyEnd;
}

/// Returns what a bar number over a barline has to keep clear of: arcs, and the first sign of a new key.
std::vector<int> FindHeightsAtBarline(const StaffLine& line, const CBarlineChunk& barline, int x)
{
    std::vector<int> heights = FindArcsAt(line, x);
    // Needs a following bar. Draw asks ShowsBarNumber first, which refuses a barline without one.
    const CMeasure& measure = *barline.GetFollowingBar()->GetMeasure(line.GetStaffIndex());
    if (!measure.BeginsKeySignature() || measure.GetStartClef() == nullptr)
        return heights;
    const CKeySignatureChunk& key = *measure.GetKeySignature();
    const int naturals = key.GetNaturalCount();
    // Naturals cancel signs of the key before, so their places come from that key and its kind of
    // accidental, not from the new one.
    const CKeySignatureChunk& shown = naturals > 0 ? *key.GetPrevious() : key;
    const auto& steps = CClefChunk::GetKeySignaturePositions(measure.GetStartClef()->GetKind(),
                                                             shown.GetKind() == CKeySignatureChunk::Flats);
    // The naturals cancel the last signs of the old key: with five signs before and two naturals,
    // the first natural stands at index 3. Without naturals it is the new key's own first sign.
    const int first = naturals > 0 ? shown.GetCount() - naturals : 0;
    // A key without any signs leaves nothing to keep clear of.
    if (first < shown.GetCount())
        heights.push_back(HeightAt(steps[static_cast<size_t>(first)]) + HalfOfAccidental);
    return heights;
}

/// At the start of a line the number stands beside the clef, of which only the tenor clef reaches as high there.
std::vector<int> FindHeightOfClef(const StaffLine& line)
{
    constexpr int HalfOfClef = 4; // steps
    const CClefChunk* clef = line.FirstMeasure().GetStartClef();
    if (clef == nullptr || clef->GetKind() != CClefChunk::Tenor)
        return {};
    return {HeightAt(GetClefKind(CClefChunk::Tenor).line + HalfOfClef)};
}

/// Returns where words of the line stand at this x, from the top of the page.
std::vector<std::pair<int, int>> FindWordsAt(ScoreDrawContext& context, const SystemLine& line, int32_t x)
{
    std::vector<std::pair<int, int>> words;
    if (line.GetStaffLines().size() < 2)
        return words;
    // The loop switches the current staff, while the caller goes on drawing with the same context.
    const SavedPlace place(context);
    for (const auto& staffLine : line.GetStaffLines()) {
        context.SetCurrentStaff(staffLine.get());
        for (const HitItem* item : staffLine->GetDisplayItems()) {
            if (!HasWordsAt(context, *item, x))
                continue;
            // Heights count from a staff, so the staff has to be set before they become places on
            // the page. The item's bottom holds the greater height and therefore gives the upper
            // edge, which comes first in the pair and leads the sorting.
            words.emplace_back(static_cast<int>(context.InkYOfHeight(item->bottom)),
                               static_cast<int>(context.InkYOfHeight(item->top)));
        }
    }
    std::sort(words.begin(), words.end());
    return words;
}

} // namespace

// Rules out the places that take no number before it looks at the user's choice: the end of a
// line, a barline with no bar behind it, and one where an ending starts.
bool ShowsBarNumber(const CBarlineChunk& barline, bool opensLine, bool closesLine)
{
    if (closesLine || barline.GetFollowingBar() == nullptr || barline.GetStartingEndings() != 0)
        return false;
    const IPropertiesOwner& settings = barline.GetFollowingBar()->GetScore().GetDocument();
    // The barline before the very first bar has a setting of its own, and still has to pass the
    // general choice below.
    if (barline.GetPrecedingBar() == nullptr && !settings.GetPageBool(setting::NumberFirstBar))
        return false;
    const CSystem* before = barline.GetPrecedingBar();
    // Two bars in a row may share a number. If both carry 12, the barline between them shows none,
    // unless it opens a line.
    if (!opensLine && before != nullptr && before->GetBarNumber() == barline.GetBarNumber())
        return false;
    const int32_t choice = settings.GetPageInt(setting::BarNumbers);
    // Any choice other than every bar or none numbers just the starts of lines.
    return choice == setting::NumberEveryBar || (choice != setting::NoBarNumbers && opensLine);
}

// Barlines

void CBarlineChunk::AddJumpDisplayItems(HitItemList& items, int32_t x, int32_t unit, bool opensLine, bool closesLine)
{
    for (const auto& jump : jumps) {
        if (items.Shows(*jump))
            jump->AddBarlineHitItem(items, x, unit, opensLine, closesLine);
    }
}

void CBarlineChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const
{
    // It has an item on each staff line, but is drawn through all of them at once.
    const SystemLine& line = item.GetStaffLine().GetSystemLine();
    if (&item.GetStaffLine() != line.LastStaff())
        return;
    // The flags of the item tell which part the barline plays here. The same barline can close one
    // line and open the next, and a start repeat has an item of its own.
    const bool isRepeatSign = item.Has(HitItem::StartRepeat);
    const bool opensLine = item.Has(HitItem::FirstBarline);
    const bool closesLine = item.Has(HitItem::LastBarline);
    const bool showsLine = !IsHidden() || line.GetPart().GetScore()->ShowsHiddenElements();
    // Collected while the origin still stands at the start of the line, from which the anchor is
    // counted.
    const std::vector<std::pair<int, int>> words = FindWordsAt(context, line, item.anchor);
    {
        const SavedPlace place(context);
        context.AdvanceXOrigin(item.anchor);
        // May be null when no staff is visible. The number then has no heights to avoid, and the
        // endings are left out.
        StaffLine* top = line.FirstVisibleStaff();
        if (showsLine) {
            const ChunkColour colour(context, drawFlags | DrawActive);
            context.SetCurrentStaff(line.FirstStaff());
            DrawBarline(context, isRepeatSign ? StartRepeat : kind, opensLine, closesLine, words);
            context.SetCurrentStaff(top);
            if (!isRepeatSign && ShowsBarNumber(*this, opensLine, closesLine)) {
                const bool bracketed = top != nullptr && (top->GetConnectFlags() & bracketing::Bracket.starts) != 0;
                // At the start of a line the bracket decides the place, even if an ending closes
                // there; elsewhere a closing ending moves the number behind it.
                DrawMeasureNumber(context, barNumber,
                                  opensLine && bracketed       ? NumberPlace::OverBracket
                                  : !opensLine && endingCloses ? NumberPlace::BehindEnding
                                                               : NumberPlace::OverBarline,
                                  top == nullptr ? std::vector<int>()
                                  : opensLine    ? FindHeightOfClef(*top)
                                                 : FindHeightsAtBarline(*top, *this, item.anchor));
            }
        }

        // An invisible barline still shows its endings, since they are played all the same.
        const ChunkColour colour(context, (drawFlags & ~DrawHidden) | DrawActive);
        context.SetCurrentStaff(top);
        // Where a repeat opens the line, the ending begins with its sign.
        const uint32_t endings = opensLine && OpensRepeat() ? 0 : endingNumbers;
        // The item of the repeat sign leaves the closing to the barline's other item, or it would
        // be drawn twice.
        const bool closes = endingCloses && !isRepeatSign;
        if (top != nullptr && (endings != 0 || closes))
            DrawEnding(context, opensLine, closesLine, endings, closes, top->GetFootOfEndings());
        // The line over an ending is drawn from where it begins, provided that it has a close, and
        // again from the start of each later line that it runs on into. In the second case the
        // opening barline has no ending numbers, but its following bar lies under an ending.
        const bool beginsLine = endings != 0 && !closesLine && FindEndingClose() != nullptr;
        const bool resumesLine = opensLine && endingNumbers == 0 && followingBar->IsUnderEnding();
        // The origin stands at the barline, while FindEndOfEnding counts from the start of the
        // line. An end at 900 with the barline at 300 gives 600.
        if (top != nullptr && (beginsLine || resumesLine))
            DrawEndingLine(context, resumesLine ? line.GetColumns().front().contentStart : 0,
                           FindEndOfEnding(line, *followingBar) - item.anchor, top->GetFootOfEndings());
    }
    // Follows the block above because the items of the jumps already include the barline's x; with
    // the origin still moved it would count twice.
    if (withChildren) {
        for (const auto& jump : jumps)
            jump->DrawHandleItems(context, nullptr, drawFlags, false);
    }
}

void CBarlineChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    // An opening barline has no bar before it in this line to resize. DragTo relies on this, as it
    // uses precedingBar without a test.
    if (item.Has(HitItem::FirstBarline | HitItem::StartRepeat))
        return;
    const BarlineHandle handleKind = item.Has(HitItem::LastBarline) ? StretchesLine : SharesTwoBars;
    handles.Add(item.anchor, HeightAt(8), PaintItem::Horizontally, *this, handleKind).dragsAlongLine = true;
}

void CBarlineChunk::DragTo(const PaintItem& handle, int32_t x, int32_t, CEditTransaction& transaction)
{
    SystemLine& line = handle.GetStaffLine().GetSystemLine();
    const bool sharesTwoBars = handle.kind == SharesTwoBars && followingBar != nullptr;
    // No bar may vanish.
    int32_t distance = std::max(x - handle.x, 1 - precedingBar->GetWidth());
    // The bar behind keeps a width of at least 1 as well. With bars 200 and 150 wide, the distance
    // stays between -199 and 149.
    if (sharesTwoBars)
        distance = std::min(distance, followingBar->GetWidth() - 1);

    // Comes before the resizing, so that the new widths are set on top of the fixed ones.
    line.FixWidthsWithUndo(transaction);
    if (sharesTwoBars) {
        // The sum stays the same: 200 and 150 dragged by 30 become 230 and 120.
        precedingBar->ResizeWithUndo(transaction, precedingBar->GetWidth() + distance);
        followingBar->ResizeWithUndo(transaction, followingBar->GetWidth() - distance);
    }
    else {
        line.StretchWithUndo(transaction, distance);
    }
    CScore& score = precedingBar->GetScore();
    // Once a bar is dragged, the layout is no longer the recognised one. The change is part of the
    // transaction, so undoing the drag brings the mark back, and the test spares a step that
    // changes nothing.
    if (score.GetParam(CScore::LaidOutByRecognition) != 0)
        score.SetParamWithUndo(transaction, CScore::LaidOutByRecognition, 0);
}

// Picking is allowed at once. Deleting then depends on what the barline carries, while inserting
// depends on the command alone.
bool CBarlineChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    const bool startsEnding = tool.command == commands::PaletteEndingOpen;
    const bool endsEnding = tool.command == commands::PaletteEndingClose;
    if (tool.picks)
        return true;
    if (tool.HasAny(editmode::Delete)) {
        const bool opensRepeat = tool.command == commands::PaletteLeftRepeat;
        const bool closesRepeat = tool.command == commands::PaletteRightRepeat;
        // A left repeat asks whether the barline opens a repeat, a right one whether it closes
        // one, and a double one accepts either. On a barline that just closes, right and double
        // are enabled and left is not.
        if (opensRepeat || closesRepeat || tool.command == commands::PaletteDoubleRepeat)
            return (!closesRepeat && OpensRepeat()) || (!opensRepeat && ClosesRepeat());
        // An outer barline, with a bar on one side only, cannot be deleted.
        if (IsBarlineCommand(tool.command))
            return precedingBar != nullptr && followingBar != nullptr;
        if (startsEnding || endsEnding)
            return startsEnding ? endingNumbers != 0 : endingCloses;
    }
    // Deleting with another command gets here too, and passes only if the toggle for hidden
    // elements or one of the other modes allows it.
    const bool takesCommand =
        IsBarlineCommand(tool.command) || IsJumpCommand(tool.command) || startsEnding || endsEnding;
    return (tool.HasAny(editmode::Insert) && takesCommand) || tool.TogglesHidden() ||
           tool.HasAny(editmode::PasteInsert | editmode::PasteReplace | editmode::Properties);
}

// Jumps

bool CJumpChunk::IsInstruction() const
{
    // Kinds from KindCount upwards count as no instruction, so they are not kept from the start of
    // a line.
    return !IsSign() && kind != None && kind != RepeatLastMeasure && kind < KindCount;
}

// Gives the room left and right of the anchor in staff spaces. Words reach mainly to the left, so
// that they end near the barline: at a unit of 10, DaCapoAlFine covers x - 120 to x + 10.
CJumpChunk::Reach CJumpChunk::GetReach() const
{
    switch (kind) {
    case DaCapoAlCoda:
    case DalSegnoAlCoda:
    case DaCapoAlFine:
    case DaCapoAlSegno:
    case DalSegnoAlFine:
        return {12, 1};
    case Fine:
        return {5, 1};
    case DaCapo:
    case DalSegno:
        return {2, 2};
    case ToCoda:
        return {10, 3};
    default:
        return {1, 1};
    }
}

// Returns a shift for a jump that still stands at its default place. An offset of its own switches
// the shift off, and so does the start of a line.
int32_t CJumpChunk::FindUsualOffset(int32_t unit, bool opensLine, bool closesLine) const
{
    if (barline == nullptr || xOffset != 0 || opensLine)
        return 0;
    // Moves an instruction left by its reach to the right, so that its item ends at the barline:
    // ToCoda at a unit of 10 moves by -30.
    if (!IsSign())
        return closesLine ? -GetReach().right * unit : 0; // The margin stays free.
    const auto& jumps = barline->GetJumps();
    // A sign steps aside for an instruction at exactly its own height, if that one is visible and
    // has not been moved either.
    const bool isBesideWords = std::any_of(jumps.begin(), jumps.end(), [&](const auto& other) {
        return other->IsInstruction() && !other->IsHidden() && other->GetXOffset() == 0 && other->GetPitch() == height;
    });
    return isBesideWords ? SpacesBesideInstruction * unit : 0;
}

void CJumpChunk::AddBarlineHitItem(HitItemList& items, int32_t barlineX, int32_t unit, bool opensLine, bool closesLine)
{
    // Instructions end a line; the signs that they lead to begin one.
    if ((opensLine && IsInstruction()) || (closesLine && IsSign()))
        return;
    // Draw takes its place from the anchor set here, so the mark and its hit area move together.
    const int32_t x = barlineX + xOffset + FindUsualOffset(unit, opensLine, closesLine);
    const Reach reach = GetReach();
    const auto [top, bottom] = ExtentOfSign(tags::Jump, height);
    items.Add(*this, x - reach.left * unit, bottom, x + reach.right * unit, top, x);
}

void CJumpChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    DrawJumpMark(context, item.anchor, height, kind);
}

void CJumpChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    handles.Add(item.anchor, height, PaintItem::Freely, *this, 0).dragsAlongLine = true;
}

void CJumpChunk::DragTo(const PaintItem& handle, int32_t x, int32_t toHeight, CEditTransaction& transaction)
{
    const StaffLine& staffLine = handle.GetStaffLine();
    // A handle carries no flags for the ends of the line, so they are found from the bars on
    // either side of the barline.
    const bool opensLine = barline->GetFollowingBar() == &staffLine.GetSystemLine().FirstBar();
    const bool closesLine = barline->GetPrecedingBar() == &staffLine.GetSystemLine().LastBar();
    const int32_t usual = FindUsualOffset(staffLine.GetStaffSpace(), opensLine, closesLine);
    // Any stored offset other than 0 turns the usual shift off, so the shift goes into the new
    // offset; otherwise the mark would jump on release. With a usual shift of -30 and a drag by 5,
    // -25 is stored.
    transaction.Run<COpJumpSymbolPos>(*this, std::pair(toHeight, xOffset + usual + x - handle.x));
}

bool CJumpChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // The delete tool of any jump command removes this jump, whatever its own kind.
    return tool.picks || tool.TogglesHidden() ||
           (tool.HasAny(editmode::Delete) && (tool.command == 0 || IsJumpCommand(tool.command)));
}

} // namespace vx
