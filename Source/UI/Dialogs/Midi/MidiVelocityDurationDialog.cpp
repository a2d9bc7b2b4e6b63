/*
 * Asks for two percentages, which GetFactors divides by 100: 150 becomes 1.5, and the preset 100
 * becomes 1.0, which changes nothing. The constructor's callback makes a number field for each,
 * and ExchangeData connects these with the members.
 */
#include "UI/Dialogs/Midi/MidiVelocityDurationDialog.h"

#include "UI/Dialogs/Midi/ValueFields.h"
#include "forms/ui_CMidiVelocityDurationDialog.h"

namespace vx {

namespace {

constexpr int32_t MostPercentOnSlider = 200;

} // namespace

CMidiVelocityDurationDialog::CMidiVelocityDurationDialog(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CMidiVelocityDurationDialog>(*this, [this](Ui::CMidiVelocityDurationDialog& form) {
        velocityField = new NumberField(*form.editVelocity, *form.scrollVelocity, 1, MostPercentOnSlider);
        durationField = new NumberField(*form.editDuration, *form.scrollDuration, 1, MostPercentOnSlider);
    });
}

void CMidiVelocityDurationDialog::ExchangeData(DataExchangeContext& exchange)
{
    velocityField->Exchange(exchange, velocityPercent);
    durationField->Exchange(exchange, durationPercent);
}

} // namespace vx
