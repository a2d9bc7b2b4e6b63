/*
 * Keeps a job's position as a stack of nested ranges and publishes it through the shared
 * ProgressState, which the dialog reads from another thread. The ranges themselves have no lock,
 * so they belong to the reporting thread.
 */
#include "Framework/Dialogs/ProgressInterface.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/ProgressDlg.h"

#include <algorithm>

namespace vx {

CProgressInterface::CProgressInterface(Job job) : job(std::move(job)), state(std::make_shared<ProgressState>()) {}

bool CProgressInterface::RunProgressJob()
{
    bool result = false;
    const auto run = [&] { result = job(*this); };
    const bool ended = runJobsWithoutDialog ? RunAndReport(run) : CProgressDlg(state).RunBehind(run);
    return ended && result;
}

// At step 1 of 4, pushing 5 steps gives a range that starts at 0.25 with steps of 0.25 / 5 = 0.05.
// A count of 0 is taken as 1 to avoid dividing by zero.
void CProgressInterface::PushProgressRange(int steps)
{
    outerRanges.push_back(range);
    range = {range.GetPosition(), range.stepSize / std::max(steps, 1), 0};
    state->SetPosition(range.start);
}

// The published position stays as it is until the outer range is advanced.
void CProgressInterface::PopProgressRange()
{
    if (outerRanges.empty())
        return;
    range = outerRanges.back();
    outerRanges.pop_back();
}

double CProgressInterface::SetProgressStep(int step)
{
    range.step = step;
    const double position = range.GetPosition();
    state->SetPosition(position);
    return position;
}

double CProgressInterface::AdvanceProgress(int steps) { return SetProgressStep(range.step + steps); }

void CProgressInterface::ResetProgress()
{
    range = {};
    outerRanges.clear();
    state->SetPosition(0);
    state->SetText({});
}

void CProgressInterface::SetProgressTextById(uint32_t textId) { SetProgressText(StringTableText(textId)); }

} // namespace vx
