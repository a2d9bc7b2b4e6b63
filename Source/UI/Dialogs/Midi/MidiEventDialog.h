#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Dialogs/Midi/MidiEventEditors.h"

#include <optional>

namespace vx {

/// Shows the values of one MIDI event, whatever its kind, and applies them at OK. Played values are only shown.
class CMidiEventDialog : public CDialog
{
    VX_CLASS(CMidiEventDialog, CDialog)

public:
    static constexpr int DeleteEvent = 2016; ///< The answer after "Delete". The caller deletes the event.

    CMidiEventDialog(CMidiTrackEvent& event, CWnd* parentWindow = nullptr);

    ValueMode mode = ValueMode::Original;
    bool offersDelete = false;

    void OnInitDialog() override;
    void OnOK() override;
    void OnDestroy() override;

private:
    MidiEventWatch shown;
    std::optional<MidiEventEditors> editors;
};

struct EventDialogOptions
{
    /// The caller has begun a step, in which it may have inserted the event. OK ends that; all else cancels it.
    bool hasOpenStep = false;
    ValueMode mode = ValueMode::Original;
};

// These tell the views of the event's document.
void EditMidiEventWithDialog(CMidiTrackEvent& event, CWnd* parentWindow, const EventDialogOptions& options);
void DeleteMidiEventWithUndo(CMidiTrackEvent& event);
/// Opens the dialog on the program change at that time. Where there is none, OK inserts one.
void EditProgramChangeAt(CMidiTrack& track, int32_t time, CWnd& parentWindow);

} // namespace vx
