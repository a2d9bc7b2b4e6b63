// The preview of the scan dialog, and the frame that the user draws on it.

#include "Framework/WinApi/Windows.h"
#include "ImageEditor/Scanning/ScanDlg.h"
#include "forms/ui_CScanDlg.h"

#include <algorithm>

namespace vx {

void CScanDlg::RenderPreview()
{
    preview.ShowToolkitImage(form->deskewBox->isChecked() ? &processedPreview : &rawPreview, true);
}

void CScanDlg::ClearPreview()
{
    rawPreview = {};
    processedPreview = {};
    RenderPreview();
    OnCroppingChanged();
    form->previewFrame->unsetCursor();
}

void CScanDlg::OnSize(uint32_t, int, int)
{
    DefaultHandler();
    RenderPreview();
}

void CScanDlg::OnDeskewChanged() { RenderPreview(); }

void CScanDlg::OnInvertChanged()
{
    preview.inverted = form->invertBox->isChecked();
    preview.Invalidate();
}

void CScanDlg::OnCroppingChanged()
{
    selection = {};
    if (HasPreview() && form->croppingBox->isChecked())
        preview.DetectContentRect(selection.rect);
    form->croppingBox->setEnabled(HasPreview());
    ShowSelection();
}

void CScanDlg::ShowSelection()
{
    preview.selectionFrame = selection.rect;
    preview.Invalidate();
}

// The mouse

/// From the control's coordinates into those of its picture. A point beside the control counts as one on its edge.
CPoint CScanDlg::ToPreviewPoint(CPoint point) const
{
    const CRect area = preview.GetClientArea();
    return CPoint(std::clamp(point.x, 0, area.right), std::clamp(point.y, 0, area.bottom)) - preview.GetOffset();
}

void CScanDlg::OnLeftButtonDown(uint32_t, CPoint point)
{
    if (HasPreview())
        selection.BeginDrag(ToPreviewPoint(point));
}

void CScanDlg::OnMouseMove(uint32_t, CPoint point)
{
    if (!HasPreview())
        return;
    const CPoint place = ToPreviewPoint(point);
    preview.ApplyCursor(LoadCursorById(selection.CursorAt(place)));
    if (selection.IsDragging()) {
        selection.Drag(place);
        ShowSelection();
    }
}

void CScanDlg::OnLeftButtonUp(uint32_t, CPoint point)
{
    selection.EndDrag(ToPreviewPoint(point));
    ShowSelection();
}

} // namespace vx
