#pragma once

#include "Framework/Dialogs/ProgressState.h"

#include <functional>
#include <memory>
#include <vector>

namespace vx {

/// A long job. It runs on a worker thread, and when it takes longer than a moment, a dialog shows how far it is and
/// lets the user cancel it:
///
///     CProgressInterface job([&](CProgressInterface& progress) {
///         progress.PushProgressRange(pages.size());
///         for (Page& page : pages) {
///             if (progress.IsProgressCancelled())
///                 return false;
///             Straighten(page, progress);
///             progress.AdvanceProgress(1);
///         }
///         return true;
///     });
///     if (job.RunProgressJob()) ...
///
/// The job touches no window; when it must ask the user, it does so in RunOnGuiThreadSync. Only the job's thread
/// reports progress; any thread may cancel. Views paint and timers fire meanwhile, see CProgressDlg::RunBehind.
class CProgressInterface
{
public:
    using Job = std::function<bool(CProgressInterface& progress)>;
    explicit CProgressInterface(Job job = nullptr); ///< without a job: only a context, for CMultithreadProgressDlg

    /// Runs the job and answers what it answered. False also when it threw something; the user has been told then.
    bool RunProgressJob();

    // A range divides the current step into that many steps; ranges may stand in ranges. After the inner one has been
    // closed, the outer one is advanced by the step that is done. Setting and advancing answer the position of the
    // whole job, from 0 to 1. All this is cheap enough for inner loops.
    void PushProgressRange(int steps);
    void PopProgressRange();
    double SetProgressStep(int step);
    double AdvanceProgress(int steps);
    void ResetProgress(); ///< back to the start, without a text

    void SetProgressText(const CString& text) { state->SetText(text); }
    void SetProgressTextById(uint32_t textId);

    void CancelProgress() { state->Cancel(); }
    bool IsProgressCancelled() const { return state->IsCancelled(); }
    double GetPosition() const { return state->GetPosition(); }

    /// While set, jobs run on the calling thread and nothing is shown: for work behind the user's back.
    static inline bool runJobsWithoutDialog = false;

private:
    struct Range
    {
        double start = 0;
        double stepSize = 1; ///< how much of the whole job a step is
        int step = 0;

        double GetPosition() const { return start + step * stepSize; }
    };

    const Job job;
    Range range;
    std::vector<Range> outerRanges;
    const std::shared_ptr<ProgressState> state;
};

} // namespace vx
