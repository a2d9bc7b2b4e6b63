// What changes the pixels of a page, and what moves them between page, floating selection and clipboard.

#include "Framework/Platform/Clipboard.h"
#include "ImageEditor/Dialogs/RotateDlg.h"
#include "ImageEditor/Dialogs/ThresholdDlg.h"
#include "ImageEditor/DibConversion.h"
#include "ImageEditor/Editor/ImageDoc.h"
#include "ImageEditor/Editor/ImageInfoDlg.h"
#include "ImageEditor/Editor/PagePixels.h"
#include "ImageEditor/Editor/PleaseWait.h"
#include "ImageEditor/ImageConversion.h"
#include "ImageEditor/ImageRotation.h"
#include "ImageEditor/PageLight.h"
#include "Resources/Commands.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QtMath>

#include <cmath>

namespace vx {

// Whole pages

void CImageDoc::OnInvert()
{
    const PleaseWait wait;
    // SaveUndo answers false in an empty document, which keeps CurrentPage from reaching for a
    // page that does not exist.
    if (SaveUndo() && InvertImage(CurrentPage()) == ImageOk)
        OnPageChanged();
    EndTransientTool();
}

void CImageDoc::OnRotate(int command)
{
    if (pages.empty())
        return;
    if (command != commands::RotateImageByAngle) {
        Rotate(command == commands::RotateImageLeft ? 90 : -90, true);
        EndTransientTool();
    }
    else if (CRotateDlg dialog; dialog.RunModal() == answer::Ok && dialog.angle != 0) {
        Rotate(dialog.angle, dialog.expand);
    }
}

bool CImageDoc::Rotate(double degrees, bool expand)
{
    const PleaseWait wait;
    if (!SaveUndo())
        return false;
    const bool isTurned =
        expand ? RotateImageInPlace(CurrentPage(), degrees) == ImageOk : RotateKeepingSize(CurrentPage(), degrees);
    if (isTurned)
        OnPageChanged();
    return isTurned;
}

bool CImageDoc::DeskewByLine(CPoint from, CPoint to)
{
    // A level line needs no turn, and a vertical one has no slope to divide by. The angle is the
    // same whichever end comes first: between (0, 0) and (100, 10) the slope is 0.1 both ways, and
    // the page turns by about 5.7 degrees.
    if (from.x == to.x || from.y == to.y)
        return false;
    return Rotate(qRadiansToDegrees(std::atan(double(to.y - from.y) / (to.x - from.x))), false);
}

/// During a preview the converted page stands in the place of the grey one, until the dialog has ended again.
void CImageDoc::OnConvertToBW() { ConvertAsAsked(); }

/// With the threshold that was proposed, the page is what recognition makes of its file: the user has changed nothing.
void CImageDoc::OfferConversionOfNewPage()
{
    // Converting marks the document modified through OnPageChanged, so the old state is read
    // first.
    const bool wasModified = IsModified();
    if (ConvertAsAsked() == Conversion::AsProposed)
        SetModified(wasModified);
}

// Shows previews as often as they are wanted, and converts only on OK. Each preview is made from a
// grey copy whose shadows were taken out once, not from the preview before it.
CImageDoc::Conversion CImageDoc::ConvertAsAsked()
{
    if (pages.empty() || IsCurrentPageBilevel())
        return Conversion::None;
    CThresholdDlg dialog;
    dialog.HideDescription();
    dialog.showApplyToAll = GetPageCount() > 1;
    ToolkitImage page;
    if (CopyImage(page, CurrentPage()) != ImageOk)
        return Conversion::None;
    TakeShadowsFromPage(page);
    const int proposed = FindAutoThreshold(page);
    dialog.threshold = proposed;

    int result = dialog.RunModal();
    const bool wasPreviewed = result == CThresholdDlg::Preview;
    // The converted image and the current page change places before the dialog runs and again
    // after it, so the grey page is back whenever the loop ends. The views are told directly,
    // because OnPageChanged would mark the document modified. A failed preview leaves the result
    // at Preview, which then counts as cancelling.
    for (ToolkitImage shown; result == CThresholdDlg::Preview;) {
        if (ThresholdImage(shown, page, dialog.threshold) != ImageOk)
            break;
        std::swap(shown, CurrentPage());
        NotifyAllViews(nullptr, PixelsChanged);
        result = dialog.RunModal();
        std::swap(shown, CurrentPage());
    }
    if (wasPreviewed)
        NotifyAllViews(nullptr, PixelsChanged);
    if (result != answer::Ok)
        return Conversion::None;
    // Hands on the difference, not the level: with 120 proposed and 135 chosen, a page whose own
    // proposal is 90 gets 105.
    ConvertPages(dialog.threshold - proposed, dialog.applyToAll);
    return dialog.threshold == proposed ? Conversion::AsProposed : Conversion::OfHisOwn;
}

/// One level for all would blacken the shadows of a darker page, for good: only the current one can be brought back.
void CImageDoc::ConvertPages(int darker, bool allPages)
{
    const PleaseWait wait;
    if (!SaveUndo())
        return;
    for (ToolkitImage& page : pages)
        if (allPages || &page == &CurrentPage()) {
            TakeShadowsFromPage(page);
            ConvertToBilevel(page, FindAutoThreshold(page) + darker);
        }
    OnPageChanged();
    EndTransientTool();
}

void CImageDoc::OnImageInfo()
{
    if (!pages.empty())
        CImageInfoDlg(CurrentPage(), path.IsEmpty() ? title : path, currentPage + 1).RunModal();
}

// Parts of a page

bool CImageDoc::DrawStroke(const Stroke& stroke)
{
    const PleaseWait wait;
    // Tested before SaveUndo, which would throw away the undo and redo images for a stroke that
    // misses the page.
    if (pages.empty() || !stroke.GetBounds().IntersectWith(BoundsOf(CurrentPage())))
        return false;
    if (!SaveUndo() || !PaintStroke(CurrentPage(), stroke))
        return false;
    OnPageChanged();
    return true;
}

bool CImageDoc::EraseRect(const CRect& area)
{
    const PleaseWait wait;
    if (area.IsEmpty() || !SaveUndo())
        return false;
    WhitenArea(CurrentPage(), area);
    OnPageChanged();
    return true;
}

bool CImageDoc::Crop(const CRect& area)
{
    if (pages.empty())
        return false;
    const PleaseWait wait;
    const ToolkitImage& floating = GetSelectionImage();
    // Copied before any undo state is touched, so an area without pixels costs nothing. The
    // floating piece has to be copied too, as the reference leads to a member that is cleared
    // below.
    ToolkitImage kept = floating.IsEmpty() ? CopyArea(CurrentPage(), area) : CopyArea(floating, BoundsOf(floating));
    if (kept.IsEmpty() || !SaveUndoForSelection())
        return false;
    CurrentPage() = std::move(kept);
    SetSelectionImage({});
    OnPageChanged();
    return true;
}

// The floating selection

/// The selection itself keeps its depth: it may go on to a page that has another one.
const ToolkitImage& CImageDoc::GetSelectionImage()
{
    // Pages come in two depths, so one converted copy is enough. It is made by the first call that
    // needs it and kept for later ones. If the conversion fails the answer is empty, and
    // DropSelection then leaves the piece floating.
    if (!HasFloatingSelection() || IsBilevel(selectionImage) == IsCurrentPageBilevel())
        return selectionImage;
    if (ToolkitImage copy; selectionInOtherDepth.IsEmpty() && CopyImage(copy, selectionImage) == ImageOk &&
                           MatchDepth(copy, CurrentPage()))
        selectionInOtherDepth = std::move(copy);
    return selectionInOtherDepth;
}

void CImageDoc::SetSelectionImage(ToolkitImage image)
{
    selectionImage = std::move(image);
    // The converted copy belongs to the old piece; if it stayed, GetSelectionImage would go on
    // answering it for the new one.
    selectionInOtherDepth = {};
}

bool CImageDoc::LiftSelection(const CRect& area, bool erase)
{
    ToolkitImage piece = pages.empty() ? ToolkitImage() : CopyArea(CurrentPage(), area);
    if (piece.IsEmpty() || !SaveUndoForSelection())
        return false;
    SetSelectionImage(std::move(piece));
    // An area that begins at (-5, 10) holds pixels only from x = 0 on, so its piece is placed at
    // (0, 10).
    selectionPlace = {std::max(area.left, 0), std::max(area.top, 0)};
    if (erase)
        WhitenArea(CurrentPage(), area);
    OnPageChanged();
    return true;
}

void CImageDoc::MoveSelection(CPoint place)
{
    selectionPlace = place;
    NotifyAllViews(nullptr, SelectionMoved);
}

void CImageDoc::DropSelection()
{
    const ToolkitImage& piece = GetSelectionImage();
    // While the flag from lifting or pasting still stands, the older copy is kept, and one undo
    // takes back both steps. After a turn to another page OnPageLeft has cleared the flag, and
    // that page is copied here.
    if (piece.IsEmpty() || !SaveUndoForSelection())
        return;
    const PleaseWait wait;
    // The piece is a reference to a member that SetSelectionImage empties, so pasting comes first.
    PasteImage(CurrentPage(), piece, selectionPlace, IsSelectionTransparent());
    SetSelectionImage({});
    OnPageChanged();
}

void CImageDoc::DiscardSelection()
{
    if (!HasFloatingSelection())
        return;
    // An area that lifting has whitened stays white; the undo image from before the lift can still
    // bring it back.
    SetSelectionImage({});
    NotifyAllViews(nullptr, PixelsChanged);
}

// The clipboard. Its pictures are taken as images: as pixmaps they would have four bytes for each pixel.

bool CImageDoc::CopyToClipboard(const CRect& area) const
{
    if (pages.empty())
        return false;
    const PleaseWait wait;
    const QImage picture =
        HasFloatingSelection() ? ImageToQImage(selectionImage) : ImageToQImage(CopyArea(*GetCurrentPageImage(), area));
    if (!picture.isNull())
        QGuiApplication::clipboard()->setImage(picture);
    return !picture.isNull();
}

bool CImageDoc::PasteFromClipboard(CPoint place)
{
    if (pages.empty() || !ClipboardQueryImage())
        return false;
    const PleaseWait wait;
    QImage picture = QGuiApplication::clipboard()->image();
    if (picture.hasAlphaChannel()) // one with a palette would lose that on its way into grey
        picture.convertTo(QImage::Format_ARGB32);
    ToolkitImage piece = NewImageFromQImage(picture);
    // The page's pixels do not change before DropSelection, yet its undo image is saved here
    // already, so that pasting, moving and dropping are undone as one step.
    if (!PreparePage(piece) || !SaveUndoForSelection())
        return false;
    CopyImageResolution(piece, CurrentPage());
    SetSelectionImage(std::move(piece));
    selectionPlace = place;
    tool = ImageTool::Select;
    OnPageChanged();
    return true;
}

} // namespace vx
