#pragma once

#include "UI/MidiViews/MidiRects.h"
#include "UI/MidiViews/MidiScrView.h"

#include <functional>
#include <optional>

namespace vx {

class CMidiFrame;
class CMidiSystem;
class CPlayHighlight;
class CPlayTimeHint;

/// A view that plots the events of a part: time runs across, rows run down. The *ruler* above and the *header* at the
/// left stay in place while the *plot* scrolls under them.
///
/// Points are of three kinds. Logical ones count ticks and vertical units; content pixels are these times the scales;
/// device pixels are those of the window.
///
/// A change of the model only marks the rectangles as stale. They are made anew when they are next painted or asked
/// for, so a hidden view costs nothing, and none looks at the model in the middle of an edit.
class CMidiViewBase : public CMidiScrView, public CMidiPerPartView
{
    VX_CLASS(CMidiViewBase, CMidiScrView)

public:
    using Row = std::vector<std::unique_ptr<CMidiMeasureRect>>; ///< In the order of time.

    static void RegisterCommands();

    // What it shows: MidiViewBase.cpp
    CMidiPart* GetPart() const override { return part; }
    void SetPart(CMidiPart* newPart) override;
    void SetNotatedMode(bool on) override;
    void OnFirstUpdate() override;
    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override;
    void OnEditEnded() override { InvalidateLayout(); }

    // Rows count from GetFirstRow up to GetRowCount; heights are vertical units.
    virtual int GetFirstRow() const { return 0; }
    virtual int GetRowCount() const = 0;
    virtual int GetRowHeight() const = 0;
    /// Row -1 asks for the view's own track. Null when there is none.
    virtual CMidiMeasure* GetRowMeasure(const CMidiSystem& system, int row) const = 0;
    CMidiRect* FindRect(const CMidiTrackEvent& event); ///< Null when it is not shown.

    // Geometry
    MidiScales GetScales() const { return scales; }
    int GetHeaderWidth() const { return reserved.cx; }
    int GetRulerHeight() const { return reserved.cy; }
    CRect GetPlotArea() const;
    CPoint GetContentOrigin(); ///< Where content pixel (0, 0) lies in the window.
    CPoint TimeToDevice(CPoint logical);
    CPoint DeviceToTime(CPoint device);
    CRect LogicalRectToDevice(const CRect& logical);
    int FindRowAtPoint(int y); ///< -1 when there is none.

    void SetHorizontalScale(double x);
    void SetScales(MidiScales wanted);
    void ZoomAt(MidiScales wanted, CPoint device); ///< What lies under the point comes to the middle of the plot.
    virtual void SetRulerHeight(int pixels);
    virtual void SetHeaderWidth(int pixels);
    void ScrollAcrossTo(int x) { ScrollToPosition({x, GetDeviceScrollPosition().y}); }

    bool ScrollByOffset(CSize offset, bool doScroll) override;
    void OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar) override;
    void OnSize(uint32_t kind, int width, int height) override;

    // Painting: MidiViewBasePainting.cpp
    void OnDraw(CDC& dc) override;
    int32_t GetPlayCursor() const { return playCursor; } ///< -1 for none.

    // The mouse: MidiViewBaseMouse.cpp
    void SetCurrentTime(int32_t time); ///< Where pasting and playing begin. It is snapped.
    virtual bool IsTracking() const { return tracking != Tracking::None; }
    void EndDrag() override;

    int OnCreate(CreateRecord& record) override;
    void OnDestroy() override;
    void OnViewActivation(bool activate, CView* activated, CView* deactivated) override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override;
    void OnRightButtonUp(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnMouseLeave() override;
    bool OnCursorRequest(CWnd* window, int hitTest, uint32_t message) override;
    void OnTimer(uint32_t id) override;

protected:
    CMidiViewBase();

    bool IsReady() const; ///< It has a part, and no job is working on the document.
    CEditTransaction& GetTransaction() const;
    virtual void UpdateTitle();

    // The rectangles
    void InvalidateLayout();
    void EnsureLayout();
    virtual void RebuildLayout();
    /// Makes a measure rectangle for each pass of each bar, and has those filled that have a measure.
    Row LayOutRow(int row, int top, int height, const std::function<void(CMidiMeasureRect&, CMidiMeasure&)>& fill);
    virtual void FillMeasureRect(CMidiMeasureRect& rect, CMidiMeasure& measure, int row) = 0;
    /// Calls for those that reach into these columns of content pixels.
    void VisitColumns(const Row& row, const CRect& area, const std::function<void(CMidiMeasureRect&)>& visit) const;
    void VisitMeasureRects(const CRect& area, const std::function<void(CMidiMeasureRect&)>& visit) const;
    virtual CRect GetDeviceBounds(const CMidiRect& rect) { return LogicalRectToDevice(rect.GetUnionRect()); }

    // Size
    virtual void UpdateExtents();
    CSize GetContentSize() const;
    void SetVerticalScale(double y);     ///< Call UpdateExtents afterwards.
    CMidiFrame* FindPairedFrame() const; ///< Null unless it is one of two panes.
    void OnControlWheelUp() override;
    void OnControlWheelDown() override;

    // Painting. The area is what needs it, in content pixels, from whose corner the context counts.
    virtual void DrawView(CDC& dc, const CRect& area);
    virtual void DrawRowHeader(CDC& dc, int top, int bottom, int row) = 0;
    virtual void DrawSelectedRanges(CDC& dc, const CRect& area);
    virtual void DrawEvents(CDC& dc, const CRect& area);
    int GetHeaderFontHeight(int labelUnits, int mostPoints) const;

    // What the mouse is on
    enum class HitZone
    {
        None,
        Start,
        End,
        Top,
        Bottom,
        Body
    };
    static constexpr int NoBoundary = -1;
    struct Hover
    {
        CMidiRect* rect = nullptr;
        HitZone zone = HitZone::None;    ///< None too when the event cannot be edited.
        bool isOutside = false;          ///< The mouse is not on the event, but takes it by its edge.
        int rowBoundary = NoBoundary;    ///< 0 below the ruler, n below the n-th row that is shown.
        int columnBoundary = NoBoundary; ///< 0 right of the header, n right of the n-th bar.

        bool IsOnBoundary() const { return rowBoundary != NoBoundary || columnBoundary != NoBoundary; }
    };
    virtual Hover FindHover(CPoint point);
    void UpdateHover(CPoint point); ///< Also sets the cursor.
    const Hover& GetHover() const { return hover; }
    bool MayEdit(const CMidiRect& rect) const;

    // Drags
    bool IsFreeToEdit() const; ///< No other drag goes on, and the mouse neither zooms nor shuttles.
    static bool IsZooming();
    void BeginAutoScroll(); ///< Until EndDrag, TrackPointer is called again and again while the pointer is outside.
    CSize GetAutoScrollOffset(CPoint point);
    virtual void TrackPointer(CPoint point); ///< For each move while IsTracking.
    virtual void SelectInRect(const CRect& device);
    virtual void OnClick(CPoint point); ///< One that has not begun a drag.
    void SetDragFeedbackPixels(std::optional<CRect> device);
    void ShowSelectionChange();

    std::vector<Row> rows; ///< Those before the first row are empty.
    MidiScales scales = {0.175, 0.25};
    double leastVerticalScale = 0.1;
    ColorRef plotColour = 0xD0E0E0;

private:
    enum class Tracking
    {
        None,
        Boundary,
        RubberBand,
        Shuttle
    };
    static constexpr int AutoScrollTimer = 2;
    static constexpr int BusyTimer = 3;

    const Row* GetFirstShownRow() const; ///< Null when there is none, or no bar.
    void LeavePart(const CMidiPart& going);
    void ShowSoundingNote(const CPlayHighlight& news);
    void FollowPlayTime(const CPlayTimeHint& news);
    void ShowPlayPosition(int32_t time);
    void ScrollToPlayPosition(int32_t time, bool forward, bool scrubbing);
    void InvalidateRect(const CMidiRect& rect);

    /// Left and right in ticks. Behind the last bar its metre goes on.
    void VisitBars(const CRect& area,
                   const std::function<void(int64_t, int64_t, int32_t beat, int number)>& visit) const;
    void DrawRuler(CDC& dc, const CRect& area);
    void DrawRowHeaders(CDC& dc, const CRect& area);
    void DrawGrid(CDC& dc, const CRect& area);
    void DrawTrackingFeedback(CDC& dc);
    void DrawPlayCursor(CDC& dc);

    void SetHover(const Hover& found);
    void FindBoundaries(CPoint point, Hover& found);
    CRect GetRubberBand();
    void MoveBoundary(const Hover& boundary, CSize distance);
    void ZoomByClick(CPoint point, double factor);
    void ZoomToRect(const CRect& device);
    void BeginShuttle(CPoint point);
    void EndShuttle();
    void OnShuttle();
    void EditFileSettings();
    CMidiTrack* GetOwnTrack() const; ///< Null in a view of several tracks.
    void OnZoomTool();

    CMidiPart* part = nullptr;
    int32_t contentLength = 0; ///< In ticks.
    bool isStale = true;
    int32_t playCursor = -1;

    Hover hover;
    Tracking tracking = Tracking::None;
    bool isPressed = false;
    CPoint pressPoint; ///< In content pixels, so that it stays with the music while the view scrolls.
    std::optional<CRect> dragFeedback;
};

} // namespace vx
