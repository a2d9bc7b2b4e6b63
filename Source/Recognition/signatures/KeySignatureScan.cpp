/*
 * Reads the accidentals of a key signature at the places where a given clef would have them.
 * ScanAccidentalRow goes through the steps in order and asks TestAccidentalAt for each, which
 * weighs what FindByShape sees against what the network spots near that row. FindByShape first
 * tries the exact strokes of a Place and then, for sharps and flats, the coarser profiles of
 * LocateSharp and LocateFlat. Spotted rows are kept in known, so a repeated question does not run
 * the network again. Further tests tell whether an accidental belongs to a note or chord, and
 * whether the signs have room behind them.
 */
#include "Recognition/signatures/KeySignatureScan.h"

#include "Recognition/localisation/SmallManagers.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/signatures/AccidentalScorer.h"
#include "Recognition/signatures/TimeSignatureScan.h"

#include <cmath>
#include <functional>

namespace vx {

namespace {

/// Rows in spaces below the place of an accidental; negative: above it.
struct Reach
{
    // With spaces of 20 rows, {-1, 1.1} runs from 20 rows above the place to 22 below it.
    double top, bottom;
};

/// Where an upright stroke runs, and where it has ended.
struct StrokeShape
{
    // IsStroke wants at least 800 per mille in the first range and at most 620 in the other two.
    Reach along, above, below;
};

constexpr StrokeShape SharpLeft{{-1, 1.1}, {-2.3, -1.7}, {1.8, 2.4}}, SharpRight{{-1.1, 1}, {-2.4, -1.8}, {1.7, 2.3}};
// The two strokes of a natural are staggered: the left one ends half a space below the place, and
// the right one begins half a space above it. The ranges that must be empty follow from that and
// tell a natural from a sharp.
constexpr StrokeShape NaturalLeft{{-1.2, 0.5}, {-2.4, -1.8}, {0.9, 1.4}},
    NaturalRight{{-0.5, 1.2}, {-1.4, -0.9}, {1.8, 2.4}};
constexpr StrokeShape FlatStem{{-1.4, 0.5}, {-2.9, -2.2}, {0.95, 1.55}};

constexpr Reach SharpRows{-1.5, 1.5}, FlatRows{-1.8, 0.7}; // of their boxes

constexpr int LeastStrokeInk = 800, MostInkBeyondStroke = 620; // per mille of the rows; staff lines count too
constexpr int LeastBowlInk = 550, LeastCrossBarInk = 250;
constexpr int PlainStrokeInk = 950; // such strokes need no second opinion

// In spaces
constexpr double NearestStrokes = 0.25, FarthestStrokes = 0.8; // of a sharp or natural, from middle to middle
constexpr double WidestGapInRow = 0.9;                         // from one accidental to the first stroke of the next
constexpr double WidestGapToHead = 0.6, LeastGapBehindKey = 0.75;
constexpr int StepsBesideStaff = 5;                    // where the accidentals of a chord may stand
constexpr double RisesOfPunchedSigns[] = {0.25, 0.45}; // above their places: old print sets them by eye
// In the staff this admits the rise of 0.25 and rules out 0.45, which is then tried only above the
// top line.
constexpr double MostRiseInStaff = 0.3;

// These are the codes of the spotter. Place::Is compares with those of trevakin::SymbolCode
// instead, and the two must not be mixed.
int CodeOf(KeyAccidental kind)
{
    return kind == KeyAccidental::Sharp  ? AccidentalCode::Sharp
           : kind == KeyAccidental::Flat ? AccidentalCode::Flat
                                         : AccidentalCode::Natural;
}

int CountPeaks(const Profile& ink)
{
    // A peak counts when the ink falls after a rise, and a level stretch between them does not
    // matter: 1 3 3 2 4 1 has two. A rise that lasts to the final column is not counted.
    int peaks = 0;
    bool hasRisen = false;
    for (int i = 1; i < ink.Size(); ++i) {
        peaks += hasRisen && ink[i] < ink[i - 1];
        hasRisen = ink[i] == ink[i - 1] ? hasRisen : ink[i] > ink[i - 1];
    }
    return peaks;
}

} // namespace

/// A step of the staff near a column, and the accidentals that may stand on it.
class KeySignatureScan::Place
{
public:
    // The lines are taken at one column and serve for all the columns tested, so a Place is good
    // only for the neighbourhood of x.
    Place(const KeySignatureScan& reader, int x, int step)
        : reader(reader), lines(reader.staff.LinesAt(x)), step(step), y(StaffStepY(lines, step)),
          space(lines.Height() / 4.0)
    {}

    /// Each with its first stroke at a column.
    std::optional<XYWHRect> Sharp(int x) const
    {
        // The tests go from cheap to costly. The network is asked only when the strokes are not
        // plain.
        const auto strokes = StrokePair(x, SharpLeft, SharpRight);
        if (!strokes || !HasCrossBars(*strokes))
            return std::nullopt;
        const XYWHRect window = AroundStrokes(*strokes, 1.5);
        return ArePlain(*strokes, SharpLeft, SharpRight) || Is(trevakin::SymbolCode::Sharp, window)
                   ? std::optional(Box(window.x + 1, window.Right() - 1, SharpRows))
                   : std::nullopt;
    }

    std::optional<XYWHRect> Natural(int x) const
    {
        const auto strokes = StrokePair(x, NaturalLeft, NaturalRight);
        if (!strokes || !HasCrossBars(*strokes))
            return std::nullopt;
        if (!ArePlain(*strokes, NaturalLeft, NaturalRight) &&
            !Is(trevakin::SymbolCode::Natural, AroundStrokes(*strokes, 1.75)))
            return std::nullopt;
        return Box(strokes->first - 1, strokes->last + 2, SharpRows);
    }

    std::optional<XYWHRect> Flat(int x) const
    {
        // The stem comes first, then the bowl beside it and the paper above and below the bowl.
        // Only what passes all of these goes to the network.
        if (!IsStroke(x, FlatStem))
            return std::nullopt;
        const auto darkest = [&](double from, double to, Reach rows) {
            int most = 0;
            for (int column = x + Pixels(from); column <= x + Pixels(to); ++column)
                most = std::max(most, InkOfColumn(column, rows));
            return most;
        };
        // With spaces of 20 columns, the darkest column from x + 6 to x + 16 must be at least 550
        // per mille black around the place.
        const bool hasBowl = darkest(0.3, 0.8, {-0.5, 0.2}) >= LeastBowlInk;
        const bool isBareAbove = darkest(0.4, 0.5, {-1.6, -0.8}) <= MostInkBeyondStroke;
        const bool isBareBelow = darkest(0.3, 0.7, {0.7, 1.3}) <= MostInkBeyondStroke; // a natural has a stroke there
        if (!hasBowl || !isBareAbove || !isBareBelow)
            return std::nullopt;
        // The window reaches two spaces above the place and 0.8 of a space below it.
        const int top = StaffStepY(lines, step - 4), bottom = StaffStepY(lines, step + 2) - Pixels(0.2);
        // The network gets a second try with the window moved a little to the left, and one match
        // is enough.
        for (const int left : {x - 1, x - 1 - Pixels(0.15)})
            if (Is(trevakin::SymbolCode::Flat, {left, top, reader.s + 1, bottom - top}))
                return Box(x - 1, x + Pixels(0.8), FlatRows);
        return std::nullopt;
    }

    XYWHRect Box(int left, int right, Reach rows) const
    {
        // The bottom row is exclusive, and rows are counted from the place, whatever the columns
        // are.
        return RectToXYWH({left, y + Pixels(rows.top), right, y + Pixels(rows.bottom)});
    }

private:
    int Pixels(double spaces) const { return int(std::lround(spaces * space)); }

    int InkOfColumn(int x, Reach rows) const { return reader.image.BlackPerMille(Box(x, x + 1, rows)); }

    /// On a straightened page a thin stroke may step over into the next column.
    int Ink(int x, Reach rows) const
    {
        const double middle = (rows.top + rows.bottom) / 2;
        // Each half takes the darker of two columns. A stroke that runs in x above and in x + 1
        // below thus still gives 1000, where a single column would give 500.
        const auto inHalf = [&](Reach half) { return std::max(InkOfColumn(x, half), InkOfColumn(x + 1, half)); };
        return (inHalf({rows.top, middle}) + inHalf({middle, rows.bottom})) / 2;
    }

    bool IsStroke(int x, const StrokeShape& shape) const
    {
        return Ink(x, shape.along) >= LeastStrokeInk && Ink(x, shape.above) <= MostInkBeyondStroke &&
               Ink(x, shape.below) <= MostInkBeyondStroke;
    }

    std::optional<Interval> StrokePair(int x, const StrokeShape& left, const StrokeShape& right) const
    {
        if (!IsStroke(x, left))
            return std::nullopt;
        std::optional<Interval> pair;
        int most = 0;
        // With spaces of 20 columns, the second stroke is sought from x + 5 to x + 16. The darkest
        // one that also ends where it should is taken, and of equals the first.
        for (int other = x + Pixels(NearestStrokes); other <= x + Pixels(FarthestStrokes); ++other)
            if (const int ink = Ink(other, right.along); ink > most && IsStroke(other, right))
                pair = {x + 1, other + 1}, most = ink;
        return pair;
    }

    /// Whether both strokes are unbroken. The network is unsure of narrow sharps and of naturals.
    bool ArePlain(Interval strokes, const StrokeShape& left, const StrokeShape& right) const
    {
        const auto isUnbroken = [&](int x, Reach rows) {
            return std::max(Ink(x - 1, rows), Ink(x, rows)) >= PlainStrokeInk;
        };
        return isUnbroken(strokes.first, left.along) && isUnbroken(strokes.last, right.along);
    }

    /// Between the strokes there is a bar half a space above the place and one below it, and paper beyond them.
    bool HasCrossBars(Interval strokes) const
    {
        const int x = (strokes.first + strokes.last) / 2;
        const int lightest =
            std::min({InkOfColumn(x - 1, {-1.4, 1.4}), InkOfColumn(x, {-1.4, 1.4}), InkOfColumn(x + 1, {-1.4, 1.4})});
        // Both bars must show at the middle column. The lightest of the three columns must stay
        // below the ink of a stroke, or the gap is no gap but solid black.
        return InkOfColumn(x, {-0.85, -0.15}) >= LeastCrossBarInk && InkOfColumn(x, {0.15, 0.85}) >= LeastCrossBarInk &&
               lightest < LeastStrokeInk;
    }

    XYWHRect AroundStrokes(Interval strokes, double reach) const
    {
        const int margin = (reader.s + 1) / 3;
        // The last stroke is itself a column, so the exclusive right edge lies one further.
        return Box(strokes.first - margin, strokes.last + 1 + margin, {-reach, reach});
    }

    bool Is(int code, const XYWHRect& window) const
    {
        return reader.engine.RecognizeMusicalSymbol(window)->code == code;
    }

    const KeySignatureScan& reader;
    // Stands before y and space, which are computed from it.
    const StaffSegment lines;
    const int step, y;
    const double space;
};

std::optional<KeyPositions> KeySignaturePositions(int clefKind)
{
    // These clefs are answered before the table of kinds is searched, so their fixed positions
    // take precedence over computed ones.
    if (clefKind == ClefCode::Soprano)
        return SopranoKeys;
    if (clefKind == ClefCode::BaritoneF || clefKind == ClefCode::BaritoneC)
        return BaritoneKeys;
    if (clefKind == ClefCode::Alto)
        return AltoKeys;
    for (const ClefKind& clef : ClefKinds)
        if (clef.kind == clefKind && clef.HasPitches())
            return KeysOf(clef);
    return std::nullopt;
}

/// What its shape suggests, the network must at least think possible. A worn one it may find by itself.
std::optional<XYWHRect> KeySignatureScan::TestAccidentalAt(KeyAccidental kind, int step, Span starts,
                                                           bool mayStandHigh) const
{
    const int y = StaffStepY(staff.LinesAt(starts.first), step);
    const std::optional<XYWHRect> box = FindByShape(kind, step, starts);
    // The spotter goes by the middles of signs while starts holds their left edges, so the range
    // goes on for two thirds of a space.
    const Span middles{starts.first, starts.end + 2 * s / 3};
    for (const SpottedAccidental& spotted : SpottedAlong(y, middles)) {
        if (spotted.code != CodeOf(kind))
            continue;
        // With a space of 20, the middles must be less than 10 columns apart. The box found by
        // shape is then returned, as its rows are tied to the step, and the network need not be
        // sure.
        if (box && std::abs(box->CentreX() - spotted.rect.Center().x) < s / 2)
            return box;
        // Without a match in shape, the network's own finding counts only when it is sure.
        if (spotted.IsSure())
            return RectToXYWH(spotted.rect);
    }
    if (!mayStandHigh || kind == KeyAccidental::Natural)
        return std::nullopt;
    for (const double rise : RisesOfPunchedSigns)
        for (const SpottedAccidental& spotted : SpottedAlong(y - int(std::lround(rise * s)), middles))
            if (spotted.code == CodeOf(kind) && spotted.IsPlain() && (step < 0 || rise < MostRiseInStaff))
                return RectToXYWH(spotted.rect);
    return std::nullopt;
}

const AccidentalSpotter::Row& KeySignatureScan::SpottedAlong(int y, Span middles) const
{
    // The row is inserted empty and filled only if it is new. The key includes the range of
    // columns, so the same row with another range is asked anew.
    const auto [row, isNew] = known.try_emplace({y, middles.first, middles.end});
    if (isNew)
        row->second = AccidentalSpotter(staff, engine).Along(y, middles);
    return row->second;
}

bool KeySignatureScan::IsConfirmed(KeyAccidental kind, const XYWHRect& box) const
{
    const StaffSegment lines = staff.LinesAt(box.x);
    // The box of a flat ends 0.7 of a space below its place, so the place is found from the
    // bottom. For the others it is the middle.
    const int row = kind == KeyAccidental::Flat ? box.Bottom() - s * 7 / 10 : box.CentreY();
    const AccidentalSpotter::Row spotted =
        AccidentalSpotter(staff, engine).Along(StaffStepY(lines, NearestStaffStep(lines, row)), {box.x, box.Right()});
    return std::any_of(spotted.begin(), spotted.end(),
                       [&](const SpottedAccidental& one) { return one.code == CodeOf(kind); });
}

/// First by its strokes, which tells clean print apart best; then by its profiles, which bear fat and old print.
std::optional<XYWHRect> KeySignatureScan::FindByShape(KeyAccidental kind, int step, Span starts) const
{
    // The first column that fits wins, so the leftmost accidental in the range is found.
    const Place place(*this, starts.first, step);
    for (int x = starts.first; x < starts.end; ++x)
        if (const auto box = kind == KeyAccidental::Sharp  ? place.Sharp(x)
                             : kind == KeyAccidental::Flat ? place.Flat(x)
                                                           : place.Natural(x))
            return box;
    if (kind == KeyAccidental::Natural)
        return std::nullopt;
    // The range of starts becomes one for the columns of the glyph: with a space of 20 it begins 5
    // columns later and ends 12 later.
    const Span columns{starts.first + s / 4, starts.end + 3 * s / 5};
    const auto box = kind == KeyAccidental::Flat ? LocateFlat(columns, step) : LocateSharp(columns, step);
    // Figures of a time signature can pass the profile tests, so such boxes are dropped. Boxes
    // found by their strokes have already been returned without this test.
    return box && !TimeSignatureInKeyScan(staff, RectFromXYWH(*box)) ? box : std::nullopt;
}

/// Whether a long stroke runs through the staff above or below the rows of a glyph.
bool KeySignatureScan::HasStemBeside(Span columns, Span glyphRows, int leastHeight) const
{
    const StaffSegment lines = staff.LinesAt(columns.first);
    const auto hasStem = [&](int top, int bottom) {
        const int height = bottom - top;
        // One column must be black in three quarters of the rows, 18 of 24. A stretch shorter than
        // leastHeight proves nothing and counts as no stem.
        return height >= leastHeight &&
               image.ColumnProfile({columns.first, top, columns.end, bottom}).max >= height / 2 + height / 4;
    };
    return hasStem(glyphRows.end, lines.Bottom()) || hasStem(lines.Top(), glyphRows.first);
}

std::optional<XYWHRect> KeySignatureScan::LocateFlat(Span columns, int step) const
{
    const StaffSegment lines = staff.LinesAt((columns.first + columns.end) / 2);
    const int h = lines.Height(), y = StaffStepY(lines, step);
    const AccidentalScorer scorer(image, h);
    int left = columns.first - image.Scale().unit, barrier = image.Width();
    // A column black over nearly the whole staff is taken for a barline. The search then ends two
    // columns before it, and barrier keeps the bowl from reaching over it as well.
    if (const Profile& ink = scorer.Columns({left, lines.Top(), columns.end, lines.Bottom()}); ink.max > h - 3)
        barrier = columns.end = left + FindProfilePeak(ink, ink.max, 4) - 2;

    const Profile& tall = scorer.Columns({left, y - h / 4, columns.end, y + h / 4});
    // The stem is the peak within a space above and below the place. A negative position is raised
    // to 0 before left moves to the edge of the stem.
    const int stem = std::max(0, FindProfilePeak(tall, tall.max, h / 8));
    left += tall.Widened({stem, stem}, tall.mean).first;

    const Profile& bowl = scorer.Columns({left, y - h / 8, std::min(barrier, left + h / 2 + h / 8), y + h / 8});
    // The bowl is widened from an eighth of the staff height behind the left edge. With a least
    // ink of 0 and a mean of 6 the limit is 12 / 3 + 1 = 5.
    const int width = bowl.Widened({h / 8, h / 8}, (bowl.min + 2 * bowl.mean) / 3 + 1).end;
    const Rect16 box(left, y - h / 4, left + width, y + h / 4);
    // A width of exactly h / 8 means that the bowl did not widen at all. For a staff 80 rows high,
    // widths from 11 to 30 pass. The score comes last, after the simpler tests have thrown out
    // most shapes.
    if (!IsJagged(bowl, 1) || width == h / 8 || width > h / 4 + h / 8 || scorer.Columns(box).max <= h / 4 ||
        HasStemBeside({left, box.Center().x}, {y - h / 2, y + h / 4}, h / 4) || scorer.ScoreFlat(box, y) == 0)
        return std::nullopt;
    return Place(*this, left, step).Box(box.left, box.right, FlatRows);
}

std::optional<XYWHRect> KeySignatureScan::LocateSharp(Span columns, int step) const
{
    const StaffSegment lines = staff.LinesAt((columns.first + columns.end) / 2);
    const int h = lines.Height(), y = StaffStepY(lines, step);
    const AccidentalScorer scorer(image, h);
    const int reach = scorer.SharpReach();
    int barrier = image.Width(); // the end of the staff, or a barline
    // Within a staff its lines leave ink in each column, so an empty column means that the staff
    // ends. Otherwise a column black over nearly the full height is the barrier.
    if (const Profile& ink = scorer.Columns({columns.first, lines.Top(), columns.end, lines.Bottom()}); ink.min == 0)
        barrier = columns.first + ink.Widened({0, 0}, 1).end - 2;
    else if (const int stroke = FindProfilePeak(ink, ink.max, 4); ink.max > h - 3 && stroke > 2)
        barrier = columns.first + stroke - 2;

    const Profile& ink = scorer.Columns({columns.first, y - reach, std::min(barrier, columns.end), y + reach});
    if (!IsJagged(ink, 2))
        return std::nullopt;
    const int stroke = columns.first + FindProfilePeak(ink, ink.max, 7);
    const Span around{stroke - reach, std::min(barrier, stroke + reach)};
    // The halves above and below the place are measured apart, so ink that touches the sharp in
    // one of them can be noticed.
    const Span upper = scorer.ExtentInHalf(around, stroke, y - h / 4, step % 2 != 0),
               lower = scorer.ExtentInHalf(around, stroke, y, step % 2 != 0);
    const auto [nearer, farther] = std::minmax(upper.end, lower.end);
    // The left edge is the one further in. On the right, ends at 40 and 42 agree well enough and
    // give 42, while 40 and 45 give 40, as the longer half has probably run into something else.
    const Rect16 box(std::max(upper.first, lower.first), y - reach, farther - nearer < 3 ? farther : nearer, y + reach);
    // Two peaks stand for the two strokes of a sharp. Something with a single stroke fails here
    // before it is scored.
    if (2 * box.Width() < reach || box.Center().x < columns.first ||
        HasStemBeside({box.left, box.right}, {box.top, box.bottom}, h / 8) || CountPeaks(scorer.Columns(box)) < 2 ||
        scorer.ScoreSharp(box, y) == 0)
        return std::nullopt;
    // The columns are measured, but the rows follow from the step, so the box is as high as one
    // found by strokes.
    return Place(*this, box.left, step).Box(box.left, box.right, SharpRows);
}

/// The stroke of a flat ends with its bowl. That of a note with a slur beside it goes on to the head.
bool KeySignatureScan::HasStemBelow(const XYWHRect& flat) const
{
    for (int x = flat.x; x < flat.x + s / 3; ++x)
        if (const Run stroke = image.ColumnRunAt(x, flat.CentreY()); stroke.black && stroke.end > flat.Bottom() + s / 2)
            return true;
    return false;
}

std::vector<XYWHRect> KeySignatureScan::ScanAccidentalRow(KeyAccidental kind, const KeySteps& steps, int firstIndex,
                                                          Span starts, bool mayChangeOctave) const
{
    // The range moves on with every sign found, and the test of a lone sign needs the first one
    // again.
    const Span firstStarts = starts;
    std::vector<XYWHRect> row;
    for (int i = firstIndex; i < MostKeyAccidentals; ++i) {
        std::optional<XYWHRect> box = TestAccidentalAt(kind, steps[i], starts, true);
        // Printers may set a sign an octave away: step 1 is also tried at 8, and step 7 at 0.
        // Steps 3 to 5 have no second place to try.
        if (!box && mayChangeOctave && (steps[i] <= 2 || steps[i] >= 6))
            box = TestAccidentalAt(kind, steps[i] + (steps[i] <= 2 ? 7 : -7), starts, true);
        // The order of a signature is fixed, so the first sign missing ends the row and nothing
        // behind it is looked for.
        if (!box || (kind == KeyAccidental::Flat && HasStemBelow(*box)))
            break;
        row.push_back(*box);
        // With a space of 20, the next sign may start from 5 columns before the right edge of this
        // one to 17 behind it.
        starts = {box->Right() - s / 4, box->Right() + int(WidestGapInRow * s)};
    }
    // One that stands alone and too high belongs to a note.
    if (row.size() == 1 && !mayChangeOctave && !TestAccidentalAt(kind, steps[firstIndex], firstStarts, false))
        row.clear();
    return row;
}

bool KeySignatureScan::BelongsToNote(const XYWHRect& accidental, KeyAccidental kind) const
{
    // The left end of a head is the first ink on the level of the accidental; every head is a space wide.
    const int y = kind == KeyAccidental::Flat ? accidental.Bottom() - s * 7 / 10 : accidental.CentreY();
    // A strip one space high can hold parts of two staff lines, so ink up to the thickness of two
    // counts as nothing.
    const int lineInk = 2 * staff.LineSum() / staff.LineCount();
    const Profile ink = image.Columns({accidental.Right(), y - s / 2, accidental.Right() + 3 * s, y + s / 2 + 1});
    const std::vector<Span> glyphs = ink.StretchesAtLeast(lineInk + 1);
    return StandsInColumnsOfChord(accidental) || std::any_of(glyphs.begin(), glyphs.end(), [&](const Span& glyph) {
               // With a space of 20, a head must begin within 12 columns of the accidental and be
               // at least 15 wide. A stem or barline is too narrow for that.
               return glyph.first <= WidestGapToHead * s && glyph.Length() >= s * 3 / 4;
           });
}

bool KeySignatureScan::HasSpaceBehind(const CRect& signs) const
{
    const StaffSegment lines = staff.LinesAt(signs.right);
    // The strip takes in one space above and below the staff. With a space of 20 it covers the
    // columns from 5 to 14 behind the signs.
    const Profile ink = image.Columns(
        {signs.right + s / 4, lines.Top() - s, signs.right + int(LeastGapBehindKey * s), lines.Bottom() + s});
    // Lines of 15 rows together and a space of 20 allow 19 black rows in a column. The few extra
    // rows leave room for specks.
    return ink.max <= staff.LineSum() + s / 5;
}

/// The accidentals of a chord stand in columns that nearly touch, and some of them outside the staff. But so do words,
/// and the frames of rehearsal letters.
bool KeySignatureScan::StandsInColumnsOfChord(const XYWHRect& accidental) const
{
    const StaffSegment lines = staff.LinesAt(accidental.Right());
    const Span column{accidental.Right() + 1, accidental.Right() + s * 2 / 3};
    const Span middles{column.first, column.end + s / 2};
    const auto holdsAccidental = [&](int top, int bottom, int firstStep) {
        // A column with less than a space of ink can hold no accidental, and this saves asking the
        // network five times.
        if (image.Columns({column.first, top, column.end, bottom}).max < s)
            return false;
        for (int step = firstStep; step < firstStep + StepsBesideStaff; ++step) {
            const AccidentalSpotter::Row& row = SpottedAlong(StaffStepY(lines, step), middles);
            // Only sure findings count here, since lettering outside the staff can also look like
            // an accidental.
            if (std::any_of(row.begin(), row.end(), std::mem_fn(&SpottedAccidental::IsSure)))
                return true;
        }
        return false;
    };
    // The steps tried are -5 to -1 above the staff and 9 to 13 below it. The staff itself is left
    // out, because there the next sign of a signature would stand in the same columns.
    return holdsAccidental(lines.OuterTop() - 3 * s, lines.OuterTop() - 1, -StepsBesideStaff) ||
           holdsAccidental(lines.OuterBottom() + 1, lines.OuterBottom() + 3 * s, 9);
}

} // namespace vx
