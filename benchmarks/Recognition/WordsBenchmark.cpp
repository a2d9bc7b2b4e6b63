#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/job/RecogManager.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreDocument.h"

#include <benchmark/benchmark.h>

#include <ctime>

namespace vx {
namespace {

/// The whole job. With eight cores to spare, eight pages take as long as one.
void PagesWithTesseract(benchmark::State& state)
{
    const int pages = int(state.range());
    const CRecogList list{{{"", std::vector(pages, CRecogItem{PROJECT_ROOT "/tests/data/pages/hymn.tif"})}}};
    ProgramSettings().SetInt(app_setting::TextEngine, int(TextEngineKind::Tesseract));
    for (auto _ : state) {
        CScoreDocument document;
        CMultithreadProgressDlg progress(pages, pages, nullptr);
        CRecogManager(document.GetScore(), list).Run(progress);
    }
    ProgramSettings().SetInt(app_setting::TextEngine, int(TextEngineKind::Own));
}
BENCHMARK(PagesWithTesseract)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

/// None of them is right, and some cannot be put right.
void CorrectTwoThousandWords(benchmark::State& state)
{
    const OcrWordCorrector& german = *GetWordCorrector(1);
    for (auto _ : state)
        for (int i = 0; i < 250; ++i) {
            CString text = "Grüßc Mut@er Fo*ell@ schlafnnn Christkindleinsbaun he^lig* Wasscr allein~e";
            german.CorrectWord(text);
        }
}
BENCHMARK(CorrectTwoThousandWords)->Unit(benchmark::kMillisecond);

/// What the search for chord diagrams and long rests costs a page that has none.
void RarePasses(benchmark::State& state)
{
    for (auto _ : state) {
        std::clock_t last = 0, taken = 0;
        RunPage(TestPage("orchestra"), [&](std::string_view pass, const CPageRecognizer&, const ToolkitImage&) {
            taken += pass == "chord diagrams" || pass == "long rests" ? std::clock() - last : 0;
            last = std::clock();
        });
        state.counters["ms"] = 1000.0 * double(taken) / CLOCKS_PER_SEC;
    }
}
BENCHMARK(RarePasses)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace vx
