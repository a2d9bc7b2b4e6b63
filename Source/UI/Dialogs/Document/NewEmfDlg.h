#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Score/Layout/DocumentPageSetup.h"
#include "Score/Templates/NewScoreParams.h"
#include "Score/Templates/SystemTemplates.h"

namespace Ui {
class CNewEmfDlg;
}

namespace vx {

/// Asks what a new score or a new part is to be like. Its members are what CScore builds them from.
class CNewEmfDlg : public CDialog
{
    VX_CLASS(CNewEmfDlg, CDialog)

public:
    explicit CNewEmfDlg(CWnd* parentWindow = nullptr);

    /// Runs it for a part that joins a score: with fewer kinds of systems, and without title, composer and tempo.
    int RunModalForPart();

    SystemTemplateList templates;
    NewScoreParams params;
    SystemLayout layout;
    DocumentPageSetup pageSetup;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void ListSystemTypes();
    bool IsCustom() const;
    void ApplySystemTemplate();
    void ShapeCustomLayout();

    void OnSelChangeScoreType();
    void OnPageSetup();
    void OnTempo();

    Ui::CNewEmfDlg* form = nullptr;
    bool isForPart = false;
};

} // namespace vx
