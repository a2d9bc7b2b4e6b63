#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/Transcription/MidiToScoreConverter.h"

namespace Ui {
class CMidi2ScoreDialog;
}

namespace vx {

/// Asks how a MIDI document is to become a score. Every run begins with the same choices.
class CMidi2ScoreDialog : public CDialog
{
    VX_CLASS(CMidi2ScoreDialog, CDialog)

public:
    explicit CMidi2ScoreDialog(const CMidi& midi, CWnd* parentWindow = nullptr);

    MidiConversionOptions options;

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

private:
    void OnQuantizeNone();
    void OnQuantizeMethod();
    // Each grid takes the other along: both are triplets or neither is, and the second is no finer than the first.
    void OnNoteOnGridChange(int32_t grid);
    void OnNoteOffGridChange(int32_t grid);
    void ShowGrids();

    Ui::CMidi2ScoreDialog* controls = nullptr; ///< While its window lives.
    const bool canSplit;
    const int32_t proposedGrid;
};

} // namespace vx
