#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Dialogs/Staves/DrumSetTemplates.h"
#include "UI/Dialogs/Staves/DrumStatic.h"

namespace Ui {
class CDrumSetDlg;
}

namespace vx {

/// Edits a percussion map, with a tab for each number of staff lines. Templates hold the whole map.
class CDrumSetDlg : public CDialog
{
    VX_CLASS(CDrumSetDlg, CDialog)

public:
    explicit CDrumSetDlg(CWnd* parentWindow = nullptr);

    DrumSetMap map;     ///< It changes while the dialog runs: take it only after OK.
    int currentSet = 1; ///< The number of lines that is shown.

    const CDrumStatic& GetGrid() const { return grid; }

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

private:
    void OnTabChanged();
    void OnMapChanged();
    void ReplaceMap(const DrumSetMap& newMap);
    void OnLoadTemplate();
    void OnSaveTemplate();

    Ui::CDrumSetDlg* form = nullptr;
    DrumSetTemplates templates;
    CDrumStatic grid{map};
};

} // namespace vx
