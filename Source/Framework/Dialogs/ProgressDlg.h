#pragma once

#include "Framework/Controls/ProgressCtrl.h"
#include "Framework/Dialogs/Dialog.h"
#include "Framework/Dialogs/ProgressState.h"

#include <atomic>

class QEventLoop;

namespace vx {

/// Stands in front of a long job: a text, a bar, the time gone and the time left, and a Cancel button. The button only
/// tells the job; the dialog stays until the job has returned.
class CProgressDlg : public CDialog
{
    VX_CLASS(CProgressDlg, CDialog)

public:
    explicit CProgressDlg(std::shared_ptr<ProgressState> state, CWnd* parentWindow = nullptr);

    /// Runs the function on a worker thread and returns when it has returned. A short one shows no dialog at all.
    /// False: it threw something, and the user has been told.
    ///
    /// No command runs meanwhile; posted ones wait for the end. But views paint, timers fire and posted tasks run: what
    /// the job changes, they must leave alone. They see that a job runs by VXQtActionManager::IsEnabled.
    bool RunBehind(const std::function<void()>& function);

    void RestartClock(); ///< the time gone counts from now; on any thread

    void OnInitDialog() override;
    void OnOK() override {}
    void Cancel() override;
    void OnTimer(uint32_t id) override;
    void ExchangeData(DataExchangeContext& exchange) override;

protected:
    virtual double GetPosition() { return state->GetPosition(); } ///< 0 to 1

    const std::shared_ptr<ProgressState> state;

private:
    void UpdateProgress();
    void OnFinished();

    std::atomic<int64_t> startTime; ///< milliseconds
    std::atomic<bool> finished{false};
    QEventLoop* quietWait = nullptr; ///< while the dialog is not shown yet

    CProgressCtrl bar;
    CString elapsedTime;
    CString remainingTime;
    CString totalTime;
    CString message;
};

/// Calls the function, and tells the user when it throws something. False then.
bool RunAndReport(const std::function<void()>& function);

} // namespace vx
