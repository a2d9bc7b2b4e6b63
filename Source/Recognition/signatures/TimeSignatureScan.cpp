/*
 * Finds the time signature that the staves of a system share. TimePlace searches each staff behind
 * a given column and tries cut time, common time and digits in this order. The staves then vote on
 * one value, and each box that was read must be confirmed against it by its outline, the network
 * or both. If enough staves remain, all of them get the value, with columns borrowed from the
 * first confirmed staff where a box is missing. TimePlace also tells whether a supposed accidental
 * begins a signature. It keeps references to the staff and its image, so both must outlive it.
 */
#include "Recognition/signatures/TimeSignatureScan.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <map>

namespace vx {

namespace {

constexpr int CommonTime = 4, CutTime = 2; // the denominators of the signs

/// The next columns whose ink exceeds a level, from an index on. The level rises to three quarters of what it meets.
Span NextStroke(const Profile& ink, int from, int& level)
{
    // The level stays raised for the caller, who uses it to find the next part of a shape. A
    // column of 40 lifts it to 30, so the stroke then ends at the first column of 30 or less, even
    // if the search began at 10.
    Span stroke{from, from};
    while (stroke.first < ink.Size() && ink[stroke.first] <= level)
        stroke.end = ++stroke.first;
    for (; stroke.end < ink.Size() && ink[stroke.end] > level; ++stroke.end)
        level = std::max(level, ink[stroke.end] - ink[stroke.end] / 4);
    return stroke;
}

/// The same with a level that stays.
Span NextStretch(const Profile& ink, int from, int level)
{
    while (from < ink.Size() && ink[from] <= level)
        ++from;
    return {from, ink.Widened({from, from}, level + 1).end};
}

/// The first columns that hold the most ink.
Span PeakOf(const Profile& ink)
{
    const int first = ink.IndexOfMax({0, ink.Size()});
    return ink.Widened({first, first}, ink.max);
}

/// The tests at one place of a staff.
class TimePlace
{
public:
    // Members are initialised in the order of their declaration, so y has to stay before h, and h
    // before its parts. For a staff 80 high, eighth is 10 and sixteenth is 5.
    TimePlace(const StaveParams& staff, int x)
        : staff(staff), image(*staff.image), y(staff.LinesAt(x).lineY), h(y[4] - y[0]), u(image.Scale().unit),
          eighth((h + 4) / 8), sixteenth((h + 8) / 16)
    {}

    std::optional<ScannedTime> Read(Span columns) const
    {
        const Profile wide = Columns(columns, y[1], y[3]);
        const int first = columns.first + NextStretch(wide, 0, 3 * wide.max / 4).first;
        if (first >= columns.end)
            return std::nullopt;

        // The first dark columns between the second and the fourth line may be the back of a C.
        const Span around{std::max(columns.first, first - h / 4), first + h / 2};
        const Profile ink = Columns(around, y[1], y[3]), tall = Columns(around, y[1] - eighth, y[3] + eighth);
        // The back stays empty unless its first column exceeds three quarters of the darkest one
        // around. With 40 as the darkest, 35 starts a stroke at level 30, but 28 sets the level to
        // 29 and starts none.
        int level = std::min(ink[first - around.first] + 1, 3 * ink.max / 4);
        const Span back = ink[first - around.first] > level ? NextStroke(ink, first - around.first, level)
                                                            : Span{first - around.first, first - around.first};
        const int tallHeight = y[3] - y[1] + 2 * eighth;
        if (tall.max >= tallHeight - h / 8)
            if (const int end = EndOfCutTime(around.first, tall, back))
                return ScannedTime{{0, CutTime}, {first, y[1] - eighth, end, y[3] + eighth}};
        if (tall.max < tallHeight - h / 16)
            if (const int end = EndOfCommonTime(around.first, ink, back, level))
                return ScannedTime{{0, CommonTime}, {first, y[1], end, y[3]}};
        return ReadDigits(columns);
    }

    /// The outer spaces are empty, and the back of the C runs through both inner ones.
    bool ConfirmCommonTime(Span columns) const
    {
        const int middle = (columns.first + columns.end) / 2, lift = (u + 2) / 4;
        const auto isEmptySpace = [&](int line, int up) {
            return Rows(columns, y[line] + sixteenth - up, y[line + 1] - sixteenth - up).mean == 0;
        };
        const auto isEven = [&](int top, int bottom) {
            const Profile ink = Columns(columns, top, bottom);
            return ink.max <= ink.mean + 4;
        };
        // The tail must make one column behind the middle at least 2 rows darker than the mean
        // there, and the back may leave no row without ink before the middle.
        const Profile tail = Columns({middle, columns.end}, y[2] + sixteenth, y[3]);
        return (isEmptySpace(0, 0) || isEmptySpace(0, lift)) && isEven(y[0] + eighth, y[1]) && isEmptySpace(3, 0) &&
               isEven(y[3], y[4] - eighth) && Rows(columns, y[1] + sixteenth, y[3] - sixteenth).mean >= sixteenth &&
               tail.max >= tail.mean + 2 && Rows({columns.first, middle}, y[1], y[3]).min > 0;
    }

    /// One stroke is the longest in both halves, and has the back of the C at its left.
    bool ConfirmCutTime(Span columns) const
    {
        const Profile ink = Columns(columns, y[0] - 2 * u, y[4] + 2 * u);
        const Span stroke = PeakOf(ink);
        const int slack = (u + 1) / 2, strokeEnd = stroke.first + std::max(stroke.Length(), slack);
        const auto hasStrokeIn = [&](int top, int bottom) {
            const Profile half = Columns(columns, top, bottom);
            const Span peak = PeakOf(half);
            // For a staff 80 high each half has 50 rows, and its darkest column must hold 5 to 45
            // of them, so a line through the whole half is refused. The peak must also begin
            // within the stroke of the whole, or reach it and end there.
            return half.max >= sixteenth && half.max <= sixteenth + (h + 1) / 2 &&
                   ((peak.first >= stroke.first && peak.first <= strokeEnd) ||
                    (peak.first + std::max(peak.Length(), slack) >= stroke.first && peak.end <= strokeEnd));
        };
        return ink.max >= y[3] - y[0] && ink.Max({0, stroke.first}) >= (h + 4) / 4 &&
               hasStrokeIn(y[0] - eighth, y[2]) && hasStrokeIn(y[2], y[4] + eighth);
    }

    bool BeginsTimeSignature(const Rect16& accidental) const
    {
        // In a staff 80 high this takes at most 15 columns, and the three bands of 40 rows lie
        // around the top, the middle and the bottom line.
        const Span columns{accidental.left, std::min(accidental.right, accidental.left + h / 4 - sixteenth)};
        const int reach = (h + 2) / 4, shift = (h + 1) / 2;
        const Band upper = BandAt(columns, y[2] - shift), middle = BandAt(columns, y[2]),
                   lower = BandAt(columns, y[2] + shift);
        const auto isBare = [&](const Band& band) {
            return band.inkedRows < h / 4 - h / 16 && band.inkedRows < band.ink.min + band.ink.mean;
        };
        const auto isHalfInked = [&](const Band& band) {
            return band.inkedRows >= (2 * reach - u + 1) / 2 && band.inkedRows <= u + reach;
        };
        const int emptyRows = 2 * reach - middle.inkedRows;
        if (emptyRows <= u && isBare(upper) && isBare(lower) && IsBackOfC(middle, (upper.ink.min + lower.ink.min) / 2))
            return true;
        // This answer is final: ink with the rows of two digits is not tried as cut time if no
        // numbers can be read.
        if (emptyRows < u && isHalfInked(upper) && isHalfInked(lower))
            return ReadTimeSignatureNumbers(staff, {accidental.left, y[0] + 1, accidental.right, y[4] - 1}).has_value();
        return emptyRows <= u && IsStrokeOfCutTime(upper, middle, lower);
    }

private:
    Profile Columns(Span columns, int top, int bottom) const
    {
        return image.Columns({columns.first, top, columns.end, bottom});
    }
    Profile Rows(Span columns, int top, int bottom) const
    {
        return image.Rows({columns.first, top, columns.end, bottom});
    }
    Span Grown(Span columns) const { return {columns.first - u, columns.end + u}; }
    int MiddleOfSpace(int space) const { return (y[space - 1] + y[space] + 1) / 2; } ///< 1 is the top one
    Profile RowsAround(Span columns, int row) const { return Rows(columns, row - sixteenth, row + sixteenth); }
    Profile RowsOfSpace(Span columns, int space) const { return RowsAround(columns, MiddleOfSpace(space)); }

    /// Behind the back stand a thin stroke through the staff and the two ends of the C. 0 for another shape.
    int EndOfCutTime(int left, const Profile& tall, Span back) const
    {
        const Span stroke = tall.Widened(PeakOf(tall), tall.max - tall.max / 4);
        int level = h / 4 - 1;
        const Span ends = NextStroke(tall, stroke.end + u / 2, level);
        // At least two columns must lie between back and stroke, and with u at 4 the stroke may be
        // at most 6 wide. These spans count from left, not from the edge of the image.
        if (back.end >= stroke.first - 1 || stroke.Length() + 1 >= 2 * u || ends.IsEmpty())
            return 0;
        const Span whole{left + back.first, left + ends.end};
        const auto holdsOnlyStroke = [&](int space) { return RowsOfSpace(whole, space).mean < u + (u + 1) / 2; };
        // The two ends of an open C leave at least one row without ink between them, and a closed
        // shape fails here.
        return holdsOnlyStroke(1) && holdsOnlyStroke(4) && Rows({left + ends.first, whole.end}, y[1], y[3]).min == 0
                   ? whole.end
                   : 0;
    }

    /// Behind the back stand the two ends of the C, with paper between them. 0 for another shape.
    int EndOfCommonTime(int left, const Profile& ink, Span back, int level) const
    {
        int gapEnd = back.end + u / 2;
        // The level sinks to twice the lightest column met, so that faint ends stand out too: from
        // 30, a column of 6 makes it 12, and one of 13 ends the gap.
        for (; gapEnd < ink.Size() && ink[gapEnd] <= level; ++gapEnd)
            level = std::min(level, 2 * ink[gapEnd]);
        const Span ends = NextStretch(ink, gapEnd, level), whole{left + back.first, left + ends.end};
        if (back.IsEmpty() || ends.IsEmpty() || ends.first - back.end > (h + 2) / 4 || whole.Length() > (h + 1) / 2)
            return 0;
        // In the outer spaces, ink in every row fails, as from a stroke running through, and so
        // does a mean of one unit or more per row.
        for (const int space : {1, 4})
            if (const Profile rows = RowsOfSpace(Grown(whole), space); rows.min > 0 || rows.mean >= u)
                return 0;
        for (const int space : {2, 3})
            if (RowsOfSpace(Grown(whole), space).min <= u ||
                RowsOfSpace(Grown({whole.first, whole.first + u}), space).max <= sixteenth)
                return 0;
        if (IsClosedAt({(whole.first + whole.end) / 2, whole.end}))
            return 0;
        const Span rightEnd{whole.end - 2 * u, whole.end + u};
        const Profile knob = RowsOfSpace(rightEnd, 2), tail = RowsOfSpace(rightEnd, 3);
        // Without an empty row between the ends, the shape still passes if the lower end is
        // lighter than the upper one, both in its darkest row and in its mean.
        return Rows(rightEnd, y[1], y[3]).min == 0 || (tail.max < knob.max && tail.mean < knob.mean) ? whole.end : 0;
    }

    /// Two whole notes above each other have the back of a C on both sides.
    bool IsClosedAt(Span columns) const
    {
        // A run across the middle line that is longer than a quarter of the staff is taken for a
        // second back. The line alone gives a short run.
        for (int x = columns.first; x < columns.end; ++x)
            if (const Run run = image.ColumnRunAt(x, y[2]); run.black && run.Length() > h / 4)
                return true;
        return false;
    }

    /// At the first place where ink begins in both halves of the staff at once, and fills all spaces.
    std::optional<ScannedTime> ReadDigits(Span columns) const
    {
        const Profile upperInk = Columns(columns, y[0], y[2]), lowerInk = Columns(columns, y[2], y[4]);
        Span upper = NextStretch(upperInk, 0, h / 4), lower = NextStretch(lowerInk, 0, h / 4);
        while (!upper.IsEmpty() && !lower.IsEmpty()) {
            if (std::abs(upper.first - lower.first) < h / 4) {
                const Span digits = ColumnsOfDigits(columns, columns.first + (upper.first + lower.first) / 2,
                                                    columns.first + (upper.end + lower.end) / 2);
                // The first place that fills the staff decides the search, even if no numbers are
                // read there.
                if (digits.Length() >= h / 8 && FillsStaff(Grown(digits)))
                    return NumbersIn(digits);
            }
            // The half that begins further left moves on, as the other may still pair with its
            // next stretch.
            if (upper.first < lower.first)
                upper = NextStretch(upperInk, upper.end + u, h / 4);
            else
                lower = NextStretch(lowerInk, lower.end + u, h / 4);
        }
        return std::nullopt;
    }

    Span ColumnsOfDigits(Span searched, int start, int end) const
    {
        const Span around{std::max(searched.first, start - h / 4), std::min(searched.end, end + h / 2)};
        const Profile ink = Columns(around, y[0], y[4]);
        // The lightest column may hold just the staff lines, so the level lies above it: a minimum
        // of 10 and a mean of 24 give 17, the larger of 15 and 17.
        const int level = std::max(ink.min + ink.min / 2, (ink.min + ink.mean) / 2);
        Span digits = ink.Widened({start - around.first, start - around.first}, level + 1);
        if (digits.Length() < h / 4) { // a light column has cut them short
            const Span next = NextStretch(ink, digits.end, level);
            // With u at 4, the next stretch must start within 12 columns, end before 20 and be at
            // least an eighth of the staff height wide. Otherwise 12 columns are added whatever
            // they hold.
            const bool goesOn =
                next.first <= digits.end + 3 * u && next.end < digits.end + 5 * u && next.Length() >= h / 8;
            digits.end = goesOn ? next.end : digits.end + 3 * u;
        }
        return {around.first + digits.first, around.first + digits.end};
    }

    bool FillsStaff(Span columns) const
    {
        // Some row just outside each outer line must be free of ink, or the shape goes on beyond
        // the staff, as a stem may.
        if (RowsAround(Grown(columns), y[0] - eighth).min > 0 || RowsAround(Grown(columns), y[4] + eighth).min > 0)
            return false;
        const int slack = (u + 4) / 8;
        for (int space = 1; space <= 4; ++space) {
            const auto isInked = [&](const Profile& rows) {
                return rows.mean > u - slack && rows.max > u + u / 2 - slack;
            };
            // With u at 8 the slack is 1. A space then needs a mean above 7 and a row above 11,
            // and each row must exceed 2 in odd spaces and 3 in even ones.
            const auto isUnbroken = [&](const Profile& rows) { return rows.min > u / 2 - slack - space % 2; };
            const Profile rows = RowsOfSpace(columns, space);
            // The second look goes a row down in odd spaces and a row up in even ones, towards the
            // middle of each number.
            const Profile moved = RowsAround(columns, MiddleOfSpace(space) + (space % 2 == 1 ? 1 : -1));
            if (!isInked(rows) || !(isUnbroken(rows) || rows.mean > 2 * u || (isInked(moved) && isUnbroken(moved))))
                return false;
        }
        return true;
    }

    std::optional<ScannedTime> NumbersIn(Span digits) const
    {
        const Span core{digits.first + digits.Length() / 8, digits.end - digits.Length() / 8};
        const Rect16 box(digits.first, y[0], digits.end, y[4]);
        // A nearly solid block is no number: in a staff 80 high the limit is a mean of 75 rows,
        // measured without an eighth of the width at each side.
        if (Columns(core, y[0], y[4]).mean >= h - h / 16)
            return std::nullopt;
        // The 1 and the 6 of a 16 may make strokes through the staff together with the number above them.
        const std::optional<TimeReading> value = ReadTimeSignatureNumbers(staff, box);
        if (!value || (value->denominator != 16 && !TimeSignatureStrokeTest(digits)))
            return std::nullopt;
        const bool isWide = std::max(value->numerator, value->denominator) >= 10;
        return ScannedTime{*value, isWide ? WholeNumbers(staff, box) : box};
    }

    /// False for one or two thin strokes through the staff, such as a barline.
    bool TimeSignatureStrokeTest(Span digits) const
    {
        const Profile ink = Columns(Grown(digits), y[0], y[4]);
        const Span first = NextStretch(ink, 0, ink.mean), second = NextStretch(ink, first.end, ink.mean);
        const auto isTall = [&](Span stroke) { return ink.Max(stroke) > ink.max - ink.max / 4; };
        if (ink.max <= h - h / 8 || !isTall(first))
            return true;
        // A lone tall stroke passes from a width of u, so with u at 4 one of 3 columns fails. Of
        // two, the second must be at least one and a half units wide, or not tall.
        return second.IsEmpty() ? first.Length() >= u : second.Length() >= u + u / 2 || !isTall(second);
    }

    /// Two spaces around a row.
    struct Band
    {
        Profile ink; ///< by column
        int inkedRows;
    };

    Band BandAt(Span columns, int row) const
    {
        const int reach = (h + 2) / 4;
        return {Columns(columns, row - reach, row + reach), Rows(columns, row - reach, row + reach).CountAtLeast(1)};
    }

    /// Its dark columns are not those of one or two thin strokes.
    bool IsBackOfC(const Band& middle, int lineInk) const
    {
        int level = 9 * middle.inkedRows / 16;
        const Span first = NextStroke(middle.ink, 0, level), second = NextStroke(middle.ink, first.end, level);
        // No stroke at all, or one that runs to the right edge, counts as a back too. With u at 4,
        // so does a first stroke wider than a limit of 6 to 8 columns, which follows the ink of
        // the lines.
        return first.IsEmpty() || first.Length() > std::max(u + u / 2, std::min(lineInk, 2 * u)) ||
               first.end == middle.ink.Size() || second.Length() > u + u / 2;
    }

    /// A single thin stroke, away from the left edge, that reaches as far up as down.
    bool IsStrokeOfCutTime(const Band& upper, const Band& middle, const Band& lower) const
    {
        const std::vector<Span> strokes[] = {upper.ink.StretchesAtLeast(3 * upper.inkedRows / 4 + 1),
                                             middle.ink.StretchesAtLeast(7 * middle.inkedRows / 8 + 1),
                                             lower.ink.StretchesAtLeast(3 * lower.inkedRows / 4 + 1)};
        const auto isThinStroke = [&](const std::vector<Span>& found) {
            // The last stretch of each band is taken as the stroke, and the bands must agree on
            // its end within a unit. The upper band is tested first, so an empty one ends the test
            // before its last stretch is used.
            return !found.empty() && found.back().Length() < u + (u + 1) / 2 && found.back().first > u &&
                   std::abs(found.back().end - strokes[0].back().end) <= u;
        };
        const auto hasAnother = [](const std::vector<Span>& found) { return found.size() > 1; };
        return std::abs(upper.inkedRows - lower.inkedRows) < h / 8 &&
               std::all_of(std::begin(strokes), std::end(strokes), isThinStroke) &&
               !std::all_of(std::begin(strokes), std::end(strokes), hasAnother) &&
               std::abs(upper.ink.max - lower.ink.max) <= h / 16;
    }

    const StaveParams& staff;
    const CRunLengthImage& image;
    const std::array<int, MostStaffLines> y; // of the lines
    const int h, u, eighth, sixteenth;       // the height of the staff, the unit of the page, and parts of that height
};

/// The most frequent number, and how often it was read. Of equals the larger wins, but a 3 against an 8 or a 9.
std::pair<int, int> Winner(const std::map<int, int>& votes)
{
    // The map goes up by number, so an equal count replaces a smaller number: a 2 and a 4 read
    // once each give 4, but a 3 and an 8 give 3. Without votes both values stay 0.
    std::pair best(0, 0);
    for (const auto& [number, count] : votes)
        if (count > best.second || (count == best.second && !(best.first == 3 && (number == 8 || number == 9))))
            best = {number, count};
    return best;
}

std::optional<TimeReading> Vote(const std::vector<std::optional<ScannedTime>>& times)
{
    std::map<int, int> signs, numerators, denominators;
    for (const std::optional<ScannedTime>& time : times)
        if (time && time->numerator == 0)
            ++signs[time->denominator];
        else if (time)
            ++numerators[time->numerator], ++denominators[time->denominator];
    const auto [sign, signVotes] = Winner(signs);
    // Both numbers are elected apart, so the result may be a pair that no staff has: 3/2, 3/8, 2/4
    // and 6/4 give 3/4.
    const auto [numerator, upperVotes] = Winner(numerators);
    const auto [denominator, lowerVotes] = Winner(denominators);
    const int staves = int(times.size());
    // A sign needs more votes than the weaker of the two numbers, and then half of the staves,
    // rounded up, such as 3 of 5. If it falls short of that half, the numbers do not step in.
    if (std::min(upperVotes, lowerVotes) < signVotes)
        return signVotes >= (staves + 1) / 2 ? std::optional(TimeReading{0, sign}) : std::nullopt;
    // An 8 on top is dropped if one staff of several read it and its denominator has a single vote
    // as well. In a system of one staff the two votes exceed the limit of 1, and it stands.
    if (upperVotes == 0 || (numerator == 8 && upperVotes + lowerVotes <= std::min(staves, 2)))
        return std::nullopt;
    return TimeReading{numerator, denominator};
}

/// The sharp of a chord is a stroke with something on both sides, too.
bool NetworkSeesCutTime(const CLocMgrSet& set, const StaveParams& staff, const Rect16& box)
{
    const int x = (box.left + box.right) / 2;
    const StaffSegment lines = staff.LinesAt(x);
    XYWHRect square{x - lines.Height() / 2, lines.Top(), lines.Height(), lines.Height()};
    set.ClipToPage(square);
    return set.engine->RecognizeSemicircleTimeSign(square).code == trevakin::SymbolCode::CutTime;
}

/// Stems and heads between two staff lines may have the outline of two numbers. The network does not know every number,
/// but it sees one at least in one half of every real signature.
bool NetworkSeesNumber(const CLocMgrSet& set, const StaveParams& staff, const Rect16& box)
{
    const int margin = (staff.Space() + 1) / 4, middle = staff.LinesAt(box.Center().x).lineY[2];
    const auto isNumber = [&](int top, int bottom) {
        XYWHRect window{box.left, top, box.Width(), bottom - top + 1};
        window.Inflate(margin, margin);
        return trevakin::TimeSignNumberOfCode(set.engine->RecognizeTimeSignNumber(window).code) > 0;
    };
    return isNumber(box.top, middle) || isNumber(middle, box.bottom);
}

/// In tight print the place where a signature is looked for may lie within it.
int StartOfPaper(const StaveParams& staff, int behind, int x)
{
    const StaffSegment lines = staff.LinesAt(x);
    const int mostInk = staff.LineSum() + staff.image->Scale().unit;
    const auto isInked = [&](int column) {
        return staff.image->ColumnBlackCount(column, lines.OuterTop(), lines.OuterBottom()) > mostInk;
    };
    int start = x;
    while (start > behind && isInked(start))
        --start;
    // If ink reaches back to the limit, there is no paper to start from, and the given column
    // stays.
    return start > behind ? start : x;
}

} // namespace

std::optional<ScannedTime> TimeSignatureAt(const StaveParams& staff, int behind)
{
    const int u = staff.image->Scale().unit;
    // TimePlace uses the first to the fifth line, so other staves must leave before it is built.
    if (staff.LineCount() != 5)
        return std::nullopt;
    const int end = std::min(behind + 2 * staff.height, staff.image->Width() - u);
    return TimePlace(staff, behind).Read({StartOfPaper(staff, behind, behind + 2 * u), end});
}

bool TimeSignatureInKeyScan(const StaveParams& staff, const Rect16& accidental)
{
    return TimePlace(staff, accidental.left).BeginsTimeSignature(accidental);
}

std::vector<ScannedTime> FindTimeSignatures(const CLocMgrSet& set, const StaffRange& system,
                                            const std::vector<int>& behind)
{
    std::vector<std::optional<ScannedTime>> times;
    CRect bounds;
    for (int i = 0; i < system.Count(); ++i)
        if (const auto& time = times.emplace_back(TimeSignatureAt(set.StaffData(system.first + i).context, behind[i])))
            bounds.UnionWith(time->box);
    const std::optional<TimeReading> value = Vote(times);
    if (!value)
        return {};

    const int margin = 2 * set.Image().Scale().unit;
    const Span columns{bounds.left - margin, bounds.right + margin};
    for (int i = 0; i < system.Count(); ++i) {
        const StaveParams& staff = set.StaffData(system.first + i).context;
        const TimePlace place(staff, bounds.left);
        // The test uses the voted value, not the one read on this staff. So a box read as 3/4
        // stays under a vote for 4/4 if the network sees a number in it.
        const auto isConfirmed = [&](const Rect16& box) {
            return value->numerator > 0 ? NetworkSeesNumber(set, staff, box)
                   : value->denominator == CutTime
                       ? place.ConfirmCutTime(columns) && NetworkSeesCutTime(set, staff, box)
                       : place.ConfirmCommonTime(columns);
        };
        if (times[i] && !isConfirmed(times[i]->box))
            times[i].reset();
    }
    const auto isRead = [](const std::optional<ScannedTime>& time) { return time.has_value(); };
    // If the share were 3, a system of 7 would need 3 confirmed staves. Without a confirmed one
    // the search ends here, so the lookup below has a box to find.
    if (LeastShareOfStaves * std::count_if(times.begin(), times.end(), isRead) < system.Count())
        return {};

    const Rect16 reference = (*std::find_if(times.begin(), times.end(), isRead))->box;
    std::vector<ScannedTime> found;
    for (int i = 0; i < system.Count(); ++i) {
        const StaffSegment lines = set.StaffData(system.first + i).context.LinesAt(reference.left);
        // A staff without a confirmed box gets the columns of the reference, but the rows of its
        // own top and bottom lines.
        found.push_back(
            {*value, times[i] ? times[i]->box : Rect16(reference.left, lines.Top(), reference.right, lines.Bottom())});
    }
    return found;
}

} // namespace vx
