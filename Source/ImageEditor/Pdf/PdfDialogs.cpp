/*
 * Moves the paths given to the two constructors into the controls of their forms, and the answer
 * of the first dialog through its radio buttons. ExchangeData ties members to controls by number.
 */
#include "ImageEditor/Pdf/PdfDialogs.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CPDFtoTIFFDlg.h"
#include "forms/ui_CPdfToTiffFileExistDlg.h"

namespace vx {

namespace {

// These must match the control numbers in the forms. Both dialogs use FirstPath.
enum Control
{
    ChoiceButtons = 1179,
    FirstPath = 1185,
    SecondPath = 1186
};

} // namespace

CPdfToTiffFileExistDlg::CPdfToTiffFileExistDlg(const CString& path, bool hasConvertedPages)
    : path(path), hasConvertedPages(hasConvertedPages)
{
    SetForm<Ui::CPdfToTiffFileExistDlg>(*this);
}

void CPdfToTiffFileExistDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // Found by its object name: findChild returns null once the form calls the label something
    // else.
    GetWidget()->findChild<QLabel*>(QStringLiteral("static1"))->setVisible(hasConvertedPages);
}

void CPdfToTiffFileExistDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeText(exchange, FirstPath, path);
    DataExchangeRadio(exchange, ChoiceButtons, choice);
}

CPDFtoTIFFDlg::CPDFtoTIFFDlg(const CString& pdfPath, const CString& tiffPath) : pdfPath(pdfPath), tiffPath(tiffPath)
{
    SetForm<Ui::CPDFtoTIFFDlg>(*this);
}

void CPDFtoTIFFDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeText(exchange, FirstPath, pdfPath);
    DataExchangeText(exchange, SecondPath, tiffPath);
}

} // namespace vx
