#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Framework/GDI/Bitmap.h"
#include "ImageEditor/Gear.h"
#include "ImageEditor/ScanViewPainter.h"

namespace vx {

/// The scan view window: floats over the main window, which owns it, and shows a part of the scanned page that belongs
/// to the score. Keeps its place, zoom and options in the settings profile while it is hidden.
class CZoomWnd : public CDialog
{
    VX_CLASS(CZoomWnd, CDialog)

public:
    explicit CZoomWnd(CWnd* parentWindow = nullptr);
    ~CZoomWnd() override;

    void SetView(ScanViewPainter* newPainter); ///< null: none; the window is then empty
    ScanViewPainter* GetView() const { return painter; }

    // The page image

    /// Loads a page of a file, counted from 1, unless it was the last one asked for. False when nothing was loaded.
    bool SetImage(const CString& path, int page);
    void ClearImage();
    const CGear* GetLoadedImage() const; ///< null without a page
    /// The page in this size; its paper can be seen through. Null without a page.
    const CBitmap* GetZoomedBitmap(int percent);

    // What is shown of it

    CPoint GetViewPoint() const { return viewPoint; }
    void SetViewPoint(CPoint point);

    int GetZoomPercent() const;
    static int ZoomIndexOfCommand(uint32_t command); ///< of the zoom commands; -1 for any other
    bool IsZoomSet(int index) const;
    void SetZoomMode(int index);

    static constexpr uint32_t ShowImage = 0x100;
    static constexpr uint32_t ShowScore = 0x200;
    static constexpr uint32_t FollowMouse = 0x10000;
    bool HasOption(uint32_t option) const { return (flags & option) != 0; }
    void SetOptionBits(uint32_t mask, uint32_t bits); ///< of the mask, exactly these bits are set

    // Replaced operations

    void OnInitDialog() override;
    void OnDraw(CDC& context) override;
    void OnClose() override;
    void OnShowWindow(bool shown, uint32_t reason) override;
    void OnRightButtonDown(uint32_t flags, CPoint point) override;

protected:
    QWidget* GetCanvas() const override;

private:
    void Refresh();
    void RestorePlace();

    ScanViewPainter* painter = nullptr;
    QPointer<QWidget> frame;
    uint32_t flags = 0x10102; ///< the options, and in the low byte the zoom: the number by which the page is divided

    CGear gear;
    CString imagePath;
    int imagePage = 0;
    CBitmap zoomedBitmap;
    int zoomedPercent = 0; ///< of the bitmap; 0 when there is none
    CPoint viewPoint;
};

} // namespace vx
