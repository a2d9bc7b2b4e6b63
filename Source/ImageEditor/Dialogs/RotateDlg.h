#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks by which angle a page is to be turned.
class CRotateDlg : public CDialog
{
    VX_CLASS(CRotateDlg, CDialog)

public:
    explicit CRotateDlg(CWnd* parentWindow = nullptr);

    double angle = 45;  ///< In degrees, counter-clockwise.
    bool expand = true; ///< The page grows to hold all of the turned one; otherwise it is clipped to its size.

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
