#include "ImageEditor/Scanning/PostScanDlg.h"

#include "forms/ui_CPostScanDlg.h"

namespace vx {

CPostScanDlg::CPostScanDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CPostScanDlg>(*this, [this](Ui::CPostScanDlg& form) {
        form.btnOpen->window()->setWindowFlag(Qt::FramelessWindowHint);
        connect(form.btnOpen, &QPushButton::clicked, this, &CPostScanDlg::OnOpenPages);
    });
}

} // namespace vx
