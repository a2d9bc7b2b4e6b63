#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "MIDI/Operations/VelocityScaling.h"

namespace vx {

class NumberField;

/// Asks by how much the selected notes are to be made louder and longer.
class CMidiVelocityDurationDialog : public CDialog
{
    VX_CLASS(CMidiVelocityDurationDialog, CDialog)

public:
    explicit CMidiVelocityDurationDialog(CWnd* parentWindow = nullptr);

    NoteFactors GetFactors() const { return {velocityPercent / 100.0, durationPercent / 100.0}; }

    void ExchangeData(DataExchangeContext& exchange) override;

private:
    int32_t velocityPercent = 100;
    int32_t durationPercent = 100;
    NumberField* velocityField = nullptr;
    NumberField* durationField = nullptr;
};

} // namespace vx
