// The music glyphs of the font set. Many stand higher in the font than the place that they mark on the staff: each
// function lowers the baseline by just that, in staff spaces.
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Drawing/ScoreFontSet.h"

#include "Framework/Core/String.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/InkFont.h"
#include "Score/Drawing/MusicGlyphs.h"
#include "Score/Drawing/StaffSymbols.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>

namespace vx {

namespace {

// Picks the code of a music glyph for a note, rest, mark or sign and works out where its baseline
// goes. Nearly all of it ends in PutGlyph, which aligns the glyph by its width and either fills
// its outline or writes it as a letter. Coda, segno and the letters of the tablature clef go
// through the text functions instead, as they have fonts of their own. Offsets are in staff spaces
// and grow with staffUnit, so SetFontScale has to come first.
constexpr int MostFlags = 5;
constexpr int MostWaves = 4000; // of one trill or arpeggio: far more than a page has room for

struct AccidentalGlyphs
{
    int code;
    uint8_t plain;
    uint8_t inParentheses;
    uint8_t small;
    uint8_t smallInParentheses;
};
constexpr AccidentalGlyphs Accidentals[] = {
    {CNoteChunk::Sharp, glyph::Sharp, 0xA0, 0xA5, 0xAA}, {CNoteChunk::DoubleSharp, 0x73, 0xA1, 0xA6, 0xAB},
    {CNoteChunk::Flat, glyph::Flat, 0xA2, 0xA7, 0xAC},   {CNoteChunk::DoubleFlat, 0x75, 0xA3, 0xA8, 0xAD},
    {CNoteChunk::Natural, 0x76, 0xA4, 0xA9, 0xAE},
};

// The exact code is compared before its sign: a code that equals a table entry gets the plain
// glyph, and one that only shares the sign gets the glyph in parentheses. Swapping the two tests
// could put parentheses around plain accidentals.
uint8_t AccidentalGlyph(int code, bool small)
{
    for (const AccidentalGlyphs& glyphs : Accidentals) {
        if (code == glyphs.code)
            return small ? glyphs.small : glyphs.plain;
        if (CNoteChunk::SignOf(code) == glyphs.code)
            return small ? glyphs.smallInParentheses : glyphs.inParentheses;
    }
    return glyph::None;
}

struct LoweredGlyph
{
    uint8_t code;
    // Added to y, so a negative value raises the glyph, as for the second rest below.
    double lowering;
};

/// From the breve on, for a rest on the middle line
constexpr LoweredGlyph Rests[] = {{0x62, 0},   {0x61, -1},  {0x63, 0},   {0x64, 1.5}, {0x65, 1},
                                  {0x66, 1.5}, {0x67, 1.5}, {0x68, 1.5}, {0x69, 2}};

constexpr uint8_t UpperFermata = 0x7C, LowerFermata = 0x7A;

struct ArticulationGlyphs
{
    uint8_t upper;
    uint8_t lower;
    double lowering;
    int steps = 2; ///< that it takes; 3 when it is higher than a staff space
};

// Without a default case a compiler can warn when a new kind is left out. The kinds that break get
// zero codes but still the usual 2 steps, which StepsOfMark passes on.
ArticulationGlyphs GlyphsOf(ArticulationKind kind)
{
    switch (kind) {
    case ArticulationKind::Staccato:
        return {glyph::Dot, glyph::Dot, 0.33};
    case ArticulationKind::Tenuto:
        return {glyph::Tenuto, glyph::Tenuto, 0.35};
    case ArticulationKind::Accent:
        return {glyph::Accent, glyph::Accent, 0};
    case ArticulationKind::StrongAccent:
        return {glyph::StrongAccentAbove, glyph::StrongAccentBelow, 0};
    case ArticulationKind::InvertedMordent:
        return {glyph::InvertedMordent, glyph::InvertedMordent, 0, 3};
    case ArticulationKind::Mordent:
        return {glyph::Mordent, glyph::Mordent, 0};
    case ArticulationKind::DownBow:
        return {glyph::DownBow, glyph::DownBow, 0, 3};
    case ArticulationKind::UpBow:
        return {glyph::UpBow, glyph::UpBow, 0, 3};
    case ArticulationKind::Turn:
        return {glyph::Turn, glyph::Turn, 0};
    case ArticulationKind::Tremolo1: // These are strokes through the stem,
    case ArticulationKind::Tremolo2:
    case ArticulationKind::Tremolo3:
    case ArticulationKind::Tremolo4:
    case ArticulationKind::Sforzato: // and these are letters.
    case ArticulationKind::Sforzando:
        break;
    }
    return {};
}

struct ClefGlyphs
{
    ClefGlyph clef;
    uint8_t full;
    uint8_t reduced;
    // Moves the glyph to the right, in staff spaces.
    double indent;
};
constexpr ClefGlyphs Clefs[] = {
    {ClefGlyph::Treble, 0x6F, 0x6C, 0},
    {ClefGlyph::Bass, 0x70, 0x6D, 0},
    {ClefGlyph::C, 0x71, 0x6E, 0},
    {ClefGlyph::Percussion, 0xB3, 0xB8, 1},
};

/// By the kind of the pedal mark
constexpr uint8_t PedalGlyphs[] = {0x59, 0x4B, 0x8A, 0x89, 0x88, 0x87, 0x86, 0x85, 0x84, 0x83, 0x82, 0x81};

// For glyphs that are drawn as text, in a font whose size the document may set.
CString GlyphAsText(uint8_t code) { return QString(MusicFontChar(code)); }

} // namespace

void ScoreFontSet::PutGlyph(double x, double baseline, uint8_t code, Align align)
{
    if (fontDevice == nullptr || code == glyph::None)
        return;
    // The width comes from the glyph table and not from a font, so both ways of drawing below
    // start at the same place.
    const QPointF start(StartOf(x, Spaces(GetGlyphWidth(code)), align), baseline);
    Ink ink(*fontDevice);
    // On pixels a letter would be moved to a whole row, and a head would miss its line. Elsewhere letters keep files
    // small.
    if (ink.IsOnPixels())
        ink.FillPath(GetGlyphOutline(code), start, staffUnit);
    else
        ink.Write(CreateFont(ScoreFont::Music), start, MusicFontChar(code));
}

// Notes and rests

void ScoreFontSet::PutNoteHead(double x, double y, int headKind, bool leftOfStem, bool open)
{
    constexpr int ShapeCount = 5;
    const uint8_t usual = open ? glyph::OpenHead : glyph::BlackHead;
    // Kinds 1 to 5 are shaped heads with codes in a row, so kind 3 is the first plus 2. For them
    // it makes no difference whether the head is open.
    const uint8_t code = headKind >= 1 && headKind <= ShapeCount ? glyph::FirstShapedHead + headKind - 1 : usual;
    // A head left of the stem ends at x, one right of it begins there.
    PutGlyph(x, y + Spaces(0.5), code, leftOfStem ? Align::Right : Align::Left);
}

void ScoreFontSet::PutLongNoteHead(double x, double y, int durationCode, bool leftOfStem)
{
    // Codes up to the breve get its head, and longer codes the whole note's.
    const LoweredGlyph head =
        durationCode <= duration::Breve ? LoweredGlyph{glyph::BreveHead, 0.75} : LoweredGlyph{glyph::WholeHead, 0.5};
    // Being wider than other heads, it reaches over the place of the stem.
    PutGlyph(x + Spaces(leftOfStem ? 0.25 : -0.25), y + Spaces(head.lowering), head.code,
             leftOfStem ? Align::Right : Align::Left);
}

void ScoreFontSet::PutSmallNoteHead(double x, double y, bool leftOfStem)
{
    PutGlyph(x, y + Spaces(0.25), glyph::SmallHead, leftOfStem ? Align::Right : Align::Left);
}

void ScoreFontSet::PutAccidental(double x, double y, int code, bool rightAligned)
{
    PutGlyph(x, y, AccidentalGlyph(code, false), rightAligned ? Align::Right : Align::Centre);
}

void ScoreFontSet::PutSmallAccidental(double x, double y, int code, bool rightAligned)
{
    PutGlyph(x, y, AccidentalGlyph(code, true), rightAligned ? Align::Right : Align::Centre);
}

void ScoreFontSet::PutFlag(double x, double stemEnd, int count, bool downStem)
{
    // The glyphs lie in a row by their number of flags. The clamp keeps the code within them: a
    // count of 0 draws one flag, and 7 draws five.
    const int index = std::clamp(count, 1, MostFlags) - 1;
    if (downStem)
        PutGlyph(x, stemEnd + Spaces(0.5), glyph::FirstDownFlag + index);
    else
        PutGlyph(x, stemEnd + Spaces(3), glyph::FirstUpFlag + index);
}

void ScoreFontSet::PutGraceFlag(double x, double stemEnd, int count, bool downStem, bool slashed)
{
    // For one to three flags up; the glyph for a stem down follows each.
    constexpr uint8_t plainFlags[] = {0xC9, 0xCB, 0xCD};
    constexpr uint8_t slashedFlags[] = {0x3A, 0xB4, 0xB6};
    const int index = std::clamp(count, 1, int(std::size(plainFlags))) - 1;
    // Two slashed flags on a stem down are 0xB4 + 1 = 0xB5. The baseline of these glyphs is the
    // stem's end itself, so nothing is lowered.
    PutGlyph(x, stemEnd, (slashed ? slashedFlags : plainFlags)[index] + (downStem ? 1 : 0));
}

void ScoreFontSet::PutStemTremolo(double x, double middle, int strokes)
{
    constexpr int MostStrokes = 4;
    constexpr double StrokeHeight = 0.6;
    strokes = std::clamp(strokes, 1, MostStrokes);
    // The baseline is the foot of the strokes, so half their height centres them: three strokes
    // are lowered by 0.9 spaces.
    PutGlyph(x, middle + Spaces(StrokeHeight * strokes / 2), glyph::FirstTremolo + strokes - 1, Align::Centre);
}

void ScoreFontSet::PutDot(double x, double y) { PutGlyph(x, y + Spaces(0.33), glyph::Dot, Align::Centre); }

void ScoreFontSet::PutRest(double x, double y, int durationCode)
{
    // The subtraction is unsigned, so a code before the breve wraps to a huge index. The one test
    // below thus turns away codes on both sides of the table.
    const size_t index = size_t(durationCode) - duration::Breve;
    if (index < std::size(Rests))
        PutGlyph(x, y + Spaces(Rests[index].lowering), Rests[index].code);
}

void ScoreFontSet::PutMeasureRest(double x, double y) { PutGlyph(x, y, glyph::RepeatLastMeasure, Align::Centre); }

void ScoreFontSet::PutArticulation(double x, double bottom, ArticulationKind kind, bool upper)
{
    const ArticulationGlyphs glyphs = GlyphsOf(kind);
    PutGlyph(x, bottom + Spaces(glyphs.lowering), upper ? glyphs.upper : glyphs.lower, Align::Centre);
}

void ScoreFontSet::PutFermata(double x, double bottom, bool upper)
{
    PutGlyph(x, bottom, upper ? UpperFermata : LowerFermata, Align::Centre);
}

int ScoreFontSet::StepsOfMark(std::optional<ArticulationKind> kind) { return kind ? GlyphsOf(*kind).steps : 3; }

// Signs

void ScoreFontSet::PutClef(int kind, bool small, double x, double y)
{
    for (const ClefGlyphs& glyphs : Clefs)
        if (int(glyphs.clef) == kind)
            PutGlyph(x + Spaces(glyphs.indent), y, small ? glyphs.reduced : glyphs.full);
    // This clef is not in the table, since it is made of three letters. They stand 1.625 spaces
    // apart, centred one space right of x, and have the same size when small is set.
    if (kind == int(ClefGlyph::Tablature)) {
        constexpr double LetterPitch = 1.625;
        PutText(x + Spaces(1), y, ScoreFont::TablatureClef, "T");
        PutText(x + Spaces(1), y + Spaces(LetterPitch), ScoreFont::TablatureClef, "A");
        PutText(x + Spaces(1), y + Spaces(2 * LetterPitch), ScoreFont::TablatureClef, "B");
    }
}

void ScoreFontSet::PutMusicNumber(double x, double baseline, int number)
{
    // Negative numbers are drawn as 0, as there is no glyph for a minus sign here.
    const std::string digits = std::to_string(std::max(0, number));
    const auto glyphOf = [](char digit) { return uint8_t(glyph::FirstDigit + digit - '0'); };
    // Goes back by half the width of all digits first, so the number is centred on the given x.
    // Both loops have to use the same widths.
    for (const char digit : digits)
        x -= Spaces(GetGlyphWidth(glyphOf(digit))) / 2;
    for (const char digit : digits) {
        PutGlyph(x, baseline, glyphOf(digit));
        x += Spaces(GetGlyphWidth(glyphOf(digit)));
    }
}

void ScoreFontSet::PutTimeSignature(double x, double middleLine, int numerator, int denominator)
{
    // A denominator of 0 stands for a sign in place of numbers: cut time for a numerator of 2,
    // common time for any other.
    if (denominator == 0) {
        PutGlyph(x, middleLine + Spaces(1), numerator == 2 ? glyph::CutTime : glyph::CommonTime, Align::Centre);
        return;
    }
    PutMusicNumber(x, middleLine, numerator);
    PutMusicNumber(x, middleLine + Spaces(2), denominator);
}

void ScoreFontSet::PutTrillSign(double x, double y, int accidental)
{
    const uint8_t code = accidental == CNoteChunk::Sharp     ? glyph::TrillWithSharp
                         : accidental == CNoteChunk::Flat    ? glyph::TrillWithFlat
                         : accidental == CNoteChunk::Natural ? glyph::TrillWithNatural
                                                             : glyph::Trill;
    PutGlyph(x, y + Spaces(0.5), code);
}

void ScoreFontSet::PutTrillWave(double x, double y, double length)
{
    const double period = Spaces(GetGlyphWidth(glyph::TrillWave));
    // A wave is drawn if at least half of it fits. With a period of 10, a length of 34 gives three
    // waves and 35 gives four, so the last reaches at most half a period too far.
    for (int wave = 0; wave < MostWaves && (wave + 0.5) * period <= length; ++wave)
        PutGlyph(x + wave * period, y, glyph::TrillWave);
}

void ScoreFontSet::PutArpeggioWave(double x, double top, double bottom, bool arrow)
{
    // Without a positive unit the period would be zero or negative, and the count is divided by
    // it.
    if (fontDevice == nullptr || staffUnit <= 0)
        return;
    const double period = Spaces(2.35);
    // There is at least one wave, and the whole is centred on the range. With a unit of 10 the
    // period is 23.5, so from 100 to 150 three waves are drawn, between 89.75 and 160.25.
    const int count = int(std::min<double>(std::abs(bottom - top) / period + 1, MostWaves));
    const double lowerEnd = (top + bottom + count * period) / 2;
    for (int wave = 0; wave < count; ++wave)
        PutGlyph(x, lowerEnd - wave * period, glyph::ArpeggioWave, Align::Right);
    if (!arrow)
        return;
    const double middle = x - Spaces(GetGlyphWidth(glyph::ArpeggioWave) / 2);
    const double halfWidth = Spaces(0.45);
    // The arrow points down. Its base lies a little above the end of the wave, so that no gap
    // shows between them, and its tip half a period below.
    const double base = lowerEnd - period / 16;
    Ink(*fontDevice)
        .FillPolygon({{middle - halfWidth, base}, {middle + halfWidth, base}, {middle, lowerEnd + period / 2}});
}

void ScoreFontSet::PutBreathMark(double x, double y) { PutGlyph(x, y, glyph::BreathMark); }

void ScoreFontSet::PutBracketEnd(bool upper, double x, double y)
{
    PutGlyph(x, y, upper ? glyph::UpperBracketEnd : glyph::LowerBracketEnd);
}

void ScoreFontSet::PutPedalGlyph(double x, double y, int kind)
{
    // A negative kind becomes a huge number and fails this test too.
    if (size_t(kind) < std::size(PedalGlyphs))
        PutGlyph(x, y + Spaces(1), PedalGlyphs[kind]);
}

void ScoreFontSet::PutProgramChangeGlyph(double x, double y, bool above)
{
    if (above)
        PutGlyph(x, y, glyph::ProgramChangeAbove, Align::Centre);
    else
        PutGlyph(x, y + Spaces(3.5), glyph::ProgramChangeBelow, Align::Centre);
}

// Here y is the baseline itself, and the size follows the JumpSigns font instead of the staff
// alone.
void ScoreFontSet::PutCodaSign(double x, double y) { PutText(x, y, ScoreFont::JumpSigns, GlyphAsText(glyph::Coda)); }

void ScoreFontSet::PutSegnoSign(double x, double y) { PutText(x, y, ScoreFont::JumpSigns, GlyphAsText(glyph::Segno)); }

void ScoreFontSet::PutToCoda(double x, double y)
{
    PutTextRight(x, y, ScoreFont::JumpWords, "To Coda");
    // The words end at x and the sign begins one space after it, so x does not depend on the width
    // of the words.
    PutTextLeft(x + Spaces(1), y, ScoreFont::JumpSigns, GlyphAsText(glyph::Coda));
}

void ScoreFontSet::PutMetronomeMark(double x, double baseline, int durationCode, int dots, int beatsPerMinute)
{
    constexpr int MostDots = 9;
    constexpr double StemWidth = 0.11;
    const uint8_t note = durationCode == duration::Breve   ? glyph::BreveHead
                         : durationCode == duration::Whole ? glyph::WholeHead
                         : durationCode == duration::Half  ? glyph::HalfNote
                                                           : glyph::QuarterNote;
    // Flagged notes start from the quarter note too, and get their flags separately below.
    PutGlyph(x, baseline, note);
    x += Spaces(GetGlyphWidth(note));

    // PutFlag draws at least one flag whatever the count, so notes without flags must not reach
    // it.
    const bool flagged = durationCode >= duration::Eighth && durationCode <= duration::HundredTwentyEighth;
    // The stem is the right edge of the note glyph, so the flag begins one stem width before it,
    // at an end 4 spaces above the baseline. An eighth is one code after the quarter and gets one
    // flag.
    if (flagged)
        PutFlag(x - Spaces(StemWidth), baseline - Spaces(4), durationCode - duration::Quarter, false);
    const double afterFlag = flagged ? x + Spaces(GetGlyphWidth(glyph::FirstUpFlag)) : x;
    // Dots start from the head, under the flag, at the middle of the head's height. A negative
    // number draws none.
    for (int dot = 0; dot < std::min(dots, MostDots); ++dot) {
        x += Spaces(0.65);
        PutDot(x, baseline - Spaces(0.5));
    }

    CString text;
    text.Format(" = %d  ", beatsPerMinute);
    // Starts behind the flag or the last dot, whichever reaches further, so that the text meets
    // neither.
    PutTextLeft(std::max(x, afterFlag), baseline, ScoreFont::Metronome, text);
}

} // namespace vx
