/*
 * Runs the whole program through its starts, its task window and the requests of a second start. A
 * test queues functions in replies, and each takes the next window that comes up, so they must be
 * queued before the Start or Run that opens it. Requests from outside run in a thread of their own
 * while this one processes events.
 */
#include "App/DdeServer.h"
#include "App/ProgramTest.h"

#include <QComboBox>
#include <QLockFile>
#include <QMenuBar>
#include <QPointer>

#include <future>

namespace vx {

class Welcome : public ProgramTest
{
protected:
    /// As a second start of the program does it, while this one goes on.
    static bool HandOver(const CString& path)
    {
        // The path is copied into a std::string owned by the lambda, so the thread shares no
        // CString with this one.
        return WaitFor(std::async(
            std::launch::async, [text = path.ToStdString()] { return DdeServer::HandToRunningProgram(text.c_str()); }));
    }

    static bool WaitFor(std::future<bool> answer)
    {
        // Events are processed between the short waits, because the program that has to answer
        // runs in this very thread; a plain get() would stop it.
        while (answer.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
            QCoreApplication::processEvents();
        return answer.get();
    }

    QString FirstMenu() const { return app->GetFrame()->menuBar()->actions().front()->text(); }
};

TEST_F(Welcome, TheLanguageIsAskedForUntilOneIsChosen)
{
    // The key is sent only once the window is active.
    const Reply escape = [](QWidget& window) {
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &window; }, 60000));
        QTest::keyClick(&window, Qt::Key_Escape);
    };
    const Reply chooseGerman = [](QWidget& window) {
        Find<QComboBox>(window, "comboBox").setCurrentText(QStringLiteral("Deutsch"));
        window.close();
    };
    Start();
    // A first start has to come before this, so that there is a program whose language can be
    // taken back.
    LanguageManager::SetUiLanguage(UiLanguage::NotChosen);
    isNewUser = true;

    // Escape leaves the language unchosen, so the menu stays English and the next start asks
    // again.
    replies = {escape};
    Start();
    EXPECT_EQ(FirstMenu(), QStringLiteral("&File"));
    replies = {chooseGerman};
    Start();
    // An empty queue proves that the question came up a second time. The start after it has no
    // reply ready, as German is now settled.
    EXPECT_TRUE(replies.empty());
    Start();
    EXPECT_EQ(FirstMenu(), QStringLiteral("&Datei"));
    EXPECT_EQ(app->GetPageInt(app_setting::PageUnits), app_setting::Centimetres);
    EXPECT_EQ(app->GetInt(app_setting::Dictionary), 1) << "not only in the first run";
    EXPECT_EQ(QDialogButtonBox(QDialogButtonBox::Cancel).buttons().front()->text().remove(u'&'),
              QStringLiteral("Abbrechen"));
    EXPECT_EQ(ActionOf(commands::Save).shortcut(), QKeySequence(Qt::CTRL | Qt::Key_S));

    replies = {[](QWidget& window) {
        CWnd* box = CWnd::FromWidget(&window)->GetDialogItem(app_setting::LanguageChoice);
        static_cast<QComboBox*>(box->GetWidget())->setCurrentText(QStringLiteral("English"));
        Press(QDialogButtonBox::Ok)(window);
    }};
    Run(commands::ProgramPreferences);
    EXPECT_EQ(messages.size(), 1) << "that it takes a restart";
    // The choice counts from the next start on: until then German stays, and only afterwards do
    // the menu and the dictionary, 1 for German and 0 for English, change.
    EXPECT_EQ(GetUiLanguage(), UiLanguage::German) << "also for the manuals, and the instruments of a new score";
    Start();
    EXPECT_EQ(FirstMenu(), QStringLiteral("&File"));
    EXPECT_EQ(app->GetInt(app_setting::Dictionary), 0);

    // Neither 0 nor 1, so a start that set the dictionary by language again would be noticed.
    constexpr int NoDictionary = 2;
    app->SetInt(app_setting::Dictionary, NoDictionary);
    Start();
    EXPECT_EQ(app->GetInt(app_setting::Dictionary), NoDictionary) << "the user's own choice stays";
}

TEST_F(Welcome, AButtonOfTheTaskWindowRunsItsCommandAndEndsIt)
{
    Start();
    QPointer<QWidget> taskWindow;
    replies = {[&](QWidget& window) {
                   taskWindow = &window;
                   Find<QWidget>(window, "btnNewScore").setFocus();
                   // Sent from a timer, so that the key arrives when the window already handles
                   // events and not while this reply still runs.
                   QTimer::singleShot(0, &window, [&window] { QTest::keyClick(window.focusWidget(), Qt::Key_Return); });
               },
               [&](QWidget& newScore) {
                   EXPECT_FALSE(taskWindow->isVisible());
                   Press(QDialogButtonBox::Ok)(newScore);
               }};
    Run(commands::TaskWindow);
    EXPECT_EQ(CountWindows(), 1);
}

TEST_F(Welcome, TheKeyForOpeningWorksInTheTaskWindow)
{
    const CString score = MakeScore("a.enf");
    Start();
    replies = {[](QWidget& window) {
                   QTimer::singleShot(0, &window,
                                      [&window] { QTest::keyClick(&window, Qt::Key_O, Qt::ControlModifier); });
               },
               ChooseFile(score)};
    Run(commands::TaskWindow);
    EXPECT_EQ(CountWindows(), 1);
}

TEST_F(Welcome, AFileFromASecondStartOpensAlsoBehindTheTaskWindow)
{
    // Brackets, quotes and spaces also occur in the command around the path, and the umlaut tests
    // the encoding.
    const CString score = MakeScore("Übung (1) \"neu\".enf");
    Start();
    replies = {[&](QWidget&) {
        EXPECT_TRUE(HandOver(score));
        Settle();
    }};
    Run(commands::TaskWindow);
    // The file may open only after the task window has ended, so its window is waited for.
    ASSERT_TRUE(QTest::qWaitFor([&] { return CountWindows() == 1; }, 60000));
    EXPECT_EQ(ActiveDocument()->GetPathName(), score);
}

TEST_F(Welcome, AFileOfASecondStartWaitsForTheFirstProgram)
{
    const CString score = MakeScore("second.enf");
    // Declared outside the reply because the future of std::async waits in its destructor: as a
    // local it would hold up the very start it waits for.
    std::future<bool> second;
    Start();
    LanguageManager::SetUiLanguage(UiLanguage::NotChosen); // The first program still asks for it.
    isNewUser = true;
    replies = {[&](QWidget& window) {
        second = std::async(std::launch::async, [text = score.ToStdString()] {
            const std::unique_ptr<QLockFile> start = DdeServer::LockStart(true);
            return DdeServer::HandToRunningProgram(text.c_str());
        });
        // While the language is still being asked for, the second start must get no answer.
        EXPECT_EQ(second.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
        window.close();
    }};
    Start();
    EXPECT_TRUE(WaitFor(std::move(second)));
    EXPECT_TRUE(QTest::qWaitFor([&] { return CountWindows() == 1; }, 60000));
}

TEST_F(Welcome, OtherCommandsFromOutsideDoNothing)
{
    Start();
    const CString quoted = "(\"" + MakeScore("a.enf") + "\")";
    // Near misses of the right form: a small first letter, square brackets, and a space at the
    // end.
    for (const CString& command : {"open" + quoted, "[Open" + quoted + "]", "Open" + quoted + " "})
        DdeServer::RunCommand(command);
    EXPECT_FALSE(HandOver(CString(QString(10000, u'a'))));
    Settle();
    EXPECT_EQ(CountWindows(), 0);
    EXPECT_TRUE(messages.isEmpty());
}

} // namespace vx
