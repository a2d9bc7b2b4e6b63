#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Resources/ResourceTables.h"

namespace Ui {
class CPaletteSelectorDlg;
}

namespace vx {

/// The window with all symbols, on a page for each family. It stays open beside the score, and comes back where it was.
class CPaletteSelectorDlg : public CDialog
{
    VX_CLASS(CPaletteSelectorDlg, CDialog)

public:
    explicit CPaletteSelectorDlg(CWnd* parentWindow = nullptr);

    void Show(bool shown);
    int GetCurrentPage() const;
    void SetCurrentPage(int page);
    void ShowPageOfCommand(CommandId command); ///< The present page stays when it has the symbol.

    void OnInitDialog() override;
    void OnShowWindow(bool shown, uint32_t reason) override;

private:
    void TurnToPage(int page);

    Ui::CPaletteSelectorDlg* form = nullptr;
};

} // namespace vx
