// The main window around the score that EditorBenchmark.cpp has opened.

#include "App/AutosaveCounter.h"
#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Score/Score.h"

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

CVexmora4Doc& ActiveDocument()
{
    return static_cast<CVexmora4Doc&>(*TheApp().GetFrame()->GetCurrentFrame()->GetActiveDocument());
}

/// At most 2 ms.
void RefreshAllCommandStates(benchmark::State& state)
{
    for (auto _ : state)
        GetAcceleratorManager().UpdateCommandStates();
}
BENCHMARK(RefreshAllCommandStates)->Unit(benchmark::kMillisecond);

/// At most 100 ms for 20 pages.
void Autosave(benchmark::State& state)
{
    for (auto _ : state)
        if (!ActiveDocument().GetAutosave().Save())
            return state.SkipWithError("nothing was saved");
    state.counters["pages"] = double(ActiveDocument().GetScore().GetPages().size());
}
BENCHMARK(Autosave)->Unit(benchmark::kMillisecond);

/// At most 50 ms.
void SwitchBetweenTwoWindows(benchmark::State& state)
{
    auto& scores = static_cast<CVexmoraMultiDocTemplate&>(*TheApp().GetTemplateByMask(window_kind::Score));
    CDocument* copy = scores.OpenCopyOfDocument(ActiveDocument(), nullptr);
    QCoreApplication::processEvents();
    for (auto _ : state) {
        TheApp().GetFrame()->GetMdiArea()->activateNextSubWindow();
        QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }
    copy->OnCloseDocument();
    TheApp().GetFrame()->GetMdiArea()->ApplyStoredArrangement();
}
BENCHMARK(SwitchBetweenTwoWindows)->Iterations(40)->Unit(benchmark::kMillisecond);

} // namespace
