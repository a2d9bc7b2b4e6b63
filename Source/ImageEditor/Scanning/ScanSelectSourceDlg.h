#pragma once

#include "Framework/Dialogs/Dialog.h"

class QListWidget;
class QPushButton;

namespace vx {

/// Lets the user choose his scanner. OK stores it in the settings; the scan dialog connects to it.
class CScanSelectSourceDlg : public CDialog
{
    VX_CLASS(CScanSelectSourceDlg, CDialog)

public:
    explicit CScanSelectSourceDlg(CWnd* parentWindow = nullptr);

    void OnInitDialog() override;
    void OnOK() override;
    void OnTimer(uint32_t id) override;

private:
    void StartRefresh();
    void OnRefreshed();
    void FillDeviceList();

    QListWidget* list = nullptr;
    QPushButton* refreshButton = nullptr;
};

/// Runs that dialog, and returns whether it has ended with OK.
bool SelectScanner(CWnd* parentWindow = nullptr);

} // namespace vx
