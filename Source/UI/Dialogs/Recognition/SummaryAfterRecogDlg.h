#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Recognition/builder/RecogSummary.h"

namespace vx {

/// Tells how many systems were recognised, and how large they are: systems that were split or joined by mistake show
/// in these figures. Its buttons lead to where that is mended.
class CSummaryAfterRecogDlg : public CDialog
{
    VX_CLASS(CSummaryAfterRecogDlg, CDialog)

public:
    /// Its answers beside OK and Cancel.
    enum Remedy
    {
        OpenImageEditor = 3,
        OpenSuperSystem = 4
    };

    /// The buttons of the remedies that are not named are grey.
    explicit CSummaryAfterRecogDlg(const RecogSummary& summary, std::vector<Remedy> available = {},
                                   CWnd* parentWindow = nullptr);

    bool hideReports = false; ///< Also after another answer than OK.

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    CString report;
    CString info;
};

} // namespace vx
