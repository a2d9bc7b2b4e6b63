/*
 * Two dialogs that offer the names of templates in a combo box and hand the user's choice back in
 * m_strName. The names move into the closure that fills the box, so the caller's list is not
 * needed afterwards.
 */
#include "UI/Dialogs/Staves/TemplateNameDialogs.h"

#include "Framework/Dialogs/DataExchange.h"
#include "forms/ui_CLoadTemplateDlg.h"
#include "forms/ui_CSaveTemplateDlg.h"

namespace vx {

namespace {

void ListTemplates(QComboBox& box, const std::vector<CString>& names)
{
    for (const CString& name : names)
        box.addItem(name.ToQString());
}

} // namespace

CLoadTemplateDlg::CLoadTemplateDlg(std::vector<CString> names, CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::AtLeast, Size::Fixed);
    SetForm<Ui::CLoadTemplateDlg>(
        *this, [names = std::move(names)](Ui::CLoadTemplateDlg& form) { ListTemplates(*form.templateCombo, names); });
}

void CLoadTemplateDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int NameList = 2177;
    DataExchangeComboText(exchange, NameList, m_strName);
}

CSaveTemplateDlg::CSaveTemplateDlg(std::vector<CString> names, CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CSaveTemplateDlg>(*this, [names = std::move(names)](Ui::CSaveTemplateDlg& form) {
        ListTemplates(*form.newTemplateName, names);
        // A combo box selects the first item added to it. Without this the first template would
        // stand there as the name to save under.
        form.newTemplateName->setCurrentIndex(-1);
        form.newTemplateName->setCompleter(nullptr); // it would complete a new name to one that is then overwritten
    });
}

void CSaveTemplateDlg::ReportFailure(CWnd& window, const QString& path)
{
    window.ShowMessageBox(CString(tr("The template could not be saved in %1.").arg(path)), nullptr, box::Error);
}

void CSaveTemplateDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int NameBox = 2176;
    DataExchangeComboText(exchange, NameBox, m_strName);
}

void CSaveTemplateDlg::OnOK()
{
    // The text has to be fetched before the test, which would otherwise see an old name. The
    // dialog stays open for "  ", while " a " is accepted with its spaces.
    ExchangeDialogData(true);
    if (!m_strName.ToQString().trimmed().isEmpty())
        CDialog::OnOK();
}

} // namespace vx
