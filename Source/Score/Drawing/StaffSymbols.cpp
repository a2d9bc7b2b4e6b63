/*
 * Draws the signs that stand on a single staff: the lines of a measure with their background, long
 * rests, clefs, key and time signatures, and outlined text. Callers give layout x and staff
 * positions; the context turns these into device coordinates for its current staff, so that staff
 * and the x origin must be set beforehand. Each drawing function first asks for the staff fonts
 * and draws nothing if it is refused. Since each sets the font size for itself, the smaller size
 * that a clef's digit or a tablature time signature leaves behind does not carry over to the next
 * sign.
 */
#include "Score/Drawing/StaffSymbols.h"

#include "Framework/Core/String.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Layout/SignTable.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

constexpr int MiddleLine = NotePositionAt(4);

// The numbers are offsets of the digit in staff spaces: to the right, down for the full size, and
// down for the reduced size. Device y grows downwards, so negative values put the digit higher.
constexpr OctaveClef OctaveClefs[] = {
    {ClefGlyph::TrebleUp, ClefGlyph::Treble, "8", 1.65, -4.35, -3.25},
    {ClefGlyph::TrebleDown, ClefGlyph::Treble, "8", 1.15, 4.05, 3.05},
    {ClefGlyph::BassUp, ClefGlyph::Bass, "8", 1, -1.15, -1.15},
    {ClefGlyph::BassDown, ClefGlyph::Bass, "8", 0.9, 4.6, 4.25},
};
constexpr double ReducedClef = 0.75;

// Selection wins over a rhythm error. The error colour is also withheld in black and white and off
// screen, whatever the caller has set.
std::optional<ScoreColour> BackgroundOf(const ScoreDrawContext& context, const MeasureLines& lines)
{
    if (lines.selected)
        return ScoreColour::SelectedMeasure;
    if (lines.rhythmError && !context.IsBlackAndWhite() && !context.IsNotScreen())
        return ScoreColour::Error;
    return std::nullopt;
}

} // namespace

void DrawMeasureStaffLines(ScoreDrawContext& context, const MeasureLines& lines)
{
    if (!context.UseStaffFonts())
        return;
    const StaffLineRecord& staff = context.GetStaffRecord();
    const int left = context.DeviceX(0);
    const int right = context.DeviceX(lines.width);
    // The box is filled before the lines so that it does not cover them, and its colour is popped
    // again so that they keep the present one.
    if (const std::optional<ScoreColour> background = BackgroundOf(context, lines)) {
        context.PushTextColour(context.GetColour(*background));
        Ink(*context.GetDC()).FillBox(left, staff.y, right, staff.BottomY());
        context.PopTextColours();
    }

    constexpr int LinesInMask = 32;
    Ink ink(*context.GetDC());
    // Bit 0 of the mask is the lowest line: a mask of 5 hides the first and third from below.
    // Lines from the 33rd on have no bit and are shown, as shifting by the full width would be
    // undefined. Neighbouring lines are two positions apart.
    for (int line = 0; line < lines.lineCount; ++line)
        if (line >= LinesInMask || (lines.hiddenLines >> line & 1) == 0)
            ink.LevelLine(left, right + 1, context.DeviceYOfPosition(lines.bottomLine + 2 * line),
                          context.ThinStroke());
    if (lines.repeatsLastMeasure)
        context.PutMeasureRest((left + right) / 2.0, context.InkYOfPosition(MiddleLine));
}

/// A thick bar between two strokes fills the measure but for some room at its ends.
void DrawMultiMeasureRest(ScoreDrawContext& context, int left, int right, int count)
{
    constexpr double RoomAtEnds = 1.5, HalfThickness = 0.35; // in staff spaces
    if (!context.UseStaffFonts())
        return;
    // From position 2 to position 6 is two staff spaces, hence the halving below to get one.
    const int top = context.DeviceYOfPosition(NotePositionAt(6)), bottom = context.DeviceYOfPosition(NotePositionAt(2));
    const double space = (bottom - top) / 2.0;
    const int centre = (context.DeviceX(left) + context.DeviceX(right)) / 2;
    // Half the length of the bar. With a space of 10, a measure 200 wide gives 100 - 15 = 85; one
    // only 40 wide would give 5, so the minimum of one space applies.
    const int half =
        std::max(int((context.DeviceX(right) - context.DeviceX(left)) / 2.0 - RoomAtEnds * space), int(space));
    // At least two pixels, so that the bar stays thicker than nothing at small sizes; a space of 8
    // gives 5.
    const int thickness = std::max(int(2 * HalfThickness * space), 2);
    Ink ink(*context.GetDC());
    ink.LevelLine(centre - half, centre + half, context.DeviceYOfPosition(MiddleLine), thickness);
    for (const int x : {centre - half, centre + half})
        ink.UprightLine(x, top, bottom + 1, context.ThinStroke());
    context.PutText(centre, context.InkYOfHeight(NumberOfLongRest.bottom), ScoreFont::MultiRests,
                    QString::number(count));
}

// Null means a clef without a digit. Otherwise the pointer leads into the constant table, so it
// stays valid and is not the caller's to free.
const OctaveClef* FindOctaveClef(ClefGlyph glyph)
{
    const auto found = std::find_if(std::begin(OctaveClefs), std::end(OctaveClefs),
                                    [=](const OctaveClef& clef) { return clef.glyph == glyph; });
    return found == std::end(OctaveClefs) ? nullptr : found;
}

void DrawClef(ScoreDrawContext& context, ClefGlyph glyph, int x, int position, bool reduced)
{
    if (!context.UseStaffFonts())
        return;
    const double left = context.DeviceX(x);
    const double y = context.InkYOfPosition(position);
    const OctaveClef* octave = FindOctaveClef(glyph);
    if (octave == nullptr) {
        context.PutClef(int(glyph), reduced, left, y);
        return;
    }
    context.PutClef(int(octave->plain), reduced, left, y);
    const int space = context.GetLineSpacing();
    const double size = reduced ? ReducedClef : 1;
    context.UseStaffFonts(qRound(space * size));
    // The sideways offset shrinks with the clef, while the reduced height has its own table value
    // and is not scaled again. For TrebleUp with a space of 10, the digit is 16.5 right and 43.5
    // up, or 12.375 right and 32.5 up when reduced.
    context.PutText(left + octave->right * space * size, y + (reduced ? octave->reducedDown : octave->down) * space,
                    ScoreFont::OctaveDigit, octave->digits);
}

void DrawOutlinedText(ScoreDrawContext& context, int x, int position, const CString& text)
{
    if (!context.UseStaffFonts())
        return;
    const double y = context.InkYOfPosition(position);
    // The stroke in paper colour goes first and clears a rim around the letters; in the other
    // order it would cover part of them.
    context.PushTextColour(context.GetColour(ScoreColour::Paper));
    context.PutOutlinedText(context.DeviceX(x), y, text, context.ThinStroke());
    context.PopTextColours();
    context.PutOutlinedText(context.DeviceX(x), y, text, 0);
}

void DrawKeySignature(ScoreDrawContext& context, int x, int accidental, const std::vector<int>& naturalPositions,
                      const std::vector<int>& positions)
{
    if (!context.UseStaffFonts())
        return;
    // The exact spacing is used because a rounded one would add up its error over several
    // accidentals.
    const double pitch = context.GetStaffRecord().exactLineSpacing;
    double middle = context.DeviceX(x) + pitch / 2;
    const auto putAll = [&](int code, const std::vector<int>& places) {
        for (const int position : places) {
            context.PutAccidental(middle, context.InkYOfPosition(position), code, false);
            middle += pitch;
        }
    };
    // Naturals come first, then half a space of gap if there were any. With a spacing of 10 and x
    // at 100, two naturals stand at 105 and 115, and the accidentals follow from 130.
    putAll(CNoteChunk::Natural, naturalPositions);
    if (!naturalPositions.empty())
        middle += pitch / 2;
    putAll(accidental, positions);
}

void DrawTimeSignature(ScoreDrawContext& context, int x, int numerator, int denominator, bool onTablature)
{
    const StaffLineRecord& staff = context.GetStaffRecord();
    if (!context.UseStaffFonts(onTablature ? staff.lineSpacing / 2 : staff.lineSpacing))
        return;
    // On tablature the signature is half as large and centred one and a half line spaces above the
    // top of the staff, clear of its lines.
    const double middle = onTablature ? staff.y - 1.5 * staff.lineSpacing : context.InkYOfPosition(MiddleLine);
    context.PutTimeSignature(context.DeviceX(x), middle, numerator, denominator);
}

} // namespace vx
