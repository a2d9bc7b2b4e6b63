// How the user moves about in a score: scroll bars, wheel, keys and zoom. The other pane goes along.

#include "Framework/Windows/VirtualKeys.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QScopedValueRollback>

namespace vx {

// Zooming

CSize CVexmora4View::GetLayoutSize()
{
    const ScoreContext* pages = GetContext();
    return pages != nullptr ? pages->GetPageSize() : CSize();
}

CPoint CVexmora4View::GetPageLayoutSize()
{
    const ScoreContext* pages = GetContext();
    return pages != nullptr ? pages->GetPageOrigin() : CPoint();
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

bool CVexmora4View::ScrollByOffset(CSize offset, bool doScroll)
{
    const bool moves = CScrollZoomView::ScrollByOffset(offset, doScroll);
    // Also when nothing moves: a scroll bar is at its new place before it reports.
    if (doScroll && !followsPartner) {
        TakePartnerAlong();
        MakeVisiblePageCurrent();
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

// The current page

void CVexmora4View::SetCurrentPage(int index)
{
    for (CVexmora4View* pane : {this, GetPartnerPane()})
        if (ScoreContext* pages = pane != nullptr ? pane->GetContext() : nullptr; pages && pages->SetPageIndex(index))
            pane->UpdateStatusBar();
}

void CVexmora4View::MakeVisiblePageCurrent()
{
    if (const ScoreContext* pages = GetContext())
        SetCurrentPage(pages->FindPageToStayOn({GetDeviceScrollPosition(), pageSize}));
}

void CVexmora4View::GoToPage(int index)
{
    SetCurrentPage(index);
    if (const ScoreContext* pages = GetContext()) {
        const int chosen = pages->GetPageIndex();
        ScrollToPosition(pages->GetPageRect().TopLeft());
        SetCurrentPage(chosen); // the last pages cannot be scrolled to the top
    }
}

// Keys and mouse

void CVexmora4View::OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags)
{
    const ScoreContext* pages = GetContext();
    if (pages == nullptr)
        return;
    switch (virtualKey) {
    case VirtualKeyPageUp:
        return GoToPage(pages->GetPageIndex() - 1);
    case VirtualKeyPageDown:
        return GoToPage(pages->GetPageIndex() + 1);
    case VirtualKeyHome:
        return OnVerticalScrollCode(scroll::Top, 0);
    case VirtualKeyEnd:
        return OnVerticalScrollCode(scroll::Bottom, 0);
    default:
        return CScrollZoomView::OnKeyDown(virtualKey, repeats, flags);
    }
}

void CVexmora4View::OnMouseMove(uint32_t flags, CPoint point)
{
    CScrollZoomView::OnMouseMove(flags, point);
    const ScoreContext* pages = GetContext();
    if (pages == nullptr)
        return;
    const CPoint layoutPoint = pages->ToLayout(point + GetDeviceScrollPosition());
    if (const int index = pages->PageAtPoint(layoutPoint); index >= 0)
        SetCurrentPage(index);
    ShowCursorPosition(layoutPoint);
}

} // namespace vx
