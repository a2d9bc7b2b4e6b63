#pragma once

#include "Framework/Controls/ComboBox.h"
#include "Framework/Dialogs/Dialog.h"

namespace Ui {
class CMidiMetronomeDialog;
}

namespace vx {

/// The program's settings for the metronome and for the start of a recording. OK stores them.
class CMidiMetronomeDialog : public CDialog
{
public:
    CMidiMetronomeDialog();

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnInitDialog() override;
    void OnOK() override;

private:
    struct Beat
    {
        bool isOn = false;
        int32_t key = 0;
        int32_t volume = 0;
        CComboBox keyBox;
    };

    void PrepareForm(Ui::CMidiMetronomeDialog& made);
    void FillPortList();
    void FillKeyLists(); ///< with the names of drums or of notes, as port and channel ask
    int32_t GetPort() const;

    Ui::CMidiMetronomeDialog* form = nullptr;
    bool metronomeOn;
    bool synchroOn;
    int32_t leadIn;
    bool leadInChanged = false; ///< with a synchronised start it is shown as 0, whatever is stored
    int32_t channel;
    Beat beats[2]; ///< primary and secondary
};

} // namespace vx
