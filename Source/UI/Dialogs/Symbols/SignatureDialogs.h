#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

class CKeySignaturePropertiesDlg : public CDialog
{
    VX_CLASS(CKeySignaturePropertiesDlg, CDialog)

public:
    explicit CKeySignaturePropertiesDlg(CWnd* parentWindow = nullptr);

    int32_t sharps = 0;        ///< Flats count below 0.
    bool hideCourtesy = false; ///< A change is not announced at the end of the line before.

    void ExchangeData(DataExchangeContext& exchange) override;
};

/// The metre is chosen or typed: "7/8", "C", "C|". The dialog stays open while the text is none.
class CTimeSignaturePropertiesDlg : public CDialog
{
    Q_OBJECT
    VX_CLASS(CTimeSignaturePropertiesDlg, CDialog)

public:
    explicit CTimeSignaturePropertiesDlg(CWnd* parentWindow = nullptr);

    int32_t numerator = 4;
    int32_t denominator = 4; ///< 0 for the signs of common time (4) and cut time (2).
    bool hideCourtesy = false;

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    QString GetSignatureText() const;
    bool ReadSignatureText(const QString& text); ///< False, without a change, for a text that is no metre.
};

} // namespace vx
