/*
 * Edits the metronome, the synchronised start and the lead-in. The constructor copies the stored
 * settings into members, ExchangeData carries them to and from the controls, and OnOK writes them
 * back. The port and the two key lists go another way: the port box keeps each port's index as
 * item data, and the key boxes are only bound by the exchange, then filled and read by row. A
 * change of port or channel fills the key lists again.
 */
#include "UI/Dialogs/Sound/MidiMetronomeDialog.h"

#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/Playback/MetronomeSettings.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Instruments/InstrumentNames.h"
#include "forms/ui_CMidiMetronomeDialog.h"

#include <algorithm>

namespace vx {

namespace {

// Ties the three settings of one beat to the ids of its three controls. IdsOfBeats runs parallel
// to the member beats, so both must keep the same order.
struct BeatIds
{
    uint32_t onSetting;
    uint32_t keySetting;
    uint32_t volumeSetting;
    int onCheck;
    int keyCombo;
    int volumeSpin;
};

constexpr BeatIds IdsOfBeats[] = {
    {app_setting::PrimaryBeatOn, app_setting::PrimaryBeatKey, app_setting::PrimaryBeatVelocity, 21038, 21039, 21041},
    {app_setting::SecondaryBeatOn, app_setting::SecondaryBeatKey, app_setting::SecondaryBeatVelocity, 21042, 21043,
     21045},
};

// Ticking one box clears the other, while unticking it leaves the other as it was, so both may be
// off. QCheckBox sends clicked only for the user's action and not for setChecked, so two opposite
// connections don't call each other in a loop.
void Exclude(QCheckBox& clicked, QCheckBox& other)
{
    QObject::connect(&clicked, &QCheckBox::clicked, &other,
                     [&other](bool checked) { other.setChecked(other.isChecked() && !checked); });
}

} // namespace

CMidiMetronomeDialog::CMidiMetronomeDialog()
    : metronomeOn(ProgramSettings().GetBool(app_setting::MetronomeOn)),
      synchroOn(ProgramSettings().GetBool(app_setting::SynchroStart)), leadIn(GetLeadInBars(false)),
      channel(std::clamp(ProgramSettings().GetInt(app_setting::MetronomeChannel), 0, ChannelCount - 1))
{
    for (size_t index = 0; index < std::size(beats); ++index) {
        beats[index].isOn = ProgramSettings().GetBool(IdsOfBeats[index].onSetting);
        beats[index].key = ClampMidiData(ProgramSettings().GetInt(IdsOfBeats[index].keySetting));
        beats[index].volume = ProgramSettings().GetInt(IdsOfBeats[index].volumeSetting);
    }
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CMidiMetronomeDialog>(*this, [this](Ui::CMidiMetronomeDialog& made) { PrepareForm(made); });
}

void CMidiMetronomeDialog::PrepareForm(Ui::CMidiMetronomeDialog& made)
{
    form = &made;
    // The box shows channels from 1, but its row and the stored value count from 0: a stored 9 is
    // shown as 10.
    for (int number = 1; number <= ChannelCount; ++number)
        form->comboBoxMIDIChannel->addItem(QString::number(number));
    // Filled before the boxes are connected below, so that adding ports doesn't call FillKeyLists
    // for each change.
    FillPortList();

    Exclude(*form->checkBoxMetronome, *form->checkBoxStep);
    Exclude(*form->checkBoxStep, *form->checkBoxMetronome);
    for (QComboBox* box : {form->comboBoxMIDIPort, form->comboBoxMIDIChannel})
        connect(box, qOverload<int>(&QComboBox::currentIndexChanged), this, &CMidiMetronomeDialog::FillKeyLists);
    // QSpinBox sends valueChanged only when the value really differs. While it stays put,
    // leadInChanged remains false and OnOK leaves the stored lead-in alone. Any lead-in other than
    // 0 rules out the synchronised start.
    connect(form->spinBoxLeadInMeas, qOverload<int>(&QSpinBox::valueChanged), this, [this](int bars) {
        leadInChanged = true;
        if (bars != 0)
            form->checkBoxSynchro->setChecked(false);
    });
}

void CMidiMetronomeDialog::FillPortList()
{
    QComboBox& box = *form->comboBoxMIDIPort;
    const CMidiOutputManager& output = GetMidiOutputManager();
    // Only ports in the applied mask are offered. The item data is the port's index, which is also
    // what the setting holds, because rows shift with the ports that are enabled.
    for (const CMidiOutPort& port : output.GetPorts()) {
        if (port.IsEnabled(output.GetPortMask()) && port.deviceNumber != CMidiOutPort::Mapper)
            box.addItem(QString(QChar('A' + port.deviceNumber)), port.Index());
    }
    // findData gives -1 when the stored port isn't listed, and the first one is taken then. In an
    // empty box nothing becomes current, and GetPort falls back on the setting.
    box.setCurrentIndex(std::max(box.findData(ProgramSettings().GetInt(app_setting::MetronomePort)), 0));
}

/// The stored one while none is listed.
int32_t CMidiMetronomeDialog::GetPort() const
{
    const QVariant chosen = form->comboBoxMIDIPort->currentData();
    return chosen.isValid() ? chosen.toInt() : ProgramSettings().GetInt(app_setting::MetronomePort);
}

void CMidiMetronomeDialog::FillKeyLists()
{
    const bool drums = GetMidiOutputManager().IsDrumChannel(GetPort(), form->comboBoxMIDIChannel->currentIndex());
    for (Beat& beat : beats) {
        // The user's choice must be read before Clear. On the first filling there is none, and the
        // beat's stored key decides.
        const int shown = beat.keyBox.GetCurrentIndex();
        beat.keyBox.Clear();
        FillInstrumentNameCombo(beat.keyBox, drums, GeneralMidiDrumNames);
        // Rows run from the highest key down: a key of MostMidiData is row 0 and key 0 is row
        // MostMidiData. The same row means the same key in both kinds of list, so a choice
        // survives the switch between drums and notes.
        beat.keyBox.SetCurrentIndex(shown >= 0 ? shown : MostMidiData - beat.key);
    }
}

void CMidiMetronomeDialog::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int ChannelCombo = 20905;
    constexpr int MetronomeCheck = 21032;
    constexpr int SynchroCheck = 21035;
    constexpr int LeadInSpin = 21037;
    DataExchangeCheck(exchange, MetronomeCheck, metronomeOn);
    DataExchangeCheck(exchange, SynchroCheck, synchroOn);
    DataExchangeInt(exchange, LeadInSpin, leadIn);
    DataExchangeComboIndex(exchange, ChannelCombo, channel);
    for (size_t index = 0; index < std::size(beats); ++index) {
        DataExchangeCheck(exchange, IdsOfBeats[index].onCheck, beats[index].isOn);
        DataExchangeBindControl(exchange, IdsOfBeats[index].keyCombo, beats[index].keyBox);
        DataExchangeInt(exchange, IdsOfBeats[index].volumeSpin, beats[index].volume);
    }
}

void CMidiMetronomeDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    // Filled here in any case, since a channel box that already stands at the stored channel sends
    // no change.
    FillKeyLists();
}

void CMidiMetronomeDialog::OnOK()
{
    // Fetches the controls into the members. If that fails, the dialog stays open and nothing is
    // stored.
    if (!ExchangeDialogData(true))
        return;
    IPropertiesOwner& settings = ProgramSettings();
    settings.SetBool(app_setting::MetronomeOn, metronomeOn);
    settings.SetBool(app_setting::SynchroStart, synchroOn);
    if (leadInChanged)
        settings.SetInt(app_setting::LeadInBars, leadIn);
    settings.SetInt(app_setting::MetronomeChannel, channel);
    settings.SetInt(app_setting::MetronomePort, GetPort());
    for (size_t index = 0; index < std::size(beats); ++index) {
        const Beat& beat = beats[index];
        settings.SetBool(IdsOfBeats[index].onSetting, beat.isOn);
        // Turns the row back into a key, the reverse of what FillKeyLists does.
        settings.SetInt(IdsOfBeats[index].keySetting, MostMidiData - beat.keyBox.GetCurrentIndex());
        settings.SetInt(IdsOfBeats[index].volumeSetting, beat.volume);
    }
    EndWithResult(answer::Ok);
}

} // namespace vx
