/*
 * Turns one track into the bars, keyboard and program change marks of a piano roll and paints
 * them. Keys count upwards while rows count downwards, so TopOfKey and KeyAtY convert between them
 * for layout, painting and the mouse. RebuildLayout makes one measure row as high as the keyboard
 * for the notes, and a second row, kept apart, for the marks. The marks have a vertical scale and
 * origin of their own, so whatever measures or draws them must use GetMarkScales and
 * GetMarkOrigin.
 */
#include "UI/MidiViews/MidiPianoRoll.h"

#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/NoteNames.h"
#include "Score/ScoreUnits.h"

namespace vx {

namespace {

constexpr int KeyboardWidth = 100;
constexpr int KeyBorderWidth = 2;
constexpr int MostKeyNamePoints = 20;
constexpr CMidiTrack::NoteRange KeysOfEmptyTrack = {48, 72};
constexpr double MarkShareOfRuler = 0.55;

} // namespace

CMidiPianoRoll::CMidiPianoRoll()
{
    reserved.cx = KeyboardWidth;
    scales = {0.25, 0.1};
    leastVerticalScale = 0.02;
}

// Geometry

bool CMidiPianoRoll::IsBlackKey(int key)
{
    constexpr bool Black[] = {false, true, false, true, false, false, true, false, true, false, true, false};
    // The range test comes first because callers may ask for a key beyond either end:
    // DrawRowHeader asks for key -1 in the lowest row.
    return key >= 0 && key < KeyCount && Black[key % std::size(Black)];
}

int CMidiPianoRoll::KeyAtY(int y) { return MostMidiData - DeviceToTime({0, y}).y / RowUnits; }

// Horizontally the marks follow the zoom of the notes; vertically they depend on the ruler alone.
// In a ruler of 40 pixels a mark starts at 20 and is 22 high, so its tip reaches 2 pixels below
// the ruler.
MidiScales CMidiPianoRoll::GetMarkScales() const { return {scales.x, GetRulerHeight() * MarkShareOfRuler / RowUnits}; }

CPoint CMidiPianoRoll::GetMarkOrigin() { return {GetContentOrigin().x, GetRulerHeight() / 2}; }

CRect CMidiPianoRoll::GetDeviceBounds(const CMidiRect& rect)
{
    const auto* mark = dynamic_cast<const CMidiPChRect*>(&rect);
    return mark != nullptr ? mark->GetDeviceRect(GetMarkScales()).Moved(GetMarkOrigin())
                           : CMidiNoteView::GetDeviceBounds(rect);
}

void CMidiPianoRoll::OnTrackChanged() { FitKeyRange(); }

void CMidiPianoRoll::OnSize(uint32_t kind, int width, int height)
{
    CMidiNoteView::OnSize(kind, width, height);
    // After the first paint a new size leaves the zoom and the scroll position as the user set
    // them.
    if (awaitsFirstPaint)
        FitKeyRange();
}

/// The notes fill the plot, with half a key to spare above and below.
void CMidiPianoRoll::FitKeyRange()
{
    if (GetTrack() == nullptr || !IsReady())
        return;
    CMidiTrack::NoteRange range = GetTrack()->GetNoteRange();
    if (range.lowest < 0)
        range = KeysOfEmptyTrack;
    // Keys 48 to 72 are 25 rows, and the two spare halves make 26.
    const int keys = std::min(range.highest - range.lowest + 2, KeyCount);
    SetScales({scales.x, double(GetPlotArea().Height()) / (keys * RowUnits)});
    // This reads scales.y after SetScales, because the scroll position is in pixels of the new
    // scale.
    ScrollToPosition({GetDeviceScrollPosition().x, ScaleValue(TopOfKey(range.highest) - RowUnits / 2, scales.y)});
}

// The rectangles

void CMidiPianoRoll::RebuildLayout()
{
    programChanges.clear();
    if (GetTrack() == nullptr)
        return;
    rows.push_back(LayOutRow(0, 0, KeyCount * RowUnits, [&](CMidiMeasureRect& rect, CMidiMeasure& measure) {
        FillMeasureRect(rect, measure, 0);
    }));
    programChanges = LayOutRow(0, 0, RowUnits, [](CMidiMeasureRect& rect, CMidiMeasure& measure) {
        for (const auto& event : measure.GetEvents()) {
            const int32_t x = event->GetKind() == status::ProgramChange ? rect.FindPositionOf(*event) : -1;
            if (x < 0)
                continue;
            // The mark has no width in time units. GetDeviceRect widens it in pixels, so that the
            // horizontal zoom does not stretch it.
            CMidiRect& mark = rect.AddRect<CMidiPChRect>({x, 0, x, RowUnits}, *event);
            if (event->GetInstrument() != nullptr)
                mark.fillColour = event->GetInstrument()->GetColour();
        }
    });
}

void CMidiPianoRoll::FillMeasureRect(CMidiMeasureRect& rect, CMidiMeasure& measure, int)
{
    rect.outlined = true;
    AddNoteRects(rect, measure, [&](const CMidiNote& note) {
        // A velocity of MostMidiData fills the whole row, and LeastNoteUnits keeps the softest
        // note visible.
        const int half = std::max(note.GetVelocity(GetValueMode()) * RowUnits / MostMidiData, LeastNoteUnits) / 2;
        const int middle = TopOfKey(note.GetPitch()) + RowUnits / 2;
        return NoteHeights{middle - half, middle + half};
    });
}

// Painting

void CMidiPianoRoll::DrawView(CDC& dc, const CRect& area)
{
    awaitsFirstPaint = false;
    CMidiNoteView::DrawView(dc, area);
    DrawProgramChanges(dc, area);
}

/// White keys meet in the middle of the black one between them.
void CMidiPianoRoll::DrawRowHeader(CDC& dc, int top, int bottom, int row)
{
    const int key = MostMidiData - row;
    const int width = GetHeaderWidth();
    if (IsBlackKey(key)) {
        DrawLevelLine(dc, 0, width, (top + bottom) / 2, midi_colour::Black, KeyBorderWidth);
        FillPixels(dc, {0, top, GetBlackKeyWidth(), bottom}, midi_colour::Black);
    }
    else if (!IsBlackKey(key - 1)) {
        // Two white keys are neighbours only where the key below is not black, as at F above E and
        // C above B.
        DrawLevelLine(dc, 0, width, bottom, midi_colour::Black, KeyBorderWidth);
    }
    // The name stands beside the black keys, where C reaches half way up C sharp.
    const int fontHeight =
        std::min(GetHeaderFontHeight(RowUnits * 3 / 2, MostKeyNamePoints), (width - GetBlackKeyWidth()) / 2);
    if (key % SemitonesInOctave == 0)
        DrawLabel(dc, MidiNoteName(key), {3, top - (bottom - top) / 2, width - 4, bottom}, fontHeight, Qt::AlignRight);
}

void CMidiPianoRoll::DrawProgramChanges(CDC& dc, const CRect& area)
{
    const CRect window = GetClientArea();
    const ClippedDrawing besideKeys(dc, {GetHeaderWidth(), 0, window.right, window.bottom}, GetMarkOrigin());
    CRect reach = area;
    // A mark is wider than its place in time, so one just outside the area may still reach into
    // it.
    reach.Grow(GetRulerHeight(), 0);
    VisitColumns(programChanges, reach, [&](const CMidiMeasureRect& measure) {
        for (const auto& mark : measure.GetRects())
            mark->Draw(dc, GetMarkScales(), false);
    });
}

} // namespace vx
