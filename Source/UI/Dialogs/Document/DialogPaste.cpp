/*
 * Shows the clipboard's paste options and writes each click straight back to them, without waiting
 * for OK. ShowOptions sets the buttons from the options; TakeOptions reads the buttons and calls
 * ShowOptions again to bring the enabled state up to date.
 */
#include "UI/Dialogs/Document/DialogPaste.h"

#include "Score/Edits/ScoreClipboard.h"
#include "forms/ui_CDialogPaste.h"

namespace vx {

CDialogPaste::CDialogPaste(ScoreClipboard& edited, CWnd* parentWindow) : CDialog(parentWindow), clipboard(edited)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CDialogPaste>(*this, [this](Ui::CDialogPaste& form) {
        ShowOptions(form);
        // The signal comes from clicks and not from setChecked, so ShowOptions can set buttons
        // without calling TakeOptions again.
        for (QButtonGroup* group : {form.buttonGroup, form.buttonGroup_2})
            connect(group, &QButtonGroup::idClicked, this, [this, &form] { TakeOptions(form); });
        connect(form.checkBoxShowBefore, &QCheckBox::toggled, this,
                [this](bool on) { clipboard.SetShowPasteDialog(on); });
    });
}

void CDialogPaste::ShowOptions(Ui::CDialogPaste& form) const
{
    const PasteOptions& options = clipboard.options;
    // If both flags are set, insertBars wins; if neither is, the mode is merging.
    QRadioButton* mode = options.insertBars       ? form.radioButtonInsert
                         : options.replaceContent ? form.radioButtonReplace
                                                  : form.radioButtonMerge;
    mode->setChecked(true);
    (options.beforeBarline ? form.radioButtonPasteBefore : form.radioButtonPasteAfter)->setChecked(true);
    // The side of the barline counts only for inserted bars, but its choice is kept while
    // disabled.
    form.radioButtonPasteBefore->setEnabled(options.insertBars);
    form.radioButtonPasteAfter->setEnabled(options.insertBars);
}

void CDialogPaste::TakeOptions(Ui::CDialogPaste& form)
{
    clipboard.options.insertBars = form.radioButtonInsert->isChecked();
    clipboard.options.replaceContent = form.radioButtonReplace->isChecked();
    clipboard.options.beforeBarline = form.radioButtonPasteBefore->isChecked();
    ShowOptions(form);
}

} // namespace vx
