// The main window's commands for the sound devices and the jukebox.

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiHint.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/NativeSounds/Vst/VstDevice.h"
#include "MIDI/Playback/MidiPlayback.h"
#include "MIDI/Timer/MidiLock.h"
#include "Resources/Commands.h"
#include "UI/Dialogs/Sound/MidiDeviceDialog.h"
#include "UI/Dialogs/Sound/VstPluginsManageWidget.h"
#include "UI/Jukebox/JukeboxDialog.h"
#include "UI/Jukebox/JukeboxFloating.h"
#include "UI/Ribbon/BlueTabBar.h"

namespace vx {

namespace {

constexpr uint32_t OnlyEditor = 0;

// A plug-in's sounds are set up by channel, so a score's instruments are locked to theirs while one plays. Those of a
// MIDI document are fixed anyway.
void AssignInstrumentsAnew(CVexmora4Doc& document, bool hadPlugin, bool hasPlugin)
{
    CMidi& midi = document.GetMidi();
    // The flag is cleared before the instruments are assigned anew, and set only after it when a
    // plug-in has come. If a plug-in was there before and still is, or there was none and is none,
    // the flag stays as it was.
    if (document.IsScoreDocument() && hadPlugin && !hasPlugin)
        midi.SetNativeDeviceFlag(false);
    midi.GetInstrumentList().MarkAllChanged();
    midi.UpdateInstrumentAssignment();
    if (document.IsScoreDocument() && hasPlugin && !hadPlugin)
        midi.SetNativeDeviceFlag(true);
    document.UpdateMidiViews({MidiHint::ModelChanged});
}

bool IsPluginDeviceOpen() { return GetNativeDevice(VstDevice) != nullptr; }

// Shows or hides the editor of the playing instrument in turn. Does nothing when no instrument
// plays.
void OnVstEditor(CMainFrame*)
{
    CNativeSoundsDevice* device = FindPlayingInstrument();
    if (device != nullptr && device->IsEditorVisible(OnlyEditor))
        device->HideEditor(OnlyEditor);
    else if (device != nullptr)
        device->ShowEditor(OnlyEditor);
}

void OnUpdateVstEditor(CMainFrame*, CCmdUI* ui)
{
    // Asks the same device as OnVstEditor does, so the button is enabled just when a press has an
    // effect, and checked while the next press would hide the editor.
    const CNativeSoundsDevice* device = FindPlayingInstrument();
    ui->SetEnabled(device != nullptr);
    ui->SetChecked(device != nullptr && device->IsEditorVisible(OnlyEditor));
}

void OnVstPlaybackSetup(CMainFrame*)
{
    if (CVstPlaybackSetupDialog().RunModal() != answer::Ok)
        return;
    // The device is reopened to start with the new setup. Playback is stopped first; the lock is
    // then held over both Close and Open, until the end of this block.
    if (CNativeSoundsDevice* device = GetNativeDevice(VstDevice)) {
        GetMidiPlayback().Stop();
        const MidiLock lock;
        device->Close();
        device->Open();
    }
}

} // namespace

void CMainFrame::RegisterSoundCommands()
{
    RegisterCommandTable<CMainFrame>(CommandTarget::MainWindow,
                                     {
                                         {commands::PlaybackSetup, &CMainFrame::OnPlaybackSetup},
                                         {commands::VstPlaybackSetup, &OnVstPlaybackSetup},
                                         {commands::InstrumentEditor, &OnVstEditor, &OnUpdateVstEditor},
                                         {commands::Jukebox, &CMainFrame::OnJukebox},
                                     });
}

void CMainFrame::OnPlaybackSetup()
{
    GetMidiPlayback().Stop();
    CMidiDeviceDialog dialog;
    // The state before the dialog is captured here. The lambda is mutable because it keeps this
    // state from one change of the ports to the next.
    dialog.portsChanged = [hadPlugin = IsPluginDeviceOpen()]() mutable {
        for (CDocument* document : TheApp().CollectDocuments()) {
            if (auto* music = DynamicDowncast<CVexmora4Doc>(document))
                AssignInstrumentsAnew(*music, hadPlugin, IsPluginDeviceOpen());
        }
        // Updated after the loop, so that each document is given the same former state. Going from
        // no plug-in to one passes false and true; a second change then starts from true.
        hadPlugin = IsPluginDeviceOpen();
    };
    dialog.RunModal();
    ribbon->ShowTab(ribbon_page::Playback);
    // Reached however the dialog was ended, since its answer is not looked at. The editor opens
    // only if an instrument plays now.
    if (CNativeSoundsDevice* device = FindPlayingInstrument())
        device->ShowEditor(OnlyEditor);
}

void CMainFrame::OnJukebox()
{
    // While the jukebox has its window, the command only brings that to the front. Otherwise the
    // dialog comes first, and playing starts only after Ok.
    if (jukeboxWindow->GetWidget() != nullptr)
        jukeboxWindow->BringToTop();
    else if (CJukeboxDialog().RunModal() == answer::Ok)
        jukeboxWindow->Play();
}

} // namespace vx
