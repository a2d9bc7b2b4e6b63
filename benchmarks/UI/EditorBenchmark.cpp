// The whole program, with a score of 24 staves and some 40,000 notes in a window that fills a large screen.
// Each figure runs from the user's action to the finished painting.

#include "App/LanguageManager.h"
#include "App/MainFrame.h"
#include "App/Startup.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/ComposedFile.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/ProgramSettings.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QAbstractScrollArea>
#include <QMouseEvent>

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

// Fetched at each call and not kept, as the active view can change between benchmarks. It must be
// a score view, since the cast does not check.
CVexmora4View& View() { return static_cast<CVexmora4View&>(*TheApp().GetActiveView()); }

// The second round takes up events that were posted by handlers of the first, such as a repaint
// asked for late.
void Settle()
{
    QCoreApplication::processEvents();
    QCoreApplication::processEvents();
}

// Goes through the same action as a menu or shortcut. Qt ignores the trigger of a disabled action,
// so the command has to be available at that moment.
void Run(CommandId command)
{
    GetAcceleratorManager().FindAction(int(command))->trigger();
    Settle();
}

// The tool is set last, so the one asked for stands whatever the two calls before it select. Tools
// that need no symbol leave it at 0.
void Hold(uint32_t tool, CommandId symbol = 0)
{
    Palette().ClearSelection(true);
    Palette().SelectCommand(symbol);
    Palette().SetTool(tool);
}

// Sends to the viewport, because that is where a scroll area receives its mouse events. The held
// buttons are those down after the event: a press includes the left one and its release does not.
void Mouse(QEvent::Type type, QPoint point, Qt::MouseButtons held = {})
{
    QMouseEvent event(type, point, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, held, {});
    QCoreApplication::sendEvent(static_cast<QAbstractScrollArea*>(View().GetWidget())->viewport(), &event);
    Settle();
}

/// At most 8 ms. It crosses notes and staves.
void MoveTheMouse(benchmark::State& state)
{
    Hold(editmode::Insert, commands::PaletteNoteQuarter);
    int step = 0;
    for (auto _ : state) {
        ++step;
        // The steps of 7 and 3 share no factor with 800 and 700, so the path visits every column
        // from 200 to 999 and every row from 100 to 799 before it repeats. Step 115 lands on x 205
        // and y 445.
        Mouse(QEvent::MouseMove, {200 + step * 7 % 800, 100 + step * 3 % 700});
    }
}
BENCHMARK(MoveTheMouse)->Unit(benchmark::kMillisecond);

/// At most 100 ms for each of the two.
void PutANoteInAndUndoIt(benchmark::State& state)
{
    Hold(editmode::Insert, commands::PaletteNote8th);
    const CUndoHistory& history = View().GetScoreDocument().GetHistory();
    for (auto _ : state) {
        // Comparing the number of steps shows whether the click put anything in. If it did not,
        // the undo below would take back some earlier step.
        const size_t steps = history.UndoCount();
        Mouse(QEvent::MouseButtonPress, {600, 300}, Qt::LeftButton);
        Mouse(QEvent::MouseButtonRelease, {600, 300});
        // The return is needed, because reporting an error does not by itself leave a range-based
        // loop.
        if (history.UndoCount() == steps)
            return state.SkipWithError("the click changed nothing");
        // Timed together with the click, so the figure is for the pair. It also frees the spot for
        // the next pass.
        Run(commands::Undo);
    }
}
BENCHMARK(PutANoteInAndUndoIt)->Unit(benchmark::kMillisecond);

/// At most 16 ms for each of the two keys.
void TypeALetterAndTakeItBack(benchmark::State& state)
{
    Hold(editmode::Insert, commands::PaletteText);
    Mouse(QEvent::MouseButtonPress, {600, 90}, Qt::LeftButton);
    Mouse(QEvent::MouseButtonRelease, {600, 90});
    // Without an open text the keys below would go elsewhere, and the figure would mean nothing.
    if (!View().GetContext()->GetTyping().IsEditingText())
        return state.SkipWithError("no text was begun");
    for (auto _ : state) {
        View().OnChar('a', 1, 0);
        Settle();
        // Backspace removes the letter just typed, so the text is equally long at the start of
        // every pass.
        View().OnKeyDown(VirtualKeyBack, 1, 0);
        Settle();
    }
    // Closes the text, so that the next benchmark does not start in the middle of typing.
    View().GetContext()->GetTyping().End();
}
BENCHMARK(TypeALetterAndTakeItBack)->Unit(benchmark::kMillisecond);

/// At most 16 ms.
void ScrollALine(benchmark::State& state)
{
    int step = 0;
    for (auto _ : state) {
        // The remainder is taken before the multiplication: 36, 72 and so on up to 7,164, then
        // back to 0. One pass in 200 is therefore a long jump to the top.
        View().ScrollToPosition({0, ++step % 200 * 36});
        Settle();
    }
    // Later benchmarks click at fixed points of the window and count on this position.
    View().ScrollToPosition({});
}
BENCHMARK(ScrollALine)->Unit(benchmark::kMillisecond);

/// At most 33 ms for a move.
void DragAHandle(benchmark::State& state)
{
    Hold(editmode::Shapes);
    // The pointer has to be over the staff first, as the handles are read from the line that is
    // current.
    Mouse(QEvent::MouseMove, {600, 300});
    const auto& handles = View().GetContext()->GetCurrentStaffLine()->GetHandles().GetItems();
    const auto onStaff = std::find_if(handles.begin(), handles.end(), [](const PaintItem* handle) {
        return handle->GetChunk().tag == tags::Note && handle->y == HeightAt(4);
    });
    if (onStaff == handles.end())
        return state.SkipWithError("no note has a handle");
    // Taken out of the list before the press, after which the iterator is no longer used. The
    // mouse events need window coordinates, hence the conversion.
    const QPoint start = View().ToWindow((*onStaff)->devicePoint).ToQPoint();
    Mouse(QEvent::MouseButtonPress, start, Qt::LeftButton);
    // If the press missed the handle, the moves would only hover and the figure would look far too
    // good.
    if (!View().GetContext()->IsDragging())
        return state.SkipWithError("no handle was taken");
    // The offset runs diagonally through 1 to 7 pixels and back to 0, so each move differs from
    // the one before.
    int step = 0;
    for (auto _ : state)
        Mouse(QEvent::MouseMove, start + QPoint(1, 1) * (++step % 8), Qt::LeftButton);
    Mouse(QEvent::MouseButtonRelease, start);
}
BENCHMARK(DragAHandle)->Unit(benchmark::kMillisecond);

/// At most 3 s, and 2 s for its undo.
void MoveAllNotes(benchmark::State& state)
{
    const bool timesUndo = state.range(0) != 0;
    // Runs the action and its painting in either case and stops the clock only around the half
    // that does not count. Argument 0 times the move, and 1 the undo.
    const auto timed = [&](bool counts, auto action) {
        if (!counts)
            state.PauseTiming();
        action();
        Settle();
        if (!counts)
            state.ResumeTiming();
    };
    // Selected once, before the loop, so the selection has to survive each move and undo.
    Run(commands::SelectAll);
    const std::vector<CChunk*> selected = View().GetContext()->GetSelection().chunks;
    // Reported beside the time, so that the figure can be set against the number of notes moved.
    state.counters["notes"] = double(
        std::count_if(selected.begin(), selected.end(), [](const CChunk* chunk) { return chunk->tag == tags::Note; }));
    for (auto _ : state) {
        timed(!timesUndo, [] { View().GetContext()->ShiftSelectedNotes(1); });
        timed(timesUndo, [] { Run(commands::Undo); });
    }
    View().GetContext()->ClearSelection(true);
}
BENCHMARK(MoveAllNotes)->ArgName("undo")->Arg(0)->Arg(1)->Iterations(2)->Unit(benchmark::kMillisecond);

/// At most 2 s.
void PasteAHundredBars(benchmark::State& state)
{
    ScoreContext& editing = *View().GetContext();
    ScoreClipboard& clipboard = TheApp().GetScoreClipboard();
    // Both ends are included: 0 to 99 makes the hundred bars.
    editing.SelectRange(0, 99, -1);
    Run(commands::Copy);
    clipboard.options.insertBars = true;
    for (auto _ : state) {
        // The callback answers true each time, so it never stops the paste.
        clipboard.PasteBars(editing.GetActivePart(), 10, editing.GetTransaction(), false, [] { return true; });
        View().ShowEditedScore();
        Settle();
        state.PauseTiming();
        // Untimed, with its painting. Without it each paste would make the score longer for the
        // next.
        Run(commands::Undo);
        state.ResumeTiming();
    }
}
BENCHMARK(PasteAHundredBars)->Iterations(2)->Unit(benchmark::kMillisecond);

/// At most 16 ms for a letter, and 100 ms for a syllable that goes into the score.
void TypeLyrics(benchmark::State& state)
{
    const bool timesSyllables = state.range(0) != 0;
    View().ScrollToPosition({});
    Hold(editmode::Insert, commands::PaletteLyric);
    // Clicks every 5 pixels from 400 to 895, at most 100 times, until a click opens the editor. If
    // none does, the first letter below fails and the run ends with an error.
    for (int x = 400; x < 900 && !View().GetContext()->GetTyping().IsEditingText(); x += 5) {
        Mouse(QEvent::MouseButtonPress, {x, 300}, Qt::LeftButton);
        Mouse(QEvent::MouseButtonRelease, {x, 300});
    }
    for (auto _ : state) {
        // The space is sent only when syllables are timed. The 20 passes thus type either 20
        // letters in a row or 20 syllables of one letter.
        if (!View().GetContext()->GetTyping().OnChar('a') ||
            (timesSyllables && !View().GetContext()->GetTyping().OnChar(' ')))
            return state.SkipWithError("no editor is open");
        Settle();
    }
    View().EndTyping();
}
BENCHMARK(TypeLyrics)->ArgName("syllables")->Arg(0)->Arg(1)->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    // Goes first, since it takes the benchmark options out of the arguments before the application
    // reads the rest.
    benchmark::Initialize(&argc, argv);
    const QTemporaryDir home; // the user's own settings stay as they are
    // Has to happen before the application exists, so that it finds its settings in the temporary
    // folder from the start.
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
        qputenv(variable, home.path().toUtf8());
    // Qt chooses its platform when the application is constructed, so this must come earlier. A
    // value already set is kept, which lets the benchmarks run on a real screen.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    PrepareProcess(argc, argv);
    CVexmora4App application(argc, argv);
    LanguageManager::SetUiLanguage(UiLanguage::English);
    if (!application.InitInstance())
        return 1;
    // Set after the start, but before the score is opened, so that they already hold at that
    // point.
    application.SetInt(app_setting::StartCount, 1);
    application.SetPageBool(app_setting::ShowTaskWindow, false);
    application.SetBool(app_setting::ExplainMidiToScore, false);
    application.SetBool(app_setting::OfferUserGuide, false);
    application.SetBool(app_setting::OfferQuickKeysMap, false);
    const ComposedFile file({QStringLiteral("--staves=24"), QStringLiteral("--bars=210")});
    application.OpenDocumentPath(file.GetPath());
    // Size, zoom and scroll position decide what lies under the fixed points that the benchmarks
    // click. Changing any of them can move those clicks off the notes.
    application.GetFrame()->showNormal();
    application.GetFrame()->resize(1920, 1080);
    Settle();
    Run(commands::ZoomPageWidth);
    View().ScrollToPosition({});
    // Runs everything that registered itself in the linked files, all in this one program and on
    // its open score.
    benchmark::RunSpecifiedBenchmarks();
}
