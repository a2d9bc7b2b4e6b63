/*
 * Times three tasks a user waits for: creating and painting a new score, opening the page setup
 * with many presets, and dragging in a page preview. Whatever stands before a benchmark's loop is
 * preparation and is not counted. Events are processed inside the timed steps, so the work that Qt
 * queues for showing and repainting is measured too.
 */
#include "Score/Drawing/PagePrinter.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "UI/Dialogs/Document/DialogDocumentPageSetup.h"
#include "UI/Dialogs/Document/NewEmfDlg.h"
#include "UI/Dialogs/Document/PageTemplateSettings.h"

#include <QCoreApplication>
#include <QFile>
#include <QImage>
#include <QMouseEvent>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

void Show(CDialog& dialog)
{
    dialog.CreateForm();
    dialog.GetWidget()->show();
    // show() and the layout leave events in the queue; without this call their cost would fall
    // outside the measured step.
    QCoreApplication::processEvents();
}

/// From the choice to the painted page; at most 300 ms.
void NewPianoScore(benchmark::State& state)
{
    for (auto _ : state) {
        // The dialog and the document are made anew in each pass, so their construction and
        // destruction count, and no pass finds a score already filled.
        CNewEmfDlg choice;
        choice.params.nSystemType = choice.templates.Find("IDR_ST_SYSTEM_PIANO");
        const CScoreDocument document;
        CScore& score = document.GetScore();
        score.CreateFromTemplate(choice.params, choice.layout, choice.pageSetup, choice.templates);
        benchmark::DoNotOptimize(PagePrinter(score, 100).Render(0));
    }
}
BENCHMARK(NewPianoScore)->Unit(benchmark::kMillisecond);

/// At most 100 ms.
void OpenPageSetupWith250Presets(benchmark::State& state)
{
    PagePresets presets;
    presets.formats.assign(250, DocumentPageSetup().GetPageFormat(0));
    // Has to precede the loop, which opens the dialogs. The library may call this function several
    // times, so each call prepares its own presets and removes the file at the end.
    presets.Save();
    for (auto _ : state) {
        CDialogDocumentPageSetup dialog;
        Show(dialog);
    }
    QFile::remove(PagePresets::GetUsersFile());
}
BENCHMARK(OpenPageSetupWith250Presets)->Unit(benchmark::kMillisecond);

/// One picture; at most 16 ms.
void DragAMargin(benchmark::State& state)
{
    CPageTemplateSettings dialog;
    Show(dialog);
    // The name has to match the widget in the form: findChild returns null otherwise, and send
    // uses the pointer unchecked.
    auto* preview = dialog.GetWidget()->findChild<QWidget*>(QStringLiteral("framePagePreview"));
    const auto send = [&](QEvent::Type type, int y) {
        QMouseEvent event(type, QPoint(preview->width() / 2, y), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(preview, &event);
        QCoreApplication::processEvents();
    };
    // Begins the drag once, outside the timing; the loop then measures moves alone.
    send(QEvent::MouseButtonPress, 20);
    int step = 0;
    for (auto _ : state)
        send(QEvent::MouseMove, 20 + ++step % 100);
}
BENCHMARK(DragAMargin)->Unit(benchmark::kMillisecond);

} // namespace
