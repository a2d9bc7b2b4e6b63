/*
 * Lets the user choose and set up the playback ports. Filling the list enumerates the ports afresh
 * into the shared vector, and a row finds its port there through GetPortOfRow, so rows and vector
 * must change together. Selecting a row brings up the settings page that suits its port. Apply
 * stores both pages first, then saves the mask of ticked ports and has the output manager open
 * them, so that the devices start with the new settings.
 */
#include "UI/Dialogs/Sound/MidiDeviceDialog.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "MIDI/NativeSounds/NativeSoundsPlayer.h"
#include "MIDI/NativeSounds/Vst/VstDevice.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "UI/Dialogs/Sound/FluidSynthPlaybackSetupWidget.h"
#include "UI/Dialogs/Sound/VstPluginsManageWidget.h"
#include "forms/ui_CMidiDeviceDlg.h"

#include <algorithm>

namespace vx {

namespace {

// The upper bound is exclusive: VstDevice itself has the plug-in page. UpdateSettingsPage uses a
// number that passes here as an index into FluidSynthProperties.
bool IsSoundfontPlayer(const CMidiOutPort& port) { return port.deviceNumber >= 0 && port.deviceNumber < VstDevice; }

QString GetShownName(const CMidiOutPort& port)
{
    return IsSoundfontPlayer(port) ? QStringLiteral("Soundfont") : QString::fromStdString(port.caps.name);
}

// Row 0 gives A and row 25 gives Z. Later rows all share Z, so the letter is for display and can't
// identify a port.
QChar GetLetterOfRow(int row) { return QChar(std::min<int>('A' + row, 'Z')); }

} // namespace

CMidiDeviceDialog::CMidiDeviceDialog()
{
    SetForm<Ui::CMidiDeviceDlg>(*this, [this](Ui::CMidiDeviceDlg& made) { PrepareForm(made); });
}

void CMidiDeviceDialog::PrepareForm(Ui::CMidiDeviceDlg& made)
{
    form = &made;
    form->settingsWidget->addWidget(soundfontPage = new CFluidSynthPlaybackSetupWidget);
    form->settingsWidget->addWidget(pluginPage = new CVstPluginsManageWidget);
    form->settingsWidget->addWidget(emptyPage = new QWidget);

    // The heads stand over the list's columns. The first is kept clear of the rows' check boxes by one that is hidden.
    QSizePolicy keepsItsPlace = form->checkBox->sizePolicy();
    keepsItsPlace.setRetainSizeWhenHidden(true);
    form->checkBox->setSizePolicy(keepsItsPlace);
    form->checkBox->hide();
    auto* filter = new LambdaEventFilter(form->widget);
    // The column stop follows the label's left edge each time the label is resized. Returning
    // false lets the label handle the event as well.
    filter->SetHandler(QEvent::Resize, [this](QObject*, QEvent*) {
        list.SetColumnStops({form->labelName->x()});
        return false;
    });
    form->labelName->installEventFilter(filter);

    connect(form->btnRefresh, &QPushButton::clicked, this, &CMidiDeviceDialog::FillPortList);
    connect(form->listOutput, &QListWidget::itemSelectionChanged, this, &CMidiDeviceDialog::UpdateSettingsPage);
    QPushButton* apply = form->buttonBox->button(QDialogButtonBox::Apply);
    apply->setDefault(true);
    connect(apply, &QPushButton::clicked, this, &CMidiDeviceDialog::ApplySettings);
}

void CMidiDeviceDialog::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int PortList = 20978;
    DataExchangeBindControl(exchange, PortList, list);
}

void CMidiDeviceDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    // Both pages must be loaded before the list is filled, because UpdateSettingsPage stores the
    // soundfont page before it switches the player.
    soundfontPage->Load();
    pluginPage->Load();
    list.InstallItemDelegate();
    FillPortList();
}

void CMidiDeviceDialog::FillPortList()
{
    list.Clear();
    ports = EnumerateMidiOutPorts();
    const uint32_t mask = LoadOutputDeviceMask(ports);
    // Row 0 stands for ports[1], so four ports make three rows. The size is compared as a signed
    // number, which leaves the list empty when there are no ports.
    for (int row = 0; row + 1 < static_cast<int>(ports.size()); ++row) {
        list.AddItem(CString(GetLetterOfRow(row) + QStringLiteral("\t") + GetShownName(GetPortOfRow(row))));
        list.SetItemChecked(row, GetPortOfRow(row).IsEnabled(mask));
    }
    list.SetCurrentRow(0);
    // Called outright, so that the page is right even if setting the row sends no change of
    // selection.
    UpdateSettingsPage();
}

void CMidiDeviceDialog::UpdateSettingsPage()
{
    const int row = list.GetSelectedIndex();
    form->labelSettings->setVisible(row >= 0);
    if (row < 0)
        return form->settingsWidget->setCurrentWidget(emptyPage);

    const CMidiOutPort& port = GetPortOfRow(row);
    form->labelSettings->setText(
        QCoreApplication::translate("CMidiDeviceDialog", "%1 (Port %2)").arg(GetShownName(port), GetLetterOfRow(row)));
    if (IsSoundfontPlayer(port)) {
        // Edits to the player shown so far are stored first, since SetDevice loads the other
        // player's settings over them.
        soundfontPage->Store();
        soundfontPage->SetDevice(FluidSynthProperties[port.deviceNumber]);
        form->settingsWidget->setCurrentWidget(soundfontPage);
    }
    else
        form->settingsWidget->setCurrentWidget(port.deviceNumber == VstDevice ? pluginPage : emptyPage);
}

void CMidiDeviceDialog::ApplySettings()
{
    soundfontPage->Store();
    pluginPage->Store();
    // At least one port is to play, so with nothing ticked the first row is taken.
    if (list.CheckedCount() == 0)
        list.SetItemChecked(0, true);
    if (!OpenTickedPorts())
        ShowMessageBox(CString(QCoreApplication::translate(
            "CMidiDeviceDialog", "The plug-in you selected didn’t work for some reason. Please try another plug-in. "
                                 "There are lots of them out there.")));
}

// The ports count as chosen also when one does not open: a sound card may be there again at the next start.
bool CMidiDeviceDialog::OpenTickedPorts()
{
    // Lasts until the ports are open and ends on return, before ApplySettings shows its message.
    const BusyState busy;
    uint32_t mask = 0;
    // Ticked rows 0 and 2 give the bits of ports[1] and ports[3], combined.
    for (int row = 0; row < list.ItemCount(); ++row)
        mask |= list.IsItemChecked(row) ? GetPortOfRow(row).MaskBit() : 0;
    SaveOutputDeviceMask(ports, mask);
    GetMidiOutputManager().ApplyPortSelection(ports, mask);
    if (portsChanged)
        portsChanged();
    // Can be asked only after the selection was applied. Without the plug-in port in the mask the
    // result is true, whatever became of the other ports.
    return !CMidiOutPort(VstDevice).IsEnabled(mask) || FindPlayingInstrument() != nullptr;
}

} // namespace vx
