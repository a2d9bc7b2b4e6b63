#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/MidiClipboard.h"

namespace vx {

class NumberField;
class TimeField;

/// "Paste Special": asks how, where and how often the MIDI clipboard is to be pasted into a part.
class CMidiPasteDialog : public CDialog
{
    VX_CLASS(CMidiPasteDialog, CDialog)

public:
    /// Times keep to the snap grid when the parent is a MIDI view.
    explicit CMidiPasteDialog(const CMidiPart& part, CWnd* parentWindow = nullptr);

    MidiClipboard::PasteOptions options; ///< Its index of the track is -1 when none is chosen.
    bool offersTracks = true;

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    NumberField* repetitionsField = nullptr;
    TimeField* timeField = nullptr;
};

} // namespace vx
