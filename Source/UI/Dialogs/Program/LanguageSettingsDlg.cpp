/*
 * Lists the available languages, preselects one, and stores the selected name both on OK and on
 * closing; the Esc shortcut goes to Cancel instead, past StoreChoice.
 */
#include "UI/Dialogs/Program/LanguageSettingsDlg.h"

#include "App/LanguageManager.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "forms/ui_CLanguageSettingsDlg.h"

#include <QLocale>

namespace vx {

CLanguageSettingsDlg::CLanguageSettingsDlg()
{
    SetForm<Ui::CLanguageSettingsDlg>(*this, [this](Ui::CLanguageSettingsDlg& form) {
        languages = form.comboBox;
        for (const UiLanguage language : LanguageManager::GetAvailableLanguages())
            languages->addItem(GetLanguageDisplayName(language).ToQString());
        const UiLanguage chosen = GetUiLanguage();
        // With no choice made yet, the system's language is offered. The cast needs UiLanguage to
        // share its numbers with QLocale::Language.
        const auto offered = chosen != UiLanguage::NotChosen ? chosen : UiLanguage(QLocale::system().language());
        languages->setCurrentText(GetLanguageDisplayName(offered).ToQString());
        CreateShortcut(
            QKeySequence::Cancel, languages->window(), [this] { Cancel(); }, Qt::WindowShortcut);
    });
}

void CLanguageSettingsDlg::OnOK()
{
    StoreChoice();
    CDialog::OnOK();
}

void CLanguageSettingsDlg::OnClose()
{
    StoreChoice();
    CDialog::OnClose();
}

// The language is found by its displayed name, not by its place in the list.
void CLanguageSettingsDlg::StoreChoice() const { LanguageManager::SetUiLanguageByName(languages->currentText()); }

} // namespace vx
