/*
 * Offers the kinds of MIDI view and, for the chosen kind, the tracks it can open on. OnKindChanged
 * rebuilds the list and preselects a row, and OnOK translates the selected row into a track. This
 * depends on the member listed having the same order as the list widget.
 */
#include "UI/Dialogs/Midi/MidiNewView.h"

#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "forms/ui_CMidiNewView.h"

#include <algorithm>

namespace vx {

CMidiNewView::CMidiNewView(const CMidi& midi, CWnd* parentWindow) : CDialog(parentWindow), midi(midi)
{
    SetForm<Ui::CMidiNewView>(*this, [this](Ui::CMidiNewView& made) { form = &made; });
}

void CMidiNewView::OnInitDialog()
{
    CDialog::OnInitDialog();
    form->comboBox->setCurrentIndex(int(kind));
    // Called directly because setting the index emits nothing when it stays the same; connecting
    // afterwards avoids a second run.
    OnKindChanged();
    connect(form->comboBox, qOverload<int>(&QComboBox::currentIndexChanged), this, &CMidiNewView::OnKindChanged);
}

bool CMidiNewView::IsListed(const CMidiTrack& candidate) const
{
    if (kind == MidiViewKind::Overview)
        return candidate.IsSpecial();
    if (!candidate.IsSpecial())
        return true;
    // Special tracks are offered only from the first part, and for the piano roll only if they
    // count as music.
    return candidate.GetPart().GetIndex() == 0 && (kind != MidiViewKind::PianoRoll || IsMusicTrack(candidate));
}

void CMidiNewView::OnKindChanged()
{
    kind = MidiViewKind(std::max(form->comboBox->currentIndex(), 0));
    listed.clear();
    form->listWidget->clear();
    for (CMidiTrack* candidate : midi.CollectTracks()) {
        if (!IsListed(*candidate))
            continue;
        // Each track is added here and to the widget in the same pass, so a row is also an index
        // into this vector.
        listed.push_back(candidate);
        const CString name = kind == MidiViewKind::Overview ? candidate->GetPart().GetDisplayName(false)
                                                            : candidate->GetDisplayName(false);
        form->listWidget->addItem(name.ToQString());
    }
    // The first track with notes is preferred; a lowest note below 0 means it has none. If no
    // track has notes, a special track in front is skipped when others follow, which gives row 1.
    const auto withNotes = std::find_if(listed.begin(), listed.end(), [](const CMidiTrack* candidate) {
        return candidate->GetNoteRange().lowest >= 0;
    });
    const bool showsTrack = kind != MidiViewKind::Overview;
    const int firstMusic = listed.size() > 1 && listed.front()->IsSpecial() ? 1 : 0;
    form->listWidget->setCurrentRow(!showsTrack                 ? 0
                                    : withNotes != listed.end() ? int(withNotes - listed.begin())
                                                                : firstMusic);
    form->listWidget->setEnabled(kind != MidiViewKind::Karaoke);
}

void CMidiNewView::OnOK()
{
    // Without a selection the row is -1, and the first entry is taken.
    track = listed.empty() ? nullptr : listed[std::max(form->listWidget->currentRow(), 0)];
    CDialog::OnOK();
}

} // namespace vx
