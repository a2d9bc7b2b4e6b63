#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks how many empty lines are to follow the music of a part.
class CAddEmptyPagesDlg : public CDialog
{
    VX_CLASS(CAddEmptyPagesDlg, CDialog)

public:
    explicit CAddEmptyPagesDlg(CWnd* parentWindow = nullptr);

    int32_t nSystems = 3;
    int32_t nMeasuresPerSystem = 3;

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
