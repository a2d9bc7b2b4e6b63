#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace Ui {
class CDrumTrackCreateDialog;
}

namespace vx {

class CMidi;
class CMidiTrack;
struct CDrumData;

/// Makes a drum pattern from the percussion notes of some bars, and saves it among the user's patterns.
class CDrumTrackCreateDialog : public CDialog
{
    VX_CLASS(CDrumTrackCreateDialog, CDialog)

public:
    explicit CDrumTrackCreateDialog(const CMidi& midi, CWnd* parentWindow = nullptr);

    // What it begins with. After OK the name and the style are those of the new pattern.
    CString name;
    int style = 0;
    int length = 1;

    void OnInitDialog() override;
    void OnOK() override;

private:
    CMidiTrack* GetChosenTrack() const; ///< null for all
    void UpdateRanges();

    const CMidi& midi;
    Ui::CDrumTrackCreateDialog* form = nullptr;
};

/// Tells the user, and returns false, when no pattern of his can have this name.
bool CheckDrumPatternName(const CString& name);
bool SaveDrumPattern(const CDrumData& pattern); ///< likewise when it cannot be saved

} // namespace vx
