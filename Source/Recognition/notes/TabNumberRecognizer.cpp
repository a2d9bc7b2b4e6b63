// Needs the barlines. Looks along each line of a tablature for ink on both sides of it, and has the text engine read
// that as a digit.

#include "Recognition/notes/TabNumberRecognizer.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/TabStems.h"
#include "Recognition/ocr/VXOcr.h"
#include "Score/ScoreUnits.h"

#include <climits>
#include <cstdlib>

namespace vx {

namespace {

constexpr double LowestDigit = 0.5, HighestDigit = 1.2, NarrowestDigit = 0.15; // line spacings
constexpr float SureDigit = 0.5F;
constexpr double WidthOfClef = 2.5; // line spacings from the start of the staff: the letters TAB pass for digits

/// The ink around one line of a tablature, between two barlines.
class LineBand
{
public:
    LineBand(const CRunLengthImage& image, const StaffRecord& staff, int line)
        : image(image), staff(staff), line(line), spacing(staff.space + 1), lineReach(spacing / 6 + 1),
          thickness(staff.lineSum / staff.LineCount() + 1)
    {}

    /// The columns in which more than the line is black, where they are as wide as a digit.
    std::vector<Span> FindDigitColumns(int left, int right) const
    {
        Profile ink;
        for (int x = left; x < right; ++x) {
            const int y = LineY(x);
            int count = 0;
            image.ForEachBlackRunOfColumn(x, y - spacing / 2, y + spacing / 2, [&](const Run& run) {
                count += IsLine(run, x) ? 0 : std::min(run.Length(), spacing);
            });
            ink.counts.push_back(count);
        }
        std::vector<Span> digits;
        for (const Span& stretch : ink.StretchesAtLeast(1)) {
            const Span columns{left + stretch.first, left + stretch.end};
            if (!digits.empty() && columns.first - digits.back().end <= lineReach &&
                columns.end - digits.back().first < 3 * spacing / 4)
                digits.back().end = columns.end;
            else
                digits.push_back(columns);
        }
        for (size_t i = 0; i < digits.size(); ++i)
            digits[i].first = std::max(StartOfInk(digits[i].first), i > 0 ? digits[i - 1].end : left);
        // The digits of a number may touch.
        for (size_t i = 0; i < digits.size(); ++i)
            if (const Span both = digits[i]; both.Length() > spacing && both.Length() < 2 * spacing) {
                const auto middle = ink.counts.begin() + (both.first - left + both.Length() / 3);
                digits[i].end = left + int(std::min_element(middle, middle + both.Length() / 3) - ink.counts.begin());
                digits.insert(digits.begin() + i + 1, {digits[i].end, both.end});
            }
        return digits;
    }

    /// Its top and bottom are where the rows are emptiest, near the middle between two lines. Empty when what stands
    /// there has not the size of a digit, or goes on like a stem.
    CRect RefineNumberBox(Span columns) const
    {
        const int y = LineY((columns.first + columns.end) / 2), reach = 3 * spacing / 4;
        const Profile rows = image.Rows({columns.first, y - reach, columns.end, y + reach + 1});
        const auto edge = [&](int step) {
            int best = lineReach;
            for (int distance = lineReach; distance <= reach; ++distance)
                if (rows[reach + step * distance] < rows[reach + step * best])
                    best = distance;
            return best;
        };
        const int above = edge(-1), below = edge(1), height = above + below - 1;
        columns = WithFoot(columns, y - above + 1, y + below);
        if (CrossesSpace(rows, reach) || LiesOnBeam(columns, y) || StartsAtStem(columns, y) ||
            height < LowestDigit * spacing || height > HighestDigit * spacing ||
            columns.Length() < NarrowestDigit * spacing || columns.Length() > spacing)
            return {};
        return {columns.first, y - above + 1, columns.end, y + below};
    }

private:
    /// The thin left part of a small 4 looks like the line. But where paper is close before it, it belongs to the
    /// digit.
    int StartOfInk(int x) const
    {
        const int y = LineY(x);
        for (int start = x; x - start <= spacing / 3; --start)
            if (image.ColumnBlackCount(start - 1, y - spacing / 2, y + spacing / 2) == 0)
                return start;
        return x;
    }

    /// That of a 1 may be thinner than a row, and lie below those in which digits are looked for.
    Span WithFoot(Span columns, int top, int bottom) const
    {
        const auto isInked = [&](int x) {
            bool found = false;
            image.ForEachBlackRunOfColumn(x, top, bottom, [&](const Run& run) { found |= !IsLine(run, x); });
            return found;
        };
        const int farthest = columns.Length() < spacing / 4 ? spacing / 6 : 0;
        const Span reach{columns.first - farthest, columns.end + farthest};
        while (columns.first > reach.first && isInked(columns.first - 1))
            --columns.first;
        while (columns.end < reach.end && isInked(columns.end))
            ++columns.end;
        return columns;
    }

    /// Like a stem, or the two of a half note: as wide on both sides of the line, and on one up to the next string.
    bool CrossesSpace(const Profile& rows, int middle) const
    {
        const auto isEven = [&](int step, int farthest) {
            int narrowest = INT_MAX, widest = 0;
            for (int distance = lineReach; distance <= farthest; ++distance) {
                narrowest = std::min(narrowest, rows[middle + step * distance]);
                widest = std::max(widest, rows[middle + step * distance]);
            }
            return narrowest > 0 && widest <= narrowest + std::max(2, narrowest / 2);
        };
        return (isEven(-1, spacing / 3) && isEven(1, spacing / 2 + 1)) ||
               (isEven(1, spacing / 3) && isEven(-1, spacing / 2 + 1));
    }

    /// Paper lies around a number, but a beam goes on beside the columns, thicker than the line and across its stems.
    bool LiesOnBeam(Span columns, int y) const
    {
        const auto lengthBeside = [&](int x, int step) {
            int longest = 0;
            image.ForEachBlackRunOfColumn(x, y - 3 * spacing / 4, y + 3 * spacing / 4, [&](const Run& first) {
                int row = first.Middle(), length = 0;
                for (int i = 0, onStem = 0; i < 2 * spacing && onStem <= spacing / 4; ++i) {
                    const Run run = image.ColumnRunAt(x + i * step, row);
                    const bool isStem = run.black && run.Length() > spacing * 3 / 4;
                    if (!isStem && !IsBeamColumn(run))
                        break;
                    onStem = isStem ? onStem + 1 : 0;
                    if (!isStem)
                        row = run.Middle(), length = i + 1;
                }
                longest = std::max(longest, length);
            });
            return longest;
        };
        return lengthBeside(columns.first - 1, -1) + lengthBeside(columns.end, +1) >= spacing * 3 / 5;
    }

    /// As a flag does; the stem of a number stands over or under its middle.
    bool StartsAtStem(Span columns, int y) const
    {
        for (int x = columns.first - 2; x <= columns.first + 2; ++x)
            for (const int row : {y - spacing / 3, y + spacing / 3})
                if (const Run run = image.ColumnRunAt(x, row); run.black && 2 * run.Length() >= 3 * spacing)
                    return true;
        return false;
    }

    bool IsBeamColumn(const Run& run) const
    {
        return run.black && run.Length() >= std::max(2 * thickness - 1, spacing / 5) && run.Length() <= spacing * 3 / 4;
    }

    int LineY(int x) const { return StaffLineY(StaffLinesAt(staff, x), line); }
    bool IsLine(const Run& run, int x) const
    {
        return run.Length() <= thickness + std::max(1, thickness / 4) &&
               std::abs(run.Middle() - LineY(x)) <= thickness / 2 + 1;
    }

    const CRunLengthImage& image;
    const StaffRecord& staff;
    const int line;
    const int spacing;
    const int lineReach; // rows from its middle that may belong to the line
    const int thickness;
};

} // namespace

void TabNumberRecognizer::Run(const BarlineTable& barlines)
{
    for (int index = 0; index < set.StaffCount() && set.options.specialStaves; ++index) {
        const StaffRecord& staff = set.Staves()[index];
        if (staff.LineCount() != 6 && (staff.LineCount() != 4 || IsPercussion(index)))
            continue;
        const BarlineRow& row = barlines[index];
        for (size_t bar = 0; bar < row.size(); ++bar) {
            const int left = std::max(row[bar].x1 + 1, staff.First().x + int(WidthOfClef * staff.space));
            const int right = bar + 1 < row.size() ? row[bar + 1].x0 - 1 : staff.xEnd;
            for (int line = 0; line < staff.LineCount() && right - left >= 2 * staff.space; ++line)
                ScanLine(index, line, left, right);
        }
    }
}

bool TabNumberRecognizer::IsPercussion(int staff) const
{
    if (set.options.fourLinesArePercussion)
        return true;
    for (int i = 0; i < set.clefs.GetCount(); ++i)
        if (set.clefs.GetAt(i).staff == staff && set.clefs.GetAt(i).value == ClefCode::Percussion)
            return true;
    return false;
}

void TabNumberRecognizer::ScanLine(int staff, int line, int left, int right)
{
    CVXOcr reader(set.engine,
                  nullptr); // whichever engine reads the text: only ours knows digits that a line runs through
    const LineBand band(set.Image(), set.Staves()[staff], line);
    for (const Span& columns : band.FindDigitColumns(left, right)) {
        const CRect box = band.RefineNumberBox(columns);
        if (box.Width() == 0 || set.timeSignatures.HasElementAt(box))
            continue;
        int digit = reader.RecognizeNumber(set.pageImages, box);
        if (digit < 0)
            continue;
        // The network knows a small 4 whose hole has closed, which our reader takes for a 1.
        if (const trevakin::SymbolData seen = set.engine->RecognizeDigit(RectToXYWH(box));
            trevakin::IsDigitCode(seen.code) && seen.margin > SureDigit)
            digit = seen.code - trevakin::SymbolCode::Digit0;
        AddDigit(staff, line, box, digit);
    }
}

/// A piece of the string with paper on both sides. Where strings end before the numbers, it parts two of them.
static bool HasStringBetween(const CRunLengthImage& image, const CRect& left, const CRect& right, int y)
{
    bool hasPaper = false, hasString = false;
    for (int x = left.right; x < right.left; ++x) {
        const bool isPaper = image.ColumnBlackCount(x, y - 1, y + 2) == 0;
        if (isPaper && hasString)
            return true;
        hasPaper |= isPaper;
        hasString |= hasPaper && !isPaper;
    }
    return false;
}

/// One that closely follows a 1 or a 2 makes a number with it: no neck has more than 24 frets.
void TabNumberRecognizer::AddDigit(int staff, int line, const CRect& box, int digit)
{
    auto* last = records.empty() ? nullptr : static_cast<Number*>(records.back().get());
    const auto isNextTo = [&](int widestGap) {
        return last->staff == staff && last->line == line && box.left >= last->rect.right &&
               box.left - last->rect.right < widestGap &&
               !HasStringBetween(set.Image(), last->rect, box,
                                 StaffLineY(StaffLinesAt(set.Staves()[staff], box.left), line));
    };
    // A 1 without serifs is narrower than the gap beside it.
    const auto followsOne = [&] {
        return last->value == 1 && isNextTo(std::max({box.Width(), last->rect.Width(), 2 * box.Height() / 3}));
    };
    const auto followsTwo = [&] { return last->value == 2 && digit <= 4 && isNextTo(box.Height() / 2); };
    if (last != nullptr && (followsOne() || followsTwo())) {
        last->rect.right = box.right;
        last->value = 10 * last->value + digit;
    }
    else {
        Append<Number>(staff, box, digit).line = line;
    }
}

bool TabNumberRecognizer::IsNumber(const CRect& rect) const
{
    const XYWHRect box = RectToXYWH(rect);
    return std::any_of(records.begin(), records.end(), [&](const auto& number) {
        const XYWHRect own = RectToXYWH(number->rect);
        return PerMille(RectIntersectionArea(box, own), std::min(box.Area(), own.Area())) >= 500;
    });
}

int TabNumberRecognizer::NextNumber(int staff, const CRect& chord) const
{
    int left = set.Staves()[staff].xEnd;
    for (int i = 0; i < GetCount(); ++i)
        if (const CRect& rect = NumberAt(i).rect; NumberAt(i).staff == staff && rect.left > chord.right)
            left = std::min(left, rect.left);
    return left;
}

void TabNumberRecognizer::EmitAll(CScoreBuilder& builder, int cursor)
{
    struct Chord
    {
        int staff;
        CRect box;
        std::vector<const Number*> numbers;
    };
    std::vector<Chord> chords;
    for (int i = 0; i < GetCount(); ++i) {
        const Number& number = NumberAt(i);
        auto chord = std::find_if(chords.begin(), chords.end(), [&](const Chord& other) {
            const int eighth = other.box.Width() / 8;
            return other.staff == number.staff && number.rect.left < other.box.right - eighth &&
                   number.rect.right > other.box.left + eighth && other.numbers.back()->line != number.line;
        });
        if (chord == chords.end())
            chord = chords.insert(chord, {number.staff, number.rect, {}});
        chord->box.UnionWith(number.rect);
        chord->numbers.push_back(&number);
    }

    for (const Chord& chord : chords) {
        if (!builder.SetCursorToStaff(cursor, chord.staff))
            continue;
        const int lowest = builder.CursorStaff(cursor).lineCount - 1;
        const TabDuration printed = ReadTabDuration(set.UnerasedImage(), set.Staves()[chord.staff], chord.box,
                                                    NextNumber(chord.staff, chord.box))
                                        .value_or(TabDuration{duration::HundredTwentyEighth, 0});
        if (CTabulatureStemChunk* stem = builder.AddTabStem(cursor, chord.box, printed.code, printed.dots))
            for (const Number* number : chord.numbers)
                builder.AddTabNote(*stem, lowest - number->line, number->value, number->rect);
    }
}

} // namespace vx
