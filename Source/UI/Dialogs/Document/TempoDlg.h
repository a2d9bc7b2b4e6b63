#pragma once

#include "Framework/Controls/Static.h"
#include "Framework/Dialogs/Dialog.h"
#include "Score/ScoreUnits.h"

namespace Ui {
class CTempoDlg;
}

namespace vx {

/// So many base notes a minute.
struct MetronomeMark
{
    int32_t baseNote = duration::Quarter; ///< A duration code.
    int32_t dots = 0;
    int32_t tempo = 120;
};

/// Shows a metronome mark as the score prints it.
class CTempoCtrl : public CStatic
{
public:
    void SetMark(const MetronomeMark& newMark);
    void OnDraw(CDC& device) override;

private:
    MetronomeMark mark;
};

/// Edits a metronome mark. With another base note the number changes so that the speed stays the same.
class CTempoDlg : public CDialog
{
    VX_CLASS(CTempoDlg, CDialog)

public:
    explicit CTempoDlg(CWnd* parentWindow = nullptr);

    MetronomeMark mark; ///< It may have a base note that the dialog does not offer, and keeps it then.

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void SetTempo(int tempo);
    void TakeBaseNote();
    void OnSelChangeBaseNote();

    Ui::CTempoDlg* form = nullptr;
    CTempoCtrl tempoCtrl;
};

} // namespace vx
