// A part's bars are broken into lines, and the lines into pages.

#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

constexpr int64_t WidestPage = 100'000'000; // layout units; what is drawn on it stays far from overflowing

/// Fills lines and pages one after the other, each with as much as fits.
class PageBreaker
{
public:
    PageBreaker(CPart& part, std::vector<std::unique_ptr<ScorePage>>& pages, bool singleLine)
        : part(part), pages(pages), singleLine(singleLine)
    {}

    void Run()
    {
        OpenPage();
        const auto& bars = part.GetSystemManager().GetSystems();
        std::unique_ptr<SystemLine> line;
        for (size_t i = 0; i < bars.size(); ++i) {
            if (line == nullptr)
                line = std::make_unique<SystemLine>(part);
            line->AddBar(*bars[i]);
            if (!IsComplete(*line) || pages.back()->AddSystem(line))
                continue;
            const int32_t formerWidth = pages.back()->GetContentWidth();
            OpenPage();
            if (pages.back()->GetContentWidth() < formerWidth) { // It has too many bars for that one.
                i = static_cast<size_t>(line->FirstBar().GetIndex());
                line = std::make_unique<SystemLine>(part);
                line->AddBar(*bars[i]);
            }
            // A wider page has room for more bars in this line.
            if (IsComplete(*line))
                pages.back()->AddSystem(line);
        }
        if (singleLine)
            pages.back()->FitHeightToFirstLine();
    }

    /// Returns the line of this bar, without its staves. Where all pages are equally wide, it does not matter how many
    /// lines each of them holds.
    std::unique_ptr<SystemLine> FindLineOnEqualPages(int barIndex)
    {
        OpenPage();
        auto line = std::make_unique<SystemLine>(part);
        for (const auto& bar : part.GetSystemManager().GetSystems()) {
            line->AddBar(*bar);
            if (!IsComplete(*line))
                continue;
            if (bar->GetIndex() >= barIndex)
                break;
            line = std::make_unique<SystemLine>(part);
        }
        line->SetWidth(pages.back()->GetContentWidth());
        return line;
    }

private:
    void OpenPage()
    {
        const int index = static_cast<int>(pages.size());
        PageFormat format = part.pageSetup.GetPageFormat(index);
        if (singleLine)
            format.width = static_cast<int32_t>(WidthOfAllBars()) + format.leftMargin + format.rightMargin;
        pages.push_back(std::make_unique<ScorePage>(format, index, part));
    }

    int64_t WidthOfAllBars() const
    {
        SystemLine line(part);
        for (const auto& bar : part.GetSystemManager().GetSystems())
            line.AddBar(*bar);
        return std::clamp<int64_t>(line.GetNominalWidth() + line.GetLeftIndent() + line.GetRightIndent(), 1,
                                   WidestPage);
    }

    bool IsComplete(const SystemLine& line) const
    {
        const CSystem* next = line.LastBar().GetNextSystem();
        if (next == nullptr)
            return true;
        if (singleLine || next->HasNoBreak())
            return false;
        const int64_t width = line.GetLeftIndent() + line.GetRightIndent() + line.GetNominalWidth();
        return width + next->GetChainedWidth() > GetMostWidth() || AlwaysBeginsLine(*next);
    }

    /// No two pages of a scan are exactly as wide. A line that comes from one to another keeps its last bar.
    int64_t GetMostWidth() const
    {
        const int64_t width = pages.back()->GetContentWidth();
        return part.pageSetup.FollowsScan() ? width + width / 100 : width;
    }

    CPart& part;
    std::vector<std::unique_ptr<ScorePage>>& pages;
    const bool singleLine;
};

} // namespace

// Spanners

void CSystemManager::LayoutSpanners(int first, int end)
{
    std::vector<CLongChunkData*> outdated;
    bool followsOutdated = false;
    for (int index = first; index < end; ++index) {
        CSystem& bar = *bars[index];
        const bool isOutdated = bar.HasOutdatedSpanners();
        if (isOutdated) {
            for (const auto& measure : bar.GetMeasures()) {
                for (const CLongChunk* piece : measure->GetPieces()) {
                    if (!followsOutdated || piece->IsFirstPiece()) // The others came with the bar before.
                        outdated.push_back(&piece->GetData());
                }
            }
            bar.SpannersAreLaidOut();
        }
        followsOutdated = isOutdated;
    }
    for (CLongChunkData* spanner : outdated)
        spanner->LayoutPieces();
}

// The part

void CPart::BreakIntoPages(bool singleLine)
{
    InvalidatePages();
    pages.clear();
    PageBreaker(*this, pages, singleLine).Run();
    score->CollectPages();
}

CPart::LineToFill CPart::FindLineToFill(int barIndex)
{
    const auto describe = [](const SystemLine& line) {
        return LineToFill{line.FirstBar().GetIndex(), line.GetBarAreaWidth()};
    };
    if (pageSetup.HasEquallyWidePages()) {
        std::vector<std::unique_ptr<ScorePage>> onePage;
        return describe(*PageBreaker(*this, onePage, false).FindLineOnEqualPages(barIndex));
    }
    BreakIntoPages(false);
    return describe(*FindSystemLineOfBar(*systemManager->GetSystem(barIndex)));
}

void CPart::Paginate(bool singleLine)
{
    BreakIntoPages(singleLine);
    systemManager->LayoutSpanners(0, static_cast<int>(systemManager->GetSystems().size()));
    needsPagination = false;
}

void CPart::VisitPaper(const std::function<void()>& visit)
{
    if (score->GetViewMode() != CScore::LongView) {
        if (needsPagination) // Some lines may hold bars that have gone.
            Paginate(false);
        return visit();
    }
    std::vector<std::unique_ptr<ScorePage>> kept;
    kept.swap(pages);
    Paginate(false);
    visit();
    pages = std::move(kept);
    score->CollectPages();
    for (SystemLine* line : CollectLines())
        line->TakeBackBars();
    systemManager->LayoutSpanners(0, systemManager->GetSystemCount());
    for (const auto& page : pages)
        page->RelayoutLines();
}

void CPart::Relayout() { score->RelayoutParts(this); }

const IPropertiesOwner& CPart::GetProperties() const { return score->GetDocument(); }

ScorePage* CPart::GetPage(int pageIndex) const
{
    return pageIndex >= 0 && pageIndex < GetPageCount() ? pages[pageIndex].get() : nullptr;
}

std::vector<SystemLine*> CPart::CollectLines() const
{
    std::vector<SystemLine*> lines;
    for (const auto& page : pages) {
        for (const auto& line : page->GetLines())
            lines.push_back(line.get());
    }
    return lines;
}

SystemLine* CPart::FindSystemLineOfBar(const CSystem& bar) const
{
    if (needsPagination) { // Some of their bars may be gone.
        for (const auto& page : pages) {
            if (SystemLine* line = page->LineOfBar(bar))
                return line;
        }
        return nullptr;
    }
    const auto next = std::upper_bound(pages.begin(), pages.end(), bar.GetIndex(), [](int index, const auto& page) {
        return page->GetLines().empty() || index < page->GetLines().front()->FirstBar().GetIndex();
    });
    return next == pages.begin() ? nullptr : (*std::prev(next))->LineOfBar(bar);
}

SystemLine* CPart::FindSystemLineByBarNumber(int32_t number) const
{
    for (const auto& page : pages) {
        if (SystemLine* line = page->LineOfBarNumber(number))
            return line;
    }
    return nullptr;
}

// The score

void CScore::SetViewMode(ViewMode mode)
{
    viewMode = mode;
    RelayoutParts();
}

void CScore::ShowHiddenElements(bool on)
{
    showsHiddenElements = on;
    RefreshPageLines();
}

void CScore::RelayoutParts(CPart* onlyPart)
{
    for (const auto& part : parts) {
        if (onlyPart == nullptr || onlyPart == part.get())
            part->Paginate(viewMode == LongView);
    }
}

void CScore::UpdateLayout()
{
    for (const auto& part : parts) {
        if (part->NeedsPagination())
            part->Relayout();
    }
}

void CScore::RefreshPageLines()
{
    UpdateLayout();
    for (ScorePage* page : pages)
        page->RelayoutLines();
}

void CScore::CollectPages()
{
    pages.clear();
    for (const auto& part : parts) {
        for (const auto& page : part->GetPages()) {
            page->SetScoreIndex(static_cast<int>(pages.size()));
            pages.push_back(page.get());
        }
    }
    StepLayoutCounter();
}

} // namespace vx
