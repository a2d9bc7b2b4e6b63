/*
 * Checks the application's dealings with the user: files opened from the desktop, message boxes,
 * number fields and the print setup. Modal calls block the test, so the answering code is set up
 * beforehand, by a timer or WhenModal, and runs inside the event loop of the window that it
 * answers. Several tests act between the click on a button and the return of the call, when the
 * window below must not react yet.
 */
#include "Framework/AppTest.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/ModalWindows.h"
#include "Framework/WinApi/MessageBox.h"

#include <QAbstractButton>
#include <QFileOpenEvent>
#include <QMenu>
#include <QMessageBox>
#include <QPageSetupDialog>
#include <QPrinter>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTest>
#include <QTimer>

namespace vx {

namespace {

// Records the path that it is asked to open and opens nothing, so no document is needed.
class OpeningApp : public CWinApp
{
public:
    using CWinApp::CWinApp;
    CDocument* OpenDocumentPath(const CString& path) override
    {
        opened = path;
        return nullptr;
    }
    CString opened;
};

} // namespace

using WinAppTest = AppTest;

TEST(OpenRequest, OpensTheFilesThatTheDesktopAsksFor)
{
    int count = 1;
    char name[] = "test";
    char* arguments[] = {name, nullptr};
    OpeningApp application("Test", count, arguments);
    QFileOpenEvent event(QStringLiteral("/scores/Lied.enf"));
    EXPECT_TRUE(QCoreApplication::sendEvent(&application, &event));
    EXPECT_TRUE(application.opened.IsEmpty()) << "not in the middle of the event";
    // Lets the event loop run once, which delivers the request that was put off.
    QTest::qWait(0);
    EXPECT_EQ(application.opened, "/scores/Lied.enf");
    EXPECT_EQ(application.Run(), 0) << "without a main window there is nothing to wait for";
}

TEST_F(WinAppTest, QuestionsHaveAnIconAndTheProgramsName)
{
    const struct
    {
        uint32_t style;
        QMessageBox::Icon icon;
        int answer;
    } cases[] = {
        {box::YesNo, QMessageBox::Warning, answer::No},
        {box::YesNo | box::Question, QMessageBox::Question, answer::No},
        {box::Ok | box::Error, QMessageBox::Critical, answer::Ok},
    };
    for (const auto& test : cases) {
        // Fires once the message box runs its event loop. The reference to test stays valid, as
        // MessageBoxText does not return before the box is answered.
        QTimer::singleShot(0, [&test] {
            auto& message = dynamic_cast<QMessageBox&>(*QApplication::activeModalWidget());
            EXPECT_EQ(message.icon(), test.icon);
            EXPECT_EQ(message.windowTitle(), QStringLiteral("Tests"));
            // The last button is No for a yes-or-no question and Ok where that is the only one,
            // which gives the answers in the table.
            message.buttons().last()->click();
        });
        EXPECT_EQ(MessageBoxText("Really?", test.style), test.answer);
    }
}

TEST_F(WinAppTest, AQuestionKeepsTheUserFromTheWindowBelowUntilItHasReturned)
{
    int clicks = 0;
    QPushButton below;
    QObject::connect(&below, &QPushButton::clicked, [&] { ++clicks; });
    below.show();
    const WhenModal user([&](QWidget& question) {
        // The click settles the answer, but MessageBoxText returns only after this function has
        // ended. The mouse click and the key that follow therefore fall into the time in between
        // and must be lost.
        static_cast<QMessageBox&>(question).buttons().last()->click();
        QTest::mouseClick(below.windowHandle(), Qt::LeftButton, {}, below.rect().center());
        QTest::keyClick(&below, Qt::Key_Space);
    });
    EXPECT_EQ(MessageBoxText("Really?", box::YesNo), answer::No);
    EXPECT_EQ(clicks, 0);
    // The same click now counts, which shows that it was aimed well and was held back before.
    QTest::mouseClick(below.windowHandle(), Qt::LeftButton, {}, below.rect().center());
    EXPECT_EQ(clicks, 1);
}

TEST_F(WinAppTest, ADialogFromAMenuLeavesNothingLit)
{
    QWidget window;
    window.resize(400, 300);
    QPushButton underMenu(&window);
    underMenu.resize(100, 100);
    window.show();
    const WhenModal user([&](QWidget& question) {
        // Answers the question first and then moves the mouse over the button under the menu,
        // while the menu's command is still running.
        static_cast<QMessageBox&>(question).buttons().last()->click();
        QTest::mouseMove(window.windowHandle(), {50, 50});
    });
    QMenu menu;
    QAction* command = menu.addAction(QStringLiteral("Ask"), [] { MessageBoxText("Really?", box::YesNo); });
    menu.popup(window.mapToGlobal(QPoint()));
    QTest::mouseClick(menu.windowHandle(), Qt::LeftButton, {}, menu.actionGeometry(command).center());
    // Makes sure that the question was really asked and that the button has noticed the mouse;
    // without this the last check would prove nothing.
    ASSERT_TRUE(user.HasCome() && underMenu.underMouse());
    // A point in the window but outside the button, which ends at 100 in both directions. The
    // button must learn that the mouse has left.
    QTest::mouseMove(window.windowHandle(), {300, 200});
    EXPECT_FALSE(underMenu.underMouse());
}

TEST_F(WinAppTest, DecimalsOfAWholeNumberAreLostAndNoFurtherFigures)
{
    QSpinBox tempo;
    // The range is wide enough for 1024, so a point that was merely swallowed in 102.4 would show
    // as a wrong value.
    tempo.setRange(1, 5000);
    for (const auto& [typed, value] : {std::pair("102.4", 102), {"84,5", 84}, {"96", 96}}) {
        QTest::mouseClick(&tempo, Qt::LeftButton);
        tempo.selectAll();
        // Typed key by key, because the field judges each character as it comes. Point and comma
        // are treated alike.
        QTest::keyClicks(&tempo, QLatin1String(typed));
        EXPECT_EQ(tempo.value(), value) << typed;
    }
}

TEST_F(WinAppTest, PrintingBeginsWithThePaperThatWasSetUp)
{
    // Uses a new printer each time, so the orientation can only come from the setup that the
    // application keeps.
    const auto orientation = [this] {
        QPrinter printer;
        application.ApplyPrintSetup(printer);
        return printer.pageLayout().orientation();
    };
    // Cancelling comes first: landscape is chosen there too, but must be forgotten. The other way
    // round, the accepted choice would still be in force.
    for (const bool accept : {false, true}) {
        const WhenModal choose([accept](QWidget& window) {
            window.findChild<QRadioButton*>(QStringLiteral("landscape"))->click();
            // False and true become 0 and 1, the values of QDialog::Rejected and
            // QDialog::Accepted.
            static_cast<QDialog&>(window).done(accept);
        });
        application.ShowPrintSetup();
        EXPECT_EQ(orientation(), accept ? QPageLayout::Landscape : QPageLayout::Portrait);
    }
}

} // namespace vx
