/*
 * Shows the pages of a property map in one dialog, with a list that chooses the page. The form is
 * filled while it is being made, from the map's settings; OK writes them back and saves them
 * before the dialog ends. Restoring defaults changes the settings and then has the pages show them
 * again.
 */
#include "Framework/Dialogs/DialogPropertiesManager.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/PropertyPageWidget.h"
#include "Framework/IO/PropertiesOwner.h"
#include "forms/ui_CDialogPropertiesManager.h"

#include <QPushButton>

namespace vx {

int IPropertiesOwner::ShowPropertiesDialog(bool defaultsFromProfile, uint32_t firstPage)
{
    // An owner without a page map has nothing to show, which counts as cancelled.
    if (pageMap == nullptr)
        return answer::Cancel;
    return CDialogPropertiesManager(*pageMap, defaultsFromProfile, firstPage).RunModal();
}

CDialogPropertiesManager::CDialogPropertiesManager(PropertyMap& settings, bool defaultsFromProfile, uint32_t firstPage)
    : settings(settings), defaultsFromProfile(defaultsFromProfile), firstPage(firstPage)
{
    SetForm<Ui::CDialogPropertiesManager>(*this, [this](Ui::CDialogPropertiesManager& form) {
        connect(form.pageList, &QListWidget::currentRowChanged, form.pages, &QStackedWidget::setCurrentIndex);
        QPushButton* defaults = form.buttonBox->button(QDialogButtonBox::RestoreDefaults);
        defaults->setText(QCoreApplication::translate("CDialogPropertiesManager", "Restore Defaults"));
        connect(defaults, &QPushButton::clicked, this, &CDialogPropertiesManager::RestoreDefaults);
        FillPages(form);
    });
}

void CDialogPropertiesManager::FillPages(Ui::CDialogPropertiesManager& form)
{
    settings.ExchangeAll(false);
    // The page widgets belong to the form, so pointers from an earlier form are dropped.
    pages.clear();
    int firstRow = 0;
    for (const PropertyPage& page : settings.pages) {
        // The count before the item is added is its row. If no title matches, the first page
        // opens.
        if (page.titleId == firstPage)
            firstRow = form.pageList->count();
        form.pageList->addItem(StringTableText(page.titleId).ToQString());
        pages.push_back(new PropertyPageWidget(page, [this](uint32_t command) { RunCommand(command); }));
        form.pages->addWidget(pages.back());
    }
    form.pageList->setFixedWidth(form.pageList->sizeHintForColumn(0) + 4 * form.pageList->frameWidth() +
                                 form.pageList->style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    // Comes after the loop because the change of row switches the stack, which needs its pages by
    // then.
    form.pageList->setCurrentRow(firstRow);

    // The buttons were there before the pages, but Tab comes to them last.
    QWidget* last = form.pageList;
    // Ends with the last control that Tab can reach; the buttons are chained behind it in turn.
    for (QWidget* control : form.pages->findChildren<QWidget*>())
        if ((control->focusPolicy() & Qt::TabFocus) != 0 && control->focusProxy() == nullptr)
            last = control;
    for (QAbstractButton* button : form.buttonBox->buttons()) {
        QWidget::setTabOrder(last, button);
        last = button;
    }
    form.buttonBox->setFocusProxy(nullptr); // Their box stands before the pages, and would lead to the first of them.
}

void CDialogPropertiesManager::OnInitDialog()
{
    CDialog::OnInitDialog();
    SetText(settings.dialogTitle);
}

void CDialogPropertiesManager::OnOK()
{
    // Saved first, since the base class ends the dialog.
    Apply();
    CDialog::OnOK();
}

void CDialogPropertiesManager::Apply()
{
    settings.ExchangeAll(true);
    settings.SaveAll();
}

void CDialogPropertiesManager::RestoreDefaults()
{
    if (defaultsFromProfile)
        settings.LoadAll(true);
    else
        settings.ResetAll();
    // The widgets still show the old values until they are told to read the settings again.
    for (PropertyPageWidget* page : pages)
        page->ShowSettings();
}

// The settings are saved before the command runs, so cancelling the dialog later does not take
// them back. A command without an action does nothing more.
void CDialogPropertiesManager::RunCommand(uint32_t command)
{
    Apply(); // the command may work with them
    if (VXQtAction* action = GetAcceleratorManager().FindAction(static_cast<int>(command)))
        action->trigger();
}

} // namespace vx
