#pragma once

#include "Framework/GDI/Bitmap.h"
#include "Score/Drawing/ScoreDrawContext.h"

#include <map>

namespace vx {

class CDC;
class CScore;

/// What one view knows of its score: where the pages lie at its zoom, and which is the current one. The view owns it.
///
/// Every layout makes new pages, so places are kept as indices. Call KeepInStep before anything else; the rest may be
/// used only when it has returned true. Rectangles are in pixels of the whole canvas, unless they say otherwise.
class ScoreContext
{
public:
    explicit ScoreContext(CScore& score);

    // Keeping in step with the layout: ScoreContext.cpp

    void SetZoom(double factor);
    bool KeepInStep(); ///< Lays out what has changed and looks at the new pages. False when there are none.

    // Pages, counted over all parts

    int GetPageIndex() const { return pageIndex; }
    bool SetPageIndex(int index); ///< Kept within the pages. Returns whether it has changed.
    bool IsLastPage() const;
    ScorePage& GetCurrentPage() const;
    int CountPagesOfCurrentPart() const;
    int PageAtPoint(CPoint layoutPoint) const { return drawContext.PageAtPoint(layoutPoint); } ///< -1 beside them.
    /// The current page while a good deal of it is in the window, otherwise the one of which most is.
    int FindPageToStayOn(const CRect& window) const;

    CSize GetPageSize() const;    ///< Of the current page, in layout units.
    CPoint GetPageOrigin() const; ///< In layout units.
    CRect GetPageRect() const { return drawContext.GetPageRect(pageIndex); }
    CSize GetLayoutExtent() const;
    CPoint ToLayout(CPoint pixel) const { return {drawContext.ToLayout(pixel.x), drawContext.ToLayout(pixel.y)}; }

    // Drawing: ScoreContextDrawing.cpp

    void Draw(CDC& device, const CRect& clip);
    void DrawPageImages(CDC& device, const CRect& clip);
    void ReleasePageImages() { pageImages.clear(); }

private:
    void Resync();
    const CBitmap* GetPageImage(int index);

    CScore& score;
    ScoreDrawContext drawContext;
    int32_t seenLayoutCounter = 0; ///< 0 makes it look again.
    int pageIndex = 0;
    std::map<int, CBitmap> pageImages; ///< By page, at this zoom. One that could not be read is empty.
};

} // namespace vx
