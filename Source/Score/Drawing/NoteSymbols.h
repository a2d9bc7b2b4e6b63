#pragma once

#include <optional>
#include <vector>

/// How notes, rests and beams look. Everything is drawn in the context's present colour on its current staff line;
/// x is in layout units from the x origin, positions and heights are those of ScoreUnits.h.
namespace vx {

class ScoreDrawContext;
enum class ArticulationKind;
struct StemArticulations;

// Heads hang on a stem at x: with side 0 on its right, with side 1 on its left, as most heads of a stem that points up.
void DrawNoteHead(ScoreDrawContext& context, int x, int durationCode, int position, int side, int headKind);
void DrawSmallNoteHead(ScoreDrawContext& context, int x, int position, int side);
void DrawCursorNoteHead(ScoreDrawContext& context, int x, int position);

// Accidentals end at x.
void DrawNoteAccidental(ScoreDrawContext& context, int x, int position, int accidental);
void DrawSmallNoteAccidental(ScoreDrawContext& context, int x, int position, int accidental);

enum FlagStyle : int
{
    NormalFlags,
    SlashedGraceFlags,
    GraceFlags
};

/// With the flags of its duration. The length, a height, counts from the outermost note; above 0 the stem points up.
void DrawStem(ScoreDrawContext& context, int x, int durationCode, int bottomPosition, int topPosition, int length,
              int flagStyle, int tremoloStrokes);

/// Positions over and under a chord.
struct MarkEnds
{
    int above;
    int below;
};

/// Below 0 it stands above the chord. What is between it and the marks of that pushes it to a position farther out.
struct DrawnFermata
{
    int side = 0;
    int position = 0;
};

/// Stacks the marks, centred on x, outward from two positions. They may be null.
void DrawArticulations(ScoreDrawContext& context, int x, MarkEnds start, const StemArticulations* marks,
                       DrawnFermata fermata);
/// Returns where the first marks stand at a chord that reaches from one height to the other.
MarkEnds FindStartOfMarks(int bottom, int top);
/// Returns how far the marks reach that DrawArticulations would draw from the same start. Where there are none, the
/// ends lie inside any chord.
MarkEnds FindEndsOfMarks(MarkEnds start, int topLine, const StemArticulations* marks, DrawnFermata fermata);

struct DrawnMark
{
    int position;
    std::optional<ArticulationKind> kind; ///< Nothing for a fermata, which rests have as well.
    bool isAbove;
};

/// Of the marks on one side, which DrawArticulations would draw from the same start, returns the one that stands
/// nearest to a position. Returns nothing where there is none, or only a sforzato.
std::optional<DrawnMark> FindMarkNear(int position, bool above, MarkEnds start, int topLine,
                                      const StemArticulations& marks, DrawnFermata fermata);

void DrawDots(ScoreDrawContext& context, int x, int dotCount, const std::vector<int>& positions);

enum LedgerHead : int
{
    NormalLedgerHead,
    SmallLedgerHead,
    WideLedgerHead ///< whole notes and breves
};

/// For the heads on both sides of a stem at x. A side without heads gives a position inside the staff, and the bottom
/// line says which staff is meant.
void DrawLedgerLines(ScoreDrawContext& context, int x, int lowestLeft, int highestLeft, int lowestRight,
                     int highestRight, int ledgerHead, int bottomLine, int topLine);

void DrawVoiceLine(ScoreDrawContext& context, int x1, int height1, int x2, int height2, bool dashed, int voice,
                   int flags);

// Rests begin at x.
void DrawRest(ScoreDrawContext& context, int x, int durationCode, int position);

/// The line that the outer edge of a beam runs along, and the stretch of it that is to be drawn.
struct DrawnBeam
{
    int left = 0;
    int height = 0; ///< at left
    int width = 0;
    int rise = 0; ///< over the width
    int clipLeft = 0;
    int clipRight = 0;
    bool belowNotes = false; ///< the stems point down
};

/// As many beams as the count says, stacked from the line toward the notes.
void DrawBeams(ScoreDrawContext& context, int count, const DrawnBeam& line, bool small);
void DrawTremoloBeams(ScoreDrawContext& context, int count, const DrawnBeam& line);

// Tablature: the rhythm stands outside the staff, the frets on its lines.
void DrawTabStem(ScoreDrawContext& context, int x, int durationCode, int dotCount, bool above);
void DrawTabRest(ScoreDrawContext& context, int x, int durationCode, int dotCount, bool above);
void DrawTabFret(ScoreDrawContext& context, int x, int position, int fret);
void DrawTabBox(ScoreDrawContext& context, int x1, int height1, int x2, int height2); ///< in red

} // namespace vx
