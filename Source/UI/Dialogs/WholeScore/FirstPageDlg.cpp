/*
 * Edits the title, the composer and the part name, and lets the user choose a font and a colour
 * for the first two. Texts and ticks pass between controls and members in ExchangeData, while the
 * font and colour buttons write straight into the Heading they belong to. The caller therefore
 * reads hasNewStyle to learn whether a style was touched.
 */
#include "UI/Dialogs/WholeScore/FirstPageDlg.h"

#include "Framework/Dialogs/ColorDialog.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Dialogs/FontDialog.h"
#include "forms/ui_CFirstPageDlg.h"

#include <tuple>

namespace vx {

namespace {

enum HeaderControl
{
    TitleCheck = 1040,
    ComposerCheck = 1041,
    TitleEdit = 1152,
    ComposerEdit = 1153,
    PartNameEdit = 1154
};

void ChooseFont(CFirstPageDlg::Heading& heading)
{
    // The flag is joined with OR, so cancelling a second font dialog does not forget an earlier
    // change.
    heading.hasNewStyle |= CFontDialog(heading.style.font).RunModal() == answer::Ok;
}

void ChooseColour(CFirstPageDlg::Heading& heading)
{
    CColorDialog dialog(heading.style.colour);
    if (dialog.RunModal() != answer::Ok)
        return;
    heading.style.colour = dialog.GetColour();
    heading.hasNewStyle = true;
}

/// Whoever begins to type a text wants to see it.
void TickAtFirstCharacter(const QLineEdit* edit, QCheckBox* box)
{
    // Qt sends textEdited for the user's typing but not for setText, so filling the field from the
    // members does not tick the box.
    QObject::connect(edit, &QLineEdit::textEdited, box, [box](const QString& text) {
        if (text.size() == 1)
            box->setChecked(true);
    });
}

} // namespace

CFirstPageDlg::CFirstPageDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetHeightPolicy(Size::Fixed);
    // The focus is chosen when the form is made, so beginsWithComposer has to be set before then.
    SetForm<Ui::CFirstPageDlg>(*this, [this](Ui::CFirstPageDlg& form) {
        (beginsWithComposer ? form.lineEditComposer : form.lineEditTitle)->setFocus();
        TickAtFirstCharacter(form.lineEditTitle, form.checkBoxTitle);
        TickAtFirstCharacter(form.lineEditComposer, form.checkBoxComposer);
        for (const auto& [font, colour, edited] : {std::tuple(form.btnTitleFont, form.btnTitleColor, &title),
                                                   {form.btnComposerFont, form.btnComposerColor, &composer}}) {
            // The handler keeps a pointer to a member of this dialog, so both buttons of a heading
            // change the same object.
            connect(font, &QPushButton::clicked, this, [heading = edited] { ChooseFont(*heading); });
            connect(colour, &QPushButton::clicked, this, [heading = edited] { ChooseColour(*heading); });
        }
    });
}

void CFirstPageDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeText(exchange, TitleEdit, title.text);
    DataExchangeText(exchange, ComposerEdit, composer.text);
    DataExchangeText(exchange, PartNameEdit, partName);
    DataExchangeCheck(exchange, TitleCheck, title.isShown);
    DataExchangeCheck(exchange, ComposerCheck, composer.isShown);
}

} // namespace vx
