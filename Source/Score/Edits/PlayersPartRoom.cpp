#include "Score/Edits/PlayersPart.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Drawing/BarNumbers.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/BarlineOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"

#include <algorithm>
#include <optional>
#include <tuple>

namespace vx {

namespace {

/// Tempos, rehearsal marks and texts above one staff of a line.
class SignsAboveStaff
{
public:
    /// When the lines have moved together, or the outer staves are others now, their notes may reach another line.
    /// Words at the end of a line may begin over earlier notes, but only while a part is made: with each later edit
    /// they would go farther. A head that is kept has been laid out before, and goes back to its place on the sheet.
    SignsAboveStaff(StaffLine& staffLine, bool linesMove, bool keepsNotes = false, bool keepsHead = false)
        : staffLine(staffLine), linesMove(linesMove), keepsNotes(keepsNotes), keepsHead(keepsHead),
          opensPage(keepsHead && staffLine.GetSystemLine().IsFirstOnPage() &&
                    staffLine.GetSystemLine().GetStaffLines().front().get() == &staffLine),
          lines(ExtentOfLines(staffLine.FirstMeasure())), reach({0, staffLine.GetWidth(), lines.bottom, lines.top})
    {
        others.push_back(reach);
        std::vector<std::pair<Box, CMeasureChunk*>> signs;
        const int32_t title = FindMiddleOfTitle();
        int32_t x = 0;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (IsSign(*chunk))
                    signs.emplace_back(BoxOf(*StaffSign::Find(*chunk), x), chunk.get());
                else if (auto* text = dynamic_cast<CTextChunk*>(chunk.get());
                         text != nullptr && !text->IsHidden() && (text->StandsInHeader() || IsNameOverStart(*text))) {
                    const bool isHeading = IsHeadingOfPiece(*text);
                    if (!isHeading && text->GetPitch() + ReachOfText(*text).bottom >= title) {
                        aboveTitle.push_back(text);
                        continue;
                    }
                    (isHeading ? headings : underHeadings).push_back(text);
                    if (!isHeading && !staffLine.GetSystemLine().IsFirstOfPart()) // such as "Trio" over a tempo
                        signs.emplace_back(BoxOf(StaffSign(*text), x), text);
                }
                else if (text != nullptr && !text->IsHidden() && FindFingeredEvent(*text) != nullptr)
                    AddOther(BoxOf(StaffSign(*text), x));
            }
            AddOthers(*measure, x);
            x += measure->GetSystemWidth();
        }
        AddNumbersOfRests();
        AddNumbersOfBars();
        std::stable_sort(signs.begin(), signs.end(),
                         [](const auto& a, const auto& b) { return a.first.left < b.first.left; });
        for (const auto& [box, chunk] : signs) {
            CMeasureChunk* sign = chunk;
            const bool runsOut = sign->tag == tags::Text && box.right > staffLine.GetWidth();
            auto row = std::find_if(rows.begin(), rows.end(), [&](const Row& each) { return HasWordIn(each, *sign); });
            if (row == rows.end() && !rows.empty() && !runsOut && IsNextInRow(rows.back(), box))
                row = std::prev(rows.end());
            if (row == rows.end())
                row = rows.insert(row, {box, {}});
            row->box.Include(box);
            row->signs.push_back(sign);
        }
    }

    /// Lifts those that touch notes or other signs, and gives the staff the room that all needs.
    void KeepClear(CEditTransaction& transaction)
    {
        KeepJumpsClear(transaction);
        // From the staff outwards, so that a tempo stays under the letter and the title that stood over it.
        const auto placeOf = [](const Row& row) {
            const CMeasureChunk& sign = *row.signs.front();
            const auto* text = dynamic_cast<const CTextChunk*>(&sign);
            const bool isTitle =
                text != nullptr && MayBeTitle(*text) && BeginsTitledPiece(sign.GetMeasure()->GetSystem());
            const bool isName = text != nullptr && NamesMovement(text->GetTextData());
            return std::tuple(isTitle, &SignOf(isName ? tags::Rehearsal : sign.tag), row.box.low);
        };
        std::stable_sort(rows.begin(), rows.end(), [&](const Row& a, const Row& b) { return placeOf(a) < placeOf(b); });
        for (Row& row : rows) {
            KeepInLine(transaction, row);
            const int32_t lift = FindLift(row.box);
            for (CMeasureChunk* sign : row.signs) {
                if (lift > 0)
                    sign->SetPitchWithUndo(transaction, sign->GetPitch() + lift);
            }
            row.box.low += lift;
            row.box.high += lift;
            const bool isOfHead = std::any_of(row.signs.begin(), row.signs.end(), [&](const CMeasureChunk* sign) {
                return std::find(underHeadings.begin(), underHeadings.end(), sign) != underHeadings.end();
            });
            if (isOfHead)
                liftOfHead = std::max(liftOfHead, lift);
            // Within a line those that stay have found room, perhaps between what stands under the staff above.
            if (lift > 0 || !keepsNotes || staffLine.GetSystemLine().GetStaffLines().front().get() == &staffLine)
                reach.high = std::max(reach.high, row.box.high - (isOfHead ? FindRoomInMargin() : 0));
            others.push_back(row.box);
        }
        if (const int32_t foot = FindFinalFootOfEndings(staffLine);
            foot != 0 && staffLine.GetSystemLine().FirstVisibleStaff() == &staffLine)
            reach.high = std::max(reach.high, foot + HeightOfEnding);
        if (!staffLine.GetSystemLine().GetStaffLines().front()->IsOssia()) // They stand above that; see
                                                                           // MakeRoomForHeads.
            keepsHead ? LiftHeadings(transaction) : StackHeadings(transaction);
        if (liftOfHead > 0 && opensPage) // It goes back to its place on the sheet, and the music gives way.
            reach.high =
                std::max(reach.high, lines.top + AsHeight(staffLine.GetSpaceAbove()) - GapBetweenSigns + liftOfHead);
        if (reach.high > lines.top)
            Widen(transaction, CMeasure::SpaceAbove, reach.high - lines.top);
        if (reach.low < lines.bottom)
            Widen(transaction, CMeasure::SpaceBelow, lines.bottom - reach.low);
    }

private:
    struct Box
    {
        void Include(const Box& other)
        {
            left = std::min(left, other.left);
            right = std::max(right, other.right);
            low = std::min(low, other.low);
            high = std::max(high, other.high);
        }

        int32_t left, right; ///< In layout units.
        int32_t low, high;   ///< Heights.
    };

    /// The x is that of its bar.
    static Box BoxOf(const StaffSign& sign, int32_t x)
    {
        const auto& [measure, from, to] = sign.GetStretches().front();
        return {x + measure->XOfPosition(from), x + measure->XOfPosition(to), sign.GetExtent().bottom,
                sign.GetExtent().top};
    }

    void AddOthers(const CMeasure& measure, int32_t x)
    {
        static const std::vector<RecordTag> kinds = [] {
            std::vector<RecordTag> all = KindsInside(tags::Rehearsal);
            all.erase(std::remove_if(all.begin(), all.end(), &MayBeSign), all.end());
            return all;
        }();
        ForEachAtStaff(measure, kinds, [&](const AtStaff& other) {
            AddOther({x + measure.XOfPosition(other.from), x + measure.XOfPosition(other.to), other.extent.bottom,
                      other.extent.top});
        });
        const int32_t space = staffLine.GetStaffSpace();
        const bool closesLine = &measure == &staffLine.LastMeasure();
        for (const auto& jump : measure.GetSystem().GetEndBarline()->GetJumps()) {
            const int32_t middle =
                x + measure.GetSystemWidth() + jump->GetXOffset() + jump->FindUsualOffset(space, false, closesLine);
            const CJumpChunk::Reach width = jump->GetReach();
            if (!jump->IsHidden() && !(closesLine && jump->IsSign()))
                jumps.emplace_back(jump.get(), Box{middle - width.left * space, middle + width.right * space,
                                                   jump->GetPitch() - SignOf(tags::Jump).below,
                                                   jump->GetPitch() + SignOf(tags::Jump).above});
        }
    }

    /// They stand over the topmost staff, whose notes may be others now. A sign stays beside the words of its barline.
    void KeepJumpsClear(CEditTransaction& transaction)
    {
        const bool isTopmost = staffLine.GetSystemLine().FirstVisibleStaff() == &staffLine;
        for (auto first = jumps.begin(), end = first; first != jumps.end(); first = end) {
            const CJumpChunk& model = *first->first;
            end = std::find_if(first, jumps.end(), [&](const auto& other) {
                return other.first->GetBarline() != model.GetBarline() || other.first->GetPitch() != model.GetPitch();
            });
            int32_t lift = 0;
            for (auto each = first; each != end && isTopmost; ++each)
                lift = std::max(lift, FindLift(each->second));
            for (auto each = first; each != end; ++each) {
                auto& [jump, box] = *each;
                if (lift > 0)
                    transaction.Run<COpJumpSymbolPos>(*jump, std::pair(jump->GetPitch() + lift, jump->GetXOffset()));
                box.low += lift;
                box.high += lift;
                AddOther(box);
            }
        }
    }

    /// Within a line the staves stand closer, one's high notes over another's low ones.
    void AddOther(const Box& box)
    {
        others.push_back(box);
        const auto& staffLines = staffLine.GetSystemLine().GetStaffLines();
        const bool isOnly = staffLines.size() == 1;
        if (isOnly || (linesMove && staffLines.front().get() == &staffLine))
            reach.high = std::max(reach.high, box.high);
        if (isOnly || (linesMove && staffLines.back().get() == &staffLine))
            reach.low = std::min(reach.low, box.low);
    }

    /// What stands side by side, such as "A" and "Allegro", goes up together.
    struct Row
    {
        Box box;
        std::vector<CMeasureChunk*> signs;
    };

    /// The room of a tempo word is an estimate, so the mark beside it may seem to touch it.
    static bool HasWordIn(const Row& row, const CMeasureChunk& sign)
    {
        const CMeasureChunk* word =
            sign.tag == tags::TempoMark ? FindWordBeside(static_cast<const CTempoMarkChunk&>(sign)) : nullptr;
        return word != nullptr && std::find(row.signs.begin(), row.signs.end(), word) != row.signs.end();
    }

    /// What would run into the margin begins earlier, but only as long as it counts from the same note. Words that
    /// stand alone do so without an edit: see FindExcess.
    void KeepInLine(CEditTransaction& transaction, Row& row) const
    {
        const int32_t excess = row.box.right - staffLine.GetWidth();
        const auto findEvent = [](const CMeasure& measure, int32_t position) {
            const CVerticalEventChunk* above = measure.FindEventOfSign(position);
            return above != nullptr ? above : measure.FindNearestVerticalEvent(position, 1);
        };
        const auto findPosition = [&](const CMeasureChunk& sign) {
            return sign.GetPosition() - StaffObstacles::AsPositions(*sign.GetMeasure(), excess);
        };
        const bool isText = row.signs.size() == 1 && row.signs.front()->tag == tags::Text;
        if (excess <= 0 || isText || std::any_of(row.signs.begin(), row.signs.end(), [&](const CMeasureChunk* sign) {
                const CMeasure& measure = *sign->GetMeasure();
                const bool leavesBar = keepsNotes && measure.XOfPosition(sign->GetPosition()) < excess;
                return leavesBar || findEvent(measure, findPosition(*sign)) != findEvent(measure, sign->GetPosition());
            }))
            return;
        for (CMeasureChunk* sign : row.signs) {
            CMeasure* measure = sign->GetMeasure();
            int32_t x = measure->XOfPosition(sign->GetPosition()) - excess;
            while (x < 0 && measure != &staffLine.FirstMeasure()) {
                measure = measure->GetPrevSystemMeasure();
                x += measure->GetSystemWidth();
            }
            if (measure == sign->GetMeasure())
                sign->SetPositionWithUndo(transaction, findPosition(*sign));
            else
                sign->MoveToMeasure(transaction, *measure, measure->PositionOfX(x));
        }
        row.box.left -= excess;
        row.box.right -= excess;
    }

    void Widen(CEditTransaction& transaction, CMeasure::Param side, int32_t reach) const
    {
        const int32_t needed = (reach + GapBetweenSigns) * staffLine.GetStaffSpace() / Steps(2);
        CMeasure& first = staffLine.FirstMeasure(); // The others are ready to begin the next line.
        if (first.GetParam(side) < needed)
            first.SetParamWithUndo(transaction, side, needed);
    }

    void AddNumbersOfRests()
    {
        const int32_t halfWidth = 2 * staffLine.GetStaffSpace();
        int32_t x = 0;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            const int32_t middle = x + measure->XOfPosition(MeasureWidth / 2);
            if (measure->GetSystem().GetMultiRestCount() > 0)
                others.push_back(
                    {middle - halfWidth, middle + halfWidth, NumberOfLongRest.bottom, NumberOfLongRest.top});
            x += measure->GetSystemWidth();
        }
    }

    void AddNumbersOfBars()
    {
        const int32_t halfWidth = staffLine.GetStaffSpace();
        int32_t x = 0;
        for (const CMeasure* measure : staffLine.GetMeasures()) {
            if (staffLine.GetSystemLine().FirstVisibleStaff() == &staffLine &&
                ShowsBarNumber(*measure->GetSystem().GetStartBarline(), x == 0, false))
                others.push_back(
                    {x - halfWidth, x + halfWidth, lines.top + NumberOfBar.bottom, lines.top + NumberOfBar.top});
            x += measure->GetSystemWidth();
        }
    }

    /// Such as the author of the words: the line of a piece in a book begins farther to the left than that of its
    /// score.
    std::vector<CTextChunk*> CollectTextsBeforeLine() const
    {
        std::vector<CTextChunk*> texts;
        for (const auto& chunk : staffLine.FirstMeasure().GetChunks()) {
            if (chunk->tag == tags::Text && chunk->GetLinearX() < 0)
                texts.push_back(static_cast<CTextChunk*>(chunk.get()));
        }
        return texts;
    }

    /// Returns INT32_MAX where no piece of a book begins.
    int32_t FindMiddleOfTitle() const
    {
        int32_t title = INT32_MIN;
        for (const auto& chunk : staffLine.FirstMeasure().GetChunks()) {
            const auto* text = dynamic_cast<const CTextChunk*>(chunk.get());
            if (text == nullptr || text->IsHidden() || !IsHeadingOfPiece(*text))
                continue;
            const Extent letters = ReachOfText(*text);
            title = std::max(title, text->GetPitch() + (letters.top + letters.bottom) / 2);
        }
        return title == INT32_MIN ? INT32_MAX : title;
    }

    /// The title of a piece in a book stands at the left edge, above its composer and all else in its line. Only the
    /// name of a pupil may stand higher, or the number of a song, and goes up and down with it.
    void StackHeadings(CEditTransaction& transaction)
    {
        constexpr int32_t Gap = Steps(3), GapToLineAbove = Steps(8);
        std::stable_sort(headings.begin(), headings.end(), [](const CTextChunk* a, const CTextChunk* b) {
            return a->GetTextData().styleIndex > b->GetTextData().styleIndex; // The composer comes first.
        });
        int32_t top = reach.high;
        for (const Box& other : others)
            top = std::max(top, other.high);
        for (const CTextChunk* text : headings.empty() ? headings : underHeadings)
            top = std::max(top, text->GetPitch() + ReachOfText(*text).top);
        for (CTextChunk* text : headings.empty() ? headings : CollectTextsBeforeLine())
            text->SetPositionWithUndo(transaction, text->GetMeasure()->PositionOfX(0));
        const int32_t formerTitle = FindMiddleOfTitle();
        for (CTextChunk* heading : headings) {
            const Extent letters = ReachOfText(*heading);
            const int32_t height = std::max(top + Gap - letters.bottom, HeightAt(24)); // as IsHeadingOfPiece asks
            heading->SetPitchWithUndo(transaction, height);
            heading->SetPositionWithUndo(transaction, heading->GetMeasure()->PositionOfX(0));
            top = height + letters.top;
            reach.high = top + GapToLineAbove;
        }
        const int32_t lift = aboveTitle.empty() ? 0 : FindMiddleOfTitle() - formerTitle;
        for (CTextChunk* text : aboveTitle) {
            text->SetPitchWithUndo(transaction, text->GetPitch() + lift);
            reach.high = std::max(reach.high, text->GetPitch() + ReachOfText(*text).top + GapToLineAbove);
        }
    }

    /// A head that has been laid out keeps its look, and rises together when something has run into it. If it were
    /// stacked anew with each edit, and then went back to its place on the sheet, the music would go down every time.
    void LiftHeadings(CEditTransaction& transaction)
    {
        constexpr int32_t GapToLineAbove = Steps(8);
        std::stable_sort(headings.begin(), headings.end(),
                         [](const CTextChunk* a, const CTextChunk* b) { return a->GetPitch() < b->GetPitch(); });
        const auto raise = [&](CTextChunk& text, int32_t lift) {
            if (lift > 0)
                text.SetPitchWithUndo(transaction, text.GetPitch() + lift);
            const int32_t gap = opensPage ? -FindRoomInMargin() : GapToLineAbove;
            reach.high = std::max(reach.high, text.GetPitch() + ReachOfText(text).top + gap);
        };
        int32_t lift = 0;
        for (CTextChunk* heading : headings) {
            Box box = BoxOf(StaffSign(*heading), XOfBar(*heading->GetMeasure()));
            lift += FindLift({box.left, box.right, box.low + lift, box.high + lift});
            raise(*heading, lift);
            box.low += lift;
            box.high += lift;
            others.push_back(box);
        }
        for (CTextChunk* text : aboveTitle)
            raise(*text, lift);
        liftOfHead = std::max(liftOfHead, lift);
    }

    int32_t XOfBar(const CMeasure& measure) const
    {
        int32_t x = 0;
        for (const CMeasure* each = &staffLine.FirstMeasure(); each != &measure; each = each->GetNextSystemMeasure())
            x += each->GetSystemWidth();
        return x;
    }

    /// At the top of a page the head may stand in the margin, as far as printers reach.
    int32_t FindRoomInMargin() const
    {
        const int32_t margin = opensPage ? staffLine.GetSystemLine().GetPage().GetFormat().topMargin : 0;
        return AsHeight(std::max(margin - Unprinted, 0));
    }

    int32_t AsHeight(int32_t length) const { return length * Steps(2) / std::max(staffLine.GetStaffSpace(), 1); }

    /// As that of an author may stand nearer to the staff than titles do.
    bool IsNameOverStart(const CTextChunk& text) const
    {
        return text.GetMeasure() == &staffLine.FirstMeasure() && text.GetPitch() > lines.top &&
               NamesPeopleOrWork(text.GetTextData());
    }

    static bool MayBeSign(RecordTag tag)
    {
        return tag == tags::Text || tag == tags::Rehearsal || tag == tags::TempoMark || tag == tags::TempoSymbol ||
               tag == tags::TempoRubato;
    }

    bool IsSign(CMeasureChunk& chunk) const
    {
        if (!MayBeSign(chunk.tag) || (chunk.tag == tags::Text && IsHeadingOfPiece(static_cast<CTextChunk&>(chunk))))
            return false;
        const std::optional<StaffSign> sign = StaffSign::Find(chunk);
        return sign && sign->GetExtent().top > lines.top;
    }

    bool IsNextInRow(const Row& row, const Box& sign) const
    {
        constexpr int WidestGap = 4;                                // staff spaces
        constexpr double Unnoticed = 0.25, UnnoticedAtFrame = 0.75; // A frame is drawn a little inside its box.
        const bool isFramed = row.signs.back()->tag == tags::Rehearsal;
        const double overlap = (isFramed ? UnnoticedAtFrame : Unnoticed) * staffLine.GetStaffSpace();
        return sign.left > row.box.right - overlap &&
               sign.left < row.box.right + WidestGap * staffLine.GetStaffSpace() && sign.low < row.box.high &&
               sign.high > row.box.low;
    }

    /// Signs that keep their notes may stand as near to each other as the user has put them, and only what has run into
    /// something moves. Boxes are estimates.
    int32_t FindLift(const Box& row) const
    {
        constexpr int32_t Gap = GapBetweenSigns;
        const int32_t least = keepsNotes ? -Steps(1) : Gap;
        int32_t lift = 0;
        bool moves = true;
        while (moves) { // What it has cleared may have been under something else.
            moves = false;
            for (const Box& other : others) {
                if (other.left >= row.right || row.left >= other.right || other.low >= row.high + least + lift ||
                    row.low + lift >= other.high + least)
                    continue;
                lift = other.high + Gap - row.low;
                moves = true;
            }
        }
        return lift;
    }

    StaffLine& staffLine;
    const bool linesMove;
    const bool keepsNotes;
    const bool keepsHead;
    const bool opensPage; ///< This is asked only when the head is kept.
    const Extent lines;
    Box reach; ///< Of the staff with all that needs room above or below it.
    std::vector<Box> others;
    std::vector<std::pair<CJumpChunk*, Box>> jumps; ///< each at the end of its bar
    std::vector<Row> rows;
    std::vector<CTextChunk*> headings;
    std::vector<CTextChunk*> underHeadings; ///< The other texts that stand as high.
    std::vector<CTextChunk*> aboveTitle;
    int32_t liftOfHead = 0; ///< how much higher the texts of the head stand now
};

} // namespace

void KeepSignsClear(CEditTransaction& transaction, StaffLine& staffLine, bool linesMove)
{
    SignsAboveStaff(staffLine, linesMove).KeepClear(transaction);
}

void KeepSignsClear(CEditTransaction& transaction, const SystemLine& line, bool stoodAmongOthers)
{
    for (const auto& staffLine : line.GetStaffLines()) {
        for (const CMeasure* measure : staffLine->GetMeasures())
            KeepOffBarBefore(transaction, *measure);
        KeepSignsClear(transaction, *staffLine, stoodAmongOthers);
    }
}

void KeepSignsClear(CEditTransaction& transaction, CPart& part, bool keepsHeads)
{
    if (part.pageSetup.FollowsScan())
        return;
    KeepStavesApart(transaction, part);
    const LinesOnPages lines(part);
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines())
            SignsAboveStaff(*staffLine, false, true, keepsHeads).KeepClear(transaction);
    }
    lines.Keep(transaction);
    part.Relayout();
}

} // namespace vx
