#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/MidiViews/ColorListBox.h"

#include <vector>

namespace Ui {
class CMidiSelectionDialog;
}

namespace vx {

class CMidi;
class TimeField;

/// Selects the events of a model by tracks, voices or channels, and time. OK replaces the selection and tells the
/// views.
class CMidiSelectionDialog : public CDialog
{
    VX_CLASS(CMidiSelectionDialog, CDialog)

public:
    /// The model must have a part. Times keep to the snap grid when the parent is a MIDI view.
    explicit CMidiSelectionDialog(CMidi& midi, CWnd* parentWindow = nullptr);

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    // Tracks and time go together: some of one without any of the other would select nothing.
    void OnTimeChanged(const TimeField& changed);
    void OnFullTimeClicked();
    void OnTracksAllClicked();
    void OnTracksSelChange();
    void SyncFullAndTracks();
    void ShowRange(int32_t start, int32_t end);

    void OnVoicesAllClicked();
    void OnVoicesSelChange();
    uint32_t GetVoiceMask() const;
    void OnSelectAll();

    CMidi& midi;
    Ui::CMidiSelectionDialog* controls = nullptr; ///< While its window lives, as the two fields.
    TimeField* from = nullptr;
    TimeField* to = nullptr;
    CListBox trackList;
    std::vector<int> tracksWithoutTime; ///< Chosen before the times left no range; they come back with the next one.
    CColorListBox voiceList;
};

} // namespace vx
