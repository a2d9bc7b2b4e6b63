/*
 * Sums up the progress of several threads in one dialog. The threads report to their slots and
 * count finished units, while the dialog's timer asks GetPosition for the sum. Cancelling goes the
 * other way, to the slots and the shared state.
 */
#include "Framework/Dialogs/MultithreadProgressDlg.h"

#include "Framework/Core/StringTable.h"

#include <algorithm>

namespace vx {

CMultithreadProgressDlg::CMultithreadProgressDlg(int slotCount, int total, Job job)
    : CProgressDlg(std::make_shared<ProgressState>()), total(std::max(total, 1)), job(std::move(job))
{
    for (int i = 0; i < slotCount; ++i)
        contexts.push_back(std::make_unique<CProgressInterface>());
}

int CMultithreadProgressDlg::Run()
{
    int result = 0;
    RunBehind([&] { result = job(*this); });
    return result;
}

// The slot is emptied before the unit is counted. The other way round the unit would briefly count
// twice, and the bar would keep the excess.
void CMultithreadProgressDlg::CompleteUnit(int slot)
{
    ResetSlot(slot);
    ++completed;
}

void CMultithreadProgressDlg::SetStatusTextById(uint32_t textId) { state->SetText(StringTableText(textId)); }

void CMultithreadProgressDlg::RestartClock()
{
    CProgressDlg::RestartClock();
    // GetPosition takes the last position as its lower limit, so without this the bar could not
    // start again.
    state->SetPosition(0);
}

void CMultithreadProgressDlg::BeginLastStage()
{
    completed = 0;
    total = 1;
    RestartClock();
}

void CMultithreadProgressDlg::CancelAll()
{
    for (const auto& slot : contexts)
        slot->CancelProgress();
    state->Cancel();
}

// With 2 of 4 units completed and two slots at 0.5 the answer is 3 / 4 = 0.75.
double CMultithreadProgressDlg::OverallPosition() const
{
    double units = completed;
    for (const auto& slot : contexts)
        units += slot->GetPosition();
    return units / total;
}

void CMultithreadProgressDlg::Cancel()
{
    CProgressDlg::Cancel();
    CancelAll();
}

double CMultithreadProgressDlg::GetPosition()
{
    // Between a slot's end and the count of its unit the sum is too small for a moment: the bar never goes back
    state->SetPosition(std::clamp(OverallPosition(), state->GetPosition(), 1.0));
    return state->GetPosition();
}

} // namespace vx
