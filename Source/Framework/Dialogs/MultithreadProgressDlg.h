#pragma once

#include "Framework/Dialogs/ProgressDlg.h"
#include "Framework/Dialogs/ProgressInterface.h"

namespace vx {

/// The progress dialog of a job that does many units of work on several threads. Each thread reports on the unit it
/// works on to a slot of its own; the dialog adds them up:
///
///     CMultithreadProgressDlg dialog(threads, pages, [&](CMultithreadProgressDlg& progress) {
///         ... on thread i: Recognise(page, progress.GetSlot(i)), then progress.CompleteUnit(i) ...
///     });
///     const int result = dialog.Run();
///
/// The job has ended its threads before it returns.
class CMultithreadProgressDlg : public CProgressDlg
{
    VX_CLASS(CMultithreadProgressDlg, CProgressDlg)

public:
    using Job = std::function<int(CMultithreadProgressDlg& progress)>;
    CMultithreadProgressDlg(int slotCount, int total, Job job); ///< the total counts units

    int Run(); ///< what the job answered; 0 when it threw something

    // For the job and its threads
    int GetSlotCount() const { return int(contexts.size()); }
    CProgressInterface& GetSlot(int index) { return *contexts[index]; }
    void CompleteUnit(int slot); ///< the slot begins anew
    void ResetSlot(int slot) { contexts[slot]->ResetProgress(); }
    void SetStatusTextById(uint32_t textId);
    void RestartClock();
    void BeginLastStage(); ///< The bar and the clock begin anew, for a single unit of work.
    void CancelAll();
    bool IsProgressCancelled() const { return state->IsCancelled(); }

    double OverallPosition() const; ///< 0 to 1

    void Cancel() override;

protected:
    double GetPosition() override;

private:
    std::atomic<int> total;
    const Job job;
    std::vector<std::unique_ptr<CProgressInterface>> contexts;
    std::atomic<int> completed{0};
};

} // namespace vx
