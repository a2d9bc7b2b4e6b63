/*
 * Switches the consoles and the range dialog over when another document becomes active, and
 * refreshes them after changes to the music. OnMidiUpdate and OnEditEnded only collect bits in an
 * atomic mask; the first bit starts a single-shot timer, and its CatchUp takes the whole mask and
 * reads the model. Welcome notes a newcomer, Follow makes it the current document, and CatchUp
 * then picks the console to show for it. A closing document has to pass through Forget, since the
 * pointers kept here own nothing.
 */
#include "App/PlaybackWindows.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/Document/View.h"
#include "MIDI/Midi.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Console/Mixer.h"
#include "UI/Console/ToolWindow.h"
#include "UI/Jukebox/Jukebox.h"
#include "UI/Palettes/PaletteWindows.h"
#include "UI/Ribbon/BlueTabBar.h"

#include <QScreen>

#include <algorithm>
#include <utility>

namespace vx {

namespace {

PlaybackWindows* thePlaybackWindows = nullptr;

constexpr int BusyRetryMilliseconds = 100;

/// Then it stands in the middle of the main window, on the music.
bool LacksPlace(const CVXMiniConsole& console) { return console.IsVisible() && !console.HasPlace(); }

} // namespace

PlaybackWindows::PlaybackWindows(CBlueTabBar& ribbon) : ribbon(ribbon)
{
    thePlaybackWindows = this;
    for (const int page :
         {ribbon_page::InputOutput, ribbon_page::NoteEditor, ribbon_page::Tools, ribbon_page::Playback})
        ribbon.AppendGroup(page, miniConsole.CreateConsoleWidget());
    // The windows are marked in either case, but the document's views are told only while nothing
    // plays.
    midiConsole.changed = [this] {
        MarkDue(Everything);
        if (!document.load()->GetMidi().IsPlaying())
            document.load()->NotifyAllViews(nullptr, MidiHint::ModelChanged, nullptr);
    };
    timer.setSingleShot(true);
    QObject::connect(&timer, &QTimer::timeout, [this] { CatchUp(); });
}

PlaybackWindows::~PlaybackWindows() { thePlaybackWindows = nullptr; }

PlaybackWindows* PlaybackWindows::Find() { return thePlaybackWindows; }

void PlaybackWindows::RegisterCommands()
{
    using Doc = CVexmora4Doc;
    // Captures nothing, so the entries below can hold copies of it that do not depend on this
    // function's locals.
    const auto whenFree = [](Doc* music, CCmdUI* ui) { ui->SetEnabled(!music->IsBusy() && !IsJukeboxPlaying()); };
    RegisterCommandTable<Doc>(CommandTarget::Document,
                              {
                                  {commands::MiniConsoleToBeginning, &Doc::OnPlaybackRewind, whenFree},
                                  {commands::MiniConsoleStop, &Doc::OnPlaybackStop, whenFree},
                                  {commands::MiniConsolePlayPause, &Doc::OnPlaybackPlayPause,
                                   [=](Doc* music, CCmdUI* ui) {
                                       whenFree(music, ui);
                                       ui->SetChecked(music->GetMidi().IsPlaying());
                                   }},
                                  {commands::PlaybackRange, [](Doc*) { Find()->ShowPlayRange(); }, whenFree},
                                  {commands::PlaybackConsole, [](Doc*) { Find()->ToggleMidiConsole(); },
                                   [=](Doc* music, CCmdUI* ui) {
                                       whenFree(music, ui);
                                       // A console that has music counts as shown;
                                       // ToggleMidiConsole uses the same test.
                                       ui->SetChecked(Find() != nullptr && Find()->midiConsole.GetMidi() != nullptr);
                                   }},
                              });
    RegisterCommandTable<CMainFrame>(
        CommandTarget::MainWindow,
        {
            {commands::MiniConsole, [](CMainFrame*) { Find()->ToggleMiniConsole(); },
             [](CMainFrame*, CCmdUI* ui) { ui->SetChecked(Find() != nullptr && Find()->miniConsole.IsVisible()); }},
        });
}

// Following the document

void PlaybackWindows::Follow(CVexmora4Doc* active)
{
    // A document that is closing does not become the current one again, even if its window is
    // activated on the way.
    if (active != nullptr && active->IsClosing())
        return;
    // The exchange stands first, so the waiting flag is used up on each call that gets here. Both
    // halves have to be read before SetMidi below changes what the console holds.
    const bool wantsMidiConsole = std::exchange(midiConsoleWaits, false) || midiConsole.GetMidi() != nullptr;
    // Swaps and compares in one atomic step, because OnMidiUpdate and OnEditEnded read this
    // pointer from other threads.
    if (document.exchange(active) == active)
        return;
    CMidi* midi = active != nullptr ? &active->GetMidi() : nullptr;
    miniConsole.SetMidi(midi);
    // A hidden dialog is passed over; ShowPlayRange gives it the current music when it is shown
    // again.
    if (IsRangeShown())
        rangeDialog.SetMidi(midi);
    if (wantsMidiConsole)
        midiConsole.SetMidi(midi);
    // The newcomer may send no hint of its own, so this mark makes sure that CatchUp runs and
    // shows its console.
    if (active != nullptr && active == awaited)
        MarkDue(Everything);
}

// Only takes a note. It stays until CatchUp finds this document to be the current one, or until
// Forget; a second newcomer replaces the first.
void PlaybackWindows::Welcome(const CVexmora4Doc& newcomer, bool isNew)
{
    if (PlaybackWindows* windows = Find()) {
        windows->awaited = &newcomer;
        windows->isAwaitedNew = isNew;
    }
}

void PlaybackWindows::Forget(const CVexmora4Doc& closing)
{
    // Otherwise a later document at the same address could be taken for the awaited one.
    if (awaited == &closing)
        awaited = nullptr;
    if (document != &closing)
        return;
    const bool wasShown = midiConsole.GetMidi() != nullptr;
    Follow(nullptr);
    // Set after Follow, which clears the flag.
    midiConsoleWaits = wasShown;
}

// Moving highlights are ignored. PlayTime marks only Position (1), so that a tick of the clock
// costs little; PlayStateChanged marks Everything | PlayState (2 | 8 = 10), and other hints mark
// Everything.
void PlaybackWindows::OnMidiUpdate(const CVexmora4Doc& source, MidiHint::Code code)
{
    if (document == &source && code != MidiHint::PlayHighlight)
        MarkDue(code == MidiHint::PlayTime           ? Position
                : code == MidiHint::PlayStateChanged ? Everything | PlayState
                                                     : Everything);
}

void PlaybackWindows::OnEditEnded(const CVexmora4Doc& source)
{
    if (document == &source)
        MarkDue(Everything | Edit);
}

void PlaybackWindows::MarkDue(int what)
{
    // fetch_or returns the mask as it was, so only the first mark since the last CatchUp starts
    // the timer. If Position comes and then Everything, the calls return 0 and 1, the mask becomes
    // 3, and CatchUp runs once for both. The start goes through invokeMethod because a QTimer must
    // be started on its own thread.
    if (due.fetch_or(what) == 0)
        QMetaObject::invokeMethod(&timer, [this] { timer.start(0); });
}

void PlaybackWindows::CatchUp()
{
    CVexmora4Doc* music = document;
    // The mask stays as it is during the wait. While it is not zero, MarkDue does not start the
    // timer, so this retry has to.
    if (music != nullptr && music->IsBusy())
        return timer.start(BusyRetryMilliseconds);
    // Emptied before the model is read: a mark that comes during the refresh then starts another
    // run instead of being lost.
    const int what = due.exchange(0);
    if (music == nullptr)
        return;
    // The setting that keeps the console open wins over all else. Otherwise an opened file that is
    // no score gets the playback console, a new document gets the mini console unless the setting
    // forbids it, and an opened score gets the mini console only if that is visible without a
    // place.
    if (music == awaited) {
        awaited = nullptr;
        if (TheApp().GetPageBool(app_setting::KeepConsoleOpen))
            ShowMidiConsoleInCorner();
        else if (!music->IsScoreDocument() && !isAwaitedNew)
            ShowMidiConsole();
        else if (isAwaitedNew ? !TheApp().GetPageBool(app_setting::NoFloatingMiniConsole) : LacksPlace(miniConsole))
            ShowMiniConsoleBesideScore();
    }
    // Compares the whole mask: Position together with any other bit, such as 1 | 2 = 3, takes the
    // full path below.
    if (what == Position) {
        miniConsole.ShowSessionPosition();
        midiConsole.ShowPlaybackPosition();
        return;
    }
    miniConsole.SetMidi(&music->GetMidi());
    if (IsRangeShown())
        rangeDialog.FollowMeasureCount();
    // A fade-out has left the faders low. After it, they stand where the music begins.
    const bool wasRewound = (what & PlayState) != 0 && !music->GetMidi().IsPlaybackIdle();
    if (wasRewound && !music->GetMidi().IsPlaying())
        mixer::ReadStartLevels(music->GetMidi()); // also for a console that is not shown
    if ((what & Edit) != 0 || wasRewound)
        midiConsole.RefreshAfterEdit();
    else
        midiConsole.Refresh();
    // Check marks and enabled states depend on playback and on the document's jobs. Mere position
    // changes have returned above, so this does not run at each tick.
    GetAcceleratorManager().ScheduleUpdate();
}

// Showing the windows. The two consoles are not shown together.

void PlaybackWindows::ShowMidiConsole()
{
    if (document == nullptr)
        return;
    // Hidden first, as the two consoles exclude each other.
    miniConsole.SetVisible(false);
    midiConsole.SetMidi(&document.load()->GetMidi());
}

void PlaybackWindows::ShowMidiConsoleInCorner()
{
    ShowMidiConsole();
    QWidget& window = *midiConsole.GetWidget();
    MoveWithinScreen(window, window.screen()->availableGeometry().bottomRight());
}

void PlaybackWindows::ToggleMidiConsole()
{
    if (midiConsole.GetMidi() != nullptr)
        return midiConsole.Cancel();
    ShowMidiConsole();
    ribbon.ShowTab(ribbon_page::Playback);
}

void PlaybackWindows::ToggleMiniConsole()
{
    miniConsole.SetVisible(!miniConsole.IsVisible());
    // Has to come before ShowMiniConsoleBesideScore, which does nothing while the playback console
    // has music.
    if (miniConsole.IsVisible())
        midiConsole.SetMidi(nullptr);
    if (LacksPlace(miniConsole))
        ShowMiniConsoleBesideScore();
}

void PlaybackWindows::ShowMiniConsoleBesideScore()
{
    if (midiConsole.GetMidi() != nullptr)
        return;
    // In coordinates of the document area. If that begins at (0, 150) on the screen, the console
    // goes to (950, 234).
    constexpr QPoint BesideFirstPage(950, 84);
    miniConsole.ShowFloating(TheApp().GetFrame()->GetMdiArea()->mapToGlobal(BesideFirstPage));
    const CView* view = TheApp().GetActiveView();
    if (view != nullptr && view->GetWidget()->findChild<QWidget*>(QStringLiteral("CDrumPatternBanner")) != nullptr) {
        constexpr int EndOfLines = 860; // The head of the page tells how to make a pattern.
        const int symbolSelection = PaletteWindows::Instance().GetSelector().GetWidget()->sizeHint().width();
        FreeHeadOf(*view->GetWidget(), EndOfLines, symbolSelection);
    }
}

/// The mini console makes room for the buttons and headings of a new view, once that has its place. It goes to the end
/// of its last rows, or beside the window that stands in that corner.
void PlaybackWindows::FreeHeadOf(QWidget& view, int widthOfHead, int widthInCorner)
{
    // With the view as its context, the call is dropped if the view is destroyed first, so the
    // captured reference is not used after that.
    QTimer::singleShot(0, &view, [=, &view] {
        constexpr int HeightOfHead = 150;
        constexpr QSize ScrollBars(24, 24);
        if (!miniConsole.IsVisible())
            return;
        QWidget& console = *miniConsole.GetWidget();
        const QRect place(view.mapToGlobal(QPoint()), view.size());
        const QRect head(place.topLeft(), QSize(std::min(widthOfHead, place.width()), HeightOfHead));
        // For a view of 1200 x 800 at (0, 100), a console of 300 x 80 and a corner width of 200,
        // this is 524 x 104. The bottom right is (1199, 899), so the console is sent to (675,
        // 795).
        const QSize taken = console.frameSize() + ScrollBars + QSize(widthInCorner, 0);
        if (head.intersects(console.frameGeometry()))
            MoveWithinScreen(console, place.bottomRight() - QPoint(taken.width(), taken.height()));
    });
}

bool PlaybackWindows::IsRangeShown() const
{
    return rangeDialog.GetWidget() != nullptr && rangeDialog.GetWidget()->isVisible();
}

void PlaybackWindows::ShowPlayRange()
{
    // The form is made at the first use; without a document, or if it cannot be made, nothing
    // happens.
    if (document == nullptr || (rangeDialog.GetWidget() == nullptr && !rangeDialog.CreateForm()))
        return;
    rangeDialog.SetMidi(&document.load()->GetMidi());
    rangeDialog.GetWidget()->show();
    rangeDialog.GetWidget()->activateWindow(); // unlike the consoles it wants to be typed into
}

} // namespace vx
