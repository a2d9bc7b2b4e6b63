#pragma once

#include "UI/MidiViews/MidiNoteView.h"
#include "UI/MidiViews/MidiTrackPane.h"

namespace vx {

/// One track: a row for each key beside a keyboard, the highest at the top, and each note as a bar that is the thicker
/// the louder it is. Program changes are marks in the ruler. All keys share one row of measure rectangles.
class CMidiPianoRoll : public MidiTrackPane<CMidiNoteView>
{
    VX_CREATABLE_CLASS(CMidiPianoRoll, CMidiNoteView)

public:
    CMidiPianoRoll();

    // MidiPianoRoll.cpp
    int GetRowCount() const override { return GetTrack() != nullptr ? KeyCount : 0; }
    int KeyAtY(int y); ///< May lie outside the keyboard.
    void OnSize(uint32_t kind, int width, int height) override;

    // MidiPianoRollEditing.cpp
    static void RegisterCommands();
    void OnSnap(int command) override; ///< Also snaps what is selected.
    bool IsTracking() const override { return soundingKey || newNote || CMidiNoteView::IsTracking(); }
    void EndDrag() override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override;
    void OnRightButtonDown(uint32_t flags, CPoint point) override;
    void OnRightButtonUp(uint32_t flags, CPoint point) override;

private:
    static bool IsBlackKey(int key);
    static int TopOfKey(int key) { return (MostMidiData - key) * RowUnits; }
    int GetBlackKeyWidth() const { return GetHeaderWidth() * 3 / 4; }
    MidiScales GetMarkScales() const; ///< Of the program changes, which hang from GetMarkOrigin.
    CPoint GetMarkOrigin();

    void OnTrackChanged() override;
    void FitKeyRange();
    void RebuildLayout() override;
    void FillMeasureRect(CMidiMeasureRect& rect, CMidiMeasure& measure, int row) override;
    CRect GetDeviceBounds(const CMidiRect& rect) override;
    void DrawView(CDC& dc, const CRect& area) override;
    void DrawRowHeader(CDC& dc, int top, int bottom, int row) override;
    void DrawProgramChanges(CDC& dc, const CRect& area);

    Hover FindHover(CPoint point) override;
    void FindKeyBoundary(CPoint point, Hover& found);
    void FindProgramChange(CPoint point, Hover& found);
    void FindEdgeFromOutside(CPoint point, Hover& found);
    int FindDraggedKey(const CMidiNote& note, int keyAtPress, CPoint from, CPoint to) override;
    void TrackPointer(CPoint point) override;
    bool PressKeyboard(CPoint point); ///< Returns false when the point is not on it.
    void PlayKeyAt(CPoint point);
    void DragNewNote(CPoint point);
    void AddNote(int32_t start, int32_t length, int key);
    void OnProgramChange();
    void OnSelectAll();
    void OnDeleteTrack();
    bool HasSelection() const { return IsReady() && GetTrack() != nullptr && GetTrack()->HasSelection(); }

    struct NewNote
    {
        int32_t pressTime;
        int32_t time;
        int key;
    };

    Row programChanges;
    bool awaitsFirstPaint = true;   ///< Until then the window's size may still change.
    std::optional<int> soundingKey; ///< While the button is held on the keyboard; -1 before one has sounded.
    std::optional<NewNote> newNote;
};

} // namespace vx
