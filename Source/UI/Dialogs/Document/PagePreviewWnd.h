#pragma once

#include "Framework/Controls/Static.h"
#include "Score/Layout/PageFormat.h"

namespace vx {

/// A miniature of a page with the lines of its margins.
class CPagePreviewWnd : public CStatic
{
public:
    void SetPage(const PageFormat& format);

    CRect GetPageRect() const;               ///< In the middle of the window.
    CPoint ClientToPage(CPoint point) const; ///< Returns layout units from the page's top left corner.

    void OnDraw(CDC& device) override;

private:
    double GetScale() const; ///< Pixels for one layout unit.

    PageFormat page;
};

} // namespace vx
