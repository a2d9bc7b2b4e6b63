#pragma once

#include "Framework/Document/MDIChildWnd.h"
#include "Framework/Document/ScrollView.h"
#include "ImageEditor/Editor/ImageDoc.h"
#include "ImageEditor/Editor/PagePixels.h"
#include "ImageEditor/Editor/SelectionTracker.h"
#include "ImageEditor/Editor/ZoomedPicture.h"

namespace vx {

/// The window around a CImageView.
class CImageFrame : public CMDIChildWnd
{
    VX_CREATABLE_CLASS(CImageFrame, CMDIChildWnd)

public:
    bool CreateClientView(CreateContext* context) override;
};

/// Shows the current page of a CImageDoc at a zoom, and works on it with the document's tool.
///
/// Page pixels are those of the image, view pixels those of the zoomed one; both count from the page's top-left corner.
/// The tracker is in view pixels. Around a floating selection it only follows what the document says in page pixels, so
/// that the selection neither moves nor changes its size with the zoom.
class CImageView : public CScrollView
{
    VX_CREATABLE_CLASS(CImageView, CScrollView)

public:
    CImageDoc& GetImageDocument() const { return *static_cast<CImageDoc*>(GetDocument()); }
    int GetZoom() const; ///< In percent.

    // Showing, zooming and printing: ImageView.cpp

    static void RegisterCommands();
    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override;
    void OnViewActivation(bool activate, CView* activated, CView* deactivated) override;
    void OnDraw(CDC& context) override;
    void OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags) override;
    bool OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint) override;
    bool PreparePrinting(PrintJobInfo& job) override;
    void OnPrintPage(CDC& context, PrintJobInfo& job) override;

    // The tools: ImageViewTools.cpp

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override { OnLeftButtonDown(flags, point); }
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnRightButtonDown(uint32_t flags, CPoint point) override;
    void OnRightButtonDoubleClick(uint32_t flags, CPoint point) override { OnRightButtonDown(flags, point); }
    void OnRightButtonUp(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    bool OnCursorRequest(CWnd* window, int hitTest, uint32_t message) override;

protected:
    void OnControlWheelUp() override { SetZoomIndex(zoomIndex + 1); }
    void OnControlWheelDown() override { SetZoomIndex(zoomIndex - 1); }

private:
    static constexpr int FirstZoomIndex = 7;

    // ImageView.cpp
    bool HasPage() const { return GetDocument() != nullptr && GetImageDocument().GetPageCount() > 0; }
    CPoint ToView(CPoint pagePoint) const;
    CPoint ToPage(CPoint viewPoint) const;
    CRect ToPageArea(const CRect& viewRect) const;
    void InvalidateViewRect(CRect viewRect);

    bool SetZoomIndex(int index);
    void UpdatePictures();
    void FollowFloatingSelection();
    void OfferConversion();
    void DrawToolFeedback(QPainter& painter, const CRect& needed) const;

    void UpdateStatusPanes();
    void ShowPosition(CPoint pagePoint);
    void ShowSize(CSize pageDistance);
    void SetPaneText(int pane, const CString& text);

    // ImageViewTools.cpp
    CPoint PointerInView(CPoint clientPoint) { return clientPoint + GetDeviceScrollPosition(); }
    void ZoomAround(CPoint viewPoint, int step);
    void AutoScroll(CPoint clientPoint);
    void BeginSelecting(CPoint point, bool withRightButton);
    void DragSelection(CPoint point);
    void EndSelecting();
    void BeginStroke(CPoint point);
    void DragStroke(CPoint point);
    void EndStroke();

    bool HasSelection() const;
    CRect GetSelectedArea() const { return ToPageArea(tracker.GetNormalized()); }
    CRect GetAreaInsideOutline() const;
    CRect GetOutlineOfPage() const;
    void ResetSelection();
    void OnCrop();
    void OnCopy();
    void OnCut();
    void OnErase();
    void OnPaste();
    void OnSelectAll();
    void OnCancelSelection();

    int zoomIndex = FirstZoomIndex;
    ZoomedPicture pagePicture;
    bool wasConversionOffered = false;

    SelectionTracker tracker;
    ZoomedPicture floatingPicture;
    CPoint movingOrigin; ///< Where the floating selection was when its move began, in page pixels.
    CPoint pressedAt;    ///< In view pixels.
    Stroke stroke;       ///< What is being drawn with line, brush or deskew tool, in page pixels.
};

} // namespace vx
