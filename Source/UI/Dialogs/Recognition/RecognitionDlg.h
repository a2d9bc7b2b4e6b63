#pragma once

#include "Framework/Controls/ListBox.h"
#include "Framework/Dialogs/Dialog.h"
#include "ImageEditor/PreviewWnd.h"
#include "UI/Dialogs/Recognition/RecognitionRows.h"

namespace Ui {
class CRecognitionDlg;
}

namespace vx {

/// Asks which pages are to be recognised, and what is to be looked for on them. The options are settings of the
/// program, which it stores however it ends.
class CRecognitionDlg : public CDialog
{
    VX_CLASS(CRecognitionDlg, CDialog)

public:
    explicit CRecognitionDlg(CWnd* parentWindow = nullptr);

    CString startImage;    ///< A file whose pages the list begins with.
    CRecogList resultList; ///< After OK.
    /// When there is an image editor, the user may want the pages of a PDF file there first. The dialog then ends as
    /// cancelled, and leaves their file here.
    bool hasImageEditor = false;
    CString imageToEdit;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;
    void Cancel() override;

private:
    void Connect(Ui::CRecognitionDlg& newForm);
    void ExchangeSettings(bool store);
    void ShowRows(const RecognitionRows::Indices& selected = {});
    void UpdateControls();
    void ShowPreview();

    void OnAddFiles();
    int AddFileToList(CString path); ///< Returns how many pages it has added; the user has been told of a failure.
    bool WantsToEditConvertedPages();
    void OnRemoveFiles();
    void OnMove(int step);
    void OnGroupToScorePart();
    void OnSaveAs();

    Ui::CRecognitionDlg* form = nullptr; ///< While it has its window.
    RecognitionRows rows;
    CListBox list;
    CPreviewWnd preview;
};

} // namespace vx
