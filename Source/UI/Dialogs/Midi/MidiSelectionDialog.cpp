/*
 * Turns a choice of tracks, voices and a time range into the selection of the model. Tracks and
 * times are kept in step: a change on either side ends in SyncFullAndTracks, mostly by way of
 * ShowRange, and that also sets their two check boxes. Voices stand apart and become a bit mask
 * when OnOK applies the choice. List rows are used as indices of tracks and as bits of the mask,
 * so their order matters.
 */
#include "UI/Dialogs/Midi/MidiSelectionDialog.h"

#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiHint.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSettings.h"
#include "MIDI/MidiTrack.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "UI/Dialogs/Midi/ValueFields.h"
#include "UI/MidiViews/MidiView.h"
#include "forms/ui_CMidiSelectionDialog.h"

namespace vx {

namespace {

enum SelectionControl
{
    SelectedTracksList = 21010,
    SelectedVoicesList = 21014
};

} // namespace

CMidiSelectionDialog::CMidiSelectionDialog(CMidi& midi, CWnd* parentWindow) : CDialog(parentWindow), midi(midi)
{
    using Self = CMidiSelectionDialog;
    const auto* view = dynamic_cast<CMidiView*>(parentWindow);
    SetForm<Ui::CMidiSelectionDialog>(*this, [this, &midi, view](Ui::CMidiSelectionDialog& form) {
        controls = &form;
        from = new TimeField(*form.lineEditTimeFrom, *form.scrollBarTimeFrom, *midi.GetPart(0), view);
        to = new TimeField(*form.lineEditTimeTo, *form.scrollBarTimeTo, *midi.GetPart(0), view);
        for (TimeField* field : {from, to}) {
            // The fields are built on the first part, but their latest time is the end of the
            // whole model.
            field->latest = midi.GetEndTime();
            field->onChange = [this, field] { OnTimeChanged(*field); };
        }
        // A Qt layout gives away the room of a hidden widget. Keeping it stops the other controls
        // from moving when the voices are hidden or shown.
        QSizePolicy keepsItsRoom = form.listWidgetVoices->sizePolicy();
        keepsItsRoom.setRetainSizeWhenHidden(true);
        form.listWidgetVoices->setSizePolicy(keepsItsRoom);

        connect(form.btnAll, &QPushButton::clicked, this, &Self::OnSelectAll);
        // The check boxes use `clicked`, which setChecked does not emit, so the handlers can set
        // the boxes without calling each other.
        connect(form.checkBoxFullTime, &QCheckBox::clicked, this, &Self::OnFullTimeClicked);
        connect(form.checkBoxTracksAll, &QCheckBox::clicked, this, &Self::OnTracksAllClicked);
        connect(form.checkBoxVoicesAll, &QCheckBox::clicked, this, &Self::OnVoicesAllClicked);
        connect(form.listWidgetTracks, &QListWidget::itemSelectionChanged, this, &Self::OnTracksSelChange);
        connect(form.listWidgetVoices, &QListWidget::itemSelectionChanged, this, &Self::OnVoicesSelChange);
    });
}

void CMidiSelectionDialog::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, SelectedTracksList, trackList);
    DataExchangeBindControl(exchange, SelectedVoicesList, voiceList);
    for (TimeField* field : {from, to}) {
        // No member holds the times; the fields do, so a local value is enough for the exchange.
        int32_t time = field->GetValue();
        field->Exchange(exchange, time);
    }
}

void CMidiSelectionDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    // Row n is track n of CollectTracks. OnOK relies on the same order.
    for (const CMidiTrack* track : midi.CollectTracks())
        trackList.SelectItems(trackList.AddItem(track->GetDisplayName(false)), track->IsSelected());
    // With a score the rows are the voices of a staff, without one they are MIDI channels. Either
    // way row n becomes bit n of the mask.
    const bool hasVoices = midi.GetScore() != nullptr;
    for (int index = 0; index < (hasVoices ? CStaff::VoiceCount : ChannelCount); ++index)
        voiceList.AddColor(hasVoices ? GetVoiceColour(index) : GetChannelColour(index),
                           QString::asprintf(" %2d", index + 1));
    // Setting the box emits no `clicked`, so its handler is called by hand.
    controls->checkBoxVoicesAll->setChecked(true);
    OnVoicesAllClicked();
}

// Time and tracks

void CMidiSelectionDialog::ShowRange(int32_t start, int32_t end)
{
    from->SetValue(start);
    to->SetValue(end);
    SyncFullAndTracks();
}

// A bound that has no value yet is open.
void CMidiSelectionDialog::OnTimeChanged(const TimeField& changed)
{
    const int32_t start = from->GetValue() < 0 ? 0 : from->GetValue();
    const int32_t end = to->GetValue() < 0 ? midi.GetEndTime() : to->GetValue();
    // When the bounds cross, the one just edited wins and the range shrinks to it: with a start of
    // 960, an end changed to 480 makes both 480.
    if (start <= end)
        ShowRange(start, end);
    else
        ShowRange(changed.GetValue(), changed.GetValue());
}

// Takes the times as given and makes the tracks follow, then brings both check boxes up to date.
void CMidiSelectionDialog::SyncFullAndTracks()
{
    controls->checkBoxFullTime->setChecked(from->GetValue() == 0 && to->GetValue() == midi.GetEndTime());
    const bool hasTime = from->GetValue() < to->GetValue();
    const bool hasTracks = trackList.SelectedCount() > 0;
    if (hasTracks && !hasTime) {
        // The rows must be saved before the list is cleared, as the branch below selects them
        // again.
        tracksWithoutTime = trackList.GetSelectedIndices();
        trackList.SelectItems(-1, false);
    }
    else if (hasTime && !hasTracks) {
        // Row -1 stands for all rows. With no rows remembered all tracks are selected; otherwise
        // all are cleared first and the remembered ones follow.
        trackList.SelectItems(-1, tracksWithoutTime.empty());
        for (const int row : tracksWithoutTime)
            trackList.SelectItems(row, true);
    }
    controls->checkBoxTracksAll->setChecked(trackList.SelectedCount() == trackList.ItemCount());
}

void CMidiSelectionDialog::OnFullTimeClicked()
{
    // Clearing the box gives the empty range 0 to 0, which in turn deselects the tracks.
    ShowRange(0, controls->checkBoxFullTime->isChecked() ? midi.GetEndTime() : 0);
}

void CMidiSelectionDialog::OnTracksAllClicked()
{
    trackList.SelectItems(-1, controls->checkBoxTracksAll->isChecked());
    OnTracksSelChange();
}

void CMidiSelectionDialog::OnTracksSelChange()
{
    tracksWithoutTime.clear();
    // Here the tracks are given and the times follow. Without a track, 480 to 960 shrinks to 480
    // to 480; with a track and an empty range, the whole length is taken.
    if (trackList.SelectedCount() == 0)
        ShowRange(from->GetValue(), from->GetValue());
    else if (from->GetValue() >= to->GetValue())
        ShowRange(0, midi.GetEndTime());
    else
        SyncFullAndTracks();
}

// Voices

void CMidiSelectionDialog::OnVoicesAllClicked()
{
    const bool takesAll = controls->checkBoxVoicesAll->isChecked();
    voiceList.SelectItems(-1, false);
    // The list starts with its first row selected, since an empty one would tick the box again
    // through OnVoicesSelChange.
    voiceList.SelectItems(0, !takesAll);
    controls->listWidgetVoices->setVisible(!takesAll);
}

void CMidiSelectionDialog::OnVoicesSelChange()
{
    if (voiceList.SelectedCount() > 0)
        return;
    controls->checkBoxVoicesAll->setChecked(true);
    OnVoicesAllClicked();
}

uint32_t CMidiSelectionDialog::GetVoiceMask() const
{
    uint32_t mask = 0;
    // Rows 0 and 2 give 1 + 4 = 5. No rows, as when the box for all voices is ticked, give the
    // mask of all channels.
    for (const int row : voiceList.GetSelectedIndices())
        mask |= 1u << row;
    return mask != 0 ? mask : CMidi::AllChannels;
}

// Selecting

void CMidiSelectionDialog::OnSelectAll()
{
    trackList.SelectItems(-1, true);
    voiceList.SelectItems(-1, false);
    // ShowRange comes after the tracks are selected and ticks the box for the full time, which
    // OnOK reads next.
    ShowRange(0, midi.GetEndTime());
    OnOK();
}

void CMidiSelectionDialog::OnOK()
{
    if (!ExchangeDialogData(true))
        return;
    // The old selection goes only after the exchange has succeeded, so a rejected entry leaves it
    // as it was.
    midi.DeselectAll(true);
    const std::vector<CMidiTrack*> tracks = midi.CollectTracks();
    for (const int row : trackList.GetSelectedIndices()) {
        // The full time is passed as open bounds rather than as 0 and the end time.
        if (controls->checkBoxFullTime->isChecked())
            tracks[row]->SelectRange(CMidi::OpenBound, CMidi::OpenBound, GetVoiceMask());
        else if (from->GetValue() < tracks[row]->GetPart().GetEndTime()) // A later start would select all of it.
            tracks[row]->SelectRange(from->GetValue(), to->GetValue(), GetVoiceMask());
    }
    midi.GetDocument().UpdateMidiViews({MidiHint::SelectionChanged});
    EndWithResult(answer::Ok);
}

} // namespace vx
