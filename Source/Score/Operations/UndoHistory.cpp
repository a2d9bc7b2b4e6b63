/*
 * Keeps undo and redo in one list, split by a count: the steps before done can be undone, those
 * from done on can be redone. Push cuts off the redoable ones, appends the new step and trims the
 * oldest. Undo and Redo move the count and run the step through Replay.
 */
#include "Score/Operations/UndoHistory.h"

#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <iterator>

namespace vx {

void CUndoHistory::Push(std::unique_ptr<CMultiOperation> step)
{
    owner.CountAction();
    Clear();
    step->Close();
    steps.push_back(std::move(step));
    done = steps.size();
    DropOldSteps();
}

// Adds up sizes from the newest step back. With a limit of 100 and steps of 60, 50 and 30, the
// last two make 80 and stay; the first would make 140 and goes. Then done falls from 3 to 2, and a
// saved count of 0 becomes empty.
void CUndoHistory::DropOldSteps()
{
    size_t memory = 0;
    auto oldest = steps.end();
    while (oldest != steps.begin()) {
        memory += (*std::prev(oldest))->GetMemory();
        // On the first pass oldest is still the end, which spares the newest step even if it
        // exceeds the limit alone.
        if (memory > memoryLimit && oldest != steps.end())
            break;
        --oldest;
    }
    const size_t dropped = oldest - steps.begin();
    steps.erase(steps.begin(), oldest);
    done -= dropped;
    if (saved)
        saved = *saved < dropped ? std::nullopt : std::optional(*saved - dropped);
}

bool CUndoHistory::Undo()
{
    if (!CanUndo() || owner.GetTransaction().IsStepOpen())
        return false;
    // With done at 2 this reverts steps[1] and leaves 1; Redo then executes steps[1] again. The
    // count moves even if the step reports a failure.
    Replay([&] { return steps[--done]->Revert(owner); });
    return true;
}

bool CUndoHistory::Redo()
{
    if (!CanRedo() || owner.GetTransaction().IsStepOpen())
        return false;
    Replay([&] { return steps[done++]->Execute(); });
    return true;
}

void CUndoHistory::Replay(const std::function<bool()>& changes)
{
    // While a new note is heard, all instruments keep their channels, also those that its voice has moved.
    StopPreviewNote();
    {
        const ScoreUpdates::Pause pause(&owner.GetScore());
        if (!changes())
            ++failures;
    }
    owner.EditEnded();
    owner.CountAction();
}

void CUndoHistory::Clear()
{
    // A state saved at 3 steps is out of reach once only 1 is kept. An empty value compares as
    // less than any count.
    if (saved > done)
        saved.reset();
    steps.resize(done);
}

void CUndoHistory::Forget()
{
    steps.clear();
    done = 0;
    saved.reset();
}

std::vector<TextId> CUndoHistory::GetNames(bool ofRedo) const
{
    std::vector<TextId> names;
    if (ofRedo) {
        for (size_t i = done; i < steps.size(); ++i)
            names.push_back(steps[i]->GetName());
    }
    else {
        for (size_t i = done; i > 0; --i)
            names.push_back(steps[i - 1]->GetName());
    }
    return names;
}

} // namespace vx
