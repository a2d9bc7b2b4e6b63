/*
 * Checks how work gets from other threads to the GUI thread. RunOnGuiThreadSync blocks its caller
 * until the task has run and hands back what it throws, whereas PostTask leaves the task to the
 * event loop. The main thread must therefore keep its event loop turning while workers ask.
 */
#include "Framework/GuiTest.h"

#include "Framework/Threads/GuiTasks.h"

#include <QTest>
#include <QThread>

#include <atomic>
#include <stdexcept>
#include <thread>

using namespace vx;

using GuiTasksTest = GuiTest;

TEST_F(GuiTasksTest, WorkersWaitForTheGuiThread)
{
    QThread* const guiThread = QThread::currentThread();
    std::atomic<int> done = 0;
    int runOnGuiThread = 0;
    const auto work = [&] {
        for (int i = 0; i < 50; ++i) {
            // The task may write to this local variable because the call does not return before
            // the task is done.
            int answer = 0;
            RunOnGuiThreadSync([&] {
                runOnGuiThread += QThread::currentThread() == guiThread;
                answer = 1;
            });
            done += answer;
        }
        try {
            RunOnGuiThreadSync([] { throw std::runtime_error("refused"); });
        }
        catch (const std::runtime_error&) {
            done += 1000;
        }
    };
    std::thread first(work), second(work);
    // Each of the two workers adds 50 answers and 1000 for the caught exception, together 2100.
    // Waiting here runs the event loop; joining straight away would leave the workers waiting for
    // a thread that waits for them.
    EXPECT_TRUE(QTest::qWaitFor([&] { return done == 2100; }));
    first.join();
    second.join();
    EXPECT_EQ(runOnGuiThread, 100);

    RunOnGuiThreadSync([&] { ++runOnGuiThread; }); // on the GUI thread: at once
    EXPECT_EQ(runOnGuiThread, 101);
    PostTask([&] { ++runOnGuiThread; });
    // Even on the GUI thread a posted task does not run at once.
    EXPECT_EQ(runOnGuiThread, 101);
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(runOnGuiThread, 102);
}

// A task may show a message box, whose event loop would let the next question in
TEST_F(GuiTasksTest, AQuestionWaitsUntilTheOneBeforeIsAnswered)
{
    std::atomic<int> answered = 0;
    int open = 0;
    bool interrupted = false;
    const auto ask = [&] {
        RunOnGuiThreadSync([&] {
            ++open;
            // Turns the event loop for up to 50 ms within the task. If the second question got in,
            // open would become 2 and the wait would return true.
            interrupted |= QTest::qWaitFor([&] { return open > 1; }, 50);
            --open;
        });
        ++answered;
    };
    std::thread first(ask), second(ask);
    EXPECT_TRUE(QTest::qWaitFor([&] { return answered == 2; }));
    first.join();
    second.join();
    EXPECT_FALSE(interrupted);
}
