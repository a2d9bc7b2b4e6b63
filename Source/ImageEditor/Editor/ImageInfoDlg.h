#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "ImageEditor/PreviewWnd.h"

namespace vx {

/// Tells where a page image comes from, how large it is and how fine, and shows it small.
class CImageInfoDlg : public CDialog
{
    VX_CLASS(CImageInfoDlg, CDialog)

public:
    /// The image may be of any kind. The first page of a file is 1.
    CImageInfoDlg(const ToolkitImage& image, const CString& path, int pageNumber, CWnd* parentWindow = nullptr);

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override; ///< Remembers the unit.

private:
    void SetFileInfo(const CString& path);
    void OnUnitChanged();
    void UpdateFields();

    CPreviewWnd preview;
    ToolkitImage bilevel;
    int32_t bitsPerPixel;
    int32_t page;
    CString title;
    CString type;
    CString folder;
    int32_t unit = 0; ///< As app_setting::ImageSizeUnit.
};

/// Runs that dialog for a page of a file, counted from 0. Shows nothing when the page cannot be read.
void ShowImageFileInfo(const CString& path, int pageIndex);

} // namespace vx
