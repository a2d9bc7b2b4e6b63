/*
 * Turns a box on a staff of five lines into a numerator and a denominator, or into nothing when
 * either number is unusual or the ink looks like whole notes. ReadTimeSignatureNumbers splits the
 * box at the middle line and reads each half by itself, first in widened columns if there is ink
 * beside it, then in the given ones. Each reading trims its own copy of the box to the ink before
 * the digit is classified. Rows are taken from the lines at the centre of the box.
 */
#include "Recognition/signatures/TimeSignatureNumbers.h"

#include <climits>

namespace vx {

namespace {

constexpr int Numerators[] = {1, 2, 3, 4, 5, 6, 8, 9, 12}, Denominators[] = {2, 4, 8, 16};
// None of these is a usual denominator, so turning them into 8 loses no valid reading: a 6 over a
// 3 becomes 6/8.
constexpr int MisreadEights[] = {3, 6, 9};
constexpr double WidestDigit = 1.15;                              // of its height
constexpr double WidestEight = 1.6, WidestWholeNote = 2.4;        // spaces
constexpr double ShortestLedgerLine = 1.5, LongestLedgerLine = 3; // spaces

template <size_t Size>
bool IsAmong(int number, const int (&numbers)[Size])
{
    return std::find(numbers, numbers + Size, number) != numbers + Size;
}

/// Moves both sides to where the ink between the lines ends, unless that is far.
void FitDigitBoxColumns(const CRunLengthImage& image, Rect16& box)
{
    // In a box 40 high the clearance is 5, and each half is tested from 4 rows below its start to
    // 4 rows before its end, so that the lines at the edges and in the middle do not count as ink.
    const int clearance = (box.Height() + 4) / 8, middle = box.Center().y;
    const Span zones[] = {{box.top, middle}, {middle, box.bottom}};
    const auto isWhite = [&](int x, Span zone) {
        return image.BlackCount(CRect(x, zone.first + clearance - 1, x + 1, zone.end - clearance + 1)) == 0;
    };
    const auto fitted = [&](int x, int outward) {
        // Goes inwards over white columns first, then outwards until the next column is white. So
        // a side that began on paper and one that cut through a stroke both come to the edge of
        // the ink.
        for (const Span& zone : zones)
            while (x >= box.left && x < box.right && isWhite(x, zone))
                x -= outward;
        for (const Span& zone : zones)
            while (!isWhite(x + outward, zone))
                x += outward;
        return x;
    };
    const int left = fitted(box.left, -1), right = fitted(box.right - 1, +1) + 1, growth = right - left - box.Width();
    // For a box 20 wide and 40 high, a change of up to 4 columns is taken, and growth up to a
    // width of 39, but a loss of 5 leaves the box as it was.
    if (std::abs(growth) <= (box.Width() + 2) / 5 || (growth > 0 && right - left < box.Height()))
        box.left = left, box.right = right;
}

/// Leaves out the staff lines at top and bottom, and the paper next to them.
void FitDigitBoxRows(const CRunLengthImage& image, Rect16& box)
{
    const auto spans = [&](int y, bool black) {
        const Run run = image.RowRunAt(box.Center().x, y);
        return run.black == black && run.start <= box.left && run.end >= box.right;
    };
    const auto rowsToSkip = [&](int edge, int inward) {
        int rows = 0;
        while (rows < (box.Height() + 5) / 10 && spans(edge + inward * rows, true))
            ++rows;
        // The row after the black ones is skipped whatever it holds if the one behind it is white:
        // with rows 0 to 2 black and row 4 white, the ragged row 3 goes too.
        rows += spans(edge + inward * (rows + 1), false);
        while (rows < box.Height() && spans(edge + inward * rows, false))
            ++rows;
        return rows;
    };
    const int above = rowsToSkip(box.top, +1), below = rowsToSkip(box.bottom - 1, -1);
    if (std::max(above, below) < (box.Height() + 3) / 6)
        box.Shrink(0, above, 0, below);
}

void NarrowToInk(const CRunLengthImage& image, Rect16& box, int middleLine)
{
    const int clearance = (box.Height() + 5) / 10;
    Span ink{INT_MAX, INT_MIN};
    for (int y = box.top + clearance + 1; y < box.bottom - clearance; ++y)
        if (std::abs(y - middleLine) > clearance)
            image.ForEachBlackRunOfRow(y, box.left, box.right, [&](const Run& run) {
                ink = {std::min(ink.first, run.start), std::max(ink.end, run.end)};
            });
    if (!ink.IsEmpty())
        box.left = std::max(box.left, ink.first), box.right = std::min(box.right, ink.end);
}

/// A digit, or a 1 and a digit; 0 for anything else.
int ReadTimeSignatureNumber(const CRunLengthImage& image, Rect16 box, int middleLine)
{
    // Columns come first, since a row counts as line or paper only if one run covers the box from
    // side to side.
    FitDigitBoxColumns(image, box);
    FitDigitBoxRows(image, box);
    const auto isOneDigit = [&] { return !box.IsEmpty() && box.Width() <= WidestDigit * box.Height(); };
    if (!isOneDigit())
        NarrowToInk(image, box, middleLine);
    if (const int digit = isOneDigit() ? ClassifyTimeSignatureDigit(image, box, middleLine) : 0; digit > 0)
        return digit;

    const Profile ink = image.Columns(box);
    // In a box 60 wide the 1 is the fullest of columns 0 to 20. The gap is the lightest column
    // from there on, at most 20 further, and the first of equals.
    const int third = (box.Width() + 1) / 3, one = ink.IndexOfMax({0, third + 1});
    int gap = one;
    while (ink[gap] > ink.Min({one, one + third + 1}))
        ++gap;
    box.left += gap;
    // The left side has already moved to the gap, so the last test measures what remains. In a box
    // 40 high the 1 needs 32 rows of ink, and the gap may hold at most 20.
    if (ink[one] < (4 * box.Height() + 2) / 5 || ink[gap] > box.Height() / 2 || !isOneDigit())
        return 0;
    const int digit = ClassifyTimeSignatureDigit(image, box, middleLine);
    return digit > 0 ? 10 + digit : 0;
}

} // namespace

bool HasLedgerLines(const StaveParams& staff, Span columns)
{
    const StaffSegment lines = staff.LinesAt((columns.first + columns.end) / 2);
    const int s = staff.Space();
    bool found = false;
    // A chord goes on from there into the staff, but not the foot of a letter, nor the frame of one.
    const auto reachesStaff = [&](const Run& stroke, int y) {
        for (int x = stroke.start; x < stroke.end; ++x)
            if (const Run ink = staff.image->ColumnRunAt(x, y); ink.start <= lines.Bottom() && ink.end > lines.Top())
                return true;
        return false;
    };
    // With a space of 20, the rows 15 to 25 outside the staff are searched for strokes 30 to 60
    // long.
    for (int distance = s * 3 / 4; distance <= s * 5 / 4; ++distance)
        for (const int y : {lines.Top() - distance, lines.Bottom() + distance})
            staff.image->ForEachBlackRunOfRow(y, columns.first, columns.end, [&](const Run& run) {
                found |= run.Length() >= ShortestLedgerLine * s && run.Length() <= LongestLedgerLine * s &&
                         reachesStaff(run, y);
            });
    return found;
}

/// One of the two numbers may be wider than the other, by whose columns the box was found.
static Rect16 WholeNumber(const StaveParams& staff, const StaffSegment& lines, int top, Rect16 box)
{
    const int s = staff.Space(), clearance = s / 5, gap = 2 * s / 5;
    const auto isInked = [&](int x) {
        return staff.image->BlackCount(
                   CRect(x, lines.lineY[top] + clearance, x + 1, lines.lineY[top + 1] - clearance)) > 0 ||
               staff.image->BlackCount(
                   CRect(x, lines.lineY[top + 1] + clearance, x + 1, lines.lineY[top + 2] - clearance)) > 0;
    };
    // The limit moves along with the side, so the reach counts from the last inked column. With a
    // space of 20, up to 7 white columns are bridged, until the box is 60 wide.
    for (int x = box.left - 1; x >= box.left - gap && box.Width() < 3 * s; --x)
        if (isInked(x))
            box.left = x;
    for (int x = box.right; x < box.right + gap && box.Width() < 3 * s; ++x)
        if (isInked(x))
            box.right = x + 1;
    return box;
}

/// Whole notes above each other have the rings and bows of numbers, but they are wider. A line may run through one.
static bool AreWholeNotes(const StaveParams& staff, const StaffSegment& lines, int x)
{
    constexpr int FewestRings = 2;
    const CRunLengthImage& image = *staff.image;
    const int s = staff.Space();
    const auto isRing = [&](int y) {
        const Run hole = image.RowRunAt(x, y), height = image.ColumnRunAt(x, y);
        const int width = image.RowRunAt(hole.end, y).end - image.RowRunAt(hole.start - 1, y).start;
        return !hole.black && height.Length() < s && width > WidestEight * s && width < WidestWholeNote * s;
    };
    int rings = 0;
    for (int line = 0; line < lines.lineCount; ++line) {
        const int y = lines.lineY[line];
        // A line through a ring splits its hole, so both parts must pass, a fifth of a space above
        // and below it.
        rings += isRing(y - s / 5) && isRing(y + s / 5);
        rings += line + 1 < lines.lineCount && isRing((y + lines.lineY[line + 1]) / 2);
    }
    return rings >= FewestRings;
}

Rect16 WholeNumbers(const StaveParams& staff, const Rect16& box)
{
    const StaffSegment lines = staff.LinesAt(box.Center().x);
    Rect16 whole = box;
    for (const int top : {0, 2})
        whole.UnionWith(WholeNumber(staff, lines, top, box));
    return whole;
}

std::optional<TimeReading> ReadTimeSignatureNumbers(const StaveParams& staff, const Rect16& box)
{
    if (HasLedgerLines(staff, {box.left, box.right}))
        return std::nullopt;
    const StaffSegment lines = staff.LinesAt(box.Center().x);
    const int middle = lines.lineY[2];
    const auto read = [&](int top, const Rect16& rows) {
        const Rect16 whole = WholeNumber(staff, lines, top, rows);
        const int number =
            whole.Width() > rows.Width() ? ReadTimeSignatureNumber(*staff.image, whole, lines.lineY[top + 1]) : 0;
        // The wider reading counts only if it gives two digits. Otherwise the added columns may be
        // foreign ink, and the given ones are read.
        return number >= 10 ? number : ReadTimeSignatureNumber(*staff.image, rows, lines.lineY[top + 1]);
    };
    const int upper = read(0, {box.left, box.top, box.right, middle + 1});
    int lower = read(2, {box.left, middle, box.right, box.bottom});
    if (IsAmong(lower, MisreadEights))
        lower = 8;
    if (!IsAmong(upper, Numerators) || !IsAmong(lower, Denominators) ||
        (lower < 10 && AreWholeNotes(staff, lines, box.Center().x)))
        return std::nullopt;
    return TimeReading{upper, lower};
}

} // namespace vx
