/*
 * Turns notes into bars and lets the user drag them in time, key and velocity. A press on a bar
 * opens a step of the history and records the state at that moment; TrackPointer then sends each
 * movement to the velocity, or to the time and the key. Key and velocity are written at once, by
 * cancelling the open step and starting it again, while the time is shown as a frame and written
 * on release. EndDrag closes the step. As an edit may replace the note object, the drag holds a
 * path and looks the event up afresh.
 */
#include "UI/MidiViews/MidiNoteView.h"

#include "App/Vexmora4App.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "MIDI/Transcription/MidiWriteBack.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"

#include <utility>

namespace vx {

void MakeRoomForNote(CEditTransaction& transaction, CMidiTrack& track, int32_t start, int32_t length)
{
    CMidiPart& part = track.GetPart();
    // Added in 64 bits, since a late start and a long note could exceed 32.
    if (track.GetStaff() == nullptr || !part.CanReach(int64_t{start} + length))
        return;
    const CMidiSystem* system = part.SplitRepeatedSystems(transaction, start, length);
    // Covers the systems that begin before the end of the note, as a long one can reach over
    // several bars.
    for (; system != nullptr && system->GetStartTime() < start + length; system = system->GetNext())
        system->GetTrackMeasure(track)->ClearRepeatLastWithUndo(transaction);
    track.GetMidi().FlushChanges();
}

void ChangeEventTime(CEditTransaction& transaction, CMidiTrackEvent& event, int32_t start, int32_t length)
{
    const EditLevel level(transaction, undo::ChangeNoteStartTime);
    CMidiTrack& track = *event.GetTrack();
    if (AsNote(&event) == nullptr) {
        // The event may not outlive its change of time, so it is reached through the watch
        // afterwards. The length is not used for events that are not notes.
        const MidiEventWatch moved(event);
        event.SetAbsoluteTime(transaction, start);
        if (moved.GetEvent() != nullptr && track.GetStaff() == nullptr)
            moved.GetEvent()->RefreshInstrument(transaction);
        return;
    }

    // Taken before room is made: that may rebuild the bar, after which the event must not be used
    // and the note is found by its path.
    const MidiIdPath path = MidiIdPath::To(event);
    MakeRoomForNote(transaction, track, start, length);
    CMidiNote* note = AsNote(path.FindEvent(track.GetMidi()));
    if (note == nullptr)
        return;
    std::vector<CMidiMeasure*> touched;
    CollectTieChainMeasures(*note, touched);
    note->SetTimeAndTiedDurationWithUndo(transaction, start, length);
    if (track.GetStaff() == nullptr)
        return note->RefreshInstrument(transaction);
    // Collected a second time, because the chain may now lie in other bars. Those it has left and
    // those it has entered both need their notation made anew.
    CollectTieChainMeasures(*note, touched);
    ConvertMidiMeasuresToScore(touched, transaction);
}

void CMidiNoteView::AddNoteRects(CMidiMeasureRect& rect, const CMidiMeasure& measure,
                                 const std::function<NoteHeights(const CMidiNote&)>& place)
{
    const CMidiInstrument* coloured = nullptr; // its colour takes several settings to find
    ColorRef colour = 0;
    for (const auto& event : measure.GetEvents()) {
        CMidiNote* note = AsNote(event.get());
        // A negative position means that the note has no place in this rectangle. Its length then
        // stays 0, and it is skipped below.
        const int32_t left = note != nullptr ? rect.FindPositionOf(*note) : -1;
        const int32_t length = left >= 0 ? note->GetDuration(GetValueMode()) : 0;
        if (length < 1)
            continue;
        const NoteHeights heights = place(*note);
        CMidiRect& bar = rect.AddRect<CMidiRect>({left, heights.top, left + length, heights.bottom}, *note);
        if (const CMidiInstrument* instrument = note->GetInstrument()) {
            // The colour is looked up when the instrument differs from that of the note before, so
            // a run of notes with one instrument asks once.
            if (std::exchange(coloured, instrument) != instrument)
                colour = instrument->GetColour();
            bar.fillColour = colour;
        }
        // Goes back along the tie to the nearest note that has a rectangle, as pieces between may
        // have none.
        for (const CMidiNote* tied = note->GetPrevTiedNote(); tied != nullptr; tied = tied->GetPrevTiedNote()) {
            if (CMidiRect* piece = FindRect(*tied)) {
                bar.SetPreviousPiece(*piece);
                break;
            }
        }
    }
}

bool CMidiNoteView::OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint)
{
    constexpr int LinesForSidewaysNotch = 20;
    const bool isSideways = (flags & held::HorizontalWheel) != 0;
    return CMidiViewBase::OnMouseWheel(flags, isSideways ? delta * LinesForSidewaysNotch : delta, screenPoint);
}

int32_t CMidiNoteView::GetPasteTime() const { return std::max(GetMidi()->GetCursorTime(), 0); }

bool CMidiNoteView::MayPaste() const { return IsReady() && IsNotatedMode() && !TheApp().GetMidiClipboard().IsEmpty(); }

// Dragging an event

void CMidiNoteView::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    UpdateHover(point);
    const Hover& found = GetHover();
    if (!IsFreeToEdit() || found.rect == nullptr || found.zone == HitZone::None)
        return CMidiViewBase::OnLeftButtonDown(flags, point);
    CMidiTrackEvent& event = *found.rect->GetEvent();
    // A chain of tied notes is dragged as one, so the drag starts from its first note.
    BeginEventDrag(AsNote(&event) != nullptr ? AsNote(&event)->GetFirstTiedNote() : event, found.zone, point);
}

void CMidiNoteView::BeginEventDrag(CMidiTrackEvent& event, HitZone zone, CPoint point)
{
    const CMidiNote* note = AsNote(&event);
    EventDrag begun;
    begun.path = MidiIdPath::To(event);
    begun.zone = zone;
    // The name also tells the kind of drag: TrackPointer compares it to choose between velocity,
    // key and time.
    begun.name = note == nullptr || zone == HitZone::Start ? undo::ChangeNoteStartTime
                 : zone == HitZone::End                    ? undo::ChangeNoteDuration
                 : zone == HitZone::Body                   ? undo::MoveNote
                                                           : undo::ChangeNoteVelocity;
    begun.start = event.GetOriginalAbsoluteTime();
    begun.end = begun.start + (note != nullptr ? note->GetTiedDuration(ValueMode::Original) : 0);
    begun.key = note != nullptr ? note->GetPitch() : 0;
    // In content pixels, so that it still marks the same place after scrolling. A velocity drag
    // does not scroll, so its height can stay in window pixels.
    begun.pressPoint = point - GetContentOrigin();
    begun.velocityY = point.y;
    begun.time = zone == HitZone::End ? begun.end : begun.start;
    drag = begun;
    GetTransaction().BeginOperation(begun.name);
    BeginAutoScroll();
}

CMidiTrackEvent* CMidiNoteView::FindDraggedEvent() const { return drag->path.FindEvent(*GetMidi()); }

void CMidiNoteView::TrackPointer(CPoint point)
{
    if (!drag)
        return CMidiViewBase::TrackPointer(point);
    CMidiTrackEvent* event = FindDraggedEvent();
    const CMidiNote* note = AsNote(event);
    // The event can vanish during a drag, for instance by an edit from elsewhere.
    if (event == nullptr)
        return EndDrag();
    if (drag->name == undo::ChangeNoteVelocity)
        return DragVelocity(*note, point.y);

    const bool changesKey = drag->name == undo::MoveNote;
    const CSize offset = GetAutoScrollOffset(point);
    ScrollByOffset({offset.cx, changesKey ? offset.cy : 0}, true);
    // Calculated after the scrolling, which moves the content origin.
    const CPoint pixel = point - GetContentOrigin();
    // A pinned event keeps its time, but its key can still change.
    if (!event->IsPinned())
        DragTime(pixel);
    if (changesKey)
        DragKey(*note, pixel);
    ShowDraggedTime();
}

/// Beyond the ends of the range the height is not taken, so the velocity waits there until the pointer is back.
void CMidiNoteView::DragVelocity(const CMidiNote& note, int y)
{
    const int rise = int((drag->velocityY - y) / scales.y);
    const int32_t before = note.GetVelocity(ValueMode::Original);
    // Pulling either edge outwards makes the note louder. At a scale of 0.5, 5 pixels upwards are
    // a rise of 10: velocity 60 becomes 70 at the top edge and 50 at the bottom edge.
    const int32_t wanted = before + (drag->zone == HitZone::Top ? rise : -rise);
    // A movement too small for a whole unit leaves the height as it was, so that small steps add
    // up.
    if (rise != 0 && wanted == ClampMidiData(wanted))
        drag->velocityY = y;
    if (ClampMidiData(wanted) != before)
        ChangeSound({note.GetPitch(), ClampMidiData(wanted)});
}

void CMidiNoteView::DragKey(const CMidiNote& note, CPoint pixel)
{
    const int key = ClampMidiData(FindDraggedKey(note, drag->key, drag->pressPoint, pixel));
    if (key == note.GetPitch())
        return;
    // Played before the change, which may replace the note that is read here.
    PlayPreviewNote(key, note.GetDuration(ValueMode::Original) / 2, note.GetInstrument());
    ChangeSound({key, note.GetVelocity(ValueMode::Original)});
}

/// Each change starts from the note as it was at the press: the keys on the way leave no accidentals behind in a score,
/// and a drag that comes back leaves no step.
void CMidiNoteView::ChangeSound(NoteSound sound)
{
    CEditTransaction& transaction = GetTransaction();
    transaction.CancelOperation();
    transaction.BeginOperation(drag->name);
    // Back at the first key there is nothing to renew. Otherwise the watch starts after the
    // cancelling and before the new key, so it sees the score unchanged.
    if (sound.key == drag->key)
        signs = nullptr;
    else if (signs == nullptr)
        signs = WatchSigns(*GetPart());
    if (CMidiNote* note = AsNote(FindDraggedEvent()))
        note->SetPitchAndVelocityWithUndo(transaction, sound.key, sound.velocity);
    GetMidi()->FlushChanges();
    ShowMidiEdit(*GetMidi());
}

void CMidiNoteView::DragTime(CPoint pixel)
{
    const auto timeAt = [&](CPoint content) { return int64_t{DeviceToTime(content + GetContentOrigin()).x}; };
    const int32_t atPress = drag->zone == HitZone::End ? drag->end : drag->start;
    // The body keeps its distance from the pointer, while an edge jumps to it. Pressed at 1000 on
    // a note that starts at 960, a pointer at 1240 gives 1200 for the body and 1240 for the start.
    // An edge that has not moved sideways keeps its time.
    const bool keepsGrip = drag->zone == HitZone::Body || pixel.x == drag->pressPoint.x;
    const int64_t pointed = timeAt(pixel) + (keepsGrip ? atPress - timeAt(drag->pressPoint) : 0);
    // Clamped while still in 64 bits, so that the conversion cannot overflow.
    const int32_t time = SnapTime(*this, int32_t(std::clamp<int64_t>(pointed, 0, MostTicks)), atPress);
    const bool passesOtherEnd =
        (drag->zone == HitZone::Start && time >= drag->end) || (drag->zone == HitZone::End && time <= drag->start);
    // If the edge would meet or pass the other one, the last good time stays, so the length
    // remains above zero.
    if (!passesOtherEnd)
        drag->time = time;
}

void CMidiNoteView::ShowDraggedTime()
{
    const CMidiTrackEvent* event = FindDraggedEvent();
    const CMidiRect* rect = event != nullptr ? FindRect(*event) : nullptr;
    if (rect == nullptr)
        return EndDrag();
    CRect shown = GetDeviceBounds(*rect);
    // Just the frame moves here; the event keeps its time until the button is released.
    const int x = TimeToDevice({drag->time, 0}).x;
    if (drag->zone == HitZone::Start)
        shown.left = x;
    else if (drag->zone == HitZone::End)
        shown.right = x;
    else
        shown.Offset(x - TimeToDevice({drag->start, 0}).x, 0);
    SetDragFeedbackPixels(shown);
}

void CMidiNoteView::OnLeftButtonUp(uint32_t flags, CPoint point)
{
    if (!drag)
        return CMidiViewBase::OnLeftButtonUp(flags, point);
    // Of a note from 480 to 960, an end dragged to 1200 gives a length of 720, and a start dragged
    // to 600 gives 360. Moving the body keeps 480.
    const int32_t start = drag->zone == HitZone::End ? drag->start : drag->time;
    const int32_t length = drag->zone == HitZone::End     ? drag->time - start
                           : drag->zone == HitZone::Start ? drag->end - start
                                                          : drag->end - drag->start;
    GetMidi()->DeselectAll(true);
    if (CMidiTrackEvent* event = FindDraggedEvent()) {
        if (start != drag->start || length != drag->end - drag->start) {
            // A drag that has not changed the key has no watch yet, and it has to begin before the
            // note is moved.
            if (signs == nullptr && AsNote(event) != nullptr)
                signs = WatchSigns(*GetPart());
            ChangeEventTime(GetTransaction(), *event, start, length);
        }
        else {
            // Nothing has moved in time, so this is treated as a click: it selects the event and
            // sets the current time.
            event->Select();
            SetCurrentTime(start);
        }
    }
    EndDrag();
}

void CMidiNoteView::EndDrag()
{
    CMidiViewBase::EndDrag();
    // The drag is cleared before the views are refreshed, so they no longer find one going on. A
    // second call stops here and leaves the history alone.
    if (!std::exchange(drag, std::nullopt))
        return;
    // Runs before the step is closed, so that one undo takes back the note and the accidentals
    // around it.
    if (const std::unique_ptr<LayoutRenewal> ended = std::move(signs); ended != nullptr)
        ended->RunNearby(GetTransaction());
    GetTransaction().EndOperation();
    ShowMidiEdit(*GetMidi());
}

} // namespace vx
