/*
 * Lays the bars of a part out as rows of rectangles in ticks and vertical units, and converts
 * between these, content pixels and window pixels. A change merely marks the layout stale;
 * EnsureLayout rebuilds it when rectangles are next needed, so several changes in a row cost one
 * rebuild. Hints from the document arrive in OnDocumentUpdate, which changes the part, marks the
 * layout, lights notes or moves the play cursor. When the view sits in a CMidiFrame, it reports
 * changes of part, mode, horizontal scale and scroll position there, so that the other pane can
 * follow.
 */
#include "UI/MidiViews/MidiViewBase.h"

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/PlayHints.h"
#include "Score/ProgramSettings.h"
#include "UI/MidiViews/MidiFrame.h"

#include <cmath>
#include <utility>

namespace vx {

namespace {

constexpr CSize UsualBands(50, 20); // the width of the header and the height of the ruler
constexpr int NarrowestBand = 5;
constexpr double LeastHorizontalScale = 0.01;
constexpr double MostHorizontalScale = 400;
constexpr double MostVerticalScale = 100;
constexpr int EventOutlineReach = 3; // pixels beyond an event's rectangle, rounding included

} // namespace

CMidiViewBase::CMidiViewBase() { reserved = UsualBands; }

bool CMidiViewBase::IsReady() const
{
    // A busy document counts as not ready, as its model may be in the middle of a change.
    return part != nullptr && GetMidiDocument() != nullptr && !GetMidiDocument()->IsBusy();
}

// Needs a document, which IsReady can confirm beforehand.
CEditTransaction& CMidiViewBase::GetTransaction() const { return GetMidiDocument()->GetTransaction(); }

CMidiFrame* CMidiViewBase::FindPairedFrame() const { return DynamicDowncast<CMidiFrame>(FindParentFrame()); }

// What it shows

void CMidiViewBase::SetPart(CMidiPart* newPart)
{
    EndDrag();
    part = newPart;
    InvalidateLayout();
    if (CMidiFrame* frame = FindPairedFrame())
        frame->SyncAllToOtherPane(*this);
}

void CMidiViewBase::SetNotatedMode(bool on)
{
    // If the frame hands the same mode back to this view, the exchange ends here.
    if (on == IsNotatedMode())
        return;
    CMidiScrView::SetNotatedMode(on);
    InvalidateLayout();
    if (CMidiFrame* frame = FindPairedFrame())
        frame->SyncModeToOtherPane(*this);
}

void CMidiViewBase::UpdateTitle()
{
    SetChildFrameTitleSuffix(part != nullptr ? part->GetDisplayName(false) : CString());
}

void CMidiViewBase::OnFirstUpdate()
{
    if (CMidi* midi = GetMidi()) {
        midi->SetSnap(midi->GetSnapCommand()); // its size follows from the division, which is known by now
        // A part that was assigned before the first update is kept.
        if (part == nullptr)
            SetPart(midi->GetPart(0));
    }
    CMidiScrView::OnFirstUpdate();
}

void CMidiViewBase::OnDocumentUpdate(CView* sender, int64_t hint, CObject* object)
{
    // Without a part there is nothing to lay out or follow, for instance while the frame waits to
    // be closed after the last part has gone.
    if (part == nullptr)
        return;
    switch (hint) {
    case MidiHint::PartRemoving:
        // The part is still in the model at this point, so its neighbours can be found.
        LeavePart(*static_cast<CMidiPartRemoveHint*>(object)->part);
        break;
    case MidiHint::ModelChanged:
    case MidiHint::TrackRemoved:
    case MidiHint::TrackInserted:
    case MidiHint::PartRemoved:
    case MidiHint::PartInserted:
        InvalidateLayout();
        break;
    case MidiHint::PlayHighlight:
        ShowSoundingNote(*static_cast<CPlayHighlight*>(object));
        break;
    case MidiHint::PlayTime:
        FollowPlayTime(*static_cast<CPlayTimeHint*>(object));
        break;
    case MidiHint::PlayStateChanged:
        if (!GetMidi()->IsPlaying() && !GetMidi()->IsPlaybackIdle())
            ShowPlayPosition(-1);
        break;
    case MidiHint::SelectionChanged:
    case MidiHint::CursorMoved:
        Invalidate();
        break;
    case MidiHint::ViewScrolled: {
        const auto& news = *static_cast<CSynchronizeHint*>(object);
        // The other pane of the same frame is left out because the frame keeps it in step. The
        // hint carries a time, not pixels, as each view has its own scale: tick 960 is at pixel
        // 480 with a scale of 0.5, but at 1920 with 2.
        if (news.partIndex == part->GetIndex() && sender->FindParentFrame() != FindParentFrame())
            ScrollAcrossTo(ScaleValue(news.time, scales.x));
        break;
    }
    }
}

void CMidiViewBase::LeavePart(const CMidiPart& going)
{
    if (&going != part)
        return;
    SetPart(FindNeighbour(going));
    if (part == nullptr)
        CloseFrameLater();
}

// The rectangles

void CMidiViewBase::InvalidateLayout()
{
    // The mark is set even while the document is busy; what follows reads the model and has to
    // wait for a later call.
    isStale = true;
    Invalidate();
    if (GetMidiDocument() == nullptr || GetMidiDocument()->IsBusy())
        return;
    UpdateExtents();
    UpdateTitle();
    GetAcceleratorManager().ScheduleUpdate();
}

void CMidiViewBase::EnsureLayout()
{
    // The mark is cleared before the work, because FindRect below calls this method again and must
    // return at once.
    if (!std::exchange(isStale, false))
        return;
    // Clearing the rows destroys the rectangle under the mouse, so its event is remembered instead
    // and looked up in the new layout. The new rectangle starts with no highlights and has to be
    // lit again; if the event is no longer shown, nothing is hovered.
    const CMidiTrackEvent* hovered = hover.rect != nullptr ? hover.rect->GetEvent() : nullptr;
    hover.rect = nullptr;
    rows.clear();
    RebuildLayout();
    hover.rect = hovered != nullptr ? FindRect(*hovered) : nullptr;
    if (hover.rect != nullptr)
        hover.rect->ChangeHighlight(true);
}

void CMidiViewBase::RebuildLayout()
{
    // The vector is indexed by row number, so rows before the first one stay empty. With a first
    // row of 1 and a height of 20, row 1 has its top at 0 and row 3 at 40.
    rows.resize(GetRowCount());
    for (int row = GetFirstRow(); row < GetRowCount(); ++row)
        rows[row] =
            LayOutRow(row, (row - GetFirstRow()) * GetRowHeight(), GetRowHeight(),
                      [&](CMidiMeasureRect& rect, CMidiMeasure& measure) { FillMeasureRect(rect, measure, row); });
}

// Makes one rectangle per pass: a rest that starts at 1920 with length 1920 and three passes gives
// left edges 1920, 3840 and 5760, with pass offsets 0, 1920 and 3840. A bar without a measure in
// this row still gets an empty rectangle. The rectangles are held by pointer, so the references
// that their events keep stay valid as the vector grows.
CMidiViewBase::Row CMidiViewBase::LayOutRow(int row, int top, int height,
                                            const std::function<void(CMidiMeasureRect&, CMidiMeasure&)>& fill)
{
    Row made;
    for (int index = 0; part != nullptr && index < part->GetSystemCount(); ++index) {
        const CMidiSystem& system = *part->GetSystem(index);
        const int32_t length = system.GetLength();
        for (int32_t pass = 0; pass < system.GetRepeatCount(); ++pass) {
            const CRect edges(CPoint(system.GetStartTime() + pass * length, top), CSize(length, height));
            made.push_back(
                std::make_unique<CMidiMeasureRect>(edges, *this, CMidiMeasureRect::Place{index, row, pass * length}));
            if (CMidiMeasure* measure = GetRowMeasure(system, row))
                fill(*made.back(), *measure);
        }
    }
    return made;
}

CMidiRect* CMidiViewBase::FindRect(const CMidiTrackEvent& event)
{
    // The rectangle that the event knows may belong to an outdated layout, so that is renewed
    // first.
    EnsureLayout();
    return static_cast<CMidiRect*>(event.GetViewRect(this));
}

const CMidiViewBase::Row* CMidiViewBase::GetFirstShownRow() const
{
    return GetFirstRow() < int(rows.size()) && !rows[GetFirstRow()].empty() ? &rows[GetFirstRow()] : nullptr;
}

void CMidiViewBase::VisitColumns(const Row& row, const CRect& area,
                                 const std::function<void(CMidiMeasureRect&)>& visit) const
{
    // The binary search relies on the row running from left to right. The area is in content
    // pixels, and rectangles that just touch it are visited too.
    const auto liesBefore = [&](const auto& rect) { return ScaleValue(rect->right, scales.x) < area.left; };
    for (auto rect = std::partition_point(row.begin(), row.end(), liesBefore);
         rect != row.end() && ScaleValue((*rect)->left, scales.x) <= area.right; ++rect)
        visit(**rect);
}

// Visits the rectangles as they stand and does not renew a stale layout; callers see to that
// first. All rectangles of a row share top and height, so the first one decides whether the row is
// in the area.
void CMidiViewBase::VisitMeasureRects(const CRect& area, const std::function<void(CMidiMeasureRect&)>& visit) const
{
    for (const Row& row : rows) {
        const CRect first = row.empty() ? CRect() : scales.ToPixels(*row.front());
        if (first.top <= area.bottom && first.bottom >= area.top)
            VisitColumns(row, area, visit);
    }
}

void CMidiViewBase::InvalidateRect(const CMidiRect& rect)
{
    CRect area = GetDeviceBounds(rect);
    area.Grow(EventOutlineReach, EventOutlineReach);
    UpdateRect(area);
}

// Geometry

CRect CMidiViewBase::GetPlotArea() const
{
    const CRect window = GetClientArea();
    return {GetHeaderWidth(), GetRulerHeight(), window.right, window.bottom};
}

// The window position of tick 0 in the top row: with 50 by 20 pixels reserved and a scroll
// position of 100 across and 0 down, it is (-50, 20).
CPoint CMidiViewBase::GetContentOrigin() { return CPoint() + reserved - GetDeviceScrollPosition(); }

CPoint CMidiViewBase::TimeToDevice(CPoint logical) { return scales.ToPixels(logical) + GetContentOrigin(); }

CPoint CMidiViewBase::DeviceToTime(CPoint device)
{
    const CPoint content = device - GetContentOrigin();
    const auto divide = [](int pixels, double scale) {
        // Clamped while still a double, because converting a value outside the range of int is
        // undefined, and a small scale makes large quotients: 1000 pixels at 0.01 are 100000
        // ticks.
        return int(std::clamp<double>(pixels / scale, -1e8, MostTicks));
    };
    return {divide(content.x, scales.x), divide(content.y, scales.y)};
}

CRect CMidiViewBase::LogicalRectToDevice(const CRect& logical)
{
    return scales.ToPixels(logical).Moved(GetContentOrigin());
}

int CMidiViewBase::FindRowAtPoint(int y)
{
    const int units = DeviceToTime({0, y}).y;
    const int row = GetFirstRow() + units / GetRowHeight();
    // With a first row of 1 and a height of 20, 45 units down is row 3. The sign needs its own
    // test, since division rounds towards zero and -5 / 20 would pass for the first row.
    return units >= 0 && row < GetRowCount() ? row : -1;
}

CSize CMidiViewBase::GetContentSize() const
{
    return scales.ToPixels(CPoint(contentLength, std::max(GetRowCount() - GetFirstRow(), 0) * GetRowHeight()));
}

// Two panes scroll equally far, though the vertical scroll bar makes one of them narrower.
void CMidiViewBase::UpdateExtents()
{
    if (part != nullptr && !IsReady())
        return;
    contentLength = part != nullptr ? part->GetEndTime() : 0;
    CSize extents = GetContentSize();
    // If this pane is 800 pixels wide and the other 785, this one gets 15 more, and both can
    // scroll to the same last position. The narrower one gets nothing.
    if (const CMidiViewBase* other = FindPairedFrame() != nullptr ? FindPairedFrame()->GetOtherPane(*this) : nullptr)
        extents.cx += std::max(GetClientArea().Width() - other->GetClientArea().Width(), 0);
    // Rounded up so that small scales do not give a step of 0.
    SetScrollExtents(extents, {int(std::ceil(scales.x)), int(std::ceil(GetRowHeight() * scales.y / 2))});
}

void CMidiViewBase::OnSize(uint32_t kind, int width, int height)
{
    UpdateExtents();
    CMidiScrView::OnSize(kind, width, height);
    if (CMidiFrame* frame = FindPairedFrame())
        frame->SyncScrollToOtherPane(*this);
}

void CMidiViewBase::SetHorizontalScale(double x)
{
    scales.x = std::clamp(x, LeastHorizontalScale, MostHorizontalScale);
    UpdateExtents();
    if (CMidiFrame* frame = FindPairedFrame())
        frame->SyncScrollToOtherPane(*this);
}

// Updates neither extents nor window; a caller that uses it alone has to do so.
void CMidiViewBase::SetVerticalScale(double y) { scales.y = std::clamp(y, leastVerticalScale, MostVerticalScale); }

void CMidiViewBase::SetScales(MidiScales wanted)
{
    // The vertical scale goes first because SetHorizontalScale then updates the extents for both.
    SetVerticalScale(wanted.y);
    SetHorizontalScale(wanted.x);
    Invalidate();
}

// Brings the place at the given point to the middle of the plot area. At content pixel 300, going
// from scale 0.5 to 1 moves it to 600, and a plot 400 wide scrolls to 400. The new position uses
// the scales as they were clamped, not as they were wanted.
void CMidiViewBase::ZoomAt(MidiScales wanted, CPoint device)
{
    const CPoint content = device - GetContentOrigin();
    const MidiScales old = scales;
    SetScales(wanted);
    const CRect plot = GetPlotArea();
    ScrollToPosition({ScaleValue(content.x / old.x, scales.x) - plot.Width() / 2,
                      ScaleValue(content.y / old.y, scales.y) - plot.Height() / 2});
}

void CMidiViewBase::OnControlWheelUp() { ZoomAt({scales.x * 2, scales.y * 2}, GetClientArea().Center()); }

void CMidiViewBase::OnControlWheelDown() { ZoomAt({scales.x / 2, scales.y / 2}, GetClientArea().Center()); }

void CMidiViewBase::SetRulerHeight(int pixels)
{
    reserved.cy = std::max(pixels, NarrowestBand);
    UpdateExtents();
    Invalidate();
}

void CMidiViewBase::SetHeaderWidth(int pixels)
{
    reserved.cx = std::max(pixels, NarrowestBand);
    UpdateExtents();
    Invalidate();
    if (CMidiFrame* frame = FindPairedFrame())
        frame->SyncScrollToOtherPane(*this);
}

// Scrolling

bool CMidiViewBase::ScrollByOffset(CSize offset, bool doScroll)
{
    const bool moves = CMidiScrView::ScrollByOffset(offset, doScroll);
    // A mere test of whether scrolling is possible, or a vertical move, does not concern the other
    // pane.
    if (CMidiFrame* frame = moves && doScroll && offset.cx != 0 ? FindPairedFrame() : nullptr)
        frame->SyncScrollToOtherPane(*this);
    return moves;
}

void CMidiViewBase::OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar)
{
    if (scrollBar != nullptr && scrollBar != GetScrollBarControl(0))
        return; // the pane whose bar it is takes this one along
    CMidiScrView::OnHorizontalScroll(code, position, scrollBar);
    Invalidate();
    if (CMidiFrame* frame = FindPairedFrame())
        frame->SyncScrollToOtherPane(*this);
    if (part != nullptr && TheApp().GetBool(app_setting::SynchronizeMidiViews)) {
        CSynchronizeHint news;
        // The time beside the header, where the visible contents begin. The hint lives on the
        // stack, so receivers must not keep its address.
        news.time = DeviceToTime(GetPlotArea().TopLeft()).x;
        news.partIndex = part->GetIndex();
        GetDocument()->NotifyAllViews(this, MidiHint::ViewScrolled, &news);
    }
}

// Playing

void CMidiViewBase::ShowSoundingNote(const CPlayHighlight& news)
{
    // A hidden view with a stale layout is not rebuilt just to light a note.
    if (!IsReady() || (isStale && !IsVisible()))
        return;
    // In notated mode the rectangles stand for the written events, so the note that sounds is
    // traced back to its origin.
    if (CMidiRect* rect = FindRect(IsNotatedMode() ? *news.note.GetOriginEvent() : news.note)) {
        rect->ChangeHighlight(news.on);
        InvalidateRect(*rect);
    }
}

void CMidiViewBase::FollowPlayTime(const CPlayTimeHint& news)
{
    if (!news.playing)
        return InvalidateLayout(); // new rectangles are dark
    // Times before the start of the part all become -1, which shows no cursor.
    const int32_t time = std::max(news.GetPartPosition(part), -1);
    const int x = TimeToDevice({time, 0}).x;
    // While the user drags, the view does not scroll away under the mouse, except when shuttling.
    const bool isUsersTurn = IsTracking() && tracking != Tracking::Shuttle;
    if (time >= 0 && !isUsersTurn && (x < GetHeaderWidth() || x >= GetClientArea().right))
        ScrollToPlayPosition(time, news.forward, news.scrubbing);
    // Comes after the scrolling, because the strip to repaint depends on the scroll position.
    ShowPlayPosition(time);
}

/// Playing turns a page. Scrubbing only brings the place a little way in from the edge that it has crossed.
void CMidiViewBase::ScrollToPlayPosition(int32_t time, bool forward, bool scrubbing)
{
    const int margin = scrubbing ? GetClientArea().Width() / 10 : 0;
    // In a window 1000 wide with a plot of 950, playing forward puts the place at 0 and backward
    // at 949. Scrubbing has a margin of 100 and swaps the sides: forward gives 849, backward 100.
    const int fromLeft = forward != scrubbing ? margin : GetPlotArea().Width() - 1 - margin;
    ScrollAcrossTo(ScaleValue(time, scales.x) - fromLeft);
}

void CMidiViewBase::ShowPlayPosition(int32_t time)
{
    // Repaints one pixel column at the old and one at the new place. The exchange stores the new
    // time and yields the old one; a negative time has no column, so -1 removes the cursor.
    for (const int32_t changed : {std::exchange(playCursor, time), time})
        if (const int x = TimeToDevice({changed, 0}).x; changed >= 0)
            UpdateRect({x, 0, x + 1, GetClientArea().bottom});
}

} // namespace vx
