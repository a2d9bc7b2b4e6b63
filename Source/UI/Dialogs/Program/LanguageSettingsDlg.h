#pragma once

#include "Framework/Dialogs/Dialog.h"

class QComboBox;

namespace vx {

/// Asks for the language of the program and stores it. Only Esc leaves it without: the next start then asks again.
class CLanguageSettingsDlg : public CDialog
{
    VX_CLASS(CLanguageSettingsDlg, CDialog)

public:
    CLanguageSettingsDlg();

    void OnOK() override;
    void OnClose() override;

private:
    void StoreChoice() const;

    QComboBox* languages = nullptr;
};

} // namespace vx
