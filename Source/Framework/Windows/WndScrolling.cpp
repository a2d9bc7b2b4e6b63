// The scroll bars that a window has as controls of their own.

#include "Framework/Controls/ScrollBar.h"

namespace vx {

// Passes scroll bar requests to the CScrollBar that GetScrollBarControl returns for a bar number.
// A window without that control ignores changes and reports 0 for limit and position.
void CWnd::ShowScrollBar(int bar, bool shown)
{
    if (bar == BothScrollBars) {
        ShowScrollBar(0, shown);
        ShowScrollBar(1, shown);
        return;
    }
    CScrollBar* const control = GetScrollBarControl(bar);
    if (control == nullptr)
        return;
    // An empty range leaves nothing to scroll. The bar is disabled, not hidden, and showing it
    // again doesn't bring the old range back.
    if (!shown)
        control->SetRange(0, 0);
    control->SetEnabled(shown); // it keeps its place
}

int CWnd::GetScrollLimit(int bar)
{
    int maximum = 0;
    if (const CScrollBar* const control = GetScrollBarControl(bar))
        control->GetRange(nullptr, &maximum);
    return maximum;
}

int CWnd::GetScrollPos(int bar)
{
    const CScrollBar* const control = GetScrollBarControl(bar);
    return control != nullptr ? control->GetPosition() : 0;
}

bool CWnd::SetScrollInfo(int bar, const ScrollInfo& info)
{
    CScrollBar* const control = GetScrollBarControl(bar);
    if (control != nullptr)
        control->ApplyScrollInfo(info);
    // Tells whether there was a control to apply the values to, not whether they changed anything.
    return control != nullptr;
}

void CWnd::SetScrollPos(int bar, int position)
{
    if (CScrollBar* const control = GetScrollBarControl(bar))
        control->SetPosition(position);
}

void CWnd::SetScrollRange(int bar, int minimum, int maximum)
{
    if (CScrollBar* const control = GetScrollBarControl(bar))
        control->SetRange(minimum, maximum);
}

} // namespace vx
