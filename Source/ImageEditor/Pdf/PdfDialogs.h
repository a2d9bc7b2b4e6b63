#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks what to do when the file that a conversion would write is there already. Only pages that were converted before
/// are offered for deletion; any other file may be the user's work.
class CPdfToTiffFileExistDlg : public CDialog
{
    VX_CLASS(CPdfToTiffFileExistDlg, CDialog)

public:
    enum Choice : int32_t
    {
        ConvertAgain, ///< to another file, unless this one holds converted pages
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
