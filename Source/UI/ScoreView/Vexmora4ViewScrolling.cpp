// Scrolling and zooming. The other pane goes along.

#include "Score/ScoreUnits.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QScopedValueRollback>

namespace vx {

// Zooming

CSize CVexmora4View::GetLayoutSize()
{
    const ScoreContext* editing = GetContext();
    return editing != nullptr ? editing->GetPageSize() : CSize();
}

CPoint CVexmora4View::GetPageLayoutSize()
{
    const ScoreContext* editing = GetContext();
    return editing != nullptr ? editing->GetPageOrigin() : CPoint();
}

void CVexmora4View::SetZoomFactor(double factor)
{
    CScrollZoomView::SetZoomFactor(factor);
    if (CVexmora4View* partner = GetPartnerPane()) {
        partner->CScrollZoomView::SetZoomFactor(factor);
        partner->OnDocumentUpdate(nullptr, score_hint::Changed, nullptr);
    }
}

// Scrolling

/// With room after the last page, so that its end can be brought away from the window's edge.
void CVexmora4View::UpdateScrollExtents()
{
    const ScoreContext* editing = GetContext();
    if (editing == nullptr || !widget)
        return;
    const int centimetre = int(GetZoomFactor() * 10 * UnitsPerMillimetre / 100);
    const CSize canvas = editing->GetLayoutExtent();
    SetScrollExtents({canvas.cx + widget->width() / 4, canvas.cy + widget->height() / 4}, {centimetre, centimetre});
}

bool CVexmora4View::ScrollByOffset(CSize offset, bool doScroll)
{
    const bool moves = CScrollZoomView::ScrollByOffset(offset, doScroll);
    // Also when nothing moves: a scroll bar is at its new place before it reports.
    if (doScroll && !followsPartner) {
        TakePartnerAlong();
        if (ScoreContext* editing = GetContext();
            editing && !keepsPlace && !editing->IsDragging() && !editing->GetTyping().IsEditingText())
            editing->SetPageIndex(editing->FindPageToStayOn(GetVisibleCanvas()));
    }
    return moves;
}

void CVexmora4View::TakePartnerAlong()
{
    if (CVexmora4View* partner = GetPartnerPane()) {
        const QScopedValueRollback following(partner->followsPartner, true);
        partner->ScrollToPosition(GetDeviceScrollPosition());
    }
}

// The splitter also hands on what the other pane's bars do, but that pane has taken this one along already.

void CVexmora4View::OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar)
{
    if (scrollBar == GetScrollBarControl(0))
        CScrollZoomView::OnHorizontalScroll(code, position, scrollBar);
}

void CVexmora4View::OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar)
{
    if (scrollBar == GetScrollBarControl(1))
        CScrollZoomView::OnVerticalScroll(code, position, scrollBar);
}

void CVexmora4View::ScrollKeepingPlace(CPoint position)
{
    const QScopedValueRollback keeping(keepsPlace, true);
    if (position != GetDeviceScrollPosition())
        ScrollToPosition(position);
}

void CVexmora4View::GoToPage(int index)
{
    if (ScoreContext* editing = GetContext()) {
        editing->SetPageIndex(index);
        ScrollKeepingPlace(editing->GetPageRect().TopLeft());
    }
}

} // namespace vx
