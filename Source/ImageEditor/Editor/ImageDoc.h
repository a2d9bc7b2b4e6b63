#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Document/Document.h"
#include "Framework/GDI/ColorRef.h"
#include "ImageEditor/ToolkitImage.h"

namespace vx {

struct Stroke;

/// As the settings store it, and in the order of the tools' commands.
enum class ImageTool
{
    None,
    Select,
    Line,
    Brush,
    Deskew,
    Zoom
};

/// The pages of one image file in the image editor, each of them bilevel or 8-bit grey, with what its views share: the
/// current page, the tool and the floating selection. All places are in pixels of the page.
///
/// Every change is made to the current page and tells the views. The last one can be undone until the page is left.
class CImageDoc : public CDocument
{
    VX_CREATABLE_CLASS(CImageDoc, CDocument)

public:
    static constexpr int MaxPages = 128;

    /// What the views are told.
    enum Hint : int64_t
    {
        PixelsChanged = 0,
        OtherPage,      ///< What was selected on the page before means nothing here.
        SelectionMoved, ///< Only the place of the floating selection is new.
        ToolChanged
    };

    CImageDoc(); ///< Begins with the tool and pen of the last document that was closed.
    ~CImageDoc() override;

    // Pages, undo, tools and commands: ImageDoc.cpp

    int GetPageCount() const { return int(pages.size()); }
    int GetCurrentPageIndex() const { return currentPage; }
    const ToolkitImage* GetPage(int index) const; ///< Null when there is no such page.
    const ToolkitImage* GetCurrentPageImage() const { return GetPage(currentPage); }
    bool IsCurrentPageBilevel() const;
    bool AllPagesBilevel() const;
    bool AppendPage(ToolkitImage image); ///< Refuses an empty one, and any beyond MaxPages. Tells no view.
    bool SetCurrentPage(int index);      ///< A floating selection comes along.
    void OnDeletePage();

    void OnUndo(); ///< Also brings back the page that has just been deleted.
    void OnRedo();

    ImageTool GetTool() const { return tool; }
    void SetModeAndRefresh(ImageTool newTool); ///< Only the select tool keeps a floating selection.
    void EndTransientTool();                   ///< Deskewing gives way to selecting, zooming to the brush.
    int GetPenWidth() const { return penWidth; }
    ColorRef GetPenColour() const { return penColour; }

    static void RegisterCommands();

    // Changes of pixels: ImageDocOperations.cpp

    void OnInvert();
    bool Rotate(double degrees, bool expand);  ///< Counter-clockwise. Without `expand` the page keeps its size.
    bool DeskewByLine(CPoint from, CPoint to); ///< Turns the page so that this line becomes level.
    void OnConvertToBW();                      ///< Asks for the threshold.
    void OfferConversionOfNewPage();           ///< The same, of a page that was only opened.
    bool DrawStroke(const Stroke& stroke);
    bool EraseRect(const CRect& area);
    bool Crop(const CRect& area); ///< With a floating selection the page becomes that.

    // The floating selection is a piece that was lifted or pasted. It is no part of the page until it is dropped.

    bool HasFloatingSelection() const { return !selectionImage.IsEmpty(); }
    const ToolkitImage& GetSelectionImage(); ///< In the depth of the current page; empty without a selection.
    CPoint GetSelectionPlace() const { return selectionPlace; }
    bool IsSelectionTransparent() const { return isTransparent && IsCurrentPageBilevel(); }

    bool LiftSelection(const CRect& area, bool erase); ///< With `erase` it leaves the area white.
    void MoveSelection(CPoint place);
    void DropSelection();
    void DiscardSelection();
    bool CopyToClipboard(const CRect& area) const; ///< Copies the floating selection when there is one.
    bool PasteFromClipboard(CPoint place);

    // Files: ImageDocFiles.cpp

    void ClearContents() override;
    bool OnOpenDocument(const CString& openPath) override; ///< A PDF file is converted, and the result opened instead.
    bool OnSaveDocument(const CString& savePath) override; ///< Drops a floating selection first.
    bool SaveAs(const CString& givenPath, bool replace) override;

private:
    ToolkitImage& CurrentPage() { return pages[size_t(currentPage)]; }
    void SetSelectionImage(ToolkitImage image);
    bool IsDeletedPageBack() const { return deletedPage >= 0 && undoImage.IsEmpty(); }
    bool SaveUndo();
    bool SaveUndoForSelection();
    void SwapCurrentPage(ToolkitImage& from, ToolkitImage& to);
    void OnPageLeft();
    void OnPageChanged();

    void SetPen(int width, ColorRef colour);
    void SetTransparent(bool on);
    void OnRotate(int command);
    enum class Conversion
    {
        None,
        AsProposed,
        OfHisOwn
    };
    Conversion ConvertAsAsked();
    /// Each page has a threshold of its own. Given is by how much the user wants it above the proposed one.
    void ConvertPages(int darker, bool allPages);
    void OnImageInfo();

    int DefaultSaveFormat() const;
    bool CanSaveTo(const CString& savePath);
    bool AskSaveFile(CString& savePath, bool replace);

    ImageList pages;
    int currentPage = 0;
    int saveFormat = 0;   ///< An ImageFileFormat, or whatever else the file had; 0 in a new document.
    CString saveFailure;  ///< Why the last save failed.
    CString overlongFile; ///< The file that it was read from, when that has more pages than were opened.

    ToolkitImage undoImage;
    /// Where the undo image was a page of its own, or that page is again now, without an undo image; else negative.
    int deletedPage = -1;
    ToolkitImage redoImage;
    ToolkitImage selectionImage;
    ToolkitImage selectionInOtherDepth; ///< Made when a page first needs it.
    CPoint selectionPlace;
    /// The undo image is the page from before the selection came: lifting, moving and dropping are one step.
    bool isUndoFromBeforeSelection = false;

    ImageTool tool;
    int penWidth;
    ColorRef penColour;
    bool isTransparent;
};

} // namespace vx
