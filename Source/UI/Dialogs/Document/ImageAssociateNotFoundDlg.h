#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks what to do about the scanned pages of a score that are no longer where they were.
class CImageAssociateNotFoundDlg : public CDialog
{
    VX_CLASS(CImageAssociateNotFoundDlg, CDialog)

public:
    enum Choice : int32_t
    {
        Search,
        AssociateByHand,
        Ignore
    };

    explicit CImageAssociateNotFoundDlg(CWnd* parentWindow = nullptr);

    int32_t choice = Ignore;

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
