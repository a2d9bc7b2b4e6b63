/*
 * Times three kinds of work on large composed scores: building a new document from a structure,
 * opening the structure dialog, and dragging inside it. The scores are loaded before the timed
 * loop, and a source map read from them supplies both the structure to build and the snapshots for
 * the dialogs. No event loop runs here, so the benchmarks with a window process pending events
 * themselves, and this work counts in their times.
 */
#include "../Score/ComposedFile.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Resources/ResourceTables.h"
#include "Score/Structure/ScrStrucSourceMap.h"
#include "UI/Dialogs/Structure/ScrStrucDlg.h"

#include <QCoreApplication>
#include <QScopedValueRollback>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

/// Scores of 20 staves and 160 bars.
struct Orchestras
{
    explicit Orchestras(size_t count) : documents(count)
    {
        InitResources();
        const ComposedFile file({QStringLiteral("--staves=20"), QStringLiteral("--bars=160")});
        // The file is composed once and loaded into every document, so all of them hold the same
        // music.
        for (CScoreDocument& document : documents)
            file.Load(document);
    }

    ScrStrucSourceMap Read() const
    {
        ScrStrucSourceMap map;
        for (const CScoreDocument& document : documents)
            map.ReadDocument(document, "Symphony");
        return map;
    }

    std::vector<CScoreDocument> documents;
};

void Show(CDialog& dialog)
{
    dialog.CreateForm();
    dialog.GetWidget()->show();
    QCoreApplication::processEvents();
}

/// At most 5 s. Each staff becomes a part of its own, as for the players.
void BuildPartsOfAnOrchestra(benchmark::State& state)
{
    // The former value comes back when the benchmark ends, so later benchmarks don't inherit the
    // setting.
    const QScopedValueRollback<bool> onThisThread(CProgressInterface::runJobsWithoutDialog, true);
    const Orchestras sources(1);
    const ScrStrucSourceMap map = sources.Read();
    const CScrStrucDoc whole = map.BuildStructure(map.GetSnapshot()).front();
    CScrStrucDoc parts;
    // Splits the first score part: if it holds 20 parts, 20 score parts with one part each come
    // out.
    for (const CScrStrucPart& staff : whole.scoreParts.front().parts)
        parts.scoreParts.push_back({staff.name, nullptr, {staff}});
    for (auto _ : state) {
        // Each round needs an empty target, so its creation and destruction count in the time.
        CScoreDocument target;
        if (CScoreStructure4().FillNewDocument(target, parts) != CScoreStructure4::Result::Built)
            state.SkipWithError("It was not built.");
    }
}
BENCHMARK(BuildPartsOfAnOrchestra)->Unit(benchmark::kMillisecond);

/// At most 200 ms.
void OpenTheStructureOfTenOrchestras(benchmark::State& state)
{
    const Orchestras sources(10);
    for (auto _ : state) {
        // Reading the ten documents belongs to what is measured, not only the dialog.
        CScrStrucDlg dialog(sources.Read().GetSnapshot());
        Show(dialog);
    }
}
BENCHMARK(OpenTheStructureOfTenOrchestras)->Iterations(10)->Unit(benchmark::kMillisecond);

/// At most 16 ms for a move with its picture. Every third one leads onto a score part.
void DragInTheStructureOfTenOrchestras(benchmark::State& state)
{
    const Orchestras sources(10);
    CScrStrucDlg dialog(sources.Read().GetSnapshot());
    Show(dialog);
    // Takes the centre of a box from the control's coordinates over the screen to those of the
    // dialog, whose mouse handlers are called directly.
    const auto pointOf = [&](int column, int index) {
        const QPoint middle = dialog.GetControl().GetBoxRect(column, dialog.GetLayout().At({column, index})).center();
        return dialog.MapPointFromScreen(dialog.GetControl().MapPointToScreen({middle.x(), middle.y()}));
    };
    const CPoint path[] = {pointOf(ScrStrucLayout::Parts, 9), pointOf(ScrStrucLayout::ScoreParts, 0),
                           pointOf(ScrStrucLayout::Parts, 0)};
    // The button goes down on the last point of the path, so the first move already leads
    // elsewhere. Moves 0, 1, 2 and 3 go to points 0, 1, 2 and 0.
    dialog.OnLeftButtonDown(held::LeftButton, path[2]);
    size_t moves = 0;
    for (auto _ : state) {
        dialog.OnMouseMove(held::LeftButton, path[moves++ % std::size(path)]);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(DragInTheStructureOfTenOrchestras)->Iterations(300)->Unit(benchmark::kMillisecond);

} // namespace
