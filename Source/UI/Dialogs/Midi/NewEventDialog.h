#pragma once

#include "Framework/Controls/ComboBox.h"
#include "Framework/Dialogs/Dialog.h"
#include "MIDI/Events/EventKinds.h"

namespace vx {

/// Asks what kind of MIDI event is to be inserted.
class CNewEventDialog : public CDialog
{
    VX_CLASS(CNewEventDialog, CDialog)

public:
    explicit CNewEventDialog(CWnd* parentWindow = nullptr);

    uint16_t offeredKinds = kinds::All;
    bool onlyTempoAndMetre = false; ///< Of the meta events.

    int32_t kind = 0;    ///< The status that is proposed, and then the chosen one; 0 for none.
    int32_t subType = 0; ///< The chosen controller or meta type.

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void OnEventTypeChanged();

    CComboBox typeList;
    CComboBox subTypeList;
};

} // namespace vx
