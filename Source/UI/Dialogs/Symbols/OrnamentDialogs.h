#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace Ui {
class CTrillPropDlg;
}

namespace vx {

// In both dialogs "Reset Defaults" changes the program's setting at once, and "for all future files" does so at OK.

/// Chooses over how much of its chord an arpeggio is spread.
class CArpeggioPropDlg : public CDialog
{
    VX_CLASS(CArpeggioPropDlg, CDialog)

public:
    explicit CArpeggioPropDlg(CWnd* parentWindow = nullptr);

    // As CArpeggioChunk::GetSpread has it. One between the slider's stops becomes the middle one.
    uint8_t GetPlayValue() const;
    void SetPlayValue(int value);

    bool bApplyToAll = false;
    bool bApplyToFuture = false;

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void OnBackToDefault();

    int32_t nPosition = 0;
};

/// Chooses how many notes a trill plays in a quarter, and shows what that comes to for other note values.
class CTrillPropDlg : public CDialog
{
    VX_CLASS(CTrillPropDlg, CDialog)

public:
    explicit CTrillPropDlg(CWnd* parentWindow = nullptr);

    int32_t m_nLevel = 4;
    bool m_bApplyToAll = false;
    bool m_bFutureFiles = false;

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void ShowExamples();

    Ui::CTrillPropDlg* form = nullptr;
};

} // namespace vx
