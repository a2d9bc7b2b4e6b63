#pragma once

#include "Framework/Dialogs/Dialog.h"

class QLabel;

namespace Ui {
class CTaskDlg;
}

namespace vx {

/// The task window: large buttons for the ways to begin work. Each runs a command of the program and ends the window.
class CTaskDlg : public CDialog
{
    VX_CLASS(CTaskDlg, CDialog)

public:
    CTaskDlg();
    ~CTaskDlg() override;

    void OnInitDialog() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void PrepareForm(Ui::CTaskDlg& form);

    QLabel* infoLine = nullptr;
    QString infoText; ///< What that line says while the pointer is on no button.
};

void CloseTaskWindow(); ///< Does nothing when none is open.

} // namespace vx
