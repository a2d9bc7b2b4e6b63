/*
 * Sets up the heap, the Qt platform and the application object, then runs the benchmarks that the
 * command line selects.
 */
#include "Framework/Platform/MachineMemory.h"
#include "Framework/Threads/WinApp.h"

#include <benchmark/benchmark.h>

int main(int argc, char** argv)
{
    vx::PrepareHeap(); // as the program does
    // Has to precede the application object; a platform set from outside is kept.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QCoreApplication::setOrganizationName(QStringLiteral("Vexmora"));
    const vx::CWinApp application("Vexmora Benchmarks", argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
