#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Dialogs/Staves/TabTemplates.h"

#include <array>

class QComboBox;
class QLabel;

namespace Ui {
class CCustTabDlg;
}

namespace vx {

TabTuning InitTabTuning(); ///< That of a guitar.

/// Edits the tuning of a tablature, and names the template that has it.
class CCustTabDlg : public CDialog
{
    VX_CLASS(CCustTabDlg, CDialog)

public:
    explicit CCustTabDlg(CWnd* parentWindow = nullptr);

    TabTuning tuning = InitTabTuning();

    void OnInitDialog() override;
    void OnTimer(uint32_t id) override;
    void OnOK() override;

private:
    struct StringControls
    {
        QLabel* label;
        QComboBox* pitches; ///< with the highest note first
    };

    void PrepareStrings();
    void ShowTuning(const TabTuning& shown); ///< The strings beyond it keep their pitches, unseen.
    TabTuning GetShownTuning();
    void ShowStringRows();
    void UpdateTemplateName();
    void OnLoadTemplate();
    void OnSaveTemplate();

    Ui::CCustTabDlg* form = nullptr;
    std::array<StringControls, TabTemplates::MostStrings> strings = {};
    TabTemplates templates;
};

} // namespace vx
