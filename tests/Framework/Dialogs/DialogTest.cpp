/*
 * Lets a simulated user work on real dialogs and checks what RunModal returns, what reaches the
 * members and when the window is gone. A WhenModal handler made beforehand receives the window
 * once it is modal, and something in it has to end the dialog, or RunModal would not return. Keys
 * are sent through Press, which first waits for the window to be active. Dialogs without a modal
 * loop are created, shown and destroyed step by step.
 */
#include "Framework/Dialogs/Dialog.h"

#include "Framework/Dialogs/SampleDlg.h"
#include "Framework/Form.h"
#include "Framework/ModalWindows.h"

#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QTest>

namespace {

using namespace vx;

// The window must contain a QDialogButtonBox; for a button that the box does not have, the result
// is null.
QAbstractButton* FindButton(QWidget& window, QDialogButtonBox::StandardButton button)
{
    return window.findChild<QDialogButtonBox*>()->button(button);
}

/// As the keyboard does it: the key goes to whoever has the focus.
void Press(QWidget& window, Qt::Key key)
{
    // Before the window is active no widget has the keyboard focus, and the key would get lost.
    EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    QTest::keyClick(window.windowHandle(), key);
}

TEST_F(GuiTest, EachWayOutOfADialogHasItsAnswer)
{
    const struct
    {
        const char* name;
        std::function<void(QWidget&)> leave;
        int answer;
    } ways[] = {
        {"OK", [](QWidget& window) { FindButton(window, QDialogButtonBox::Ok)->click(); }, answer::Ok},
        {"Cancel", [](QWidget& window) { FindButton(window, QDialogButtonBox::Cancel)->click(); }, answer::Cancel},
        {"Close", [](QWidget& window) { FindButton(window, QDialogButtonBox::Close)->click(); }, answer::Cancel},
        {"the close box", [](QWidget& window) { window.close(); }, answer::Cancel},
        {"Esc", [](QWidget& window) { Press(window, Qt::Key_Escape); }, answer::Cancel},
        {"Enter", [](QWidget& window) { Press(window, Qt::Key_Return); }, answer::Ok},
        {"Enter on the button that Tab has gone to",
         [](QWidget& window) {
             // Enter normally presses the default button, but a focused button goes first. Tab is
             // therefore repeated until Cancel has the focus.
             while (window.focusWidget() != FindButton(window, QDialogButtonBox::Cancel))
                 Press(window, Qt::Key_Tab);
             Press(window, Qt::Key_Return);
         },
         answer::Cancel},
        {"a result", [](QWidget& window) { static_cast<CDialog*>(CWnd::FromWidget(&window))->EndWithResult(2014); },
         2014},
        {"the end of the program", [](QWidget&) { QCoreApplication::quit(); }, answer::Cancel},
    };
    for (const auto& way : ways) {
        CSampleDlg dialog;
        const WhenModal user(way.leave);
        EXPECT_EQ(dialog.RunModal(), way.answer) << way.name;
        // The window is already destroyed when RunModal returns, while the dialog object lives on.
        EXPECT_EQ(dialog.GetWidget(), nullptr);
    }
}

// The window still exists while the handler runs, so the second click does reach a button. The
// first answer has to stand.
TEST_F(GuiTest, ASecondClickFindsNoDialogAnyMore)
{
    CSampleDlg dialog;
    const WhenModal user([](QWidget& window) {
        FindButton(window, QDialogButtonBox::Ok)->click();
        FindButton(window, QDialogButtonBox::Cancel)->click();
    });
    EXPECT_EQ(dialog.RunModal(), answer::Ok);
}

TEST_F(GuiTest, TabGoesThroughADialogInReadingOrder)
{
    CSampleDlg dialog;
    const WhenModal user([&](QWidget& window) {
        QStringList visited;
        for (int i = 0; i < 4; ++i) {
            Press(window, Qt::Key_Tab);
            visited += window.focusWidget()->objectName();
        }
        // The two buttons at the end have no object names; they add empty entries, which leaves
        // two spaces at the end of the joined text.
        EXPECT_EQ(visited.join(QLatin1Char(' ')).toStdString(), "distanceEdit hideBox  ");
        Press(window, Qt::Key_Escape);
    });
    EXPECT_EQ(dialog.RunModal(), answer::Cancel);
}

// The members carry values from one run to the next, the widgets do not. The 7 accepted in the
// first run fills the new field, and the 9 typed in the second run is dropped by Cancel.
TEST_F(GuiTest, ADialogIsBuiltAfreshEachTime)
{
    CSampleDlg dialog;
    // QPointer becomes null as soon as the widget is deleted.
    QPointer<QWidget> first;
    const WhenModal user([&](QWidget& window) {
        first = &window;
        dialog.SetDialogItemText(1185, "7");
        dialog.OnOK();
    });
    EXPECT_EQ(dialog.RunModal(), answer::Ok);
    EXPECT_FALSE(first) << "nothing of a form works on after its dialog";
    EXPECT_EQ(dialog.bars, 7);

    const WhenModal sameUser([&](QWidget&) {
        EXPECT_EQ(dialog.GetDialogItemText(1185), "7");
        dialog.SetDialogItemText(1185, "9");
        dialog.Cancel();
    });
    EXPECT_EQ(dialog.RunModal(), answer::Cancel);
    EXPECT_EQ(dialog.bars, 7);
}

TEST_F(GuiTest, ADialogMayBeDeletedInItsOwnSlot)
{
    auto* dialog = new CSampleDlg;
    const WhenModal user([dialog](QWidget& window) {
        // pressed is emitted before clicked, so the dialog disappears in the middle of click().
        // RunModal still has to return, without using the deleted object.
        QObject::connect(FindButton(window, QDialogButtonBox::Ok), &QAbstractButton::pressed,
                         [dialog] { delete dialog; });
        FindButton(window, QDialogButtonBox::Ok)->click();
    });
    EXPECT_EQ(dialog->RunModal(), answer::Cancel);
}

// No handler is set up here: a dialog that opened all the same would wait for a user who never
// comes.
TEST_F(GuiTest, ADialogThatEndsWhileItOpensIsNotShown)
{
    struct Hasty : CSampleDlg
    {
        void OnInitDialog() override
        {
            CDialog::OnInitDialog();
            EndWithResult(10);
        }
    } dialog;
    EXPECT_EQ(dialog.RunModal(), 10);
}

TEST_F(FormTest, ADialogWithoutWaitingLivesUntilItIsDestroyed)
{
    CSampleDlg dialog;
    // Set before the form is created. Fixed makes the minimum and maximum width equal; AtLeast
    // takes the height as minimum and leaves the maximum open.
    dialog.SetSizePolicy(CDialog::Size::Fixed, CDialog::Size::AtLeast);
    ASSERT_TRUE(dialog.CreateForm(&form));
    EXPECT_FALSE(dialog.IsVisible());
    EXPECT_EQ(dialog.GetParentWnd(), &form);
    EXPECT_EQ(dialog.GetWidget()->parentWidget(), &window);
    EXPECT_EQ(dialog.GetDialogItemText(1152), "2.00");
    EXPECT_EQ(dialog.GetWidget()->minimumWidth(), dialog.GetWidget()->maximumWidth());
    EXPECT_EQ(dialog.GetWidget()->minimumHeight(), dialog.GetWidget()->height());
    EXPECT_EQ(dialog.GetWidget()->maximumHeight(), QWIDGETSIZE_MAX);
    dialog.ShowWindow(show::Show);
    // Closing only hides this dialog; its window stays until DestroyWindow, which therefore still
    // has something to destroy.
    dialog.GetWidget()->close();
    EXPECT_FALSE(dialog.IsVisible());
    EXPECT_TRUE(dialog.DestroyWindow());
}

TEST_F(GuiTest, AFormThatIsHigherThanTheScreenScrollsAboveItsButtons)
{
    struct High : CSampleDlg
    {
        void OnInitDialog() override
        {
            CDialog::OnInitDialog();
            // A field 3000 pixels high pushes the box below it out of sight, even on a large
            // screen.
            GetWidget()->findChild<QLineEdit*>(QStringLiteral("distanceEdit"))->setMinimumHeight(3000);
        }
    } dialog;
    const WhenModal user([](QWidget& window) {
        const QRect screen = window.screen()->availableGeometry();
        EXPECT_LE(window.height(), screen.height());
        const QWidget& ok = *FindButton(window, QDialogButtonBox::Ok);
        // The button's rectangle is converted to window coordinates, to show that OK stays in view
        // however long the form is.
        EXPECT_TRUE(window.rect().contains(QRect(ok.mapTo(&window, QPoint()), ok.size())));
        const QWidget& last = *window.findChild<QWidget*>(QStringLiteral("hideBox"));
        EXPECT_TRUE(last.visibleRegion().isEmpty());
        // Moving the focus to a hidden control has to scroll it into view.
        while (window.focusWidget() != &last)
            Press(window, Qt::Key_Tab);
        EXPECT_FALSE(last.visibleRegion().isEmpty());
        FindButton(window, QDialogButtonBox::Ok)->click();
    });
    EXPECT_EQ(dialog.RunModal(), answer::Ok);
}

// The value of the first field is selected when the dialog opens, so the typed 7 replaces it and
// is not added to its digits.
TEST_F(GuiTest, WhatIsTypedFirstReplacesTheFirstValue)
{
    CSampleDlg dialog;
    const WhenModal user([](QWidget& window) {
        Press(window, Qt::Key_7);
        FindButton(window, QDialogButtonBox::Ok)->click();
    });
    EXPECT_EQ(dialog.RunModal(), answer::Ok);
    EXPECT_EQ(dialog.bars, 7);
}

// A plain CDialog has no form to build. The modal window that comes is a message, and the answer
// is Cancel.
TEST_F(GuiTest, ADialogWithoutAFormSaysSo)
{
    CDialog dialog;
    QString told;
    const WhenModal user([&](QWidget& window) {
        told = window.property("text").toString();
        window.close();
    });
    EXPECT_EQ(dialog.RunModal(), answer::Cancel);
    EXPECT_EQ(told, QStringLiteral("Not implemented yet. "));
}

} // namespace
