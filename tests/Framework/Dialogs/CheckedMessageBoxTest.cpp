/*
 * Opens the message box once for each style, lets a simulated user tick its check box and then
 * press a button or close the window, and compares the answer and the tick.
 */
#include "Framework/Dialogs/CheckedMessageBox.h"

#include "Framework/GuiTest.h"
#include "Framework/ModalWindows.h"

#include <QAbstractButton>

namespace vx {

TEST_F(GuiTest, ACheckedMessageBoxAnswersByItsStyleAndHandsBackItsTick)
{
    constexpr int CloseBox = 0, First = 1, Third = 1024, CheckBox = 1040;
    const struct
    {
        uint32_t style;
        // CloseBox stands for closing the window itself; other values are the id of the button to
        // press.
        int button;
        int answer;
    } cases[] = {
        {box::YesNo | box::Question, First, answer::Yes}, {box::YesNo, CloseBox, answer::No},
        {box::YesNoCancel, Third, answer::Cancel},        {box::YesNoCancel, CloseBox, answer::Cancel},
        {box::AbortRetryIgnore, CloseBox, answer::Retry}, {box::Information, CloseBox, answer::Ok},
    };
    for (const auto& test : cases) {
        CCheckedMessageBox box;
        const auto click = [&](int id) { static_cast<QAbstractButton*>(box.GetDialogItemWidget(id))->click(); };
        const WhenModal user([&](QWidget& window) {
            click(CheckBox);
            test.button == CloseBox ? void(window.close()) : click(test.button);
            // Checked inside the handler: the box is already hidden before ShowMessage returns.
            EXPECT_FALSE(window.isVisible());
        });
        EXPECT_EQ(box.ShowMessage("Caption", "Message", "Never again", test.style), test.answer) << test.style;
        EXPECT_TRUE(box.checked);
    }
}

} // namespace vx
