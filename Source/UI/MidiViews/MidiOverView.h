#pragma once

#include "UI/MidiViews/MidiNoteView.h"

namespace vx {

/// All tracks of a part: a row for each, with its name and a small piano roll of the octaves that it uses.
class CMidiOverView : public CMidiNoteView
{
    VX_CREATABLE_CLASS(CMidiOverView, CMidiNoteView)

public:
    CMidiOverView();
    static void RegisterCommands();

    void SetPart(CMidiPart* newPart) override;
    int GetFirstRow() const override { return showsFirstTrack ? 0 : 1; }
    int GetRowCount() const override;
    CMidiMeasure* GetRowMeasure(const CMidiSystem& system, int row) const override;
    int KeyToDeviceY(int key, int row);
    CMidiTrack* GetSelectedTrack() const; ///< Null unless exactly one of those that are shown is selected.

    void OnSnap(int command) override; ///< Also snaps what is selected.
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override;
    void OnRightButtonUp(uint32_t flags, CPoint point) override;

private:
    struct KeyScale
    {
        int lowest;   ///< The key at the bottom of the row.
        double units; ///< For one key.
    };

    void RebuildLayout() override;
    void FillMeasureRect(CMidiMeasureRect& rect, CMidiMeasure& measure, int row) override;
    void DrawRowHeader(CDC& dc, int top, int bottom, int row) override;

    Hover FindHover(CPoint point) override;
    int FindDraggedKey(const CMidiNote& note, int keyAtPress, CPoint from, CPoint to) override;
    CMidiTrack* FindTrackByName(CPoint point); ///< Null unless the mouse is free to work on a name at that point.
    void OnClick(CPoint point) override;

    void OnToggleFirstTrack();
    void OnSelectAll();
    void OnDeleteTrack();
    bool HasSelection() const;

    std::vector<KeyScale> keyScales; ///< By row.
    bool showsFirstTrack = false;
};

} // namespace vx
