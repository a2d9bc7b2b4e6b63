// A tuplet is a number: over a beam, in or under a bracket, with a slur, or alone.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/beams/BeamStemRun.h"
#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinLines.h"
#include "Recognition/lines/TupletNotes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <cctype>
#include <cstdlib>

namespace vx {

namespace {

constexpr int MostBeamLevels = 5;
constexpr double ShortestBracketSeed = 1, SureBracketSeed = 1.5, HookZone = 0.3; // widths of a head
constexpr double ThickestBracket = 0.6, LongestHook = 1.5;                       // spaces
constexpr double ShortestHook = 0.4;
constexpr double ThickestHalf = 0.8;      // beams
constexpr int LeastStraightColumns = 750; // per mille
constexpr int FarthestFromEndNote = 1;    // widths of a head, of the slur that leads over a tuplet

bool IsInMiddle(const StaffGauge& staff, const CRect& number, Span columns)
{
    // The larger of a head and a sixth of the span is allowed: over columns 0 to 240 with heads of
    // 15, the centre may lie from 80 to 160.
    return std::abs(number.Center().x - (columns.first + columns.end) / 2) <=
           std::max(staff.noteWidth, columns.Length() / 6);
}

/// With a bracket that is not printed.
CTuplet TupletOver(Span columns, const LocatedNumber& number, CTuplet::Kind kind)
{
    const CRect& box = number.rect;
    CTuplet tuplet;
    // Here and in the right part the limit keeps at least one column when the number is wider than
    // the notes. Over columns 100 to 200 a number from 90 to 210 leaves 100 to 101 and 199 to 200.
    // Without it a part could come out empty, and ValidTupletAt would pass over the tuplet.
    tuplet.SetLeftPart({columns.first, box.top, std::max(box.left, columns.first) + 1, box.bottom});
    tuplet.SetRightPart({std::min(box.right, columns.end) - 1, box.top, columns.end, box.bottom});
    tuplet.SetNumber(number, kind);
    return tuplet;
}

/// Every 3, 5 and 6 that stands alone.
std::vector<LocatedNumber> LoneDigits(const CLocMgrSet& set)
{
    std::vector<LocatedNumber> digits;
    for (const SingleDigitList::Digit& digit : set.singleDigits.Digits())
        digits.push_back({digit.value, RectFromXYWH(digit.box)});
    for (const LineResult& line : set.TextLines())
        for (const SymbolResult& word : line)
            if (word.Recognized.GetLength() == 1 && std::isdigit(uint8_t(word.Recognized[0])) &&
                set.Image().IsOnPage(word.rect))
                digits.push_back({word.Recognized[0] - '0', word.rect});
    const auto isUnusual = [](const LocatedNumber& digit) {
        return digit.value != 3 && digit.value != 5 && digit.value != 6;
    };
    digits.erase(std::remove_if(digits.begin(), digits.end(), isUnusual), digits.end());
    return digits;
}

/// Looks for the number of the stems that one line of a beam joins.
class BeamGroupSearch
{
public:
    BeamGroupSearch(const CLocMgrSet& set, const CLocBeamPage& beam)
        : staff(set, beam.StaffAndSide().first), isBelow(beam.StaffAndSide().second == CLocStem::Lower)
    {}

    std::optional<CTuplet> FindTupletAtBeamGroup(const BeamStemRun& run) const
    {
        const std::optional<SlantedBand> band = run.Segment();
        if (!band || run.Stems().size() < 2)
            return std::nullopt;
        // A clear number is looked for first. The looser search for a crossed 3 follows only where
        // exactly three stems are joined, and what it finds counts as a bare number, not as one
        // over a beam.
        std::optional<LocatedNumber> number = FindNumber(run, *band);
        const bool isCrossed = !number && run.Stems().size() == 3;
        if (isCrossed)
            number = FindCrossedThree(*band);
        // The tuplet spans the heads, which may stick out beyond the beam, but its number has to
        // stand in the middle of the beam itself.
        const Span columns{run.Stems().front()->notesRect.left, run.Stems().back()->notesRect.right};
        if (!number || !IsInMiddle(staff, number->rect, {band->x1, band->x2}) ||
            !MayBeTuplet(staff, columns, number->value))
            return std::nullopt;
        CTuplet tuplet = TupletOver(columns, *number, isCrossed ? CTuplet::Bare : CTuplet::OverBeam);
        // Taken from where the number was found and not from the side of the beam, as the last
        // place that FindNumber tries is on the side of the heads.
        tuplet.side = number->rect.Center().y > (band->y1 + band->y2) / 2 ? 1 : -1;
        tuplet.staff = staff.index;
        return tuplet;
    }

private:
    std::optional<LocatedNumber> FindNumber(const BeamStemRun& run, const SlantedBand& band) const
    {
        // Three places are tried in turn: next to the middle half of the beam, clear of the staff,
        // and on the side of the heads. For a beam from 100 to 180 the first box has the columns
        // 120 to 160.
        const int s = staff.space, quarter = (band.x2 - band.x1) / 4, y = (band.y1 + band.y2) / 2;
        CRect box(band.x1 + quarter, 0, band.x2 - quarter, 2 * s);
        box.PlaceTop(isBelow ? y + band.thickness + staff.line : y - staff.line - 2 * s);
        if (!staff.image.IsOnPage(box))
            return std::nullopt;
        if (const auto number = ReadTupletNumber(staff, box))
            return number;

        // It may keep clear of the staff.
        const int x = box.Center().x;
        // Only for a box that starts within the staff. One that is already outside could be pulled
        // back towards the beam by this.
        if (isBelow ? box.top < staff.BottomAt(x) : box.bottom > staff.TopAt(x)) {
            box.PlaceTop(isBelow ? staff.BottomAt(x) + s / 2 : staff.TopAt(x) - s / 2 - 2 * s);
            if (const auto number = ReadTupletNumber(staff, box))
                return number;
        }

        // Keeps five quarters of a head away from either end of the beam, to leave out the outer
        // notes, but stays at least one and a half spaces wide. A beam of 80 pixels with heads of
        // 16 and a space of 20 gives 40 - 20 = 20 to each side, more than the least of 15.
        const int halfWidth =
            std::max((band.x2 - band.x1) / 2 - 5 * staff.params.filledHeadWidth.Mean() / 4, 3 * s / 4);
        if (const auto number = ReadTupletNumber(staff, BeamGroupNumberBox(run, {x - halfWidth, x + halfWidth})))
            return number;
        return std::nullopt;
    }

    /// A slur that runs through a number makes one glyph with it, which is no clear digit, but still looks like one
    /// from places around its middle, and like a 3 from some of them. Since it may be a finger, the measure has to need
    /// it.
    std::optional<LocatedNumber> FindCrossedThree(const SlantedBand& band) const
    {
        constexpr int LeastInk = 200, FewestDigits = 4; // per mille of a digit's box; of the places
        constexpr float LeastMargin = 0.9f;
        // With a space of 21 the step is 3, which makes 17 distances by 7 shifts, or 119 places.
        // The lower limit of 1 keeps the loops moving when a space has fewer than 7 pixels.
        const int s = staff.space, height = 5 * s / 4, width = s, step = std::max(s / 7, 1);
        const int x = (band.x1 + band.x2) / 2, y = (band.y1 + band.y2) / 2;
        bool isThree = false;
        std::vector<CRect> digits;
        for (int distance = 3 * s / 4; distance <= 3 * s; distance += step)
            for (int dx = -s / 2; dx <= s / 2; dx += step) {
                // The distance counts from the edge of the beam, hence the half of its thickness.
                const int middle = y + (isBelow ? 1 : -1) * (band.thickness / 2 + distance);
                const XYWHRect box{x + dx - width / 2, middle - height / 2, width, height};
                // These tests come before the engine is asked, so that places off the page, nearly
                // empty or in known text cost no recognition.
                if (!staff.set.IsInsidePage(box) || staff.image.BlackPerMille(box) < LeastInk ||
                    staff.set.OverlapsText(box))
                    continue;
                // The square reaches beyond the box, so it may leave the page even though the box
                // does not.
                XYWHRect square = SingleDigitList::SquareAround(box);
                staff.set.ClipToPage(square);
                const trevakin::SymbolData answer = staff.set.engine->RecognizeSingleDigit(square);
                if (answer.margin < LeastMargin || !trevakin::IsDigitCode(answer.code))
                    continue;
                // Each sure digit counts towards the fewest that are needed, whatever its value,
                // but at least one has to be a 3.
                digits.push_back(RectFromXYWH(box));
                isThree |= answer.code == trevakin::SymbolCode::Digit0 + 3;
            }
        // The box in the middle of the list stands for the number. The list goes outwards from the
        // beam, so this is a place at a medium distance and not an average of them all.
        return isThree && digits.size() >= FewestDigits ? std::optional(LocatedNumber{3, digits[digits.size() / 2]})
                                                        : std::nullopt;
    }

    /// On the side of the heads, beyond the stems in those columns.
    CRect BeamGroupNumberBox(const BeamStemRun& run, Span columns) const
    {
        CRect near, all;
        for (const CLocStem* stem : run.Stems()) {
            all.UnionWith(stem->stemRect);
            if (stem->stemRect.left <= columns.end && columns.first <= stem->stemRect.right)
                near.UnionWith(stem->stemRect);
        }
        // The stems near the middle decide how far out the box lies, so a longer one at the end
        // does not push it away. When none stands in those columns, all of them count.
        const CRect& stems = near.IsEmpty() ? all : near;
        // The union of the stems reaches as far as the longest of them, and the box of two spaces
        // begins there.
        const int top = isBelow ? stems.top - 2 * staff.space : stems.bottom;
        return {columns.first, top, columns.end, top + 2 * staff.space};
    }

    const StaffGauge staff;
    const bool isBelow; ///< the beam, of its stems
};

/// Of the row of a line, and its hook.
CRect WithHook(const ArcSegment& line, const VerticalStroke& hook)
{
    const auto [top, bottom] = std::minmax(line.from.y, line.to.y);
    // The bottom is exclusive, so a hook that goes up still needs one row for the line itself. A
    // level line in row 50 with a hook of 12 gives rows 50 to 62 when it goes down, and 38 to 51
    // when it goes up.
    return {line.from.x, top - (hook.down ? 0 : hook.extent), line.to.x, bottom + (hook.down ? hook.extent : 1)};
}

VerticalStroke HookAt(const StaffGauge& staff, const ArcSegment& line, int direction)
{
    // Only the outermost 0.3 of a head is searched, from the row that the line has at this very
    // end, since it may slant.
    const int zone = int(HookZone * staff.noteWidth);
    return direction < 0 ? LongestVerticalStroke(staff.image, line.from.x, line.from.x + zone, line.from.y)
                         : LongestVerticalStroke(staff.image, line.to.x - zone, line.to.x, line.to.y);
}

/// Whether a stem or a barline goes through the line between its hooks.
bool IsCrossed(const StaffGauge& staff, const ArcSegment& line)
{
    // The zones of the hooks are left out, because a hook is itself a long run in its column and
    // would count as a crossing.
    const int zone = int(HookZone * staff.noteWidth);
    for (int x = line.from.x + zone; x < line.to.x - zone; ++x)
        if (const Run run = staff.image.ColumnRunAt(x, line.YAt(x));
            run.black && run.Length() > ThickestBracket * staff.space)
            return true;
    return false;
}

/// Whether the ink between its ends follows the line. That of a slur, whose ends look like hooks, bulges away.
bool IsStraight(const StaffGauge& staff, const ArcSegment& line)
{
    const int reach = staff.line + 1;
    int inked = 0;
    for (int x = line.from.x; x < line.to.x; ++x) {
        // Starts just above the line. Either there is ink already, or the white run has to end in
        // time. With a reach of 3 and the line in row 50, ink that begins anywhere from row 47 to
        // 53 counts.
        const Run run = staff.image.ColumnRunAt(x, line.YAt(x) - reach);
        inked += run.black || run.end <= line.YAt(x) + reach;
    }
    return PerMille(inked, line.to.x - line.from.x) >= LeastStraightColumns;
}

/// Beyond the apex of a slur, and within the slur.
std::array<CRect, 2> NumberBoxesAt(const StaffGauge& staff, const CArcheInfo& arc)
{
    const CRect& apex = arc.apexRect;
    const int top = arc.convexDown ? apex.top - 2 * staff.space : apex.bottom;
    CRect middle = arc.innerRect;
    middle.Shrink(3 * middle.Width() / 8, middle.Height() / 4);
    return {CRect(apex.left, top, apex.right, top + 2 * staff.space), middle};
}

/// What read gives for each number. Side by side, unless an engine for another thread would take long to load.
template <class Read>
auto ShareReading(const CLocMgrSet& set, int count, const Read& read)
{
    // Has to outlive the call below, so it is declared out here and not within the condition.
    std::optional<UnsharedWork> alone;
    if (!set.ShortReader().IsQuicklyMade())
        alone.emplace();
    return ShareResults(count, read);
}

} // namespace

void CLongSymbolRecognizer::FindBeamGroupTuplets()
{
    // May run on several threads, so it collects into a list of its own. The shared list of
    // tuplets is filled afterwards, in one go.
    const auto tupletsAt = [&](int number) {
        std::vector<CTuplet> found;
        const CLocBeamPage& beam = set.beams.Beams()[number];
        if (beam.stems.Count() < 2)
            return found;
        const BeamGroupSearch search(set, beam);
        const auto searchLevel = [&](int level) {
            for (const BeamStemRun& run : BeamStemRun::AtLevel(set, beam, level))
                if (const std::optional<CTuplet> tuplet = search.FindTupletAtBeamGroup(run))
                    found.push_back(*tuplet);
        };
        for (int level = MostBeamLevels; level > 0; --level)
            searchLevel(level), searchLevel(-level);
        // Level 0 is a last resort, tried when none of the levels on either side gave a tuplet.
        if (found.empty())
            searchLevel(0);
        return found;
    };
    for (const std::vector<CTuplet>& found : ShareReading(set, int(set.beams.Beams().size()), tupletsAt))
        tuplets.insert(tuplets.end(), found.begin(), found.end());
}

// Brackets

bool CLongSymbolRecognizer::IsBracketLine(const StaffGauge& staff, const CRect& seed)
{
    // With heads of 20 pixels a seed below 20 fails at once, and one from 20 to 29 fails if its
    // line turns out longer than 30.
    if (seed.Width() < ShortestBracketSeed * staff.noteWidth)
        return false;
    const ArcSegment line = ExtendBracketLine(staff, seed);
    // Over two notes the halves are as short as the strokes of letters and accents, but then they are not longer.
    if (seed.Width() < SureBracketSeed * staff.noteWidth && line.to.x - line.from.x > SureBracketSeed * staff.noteWidth)
        return false;
    // The longer hook decides, as half a bracket has one at its outer end only. With a space of 20
    // it must measure 8 to 30 pixels, which leaves out mere specks as well as stems.
    const int hook = std::max(HookAt(staff, line, -1).extent, HookAt(staff, line, 1).extent);
    return hook >= ShortestHook * staff.space && hook <= LongestHook * staff.space && !IsCrossed(staff, line) &&
           IsStraight(staff, line);
}

/// From a seed on such a line.
void CLongSymbolRecognizer::TakeBracket(const StaffGauge& staff, const CRect& seed)
{
    // IsBracketLine finds the same line and hooks but does not hand them on. Both have to measure
    // them in the same way, or a line could be accepted for one shape and taken as another.
    const ArcSegment line = ExtendBracketLine(staff, seed);
    const VerticalStroke left = HookAt(staff, line, -1), right = HookAt(staff, line, 1);
    const VerticalStroke& hook = left.extent > right.extent ? left : right;
    const CRect rect = WithHook(line, hook);
    CTuplet tuplet;
    // The hooks point to the notes, so a bracket whose hooks go down stands above them.
    tuplet.side = hook.down ? -1 : 1;
    tuplet.staff = staff.StaffForSymbol(tuplet.side, {rect.left, seed.top});
    // A hook less than half as long as the other counts as missing: 5 and 12 make a half, 6 and 12
    // a whole bracket. The end with the longer one is the outer end of the half.
    if (2 * std::min(left.extent, right.extent) < hook.extent) {
        if (left.extent > right.extent)
            tuplet.SetLeftPart(rect);
        else
            tuplet.SetRightPart(rect);
        AddOrCompleteTuplet(staff, tuplet);
        return;
    }

    // An unbroken bracket has its number inside.
    if (left.down != right.down || ValidTupletAt(rect) != nullptr)
        return;
    // The clearance keeps the line out of the box, where it would be read together with the digit.
    // With a line of 2 in row 100 and hooks of 10 that go down, the box has the rows 104 to 130.
    const int x = rect.Center().x, y = line.YAt(x), clearance = staff.line + 2, depth = 3 * hook.extent;
    const CRect box(x - staff.noteWidth / 2, hook.down ? y + clearance : y - depth, x + staff.noteWidth / 2,
                    hook.down ? y + depth : y - clearance);
    if (const std::optional<LocatedNumber> number = ReadTupletNumber(staff, box)) {
        // Cut at the box of the number, so that the tuplet has both parts like one found in
        // halves, while its total stays the whole bracket.
        tuplet.SetLeftPart({rect.left, rect.top, box.left, rect.bottom});
        tuplet.SetRightPart({box.right, rect.top, rect.right, rect.bottom});
        tuplet.SetNumber(*number, CTuplet::Bracket);
        tuplets.push_back(tuplet);
    }
}

void CLongSymbolRecognizer::FindBracketsByNumbers()
{
    // The half on the left is added first. When the one on the right follows, JoinHalves sees that
    // both hold the same number and need not read it again.
    for (const LocatedNumber& digit : LoneDigits(set))
        for (const int direction : {-1, 1})
            FindHalfBracketNextTo(digit.rect, digit.value, direction);
}

void CLongSymbolRecognizer::FindHalfBracketNextTo(const CRect& digit, int value, int direction)
{
    const StaffGauge staff(set, set.NearestStaff(digit)->staffIndex);
    for (const int distance : {1, 2}) {
        const CRect box = digit.Moved({direction * distance * digit.Width(), 0});
        // The second box would lie further out still, so there is no point in going on.
        if (!staff.image.IsOnPage(box))
            return;
        for (int i = 0; i < box.Height(); ++i) {
            // The offsets are 0, 1, -1, 2, -2 and so on.
            const int y = box.Center().y + (i % 2 == 1 ? (i + 1) / 2 : -i / 2); // from the middle outwards
            const Run run = staff.image.RowRunAt(direction < 0 ? box.left : box.right, y);
            if (!run.black || staff.IsOnLine({run.Middle(), y}))
                continue;
            const ArcSegment line = ExtendBracketLine(staff, {run.start, y, run.end, y});
            const VerticalStroke hook = HookAt(staff, line, direction);
            // Too short a line, too long a hook, which may be a stem, or ink as thick as a beam.
            // Unlike in IsBracketLine no least hook is asked for here.
            if (line.to.x - line.from.x < staff.space || hook.extent > LongestHook * staff.space ||
                staff.image.ColumnRunAt(run.Middle(), y).Length() >= ThickestHalf * staff.beam)
                continue;
            CTuplet half;
            half.side = hook.down ? -1 : 1;
            // The gauge above belongs to the staff nearest to the digit. Which staff the half
            // belongs to depends on its side, which is known only now.
            half.staff = staff.StaffForSymbol(half.side, {digit.left, digit.Center().y});
            half.SetNumber({value, digit}, CTuplet::Bracket);
            if (direction < 0)
                half.SetLeftPart(WithHook(line, hook));
            else
                half.SetRightPart(WithHook(line, hook));
            // The search goes on after a find, and the next rows or the second distance may meet
            // the same line again. AddOrCompleteTuplet then drops it, as it touches what is
            // already known.
            AddOrCompleteTuplet(staff, half);
        }
    }
}

/// A thin line may be read without its ends, and then misses a note. The notes around its number tell how far it goes.
void CLongSymbolRecognizer::WidenWornBrackets()
{
    for (CTuplet& tuplet : tuplets) {
        const Span read{tuplet.total.left, tuplet.total.right};
        const StaffGauge staff(set, tuplet.staff);
        // A bracket whose notes add up as it was read is left alone.
        if (tuplet.kind != CTuplet::Bracket || !tuplet.HasBothParts() || MayBeTuplet(staff, read, tuplet.number))
            continue;
        const std::optional<Span> notes = TupletAround(staff, tuplet.numberRect.Center().x, tuplet.number);
        // The notes may only widen the bracket, with one head of tolerance. If it was read from
        // 100 to 200 and heads have 15 pixels, they have to begin by 115 and end at 185 or later.
        if (!notes || notes->first > read.first + staff.noteWidth || notes->end < read.end - staff.noteWidth)
            continue;
        const CRect left = tuplet.leftPart, right = tuplet.rightPart;
        // The inner ends stay where they are, and so does the gap with the number.
        tuplet.SetLeftPart({std::min(notes->first, left.left), left.top, left.right, left.bottom});
        tuplet.SetRightPart({right.left, right.top, std::max(notes->end, right.right), right.bottom});
    }
}

void CLongSymbolRecognizer::AddOrCompleteTuplet(const StaffGauge& staff, const CTuplet& candidate)
{
    // The order counts: a candidate that touches a known tuplet is dropped without an attempt to
    // join it. JoinHalves changes the known one in place when it succeeds.
    for (CTuplet& known : tuplets)
        if (known.Intersects(candidate.total) || known.JoinHalves(candidate, staff))
            return;
    tuplets.push_back(candidate);
}

// Slurs

/// Takes the arcs out of the list that belong to a tuplet.
void CLongSymbolRecognizer::TakeArcsOfTuplets()
{
    // Only the reading is shared between threads. It changes neither the arcs nor the tuplets.
    const std::vector<NumbersAtArc> numbers = ShareReading(set, int(arcs.size()), [&](int i) {
        NumbersAtArc found;
        if (arcs[i].IsHairpin())
            return found;
        const StaffGauge staff(set, arcs[i].staff);
        const std::array<CRect, 2> boxes = NumberBoxesAt(staff, arcs[i]);
        for (size_t k = 0; k < boxes.size(); ++k)
            found[k] = ReadTupletNumber(staff, boxes[k]);
        return found;
    });
    // One arc after the other, because ArcAsTuplet adds to the tuplets and also asks for those
    // that are there already, so an earlier arc can decide about a later one.
    std::vector<CArcheInfo> others;
    for (size_t i = 0; i < arcs.size(); ++i)
        if (arcs[i].IsHairpin() || !ArcAsTuplet(arcs[i], numbers[i]))
            others.push_back(arcs[i]);
    arcs = std::move(others);
}

bool CLongSymbolRecognizer::ArcAsTuplet(const CArcheInfo& arc, const NumbersAtArc& numbers)
{
    const StaffGauge staff(set, arc.staff);
    const CRect &inner = arc.innerRect, &apex = arc.apexRect;
    CTuplet tuplet;
    // Each part reaches half a head beyond the inner rectangle, since a slur may end over the
    // middle of its outer notes. The gap between the parts is the apex.
    tuplet.SetLeftPart({inner.left - staff.noteWidth / 2, inner.top, apex.left, inner.bottom});
    tuplet.SetRightPart({apex.right, inner.top, inner.right + staff.noteWidth / 2, inner.bottom});
    if (const CTuplet* known = ValidTupletAt(tuplet.total)) { // whose slur leads over all of its notes
        const auto areNear = [&](int x, int y) { return std::abs(x - y) <= FarthestFromEndNote * staff.noteWidth; };
        // The arc has to lie within the known tuplet and end at most one head short of it on
        // either side. For a tuplet from 100 to 200 and heads of 15 it begins at 100 to 115 and
        // ends at 185 to 200.
        return known->kind != CTuplet::Bracket && known->side == (arc.convexDown ? 1 : -1) &&
               known->total.left <= inner.left && areNear(inner.left, known->total.left) &&
               inner.right <= known->total.right && areNear(inner.right, known->total.right);
    }

    // In the same order as when they were read, since numbers[i] belongs to boxes[i].
    const std::array<CRect, 2> boxes = NumberBoxesAt(staff, arc);
    for (size_t i = 0; i < boxes.size(); ++i)
        if (const std::optional<LocatedNumber>& number = numbers[i];
            number && IsInMiddle(staff, number->rect, {inner.left, inner.right}) && !FindUsableTupletAt(number->rect) &&
            MayBeTuplet(staff, {tuplet.total.left, tuplet.total.right}, number->value)) {
            tuplet.side = arc.convexDown ? 1 : -1;
            tuplet.staff = staff.StaffForSymbol(tuplet.side, {boxes[i].left, boxes[i].Center().y});
            tuplet.SetNumber(*number, CTuplet::WithSlur);
            tuplets.push_back(tuplet);
            // The tuplet stays in the list either way. The answer only tells the caller whether
            // the arc goes.
            return IsItalic(staff.image, number->rect); // or else it may be a finger under a true slur
        }
    return false;
}

// Numbers alone

void CLongSymbolRecognizer::FindBareNumbers()
{
    for (const LocatedNumber& digit : LoneDigits(set)) {
        // A digit that a tuplet in the list already uses is passed over, so what was found by
        // surer signs has to be in the list before this runs.
        if (MayBeFinger(set.Image(), digit) || FindUsableTupletAt(digit.rect) != nullptr)
            continue;
        const StaffGauge nearest(set, set.NearestStaff(digit.rect)->staffIndex);
        const CPoint middle = digit.rect.Center();
        // Both sides are doubled to avoid halving. With the staff from 100 to 180 a digit centred
        // at 150 gives 300 > 280 and so stands below the middle.
        const int side = 2 * middle.y > nearest.TopAt(middle.x) + nearest.BottomAt(middle.x) ? 1 : -1;
        // Called for the nearest staff first, and for its neighbour only if no notes fit there.
        // The side turns round for the neighbour: what is below one staff is above the next.
        const auto takeAt = [&](const StaffGauge& staff, int sideOfStaff) {
            const std::optional<Span> columns = TupletAround(staff, middle.x, digit.value);
            if (!columns)
                return false;
            CTuplet tuplet = TupletOver(*columns, digit, CTuplet::Bare);
            tuplet.side = sideOfStaff;
            tuplet.staff = staff.index;
            tuplets.push_back(tuplet);
            return true;
        };
        // Beyond a beam it may stand nearer to the next staff.
        if (const auto next = nearest.Neighbour(side, middle.x); !takeAt(nearest, side) && next)
            takeAt(*next, -side);
    }
}

const CTuplet* CLongSymbolRecognizer::ValidTupletAt(const CRect& rect) const
{
    // Lone halves do not count. The pointer leads into the vector, so it must not be kept once a
    // tuplet is added.
    const auto found = std::find_if(tuplets.begin(), tuplets.end(), [&](const CTuplet& tuplet) {
        return tuplet.HasBothParts() && tuplet.Intersects(rect);
    });
    return found != tuplets.end() ? &*found : nullptr;
}

bool CLongSymbolRecognizer::IsInTuplet(const CRect& rect) const
{
    // Other kinds are left out, because TupletOver and ArcAsTuplet give them parts for which no
    // bracket is printed.
    return std::any_of(tuplets.begin(), tuplets.end(), [&](const CTuplet& tuplet) {
        return tuplet.kind == CTuplet::Bracket && tuplet.ContainsNear(rect);
    });
}

} // namespace vx
