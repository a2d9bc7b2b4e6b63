// The dialogs of symbols, staves and layout, and what they start, on the score that EditorBenchmark.cpp opens.

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/SystemManager.h"
#include "Score/Transposition/TransposeJob.h"
#include "UI/Dialogs/Layout/ENFSpacingDlg.h"
#include "UI/Dialogs/Staves/CustTabDlg.h"
#include "UI/Dialogs/Staves/DrumSetDlg.h"
#include "UI/Dialogs/Symbols/ExpressionDlg.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QDoubleSpinBox>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

// Looked up anew at each call. The cast is unchecked, so a score view has to be the active one.
ScoreContext& Editing() { return *static_cast<CVexmora4View&>(*TheApp().GetActiveView()).GetContext(); }

// The form has to be created before its widget is asked for. Processing the events brings the
// layout and first painting into the caller's time.
void Show(CDialog& dialog)
{
    dialog.CreateForm();
    dialog.GetWidget()->show();
    QCoreApplication::processEvents();
}

/// Times an edit as one step, up to the finished painting, and takes it back.
void TimeEdit(benchmark::State& state, const std::function<void(CEditTransaction&)>& edit)
{
    for (auto _ : state) {
        {
            // The block ends the step before the score is shown, so the view paints the finished
            // edit and the undo takes back all of it.
            const EditLevel step(Editing().GetTransaction(), undo::Properties);
            edit(Editing().GetTransaction());
        }
        // Part of the timing: the events that follow carry out the painting this call asks for.
        Editing().GetView().ShowEditedScore();
        QCoreApplication::processEvents();
        state.PauseTiming();
        Editing().GetView().GetScoreDocument().GetHistory().Undo();
        state.ResumeTiming();
    }
}

/// At most 100 ms. These three have the most to fill in.
template <class Dialog>
void OpenDialog(benchmark::State& state)
{
    for (auto _ : state) {
        // Made and destroyed in each pass, so the figure holds construction, filling in, showing
        // and closing.
        Dialog dialog;
        Show(dialog);
    }
}
BENCHMARK(OpenDialog<CCustTabDlg>)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenDialog<CDrumSetDlg>)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenDialog<CExpressionDlg>)->Unit(benchmark::kMillisecond);

/// At most 16 ms.
void PaintTheDrumGrid(benchmark::State& state)
{
    CDrumSetDlg dialog;
    Show(dialog);
    // The dialog is already open, so only the grid is timed. A grab renders the whole widget each
    // time, even if nothing has changed.
    for (auto _ : state)
        dialog.GetGrid().GetWidget()->grab();
}
BENCHMARK(PaintTheDrumGrid)->Unit(benchmark::kMillisecond);

/// At most 1 s for each 10,000 notes.
void ApplyToAllNotes(benchmark::State& state)
{
    TimeEdit(state, [](CEditTransaction& transaction) {
        // Covers the whole score. With some 40,000 notes, the limit comes to about 4 s.
        ScorePass(transaction, Editing().GetScore()).SetDurationParam(CStemChunk::StaccatoPercent, 33, true, false);
    });
}
BENCHMARK(ApplyToAllNotes)->Unit(benchmark::kMillisecond);

/// At most 3 s.
void TransposeEverything(benchmark::State& state)
{
    // Gathered staff by staff, once and untimed: 24 staves of 210 bars give 5,040 measures. The
    // pointers are used again in each pass, so they have to outlast the edit and its undo.
    std::vector<CMeasure*> measures;
    for (const auto& staff : Editing().GetActivePart().GetSystemManager().GetStaves())
        measures.insert(measures.end(), staff->GetMeasures().begin(), staff->GetMeasures().end());
    TransposeOptions options;
    options.keyChange = 2;
    TimeEdit(state, [&](CEditTransaction& transaction) {
        // A new job for every pass, bound to that pass's transaction. Its stages run in their
        // given order within one step, so a single undo reverses them all.
        TransposeJob job(transaction, measures, options);
        for (const auto& stage : job.GetStages())
            stage();
    });
}
BENCHMARK(TransposeEverything)->Unit(benchmark::kMillisecond);

/// At most 150 ms.
void TypeADistance(benchmark::State& state)
{
    CENFSpacingDlg dialog(Editing());
    Show(dialog);
    // Found by its object name, so renaming the spin box in the form breaks this line.
    auto& distance = *dialog.GetWidget()->findChild<QDoubleSpinBox*>(QStringLiteral("spinBoxSpacing"));
    int step = 0;
    for (auto _ : state) {
        // Gives 2, 1, 2, 1 and so on. A spin box reports only a value that differs from the last,
        // so a constant would leave nothing to measure after the first pass.
        distance.setValue(1 + ++step % 2);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(TypeADistance)->Unit(benchmark::kMillisecond);

} // namespace
