// A score of 300 bars and 24 staves is to be saved in two seconds, and to open in four and in 300 MB.

#include "../Score/ComposedFile.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "Score/Operations/EditTransaction.h"

#include <benchmark/benchmark.h>

#include <string>
#include <sys/resource.h>

using namespace vx;

namespace {

// What both benchmarks share: the composed score, the path of its MusicXML file and the progress
// that export and import report to.
struct Orchestra
{
    const ComposedFile file{{QStringLiteral("--staves=24"), QStringLiteral("--bars=300")}};
    // Made from the path of the composed file, so it must stay declared after it.
    const CString xmlPath = file.GetPath() + QStringLiteral(".xml");
    CProgressInterface progress;

    void Export(CScoreDocument& document)
    {
        if (!MusicXMLExporter::WriteAllParts(document.GetScore(), xmlPath, progress))
            qFatal("The score could not be exported.");
    }
};

void SaveMusicXml(benchmark::State& state)
{
    Orchestra orchestra;
    CScoreDocument document;
    orchestra.file.Load(document);
    for (auto _ : state)
        orchestra.Export(document);
}
BENCHMARK(SaveMusicXml)->Unit(benchmark::kMillisecond);

void OpenMusicXml(benchmark::State& state)
{
    // The score to be opened is exported first. The block destroys that document before the loop,
    // so it doesn't stay in memory beside the imported ones.
    Orchestra orchestra;
    {
        CScoreDocument document;
        orchestra.file.Load(document);
        orchestra.Export(document);
    }
    for (auto _ : state) {
        CScoreDocument document;
        CEditTransaction building(document, nullptr);
        if (!MusicXMLImporter(document.GetScore(), orchestra.progress).Import(building, orchestra.xmlPath))
            qFatal("The score could not be imported.");
    }
    // Linux gives the peak in kilobytes: 300,000 becomes 300 MB. It covers the whole life of the
    // process, including the export above and any benchmark that ran earlier.
    rusage usage = {};
    getrusage(RUSAGE_SELF, &usage);
    state.SetLabel("peak " + std::to_string(usage.ru_maxrss / 1000) + " MB");
}
BENCHMARK(OpenMusicXml)->Unit(benchmark::kMillisecond);

} // namespace
