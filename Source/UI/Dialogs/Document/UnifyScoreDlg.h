#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

class CScore;

/// Asks which signs and spaces are to become the same throughout a score. Whether it comes after each recognition is a
/// setting of the program, which it changes at once.
class CUnifyScoreDlg : public CDialog
{
    VX_CLASS(CUnifyScoreDlg, CDialog)

public:
    enum KeyBasis : int32_t
    {
        TopmostStaff,
        FirstMeasure
    };
    enum SpacingBasis : int32_t
    {
        ActiveSystem,
        FirstSystem
    };

    explicit CUnifyScoreDlg(const CScore& score, CWnd* parentWindow = nullptr);

    bool unifyKeys = true;
    int32_t keyBasis = TopmostStaff;
    bool unifyTimeSignatures = false;
    bool unifyClefs = false;
    bool unifySpacing = false;
    int32_t spacingBasis = ActiveSystem;

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
