// What has been located at a place of the page already.

#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

bool CLocMgrSet::GuitarSymbolAt(CRect& rect) const
{
    for (int i = 0; i < guitarBoxes.GetCount(); ++i) {
        CRect withMarks = guitarBoxes.GetAt(i).rect; // those of open and muted strings stand above the box
        withMarks.top -= withMarks.Height() / 6;
        if (RectsMeet(withMarks, rect)) {
            rect = guitarBoxes.GetAt(i).rect;
            return true;
        }
    }
    return false;
}

bool CLocMgrSet::HasDynamicOrPedalAt(CRect& rect) const { return IsDynamicOrPedalText(rect, 0); }

bool CLocMgrSet::IsDynamicOrPedalText(CRect& rect, int letters) const
{
    const auto isThere = [&](const CSymbol* mark) {
        return mark != &dynamics.fp && letters <= mark->Letters() && mark->HasIntersecting(rect);
    };
    return isThere(&pedalPed) || isThere(&pedalStar) || std::any_of(dynamics.all.begin(), dynamics.all.end(), isThere);
}

} // namespace vx
