// Going to another line, page or part, and scrolling there.

#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/System.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

namespace vx {

namespace {

/// Where the window has to begin so that it shows something that reaches from top to bottom.
int TopToShow(const CRect& window, int top, int bottom)
{
    // What fits the window, or covers it from edge to edge, causes no scrolling.
    const bool fits = top >= window.top && bottom <= window.bottom;
    const bool fillsWindow = top <= window.top && bottom >= window.bottom;
    if (fits || fillsWindow)
        return window.top;
    // A sixth of the spare height goes above. In a window 600 high, something from 700 to 1000
    // leaves 300 spare, so the window begins at 650. Without spare height it begins at the top
    // itself.
    return top - std::max(window.Height() - (bottom - top), 0) / 6;
}

// Notes and lyrics reach beyond the staff: by about its height above, and by twice that below.

int TopOfNotes(const ScoreDrawContext& drawContext, const StaffLine& staff)
{
    return drawContext.ToDevice(staff.GetRect().top - staff.GetHeight());
}

int BottomOfNotes(const ScoreDrawContext& drawContext, const StaffLine& staff)
{
    return drawContext.ToDevice(staff.GetRect().bottom + 2 * staff.GetHeight());
}

} // namespace

const SystemLine* ScoreContext::FindLineToGoTo(Stride stride, bool forward) const
{
    // A step by a line stays on the page while there is another line, and otherwise goes on to the
    // neighbouring page below.
    if (stride == Stride::Line) {
        const SystemLine* line = forward ? currentPage->NextLine(currentSystemLine, false)
                                         : currentPage->PreviousLine(currentSystemLine, false);
        if (line != nullptr)
            return line;
    }
    const ScorePage* from = currentPage;
    // Counts from the edge of the part: if it has pages 3 to 5, forward gives 6 and back gives 2.
    // Outside the score there is nowhere to go.
    if (stride == Stride::Part)
        from = forward ? currentPart->LastPage() : currentPart->FirstPage();
    const int index = from->GetScoreIndex() + (forward ? 1 : -1);
    if (index < 0 || index >= int(score.GetPages().size()))
        return nullptr;
    const ScorePage& page = *score.GetPages()[index];
    // A step back by one line enters the page from its end; the other strides enter it from its
    // beginning.
    return stride == Stride::Line && !forward ? page.PreviousLine(nullptr, false) : page.NextLine(nullptr, false);
}

bool ScoreContext::CanGo(Stride stride, bool forward) const { return FindLineToGoTo(stride, forward) != nullptr; }

void ScoreContext::Go(Stride stride, bool forward)
{
    if (const SystemLine* line = FindLineToGoTo(stride, forward))
        GoToLine(*line);
}

void ScoreContext::GoToLine(const SystemLine& line)
{
    // The two indexes must be set first, because FindCurrentPlace works from them and the
    // scrolling then uses the line it found.
    pageIndex = line.GetPage().GetScoreIndex();
    lineIndex = line.GetPage().IndexOfSystem(line);
    FindCurrentPlace();
    ClearHotItem();
    view.ShowCurrentPlace();
    ScrollToCurrentLine();
}

void ScoreContext::ScrollToBar(const CSystem& bar)
{
    const StaffLine* staffLine = currentSystemLine->FirstStaff();
    int32_t left = staffLine != nullptr ? staffLine->GetRect().left : 0;
    // Adds up the widths of the bars before the wanted one to get its left edge.
    for (const SystemColumn& column : currentSystemLine->GetColumns()) {
        if (column.bar == &bar)
            break;
        left += column.bar->GetWidth();
    }
    const CRect window = view.GetVisibleCanvas();
    const int x = drawContext.ToDevice(left);
    // Scrolls only if an end of the bar is outside, and then leaves a tenth of the window before
    // it: with a width of 1000, a bar at 1500 makes the window begin at 1400.
    if (x < window.left || drawContext.ToDevice(left + bar.GetWidth()) > window.right)
        view.ScrollKeepingPlace({x - window.Width() / 10, window.top});
}

/// What stands above the line shows too, as far as its staves leave room for it.
void ScoreContext::ScrollToCurrentLine()
{
    const StaffLine* first = currentSystemLine->FirstStaff();
    if (first == nullptr)
        return view.ScrollKeepingPlace(GetPageRect().TopLeft());
    CPoint corner = drawContext.SetCurrentStaffGetLabelPoint(first);
    const int bottom = BottomOfNotes(drawContext, *currentSystemLine->LastStaff());
    // The window moves down from the label until the bottom shows, but not past the top of the
    // notes. With the label at 100, notes from 180 to 900 and a height of 750, it begins at 150;
    // with a height of 600, at 180.
    const int lowest = std::min(TopOfNotes(drawContext, *first), bottom - view.GetVisibleCanvas().Height());
    corner.y = std::max(corner.y, lowest);
    view.ScrollKeepingPlace(corner);
}

void ScoreContext::ScrollToItem(const HitItem& item, bool samePartOnly, bool anyStaff)
{
    StaffLine& staffLine = item.GetStaffLine();
    const SystemLine& line = staffLine.GetSystemLine();
    if (samePartOnly && &line.GetPart() != currentPart)
        return;
    // With anyStaff the current staff stays as it is while the item is on the current line.
    if (!anyStaff || &line != currentSystemLine)
        SetCurrentStaffLine(staffLine);

    const CRect window = view.GetVisibleCanvas();
    const int lineTop = TopOfNotes(drawContext, *line.FirstStaff()),
              lineBottom = BottomOfNotes(drawContext, *line.LastStaff());
    const int staffTop = TopOfNotes(drawContext, staffLine), staffBottom = BottomOfNotes(drawContext, staffLine);
    // Who types sees enough of the line when he sees his staff.
    const bool showsStaff = !anyStaff && staffTop >= window.top && staffBottom <= window.bottom;
    // With anyStaff the whole line is aimed at, even when it is too high for the window; otherwise
    // only a line that fits is, and failing that the staff.
    const bool showsLine = !showsStaff && (anyStaff || lineBottom - lineTop < window.Height());
    const int top = showsLine ? TopToShow(window, lineTop, lineBottom) : TopToShow(window, staffTop, staffBottom);

    const int x = drawContext.ToDevice(staffLine.GetRect().left + item.left);
    const int margin = window.Width() / 10;
    // The right side keeps half a margin free. In a window from 0 to 1000, x may reach 949; beyond
    // that the window begins 100 before x.
    const bool showsX = x >= window.left && x < window.right - margin / 2;
    view.ScrollKeepingPlace({showsX ? window.left : x - margin, top});
}

} // namespace vx
