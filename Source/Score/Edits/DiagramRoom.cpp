#include "Score/Edits/DiagramRoom.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/Fermatas.h"
#include "Score/Layout/HeightOnPage.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/BarlineOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

namespace vx {

namespace {

// In layout units
constexpr int32_t Edge = 8 * UnitsPerMillimetre;      ///< Of a sheet, where nothing is printed.
constexpr int32_t Gap = UnitsPerMillimetre * 3 / 2;   ///< Between two texts
constexpr int32_t WidestGap = 3 * UnitsPerMillimetre; ///< That others keep among each other when they go up

/// What a staff line shows, as boxes on its page.
class StaffOnPage
{
public:
    explicit StaffOnPage(StaffLine& staffLine)
        : StaffOnPage(staffLine, staffLine.GetSystemLine().GetStaffLineY(staffLine))
    {}
    StaffOnPage(StaffLine& staffLine, int32_t y)
        : staffLine(staffLine), x(staffLine.GetSystemLine().GetLeftIndent()), y(y),
          lines(ExtentOfLines(staffLine.FirstMeasure()))
    {
        staffLine.EnsureDisplayItems();
    }

    const HitItemList& GetItems() const { return staffLine.GetDisplayItems(); }

    CRect BoxOf(const HitItem& item) const
    {
        const Extent extent = FindExtent(item);
        return {x + item.left, YOf(extent.top), x + item.right, YOf(extent.bottom)};
    }

    /// Returns the box around all verses.
    CRect FindLyrics() const
    {
        CRect box;
        const CETextStyleMgr& styles = staffLine.FirstMeasure().GetScore().textStyles;
        const int32_t pitch =
            CTextDataDrawer::GetLinePitch(styles.GetStyle(CETextStyleMgr::LyricStyle), CTextDataDrawer::InLayoutUnits);
        const int32_t top = YOf(staffLine.GetLyricPosition()) - pitch * staffLine.MaxLyricLineCount() / 8;
        for (const HitItem* item : staffLine.GetLyricItems()) {
            const auto& event = static_cast<const CVerticalEventChunk&>(item->GetChunk());
            for (size_t verse = 0; verse < event.GetLyrics().size(); ++verse) {
                const TextData text(event.GetLyric(static_cast<int>(verse)).text, CETextStyleMgr::LyricStyle);
                const int32_t half =
                    CTextDataDrawer(text, styles, CTextDataDrawer::InLayoutUnits).GetMaxLineWidth() / 2;
                const int32_t bottom = top + pitch * static_cast<int32_t>(verse + 1);
                if (half > 0)
                    box.UnionWith({x + item->anchor - half, bottom - pitch, x + item->anchor + half, bottom});
            }
        }
        return box;
    }

    CRect GetLines() const { return {x, y, x + staffLine.GetWidth(), YOf(lines.bottom)}; }

    /// Returns the chords of a tablature whose rhythm stands under its lines.
    std::vector<CRect> FindRhythmBelow() const
    {
        std::vector<CRect> chords;
        for (const HitItem* item : staffLine.GetDisplayItems()) {
            if (!staffLine.GetStaff().IsTablature() || item->GetChunk().tag != tags::VerticalEvent)
                continue;
            if (const CRect box = BoxOf(*item); box.bottom > GetLines().bottom)
                chords.push_back(box);
        }
        return chords;
    }

    /// Returns the brackets and the numbers.
    std::vector<CRect> FindTuplets() const
    {
        std::vector<CRect> found;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            const int32_t left = x + measure->GetDrawnX();
            ForEachAtStaff(*measure, {tags::Tuplet}, [&](const AtStaff& sign) {
                found.emplace_back(left + measure->XOfPosition(sign.from), YOf(sign.extent.top),
                                   left + measure->XOfPosition(sign.to), YOf(sign.extent.bottom));
            });
        }
        return found;
    }

    /// Returns the jumps at the barlines, such as a "Fine". Only the topmost staff of a line shows them.
    std::vector<std::pair<CJumpChunk*, CRect>> FindJumps() const
    {
        std::vector<std::pair<CJumpChunk*, CRect>> found;
        if (staffLine.GetSystemLine().FirstVisibleStaff() != &staffLine)
            return found;
        const int32_t space = staffLine.GetStaffSpace();
        const auto add = [&](const CBarlineChunk& barline, int32_t barlineX, bool opensLine, bool endsLine) {
            for (const auto& jump : barline.GetJumps()) {
                if (jump->IsHidden() || (jump->IsSign() ? endsLine : opensLine))
                    continue;
                const CJumpChunk::Reach width = jump->GetReach();
                const int32_t middle =
                    barlineX + jump->GetXOffset() + jump->FindUsualOffset(space, opensLine, endsLine);
                found.emplace_back(
                    jump.get(), CRect(middle - width.left * space, YOf(jump->GetPitch() + SignOf(tags::Jump).above),
                                      middle + width.right * space, YOf(jump->GetPitch() - SignOf(tags::Jump).below)));
            }
        };
        int32_t barlineX = x;
        add(*staffLine.FirstMeasure().GetSystem().GetStartBarline(), barlineX, true, false);
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            barlineX += measure->GetSystemWidth();
            add(*measure->GetSystem().GetEndBarline(), barlineX, false, measure == &staffLine.LastMeasure());
        }
        return found;
    }

    /// Returns the brackets of endings, bar by bar, as they are without chord symbols. Only the topmost staff has them.
    std::vector<CRect> FindEndings() const
    {
        std::vector<CRect> brackets;
        if (staffLine.GetSystemLine().FirstVisibleStaff() != &staffLine)
            return brackets;
        const int32_t foot = FindFinalFootOfEndings(staffLine, tags::GuitarChord);
        int32_t left = x;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            const int32_t right = left + measure->GetSystemWidth();
            if (measure->GetSystem().IsUnderEnding())
                brackets.emplace_back(left, YOf(foot + HeightOfEnding), right, YOf(foot));
            left = right;
        }
        return brackets;
    }

    int32_t AsHeight(int32_t length) const { return length * Steps(2) / staffLine.GetStaffSpace(); }

private:
    /// Only what belongs to the page, such as a title, is as high as the box in which one clicks on it.
    Extent FindExtent(const HitItem& item) const
    {
        CChunk& chunk = item.GetChunk();
        if (const auto* event = dynamic_cast<const CVerticalEventChunk*>(&chunk)) {
            Extent extent = lines;
            for (const CDurationChunk* voice : event->CollectVoices()) {
                extent.Unite(voice->IsHidden() ? lines : ExtentOf(*voice));
                if (voice->GetFermata() != 0 && !voice->IsHidden())
                    extent.Unite(ExtentOfFermata(*voice));
            }
            return extent;
        }
        std::optional<StaffSign> sign;
        if (auto* piece = dynamic_cast<CLongChunk*>(&chunk))
            sign = StaffSign::Find(piece->GetData());
        else if (auto* mark = dynamic_cast<CMeasureChunk*>(&chunk))
            sign = StaffSign::Find(*mark);
        return sign ? sign->GetExtent() : Extent{item.bottom, item.top};
    }

    /// What stands on a neighbouring staff is measured from there, and reaches only to the lines of this one.
    int32_t YOf(int32_t height) const
    {
        const HeightOnPage here = {height, lines.top, lines.bottom};
        return y + (lines.top - here.LikeThat(height)) * staffLine.GetStaffSpace() / Steps(2);
    }

    StaffLine& staffLine;
    const int32_t x;
    const int32_t y;
    const Extent lines;
};

/// Returns the staff above this one, as if both were on one page; nothing for the first one.
std::optional<StaffOnPage> FindStaffAbove(const StaffLine& staffLine)
{
    const SystemLine& line = staffLine.GetSystemLine();
    if (const int index = line.IndexOfStaffLine(staffLine); index > 0)
        return StaffOnPage(*line.GetStaffLines()[static_cast<size_t>(index - 1)]);
    const SystemLine* before = line.PreviousLine();
    if (before == nullptr)
        return std::nullopt;
    StaffLine& last = *before->LastStaff();
    return StaffOnPage(last, line.GetTop() - before->GetLinePadding() - last.GetSpaceBelow() - last.GetHeight());
}

bool MeetAcross(const CRect& a, const CRect& b, int32_t aside = UnitsPerMillimetre)
{
    return a.left < b.right + aside && b.left < a.right + aside;
}

/// Only its first piece is seen, however long it lasts.
bool IsWord(const CLongChunkData& spanner)
{
    return spanner.tag == tags::Crescendo || spanner.tag == tags::Accelerando;
}

/// Returns whether it is seen, and has a height that can be changed.
bool IsSign(const CChunk& chunk)
{
    const auto* piece = dynamic_cast<const CLongChunk*>(&chunk);
    return piece != nullptr ? piece->GetBasePitch() != 0 && (piece->IsFirstPiece() || !IsWord(piece->GetData()))
                            : dynamic_cast<const CMeasureSimplePosChunk*>(&chunk) != nullptr;
}

void LiftSign(CEditTransaction& transaction, CChunk& chunk, int32_t lift)
{
    if (auto* jump = dynamic_cast<CJumpChunk*>(&chunk))
        return void(transaction.Run<COpJumpSymbolPos>(*jump, std::pair(jump->GetPitch() + lift, jump->GetXOffset())));
    if (auto* sign = dynamic_cast<CMeasureSimplePosChunk*>(&chunk))
        return sign->SetPitchWithUndo(transaction, sign->GetPitch() + lift);
    CLongChunkData& spanner = static_cast<CLongChunk&>(chunk).GetData();
    spanner.ChangeBasePitch(transaction, spanner.GetBasePitch() + lift);
}

/// What stands above a staff line that the printed page had no room for: its chord symbols, with their diagrams, and
/// the rhythm of a tablature. Also where this and all that lies above it have to go.
class UnprintedAboveStaff
{
public:
    explicit UnprintedAboveStaff(StaffLine& staffLine) : staffLine(staffLine), place(staffLine)
    {
        for (const HitItem* item : staffLine.GetDisplayItems()) {
            const CRect box = place.BoxOf(*item);
            if (item->GetChunk().tag == tags::GuitarChord)
                symbols.push_back({&item->GetChunk(), box});
            if (item->GetChunk().tag != tags::VerticalEvent)
                continue;
            events.push_back(box);
            if (staffLine.GetStaff().IsTablature() && box.top < place.GetLines().top)
                rhythm.push_back(box);
        }
        CollectHead();
        CollectSigns();
        LiftSigns(signsBelow, rhythm);
        LiftSymbols();
        std::vector<CRect> boxes = rhythm;
        AddLifted(symbols, boxes);
        CollectEndings();
        signs.insert(signs.end(), endings.begin(), endings.end());
        LiftSigns(signs, boxes);
        const auto firstEnding =
            std::stable_partition(signs.begin(), signs.end(), [](const Sign& sign) { return sign.chunk != nullptr; });
        endings.assign(firstEnding, signs.end());
        signs.erase(firstEnding, signs.end());
    }

    /// Returns how much farther the staff has to stand from what is above it. The first line of a scanned page has no
    /// staff above it.
    int32_t FindLacking(bool isScanned) const
    {
        std::vector<CRect> unprinted = rhythm;
        AddLifted(symbols, unprinted);
        for (const std::vector<Sign>* moved : {&signsBelow, &signs}) {
            for (const Sign& sign : *moved) {
                if (sign.lift > 0)
                    unprinted.push_back(sign.GetLiftedBox());
            }
        }
        AddLifted(endings, unprinted);
        int32_t lacking = 0;
        const auto keepBelow = [&](const CRect& above, const std::vector<CRect>& boxes) {
            for (const CRect& box : boxes)
                lacking = std::max(lacking, MeetAcross(box, above) ? above.bottom + Gap - box.top : 0);
        };
        const SystemLine& line = staffLine.GetSystemLine();
        const bool isFirst = line.IsFirstOnPage() && line.FirstStaff() == &staffLine;
        if (isFirst && !isScanned) {
            const ScorePage& page = line.GetPage();
            const int32_t bottom = page.GetFormat().topMargin + page.GetHeaderHeight();
            const int32_t besideComposer = bottom - (line.GetPart().showComposer ? ScorePage::ComposerHeight : 0);
            keepBelow({0, 0, page.GetContentWidth(), besideComposer - Gap}, unprinted);
            keepBelow({page.GetContentWidth() / 2, 0, page.GetContentWidth(), bottom - Gap}, unprinted);
            for (const Sign& text : head) {
                CRect row = text.box;
                if (const int32_t middle = page.GetContentWidth() / 2; row.right < middle) {
                    row.left = 0; // Beside the name of a poet a tempo would seem to belong to it.
                    row.right = middle;
                }
                keepBelow(row, unprinted);
            }
        }
        if (isFirst) {
            int32_t highest = Edge;
            for (const Sign& sign : signs)
                highest = std::min(highest, sign.box.top);
            keepBelow({INT16_MIN, INT16_MIN, INT32_MAX / 2, highest - Gap}, unprinted);
        }
        const std::optional<StaffOnPage> above = isFirst && isScanned ? std::nullopt : FindStaffAbove(staffLine);
        if (!above)
            return lacking;
        if (!unprinted.empty()) {
            for (const HitItem* item : above->GetItems())
                keepBelow(above->BoxOf(*item), unprinted);
            keepBelow(above->FindLyrics(), unprinted);
            keepBelow(above->GetLines(), unprinted);
        }
        for (const CRect& box : above->FindRhythmBelow())
            keepBelow(box, CollectBoxes());
        return lacking;
    }

    /// Returns how much nearer the first staff of a line may come to the line above.
    int32_t FindSpare() const
    {
        constexpr int32_t BetweenLines = 8 * UnitsPerMillimetre; // with the brackets of endings
        const std::optional<StaffOnPage> above = FindStaffAbove(staffLine);
        if (!above)
            return 0;
        int32_t bottom = std::max(above->GetLines().bottom, above->FindLyrics().bottom);
        for (const HitItem* item : above->GetItems())
            bottom = std::max(bottom, above->BoxOf(*item).bottom);
        int32_t top = INT32_MAX;
        for (const CRect& box : CollectBoxes())
            top = std::min(top, box.top);
        return std::clamp(top - bottom - BetweenLines, 0, std::max(staffLine.GetSpaceAbove(), 0));
    }

    /// The texts at the head of the page stay where they are on the paper, while the staff goes down by that much.
    void Lift(CEditTransaction& transaction, int32_t lowered) const
    {
        for (const Sign& text : head)
            LiftSign(transaction, *text.chunk, place.AsHeight(lowered));
        for (const std::vector<Sign>* moved : {&signsBelow, &symbols, &signs}) {
            for (const Sign& sign : *moved) {
                if (sign.lift > 0)
                    LiftSign(transaction, *sign.chunk, place.AsHeight(sign.lift));
            }
        }
    }

private:
    struct Sign
    {
        CRect GetLiftedBox() const { return {box.left, box.top - lift, box.right, box.bottom - lift}; }

        CChunk* chunk; ///< Null for the bracket of an ending, which keeps over its signs by itself.
        CRect box;     ///< As it is.
        int32_t lift = 0;
    };

    static void AddLifted(const std::vector<Sign>& lifted, std::vector<CRect>& boxes)
    {
        for (const Sign& sign : lifted)
            boxes.push_back(sign.GetLiftedBox());
    }

    /// On a scanned page a title has no other room than the signs.
    void CollectHead()
    {
        const SystemLine& line = staffLine.GetSystemLine();
        if (!line.IsFirstOnPage() || line.GetPart().pageSetup.FollowsScan())
            return;
        const std::vector<PlacedText> texts = FindHead(line.GetPage());
        for (const HitItem* item : staffLine.GetDisplayItems()) {
            if (std::any_of(texts.begin(), texts.end(), [&](const PlacedText& placed) {
                    return placed.text == &item->GetChunk() && !IsTextForAll(placed.text->GetTextData(), false);
                }))
                head.push_back({&item->GetChunk(), place.BoxOf(*item)});
        }
    }

    bool IsInHead(const CChunk& chunk) const
    {
        return std::any_of(head.begin(), head.end(), [&](const Sign& text) { return text.chunk == &chunk; });
    }

    /// A spanner has the same height there.
    bool IsInOtherLines(const CLongChunkData& spanner) const
    {
        return !IsWord(spanner) &&
               (spanner.GetFirstPiece()->GetMeasure()->GetIndex() < staffLine.FirstMeasure().GetIndex() ||
                spanner.GetLastPiece()->GetMeasure()->GetIndex() > staffLine.LastMeasure().GetIndex());
    }

    void CollectSigns()
    {
        const CRect lines = place.GetLines();
        const int32_t foot = symbols.empty() ? lines.top : symbols.front().box.bottom;
        const auto add = [&](CChunk& chunk, const CRect& box) {
            if (box.Center().y < foot)
                signs.push_back({&chunk, box});
            else if (box.Center().y < lines.Center().y)
                signsBelow.push_back({&chunk, box});
        };
        std::vector<Sign> spanners; // each with all its pieces in this line
        for (const HitItem* item : staffLine.GetDisplayItems()) {
            CChunk& chunk = item->GetChunk();
            if (chunk.tag == tags::GuitarChord || !IsSign(chunk) || IsInHead(chunk))
                continue;
            const CRect box = place.BoxOf(*item);
            const auto* piece = dynamic_cast<const CLongChunk*>(&chunk);
            const auto known = std::find_if(spanners.begin(), spanners.end(), [&](const Sign& spanner) {
                return piece != nullptr && &static_cast<CLongChunk*>(spanner.chunk)->GetData() == &piece->GetData();
            });
            if (piece == nullptr)
                add(chunk, box);
            else if (known != spanners.end())
                known->box.UnionWith(box);
            else
                spanners.push_back({&chunk, box});
        }
        for (const Sign& spanner : spanners) {
            const auto& piece = static_cast<const CLongChunk&>(*spanner.chunk);
            if (!IsInOtherLines(piece.GetData()) || (piece.IsFirstPiece() && !rhythm.empty()))
                add(*spanner.chunk, spanner.box);
            else if (spanner.box.Center().y < lines.Center().y)
                fixed.push_back(spanner.box);
        }
        for (const auto& [jump, box] : place.FindJumps())
            add(*jump, box);
    }

    /// Those of one line have one height.
    void LiftSymbols()
    {
        constexpr int32_t Clearance = UnitsPerMillimetre;
        std::vector<CRect> boxes = events;
        const std::vector<CRect> tuplets = place.FindTuplets();
        boxes.insert(boxes.end(), tuplets.begin(), tuplets.end());
        AddLifted(signsBelow, boxes);
        int32_t lift = 0;
        for (const CRect& box : boxes) {
            for (const Sign& symbol : symbols)
                if (MeetAcross(symbol.box, box, 0) && symbol.box.bottom + Gap > box.top)
                    lift = std::max(lift, symbol.box.bottom + Clearance - box.top);
        }
        for (bool hasMoved = true; std::exchange(hasMoved, false);) {
            for (const CRect& box : fixed) {
                for (const Sign& symbol : symbols) {
                    if (MeetAcross(symbol.box, box, 0) && symbol.box.bottom - lift > box.top &&
                        symbol.box.top - lift < box.bottom) {
                        lift = symbol.box.bottom + Clearance - box.top;
                        hasMoved = true;
                    }
                }
            }
        }
        for (Sign& symbol : symbols)
            symbol.lift = lift;
    }

    /// They go over the symbols, and up with what stands under them.
    void CollectEndings()
    {
        for (const CRect& bracket : symbols.empty() ? std::vector<CRect>() : place.FindEndings()) {
            Sign ending = {nullptr, bracket};
            for (const Sign& symbol : symbols) {
                if (MeetAcross(symbol.box, bracket, 0))
                    ending.lift =
                        std::max(ending.lift, bracket.bottom + AsLength(GapUnderHook) - symbol.GetLiftedBox().top);
            }
            for (const Sign& sign : signsBelow)
                ending.lift = std::max(ending.lift, FindPush(sign, ending));
            endings.push_back(ending);
        }
    }

    int32_t AsLength(int32_t height) const { return height * staffLine.GetStaffSpace() / Steps(2) + 1; }

    /// Returns how far a sign that goes up lifts one above it.
    int32_t FindPush(const Sign& below, const Sign& above) const
    {
        if (below.lift <= 0 || !MeetAcross(below.box, above.box, WidestGap))
            return 0;
        const int32_t widest = above.chunk == nullptr   ? AsLength(GapUnderHook)
                               : below.chunk == nullptr ? AsLength(GapBetweenSigns)
                                                        : WidestGap;
        const int32_t gap = std::clamp(below.box.top - above.box.bottom, 0, widest);
        return std::max(above.box.bottom + gap - below.GetLiftedBox().top, 0);
    }

    /// Signs that stand side by side go up together, and push those above them. So do the brackets of endings.
    void LiftSigns(std::vector<Sign>& lifted, const std::vector<CRect>& boxes) const
    {
        std::sort(lifted.begin(), lifted.end(), [](const Sign& a, const Sign& b) {
            return std::pair(a.box.bottom, a.chunk == nullptr) > std::pair(b.box.bottom, b.chunk == nullptr);
        });
        for (auto first = lifted.begin(), end = first; first != lifted.end(); first = end) {
            int32_t lift = 0;
            const auto standsBeside = [&](const Sign& sign) {
                return (sign.chunk == nullptr) == (first->chunk == nullptr) &&
                       2 * (first->box.bottom - sign.box.bottom) <=
                           first->box.Height(); // also of a sign without height
            };
            for (; end != lifted.end() && standsBeside(*end); ++end) {
                lift = std::max(lift, end->lift);
                for (const CRect& box : boxes) {
                    if (end->chunk != nullptr && MeetAcross(box, end->box))
                        lift = std::max(lift, end->box.bottom + Gap - box.top);
                }
                for (auto below = lifted.begin(); below != first; ++below)
                    lift = std::max(lift, FindPush(*below, *end));
            }
            std::for_each(first, end, [&](Sign& sign) { sign.lift = lift; });
        }
    }

    /// Returns all that the staff line shows, where it will stand.
    std::vector<CRect> CollectBoxes() const
    {
        std::vector<CRect> boxes = events;
        boxes.push_back(place.GetLines());
        boxes.insert(boxes.end(), fixed.begin(), fixed.end());
        for (const std::vector<Sign>* lifted : {&signsBelow, &symbols, &signs})
            AddLifted(*lifted, boxes);
        return boxes;
    }

    StaffLine& staffLine;
    const StaffOnPage place;
    std::vector<Sign> head; ///< the texts of the page that hang on the staff
    std::vector<CRect> events;
    std::vector<CRect> rhythm;    ///< of a tablature, with its lines
    std::vector<Sign> signsBelow; ///< between the symbols and the notes
    std::vector<Sign> symbols;
    std::vector<Sign> signs; ///< above them
    std::vector<Sign> endings;
    std::vector<CRect> fixed; ///< Spanners that stay where they are in other lines. The symbols go over them.
};

void MakeRoom(CEditTransaction& transaction, StaffLine& staffLine, bool isScanned)
{
    const UnprintedAboveStaff unprinted(staffLine);
    const int32_t lacking = unprinted.FindLacking(isScanned);
    if (lacking > 0)
        staffLine.SetSpaceAboveWithUndo(transaction, staffLine.FirstMeasure().GetParam(CMeasure::SpaceAbove) + lacking);
    unprinted.Lift(transaction, lacking);
}

void MakeRoomInLines(CEditTransaction& transaction, const CPart& part, bool isScanned)
{
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines())
            MakeRoom(transaction, *staffLine, isScanned);
    }
}

/// Returns how much farther down the last line of a page would stand.
int32_t FindShift(const ScorePage& page)
{
    int32_t shift = 0;
    for (const auto& line : page.GetLines()) {
        for (const auto& staffLine : line->GetStaffLines())
            shift += UnprintedAboveStaff(*staffLine).FindLacking(true);
    }
    return shift;
}

/// Returns how much farther down the last line can stand, above the texts at the foot of the page.
int32_t FindFreeRoom(const ScorePage& page, const std::vector<PlacedText>& foot)
{
    constexpr int32_t LeastSpaces = 4; // under the last staff
    StaffLine& last = *page.GetLines().back()->LastStaff();
    const StaffOnPage place(last);
    int32_t limit = page.GetFormat().height - Edge;
    int32_t lowest = last.GetSystemLine().GetStaffLineY(last) + last.GetHeight() + LeastSpaces * last.GetStaffSpace();
    for (const PlacedText& text : foot)
        limit = std::min(limit, text.box.top);
    for (const HitItem* item : last.GetDisplayItems()) {
        const bool isFoot = std::any_of(foot.begin(), foot.end(),
                                        [&](const PlacedText& placed) { return placed.text == &item->GetChunk(); });
        lowest = std::max(lowest, isFoot ? 0 : place.BoxOf(*item).bottom);
    }
    return limit - std::max(lowest, place.FindLyrics().bottom);
}

/// The lines of a page come nearer to each other, by that much in all. Returns what each first staff gives up of the
/// space above it, or nothing when they have not that much to spare.
std::vector<std::pair<StaffLine*, int32_t>> CloseUpLines(const ScorePage& page, int32_t length)
{
    std::vector<std::pair<StaffLine*, int32_t>> spares;
    int64_t sum = 0;
    for (const auto& line : page.GetLines()) {
        if (line->IsFirstOnPage())
            continue;
        spares.emplace_back(line->FirstStaff(), UnprintedAboveStaff(*line->FirstStaff()).FindSpare());
        sum += spares.back().second;
    }
    if (sum < length)
        return {};
    for (auto& [staffLine, spare] : spares)
        spare = static_cast<int32_t>(spare * int64_t{length} / sum);
    return spares;
}

/// Returns false, and changes nothing, when a page has no room.
bool MakeRoomWithinPages(CEditTransaction& transaction, const CPart& part)
{
    constexpr int32_t MostLowered = UnitsPerMillimetre; // That much the foot of a page may give way.
    struct Foot
    {
        std::vector<PlacedText> texts;
        int32_t rise; ///< above the last line, which goes down
    };
    std::vector<Foot> feet;
    std::vector<std::pair<StaffLine*, int32_t>> closer;
    for (const auto& page : part.GetPages()) {
        if (page->GetLines().empty())
            continue;
        const std::vector<PlacedText> texts = FindFoot(*page);
        const int32_t shift = FindShift(*page);
        const int32_t room = FindFreeRoom(*page, texts);
        if (shift > 0 && shift > room + MostLowered) {
            const auto given = CloseUpLines(*page, shift - std::max(room, 0));
            if (given.empty())
                return false;
            closer.insert(closer.end(), given.begin(), given.end());
        }
        feet.push_back({texts, shift > 0 ? std::min(shift, room) : 0});
    }
    MakeRoomInLines(transaction, part, true);
    for (const auto& [staffLine, length] : closer)
        staffLine->SetSpaceAboveWithUndo(transaction,
                                         staffLine->FirstMeasure().GetParam(CMeasure::SpaceAbove) - length);
    for (const Foot& foot : feet) {
        for (const PlacedText& placed : foot.texts) {
            const int32_t space = placed.text->GetMeasure()->GetParam(CMeasure::LineSpacing);
            placed.text->SetPitchWithUndo(transaction, placed.text->GetPitch() + foot.rise * Steps(2) / space);
        }
    }
    return true;
}

/// Small diagrams can still be read.
bool MakeRoomForSmallerOnes(CEditTransaction& transaction, CPart& part)
{
    constexpr int SmallPercent = 70;
    CScore& score = *part.GetScore();
    const int percent = score.GetDocument().GetPageInt(setting::ChordScale);
    const auto setSize = [&](int size) {
        score.GetDocument().SetPageInt(setting::ChordScale, size);
        score.RefreshPageLines();
    };
    setSize(std::min(percent, SmallPercent));
    if (MakeRoomWithinPages(transaction, part))
        return true;
    setSize(percent);
    return false;
}

void MakeRoomOnMorePages(CEditTransaction& transaction, CPart& part)
{
    LeaveScannedPages(transaction, part);
    part.Paginate(false);
    const PageTexts texts(transaction, part);
    texts.PutHead(transaction, *part.FirstPage()->GetLines().front()->FirstStaff());
    part.Paginate(false);
    MakeRoomInLines(transaction, part, false);
    part.Paginate(false);
    texts.PutFoot(transaction, *part.FirstPage());
}

} // namespace

void MakeRoomForDiagrams(CEditTransaction& transaction, const std::vector<SystemLine*>& lines)
{
    if (lines.empty())
        return;
    CPart& part = lines.front()->GetPart();
    const bool isOnPaper = part.GetScore()->GetViewMode() != CScore::LongView;
    // The last line of a song may go to the page of the next one.
    const VersesBelowSongs verses = isOnPaper ? VersesBelowSongs(transaction, part) : VersesBelowSongs();
    const PlacesOfAllTitles titles(*part.GetScore());
    const PlacesOfTitles ofPart = isOnPaper ? PlacesOfTitles(part) : PlacesOfTitles();
    for (const SystemLine* line : lines) {
        for (const auto& staffLine : line->GetStaffLines()) {
            if (staffLine->FirstChunk(nullptr, tags::GuitarChord) != nullptr)
                MakeRoom(transaction, *staffLine, line->GetPart().pageSetup.FollowsScan());
        }
    }
    titles.PutBack(transaction);
    if (isOnPaper)
        KeepOffFeet(transaction, part, ofPart);
    verses.PutBack(transaction);
}

void MakeRoomForUnprinted(CScoreDocument& document)
{
    CEditTransaction transaction(document, nullptr);
    for (const auto& part : document.GetScore().GetParts()) {
        if (!MakeRoomWithinPages(transaction, *part) && !MakeRoomForSmallerOnes(transaction, *part))
            MakeRoomOnMorePages(transaction, *part);
        part->Relayout();
    }
}

} // namespace vx
