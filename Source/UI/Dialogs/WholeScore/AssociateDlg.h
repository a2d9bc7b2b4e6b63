#pragma once

#include "Framework/Controls/ListBox.h"
#include "Framework/Controls/ListCtrl.h"
#include "Framework/Dialogs/Dialog.h"
#include "ImageEditor/PreviewWnd.h"

#include <vector>

namespace vx {

/// A page of an image file, and the page of a score that it belongs to.
struct CImgItem
{
    CString strPath;    ///< Empty when there is no image.
    int nImagePage = 0; ///< In that file, from 1.
    int nPageCount = 0; ///< Of that file. It stays when the image is taken away; 0 says that there never was one.
    int nPart = 0;
    int nPage = 0;     ///< In that part, from 0.
    size_t nImage = 0; ///< Its index among the part's images.
};
using CImgList = std::vector<CImgItem>;

/// Pairs the pages of image files with the pages of a score.
class CAssociateDlg : public CDialog
{
    VX_CLASS(CAssociateDlg, CDialog)

public:
    explicit CAssociateDlg(CWnd* parentWindow = nullptr);

    CImgList pages; ///< One for each page of the score. Cancel does not take its changes back.
    int nPartCount = 1;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void AddImageFile(CString path);
    void SetImageCell(int row);
    void OnImageSelChange();
    void OnLoadImage();
    void OnAssociate();
    void OnDisassociate();

    CImgList images; ///< Those that are loaded and not yet paired, in the order of their list.
    CListBox imageList;
    CListCtrl pageTable;
    CPreviewWnd preview;
};

} // namespace vx
