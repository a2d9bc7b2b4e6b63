// How the ribbon follows the active window.

#include "App/MainFrame.h"
#include "App/PlaybackWindows.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Resources/Commands.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Dialogs/Document/DialogUndoRedo.h"
#include "UI/Ribbon/BlueTabBar.h"

#include <iterator>

namespace vx {

namespace {

// Both members are made of page bits: current is the one page to show, enabled a set of pages
// joined with "|".
struct RibbonTabs
{
    int current;
    int enabled; ///< Besides Input/Output, which always is.
};

RibbonTabs TabsOfMode(CMainFrame::ViewMode mode)
{
    using namespace ribbon_page;
    switch (mode) {
    case CMainFrame::ViewMode::Score:
        return {NoteEditor, NoteEditor | Tools | Playback};
    case CMainFrame::ViewMode::Midi:
        return {Playback, Playback};
    case CMainFrame::ViewMode::Image:
        return {ImageEditor, ImageEditor};
    case CMainFrame::ViewMode::PrintPreview:
        return {PrintPreview, PrintPreview};
    default:
        return {InputOutput, 0};
    }
}

// Pictures that take the place of a command's own, by the numbers of their drawings in resources/drawings/tools.py
constexpr int BlackVoicesImages = 647958, SecondVoiceImages = 647906, ThirdVoiceImages = 647907,
              FourthVoiceImages = 647908;
// Indexed by voice minus 1. The first voice has the picture of the command itself, so its entry is
// the command's number.
constexpr int ImagesOfVoices[] = {commands::VoiceColorTool, SecondVoiceImages, ThirdVoiceImages, FourthVoiceImages};

void ShowImagesOnAllPages(const CBlueTabBar& ribbon, CommandId command, int images)
{
    // Each page kind is a single bit, so doubling goes through 1, 2, 4 and so on up to the last
    // bit in All. Pages without the button are passed over.
    for (int kind = 1; kind < ribbon_page::All; kind *= 2)
        if (CVXToolBtn* button = ribbon.FindButton(kind, int(command)))
            button->SetStyleFromCommand(images);
}

/// On the screen. Empty when the current page has no such button.
QRect PlaceOfButton(const CBlueTabBar& ribbon, CommandId command)
{
    const CVXToolBtn* button = ribbon.FindButton(ribbon.GetCurrentTabKind(), int(command));
    return button != nullptr ? QRect(button->mapToGlobal({}), button->size()) : QRect();
}

} // namespace

void CMainFrame::SetViewMode(ViewMode mode, bool force)
{
    // An unforced change to Score during print preview changes nothing, not even viewMode. Other
    // modes, and Score with force, go through.
    if (!force && viewMode == ViewMode::PrintPreview && mode == ViewMode::Score)
        return;
    viewMode = mode;
    const RibbonTabs tabs = TabsOfMode(mode);
    const int enabled = tabs.enabled | ribbon_page::InputOutput;
    ribbon->SetTabPresent(ribbon_page::PrintPreview, mode == ViewMode::PrintPreview);
    // The order matters: the new tabs are enabled before one of them is shown, and the rest are
    // disabled only after that, so ShowTab goes to an enabled tab. For Midi, Playback and
    // Input/Output stay enabled, and the last call disables all others in the mask.
    ribbon->SetTabsEnabled(enabled, true);
    ribbon->ShowTab(tabs.current);
    ribbon->SetTabsEnabled(ribbon_page::All & ~enabled, false);
}

/// The window that was active already is activated again after each dialog; the user's choice of a tab stays then.
void CMainFrame::OnViewActivated()
{
    CFrameWnd* active = GetCurrentFrame();
    auto* music = DynamicDowncast<CVexmora4Doc>(active->GetActiveDocument());
    // Stands before the early return, so the playback windows are told at each activation, even
    // when the frame is the same.
    playbackWindows->Follow(music);
    // The exchange stores the new frame and hands back the former one, so a single line both
    // compares and remembers.
    if (std::exchange(followedFrame, WndPointer(active)).Get() == active)
        return;
    // The main window is its own current frame when no document window is active. Each mode is
    // forced here, since a newly active window must also end the print preview of the one before.
    if (active == this)
        SetViewMode(ViewMode::NoDocument, true);
    else if (music == nullptr)
        SetViewMode(ViewMode::Image, true);
    else if (music->IsScoreDocument() && TheApp().IsActiveViewOfKind(window_kind::Score))
        SetViewMode(ViewMode::Score, true);
    else
        SetViewMode(ViewMode::Midi, true);
}

void CMainFrame::SetVoiceButtons(int voice, bool areVoicesShown)
{
    ShowImagesOnAllPages(*ribbon, commands::VoiceVisibility,
                         areVoicesShown ? int(commands::VoiceVisibility) : BlackVoicesImages);
    // Voice 3, for example, takes entry 2, the third picture. The range test also guards the
    // index, as 0 or 5 would lie outside the array.
    if (voice >= 1 && voice <= int(std::size(ImagesOfVoices)))
        ShowImagesOnAllPages(*ribbon, commands::VoiceColorTool, ImagesOfVoices[voice - 1]);
}

CRect CMainFrame::GetVoiceColorButtonRect() const
{
    const QRect place = PlaceOfButton(*ribbon, commands::VoiceColorTool);
    // Right and bottom are computed because QRect::right() is one less than x plus width: with x
    // 10 and width 24 it gives 33, and 34 is passed here. An empty place becomes 0, 0, 0, 0.
    return {place.x(), place.y(), place.x() + place.width(), place.y() + place.height()};
}

int CMainFrame::ShowUndoRedoList(CommandId command, const CScoreDocument& document)
{
    const QRect button = PlaceOfButton(*ribbon, command);
    // Without a button on the current page there is nothing to drop the list from, so no step is
    // chosen.
    if (button.isEmpty())
        return 0;
    return CDialogUndoRedo(document.GetHistory(), command == commands::Redo).ChooseStepsBelow(button);
}

} // namespace vx
