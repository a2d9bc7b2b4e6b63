/*
 * Draws notes, marks, barlines, spanners and chord diagrams on an off-screen Sheet and measures
 * the ink they leave. Helpers at the top place a whole note, or reduce a picture to its weight,
 * its middle or its number of separate blots. The parameterized tests repeat their measurements at
 * several zooms, since rounding to pixels differs with each, while two later tests compare a full
 * sheet with a stored picture. Steps count from 0 on the bottom line to 8 on the top line; heights
 * and note positions grow upwards, but pixel rows grow downwards.
 */
#include "Framework/GuiTest.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/GuitarChordDrawer.h"
#include "Score/Drawing/MarkSymbols.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Drawing/Sheet.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Notes/AllMarks.h"
#include "StoredPicture.h"

#include <cmath>
#include <optional>
#include <set>
#include <string>

using namespace vx;

namespace {

// Seven steps are an octave, so a note on step 4 with its stem up has its stem end on step 11.
constexpr int StemLength = 7 * HeightOfStep;

void DrawStaff(Sheet& sheet, int staff, int widthInSpaces)
{
    // The staff has to be chosen first, because the lines and whatever is drawn after them go to
    // the staff in use.
    sheet.UseStaff(staff);
    DrawMeasureStaffLines(sheet.context, {5, ReferenceStep, 0, widthInSpaces * Space});
}

// Draws the ledger lines for one head. The drawing function takes notes for both stem directions,
// so the direction without a note gets the middle line, step 4, which never needs a ledger line.
void DrawLedgers(ScoreDrawContext& context, int x, int step, bool up, int head = NormalLedgerHead)
{
    const int note = NotePositionAt(step);
    const int none = NotePositionAt(4);
    DrawLedgerLines(context, x, up ? note : none, up ? note : none, up ? none : note, up ? none : note, head,
                    ReferenceStep, ReferenceStep + 8);
}

// Puts a note together in the order ledger lines, head, stem. The x is that of the stem, which is
// why the tests can hand the same x to the beams.
void DrawNote(ScoreDrawContext& context, int x, int code, int step, bool up, int headKind = 0, int tremolo = 0)
{
    const int position = NotePositionAt(step);
    // Codes grow as notes get shorter, so this comparison picks the wide ledger lines for the
    // whole note and the breve, whose heads are broader.
    DrawLedgers(context, x, step, up, code <= duration::Whole ? WideLedgerHead : NormalLedgerHead);
    DrawNoteHead(context, x, code, position, up, headKind);
    // Passing the one position twice makes it both ends of a chord of a single note. The sign of
    // the length gives the direction: positive goes up, negative down.
    DrawStem(context, x, code, position, position, up ? StemLength : -StemLength, NormalFlags, tremolo);
}

/// The middle of all ink in a picture, and how much there is.
struct InkMass
{
    // Sums the ink of each pixel and weights the pixel's centre with it, hence the added 0.5. A
    // lone black pixel at (3, 7) so has its middle at (3.5, 7.5). Grey edges count by their share,
    // which gives the middle a precision finer than a pixel. On a blank picture only the amount
    // has a meaning, as the middle is divided by it.
    explicit InkMass(const QImage& image)
    {
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x) {
                amount += InkAt(image, x, y);
                middle += InkAt(image, x, y) * QPointF(x + 0.5, y + 0.5);
            }
        }
        middle /= amount;
    }
    double amount = 0;
    QPointF middle;
};

/// How many blots the ink makes, of which a pixel has at least so much.
int CountBlots(const QImage& image, double leastInk)
{
    // Holds the inked pixels that no blot has claimed yet. Taking a pixel out also marks it as
    // visited, so the search ends without a second set.
    std::set<std::pair<int, int>> inked;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (InkAt(image, x, y) >= leastInk)
                inked.insert({x, y});
    int blots = 0;
    for (; !inked.empty(); ++blots) {
        // Each round starts a new blot from any pixel left over and floods outwards from there
        // until nothing inked adjoins it.
        std::vector<std::pair<int, int>> open = {inked.extract(inked.begin()).value()};
        while (!open.empty()) {
            const auto [x, y] = open.back();
            open.pop_back();
            // Only the four direct neighbours count. Two pixels that touch at a corner, such as
            // (0, 0) and (1, 1), are therefore two blots.
            for (const std::pair<int, int>& beside : {std::pair(x - 1, y), {x + 1, y}, {x, y - 1}, {x, y + 1}})
                if (inked.erase(beside) != 0)
                    open.push_back(beside);
        }
    }
    return blots;
}

/// At zooms in percent; 312.5 is a printer of 300 dpi.
class SymbolsAtZoom : public GuiTest, public testing::WithParamInterface<double>
{
protected:
    // Runs the given drawing on a fresh sheet at the zoom under test, so pictures never share ink.
    // The copy is what outlives the sheet, which ends with this function.
    template <class Drawing>
    QImage Paint(Drawing draw) const
    {
        Sheet sheet(ScaleOfZoom(GetParam()), 12);
        draw(sheet.context);
        return sheet.image.copy();
    }
    // Paints one staff line alone at the given step, as a ruler for the tests: step 0 gives the
    // bottom line and step 8 the top line.
    QImage PaintLine(int step) const
    {
        return Paint([=](ScoreDrawContext& context) {
            DrawMeasureStaffLines(context, {1, ReferenceStep + step, 0, 12 * Space});
        });
    }
};

} // namespace

// Each parameterized test runs once for every value here. A screen at 100 percent has 96 dpi, and
// 96 times 3.125 is 300. The uneven zooms make steps that do not fall on whole pixels.
INSTANTIATE_TEST_SUITE_P(Zooms, SymbolsAtZoom, testing::Values(33, 100, 113, 312.5, 377));

// Takes the painted outer lines as the measure: their distance divided by 8 is one step in pixels.
// Heads from three steps below the staff to three above it must then have their ink centred on the
// multiple of that step.
TEST_P(SymbolsAtZoom, HeadsSitOnAndBetweenTheLines)
{
    const double bottomLine = InkMass(PaintLine(0)).middle.y();
    const double step = (bottomLine - InkMass(PaintLine(8)).middle.y()) / 8;
    for (int position = -3; position <= 11; ++position) {
        for (const int code : {duration::Whole, duration::Half, duration::Quarter}) {
            const QImage head = Paint([=](ScoreDrawContext& context) {
                DrawNoteHead(context, 5 * Space, code, NotePositionAt(position), position < 4, 0);
            });
            // Rows grow downwards, so a higher position is subtracted. The tolerance is a tenth of
            // a pixel plus 4 percent of a step, which leaves room for rounding at small zooms and
            // for the shape of the head at large ones.
            EXPECT_NEAR(InkMass(head).middle.y(), bottomLine - position * step, 0.1 + step / 25)
                << position << ", " << code;
        }
    }
}

// Steps -2 and 10 are the places of the first ledger line below and above the staff. Line and head
// are painted apart, so that their middles can be compared, and the line must stick out beyond the
// head.
TEST_P(SymbolsAtZoom, LedgerLinesRunThroughHeads)
{
    for (const int step : {-2, 10}) {
        for (const bool up : {true, false}) {
            const QImage line = Paint([=](ScoreDrawContext& context) { DrawLedgers(context, 5 * Space, step, up); });
            const QImage head = Paint([=](ScoreDrawContext& context) {
                DrawNoteHead(context, 5 * Space, duration::Quarter, NotePositionAt(step), up, 0);
            });
            EXPECT_NEAR(InkMass(line).middle.y(), InkMass(head).middle.y(), 0.15);
            EXPECT_NEAR(InkMass(line).middle.x(), InkMass(head).middle.x(), 0.8);
            EXPECT_GT(InkBox(line).width(), InkBox(head).width());
        }
    }
}

TEST_P(SymbolsAtZoom, StemsTouchHeadsFlagsAndBeams)
{
    // Of the zooms in use only 33 percent is below 50. There even a faint grey pixel counts as a
    // connection.
    const double leastInk = GetParam() < 50 ? 0.04 : 0.4;
    for (const bool up : {true, false}) {
        // Step 3 is a space and step 4 a line, so heads of both placements are joined to their
        // stems.
        for (const int step : {3, 4}) {
            for (const int code : {duration::Half, duration::Quarter, duration::Eighth, duration::ThirtySecond}) {
                const QImage note =
                    Paint([=](ScoreDrawContext& context) { DrawNote(context, 5 * Space, code, step, up); });
                // One blot means that head, stem and flags hang together; a gap between them would
                // make two or more.
                EXPECT_EQ(CountBlots(note, leastInk), 1) << code << ", step " << step << (up ? ", up" : ", down");
            }
            // The pair on step 3 gets a level beam and the pair on step 4 a slanted one that
            // climbs two steps.
            const int rise = step == 3 ? 0 : 2;
            const QImage pair = Paint([=](ScoreDrawContext& context) {
                DrawNote(context, 3 * Space, duration::Quarter, step, up);
                DrawNote(context, 8 * Space, duration::Quarter, step + rise, up);
                // The beam starts at the end of the first stem. It climbs by as much as the second
                // note stands higher, and both stems are equally long, so it also meets the end of
                // the second one.
                const int height = HeightAt(step) + (up ? StemLength : -StemLength);
                DrawBeams(context, 2, {3 * Space, height, 5 * Space, rise * HeightOfStep, 3 * Space, 8 * Space, !up},
                          false);
            });
            EXPECT_EQ(CountBlots(pair, leastInk), 1);
        }
    }
}

// Moves a pair of beams through the staff from the bottom line towards the top line, a quarter of
// a step at a time, so that a staff line falls into the gap between them at many different
// offsets.
TEST_P(SymbolsAtZoom, NoStaffLineMakesOneBeamOfTwo)
{
    for (const bool below : {false, true}) {
        for (int height = HeightAt(0); height < HeightAt(8); height += HeightOfStep / 4) {
            const DrawnBeam line = {3 * Space, height, 5 * Space, 0, 3 * Space, 8 * Space, below};
            // The beams are first painted alone to learn which rectangle they fill. The picture
            // with the staff is then cut down to it, as the staff lines outside would add blots of
            // their own.
            const QRect beams = InkBox(Paint([&](ScoreDrawContext& context) { DrawBeams(context, 2, line, false); }));
            const QImage onStaff = Paint([&](ScoreDrawContext& context) {
                DrawMeasureStaffLines(context, {5, ReferenceStep, 0, 10 * Space});
                DrawBeams(context, 2, line, false);
            });
            // More than two blots are fine, since a staff line may stand free in the gap. Fewer
            // would mean that it has filled the gap and melted the beams together.
            EXPECT_GE(CountBlots(onStaff.copy(beams), 0.5), 2) << height << (below ? ", below" : ", above");
        }
    }
}

TEST_P(SymbolsAtZoom, BarlinesEndOnTheOuterLines)
{
    // The two outer lines united give the rectangle of a whole staff without painting the other
    // three.
    const QRect staff = InkBox(PaintLine(0)) | InkBox(PaintLine(8));
    for (uint32_t kind = CBarlineChunk::Single; kind <= CBarlineChunk::FinalStartRepeat; ++kind) {
        const QRect barline = InkBox(Paint([=](ScoreDrawContext& context) {
            // Moves the origin to the right end of the staff, where a measure has its barline.
            context.AdvanceXOrigin(12 * Space);
            DrawBarline(context, kind, false, true);
        }));
        EXPECT_EQ(barline.top(), staff.top()) << kind;
        EXPECT_EQ(barline.bottom(), staff.bottom()) << kind;
        // This and the next check together demand that the barline covers the last column of the
        // staff: the lines neither stop short of it nor stick out behind it.
        EXPECT_GE(barline.right(), staff.right()) << kind;
        EXPECT_LE(barline.left(), staff.right()) << kind;
    }
}

TEST_P(SymbolsAtZoom, StraightLinesAreSharpAndEquallyThickEverywhere)
{
    std::set<double> stems, barlines, lines;
    // The shifts 0, 37, 74 and so on up to 370 put the same stroke at many offsets within a pixel.
    for (int shift = 0; shift < 400; shift += 37) {
        const QImage stem = Paint([=](ScoreDrawContext& context) {
            DrawStem(context, Space + shift, duration::Quarter, NotePositionAt(0), NotePositionAt(0), StemLength,
                     NormalFlags, 0);
        });
        const QImage barline = Paint([=](ScoreDrawContext& context) {
            context.AdvanceXOrigin(shift);
            DrawBarline(context, CBarlineChunk::Single, false, false);
        });
        // Picks the staff lines in turn: shifts 0, 37, 74, 111 and 148 leave 0, 2, 4, 1 and 3 when
        // divided by 5, which gives steps 0, 4, 8, 2 and 6.
        const QImage line = PaintLine(shift % 5 * 2);
        // The ink equals the area of its box only if every pixel in the box is fully black, so a
        // single grey column or row breaks the equality.
        for (const QImage& image : {stem, barline, line})
            EXPECT_EQ(InkMass(image).amount, InkBox(image).width() * InkBox(image).height()) << "no grey edge";
        stems.insert(InkBox(stem).width());
        barlines.insert(InkBox(barline).width());
        lines.insert(InkBox(line).height());
    }
    // A set keeps each thickness once, so a size of 1 says that no shift changed it.
    EXPECT_EQ(stems.size(), 1u);
    EXPECT_EQ(barlines.size(), 1u);
    // Compares the thickness of staff lines with that of barlines. As the barlines have one value,
    // this also proves that all staff lines are alike.
    EXPECT_EQ(lines, barlines);
}

TEST_P(SymbolsAtZoom, PiecesOfASpannerJoinWithoutASeam)
{
    // Paints the same four spanners in stretches between neighbouring cuts. Two cuts make one
    // whole; four make three pieces, as if the spanner ran over several measures.
    const auto paint = [&](std::initializer_list<int> cuts) {
        return Paint([=](ScoreDrawContext& context) {
            // The list only points to its numbers, which live until the call of this lambda ends.
            // Paint draws at once, so they are still there.
            for (const int* cut = cuts.begin(); cut + 1 != cuts.end(); ++cut) {
                // The outer values are the ends of the full spanner and the inner ones the part to
                // draw. Each piece needs both, as the slope of a hairpin follows from its full
                // length.
                const SpannerStretch stretch = {0, cut[0], cut[1], 7000};
                DrawArc(context, {{{0, HeightAt(9)}, {2000, HeightAt(14)}, {5000, HeightAt(15)}, {7000, HeightAt(11)}}},
                        cut[0], cut[1]);
                DrawHairpin(context, stretch, true, HeightAt(-4), HeightAt(-7));
                // Only the piece that begins at 0 is the first one, so the sign at the start
                // appears once and not again after each cut.
                DrawOctaveLine(context, stretch, cut[0] == 0, true, HeightAt(5));
                DrawTrill(context, stretch, cut[0] == 0, HeightAt(0), 0);
            }
        });
    };
    const QImage whole = paint({0, 7000});
    const QImage pieces = paint({0, 3111, 5050, 7000});
    EXPECT_EQ(InkBox(pieces), InkBox(whole));
    // The box alone would miss a seam inside it. A gap takes ink away and grey pixels painted
    // twice add some, so the amounts must agree to within 0.3 of a pixel.
    EXPECT_NEAR(InkMass(pieces).amount, InkMass(whole).amount, 0.3);
}

using SymbolsTest = GuiTest;

TEST_F(SymbolsTest, NotesLookAsStored)
{
    constexpr int Width = 84;
    Sheet sheet(ScaleOfZoom(220), Width, 3);
    ScoreDrawContext& context = sheet.context;
    int x = 0;
    // Moves x on and returns it. Later calls in the same round read x to find the note just drawn,
    // so its accidental or marks have to follow before the next move.
    const auto next = [&](double spaces) { return x += int(spaces * Space); };

    DrawStaff(sheet, 0, Width);
    for (int code = duration::Breve; code <= duration::HundredTwentyEighth; ++code) {
        // The two steps add up to 8, so the notes mirror each other about the middle line: as they
        // get shorter, the ones with stems up climb and the ones with stems down sink.
        DrawNote(context, next(3), code, code - 5, true);
        DrawNote(context, next(2), code, 13 - code, false);
        DrawRest(context, 47 * Space + code * 5 * Space / 2, code, NotePositionAt(4));
    }
    DrawDots(context, 59 * Space, 1, {NotePositionAt(5)});
    DrawMultiMeasureRest(context, 73 * Space, 83 * Space, 12);

    DrawStaff(sheet, 1, Width);
    x = 0;
    for (const int accidental :
         {CNoteChunk::Sharp, CNoteChunk::Flat, CNoteChunk::Natural, CNoteChunk::DoubleSharp, CNoteChunk::DoubleFlat}) {
        DrawNote(context, next(3.5), duration::Quarter, 5, false);
        DrawNoteAccidental(context, x, NotePositionAt(5), accidental);
    }
    for (int kind = 1; kind <= 5; ++kind)
        DrawNote(context, next(2.5), duration::Quarter, 3, kind % 2 != 0, kind);
    for (int strokes = 1; strokes <= 4; ++strokes)
        DrawNote(context, next(3), duration::Quarter, 4, strokes % 2 != 0, 0, strokes);
    for (const int style : {SlashedGraceFlags, GraceFlags}) {
        // The small head, its accidental and its stem share one x, so next is called only here.
        // The stem is 5 steps long instead of 7.
        DrawSmallNoteHead(context, next(3), NotePositionAt(5), 1);
        DrawSmallNoteAccidental(context, x - 9 * Space / 16, NotePositionAt(5), CNoteChunk::Sharp);
        DrawStem(context, x, duration::Quarter + style, NotePositionAt(5), NotePositionAt(5), 5 * HeightOfStep, style,
                 0);
    }
    // Covers a level, a rising and a falling beam; the falling one hangs below the notes.
    for (const int rise : {0, 2, -1}) {
        const bool up = rise >= 0;
        const int left = next(4);
        DrawNote(context, left, duration::Quarter, 4, up);
        DrawNote(context, next(5), duration::Quarter, 4 + rise, up);
        // Step 4 plus or minus the 7 steps of a stem gives 11 or -3, where the first stem ends.
        // Both notes must be placed before this, since x then holds the right stem and left the
        // other one.
        const DrawnBeam line = {left, HeightAt(up ? 11 : -3), x - left, rise * HeightOfStep, left, x, !up};
        if (rise == 2)
            DrawTremoloBeams(context, 3, line);
        else
            DrawBeams(context, 3, line, false);
    }

    for (const int step : {-6, 12}) { // Outside the staff they bring their line along.
        DrawRest(context, 76 * Space, duration::Whole, NotePositionAt(step));
        DrawRest(context, 80 * Space, duration::Half, NotePositionAt(step));
    }

    DrawStaff(sheet, 2, Width);
    x = 0;
    // Here -1 stands for above the note and 1 for below it, as in all marks.
    for (const int8_t side : {-1, 1}) {
        for (int8_t StemArticulations::*mark :
             {&StemArticulations::staccato, &StemArticulations::tenuto, &StemArticulations::accent,
              &StemArticulations::strongAccent, &StemArticulations::turn, &StemArticulations::mordent,
              &StemArticulations::invertedMordent, &StemArticulations::bowing}) {
            StemArticulations marks;
            marks.*mark = side;
            marks.upperAccidental = CNoteChunk::Flat;
            marks.lowerAccidental = side < 0 ? CNoteChunk::Sharp : 0;
            // The stem points away from the marks, so they stand at the head: above a note on step
            // 5 with its stem down, below one on step 2 with its stem up.
            const int step = side < 0 ? 5 : 2;
            DrawNote(context, next(4), duration::Quarter, step, side > 0);
            // The x of a note is that of its stem. The marks move 9/16 of a space from there
            // towards the head, to the right for a stem down and to the left for a stem up.
            DrawArticulations(context, x - side * 9 * Space / 16, {NotePositionAt(step + 3), NotePositionAt(step - 3)},
                              &marks, {});
        }
        // Several marks and a fermata on one side show how they pile up. The whole note is on step
        // 4, and its marks start three steps away, on 7 and 1.
        StemArticulations stack;
        stack.staccato = stack.accent = side;
        stack.sforzato = side < 0 ? 2 : 0;
        DrawNote(context, next(5), duration::Whole, 4, false);
        DrawArticulations(context, x + 9 * Space / 16, {NotePositionAt(7), NotePositionAt(1)}, &stack, {side});
    }
    EXPECT_TRUE(MatchesStoredPicture(sheet.image, "note-symbols"));
}

TEST_F(SymbolsTest, EveryClefHasItsSign)
{
    for (const ClefKind& clef : ClefKinds) {
        for (const bool reduced : {false, true}) {
            Sheet sheet(ScaleOfZoom(100), 12);
            DrawClef(sheet.context, clef.glyph, 4 * Space, NotePositionAt(clef.line), reduced);
            // A glyph that the font lacks or the drawing skips leaves the sheet blank, which gives
            // an amount of 0.
            EXPECT_GT(InkMass(sheet.image).amount, 0) << "kind " << clef.kind;
        }
    }
}

TEST_F(SymbolsTest, OnlyDotsAndDashesStandBetweenTheLinesOfAStaff)
{
    constexpr int TopLine = NotePositionAt(8), BottomLine = NotePositionAt(0);
    const MarkEnds start = FindStartOfMarks(HeightAt(3), HeightAt(5)); // a head on the middle line
    for (const auto& [mark, isOutside] : {std::pair(&StemArticulations::staccato, false),
                                          {&StemArticulations::accent, true},
                                          {&StemArticulations::strongAccent, true}}) {
        StemArticulations marks;
        marks.*mark = -1;
        // An end more than two steps beyond the outer line tells that the mark was pushed out of
        // the staff. The dot stays within that limit although it starts at the same head.
        EXPECT_EQ(FindEndsOfMarks(start, TopLine, &marks, {}).above > TopLine + 2, isOutside);
        marks.*mark = 1;
        EXPECT_EQ(FindEndsOfMarks(start, TopLine, &marks, {}).below < BottomLine - 2, isOutside);
    }
}

TEST_F(SymbolsTest, DotsBeyondTheStaffStandEquallyFarFromTheirNotes)
{
    for (const int8_t side : {-1, 1}) {
        StemArticulations marks;
        marks.staccato = side;
        for (const int step : {0, 1}) {
            // Takes a note on the outer line and then one in the space beyond it, above the staff
            // for marks above and below it for marks below.
            const int note = side < 0 ? NotePositionAt(8 + step) : NotePositionAt(-step);
            Sheet sheet(ScaleOfZoom(400), 12);
            DrawArticulations(sheet.context, 6 * Space, FindStartOfMarks(note * HeightOfStep, note * HeightOfStep),
                              &marks, {});
            // No head is drawn, so the middle of all ink is the middle of the dot. Its distance
            // from the note must be one line spacing, whether the note has a line or a space.
            const double distance = std::abs(InkMass(sheet.image).middle.y() - sheet.context.InkYOfPosition(note));
            EXPECT_NEAR(distance / sheet.context.GetLineSpacing(), 1, 0.2) << note;
        }
    }
}

TEST_F(SymbolsTest, DashesBeyondTheStaffStandBetweenThePlacesOfLedgerLines)
{
    for (const int8_t side : {-1, 1}) {
        StemArticulations marks;
        marks.tenuto = side;
        for (const int step : {0, 1, 2, 3}) {
            const int note = side < 0 ? NotePositionAt(8 + step) : NotePositionAt(-step);
            Sheet sheet(ScaleOfZoom(400), 12);
            DrawArticulations(sheet.context, 6 * Space, FindStartOfMarks(note * HeightOfStep, note * HeightOfStep),
                              &marks, {});
            const double fromLine = std::abs(InkMass(sheet.image).middle.y() -
                                             sheet.context.InkYOfPosition(NotePositionAt(side < 0 ? 8 : 0))) /
                                    sheet.context.GetLineSpacing();
            // Ledger lines lie at whole line spacings from the outer line. A dash 1.5 spacings
            // away leaves a fraction of 0.5 and is right in the middle between two of them; 0.3 to
            // 0.7 is accepted.
            EXPECT_NEAR(fromLine - std::floor(fromLine), 0.5, 0.2) << note;
        }
    }
}

/// Slurs pass over them by this, and other marks stand there.
TEST_F(SymbolsTest, EveryMarkReachesAsFarAsItsInk)
{
    // Both starts are three steps outside the staff, 8 + 3 and 0 - 3, so the marks need not avoid
    // its lines.
    constexpr MarkEnds Start = {NotePositionAt(11), NotePositionAt(-3)};
    std::vector<std::optional<ArticulationKind>> kinds = {std::nullopt}; // a fermata
    for (const ArticulationKind kind : CollectMarkKinds())
        kinds.push_back(kind);
    for (const std::optional<ArticulationKind> kind : kinds) {
        for (const int side : {-1, 1}) {
            const StemArticulations marks = kind ? StemArticulations().With(*kind, side < 0) : StemArticulations();
            // A kind may ignore the wish for a side. Measuring below would then find its ink
            // above, so that round is left out.
            if (kind && marks.SideOf(*kind) != side)
                continue; // It always stands above, or it is no mark that has a side.
            // The fermata is passed only when there is no other mark, so each picture holds a
            // single sign and its ink can be told apart.
            const int fermata = kind ? 0 : side;
            Sheet sheet(ScaleOfZoom(400), 12);
            DrawArticulations(sheet.context, 6 * Space, Start, &marks, {fermata});
            const QRect ink = InkBox(sheet.image);
            const MarkEnds ends = FindEndsOfMarks(Start, NotePositionAt(8), &marks, {fermata});
            // Positive when the ink goes beyond the end that was reported, negative when it stops
            // before it. The subtraction turns round between the sides because rows grow
            // downwards.
            const double beyond = side < 0 ? sheet.context.InkYOfPosition(ends.above) - ink.top()
                                           : ink.bottom() - sheet.context.InkYOfPosition(ends.below);
            const std::string where = std::to_string(int(kind.value_or(ArticulationKind()))) +
                                      ": its steps in ScoreFontSetGlyphs.cpp, on side " + std::to_string(side);
            // Ink may pass the reported end by a tenth of a line spacing at most, or a slur would
            // touch it. The next check limits the opposite error, a mark that claims a whole
            // spacing too much.
            EXPECT_LT(beyond / sheet.context.GetLineSpacing(), 0.1) << where;
            EXPECT_GT(beyond / sheet.context.GetLineSpacing(), -1) << where;
        }
    }
}

TEST_F(SymbolsTest, SignsLookAsStored)
{
    constexpr int Width = 84;
    Sheet sheet(ScaleOfZoom(220), Width, 4);
    ScoreDrawContext& context = sheet.context;
    // Makes a stretch that is drawn in full: the visible part equals the whole spanner.
    const auto over = [](int from, int to) {
        return SpannerStretch{from * Space, from * Space, to * Space, to * Space};
    };

    DrawStaff(sheet, 0, Width);
    int x = 0;
    for (const ClefGlyph glyph : {ClefGlyph::TrebleUp, ClefGlyph::TrebleDown, ClefGlyph::BassUp, ClefGlyph::BassDown,
                                  ClefGlyph::C, ClefGlyph::Percussion}) {
        // The line of each clef is given as a step: 2 is the second line from below, 4 the middle
        // line and 6 the fourth.
        const int line = glyph == ClefGlyph::TrebleUp || glyph == ClefGlyph::TrebleDown ? 2
                         : glyph == ClefGlyph::C || glyph == ClefGlyph::Percussion      ? 4
                                                                                        : 6;
        DrawClef(context, glyph, x, NotePositionAt(line), false);
        DrawClef(context, glyph, x + 4 * Space, NotePositionAt(line), true);
        x += 8 * Space;
    }
    DrawClef(context, ClefGlyph::Tablature, 48 * Space, NotePositionAt(6), false);
    // In the treble clef steps 8, 5 and 9 are F, C and G, the first three sharps, while 4 and 7
    // are B and E, the first two flats.
    DrawKeySignature(context, 53 * Space, CNoteChunk::Sharp, {NotePositionAt(4), NotePositionAt(7)},
                     {NotePositionAt(8), NotePositionAt(5), NotePositionAt(9)});
    DrawTimeSignature(context, 61 * Space, 12, 8, false);
    DrawTimeSignature(context, 65 * Space, 2, 0, false);
    DrawTabFret(context, 70 * Space, NotePositionAt(4), 12);
    DrawTabStem(context, 70 * Space, duration::Eighth, 1, true);
    DrawTabStem(context, 70 * Space, duration::Half, 1, false);
    DrawTabRest(context, 73 * Space, duration::Quarter, 1, true);
    DrawOutlinedText(context, 76 * Space, NotePositionAt(2), "F#");

    DrawStaff(sheet, 1, Width);
    for (uint32_t kind = CBarlineChunk::Single; kind <= CBarlineChunk::EndAndStartRepeat; ++kind) {
        // The origin keeps moving on with each barline. The jump marks and the tempo text after
        // the loop count from the last one, which is why that text starts at -40 spaces.
        context.AdvanceXOrigin(7 * Space);
        DrawBarline(context, kind, false, false);
        DrawEnding(context, false, false, kind == 4 ? 0b101 : 0, kind == 6);
        // Kind 1 gives 99 and kind 2 gives 100, so numbers of two and of three digits are both in
        // the picture.
        DrawMeasureNumber(context, kind < 4 ? 98 + int(kind) : 0);
    }
    x = 0;
    for (const int jump : {CJumpChunk::Segno, CJumpChunk::Coda, CJumpChunk::ToCoda, CJumpChunk::DalSegno})
        DrawJumpMark(context, x += 9 * Space, HeightAt(jump == CJumpChunk::ToCoda ? -5 : 11), jump);
    // Mixes plain text with musical characters. Two of them lie above U+FFFF and take two UTF-16
    // units each, so the text must not be cut between units.
    DrawTempoText(context, -40 * Space, HeightAt(-5), "\u2669. = \u266A\u2009(\U0001D15E = 60) \U0001D10B");

    DrawStaff(sheet, 2, Width);
    DrawMetronomeMark(context, 0, HeightAt(11), duration::Eighth, 1, 132);
    DrawMetronomeMark(context, 12 * Space, HeightAt(11), duration::Whole, 0, 40);
    DrawTempoWord(context, 22 * Space, HeightAt(12), 6);
    DrawRubatoMark(context, 41 * Space, HeightAt(11), -25);
    DrawBreathMark(context, 47 * Space, HeightAt(9));
    DrawProgramChangeMark(context, 50 * Space, HeightAt(12));
    DrawTextData(context, 56 * Space, HeightAt(17), TextData("A", CETextStyleMgr::RehearsalStyle));
    DrawTempoChangeWord(context, {63 * Space, HeightAt(12), DrawActive, true, over(63, 82)}, 3);
    DrawDynamicMark(context, 0, HeightAt(-5), 7);
    DrawExpressionText(context, 6 * Space, HeightAt(-5), "dolce");
    DrawPedalMark(context, 15 * Space, HeightAt(-5), 1);
    DrawPedalMark(context, 20 * Space, HeightAt(-5), 0);
    DrawPedalLine(context, over(24, 36), HeightAt(-7), HeightAt(-3), {6 * Space});
    DrawPedalBracket(context, over(38, 44), HeightAt(-7), HeightAt(-4));
    DrawLyricSyllable(context, 50 * Space, HeightAt(-2), 0, 0, "Glo");
    DrawLyricSyllable(context, 50 * Space, HeightAt(-2), 1, 0, "A");
    DrawLyricExtender(context, 52 * Space, 58 * Space, HeightAt(-2), 1, 0, "_", false);
    DrawCrescendoText(context, {62 * Space, HeightAt(-5), DrawActive, true, over(62, 82)}, GetCrescendoWord(true));

    DrawStaff(sheet, 3, Width);
    DrawArc(context,
            {{{0, HeightAt(9)}, {3 * Space, HeightAt(14)}, {9 * Space, HeightAt(16)}, {12 * Space, HeightAt(12)}}}, 0,
            12 * Space);
    DrawHairpin(context, over(0, 12), true, HeightAt(-4), HeightAt(-7));
    DrawGlissando(context, over(14, 20), HeightAt(1), HeightAt(9));
    DrawTrill(context, over(22, 32), true, HeightAt(11), CNoteChunk::Flat);
    DrawArpeggio(context, 35 * Space, Token<StaffLine>(3), HeightAt(8), Token<StaffLine>(3), HeightAt(0), true);
    DrawTuplet(context, over(38, 45), HeightAt(12), HeightAt(13), "3", {0, false, false});
    DrawTuplet(context, over(38, 45), HeightAt(-4), HeightAt(-4), "5:4", {0, false, false});
    DrawTuplet(context, over(47, 54), HeightAt(11), HeightAt(11), "3", {2, false, false});
    DrawTuplet(context, over(47, 54), HeightAt(-5), HeightAt(-5), "3", {2, false, true});
    DrawOctaveLine(context, over(56, 68), true, true, HeightAt(12));

    CGuitarChunkData chord;
    chord.firstFret = 3;
    chord.strings = {0x20, 0x10, 0x5191, 0x13, 0x14, 0x11};
    CGuitarChordChunkDrawer diagram(chord, "Bb7/F#", nullptr, context.GetScale());
    // The diagram is placed in device pixels and not in layout units, so the position goes through
    // the context first.
    diagram.PlaceOn(context.DeviceX(76 * Space), context.DeviceYOfPosition(NotePositionAt(10)));
    diagram.Draw(sheet.dc);
    EXPECT_TRUE(MatchesStoredPicture(sheet.image, "sign-symbols"));
}

TEST_F(GuiTest, AChordWithoutADiagramIsANameWithoutAGrid)
{
    CGuitarChunkData chord;
    chord.ClearDiagram();
    for (const int appearance : {setting::ChordNameAndFretboard, setting::FretboardOnly}) {
        Sheet sheet(ScaleOfZoom(100), 20);
        // A deep copy, so that drawing on the sheet later cannot change the blank picture it is
        // compared with.
        const QImage blank = sheet.image.copy();
        const auto draw = [&](const char* name) {
            CGuitarChordChunkDrawer drawer(chord, name, nullptr, sheet.context.GetScale());
            drawer.PlaceOn(sheet.image.width() / 2, sheet.image.height() / 2);
            drawer.Draw(sheet.dc, appearance);
            return sheet.image != blank;
        };
        // The empty name has to come first: both calls draw on the same sheet, and the ink of the
        // second would make it differ from the blank one for good.
        EXPECT_FALSE(draw(""));
        EXPECT_TRUE(draw("Dmaj13"));
    }
}

TEST_F(GuiTest, AChordNameTakesTheSameShareOfThePageAtEveryZoom)
{
    CGuitarChunkData chord;
    chord.ClearDiagram();
    const auto measure = [&](double zoom) { // in layout units
        Sheet sheet(ScaleOfZoom(zoom), 20);
        CGuitarChordChunkDrawer drawer(chord, "Dmaj13(#11)", nullptr, sheet.context.GetScale());
        drawer.PlaceOn(sheet.image.width() / 2, sheet.image.height() / 2);
        drawer.Draw(sheet.dc, setting::ChordNameAndFretboard);
        // Dividing by the scale takes the zoom out again, so widths from different zooms can be
        // compared directly.
        return InkBox(sheet.image).width() / ScaleOfZoom(zoom) * 100;
    };
    // At a zoom of 1000 percent rounding to whole pixels hardly matters, so this width serves as
    // the true one for the others, which may differ by 5 percent.
    const double onPaper = measure(1000);
    for (const double zoom : {67, 90, 100, 110, 150})
        EXPECT_NEAR(measure(zoom) / onPaper, 1, 0.05) << zoom;
}
