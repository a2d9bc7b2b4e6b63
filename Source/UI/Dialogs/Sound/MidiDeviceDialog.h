#pragma once

#include "Framework/Controls/CheckScrollListBox.h"
#include "Framework/Dialogs/Dialog.h"
#include "MIDI/Playback/MidiOutPort.h"

namespace Ui {
class CMidiDeviceDlg;
}

namespace vx {

class CFluidSynthPlaybackSetupWidget;
class CVstPluginsManageWidget;

/// Playback Setup: the user ticks the ports to play through, and sets up the program's own sound sources. Apply opens
/// the devices anew; Cancel only closes the dialog.
class CMidiDeviceDialog : public CDialog
{
public:
    CMidiDeviceDialog();

    std::function<void()> portsChanged; ///< after each Apply

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnInitDialog() override;

private:
    void PrepareForm(Ui::CMidiDeviceDlg& made);
    void FillPortList(); ///< with the ports that the system has now, ticked as they were last applied
    void UpdateSettingsPage();
    void ApplySettings();
    bool OpenTickedPorts(); ///< false when the plug-in is among them and does not play

    const CMidiOutPort& GetPortOfRow(int row) const { return ports[row + 1]; } ///< the mapper has no row

    std::vector<CMidiOutPort> ports;
    CCheckScrollListBox list;
    Ui::CMidiDeviceDlg* form = nullptr;
    CFluidSynthPlaybackSetupWidget* soundfontPage = nullptr;
    CVstPluginsManageWidget* pluginPage = nullptr;
    QWidget* emptyPage = nullptr;
};

} // namespace vx
