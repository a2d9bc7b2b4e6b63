/*
 * Checks the keyboard against a live X server: that the caps lock reading follows the server's
 * lock state, and that focus, active window and a window shortcut agree between CWnd objects and
 * the Qt widgets they are attached to.
 */
#include "Framework/GuiTest.h"

#include "Framework/Platform/CapsLock.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Framework/Windows/Wnd.h"

#include <QKeySequence>
#include <QLineEdit>
#include <QTest>

// These headers define macros that clash with Qt's names: include them last
#include <X11/XKBlib.h>

using namespace vx;

using KeyboardTest = GuiTest;

TEST_F(KeyboardTest, CapsLockIsSeen)
{
    Display* display = XOpenDisplay(nullptr);
    ASSERT_NE(display, nullptr);
    // The lock is set first and cleared last, so a completed loop leaves the keyboard unlocked for
    // later tests.
    for (const unsigned int lock : {unsigned(LockMask), 0u}) {
        XkbLockModifiers(display, XkbUseCoreKbd, LockMask, lock);
        // Xlib only queues the request. XSync sends it and waits until the server has handled it,
        // so the reading below sees the new state.
        XSync(display, 0);
        EXPECT_EQ(IsCapsLockOn(), lock != 0);
    }
    XCloseDisplay(display);
}

TEST_F(KeyboardTest, FocusAndShortcutsGoToTheActiveWindow)
{
    QWidget form;
    QLineEdit first(&form), second(&form);
    AssignControlId(&first, 1);
    AssignControlId(&second, 2);
    CWnd dialog;
    dialog.AttachWidget(&form);
    int runs = 0;
    CreateShortcut(
        QKeySequence(QStringLiteral("Ctrl+K")), &form, [&] { ++runs; }, Qt::WindowShortcut);

    form.show();
    form.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    EXPECT_EQ(CWnd::GetActiveWnd(), &dialog);
    dialog.GetDialogItem(1)->TakeFocus();
    // TakeFocus returns the window that had the focus before, here the first field.
    EXPECT_EQ(dialog.GetDialogItem(2)->TakeFocus(), dialog.GetDialogItem(1));
    EXPECT_EQ(CWnd::GetFocusWnd(), dialog.GetDialogItem(2));
    EXPECT_TRUE(dialog.GetDialogItem(2)->IsInActiveTopLevel());
    QTest::keyClick(&second, Qt::Key_K, Qt::ControlModifier);
    EXPECT_EQ(runs, 1);
}
