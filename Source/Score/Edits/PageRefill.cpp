/*
 * Lays out lines and pages again after an edit has changed bars, their widths or their breaks. A
 * PageRefill is built before the edit and notes the lines, page breaks and page count of that
 * time; once the edit is done, Run compares them with the present state. Where the program has
 * filled the lines itself, bars may flow into other lines, and otherwise they are kept in theirs
 * as far as possible. The free functions do the same work for one edited bar, for a layout break
 * and for crowded passages. The usual order is to change widths, paginate, put signs back beside
 * the notes, space the notes, and only then return titles and page texts.
 */
#include "Score/Edits/PageRefill.h"

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Layout/BarNeeds.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/EventOutline.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/PageChoice.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/PartOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <utility>

namespace vx {

namespace {

// It paginates in any case, and its callers go on to read the pages. A part that follows its scan
// counts as not filled, whatever its lines look like, and so takes the paths that keep bars in
// their lines.
bool HasFilledLines(CEditTransaction& transaction, CPart& part)
{
    part.Paginate(false);
    return !part.pageSetup.FollowsScan() && JudgeLines(transaction, part).mostAreOurs;
}

/// Returns the bars of the lines in which some had too little room. It paginates. Given the former lines, it leaves
/// those alone that were crowded before.
std::vector<CSystem*> FillCrowdedLines(CEditTransaction& transaction, CPart& part, const FormerLines* former = nullptr)
{
    std::vector<CSystem*> filled;
    part.Paginate(false);
    // Noted before a bar changes its width, because PutBack below works from what stood beside the
    // notes until then.
    SignsBesideNotes signs(part);
    for (const SystemLine* line : part.CollectLines()) {
        const std::vector<CSystem*> bars = line->GetBars();
        const auto hasLessRoom = [&](const CSystem* bar) { return former == nullptr || former->HasLessRoom(*bar); };
        // Without former lines each bar counts as having less room, so only the second test can
        // spare a line. With them, a line is filled when at least one bar has lost room and at
        // least one lacks room for its music.
        if (std::none_of(bars.begin(), bars.end(), hasLessRoom) ||
            std::all_of(bars.begin(), bars.end(), &HasRoomForMusic))
            continue;
        FillLine(transaction, bars, line->GetPage().GetFormat());
        filled.insert(filled.end(), bars.begin(), bars.end());
    }
    // The loop walks the lines of the present pagination, so the pages are made anew only when it
    // is over, and not at all when no width has changed.
    if (!filled.empty()) {
        part.Paginate(false);
        signs.PutBack(transaction, part);
    }
    return filled;
}

} // namespace

static bool HasCrowdedWords(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        // Events may carry different numbers of verses, so the greatest number is sought first,
        // and then each verse is tested by itself across the measure.
        size_t verses = 0;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            verses = std::max(verses, event->GetLyrics().size());
        for (size_t verse = 0; verse < verses; ++verse) {
            if (HasCrowdedLyrics(*measure, static_cast<int>(verse)))
                return true;
        }
        return false;
    });
}

static bool HasCrowdedChordSymbols(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [](const auto& measure) {
        // Each symbol is taken to reach half its room to either side of its place. One at 100 with
        // a room of 40 ends at 120; the next at 130 with a room of 30 begins at 115, so the bar is
        // crowded. The lowest start value keeps the first symbol from clashing with anything.
        double end = INT32_MIN;
        for (const auto& chunk : measure->GetChunks()) {
            if (chunk->tag != tags::GuitarChord || chunk->IsHidden())
                continue;
            const double half = BarNeeds::RoomOfChordSymbol(static_cast<const CGuitarChordChunk&>(*chunk)) / 2;
            if (chunk->GetLinearX() - half < end)
                return true;
            end = chunk->GetLinearX() + half;
        }
        return false;
    });
}

static std::vector<CSystem*> FindBars(const CPart& part, bool (*isWanted)(const CSystem&))
{
    std::vector<CSystem*> found;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (isWanted(*bar))
            found.push_back(bar.get());
    }
    return found;
}

std::vector<CSystem*> FindBarsWithCrowdedWords(const CPart& part) { return FindBars(part, &HasCrowdedWords); }

bool HasLoneLastLine(const CPart& part)
{
    const auto& pages = part.GetPages();
    // The page before must hold several lines, or a score with one line on each page would count.
    // A last line that begins with a forced break doesn't count either.
    return pages.size() > 1 && pages.back()->GetLines().size() == 1 && pages[pages.size() - 2]->GetLines().size() > 1 &&
           !pages.back()->GetLines().front()->FirstBar().HasForcedBreak();
}

static double FindHeightOfLines(const CPart& part)
{
    double sum = 0;
    const std::vector<SystemLine*> lines = part.CollectLines();
    for (const SystemLine* line : lines)
        sum += line->GetHeight();
    // The divisor is at least one, so a part without lines gives 0 instead of a division by zero.
    return sum / static_cast<double>(std::max<size_t>(lines.size(), 1));
}

/// Whether the bars would need a page less if they filled their lines.
static bool MaySavePage(CEditTransaction& transaction, const CPart& part)
{
    const LinesOnPaper lines = JudgeLines(transaction, part);
    // Adds up the content heights of all pages but the last, which is the one to be saved, less
    // the header of the first. With a single page no room is left, so the answer is no.
    double room = -static_cast<double>(part.FirstPage()->GetHeaderHeight());
    for (const auto& page : part.GetPages())
        room += page.get() == part.LastPage() ? 0 : page->GetContentHeight();
    // The share tells how many of the present lines would do: 0.75 of 10 lines makes 7.5, rounded
    // up to 8. These 8, at the mean height of a line, have to fit into the room of the other
    // pages.
    const double needed = std::ceil(lines.share * static_cast<double>(part.CollectLines().size()));
    return lines.areOurs && lines.share < 1 && needed * FindHeightOfLines(part) < room;
}

static void EditLinesWithoutVerses(CEditTransaction& transaction, CPart& part, const std::function<void()>& edit)
{
    bool wasAlone = false;
    double formerHeight = 0;
    std::optional<BreaksBehindFullPages> breaks;
    // What the pages were like before the edit has to be read now, for the comparisons below. The
    // breaks are held in an optional because they can only be built within this visit.
    part.VisitPaper([&] {
        breaks.emplace(part);
        wasAlone = HasLoneLastLine(part);
        formerHeight = FindHeightOfLines(part);
    });
    KeepPageTexts(transaction, part, edit);
    // The edit itself is done by now. On a scan or in the long view, lines and pages are not
    // chosen anew.
    if (part.pageSetup.FollowsScan() || part.GetScore()->GetViewMode() == CScore::LongView)
        return;
    KeepPageTexts(transaction, part, [&] { breaks->DropBehindEmptyPages(transaction); });
    part.Relayout();
    constexpr double MuchLower = 0.95;
    // Lines must have become more than 5 percent lower on average: with a former height of 1000,
    // only less than 950 leads to a refill, and only if that may save a page.
    const bool mayRefill = FindHeightOfLines(part) < MuchLower * formerHeight && MaySavePage(transaction, part);
    // A lone last line is a reason to go on only when the edit has brought it about, not when it
    // was there before.
    if (!mayRefill && (wasAlone || !HasLoneLastLine(part)))
        return;
    KeepPageTexts(transaction, part, [&] {
        part.Paginate(false);
        // The renewal has to be built from the fresh pages and before the refill below moves bars
        // to other lines.
        LayoutRenewal renewal(part);
        if (mayRefill) {
            RefillAllLines(transaction, part);
            part.Paginate(false);
            renewal.PutSignsBesideNotes(transaction);
            for (const auto& bar : part.GetSystemManager().GetSystems())
                SpaceNaturally(transaction, *bar, true);
        }
        // This paginates once more and judges the lines as they are now, after a possible refill,
        // not as they were before the edit.
        if (HasFilledLines(transaction, part))
            renewal.RunForOtherLines(transaction);
        SaveLastPage(transaction, part);
    });
}

void EditWholeLines(CEditTransaction& transaction, CPart& part, const std::function<void()>& edit)
{
    // The verses are handled around the whole edit: this object is made before anything changes,
    // and PutBack comes last, when lines and pages have settled.
    const VersesBelowSongs verses(transaction, part);
    EditLinesWithoutVerses(transaction, part, edit);
    verses.PutBack(transaction);
}

// Has to be built before the edit, since the members note the state that Run compares with. They
// are set up in the order of their declaration in the class, not in that of this list. This
// matters because HasFilledLines paginates, while the lone line and the page count are read from
// the pages.
PageRefill::PageRefill(CEditTransaction& transaction, CPart& part)
    : transaction(transaction), part(part), areOurs(HasFilledLines(transaction, part)),
      hadLoneLine(HasLoneLastLine(part)), lines(part), breaks(part), barCount(part.GetSystemManager().GetSystemCount()),
      pageCount(part.GetPages().size()), renewal(part)
{}

void PageRefill::TakeTextsOut(int percent)
{
    // This replaces texts that were taken out before. Run calls it only when none are out, so a
    // caller may do it earlier with a percentage of its own.
    texts.emplace(transaction, part);
    if (percent != 100)
        texts->ScaleLetters(transaction, part, percent);
}

void PageRefill::GiveHeadTo(CMeasure& measure, TitlesOfLaterPieces& titles)
{
    if (texts)
        texts->GiveHeadTo(transaction, measure, titles);
}

void PageRefill::PutTextsBack()
{
    // With no texts taken out there is nothing to do, so each path can end with this call without
    // asking.
    if (texts)
        texts->PutBack(transaction, part);
}

void PageRefill::DropScannedPages(const std::vector<int>& pages)
{
    DocumentPageSetup setup = part.pageSetup;
    // Each removal moves the later pages up, so the next index counts in the shortened list. Of
    // pages 0 to 4, {3, 1} removes just these two, whereas {1, 3} removes 1 and 4. Indices outside
    // the list are passed over, and one page setup stays in any case.
    for (const int page : pages) {
        renewal.DropPage(page);
        if (static_cast<size_t>(page) < setup.pages.size() && setup.pages.size() > 1)
            setup.pages.erase(setup.pages.begin() + page);
    }
    // The list was changed in a copy. The part gets it through an operation of the transaction, so
    // that it belongs to the same edit.
    if (!pages.empty())
        transaction.Run<COpPartPageTemplates>(part, setup);
}

// To be called after the edit. It returns whether some passage had to be laid out anew; when the
// lines are not the program's own, this is whether some of them were refilled.
bool PageRefill::Run(const std::vector<CSystem*>& edited, const CSystem* tooWide)
{
    if (!lines.HaveSameBars())
        lines.KeepSettings(transaction);
    // The count was taken when the object was built. With fewer bars now, pages may have run
    // empty, and the breaks behind them would hold these open. Pages of a scan are left alone.
    const bool losesBars = part.GetSystemManager().GetSystemCount() < barCount && !part.pageSetup.FollowsScan();
    if (losesBars)
        breaks.DropBehindEmptyPages(transaction);
    if (!areOurs)
        return RunWithinLines(edited);
    part.Paginate(false);
    if (lines.HaveSameBars())
        renewal.ShareRoomInLines(transaction);
    const auto changed = lines.FindChanged(transaction, edited, tooWide);
    // The texts leave the page only when a line really changes, and only if the caller hasn't
    // taken them out already.
    if (!changed.empty() && !texts) {
        renewal.PutTitlesBack(transaction); // The title of another piece may have come to the first page.
        TakeTextsOut();
    }
    // A passage that shares out its lines may end them at other bars. PlaceAnew then renews the
    // layout for other lines instead of for the same ones.
    const bool mayBreakAnew = std::any_of(changed.begin(), changed.end(), [](const FormerLines::Passage& passage) {
        return passage.widths == FormerLines::Passage::ShareLines;
    });
    std::vector<CSystem*> respaced = lines.Refill(transaction, changed);
    // When bars were added or removed, lines outside the changed passages may need new widths,
    // too. Their bars join the list, or PlaceAnew wouldn't space their notes.
    if (!lines.HaveSameBars()) {
        part.Paginate(false);
        const std::vector<CSystem*> others = lines.KeepProportions(transaction);
        respaced.insert(respaced.end(), others.begin(), others.end());
    }
    // With an empty list this only puts the texts back.
    PlaceAnew(respaced, mayBreakAnew);
    if (losesBars || part.GetPages().size() > pageCount)
        breaks.DropBehindEmptyPages(transaction); // Some lines have gone into others, or to another page.
    renewal.PutTitlesBack(transaction);
    return !changed.empty();
}

void PageRefill::SpaceCrowdedWords() { SpaceCrowded(&HasCrowdedWords); }

void PageRefill::SpaceCrowdedChordSymbols() { SpaceCrowded(&HasCrowdedChordSymbols); }

// Works in two passes. Crowded bars are first handed to Run as if they had been edited, so that
// they and their lines can get more room. Then the bars are searched again, because Run may have
// relieved some of them and crowded others.
void PageRefill::SpaceCrowded(bool (*isCrowded)(const CSystem&))
{
    lines.ForgetFullness();
    if (const std::vector<CSystem*> crowded = FindBars(part, isCrowded); !crowded.empty())
        Run(crowded);
    for (CSystem* bar : FindBars(part, isCrowded)) // It is wide enough for them, but not for their distances.
        SpaceNaturally(transaction, *bar, true);
}

// For lines that the program hasn't filled itself: bars stay in their lines, and lines on their
// pages, as far as they have room. Widths come first, then pagination, then the spacing of notes,
// since each step needs the result of the one before. It returns whether any line had to be
// filled.
bool PageRefill::RunWithinLines(const std::vector<CSystem*>& edited)
{
    std::vector<CSystem*> refilled = lines.KeepWithinLines(transaction, edited);
    const bool haveSameBars = lines.HaveSameBars();
    if (!haveSameBars) {
        lines.KeepDistances(transaction);
        lines.LeaveEndsOfPages(transaction);
    }
    lines.KeepBarsOnPages(transaction);
    lines.KeepProportions(transaction);
    PaginateWithSigns(); // The bars that a line has kept may have grown, too.
    if (!haveSameBars &&
        !part.pageSetup.FollowsScan()) { // One of them may have become the first line, which is shorter.
        // The former lines are passed along so that a line which was just as crowded before the
        // edit stays as it is.
        const std::vector<CSystem*> crowded = FillCrowdedLines(transaction, part, &lines);
        refilled.insert(refilled.end(), crowded.begin(), crowded.end());
    }
    if (!refilled.empty()) {
        for (CSystem* bar : refilled)
            SpaceNaturally(transaction, *bar, true);
        renewal.RunNearby(transaction);
        if (!haveSameBars || !lines.BreakAsBefore()) // That may have sent more lines to other pages.
            lines.LeaveEndsOfPages(transaction);
    }
    renewal.PutTitlesBack(transaction);
    if (!haveSameBars) { // The room of a title may have sent more lines to other pages.
        lines.LeaveEndsOfPages(transaction);
        KeepStavesApart(transaction, part); // Some lines stand below other ones now.
    }
    // Done a second time because the spacing, the titles and the ends of pages may have moved
    // lines since the first.
    lines.KeepBarsOnPages(transaction);
    PutTextsBack();
    return !refilled.empty();
}

// For a change that touches all lines at once. Lines that are not the program's own are kept if
// they still hold their music, and otherwise refilled like its own ones.
void PageRefill::RunOnAllLines(bool areSmaller)
{
    constexpr double MostFullness = 1; // Their notes stand as near as they may.
    // An empty list makes PlaceAnew do nothing but return the texts, so on a scan neither lines
    // nor pages change.
    if (part.pageSetup.FollowsScan())
        return PlaceAnew({}, false);
    if (!areOurs) {
        lines.KeepBreaks(transaction);
        PaginateWithSigns();
        // The fullness is judged only after the old breaks were set and the pages made for them.
        // Up to 1 the old lines stay; above it the code goes on to the refill below.
        if (JudgeLines(transaction, part).fullness <= MostFullness) {
            SpaceTighterBars(transaction, part, lines);
            renewal.RunForChosenLines(transaction);
            KeepSignsClear(transaction, part, false);
            return FinishPages(std::move(texts));
        }
    }
    // If everything has become smaller, no passage may get more lines than it had.
    RefillAllLines(transaction, part, areSmaller);
    part.Paginate(false);
    // PlaceAnew ends by returning the texts it finds. They are withheld here, so that FinishPages
    // can fill the last pages first and put them back afterwards.
    std::optional<PageTexts> head = std::exchange(texts, std::nullopt);
    PlaceAnew(ListBars(), true);
    FinishPages(std::move(head));
}

/// No line or two should be alone on a last page for want of a little room.
void PageRefill::FinishPages(std::optional<PageTexts> head)
{
    if (!part.pageSetup.FollowsScan())
        FillEmptyPages(transaction, part);
    // Each forced break ends a passage with a last page of its own, which is treated like the last
    // of the part. The first bar is left out because no bar stands before it.
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (bar->HasForcedBreak() && !bar->IsFirstInPart())
            SaveLastPageBefore(transaction, part, *bar->GetPrevSystem());
    }
    SaveLastPage(transaction, part);
    texts = std::move(head);
    PutTextsBack();
    // Its letters may need more room above the first line than before.
    KeepPageTexts(transaction, part, [&] { SaveLastPage(transaction, part); });
}

void PageRefill::SetBarsPerLine(int firstBar, int lastBar, int barsPerLine)
{
    part.SetBarsPerLine(transaction, firstBar, lastBar, barsPerLine);
    // The number is raised to at least 1, since a line without bars would keep the search from
    // moving on.
    const std::vector<std::vector<CSystem*>> fitting = FindLinesThatFit(firstBar, lastBar, std::max(barsPerLine, 1));
    // If each of the fitting lines already begins where a line opens, the bars have come out as
    // wished. Otherwise all lines of the range get equal widths.
    if (!std::all_of(fitting.begin(), fitting.end(), [](const auto& line) { return line.front()->OpensLine(); })) {
        for (const std::vector<CSystem*>& line : fitting) {
            const CSystem& first = *line.front();
            // The width between the margins, less the indents of the first bar, is shared equally:
            // 6000 for 4 bars makes 1500 each, so that exactly these bars fill the line.
            const int32_t width = part.pageSetup.GetPageFormat(0).GetContentWidth() -
                                  first.GetParam(CSystem::LeftIndent) - first.GetParam(CSystem::RightIndent);
            for (CSystem* bar : line)
                bar->ResizeWithUndo(transaction, width / static_cast<int32_t>(line.size()));
        }
    }
    // Lines that are not the program's own are spaced only where they have become tighter or their
    // words crowd. In the other case below, all bars of the part are spaced.
    if (!areOurs) {
        PaginateWithSigns();
        const bool areSpaced = SpaceTighterBars(transaction, part, lines);
        const std::vector<CSystem*> crowded = FindBarsWithCrowdedWords(part);
        for (CSystem* bar : crowded)
            SpaceNaturally(transaction, *bar, true);
        if (areSpaced || !crowded.empty())
            renewal.RunNearby(transaction);
    }
    else {
        PaginateWithSigns();
        FillCrowdedLines(transaction, part);
        for (CSystem* bar : ListBars())
            SpaceNaturally(transaction, *bar, true);
        renewal.RunForChosenLines(transaction);
    }
    KeepStavesApart(transaction, part);
    if (areOurs && !part.pageSetup.FollowsScan())
        FillEmptyPages(transaction, part);
    SaveLastPage(transaction, part);
}

/// Returns the lines of that range, each with as many bars as it holds when their notes stand as near as they may.
std::vector<std::vector<CSystem*>> PageRefill::FindLinesThatFit(int firstBar, int lastBar, int barsPerLine) const
{
    const CSystemManager& manager = part.GetSystemManager();
    std::vector<std::vector<CSystem*>> lines;
    // Begins with the line that holds the first bar, not with that bar: if bar 5 stands in a line
    // opened by bar 4, the search starts at 4.
    for (int first = part.FindSystemLineOfBar(*manager.GetSystem(firstBar))->FirstBar().GetIndex(); first <= lastBar;) {
        std::vector<CSystem*>& line = lines.emplace_back();
        for (int bar = first; bar <= std::min(lastBar, first + barsPerLine - 1); ++bar) {
            // A bar that must open a line ends this one early, but not when it is the first here,
            // or the line would stay empty.
            if (bar > first && AlwaysBeginsLine(*manager.GetSystem(bar)))
                break;
            line.push_back(manager.GetSystem(bar));
        }
        // Bars that don't fit are cut off and open the next line: of bars 4 to 7, if only three
        // fit, the line keeps 4 to 6 and the next begins with 7. The loop needs at least one bar
        // to be counted each time to come to its end.
        line.resize(CountBarsThatFit(transaction, line, part.pageSetup.GetPageFormat(0)));
        first += static_cast<int>(line.size());
    }
    return lines;
}

std::vector<CSystem*> PageRefill::ListBars() const
{
    std::vector<CSystem*> bars;
    for (const auto& bar : part.GetSystemManager().GetSystems())
        bars.push_back(bar.get());
    return bars;
}

// The last steps after widths have changed. Notes are spaced before the renewal, which has to see
// where they end up, and the texts return at the very end. With no refilled bars only the texts
// are handled.
void PageRefill::PlaceAnew(const std::vector<CSystem*>& refilled, bool mayBreakAnew)
{
    if (!refilled.empty()) {
        PaginateWithSigns();
        for (CSystem* bar : refilled)
            SpaceNaturally(transaction, *bar, true);
        if (!mayBreakAnew)
            renewal.Run(transaction);
        // Even if all lines were to stay, a further page or a new lone last line means that lines
        // have changed pages, so the layout is renewed for these as well.
        if (mayBreakAnew || part.GetPages().size() > pageCount || (!hadLoneLine && HasLoneLastLine(part)))
            renewal.RunForOtherLines(transaction);
        if (mayBreakAnew)
            KeepSignsClear(transaction, part, false);
        if (!part.pageSetup.FollowsScan())
            FillEmptyPages(transaction, part);
    }
    PutTextsBack();
}

void PageRefill::AvoidLoneLine()
{
    // A lone line from before the edit is left alone, as are scans and the long view.
    if (hadLoneLine || part.pageSetup.FollowsScan() || part.GetScore()->GetViewMode() == CScore::LongView)
        return;
    // The edit may have left the pages out of date, so they are laid out before the last one is
    // looked at.
    part.Relayout();
    if (HasLoneLastLine(part))
        KeepPageTexts(transaction, part, [&] { SaveLastPage(transaction, part); });
}

void PageRefill::PaginateWithSigns()
{
    // New widths move the notes, so the signs follow at once, before anything measures the pages.
    part.Paginate(false);
    renewal.PutSignsBesideNotes(transaction);
}

// Refills each passage between forced breaks by itself, so that no bar crosses such a break. The
// format of the first page serves for all lines.
void RefillAllLines(CEditTransaction& transaction, const CPart& part, bool addsNoLines)
{
    std::vector<CSystem*> passage; // up to a forced break
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        passage.push_back(bar.get());
        // A passage goes on until the next bar has a forced break or there is none, so the last
        // one is refilled as well.
        if (const CSystem* next = bar->GetNextSystem(); next != nullptr && !next->HasForcedBreak())
            continue;
        const auto lineCount = static_cast<size_t>(
            std::count_if(passage.begin(), passage.end(), [](const CSystem* each) { return each->OpensLine(); }));
        // The last argument limits the number of lines. A passage of 12 bars on 3 lines gets at
        // most 3 if none may be added, else up to 12, one for each bar, which is no real limit. At
        // least one line is granted even if no bar is marked as opening one.
        RefillLines(transaction, passage, part.pageSetup.GetPageFormat(0),
                    addsNoLines ? std::max<size_t>(lineCount, 1) : passage.size());
        passage.clear();
    }
}

void SpaceCrowdedLines(CEditTransaction& transaction, CPart& part)
{
    const std::vector<CSystem*> crowded = FillCrowdedLines(transaction, part);
    for (CSystem* bar : crowded)
        SpaceNaturally(transaction, *bar, true);
}

bool SpaceTighterBars(CEditTransaction& transaction, CPart& part, const FormerLines& lines)
{
    std::vector<CSystem*> spaced = FillCrowdedLines(transaction, part);
    const std::vector<CSystem*> tighter = lines.FindTighterBars();
    // Only bars that aren't in the list yet are added, so that none is spaced twice.
    std::copy_if(tighter.begin(), tighter.end(), std::back_inserter(spaced),
                 [&](CSystem* bar) { return std::find(spaced.begin(), spaced.end(), bar) == spaced.end(); });
    for (CSystem* bar : spaced)
        SpaceNaturally(transaction, *bar, true);
    return !spaced.empty();
}

/// All bars around this one up to the next forced breaks, and within its piece.
static std::vector<CSystem*> ListBarsBetweenBreaks(CSystem& bar)
{
    CSystem* first = &bar;
    // Walks back to the bar that has to open a line, or to the first one, and then forward to just
    // before the next such bar. With breaks at bars 4 and 9, bar 6 gives bars 4 to 8.
    while (first->GetPrevSystem() != nullptr && !AlwaysBeginsLine(*first))
        first = first->GetPrevSystem();
    std::vector<CSystem*> bars = {first};
    for (CSystem* next = first->GetNextSystem(); next != nullptr && !AlwaysBeginsLine(*next);
         next = next->GetNextSystem())
        bars.push_back(next);
    return bars;
}

/// What a new break has cut off would be a line of its own, however short.
static void RefillAroundBreak(CEditTransaction& transaction, CPart& part, CSystem& bar, const LayoutRenewal& renewal)
{
    std::vector<CSystem*> refilled;
    // Both sides of the barline are refilled. If the break was taken away, both bars lie in the
    // same passage, so the second is found in the list and skipped.
    for (CSystem* side : {&bar, bar.GetNextSystem()}) {
        if (side == nullptr || std::find(refilled.begin(), refilled.end(), side) != refilled.end())
            continue;
        const std::vector<CSystem*> bars = ListBarsBetweenBreaks(*side);
        RefillLines(transaction, bars, part.pageSetup.GetPageFormat(0), bars.size());
        refilled.insert(refilled.end(), bars.begin(), bars.end());
    }
    part.Paginate(false);
    renewal.PutSignsBesideNotes(transaction);
    for (CSystem* each : refilled)
        SpaceNaturally(transaction, *each, true);
}

/// A bar that a new break has left alone in its line goes to those before it when they have room for it.
static void TakeIntoLineBefore(CEditTransaction& transaction, CPart& part, CSystem* bar)
{
    // Only a bar that stands alone in its line is moved, and not one with a forced break or
    // without a bar before it.
    if (part.pageSetup.FollowsScan() || bar == nullptr || bar->GetPrevSystem() == nullptr || bar->HasForcedBreak() ||
        part.FindSystemLineOfBar(*bar)->GetBars().size() > 1)
        return;
    const SystemLine& before = *part.FindSystemLineOfBar(*bar->GetPrevSystem());
    std::vector<CSystem*> bars = before.GetBars();
    bars.push_back(bar);
    // All or nothing: if the longer line can't hold each of its bars, nothing has changed yet and
    // the lone bar stays where it is.
    if (CountBarsThatFit(transaction, bars, before.GetPage().GetFormat()) < bars.size())
        return;
    FillLine(transaction, bars, before.GetPage().GetFormat());
    part.Paginate(false);
    for (CSystem* each : bars)
        SpaceNaturally(transaction, *each, true);
}

/// Returns the bars of both lines at a barline that ends a page, if they have room in one.
static std::vector<CSystem*> FindLineWithoutBreak(CEditTransaction& transaction, CPart& part,
                                                  const CBarlineChunk& barline)
{
    // This looks at the break that the barline has at present, so it has to be asked before the
    // break is changed. Without a page break, or on a scan, the answer is an empty list.
    if (barline.GetLayoutBreak() != CBarlineChunk::BreakPage || part.pageSetup.FollowsScan() ||
        barline.GetPrecedingBar() == nullptr || barline.GetFollowingBar() == nullptr)
        return {};
    part.Paginate(false);
    const SystemLine& before = *part.FindSystemLineOfBar(*barline.GetPrecedingBar());
    std::vector<CSystem*> bars = before.GetBars();
    const std::vector<CSystem*> behind = part.FindSystemLineOfBar(*barline.GetFollowingBar())->GetBars();
    bars.insert(bars.end(), behind.begin(), behind.end());
    // The bars are returned only if all of them fit, as part of the second line left over would be
    // a short line again.
    return CountBarsThatFit(transaction, bars, before.GetPage().GetFormat()) == bars.size() ? bars
                                                                                            : std::vector<CSystem*>();
}

/// Between two pieces of a book a line ends anyway: with a page break there, only the pages change.
static bool AlwaysEndedLine(const CBarlineChunk& barline, uint32_t layoutBreak)
{
    // The barline must have a bar behind it; the caller tests this first.
    return layoutBreak == CBarlineChunk::BreakPage && BeginsTitledPiece(*barline.GetFollowingBar());
}

void SetLayoutBreakWithUndo(CEditTransaction& transaction, CPart& part, CBarlineChunk& barline, uint32_t layoutBreak)
{
    if (barline.GetLayoutBreak() == layoutBreak)
        return;
    const CSystem* following = barline.GetFollowingBar();
    // Forbidding a break where no line ends changes no line, so the parameter alone is set. This
    // can be told only while the pages are up to date, or else it isn't known whether the bar
    // opens a line.
    if (layoutBreak == CBarlineChunk::NeverBreak && following != nullptr && !part.NeedsPagination() &&
        !following->OpensLine()) { // No bar has to move.
        barline.SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam, layoutBreak);
        return;
    }
    const VersesBelowSongs verses(transaction, part);
    KeepPageTexts(transaction, part, [&] {
        // All three read the state before the break changes: whether the lines are the program's
        // own, what the renewal needs, and the former widths. HasFilledLines paginates first,
        // except in the long view, where it isn't asked.
        const bool mayRefill = part.GetScore()->GetViewMode() != CScore::LongView && HasFilledLines(transaction, part);
        LayoutRenewal renewal(part);
        const FormerLines lines(part);
        if (CSystem* next = barline.GetFollowingBar(); next != nullptr && !next->OpensLine())
            next->SetParamWithUndo(transaction, CSystem::RightIndent, 0); // Only the line behind it may be short.
        // Has to come before the new value is set, since it looks for the page break that is about
        // to go.
        const std::vector<CSystem*> joined = FindLineWithoutBreak(transaction, part, barline);
        barline.SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam, layoutBreak);
        if (barline.GetFollowingBar() != nullptr && AlwaysEndedLine(barline, layoutBreak)) {
            part.Paginate(false);
            renewal.PutSignsBesideNotes(transaction);
            return ShareGapsOfPages(transaction, part);
        }
        // Lines that the program hasn't filled keep their bars. At most the two lines at the
        // barline become one, and a bar left alone may join the line before.
        if (!mayRefill || barline.GetPrecedingBar() == nullptr) {
            // With nothing to join, the bars regain their former proportions, for which the pages
            // have to be made with the new break.
            if (joined.empty()) {
                part.Paginate(false);
                lines.KeepProportions(transaction);
            }
            else { // Each of the two had the width of a line, however few bars it was.
                FillLine(transaction, joined, part.pageSetup.GetPageFormat(0));
            }
            part.Paginate(false);
            renewal.PutSignsBesideNotes(transaction);
            for (CSystem* bar : joined)
                SpaceNaturally(transaction, *bar, true);
            TakeIntoLineBefore(transaction, part, barline.GetPrecedingBar());
            return ShareGapsOfPages(transaction, part); // The line that opens a page now would keep the gap above it.
        }
        // The program's own lines may flow freely, so the passages on both sides are filled again
        // before other lines and pages follow.
        RefillAroundBreak(transaction, part, *barline.GetPrecedingBar(), renewal);
        renewal.RunForOtherLines(transaction);
        KeepSignsClear(transaction, part, false);
        // With a forced break behind the barline, the passage before it has a last page of its
        // own, which is seen to separately from that of the part.
        if (barline.GetFollowingBar() != nullptr && barline.GetFollowingBar()->HasForcedBreak())
            SaveLastPageBefore(transaction, part, *barline.GetPrecedingBar());
        SaveLastPage(transaction, part);
    });
    verses.PutBack(transaction);
}

/// Where the program has not chosen the lines.
static void SpaceWithinLine(CEditTransaction& transaction, CSystem& bar, bool mayBreakLine)
{
    CPart& part = bar.GetPart();
    // Lines and signs are noted before the bar is spaced, as both are needed to bring back the
    // former state around it. The signs return only after KeepWithinLines has settled the widths.
    const FormerLines lines(part);
    SignsBesideNotes signs(part);
    RespaceForNewNotes(transaction, bar, mayBreakLine);
    const std::vector<CSystem*> refilled = lines.KeepWithinLines(transaction);
    part.Paginate(false);
    signs.PutBack(transaction, part);
    for (CSystem* each : refilled)
        SpaceNaturally(transaction, *each, true);
}

static bool HasAccidental(const CVerticalEventChunk& event)
{
    const std::vector<CNoteBaseChunk*> notes = event.CollectNotes();
    return std::any_of(notes.begin(), notes.end(), [](const CNoteBaseChunk* note) {
        // The collected chunks are of a base type and may be something other than notes, so the
        // tag is tested before the cast.
        return note->tag == tags::Note &&
               static_cast<const CNoteChunk*>(note)->GetAccidental() != CNoteChunk::NoAccidental;
    });
}

/// Whether one of these stands nearer to the note before it than the program would ever put it. Its accidental lies on
/// that note then.
static bool HasCoveredNote(const CSystem& bar, bool (*counts)(const CVerticalEventChunk&))
{
    for (const auto& measure : bar.GetMeasures()) {
        const CVerticalEventChunk* before = nullptr;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            // The least distance is measured in heads and scaled by their width: 1.5 with a head
            // of 100 makes 150, so an event only 120 behind the one before it is covered. The
            // first event of a measure has none before it and is never tested.
            if (before != nullptr && counts(*event) &&
                measure->XOfPosition(event->GetPosition()) - measure->XOfPosition(before->GetPosition()) <
                    EventOutline(*before, true).FindDistanceTo(EventOutline(*event, true)) * BarNeeds::HeadOf(*measure))
                return true;
            // Moves on even past events that don't count, so that each is compared with its direct
            // neighbour.
            before = event;
        }
    }
    return false;
}

// Both bar indices are included. It returns whether any bar was spaced, so the caller knows that
// notes have moved.
bool SpaceCoveredNotes(CEditTransaction& transaction, CPart& part, int firstBar, int lastBar)
{
    bool haveMoved = false;
    part.Paginate(false);
    for (int index = firstBar; index <= lastBar; ++index) {
        CSystem& bar = *part.GetSystemManager().GetSystem(index);
        if (!HasCoveredNote(bar, [](const CVerticalEventChunk&) { return true; }))
            continue;
        SpaceNaturally(transaction, bar, true);
        haveMoved = true;
    }
    return haveMoved;
}

/// Whether the heads can stand side by side. Print is often tighter than the program would be.
static bool HasRoomOnScan(const CSystem& bar)
{
    constexpr double RoomOfHead = 1.3; // staff spaces
    std::set<int32_t> times;
    for (const auto& measure : bar.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            times.insert(event->GetTime() / TimedVoice::Tolerance);
    }
    const CMeasure& measure = *bar.GetMeasure(0);
    // With 8 different times and a line spacing of 100, the heads need 8 * 1.3 * 100 = 1040, which
    // the content of the first measure has to offer.
    return static_cast<double>(times.size()) * RoomOfHead * measure.GetParam(CMeasure::LineSpacing) <=
           measure.GetContentWidth();
}

/// The score stands beside its scan, so the bars of a line stay in it, and where they were as far as their notes allow.
static void SpaceOnScan(CEditTransaction& transaction, CSystem& bar, const SystemLine& line)
{
    const std::vector<CSystem*> bars = line.GetBars();
    const int64_t room = std::max<int64_t>(line.GetNominalWidth(), line.GetBarAreaWidth());
    Respace(transaction, bar, false);
    // Counts how far the bars exceed the line after the edited one was spaced. With a room of 6000
    // and bars of 6300 in all the excess is 300, so an edited bar of 1800 shrinks to 1500. The
    // others keep their widths, and the edited one never falls below 1.
    int64_t excess = -room;
    for (const CSystem* each : bars)
        excess += each->GetNominalWidth();
    if (excess > 0) // It has grown for its words.
        bar.ResizeWithUndo(transaction, static_cast<int32_t>(std::max<int64_t>(bar.GetNominalWidth() - excess, 1)));
}

/// The line is null when the part has none at present.
static void SpaceEditedBarOf(CEditTransaction& transaction, CSystem& bar, const SystemLine* line, bool mayBreakLine)
{
    // Tries the mildest remedy first: room within the scanned line, then the bar alone, then its
    // whole line, and then the lines around it. Each further step is taken only if the one before
    // doesn't suffice.
    CPart& part = bar.GetPart();
    if (line != nullptr && part.pageSetup.FollowsScan() && HasRoomOnScan(bar)) {
        SpaceOnScan(transaction, bar, *line);
        if (HasCoveredNote(bar, &HasAccidental)) // Its notes stay where they are when they have less room than usual.
            SpaceNaturally(transaction, bar, true);
        // If an accidental still lies on a note after the second spacing, the bar is too narrow
        // for it, and the code goes on to the ways below that may change widths.
        if (!HasCoveredNote(bar, &HasAccidental))
            return;
    }
    // With no line to look at, or with room to spare, the other bars aren't touched.
    if (line == nullptr || HasRoomForNextNote(bar))
        return RespaceForNewNotes(transaction, bar, mayBreakLine);
    if (part.pageSetup.FollowsScan())
        return SpaceWithinLine(transaction, bar, mayBreakLine);
    const std::vector<CSystem*> bars = line->GetBars();
    // Noted before RefillLineOf changes the widths, so that the signs can follow the notes.
    SignsBesideNotes signs(part);
    const LineOfEditedBar result = RefillLineOf(transaction, bar, bars, line->GetPage().GetFormat());
    if (result == LineOfEditedBar::IsFilled) {
        for (CSystem* each : bars)
            each->ScaleWidth(1);
        signs.PutBack(transaction, part);
        for (CSystem* each : bars)
            SpaceNaturally(transaction, *each, true);
        return;
    }
    if (result == LineOfEditedBar::IsTooShort) {
        // The line can't hold its bars any more, so the bar is handed over as too wide and may
        // push others into further lines. If Run finds nothing to change, the line is treated
        // below like one that the program hasn't chosen.
        PageRefill pages(transaction, part);
        if (pages.Run({}, &bar))
            return;
    }
    SpaceWithinLine(transaction, bar, mayBreakLine);
}

/// Returns whether a title may hang on this bar or one of the next, and would move with their notes.
static bool MayHoldTitle(const CSystem& bar)
{
    constexpr int BarsOfLine = 12;
    constexpr int32_t LowestTitle = HeightAt(14);
    const CSystem* each = &bar;
    // Looks at this bar and up to 11 behind it, about as many as a line may hold. Only texts at
    // height 14 or above count, so that lower ones don't cause needless pagination.
    for (int i = 0; i < BarsOfLine && each != nullptr; ++i, each = each->GetNextSystem()) {
        for (const auto& measure : each->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::Text && chunk->GetPitch() >= LowestTitle)
                    return true;
            }
        }
    }
    return false;
}

/// Without the pages that its titles belong to.
static void SpaceEditedBarInLongView(CEditTransaction& transaction, CSystem& bar, bool mayBreakLine)
{
    if (!MayHoldTitle(bar))
        return SpaceEditedBarOf(transaction, bar, nullptr, mayBreakLine);
    CPart& part = bar.GetPart();
    // The places of titles are noted and put back while the part has pages, but the bar is spaced
    // in the long view. So the part is paginated twice, and laid out for its view again after each
    // time.
    part.Paginate(false);
    const PlacesOfTitles titles(part);
    part.Relayout();
    SpaceEditedBarOf(transaction, bar, nullptr, mayBreakLine);
    part.Paginate(false);
    titles.PutBack(transaction, part);
    part.Relayout();
}

static void SpaceInItsView(CEditTransaction& transaction, CSystem& bar, bool mayBreakLine)
{
    CPart& part = bar.GetPart();
    if (part.GetScore()->GetViewMode() == CScore::LongView)
        return SpaceEditedBarInLongView(transaction, bar, mayBreakLine);
    // Outdated pages can't tell the line of a bar, so none is passed on then, and the bar is
    // spaced by itself.
    const SystemLine* line = part.NeedsPagination() ? nullptr : part.FindSystemLineOfBar(bar);
    const bool mayHoldTitles =
        line != nullptr && (line->IsFirstOnPage() || line->IsLastOnPage() || BeginsMovement(line->FirstBar()));
    // A line that breaks in the middle of its page sends the last one away, on which a copyright hangs.
    const bool hasFoot = line != nullptr && !FindFoot(line->GetPage()).empty();
    // The places are noted only if the line stands at an edge of its page or opens a movement, or
    // if the page has a foot. In other cases the list stays empty, which ends the function early
    // below.
    const PlacesOfTitles titles = mayHoldTitles || hasFoot ? PlacesOfTitles(part) : PlacesOfTitles();
    const std::vector<size_t> linesOfPages = CountLinesOfPages(part);
    SpaceEditedBarOf(transaction, bar, line, mayBreakLine);
    if (titles.IsEmpty())
        return;
    part.Paginate(false);
    // If only the foot was a reason to note the places, it matters just when lines have changed
    // pages: 6 and 6 lines that are now 6 and 7 call for putting titles back, unchanged counts
    // don't.
    if (!mayHoldTitles && CountLinesOfPages(part) == linesOfPages)
        return;
    titles.PutBack(transaction, part);
}

/// New notes may stand too far to the right at first. Where both hands of a pianist share a staff, they come before
/// some of the other hand then, for which their accidentals are not meant.
void SpaceEditedBar(CEditTransaction& transaction, CSystem& bar, bool mayBreakLine)
{
    // Noted before any note moves, since a new order of the events could change which notes an
    // accidental holds for.
    const KeptPitches pitches(bar);
    SpaceInItsView(transaction, bar, mayBreakLine);
    pitches.WriteAccidentals(transaction);
}

void SpaceCoveredBars(CEditTransaction& transaction, const std::vector<CSystem*>& bars)
{
    for (CSystem* bar : bars) {
        // Each bar is tested just before its turn, because spacing an earlier one may have changed
        // it.
        if (HasCoveredNote(*bar, [](const CVerticalEventChunk&) { return true; }))
            SpaceEditedBar(transaction, *bar, false);
    }
}

void SpaceEditedWords(CEditTransaction& transaction, CSystem& bar)
{
    SpaceEditedBar(transaction, bar, false);
    CPart& part = bar.GetPart();
    // A line on a scan is held to its width, so the words may still be crowded after the first
    // attempt. Only then does a second one follow that may break the line.
    if (!part.pageSetup.FollowsScan() || part.GetScore()->GetViewMode() == CScore::LongView || !HasCrowdedWords(bar))
        return;
    part.Paginate(false);
    // The places are taken from fresh pages before the line changes, and the titles return once
    // the pages are made anew.
    const PlacesOfTitles titles(part);
    SpaceWithinLine(transaction, bar, true);
    part.Paginate(false);
    titles.PutBack(transaction, part);
}

} // namespace vx
