/*
 * Draws the parts of notes and rests on the current staff line, and their tablature forms. Places
 * arrive as layout x and note positions, become device pixels, and are drawn as font glyphs by the
 * context or as plain strokes by Ink. StemLeft and HeadEdge give heads and stems a common edge, so
 * that they meet to the pixel. Articulations run through ArticulationStacks, whether they are
 * drawn, measured or searched, so the three results agree.
 */
#include "Score/Drawing/NoteSymbols.h"

#include "Framework/GDI/DC.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/ScoreUnits.h"

#include <QPainterPath>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vx {

namespace {

// The middle line is four steps above the bottom line of a staff of five, as two steps make one
// space.
constexpr int StemOfWholeNote = 7 * HeightOfStep, MiddleLine = ReferenceStep + 4;
// In staff spaces
constexpr double StemFromHeadMiddle = 0.1; // where a stem meets its slanted head
constexpr double DotPitch = 0.75;
constexpr double AccidentalGap = 0.16; // between an accidental and what it stands before

// Limits the loops of DrawLedgerLines to 25 lines on either side, however far off a position is.
constexpr int FarthestLedgerStep = 50; // from the staff

/// The left edge of a stem at x.
int StemLeft(const ScoreDrawContext& context, int x) { return context.DeviceX(x) - context.LineWidth() / 2; }

/// A head ends flush with the far edge of its stem.
int HeadEdge(const ScoreDrawContext& context, int x, int side)
{
    // With a side the head lies to the left of the stem and ends at its right edge; otherwise it
    // begins at the left edge. For a stem at pixel 100 with a width of 3 these are 102 and 99.
    return StemLeft(context, x) + (side != 0 ? context.LineWidth() : 0);
}

void PutHead(ScoreDrawContext& context, double edge, double y, int durationCode, bool leftOfStem, int headKind)
{
    // Whole and longer notes have glyphs of their own, so headKind has no effect on them.
    if (durationCode <= duration::Whole)
        context.PutLongNoteHead(edge, y, durationCode, leftOfStem);
    else
        context.PutNoteHead(edge, y, headKind, leftOfStem, durationCode == duration::Half);
}

/// The marks of a chord, from the innermost one outward, above and below it. A mark below 0 stands above. Without a
/// context nothing is drawn, and only the room that they take is found.
class ArticulationStacks
{
public:
    // The test for null lets the class find room without a context; x is not used then.
    ArticulationStacks(ScoreDrawContext* context, int x, int topLine, MarkEnds start)
        : context(context), x(context == nullptr ? 0 : context->DeviceX(x)), topLine(topLine), above(start.above),
          below(start.below)
    {}

    MarkEnds GetEdges() const { return edges; }

    // The vector is only borrowed and must live until AddAll is done.
    void ListIn(std::vector<DrawnMark>& marks) { list = &marks; } ///< All but a sforzato.

    // The order of the calls is the order of the stack, since each mark starts where the one
    // before it left off. A fermata is also placed when there are no other marks.
    void AddAll(const StemArticulations* marks, DrawnFermata fermata)
    {
        if (marks != nullptr)
            AddMarks(*marks);
        AddFermata(fermata);
        if (marks != nullptr)
            AddSforzato(marks->sforzato);
    }

private:
    void AddMarks(const StemArticulations& marks)
    {
        using Kind = ArticulationKind;
        AddFlat(Kind::Tenuto, marks.tenuto, false);
        // A dot on the same side as a dash follows it in the stack and must not move back toward
        // it; a dot alone on its side may stand closer.
        AddFlat(Kind::Staccato, marks.staccato, marks.staccato != marks.tenuto);
        AddOutside(Kind::Accent, marks.accent);
        AddOutside(Kind::StrongAccent, marks.strongAccent);
        // A mordent takes only the upper accidental and an inverted one only the lower, while a
        // turn takes both.
        AddMordent(Kind::Mordent, marks.mordent, marks.upperAccidental, 0);
        AddMordent(Kind::InvertedMordent, marks.invertedMordent, 0, marks.lowerAccidental);
        AddTurn(marks.turn, marks.upperAccidental, marks.lowerAccidental);
        AddBowing(marks.bowing);
    }

    void AddBowing(int bowing)
    {
        // The size of the number selects the bow and its sign the side: -2 is an up-bow above the
        // notes.
        if (std::abs(bowing) == 1 || std::abs(bowing) == 2)
            AddOutside(std::abs(bowing) == 1 ? ArticulationKind::DownBow : ArticulationKind::UpBow, bowing);
    }

    void AddFermata(DrawnFermata fermata)
    {
        const int side = fermata.side;
        if (side != 0)
            LeaveStaff(side);
        // The highest of three places wins: the next free one, one step beyond the last mark, and
        // the one that the caller asks for.
        if (side < 0) // The dot under its arc would touch an accent.
            above = std::max({above, edges.above + 1, fermata.position});
        // A position of 0 means that the caller asks for none. Without this test the minimum would
        // pull the fermata down to 0; above, the maximum ignores it by itself.
        if (side > 0)
            below = fermata.position == 0 ? below : std::min(below, fermata.position);
        Add(std::nullopt, side);
    }

    void AddSforzato(int kind)
    {
        constexpr int DynamicBeforeSforzato = 10;
        // Kinds 1 and 2 become the dynamic letters 11 and 12; other kinds draw nothing.
        if (kind != 1 && kind != 2)
            return;
        // A sforzato goes below the staff whatever the side of the other marks. It leaves the
        // edges alone, so GetEdges does not count its room.
        LeaveStaff(1);
        if (context != nullptr)
            context->PutDynamicLetters(x, context->InkYOfPosition(below - 2), DynamicBeforeSforzato + kind);
    }

    /// Without a kind it is a fermata.
    void Put(int position, std::optional<ArticulationKind> kind, bool isAbove)
    {
        if (context != nullptr && kind)
            context->PutArticulation(x, context->InkYOfPosition(position), *kind, isAbove);
        else if (context != nullptr)
            context->PutFermata(x, context->InkYOfPosition(position), isAbove);
        // Also filled without a context, which is how FindMarkNear learns the places.
        if (list != nullptr)
            list->push_back({position, kind, isAbove});
    }

    void Add(std::optional<ArticulationKind> kind, int side)
    {
        if (side < 0) {
            Put(above, kind, true);
            // Above, the position is the foot of the mark: one of 3 steps at 20 leaves both the
            // edge and the next place at 23.
            edges.above = above += ScoreFontSet::StepsOfMark(kind);
        }
        else if (side > 0) {
            // Below, the mark hangs from the free place, so its foot has to be found from its
            // size. With below at 10 and 3 steps the foot is at 8, the edge at 7 and the next mark
            // starts at 6.
            const int foot = below + 1 - ScoreFontSet::StepsOfMark(kind);
            Put(foot, kind, false);
            edges.below = foot - 1;
            below = foot - 2;
        }
    }

    /// The lines of the staff would cross out its thin strokes.
    void AddOutside(ArticulationKind kind, int side)
    {
        if (side != 0)
            LeaveStaff(side, 1, 2);
        Add(kind, side);
    }

    /// A dot or a dash would vanish on a line: it goes into the space on the side of the notes. Beyond the staff a dot
    /// has no reason to stand off, but a dash in the place of the next ledger line would look like one.
    void AddFlat(ArticulationKind kind, int side, bool isCloseOutside)
    {
        if (side == 0)
            return;
        // A reference, so that one piece of code serves both sides and still moves the right stack
        // on.
        int& position = side < 0 ? above : below;
        const int outward = side < 0 ? 1 : -1;
        // Lines are two steps apart, so a position an even number of steps from the top line is on
        // a line or in the place of a ledger line.
        const bool onLine = (position - topLine) % 2 == 0;
        // Asks whether the next step toward the notes is still beyond the outer line, so that a
        // dot moved there cannot land on that line.
        const bool isOutside = side < 0 ? StepOf(position) - 1 > TopLineStep : StepOf(position) + 1 < ReferenceStep;
        Put(onLine || (isOutside && isCloseOutside) ? position - outward : position, kind, side < 0);
        // Counted from the place before any shift. Two steps keep it on a line or in a space as
        // before, so a dot after a dash goes into the next space.
        position += 2 * outward;
        (side < 0 ? edges.above : edges.below) = position - outward;
    }

    void AddAccidental(int accidental, int side)
    {
        if (accidental == 0 || side == 0)
            return;
        // The accidental is centred one step beyond the free place and takes three steps: with
        // above at 20 it stands at 21, the edge is 22 and the next place 23.
        if (context != nullptr)
            context->PutSmallAccidental(x, context->InkYOfPosition(side < 0 ? above + 1 : below - 1), accidental,
                                        false);
        if (side < 0)
            edges.above = (above += 3) - 1;
        else
            edges.below = (below -= 3) + 1;
    }

    /// The next mark will stand so many steps from the staff at least.
    void LeaveStaff(int side, int stepsAbove = 3, int stepsBelow = 3)
    {
        // Moves outward only; a mark already far enough stays put. Two steps below the top line
        // with stepsAbove 3 means a move of 5. Adding the difference, rather than assigning a
        // step, keeps what StepOf strips from the position.
        if (side < 0)
            above += std::max(0, TopLineStep + stepsAbove - StepOf(above));
        else
            below -= std::max(0, StepOf(below) - (ReferenceStep - stepsBelow));
    }

    /// An ornament has the accidental of its upper note above it, and that of its lower note below.
    void AddOrnament(ArticulationKind kind, int side, int upperAccidental, int lowerAccidental)
    {
        // The stack grows away from the notes, so above them the lower accidental comes first, and
        // below them the upper one. Either way the upper one ends on top.
        AddAccidental(side < 0 ? lowerAccidental : upperAccidental, side);
        Add(kind, side);
        AddAccidental(side < 0 ? upperAccidental : lowerAccidental, side);
    }

    void AddMordent(ArticulationKind kind, int side, int upperAccidental, int lowerAccidental)
    {
        if (side != 0)
            LeaveStaff(side);
        AddOrnament(kind, side, upperAccidental, lowerAccidental);
    }

    void AddTurn(int side, int upperAccidental, int lowerAccidental)
    {
        // A turn may stand nearer to the staff than a mordent, which keeps the default three
        // steps.
        if (side != 0)
            LeaveStaff(side, 1, 2);
        AddOrnament(ArticulationKind::Turn, side, upperAccidental, lowerAccidental);
    }

    static constexpr int TopLineStep = ReferenceStep + 8;

    ScoreDrawContext* context;
    double x;
    int topLine;
    int above; ///< the positions of the next marks
    int below;
    std::vector<DrawnMark>* list = nullptr;
    // Dividing the large value lets it be multiplied by HeightOfStep again without overflow.
    MarkEnds edges = {0, INT32_MAX / HeightOfStep}; ///< Beyond each other as long as there are no marks.
};

/// Returns the height of the strokes through a stem with this end. Within the staff one or two stand between its lines,
/// on which they could hardly be seen.
double FindMiddleOfTremolo(const ScoreDrawContext& context, double stemEnd, int strokes, bool down)
{
    // One stroke has its middle 1.55 spaces from the end of the stem, three have it at 1.95.
    const double fromEnd = 1.35 + 0.2 * strokes; // staff spaces; more strokes also spread toward the end of the stem
    const double middleLine = context.InkYOfPosition(NotePositionAt(4));
    // Counted from the middle line, with y downward. A stem that points up and ends 3 spaces above
    // that line gives -3 + 1.55 = -1.45 for one stroke.
    const double spaces = (stemEnd - middleLine) / context.GetLineSpacing() + (down ? -fromEnd : fromEnd);
    // One stroke goes to the middle of a space, here from -1.45 to -1.5. A pair is centred on a
    // line, which puts one stroke on each side of it. Three or more stay where they are.
    const double clear = strokes == 1 ? std::floor(spaces) + 0.5 : strokes == 2 ? std::round(spaces) : spaces;
    // Beyond two spaces from the middle line there are no staff lines to avoid, so the unrounded
    // place is used.
    return middleLine + (std::abs(clear) <= 2 ? clear : spaces) * context.GetLineSpacing();
}

} // namespace

// Heads

void DrawNoteHead(ScoreDrawContext& context, int x, int durationCode, int position, int side, int headKind)
{
    if (!context.UseStaffFonts())
        return;
    const double y = context.InkYOfPosition(position);
    PutHead(context, HeadEdge(context, x, side), y, durationCode, side != 0, headKind);
    // A stem that points up begins beside the middle of its head, but a triangle only comes near it at its base.
    const bool isTriangle = headKind == 1 || headKind == 2;
    // Whole and longer notes have no stem to lengthen, and with side 0 the head is on the other
    // side of the stem.
    if (isTriangle && side != 0 && durationCode >= duration::Half) {
        const double half = context.GetLineSpacing() / 2.0;
        Ink(*context.GetDC()).UprightLine(context.DeviceX(x), qRound(y - half), qRound(y + half), context.LineWidth());
    }
}

void DrawSmallNoteHead(ScoreDrawContext& context, int x, int position, int side)
{
    if (context.UseStaffFonts())
        context.PutSmallNoteHead(HeadEdge(context, x, side), context.InkYOfPosition(position), side != 0);
}

void DrawCursorNoteHead(ScoreDrawContext& context, int x, int position)
{
    if (!context.UseStaffFonts())
        return;
    const double space = context.GetLineSpacing();
    // A plain disc instead of a glyph: at a spacing of 10 its radius is 4.5, and its centre lies 5
    // pixels to the left of x.
    const double radius = space / 2.5 + 0.5;
    QPainterPath head;
    head.addEllipse({context.DeviceX(x) - space / 2, context.InkYOfPosition(position)}, radius, radius);
    Ink(*context.GetDC()).FillPath(head);
}

void DrawNoteAccidental(ScoreDrawContext& context, int x, int position, int accidental)
{
    if (context.UseStaffFonts())
        context.PutAccidental(context.DeviceX(x) - AccidentalGap * context.GetLineSpacing(),
                              context.InkYOfPosition(position), accidental, true);
}

void DrawSmallNoteAccidental(ScoreDrawContext& context, int x, int position, int accidental)
{
    // A small accidental keeps half the usual gap.
    if (context.UseStaffFonts())
        context.PutSmallAccidental(context.DeviceX(x) - AccidentalGap * context.GetLineSpacing() / 2,
                                   context.InkYOfPosition(position), accidental, true);
}

// Stems and what belongs to a whole chord

void DrawStem(ScoreDrawContext& context, int x, int durationCode, int bottomPosition, int topPosition, int length,
              int flagStyle, int tremoloStrokes)
{
    if (!context.UseStaffFonts())
        return;
    // The length passed in is replaced here. Comparing the sum of the outer notes with twice the
    // middle line finds the side of the chord's centre without a division that would lose a half
    // step; a centred chord gets its strokes above.
    if (durationCode < duration::Half) // only the strokes of a tremolo stand where a stem would be
        length = StepOf(bottomPosition) + StepOf(topPosition) > 2 * MiddleLine ? -StemOfWholeNote : StemOfWholeNote;
    // A length of 0 counts as a stem that points down.
    const bool down = length <= 0;
    const double towardEnd = (down ? 1 : -1) * context.GetLineSpacing();
    const int left = StemLeft(context, x);
    // The length counts from the outer note nearest the end, while the stem starts at the opposite
    // one, so it runs past every head of the chord.
    const int end = qRound(context.InkYOfHeight((down ? bottomPosition : topPosition) * HeightOfStep + length));
    // Starts a tenth of a space from the middle of the first head toward the end, where the
    // slanted head meets the stem.
    const int start =
        qRound(context.InkYOfPosition(down ? topPosition : bottomPosition) + StemFromHeadMiddle * towardEnd);
    if (durationCode >= duration::Half)
        Ink(*context.GetDC()).FillBox(left, start, left + context.LineWidth(), end);

    // Each duration code beyond a quarter adds a flag; longer notes give 0 or less and get none.
    const int flags = durationCode - duration::Quarter;
    if (flags > 0 && flagStyle == NormalFlags)
        context.PutFlag(left, end, flags, down);
    else if (flags > 0)
        context.PutGraceFlag(left, end, flags, down, flagStyle == SlashedGraceFlags);
    // The strokes are centred on the width of the stem, hence the half line width.
    if (tremoloStrokes > 0 && flagStyle == NormalFlags)
        context.PutStemTremolo(left + context.LineWidth() / 2.0,
                               FindMiddleOfTremolo(context, end, tremoloStrokes, down), tremoloStrokes);
}

void DrawArticulations(ScoreDrawContext& context, int x, MarkEnds start, const StemArticulations* marks,
                       DrawnFermata fermata)
{
    if (!context.UseStaffFonts())
        return;
    ArticulationStacks(&context, x, context.GetStaffRecord().topPosition, start).AddAll(marks, fermata);
}

// Turns the heights of a chord's ends into the first free positions above and below it. Positive
// heights are rounded toward the chord. Were a step 4 heights, a top of 42 would give 10 + 3 = 13
// and a bottom of 21 would give 6 - 3 = 3.
MarkEnds FindStartOfMarks(int bottom, int top)
{
    constexpr int MarkDistance = 3; // steps
    return {top / HeightOfStep + MarkDistance, (bottom + HeightOfStep - 1) / HeightOfStep - MarkDistance};
}

// Stacks the marks without a context, so nothing is drawn. On a side without marks the edge keeps
// its starting value, 0 above or a very large one below, which callers must expect.
MarkEnds FindEndsOfMarks(MarkEnds start, int topLine, const StemArticulations* marks, DrawnFermata fermata)
{
    ArticulationStacks stacks(nullptr, 0, topLine, start);
    stacks.AddAll(marks, fermata);
    return stacks.GetEdges();
}

// Searches only the marks on the wanted side and returns nothing if there are none.
std::optional<DrawnMark> FindMarkNear(int position, bool above, MarkEnds start, int topLine,
                                      const StemArticulations& marks, DrawnFermata fermata)
{
    ArticulationStacks stacks(nullptr, 0, topLine, start);
    std::vector<DrawnMark> stacked;
    stacks.ListIn(stacked);
    stacks.AddAll(&marks, fermata);
    std::optional<DrawnMark> nearest;
    for (const DrawnMark& mark : stacked) {
        // The comparison is strict, so of two marks equally near the inner one wins, as it was
        // listed first.
        if (mark.isAbove == above &&
            (!nearest || std::abs(mark.position - position) < std::abs(nearest->position - position)))
            nearest = mark;
    }
    return nearest;
}

void DrawDots(ScoreDrawContext& context, int x, int dotCount, const std::vector<int>& positions)
{
    if (!context.UseStaffFonts())
        return;
    // Each position gets its own row of dots, 0.75 spaces apart: at a spacing of 8 they begin at
    // 0, 6 and 12 pixels from x.
    for (const int position : positions)
        for (int dot = 0; dot < dotCount; ++dot)
            context.PutDot(context.DeviceX(x) + dot * DotPitch * context.GetLineSpacing(),
                           context.InkYOfPosition(position));
}

// The two sides of the stem have ranges of their own, because a chord may have heads on both. A
// ledger line is long only on a side whose notes reach it.
void DrawLedgerLines(ScoreDrawContext& context, int x, int lowestLeft, int highestLeft, int lowestRight,
                     int highestRight, int ledgerHead, int bottomLine, int topLine)
{
    if (!context.UseStaffFonts())
        return;
    // From the stem: past a head on that side, or just a little where there is none
    const double space = context.GetLineSpacing();
    const double pastHead = space * (ledgerHead == SmallLedgerHead ? 0.8 : ledgerHead == WideLedgerHead ? 1.75 : 1.45);
    const double pastStem = space * (ledgerHead == SmallLedgerHead  ? 0.25
                                     : ledgerHead == WideLedgerHead ? 0.625
                                                                    : 0.35);
    const double stem = StemLeft(context, x) + context.LineWidth() / 2.0;

    Ink ink(*context.GetDC());
    const auto drawLine = [&](int step, bool headLeft, bool headRight) {
        // The steps in the loops lack the staff flag of the position, which is put back here
        // before the conversion to pixels.
        ink.LevelLine(qRound(stem - (headLeft ? pastHead : pastStem)), qRound(stem + (headRight ? pastHead : pastStem)),
                      context.DeviceYOfPosition(StaffFlagOf(bottomLine) + step), context.ThinStroke());
    };
    const int bottom = StepOf(bottomLine);
    const int lowest = std::max(std::min(StepOf(lowestLeft), StepOf(lowestRight)), bottom - FarthestLedgerStep);
    // Starts one line below the staff and does not run for notes within it. With the bottom line
    // at 20 and the lowest left note at 15, lines are drawn at 18 and 16, but none at 14.
    for (int step = bottom - 2; step >= lowest; step -= 2)
        drawLine(step, step >= StepOf(lowestLeft), step >= StepOf(lowestRight));
    const int top = StepOf(topLine);
    const int highest = std::min(std::max(StepOf(highestLeft), StepOf(highestRight)), top + FarthestLedgerStep);
    for (int step = top + 2; step <= highest; step += 2)
        drawLine(step, step <= StepOf(highestLeft), step <= StepOf(highestRight));
}

void DrawVoiceLine(ScoreDrawContext& context, int x1, int height1, int x2, int height2, bool dashed, int voice,
                   int flags)
{
    if (!context.UseStaffFonts())
        return;
    const double halfSpace = context.GetLineSpacing() / 2.0;
    // Half a space is left free at each end, so that the line does not touch the notes.
    const QLineF line(context.DeviceX(x1) + halfSpace, context.InkYOfHeight(height1), context.DeviceX(x2) - halfSpace,
                      context.InkYOfHeight(height2));
    const double length = line.length();
    // A solid line is a single dash of the full length, so the loop runs once.
    const double dash = dashed ? halfSpace : length;
    QPainterPath path;
    // Dashes and gaps are equally long and the last dash is cut at the end: for a length of 32 and
    // a dash of 5 they cover 0-5, 10-15, 20-25 and 30-32. A length of 0 skips the loop and with it
    // the division.
    for (double from = 0; from < length; from += 2 * dash) {
        path.moveTo(line.pointAt(from / length));
        path.lineTo(line.pointAt(std::min(1.0, (from + dash) / length)));
    }
    // Has to exist before the stroke is drawn, as it sets the colour of the voice.
    const ChunkColour colour(context, flags, voice);
    Ink(*context.GetDC()).StrokePath(path, context.LineWidth());
}

/// A whole rest hangs from a line and a half rest lies on one, also outside the staff: nothing else tells them apart.
void DrawLineOfRest(ScoreDrawContext& context, int x, int durationCode, int position)
{
    constexpr double WidthOfRest = 1.13, PastRest = 0.35; // staff spaces
    const StaffLineRecord& staff = context.GetStaffRecord();
    // A whole rest hangs from the line two steps above its position; a half rest lies on the line
    // at its position.
    const int line = position + (durationCode == duration::Whole ? 2 : 0);
    // Within the staff a line is already there.
    if (StepOf(line) >= StepOf(staff.bottomPosition) && StepOf(line) <= StepOf(staff.topPosition))
        return;
    const double space = context.GetLineSpacing(), left = context.DeviceX(x);
    Ink(*context.GetDC())
        .LevelLine(qRound(left - PastRest * space), qRound(left + (WidthOfRest + PastRest) * space),
                   context.DeviceYOfPosition(line), context.ThinStroke());
}

void DrawRest(ScoreDrawContext& context, int x, int durationCode, int position)
{
    if (!context.UseStaffFonts())
        return;
    context.PutRest(context.DeviceX(x), context.InkYOfPosition(position), durationCode);
    if (durationCode == duration::Whole || durationCode == duration::Half)
        DrawLineOfRest(context, x, durationCode, position);
}

// Tablature

void DrawTabStem(ScoreDrawContext& context, int x, int durationCode, int dotCount, bool above)
{
    const StaffLineRecord& staff = context.GetStaffRecord();
    const int space = staff.lineSpacing;
    // The symbols beside a tablature have half the size of the staff, but never less than one
    // pixel. The variable space remains the full spacing, so sizes below are halved explicitly.
    if (!context.UseStaffFonts(std::max(1, space / 2)))
        return;
    const int width = context.LineWidth();
    const int left = StemLeft(context, x) + (above ? space / 2 : 0);
    // The head lies one space outside the staff and the stem leads 1.5 spaces further away from
    // it: at a spacing of 10, 15 pixels.
    const int head = above ? staff.y - space : staff.BottomY() + space;
    const int end = head + (above ? -3 : 3) * space / 2;

    if (durationCode >= duration::Half)
        Ink(*context.GetDC()).FillBox(left, head, left + width, end);
    if (durationCode >= duration::Eighth)
        context.PutFlag(left, end, durationCode - duration::Quarter, !above);
    // Above the staff the stem points up and the head is on its left; below, the stem points down
    // and the head is on its right.
    PutHead(context, above ? left + width : left, head, durationCode, above, 0);

    // Below the staff the dots have to clear the head to the right of the stem; above it they need
    // only clear the stem.
    const double firstDot = left + width + space * (above ? 0.25 : 0.8);
    for (int dot = 0; dot < dotCount; ++dot)
        context.PutDot(firstDot + dot * DotPitch * space / 2, head + (above ? space : -space) / 6.0);
}

void DrawTabRest(ScoreDrawContext& context, int x, int durationCode, int dotCount, bool above)
{
    const StaffLineRecord& staff = context.GetStaffRecord();
    const int space = staff.lineSpacing;
    if (!context.UseStaffFonts(std::max(1, space / 2)))
        return;
    const double left = context.DeviceX(x) + space / 2.0;
    const double y = above ? staff.y - 1.5 * space : staff.BottomY() + 1.5 * space;
    context.PutRest(left, y, durationCode);
    // The first dot starts two pitches from the left edge of the rest, to get past it: at a
    // spacing of 10 the dots are 7.5 and 11.25 pixels from that edge.
    for (int dot = 0; dot < dotCount; ++dot)
        context.PutDot(left + (dot + 2) * DotPitch * space / 2, y);
}

void DrawTabFret(ScoreDrawContext& context, int x, int position, int fret)
{
    if (!context.UseStaffFonts())
        return;
    const double y = context.InkYOfPosition(position);
    // The number is put twice: first in the colour of the paper with a thin stroke, as a ground
    // that interrupts the string line, then in the present colour. In the other order the ground
    // would cover the number.
    context.PushTextColour(context.GetColour(ScoreColour::Paper));
    context.PutTabNumber(context.DeviceX(x), y, fret, context.ThinStroke());
    context.PopTextColours();
    context.PutTabNumber(context.DeviceX(x), y, fret, 0);
}

void DrawTabBox(ScoreDrawContext& context, int x1, int height1, int x2, int height2)
{
    constexpr uint32_t Red = 0x0000AA;
    if (!context.UseStaffFonts())
        return;
    const int thickness = context.Stroke(182);
    const auto corner = [&](int x, int height) {
        return QPointF(MiddleOfLine(context.DeviceX(x), thickness),
                       MiddleOfLine(context.DeviceYOfFinePosition(height), thickness));
    };
    QPainterPath box;
    // Normalizing allows the two corners to be given in either order.
    box.addRect(QRectF(corner(x1, height1), corner(x2, height2)).normalized());
    // Replaces the present colour for the box only, and is popped once the box is drawn.
    context.PushTextColour(Red);
    Ink(*context.GetDC()).StrokePath(box, thickness);
    context.PopTextColours();
}

} // namespace vx
