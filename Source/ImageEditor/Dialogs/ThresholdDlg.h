#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Asks for the grey level that parts ink from paper: darker pixels become black.
class CThresholdDlg : public CDialog
{
    VX_CLASS(CThresholdDlg, CDialog)

public:
    static constexpr int Preview = 2012; ///< The answer of the Preview button; the values are taken, as with OK.

    explicit CThresholdDlg(CWnd* parentWindow = nullptr);

    void HideDescription() { showDescription = false; }

    int32_t threshold = 0; ///< 0 to 255
    bool showApplyToAll = true;
    bool applyToAll = true;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

private:
    void ShowPercent(int level);
    void OnPreview();

    bool showDescription = true;
};

/// Asks for the threshold of one page. Returns the proposed one when the user cancels.
int AskThresholdLevel(int proposed);

} // namespace vx
