// The mouse in the views that plot events: what it is on, drags, selecting, resizing, zooming and the shuttle.

#include "App/Vexmora4Doc.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "Framework/Windows/SystemCursors.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Events/TrackLyrics.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "UI/Jukebox/Jukebox.h"
#include "UI/MidiViews/MidiBaseFrame.h"
#include "UI/MidiViews/MidiViewBase.h"
#include "UI/MidiViews/MidiViewCommands.h"
#include "UI/Palettes/PaletteManager.h"

#include <QToolTip>

#include <set>
#include <utility>

namespace vx {

namespace {

// Half the band in which a boundary can be grasped. It is also the least that MoveBoundary leaves
// of the window beside the ruler or the header, so that their boundary can still be reached and
// dragged back.
constexpr int EdgeReach = 2;  // pixels into an event, and before a boundary
constexpr int WidestEdge = 5; // pixels into a long event
constexpr int LeastHeightWithEdges = 8;
constexpr int SmallestZoomBand = 5; // pixels; anything less is a click
constexpr double ZoomClickFactor = 1.5;
constexpr int AutoScrollMilliseconds = 25;

// Only a mode. The shuttle itself runs from BeginShuttle to EndShuttle, while the button is held.
bool isShuttleOn = false; // in all views

// A boundary at 100 is taken from 98 to 101.
bool IsNearBoundary(int position, int boundary) { return position >= boundary - EdgeReach && position <= boundary + 1; }

/// Half of how far the position lies outside, as far as the view can scroll.
int AutoScrollStep(int position, int low, int high, int scrolled, int limit)
{
    // With high at 500, a pointer at 530 gives 15 pixels a step, and one at 501 gives 0 because
    // the division drops the rest. The clamp ends the scrolling exactly at the start or the limit.
    // Its upper bound is kept from falling below 0, where the two bounds could cross.
    const int outside = position <= low ? position - low : position >= high ? position - high : 0;
    return std::clamp(outside / 2, -scrolled, std::max(limit - scrolled, 0));
}

} // namespace

// Commands

void CMidiViewBase::RegisterCommands()
{
    RegisterMidiHistoryCommands<CMidiViewBase>();
    RegisterCommandTable<CMidiViewBase>(
        CommandTarget::View,
        {
            {commands::Shuttle, &CMidiViewBase::OnShuttle,
             [](CMidiViewBase*, CCmdUI* ui) { ui->SetChecked(isShuttleOn); }},
            {commands::ZoomTool, &CMidiViewBase::OnZoomTool,
             [](CMidiViewBase*, CCmdUI* ui) { ui->SetRadioState(IsZooming()); }},
            MidiEditCommand<CMidiViewBase>(commands::MidiFileSettings, &CMidiViewBase::EditFileSettings,
                                           &CMidiViewBase::IsReady),
        });
}

// The cast goes sideways: a view has a track of its own when its class also derives from
// CMidiPerTrackView, which this base does not.
CMidiTrack* CMidiViewBase::GetOwnTrack() const
{
    const auto* ofTrack = dynamic_cast<const CMidiPerTrackView*>(this);
    return ofTrack != nullptr ? ofTrack->GetTrack() : nullptr;
}

// The part is dereferenced unchecked, so callers must have asked IsReady first.
void CMidiViewBase::EditFileSettings() { OnFileSettings(*part, GetOwnTrack()); }

void CMidiViewBase::OnShuttle()
{
    // Must come before the mode changes, so that a shuttle still held in this view stops its
    // playback properly.
    EndDrag();
    isShuttleOn = !isShuttleOn;
    if (isShuttleOn)
        return;
    // The mode belongs to all views, so each plot of the document loses its play cursor, not only
    // this one. -1 stands for none.
    for (CView* view : GetDocument()->GetViews())
        if (auto* plot = DynamicDowncast<CMidiViewBase>(view))
            plot->ShowPlayPosition(-1);
}

void CMidiViewBase::OnZoomTool()
{
    EndDrag();
    Palette().ToggleTool(editmode::Zoom);
    // Takes effect without a mouse move: the highlight goes and the cursor changes at once. It
    // needs the EndDrag above, since UpdateHover does nothing during a drag.
    UpdateHover(mousePosition);
    GetDocument()->NotifyAllViews(nullptr);
}

bool CMidiViewBase::IsZooming() { return Palette().HasMode(editmode::Zoom); }

bool CMidiViewBase::IsFreeToEdit() const
{
    return IsReady() && IsNotatedMode() && !IsTracking() && !IsZooming() && !isShuttleOn;
}

// What the mouse is on

bool CMidiViewBase::MayEdit(const CMidiRect& rect) const
{
    // A rectangle without an event, or whose event is in no track, cannot be edited.
    const CMidiTrack* track = rect.GetEvent() != nullptr ? rect.GetEvent()->GetTrack() : nullptr;
    return IsNotatedMode() && track != nullptr && track->IsEditable();
}

// Points on the ruler or the header can only meet boundaries, points in the plot only events, so a
// hover never has both a rectangle and a boundary.
CMidiViewBase::Hover CMidiViewBase::FindHover(CPoint point)
{
    Hover found;
    if (point.x <= GetHeaderWidth() || point.y <= GetRulerHeight()) {
        FindBoundaries(point, found);
        return found;
    }
    const CPoint pixel = point - GetContentOrigin();
    // The area is a single point. Where measure rectangles touch, the first one that yields an
    // event keeps it.
    VisitMeasureRects({pixel, pixel}, [&](const CMidiMeasureRect& measure) {
        if (found.rect == nullptr)
            found.rect = measure.FindRectAt(pixel, scales);
    });
    // The rectangle stays in the result with the zone None, so the event is still highlighted and
    // shows its text, but offers no edge or body to drag.
    if (found.rect == nullptr || !MayEdit(*found.rect))
        return found;

    // Between two opposite edges that are both near, and where two pieces meet, the event is taken as a whole.
    const CRect area = found.rect->GetPixels(scales);
    // A width of 12 gives 3 pixels, one of 40 is held to 5, and one of 4 is raised to 2. In that
    // last event the middle pixel is near both edges and therefore counts as Body.
    const int reach = std::clamp(area.Width() / 4, EdgeReach, WidestEdge);
    const bool atStart = pixel.x <= area.left + reach, atEnd = pixel.x >= area.right - reach;
    // Of a low event, most of the height is there to move it.
    const int edge = area.Height() < LeastHeightWithEdges ? 0 : std::min(EdgeReach + 1, area.Height() / 4);
    // A height of 8 gives an edge of 2, and 12 or more gives 3. With an edge of 0, no point inside
    // the event is at its top or bottom.
    const bool atTop = pixel.y < area.top + edge;
    const bool atBottom = pixel.y > area.bottom - edge;
    // The sides are tried before top and bottom, so a corner changes the length. Near a side where
    // another piece joins on, top and bottom are not offered either.
    found.zone = HitZone::Body;
    if (atStart && !atEnd && found.rect->GetPreviousPiece() == nullptr)
        found.zone = HitZone::Start;
    else if (atEnd && !atStart && found.rect->GetNextPiece() == nullptr)
        found.zone = HitZone::End;
    else if (!atStart && !atEnd && atTop != atBottom)
        found.zone = atTop ? HitZone::Top : HitZone::Bottom;
    return found;
}

void CMidiViewBase::FindBoundaries(CPoint point, Hover& found)
{
    // Without a bar nothing can be resized, not even the ruler or the header.
    const Row* bars = GetFirstShownRow();
    if (bars == nullptr)
        return;
    const CPoint pixel = point - GetContentOrigin();
    // The ruler's edge is compared in window coordinates as it never scrolls, the rows in content
    // pixels as they do. The loop runs upwards and does not stop at a hit: where rows are so low
    // that several boundaries are near, the topmost wins.
    if (IsNearBoundary(point.y, GetRulerHeight()))
        found.rowBoundary = 0;
    else if (point.x < GetHeaderWidth() && point.y > GetRulerHeight())
        for (int shown = GetRowCount() - GetFirstRow(); shown > 0; --shown)
            if (IsNearBoundary(pixel.y, ScaleValue(shown * GetRowHeight(), scales.y)))
                found.rowBoundary = shown;

    // A row boundary may have been found as well, where ruler and header meet. UpdateHover and
    // MoveBoundary both look at the row first, so the cursor shown agrees with what the drag does.
    if (IsNearBoundary(point.x, GetHeaderWidth())) {
        found.columnBoundary = 0;
    }
    else if (point.y < GetRulerHeight() && point.x > GetHeaderWidth()) {
        // The search relies on the bars being in order of time. It skips those whose right edge is
        // too far left to be near; if the next one is not near, no later one can be. With edges at
        // 100, 200 and 300, pixel 201 finds the second bar, and the boundary is 2.
        const auto bar = std::partition_point(bars->begin(), bars->end(), [&](const auto& rect) {
            return ScaleValue(rect->right, scales.x) + 1 < pixel.x;
        });
        if (bar != bars->end() && IsNearBoundary(pixel.x, ScaleValue((*bar)->right, scales.x)))
            found.columnBoundary = int(bar - bars->begin()) + 1;
    }
}

void CMidiViewBase::SetHover(const Hover& found)
{
    // The new hover is stored before the early return, because zone and boundaries can change
    // while the rectangle stays the same. The former rectangle is still used below, so it must not
    // be destroyed while the hover points to it.
    CMidiRect* former = std::exchange(hover, found).rect;
    if (former == found.rect)
        return;
    for (CMidiRect* changed : {former, found.rect}) {
        if (changed != nullptr) {
            changed->ChangeHighlight(changed == found.rect);
            InvalidateRect(*changed);
        }
    }
    const CMidiTrackEvent* event = found.rect != nullptr ? found.rect->GetEvent() : nullptr;
    // An empty text hides the tip of the event that was left.
    QToolTip::showText(MapPointToScreen(mousePosition).ToQPoint(),
                       event != nullptr ? event->GetText().ToQString().toHtmlEscaped() : QString());
}

void CMidiViewBase::UpdateHover(CPoint point)
{
    // During a drag the hover is frozen: it says which boundary was grasped, and the guide line,
    // the release and MoveBoundary depend on it.
    if (!IsReady() || IsTracking())
        return;
    mousePosition = point;
    // The search runs over the rectangles, which may be stale since the last change of the model.
    EnsureLayout();
    SetHover(IsZooming() ? Hover() : FindHover(point));

    int cursor = system_cursor::Arrow;
    if (hover.rowBoundary != NoBoundary || hover.zone == HitZone::Top || hover.zone == HitZone::Bottom)
        cursor = system_cursor::NorthSouth;
    else if (hover.columnBoundary != NoBoundary || hover.zone == HitZone::Start || hover.zone == HitZone::End)
        cursor = system_cursor::WestEast;
    else if (hover.zone == HitZone::Body)
        cursor = system_cursor::AllDirections;
    ApplyCursor(IsZooming() ? Palette().GetCursor(false, false) : LoadCursorById(cursor));
}

bool CMidiViewBase::OnCursorRequest(CWnd*, int, uint32_t) { return true; } // each move has set it already

void CMidiViewBase::OnMouseLeave()
{
    // A drag may leave the window and still needs its hover when the button is released.
    if (!IsTracking())
        SetHover({});
    CMidiScrView::OnMouseLeave();
}

// Drags

int CMidiViewBase::OnCreate(CreateRecord& record)
{
    auto* focusWatch = new LambdaEventFilter(GetWidget());
    // The filter can be called while the window is being torn down, so the view is touched only
    // when the guarded pointer and the widget both still exist. A drag without focus might never
    // see its release.
    focusWatch->SetHandler(QEvent::FocusOut, [this, alive = WndPointer(this)](QObject*, QEvent*) {
        if (alive && alive->GetWidget() != nullptr)
            EndDrag();
        // The event is only watched; the widget still gets it.
        return false;
    });
    GetWidget()->installEventFilter(focusWatch);
    return CMidiScrView::OnCreate(record);
}

void CMidiViewBase::OnDestroy()
{
    // Before the base class, while the window still exists: it stops the timer and the playback of
    // a shuttle, and may ask for a repaint.
    EndDrag();
    CMidiScrView::OnDestroy();
}

void CMidiViewBase::OnViewActivation(bool activate, CView* activated, CView* deactivated)
{
    if (!activate)
        EndDrag();
    CMidiScrView::OnViewActivation(activate, activated, deactivated);
}

void CMidiViewBase::OnLeftButtonDown(uint32_t, CPoint point)
{
    if (!IsReady() || IsTracking())
        return;
    // Sets the hover and the mouse position afresh, on which the choice below and the rubber band
    // rest.
    UpdateHover(point);
    // OnLeftButtonUp ignores a release without this flag, such as one whose press went elsewhere
    // or whose drag EndDrag has already cancelled.
    isPressed = true;
    pressPoint = point - GetContentOrigin();
    const bool isInPlot = point.x > GetHeaderWidth() && point.y > GetRulerHeight();
    // The order is the precedence: zoom tool, boundary, shuttle, rubber band. The shuttle can also
    // begin on the ruler, the rubber band only in the plot. If nothing applies, tracking stays
    // None and the release counts as a click.
    if (IsZooming())
        tracking = isInPlot ? Tracking::RubberBand : Tracking::None;
    else if (hover.IsOnBoundary())
        tracking = Tracking::Boundary;
    else if (isShuttleOn && point.x > GetHeaderWidth() && !IsJukeboxPlaying())
        BeginShuttle(point);
    else if (isInPlot && IsNotatedMode())
        tracking = Tracking::RubberBand;
    // BeginShuttle sets the tracking itself, hence the test afterwards. A boundary drag does not
    // scroll.
    if (tracking == Tracking::RubberBand || tracking == Tracking::Shuttle)
        BeginAutoScroll();
}

void CMidiViewBase::OnMouseMove(uint32_t flags, CPoint point)
{
    CMidiScrView::OnMouseMove(flags, point);
    if (!IsReady())
        return;
    // Left of the start of the music the time would be negative; it is shown as 0.
    if (CFrameWnd* frame = FindParentFrame())
        frame->GetStatusBar()->SetPaneText(CMidiBaseFrame::TimePane,
                                           part->FormatTime(std::max(DeviceToTime(point).x, 0)));
    if (IsTracking() && (flags & (held::LeftButton | held::RightButton)) == 0)
        EndDrag(); // the release has gone to another window
    if (IsTracking())
        TrackPointer(point);
    else
        UpdateHover(point);
}

void CMidiViewBase::TrackPointer(CPoint point)
{
    // Only the guide line moves with the pointer. Nothing is resized until the release.
    if (tracking == Tracking::Boundary)
        return Invalidate();
    // Scroll first: the band and the scrubbed time are both worked out from the content origin,
    // which this shifts.
    const CSize offset = GetAutoScrollOffset(point);
    ScrollByOffset(offset, true);
    if (tracking == Tracking::RubberBand)
        SetDragFeedbackPixels(GetRubberBand());
    else if (GetMidi()->IsPlayingFromView())
        GetMidi()->GetPlaybackSession().ScrubTo(
            DeviceToTime(
                {std::clamp(point.x, GetHeaderWidth(), std::max(GetClientArea().right - 1, GetHeaderWidth())), 0})
                .x);
}

void CMidiViewBase::OnLeftButtonUp(uint32_t, CPoint point)
{
    if (!isPressed || !IsReady())
        return;
    mousePosition = point;
    // Taken before EndDrag, which resets the tracking. The hover outlives it and still names the
    // grasped boundary.
    const Tracking ended = tracking;
    const CRect band = GetRubberBand();
    EndDrag();
    if (ended == Tracking::Boundary) {
        // In content pixels like the press point, so scrolling in between does not count as
        // movement.
        const CSize distance = point - GetContentOrigin() - pressPoint;
        // A column boundary released where it was pressed is a click on the barline. A row
        // boundary goes to MoveBoundary even then, with a distance of 0.
        if (distance.cx != 0 || distance.cy != 0 || hover.columnBoundary == NoBoundary)
            return MoveBoundary(hover, distance);
        EnsureLayout();
        const int32_t barline = hover.columnBoundary == 0 ? DeviceToTime({GetHeaderWidth(), point.y}).x
                                                          : (*GetFirstShownRow())[hover.columnBoundary - 1]->right;
        // Must precede SetCurrentTime, as it sets the time from the pixel. At a scale of 0.175 one
        // pixel is almost 6 ticks, too coarse to hit a barline.
        OnClick({std::max(point.x, GetHeaderWidth() + 1), point.y});
        SetCurrentTime(barline); // where the user means to paste, not a pixel beside it
    }
    else if (IsZooming()) {
        // Both sides must exceed 5 pixels: a band of 200 by 4 is a click. This also keeps
        // ZoomToRect from dividing by zero.
        if (ended == Tracking::RubberBand && std::min(band.Width(), band.Height()) > SmallestZoomBand)
            ZoomToRect(band);
        else
            ZoomByClick(point, ZoomClickFactor);
    }
    else if (ended == Tracking::RubberBand) {
        SelectInRect(band);
        ShowSelectionChange();
    }
    else if (ended == Tracking::None) {
        OnClick(point);
    }
}

void CMidiViewBase::OnLeftButtonDoubleClick(uint32_t, CPoint point)
{
    if (!IsReady() || IsZooming() || IsTracking())
        return;
    UpdateHover(point);
    const bool isInRuler = point.y < GetRulerHeight();
    const int32_t time = DeviceToTime(point).x;
    // Of the header, only the corner beside the ruler reacts.
    if (point.x <= GetHeaderWidth()) {
        if (isInRuler)
            EditFileSettings();
    }
    else if (hover.rect != nullptr && MayEdit(*hover.rect)) {
        CMidiTrackEvent* event = hover.rect->GetEvent();
        // A note made of tied pieces is edited through its first one, whichever was clicked.
        EditEvent(AsNote(event) != nullptr ? AsNote(event)->GetFirstTiedNote() : *event);
    }
    else if (isInRuler && time < part->GetEndTime()) {
        EditBar(*part->FindSystemAt(time), GetOwnTrack());
    }
}

void CMidiViewBase::OnRightButtonUp(uint32_t flags, CPoint point)
{
    // The inverse factor, so a right click undoes the scale change of a left click.
    if (IsZooming() && IsReady() && !IsTracking())
        ZoomByClick(point, 1 / ZoomClickFactor);
    else
        CMidiScrView::OnRightButtonUp(flags, point);
}

// May be called at any time, with or without a drag; without one it changes nothing visible.
void CMidiViewBase::EndDrag()
{
    isPressed = false;
    StopTimer(AutoScrollTimer);
    // Reset before EndShuttle runs, so a nested call finds no drag to end.
    const Tracking ended = std::exchange(tracking, Tracking::None);
    if (ended == Tracking::Shuttle)
        EndShuttle();
    // A boundary drag has no feedback rectangle, but its guide line must be wiped by a repaint
    // too.
    if (ended != Tracking::None || dragFeedback)
        SetDragFeedbackPixels({});
}

void CMidiViewBase::SetDragFeedbackPixels(std::optional<CRect> device)
{
    dragFeedback = device;
    Invalidate();
}

void CMidiViewBase::BeginAutoScroll()
{
    // The hover does not change during a drag, so nothing else would take the tip away.
    QToolTip::hideText();
    StartTimer(AutoScrollTimer, AutoScrollMilliseconds);
}

CSize CMidiViewBase::GetAutoScrollOffset(CPoint point)
{
    const CRect plot = GetPlotArea();
    const CPoint scrolled = GetDeviceScrollPosition();
    // One direction at a time. Beyond a corner the view scrolls across, and down only once the
    // pointer is back between the left and right edges.
    if (point.x <= plot.left || point.x >= plot.right)
        return {AutoScrollStep(point.x, plot.left, plot.right, scrolled.x, GetScrollLimit(0)), 0};
    return {0, AutoScrollStep(point.y, plot.top, plot.bottom, scrolled.y, GetScrollLimit(1))};
}

void CMidiViewBase::OnTimer(uint32_t id)
{
    if (id == BusyTimer) {
        // Fires once. If the document is still busy at the next painting, OnDraw starts it again.
        StopTimer(BusyTimer);
        InvalidateLayout();
    }
    else if (IsReady() && IsTracking() && GetAutoScrollOffset(mousePosition) != CSize()) {
        TrackPointer(mousePosition);
    }
}

// Selecting

CRect CMidiViewBase::GetRubberBand()
{
    // The press point is fixed in the content, the other corner in the window, so the band grows
    // as the view scrolls.
    CRect band(pressPoint + GetContentOrigin(), mousePosition);
    band.Normalize();
    return band;
}

void CMidiViewBase::SelectInRect(const CRect& device)
{
    EnsureLayout();
    GetMidi()->DeselectAll(true);
    const CRect band = device.Moved(-GetContentOrigin());
    std::optional<int32_t> earliest;
    std::set<CMidiTrack*> tracks;
    std::set<CMidiTrack*> touched;
    // Every track whose bars the band reaches is remembered, even if no note is met, for the words
    // that have no notes.
    VisitMeasureRects(band, [&](const CMidiMeasureRect& measure) {
        if (measure.GetMeasure() != nullptr)
            touched.insert(&measure.GetMeasure()->GetTrack());
        for (const auto& rect : measure.GetRects()) {
            CMidiNote* note = RectsMeet(rect->GetPixels(scales), band) ? AsNote(rect->GetEvent()) : nullptr;
            if (note == nullptr)
                continue;
            // A band that meets only a later piece selects from the first tied note, and its time
            // counts, so the earliest time may lie left of the band.
            note->GetFirstTiedNote().Select();
            tracks.insert(note->GetTrack());
            earliest = std::min(earliest.value_or(MostTicks), note->GetFirstTiedNote().GetAbsoluteTime(GetValueMode()));
        }
    });
    for (CMidiTrack* track : tracks)
        SelectWordsOfSelectedNotes(*track);
    // The track of the whole piece may have no row: it goes along with all others.
    const bool touchesAllRows = int(touched.size()) == GetRowCount() - GetFirstRow();
    // With a first row of 1 and a row count of 5, four rows are shown. If the band touches four
    // tracks, that of row 0 is added.
    for (int row = 0; row < GetFirstRow() && touchesAllRows; ++row)
        touched.insert(GetPart()->GetTrack(row));
    for (CMidiTrack* track : touched)
        SelectWordsWithoutNotes(*track, DeviceToTime(device.TopLeft()).x,
                                DeviceToTime({device.right, device.bottom}).x);
    // Without a selected note, the left edge of the band becomes the current time.
    SetCurrentTime(earliest.value_or(DeviceToTime(device.TopLeft()).x));
}

void CMidiViewBase::OnClick(CPoint point)
{
    SetCurrentTime(DeviceToTime(point).x);
    GetMidi()->DeselectAll(true);
    ShowSelectionChange();
}

void CMidiViewBase::SetCurrentTime(int32_t time)
{
    // Negative times, from left of the start, are raised to 0 before snapping.
    GetMidi()->SetCursorTime(SnapTime(*this, std::max(time, 0)));
    GetMidiDocument()->UpdateMidiViews({MidiHint::CursorMoved});
}

void CMidiViewBase::ShowSelectionChange() { GetDocument()->NotifyAllViews(nullptr, MidiHint::SelectionChanged); }

// Resizing and zooming

/// All rows, or all bars, grow alike, so that the boundary follows the pointer.
void CMidiViewBase::MoveBoundary(const Hover& boundary, CSize distance)
{
    EnsureLayout();
    // Fetched after EnsureLayout, which may replace the rows. Fewer bars may be left than when the
    // boundary was grasped, hence the size test below.
    const Row* bars = GetFirstShownRow();
    // The scale grows by the distance divided by the boundary's logical position. A bar ending at
    // tick 1920 lies at pixel 336 for a scale of 0.175; dragged by 48 pixels, the scale gains
    // 0.025 and the bar ends at 384.
    if (boundary.rowBoundary == 0)
        SetRulerHeight(std::min(GetRulerHeight() + distance.cy, GetClientArea().Height() - EdgeReach));
    else if (boundary.rowBoundary > 0)
        SetScales({scales.x, scales.y + double(distance.cy) / (boundary.rowBoundary * GetRowHeight())});
    else if (boundary.columnBoundary == 0)
        SetHeaderWidth(std::min(GetHeaderWidth() + distance.cx, GetClientArea().Width() - EdgeReach));
    else if (bars != nullptr && boundary.columnBoundary <= int(bars->size()))
        SetScales(
            {scales.x + double(distance.cx) / std::max((*bars)[boundary.columnBoundary - 1]->right, 1), scales.y});
}

/// A click into the ruler only zooms across, one into the header only down.
void CMidiViewBase::ZoomByClick(CPoint point, double factor)
{
    const CRect plot = GetPlotArea();
    // A direction that is not zoomed passes its old scale and the centre of the plot, so it stays
    // where it is.
    const bool across = point.x >= plot.left, down = point.y >= plot.top;
    ZoomAt({across ? scales.x * factor : scales.x, down ? scales.y * factor : scales.y},
           {across ? point.x : plot.Center().x, down ? point.y : plot.Center().y});
}

void CMidiViewBase::ZoomToRect(const CRect& device)
{
    const CRect plot = GetPlotArea();
    // A band of 200 pixels in a plot of 800 makes the scale four times as large. The sides of the
    // band must not be 0.
    ZoomAt({scales.x * plot.Width() / device.Width(), scales.y * plot.Height() / device.Height()}, device.Center());
}

// The shuttle: the music follows the pointer

void CMidiViewBase::BeginShuttle(CPoint point)
{
    CMidi& midi = *GetMidi();
    // If the view already plays, playback is not restarted and only jumps to the pointer.
    if (!midi.IsPlayingFromView()) {
        midi.ResetPlayback();
        midi.PlayFromView();
    }
    tracking = Tracking::Shuttle;
    midi.GetPlaybackSession().Seek(DeviceToTime(point).x);
}

void CMidiViewBase::EndShuttle()
{
    CMidi* midi = GetMidi();
    // EndDrag also runs while the view is being destroyed, when there may be nothing left to play.
    if (midi == nullptr || !midi->IsPlayingFromView())
        return;
    // Read before the reset and sought again after it, so the position where the pointer stopped
    // is kept.
    const int32_t time = midi->GetPlaybackSession().GetPosition();
    midi->ResetPlayback();
    midi->GetPlaybackSession().Seek(time);
}

} // namespace vx
