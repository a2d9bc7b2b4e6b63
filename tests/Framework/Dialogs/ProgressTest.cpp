/*
 * Checks the arithmetic of nested progress ranges and then whole jobs, which run on a second
 * thread while the GUI thread can show a dialog. Both sides meet in the progress object: the job
 * pushes ranges and advances, the dialog reads the position and passes on the wish to cancel. Jobs
 * that need the dialog wait for that cancellation, because a short job ends before any dialog
 * appears. The last tests spread one job over several slots, which add up to one position.
 */
#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "Framework/Dialogs/ProgressInterface.h"

#include "Framework/Core/Exception.h"
#include "Framework/GuiTest.h"
#include "Framework/ModalWindows.h"
#include "Framework/Threads/GuiTasks.h"

#include <QAbstractButton>
#include <QLabel>
#include <QProgressBar>
#include <QTest>
#include <QTime>

#include <thread>

namespace {

using namespace vx;

TEST(ProgressRanges, DivideTheStepAroundThem)
{
    CProgressInterface progress;
    progress.PushProgressRange(10);
    EXPECT_DOUBLE_EQ(progress.AdvanceProgress(2), 0.2);
    // The new range divides the third step of ten, from 0.2 to 0.3, so one of its four steps adds
    // 0.025.
    progress.PushProgressRange(4);
    EXPECT_DOUBLE_EQ(progress.AdvanceProgress(1), 0.225);
    EXPECT_DOUBLE_EQ(progress.SetProgressStep(4), 0.3);
    // A range of 0 counts as one step. It begins at 0.3 and is worth 0.025, which leads to 0.325.
    progress.PushProgressRange(0); // as one step
    EXPECT_DOUBLE_EQ(progress.AdvanceProgress(1), 0.325);
    progress.PopProgressRange();
    progress.PopProgressRange();
    // Popping drops the inner steps: the outer range still stands at 2 of 10, and one more gives
    // 0.3.
    EXPECT_DOUBLE_EQ(progress.AdvanceProgress(1), 0.3);
    EXPECT_DOUBLE_EQ(progress.AdvanceProgress(7), 1);
    progress.PopProgressRange();
    // The fourth pop for three pushes; one too many must do no harm.
    progress.PopProgressRange();
    progress.ResetProgress();
    EXPECT_DOUBLE_EQ(progress.GetPosition(), 0);
}

class ProgressJob : public GuiTest
{
protected:
    /// Waits until the condition holds; the job's way of taking long.
    template <class Condition>
    static bool WaitFor(Condition condition)
    {
        // Gives up after 10000 waits of a millisecond, at least ten seconds, so that a missing
        // cancellation fails the test instead of hanging it.
        for (int i = 0; i < 10000 && !condition(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return condition();
    }
};

TEST_F(ProgressJob, AShortJobShowsNoDialog)
{
    const auto caller = std::this_thread::get_id();
    for (const bool answer : {true, false}) {
        CProgressInterface job([&](CProgressInterface&) {
            EXPECT_NE(std::this_thread::get_id(), caller);
            // The job waits here until the GUI thread, which is the caller's, has run the
            // function.
            RunOnGuiThreadSync([&] { EXPECT_EQ(std::this_thread::get_id(), caller); });
            return answer;
        });
        EXPECT_EQ(job.RunProgressJob(), answer);
    }
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
}

TEST_F(ProgressJob, ALongJobShowsHowFarItIsAndCanBeCancelled)
{
    CProgressInterface job([&](CProgressInterface& progress) {
        progress.SetProgressText("Größe ♩");
        progress.PushProgressRange(4);
        progress.AdvanceProgress(1);
        EXPECT_TRUE(WaitFor([&] { return progress.IsProgressCancelled(); }));
        return false;
    });
    const WhenModal user([&](QWidget& window) {
        EXPECT_EQ(window.findChild<QLabel*>(QStringLiteral("messageLabel"))->text(), QStringLiteral("Größe ♩"));
        // The bar counts in thousandths: one step of four is 250.
        EXPECT_EQ(window.findChild<QProgressBar*>()->value(), 250);
        auto* cancel = window.findChild<QAbstractButton*>();
        // Enter must not press the cancel button, although it is the only button in the window.
        QTest::keyClick(&window, Qt::Key_Return);
        EXPECT_FALSE(job.IsProgressCancelled());
        cancel->click();
        EXPECT_TRUE(job.IsProgressCancelled());
        // Cancelling is only a request. The window stays, with its button disabled, until the job
        // has noticed and returned.
        EXPECT_TRUE(window.isVisible()) << "until the job has returned";
        EXPECT_FALSE(cancel->isEnabled());
    });
    EXPECT_FALSE(job.RunProgressJob());
}

TEST_F(ProgressJob, TheTimeLeftFollowsFromTheTimeGone)
{
    CProgressInterface job([&](CProgressInterface& progress) {
        progress.PushProgressRange(4);
        progress.AdvanceProgress(1);
        EXPECT_TRUE(WaitFor([&] { return progress.IsProgressCancelled(); }));
        return true;
    });
    const WhenModal user([&](QWidget& window) {
        const auto seconds = [&](const char* label) {
            const QString text = window.findChild<QLabel*>(QString::fromUtf8(label))->text();
            return QTime(0, 0).secsTo(QTime::fromString(text, QStringLiteral("hh:mm:ss")));
        };
        // At 0 seconds the comparisons below would hold for any factor, so the clock has to show
        // at least one second.
        EXPECT_TRUE(QTest::qWaitFor([&] { return seconds("time1Label") > 0; }));
        const int gone = seconds("time1Label");
        // A quarter is done, so three times the time gone is left and four times is the total.
        EXPECT_EQ(seconds("time2Label"), 3 * gone);
        EXPECT_EQ(seconds("time3Label"), 4 * gone);
        window.close();
    });
    job.RunProgressJob();
}

TEST_F(ProgressJob, AJobThatThrowsIsReported)
{
    const struct
    {
        std::function<void()> fail;
        // Null where only the presence of a message is checked, not its wording.
        const char* message;
    } failures[] = {
        {[] { throw std::runtime_error("out of luck"); },
         "This could not be completed because of an unexpected error."},
        {[] { throw 5; }, "This could not be completed because of an unexpected error."},
        {[] { ThrowFileExceptionCause(FileCause::DiskFull, 0, "song.enf"); }, nullptr},
    };
    for (const auto& failure : failures) {
        QString told;
        const WhenModal user([&](QWidget& window) {
            told = window.property("text").toString();
            window.close();
        });
        CProgressInterface job([&](CProgressInterface&) {
            failure.fail();
            return true;
        });
        EXPECT_FALSE(job.RunProgressJob());
        EXPECT_FALSE(told.isEmpty());
        if (failure.message != nullptr) {
            EXPECT_EQ(told, QLatin1String(failure.message));
        }
    }

    // ThrowUserException means that the user has been told already. No handler stands ready, so a
    // message box here would block the test.
    CProgressInterface userKnows([](CProgressInterface&) -> bool { ThrowUserException(); });
    EXPECT_FALSE(userKnows.RunProgressJob());
}

TEST_F(ProgressJob, AJobEndsBeforeTheProgramDoes)
{
    CProgressInterface job([&](CProgressInterface& progress) {
        EXPECT_TRUE(WaitFor([&] { return progress.IsProgressCancelled(); }));
        // The program is already ending, yet the GUI thread must still serve this call, or the job
        // and its caller would wait for each other.
        RunOnGuiThreadSync([] {});
        return true;
    });
    const WhenModal user([](QWidget&) { QCoreApplication::quit(); });
    EXPECT_TRUE(job.RunProgressJob());
}

TEST_F(ProgressJob, BehindTheUsersBackItRunsOnTheCallersThread)
{
    // A static switch shared by all jobs, so it has to be reset at the end or later tests would
    // get no dialog.
    CProgressInterface::runJobsWithoutDialog = true;
    std::thread::id thread;
    CProgressInterface job([&](CProgressInterface&) {
        thread = std::this_thread::get_id();
        return true;
    });
    EXPECT_TRUE(job.RunProgressJob());
    EXPECT_EQ(thread, std::this_thread::get_id());
    CProgressInterface::runJobsWithoutDialog = false;
}

TEST_F(ProgressJob, SeveralThreadsAddUp)
{
    CMultithreadProgressDlg dialog(2, 4, [](CMultithreadProgressDlg& progress) {
        progress.CompleteUnit(0);
        progress.GetSlot(0).PushProgressRange(2);
        progress.GetSlot(0).AdvanceProgress(1);
        progress.GetSlot(1).PushProgressRange(4);
        progress.GetSlot(1).AdvanceProgress(1);
        // One finished unit, half of another and a quarter of a third make 1.75 of 4 units, which
        // is 0.4375.
        EXPECT_DOUBLE_EQ(progress.OverallPosition(), 0.4375);
        return 1024;
    });
    // The number the job returns passes through Run unchanged.
    EXPECT_EQ(dialog.Run(), 1024);
}

TEST_F(ProgressJob, EightSlotsReportWhileTheDialogLooks)
{
    constexpr int ThreadCount = 8;
    CMultithreadProgressDlg dialog(ThreadCount, 0, [](CMultithreadProgressDlg& progress) {
        progress.SetStatusTextById(268);
        std::vector<std::thread> threads;
        for (int i = 0; i < ThreadCount; ++i)
            threads.emplace_back([&progress, i] {
                CProgressInterface& slot = progress.GetSlot(i);
                // The threads work until the user closes the window, which is the only way out of
                // this loop.
                while (!slot.IsProgressCancelled()) {
                    slot.PushProgressRange(100);
                    for (int step = 0; step < 100; ++step)
                        slot.AdvanceProgress(1);
                    slot.SetProgressText("a page");
                    progress.CompleteUnit(i);
                }
            });
        for (std::thread& thread : threads)
            thread.join();
        return 1;
    });
    const WhenModal user([](QWidget& window) {
        const auto* bar = window.findChild<QProgressBar*>();
        int last = 0;
        for (int i = 0; i < 20; ++i) {
            // Calls the timer handler directly, so that the dialog reads the slots while they
            // change, without waiting for the next tick.
            static_cast<CProgressDlg*>(CWnd::FromWidget(&window))->OnTimer(0);
            // Slots keep finishing pages and starting again, but the bar must never move back.
            EXPECT_GE(bar->value(), last);
            last = bar->value();
        }
        window.close();
    });
    EXPECT_EQ(dialog.Run(), 1);
    EXPECT_TRUE(dialog.IsProgressCancelled());
}

} // namespace
