#include "Framework/Document/ScrollView.h"

#include <cstdlib>

namespace vx {

void CScrollView::SetScrollSizes(CSize contents, CSize page, CSize line)
{
    // A height may be given upwards
    contents.cy = std::abs(contents.cy);
    const auto orTenth = [](int step, int whole) { return step != 0 ? std::abs(step) : whole / 10; };
    pageStep = {orTenth(page.cx, contents.cx), orTenth(page.cy, contents.cy)};
    SetScrollExtents(contents, {orTenth(line.cx, pageStep.cx), orTenth(line.cy, pageStep.cy)});
}

CPoint CScrollView::GetDeviceScrollPosition()
{
    CPoint position = CScrView::GetDeviceScrollPosition();
    if (centred && contentSize.cx < pageSize.cx)
        position.x = -((pageSize.cx - contentSize.cx) / 2);
    if (centred && contentSize.cy < pageSize.cy)
        position.y = -((pageSize.cy - contentSize.cy) / 2);
    return position;
}

bool CScrollView::OnMouseWheel(uint32_t flags, int delta, CPoint)
{
    constexpr int LinesPerNotch = 2;
    // With a key held the wheel means something else, if the deriving view gives it a meaning
    if ((flags & (held::Shift | held::Control)) == 0)
        ScrollByWheel(flags, delta, LinesPerNotch);
    return true;
}

} // namespace vx
