/*
 * Judges how well the existing lines of a part suit its paper, and gives bars new widths through a
 * LineFiller. Lines are passed around as ends, the running count of bars at which each one stops.
 * The functions that fill build a LayoutValues before the filler sets widths and call MakeUndoable
 * on it afterwards, so this order must stay. The judging and counting ones use a constant filler
 * and fill nothing.
 */
#include "Score/Layout/LineRefill.h"

#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/PageFormat.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffDistances.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

LinesOnPaper JudgeLines(CEditTransaction& transaction, const CPart& part)
{
    std::vector<CSystem*> bars;
    std::vector<size_t> ends;
    double height = 0;
    for (const SystemLine* line : part.CollectLines()) {
        const std::vector<CSystem*> ofLine = line->GetBars();
        bars.insert(bars.end(), ofLine.begin(), ofLine.end());
        // The running total marks where the line stops, so lines of 4, 3 and 5 bars give 4, 7 and
        // 12.
        ends.push_back(bars.size());
        const ScorePage& page = line->GetPage();
        // The lower bound of 1 keeps the division valid when the header takes the whole content
        // height.
        height = std::max(height, static_cast<double>(FindNewHeight(*line)) /
                                      std::max(page.GetContentHeight() - page.GetHeaderHeight(), 1));
    }
    // Without bars there is nothing to fill, and the share below would be divided by zero lines.
    if (bars.empty())
        return {part.GetPage(0)->GetContentWidth(), 0, 0, 0, false, false};
    const LineFiller filler(transaction, bars, part.pageSetup.GetPageFormat(0));
    const size_t filled = filler.CountFilled(ends);
    // Half of the lines is enough for the last value, so 3 filled ones of 6 still count as most.
    return {part.GetPage(0)->GetContentWidth(),
            height,
            filler.FindFullness(ends),
            static_cast<double>(filler.CountNeededLines()) / static_cast<double>(ends.size()),
            filled == ends.size(),
            2 * filled >= ends.size()};
}

// The bars must not be empty, as the last one is used to reach the bar behind them.
void DropShortLines(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page)
{
    constexpr int32_t Nowhere = INT32_MAX;
    int32_t freeAtRight = 0;     // of the line before
    int32_t rightHalf = Nowhere; // Where the line before began, if it stood beside others as on a double page.
    const auto leaveFormerLine = [&](CSystem& bar) {
        const int32_t indent = bar.GetParam(CSystem::LeftIndent);
        const bool hasNoRoom = indent >= page.GetContentWidth(); // beside a line that stands elsewhere on this paper
        // With a content width of 1000, a line that leaves 520 free at its right and one indented
        // by 490 make 1010, so the second stands beside the first.
        const bool isInRightHalf =
            indent >= rightHalf || hasNoRoom || (freeAtRight != 0 && freeAtRight + indent >= page.GetContentWidth());
        // The limit is a tenth lower than the indent found. After a right half at 490, a line from
        // 441 on also counts as one, while a line at the left margin ends the series.
        if (bar.OpensLine()) // Scanned lines don't begin at the very same place.
            rightHalf = isInRightHalf && indent > 0 ? indent - indent / 10 : Nowhere;
        if (!isInRightHalf)
            return;
        bar.SetParamWithUndo(transaction, CSystem::LeftIndent, 0);
        bar.SetParamWithUndo(transaction, CSystem::TopOffset, 0);
    };
    // The left indent is judged before freeAtRight takes the value of this bar, because it has to
    // be compared with the line before. The right indent is read before it is cleared.
    for (CSystem* bar : bars) {
        leaveFormerLine(*bar);
        freeAtRight = bar->OpensLine() ? bar->GetParam(CSystem::RightIndent) : freeAtRight;
        bar->SetParamWithUndo(transaction, CSystem::RightIndent, 0);
    }
    // The bar behind the last one may have stood beside its line, which will now take the whole
    // width.
    if (CSystem* next = bars.back()->GetNextSystem())
        leaveFormerLine(*next);
}

void RefillLines(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                 size_t linesBefore, Density density)
{
    DropShortLines(transaction, bars, page);
    const LayoutValues former(bars.front()->GetPart());
    LineFiller filler(transaction, bars, page, density);
    const std::vector<size_t> ends = filler.BreakAnew(linesBefore);
    filler.FillLines(ends);
    // The two values enclose the last line but one. Ends of 4, 8 and 12 give 4 and 8, and with two
    // lines it begins at 0.
    if (ends.size() > 1 && density == Density::Usual)
        filler.EndLastLineEarly(ends.size() > 2 ? ends[ends.size() - 3] : 0, ends[ends.size() - 2]);
    former.MakeUndoable(transaction);
}

// Breaks the bars as RefillLines does, but without dropping their indents first and without
// filling the lines.
double FindFullnessOfEmptiest(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                              size_t linesBefore, Density density)
{
    const LineFiller filler(transaction, bars, page, density);
    return filler.FindLeastFullness(filler.BreakAnew(linesBefore));
}

void RefillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, int64_t width, double mostFullness)
{
    PageFormat page;
    // Margins and left indent are added to the width so that the bars still have all of it once
    // these are taken off.
    page.width =
        static_cast<int32_t>(width) + bars.front()->GetParam(CSystem::LeftIndent) + page.leftMargin + page.rightMargin;
    const LayoutValues former(bars.front()->GetPart());
    LineFiller filler(transaction, bars, page);
    // With a mostFullness of 1.2, bars that take 1.1 of the line stay together and may be printed
    // that closely. At 1.3 they are broken anew, and the allowance goes back to 1.
    const bool isOneLine = filler.FindFullness({bars.size()}) <= mostFullness;
    filler.SetPrintedFullness(isOneLine ? mostFullness : 1);
    filler.FillLines(isOneLine ? std::vector<size_t>{bars.size()} : filler.BreakAnew(1));
    former.MakeUndoable(transaction);
}

/// Scanned lines end a little before the margin. A piece of one line gets its right indent with its bars.
static PageFormat WithinIndent(PageFormat page, const std::vector<CSystem*>& bars)
{
    if (bars.size() < static_cast<size_t>(bars.front()->GetManager().GetSystemCount()))
        page.rightMargin += bars.front()->GetParam(CSystem::RightIndent);
    return page;
}

void FillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
              double mostFullness)
{
    const LayoutValues former(bars.front()->GetPart());
    LineFiller filler(transaction, bars, WithinIndent(page, bars));
    filler.SetPrintedFullness(mostFullness);
    filler.FillLines({bars.size()});
    former.MakeUndoable(transaction);
}

// Takes bars off the end until the rest fits. If 5 bars take 1.4 of the line, 4 take 1.1 and 3
// take 0.9, a limit of 1 gives 3. A first bar that is too wide alone still gives 1.
size_t CountBarsThatFit(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                        double mostFullness)
{
    const LineFiller filler(transaction, bars, page);
    size_t count = bars.size();
    while (count > 1 && filler.FindFullness({count}) > mostFullness)
        --count;
    return count;
}

// Both early returns come before FillLines, so the caller can choose another way while the widths
// are as they were.
LineOfEditedBar RefillLineOf(CEditTransaction& transaction, const CSystem& edited, const std::vector<CSystem*>& bars,
                             const PageFormat& page)
{
    LineFiller filler(transaction, bars, WithinIndent(page, bars));
    if (!filler.HasFilledLineBut(edited))
        return LineOfEditedBar::IsChosen;
    const std::vector<size_t> ends = filler.BreakAnew(1);
    if (ends.size() > 1)
        return LineOfEditedBar::IsTooShort;
    const LayoutValues former(edited.GetPart());
    filler.FillLines(ends);
    former.MakeUndoable(transaction);
    return LineOfEditedBar::IsFilled;
}

} // namespace vx
