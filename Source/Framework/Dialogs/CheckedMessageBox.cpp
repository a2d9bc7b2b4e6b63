/*
 * Shows a modal message box with up to three buttons and an optional check box. The public calls
 * pack their arguments into the contents, which Show stores before it runs the dialog and
 * OnInitDialog then puts into the controls. Clicks and the close box end in Press, which looks up
 * the answer by the button's place and the same style, exchanges the tick with `checked` and
 * closes the box. The style must therefore stay unchanged while the box is open.
 */
#include "Framework/Dialogs/CheckedMessageBox.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Threads/WinApp.h"
#include "forms/ui_CCheckedMessageBox.h"

#include <QIcon>
#include <QStyle>

namespace vx {

namespace {

constexpr TextId ProgramName = 128;

enum Control
{
    ThirdButton = 1024,
    CheckBox = 1040,
    IconLabel = 1088,
    MessageLabel = 1089
};
// The place in this array is the button number that GetButton and Press use. The control's id
// doesn't decide the answer: in a Yes/No box the Ok control shows and answers Yes.
constexpr int ButtonControls[] = {answer::Ok, answer::Cancel, ThirdButton};

struct Button
{
    TextId caption = 0;
    int answer = answer::None;
};
constexpr Button Ok = {24604, answer::Ok};
constexpr Button Cancel = {24603, answer::Cancel};
constexpr Button Abort = {24598, answer::Abort};
constexpr Button Retry = {24599, answer::Retry};
constexpr Button Ignore = {24600, answer::Ignore};
constexpr Button Yes = {24601, answer::Yes};
constexpr Button No = {24602, answer::No};

// Places a set doesn't fill are default buttons with the answer None: Retry/Cancel has none at
// index 2. A style outside the table is treated as a plain Ok box. The index must be below 3.
Button GetButton(uint32_t style, size_t index)
{
    /// In the order of the styles of box::.
    constexpr Button Sets[][3] = {{Ok},      {Ok, Cancel},   {Abort, Retry, Ignore}, {Yes, No, Cancel},
                                  {Yes, No}, {Retry, Cancel}};
    const uint32_t set = style & box::ButtonMask;
    return Sets[set < std::size(Sets) ? set : box::Ok][index];
}

CString CaptionText(uint32_t id) { return StringTableText(id == CCheckedMessageBox::ProductTitle ? ProgramName : id); }

} // namespace

CCheckedMessageBox::CCheckedMessageBox(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CCheckedMessageBox>(*this, [this](Ui::CCheckedMessageBox& form) {
        // The third button is passed on by its index here; the first two arrive through OnOK and
        // Cancel.
        connect(form.thirdButton, &QPushButton::clicked, this, [this] { Press(2); });
    });
}

int CCheckedMessageBox::ShowMessage(const CString& caption, const CString& message, const CString& checkText,
                                    uint32_t style)
{
    return Show({caption, message, checkText, style});
}

int CCheckedMessageBox::ShowMessageIds(uint32_t captionId, TextId messageId, TextId checkTextId, uint32_t style)
{
    return Show({CaptionText(captionId), StringTableText(messageId), StringTableText(checkTextId), style});
}

int CCheckedMessageBox::ShowWithButtonIds(uint32_t captionId, TextId messageId, TextId checkTextId, ButtonIds buttons,
                                          uint32_t icon, int defaultButton)
{
    // The first caption left at 0 decides the set: one caption gives Ok, two give Yes and No,
    // three add Cancel.
    const uint32_t set = buttons[1] == 0 ? box::Ok : buttons[2] == 0 ? box::YesNo : box::YesNoCancel;
    return Show({CaptionText(captionId), StringTableText(messageId), StringTableText(checkTextId), set | icon, buttons,
                 defaultButton});
}

int CCheckedMessageBox::ShowYesNo(uint32_t captionId, const CString& message, TextId yesId, TextId noId)
{
    return Show({CaptionText(captionId), message, {}, box::YesNo, {yesId, noId}});
}

int CCheckedMessageBox::Run(uint32_t captionId, TextId messageId, TextId checkTextId, uint32_t style, bool& checked)
{
    CCheckedMessageBox box;
    // The box works on its own copy of the tick, which goes in before the run and comes out after
    // it.
    box.checked = checked;
    const int pressed = box.ShowMessageIds(captionId, messageId, checkTextId, style);
    checked = box.checked;
    return pressed;
}

int CCheckedMessageBox::RunWithButtonIds(uint32_t captionId, TextId messageId, TextId checkTextId, ButtonIds buttons,
                                         uint32_t icon, bool& checked, int defaultButton)
{
    CCheckedMessageBox box;
    box.checked = checked;
    const int pressed = box.ShowWithButtonIds(captionId, messageId, checkTextId, buttons, icon, defaultButton);
    checked = box.checked;
    return pressed;
}

int CCheckedMessageBox::Show(Contents newContents)
{
    // Has to come before RunModal, because OnInitDialog reads the contents.
    contents = std::move(newContents);
    return RunModal();
}

void CCheckedMessageBox::OnInitDialog()
{
    CDialog::OnInitDialog();
    SetText(contents.caption);
    SetDialogItemText(MessageLabel, contents.message);
    SetDialogItemText(CheckBox, contents.checkText);
    GetDialogItemWidget(CheckBox)->setHidden(contents.checkText.IsEmpty());
    const int iconSize = widget->style()->pixelMetric(QStyle::PM_MessageBoxIconSize);
    static_cast<QLabel*>(GetDialogItemWidget(IconLabel))
        ->setPixmap(CWinApp::LoadMessageBoxIcon(contents.style).pixmap(iconSize));

    for (size_t index = 0; index < std::size(ButtonControls); ++index) {
        auto* control = static_cast<QPushButton*>(GetDialogItemWidget(ButtonControls[index]));
        const Button button = GetButton(contents.style, index);
        const TextId ownCaption = contents.ownCaptions[index];
        control->setHidden(button.answer == answer::None);
        control->setText(ResourceText(ownCaption != 0 ? ownCaption : button.caption));
        // The default button counts from 1 and the index from 0, so a default of 2 picks index 1.
        if (int(index) + 1 == contents.defaultButton) {
            control->setDefault(true);
            control->setFocus();
        }
    }
}

void CCheckedMessageBox::ExchangeData(DataExchangeContext& exchange) { DataExchangeCheck(exchange, CheckBox, checked); }

void CCheckedMessageBox::OnClose()
{
    // Cancel in third place wins, as in Yes/No/Cancel. Otherwise the second button is pressed,
    // which is Cancel in Ok/Cancel and No in Yes/No, or the first when it stands alone.
    const auto has = [&](size_t button, int wanted) { return GetButton(contents.style, button).answer == wanted; };
    Press(has(2, answer::Cancel) ? 2 : has(1, answer::None) ? 0 : 1);
}

void CCheckedMessageBox::Press(size_t button)
{
    // An empty place does nothing, such as button 1 of a plain Ok box. If the data exchange fails,
    // the box stays open.
    const int pressed = GetButton(contents.style, button).answer;
    if (pressed != answer::None && ExchangeDialogData(true))
        EndWithResult(pressed);
}

} // namespace vx
