#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Edits a tuplet's ratio, so many notes (the division) in the time of so many (the value), and what is shown of it.
class CTupletPropertiesDlg : public CDialog
{
    VX_CLASS(CTupletPropertiesDlg, CDialog)

public:
    static constexpr int32_t OnlyThisSymbol = 0;

    explicit CTupletPropertiesDlg(CWnd* parentWindow = nullptr);

    int32_t m_nDivision = 3;
    int32_t m_nValue = 2;
    bool m_bHideNumber = false;                ///< The value is not written.
    int32_t m_nNumberApplyTo = OnlyThisSymbol; ///< Otherwise to all with its ratio.
    bool m_bHideSymbol = false;
    int32_t m_nSymbolApplyTo = OnlyThisSymbol; ///< Otherwise also to those that follow it on its staff.

    CString GetTupletText() const; ///< "3:2" or "3"

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
