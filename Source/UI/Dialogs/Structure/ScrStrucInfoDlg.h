#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Tells where a box of a score structure comes from, and asks for its name.
class CScrStrucInfoDlg : public CDialog
{
    VX_CLASS(CScrStrucInfoDlg, CDialog)

public:
    explicit CScrStrucInfoDlg(CWnd* parentWindow = nullptr);

    CString info;
    CString name;
    bool isNameEditable = true;

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
