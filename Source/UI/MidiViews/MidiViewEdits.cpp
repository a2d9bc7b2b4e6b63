// The edits that views of a track and views of a part share.

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Operations/SingleEventEdits.h"
#include "MIDI/Transcription/MidiQuantizer.h"
#include "MIDI/Transcription/MidiWriteBack.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/MidiViews/MidiView.h"

#include <algorithm>
#include <optional>
#include <set>
#include <vector>

namespace vx {

namespace {

/// Lets an edit bring bars into a score: they get the widths that their music needs, and fill the pages with the
/// others.
class RoomForNewBars
{
public:
    // Has to be built before the edit: the ids noted here are what Make later tells new bars by,
    // and the texts stay out of the pages until then.
    RoomForNewBars(CEditTransaction& transaction, CPart& part)
        : transaction(transaction), bars(part.GetSystemManager()), pages(transaction, part)
    {
        pages.TakeTextsOut();
        for (const auto& bar : bars.GetSystems())
            former.insert(bar->GetId());
    }

    // Call it once the music is in the bars, because their widths follow from it.
    void Make()
    {
        std::vector<CSystem*> added;
        for (const auto& bar : bars.GetSystems()) {
            if (former.count(bar->GetId()) == 0)
                added.push_back(bar.get());
        }
        // With 10 bars before and the same 10 after, nothing has to be spaced: the surroundings
        // are renewed and the texts go back.
        if (added.empty()) {
            pages.GetRenewal().RunNearby(transaction);
            return pages.PutTextsBack();
        }
        // Every new bar gets its width before the pages are filled with them.
        for (CSystem* bar : added)
            SpaceNaturally(transaction, *bar);
        pages.Run(added);
    }

private:
    CEditTransaction& transaction;
    const CSystemManager& bars;
    PageRefill pages;
    std::set<int32_t> former; ///< ids
};

// These overloads let the templates below reach the part from either kind of scope.
CMidiPart& PartOf(CMidiPart& part) { return part; }
CMidiPart& PartOf(CMidiTrack& track) { return track.GetPart(); }

// In these functions the scope is a track or a part.

/// The change returns false when it has failed; then nothing of it stays.
template <class Scope, class Change>
bool RunClipboardEdit(Scope* scope, TextId name, Change change)
{
    // A null scope means that there is nothing to edit. The callers for tracks also pass null for
    // a track that is not editable.
    if (scope == nullptr)
        return false;
    CMidi& midi = scope->GetMidi();
    CEditTransaction& transaction = midi.GetEditTransaction();
    MidiClipboard& clipboard = TheApp().GetMidiClipboard();
    {
        const EditLevel level(transaction, name);
        scope->SaveSelectionAll(true);
        std::optional<RoomForNewBars> room;
        std::unique_ptr<LayoutRenewal> signs;
        // Only a paste can bring bars, so only a paste into a part with a score makes room. Other
        // edits watch the signs, and signs stays null when there is no score part. Either object
        // must exist before the change, since it compares with the state from then.
        if (CPart* part = PartOf(*scope).GetScorePart(); part != nullptr && name == undo::Paste)
            room.emplace(transaction, *part);
        else
            signs = WatchSigns(PartOf(*scope));
        // A failed change leaves through here: the operation is cancelled, Make is never called,
        // and the views hear nothing.
        if (!change(clipboard, *scope)) {
            transaction.CancelOperation();
            return false;
        }
        // With a score, the measures that the clipboard touched are written back to it. Without
        // one, only the instruments are assigned anew.
        if (midi.GetScore() != nullptr)
            ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), transaction);
        else
            scope->ReassignInstruments(transaction);
        // This comes after the conversion, which puts the notes into the score that the new bars
        // are spaced by.
        if (room)
            room->Make();
        else if (signs != nullptr)
            signs->RunNearby(transaction);
    }
    ShowMidiEdit(midi);
    return true;
}

template <class Scope>
bool RemoveSelected(Scope* scope, void (MidiClipboard::*remove)(Scope&))
{
    // Cut and Erase share this path and its undo name; only the clipboard method differs.
    return RunClipboardEdit(scope, undo::Cut, [=](MidiClipboard& clipboard, Scope& from) {
        // An empty selection counts as a failed change, so the level that is already open gets
        // cancelled.
        if (!from.HasSelection())
            return false;
        (clipboard.*remove)(from);
        return true;
    });
}

template <class Scope>
bool SnapSelected(Scope* scope)
{
    // Here the selection is tested before a level is opened, so there is nothing to cancel.
    if (scope == nullptr || !scope->HasSelection())
        return false;
    CMidi& midi = scope->GetMidi();
    const int32_t grid = midi.GetSnapTicks();
    {
        const EditLevel level(midi.GetEditTransaction(), undo::SnapNotes);
        const std::unique_ptr<LayoutRenewal> signs = WatchSigns(PartOf(*scope));
        MidiQuantizer quantizer;
        quantizer.mode = MidiQuantizer::Lengthen;
        quantizer.selectedOnly = true;
        // A third of the grid in whole ticks, but at least 1: a grid of 120 gives 40, and a grid
        // of 2 would give 0 and gets 1.
        quantizer.tolerance = std::max(1, grid / 3);
        quantizer.transaction = &midi.GetEditTransaction();
        quantizer.QuantizeDurations(*scope, grid, grid);
        // The score has to take over the new durations before the signs near them are renewed.
        BringUpToDate(midi.GetEditTransaction(), *scope);
        if (signs != nullptr)
            signs->RunNearby(midi.GetEditTransaction());
    }
    ShowMidiEdit(midi);
    return true;
}

// Turns a track that is not editable into null, which RunClipboardEdit and SnapSelected answer
// with false.
CMidiTrack* IfEditable(CMidiTrack* track) { return track != nullptr && track->IsEditable() ? track : nullptr; }

} // namespace

// Call it after the edit level has closed. The score is laid out first, so the views that are then
// notified find the new layout.
void ShowMidiEdit(CMidi& midi)
{
    if (CScore* score = midi.GetScore())
        score->RelayoutParts();
    static_cast<CVexmora4Doc&>(midi.GetDocument()).NotifyAllViews(nullptr, MidiHint::ModelChanged);
}

// Call it inside the edit level, after the events have changed. The score part decides whether
// notes are converted or instruments are assigned anew.
void BringUpToDate(CEditTransaction& transaction, CMidiTrack& track)
{
    if (track.GetPart().GetScorePart() != nullptr)
        ConvertTrackMeasuresToScore(track, transaction);
    else
        track.ReassignInstruments(transaction);
}

void BringUpToDate(CEditTransaction& transaction, CMidiPart& part)
{
    if (part.GetScorePart() != nullptr)
        ConvertPartMeasuresToScore(part, transaction);
    else
        part.ReassignInstruments(transaction);
}

// Take it before the change and run it afterwards. It is null for a part without a score, so
// callers test it first.
std::unique_ptr<LayoutRenewal> WatchSigns(const CMidiPart& part)
{
    return part.GetScorePart() != nullptr ? std::make_unique<LayoutRenewal>(*part.GetScorePart()) : nullptr;
}

// A part

bool CMidiPerPartView::CopyPart()
{
    if (GetPart() == nullptr)
        return false;
    GetPart()->SaveSelectionAll(true);
    return TheApp().GetMidiClipboard().CopyPart(*GetPart());
}

bool CMidiPerPartView::Cut() { return RemoveSelected(GetPart(), &MidiClipboard::CutPart); }

bool CMidiPerPartView::Erase() { return RemoveSelected(GetPart(), &MidiClipboard::DeletePart); }

bool CMidiPerPartView::Paste(int32_t time)
{
    MidiClipboard::PasteOptions options;
    options.time = time;
    // A part keeps the clipboard's own first track as the target, where a track view puts in its
    // own index.
    options.trackIndex = TheApp().GetMidiClipboard().GetFirstTrack();
    return PasteWithOptions(options);
}

bool CMidiPerPartView::PasteWithOptions(const MidiClipboard::PasteOptions& options)
{
    return RunClipboardEdit(GetPart(), undo::Paste,
                            [&](MidiClipboard& clipboard, CMidiPart& part) { return clipboard.Paste(part, options); });
}

bool CMidiPerPartView::SnapSelection() { return SnapSelected(GetPart()); }

// A track

bool CMidiPerTrackView::CopyTrack()
{
    // Copying does not go through IfEditable, so a track that is not editable can still be copied.
    if (GetTrack() == nullptr)
        return false;
    GetTrack()->SaveSelectionAll(true);
    return TheApp().GetMidiClipboard().CopyTrack(*GetTrack());
}

bool CMidiPerTrackView::Cut() { return RemoveSelected(IfEditable(GetTrack()), &MidiClipboard::CutTrack); }

bool CMidiPerTrackView::Erase() { return RemoveSelected(IfEditable(GetTrack()), &MidiClipboard::DeleteTrack); }

bool CMidiPerTrackView::Paste(int32_t time)
{
    MidiClipboard::PasteOptions options;
    options.time = time;
    return PasteWithOptions(options);
}

// The options come by value because two of them are overwritten here, whatever the caller has set.
bool CMidiPerTrackView::PasteWithOptions(MidiClipboard::PasteOptions options)
{
    return RunClipboardEdit(IfEditable(GetTrack()), undo::Paste, [&](MidiClipboard& clipboard, CMidiTrack& track) {
        options.trackIndex = track.GetIndex();
        options.allToOneTrack = true;
        // The clipboard pastes into the whole part; the index and the flag above keep the events
        // in this track.
        return clipboard.Paste(track.GetPart(), options);
    });
}

bool CMidiPerTrackView::SnapSelection() { return SnapSelected(IfEditable(GetTrack())); }

// New events

CMidiInstrument& ChooseInstrument(CEditTransaction& transaction, CMidiTrack& track, int voice, int32_t time)
{
    // Without a staff, the instrument at that time goes before the one of the track, and the list
    // is asked only if both are null. With a staff, the voice decides and the time plays no role.
    if (track.GetStaff() == nullptr)
        for (CMidiInstrument* instrument : {track.GetInstrumentAt(time), track.GetInstrument()})
            if (instrument != nullptr)
                return *instrument;
    CMidiInstrumentList& list = track.GetMidi().GetInstrumentList();
    return track.GetStaff() == nullptr ? list.GetInstrumentForNewTrack(transaction, track)
                                       : list.GetTrackInstrument(transaction, track, voice, 0, false);
}

CMidiProgramChange* FindOrCreateProgramChange(CEditTransaction& transaction, CMidiTrack& track, int voice, int32_t time)
{
    // An event that is already there is returned even if the track is not editable. A new one
    // needs an editable track and a time before the end of the part; at exactly the end the result
    // is null.
    CMidiTrackEvent* change = track.FindEventAt(time, status::ProgramChange);
    if (change == nullptr && time < track.GetPart().GetEndTime() && track.IsEditable()) {
        // Without a staff there is no voice to take an instrument from, and the new event gets
        // null.
        CMidiInstrument* ofVoice = track.GetStaff() != nullptr ? &track.GetStaff()->GetVoiceInstrument(voice) : nullptr;
        change = InsertNewEventWithUndo(transaction, track, {status::ProgramChange, 0, time, ofVoice});
    }
    return static_cast<CMidiProgramChange*>(change);
}

} // namespace vx
