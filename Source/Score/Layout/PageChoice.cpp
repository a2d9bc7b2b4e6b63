#include "Score/Layout/PageChoice.h"

#include "Score/Layout/FilledPages.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <utility>

namespace vx {

namespace {

/// How much smaller staves may get for one more line on a page. With less, they would look small beside other music;
/// with more, songs take 3 % more pages.
constexpr double SmallestForAnotherLine = 0.86;

/// Returns how much of the height that it needs the fullest line gets on its page: 1 when all have enough.
double FindTightestFit(const CPart& part)
{
    double fit = 1;
    for (const SystemLine* line : part.CollectLines()) {
        int32_t lacking = 0;
        for (const auto& staffLine : line->GetStaffLines()) {
            const CMeasure& measure = staffLine->FirstMeasure();
            lacking += measure.GetParam(CMeasure::SpaceAbove) + measure.GetParam(CMeasure::SpaceBelow) -
                       staffLine->GetSpaceAbove() - staffLine->GetSpaceBelow();
        }
        fit = std::min(fit, static_cast<double>(line->GetHeight()) / (line->GetHeight() + std::max(lacking, 0)));
    }
    return fit;
}

/// The pages of a file may hold more than ours do. Then each would be followed by one that is nearly empty. Or they
/// hold less, and leave much of ours empty, or a single line on the last one. So such a file's page breaks are dropped.
/// Returns whether any were.
bool DropUnfitPageBreaks(CEditTransaction& transaction, const CPart& part)
{
    const auto& pages = part.GetPages();
    const bool overflows = std::any_of(pages.begin() + 1, pages.end(), [](const auto& page) {
        return !page->GetLines().front()->FirstBar().HasForcedBreak() && EndsWithinMovement(*page);
    });
    const auto hasRoom = [](const auto& page) {
        const int32_t room = page->GetContentHeight() - page->GetHeaderHeight();
        const int32_t used = page->GetUsedHeight();
        // A low line may be meant to stand alone, but hardly a high one.
        const bool fitsAnother =
            page->GetLines().size() == 1 ? used > room / 4 && used < room / 2 : used < room / 3 * 2;
        return fitsAnother && EndsWithinMovement(*page);
    };
    const auto isOverhang = [](const auto& page) { // a line alone that may fit on the page before
        const ScorePage* former = page->PreviousPage();
        if (page->GetLines().size() != 1 || former == nullptr || former->GetLines().size() == 1 ||
            !EndsWithinMovement(*former))
            return false;
        const int32_t used = former->GetUsedHeight() + page->GetLines().front()->GetHeight();
        return SmallestForAnotherLine * used < former->GetContentHeight() - former->GetHeaderHeight();
    };
    const bool isUnfit = overflows || std::any_of(pages.begin(), pages.end(), hasRoom) ||
                         std::any_of(pages.begin(), pages.end(), isOverhang);
    if (isUnfit)
        DropPageBreaks(transaction, part);
    return isUnfit;
}

/// Where a page holds few lines and nearly another one, its staves would stand far apart. Returns how much smaller they
/// have to be for that line: on most pages of long music, or on any page of short music, for which it pays to try. With
/// the factor by which they are smaller already they do not get too small.
std::vector<double> FindFactorsForAnotherLine(const CPart& part, double formerFactor = 1)
{
    constexpr size_t FewPages = 6;
    constexpr size_t MostLines = 3; // With more on the page, another one changes little.
    std::vector<double> factors;
    for (const auto& page : part.GetPages()) {
        const ScorePage* next = page->NextPage();
        if (next == nullptr || next->GetLines().empty() || next->GetLines().front()->FirstBar().HasForcedBreak())
            continue;
        const size_t lineCount = page->GetLines().size();
        const double room = page->GetContentHeight() - page->GetHeaderHeight();
        const double factor = room / (page->GetUsedHeight() + next->GetLines().front()->GetHeight());
        const double least = lineCount > MostLines ? 1 : SmallestForAnotherLine;
        factors.push_back(formerFactor * factor < least ? 1 : std::min(factor, 1.0));
    }
    std::sort(factors.begin(), factors.end());
    if (factors.size() > FewPages)
        factors = {factors[factors.size() / 4]};
    factors.erase(std::remove(factors.begin(), factors.end(), 1.0), factors.end());
    std::reverse(factors.begin(), factors.end());
    return factors;
}

/// How the music between two forced breaks stands on its pages.
struct Passage
{
    size_t barCount = 0;
    size_t lineCount = 0;
    size_t pageCount = 0;
    size_t spareLines = 0; ///< how many more would fit on its last page
    size_t singleBars = 0; ///< in lines of their own
    size_t linesAlone = 0; ///< so few that nobody wants to turn to its last page for them; the others hold more
};

std::vector<Passage> FindPassages(const CPart& part, const LayoutDraft& draft, size_t fewLines)
{
    std::vector<Passage> passages;
    Passage passage;
    int32_t tallest = 1;
    size_t mostLines = 0; // of a page
    bool isEdited = false;
    for (const auto& page : part.GetPages()) {
        if (page->GetLines().empty())
            continue;
        for (const auto& line : page->GetLines()) {
            tallest = std::max(tallest, line->GetHeight());
            passage.barCount += line->GetColumns().size();
            passage.singleBars += line->GetColumns().size() == 1 ? 1 : 0;
            isEdited |= !draft.IsFormerLine(*line);
        }
        ++passage.pageCount;
        passage.lineCount += page->GetLines().size();
        mostLines = std::max(mostLines, page->GetLines().size());
        const CSystem* next = page->GetLines().back()->LastBar().GetNextSystem();
        if (next != nullptr && !next->HasForcedBreak())
            continue;
        const int32_t room = page->GetContentHeight() - page->GetHeaderHeight() - page->GetUsedHeight();
        passage.spareLines = static_cast<size_t>(std::max(room, 0) / std::exchange(tallest, 1));
        const size_t few = mostLines > 3 ? fewLines : 1;
        const bool isAlone = std::exchange(mostLines, 0) > 1 && page->GetLines().size() <= few;
        passage.linesAlone = std::exchange(isEdited, false) && isAlone ? page->GetLines().size() : 0;
        passages.push_back(std::exchange(passage, {}));
    }
    return passages;
}

/// Finds the size of the staves, the lines and the pages of a part.
class PageChooser
{
public:
    PageChooser(CEditTransaction& transaction, CPart& part, const LayoutDraft::Terms& terms, WantedStaves wanted,
                double staffFactor)
        : transaction(transaction), part(part), draft(transaction, part, terms), wanted(wanted),
          staffFactor(staffFactor)
    {}

    /// Each attempt looks at the pages that the former ones have left, and takes back what doesn't make them better.
    /// What it may change of their choices is less and less.
    void Run(const std::vector<size_t>& linesOfFile)
    {
        LayOutLikeFile(linesOfFile);
        if (draft.IsCancelled())
            return;

        // The size of the staves. With another one, all bars go to other lines and pages.
        EnlargeStavesOfOnlyPage();
        ShrinkStavesOfCrowdedLines();
        const size_t pageCount = part.GetPages().size();
        if (!wanted.areEnlarged) // Those are for eyes that need them.
            ShrinkStavesForAnotherLine();

        // The lines. The staves keep their size, but bars go to other lines and pages.
        if (draft.IsCrowded() && part.GetPages().size() == pageCount)
            SpreadWordsOverLastPages();
        GiveLastLinesCompany();
        SaveOnlyTurn();

        // The pages. All bars stay in their lines, though the staves may get slightly smaller.
        if (!wanted.areEnlarged)
            ShrinkStavesForDistances();
        FillNearlyEmptyPages();
        if (!wanted.areEnlarged)
            ShrinkStavesForNearlyEmptyPages();

        draft.EndLastLineEarly();
    }

    /// For music that has been edited. Where its lines stay, so does the end of the last one.
    void RunOnLastLines()
    {
        const std::vector<LayoutDraft::WidthOfBar> widths = draft.GetWidths();
        GiveLastLinesCompany();
        if (!(draft.GetWidths() == widths))
            draft.EndLastLineEarly();
    }

private:
    /// Nobody wants to turn the page for a single line: the others take its bars in, or else it gets company.
    void GiveLastLinesCompany()
    {
        const auto isSingle = [](const Passage& passage) { return passage.linesAlone == 1; };
        JoinLastLines();
        TryLineCounts([&](const Passage& passage) { return passage.lineCount + (isSingle(passage) ? 1 : 0); });
        // Emptier lines may be lower, so that one more fits on the page before.
        TryLineCounts([&](const Passage& passage) { return passage.lineCount + (isSingle(passage) ? 2 : 0); });
    }

    void ResizeStaves(double factor) { draft.ResizeStaves(factor, wanted); }

    void LayOutLikeFile(const std::vector<size_t>& linesOfFile)
    {
        const std::vector<CSystem*>& bars = draft.GetBars();
        std::vector<size_t> ends;
        std::copy_if(linesOfFile.begin(), linesOfFile.end(), std::back_inserter(ends),
                     [&](size_t start) { return start > 0 && start < bars.size(); });
        if (!ends.empty()) {
            ends.push_back(bars.size());
            draft.KeepLines(ends);
            ShrinkStavesForLinesOfFile();
        }
        const auto pagesOfFile =
            static_cast<size_t>(1 + std::count_if(bars.begin() + 1, bars.end(), std::mem_fn(&CSystem::HasForcedBreak)));
        nameOnlyPages = ends.size() == pagesOfFile;
        draft.LayOut();
        if (!draft.GetKeptLines().empty() && !draft.IsCancelled())
            DropWastefulLines(pagesOfFile);
    }

    /// Small print has more bars in a line. Words keep their size, so that it may take several attempts.
    void ShrinkStavesForLinesOfFile()
    {
        constexpr double Smallest = 0.8; // of the usual size
        constexpr double Step = 0.97;
        const double usual = staffFactor;
        while (staffFactor >= Smallest * usual) {
            const LineFiller filler(transaction, draft.GetBars(), part.pageSetup.GetPageFormat(0));
            const double fullness = filler.FindFullness(draft.GetKeptLines());
            if (fullness <= 1)
                return;
            staffFactor *= std::min(1 / fullness, Step);
            ResizeStaves(staffFactor);
        }
        staffFactor = usual;
        ResizeStaves(staffFactor);
    }

    /// The lines of a file must not cost more pages than it has itself, if ours need fewer. Where a page holds only one
    /// or two, each of them may cost one.
    void DropWastefulLines(size_t pagesOfFile)
    {
        constexpr double MostSpareLines = 1.15;
        const size_t pages = part.GetPages().size();
        const size_t lines = part.CollectLines().size();
        const size_t needed =
            LineFiller(transaction, draft.GetBars(), part.pageSetup.GetPageFormat(0)).CountNeededLines();
        const bool areFew = lines < 2 * pages;
        const bool areMany = static_cast<double>(lines) > MostSpareLines * static_cast<double>(needed) + 1;
        if (needed >= lines || (pages <= pagesOfFile && !(areFew && areMany)))
            return;
        const std::vector<size_t> kept = draft.GetKeptLines();
        DropPageBreaks(transaction, part);
        draft.KeepLines({});
        draft.LayOut();
        if (part.GetPages().size() < pages)
            return;
        draft.KeepLines(kept);
        draft.LayOut();
    }

    /// What has room on one page in staves of the usual size need not have those of its file.
    void EnlargeStavesOfOnlyPage()
    {
        if (part.GetPages().size() > 1 || wanted.largestSpace >= CMeasure::DefaultLineSpacing)
            return;
        const int32_t former = std::exchange(wanted.largestSpace, CMeasure::DefaultLineSpacing);
        ResizeStaves(staffFactor);
        draft.LayOut();
        if (part.GetPages().size() == 1)
            return;
        wanted.largestSpace = former;
        ResizeStaves(staffFactor);
        draft.LayOut();
    }

    /// A few crowded lines get smaller staves, so that the others need not.
    void ShrinkStavesOfCrowdedLines()
    {
        constexpr double SlightPressure = 0.97;
        constexpr int MostAttempts = 3; // The lines break anew each time.
        for (int attempt = 0; attempt < MostAttempts; ++attempt) {
            const double missing = std::min(FindTightestFit(part) / SlightPressure, 1.0);
            const bool haveBreaksGone = !draft.KeepsPageBreaks() && DropUnfitPageBreaks(transaction, part);
            if (!haveBreaksGone && missing == 1)
                break;
            if (haveBreaksGone && nameOnlyPages)
                draft.KeepLines({});
            staffFactor *= missing;
            ResizeStaves(staffFactor);
            draft.LayOut();
        }
    }

    void ShrinkStavesForAnotherLine()
    {
        // Words keep their size. So their lines keep their bars, and the notes stand as evenly as before.
        const auto layOutAnew = [&](double factor) {
            ResizeStaves(factor);
            draft.IsCrowded() ? draft.PlaceSymbols() : draft.LayOut();
        };
        const std::vector<double> factors = FindFactorsForAnotherLine(part);
        if (factors.empty())
            return;
        const std::vector<LayoutDraft::WidthOfBar> widths = draft.GetWidths();
        const size_t pageCount = part.GetPages().size();
        const auto hasFewerPages = [&] { return part.GetPages().size() < pageCount; };
        double factor = 1;
        for (size_t i = 0; i < factors.size() && !(hasFewerPages() && MayLinesStandOut()); ++i) {
            factor = factors[i];
            layOutAnew(staffFactor * factor);
        }
        // Words keep their height as well, so that a little may still be missing.
        constexpr int MostSteps = 3;
        for (int step = 0; step < MostSteps && !hasFewerPages(); ++step) {
            const std::vector<double> rest = FindFactorsForAnotherLine(part, factor);
            if (rest.empty())
                break;
            factor *= rest.front();
            layOutAnew(staffFactor * factor);
        }
        if (!hasFewerPages())
            JoinLastLines();
        if (hasFewerPages() && !MayLinesStandOut()) {
            factor *= FindSmallestForDistances();
            layOutAnew(staffFactor * factor);
        }
        if (hasFewerPages() && MayLinesStandOut()) {
            staffFactor *= factor;
            return;
        }
        draft.SetWidths(widths, 0, draft.GetBars().size());
        ResizeStaves(staffFactor);
        draft.PlaceSymbols();
    }

    /// Returns whether the lines of all pages would, once the staves get slightly smaller.
    bool MayLinesStandOut() const
    {
        const double smallest = FindSmallestForDistances();
        const auto& pages = part.GetPages();
        return std::all_of(pages.begin(), pages.end(),
                           [&](const auto& page) { return FindFactorForDistances(*page) >= smallest; });
    }

    /// How much smaller the staves may get for that. Small ones stay.
    double FindSmallestForDistances() const
    {
        constexpr double LeastSpace = CMeasure::DefaultLineSpacing * 0.8;
        return std::clamp(LeastSpace / draft.GetBars().front()->GetMeasure(0)->GetParam(CMeasure::LineSpacing), 0.92,
                          1.0);
    }

    /// Where words tear the notes apart, the room on the last page goes into more lines.
    void SpreadWordsOverLastPages()
    {
        TryLineCounts([](const Passage& passage) {
            return passage.lineCount + std::min(passage.spareLines, passage.lineCount / 4);
        });
    }

    /// The few lines of a last page go back to the pages before.
    void JoinLastLines()
    {
        TryLineCounts([](const Passage& passage) { return passage.lineCount - passage.linesAlone; });
    }

    /// Two pages lie open together. So a short song may stand a good deal closer for not going on behind them.
    void SaveOnlyTurn()
    {
        constexpr size_t OpenPages = 2;
        constexpr double MostFullness = 1.35;
        const std::vector<size_t> lines = CountLinesOfPages(part);
        if (lines.size() != OpenPages + 1 || !wanted.areSung || !draft.GetKeptLines().empty() || draft.IsCancelled())
            return;
        draft.SetMostFullness(MostFullness);
        TryLineCounts([&](const Passage& passage) {
            return passage.pageCount == lines.size() ? passage.lineCount - lines.back() : passage.lineCount;
        });
        draft.SetMostFullness(LineFiller::LittleCloser);
    }

    /// Gives the passages other numbers of lines. A passage keeps them only when its last line is not alone on a page,
    /// and when it takes no more pages, or with fewer lines even fewer.
    void TryLineCounts(const std::function<size_t(const Passage&)>& findLineCount)
    {
        const std::vector<Passage> before = FindPassages(part, draft, draft.IsEdited() ? 1 : 2);
        std::vector<size_t> lineCounts;
        for (const Passage& passage : before)
            lineCounts.push_back(findLineCount(passage));
        const auto isSame = [](const Passage& passage, size_t count) { return passage.lineCount == count; };
        if (draft.IsCancelled() || draft.HasBarsPerLine() ||
            std::equal(before.begin(), before.end(), lineCounts.begin(), isSame))
            return;

        const std::vector<LayoutDraft::WidthOfBar> widths = draft.GetWidths();
        draft.FillLines(lineCounts);
        if (draft.GetWidths() == widths) // The music cannot be broken into so many.
            return;
        draft.PlaceSymbols();
        const std::vector<Passage> after = FindPassages(part, draft, draft.IsEdited() ? 1 : 2);
        bool hasFailed = false;
        for (size_t i = 0, first = 0; i < before.size(); first += before[i++].barCount) {
            const size_t mostPages = before[i].pageCount - (lineCounts[i] < before[i].lineCount ? 1 : 0);
            const bool isWanted = !draft.IsEdited() || lineCounts[i] != before[i].lineCount;
            const bool leavesBarsAlone = after[i].singleBars > before[i].singleBars;
            if (isWanted && after[i].linesAlone != 1 && after[i].pageCount <= mostPages && !leavesBarsAlone)
                continue;
            hasFailed = true;
            draft.SetWidths(widths, first, first + before[i].barCount);
        }
        if (hasFailed)
            draft.PlaceSymbols();
    }

    /// On full pages whose lines would stand as near to each other as their staves do, staves that are not small get
    /// slightly smaller: where a quarter of the pages need it, or one that needs very little.
    void ShrinkStavesForDistances()
    {
        constexpr double Unnoticed = 0.96;
        std::vector<double> factors;
        for (const auto& page : part.GetPages()) {
            const ScorePage* next = page->NextPage();
            if (next != nullptr && !next->GetLines().empty() && !next->GetLines().front()->FirstBar().HasForcedBreak())
                factors.push_back(FindFactorForDistances(*page));
        }
        if (draft.IsCancelled() || factors.empty())
            return;
        std::sort(factors.begin(), factors.end());
        const double slight = *std::lower_bound(factors.begin(), std::prev(factors.end()), Unnoticed);
        const double factor = std::max(std::min(slight, factors[factors.size() / 4]), FindSmallestForDistances());
        if (factor >= 1)
            return;
        const std::vector<size_t> linesBefore = CountLinesOfPages(part);
        ResizeStaves(staffFactor * factor);
        draft.PlaceSymbols();
        if (CountLinesOfPages(part) != linesBefore) {
            ResizeStaves(staffFactor);
            draft.PlaceSymbols();
        }
        else {
            staffFactor *= factor;
        }
    }

    /// Few lines look lost on a page, and their staves stand far apart: two of a song, or four for two hands. So the
    /// next one may come nearer to them than lines usually stand, unless that leaves a single line on the last page.
    /// More staves would run into each other.
    void FillNearlyEmptyPages()
    {
        const auto fewLines = [](size_t staves) -> size_t { return staves == FewStaves ? 2 : 4; };
        const size_t linesAloneBefore = CountLinesAlone();
        std::vector<size_t> lineCounts = CountLinesOfPages(part);
        std::vector<size_t> best = lineCounts;
        for (size_t page = 0; page + 1 < lineCounts.size() && lineCounts.size() <= FewPages && !draft.IsCancelled();
             ++page) {
            if (lineCounts[page + 1] == 0)
                continue;
            const SystemLine& next = *part.GetPages()[page + 1]->GetLines().front();
            const size_t staves = next.GetStaffLines().size();
            if (next.FirstBar().HasForcedBreak() || staves > FewStaves || lineCounts[page] > fewLines(staves))
                continue;
            std::vector<size_t> wanted = lineCounts;
            ++wanted[page];
            --wanted[page + 1];
            draft.PlaceSymbols(wanted);
            if (CountLinesOfPages(part)[page] == lineCounts[page])
                draft.PlaceSymbols(lineCounts);
            lineCounts = CountLinesOfPages(part); // With signs at new places the later pages may even save one.
            if (CountLinesAlone() <= linesAloneBefore)
                best = lineCounts;
        }
        if (best != lineCounts)
            draft.PlaceSymbols(best);
    }

    /// Returns how many passages have a single line on their last page.
    size_t CountLinesAlone() const
    {
        const std::vector<Passage> passages = FindPassages(part, draft, 1);
        return static_cast<size_t>(std::count_if(passages.begin(), passages.end(),
                                                 [](const Passage& passage) { return passage.linesAlone == 1; }));
    }

    /// Returns the pages that are emptier than most, though the music goes on behind them.
    size_t CountNearlyEmptyPages() const
    {
        constexpr double MostFullness = 0.75;
        const auto& pages = part.GetPages();
        return static_cast<size_t>(std::count_if(pages.begin(), pages.end(), [](const auto& page) {
            const ScorePage* next = page->NextPage();
            const double room = page->GetContentHeight() - page->GetHeaderHeight();
            return next != nullptr && !next->GetLines().empty() &&
                   !next->GetLines().front()->FirstBar().HasForcedBreak() &&
                   next->GetLines().front()->GetStaffLines().size() <= FewStaves &&
                   page->GetUsedHeight() < MostFullness * room;
        }));
    }

    /// Slightly smaller staves may let one more line onto such a page of a song.
    void ShrinkStavesForNearlyEmptyPages()
    {
        constexpr double Smaller[] = {0.95, 0.9};
        const size_t count = CountNearlyEmptyPages();
        const size_t linesAlone = CountLinesAlone();
        const size_t pageCount = part.GetPages().size();
        if (!wanted.areSung || count == 0 || pageCount > FewPages || draft.IsCancelled())
            return;
        const auto layOutAnew = [&](double factor) {
            ResizeStaves(staffFactor * factor);
            draft.PlaceSymbols();
            FillNearlyEmptyPages();
        };
        for (const double factor : Smaller) {
            layOutAnew(factor);
            if (CountNearlyEmptyPages() < count && CountLinesAlone() <= linesAlone &&
                part.GetPages().size() <= pageCount)
                return;
        }
        layOutAnew(1);
    }

    static constexpr size_t FewPages = 8; ///< Nobody waits for long music.
    static constexpr size_t FewStaves = 3;

    CEditTransaction& transaction;
    CPart& part;
    LayoutDraft draft;
    WantedStaves wanted;
    double staffFactor;         ///< The staves are that part of the wanted ones.
    bool nameOnlyPages = false; ///< The lines of the file are the ends of its pages.
};

} // namespace

void ChoosePages(CEditTransaction& transaction, CPart& part, const LayoutDraft::Terms& terms, WantedStaves wanted,
                 double staffFactor, const std::vector<size_t>& linesOfFile)
{
    PageChooser(transaction, part, terms, wanted, staffFactor).Run(linesOfFile);
}

void GiveLastLinesCompany(CEditTransaction& transaction, CPart& part, const SymbolSides& sides,
                          const FormerPages& formerPages)
{
    part.Paginate(false);
    SignsBesideNotes signs(part);
    LayoutDraft::Terms terms{sides};
    terms.formerSigns = &signs;
    terms.formerPages = &formerPages;
    PageChooser(transaction, part, terms, {}, 1).RunOnLastLines();
}

std::vector<size_t> CountLinesOfPages(const CPart& part)
{
    std::vector<size_t> counts;
    for (const auto& page : part.GetPages())
        counts.push_back(page->GetLines().size());
    return counts;
}

} // namespace vx
