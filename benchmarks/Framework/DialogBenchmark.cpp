#include "Framework/Controls/ListCtrl.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Dialogs/Dialog.h"
#include "Framework/Dialogs/ProgressInterface.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QLineEdit>
#include <QTableWidget>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

constexpr int Controls = 200;
constexpr int FirstId = 1000;

/// A form as the form compiler makes it.
struct LargeForm
{
    void setupUi(QWidget* window)
    {
        auto* layout = new QGridLayout(window);
        for (int i = 0; i < Controls; ++i) {
            auto* edit = new QLineEdit;
            edit->setProperty("controlId", FirstId + i);
            layout->addWidget(edit, i / 10, i % 10);
        }
    }
};

struct LargeDialog : CDialog
{
    LargeDialog() { SetForm<LargeForm>(*this); }
    void ExchangeData(DataExchangeContext& exchange) override
    {
        for (int i = 0; i < Controls; ++i)
            DataExchangeInt(exchange, FirstId + i, values[i]);
    }
    int32_t values[Controls] = {};
};

/// From nothing to the window on the screen, with all values in it; at most 50 ms.
void OpenLargeDialog(benchmark::State& state)
{
    for (auto _ : state) {
        LargeDialog dialog;
        dialog.CreateForm();
        dialog.ShowWindow(show::Show);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(OpenLargeDialog)->Unit(benchmark::kMillisecond);

/// 5000 rows in a list control; at most 100 ms.
void FillListControl(benchmark::State& state)
{
    for (auto _ : state) {
        QTableWidget table(0, 4);
        AssignControlId(&table, 1);
        CListCtrl list;
        list.AttachWidget(&table);
        for (int row = 0; row < 5000; ++row) {
            list.InsertItem(row, "Flute");
            list.SetItemText(row, 1, "12");
        }
    }
}
BENCHMARK(FillListControl)->Unit(benchmark::kMillisecond);

/// What a job pays for each step that it reports; at most 100 ns.
void ReportProgress(benchmark::State& state)
{
    CProgressInterface progress;
    progress.PushProgressRange(1000);
    for (auto _ : state)
        benchmark::DoNotOptimize(progress.AdvanceProgress(1) + progress.IsProgressCancelled());
}
BENCHMARK(ReportProgress);

} // namespace
