#include "Recognition/signatures/KeySignatureRecognizer.h"

#include "Recognition/localisation/SmallManagers.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <cmath>

namespace vx {

namespace {

struct ClefSteps
{
    int clef;
    KeySteps sharps, flats;
};

constexpr ClefSteps StepsByClef[] = {
    {ClefCode::Treble, {0, 3, -1, 2, 5, 1, 4}, {4, 1, 5, 2, 6, 3, 7}},
    {ClefCode::Bass, {2, 5, 1, 4, 7, 3, 6}, {6, 3, 7, 4, 8, 5, 9}},
    {ClefCode::MezzoSoprano, {3, 6, 2, 5, 1, 4, 0}, {7, 4, 8, 5, 2, -1, 3}},
    {ClefCode::Alto, {1, 4, 0, 3, 6, 2, 5}, {5, 2, 6, 3, 7, 4, 8}},
    {ClefCode::Tenor, {6, 2, 5, 1, 4, 0, 3}, {3, 0, 4, 1, 5, 2, 6}},
};

/// Rows in spaces below the place of an accidental; negative: above it.
struct Reach
{
    double top, bottom;
};

/// Where an upright stroke runs, and where it has ended.
struct StrokeShape
{
    Reach along, above, below;
};

constexpr StrokeShape SharpLeft{{-1, 1.1}, {-2.3, -1.7}, {1.8, 2.4}}, SharpRight{{-1.1, 1}, {-2.4, -1.8}, {1.7, 2.3}};
constexpr StrokeShape NaturalLeft{{-1.2, 0.5}, {-2.4, -1.8}, {0.9, 1.4}},
    NaturalRight{{-0.5, 1.2}, {-1.4, -0.9}, {1.8, 2.4}};
constexpr StrokeShape FlatStem{{-1.4, 0.5}, {-2.9, -2.2}, {0.95, 1.55}};

constexpr int LeastStrokeInk = 800, MostInkBeyondStroke = 620; // per mille of the rows; staff lines count too
constexpr int LeastBowlInk = 550, LeastCrossBarInk = 250;
constexpr int PlainStrokeInk = 950; // such strokes need no second opinion

// In spaces
constexpr double NearestStrokes = 0.25, FarthestStrokes = 0.8; // of a sharp or natural, from middle to middle
constexpr double WidestGapInRow = 0.9;                         // from one accidental to the first stroke of the next
constexpr double WidestGapToHead = 0.6;

} // namespace

/// A step of the staff near a column, and the accidentals that may stand on it.
class KeySignatureRecognizer::Place
{
public:
    Place(const KeySignatureRecognizer& reader, int x, int step)
        : reader(reader), lines(reader.staff.LinesAt(x)), step(step), y(StaffStepY(lines, step)),
          space(lines.Height() / 4.0)
    {}

    /// Each with its first stroke at a column.
    std::optional<XYWHRect> Sharp(int x) const
    {
        const auto strokes = StrokePair(x, SharpLeft, SharpRight);
        if (!strokes || !HasCrossBars(*strokes))
            return std::nullopt;
        const XYWHRect window = AroundStrokes(*strokes, 1.5);
        return ArePlain(*strokes, SharpLeft, SharpRight) || Is(trevakin::SymbolCode::Sharp, window)
                   ? std::optional(Box(window.x + 1, window.Right() - 1, {-1.5, 1.5}))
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
        return Box(strokes->first - 1, strokes->last + 2, {-1.5, 1.5});
    }

    std::optional<XYWHRect> Flat(int x) const
    {
        if (!IsStroke(x, FlatStem))
            return std::nullopt;
        const auto darkest = [&](double from, double to, Reach rows) {
            int most = 0;
            for (int column = x + Pixels(from); column <= x + Pixels(to); ++column)
                most = std::max(most, InkOfColumn(column, rows));
            return most;
        };
        const bool hasBowl = darkest(0.3, 0.8, {-0.5, 0.2}) >= LeastBowlInk;
        const bool isBareAbove = darkest(0.4, 0.5, {-1.6, -0.8}) <= MostInkBeyondStroke;
        const bool isBareBelow = darkest(0.3, 0.7, {0.7, 1.3}) <= MostInkBeyondStroke; // a natural has a stroke there
        if (!hasBowl || !isBareAbove || !isBareBelow)
            return std::nullopt;
        const int top = StaffStepY(lines, step - 4), bottom = StaffStepY(lines, step + 2) - Pixels(0.2);
        for (const int left : {x - 1, x - 1 - Pixels(0.15)})
            if (Is(trevakin::SymbolCode::Flat, {left, top, reader.s + 1, bottom - top}))
                return Box(x - 1, x + Pixels(0.8), {-1.8, 0.7});
        return std::nullopt;
    }

private:
    int Pixels(double spaces) const { return int(std::lround(spaces * space)); }

    XYWHRect Box(int left, int right, Reach rows) const
    {
        return RectToXYWH({left, y + Pixels(rows.top), right, y + Pixels(rows.bottom)});
    }

    int InkOfColumn(int x, Reach rows) const { return reader.image.BlackPerMille(Box(x, x + 1, rows)); }

    /// On a straightened page a thin stroke may step over into the next column.
    int Ink(int x, Reach rows) const
    {
        const double middle = (rows.top + rows.bottom) / 2;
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
        return InkOfColumn(x, {-0.85, -0.15}) >= LeastCrossBarInk && InkOfColumn(x, {0.15, 0.85}) >= LeastCrossBarInk &&
               lightest < LeastStrokeInk;
    }

    XYWHRect AroundStrokes(Interval strokes, double reach) const
    {
        const int margin = (reader.s + 1) / 3;
        return Box(strokes.first - margin, strokes.last + 1 + margin, {-reach, reach});
    }

    bool Is(int code, const XYWHRect& window) const
    {
        return reader.engine.RecognizeMusicalSymbol(window)->code == code;
    }

    const KeySignatureRecognizer& reader;
    const StaffSegment lines;
    const int step, y;
    const double space;
};

const KeySteps* KeySignaturePositions(int clefKind, bool flats)
{
    for (const ClefSteps& row : StepsByClef)
        if (row.clef == clefKind)
            return flats ? &row.flats : &row.sharps;
    return nullptr;
}

std::optional<XYWHRect> KeySignatureRecognizer::FindAt(KeyAccidental kind, int step, Span starts) const
{
    const Place place(*this, starts.first, step);
    for (int x = starts.first; x < starts.end; ++x)
        if (const auto box = kind == KeyAccidental::Sharp  ? place.Sharp(x)
                             : kind == KeyAccidental::Flat ? place.Flat(x)
                                                           : place.Natural(x))
            return box;
    return std::nullopt;
}

std::vector<XYWHRect> KeySignatureRecognizer::ReadRow(KeyAccidental kind, const KeySteps& steps, int firstIndex,
                                                      Span starts, bool mayChangeOctave) const
{
    std::vector<XYWHRect> row;
    for (int i = firstIndex; i < MostKeyAccidentals; ++i) {
        std::optional<XYWHRect> box = FindAt(kind, steps[i], starts);
        if (!box && mayChangeOctave && (steps[i] <= 2 || steps[i] >= 6))
            box = FindAt(kind, steps[i] + (steps[i] <= 2 ? 7 : -7), starts);
        if (!box)
            break;
        row.push_back(*box);
        starts = {box->Right() - s / 4, box->Right() + int(WidestGapInRow * s)};
    }
    return row;
}

bool KeySignatureRecognizer::BelongsToNote(const XYWHRect& accidental, KeyAccidental kind) const
{
    // The left end of a head is the first ink on the level of the accidental; every head is a space wide.
    const int y = kind == KeyAccidental::Flat ? accidental.Bottom() - s * 7 / 10 : accidental.CentreY();
    const int lineInk = 2 * staff.LineSum() / staff.LineCount();
    const Profile ink = image.Columns({accidental.Right(), y - s / 2, accidental.Right() + 3 * s, y + s / 2 + 1});
    const std::vector<Span> glyphs = ink.StretchesAtLeast(lineInk + 1);
    return std::any_of(glyphs.begin(), glyphs.end(), [&](const Span& glyph) {
        return glyph.first <= WidestGapToHead * s && glyph.Length() >= s * 3 / 4;
    });
}

} // namespace vx
