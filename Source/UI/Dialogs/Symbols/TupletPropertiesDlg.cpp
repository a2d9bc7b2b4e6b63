/*
 * Edits the ratio of a tuplet, the hiding of its number and symbol, and how far these choices
 * reach, all held in public members that ExchangeData links to the controls.
 */
#include "UI/Dialogs/Symbols/TupletPropertiesDlg.h"

#include "UI/Dialogs/Symbols/ChoiceExchange.h"
#include "forms/ui_CTupletPropertiesDlg.h"

#include <string>

namespace vx {

CTupletPropertiesDlg::CTupletPropertiesDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CTupletPropertiesDlg>(*this);
}

CString CTupletPropertiesDlg::GetTupletText() const
{
    // Hiding drops the colon together with the value, while the division stays: 3 and 2 give 3:2,
    // or just 3.
    return std::to_string(m_nDivision) + (m_bHideNumber ? "" : ':' + std::to_string(m_nValue));
}

void CTupletPropertiesDlg::ExchangeData(DataExchangeContext& exchange)
{
    enum Control
    {
        HideNumberButton = 1158,
        DivisionNumber = 1168,
        ValueNumber = 1170,
        HideSymbolButton = 1182,
        NumberReachList = 2036,
        SymbolReachList = 2037
    };
    DataExchangeInt(exchange, DivisionNumber, m_nDivision);
    DataExchangeInt(exchange, ValueNumber, m_nValue);
    DataExchangeCheck(exchange, HideNumberButton, m_bHideNumber);
    DataExchangeChoice(exchange, NumberReachList, m_nNumberApplyTo);
    DataExchangeCheck(exchange, HideSymbolButton, m_bHideSymbol);
    DataExchangeChoice(exchange, SymbolReachList, m_nSymbolApplyTo);
}

} // namespace vx
