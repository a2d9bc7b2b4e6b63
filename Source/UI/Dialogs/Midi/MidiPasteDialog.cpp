/*
 * Carries the choices for a paste between the form's controls and `options`. The constructor's
 * callback makes the two value fields and fills the track list from the part, reading `options`
 * and `offersTracks` as they stand then. ExchangeData moves each value in either direction and
 * translates the two radio groups, which number their buttons differently from the members they
 * stand for.
 */
#include "UI/Dialogs/Midi/MidiPasteDialog.h"

#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "UI/Dialogs/Midi/ValueFields.h"
#include "UI/MidiViews/MidiView.h"
#include "forms/ui_CMidiPasteDialog.h"

#include <algorithm>

namespace vx {

namespace {

enum MidiPasteControl
{
    PasteTargetGroup = 20994,
    PasteTrackList = 20996,
    PasteModeGroup = 21007 ///< Into new tracks, and then the modes of the clipboard in their order.
};

constexpr int32_t MostRepetitionsByArrows = 100;

} // namespace

CMidiPasteDialog::CMidiPasteDialog(const CMidiPart& part, CWnd* parentWindow) : CDialog(parentWindow)
{
    const auto* view = dynamic_cast<CMidiView*>(parentWindow);
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CMidiPasteDialog>(*this, [this, &part, view](Ui::CMidiPasteDialog& form) {
        repetitionsField =
            new NumberField(*form.lineEditRepetitions, *form.scrollBarRepetitions, 1, MostRepetitionsByArrows);
        timeField = new TimeField(*form.lineEditStartTime, *form.scrollBarStartTime, part, view);
        timeField->reference = options.time;
        for (const auto& track : part.GetTracks())
            form.comboBoxTrack->addItem(track->GetDisplayName(false).ToQString());
        // A QComboBox makes the first item added to it current, so this takes the choice back and
        // leaves no track preselected.
        form.comboBoxTrack->setCurrentIndex(-1);
        form.comboBoxTrack->setEnabled(offersTracks);
        form.radioButtonStartFrom->setEnabled(offersTracks); // It takes its whole group along.
        form.radioButtonAllToTrack->setEnabled(true);
    });
}

void CMidiPasteDialog::ExchangeData(DataExchangeContext& exchange)
{
    repetitionsField->Exchange(exchange, options.repetitions);
    timeField->Exchange(exchange, options.time);
    DataExchangeComboIndex(exchange, PasteTrackList, options.trackIndex);

    int32_t target = options.allToOneTrack ? 1 : 0;
    DataExchangeRadio(exchange, PasteTargetGroup, target);
    options.allToOneTrack = target == 1;

    // Button 0 is for new tracks, so the clipboard's modes sit one higher: mode 2 is button 3, and
    // button 3 gives mode 2 again.
    int32_t mode = options.createTracks ? 0 : static_cast<int32_t>(options.mode) + 1;
    DataExchangeRadio(exchange, PasteModeGroup, mode);
    options.createTracks = mode == 0;
    // With new tracks chosen, the mode falls to 0 instead of -1.
    options.mode = static_cast<MidiClipboard::PasteMode>(std::max(mode - 1, 0));
}

} // namespace vx
