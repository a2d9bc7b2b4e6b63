// Choosing the size of the staves and the lines of music. New music gets all of it; edits ask for single steps.

#include "Score/Layout/FirstLayout.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/FilledPages.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/LineFiller.h"
#include "Score/Layout/NewWords.h"
#include "Score/Layout/RestPlacement.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffDistances.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

namespace vx {

namespace {

// In staff spaces
constexpr int RoomOfStaff = 11; // with the spaces around it

// Of the usual staff, for the staves of a score with four or more, and with three. A fifth less saves pages, but makes
// the staves smaller than 5 mm, and equal notes stand less evenly.
constexpr int PercentOfEnsemble = 85;
constexpr int PercentOfTrio = 93;

/// How much smaller staves may get for one more line on a page. With less, they would look small beside other music;
/// with more, songs take 3 % more pages.
constexpr double SmallestForAnotherLine = 0.86;

/// How large staves and words are on narrow paper, which is held nearer to the eye.
double FindSizeForPaper(const PageFormat& page)
{
    constexpr double UsualWidth = 6.5 * UnitsPerInch; // of the lines; those of A4 and Letter are a little wider
    constexpr double Smallest = 0.6;
    return std::clamp(std::sqrt(page.GetContentWidth() / UsualWidth), Smallest, 1.0);
}

bool HasLyrics(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    return std::any_of(measures.begin(), measures.end(), [](const auto& measure) { return measure->HasLyrics(); });
}

bool HasSpanners(const CSystem& bar)
{
    const auto& measures = bar.GetMeasures();
    return std::any_of(measures.begin(), measures.end(),
                       [](const auto& measure) { return !measure->GetPieces().empty(); });
}

/// Returns whether somebody sings: the words must be read from a music stand.
bool HasLyrics(const CPart& part)
{
    const auto& bars = part.GetSystemManager().GetSystems();
    return std::any_of(bars.begin(), bars.end(), [](const auto& bar) { return HasLyrics(*bar); });
}

/// Words are made large enough for that.
void EnlargeLyrics(CScore& score, double size)
{
    FontDescription& font = score.textStyles.styles[CETextStyleMgr::LyricStyle].font;
    font.height = std::min(font.height, -static_cast<int32_t>(std::lround(ReadableLyrics * size)));
}

/// What decides about the size of new staves, apart from their number.
struct WantedStaves
{
    bool areSung;
    int32_t largestSpace = CMeasure::DefaultLineSpacing;
    bool areEnlarged = false; ///< The user wants them larger than usual: just as large as the largest space says.
};

/// Many small staves are for reading along, few are to be played from.
double FindLeastMillimetresOfStaff(size_t staffCount) { return staffCount > 3 ? 4.6 : 5.4; }
int32_t FindSpaceInStaff(double millimetres)
{
    return static_cast<int32_t>(std::lround(millimetres * UnitsPerMillimetre / 4));
}

/// Returns the space between the lines of a file's staves.
int32_t FindSpaceOfFile(double sizeOfStaves, size_t staffCount)
{
    constexpr double MillimetresOfStaff = 7;
    constexpr double Noticeable = 0.95;
    const double millimetres = std::max(sizeOfStaves * MillimetresOfStaff, FindLeastMillimetresOfStaff(staffCount));
    const int32_t space = FindSpaceInStaff(std::min(millimetres, MillimetresOfStaff));
    return space < Noticeable * CMeasure::DefaultLineSpacing ? space : CMeasure::DefaultLineSpacing;
}

/// A system of many staves gets smaller ones, so that it fits on the page.
double FindStaffSpace(const CPart& part, const PageFormat& page, WantedStaves wanted)
{
    const auto& staves = part.GetSystemManager().GetStaves();
    const int32_t height = page.height - page.topMargin - page.bottomMargin;
    const auto shown = static_cast<int>(std::count_if(
        staves.begin(), staves.end(), [](const auto& staff) { return staff->GetFirstVisibleMeasure() != nullptr; }));
    // The staves of a song are as large as if it had one less.
    const int counted = shown - (wanted.areSung ? 1 : 0);
    const int32_t usual = CMeasure::DefaultLineSpacing *
                          (counted > 3    ? PercentOfEnsemble
                           : counted == 3 ? PercentOfTrio
                                          : 100) /
                          100;
    const int32_t largest = wanted.areEnlarged ? wanted.largestSpace : std::min(usual, wanted.largestSpace);
    const int32_t fitting = std::clamp(height / (std::max(shown, 1) * RoomOfStaff), SmallestStaffSpace, largest);
    return fitting * FindSizeForPaper(page);
}

void ChooseStaffSize(CPart& part, double factor, WantedStaves wanted)
{
    CSystemManager& manager = part.GetSystemManager();
    const double chosen = factor * FindStaffSpace(part, part.pageSetup.GetPageFormat(0), wanted);
    const int32_t space = std::max(static_cast<int32_t>(chosen), SmallestStaffSpace);
    const CSystemManager::UpdatePause pause(manager);
    for (const auto& staff : manager.GetStaves()) {
        for (CMeasure* measure : staff->GetMeasures())
            measure->SetParam(CMeasure::LineSpacing, staff->IsTablature() ? space * TablaturePercent / 100 : space);
    }
}

/// Staves that were smaller than usual on their former paper, as those of a scan or a file can be, stay so on another
/// one, and so do those that the user has enlarged. But those that the program has chosen may have shrunk to save a
/// page, and must not do so again and again.
WantedStaves FindStavesForOtherPaper(const CPart& part, const FormerPaper& former, WantedStaves wanted)
{
    constexpr double Noticeable = 0.9, Enlarged = 1.06;
    const auto& staves = part.GetSystemManager().GetStaves();
    const CStaff& staff = *staves.front();
    const double space = static_cast<double>(staff.GetMeasure(0)->GetParam(CMeasure::LineSpacing)) * 100 /
                         (staff.IsTablature() ? TablaturePercent : 100);
    const double usual = FindStaffSpace(part, former.format, wanted);
    const auto spaceOnUsualPaper = static_cast<int32_t>(std::lround(space / FindSizeForPaper(former.format)));
    if (!former.wereScanned && space > Enlarged * usual)
        return {wanted.areSung, spaceOnUsualPaper, true};
    const bool isChosen = !former.wereScanned && space >= Noticeable * usual;
    if (former.format != part.pageSetup.GetPageFormat(0) && !isChosen)
        wanted.largestSpace = std::clamp(
            spaceOnUsualPaper, FindSpaceInStaff(FindLeastMillimetresOfStaff(staves.size())), wanted.largestSpace);
    return wanted;
}

/// The sizes of words and rehearsal marks in new music. They follow the staves beside which they stand.
class WordSizes
{
public:
    /// The size of the staves, of which the usual one is 1, says beside which ones the words were given theirs.
    WordSizes(CScore& score, double sizeOfStaves) : styles(score.textStyles.styles), sizeOfStaves(sizeOfStaves)
    {
        for (const tagETextStyle& style : styles)
            usual.push_back(-style.font.height);
    }

    void FollowStaves(const CPart& part)
    {
        // In 96ths of an inch, as all sizes of fonts
        constexpr int32_t Smallest = 9, SmallestMark = 12;
        constexpr int32_t Tallest = 19; // beside a usual staff, unless the words are headings
        const double staff =
            static_cast<double>(part.GetSystemManager().GetStaff(0)->GetMeasure(0)->GetParam(CMeasure::LineSpacing)) /
            CMeasure::DefaultLineSpacing;
        for (size_t i = CETextStyleMgr::RehearsalStyle; i < usual.size(); ++i) {
            const int32_t height = usual[i];
            const bool isMark = i == CETextStyleMgr::RehearsalStyle;
            const double beside = isMark ? 1 : std::min(staff / sizeOfStaves, 1.0);
            const auto fitting = static_cast<int32_t>(
                std::lround(std::min(height * beside, std::max(height, Tallest) * std::min(staff, 1.0))));
            styles[i].font.height = -std::min(height, std::max(fitting, isMark ? SmallestMark : Smallest));
        }
    }

private:
    std::vector<tagETextStyle>& styles;
    std::vector<int32_t> usual;
    double sizeOfStaves;
};

// Lines

/// A hairpin that leads to the first note of a line ends with the line before: the rest would be a stub.
void EndHairpinsBeforeLines(CEditTransaction& transaction, const CPart& part)
{
    std::vector<CMeasureChunk*> ends;
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines()) {
            const CMeasure& measure = staffLine->FirstMeasure();
            const CVerticalEventChunk* firstNote = measure.GetNextVerticalEvent(nullptr);
            for (const auto& chunk : measure.GetChunks()) {
                const auto* end = dynamic_cast<const CLongChunkEnd*>(chunk.get());
                if (end == nullptr || !end->IsEndMarker() || end->GetData() == nullptr ||
                    end->GetData()->tag != tags::Hairpin)
                    continue;
                const CLongChunkEnd* start = end->GetData()->GetStartMarker();
                const bool comesFromBefore = start != nullptr && start->GetMeasure() != &measure;
                const bool endsAtNote =
                    firstNote != nullptr && (end->GetPosition() <= firstNote->GetPosition() ||
                                             measure.FindEventOfSign(end->GetPosition()) == firstNote);
                if (comesFromBefore && endsAtNote)
                    ends.push_back(chunk.get());
            }
        }
    }
    for (CMeasureChunk* end : ends)
        end->MoveToMeasure(transaction, *end->GetMeasure()->GetPrevSystemMeasure(), MeasureWidth - 1);
}

// Pages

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
    size_t linesAlone = 0; ///< so few that nobody wants to turn to its last page for them; the others hold more
};

std::vector<Passage> FindPassages(const CPart& part, size_t fewLines)
{
    std::vector<Passage> passages;
    Passage passage;
    int32_t tallest = 1;
    size_t mostLines = 0; // of a page
    for (const auto& page : part.GetPages()) {
        if (page->GetLines().empty())
            continue;
        for (const auto& line : page->GetLines()) {
            tallest = std::max(tallest, line->GetHeight());
            passage.barCount += line->GetColumns().size();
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
        passage.linesAlone =
            std::exchange(mostLines, 0) > 1 && page->GetLines().size() <= few ? page->GetLines().size() : 0;
        passages.push_back(std::exchange(passage, {}));
    }
    return passages;
}

/// Where the words of a bar need more than a whole line, all words get smaller. Returns how much smaller, because the
/// staves follow them.
double FitWordsToLine(CEditTransaction& transaction, CPart& part)
{
    constexpr double Smallest = 0.5;
    std::vector<CSystem*> bars;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (HasLyrics(*bar))
            bars.push_back(bar.get());
    }
    const double excess = LineFiller(transaction, bars, part.pageSetup.GetPageFormat(0)).FindExcessOfWords();
    const double factor = std::clamp(1 / excess, Smallest, 1.0);
    int32_t& height = part.GetScore()->textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    height = static_cast<int32_t>(height * factor);
    return factor;
}

/// Finds the size of the staves and the lines with which the music fills its pages.
class PageFiller
{
public:
    PageFiller(
        CEditTransaction& transaction, CPart& part, const SymbolSides& sides, int barsPerLine, double staffFactor,
        std::function<bool()> isCancelled = [] { return false; }, WordSizes* wordSizes = nullptr,
        SignsBesideNotes* formerSigns = nullptr, const std::vector<size_t>& linesOfFile = {})
        : transaction(transaction), part(part), sides(sides), wordSizes(wordSizes), formerSigns(formerSigns),
          isCancelled(std::move(isCancelled)), barsPerLine(static_cast<size_t>(std::max(barsPerLine, 0))),
          staffFactor(staffFactor)
    {
        for (const auto& bar : part.GetSystemManager().GetSystems())
            bars.push_back(bar.get());
        std::copy_if(linesOfFile.begin(), linesOfFile.end(), std::back_inserter(endsInFile),
                     [&](size_t start) { return start > 0 && start < bars.size(); });
        if (!endsInFile.empty())
            endsInFile.push_back(bars.size());
    }

    void Run(WantedStaves staves)
    {
        wanted = staves;
        if (!endsInFile.empty())
            ShrinkStavesForLinesOfFile();
        const auto pagesOfFile = 1 + std::count_if(bars.begin() + 1, bars.end(), std::mem_fn(&CSystem::HasForcedBreak));
        nameOnlyPages = endsInFile.size() == static_cast<size_t>(pagesOfFile);
        LayOut({});
        if (!endsInFile.empty() && !isCancelled())
            DropWastefulLines(static_cast<size_t>(pagesOfFile));
        if (isCancelled())
            return;
        EnlargeStavesOfOnlyPage();
        ShrinkStavesOfCrowdedLines();
        const size_t pageCount = part.GetPages().size();
        if (!wanted.areEnlarged) // Those are for eyes that need them.
            ShrinkStavesForAnotherLine();
        // Where words tear the notes apart, the room on the last page goes into more lines.
        if (isCrowded && part.GetPages().size() == pageCount) {
            TryLineCounts([](const Passage& passage) {
                return passage.lineCount + std::min(passage.spareLines, passage.lineCount / 4);
            });
        }
        // Nobody wants to turn the page for a single line: the others take its bars in, or else it gets company.
        GiveLastLinesCompany();
        SaveOnlyTurn();
        if (!wanted.areEnlarged)
            ShrinkStavesForDistances();
        FillNearlyEmptyPages();
        if (!wanted.areEnlarged)
            ShrinkStavesForNearlyEmptyPages();
    }

    /// For music that has been edited: the signs keep their places at the notes.
    void RunOnLastLines(const std::function<std::vector<size_t>()>& findPages)
    {
        isEdited = true;
        findFormerPages = findPages;
        for (const CSystem* bar : bars)
            spacedRooms.push_back(FindRoom(*bar));
        GiveLastLinesCompany();
    }

private:
    /// What the distances of its notes hang on: the width, what its signatures take of it, whether it opens a line,
    /// and the staff space.
    using RoomOfBar = std::array<int32_t, 5>;
    static RoomOfBar FindRoom(const CSystem& bar)
    {
        return {bar.GetWidth(), bar.GetContentLeft(), bar.GetContentRight(), bar.OpensLine() ? 1 : 0,
                bar.GetMeasure(0)->GetParam(CMeasure::LineSpacing)};
    }

    void GiveLastLinesCompany()
    {
        const auto isSingle = [](const Passage& passage) { return passage.linesAlone == 1; };
        JoinLastLines();
        TryLineCounts([&](const Passage& passage) { return passage.lineCount + (isSingle(passage) ? 1 : 0); });
        // Emptier lines may be lower, so that one more fits on the page before.
        TryLineCounts([&](const Passage& passage) { return passage.lineCount + (isSingle(passage) ? 2 : 0); });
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
        if (lines.size() != OpenPages + 1 || !wanted.areSung || !endsInFile.empty() || isCancelled())
            return;
        filler->SetMostFullness(MostFullness);
        TryLineCounts([&](const Passage& passage) {
            return passage.pageCount == lines.size() ? passage.lineCount - lines.back() : passage.lineCount;
        });
        filler->SetMostFullness(LineFiller::LittleCloser);
    }

    void ResizeStaves(double factor)
    {
        ChooseStaffSize(part, factor, wanted);
        if (wordSizes != nullptr)
            wordSizes->FollowStaves(part);
    }

    void LayOut(const std::vector<size_t>& lineCounts)
    {
        if (isCancelled())
            return;
        FillLines(lineCounts);
        PlaceSymbols();
    }

    void FillLines(const std::vector<size_t>& lineCounts)
    {
        const CSystemManager::UpdatePause pause(part.GetSystemManager());
        if (!filler)
            filler.emplace(transaction, bars, part.pageSetup.GetPageFormat(0));
        else if (notesHaveMoved)
            filler->Renew();
        notesHaveMoved = false;
        isCrowded = barsPerLine == 0 && filler->IsCrowded();
        if (!endsInFile.empty() && !filler->KeepLines(endsInFile))
            endsInFile.clear();
        filler->Run(barsPerLine, lineCounts);
    }

    std::vector<int32_t> GetWidths() const
    {
        std::vector<int32_t> widths;
        for (const CSystem* bar : bars)
            widths.push_back(bar->GetNominalWidth());
        return widths;
    }

    void SetWidths(const std::vector<int32_t>& widths, size_t first, size_t end)
    {
        for (size_t i = first; i < end; ++i)
            bars[i]->ResizeWithUndo(transaction, widths[i]);
    }

    void PlaceSymbols(const std::vector<size_t>& linesOfPages = {})
    {
        if (!std::exchange(stemsArePlaced, true)) // They get other lengths, and may need other room.
            filler.reset();
        notesHaveMoved = true;
        part.Paginate(false);
        if (formerSigns != nullptr) {
            formerSigns->PutBack(transaction, part);
            *formerSigns = SignsBesideNotes(part);
        }
        {
            const CSystemManager::UpdatePause pause(part.GetSystemManager());
            newWords.PutBack(transaction);
            spacedRooms.resize(bars.size());
            if (knownNotes.empty()) {
                for (const auto& staff : part.GetSystemManager().GetStaves())
                    knownNotes.emplace_back(*staff);
            }
            for (size_t i = 0; i < bars.size() && !isCancelled(); ++i) {
                const RoomOfBar room = FindRoom(*bars[i]);
                const bool isSpacedAnew = std::exchange(spacedRooms[i], room) != room;
                if (isSpacedAnew)
                    SpaceNaturally(transaction, *bars[i], isEdited || formerSigns != nullptr);
                if (isSpacedAnew || isEdited || HasSpanners(*bars[i])) { // Beams may have changed since.
                    // While the notes are in the processor's cache: a large score is far larger.
                    PlaceStems(*bars[i]);
                    KeepNotes(*bars[i], knownNotes);
                }
            }
        }
        if (isCancelled())
            return;
        if (formerSigns != nullptr) {
            formerSigns->FollowNotes(transaction, part);
            *formerSigns = SignsBesideNotes(part);
        }
        newWords.EndWithBars(transaction, part);
        PlaceHeightsAtStems(part, sides, knownNotes, findFormerPages ? findFormerPages() : linesOfPages);
        part.Paginate(false);
    }

    /// What has room on one page in staves of the usual size need not have those of its file.
    void EnlargeStavesOfOnlyPage()
    {
        if (part.GetPages().size() > 1 || wanted.largestSpace >= CMeasure::DefaultLineSpacing)
            return;
        const int32_t former = std::exchange(wanted.largestSpace, CMeasure::DefaultLineSpacing);
        ResizeStaves(staffFactor);
        LayOut({});
        if (part.GetPages().size() == 1)
            return;
        wanted.largestSpace = former;
        ResizeStaves(staffFactor);
        LayOut({});
    }

    /// The lines of a file must not cost more pages than it has itself, if ours need fewer. Where a page holds only one
    /// or two, each of them may cost one.
    void DropWastefulLines(size_t pagesOfFile)
    {
        constexpr double MostSpareLines = 1.15;
        const size_t pages = part.GetPages().size();
        const size_t lines = part.CollectLines().size();
        const size_t needed = LineFiller(transaction, bars, part.pageSetup.GetPageFormat(0)).CountNeededLines();
        const bool areFew = lines < 2 * pages;
        const bool areMany = static_cast<double>(lines) > MostSpareLines * static_cast<double>(needed) + 1;
        if (needed >= lines || (pages <= pagesOfFile && !(areFew && areMany)))
            return;
        const std::vector<size_t> kept = std::exchange(endsInFile, {});
        DropPageBreaks(transaction, part);
        filler.reset();
        LayOut({});
        if (part.GetPages().size() < pages)
            return;
        endsInFile = kept;
        filler.reset();
        LayOut({});
    }

    /// Small print has more bars in a line. Words keep their size, so that it may take several attempts.
    void ShrinkStavesForLinesOfFile()
    {
        constexpr double Smallest = 0.8; // of the usual size
        constexpr double Step = 0.97;
        const double usual = staffFactor;
        while (staffFactor >= Smallest * usual) {
            const LineFiller filler(transaction, bars, part.pageSetup.GetPageFormat(0));
            const double fullness = filler.FindFullness(endsInFile);
            if (fullness <= 1)
                return;
            staffFactor *= std::min(1 / fullness, Step);
            ResizeStaves(staffFactor);
        }
        staffFactor = usual;
        ResizeStaves(staffFactor);
    }

    /// A few crowded lines get smaller staves, so that the others need not.
    void ShrinkStavesOfCrowdedLines()
    {
        constexpr double SlightPressure = 0.97;
        constexpr int MostAttempts = 3; // The lines break anew each time.
        for (int attempt = 0; attempt < MostAttempts; ++attempt) {
            const double missing = std::min(FindTightestFit(part) / SlightPressure, 1.0);
            const bool haveBreaksGone = DropUnfitPageBreaks(transaction, part);
            if (!haveBreaksGone && missing == 1)
                break;
            if (haveBreaksGone && nameOnlyPages) {
                endsInFile.clear();
                filler.reset();
            }
            staffFactor *= missing;
            ResizeStaves(staffFactor);
            LayOut({});
        }
    }

    void ShrinkStavesForAnotherLine()
    {
        // Words keep their size. So their lines keep their bars, and the notes stand as evenly as before.
        const auto layOutAnew = [&](double factor) {
            ResizeStaves(factor);
            isCrowded ? PlaceSymbols() : LayOut({});
        };
        const std::vector<double> factors = FindFactorsForAnotherLine(part);
        if (factors.empty())
            return;
        const std::vector<int32_t> widths = GetWidths();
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
        SetWidths(widths, 0, bars.size());
        ResizeStaves(staffFactor);
        PlaceSymbols();
    }

    /// How much smaller the staves may get for that. Small ones stay.
    double FindSmallestForDistances() const
    {
        constexpr double LeastSpace = CMeasure::DefaultLineSpacing * 0.8;
        return std::clamp(LeastSpace / bars.front()->GetMeasure(0)->GetParam(CMeasure::LineSpacing), 0.92, 1.0);
    }

    bool MayLinesStandOut() const
    {
        const double smallest = FindSmallestForDistances();
        const auto& pages = part.GetPages();
        return std::all_of(pages.begin(), pages.end(),
                           [&](const auto& page) { return FindFactorForDistances(*page) >= smallest; });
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
        if (isCancelled() || factors.empty())
            return;
        std::sort(factors.begin(), factors.end());
        const double slight = *std::lower_bound(factors.begin(), std::prev(factors.end()), Unnoticed);
        const double factor = std::max(std::min(slight, factors[factors.size() / 4]), FindSmallestForDistances());
        if (factor >= 1)
            return;
        const std::vector<size_t> linesBefore = CountLinesOfPages(part);
        ResizeStaves(staffFactor * factor);
        PlaceSymbols();
        if (CountLinesOfPages(part) != linesBefore) {
            ResizeStaves(staffFactor);
            PlaceSymbols();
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
        for (size_t page = 0; page + 1 < lineCounts.size() && lineCounts.size() <= FewPages && !isCancelled(); ++page) {
            if (lineCounts[page + 1] == 0)
                continue;
            const SystemLine& next = *part.GetPages()[page + 1]->GetLines().front();
            const size_t staves = next.GetStaffLines().size();
            if (next.FirstBar().HasForcedBreak() || staves > FewStaves || lineCounts[page] > fewLines(staves))
                continue;
            std::vector<size_t> wanted = lineCounts;
            ++wanted[page];
            --wanted[page + 1];
            PlaceSymbols(wanted);
            if (CountLinesOfPages(part)[page] == lineCounts[page]) {
                PlaceSymbols(lineCounts);
                continue;
            }
            lineCounts = CountLinesOfPages(part);
            if (CountLinesAlone() <= linesAloneBefore)
                best = lineCounts;
        }
        if (best != lineCounts)
            PlaceSymbols(best);
    }

    /// Returns how many passages have a single line on their last page.
    size_t CountLinesAlone() const
    {
        const std::vector<Passage> passages = FindPassages(part, 1);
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
        if (!wanted.areSung || count == 0 || pageCount > FewPages || isCancelled())
            return;
        const auto layOutAnew = [&](double factor) {
            ResizeStaves(staffFactor * factor);
            PlaceSymbols();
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

    /// Gives the passages other numbers of lines. A passage keeps them only when its last line is not alone on a page,
    /// and when it takes no more pages, or with fewer lines even fewer.
    void TryLineCounts(const std::function<size_t(const Passage&)>& findLineCount)
    {
        const std::vector<Passage> before = FindPassages(part, isEdited ? 1 : 2);
        std::vector<size_t> lineCounts;
        for (const Passage& passage : before)
            lineCounts.push_back(findLineCount(passage));
        const auto isSame = [](const Passage& passage, size_t count) { return passage.lineCount == count; };
        if (isCancelled() || barsPerLine > 0 || std::equal(before.begin(), before.end(), lineCounts.begin(), isSame))
            return;

        const std::vector<int32_t> widths = GetWidths();
        FillLines(lineCounts);
        if (GetWidths() == widths) // The music cannot be broken into so many.
            return;
        PlaceSymbols();
        const std::vector<Passage> after = FindPassages(part, isEdited ? 1 : 2);
        bool hasFailed = false;
        for (size_t i = 0, first = 0; i < before.size(); first += before[i++].barCount) {
            const size_t mostPages = before[i].pageCount - (lineCounts[i] < before[i].lineCount ? 1 : 0);
            const bool isWanted = !isEdited || lineCounts[i] != before[i].lineCount;
            if (isWanted && after[i].linesAlone != 1 && after[i].pageCount <= mostPages)
                continue;
            hasFailed = true;
            SetWidths(widths, first, first + before[i].barCount);
        }
        if (hasFailed)
            PlaceSymbols();
    }

    static constexpr size_t FewPages = 8; ///< Nobody waits for long music.
    static constexpr size_t FewStaves = 3;

    CEditTransaction& transaction;
    CPart& part;
    const SymbolSides& sides;
    WordSizes* wordSizes;          ///< null where words keep theirs
    SignsBesideNotes* formerSigns; ///< null for new music, in which no sign has its place yet
    NewWords newWords{sides};
    const std::function<bool()> isCancelled;
    const size_t barsPerLine;       ///< 0 for as many as fit
    std::vector<size_t> endsInFile; ///< of its lines, as long as they are kept
    bool nameOnlyPages = false;     ///< Those are the ends of its pages.
    std::vector<CSystem*> bars;
    double staffFactor;
    WantedStaves wanted = {};
    bool isCrowded = false; ///< because of its words
    bool isEdited = false;
    std::function<std::vector<size_t>()> findFormerPages; ///< for edited music: how many lines its pages should have
    std::optional<LineFiller> filler;
    bool stemsArePlaced = false;
    bool notesHaveMoved = false;        ///< since the filler has seen them
    std::vector<RoomOfBar> spacedRooms; ///< for which the notes of each bar have been spaced
    std::vector<StaffObstacles> knownNotes;
};

bool HasNumberAndTempo(const CSystem& bar)
{
    const auto has = [&](const auto& isWanted) {
        return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
            const auto& chunks = measure->GetChunks();
            return std::any_of(chunks.begin(), chunks.end(), isWanted);
        });
    };
    return has([](const auto& chunk) { return chunk->tag == tags::TempoMark || chunk->tag == tags::TempoSymbol; }) &&
           has([](const auto& chunk) {
               const auto* text = dynamic_cast<const CTextChunk*>(chunk.get());
               return text != nullptr && BeginsWithNumberOfMovement(text->GetTextData());
           });
}

bool HasText(const CSystem& bar, bool (*isWanted)(const CTextChunk&))
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), [&](const auto& measure) {
        return std::any_of(measure->GetChunks().begin(), measure->GetChunks().end(), [&](const auto& chunk) {
            return chunk->tag == tags::Text && isWanted(static_cast<const CTextChunk&>(*chunk));
        });
    });
}

} // namespace

std::vector<size_t> CountLinesOfPages(const CPart& part)
{
    std::vector<size_t> counts;
    for (const auto& page : part.GetPages())
        counts.push_back(page->GetLines().size());
    return counts;
}

bool IsHeadingOfPiece(const CTextChunk& text)
{
    const int32_t style = text.GetTextData().styleIndex;
    return (style == CETextStyleMgr::TitleStyle || style == CETextStyleMgr::ComposerStyle) && text.StandsInHeader();
}

bool MayBeTitle(const CTextChunk& text)
{
    const TextData& words = text.GetTextData();
    return text.StandsInHeader() && HasLetters(words) && !NamesMovement(words) && !IsTextForAll(words, false);
}

bool BeginsTitledPiece(const CSystem& bar)
{
    const CBarlineChunk& barline = *bar.GetStartBarline();
    const bool isPlain = barline.GetKind() <= CBarlineChunk::Single && barline.GetJumps().empty();
    return !isPlain && HasText(bar, MayBeTitle) && BeginsMovement(bar);
}

bool BeginsMovement(const CSystem& bar)
{
    if (bar.IsFirstInPart())
        return false;
    const CBarlineChunk& barline = *bar.GetStartBarline();
    const CBarlineChunk::Kind kind = barline.GetKind();
    const auto& jumps = barline.GetJumps();
    const bool leadsBack =
        kind == CBarlineChunk::EndRepeat || kind == CBarlineChunk::EndAndStartRepeat ||
        std::any_of(jumps.begin(), jumps.end(), [](const auto& jump) { return jump->IsInstruction(); });
    // Scanned pages have running heads, which look like titles in styles of their own.
    const bool mayBeginWithTitle = !bar.GetPart().pageSetup.FollowsScan();
    return kind == CBarlineChunk::Final || kind == CBarlineChunk::FinalStartRepeat ||
           (leadsBack && (HasText(bar, IsHeadingOfPiece) || HasNumberAndTempo(bar) ||
                          (mayBeginWithTitle && HasText(bar, MayBeTitle))));
}

bool EndsWithinMovement(const ScorePage& page)
{
    const CSystem* next = page.GetLines().empty() ? nullptr : page.GetLines().back()->LastBar().GetNextSystem();
    return next != nullptr && next->HasForcedBreak() && !BeginsMovement(*next);
}

void DropPageBreaks(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (bar->HasForcedBreak() && !BeginsMovement(*bar))
            bar->GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                     CBarlineChunk::DefaultBreak);
    }
}

void DropLinesOfFile(CEditTransaction& transaction, const CPart& part)
{
    constexpr size_t LeastShare = 3; // of the bars: many lines of a file have no more than one or two
    constexpr size_t Few = 2;
    std::vector<CBarlineChunk*> bound;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        if (bar->HasNoBreak())
            bound.push_back(bar->GetStartBarline().get());
    }
    if (bound.size() <= Few || bound.size() * LeastShare < part.GetSystemManager().GetSystems().size())
        return;
    for (CBarlineChunk* barline : bound)
        barline->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam, CBarlineChunk::DefaultBreak);
}

void DropShortLines(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page)
{
    int32_t freeAtRight = 0; // of the line before
    const auto leaveFormerLine = [&](CSystem& bar) {
        if (freeAtRight == 0 || freeAtRight + bar.GetParam(CSystem::LeftIndent) < page.GetContentWidth())
            return;
        bar.SetParamWithUndo(transaction, CSystem::LeftIndent, 0);
        bar.SetParamWithUndo(transaction, CSystem::TopOffset, 0);
    };
    for (CSystem* bar : bars) {
        leaveFormerLine(*bar);
        freeAtRight = bar->OpensLine() ? bar->GetParam(CSystem::RightIndent) : freeAtRight;
        bar->SetParamWithUndo(transaction, CSystem::RightIndent, 0);
    }
    if (CSystem* next = bars.back()->GetNextSystem())
        leaveFormerLine(*next);
}

void RefillLines(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                 size_t linesBefore, Density density)
{
    DropLinesOfFile(transaction, bars.front()->GetPart());
    DropShortLines(transaction, bars, page);
    const LayoutValues former(bars.front()->GetPart());
    LineFiller filler(transaction, bars, page, density);
    filler.FillLines(filler.BreakAnew(linesBefore));
    former.MakeUndoable(transaction);
}

double FindFullnessOfEmptiest(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page,
                              size_t linesBefore, Density density)
{
    DropLinesOfFile(transaction, bars.front()->GetPart());
    const LineFiller filler(transaction, bars, page, density);
    return filler.FindLeastFullness(filler.BreakAnew(linesBefore));
}

void RefillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, int64_t width)
{
    PageFormat page;
    page.width =
        static_cast<int32_t>(width) + bars.front()->GetParam(CSystem::LeftIndent) + page.leftMargin + page.rightMargin;
    DropLinesOfFile(transaction, bars.front()->GetPart());
    const LayoutValues former(bars.front()->GetPart());
    LineFiller filler(transaction, bars, page);
    const bool isOneLine = filler.FindFullness({bars.size()}) <= 1;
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

void FillLine(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page)
{
    const LayoutValues former(bars.front()->GetPart());
    LineFiller(transaction, bars, WithinIndent(page, bars)).FillLines({bars.size()});
    former.MakeUndoable(transaction);
}

size_t CountBarsThatFit(CEditTransaction& transaction, const std::vector<CSystem*>& bars, const PageFormat& page)
{
    const LineFiller filler(transaction, bars, page);
    size_t count = bars.size();
    while (count > 1 && filler.FindFullness({count}) > 1)
        --count;
    return count;
}

LineOfEditedBar RefillLineOf(CEditTransaction& transaction, const CSystem& edited, const std::vector<CSystem*>& bars,
                             const PageFormat& page)
{
    DropLinesOfFile(transaction, bars.front()->GetPart());
    LineFiller filler(transaction, bars, WithinIndent(page, bars));
    if (!filler.HasFilledLineBut(edited))
        return LineOfEditedBar::IsChosen;
    const std::vector<size_t> ends = filler.BreakAnew(1);
    if (ends.size() > 1)
        return LineOfEditedBar::IsTooShort;
    filler.FillLines(ends);
    return LineOfEditedBar::IsFilled;
}

void GiveLastLinesCompany(CEditTransaction& transaction, CPart& part, const SymbolSides& sides,
                          const std::function<std::vector<size_t>()>& findPages)
{
    DropLinesOfFile(transaction, part);
    part.Paginate(false);
    SignsBesideNotes signs(part);
    PageFiller(
        transaction, part, sides, 0, 1, [] { return false; }, nullptr, &signs)
        .RunOnLastLines(findPages);
}

void FitTextsToPaper(CPart& part, const PageFormat& former)
{
    const double before = FindSizeForPaper(former);
    const double now = FindSizeForPaper(part.pageSetup.GetPageFormat(0));
    CETextStyleMgr usual;
    usual.styles[CETextStyleMgr::LyricStyle].font.height = -ReadableLyrics;
    const bool isFirst = part.GetScore()->GetParts().front().get() == &part; // The styles are those of all parts.
    for (size_t i = 0; isFirst && i < CETextStyleMgr::FirstOwnStyle; ++i) {
        const int32_t usualHeight = usual.styles[i].font.height;
        int32_t& height = part.GetScore()->textStyles.styles[i].font.height;
        const bool isUsual = height == std::lround(usualHeight * before); // What was rounded once comes back.
        height = static_cast<int32_t>(std::lround(isUsual ? usualHeight * now : height * now / before));
    }
    for (const auto& bar : part.GetSystemManager().GetSystems()) // beside the names of the staves
        bar->SetParam(CSystem::LeftIndent,
                      static_cast<int32_t>(std::lround(bar->GetParam(CSystem::LeftIndent) * now / before)));
}

LinesOnPaper JudgeLines(CEditTransaction& transaction, const CPart& part)
{
    std::vector<CSystem*> bars;
    std::vector<size_t> ends;
    double height = 0;
    for (const SystemLine* line : part.CollectLines()) {
        const std::vector<CSystem*> ofLine = line->GetBars();
        bars.insert(bars.end(), ofLine.begin(), ofLine.end());
        ends.push_back(bars.size());
        const ScorePage& page = line->GetPage();
        height = std::max(height, static_cast<double>(FindNewHeight(*line)) /
                                      std::max(page.GetContentHeight() - page.GetHeaderHeight(), 1));
    }
    if (bars.empty())
        return {part.GetPage(0)->GetContentWidth(), 0, 0, 0, false, false};
    const LineFiller filler(transaction, bars, part.pageSetup.GetPageFormat(0));
    const size_t filled = filler.CountFilled(ends);
    return {part.GetPage(0)->GetContentWidth(),
            height,
            filler.FindFullness(ends),
            static_cast<double>(filler.CountNeededLines()) / static_cast<double>(ends.size()),
            filled == ends.size(),
            2 * filled >= ends.size()};
}

static void LayOut(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, int barsPerLine,
                   const std::function<bool()>& isCancelled, std::optional<double> sizeOfStaves,
                   SignsBesideNotes* formerSigns, const std::vector<size_t>& linesOfFile = {},
                   const FormerPaper* former = nullptr)
{
    CSystemManager& manager = part.GetSystemManager();
    std::optional<WordSizes> wordSizes;
    if (sizeOfStaves)
        wordSizes.emplace(*part.GetScore(), *sizeOfStaves);
    if (former == nullptr || !former->wereScanned)
        EnlargeLyrics(*part.GetScore(), FindSizeForPaper(part.pageSetup.GetPageFormat(0)));
    WantedStaves wanted = {HasLyrics(part)};
    if (sizeOfStaves)
        wanted.largestSpace = FindSpaceOfFile(*sizeOfStaves, manager.GetStaves().size());
    if (former != nullptr)
        wanted = FindStavesForOtherPaper(part, *former, wanted);
    ChooseStaffSize(part, 1, wanted);
    {
        const CSystemManager::UpdatePause pause(manager);
        for (const auto& staff : manager.GetStaves()) {
            if (isCancelled())
                return;
            for (const CMeasure* measure : staff->GetMeasures())
                PlaceRests(*measure, sides);
            TurnBeamsAwayFromLowerVoices(transaction, *staff);
            TurnStemsOfTremolos(transaction, *staff);
        }
    }
    const double factor = wanted.areSung ? FitWordsToLine(transaction, part) : 1;
    if (factor < 1)
        ChooseStaffSize(part, factor, wanted);
    if (wordSizes)
        wordSizes->FollowStaves(part);
    PageFiller(transaction, part, sides, barsPerLine, factor, isCancelled, wordSizes ? &*wordSizes : nullptr,
               formerSigns, linesOfFile)
        .Run(wanted);
    if (isCancelled())
        return;
    EndHairpinsBeforeLines(transaction, part);
    FillPages(part, sides);
}

void LayOutNewMusic(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, int barsPerLine,
                    const std::function<bool()>& isCancelled, std::optional<double> sizeOfStaves,
                    const std::vector<size_t>& linesOfFile)
{
    LayOut(transaction, part, sides, barsPerLine, isCancelled, sizeOfStaves, nullptr, linesOfFile);
}

void LayOutOnOtherPaper(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, SignsBesideNotes signs,
                        const FormerPaper& former)
{
    DropLinesOfFile(transaction, part);
    LayOut(
        transaction, part, sides, 0, [] { return false; }, {}, &signs, {}, &former);
}

} // namespace vx
