#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks what to do when the file that a conversion would write is there already. That one always stays: it may be the
/// user's work, or show the pages of a former PDF file of the same name, which a score still needs.
class CPdfToTiffFileExistDlg : public CDialog
{
    VX_CLASS(CPdfToTiffFileExistDlg, CDialog)

public:
    enum Choice : int32_t
    {
        ConvertAgain, ///< to another file
        UseExistingFile
    };

    CPdfToTiffFileExistDlg(const CString& path, bool hasConvertedPages);

    int32_t choice = UseExistingFile;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

private:
    CString path;
    bool hasConvertedPages;
};

/// Tells which file is being converted, and where it goes. Has no buttons.
class CPDFtoTIFFDlg : public CDialog
{
    VX_CLASS(CPDFtoTIFFDlg, CDialog)

public:
    CPDFtoTIFFDlg(const CString& pdfPath, const CString& tiffPath);

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    CString pdfPath;
    CString tiffPath;
};

} // namespace vx
