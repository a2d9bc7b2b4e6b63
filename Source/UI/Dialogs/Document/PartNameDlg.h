#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks for the name of a part.
class CPartNameDlg : public CDialog
{
    VX_CLASS(CPartNameDlg, CDialog)

public:
    explicit CPartNameDlg(CWnd* parentWindow = nullptr);

    CString name;

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
