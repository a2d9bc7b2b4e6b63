// The current page, line and staff, and the item under the mouse.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Drawing/PrintedHeights.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ControllerCurves.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/HandleDrag.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vx {

namespace {

/// A new head lies left of the pointer. When its middle is on a chord, the note belongs there, unless the next chord is
/// so near that this would leave no room to put a note between them. One that only touches a chord follows it. Nobody
/// puts a note right before another, though, nor onto a barline that leaves no room before the first chord: these join
/// it.
const HitItem* ChordUnderNewHead(const StaffLine& line, int32_t x, const HeightOnPage& height, const ToolQuery& tool)
{
    const int32_t head = HeadWidth(line.GetStaffSpace(), false);
    const auto chordAt = [&](int32_t middle) -> const HitItem* {
        const HitItem* item = line.ItemAt(middle, height, tool);
        const RecordTag tag = item == nullptr ? 0 : item->GetChunk().tag;
        return tag == tags::VerticalEvent || tag == tags::Stem ? item : nullptr;
    };
    const HitItem* behind = chordAt(x - head / 2);
    if (chordAt(x + head / 2) == nullptr && behind != nullptr)
        return behind;
    const StaffLine::MeasureHit place = line.MeasureAt(x, false);
    const bool isAtBarline = place.measure != nullptr && place.x < head / 2;
    return behind != nullptr ? nullptr : chordAt(x + (isAtBarline ? head - place.x : head / 3));
}

/// The flag of a chord is part of it, but a new head that lies under the flag, beside the others, is the next note. So
/// is one that lies beside a rest.
bool LiesBehindHeads(const StaffLine& line, int32_t x, const HitItem& item)
{
    const auto* chord = dynamic_cast<const CStemChunk*>(&item.GetChunk());
    const auto* event =
        chord != nullptr ? chord->GetVerticalEvent() : dynamic_cast<const CVerticalEventChunk*>(&item.GetChunk());
    std::optional<int32_t> end;
    for (const CStemChunk* stem : event != nullptr ? event->CollectStems() : VoiceList<CStemChunk>()) {
        for (const auto& note : stem->GetNotes()) {
            if (const HitItem* head = note->FindHandleItem(&line))
                end = std::max(end.value_or(head->right), head->right);
        }
    }
    if (event != nullptr && !end) {
        for (const CDurationChunk* rest : event->CollectVoices()) {
            if (const HitItem* symbol = rest->FindHandleItem(&line))
                end = std::max(end.value_or(symbol->right), symbol->right);
        }
    }
    return end && x - line.GetRect().left > *end + HeadWidth(line.GetStaffSpace(), false) / 2;
}

/// The column of an event goes on beside its chords. A note that is put there at the height of one belongs to it; above
/// and below them it begins another voice.
const HitItem* ChordInColumn(const StaffLine& line, const HitItem& event, const HeightOnPage& height)
{
    for (const HitItem* item : line.GetDisplayItems()) {
        const auto* chord = dynamic_cast<const CStemChunk*>(&item->GetChunk());
        if (chord != nullptr && chord->GetVerticalEvent() == &event.GetChunk() && item == chord->GetFirstHandleItem() &&
            item->Contains(item->left, height))
            return item;
    }
    return &event;
}

/// Barlines end at the lines of the staff, but what is put beside these at the x of a barline can only mean that one.
const HitItem* BarlineAboveOrBelow(const StaffLine& line, int32_t x, const ToolQuery& tool)
{
    const int32_t inLine = x - line.GetRect().left;
    for (const HitItem* item : line.GetBarlineItems())
        if (item->left <= inLine && inLine <= item->right && item->IsCommandEnabled(tool))
            return item;
    return nullptr;
}

/// Words need not be aimed at a note: each place in a measure belongs to the nearest one. Rests only count where there
/// is no note. Returns null when nothing can be sung there.
const HitItem* NearestEventToSingOn(const StaffLine& line, int32_t x, const ToolQuery& tool)
{
    const CMeasure* measure = line.MeasureAt(x, true).measure;
    const int32_t halfHead = HeadWidth(line.GetStaffSpace(), false) / 2;
    const HitItem* nearest = nullptr;
    std::pair<bool, int32_t> least;
    for (const HitItem* item : line.GetDisplayItems()) {
        const auto* event = dynamic_cast<const CVerticalEventChunk*>(&item->GetChunk());
        if (event == nullptr || event->GetMeasure() != measure || !item->IsCommandEnabled(tool))
            continue;
        const std::pair distance(event->CollectNotes().empty(),
                                 std::abs(line.GetRect().left + item->anchor + halfHead - x));
        if (nearest == nullptr || distance < least) {
            nearest = item;
            least = distance;
        }
    }
    return nearest;
}

bool MarksChord(CommandId tool)
{
    return ArticulationOf(tool) || symbols::TwoNoteTremolos.Contains(tool) || tool == commands::PaletteFermata ||
           tool == commands::PaletteDot || tool == commands::PaletteDoubleDot;
}

/// Whoever puts a mark above or below a chord points there, and a note without a stem is small. Where marks stand
/// outside the staff, the note may lie anywhere in it. A fermata also stands over rests. A dot stands beside its note.
const HitItem* ChordBesideMark(const StaffLine& line, int32_t x, const HeightOnPage& height, const ToolQuery& tool)
{
    const bool isDot = tool.command == commands::PaletteDot || tool.command == commands::PaletteDoubleDot;
    const int reach = isDot ? 3 : 6; // steps
    constexpr int Staff = 8;
    const auto isBeside = [&](int32_t from, int32_t to) { return !isDot && height.own > from && height.own <= to; };
    const int reachDown = reach + (isBeside(HeightAt(Staff), HeightAt(Staff + reach)) ? Staff : 0);
    const int reachUp = reach + (isBeside(HeightAt(-reach), HeightAt(0)) ? Staff : 0);
    const int32_t halfHead = HeadWidth(line.GetStaffSpace(), false) / 2;
    for (int steps = 0; steps <= std::max(reachDown, reachUp); ++steps) {
        for (const int32_t aside : {-steps, steps}) {
            if (aside < -reachDown || aside > reachUp)
                continue;
            for (const int32_t pointX : {x, x - halfHead, x + halfHead}) {
                const HitItem* item = line.ItemAt(pointX, height.Raised(aside * HeightOfStep), tool);
                const RecordTag tag = item == nullptr ? 0 : item->GetChunk().tag;
                if (tag == tags::Stem || (tag == tags::Rest && tool.command == commands::PaletteFermata))
                    return item;
            }
        }
    }
    return nullptr;
}

/// Whether a head or a number lies there, and not only the stem or the flag of a chord. A rest has nothing else.
bool IsOnHead(const HitItem& chord, int32_t x, const HeightOnPage& height)
{
    const auto* stem = dynamic_cast<const CDurationChunk*>(&chord.GetChunk());
    if (stem == nullptr || !stem->HoldsNotes())
        return true;
    const StaffLine& line = chord.GetStaffLine();
    for (const CNoteBaseChunk* note = stem->GetFirstNote(); note != nullptr; note = stem->GetNextNote(note)) {
        const HitItem* head = note->FindHandleItem(&line);
        if (head != nullptr && head->Contains(x - line.GetRect().left, height))
            return true;
    }
    return false;
}

/// Whether the item is the column of an event, and one of its rests lies there, or one of its notes if these count.
bool IsOnRest(const HitItem& column, int32_t x, const HeightOnPage& height, bool orNote)
{
    const auto* event = dynamic_cast<const CVerticalEventChunk*>(&column.GetChunk());
    const std::vector<CDurationChunk*> voices =
        event == nullptr ? std::vector<CDurationChunk*>() : event->CollectVoices();
    const StaffLine& line = column.GetStaffLine();
    return std::any_of(voices.begin(), voices.end(), [&](const CDurationChunk* voice) {
        const HitItem* item = voice->FindHandleItem(&line);
        if (item == nullptr || voice->tag != tags::Rest)
            return item != nullptr && orNote && IsOnHead(*item, x, height);
        return item->Contains(x - line.GetRect().left, height);
    });
}

/// What is put in goes to the staff that the mouse is nearest to, and so does a head beside the others, or what is
/// pasted beside the notes. All other tools work on what is drawn under the mouse, whichever staff it belongs to. So
/// does another value for a note or a rest, and music that is pasted at one.
enum class Reach
{
    NearestStaff,
    HeadsAround,
    AllAround
};
bool Pastes(const ToolQuery& tool) { return tool.HasAny(editmode::PasteInsert | editmode::PasteReplace); }

Reach ReachOf(const ToolQuery& tool)
{
    if (tool.picks)
        return Reach::AllAround;
    if (Pastes(tool))
        return Reach::HeadsAround;
    if (!tool.HasAny(editmode::Insert))
        return Reach::AllAround;
    if (symbols::Notes.Contains(tool.command) || symbols::Rests.Contains(tool.command))
        return Reach::HeadsAround;
    const bool putsIn = tool.command == commands::PaletteCluster || tool.command == commands::PaletteLyric;
    return putsIn ? Reach::NearestStaff : Reach::AllAround;
}

/// What is printed only above a staff, and often far from it.
bool StandsAboveStaff(CommandId tool)
{
    const std::optional<SimpleSymbol> symbol = SimpleSymbolOf(tool);
    return tool == commands::PaletteMetronomeMark || tool == commands::PaletteRehearsalMark ||
           (symbol && (symbol->tag == tags::TempoSymbol || symbol->tag == tags::Rehearsal));
}

bool IsDynamic(CommandId tool)
{
    constexpr CommandRange Crescendos = {commands::PaletteCrescendoHairpin, commands::PaletteDecrescendoWord};
    const std::optional<SimpleSymbol> symbol = SimpleSymbolOf(tool);
    return (symbol && symbol->tag == tags::Dynamic) || Crescendos.Contains(tool);
}

/// Beams, glissandi and the tremolos between notes are hit at a fixed height above the staff, wherever they are drawn.
/// The stems and heads that they join tell how far they reach.
bool ShowsItsHeight(const HitItem& item)
{
    const RecordTag tag = item.GetChunk().tag;
    return tag != PieceTag(tags::Beam) && tag != PieceTag(tags::Glissando) && tag != PieceTag(tags::Tremolo);
}

/// Of two items at the same point the smaller one is meant, and a barline or the column of an event, which is hit at
/// any height, only where there is nothing else.
bool IsBetterHit(const HitItem& item, const HitItem* than)
{
    return than == nullptr || than->Has(HitItem::Barline) || than->GetChunk().tag == tags::VerticalEvent ||
           item.GetArea() < than->GetArea();
}

} // namespace

// Page, line and staff

bool ScoreContext::IsLastPage() const { return pageIndex + 1 == int(score.GetPages().size()); }

bool ScoreContext::SetPageIndex(int index)
{
    index = std::max(std::min(index, int(score.GetPages().size()) - 1), 0);
    if (index == pageIndex)
        return false;
    pageIndex = index;
    FindCurrentPlace();
    ClearHotItem();
    view.ShowCurrentPlace();
    return true;
}

void ScoreContext::SetCurrentStaffLine(StaffLine& staffLine)
{
    if (&staffLine == currentStaffLine)
        return;
    const SystemLine& line = staffLine.GetSystemLine();
    pageIndex = line.GetPage().GetScoreIndex();
    lineIndex = line.GetPage().IndexOfSystem(line);
    staffLineIndex = line.IndexOfStaffLine(staffLine);
    FindCurrentPlace();
    ClearHotItem();
    view.ShowCurrentPlace();
}

int ScoreContext::FindPageToStayOn(const CRect& window) const
{
    const auto shownOf = [&](int index) {
        const QRect shown = drawContext.GetPageRect(index).ToQRect() & window.ToQRect();
        return int64_t(shown.width()) * shown.height();
    };
    int most = pageIndex;
    for (int index = 0; index < drawContext.GetPageCount(); ++index)
        if (shownOf(index) > shownOf(most))
            most = index;
    return 2 * shownOf(pageIndex) >= shownOf(most) ? pageIndex : most;
}

// What is under the mouse

bool ScoreContext::IsOnPage(const ViewPosition& position) const
{
    return drawContext.PageAtPoint(position.logical) >= 0;
}

void ScoreContext::TrackMouse(const ViewPosition& position, bool picks)
{
    ToolQuery tool = palette.GetHidingToolQuery();
    tool.picks = picks;
    const bool findsItems = !view.IsImagePane() && !curves->AreShown() && !IsPrintPreview();
    const HitItem* item = nullptr;
    if (!palette.CheckNudgeKey()) {
        if (const int index = drawContext.PageAtPoint(position.logical); index >= 0)
            SetPageIndex(index);
        if (StaffLine* nearest = FindStaffLineFor(position, tool)) {
            if (findsItems && ReachOf(tool) != Reach::NearestStaff)
                item = FindItemAround(*nearest, position, tool);
            SetCurrentStaffLine(item != nullptr ? item->GetStaffLine() : *nearest);
        }
    }
    else if (palette.HasMode(editmode::Temporary) && currentStaffLine != nullptr) {
        if (StaffLine* other = FindOtherStaffToNudge(position))
            SetCurrentStaffLine(*other);
    }
    if (currentStaffLine == nullptr || !findsItems)
        return ClearHotItem();

    if (item == nullptr)
        item = FindItemOn(*currentStaffLine, position, tool);
    if (tool.HasAny(editmode::Insert) && !picks) {
        drawContext.SetCurrentStaff(currentStaffLine);
        const HeightOnPage height = drawContext.HeightOfDeviceY(position.device.y, true);
        const bool putsNote = symbols::Notes.Contains(tool.command);
        if (putsNote && (item == nullptr || item->GetChunk().tag == tags::VerticalEvent)) {
            if (const HitItem* chord = FindChordBegunAt(position.logical.x, height, tool))
                return SetHotItem(chord);
        }
        if (item == nullptr && putsNote)
            item = ChordUnderNewHead(*currentStaffLine, position.logical.x, height, tool);
        else if (item == nullptr && MarksChord(tool.command))
            item = ChordBesideMark(*currentStaffLine, position.logical.x, height, tool);
        else if (item == nullptr && tool.command == commands::PaletteLyric && IsOnPage(position))
            item = NearestEventToSingOn(*currentStaffLine, position.logical.x, tool);
        else if (item == nullptr && !tool.TogglesHidden() && IsOnPage(position))
            item = BarlineAboveOrBelow(*currentStaffLine, position.logical.x, tool);
        if (item != nullptr && putsNote && LiesBehindHeads(*currentStaffLine, position.logical.x, *item))
            item = nullptr;
        if (item != nullptr && putsNote && item->GetChunk().tag == tags::VerticalEvent)
            item = ChordInColumn(*currentStaffLine, *item, height);
    }
    // A head may be added far from the others of its stem.
    const bool staysOnStem = tool.HasAny(editmode::Insert) && palette.IsActive(commands::PaletteCluster);
    if (item != nullptr || !staysOnStem)
        SetHotItem(item);
}

/// While Shift is held the staff stays the same, so that signs far away from it can be dragged, until the mouse comes
/// to the lines or the handles of another one.
StaffLine* ScoreContext::FindOtherStaffToNudge(const ViewPosition& position)
{
    const int index = drawContext.PageAtPoint(position.logical);
    const ScorePage& page = index < 0 ? *currentPage : *score.GetPages()[index];
    StaffLine* nearest = page.NearestStaffLine(position.logical, drawContext);
    if (nearest == nullptr || nearest == currentStaffLine || handleDrag->HasHandleAt(*currentStaffLine, position))
        return nullptr;
    const bool isOnLines =
        position.logical.y >= nearest->GetRect().top && position.logical.y <= nearest->GetRect().bottom;
    return isOnLines || handleDrag->HasHandleAt(*nearest, position) ? nearest : nullptr;
}

/// Words that are sung stand under their staff, and often nearer to the next one. Tempos stand above theirs.
StaffLine* ScoreContext::FindStaffLineFor(const ViewPosition& position, const ToolQuery& tool)
{
    StaffLine* nearest = currentPage->NearestStaffLine(position.logical, drawContext);
    if (nearest == nullptr)
        return nullptr;
    const std::vector<StaffLine*> staffLines = currentPage->CollectStaffLines();
    const auto found = std::find(staffLines.begin(), staffLines.end(), nearest);
    const bool isBelow = position.logical.y > nearest->GetRect().bottom && std::next(found) != staffLines.end();
    const bool isAbove = position.logical.y < nearest->GetRect().top && found != staffLines.begin();
    if (!isBelow && !isAbove)
        return nearest;
    StaffLine& upper = isBelow ? *nearest : **std::prev(found);
    StaffLine& lower = isBelow ? **std::next(found) : *nearest;
    if (tool.command == commands::PaletteLyric)
        return isAbove && IsSungBy(upper, lower, position) ? &upper : nearest;
    if (tool.command == commands::PaletteText)
        return IsTextOfLower(upper, lower, position) ? &lower : &upper;
    if (IsDynamic(tool.command) && &upper.GetSystemLine() == &lower.GetSystemLine())
        return IsDynamicOfLower(upper, lower, position) ? &lower : &upper;
    constexpr CommandRange Pedals = {commands::PalettePedalDown, commands::PalettePedalRamp};
    if (Pedals.Contains(tool.command))
        return BelongsToLower(upper, lower, position) ? &lower : &upper;
    if (isBelow && StandsAboveStaff(tool.command))
        return DistancesTo(lower, position).toAll < DistancesTo(upper, position).toAll ? &lower : &upper;
    return nearest;
}

bool ScoreContext::IsSungBy(StaffLine& upper, StaffLine& lower, const ViewPosition& position)
{
    if (&upper.GetSystemLine() != &lower.GetSystemLine() && upper.MaxLyricLineCount() == 0)
        return false;
    const int verses = std::max(upper.MaxLyricLineCount(), 1);
    drawContext.SetCurrentStaff(&upper);
    const int endOfWords = drawContext.LyricLineY(upper.GetLyricPosition(), verses, verses);
    const int endOfNewVerse = drawContext.LyricLineY(upper.GetLyricPosition(), verses + 1, verses);
    return position.device.y < endOfWords ||
           (position.device.y < endOfNewVerse &&
            drawContext.ToLayout(position.device.y - endOfWords) < DistancesTo(lower, position).toAll);
}

/// What stands below its staff does so however high the notes of the next one reach.
bool ScoreContext::BelongsToLower(StaffLine& upper, StaffLine& lower, const ViewPosition& position)
{
    return 2 * DistancesTo(lower, position).toNotes < DistancesTo(upper, position).toAll;
}

/// Players have their dynamics below the staff. Singers have them above, where the words are out of the way.
bool ScoreContext::IsDynamicOfLower(StaffLine& upper, StaffLine& lower, const ViewPosition& position)
{
    return lower.HasLyricLines() ? DistancesTo(lower, position).toNotes < DistancesTo(upper, position).toNotes
                                 : BelongsToLower(upper, lower, position);
}

/// A text hangs from the point that is clicked, so its middle tells whether it is nearer. Between two lines of music,
/// those in one row belong together, though notes of the lower one may reach up to some of them. Over a new example,
/// such as a question with a tempo under it, it stands clear of all that this has above its staff.
bool ScoreContext::IsTextOfLower(StaffLine& upper, StaffLine& lower, const ViewPosition& position)
{
    const int64_t middle = upper.GetStaffSpace();
    const DistancesToStaff toUpper = DistancesTo(upper, position);
    const DistancesToStaff toLower = DistancesTo(lower, position);
    if (&upper.GetSystemLine() == &lower.GetSystemLine())
        return toLower.toAll - middle < toUpper.toAll + middle;
    const std::optional<int32_t> inUpperRow = DistanceToTextInRow(upper, position);
    const std::optional<int32_t> inLowerRow = DistanceToTextInRow(lower, position);
    if (inUpperRow || inLowerRow)
        return inLowerRow.value_or(INT32_MAX) < inUpperRow.value_or(INT32_MAX);
    const SystemLine& line = lower.GetSystemLine();
    if (BeginsMovement(line.FirstBar()) && !BeginsWithTitle(line) &&
        DistancesTo(lower, position, WholeLine).toAll - middle < toUpper.toNotes + middle)
        return true;
    return toLower.toHead < toUpper.toNotes || 2 * (toLower.toAll - middle) < toUpper.toNotes + middle;
}

ScoreContext::DistancesToStaff ScoreContext::DistancesTo(StaffLine& staffLine, const ViewPosition& position,
                                                         Width width)
{
    const auto distance = [](int64_t value, int64_t from, int64_t to) {
        return std::abs(value - std::clamp(value, from, to));
    };
    staffLine.EnsureDisplayItems();
    const auto [top, bottom] = staffLine.FindLines(drawContext);
    const int32_t space = staffLine.GetStaffSpace();
    const int32_t x = position.logical.x - staffLine.GetRect().left;
    const auto heightAt = [&](bool isPrinted) {
        const PrintedHeights heights(drawContext, isPrinted);
        return drawContext.FinePositionOfDeviceY(position.device.y, false);
    };
    const int32_t atNotes = heightAt(false), printed = heightAt(true);
    DistancesToStaff least;
    least.toHead = least.toNotes = least.toAll = distance(position.logical.y, top, bottom);
    for (const HitItem* item : staffLine.GetDisplayItems()) {
        const RecordTag tag = item->GetChunk().tag;
        const bool isColumn = tag == tags::VerticalEvent; // which is hit at any height
        const bool isInWidth = width == WholeLine || distance(x, item->left, item->right) <= 2 * space;
        if (isColumn || !ShowsItsHeight(*item) || !isInWidth)
            continue;
        const int32_t height = HasPrintedHeight(item->GetChunk()) ? printed : atNotes;
        const int64_t toItem = distance(height, item->top, item->bottom) * space / (2 * HeightOfStep);
        least.toAll = std::min(least.toAll, toItem);
        if (tag == tags::Stem || tag == tags::Note || tag == tags::Rest)
            least.toNotes = std::min(least.toNotes, toItem);
        if (tag == tags::TempoMark || tag == tags::TempoSymbol || tag == tags::GuitarChord || tag == tags::Rehearsal)
            least.toHead = std::min(least.toHead, toItem);
    }
    return least;
}

/// How far along the line, in layout units, the staff has a text at the same height. Nothing when it has none.
std::optional<int32_t> ScoreContext::DistanceToTextInRow(StaffLine& staffLine, const ViewPosition& position)
{
    staffLine.EnsureDisplayItems();
    drawContext.SetCurrentStaff(&staffLine);
    const PrintedHeights heights(drawContext, true);
    const int32_t height = drawContext.FinePositionOfDeviceY(position.device.y, false);
    const int32_t x = position.logical.x - staffLine.GetRect().left;
    std::optional<int32_t> least;
    for (const HitItem* item : staffLine.GetDisplayItems()) {
        const int32_t tolerance = (item->bottom - item->top) / 2;
        if (item->GetChunk().tag == tags::Text && height >= item->top - tolerance && height <= item->bottom + tolerance)
            least = std::min(least.value_or(INT32_MAX), std::abs(x - std::clamp(x, item->left, item->right)));
    }
    return least;
}

const HitItem* ScoreContext::FindItemOn(StaffLine& staffLine, const ViewPosition& position, const ToolQuery& tool)
{
    staffLine.EnsureDisplayItems();
    drawContext.SetCurrentStaff(&staffLine);
    const HeightOnPage atNotes = drawContext.HeightOfDeviceY(position.device.y, true);
    const PrintedHeights heights(drawContext, true);
    return staffLine.ItemAt(position.logical.x, atNotes, drawContext.HeightOfDeviceY(position.device.y, true), tool);
}

/// Also among what belongs to the staves above and below, but is drawn here.
const HitItem* ScoreContext::FindItemAround(StaffLine& nearest, const ViewPosition& position, const ToolQuery& tool)
{
    const HitItem* best = FindItemOn(nearest, position, tool);
    const std::vector<StaffLine*> staffLines = currentPage->CollectStaffLines();
    const auto own = std::find(staffLines.begin(), staffLines.end(), &nearest);
    const auto tryNeighbour = [&](StaffLine& neighbour) {
        const HitItem* item = FindItemOn(neighbour, position, tool);
        if (item == nullptr || item->Has(HitItem::Barline) || !IsBetterHit(*item, best))
            return;
        const HeightOnPage height = drawContext.HeightOfDeviceY(position.device.y, true);
        if (item->GetChunk().tag == tags::VerticalEvent) {
            // A note takes the place of the rest that is clicked, though that may stand nearer to the other staff.
            if ((Pastes(tool) || symbols::Notes.Contains(tool.command)) &&
                IsOnRest(*item, position.logical.x, height, Pastes(tool)))
                best = item;
            return;
        }
        if (ReachOf(tool) == Reach::AllAround || IsOnHead(*item, position.logical.x, height))
            best = item;
    };
    if (own != staffLines.begin())
        tryNeighbour(**std::prev(own));
    if (std::next(own) != staffLines.end())
        tryNeighbour(**std::next(own));
    return best;
}

HitItem* ScoreContext::GetHotItem() const
{
    if (hotItem.address == nullptr || seenLayoutCounter != score.GetLayoutCounter() || currentStaffLine == nullptr)
        return nullptr;
    for (const HitItemList* items : {&currentStaffLine->GetDisplayItems(), &currentStaffLine->GetBarlineItems(),
                                     &currentStaffLine->GetLyricItems()})
        for (HitItem* item : *items)
            if (item == hotItem.address && item->GetChunk().GetId() == hotItem.chunkId && item->flags == hotItem.flags)
                return item;
    return nullptr;
}

void ScoreContext::SetHotItem(const HitItem* item)
{
    if (item != hotItem.address)
        view.Invalidate();
    hotItem = item != nullptr ? ItemKey{item, item->GetChunk().GetId(), item->flags} : ItemKey();
}

void ScoreContext::ClearHotItem() { SetHotItem(nullptr); }

void ScoreContext::NoteWasPutAt(const CVerticalEventChunk& event, int32_t x)
{
    if (begunChord)
        earlierChords.push_back(*begunChord);
    else
        earlierChords.clear();
    begunChord = {ScoreIdPath::To(event), x};
}

void ScoreContext::NoteWasTakenBack()
{
    if (!begunChord || earlierChords.empty())
        return begunChord.reset();
    begunChord = earlierChords.back();
    earlierChords.pop_back();
}

std::pair<int32_t, int32_t> ScoreContext::FindPlacesOfBegunChord() const
{
    const auto* event = begunChord->event.Find<CVerticalEventChunk>(score);
    const HitItem* column = event != nullptr ? event->FindHandleItem(currentStaffLine) : nullptr;
    const int32_t halfHead = HeadWidth(currentStaffLine->GetStaffSpace(), false) / 2;
    return {begunChord->x,
            column != nullptr ? currentStaffLine->GetRect().left + column->anchor + halfHead : begunChord->x};
}

bool ScoreContext::WasJustPut(const CVerticalEventChunk& event, int32_t x) const
{
    if (!begunChord || begunChord->event.Find<CVerticalEventChunk>(score) != &event)
        return false;
    const int32_t halfHead = HeadWidth(currentStaffLine->GetStaffSpace(), false) / 2;
    const auto [clicked, spaced] = FindPlacesOfBegunChord();
    return std::abs(x - clicked) <= halfHead || std::abs(x - spaced) <= halfHead;
}

/// Null where the chord has a note already: that is the next one.
const HitItem* ScoreContext::FindChordBegunAt(int32_t x, const HeightOnPage& height, const ToolQuery& tool)
{
    const int32_t head = HeadWidth(currentStaffLine->GetStaffSpace(), false);
    if (begunChord) {
        const auto [clicked, spaced] = FindPlacesOfBegunChord();
        if (x < std::min(clicked, spaced) - head / 2 || x > std::max(clicked, spaced) + head / 2)
            begunChord.reset();
    }
    const auto* event = begunChord ? begunChord->event.Find<CVerticalEventChunk>(score) : nullptr;
    const HitItem* column = event != nullptr ? event->FindHandleItem(currentStaffLine) : nullptr;
    if (column == nullptr || !column->IsCommandEnabled(tool) || !WasJustPut(*event, x))
        return nullptr;
    const std::vector<CNoteBaseChunk*> notes = event->CollectNotes();
    const bool hasNoteThere = std::any_of(notes.begin(), notes.end(), [&](const CNoteBaseChunk* note) {
        const HitItem* item = note->FindHandleItem(currentStaffLine);
        return item != nullptr && item->Contains(item->left, height);
    });
    const int32_t fromLine = x - currentStaffLine->GetRect().left;
    const bool isNear = fromLine >= column->left - 2 * head && fromLine <= column->right + 2 * head;
    return isNear && !hasNoteThere ? ChordInColumn(*currentStaffLine, *column, height) : nullptr;
}

int ScoreContext::NotePositionUnder(const ViewPosition& position, bool allowNeighbour)
{
    drawContext.SetCurrentStaff(currentStaffLine);
    return drawContext.PositionOfDeviceY(position.device.y, allowNeighbour);
}

int ScoreContext::HeightUnder(const ViewPosition& position, bool allowNeighbour)
{
    drawContext.SetCurrentStaff(currentStaffLine);
    return drawContext.FinePositionOfDeviceY(position.device.y, allowNeighbour);
}

int ScoreContext::PrintedHeightUnder(const ViewPosition& position)
{
    const PrintedHeights heights(drawContext, true);
    return HeightUnder(position);
}

std::optional<MeasurePosition> ScoreContext::FindPlaceAt(int32_t x, bool clamp) const
{
    const StaffLine::MeasureHit hit = currentStaffLine->MeasureAt(x, clamp);
    if (hit.measure == nullptr)
        return std::nullopt;
    return MeasurePosition{hit.measure, hit.measure->PositionOfX(hit.x)};
}

// Sizes

CSize ScoreContext::GetPageSize() const { return currentPage->GetSize(); }

CPoint ScoreContext::GetPageOrigin() const { return drawContext.GetPageOrigin(pageIndex); }

CSize ScoreContext::GetLayoutExtent() const
{
    const CSize canvas = drawContext.GetCanvasExtents();
    return {drawContext.ToDevice(canvas.cx), drawContext.ToDevice(canvas.cy)};
}

// The scanned page

const PageImage* ScoreContext::GetPageImageInfo() const { return FindPageImage(*currentPage); }

std::optional<ScoreContext::ImagePoint> ScoreContext::ImagePointAt(CPoint pixel) const
{
    if (currentStaffLine == nullptr)
        return std::nullopt;
    const CPoint point = PositionAt(pixel).logical;
    const StaffLine::MeasureHit hit = currentStaffLine->MeasureAt(point.x, false);
    if (hit.measure == nullptr || !hit.measure->GetRecogRect().HasPlace())
        return std::nullopt;
    const auto& [scanned, page] = hit.measure->GetRecogRect();
    const CRect& staff = currentStaffLine->GetRect();
    const double across = double(hit.x) / std::max(hit.measure->GetSystemWidth(), 1);
    const double down = double(point.y - staff.top) / std::max(staff.Height(), 1);
    return ImagePoint{page, scanned.TopLeft() + CSize(int(across * scanned.Width()), int(down * scanned.Height()))};
}

} // namespace vx
