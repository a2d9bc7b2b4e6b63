/*
 * Edits the FluidSynth settings and the soundfont of one playback device, and the library of
 * soundfonts that all such devices choose from. The limits and options of the controls come from
 * the FluidSynth library itself, once, in the constructor; SetDevice then names the stored
 * properties and loads them, and Store writes them back. The widget lists the library and marks
 * the device's own soundfont in it. The library dialog works on a list of its own, and the widget
 * reads the stored library again after it has closed.
 */
#include "UI/Dialogs/Sound/FluidSynthPlaybackSetupWidget.h"

#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "MIDI/NativeSounds/FluidSynthLibrary.h"
#include "forms/ui_CFluidSynthPlaybackSetupWidget.h"
#include "forms/ui_CFluidSynthSoundfontsLibraryDlg.h"

#include <QFileInfo>

namespace vx {

namespace {

constexpr char BankSelectKey[] = "synth.midi-bank-select";
constexpr char ChorusActiveKey[] = "synth.chorus.active";
constexpr char ChorusVoicesKey[] = "synth.chorus.nr";

// The item shows the file name only; the full path in its user data is what identifies a
// soundfont.
std::string SoundfontOf(const QListWidgetItem& item) { return item.data(Qt::UserRole).toString().toStdString(); }

QListWidgetItem* FindSoundfont(const QListWidget& list, const std::string& path)
{
    for (int row = 0; row < list.count(); ++row) {
        if (SoundfontOf(*list.item(row)) == path)
            return list.item(row);
    }
    return nullptr;
}

// Built-in soundfonts that are not installed all stand for the system's, which is listed once.
void AddSoundfont(QListWidget& list, const std::string& path)
{
    if (path.empty() || FindSoundfont(list, path) != nullptr)
        return;
    const QString file = QString::fromStdString(path);
    auto* item = new QListWidgetItem(QFileInfo(file).fileName(), &list);
    item->setData(Qt::UserRole, file);
    item->setToolTip(file);
}

void FillWithLibrary(QListWidget& list)
{
    CFluidSynthSoundfontsManager library(SoundfontLibraryProperty);
    library.Load();
    list.clear();
    for (size_t index = 0; index < library.GetCount(); ++index)
        AddSoundfont(list, library.GetPath(index));
}

} // namespace

CFluidSynthPlaybackSetupWidget::CFluidSynthPlaybackSetupWidget()
    : form(std::make_unique<Ui::CFluidSynthPlaybackSetupWidget>())
{
    form->setupUi(this);
    // Must come before any Load, because a spin box cuts a value down to the range it has at that
    // moment.
    TakeRangesFromLibrary();
    connect(form->btnSoundfontLibrary, &QPushButton::clicked, this, [this] {
        // ShowSoundfonts rebuilds the list and takes the selection from the stored choice, so a
        // choice not yet stored would be lost.
        StoreSoundfont();
        CFluidSynthSoundfontsLibraryDlg(CWnd::FromWidget(window())).RunModal();
        ShowSoundfonts();
    });
}

CFluidSynthPlaybackSetupWidget::~CFluidSynthPlaybackSetupWidget() = default;

// Loading, storing and the ranges all go through this table, so a key and its box are paired in
// one place.
std::vector<std::pair<const char*, QDoubleSpinBox*>> CFluidSynthPlaybackSetupWidget::GetNumberBoxes() const
{
    return {
        {"synth.gain", form->spinBoxSynthGain},
        {"synth.chorus.depth", form->spinBoxChorusDepth},
        {"synth.chorus.level", form->spinBoxChorusLevel},
        {"synth.chorus.speed", form->spinBoxChorusSpeed},
    };
}

void CFluidSynthPlaybackSetupWidget::TakeRangesFromLibrary()
{
    PrepareFluidSynthLibrary();
    // These settings serve only to ask for ranges and options; the device's values are not
    // touched.
    const FluidOwner<fluid_settings_t> settings(new_fluid_settings(), delete_fluid_settings);
    for (const auto& [key, box] : GetNumberBoxes()) {
        double least = box->minimum();
        double most = box->maximum();
        // If the library does not know the key, the box turns grey and keeps the range from the
        // form.
        box->setEnabled(fluid_settings_getnum_range(settings.get(), key, &least, &most) == FLUID_OK);
        box->setRange(least, most);
    }
    QSpinBox& voices = *form->spinBoxChorusVoices;
    int least = voices.minimum();
    int most = voices.maximum();
    voices.setEnabled(fluid_settings_getint_range(settings.get(), ChorusVoicesKey, &least, &most) == FLUID_OK);
    voices.setRange(least, most);
    form->checkChorusEnable->setEnabled(fluid_settings_get_type(settings.get(), ChorusActiveKey) != FLUID_NO_TYPE);
    fluid_settings_foreach_option(settings.get(), BankSelectKey, form->comboBoxMidiBank,
                                  [](void* box, const char*, const char* option) {
                                      // The library calls this once for each option. It is a C
                                      // callback, so it can capture nothing and gets the combo box
                                      // as its data pointer.
                                      static_cast<QComboBox*>(box)->addItem(QString::fromUtf8(option));
                                  });
}

void CFluidSynthPlaybackSetupWidget::SetDevice(FluidSynthPropertyIds device)
{
    // Load reads through these ids, so they must be set first.
    properties = device;
    Load();
}

void CFluidSynthPlaybackSetupWidget::Load()
{
    CFluidSynthSettingsManager settings(properties.settings);
    settings.Load();
    for (const auto& [key, box] : GetNumberBoxes())
        box->setValue(settings.GetDouble(key));
    form->comboBoxMidiBank->setCurrentText(QString::fromStdString(settings.GetValue(BankSelectKey)));
    form->checkChorusEnable->setChecked(settings.GetInt(ChorusActiveKey) > 0);
    form->spinBoxChorusVoices->setValue(settings.GetInt(ChorusVoicesKey));
    ShowSoundfonts();
}

void CFluidSynthPlaybackSetupWidget::ShowSoundfonts()
{
    QListWidget& list = *form->listWidgetSoundfonts;
    FillWithLibrary(list);
    CFluidSynthSoundfontsManager own(properties.soundfonts);
    own.Load();
    // The device's choice is the first entry of its own list. If the library does not contain it,
    // the first row is selected; if the library is empty, nothing is.
    QListWidgetItem* item = FindSoundfont(list, own.GetPath(0));
    list.setCurrentItem(item != nullptr ? item : list.item(0));
}

void CFluidSynthPlaybackSetupWidget::Store()
{
    CFluidSynthSettingsManager settings(properties.settings);
    // The stored settings are loaded first, and only those with a control here are then replaced.
    settings.Load();
    for (const auto& [key, box] : GetNumberBoxes())
        settings.SetFloat(key, static_cast<float>(box->value()));
    settings.SetString(BankSelectKey, form->comboBoxMidiBank->currentText().toStdString());
    settings.SetInt(ChorusActiveKey, form->checkChorusEnable->isChecked());
    settings.SetInt(ChorusVoicesKey, form->spinBoxChorusVoices->value());
    settings.Save();
    StoreSoundfont();
}

// A choice that has not changed stays as it is stored: a built-in soundfont is still found when it is installed later.
void CFluidSynthPlaybackSetupWidget::StoreSoundfont()
{
    const QListWidgetItem* item = form->listWidgetSoundfonts->currentItem();
    CFluidSynthSoundfontsManager own(properties.soundfonts);
    own.Load();
    if (item == nullptr || SoundfontOf(*item) == own.GetPath(0))
        return;
    // The device's list is emptied first, so that it holds just the one chosen soundfont.
    own.Clear();
    own.Add(SoundfontOf(*item));
    own.Save();
}

// The library

CFluidSynthSoundfontsLibraryDlg::CFluidSynthSoundfontsLibraryDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CFluidSynthSoundfontsLibraryDlg>(*this, [this](Ui::CFluidSynthSoundfontsLibraryDlg& form) {
        // Must be set before the connections, since the action for removing takes the pointer at
        // that point.
        list = form.listWidgetSoundfonts;
        FillWithLibrary(*list);
        connect(form.btnAddSoundfont, &QPushButton::clicked, this, &CFluidSynthSoundfontsLibraryDlg::OnAdd);
        connect(form.btnRemoveSoundfont, &QPushButton::clicked, this, MakeDeleteRowAction(list));
        connect(form.btnDefault, &QPushButton::clicked, this, &CFluidSynthSoundfontsLibraryDlg::OnReset);
    });
}

void CFluidSynthSoundfontsLibraryDlg::OnAdd()
{
    // An empty path, or one that is already listed, adds nothing.
    AddSoundfont(*list, AskOpenFileName(file_type::Soundfont, file_type::Soundfont).ToStdString());
}

void CFluidSynthSoundfontsLibraryDlg::OnReset()
{
    CFluidSynthSoundfontsManager library(SoundfontLibraryProperty);
    library.ResetToDefaults();
    // Saved at once, because FillWithLibrary reads the stored library. Rows that are added or
    // removed by hand wait for OK instead.
    library.Save();
    FillWithLibrary(*list);
}

void CFluidSynthSoundfontsLibraryDlg::OnOK()
{
    // The stored library is not loaded here: the rows are the whole new library, in their order,
    // and loading would bring removed ones back.
    CFluidSynthSoundfontsManager library(SoundfontLibraryProperty);
    for (int row = 0; row < list->count(); ++row)
        library.Add(SoundfontOf(*list->item(row)));
    library.Save();
    CDialog::OnOK();
}

} // namespace vx
