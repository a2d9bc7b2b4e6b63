#pragma once

#include <cstdint>
#include <utility>
#include <vector>

/// How staves, clefs, signatures and barlines look. Everything is drawn in the context's present colour on its current
/// staff line; x is in layout units from the x origin, positions and heights are those of ScoreUnits.h.
namespace vx {

class CString;
class ScoreDrawContext;

struct MeasureLines
{
    int lineCount = 5;
    int bottomLine = 0x8000;  ///< a note position
    uint32_t hiddenLines = 0; ///< bit i for line i from the bottom
    int width = 0;
    bool repeatsLastMeasure = false;
    bool selected = false;
    bool rhythmError = false; ///< shows on the screen only
};

void DrawMeasureStaffLines(ScoreDrawContext& context, const MeasureLines& lines); ///< from the x origin on
void DrawMultiMeasureRest(ScoreDrawContext& context, int left, int right, int count);

enum class ClefGlyph
{
    Treble = 1,
    Bass = 2,
    C = 4,
    TrebleUp = 6,
    TrebleDown,
    BassUp,
    BassDown,
    Percussion,
    Tablature
};

/// A clef that sounds an octave away, and the place of its digit: in staff spaces from the clef's start and line to
/// the middle of the digit's foot.
struct OctaveClef
{
    ClefGlyph glyph;
    ClefGlyph plain;
    const char* digits;
    double right;
    double down;
    double reducedDown;
};
const OctaveClef* FindOctaveClef(ClefGlyph glyph); ///< null for clefs without a digit

/// Begins at x; the position is that of the line which the clef names.
void DrawClef(ScoreDrawContext& context, ClefGlyph glyph, int x, int position, bool reduced);
/// A short text on a line, which is left out behind it.
void DrawOutlinedText(ScoreDrawContext& context, int x, int position, const CString& text);
/// Begins at x with the naturals.
void DrawKeySignature(ScoreDrawContext& context, int x, int accidental, const std::vector<int>& naturalPositions,
                      const std::vector<int>& positions);
/// Centred on x. Denominator 0 stands for the signs of common and cut time.
void DrawTimeSignature(ScoreDrawContext& context, int x, int numerator, int denominator, bool onTablature);

// At the x origin
/// Through all staff lines of a system line, whose first one must be current. The kind is a CBarlineChunk::Kind.
/// Words between two staves interrupt it: each pair has the device pixels from and to which they stand.
void DrawBarline(ScoreDrawContext& context, uint32_t kind, bool atLineStart, bool atLineEnd,
                 const std::vector<std::pair<int, int>>& words = {});
/// Returns how far the strokes and dots of a barline that ends a line reach to the left, in layout units.
int32_t DepthOfLastBarline(uint32_t kind, int32_t staffSpace);
/// It begins over the height up to which chord symbols and notes reach, when that is given.
void DrawEnding(ScoreDrawContext& context, bool atLineStart, bool atLineEnd, uint32_t startingEndings, bool closes,
                int signsUpTo = 0);
/// The line of an ending over its bars, from one x to just before a barline.
void DrawEndingLine(ScoreDrawContext& context, int from, int to, int signsUpTo);
enum class NumberPlace
{
    OverBarline,
    OverBracket, ///< higher, clear of the hook
    BehindEnding ///< clear of the end of its bracket
};
/// Over slurs, ties and a high clef, whose heights are given, the number stands higher.
void DrawMeasureNumber(ScoreDrawContext& context, int number, NumberPlace place = NumberPlace::OverBarline,
                       std::vector<int> arcs = {});

void DrawJumpMark(ScoreDrawContext& context, int x, int height, int kind); ///< of CJumpChunk::Kind

} // namespace vx
