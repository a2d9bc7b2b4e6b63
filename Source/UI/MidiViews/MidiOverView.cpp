/*
 * Shows all tracks of a part as rows, with a vertical scale for each row that fits the range of
 * its notes. RebuildLayout works these scales out, and placing the bars, finding the height of a
 * key and dragging all read them. The names on the left act as handles: a click selects the track,
 * a double click opens it in a piano roll, and the right button opens its dialog. Mouse events
 * elsewhere go on to the base class. The commands carry conditions of their own, on which some of
 * the handlers rely.
 */
#include "UI/MidiViews/MidiOverView.h"

#include "App/Vexmora4App.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "Score/ScoreUnits.h"
#include "UI/Dialogs/Midi/MidiTrackDialog.h"
#include "UI/MidiViews/MidiViewCommands.h"

#include <cmath>

namespace vx {

namespace {

constexpr int TrackNamesWidth = 140;
constexpr int TrackNameUnits = 128;
constexpr int MostTrackNamePoints = 100;
constexpr int HeaderWidthsInFontHeight = 10; // leaves room for a name of some eighteen letters
constexpr int KeysBesideOctaves = 2;

} // namespace

CMidiOverView::CMidiOverView()
{
    reserved.cx = TrackNamesWidth;
    // A quarter of a pixel for a tick and for a vertical unit, which makes a row of 256 units 64
    // pixels high.
    scales = {0.25, 0.25};
    plotColour = midi_colour::White;
}

// What it shows

void CMidiOverView::SetPart(CMidiPart* newPart)
{
    // Where the first track holds music it has to be visible, even if the view was hiding the
    // first track of the former part.
    if (newPart != nullptr && IsMusicTrack(newPart->GetFirstTrack()))
        showsFirstTrack = true;
    CMidiNoteView::SetPart(newPart);
}

int CMidiOverView::GetRowCount() const { return GetPart() != nullptr ? GetPart()->GetTrackCount() : 0; }

CMidiMeasure* CMidiOverView::GetRowMeasure(const CMidiSystem& system, int row) const { return system.GetMeasure(row); }

void CMidiOverView::RebuildLayout()
{
    // A row that took on a new range during a drag would pull the keys from under the pointer.
    if (!IsDraggingEvent() || int(keyScales.size()) != GetRowCount()) {
        keyScales.clear();
        for (int row = 0; row < GetRowCount(); ++row) {
            const CMidiTrack::NoteRange range = GetPart()->GetTrack(row)->GetNoteRange();
            // The range is widened to whole octaves and two keys more on either side. Notes from
            // 50 to 70 give 46 to 74, so 28 keys share the 256 units of the row, about 9.14 each.
            const int lowest = range.lowest / SemitonesInOctave * SemitonesInOctave - KeysBesideOctaves;
            const int highest = (range.highest / SemitonesInOctave + 1) * SemitonesInOctave + KeysBesideOctaves;
            keyScales.push_back({lowest, double(RowUnits) / (highest - lowest)});
        }
    }
    // Comes after the scales, which FillMeasureRect needs.
    CMidiNoteView::RebuildLayout();
}

/// A bar is two keys high, and stays inside its row.
void CMidiOverView::FillMeasureRect(CMidiMeasureRect& rect, CMidiMeasure& measure, int row)
{
    const KeyScale scale = keyScales[row];
    AddNoteRects(rect, measure, [&](const CMidiNote& note) {
        // Heights count downwards from the top of the row, keys upwards from the lowest. With the
        // scale from 46 to 74, key 60 gets a bar from 119 to 138.
        const auto heightOf = [&](int key) { return RowUnits - int((key - scale.lowest) * scale.units); };
        NoteHeights bar = {heightOf(note.GetPitch() + 1), heightOf(note.GetPitch() - 1)};
        // In a row with a wide range two keys can be too thin to see or grasp, so the bar grows by
        // 3 units on both sides.
        if (bar.bottom - bar.top < LeastNoteUnits)
            bar = {bar.top - LeastNoteUnits / 2, bar.bottom + LeastNoteUnits / 2};
        // Moves the bar back without changing its height: a top of -4 shifts it down by 4, and a
        // bottom of 259 shifts it up by 3.
        const int shift = std::max(-bar.top, 0) - std::max(bar.bottom - RowUnits, 0);
        return NoteHeights{bar.top + shift, bar.bottom + shift};
    });
}

int CMidiOverView::KeyToDeviceY(int key, int row)
{
    // The scales read below are made with the layout, which may be out of date.
    EnsureLayout();
    // Rows are counted from the first one shown, so a hidden first track takes up no height.
    const int bottom = (row - GetFirstRow() + 1) * RowUnits;
    return TimeToDevice({0, bottom - int((key - keyScales[row].lowest) * keyScales[row].units)}).y;
}

void CMidiOverView::DrawRowHeader(CDC& dc, int top, int bottom, int row)
{
    DrawLevelLine(dc, 0, GetHeaderWidth(), bottom, midi_colour::Black, 2);
    CRect cell(0, top, GetHeaderWidth(), bottom);
    cell.Shrink(3, 3);
    // The font follows the zoom, but not beyond a tenth of the header's width: 14 pixels for a
    // header of 140.
    const int fontHeight =
        std::min(GetHeaderFontHeight(TrackNameUnits, MostTrackNamePoints), GetHeaderWidth() / HeaderWidthsInFontHeight);
    DrawLabel(dc, GetPart()->GetTrack(row)->GetDisplayName(true), cell, fontHeight, Qt::AlignLeft);
}

// The mouse

CMidiViewBase::Hover CMidiOverView::FindHover(CPoint point)
{
    Hover found = CMidiNoteView::FindHover(point);
    // As a result no velocity drag starts from this view, and these edges move the note like its
    // body.
    if (found.zone == HitZone::Top || found.zone == HitZone::Bottom)
        found.zone = HitZone::Body; // bars do not show their velocity here
    return found;
}

/// The key whose line is nearest. A bar covers three such lines, so the pointer counts from where it took hold.
int CMidiOverView::FindDraggedKey(const CMidiNote& note, int keyAtPress, CPoint from, CPoint to)
{
    EnsureLayout();
    // Upwards is positive. At a scale of 0.25 and 8 units for a key, 10 pixels are 40 units and so
    // 5 keys. The row's scale must not change meanwhile, which RebuildLayout sees to.
    return keyAtPress + int(std::lround((from.y - to.y) / scales.y / keyScales[note.GetTrack()->GetIndex()].units));
}

CMidiTrack* CMidiOverView::FindTrackByName(CPoint point)
{
    const bool isOnNames = point.x < GetHeaderWidth() && point.y > GetRulerHeight();
    // Null also while the view is not ready, is zooming or is tracking the mouse; the callers then
    // leave the event to the base class.
    return isOnNames && IsReady() && !IsZooming() && !IsTracking() ? GetPart()->GetTrack(FindRowAtPoint(point.y))
                                                                   : nullptr;
}

void CMidiOverView::OnClick(CPoint point)
{
    CMidiTrack* track = FindTrackByName(point);
    if (track == nullptr)
        return CMidiNoteView::OnClick(point);
    // Clears the whole document, as a selection may lie in another part.
    GetMidi()->DeselectAll(true);
    track->SelectAll(true);
    ShowSelectionChange();
}

void CMidiOverView::OnLeftButtonDoubleClick(uint32_t flags, CPoint point)
{
    CMidiTrack* track = FindTrackByName(point);
    if (track == nullptr)
        return CMidiNoteView::OnLeftButtonDoubleClick(flags, point);
    // Takes back the selection that a click on the name makes.
    track->DeselectAll(true);
    ShowSelectionChange();
    TheApp().OpenMidiView(*GetMidiDocument(), MidiViewKind::PianoRoll, GetPart(), track);
}

void CMidiOverView::OnRightButtonUp(uint32_t flags, CPoint point)
{
    if (CMidiTrack* track = FindTrackByName(point))
        CMidiTrackDialog(*track, this).RunModal();
    else
        CMidiNoteView::OnRightButtonUp(flags, point);
}

// Commands

void CMidiOverView::RegisterCommands()
{
    using View = CMidiOverView;
    // Reading and copying work in either mode, but changing the notes needs the notated one.
    const auto mayEdit = [](View& view) { return view.IsNotatedMode() && view.HasSelection(); };
    const auto stepToPart = [](CommandId command, CMidiPart* (CMidi::*onward)(const CMidiPart*) const) {
        const auto find = [=](View& view) {
            return view.IsReady() ? (view.GetMidi()->*onward)(view.GetPart()) : nullptr;
        };
        // The search serves both as the action and as its condition, so there is nothing to step
        // to at the last or first part, and SetPart is not given null.
        return MidiEditCommand<View>(
            command, [=](View& view) { view.SetPart(find(view)); }, find);
    };
    RegisterCommandTable<View>(
        CommandTarget::View,
        {
            {commands::ShowFirstTrack, &View::OnToggleFirstTrack,
             [](View* view, CCmdUI* ui) {
                 // Without leading tracks in the document there is nothing to hide.
                 ui->SetEnabled(view->IsReady() && HasLeadingTracks(*view->GetMidi()));
                 ui->SetChecked(view->showsFirstTrack);
             }},
            stepToPart(commands::NextPage, &CMidi::GetNextPart),
            stepToPart(commands::PreviousPage, &CMidi::GetPreviousPart),
            MidiEditCommand<View>(commands::Copy, &View::CopyPart, &View::HasSelection),
            MidiEditCommand<View>(commands::Cut, &View::Cut, mayEdit),
            MidiEditCommand<View>(commands::Delete, &View::Erase, mayEdit),
            MidiEditCommand<View>(
                commands::Paste, [](View& view) { view.Paste(view.GetPasteTime()); }, &View::MayPaste),
            MidiEditCommand<View>(
                commands::PasteSpecial,
                [](View& view) { view.PasteSpecial(view.GetPasteTime(), TheApp().GetMidiClipboard().GetFirstTrack()); },
                &View::MayPaste),
            MidiEditCommand<View>(commands::VelocityAndDuration, &View::ScaleVelocityDuration, mayEdit),
            MidiEditCommand<View>(commands::SelectAll, &View::OnSelectAll, &View::IsReady),
            MidiEditCommand<View>(commands::DeleteTrack, &View::OnDeleteTrack,
                                  [](View& view) {
                                      const CMidiTrack* track = view.IsReady() ? view.GetSelectedTrack() : nullptr;
                                      return track != nullptr && view.GetPart()->CanDeleteTrack(*track);
                                  }),
        });
}

bool CMidiOverView::HasSelection() const { return IsReady() && GetPart()->HasSelection(); }

CMidiTrack* CMidiOverView::GetSelectedTrack() const
{
    CMidiTrack* selected = nullptr;
    // Starts at the first row shown, so a hidden track is not found even if it is selected.
    for (int row = GetFirstRow(); row < GetRowCount(); ++row) {
        if (CMidiTrack* track = GetPart()->GetTrack(row); track->IsSelected()) {
            // Two selected tracks count as none, because the caller needs a single one.
            if (selected != nullptr)
                return nullptr;
            selected = track;
        }
    }
    return selected;
}

void CMidiOverView::OnToggleFirstTrack()
{
    // The rows are about to change their places, so a drag cannot go on over them.
    EndDrag();
    showsFirstTrack = !showsFirstTrack;
    InvalidateLayout();
}

void CMidiOverView::OnSnap(int command)
{
    // Closes the drag's step of the history before the selection is snapped.
    EndDrag();
    CMidiNoteView::OnSnap(command);
    if (IsReady() && IsNotatedMode())
        SnapSelection();
}

void CMidiOverView::OnSelectAll()
{
    GetMidi()->DeselectAll(true);
    GetPart()->SelectAll(true);
    ShowSelectionChange();
}

void CMidiOverView::OnDeleteTrack()
{
    // Relies on the condition of the command, which holds while exactly one visible track is
    // selected and the part can do without it.
    GetSelectedTrack()->DeleteWithUndo(GetTransaction());
    ShowMidiEdit(*GetMidi());
}

} // namespace vx
