#pragma once

#include "Framework/Controls/Static.h"
#include "Framework/GDI/Bitmap.h"
#include "ImageEditor/Gear.h"

namespace vx {

/// Shows a bilevel page in grey, small enough to fit. A dialog has it as a member and binds it to a label or to a
/// VXQtPaintFrame of its form. Whatever cannot be shown empties it, and the result is false.
class CPreviewWnd : public CStatic
{
    VX_CLASS(CPreviewWnd, CStatic)

public:
    /// With `keepCopy` it keeps the page, for DetectContentRect.
    bool ShowHolderImage(const CGear& holder, bool keepCopy);
    bool ShowToolkitImage(const ToolkitImage* image, bool keepCopy); ///< Set bits are paper, as in a holder.
    bool ShowBilevelImage(const ToolkitImage* image);                ///< Set bits are ink.
    bool ShowImageFile(const CString& path, int pageNumber);         ///< The first page is 1.

    /// The printed part of the kept page with a small margin, in pixels of the preview.
    bool DetectContentRect(CRect& content) const;

    int GetScale() const { return scale; } ///< Pixels of the page for one of the preview.
    CSize GetPreviewSize() const { return bitmap.GetSize(); }
    CPoint GetOffset() const; ///< Where the preview begins in the client area.

    // The dialog sets these, and then invalidates the control.
    CRect selectionFrame; ///< In pixels of the preview; all 0 for none.
    bool inverted = false;

    void OnWidgetAttached() override;
    void OnDraw(CDC& context) override;

private:
    enum class Ink
    {
        ClearBits,
        SetBits
    };
    bool Show(const ToolkitImage* page, Ink ink);
    void BuildPreviewBitmap(const ToolkitImage& page, Ink ink);

    CBitmap bitmap;
    int scale = 1;
    CGear keptPage;
};

} // namespace vx
