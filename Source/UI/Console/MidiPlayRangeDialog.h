#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace Ui {
class CMidiPlayRangeDialog;
}

namespace vx {

class CMidi;

/// The modeless window in which the user chooses the bars to play, and whether they repeat.
class CMidiPlayRangeDialog : public CDialog
{
public:
    CMidiPlayRangeDialog();

    void SetMidi(CMidi* model); ///< Shows its range; null closes the window. The form must have been made.
    void FollowMeasureCount();

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    bool Apply(); ///< Also rewinds.
    void OnPlay();
    void OnCancelButton(); ///< Back to the whole piece, not to the range that it was opened with.

    Ui::CMidiPlayRangeDialog* form = nullptr;
    CMidi* midi = nullptr;
    int32_t from = 1; ///< Counted from 1; both are played.
    int32_t to = 1;
    int32_t maximum = 1;
    bool loop = false;
};

} // namespace vx
