/*
 * Two dialogs that carry the settings of barlines and repeat endings between plain members and
 * their controls. The enabling flags are read in the closure given to SetForm, while ExchangeData
 * passes values in either direction.
 */
#include "UI/Dialogs/Symbols/BarlineDialogs.h"

#include "UI/Dialogs/Symbols/ChoiceExchange.h"
#include "forms/ui_CAltEndRepDlg.h"
#include "forms/ui_CBarlinePropertiesDlg.h"

namespace vx {

CBarlinePropertiesDlg::CBarlinePropertiesDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CBarlinePropertiesDlg>(*this, [this](Ui::CBarlinePropertiesDlg& form) {
        // A disabled control still takes part in ExchangeData, so its value is shown though the
        // user cannot change it.
        for (QWidget* control : std::initializer_list<QWidget*>{form.static2, form.combo1, form.static3})
            control->setEnabled(bEnablePlayback);
        form.static1->setEnabled(bEnableRepeat);
        form.combo2->setEnabled(bEnableRepeat);
        form.check2->setEnabled(bEnableSplit);
    });
}

void CBarlinePropertiesDlg::ExchangeData(DataExchangeContext& exchange)
{
    enum Control
    {
        InvisibleButton = 1158,
        SplitButton = 1182,
        PlaybackList = 2036,
        PageLayoutList = 2037,
        RepeatList = 2047
    };
    DataExchangeChoice(exchange, PlaybackList, nPlayback);
    DataExchangeChoice(exchange, PageLayoutList, nPageLayout);
    DataExchangeCheck(exchange, InvisibleButton, bInvisible);
    DataExchangeCheck(exchange, SplitButton, bSplitSystems);
    DataExchangeChoice(exchange, RepeatList, nRepeatIndex);
}

CAltEndRepDlg::CAltEndRepDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CAltEndRepDlg>(*this);
}

void CAltEndRepDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int FirstPassButton = 1040;
    constexpr int PassCount = 8;
    for (int pass = 0; pass < PassCount; ++pass) {
        const uint32_t bit = 1u << pass;
        // A mask of 5 has bits 0 and 2 set, which ticks buttons 1040 and 1042.
        bool chosen = (nEndingMask & bit) != 0;
        DataExchangeCheck(exchange, FirstPassButton + pass, chosen);
        // When the controls are being filled, chosen comes back unchanged and so does the mask.
        // Bits above the eighth are not touched.
        nEndingMask = chosen ? nEndingMask | bit : nEndingMask & ~bit;
    }
}

} // namespace vx
