/*
 * Decides which lines stand on which page, by changing the gaps above lines and the page breaks at
 * start barlines. Most functions work in rounds: they paginate, look at the pages that come out,
 * change a value of a bar through the transaction and paginate again, as the pages show such a
 * change only then. The music on a page is measured without its gaps, so that a page stretched by
 * wide gaps can still count as empty. ShareGapsOfPages is the common last step when lines may have
 * moved to other pages.
 */
#include "Score/Edits/LinesOnPages.h"

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Layout/LineDistances.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <map>
#include <utility>

namespace vx {

LinesOnPages::LinesOnPages(CPart& part) : part(part)
{
    for (const auto& page : part.GetPages())
        lineCounts.push_back(page->GetLines().size());
}

void LinesOnPages::Keep(CEditTransaction& transaction) const
{
    part.Paginate(false);
    size_t firstLine = 0;
    // The edit may have changed the number of pages, so only those that exist both before and now
    // are compared.
    for (size_t page = 0; page < std::min(lineCounts.size(), part.GetPages().size()); ++page) {
        // Later pages are found by adding up the old counts. Once a page can't get its lines back
        // these sums no longer fit, and the rest is left as it is.
        if (part.GetPages()[page]->GetLines().size() < lineCounts[page] && !KeepOnPage(transaction, page, firstLine))
            return;
        firstLine += lineCounts[page];
    }
}

/// Returns whether the page has its lines again. Otherwise their gaps are what they were.
bool LinesOnPages::KeepOnPage(CEditTransaction& transaction, size_t page, size_t firstLine) const
{
    constexpr int Shares[] = {95, 90, 80, 60, 40, 20, 0}; // per cent of the gaps
    const std::vector<SystemLine*> lines = part.CollectLines();
    std::vector<std::pair<CSystem*, int32_t>> gaps;
    for (size_t i = firstLine + 1; i < std::min(firstLine + lineCounts[page], lines.size()); ++i) {
        CSystem& bar = lines[i]->FirstBar();
        if (const int32_t gap = bar.GetParam(CSystem::TopOffset); gap > 0)
            gaps.emplace_back(&bar, gap);
    }
    if (gaps.empty())
        return false;
    // Each share is taken of the remembered gap, not of the last try: 50 becomes 47, then 45, then
    // 40. So the first share that works is the widest of the list, and 100 brings back the exact
    // old values.
    const auto narrow = [&](int share) {
        for (const auto& [bar, gap] : gaps)
            bar->SetParamWithUndo(transaction, CSystem::TopOffset, gap * share / 100);
        part.Paginate(false);
    };
    for (const int share : Shares) {
        narrow(share);
        if (part.GetPages()[page]->GetLines().size() >= lineCounts[page])
            return true;
    }
    narrow(100);
    return false;
}

void KeepStavesApart(CEditTransaction& transaction, CPart& part)
{
    part.Paginate(false);
    if (part.pageSetup.FollowsScan())
        return;
    // The lines have to be counted after paginating and before MoveApart, or Keep would compare
    // the pages with the result of the move.
    const LinesOnPages lines(part);
    MoveApart(transaction, part);
    lines.Keep(transaction);
}

/// The gaps between lines are as wide as a full page has made them, and do not count.
static int32_t FindHeightOfMusic(const ScorePage& page)
{
    int32_t used = page.GetHeaderHeight() + page.GetUsedHeight();
    // A negative space has already made the used height smaller and stays in. With a header of
    // 100, a used height of 900 and spaces of 50, 150 and -20 the music takes 800.
    for (const auto& line : page.GetLines())
        used -= std::max(line->GetSpaceBeforeLine(), 0);
    return used;
}

/// Returns the bar behind a page that ends early for no movement's sake, when its music takes less than half of it, or
/// null.
static CSystem* FindBarBehindEmptyPage(const ScorePage& page)
{
    return EndsWithinMovement(page) && FindHeightOfMusic(page) < page.GetContentHeight() / 2
               ? page.GetLines().back()->LastBar().GetNextSystem()
               : nullptr;
}

BreaksBehindFullPages::BreaksBehindFullPages(CPart& part) : part(part)
{
    for (const auto& page : part.GetPages()) {
        // Both neighbours of the break are stored, because the edit may delete one of them. The
        // other still tells that the page was this empty before.
        if (const CSystem* next = FindBarBehindEmptyPage(*page))
            others.insert({next->GetPrevSystem()->GetId(), next->GetId()});
    }
}

void BreaksBehindFullPages::DropBehindEmptyPages(CEditTransaction& transaction) const
{
    part.Paginate(false);
    for (size_t page = 0; page < part.GetPages().size();) {
        CSystem* next = FindBarBehindEmptyPage(*part.GetPages()[page]);
        if (next == nullptr || others.count(next->GetId()) != 0 || others.count(next->GetPrevSystem()->GetId()) != 0) {
            ++page;
            continue;
        }
        // The page number stays, as the same page now takes in more music and has to be looked at
        // again.
        next->GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                  CBarlineChunk::DefaultBreak);
        ShareGapsOfPages(transaction, part); // More lines may fit now.
    }
}

void DropBreaksBehindOverflow(CEditTransaction& transaction, CPart& part)
{
    part.Paginate(false);
    // The first page can't hold what has run over from another one, so the search begins with the
    // second.
    for (size_t page = 1; page < part.GetPages().size();) {
        const ScorePage& each = *part.GetPages()[page];
        CSystem* next = FindBarBehindEmptyPage(each);
        // A page that begins with a forced break was meant to begin there and is no overflow.
        if (next == nullptr || each.GetLines().front()->FirstBar().HasForcedBreak()) {
            ++page;
            continue;
        }
        next->GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                  CBarlineChunk::DefaultBreak);
        ShareGapsOfPages(transaction, part);
    }
}

void DropBreaksBehindFullPages(CEditTransaction& transaction, CPart& part)
{
    part.Paginate(false);
    // The first bars are collected beforehand, because every change of a break paginates and may
    // give the pages other first bars.
    std::vector<CSystem*> firstBars;
    for (const auto& page : part.GetPages()) {
        if (!page->GetLines().empty())
            firstBars.push_back(&page->GetLines().front()->FirstBar());
    }
    const auto setBreak = [&](CSystem& bar, CBarlineChunk::LayoutBreak kind) {
        bar.GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam, kind);
        part.Paginate(false);
    };
    for (CSystem* bar : firstBars) {
        if (!bar->HasForcedBreak() || BeginsMovement(*bar))
            continue;
        setBreak(*bar, CBarlineChunk::DefaultBreak);
        // The break was only a trial removal. It comes back when the bar has left the top of the
        // page, or when it is on the top line but no longer begins it. As the bars are taken from
        // front to back, each trial sees the earlier breaks as they were decided.
        if (!part.FindSystemLineOfBar(*bar)->IsFirstOnPage() || &part.FindSystemLineOfBar(*bar)->FirstBar() != bar)
            setBreak(*bar, CBarlineChunk::BreakPage);
    }
}

void ShareGapsOfPages(CEditTransaction& transaction, CPart& part)
{
    // All positive gaps are set to 0 before paginating, so that the pages fill up with as many
    // lines as fit. Only lines below the top of a page get a gap back; bars within a line and
    // those at the top of a page stay at 0.
    std::map<const CSystem*, int32_t> gaps;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (const int32_t gap = bar->GetParam(CSystem::TopOffset); gap > 0) {
            gaps.emplace(bar.get(), gap);
            bar->SetParamWithUndo(transaction, CSystem::TopOffset, 0);
        }
    }
    part.Paginate(false);
    for (const auto& page : part.GetPages()) {
        int64_t wanted = 0;
        for (const auto& line : page->GetLines())
            wanted += line->IsFirstOnPage() ? 0 : gaps[&line->FirstBar()];
        const int64_t free = std::max(page->GetContentHeight() - page->GetHeaderHeight() - page->GetUsedHeight(), 0);
        for (const auto& line : page->GetLines()) {
            // Gaps of 100 and 300 with 200 free become 50 and 150. With 600 free they become 100
            // and 300 again, since a gap is never made wider than it was. The division is sound
            // because a positive gap is itself part of the wanted sum.
            if (const int64_t gap = line->IsFirstOnPage() ? 0 : gaps[&line->FirstBar()]; gap > 0)
                line->FirstBar().SetParamWithUndo(transaction, CSystem::TopOffset,
                                                  static_cast<int32_t>(gap * std::min(free, wanted) / wanted));
        }
    }
    part.Paginate(false);
}

void FillEmptyPages(CEditTransaction& transaction, CPart& part)
{
    const auto hasRoomForNextLine = [](const auto& page) {
        constexpr double NearlyFull = 0.67;
        const ScorePage* next = page->NextPage();
        if (next == nullptr || page->GetLines().empty() || next->GetLines().empty())
            return false;
        const SystemLine& line = *next->GetLines().front();
        const int32_t height = FindHeightOfMusic(*page);
        // On a page of 1000 with music of 600, a next line of 350 that includes a space of 50
        // fits, as 600 + 350 - 50 is 900. Music of 670 or more counts as full enough.
        return !line.FirstBar().HasForcedBreak() && height < NearlyFull * page->GetContentHeight() &&
               height + line.GetHeight() - std::max(line.GetSpaceBeforeLine(), 0) <= page->GetContentHeight();
    };
    part.Paginate(false);
    if (std::any_of(part.GetPages().begin(), part.GetPages().end(), hasRoomForNextLine))
        ShareGapsOfPages(transaction, part);
}

} // namespace vx
