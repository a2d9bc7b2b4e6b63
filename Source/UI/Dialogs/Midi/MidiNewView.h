#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/MidiViews/MidiView.h"

#include <vector>

namespace Ui {
class CMidiNewView;
}

namespace vx {

/// Asks which kind of MIDI view to open, and on which track.
class CMidiNewView : public CDialog
{
    VX_CLASS(CMidiNewView, CDialog)

public:
    explicit CMidiNewView(const CMidi& midi, CWnd* parentWindow = nullptr);

    MidiViewKind kind = MidiViewKind::PianoRoll;
    CMidiTrack* track = nullptr; ///< After OK; for the overview the first of the chosen part. Null when there is none.

    void OnInitDialog() override;
    void OnOK() override;

private:
    void OnKindChanged();
    bool IsListed(const CMidiTrack& candidate) const;

    const CMidi& midi;
    Ui::CMidiNewView* form = nullptr;
    std::vector<CMidiTrack*> listed;
};

} // namespace vx
