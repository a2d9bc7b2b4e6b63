#include "Score/Edits/PlayersPart.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/FilledPages.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <set>

namespace vx {

namespace {

bool FillsLessThan(int percent, const ScorePage& page)
{
    return page.GetHeaderHeight() + page.GetUsedHeight() < page.GetContentHeight() / 100 * percent;
}

/// Where a movement ends on the upper half of a page, the next one goes on there. Pages may come or go with each.
void LetMovementsFollow(CEditTransaction& transaction, CPart& part)
{
    for (size_t index = 0; index + 1 < part.GetPages().size(); ++index) {
        const CSystem& next = part.GetPages()[index + 1]->GetLines().front()->FirstBar();
        if (!next.HasForcedBreak() || !FillsLessThan(50, *part.GetPages()[index]))
            continue;
        next.GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                 CBarlineChunk::DefaultBreak);
        part.Relayout();
    }
}

/// The room above, below and between the lines from one bar to another, which get less of it together.
class SpacesOfLines
{
public:
    static constexpr int LeastPercent = 52;

    SpacesOfLines(CPart& part, int firstBar, int lastBar) : part(part), firstBar(firstBar), lastBar(lastBar)
    {
        for (const SystemLine* line : part.CollectLines()) {
            const std::vector<CSystem*> bars = HasVersesBelow(*line) ? line->GetBars() : std::vector<CSystem*>();
            aboveVerses.insert(bars.begin(), bars.end());
        }
        AddSpaces(*part.GetSystemManager().GetStaves().front(), CMeasure::SpaceAbove);
        AddSpaces(*part.GetSystemManager().GetStaves().back(), CMeasure::SpaceBelow);
        for (const auto& page : part.GetPages())
            AddGaps(*page);
    }

    /// Gives them so much of what they had at first.
    void Scale(CEditTransaction& transaction, int percent) const
    {
        for (const auto& [bar, usual, shared] : gaps)
            bar->SetParamWithUndo(transaction, CSystem::TopOffset,
                                  usual - shared * (100 - percent) / (100 - LeastPercent));
        for (const auto& [measure, side, usual] : spaces)
            measure->SetParamWithUndo(transaction, side, usual * percent / 100);
        part.Relayout();
        for (const SystemLine* line : part.CollectLines()) {
            for (const auto& staffLine : line->GetStaffLines()) { // They need as much room as before.
                if (Hold(line->FirstBar()))
                    KeepSignsClear(transaction, *staffLine, percent < 100);
            }
        }
        part.Relayout();
    }

private:
    struct Space // over or under a line
    {
        CMeasure* measure;
        CMeasure::Param side;
        int32_t usual;
    };
    struct Gap // between the lines, from which signs take room
    {
        CSystem* bar;
        int32_t usual;
        int32_t shared; ///< What most lines of its page have got of the room that was left there.
    };

    bool Hold(const CSystem& bar) const { return bar.GetIndex() >= firstBar && bar.GetIndex() <= lastBar; }

    void AddSpaces(const CStaff& staff, CMeasure::Param side)
    {
        for (CMeasure* measure : staff.GetMeasures()) {
            const CSystem& bar = measure->GetSystem();
            const bool holdsText = side == CMeasure::SpaceAbove ? bar.IsFirstInPart() : aboveVerses.count(&bar) != 0;
            if (!holdsText && Hold(bar))
                spaces.push_back({measure, side, measure->GetParam(side)});
        }
    }

    void AddGaps(const ScorePage& page)
    {
        const auto& lines = page.GetLines();
        std::vector<int32_t> ofPage;
        for (const auto& line : lines)
            ofPage.push_back(std::max(line->FirstBar().GetParam(CSystem::TopOffset), 0));
        const auto middle = ofPage.begin() + std::ptrdiff_t(ofPage.size() / 2);
        std::nth_element(ofPage.begin(), middle, ofPage.end());
        for (const auto& line : lines) {
            for (CSystem* bar : line->GetBars()) {
                const int32_t usual = bar->GetParam(CSystem::TopOffset);
                if (Hold(*bar))
                    gaps.push_back({bar, usual, std::clamp(usual, 0, *middle)});
            }
        }
    }

    CPart& part;
    const int firstBar, lastBar;
    std::set<const CSystem*> aboveVerses; ///< The bars of lines with further verses below them, which need their room.
    std::vector<Space> spaces;
    std::vector<Gap> gaps;
};

} // namespace

static constexpr double HalfFull = 0.5;

bool AreLinesHalfEmpty(CEditTransaction& transaction, const CPart& part)
{
    return JudgeLines(transaction, part).fullness <= HalfFull;
}

void CloseUpLines(CEditTransaction& transaction, CPart& part)
{
    constexpr double FewerLines = 0.75;
    const auto& pages = part.GetPages();
    if (std::any_of(pages.begin(), pages.end(),
                    [](const auto& page) { return EndsWithinMovement(*page) && FillsLessThan(70, *page); })) {
        DropPageBreaks(transaction, part);
        part.Relayout();
    }
    const LinesOnPaper lines = JudgeLines(transaction, part);
    if (lines.fullness <= HalfFull || lines.share <= FewerLines) {
        RefillAllLines(transaction, part);
        part.Relayout();
        for (const auto& bar : part.GetSystemManager().GetSystems())
            SpaceNaturally(transaction, *bar, true);
        part.Relayout();
    }
    LetMovementsFollow(transaction, part);
}

/// The line before one that stays alone on the last page, or on one that a forced break ends, goes there, too, and the
/// others share its room.
static void GiveLastLineCompany(CEditTransaction& transaction, CPart& part, const CSystem& lastBar)
{
    constexpr size_t FewestLines = 4; // of the page that it leaves
    constexpr double Filled = 0.75;   // of its height
    const auto& pages = part.GetPages();
    const auto findLastPage = [&]() -> const ScorePage& { return part.FindSystemLineOfBar(lastBar)->GetPage(); };
    const ScorePage* former = findLastPage().PreviousPage();
    if (former == nullptr || findLastPage().GetLines().size() != 1)
        return;
    const ScorePage& page = *former;
    const auto& lines = page.GetLines();
    if (lines.size() < FewestLines || findLastPage().GetLines().front()->FirstBar().HasForcedBreak() ||
        lines.back()->FirstBar().HasForcedBreak())
        return;
    const int32_t room = page.GetContentHeight() - page.GetHeaderHeight() - page.GetUsedHeight() +
                         static_cast<int32_t>(Filled * lines.back()->GetHeight());
    std::vector<std::pair<CSystem*, int32_t>> gaps;
    for (size_t i = 1; i + 1 < lines.size(); ++i)
        gaps.emplace_back(&lines[i]->FirstBar(), lines[i]->GetSpaceBeforeLine());
    const auto widen = [&](int32_t by) {
        for (const auto& [bar, gap] : gaps)
            bar->SetParamWithUndo(transaction, CSystem::TopOffset, gap + by);
        part.Relayout();
    };
    const size_t pageCount = pages.size();
    widen(std::max(room, 0) / static_cast<int32_t>(gaps.size()));
    if (part.GetPages().size() != pageCount || findLastPage().GetLines().size() != 2)
        widen(0);
}

/// Moves the lines from one bar to another together, if these then take a page less. Returns whether they do.
static bool SavePage(CEditTransaction& transaction, CPart& part, int firstBar, int lastBar,
                     bool keepsLinesApart = false)
{
    constexpr size_t FewLines = 2, LeastPart = 2; // of a page that holds many lines, or few
    constexpr int Step = 6;                       // per cent
    const int pageCount = part.GetPageCount();
    const CSystemManager& bars = part.GetSystemManager();
    const ScorePage& firstPage = part.FindSystemLineOfBar(*bars.GetSystem(firstBar))->GetPage();
    const ScorePage& lastPage = part.FindSystemLineOfBar(*bars.GetSystem(lastBar))->GetPage();
    if (&firstPage == &lastPage || lastPage.GetLines().size() > FewLines ||
        lastPage.GetLines().size() * LeastPart > firstPage.GetLines().size())
        return true;
    const LayoutValues usual(part);
    const SpacesOfLines spaces(part, firstBar, lastBar);
    for (int percent = 100 - Step; percent >= SpacesOfLines::LeastPercent; percent -= Step) {
        spaces.Scale(transaction, percent);
        if (keepsLinesApart && !AreLinesApart(part))
            break;
        if (part.GetPageCount() < pageCount)
            return true;
    }
    // The signs have kept clear of each other meanwhile, which would leave the lines of full pages too little room.
    const LayoutValues now(part);
    usual.Restore();
    now.MakeUndoable(transaction);
    part.Relayout();
    return false;
}

void SaveLastPage(CEditTransaction& transaction, CPart& part, bool keepsLinesApart)
{
    const CSystem& lastBar = *part.GetSystemManager().GetLastSystem();
    if (!SavePage(transaction, part, 0, lastBar.GetIndex(), keepsLinesApart))
        GiveLastLineCompany(transaction, part, lastBar);
}

void SaveLastPageBefore(CEditTransaction& transaction, CPart& part, const CSystem& lastBar)
{
    const CSystem* first = &lastBar;
    while (first->GetPrevSystem() != nullptr && !first->HasForcedBreak())
        first = first->GetPrevSystem();
    if (!SavePage(transaction, part, first->GetIndex(), lastBar.GetIndex()))
        GiveLastLineCompany(transaction, part, lastBar);
}

} // namespace vx
