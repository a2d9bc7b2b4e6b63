/*
 * Gives the dialog's button for opening the pages a result of its own, and asks with a warning
 * before pages are discarded.
 */
#include "ImageEditor/Scanning/PostScanDlg.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/WinApi/MessageBox.h"
#include "forms/ui_CPostScanDlg.h"

namespace vx {

CPostScanDlg::CPostScanDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CPostScanDlg>(*this, [this](Ui::CPostScanDlg& form) {
        form.btnOpen->window()->setWindowFlag(Qt::FramelessWindowHint);
        connect(form.btnOpen, &QPushButton::clicked, this, &CPostScanDlg::OnOpenPages);
    });
}

bool MayDiscardScannedPages(size_t count)
{
    // A free function has no tr(), so the context is named here. The number goes in after
    // translation.
    const QString text =
        QCoreApplication::translate("CPostScanDlg", "Discard the scanned pages?\nNumber of pages scanned: %1");
    return MessageBoxText(CString(text.arg(count)), box::YesNo | box::Warning) == answer::Yes;
}

} // namespace vx
