/*
 * Runs a long function on a worker thread while the calling thread keeps handling events, and
 * shows a dialog if it takes too long. RunBehind first waits quietly, then opens the dialog, whose
 * timer copies position, clock and text from the shared ProgressState into the controls. When the
 * function ends, the worker stores the outcome, sets finished and posts OnFinished, which ends
 * whichever wait is running. Exceptions are turned into an Outcome on the worker and reported on
 * the calling thread. Cancelling merely marks the state; the job has to notice it.
 */
#include "Framework/Dialogs/ProgressDlg.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Threads/MacThread.h"
#include "Framework/WinApi/Time.h"
#include "Resources/ResourceTables.h"
#include "forms/ui_CProgressDlg.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QPushButton>
#include <QTimer>

namespace vx {

namespace {

constexpr TextId UnexpectedFailure = 61735;
constexpr int UpdateTimer = 17;
constexpr int UpdateInterval = 500; // milliseconds; also what a job may take without a dialog
constexpr int BarSteps = 1000;
// Up to this position the total and remaining times are left as they are, since dividing by a tiny
// position would give wild estimates.
constexpr double LeastToEstimate = 0.01;

enum Control
{
    ProgressBar = 2042,
    ElapsedTime = 2049,
    RemainingTime = 2050,
    TotalTime = 2051,
    Message = 2052
};

class CMacProgressThread final : public CMacThread
{
public:
    explicit CMacProgressThread(std::function<void()> body) : body(std::move(body)) {}
    // Run() uses body, so the thread must have ended before the members are destroyed.
    ~CMacProgressThread() override { Join(); }

protected:
    void Run() override { body(); }

private:
    const std::function<void()> body;
};

/// A command could close the very document that the job works on.
class CommandPause
{
public:
    // Without a main window the manager is left alone. The destructor switches commands on again
    // just when SetEnabled answered true here, so a pause inside another does not end the outer
    // one early.
    CommandPause() : wereOn(GetMainWindow() != nullptr && GetAcceleratorManager().SetEnabled(false)) {}
    ~CommandPause()
    {
        if (wereOn)
            GetAcceleratorManager().SetEnabled(true);
    }
    CommandPause(const CommandPause&) = delete;
    CommandPause& operator=(const CommandPause&) = delete;

private:
    const bool wereOn;
};

/// Calls the function. Answers what to tell the user if it throws something: the text is empty when he knows already.
struct Outcome
{
    bool failed = false;
    CString message;
};
// The outcome starts as failed, and a normal return replaces it with an empty one. A CException is
// thrown as a pointer: its text is fetched before Discard gives it up. For a CUserException the
// message stays empty, so Report shows nothing but still answers false.
Outcome Try(const std::function<void()>& function)
{
    Outcome outcome{true, {}};
    try {
        function();
        return {};
    }
    catch (CException* exception) {
        if (DynamicDowncast<CUserException>(exception) == nullptr && !exception->ErrorText(outcome.message))
            outcome.message = StringTableText(UnexpectedFailure);
        exception->Discard();
    }
    catch (const std::exception& exception) {
        VX_LOG(Error) << "A long operation failed: " << exception.what();
        outcome.message = StringTableText(UnexpectedFailure);
    }
    catch (...) {
        outcome.message = StringTableText(UnexpectedFailure);
    }
    return outcome;
}

bool Report(const Outcome& outcome)
{
    if (!outcome.message.IsEmpty())
        MessageBoxText(outcome.message, box::Error);
    return !outcome.failed;
}

// 3725 seconds become "01:02:05". Hours are not wrapped at 24.
CString ClockText(int64_t seconds)
{
    CString text;
    text.Format("%02i:%02i:%02i", static_cast<int>(seconds / 3600), static_cast<int>(seconds / 60 % 60),
                static_cast<int>(seconds % 60));
    return text;
}

} // namespace

bool RunAndReport(const std::function<void()>& function) { return Report(Try(function)); }

CProgressDlg::CProgressDlg(std::shared_ptr<ProgressState> state, CWnd* parentWindow)
    : CDialog(parentWindow), state(std::move(state)), startTime(GetElapsedMilliseconds())
{
    SetForm<Ui::CProgressDlg>(*this, [](Ui::CProgressDlg& form) {
        // Enter was meant for what the user did before
        form.buttonBox->button(QDialogButtonBox::Cancel)->setAutoDefault(false);
    });
}

bool CProgressDlg::RunBehind(const std::function<void()>& function)
{
    const CommandPause pause;
    // The worker writes to this by reference, so it must be declared before the thread: locals are
    // destroyed in reverse order, and the thread is joined first.
    Outcome outcome;
    const WndPointer alive(this);
    CMacProgressThread thread([&, alive] {
        outcome = Try(function);
        // Set after the outcome is stored, so whoever sees finished as true can read the complete
        // outcome.
        finished = true;
        PostTask([alive] {
            if (alive)
                static_cast<CProgressDlg*>(alive.Get())->OnFinished();
        });
    });
    thread.Start();

    {
        const BusyState busy;
        QEventLoop wait;
        quietWait = &wait;
        QTimer::singleShot(UpdateInterval, &wait, &QEventLoop::quit);
        // Returns when OnFinished quits the loop or after 500 milliseconds, whichever comes first.
        // User input is held back until then.
        wait.exec(QEventLoop::ExcludeUserInputEvents);
        quietWait = nullptr;
    }

    if (!finished)
        RunModal();
    // The function uses locals of the caller, so returning before it ends is not possible.
    // WaitForMoreEvents lets this thread sleep between events; the task posted at the end wakes
    // it.
    while (!finished) { // the program is ending; the job may still need this thread
        state->Cancel();
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
    }
    return Report(outcome);
}

void CProgressDlg::OnFinished()
{
    if (quietWait != nullptr)
        quietWait->quit();
    else
        EndWithResult(answer::Ok);
}

void CProgressDlg::RestartClock() { startTime = GetElapsedMilliseconds(); }

void CProgressDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    bar.SetRange(0, BarSteps);
    // Fills the controls at once; the first timer tick comes half a second later.
    UpdateProgress();
    StartTimer(UpdateTimer, UpdateInterval);
}

void CProgressDlg::Cancel()
{
    state->Cancel();
    // The dialog stays open, so the disabled button shows that the request was taken.
    if (CWnd* button = GetDialogItem(answer::Cancel))
        button->SetEnabled(false);
}

void CProgressDlg::OnTimer(uint32_t) { UpdateProgress(); }

// After 30 seconds at position 0.25 the bar stands at 250 of 1000, the total is 30 / 0.25 = 120
// seconds and the remaining time 90.
void CProgressDlg::UpdateProgress()
{
    const double position = GetPosition();
    bar.SetPosition(static_cast<int>(position * BarSteps));

    const int64_t elapsed = (GetElapsedMilliseconds() - startTime) / 1000;
    elapsedTime = ClockText(elapsed);
    if (position > LeastToEstimate) {
        const auto total = static_cast<int64_t>(elapsed / position);
        totalTime = ClockText(total);
        remainingTime = ClockText(total - elapsed);
    }
    message = state->GetText();
    ExchangeDialogData(false);
}

void CProgressDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, ProgressBar, bar);
    DataExchangeText(exchange, ElapsedTime, elapsedTime);
    DataExchangeText(exchange, RemainingTime, remainingTime);
    DataExchangeText(exchange, TotalTime, totalTime);
    DataExchangeText(exchange, Message, message);
}

} // namespace vx
