/*
 * Lets the user choose a part, page or bar and a number for it, with one spin box serving all
 * three kinds. Each kind has its own entry in numbers: StoreNumber puts the shown value into the
 * entry of the current kind, and ShowNumber fills the box from it. A change of kind or OK must
 * therefore store first. The kind is static and so outlives the dialog.
 */
#include "UI/Dialogs/WholeScore/GotoDlg.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/GDI/DC.h"
#include "Framework/Threads/WinApp.h"
#include "forms/ui_CGotoDlg.h"

#include <QPainter>

#include <algorithm>
#include <utility>

namespace vx {

namespace {

enum GoToControl
{
    NewViewCheck = 1040,
    // The three buttons have consecutive ids in the order of Kind, so Page is 1057.
    FirstKindButton = 1056,
    ConnectorFrame = 1090
};

} // namespace

void CGoToCtrl::OnDraw(CDC& context)
{
    const CRect area = GetClientArea();
    QPainter& painter = *context.GetPainter();
    painter.setRenderHint(QPainter::Antialiasing);
    // From the middle of the chosen third at the left to the middle of the right edge. With a
    // height of 90 the rows start at 15, 45 and 75, and the line ends at 45.
    painter.drawLine(0, area.Height() * (2 * row + 1) / 6, area.Width(), area.Height() / 2);
}

CGotoDlg::CGotoDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    // The field is 0 for no request and otherwise a Kind plus 1, so 2 means Page. It is reset on
    // reading, so that one request serves one dialog.
    if (CWinApp* application = GetApplication(); application != nullptr && application->goToField != 0)
        kind = Kind(std::exchange(application->goToField, 0) - 1);
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CGotoDlg>(*this, [this](Ui::CGotoDlg& made) {
        form = &made;
        form->frame->SetPaintWindow(&connector);
        for (const auto& [button, meant] :
             {std::pair(form->radioButton1, Part), {form->radioButton2, Page}, {form->radioButton3, Bar}})
            connect(button, &QRadioButton::clicked, this, [this, clicked = meant] { OnKindClicked(clicked); });
    });
}

void CGotoDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, ConnectorFrame, connector);
    DataExchangeCheck(exchange, NewViewCheck, opensNewView);
}

void CGotoDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // Checking a button in code does not send clicked, so the number is shown explicitly.
    SetButtonChecked(FirstKindButton + kind, true);
    ShowNumber();
    form->scrollBar1->setFocus();
    form->scrollBar1->selectAll();
}

void CGotoDlg::OnKindClicked(Kind clicked)
{
    // Must come before kind changes, or the number would be stored under the new kind.
    StoreNumber();
    kind = clicked;
    ShowNumber();
}

void CGotoDlg::ShowNumber()
{
    const Number& number = numbers[kind];
    form->label2->setText(QStringLiteral("%1 ... %2").arg(number.minimum).arg(number.maximum));
    // Any number may be typed: one outside the range means its nearer end.
    form->scrollBar1->setRange(std::min(number.minimum, 0), INT16_MAX + number.maximum);
    // Set after the range, because a spin box cuts a value to the range it has at that moment.
    form->scrollBar1->setValue(number.value);
    connector.row = kind;
    form->frame->update();
}

void CGotoDlg::StoreNumber()
{
    Number& number = numbers[kind];
    // Makes the box take in text that is still being typed before its value is read.
    form->scrollBar1->interpretText();
    // With a range from 1 to 12, 99 is stored as 12 and -3 as 1.
    number.value = std::min(std::max(form->scrollBar1->value(), number.minimum), number.maximum);
}

void CGotoDlg::OnOK()
{
    StoreNumber();
    CDialog::OnOK();
}

} // namespace vx
