// Undoable edits of the way a part lies on its pages.

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/LinesOnPages.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/LineDistances.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/PartOperations.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include "Score/Operations/ScoreOperations.h"
#include "Score/Score.h"

#include <algorithm>
#include <deque>
#include <optional>

namespace vx {

namespace {

bool HasOtherPaper(const DocumentPageSetup& a, const DocumentPageSetup& b)
{
    constexpr int KindsOfPages = 3; // the first one, a left and a right one
    for (int page = 0; page < KindsOfPages; ++page) {
        if (a.GetPageFormat(page) != b.GetPageFormat(page))
            return true;
    }
    return false;
}

/// Lines keep their bars on other paper, unless notes and words would have to stand much closer there. Those that the
/// program has chosen are not torn apart either. On a scanned page the heights of lines say nothing: its last staff has
/// all the room down to the margin.
bool SuitNewPaper(const LinesOnPaper& before, const LinesOnPaper& now, bool wereScanned)
{
    constexpr double TooHigh = 1.12; // Staves can move together a little.
    constexpr double FullPage = 0.8, HigherPage = 1.1;
    if (now.height > TooHigh * std::max(before.height, 1.0) ||
        (before.areOurs && !wereScanned && before.height > FullPage && before.height > HigherPage * now.height))
        return false;
    constexpr double MostPressure = 1.1;
    constexpr double MostWidening = 1.1;
    const double widening = static_cast<double>(now.width) / before.width;
    const bool isNearlyAsWide = widening <= MostWidening && widening >= 1 / MostWidening;
    return now.fullness <= MostPressure * std::max(before.fullness, 1.0) && (isNearlyAsWide || !before.areOurs);
}

/// Returns how many times the words of a score are too large for its staves. In a large ensemble these are small, but
/// its words must be read.
double FindExcessOfWords(const CPart& part)
{
    std::vector<double> sizes; // by what suits their staves
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                const auto* text = dynamic_cast<const CTextChunk*>(chunk.get());
                if (text == nullptr || text->GetTextData().styleIndex < CETextStyleMgr::FirstOwnStyle ||
                    BelongsToPage(*text))
                    continue;
                const CETextStyleMgr& styles = part.GetScore()->textStyles;
                const double usual = CETextStyleMgr().GetStyle(CETextStyleMgr::DefaultStyle).font.height;
                sizes.push_back(styles.GetStyle(text->GetTextData().styleIndex).font.height / usual *
                                CMeasure::DefaultLineSpacing / std::max(measure->GetParam(CMeasure::LineSpacing), 1));
            }
        }
    }
    if (sizes.empty())
        return 1;
    const auto middle = sizes.begin() + static_cast<std::ptrdiff_t>(sizes.size() / 2);
    std::nth_element(sizes.begin(), middle, sizes.end());
    return std::max(*middle, 1.0);
}

/// The same paper while its music is laid out: the copyright keeps so much room above the margin.
DocumentPageSetup WithLowerMargin(DocumentPageSetup setup, int32_t more)
{
    for (PageFormat& format : setup.templates)
        format.bottomMargin += more;
    return setup;
}

/// The halves of a line that was cut stand side by side, also when their staves have other distances now.
void AlignCutLines(CEditTransaction& transaction, CPart& part)
{
    part.Paginate(false);
    for (const SystemLine* line : part.CollectLines()) {
        const SystemLine* former = line->PreviousLine();
        if (former != nullptr && line->StandsBeside(*former))
            line->FirstBar().SetParamWithUndo(transaction, CSystem::TopOffset,
                                              former->GetSpaceBeforeLine() - former->GetHeight());
    }
}

} // namespace

void CPart::SetBarsPerLine(CEditTransaction& transaction, int firstBar, int lastBar, int barsPerLine)
{
    const int barCount = systemManager->GetSystemCount();
    barsPerLine = std::max(barsPerLine, 1);
    firstBar = std::max(firstBar, 0);
    lastBar = std::min(lastBar, barCount - 1);
    // The bars of one short line must not make several.
    if (const int first = firstBar <= lastBar ? FindLineToFill(firstBar).firstBar : 0; lastBar - first >= barsPerLine) {
        std::vector<CSystem*> bars;
        for (int bar = first; bar <= lastBar; ++bar)
            bars.push_back(systemManager->GetSystem(bar));
        DropShortLines(transaction, bars, pageSetup.GetPageFormat(0));
    }
    for (int64_t bar = firstBar; bar < std::min<int64_t>(int64_t{lastBar} + barsPerLine + 1, barCount); ++bar) {
        if (const CSystem& each = *systemManager->GetSystem(static_cast<int>(bar)); each.HasNoBreak())
            each.GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::LayoutBreakParam,
                                                     CBarlineChunk::DefaultBreak);
    }
    for (int64_t bar = firstBar; bar <= lastBar; bar += barsPerLine) {
        const LineToFill line = FindLineToFill(static_cast<int>(bar));
        // Only the range's first line may begin before it: the others follow lines that are full.
        if (bar <= firstBar)
            bar = line.firstBar;
        for (int64_t i = bar; i < std::min<int64_t>(bar + barsPerLine, barCount); ++i)
            systemManager->GetSystem(static_cast<int>(i))->ResizeWithUndo(transaction, line.width / barsPerLine);
    }
    Relayout();
}

void CPart::AppendLines(CEditTransaction& transaction, int lineCount, int barsPerLine)
{
    constexpr int32_t WiderThanAnyPage = 429'496'729;
    barsPerLine = std::max(barsPerLine, 1);
    CSystem& model = *systemManager->GetLastSystem();
    const auto appendBar = [&](int32_t width) {
        CSystem* bar = systemManager->InsertSystemWithUndo(transaction, systemManager->GetSystemCount(), false);
        bar->ResizeWithUndo(transaction, width);
        model.CopyLayoutTo(transaction, *bar, true, false);
        DropCopiedRepeatSigns(transaction, *bar);
        bar->SetParamWithUndo(transaction, CSystem::RightIndent, 0); // The last line may have been short.
        return bar;
    };
    for (int line = 0; line < lineCount; ++line) {
        CSystem* first = appendBar(WiderThanAnyPage);
        const int32_t width = FindLineToFill(first->GetIndex()).width / barsPerLine;
        first->ResizeWithUndo(transaction, width);
        for (int i = 1; i < barsPerLine; ++i)
            appendBar(width);
    }
    systemManager->MoveFinalBarlineToEnd(transaction, *model.GetEndBarline());
    Relayout();
}

void CPart::SetPageSetupWithUndo(CEditTransaction& transaction, const DocumentPageSetup& setup, bool keepLineBreaks)
{
    constexpr size_t FewLines = 2; // of a page: there another one alone does not look lost
    Paginate(false);
    const FormerLines lines(*this);
    const bool wasScanned = pageSetup.FollowsScan();
    const bool isOnPaper = !wasScanned && !setup.FollowsScan();
    std::optional<LinesOnPaper> linesBefore;
    std::optional<LayoutRenewal> renewal;
    bool hasNewLines = false;
    if (keepLineBreaks && !setup.FollowsScan() && HasOtherPaper(pageSetup, setup)) {
        linesBefore = JudgeLines(transaction, *this);
        renewal.emplace(*this);
    }
    VersesBelowSongs verses;
    if (pageSetup.FollowsScan() && !setup.FollowsScan()) {
        verses = VersesBelowSongs(transaction, *this);
        LeaveScannedPages(transaction, *this);
    }
    std::optional<PageTexts> texts;
    if (!setup.FollowsScan())
        texts.emplace(transaction, *this);
    if (isOnPaper)
        texts->FitToPaper(*this, setup.GetPageFormat(0));
    if (texts)
        texts->KeepNamesApart(*this, setup.GetPageFormat(0));
    const int32_t roomOfFoot = texts ? texts->FindRoomOfFoot(setup.GetPageFormat(0)) : 0;
    const int32_t formerMargin = pageSetup.GetPageFormat(0).leftMargin;
    transaction.Run<COpPartPageTemplates>(*this, WithLowerMargin(setup, roomOfFoot));
    if (isOnPaper)
        KeepNamesPrinted(transaction, *this, formerMargin);
    if (isOnPaper)
        lines.KeepShortLines(transaction);
    if (keepLineBreaks)
        lines.KeepBreaks(transaction);
    if (renewal) {
        Paginate(false);
        renewal->PutSignsBesideNotes(transaction);
        hasNewLines = (wasScanned && lines.LackRoomOn(setup.GetPageFormat(0))) ||
                      !SuitNewPaper(*linesBefore, JudgeLines(transaction, *this), wasScanned);
        if (hasNewLines)
            renewal->RunWithNewLines(transaction);
        else if (const bool areSpaced = SpaceTighterBars(transaction, *this, lines);
                 linesBefore->areOurs && !wasScanned) {
            renewal->Run(transaction);
            if (HasLoneLastLine(*this) && pages[pages.size() - 2]->GetLines().size() > FewLines)
                renewal->RunForOtherLines(transaction);
        }
        else if (areSpaced)
            renewal->RunNearby(transaction);
    }
    if (renewal)
        KeepSignsClear(transaction, *this);
    if (isOnPaper)
        AlignCutLines(transaction, *this);
    if (roomOfFoot > 0)
        transaction.Run<COpPartPageTemplates>(*this, setup);
    if (isOnPaper) {
        Paginate(false);
        texts->KeepClearOfNames(transaction, *this);
    }
    if (texts.has_value())
        texts->PutBack(transaction, *this);
    Relayout();
    if (renewal || (wasScanned && !setup.FollowsScan()))
        KeepPageTexts(transaction, *this, [&] { SaveLastPage(transaction, *this, wasScanned); });
    if (hasNewLines)
        KeepPageTexts(transaction, *this, [&] {
            transaction.Run<COpPartPageTemplates>(*this, WithLowerMargin(setup, roomOfFoot));
            renewal->FillPages(transaction);
            transaction.Run<COpPartPageTemplates>(*this, setup);
        });
    verses.PutBack(transaction);
}

void CScore::ApplyPageSetup(CEditTransaction& transaction, const DocumentPageSetup& setup, bool keepLineBreaks)
{
    for (const auto& part : parts) {
        DocumentPageSetup own = setup;
        own.pages = part->pageSetup.pages;
        part->SetPageSetupWithUndo(transaction, own, keepLineBreaks);
    }
}

void CScore::ScaleWithUndo(CEditTransaction& transaction, int percent)
{
    for (const auto& part : parts) {
        if (percent > 100 && part->pageSetup.FollowsScan()) // What no longer fits on its page would shrink in print.
            part->SetPageSetupWithUndo(transaction, FindPaperWithoutScan(*part), true);
    }
    const VersesBelowSongs verses(transaction, *this);
    // Larger staves catch up with words that were too large for them.
    const double excess = percent > 100 && !parts.empty() ? FindExcessOfWords(*parts.front()) : 1;
    const int percentOfWords = percent > 100 ? std::max(static_cast<int>(percent / excess), 100) : percent;
    std::deque<PageRefill> refills; // They look at signs and texts while these have their former size.
    for (const auto& part : parts) {
        refills.emplace_back(transaction, *part);
        if (!part->pageSetup.FollowsScan()) // There the paper shrinks with the music.
            refills.back().TakeTextsOut(percentOfWords);
    }
    CETextStyleMgr scaled = textStyles;
    for (size_t i = CETextStyleMgr::RehearsalStyle; i < scaled.styles.size(); ++i) {
        if (!scaled.IsOfHeadings(static_cast<int>(i)))
            scaled.styles[i].font.height = scaled.styles[i].font.height * percentOfWords / 100;
    }
    // Words that are sung keep a size that can be read, and smaller ones come up to it. But a scanned page gets smaller
    // as a whole: there they have no more room than the notes.
    int32_t& lyrics = scaled.styles[CETextStyleMgr::LyricStyle].font.height;
    if (percent > 100)
        lyrics = std::min(lyrics, std::max(lyrics * percent / 100, -ReadableLyrics));
    else if (std::any_of(parts.begin(), parts.end(), [](const auto& part) { return part->pageSetup.FollowsScan(); })) {
        lyrics = lyrics * percent / 100;
        const auto [diagrams, names] = ScoreChordSizesSetting().Get(*this);
        transaction.Run<COpScoreChordSizes>(*this, std::pair(diagrams * percent / 100, names * percent / 100));
    }
    transaction.Run<COpScoreTextStylesChange>(*this, scaled);
    for (size_t i = 0; i < parts.size(); ++i) {
        const auto& part = parts[i];
        PageRefill& pages = refills[i];
        part->ScalePageSetup(transaction, percent);
        for (const auto& bar : part->GetSystemManager().GetSystems()) {
            const LineSettings former(*bar);
            bar->ScaleWithUndo(transaction, percent);
            if (!part->pageSetup.FollowsScan()) // The paper and the names of the staves keep their size.
                former.GiveIndentsTo(transaction, *bar);
        }
        if (percentOfWords < percent && part->GetSystemManager().GetStaffCount() == 1)
            TakeBackRoomOfWords(transaction, *part->GetSystemManager().GetStaff(0));
        pages.RunOnAllLines(percent < 100);
        if (!part->pageSetup.FollowsScan())
            AlignCutLines(transaction, *part);
    }
    verses.PutBack(transaction);
}

/// Recognised pages shrink with their music, so that they fit when they are centred on paper. The templates are paper.
void CPart::ScalePageSetup(CEditTransaction& transaction, int percent)
{
    if (pageSetup.pages.empty() || percent == 100)
        return;
    DocumentPageSetup scaled = pageSetup;
    scaled.Scale(percent);
    scaled.templates = pageSetup.templates;
    transaction.Run<COpPartPageTemplates>(*this, scaled);
}

void CPart::ResetIndents(CEditTransaction& transaction, int32_t firstIndent)
{
    for (const auto& bar : systemManager->GetSystems()) {
        bar->SetParamWithUndo(transaction, CSystem::LeftIndent, bar->IsFirstInPart() ? firstIndent : 0);
        bar->SetParamWithUndo(transaction, CSystem::RightIndent, 0);
        if (bar->GetParam(CSystem::TopOffset) < 0) // It stood beside another line, as on a scan of two pages.
            bar->SetParamWithUndo(transaction, CSystem::TopOffset, 0);
    }
}

void CPart::SetSpacing(CEditTransaction& transaction, int32_t linePadding, int32_t spaceAbove, int32_t spaceBelow)
{
    for (const auto& bar : systemManager->GetSystems()) {
        bar->SetParamWithUndo(transaction, CSystem::LineSpacing, linePadding);
        for (const auto& measure : bar->GetMeasures()) {
            measure->SetParamWithUndo(transaction, CMeasure::SpaceAbove, spaceAbove);
            measure->SetParamWithUndo(transaction, CMeasure::SpaceBelow, spaceBelow);
        }
    }
    ShareGapsOfPages(transaction, *this);
    KeepSignsClear(transaction, *this);
}

void CPart::SetStaffLineSpacing(CEditTransaction& transaction, int32_t staffSpace)
{
    PageRefill pages(transaction, *this);
    SignsBesideNotes signs(*this);
    pages.TakeTextsOut();
    for (const auto& bar : systemManager->GetSystems()) {
        int32_t former = 1; // of the staves beside which an ossia or a cue is small
        for (const auto& measure : bar->GetMeasures()) {
            if (!measure->GetStaff().IsOssia())
                former = std::max(former, measure->GetParam(CMeasure::LineSpacing));
        }
        for (const auto& measure : bar->GetMeasures()) {
            const CStaff& staff = measure->GetStaff();
            const int32_t own = std::min(measure->GetParam(CMeasure::LineSpacing), former);
            measure->SetParamWithUndo(transaction, CMeasure::LineSpacing,
                                      staff.IsOssia()       ? staffSpace * own / former
                                      : staff.IsTablature() ? staffSpace * TablaturePercent / 100
                                                            : staffSpace);
        }
    }
    Paginate(false);
    signs.PutBack(transaction, *this);
    pages.RunOnAllLines();
    AlignCutLines(transaction, *this);
}

void CPart::UnifyLineLayouts(CEditTransaction& transaction)
{
    score->UpdateLayout();
    for (SystemLine* line : CollectLines())
        line->ResetBarParamsFromNext(transaction);
}

void CPart::DeleteStaffFromLines(CEditTransaction& transaction, const CStaff& staff, int firstBar)
{
    score->UpdateLayout();
    for (const SystemLine* line : CollectLines()) {
        StaffLine* staffLine = line->FindStaffLine(staff);
        if (staffLine != nullptr && line->FirstBar().GetIndex() >= firstBar)
            staffLine->DeleteStaffWithUndo(transaction);
    }
}

} // namespace vx
