/*
 * Draws a chord grid and edits it by strokes of the mouse. A press records a stroke with its row
 * and string, moves shift the stroke's last string, and the release applies it to a copy of the
 * chord, which TakeEdit writes back before it calls onEdited. Drawing and hit testing both get
 * their geometry from MakeDrawer, so a click lands on what is shown.
 */
#include "UI/Dialogs/Chords/GuchCtrl.h"

#include "Framework/GDI/DC.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/GuitarChordDrawer.h"

#include <algorithm>

namespace vx {

namespace {

using Chord = CGuitarChunkData;

// The room around the grid, in distances between strings
constexpr double RoomLeft = 1;
constexpr double RoomRight = 8; // for the number of the first fret, in any language
constexpr double RoomAboveAndBelow = 2.5;

/// Takes away the barres in the row that touch any of these strings, and returns whether one was just these.
bool LiftBarres(Chord& chord, int row, size_t first, size_t last)
{
    bool wasSame = false;
    // A barre is kept under its first string, so the search starts at string 0: one that begins
    // left of the range may still reach into it. For strings 2 to 4, a barre from 0 to 2 is
    // cleared and one from 0 to 1 stays.
    for (size_t string = 0; string <= last; ++string) {
        const auto barre = chord.GetBarre(string);
        if (barre && barre->row == row && barre->lastString >= first) {
            wasSame = wasSame || (string == first && barre->lastString == last);
            chord.ClearBarre(string);
        }
    }
    return wasSame;
}

/// A barre presses all its strings, except those that a finger stops further up.
void ToggleBarre(Chord& chord, int row, size_t first, size_t last)
{
    // Only a barre over exactly these strings is toggled off. One that merely overlaps is replaced
    // by the new one.
    const bool lifts = LiftBarres(chord, row, first, last);
    for (size_t string = first; string <= last; ++string)
        if (chord.GetStringFret(string).row <= row)
            chord.SetStringFret(string, lifts ? 0 : row, lifts ? Chord::NoMark : Chord::Finger);
    if (!lifts) {
        chord.SetBarre(first, row);
        chord.SetBarreEnd(first, last);
    }
}

/// Returns the row of the highest barre across the string, or 0.
int RowOfBarreOver(const Chord& chord, size_t string)
{
    int row = 0;
    // Barres in several rows may cover the same string; the highest row counts.
    for (size_t first = 0; first <= string; ++first)
        if (const auto barre = chord.GetBarre(first); barre && barre->lastString >= string)
            row = std::max(row, barre->row);
    return row;
}

void ToggleFinger(Chord& chord, int row, size_t string)
{
    const auto [oldRow, oldMark] = chord.GetStringFret(string);
    // Above the nut a finger mark means an open string. A fretted or unmarked string becomes open,
    // an open one muted, a muted one unmarked.
    if (row == 0) {
        const Chord::Mark next = oldRow != 0 || oldMark == Chord::NoMark ? Chord::Finger
                                 : oldMark == Chord::Finger              ? Chord::Muted
                                                                         : Chord::NoMark;
        chord.SetStringFret(string, 0, next);
    }
    else if (row != oldRow) {
        chord.SetStringFret(string, row, Chord::Finger);
    }
    else {
        // The string falls back to the barre beneath it: a finger in row 3 over a barre in row 1
        // returns to row 1. A click on the barre's own row therefore changes nothing.
        const int barreRow = RowOfBarreOver(chord, string);
        chord.SetStringFret(string, barreRow, barreRow != 0 ? Chord::Finger : Chord::NoMark);
    }
}

} // namespace

CGuitarChordChunkDrawer CGuchCtrl::MakeDrawer(const CGuitarChunkData& shown) const
{
    const CRect area = GetClientArea();
    // The tighter direction decides. Six strings and five rows need 14 spacings across and 7.5
    // down, so an area of 140 by 90 gives min(10, 12) = 10.
    const double spacing = std::min(area.Width() / (RoomLeft + double(shown.GetStringCount()) - 1 + RoomRight),
                                    area.Height() / (shown.GetRowCount() + RoomAboveAndBelow));
    CGuitarChordChunkDrawer drawer(shown, "", document, CGuitarChordChunkDrawer::ScaleForStringSpacing(spacing));
    drawer.PlaceFromLeft(int(RoomLeft * spacing), int(area.Height() + spacing) / 2);
    return drawer;
}

CPoint CGuchCtrl::GetPlace(int string, int row) const
{
    const CGuitarChordChunkDrawer drawer = MakeDrawer(chord);
    return {drawer.GetStringX(string), (drawer.GetFretY(row - 1) + drawer.GetFretY(row)) / 2};
}

void CGuchCtrl::OnDraw(CDC& device)
{
    constexpr ColorRef Paper = 0xFFFFFF;
    device.FillRectColor(GetClientArea(), Paper);
    // A barre is previewed while it is dragged. A stroke on a single string shows nothing until
    // the release.
    const bool showsBarre = stroke && stroke->firstString != stroke->lastString;
    const CGuitarChunkData shown = showsBarre ? WithStroke() : chord;
    MakeDrawer(shown).Draw(device, setting::FretboardOnly);
}

// The mouse

size_t CGuchCtrl::NearestString(int x) const
{
    const int first = GetPlace(0, 0).x;
    const int spacing = GetPlace(1, 0).x - first;
    // Adding half a spacing rounds to the nearest string: with string 0 at 100 and a spacing of
    // 10, x = 124 gives 2 and x = 126 gives 3. The spacing must not be zero.
    return size_t(std::clamp((x - first + spacing / 2) / spacing, 0, int(chord.GetStringCount()) - 1));
}

std::optional<CGuchCtrl::Stroke> CGuchCtrl::BeginStrokeAt(CPoint point) const
{
    const CGuitarChordChunkDrawer drawer = MakeDrawer(chord);
    // Clicks count up to one string's distance beyond the outer strings.
    if (point.x <= drawer.GetStringX(-1) || point.x >= drawer.GetStringX(drawer.GetStringCount()))
        return std::nullopt;
    for (int row = 0; row < chord.GetRowCount(); ++row)
        if (point.y >= drawer.GetFretY(row - 1) && point.y < drawer.GetFretY(row))
            return Stroke{row, NearestString(point.x), NearestString(point.x)};
    return std::nullopt;
}

CGuitarChunkData CGuchCtrl::WithStroke() const
{
    CGuitarChunkData edited = chord;
    // The drag may run from right to left, so the ends are put in order first.
    const auto [first, last] = std::minmax(stroke->firstString, stroke->lastString);
    if (first == last)
        ToggleFinger(edited, stroke->row, first);
    else
        ToggleBarre(edited, stroke->row, first, last);
    return edited;
}

void CGuchCtrl::TakeEdit(const CGuitarChunkData& edited)
{
    // The stroke ends and the chord is written before onEdited runs, so the owner reads the
    // finished chord.
    stroke.reset();
    chord = edited;
    Invalidate();
    if (onEdited)
        onEdited();
}

void CGuchCtrl::OnLeftButtonDown(uint32_t, CPoint point) { stroke = BeginStrokeAt(point); }

void CGuchCtrl::OnMouseMove(uint32_t, CPoint point)
{
    // There is no barre above the nut, so a stroke in row 0 stays on its first string.
    if (!stroke || stroke->row == 0)
        return;
    stroke->lastString = NearestString(point.x);
    Invalidate();
}

void CGuchCtrl::OnLeftButtonUp(uint32_t flags, CPoint point)
{
    OnMouseMove(flags, point);
    if (stroke)
        TakeEdit(WithStroke());
}

void CGuchCtrl::OnRightButtonDown(uint32_t, CPoint point)
{
    const auto clicked = BeginStrokeAt(point);
    if (!clicked)
        return;
    CGuitarChunkData edited = chord;
    // Every barre that touches the string goes as a whole, in whatever row. The fingers on its
    // other strings stay.
    for (int row = 0; row < edited.GetRowCount(); ++row)
        LiftBarres(edited, row, clicked->firstString, clicked->firstString);
    edited.ClearStringEntry(clicked->firstString);
    TakeEdit(edited);
}

} // namespace vx
