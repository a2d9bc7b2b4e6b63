#pragma once

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Operations/MidiAtomOperation.h"
#include "Resources/ResourceTables.h"
#include "Score/Layout/LayoutRenewal.h"
#include "UI/MidiViews/MidiViewBase.h"

namespace vx {

/// A view that shows notes as bars, which the user drags: the piano roll and the overview.
///
/// A drag keeps one step of the history open. Key and velocity change while it goes on, the time only at its end.
class CMidiNoteView : public CMidiViewBase
{
    VX_CLASS(CMidiNoteView, CMidiViewBase)

public:
    static constexpr int RowUnits = 256;

    int GetRowHeight() const override { return RowUnits; }
    bool IsTracking() const override { return drag.has_value() || CMidiViewBase::IsTracking(); }
    void EndDrag() override;

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    bool OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint) override;

protected:
    static constexpr int LeastNoteUnits = 6; ///< The height of the thinnest bar.

    struct NoteHeights
    {
        int top;
        int bottom;
    };
    /// Adds a rectangle for each note of the pass, and joins those of tied notes.
    void AddNoteRects(CMidiMeasureRect& rect, const CMidiMeasure& measure,
                      const std::function<NoteHeights(const CMidiNote&)>& place);

    /// Returns the key for a note that has been dragged from the first point to the second, in content pixels.
    virtual int FindDraggedKey(const CMidiNote& note, int keyAtPress, CPoint from, CPoint to) = 0;
    bool IsDraggingEvent() const { return drag.has_value(); }
    void TrackPointer(CPoint point) override;

    int32_t GetPasteTime() const;
    bool MayPaste() const;

private:
    struct EventDrag
    {
        MidiIdPath path; ///< The note of a score is a new one after each change.
        HitZone zone;
        TextId name;
        int32_t start; ///< These three are as they were at the press.
        int32_t end;
        int key;
        CPoint pressPoint; ///< In content pixels.
        int velocityY;     ///< The height at which the velocity was last taken.
        int32_t time;      ///< Of the edge that is dragged.
    };

    void BeginEventDrag(CMidiTrackEvent& event, HitZone zone, CPoint point);
    CMidiTrackEvent* FindDraggedEvent() const;
    void DragVelocity(const CMidiNote& note, int y);
    void DragKey(const CMidiNote& note, CPoint pixel);
    void DragTime(CPoint pixel);
    void ChangeSound(NoteSound sound);
    void ShowDraggedTime();

    std::optional<EventDrag> drag;
    std::unique_ptr<LayoutRenewal> signs; ///< From the first change to the end of the drag.
};

/// Gives an event a new start, and a note a new length too. The notation of a score follows.
void ChangeEventTime(CEditTransaction& transaction, CMidiTrackEvent& event, int32_t start, int32_t length);
/// In a score, turns rests of several bars and repeated measures there into what can hold notes.
void MakeRoomForNote(CEditTransaction& transaction, CMidiTrack& track, int32_t start, int32_t length);

} // namespace vx
