// Drawing values into the lane with the mouse.

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/Operations/MidiAtomOperation.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "UI/MidiViews/MidiControllersView.h"

#include <utility>

namespace vx {

// A press inside the plot begins a stroke and opens one undo operation, which stays open through
// all pointer moves until EndDrag closes it. Presses on a boundary or outside the plot are left to
// the base class.
void CMidiControllersView::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    UpdateHover(point);
    if (!IsFreeToEdit() || GetHover().IsOnBoundary() || !GetPlotArea().Contains(point))
        return CMidiViewBase::OnLeftButtonDown(flags, point);
    if (GetTrack() == nullptr || !(ShowsTempo() ? GetTrack()->IsEditable() : TakesNewEvents()))
        return;
    GetTransaction().BeginOperation(ShowsVelocity() ? undo::ChangeNoteVelocity
                                    : ShowsTempo()  ? undo::EditTempo
                                                    : undo::ChangeControllerValue);
    const CPoint pressed = DeviceToTime(point);
    stroke = {pressed, pressed.y};
    // Velocities wait for the first move, because SetVelocities needs two points to draw a line
    // between; a tempo or controller value is written at the press already.
    if (!ShowsVelocity()) {
        WriteValue(pressed);
        ShowStroke();
    }
}

/// A controller follows the pointer up and down. A tempo keeps the height of the press, and spreads to either side.
void CMidiControllersView::TrackPointer(CPoint point)
{
    if (!stroke)
        return CMidiViewBase::TrackPointer(point);
    const CPoint now = DeviceToTime(point);
    const CPoint before = std::exchange(stroke->last, now);
    // The stored point has taken over the new height by now, so the next piece starts from there.
    // Going on with equal times would make SetVelocities divide by zero.
    if (now.x == before.x)
        return;
    const auto [left, right] = now.x < before.x ? std::pair(now, before) : std::pair(before, now);
    if (ShowsVelocity()) {
        SetVelocities(left, right);
    }
    else {
        // The left end keeps its value. A controller moved from 100 to 140 loses its changes at
        // 101 to 140 and gets a new one at 140. A tempo moved to the right is only cleared, so
        // that the pressed value holds on; moved left from 480 to 240, it is erased at 241 to 480
        // and written again at 240.
        EraseValues(left.x + 1, right.x);
        if (!ShowsTempo())
            WriteValue(right);
        else if (now.x < before.x)
            WriteValue({std::max(now.x, 0), stroke->pressHeight});
    }
    ShowStroke();
}

void CMidiControllersView::OnLeftButtonUp(uint32_t flags, CPoint point)
{
    if (stroke)
        EndDrag();
    else
        CMidiViewBase::OnLeftButtonUp(flags, point);
}

// May be called without a stroke, as the selector and the snap command do: the exchange empties
// the stroke and lets only a real one close its operation.
void CMidiControllersView::EndDrag()
{
    CMidiViewBase::EndDrag();
    if (!std::exchange(stroke, std::nullopt))
        return;
    GetTransaction().EndOperation();
    ShowMidiEdit(*GetMidi());
}

// Shows the state reached so far while the undo operation remains open.
void CMidiControllersView::ShowStroke()
{
    GetMidi()->FlushChanges();
    ShowMidiEdit(*GetMidi());
}

/// A quick stroke may pass several bars from one point to the next.
void CMidiControllersView::SetVelocities(CPoint left, CPoint right)
{
    // Both ends are clamped before the line is drawn, so every height between them is valid too.
    // The wide type holds the product with a distance in ticks.
    const int64_t leftY = ClampMidiData(left.y), rightY = ClampMidiData(right.y);
    std::vector<CMidiNote*> notes;
    for (const CMidiMeasure* measure = GetTrack()->GetMeasureInSystem(left.x);
         measure != nullptr && measure->GetSystem().GetStartTime() <= right.x; measure = measure->GetNext()) {
        const std::vector<CMidiNote*> ofBar = measure->CollectNotes();
        notes.insert(notes.end(), ofBar.begin(), ofBar.end());
    }
    for (CMidiNote* note : notes) {
        const int32_t time = note->GetOriginalAbsoluteTime();
        if (time < left.x || time > right.x || note->IsDependent() || !IsEventShownInView(*this, *note))
            continue;
        // On a line from (100, 27) to (200, 67), a note at 150 gets height 27 + 40 * 50 / 100 =
        // 47, which is velocity 80.
        const auto y = int(leftY + (rightY - leftY) * (time - left.x) / (right.x - left.x));
        note->SetVelocityWithUndo(GetTransaction(), ValueAtHeight(y));
    }
}

void CMidiControllersView::WriteValue(CPoint point)
{
    const CMidiSystem* system = GetPart()->FindSystemAt(point.x);
    // The limits are tested first, so the system is only read for a time inside the part. A system
    // that is played more than once takes no new values.
    if (point.x < 0 || point.x >= GetPart()->GetEndTime() || system->GetRepeatCount() > 1)
        return;
    const int32_t offset = point.x - system->GetStartTime();
    // An event at the same time is changed instead of getting a second one beside it.
    CMidiTrackEvent* there = nullptr;
    for (CMidiTrackEvent* event : CollectLaneEvents(*system))
        if (event->GetTimeOffset(ValueMode::Original) == offset)
            there = event;

    CEditTransaction& transaction = GetTransaction();
    if (ShowsTempo()) {
        const int32_t microseconds = BpmToMicroseconds(ValueAtHeight(point.y));
        if (there != nullptr)
            static_cast<CMidiTempo*>(there)->SetTempoWithUndo(transaction, microseconds);
        else
            CMidiTempo::InsertWithUndo(transaction, system->GetFirstMeasure(), offset, microseconds);
        return;
    }
    // Controllers below FirstLowByte take a value of 14 bits, and the height gives the upper
    // seven: 64 becomes 64 << 7 = 8192. The others take the seven bits as they are.
    const int32_t value = ValueAtHeight(point.y) << (GetController() < controller::FirstLowByte ? 7 : 0);
    if (there != nullptr)
        static_cast<CMidiControlEvent*>(there)->SetControlWithUndo(transaction, GetController(), value);
    else
        InsertMidiControlEventWithUndo(transaction, *GetRowMeasure(*system, 0),
                                       &ChooseInstrument(transaction, *GetTrack(), GetVoice(), point.x), offset,
                                       GetController(), value);
}

void CMidiControllersView::EraseValues(int32_t first, int32_t last)
{
    std::vector<MidiIdPath> going; // the sign of a score may take several events with it
    for (const CMidiSystem* system = GetPart()->FindSystemAt(first);
         system != nullptr && system->GetStartTime() <= last; system = system->GetNext())
        for (const CMidiTrackEvent* event : CollectLaneEvents(*system))
            if (event->GetOriginalAbsoluteTime() >= first && event->GetOriginalAbsoluteTime() <= last)
                going.push_back(MidiIdPath::To(*event));
    // A pointer could be left dangling by an earlier deletion, so each event is looked up again by
    // its path, and one that has already gone is passed over.
    for (const MidiIdPath& path : going) {
        if (CMidiTrackEvent* event = path.FindEvent(*GetMidi()))
            event->DeleteWithUndo(GetTransaction());
        GetMidi()->FlushChanges();
    }
}

} // namespace vx
