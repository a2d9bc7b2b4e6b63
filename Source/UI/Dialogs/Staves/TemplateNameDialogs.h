#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <vector>

namespace vx {

/// Lets the user pick one of these names.
class CLoadTemplateDlg : public CDialog
{
    VX_CLASS(CLoadTemplateDlg, CDialog)

public:
    explicit CLoadTemplateDlg(std::vector<CString> names, CWnd* parentWindow = nullptr);

    CString m_strName; ///< Empty when there was none to pick.

    void ExchangeData(DataExchangeContext& exchange) override;
};

/// Asks for a name: a new one, or one of these. It does not take one that is only white space.
class CSaveTemplateDlg : public CDialog
{
    Q_OBJECT
    VX_CLASS(CSaveTemplateDlg, CDialog)

public:
    explicit CSaveTemplateDlg(std::vector<CString> names, CWnd* parentWindow = nullptr);

    CString m_strName;

    static void ReportFailure(CWnd& window, const QString& path);

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;
};

} // namespace vx
