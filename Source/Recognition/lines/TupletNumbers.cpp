// The number of a tuplet may have been read already, as a word or as a digit that stands alone. If not, the shape in
// the middle of the box is measured and given to a text engine.

#include "Recognition/SignSizes.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/Tuplet.h"
#include "Recognition/lines/TupletNotes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/FingersInUse.h"

#include <cstdlib>

namespace vx {

namespace {

// Both limits are inclusive, and are applied only to the finished number. A lone 1 must get
// through until then, since it may be the first digit of 12.
constexpr int SmallestTuplet = 2, LargestTuplet = 48;
constexpr double WidestDigit = 1.7;       // spaces
constexpr int LeastShareOfDigit = 600;    // per mille of the smaller of it and the box
constexpr double LeastItalicSlant = 0.12; // columns for each row

// Only the first character counts, so a longer text that begins with a digit passes for that
// digit. KnownDigitAt therefore limits the width of the word as well.
std::optional<LocatedNumber> DigitOf(const SymbolResult& text)
{
    // An empty text becomes a space, which is no digit, so nothing is indexed in it.
    const char first = text.Recognized.IsEmpty() ? ' ' : text.Recognized[0];
    if (first == 'O' || first == 'o')
        return LocatedNumber{0, text.rect};
    return first >= '0' && first <= '9' ? std::optional(LocatedNumber{first - '0', text.rect}) : std::nullopt;
}

/// As over long runs.
std::optional<LocatedNumber> NumberOfTwoDigits(const SymbolResult& word)
{
    const auto digit = [&](int index) { return word.Recognized[index] - '0'; };
    // The length is tested first, because the lambda indexes without a check. A leading zero is
    // refused: "12" gives 10 * 1 + 2 = 12, "07" gives none.
    const bool isNumber =
        word.Recognized.GetLength() == 2 && digit(0) >= 1 && digit(0) <= 9 && digit(1) >= 0 && digit(1) <= 9;
    return isNumber ? std::optional(LocatedNumber{10 * digit(0) + digit(1), word.rect}) : std::nullopt;
}

std::optional<LocatedNumber> DigitAt(const SingleDigitList& list, const CRect& box)
{
    // The first digit of the list that overlaps enough is taken, not the nearest one.
    for (const SingleDigitList::Digit& digit : list.Digits())
        if (OverlapOfSmaller(RectFromXYWH(digit.box), box) >= LeastShareOfDigit)
            return LocatedNumber{digit.value, RectFromXYWH(digit.box)};
    return std::nullopt;
}

/// Where both hands of a piano have a triplet, the numbers may stand side by side and look like one. But they are the
/// same, and mostly on different heights.
bool AreOfTwoHands(const LocatedNumber& digit, const LocatedNumber& other)
{
    // Two ones are left out, so that 11 can still be a number. Bottoms must differ by less than
    // the lower height: with heights of 20 and 22, a difference of 19 makes a pair and 20 does
    // not.
    return digit.value == other.value && digit.value > 1 &&
           std::abs(digit.rect.bottom - other.rect.bottom) < std::min(digit.rect.Height(), other.rect.Height());
}

/// The digits of a word, if it is such a pair. Otherwise none.
std::vector<LocatedNumber> DigitsOfTwoHands(const CRunLengthImage& image, const SymbolResult& word)
{
    std::vector<LocatedNumber> digits;
    // The stretches count from the left edge of the word, hence the offset below. Digits that
    // touch or overlap in columns give a single stretch, and then the word is no pair.
    const std::vector<Span> columns = image.Columns(word.rect).StretchesAtLeast(1);
    if (word.Recognized.GetLength() != 2 || columns.size() != 2)
        return digits;
    for (int i = 0; i < 2; ++i) {
        const CRect column{word.rect.left + columns[i].first, word.rect.top, word.rect.left + columns[i].end,
                           word.rect.bottom};
        // Each digit gets its own rows. With the rows of the whole word both bottoms would be
        // equal, and the comparison of heights would mean nothing.
        const std::vector<Span> rows = image.Rows(column).StretchesAtLeast(1);
        if (const char digit = word.Recognized[i]; digit >= '0' && digit <= '9')
            digits.push_back(
                {digit - '0',
                 {column.left, column.top + rows.front().first, column.right, column.top + rows.back().end}});
    }
    if (digits.size() != 2 || !AreOfTwoHands(digits[0], digits[1]))
        digits.clear();
    return digits;
}

/// Finds the box of the glyph that a search box has hit.
class GlyphMeasurer
{
public:
    GlyphMeasurer(const StaffGauge& staff, const CRect& box)
        : staff(staff), image(staff.image), box(box), widest(int(WidestDigit * staff.space))
    {}

    /// Within the rows of the box.
    CRect VerticalExtent() const
    {
        // The walks start at neighbouring rows, so they join when both find ink at once. If there
        // is a gap between them, they are different things and the higher one is taken, the lower
        // part when they are equal.
        const int middle = box.Center().y;
        const CRect lower = Walk(middle, 1), upper = Walk(middle - 1, -1);
        if (!lower.IsEmpty() && !upper.IsEmpty() && upper.bottom == lower.top)
            return BoundsOf(upper, lower);
        return upper.Height() > lower.Height() ? upper : lower;
    }

    /// Beyond those rows, where it has reached them.
    CRect GrowVertically(CRect glyph) const
    {
        // Because of the <=, ink that goes on and on ends one row above the limit.
        // HasHeightOfDigit then refuses that box, where a box cut at the limit would pass for a
        // digit.
        const int highest = int(sizes::HighestDigit * staff.space);
        if (glyph.top == box.top)
            while (glyph.Height() <= highest && AcceptRow(glyph, glyph.top - 1))
                --glyph.top;
        if (glyph.bottom == box.bottom)
            while (glyph.Height() <= highest && AcceptRow(glyph, glyph.bottom))
                ++glyph.bottom;
        return glyph;
    }

    CRect Widened(CRect glyph) const
    {
        // One pass from top to bottom, in which each row starts from the edges that the rows above
        // have left. Only ink that touches an edge is taken, and a run that would make the glyph
        // wider than a digit is left out whole.
        for (int y = glyph.top; y < glyph.bottom; ++y) {
            if (const Run run = image.RowRunAt(glyph.left - 1, y); run.black && glyph.right - run.start <= widest)
                glyph.left = run.start;
            if (const Run run = image.RowRunAt(glyph.right, y); run.black && run.end - glyph.left <= widest)
                glyph.right = run.end;
        }
        return glyph;
    }

    /// With all ink that nearly touches it: hairlines break. Empty when that is more than a digit.
    CRect WithLoosePieces(CRect glyph) const
    {
        // In pixels: a space of 24 gives 4, and below 18 it stays at 2.
        const int gap = std::max(2, staff.space / 6);
        // A piece that was added may bring others within reach, so this repeats until nothing
        // changes. Each pass searches around the box as it was before, while the glyph grows.
        for (CRect before; glyph != before;) {
            before = glyph;
            for (int y = before.top - gap; y < before.bottom + gap; ++y)
                image.ForEachBlackRunOfRow(y, before.left - gap, before.right + gap, [&](const Run& run) {
                    // Longer runs, such as those of staff lines, would pull the box far beyond the
                    // glyph.
                    if (run.Length() <= staff.space)
                        glyph.UnionWith({run.start, y, run.end, y + 1});
                });
            // Tested after each pass, so that the search stops soon when it has run into larger
            // signs.
            if (glyph.Width() > widest || glyph.Height() > sizes::HighestDigit * staff.space)
                return {};
        }
        return glyph;
    }

private:
    /// The first rows in a direction that hold a part of a glyph.
    CRect Walk(int from, int dy) const
    {
        CRect part;
        // Rows without ink before the glyph are skipped; the first one after it ends the walk.
        // Upwards only the top moves, downwards only the bottom.
        for (int y = from; box.top <= y && y < box.bottom; y += dy) {
            const bool wasEmpty = part.Height() == 0;
            if (AcceptRow(part, y))
                part = {part.left, wasEmpty || dy < 0 ? y : part.top, part.right,
                        wasEmpty || dy > 0 ? y + 1 : part.bottom};
            else if (!wasEmpty)
                break;
        }
        // Rows of nothing but a staff line add height but no width. Such a part is no glyph.
        return part.IsEmpty() ? CRect() : part;
    }

    Run RunNearCentre(int y) const
    {
        const int x = box.Center().x;
        const Run run = image.RowRunAt(x, y);
        if (run.black)
            return run;
        // Both sides compare the distance to the nearest black column. With x = 14 in a white run
        // from 10 to 20, the left is 14 - 10 + 1 = 5 away and the right 20 - 14 = 6, so the left
        // is taken. At equal distance it is the right, unless the white reaches the edge of the
        // image.
        const bool takesLeft = run.start > 0 && (x - run.start + 1 < run.end - x || run.end == image.Width());
        return image.RowRunAt(takesLeft ? run.start - 1 : run.end, y);
    }

    /// Widens the glyph by what a row has of it.
    bool AcceptRow(CRect& glyph, int y) const
    {
        const Run run = RunNearCentre(y);
        if (!run.black)
            return false;
        // A staff line hides what the glyph has in this row. The row is accepted without a change
        // of width, so that the glyph goes on across the line; any other long run ends it.
        if (run.Length() > widest)
            return staff.IsOnLine({box.Center().x, y});
        if (run.end <= box.left || run.start >= box.right)
            return false;
        // A glyph without width has no edges yet, so the first run sets both. Compared with zeros,
        // the left edge would stay at the edge of the page.
        if (glyph.Width() == 0)
            glyph.left = run.start, glyph.right = run.end;
        // A run that would make the glyph too wide does not move the edge, but its row still
        // counts.
        if (run.start < glyph.left && glyph.right - run.start <= widest)
            glyph.left = run.start;
        if (run.end > glyph.right && run.end - glyph.left <= widest)
            glyph.right = run.end;
        return true;
    }

    const StaffGauge& staff;
    const CRunLengthImage& image;
    const CRect box;
    // In pixels, rounded down: a space of 15 gives 25.
    const int widest;
};

/// One reading, in which no box is given to the text engine twice.
class NumberReader
{
public:
    explicit NumberReader(const StaffGauge& staff) : staff(staff), set(staff.set) {}

    std::optional<LocatedNumber> Read(const CRect& box)
    {
        // Numbers of two digits come first, since DigitOf would see only the 1 of a narrow "12".
        if (const std::optional<LocatedNumber> number = WrittenNumberAt(box))
            return number;
        if (const std::optional<LocatedNumber> digit = ReadDigit(box))
            return FindSecondDigit(*digit);
        const CRect shifted = ShiftAcrossStaffLine(box);
        // A box that was moved crosses no outer line any more, so this goes only one step deep.
        return shifted != box && IsNew(shifted) ? Read(shifted) : std::nullopt;
    }

private:
    std::optional<LocatedNumber> ReadDigit(const CRect& box)
    {
        // Digits of time signatures and tablature are no tuplets, however well they can be read.
        if (box.IsEmpty() || set.timeSignatures.IsCovered(RectToXYWH(box), 500) ||
            set.tabNumbers.Overlaps(RectToXYWH(box)))
            return std::nullopt;
        if (const std::optional<LocatedNumber> digit = KnownDigitAt(box))
            return digit;

        const GlyphMeasurer measurer(staff, box);
        const CRect glyph = measurer.VerticalExtent();
        if (glyph.IsEmpty())
            return std::nullopt;
        // Both start from the same glyph, not from each other, so one can succeed where the other
        // takes in too much. Their common bounds are a further candidate.
        const CRect grown = measurer.GrowVertically(glyph), widened = measurer.Widened(glyph);
        // The measured shape may cover a known digit that the search box has hardly touched.
        if (const std::optional<LocatedNumber> digit = KnownDigitAt(BoundsOf(grown, widened)))
            return digit;
        // The first candidate that can be read wins. Some are often equal, as when nothing could
        // grow, and IsNew skips those. An empty one is refused for its height.
        for (const CRect& candidate :
             {measurer.WithLoosePieces(glyph), glyph, grown, widened, BoundsOf(grown, widened)})
            if (const std::optional<LocatedNumber> digit =
                    IsNew(candidate) ? RecogniseNumberIn(candidate) : std::nullopt)
                return digit;
        return std::nullopt;
    }

    std::optional<LocatedNumber> WrittenNumberAt(const CRect& box) const
    {
        // Any overlap is enough here, as the box may lie on just one of the digits. A pair of two
        // hands is left to KnownDigitAt, which takes one 3 instead of 33.
        for (const LineResult& line : set.TextLines())
            for (const SymbolResult& word : line)
                if (RectsOverlap(word.rect, box) && HasHeightOfDigit(word.rect) &&
                    DigitsOfTwoHands(staff.image, word).empty())
                    if (const std::optional<LocatedNumber> number = NumberOfTwoDigits(word))
                        return number;
        return std::nullopt;
    }

    /// The text engines tell an italic 6 from a 5. Of several digits the one that is nearest to the middle of the box.
    std::optional<LocatedNumber> KnownDigitAt(const CRect& box) const
    {
        std::optional<LocatedNumber> nearest;
        const auto distance = [&](const LocatedNumber& digit) {
            return std::abs(digit.rect.Center().x - box.Center().x);
        };
        const auto consider = [&](const LocatedNumber& digit) {
            if (OverlapOfSmaller(digit.rect, box) >= LeastShareOfDigit && HasHeightOfDigit(digit.rect) &&
                (!nearest || distance(digit) < distance(*nearest)))
                nearest = digit;
        };
        for (const LineResult& line : set.TextLines())
            for (const SymbolResult& word : line) {
                if (!RectsOverlap(word.rect, box))
                    continue;
                // The width keeps out words of which only the first character is a digit.
                if (const std::optional<LocatedNumber> digit = DigitOf(word);
                    digit && word.rect.Width() <= WidestDigit * staff.space)
                    consider(*digit);
                for (const LocatedNumber& digit : DigitsOfTwoHands(staff.image, word))
                    consider(digit);
            }
        // The list of single digits is asked only when no word has given a digit.
        return nearest ? nearest : DigitAt(set.singleDigits, box);
    }

    bool HasHeightOfDigit(const CRect& box) const
    {
        return box.Height() >= sizes::LowestDigit * staff.space && box.Height() <= sizes::HighestDigit * staff.space;
    }

    std::optional<LocatedNumber> RecogniseNumberIn(const CRect& box) const
    {
        // The tests of the box come before the readers, as a head or an accidental could be read
        // as some digit.
        if (!HasHeightOfDigit(box) || IsPartOfNote(box))
            return std::nullopt;
        // A negative value means that no digit was recognised; only then the text engine has its
        // turn.
        if (const int digit = set.singleDigits.Read(RectToXYWH(box)); digit >= 0)
            return LocatedNumber{digit, box};
        CTextOcr& reader = set.ShortReader();
        reader.RecognizeWord(set.pageImages, box);
        // The first symbol that gives a digit decides. If it lies off the page the result is none,
        // and later symbols are not tried.
        for (const SymbolResult& symbol : reader.SymbolResults())
            if (const std::optional<LocatedNumber> digit = DigitOf(symbol))
                return staff.image.IsOnPage(digit->rect) ? digit : std::nullopt;
        return std::nullopt;
    }

    bool IsPartOfNote(const CRect& box) const
    {
        const std::vector<CLocStem>& stems = set.StaffData(staff.index).stems;
        return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
            // The stem must run beside more than half of the height: in a box 20 high, 11 rows are
            // enough and 10 are not.
            if (!stem.notes.IsEmpty() &&
                2 * VerticalOverlap(RectToXYWH(stem.stemRect), RectToXYWH(box)) > box.Height() &&
                RectsOverlap(stem.stemRect, box))
                return true;
            return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                return MostlyOverlaps(note.headRect, box) ||
                       (note.HasAccidental() && MostlyOverlaps(note.accRect, box));
            });
        });
    }

    LocatedNumber FindSecondDigit(const LocatedNumber& first)
    {
        // A width and a quarter from digit to digit: 10 gives 12 columns.
        const int distance = first.rect.Width() + first.rect.Width() / 4;
        for (const int dx : {-1, 1}) {
            const std::optional<LocatedNumber> other = ReadDigit(first.rect.Moved({dx * distance, 0}));
            // A zero counts only to the right of a 1, as in 10; 20 is not put together here. The
            // overlap test refuses the same digit found again, and equal neighbours above 1 may
            // belong to two hands.
            if (other && (other->value >= 1 || (dx > 0 && first.value == 1)) &&
                !MostlyOverlaps(other->rect, first.rect) && !AreOfTwoHands(first, *other))
                return {dx < 0 ? 10 * other->value + first.value : 10 * first.value + other->value,
                        BoundsOf(first.rect, other->rect)};
        }
        return first;
    }

    /// A box that an outer line of the staff crosses is moved out of the staff.
    CRect ShiftAcrossStaffLine(CRect box) const
    {
        const StaffSegment lines = staff.params.LinesAt(box.Center().x);
        const auto crosses = [&](int y) { return box.top < y && y < box.bottom; };
        const auto isLine = [&](int y) {
            // A line fills the whole row from the left edge of the box to its right one. The loops
            // below use this to move on past the thickness of the line.
            const Run run = staff.image.RowRunAt(box.left, y);
            return run.black && run.end >= box.right;
        };
        // The top line has precedence, so a box that crosses both lines goes above the staff. With
        // fewer than five lines it never goes below.
        if (crosses(lines.Top()))
            for (box.PlaceTop(lines.Top() - box.Height()); isLine(box.bottom - 1);)
                box.Offset(0, -1);
        else if (lines.lineCount >= 5 && crosses(lines.Bottom()))
            for (box.PlaceTop(lines.Bottom()); isLine(box.top);)
                box.Offset(0, 1);
        return box;
    }

    bool IsNew(const CRect& box)
    {
        // This also records the box, so a second question about it gets no. Ask only when the box
        // is then really read.
        if (std::count(tried.begin(), tried.end(), box) > 0)
            return false;
        tried.push_back(box);
        return true;
    }

    const StaffGauge& staff;
    const CLocMgrSet& set;
    std::vector<CRect> tried;
};

} // namespace

std::optional<LocatedNumber> ReadTupletNumber(const StaffGauge& staff, const CRect& box)
{
    // Each call has a new reader, so boxes tried in an earlier call may be tried again.
    const std::optional<LocatedNumber> number = NumberReader(staff).Read(box);
    return number && number->value >= SmallestTuplet && number->value <= LargestTuplet ? number : std::nullopt;
}

std::optional<LocatedNumber> FindUnreadThree(const StaffGauge& staff, const CRect& gap, Span notes)
{
    const GlyphMeasurer measurer(staff, gap);
    const CRect part = measurer.VerticalExtent();
    // An empty part stays empty; otherwise loose pieces would be collected around a place where
    // nothing was found.
    const CRect glyph = part.IsEmpty() ? part : measurer.WithLoosePieces(part);
    const bool isDigit =
        glyph.Height() >= sizes::LowestDigit * staff.space && gap.left <= glyph.left && glyph.right <= gap.right;
    // Nothing is recognised here: a shape of the right size counts as a 3 because the notes can be
    // a triplet. A glyph that grew too large is empty and fails by its height.
    return isDigit && MayBeTuplet(staff, notes, 3) ? std::optional(LocatedNumber{3, glyph}) : std::nullopt;
}

bool IsItalic(const CRunLengthImage& image, const CRect& glyph)
{
    // Sums for a line fitted through the ink, each run weighted by its length. They give the
    // columns by which the glyph shifts from row to row.
    double ink = 0, sumX = 0, sumY = 0, sumXY = 0, sumYY = 0;
    for (int y = 0; y < glyph.Height(); ++y)
        image.ForEachBlackRunOfRow(glyph.top + y, glyph.left, glyph.right, [&](const Run& run) {
            const double length = run.Length(), x = (run.start + run.end) / 2. - glyph.left;
            if (length <= glyph.Width()) // not a line that crosses it
                ink += length, sumX += length * x, sumY += length * y, sumXY += length * x * y, sumYY += length * y * y;
        });
    // Rows count downwards, so a glyph that leans right has x falling as y grows. Runs of one
    // pixel with middles at 2.5, 1.5 and 0.5 in rows 0 to 2 give 4.5 * 3 - 3 * 2.5 = 6 against
    // 0.12 * (3 * 5 - 3 * 3) = 0.72: italic. Multiplied out, nothing is divided by zero, and a
    // glyph of one row or without ink is not italic.
    return sumX * sumY - ink * sumXY > LeastItalicSlant * (ink * sumYY - sumY * sumY);
}

bool MayBeFinger(const CRunLengthImage& image, const LocatedNumber& number)
{
    // True means only that neither value nor slant rules a finger out. The slant is not measured
    // for larger numbers.
    return number.value <= LargestFinger && !IsItalic(image, number.rect);
}

} // namespace vx
