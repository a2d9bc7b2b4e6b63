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

void ChooseColour(tagETextStyle& style)
{
    if (CColorDialog dialog(style.colour); dialog.RunModal() == answer::Ok)
        style.colour = dialog.GetColour();
}

/// Whoever begins to type a text wants to see it.
void TickAtFirstCharacter(const QLineEdit* edit, QCheckBox* box)
{
    QObject::connect(edit, &QLineEdit::textEdited, box, [box](const QString& text) {
        if (text.size() == 1)
            box->setChecked(true);
    });
}

} // namespace

CFirstPageDlg::CFirstPageDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CFirstPageDlg>(*this, [this](Ui::CFirstPageDlg& form) {
        (beginsWithComposer ? form.lineEditComposer : form.lineEditTitle)->setFocus();
        TickAtFirstCharacter(form.lineEditTitle, form.checkBoxTitle);
        TickAtFirstCharacter(form.lineEditComposer, form.checkBoxComposer);
        for (const auto& [font, colour, edited] : {std::tuple(form.btnTitleFont, form.btnTitleColor, &title.style),
                                                   {form.btnComposerFont, form.btnComposerColor, &composer.style}}) {
            connect(font, &QPushButton::clicked, this, [style = edited] { CFontDialog(style->font).RunModal(); });
            connect(colour, &QPushButton::clicked, this, [style = edited] { ChooseColour(*style); });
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
