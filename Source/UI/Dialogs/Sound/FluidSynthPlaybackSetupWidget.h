#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/NativeSounds/FluidSynthStores.h"
#include "UI/Dialogs/Sound/PlaybackSetupWidget.h"

class QDoubleSpinBox;
class QListWidget;

namespace Ui {
class CFluidSynthPlaybackSetupWidget;
}

namespace vx {

/// The settings and the soundfont of one soundfont player at a time.
class CFluidSynthPlaybackSetupWidget : public QWidget, public IPlaybackSetupWidget
{
public:
    CFluidSynthPlaybackSetupWidget(); ///< for the first player
    ~CFluidSynthPlaybackSetupWidget() override;

    void SetDevice(FluidSynthPropertyIds device); ///< also loads
    void Load() override;
    void Store() override;

private:
    std::vector<std::pair<const char*, QDoubleSpinBox*>> GetNumberBoxes() const; ///< with their keys
    void TakeRangesFromLibrary();
    void ShowSoundfonts();
    void StoreSoundfont();

    const std::unique_ptr<Ui::CFluidSynthPlaybackSetupWidget> form;
    FluidSynthPropertyIds properties = FluidSynthProperties[0];
};

/// Edits the list of soundfonts that the page offers. Resetting it is stored at once.
class CFluidSynthSoundfontsLibraryDlg : public CDialog
{
public:
    explicit CFluidSynthSoundfontsLibraryDlg(CWnd* parentWindow = nullptr);

    void OnOK() override;

private:
    void OnAdd();
    void OnReset();

    QListWidget* list = nullptr;
};

} // namespace vx
