#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Dialogs/Symbols/PlayedSymbols.h"

class QSpinBox;

namespace Ui {
class CDynaChunkPropDlg;
}

namespace vx {

/// Edits how a dynamic, a hairpin, a slur, a tempo word or a change of tempo is played. OK also stores the defaults
/// for new symbols of the kind, when the user has asked for that or has reset them.
class CDynaChunkPropDlg : public CDialog
{
    VX_CLASS(CDynaChunkPropDlg, CDialog)

public:
    explicit CDynaChunkPropDlg(const PlayedSymbol& symbol, CWnd* parentWindow = nullptr);

    const PlayedSymbol symbol;
    PlayedValues values;
    CString strName; ///< Empty for the usual text of the kind.
    bool bApplyToAll;

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void ShowSymbol();
    void ConnectControls();
    void ShowValues(const PlayedValues& shown);
    void KeepOrder(const QSpinBox& moved, QSpinBox& other);
    void OnResetDefaults();

    Ui::CDynaChunkPropDlg* form = nullptr;
    PlayedValues defaults;
    bool bDefaultsReset = false;
    bool bApplyToFuture = false;
};

} // namespace vx
