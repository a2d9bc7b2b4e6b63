// Commands for all that is selected.

#include "Framework/Core/FrameworkState.h"
#include "Framework/WinApi/MessageBox.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/ScoreContext.h"

#include <functional>

namespace vx {

namespace {

constexpr TextId AlignSymbols = 41745;
constexpr TextId SelectMeasuresFirst = 44196;

/// One step over the current part, after which nothing stays selected.
template <class Pass>
void RunOnSelection(ScoreContext& context, TextId name, Pass pass)
{
    {
        // The inner block closes the step before the selection is cleared and the view refreshed,
        // so both see the finished edit.
        const EditLevel step(context.GetTransaction(), name);
        ScorePass overPart(context.GetTransaction(), context.GetActivePart());
        // std::invoke accepts a member function of ScorePass as well as a lambda, which lets the
        // commands below pass either.
        std::invoke(pass, overPart);
    }
    context.ClearSelection(true);
    context.RefreshIfChanged();
}

/// Returns whether the pass has changed anything.
template <class Pass>
bool RunOnScore(ScoreContext& context, TextId name, Pass pass)
{
    // The result has to outlive the block, because the parts are laid out again after the step has
    // ended.
    bool changed = false;
    {
        const EditLevel step(context.GetTransaction(), name);
        // This pass covers the whole score, unlike the one in RunOnSelection, so afterwards the
        // parts are laid out and not just the current one.
        ScorePass overScore(context.GetTransaction(), context.GetScore());
        changed = std::invoke(pass, overScore);
    }
    context.GetScore().RelayoutParts();
    return changed;
}

// A pass that reports no change is taken to have found no marked measures, and the user is asked
// to select some.
void RunOnSelectedMeasures(ScoreContext& context, TextId name, bool (ScorePass::*pass)())
{
    if (!RunOnScore(context, name, pass))
        MessageBoxText(CString(ResourceText(SelectMeasuresFirst)), box::Ok);
}

} // namespace

// Stems and voices

void ScoreContext::BeamNotes() { RunOnSelection(*this, undo::BeamNotes, &ScorePass::Rebeam); }

bool ScoreContext::FlipSelectedStems()
{
    bool flipped = false;
    // The lambda may write into the local variable because the pass has run by the time
    // RunOnSelection returns.
    RunOnSelection(*this, undo::FlipSelectedStems, [&](ScorePass& pass) { flipped = pass.FlipSelectedStems(); });
    return flipped;
}

void ScoreContext::ToggleHalfBeamDirection()
{
    RunOnSelection(*this, undo::HalfBeamDirection, &ScorePass::ToggleSelectedHalfBeams);
}

void ScoreContext::RestoreDefaultVoices()
{
    RunOnSelection(*this, undo::DefaultVoices, &ScorePass::ReleaseSelectedVoices);
}

void ScoreContext::SplitSelectedStems() { RunOnSelection(*this, undo::SplitVoices, &ScorePass::SplitSelectedChords); }

void ScoreContext::AlignSelectedStems() { RunOnSelection(*this, undo::VerticalAlignment, &ScorePass::ApplyVoicePass); }

void ScoreContext::SwapSelectedStems() { RunOnSelection(*this, undo::SwapStems, &ScorePass::ExchangeSelectedVoices); }

void ScoreContext::DeleteSelectedArticulations()
{
    {
        // RunOnSelection is not used here because it would clear the selection; after this command
        // the chosen symbols stay selected.
        const EditLevel step(transaction, undo::DeleteSelectedArticulations);
        ScorePass(transaction, *currentPart).ClearSelectedArticulations();
    }
    RefreshIfChanged();
}

// Measures and signs

void ScoreContext::ApplyAutoBeaming() { RunOnSelectedMeasures(*this, undo::ApplyAutoBeams, &ScorePass::RebeamMarked); }

void ScoreContext::ApplyAutoSpacing()
{
    RunOnSelectedMeasures(*this, undo::ApplyAutoSpace, &ScorePass::RespaceMarkedBars);
}

void ScoreContext::AlignChordSymbols()
{
    {
        const EditLevel step(transaction, AlignSymbols);
        // The alignment goes through the parts one by one within a single step, so one undo takes
        // back the change in the whole score.
        for (const auto& part : score.GetParts())
            part->GetSystemManager().AlignChunksToSelection(transaction, tags::GuitarChord);
    }
    score.RelayoutParts();
}

// How it is played

void ScoreContext::NormalizeVelocityControllers(double share)
{
    // The result of the pass is dropped: when there is nothing to smooth, no message appears,
    // unlike with the commands for selected measures.
    RunOnScore(*this, undo::ChangeVelocity, [=](ScorePass& pass) { return pass.SmoothVelocities(share); });
}

void ScoreContext::NormalizeTempoControllers(double share)
{
    RunOnScore(*this, undo::EditTempo, [=](ScorePass& pass) { return pass.SmoothTempoMarks(share); });
}

} // namespace vx
