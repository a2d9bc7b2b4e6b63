// An ending is a thin level line above a staff, with a long hook at one end at least, and its numbers under its start.
// Of one that began in an earlier system and ends in a later one there is only the line.

#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinLines.h"
#include "Recognition/lines/TupletNotes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"

namespace vx {

namespace {

constexpr double ThickestEndingLine = 0.9; // beams
constexpr int NarrowestEnding = 5;         // widths of a head
constexpr double ShortestEndingHook = 1.5; // spaces
constexpr double LeastPartOfStaff = 0.8;   // under a line without hooks
constexpr double LowestNumber = 0.8;       // spaces
constexpr int HighestNumber = 8;
constexpr int WidestNumbers = 8;                         // spaces
constexpr int WidestGapInNumbers = 2;                    // spaces
constexpr double UnevenNumbers = 0.4;                    // of the first one's height: a chord symbol stands lower
constexpr double ShortestDash = 0.2, ThickestDash = 0.3; // of the height of a digit
constexpr LineBreaks SmallBreaks{2, 4};
constexpr int LeastInkOfSecondLine = 450; // per mille
constexpr double FarthestFromNote = 0.9;  // spaces, where a bracket begins with a note

bool IsClearOfStaff(const StaffGauge& staff, CPoint point)
{
    return point.y > staff.BottomAt(point.x) + staff.space || point.y < staff.TopAt(point.x) - staff.space;
}

/// Whether it keeps its distance from the staff, as the arms of a slur do not.
bool IsLevel(const StaffGauge& staff, const ArcSegment& line, const CRect& seed)
{
    const auto height = [&](CPoint point) { return staff.TopAt(point.x) - point.y; };
    return std::abs(height(line.from) - height(seed.Center())) <= staff.beam &&
           std::abs(height(line.to) - height(seed.Center())) <= staff.beam;
}

double MeanThickness(const StaffGauge& staff, const CRect& seed)
{
    int sum = 0;
    for (int x = seed.left; x < seed.right; ++x)
        sum += std::min(staff.image.ColumnRunAt(x, seed.top).Length(), staff.beam);
    return double(sum) / seed.Width();
}

/// Whether it is a ledger line or a beam.
bool CrossesNotes(const StaffGauge& staff, const CRect& line)
{
    const CRect withBeam(line.left, line.top - staff.beam, line.right, line.bottom + staff.beam);
    for (int i = 0; i < staff.set.graceNotes.GetCount(); ++i)
        if (const auto& note = staff.set.graceNotes.NoteAt(i); note.beam != 0 && RectsOverlap(note.rect, withBeam))
            return true;
    for (int index = std::max(staff.index - 1, 0); index <= std::min(staff.index + 1, staff.set.StaffCount() - 1);
         ++index)
        for (const CLocStem& stem : staff.set.StaffData(index).stems)
            if (!stem.notes.IsEmpty() && (RectsOverlap(stem.stemRect, line) || RectsOverlap(stem.notesRect, line)))
                return true;
    return false;
}

/// Where a stroke ends that begins with that run of a column. Where a page was turned, it steps over into the next
/// ones. In worn print it is broken.
int EndOfUpright(const StaffGauge& staff, int x, Run run)
{
    const int shortest = std::max(staff.space / 4, 1); // piece in a column; those of a curve are shorter
    const int widestBreak = staff.space / 5;
    for (;;) {
        const Run left = staff.image.ColumnRunAt(x - 1, run.end), right = staff.image.ColumnRunAt(x + 1, run.end);
        const int toLeft = left.black ? left.end : run.end, toRight = right.black ? right.end : run.end;
        if (std::max(toLeft, toRight) >= run.end + shortest) {
            x += toLeft > toRight ? -1 : 1;
            run = toLeft > toRight ? left : right;
            continue;
        }
        const Run gap = staff.image.ColumnRunAt(x, run.end), next = staff.image.ColumnRunAt(x, gap.end);
        if (gap.black || gap.Length() > widestBreak || !next.black || next.Length() < shortest)
            return run.end;
        run = next;
    }
}

/// What hangs on the line in a column, also where the line has sunk a little below that height.
Run UprightUnderLine(const StaffGauge& staff, CPoint line)
{
    const Run run = staff.image.ColumnRunAt(line.x, line.y);
    return run.black || run.end >= line.y + staff.beam ? run : staff.image.ColumnRunAt(line.x, run.end);
}

/// The longest stroke down from an end of the line, in the columns from there in a direction.
int HookLength(const StaffGauge& staff, CPoint end, int dx)
{
    int longest = 0;
    for (int i = 0; i < staff.noteWidth / 2; ++i) {
        const int x = end.x + i * dx;
        if (const Run run = UprightUnderLine(staff, {x, end.y + 1}); run.black)
            longest = std::max(longest, EndOfUpright(staff, x, run) - std::max(end.y, run.start));
    }
    return longest;
}

/// Towards its start only small breaks are passed over, or it would run into the ending before it; but a wider one if
/// that leads to a hook.
ArcSegment LineOf(const StaffGauge& staff, const CRect& seed)
{
    const auto beginsWithHook = [&](const ArcSegment& line) {
        return HookLength(staff, line.from, 1) >= ShortestEndingHook * staff.space;
    };
    const ArcSegment line = ExtendBracketLine(staff, seed, SmallBreaks);
    if (beginsWithHook(line))
        return line;
    const ArcSegment longer = ExtendBracketLine(staff, seed, {staff.space / 3, SmallBreaks.right});
    return beginsWithHook(longer) ? longer : line;
}

/// From the clef, or the key, to the end of the staff.
bool SpansStaff(const StaffGauge& staff, const CRect& line)
{
    const StaffRecord& record = *staff.params.record;
    return line.right > record.xEnd - 2 * staff.space && line.right < record.xEnd + staff.space &&
           line.left > record.xStart && line.Width() > LeastPartOfStaff * (record.xEnd - record.xStart);
}

/// Whether nothing but the line above hangs on the upright stroke, unlike that of an E, also in a chord symbol.
bool IsPlainHook(const StaffGauge& staff, CPoint top, int length)
{
    for (int y = top.y + staff.space / 2; y < top.y + length; ++y)
        for (const int x : {top.x + 1, top.x + staff.space / 4}) // one of them is beside a thin stroke
            if (const Run run = staff.image.RowRunAt(x, y); run.black && run.Length() > 2 * staff.space / 5)
                return false;
    return true;
}

/// Some brackets, such as those that this program used to print, are open in the middle: only a short piece stands at
/// each end. The column behind the piece that a line with a hook at its start belongs to. The top of an E or F is no
/// such piece.
std::optional<int> FarEnd(const StaffGauge& staff, const ArcSegment& line)
{
    const int leastHook = int(ShortestEndingHook * staff.space), y = line.to.y;
    if (line.to.x - line.from.x >= NarrowestEnding * staff.noteWidth || HookLength(staff, line.from, 1) < leastHook ||
        LiesInWord(staff.set, {line.from.x, y, line.to.x, y + 2}) ||
        LiesInSungWord(staff.set, {(line.from.x + line.to.x) / 2, y}) ||
        LiesInChordName(staff.set, {line.from.x, y, line.to.x, y + 2}) || !IsPlainHook(staff, line.from, leastHook))
        return {};
    std::optional<int> end;
    bool hasNextBegun = false;
    staff.image.ForEachBlackRunOfRow(y, line.to.x + 1, staff.params.record->xEnd + staff.space, [&](const Run& run) {
        if (end || hasNextBegun || run.Length() < staff.space)
            return;
        hasNextBegun = HookLength(staff, {run.start, y}, 1) >= leastHook;
        end = hasNextBegun ? end : run.end;
    });
    return end;
}

/// Barlines that run on from the staff above carry their endings there. Between the two, such as the hands of a piano,
/// a flat slur that ends at a barline has the look of one.
bool SharesBarlinesWithStaffAbove(const StaffGauge& staff)
{
    return (staff.params.record->linkFlags & StaffLink::Above) != 0;
}

/// Whether it is the top of a frame, or of a table.
bool HasSecondLine(const StaffGauge& staff, const CRect& rect)
{
    const int window = (3 * staff.space + 1) / 2, step = (window + 1) / 2;
    for (int y = rect.bottom - 1; y >= rect.Center().y; --y) {
        int length = 0;
        while (rect.left + length + window < rect.right &&
               staff.image.BlackPerMille({rect.left + length, y, window, 2}) >= LeastInkOfSecondLine)
            length += step;
        if (3 * length >= rect.Width() && staff.set.StavesOverlapping({rect.left, y, length, 2}).empty())
            return true;
    }
    return false;
}

/// Where the line goes on over a barline into the next ending: from the hook that ends the one to that which begins the
/// other, if they don't share it.
std::optional<Span> FindJoint(const StaffGauge& staff, const CRect& ending)
{
    const int narrowest = NarrowestEnding * staff.noteWidth, y = ending.top;
    const auto isHook = [&](int x) {
        const Run run = UprightUnderLine(staff, {x, y});
        const int length = run.black ? run.end - std::max(run.start, y) : 0;
        return length >= ShortestEndingHook * staff.space && std::abs(length - ending.Height()) <= staff.space / 4;
    };
    for (int x = ending.left + narrowest; x < ending.right - narrowest; ++x) {
        if (!isHook(x) || !HoldsBarline(staff, {x - staff.space, x + staff.space}))
            continue;
        int behind = x;
        while (isHook(behind))
            ++behind;
        for (int next = behind; next < behind + staff.space; ++next)
            if (isHook(next))
                return Span{x, next};
        return Span{x, x};
    }
    return {};
}

/// An ending begins at a barline. What begins with a note binds notes: those of one hand, or of a ligature.
bool BeginsWithNote(const StaffGauge& staff, const CEnding& ending)
{
    const std::vector<CLocStem>& stems = staff.set.StaffData(ending.staff).stems;
    return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
        return !stem.notes.IsEmpty() &&
               std::abs(stem.notesRect.left - ending.rect.left) <= FarthestFromNote * staff.space;
    });
}

/// What lies under the line and right of the hook.
CRect NumbersBox(const StaffGauge& staff, CRect box)
{
    box.bottom = std::min(box.bottom + box.Height() / 2, staff.TopAt(box.Center().x) - 1);
    const Profile rows = staff.image.Rows(box);
    const int ofLine = std::min((rows.max + rows.mean) / 2, box.Width() / 2);
    int row = box.Height() / 2;
    while (row > 0 && rows[row] <= ofLine)
        --row;
    box.top += row;

    const Profile columns = staff.image.Columns(box);
    const int ofHook = std::min((columns.max + columns.mean) / 2, box.Height() / 2);
    const auto inkAt = [&](int column) { return column >= 0 && column < box.Width() ? columns[column] : 0; };
    const auto isOfHook = [&](int column) { // which may step over into the next column
        return inkAt(column) + std::max(inkAt(column - 1), inkAt(column + 1)) >= ofHook;
    };
    int column = 0;
    while (column < box.Width() / 2 && isOfHook(column))
        ++column;
    box.left += column;
    box.Shrink(1, 1);
    return box;
}

/// An italic one is that of a tuplet, unless it counts on from the one before: fat digits seem to lean where the page
/// does. A heavy digit that has run into its dot is no character that an engine knows, but it can still be told from
/// the other digits. 0 for what is no number of an ending.
int NumberOf(const StaffGauge& staff, const SymbolResult& symbol, int before = 0)
{
    if (symbol.rect.Height() < LowestNumber * staff.space || symbol.Recognized.IsEmpty())
        return 0;
    const auto valueOf = [&](char first) {
        return first == 'z' || first == 'Z'                   ? 2
               : first == 'I' || first == 'l' || first == 't' ? 1
               : first == '*' ? staff.set.ShortReader().RecognizeNumber(staff.set.pageImages, symbol.rect)
                              : first - '0';
    };
    const int number = valueOf(symbol.Recognized[0]);
    const bool countsOn = before > 0 && number == before + 1;
    return number >= 1 && number <= HighestNumber && (countsOn || !IsItalic(staff.image, symbol.rect)) ? number : 0;
}

/// A text engine may pass over a heavy digit, so the first glyphs under the line are shown to the network too, except
/// those that the engine has read as numbers, and those that reach down below.
void AddDigitsByNetwork(const StaffGauge& staff, const CRect& box, SymbolList& symbols)
{
    const auto isRead = [&, read = symbols](const CRect& glyph) {
        return std::any_of(read.begin(), read.end(), [&](const SymbolResult& symbol) {
            return RectsOverlap(symbol.rect, glyph) && NumberOf(staff, symbol) > 0;
        });
    };
    const CRect row(box.left, box.top, std::min(box.right, box.left + WidestNumbers * staff.space),
                    box.top + WidestGapInNumbers * staff.space);
    for (const Span columns : staff.image.Columns(row).StretchesAtLeast(1)) {
        const int left = row.left + columns.first;
        for (const Span rows :
             staff.image.Rows({left, row.top, left + columns.Length(), row.bottom}).StretchesAtLeast(1)) {
            if (rows.Length() < LowestNumber * staff.space || rows.end == row.Height())
                continue;
            // Digits that their dots have joined still stand apart above the dots.
            const int top = row.top + rows.first;
            const CRect aboveDots(left, top, left + columns.Length(), top + 3 * rows.Length() / 5);
            for (const Span part : staff.image.Columns(aboveDots).StretchesAtLeast(1)) {
                const XYWHRect glyph{left + part.first, top, part.Length(), rows.Length()};
                if (4 * glyph.width < glyph.height || isRead(RectFromXYWH(glyph)))
                    continue;
                if (const int digit = staff.set.singleDigits.Read(glyph); digit >= 0)
                    symbols.push_back({RectFromXYWH(glyph), std::to_string(digit).c_str(), {}});
            }
        }
    }
}

/// "1.-3." and the like. Dots and commas lie lower.
bool HasDashBetween(const StaffGauge& staff, const CRect& first, const CRect& second)
{
    const int height = first.Height(), quarter = height / 4;
    if (second.left <= first.right)
        return false;
    const CRect gap(first.right, first.top + quarter, second.left, first.bottom - quarter);
    for (const Span dash : staff.image.Columns(gap).StretchesAtLeast(1))
        if (dash.Length() >= ShortestDash * height && dash.Length() < gap.Width() &&
            staff.image.Rows({gap.left + dash.first, gap.top, gap.left + dash.end, gap.bottom})
                    .StretchesAtLeast(1)[0]
                    .Length() <= ThickestDash * height)
            return true;
    return false;
}

void ReadEndingNumbers(const StaffGauge& staff, const CRect& box, CEnding& ending)
{
    CTextOcr& reader = staff.set.ShortReader();
    reader.RecognizeBlock(staff.set.pageImages, box);

    SymbolList symbols = reader.SymbolResults();
    AddDigitsByNetwork(staff, box, symbols);
    std::stable_sort(symbols.begin(), symbols.end(), [](auto& a, auto& b) { return a.rect.left < b.rect.left; });

    const int reach = WidestGapInNumbers * staff.space;
    int edge = box.left, last = 0;
    CRect lastRect;
    const auto standsInRow = [&](const CRect& rect) {
        return ending.numbers == 0 ||
               std::abs(rect.bottom - ending.numbersRect.bottom) <= UnevenNumbers * ending.numbersRect.Height();
    };
    for (const SymbolResult& symbol : symbols)
        if (symbol.rect.left - edge < reach && symbol.rect.top - box.top < reach && standsInRow(symbol.rect))
            if (const int number = NumberOf(staff, symbol, last); number > 0) {
                const bool isRange = number > last && last > 0 && HasDashBetween(staff, lastRect, symbol.rect);
                for (int one = isRange ? last : number; one <= number; ++one)
                    ending.numbers |= std::uint8_t(1 << (one - 1));
                ending.numbersRect.UnionWith(symbol.rect);
                edge = symbol.rect.right;
                last = number, lastRect = symbol.rect;
            }
    if (ending.numbers != 0)
        ending.numbersRect.right += staff.space; // the dot
}

void ReadEndingNumbers(const StaffGauge& staff, CEnding& ending)
{
    ReadEndingNumbers(staff, NumbersBox(staff, ending.rect), ending);
}

/// The columns of an upright stroke right behind the end of an ending that is as high as its hook.
std::optional<Span> FindHookBehind(const StaffGauge& staff, const CRect& ending)
{
    const int y = ending.Center().y, slack = staff.space / 3;
    const auto isHook = [&](int x) {
        const Run run = staff.image.ColumnRunAt(x, y);
        return run.black && std::abs(run.start - ending.top) <= slack && std::abs(run.end - ending.bottom) <= slack;
    };
    int x = ending.right - slack;
    const int last = ending.right + staff.space;
    while (x < last && !isHook(x)) // that of the ending itself
        ++x;
    while (x < last && staff.image.IsBlack(x, y))
        ++x;
    while (x < last && !isHook(x))
        ++x;
    int end = x;
    while (staff.image.IsBlack(end, y))
        ++end;
    return x < last && end - x <= slack ? std::optional(Span{x, end}) : std::nullopt;
}

} // namespace

std::optional<CLongSymbolRecognizer::EndingLine> CLongSymbolRecognizer::FindEndingLine(const StaffGauge& scanned,
                                                                                       const CRect& seed)
{
    const std::optional<StaffGauge> owner =
        seed.top > scanned.BottomAt(seed.left) ? scanned.Neighbour(1, seed.left) : scanned;
    if (CRect frame = seed; !owner || !IsClearOfStaff(scanned, seed.Center()) ||
                            !IsClearOfStaff(*owner, seed.Center()) || scanned.set.trash.HasIntersecting(frame))
        return {};
    const StaffGauge& staff = *owner;
    if (SharesBarlinesWithStaffAbove(staff))
        return {};
    const double thickness = MeanThickness(staff, seed);
    if (thickness >= ThickestEndingLine * staff.beam)
        return {};

    ArcSegment line = LineOf(staff, seed);
    const std::optional<int> farEnd = FarEnd(staff, line);
    line.to.x = farEnd.value_or(line.to.x);
    const CRect rect(line.from.x, seed.top, line.to.x, seed.top + std::max(1, int(thickness + 0.5)));
    const int highest = std::min({line.from.y, seed.top, line.to.y});
    const std::optional<StaffGauge> above = staff.Neighbour(-1, rect.left);
    if (highest < seed.top - staff.beam || !IsLevel(staff, line, seed) ||
        (above && highest < above->BottomAt(rect.left)) || rect.Width() < NarrowestEnding * staff.noteWidth ||
        CrossesNotes(staff, rect))
        return {};

    const int startHook = HookLength(staff, line.from, 1), endHook = HookLength(staff, line.to - CSize(1, 0), -1);
    const CRect whole(rect.left, rect.top, rect.right, rect.top + std::max(startHook, endHook));
    const CEnding ending{staff.index,
                         whole,
                         {},
                         0,
                         startHook >= ShortestEndingHook * staff.space,
                         endHook >= ShortestEndingHook * staff.space};
    CRect diagram = whole;
    if (!(ending.hasStartHook || ending.hasEndHook || SpansStaff(staff, rect)) ||
        staff.TopAt(whole.left) < whole.bottom || (staff.set.GuitarSymbolAt(diagram) && Encloses(diagram, whole)) ||
        HasSecondLine(staff, whole))
        return {};
    return EndingLine{ending, rect, farEnd.has_value()};
}

void CLongSymbolRecognizer::TakeEnding(const EndingLine& found)
{
    int known = 0; // of its line, which may be that of several endings
    for (const CEnding& ending : endings)
        known += RectIntersectionArea(ending.rect, found.line);
    if (2 * known >= found.line.Width() * found.line.Height())
        return;
    CEnding ending = found.ending;
    const StaffGauge staff(set, ending.staff);
    if (ending.hasStartHook)
        ReadEndingNumbers(staff, ending);
    while (const std::optional<Span> joint = FindJoint(staff, ending.rect)) {
        CEnding next = ending;
        next.rect.left = joint->end, next.hasStartHook = true, next.numbers = 0, next.numbersRect = {};
        ReadEndingNumbers(staff, next);
        ending.rect.right = joint->first, ending.hasEndHook = true;
        endings.push_back(std::exchange(ending, next));
    }
    const bool isOfNotes = ending.hasStartHook && BeginsWithNote(staff, ending);
    if (ending.numbers != 0 || !(found.isInPieces || isOfNotes))
        endings.push_back(ending);
}

void CLongSymbolRecognizer::FindEndingsWithoutLine()
{
    for (const CEnding& before : std::vector<CEnding>(endings)) {
        const StaffGauge staff(set, before.staff);
        const auto isNext = [&](const CEnding& other) {
            return other.staff == before.staff && std::abs(other.rect.left - before.rect.right) <= 2 * staff.space;
        };
        const auto hook = before.hasEndHook && std::none_of(endings.begin(), endings.end(), isNext)
                              ? FindHookBehind(staff, before.rect)
                              : std::nullopt;
        if (!hook)
            continue;
        const int right = hook->first + NarrowestEnding * staff.noteWidth;
        CEnding ending{before.staff, {hook->first, before.rect.top, right, before.rect.bottom}, {}, 0, true, false};
        ReadEndingNumbers(staff, {hook->end + 1, before.rect.top, right, before.rect.bottom + staff.space / 4}, ending);
        if (ending.numbers > before.numbers)
            endings.push_back(ending);
    }
}

} // namespace vx
