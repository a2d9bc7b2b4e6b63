#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks what to do when the file that a conversion would write is there already.
class CPdfToTiffFileExistDlg : public CDialog
{
    VX_CLASS(CPdfToTiffFileExistDlg, CDialog)

public:
    enum Choice : int32_t
    {
        ConvertAgain,
        UseExistingFile
    };

    explicit CPdfToTiffFileExistDlg(const CString& path);

    int32_t choice = ConvertAgain;

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    CString path;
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
