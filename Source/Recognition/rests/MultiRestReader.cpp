#include "Recognition/rests/MultiRestReader.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/rests/RestBlocks.h"
#include "Recognition/rests/RestNumber.h"

namespace vx {

namespace {

// How well each of the three pieces must look, and all together; 1 is perfect.
constexpr double LeastOpening = 0.33, LeastBody = 0.4, LeastClosing = 0.5, LeastWhole = 0.47;
constexpr double WeightOfBody = 0.4, WeightOfStroke = 0.3;
constexpr int ShortestBar = 2;       // spaces; two stems with a head between them are less
constexpr double ThinnestBar = 0.35; // spaces

constexpr int UnreadCount = 2;              // bars of a rest whose number nobody can read
constexpr int LongestCount = 3;             // digits
constexpr int LeastStaffLinePerMille = 900; // black, of a row
constexpr int RoomAroundNumber = 5;         // pixels
constexpr int WidestNumber = 6;             // spaces; three digits

/// Also of the letters that the engines take the heavy digits of music for; -1 for any other character.
int DigitValue(char character)
{
    constexpr std::pair<char, int> Misreadings[] = {{'B', 9}, {'I', 1}, {'l', 1}, {'t', 1},
                                                    {'O', 0}, {'o', 0}, {'g', 3}, {'T', 7}};
    for (const auto& [letter, digit] : Misreadings)
        if (character == letter)
            return digit;
    return character >= '0' && character <= '9' ? character - '0' : -1;
}

} // namespace

void FindMultiMeasureRests(CLocMgrSet& set, const BarlineTable& barlines)
{
    struct Found
    {
        int staff;
        CRect bar, numberBox;
        int count;
    };
    // Where beams have run together, their stems look like the strokes of a rest. But those never leave the staff,
    // unless a fat number touches it.
    const auto isCrossedByStem = [&](int staff, const CRect& bar, int count, const CRect& number) {
        const StaffSegment lines = StaffLinesAt(set.Staves()[staff], bar.Center().x);
        const auto& stems = set.StaffData(staff).stems;
        return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
            const CRect& stroke = stem.stemRect;
            return RectsOverlap(stroke, bar) && !(count > 0 && RectsOverlap(stroke, number)) &&
                   std::max(lines.Top() - stroke.top, stroke.bottom - lines.Bottom()) > set.Staves()[staff].space / 2;
        });
    };
    std::vector<Found> found;
    for (int staff = 0; staff < set.StaffCount(); ++staff) {
        CMultiRestReader reader(set, staff);
        for (int bar = 0; const auto zones = BarZones(set.Image(), set.Staves(), staff, barlines[staff], bar); ++bar)
            if (reader.TryCandidate(*zones) && !isCrossedByStem(staff, reader.bar, reader.count, reader.numberBox))
                found.push_back({staff, reader.bar, reader.numberBox, reader.count});
    }
    // All staves of a system rest together, but the number may stand above the first one only.
    for (const Found& rest : found) {
        int staves = 0, count = rest.count;
        for (const Found& other : found)
            if (set.SystemOfStaff(rest.staff).Contains(other.staff) && OverlapsHorizontally(rest.bar, other.bar))
                ++staves, count = std::max(count, other.count);
        if (staves < set.SystemOfStaff(rest.staff).Count())
            continue;
        set.multiMeasureRests.Add(rest.staff, rest.bar, count == 0 ? UnreadCount : count);
        if (count == 0)
            set.unread.AddRect(rest.staff, rest.bar);
        set.trash.AddRect(rest.staff, rest.bar);
        set.trash.AddRect(rest.staff, rest.numberBox);
        set.RemoveStemsUnder(rest.staff, rest.bar);
    }
}

CMultiRestReader::CMultiRestReader(const CLocMgrSet& set, int index)
    : set(set), image(set.Image()), staff(set.Staves()[index]),
      lineThickness(staff.lineSum / std::max(staff.LineCount(), 1)), slack(lineThickness + staff.space / 8),
      edges(2 * (staff.space / 10)), widestHairline(std::max(staff.space / 10, 1)), widestHole(staff.space / 6)
{}

bool CMultiRestReader::TryCandidate(const SearchZones& measure)
{
    lines = StaffLinesAt(staff, measure.staff.Center().x);
    if (lines.lineCount != 5)
        return false;
    const bool hasBar = VerifyShape(measure.staff);
    lines = StaffLinesAt(staff, hasBar ? bar.Center().x : measure.staff.Center().x);
    if (!hasBar)
        return TryBlocks(measure);
    count = ReadNumber(measure);
    return true;
}

/// The blocks add up to their number. Several of them need none, unless other signs stand before them.
bool CMultiRestReader::TryBlocks(const SearchZones& measure)
{
    const std::optional<RestBlocks> rest = FindRestBlocks(image, staff, measure.staff);
    if (!rest || rest->bars == 1)
        return false;
    bar = rest->box;
    count = rest->bars;
    return ReadNumber(measure) == count || (rest->isAlone && rest->blocks > 1);
}

// Its shape. Each step moves the right side of the bar behind what it has looked at.

/// What stands on the middle line, but for holes in worn ink. The lines are those of this column from now on: a page
/// may lie aslant.
Run CMultiRestReader::RunAt(int x)
{
    lines = StaffLinesAt(staff, x);
    const auto isHole = [this](const Run& run) { return !run.black && run.Length() > 0 && run.Length() <= widestHole; };
    Run run = image.ColumnRunAt(x, Middle());
    if (!run.black && !isHole(run))
        return run;
    run.black = true;
    for (Run above = image.ColumnRunAt(x, run.start - 1); above.black || isHole(above);
         above = image.ColumnRunAt(x, run.start - 1))
        run.start = above.start;
    for (Run below = image.ColumnRunAt(x, run.end); below.black || isHole(below); below = image.ColumnRunAt(x, run.end))
        run.end = below.end;
    return run;
}

bool CMultiRestReader::StartsAtSecondLine(const Run& run) const
{
    return std::abs(run.start - lines.lineY[1]) <= slack;
}

bool CMultiRestReader::EndsAtFourthLine(const Run& run, int more) const
{
    return run.end >= lines.lineY[3] - slack && run.end <= lines.lineY[3] + slack + more;
}

bool CMultiRestReader::VerifyShape(const CRect& measure)
{
    for (bar = {0, lines.lineY[1], measure.left, lines.lineY[3]}; bar.right <= measure.right;) {
        const double opening = StrokeStretch(measure.right);
        SkipHairline(measure.right);
        const double body = opening < LeastOpening ? 0 : MeasureBody(measure.right);
        SkipHairline(measure.right);
        const double closing = body < LeastBody ? 0 : MeasureClosingStroke(measure.right);
        if (closing >= LeastClosing && WeightOfBody * body + WeightOfStroke * (opening + closing) >= LeastWhole &&
            bar.Width() >= ShortestBar * staff.space)
            return true;
    }
    return false;
}

/// Finds the next opening stroke. Returns its share of all the ink that stands there.
double CMultiRestReader::StrokeStretch(int lastColumn)
{
    const auto isStroke = [this](int x) {
        const Run run = RunAt(x);
        return run.black && StartsAtSecondLine(run) && EndsAtFourthLine(run, 2);
    };
    const int from = bar.right;
    int first = from;
    while (first <= lastColumn && !isStroke(first))
        ++first;
    bar.left = first;
    bar.right = first + 1;
    if (first > lastColumn)
        return 0;
    while (bar.left > from && !IsEmptyAt(bar.left - 1))
        --bar.left;
    while (bar.right <= lastColumn && isStroke(bar.right))
        ++bar.right;
    return std::min(1.0, double(bar.right - first) / std::max(bar.Width() - edges, 1));
}

/// Whether there is nothing but the middle line.
bool CMultiRestReader::IsEmptyAt(int x)
{
    const Run run = RunAt(x);
    return !run.black || run.Length() <= lineThickness + 2;
}

/// Some printers leave a little paper between the bar and its strokes.
void CMultiRestReader::SkipHairline(int lastColumn)
{
    int end = bar.right;
    while (end <= lastColumn && end - bar.right <= widestHairline && IsEmptyAt(end))
        ++end;
    if (end - bar.right <= widestHairline)
        bar.right = end;
}

/// Returns the share of the columns that are those of a thick bar.
double CMultiRestReader::MeasureBody(int lastColumn)
{
    int good = 0, all = 0;
    for (; bar.right < lastColumn; ++bar.right, ++all) {
        const Run run = RunAt(bar.right);
        const int second = lines.lineY[1], middle = Middle(), fourth = lines.lineY[3];
        if (IsEmptyAt(bar.right) ||
            (good > 0 && (run.start <= second + lineThickness || run.end >= fourth - lineThickness)))
            break;
        good += run.start >= (second + middle) / 2 - lineThickness &&
                run.end <= (middle + fourth) / 2 + lineThickness && run.Length() >= ThinnestBar * staff.space;
    }
    return double(good) / std::max(all, 1);
}

/// Returns the share of its columns' ends that lie on their lines.
double CMultiRestReader::MeasureClosingStroke(int lastColumn)
{
    int ends = 0, columns = 0;
    for (; bar.right <= lastColumn; ++bar.right, ++columns) {
        const Run run = RunAt(bar.right);
        if (IsEmptyAt(bar.right))
            break;
        ends += StartsAtSecondLine(run) + EndsAtFourthLine(run);
    }
    return std::min(1.0, ends / 2.0 / std::max(columns - edges, 1));
}

// Its number

/// 0 when there is none, or none that can be read.
int CMultiRestReader::ReadNumber(const SearchZones& measure)
{
    const int half = WidestNumber * staff.space / 2, middle = bar.Center().x;
    CRect box = image.Clipped({middle - half, measure.staff.top, middle + half, lines.Top()});
    const auto blackInRow = [&](int y) { return image.BlackPerMille({box.left, y, box.Width(), 1}); };
    while (box.top > measure.above.top && blackInRow(box.top - 1) > 0)
        --box.top;
    while (box.bottom > box.top && blackInRow(box.bottom - 1) >= LeastStaffLinePerMille)
        --box.bottom;
    box.top = std::max(0, box.top - RoomAroundNumber);

    if (const std::optional<RestNumber> number = ReadRestNumber(set, box, staff.space)) {
        numberBox = number->box;
        return number->value;
    }
    const int narrow = std::max(bar.Width() / 4, 2 * staff.space);
    numberBox = box = {middle - narrow, box.top, middle + narrow, box.bottom};
    CTextOcr& reader = set.ShortReader();
    reader.RecognizeBlock(set.pageImages, box);
    int number = 0, digits = 0;
    for (const SymbolResult& symbol : reader.SymbolResults()) {
        const int read = DigitValue(symbol.Recognized[0]), digit = read >= 0 ? read : DigitValue(symbol.Alternative[0]);
        if (digit >= 0 && ++digits <= LongestCount)
            number = 10 * number + digit;
    }
    return number;
}

} // namespace vx
