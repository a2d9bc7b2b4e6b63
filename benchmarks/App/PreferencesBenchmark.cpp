/*
 * Times opening the program's preferences and a search through a chord list in which nothing
 * matches. The settings and the chords are prepared once before the loops, so only the dialog's
 * life and the search itself are counted.
 */
#include "Framework/Dialogs/DialogPropertiesManager.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Score/Chords/GuchLibrary.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Program/SettingsPages.h"

#include <QCoreApplication>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

// The using-declaration makes GetPageMap public here, so that the benchmark can hand the map to
// the dialog.
struct ProgramSettings : IPropertiesOwner
{
    using IPropertiesOwner::GetPageMap;
};

/// At most 150 ms.
void OpenProgramPreferences(benchmark::State& state)
{
    ProgramSettings program;
    DeclareProgramSettings(program, false);
    DescribeProgramPages(program);
    for (auto _ : state) {
        // Built and destroyed in each pass over the same page map, so both ends of the dialog's
        // life are timed.
        CDialogPropertiesManager dialog(*program.GetPageMap(), false);
        dialog.CreateForm();
        dialog.GetWidget()->show();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(OpenProgramPreferences)->Unit(benchmark::kMillisecond);

/// No chord has this shape, so all are tried; at most 1 ms.
void FindShapeAmong1500Chords(benchmark::State& state)
{
    CGuchLibrary library("");
    library.Load();
    std::vector<CGuitarChunkData> chords = library.GetChords();
    // Brings the list to exactly 1500 by adding copies of the first chord, or by cutting a longer
    // one. front() needs at least one loaded chord.
    chords.resize(1500, chords.front());
    CGuitarChunkData shape;
    shape.SetStringFret(0, 4, CGuitarChunkData::Finger);
    for (auto _ : state)
        benchmark::DoNotOptimize(FindLibraryChordByShape(shape, chords, true, false));
}
BENCHMARK(FindShapeAmong1500Chords)->Unit(benchmark::kMillisecond);

} // namespace
