#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

/// Edits a barline and the bar that begins at it.
class CBarlinePropertiesDlg : public CDialog
{
    VX_CLASS(CBarlinePropertiesDlg, CDialog)

public:
    enum Playback : int32_t
    {
        CurrentTimeSignature,
        AsWritten
    };
    static constexpr int32_t FewestPasses = 2;

    explicit CBarlinePropertiesDlg(CWnd* parentWindow = nullptr);

    int32_t nPlayback = CurrentTimeSignature;
    int32_t nPageLayout = 0;  ///< A CBarlineChunk::LayoutBreak.
    int32_t nRepeatIndex = 0; ///< The passes beyond FewestPasses.
    bool bInvisible = false;
    bool bSplitSystems = false;

    bool bEnablePlayback = true;
    bool bEnableRepeat = false;
    bool bEnableSplit = true;

    void ExchangeData(DataExchangeContext& exchange) override;
};

/// Chooses the passes of a repeat in which an ending is played.
class CAltEndRepDlg : public CDialog
{
    VX_CLASS(CAltEndRepDlg, CDialog)

public:
    explicit CAltEndRepDlg(CWnd* parentWindow = nullptr);

    uint32_t nEndingMask = 0; ///< Bit 0 is the first pass. Those beyond the eighth stay as they are.

    void ExchangeData(DataExchangeContext& exchange) override;
};

} // namespace vx
