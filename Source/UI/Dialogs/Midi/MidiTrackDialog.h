#pragma once

#include "Framework/Dialogs/Dialog.h"

namespace vx {

class CMidiTrack;
enum class MidiViewKind;

/// "Track Properties": renames and transposes a track, deletes it, adds another, or opens a view of it. It makes these
/// changes itself, and tells the views. A new track gets the name that stands in the dialog.
class CMidiTrackDialog : public CDialog
{
    VX_CLASS(CMidiTrackDialog, CDialog)

public:
    explicit CMidiTrackDialog(CMidiTrack& track, CWnd* parentWindow = nullptr);

    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

private:
    void OnDeleteTrack();
    void OnNewTrack();
    void OpenView(MidiViewKind kind);

    CMidiTrack& track;
    CString name;
    int32_t transposition = 0; ///< In semitones.
};

} // namespace vx
