// How long a large score takes to be laid out, drawn and changed as a whole.

#include "ComposedFile.h"
#include "Framework/GDI/DC.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/ScoreViewState.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QImage>
#include <QPainter>
#include <benchmark/benchmark.h>

#include <malloc.h>
#include <string>

using namespace vx;

namespace {

/// The orchestra of the benchmark's two arguments.
ComposedFile Compose(const benchmark::State& state)
{
    // Built directly in the caller's object, since a QTemporaryDir cannot be copied.
    return ComposedFile(
        {QStringLiteral("--staves=%1").arg(state.range(0)), QStringLiteral("--bars=%1").arg(state.range(1))});
}

void Orchestras(benchmark::internal::Benchmark* benchmark)
{
    // Few bars with many staves against the reverse: 3000 and 3200 bars when counted staff by
    // staff, so the two are of similar size.
    benchmark->ArgNames({"staves", "bars"})->Args({30, 100})->Args({20, 160})->Unit(benchmark::kMillisecond);
}

/// A document on paper that is large enough for it, and a window that shows one page at 100 %.
class ShownScore
{
public:
    // The order counts: the score must be loaded before it has a part to scale, and the pages are
    // registered once the paper and the scale of the context are set.
    explicit ShownScore(const ComposedFile& file)
    {
        file.Load(document);
        context.SetDocument(&document);
        context.SetScale(96.0 * 100 / UnitsPerInch);
        Part().pageSetup.Scale(200);
        Register();
    }

    CPart& Part() { return *document.GetScore().GetParts().front(); }

    // Has to be repeated after an edit has been laid out, since the pages may then be others; the
    // reset comes first so that registering starts afresh.
    void Register()
    {
        context.ResetPageLayout(PageFlowMode::Stacked);
        document.GetScore().RegisterPages(context);
    }

    void Paint(int pageIndex)
    {
        const CRect page = context.GetPageRectWithShadow(pageIndex);
        // Made at the first paint, to reach the far corner of that page, and then kept, so later
        // paints do not pay for it.
        if (window.isNull())
            window = QImage(page.right, page.bottom, QImage::Format_RGB32);
        CDC dc(nullptr, std::make_unique<QPainter>(&window));
        const ScoreViewState view;
        context.Attach(&dc, false, false);
        Part().GetPage(pageIndex)->Draw(context, &view, &page);
        // The context was given the address of a local device context and must let go of it before
        // this method returns.
        context.Detach();
    }

    CScoreDocument document;

private:
    // Uses the text styles of the document, which is therefore declared before it.
    ScoreDrawContext context{document.GetScore().textStyles};
    QImage window;
};

void OpenToFirstPaint(benchmark::State& state)
{
    const ComposedFile file = Compose(state);
    for (auto _ : state) {
        // Bytes that malloc has handed out so far; the difference after painting is what the open
        // score holds.
        const size_t bytesBefore = mallinfo2().uordblks;
        auto shown = std::make_unique<ShownScore>(file);
        shown->Paint(0);

        state.PauseTiming();
        // The remaining pages are painted untimed, so that the memory includes whatever painting
        // them creates.
        for (int page = 1; page < shown->Part().GetPageCount(); ++page)
            shown->Paint(page);
        const size_t megabytes = (mallinfo2().uordblks - bytesBefore) / 1'000'000;
        state.SetLabel(std::to_string(megabytes) + " MB, " + std::to_string(shown->Part().GetPageCount()) + " pages");
        // Destroyed while the clock is stopped. Left to the end of the block, it would be
        // destroyed after timing has resumed.
        shown.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(OpenToFirstPaint)->Apply(Orchestras);

void Paginate(benchmark::State& state)
{
    ShownScore shown(Compose(state));
    for (auto _ : state)
        shown.Part().Relayout();
}
BENCHMARK(Paginate)->Apply(Orchestras);

void PaintPage(benchmark::State& state)
{
    ShownScore shown(Compose(state));
    // The second page, so the score must fill at least two. The first round also creates the
    // window.
    for (auto _ : state)
        shown.Paint(1);
}
BENCHMARK(PaintPage)->Apply(Orchestras);

/// An edit as one step, and all that has to be done before the page can be painted again.
void EditAndLayOut(benchmark::State& state, void (*change)(CEditTransaction&, CPart&))
{
    ShownScore shown(Compose(state));
    for (auto _ : state) {
        {
            // The inner block ends the level before the layout begins, so the edit is a finished
            // step by the time it is undone.
            const EditLevel level(shown.document.GetTransaction(), undo::Properties);
            change(shown.document.GetTransaction(), shown.Part());
        }
        shown.Part().Relayout();
        shown.Register();

        state.PauseTiming();
        // Gives each round the same score to edit. No layout follows here, so the one in the next
        // round also covers what the undo has changed.
        shown.document.GetHistory().Undo();
        state.ResumeTiming();
    }
}

void AddNoteAndRespace(CEditTransaction& transaction, CPart& part)
{
    // Both indices must exist in each of the two orchestras.
    CMeasure& measure = *part.GetSystemManager().GetSystem(50)->GetMeasure(10);
    // Built from the outside in: the event at a third of the bar's width, then a stem in it, then
    // the note on the stem. Voices and spacing follow once the note is there.
    CVerticalEventChunk& event = InsertVerticalEvent(transaction, measure, MeasureWidth / 3);
    InsertNote(transaction, *GetOrInsertStem(transaction, event, 0, duration::Quarter), NotePositionAt(3));
    measure.UpdateVoices(transaction);
    measure.GetSystem().Respace(transaction);
}
BENCHMARK_CAPTURE(EditAndLayOut, OneBar, AddNoteAndRespace)->Apply(Orchestras);

void KeepLinesOnOtherPaper(CEditTransaction& transaction, CPart& part)
{
    // A copy, so that the part's own setup is changed through the transaction alone and can be
    // undone.
    DocumentPageSetup setup = part.pageSetup;
    setup.Scale(80);
    part.SetPageSetupWithUndo(transaction, setup, true);
}
BENCHMARK_CAPTURE(EditAndLayOut, KeepLineBreaks, KeepLinesOnOtherPaper)->Apply(Orchestras);

void RespaceAll(CEditTransaction& transaction, CPart& part) { part.RespaceAllBars(transaction); }
BENCHMARK_CAPTURE(EditAndLayOut, RespaceAll, RespaceAll)->Apply(Orchestras);

void Unify(CEditTransaction& transaction, CPart& part)
{
    CSystem& model = *part.GetSystemManager().GetFirstSystem();
    // Scaled first, so that the model differs from the other systems and unifying them to it has
    // something to do.
    model.ScaleWithUndo(transaction, 90);
    part.UnifyScore(transaction, {UnifyOptions::KeysOfTopStaff, true, true, &model});
}
BENCHMARK_CAPTURE(EditAndLayOut, Unify, Unify)->Apply(Orchestras);

void PasteFiftyBars(benchmark::State& state)
{
    CScoreDocument source;
    // The temporary file is gone after this statement; the loaded document no longer needs it.
    ComposedFile({QStringLiteral("--bars=50")}).Load(source);
    for (auto _ : state) {
        CScoreDocument copy;
        // The source is loaded once and cloned in each round, which is part of the time; what is
        // pasted is the clone.
        copy.SetScore(CScore::CloneForDocument(source.GetScore(), copy, nullptr));
        CScoreDocument target;
        // Declared after the target document, so the level ends before the document is destroyed,
        // and still within the timed round.
        const EditLevel level(target.GetTransaction(), undo::Paste);
        CPart& part = *target.GetScore().InsertPartWithUndo(target.GetTransaction(), 0);
        PasteContext context;
        context.options.barPaste = context.options.insertBars = true;
        copy.GetScore().GetParts().front()->PasteInto(target.GetTransaction(), part, 0, context);
    }
}
BENCHMARK(PasteFiftyBars)->Unit(benchmark::kMillisecond);

} // namespace
