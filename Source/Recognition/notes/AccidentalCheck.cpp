// The network's opinion on the accidentals of a chord, after the tests of their shapes.

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/SingleDigitList.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/AccidentalFinder.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/signatures/AccidentalSpotter.h"

namespace vx {

namespace {

// In spaces
constexpr double NearestMiddle = 0.2;    // of an accidental, before its head
constexpr double FarthestMiddle = 2.0;   // another voice's head may stand between them
constexpr double LeastDistance = 1.05;   // between the middles of two that stand side by side
constexpr double WidestGapOfFlats = 0.3; // of a double flat
constexpr double WidestAccidental = 1.2;
constexpr double ShortestSharpStroke = 1.6;
constexpr double WidestClefAndKey = 9, FarthestKey = 1.25; // from the start of the staff, and above or below it
constexpr double TopOfFinger = 0.85, TopOfStem = 1.6;      // above the row; only a flat has ink between them
constexpr double AboveRowOfFlat = 1.9;                     // its rectangle
constexpr double ShortestStemOfFlat = 0.4;                 // there
constexpr double HeightOfFinger = 1.2;
constexpr int PositionsOfOne = 2; // between heads that cannot both have one in the same column
constexpr float LeastDisplacedWeight = 3.2F, LeastDisplacedSharpWeight = 1.8F;

class AccidentalCheck
{
public:
    AccidentalCheck(const StaffLocData& staff, AccidentalsOfHeads& heads)
        : staff(staff), spotter(staff.context, *staff.owner.engine), heads(heads), s(staff.context.Space())
    {}

    void Run(bool onlyConfirm)
    {
        const AccidentalsOfHeads byShape = heads;
        int chordLeft = heads[0].head.left;
        for (AccidentalOfHead& head : heads) {
            Confirm(head);
            chordLeft = std::min(chordLeft, head.head.left);
        }
        if (onlyConfirm) {
            for (AccidentalOfHead& head : heads)
                if (head.code == AccidentalCode::None)
                    SearchDisplaced(head);
            return;
        }
        // Those of a chord stand in several columns: each one that is found lets the others be looked for farther left.
        for (int searched = chordLeft, edge = chordLeft; edge - Pixels(FarthestMiddle) < searched;) {
            const int from = edge - Pixels(FarthestMiddle);
            for (AccidentalOfHead& head : heads) {
                if (head.code == AccidentalCode::None)
                    Search(head, {from, std::min(searched + Pixels(0.5), head.head.left - Pixels(NearestMiddle))});
                if (head.code != AccidentalCode::None)
                    edge = std::min(edge, head.rect.left + Pixels(0.5));
            }
            searched = from;
        }
        for (int i = 0; i < heads.Count(); ++i)
            ConfirmBesideRow(heads[i], byShape[i]);
    }

private:
    int Pixels(double spaces) const { return int(spaces * s); }

    void Confirm(AccidentalOfHead& head) const
    {
        if (head.code == AccidentalCode::None)
            return;
        const AccidentalOfHead byShape = head;
        head.code = AccidentalCode::None, head.rect = {};
        const int right = std::min(byShape.rect.right + Pixels(0.2), head.head.left - Pixels(NearestMiddle));
        const AccidentalSpotter::Row row =
            spotter.Along(head.head.Center().y, {byShape.rect.left - Pixels(0.2), right});
        // Brackets make a natural look like a sharp from one side. What is sure of the same strokes decides.
        const auto isOutdone = [&](const SpottedAccidental& spotted) {
            return !spotted.IsSure() && std::any_of(row.begin(), row.end(), [&](const SpottedAccidental& other) {
                return other.IsSure() && MostlyOverlaps(other.rect, spotted.rect);
            });
        };
        for (int index = row.Count() - 1; index >= 0; --index)
            if ((row[index].IsSure() || row[index].code == byShape.code) && !isOutdone(row[index]) &&
                Take(head, row[index])) {
                if (head.code == byShape.code)
                    head.rect.UnionWith(byShape.rect);
                return;
            }
    }

    /// One that stands a little too high or too low for its head is seen from there, unless it is another head's.
    void ConfirmBesideRow(AccidentalOfHead& head, const AccidentalOfHead& byShape) const
    {
        const auto isOfOther = [&](const AccidentalOfHead& other) {
            return other.code != AccidentalCode::None && other.rect.Contains(byShape.rect.Center());
        };
        if (head.code != AccidentalCode::None || byShape.code == AccidentalCode::None ||
            std::any_of(heads.begin(), heads.end(), isOfOther))
            return;
        const int right = std::min(byShape.rect.right + Pixels(0.2), head.head.left - Pixels(NearestMiddle));
        const auto findAt = [&](double offset) {
            for (const SpottedAccidental& spotted :
                 spotter.Along(head.head.Center().y + Pixels(offset), {byShape.rect.left - Pixels(0.2), right}))
                if (spotted.code == byShape.code && spotted.IsSure())
                    return std::optional(spotted);
            return std::optional<SpottedAccidental>();
        };
        for (const int side : {1, -1})
            if (const auto spotted = findAt(side * 0.25); spotted && !findAt(side * 0.75)) { // else of the next row
                Take(head, *spotted);
                return;
            }
    }

    void Search(AccidentalOfHead& head, Span middles) const
    {
        const AccidentalSpotter::Row row = spotter.Along(head.head.Center().y, middles);
        for (int index = row.Count() - 1; index >= 0; --index)
            if (row[index].IsSure() && Take(head, row[index]))
                return;
    }

    /// Old engravers punched many an accidental too high or too low. Only what nothing else has explained counts here.
    void SearchDisplaced(AccidentalOfHead& head) const
    {
        const Span middles{std::min(head.head.left, head.columnsLeft) - Pixels(FarthestMiddle),
                           head.head.left - Pixels(NearestMiddle)};
        SpottedAccidental best;
        for (const double offset : {0., -0.25, 0.25, -0.5, 0.5})
            for (const SpottedAccidental& spotted : spotter.Along(head.head.Center().y + Pixels(offset), middles))
                if (spotted.weight > best.weight &&
                    (IsUnmistakable(spotted) ||
                     (offset == 0 && spotted.code == AccidentalCode::Natural && spotted.IsPlain())))
                    best = spotted;
        const StaffSegment lines = staff.context.LinesAt(best.rect.left);
        const int y = best.rect.Center().y, margin = Pixels(FarthestKey);
        const bool mayBeOfKey = best.rect.left < staff.context.record->xStart + Pixels(WidestClefAndKey) &&
                                y > lines.Top() - margin && y < lines.Bottom() + margin;
        if (best.code != AccidentalCode::None && !mayBeOfKey)
            Take(head, best);
    }

    /// Grace notes, rests and arpeggios resemble a natural or a flat more than a sharp, which ends soon above and
    /// below.
    bool IsUnmistakable(const SpottedAccidental& spotted) const
    {
        if (spotted.weight >= LeastDisplacedWeight || spotted.code != AccidentalCode::Sharp)
            return spotted.weight >= LeastDisplacedWeight && spotted.code != AccidentalCode::DoubleSharp;
        const CRunLengthImage& image = staff.owner.Image();
        const CRect& rect = spotted.rect;
        const int lineThickness = staff.context.LineSum() / std::max(staff.context.LineCount(), 1);
        const int margin = std::max(Pixels(0.4), lineThickness + 3);
        const auto isClear = [&](int top) { // of all but staff lines
            return image.ColumnProfile(image.Clipped({rect.left, top, rect.right, top + margin})).max < margin - 1;
        };
        return spotted.weight >= LeastDisplacedSharpWeight &&
               (spotted.IsPlain() || image.ColumnProfile(image.Clipped(rect)).max >= Pixels(ShortestSharpStroke)) &&
               isClear(rect.top - margin) && isClear(rect.bottom);
    }

    /// One of another voice is as tall as a sharp with short legs, and as jagged.
    bool IsQuarterRest(const SpottedAccidental& spotted) const
    {
        const XYWHRect window = SquareAround(spotted.rect, 4 * s + 1);
        return spotted.code == AccidentalCode::Sharp && staff.owner.IsInsidePage(window) &&
               staff.owner.engine->RecognizeRest(window).code == trevakin::SymbolCode::QuarterRest;
    }

    /// A small 2 or 3 beside a head looks like the bowl of a flat, or like a double sharp.
    bool IsFinger(const SpottedAccidental& spotted) const
    {
        const CRect& rect = spotted.rect;
        const bool isFlat = spotted.code == AccidentalCode::Flat;
        const int row = isFlat ? rect.top + Pixels(AboveRowOfFlat) : rect.Center().y, side = Pixels(HeightOfFinger);
        const auto hasStem = [&] {
            const CRect above = staff.owner.Image().Clipped(
                {rect.left - Pixels(0.2), row - Pixels(TopOfStem), rect.right, row - Pixels(TopOfFinger)});
            return staff.owner.Image().ColumnProfile(above).max >= Pixels(ShortestStemOfFlat);
        };
        return ((isFlat && !hasStem()) || spotted.code == AccidentalCode::DoubleSharp) &&
               SingleDigitList(staff.owner).Read({rect.Center().x - side / 4, row - side / 2, side / 2, side}) > 1;
    }

    bool IsOfPedal(const SpottedAccidental& spotted) const
    {
        const CRect& rect = spotted.rect;
        return spotted.code == AccidentalCode::Flat &&
               staff.owner.pedalPed.EndsInFlat({rect.Center().x, rect.top + Pixels(AboveRowOfFlat)}, s);
    }

    /// One behind the key may be looked for farther left, where the key's own signs are.
    bool IsOfKey(const CRect& accidental) const
    {
        const CLocMgrKeySign& keys = staff.owner.keySignatures;
        for (int i = 0; i < keys.GetCount(); ++i) {
            const auto& key = static_cast<const CLocMgrKeySign::KeySignatureEntry&>(keys.GetAt(i));
            if (key.staff == staff.staffIndex && key.rect.Contains(accidental.Center()) && keys.IsOfNoNote(key))
                return true;
        }
        return false;
    }

    bool Take(AccidentalOfHead& head, const SpottedAccidental& spotted) const
    {
        // There is no room for two in one column before heads so close to each other.
        const double least = spotted.IsSure() ? 0.5 : LeastDistance; // or else it may be the bracket around the other
        const auto isAt = [&](const AccidentalOfHead& other, const CRect& accidental) {
            return std::abs(other.position - head.position) <= PositionsOfOne &&
                   std::abs(accidental.Center().x - spotted.rect.Center().x) < Pixels(least);
        };
        const auto isThisOne = [&](const AccidentalOfHead& other) {
            return other.code != AccidentalCode::None && isAt(other, other.rect);
        };
        const auto isKnown = [&](const AccidentalOfHead& other) {
            return &other != &head && !other.known.IsEmpty() && isAt(other, other.known);
        };
        const auto isPlainerThere = [&](const AccidentalOfHead& other) {
            return isThisOne(other) &&
                   (std::abs(other.position - head.position) <= 1 || other.weight >= spotted.weight);
        };
        // Two heads on the other side of the stem may look like a sharp. A single one may be a scrap of the accidental.
        const auto isHeadThere = [&](const AccidentalOfHead& other) {
            return &other != &head && MostlyOverlaps(spotted.rect, other.head);
        };
        if (std::count_if(heads.begin(), heads.end(), isHeadThere) > 1 ||
            staff.owner.clefs.IsCovered(RectToXYWH(spotted.rect), 500) ||
            staff.owner.arpeggios.AreMostOf(spotted.rect) || std::any_of(heads.begin(), heads.end(), isPlainerThere) ||
            std::any_of(heads.begin(), heads.end(), isKnown) || IsOfKey(spotted.rect) || IsQuarterRest(spotted) ||
            IsFinger(spotted) || IsOfPedal(spotted))
            return false;
        for (AccidentalOfHead& other : heads)
            if (isThisOne(other))
                other.code = AccidentalCode::None, other.rect = {};
        head.code = spotted.code;
        head.rect = spotted.rect;
        head.weight = spotted.weight;
        if (head.code != AccidentalCode::Flat)
            return true;
        const int row = head.head.Center().y;
        const Span before{head.rect.left - Pixels(WidestAccidental * 0.75), head.rect.left};
        // In a second, the flat of the other head is seen from here, too, but more plainly from its own row.
        const auto isOfNeighbour = [&](const SpottedAccidental& twin) {
            for (const AccidentalOfHead& other : heads)
                if (std::abs(other.position - head.position) == 1)
                    for (const SpottedAccidental& there : spotter.Along(other.head.Center().y, before))
                        if (there.code == AccidentalCode::Flat && there.weight > twin.weight &&
                            std::abs(there.rect.left - twin.rect.left) < s / 2)
                            return true;
            return false;
        };
        for (const SpottedAccidental& twin : spotter.Along(row, before))
            if (twin.code == AccidentalCode::Flat && twin.IsSure() &&
                head.rect.left - twin.rect.right < Pixels(WidestGapOfFlats) &&
                HasTwoStems({twin.rect.left, head.rect.Center().x}, row) && !isOfNeighbour(twin)) {
                head.code = AccidentalCode::DoubleFlat;
                head.rect.UnionWith(twin.rect);
            }
        return true;
    }

    /// From two columns, the network may see the same flat twice.
    bool HasTwoStems(Span columns, int row) const
    {
        const CRect above = staff.context.image->Clipped(
            {columns.first - Pixels(0.3), row - Pixels(1.7), columns.end, row - Pixels(0.7)});
        Profile ink;
        return staff.context.image->ColumnProfile(above, ink).StretchesAtLeast(2 * above.Height() / 3).size() > 1;
    }

    const StaffLocData& staff;
    const AccidentalSpotter spotter;
    AccidentalsOfHeads& heads;
    const int s;
};

} // namespace

void CheckAccidentals(const StaffLocData& staff, AccidentalsOfHeads& heads, bool onlyConfirm)
{
    if (!heads.IsEmpty())
        AccidentalCheck(staff, heads).Run(onlyConfirm);
}

} // namespace vx
