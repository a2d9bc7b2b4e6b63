#pragma once

#include "MIDI/MidiHint.h"
#include "UI/Console/MidiConsole.h"
#include "UI/Console/MidiPlayRangeDialog.h"
#include "UI/Console/MiniConsole.h"

#include <QTimer>

#include <atomic>

namespace vx {

class CBlueTabBar;
class CVexmora4Doc;

/// The mini console, the playback console and the range window, which always belong to the active document. The main
/// window owns them.
///
/// Hints come in the middle of changes, so they only mark the windows as due; those look at the model once, from the
/// event loop.
class PlaybackWindows
{
public:
    explicit PlaybackWindows(CBlueTabBar& ribbon);
    ~PlaybackWindows();

    static void RegisterCommands();
    static PlaybackWindows* Find(); ///< Null without a main window.

    void Follow(CVexmora4Doc* active); ///< Null when the active window has no music.
    void Forget(const CVexmora4Doc& closing);
    void OnMidiUpdate(const CVexmora4Doc& source, MidiHint::Code code); ///< From any thread.
    void OnEditEnded(const CVexmora4Doc& source);                       ///< From any thread.

    CVXMiniConsole& GetMiniConsole() { return miniConsole; }
    void FreeHeadOf(QWidget& view, int widthOfHead = QWIDGETSIZE_MAX, int widthInCorner = 0);

    /// Shows the console that goes with a document that has just been made or opened, once that has its window.
    static void Welcome(const CVexmora4Doc& newcomer, bool isNew);

private:
    enum Due
    {
        Position = 1,
        Everything = 2,
        Edit = 4,
        PlayState = 8
    };

    void MarkDue(int what);
    void CatchUp();
    void ShowMidiConsole();
    void ShowMidiConsoleInCorner();
    void ShowMiniConsoleBesideScore();
    void ToggleMidiConsole();
    void ToggleMiniConsole();
    void ShowPlayRange();
    bool IsRangeShown() const;

    CBlueTabBar& ribbon;
    CVXMiniConsole miniConsole;
    CMidiConsole midiConsole;
    CMidiPlayRangeDialog rangeDialog;
    std::atomic<CVexmora4Doc*> document = nullptr;
    std::atomic<int> due = 0;
    std::atomic<const CVexmora4Doc*> awaited = nullptr; ///< See Welcome.
    bool isAwaitedNew = false;
    bool midiConsoleWaits = false; ///< Its document has closed; it goes on with the one that becomes active.
    QTimer timer;
};

} // namespace vx
