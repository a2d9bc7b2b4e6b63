#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks for the name of a new text style.
class CTextStylesNewDlg : public CDialog
{
    VX_CLASS(CTextStylesNewDlg, CDialog)

public:
    explicit CTextStylesNewDlg(CWnd* parentWindow = nullptr);

    CString name;

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
