#pragma once

#include "UI/MidiViews/GrCtControllerCmb.h"
#include "UI/MidiViews/MidiTrackPane.h"

#include <map>

namespace vx {

/// The *lane* below a piano roll: the velocities of its notes, the tempo, or one controller. The user draws new values
/// across it; each *stroke* is one step of the history.
class CMidiControllersView : public MidiTrackPane<CMidiViewBase>
{
    VX_CREATABLE_CLASS(CMidiControllersView, CMidiViewBase)

public:
    CMidiControllersView();
    static void RegisterCommands() { RegisterTrackCommands<CMidiControllersView>(); }

    // MidiControllersView.cpp
    int GetRowCount() const override { return 1; }
    int GetRowHeight() const override { return MostMidiData + 1; }
    void SetRulerHeight(int pixels) override;
    void SetHeaderWidth(int pixels) override;
    void OnSnap(int command) override;
    int OnCreate(CreateRecord& record) override;

    // MidiControllersViewStroke.cpp
    bool IsTracking() const override { return stroke.has_value() || CMidiViewBase::IsTracking(); }
    void EndDrag() override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;

private:
    static constexpr int SlowestTempo = 20; ///< In beats a minute, at the bottom of the lane.
    static constexpr int FastestTempo = 300;

    bool ShowsVelocity() const { return lane == CGrCtControllerCmb::VelocityLane; }
    bool ShowsTempo() const { return lane == CGrCtControllerCmb::TempoLane; }
    int GetController() const { return lane - CGrCtControllerCmb::TempoLane; }
    int HeightOfValue(int32_t value) const;
    int32_t ValueAtHeight(int y) const;
    /// The tempos, or the changes of the controller, that the view shows in the bar.
    std::vector<CMidiTrackEvent*> CollectLaneEvents(const CMidiSystem& system) const;

    void OnControllerChanged();
    void UpdateExtents() override;
    void RebuildLayout() override;
    void FillMeasureRect(CMidiMeasureRect& rect, CMidiMeasure& measure, int row) override;
    void AddVelocities(CMidiMeasureRect& rect, const CMidiMeasure& measure);
    void AddValues(CMidiMeasureRect& rect, const CMidiSystem& system);
    void DrawRowHeader(CDC& dc, int top, int bottom, int row) override;
    void DrawSelectedRanges(CDC&, const CRect&) override {}
    void DrawEvents(CDC& dc, const CRect& area) override;
    void DrawValues(CDC& dc, const CMidiMeasureRect& measure);
    Hover FindHover(CPoint point) override;

    // Points are logical ones here.
    void TrackPointer(CPoint point) override;
    void SetVelocities(CPoint left, CPoint right);
    void WriteValue(CPoint point);
    void EraseValues(int32_t first, int32_t last); ///< Both included.
    void ShowStroke();

    struct Stroke
    {
        CPoint last;
        int pressHeight;
    };

    CGrCtControllerCmb selector;
    int lane = CGrCtControllerCmb::VelocityLane;
    std::map<int32_t, int32_t> finalValues; ///< At the end of each measure rectangle, by its left edge.
    std::optional<Stroke> stroke;
};

} // namespace vx
