/*
 * Adds a current track to a view class that by itself knows a part. SetPart and SetTrack both end
 * in Show, which stores the track before the base class takes the part, so that layout and title
 * code run by the base already finds the new track through GetRowMeasure and UpdateTitle. The
 * commands for the next and the previous track go through SetTrack as well.
 */
#pragma once

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Resources/Commands.h"
#include "UI/MidiViews/MidiViewBase.h"

namespace vx {

/// Makes a view of one track out of a class that derives from CMidiViewBase.
template <class Base>
class MidiTrackPane : public Base, public CMidiPerTrackView
{
public:
    CMidiTrack* GetTrack() const override { return track; }

    // Goes back to the part's first music track even if the part stays the same, so a caller that
    // wants a certain track calls SetTrack afterwards.
    void SetPart(CMidiPart* newPart) override { Show(newPart, FindFirstMusicTrack(newPart)); }

    void SetTrack(CMidiTrack* newTrack) override
    {
        // A null track leaves the part as it is; another track brings its own part along.
        if (newTrack != track)
            Show(newTrack != nullptr ? &newTrack->GetPart() : this->GetPart(), newTrack);
    }

    CMidiMeasure* GetRowMeasure(const CMidiSystem& system, int) const override
    {
        return track != nullptr ? system.GetTrackMeasure(*track) : nullptr;
    }

    // A track that goes always has a neighbour: the first one of its part only goes with the part.
    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override
    {
        if (hint == MidiHint::TrackRemoving && static_cast<CMidiTrackRemoveHint*>(object)->track == track)
            SetTrack(FindNeighbour(*track));
        Base::OnDocumentUpdate(sender, hint, object);
    }

protected:
    template <class View>
    static void RegisterTrackCommands()
    {
        const auto step = [](CommandId command, CMidiTrack* (CMidi::*onward)(const CMidiTrack*) const) {
            // Both the state and the action of a command ask this, so it is enabled just when
            // there is a track to go to.
            const auto find = [=](View* view) {
                return view->IsReady() && view->track != nullptr ? (view->GetMidi()->*onward)(view->track) : nullptr;
            };
            return CommandDefinition<View>(
                int(command),
                [=](View* view) {
                    if (CMidiTrack* found = find(view))
                        view->SetTrack(found);
                },
                [=](View* view, CCmdUI* ui) { ui->SetEnabled(find(view) != nullptr); });
        };
        RegisterCommandTable<View>(CommandTarget::View, {step(commands::NextPage, &CMidi::GetNextTrack),
                                                         step(commands::PreviousPage, &CMidi::GetPreviousTrack)});
    }

    virtual void OnTrackChanged() {}

    void UpdateTitle() override
    {
        this->SetChildFrameTitleSuffix(track != nullptr ? track->GetDisplayName(false) : CString());
    }

    /// A score keeps only the events of its staves' tracks.
    bool TakesNewEvents() const
    {
        return track != nullptr && track->IsEditable() &&
               (track->GetStaff() != nullptr || track->GetMidi().GetScore() == nullptr);
    }

private:
    void Show(CMidiPart* newPart, CMidiTrack* newTrack)
    {
        // Ends the drag while the old track is still set; by the time the base class takes the
        // part, the new one is in place.
        this->EndDrag();
        track = newTrack;
        Base::SetPart(newPart);
        OnTrackChanged();
    }

    CMidiTrack* track = nullptr;
};

} // namespace vx
