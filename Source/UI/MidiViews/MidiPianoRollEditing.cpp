/*
 * Lets the user edit the track of the piano roll by commands and by mouse. Two kinds of drag are
 * added to those of CMidiNoteView: soundingKey is set while the left button plays the keyboard,
 * and newNote while the right button draws a note. TrackPointer sends each move to the one that is
 * active, and EndDrag clears both before the base class ends its own. A drawn note exists only as
 * feedback until the button is released; AddNote then enters it through the transaction, which is
 * cancelled if a step fails.
 */
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/Operations/SingleEventEdits.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/EditTransaction.h"
#include "UI/Dialogs/Midi/MidiEventDialog.h"
#include "UI/MidiViews/MidiPianoRoll.h"
#include "UI/MidiViews/MidiViewCommands.h"

#include <cstdlib>
#include <utility>

namespace vx {

namespace {

constexpr int32_t VelocityOfNewNotes = 85;
constexpr int EdgeReachOutside = 3; // pixels above or below a note
constexpr int32_t HeldKeyTicks = 2; // it sounds until it is let go, whatever its length

} // namespace

// Commands

void CMidiPianoRoll::RegisterCommands()
{
    using Roll = CMidiPianoRoll;
    // HasSelection is false without a track, so it must stand before the call on GetTrack.
    const auto mayEdit = [](Roll& roll) {
        return roll.IsNotatedMode() && roll.HasSelection() && roll.GetTrack()->IsEditable();
    };
    const auto mayPaste = [](Roll& roll) {
        return roll.MayPaste() && roll.GetTrack() != nullptr && roll.GetTrack()->IsEditable();
    };
    RegisterTrackCommands<Roll>();
    RegisterCommandTable<Roll>(
        CommandTarget::View,
        {
            MidiEditCommand<Roll>(commands::Copy, &Roll::CopyTrack, &Roll::HasSelection),
            MidiEditCommand<Roll>(commands::Cut, &CMidiPerTrackView::Cut, mayEdit),
            MidiEditCommand<Roll>(commands::Delete, &CMidiPerTrackView::Erase, mayEdit),
            MidiEditCommand<Roll>(
                commands::Paste, [](Roll& roll) { roll.CMidiPerTrackView::Paste(roll.GetPasteTime()); }, mayPaste),
            MidiEditCommand<Roll>(
                commands::PasteSpecial, [](Roll& roll) { roll.CMidiPerTrackView::PasteSpecial(roll.GetPasteTime()); },
                mayPaste),
            MidiEditCommand<Roll>(commands::VelocityAndDuration, &CMidiPerTrackView::ScaleVelocityDuration, mayEdit),
            MidiEditCommand<Roll>(
                commands::ProgramChange, &Roll::OnProgramChange,
                [](Roll& roll) { return roll.IsReady() && roll.IsNotatedMode() && roll.TakesNewEvents(); }),
            MidiEditCommand<Roll>(commands::SelectAll, &Roll::OnSelectAll, &Roll::IsReady),
            MidiEditCommand<Roll>(commands::DeleteTrack, &Roll::OnDeleteTrack,
                                  [](Roll& roll) {
                                      return roll.IsReady() && roll.GetTrack() != nullptr &&
                                             roll.GetPart()->CanDeleteTrack(*roll.GetTrack());
                                  }),
        });
}

void CMidiPianoRoll::OnProgramChange() { EditProgramChangeAt(*GetTrack(), GetPasteTime(), *this); }

void CMidiPianoRoll::OnSnap(int command)
{
    // A drag that is under way ends before the snap setting changes beneath it.
    EndDrag();
    CMidiNoteView::OnSnap(command);
    if (IsReady() && IsNotatedMode())
        CMidiPerTrackView::SnapSelection();
}

void CMidiPianoRoll::OnSelectAll()
{
    // The selection may include events of other tracks, so everything is deselected before this
    // track is selected.
    GetMidi()->DeselectAll(true);
    if (GetTrack() != nullptr)
        GetTrack()->SelectAll(true);
    ShowSelectionChange();
}

void CMidiPianoRoll::OnDeleteTrack()
{
    GetTrack()->DeleteWithUndo(GetTransaction());
    ShowMidiEdit(*GetMidi());
    CloseFrameLater();
}

// What the mouse is on

CMidiViewBase::Hover CMidiPianoRoll::FindHover(CPoint point)
{
    Hover found = CMidiNoteView::FindHover(point);
    // The three areas exclude each other: the white strip beside the black keys, the ruler, and
    // the plot. In the plot an event directly under the pointer takes precedence over an edge
    // nearby.
    if (point.x > GetBlackKeyWidth() && point.x < GetHeaderWidth() && point.y > GetRulerHeight())
        FindKeyBoundary(point, found);
    else if (point.x > GetHeaderWidth() && point.y < GetRulerHeight() && IsNotatedMode())
        FindProgramChange(point, found);
    else if (found.rect == nullptr && GetPlotArea().Contains(point))
        FindEdgeFromOutside(point, found);
    return found;
}

/// A soft note is so low that its inside is needed to move it. What lies just above and below it, where no other note
/// is, belongs to its edges.
void CMidiPianoRoll::FindEdgeFromOutside(CPoint point, Hover& found)
{
    // The nearest note wins, and at equal distance the one below the pointer. With the pointer 2
    // pixels above a note, the probe 2 pixels down finds it and reports its top edge.
    for (int distance = 1; distance <= EdgeReachOutside; ++distance)
        for (const HitZone edge : {HitZone::Top, HitZone::Bottom}) {
            const CSize towardsNote(0, edge == HitZone::Top ? distance : -distance);
            // The call names the base class because the FindHover of this class would come back
            // here.
            const Hover beside = CMidiNoteView::FindHover(point + towardsNote);
            if (beside.zone == HitZone::None)
                continue;
            found.rect = beside.rect;
            found.zone = edge;
            // OnRightButtonDown reads this flag so that a new note can still begin so close to
            // another.
            found.isOutside = true;
            return;
        }
}

/// Beside the black keys the lines that the user sees are those between the white ones.
void CMidiPianoRoll::FindKeyBoundary(CPoint point, Hover& found)
{
    // Boundary n lies above row n, whose key is MostMidiData - n. If the key on either side of it
    // is black, no line is drawn there beside the black keys, so it cannot be grasped.
    if (found.rowBoundary > 0) {
        const int keyBelow = MostMidiData - found.rowBoundary;
        if (IsBlackKey(keyBelow) || IsBlackKey(keyBelow + 1))
            found.rowBoundary = NoBoundary;
    }
    else if (const int key = KeyAtY(point.y); IsBlackKey(key) && found.rowBoundary == NoBoundary) {
        // The visible line runs through the middle of the black row. Within one pixel of it, the
        // pointer counts as being on the boundary below that black key.
        if (std::abs(point.y - TimeToDevice({0, TopOfKey(key) + RowUnits / 2}).y) < 2)
            found.rowBoundary = KeyCount - key;
    }
}

void CMidiPianoRoll::FindProgramChange(CPoint point, Hover& found)
{
    const CPoint pixel = point - GetMarkOrigin();
    CRect reach(pixel, pixel);
    reach.Grow(GetRulerHeight(), 0);
    // Marks are visited in the order in which they are drawn, and a later hit replaces an earlier
    // one, so the mark on top wins. One that may not be edited is still reported, but without a
    // zone to drag.
    VisitColumns(programChanges, reach, [&](const CMidiMeasureRect& measure) {
        for (const auto& mark : measure.GetRects())
            if (static_cast<const CMidiPChRect&>(*mark).HitTest(pixel, GetMarkScales()))
                found = {mark.get(), MayEdit(*mark) ? HitZone::Body : HitZone::None};
    });
}

// The left button

void CMidiPianoRoll::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    if (!PressKeyboard(point))
        CMidiNoteView::OnLeftButtonDown(flags, point);
}

void CMidiPianoRoll::OnLeftButtonDoubleClick(uint32_t flags, CPoint point)
{
    // The second press of a quick pair arrives as a double click, and it has to sound a key like
    // the first.
    if (!PressKeyboard(point))
        CMidiNoteView::OnLeftButtonDoubleClick(flags, point);
}

void CMidiPianoRoll::OnLeftButtonUp(uint32_t flags, CPoint point)
{
    if (soundingKey)
        EndDrag();
    else
        CMidiNoteView::OnLeftButtonUp(flags, point);
}

int CMidiPianoRoll::FindDraggedKey(const CMidiNote&, int keyAtPress, CPoint from, CPoint to)
{
    // A purely horizontal drag keeps the pitch. Otherwise the key under the pointer counts; KeyAtY
    // expects window coordinates, so the content origin is added back.
    return to.y == from.y ? keyAtPress : KeyAtY(to.y + GetContentOrigin().y);
}

void CMidiPianoRoll::TrackPointer(CPoint point)
{
    if (soundingKey)
        PlayKeyAt(point);
    else if (newNote)
        DragNewNote(point);
    else
        CMidiNoteView::TrackPointer(point);
}

void CMidiPianoRoll::EndDrag()
{
    // The test is whether a value is present, not what it is: both -1 and key 0 count as a press
    // that has to end.
    if (std::exchange(soundingKey, std::nullopt))
        StopPreviewNote();
    newNote.reset();
    CMidiNoteView::EndDrag();
}

// The keyboard

bool CMidiPianoRoll::PressKeyboard(CPoint point)
{
    // The hover must belong to this very point, since a press on a key boundary is left to the
    // base class.
    UpdateHover(point);
    if (!IsReady() || IsTracking() || IsZooming() || GetTrack() == nullptr || GetHover().IsOnBoundary() ||
        point.x >= GetHeaderWidth() || point.y < GetRulerHeight())
        return false;
    // No key equals -1, so PlayKeyAt sounds the first one it finds. The press is used up even if
    // it finds none.
    soundingKey = -1;
    PlayKeyAt(point);
    return true;
}

void CMidiPianoRoll::PlayKeyAt(CPoint point)
{
    int key = KeyAtY(point.y);
    // Outside the keyboard nothing new sounds, and a key that is already sounding goes on.
    if (key != ClampMidiData(key) || point.x > GetHeaderWidth())
        return;
    // Right of the black keys the row is shared by the two white neighbours. On key 61 the lower
    // half plays 60 and the upper half 62.
    if (IsBlackKey(key) && point.x > GetBlackKeyWidth())
        key += DeviceToTime(point).y > TopOfKey(key) + RowUnits / 2 ? -1 : 1;
    // Moving within one key does not strike it again.
    if (std::exchange(*soundingKey, key) != key)
        PlayPreviewNote(key, HeldKeyTicks, GetTrack()->GetInstrument(), true);
}

// The right button adds a note

void CMidiPianoRoll::OnRightButtonDown(uint32_t flags, CPoint point)
{
    UpdateHover(point);
    const bool isOnEvent = GetHover().rect != nullptr && !GetHover().isOutside;
    if (!IsFreeToEdit() || !TakesNewEvents() || isOnEvent || !GetPlotArea().Contains(point))
        return CMidiNoteView::OnRightButtonDown(flags, point);
    const int32_t time = SnapTime(*this, DeviceToTime(point).x);
    // Both times start equal, so a click without a drag has no length and adds nothing.
    newNote = {time, time, ClampMidiData(KeyAtY(point.y))};
    BeginAutoScroll();
}

void CMidiPianoRoll::DragNewNote(CPoint point)
{
    // Scrolling comes first, so that the key and time below are read from the content as it now
    // lies under the pointer.
    ScrollByOffset(GetAutoScrollOffset(point), true);
    newNote->key = ClampMidiData(KeyAtY(point.y));
    newNote->time = SnapTime(*this, std::max(DeviceToTime(point).x, 0), newNote->pressTime);
    CRect shown(newNote->pressTime, TopOfKey(newNote->key), newNote->time, TopOfKey(newNote->key) + RowUnits);
    // The pointer may be to the left of where it was pressed, which leaves the edges in reverse
    // order.
    shown.Normalize();
    SetDragFeedbackPixels(LogicalRectToDevice(shown));
}

void CMidiPianoRoll::OnRightButtonUp(uint32_t flags, CPoint point)
{
    if (!newNote)
        return CMidiNoteView::OnRightButtonUp(flags, point);
    // EndDrag resets newNote, so its values are copied first.
    const NewNote drawn = *newNote;
    EndDrag();
    if (drawn.time == drawn.pressTime)
        return;
    GetMidi()->DeselectAll(true);
    // A note may be drawn in either direction: pressed at 960 and released at 480, it starts at
    // 480 and is 480 long.
    AddNote(std::min(drawn.time, drawn.pressTime), std::abs(drawn.time - drawn.pressTime), drawn.key);
    ShowMidiEdit(*GetMidi());
}

void CMidiPianoRoll::AddNote(int32_t start, int32_t length, int key)
{
    CEditTransaction& transaction = GetTransaction();
    CMidiTrack& shown = *GetTrack();
    const EditLevel level(transaction, undo::AddNoteInMidiView);
    // The watch is set up before anything changes, and it runs at the end, once the note has been
    // written back.
    const std::unique_ptr<LayoutRenewal> signs = WatchSigns(shown.GetPart());
    MakeRoomForNote(transaction, shown, start, length);
    CMidiMeasure* measure = shown.FindMeasureAt(transaction, start);
    CMidiNote* note = nullptr;
    if (measure != nullptr)
        note = InsertMidiNoteWithUndo(transaction, *measure, &ChooseInstrument(transaction, shown, GetVoice(), start),
                                      start - measure->GetSystem().GetStartTime(), length, key, VelocityOfNewNotes);
    // Room has already been made in the track by now, so a failure must cancel the operation and
    // not merely return.
    if (note == nullptr)
        return transaction.CancelOperation();
    // A track without a staff has no notation to write the note back to, so selecting it is all
    // that remains.
    if (shown.GetStaff() == nullptr)
        return note->Select();

    // The note may be a chain of tied pieces, and each needs the voice before WriteNoteBack reads
    // them.
    for (CMidiNote* piece = note; piece != nullptr; piece = piece->GetNextTiedNote())
        piece->SetFallbackChunkValue(GetVoice());
    if (WriteNoteBack(transaction, *note) == nullptr)
        return transaction.CancelOperation();
    signs->RunNearby(transaction);
}

} // namespace vx
