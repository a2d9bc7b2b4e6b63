/*
 * Decides which small shapes of a page are digits standing alone, and keeps them with their
 * values. TryAdd goes from cheap tests of size and place to the network, which has the last word.
 * TakeKnown is for a value found by other means: it leaves out the network and replaces what was
 * read at that place. Both ask MayStandAt, which compares a box with the signatures, text lines
 * and wedges in the CLocMgrSet, so its answer depends on what has been found by then.
 */
#include "Recognition/marks/SingleDigitList.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/marks/TaperedMarks.h"
#include "Recognition/marks/Words.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"

namespace vx {

namespace {

constexpr int ShortestBracket = 2; // spaces

// With a space of 20 pixels, a digit is 5 to 28 wide and 15 to 34 high, and one 28 wide has to be
// at least 26 high.
bool HasSizeOfDigit(const XYWHRect& box, int s)
{
    // Hundredths of a space. A bare 1 is the narrowest, dots are lower, and the figures of time signatures taller.
    constexpr int Narrowest = 25, Widest = 140, Lowest = 75, Tallest = 170;
    constexpr int WidestForHeight = 110; // per cent: heads, and figures that touch, are wider
    const auto pixels = [s](int hundredths) { return RoundedMean(hundredths * s, 100); };
    return box.width >= pixels(Narrowest) && box.width <= pixels(Widest) && box.height >= pixels(Lowest) &&
           box.height <= pixels(Tallest) && 100 * box.width <= WidestForHeight * box.height;
}

/// Digits that stand beside a scrap of music come out of the text engines as such words.
bool MayBeFingering(const CString& word)
{
    const int length = CountCharacters(word);
    // The length is tested first, so an empty word is never indexed.
    return length <= 1 || word[0] == '*' || (length <= 3 && (word[0] == '~' || word.FindChar('3') >= 0));
}

/// The glyphs are cut out where their ink is tall. Of a 1 that leaves the stroke, without its flag and its foot, and of
/// a small 3 its right edge.
XYWHRect WithThinEnds(const CRunLengthImage& image, const XYWHRect& stroke, int s)
{
    const int reach = s / 2;
    const CRect around = image.Clipped({stroke.x - reach, stroke.y, stroke.Right() + reach, stroke.Bottom()});
    // Counted from the clipped left edge, which at the border of the page is not a full reach
    // away. The same edge is added back below.
    const int middle = stroke.CentreX() - around.left;
    const Span ink = image.Columns(around).Widened({middle, middle + 1}, 1);
    return {around.left + ink.first, stroke.y, ink.Length(), stroke.height};
}

} // namespace

// Looks for upright strokes on the middle row of the box, then follows the ink beside their upper
// and lower ends.
bool IsHookOfBracket(const CRunLengthImage& image, const XYWHRect& box, int s)
{
    const int reach = s / 4;
    const auto isUpright = [&](const Run& run) { return run.black && 2 * run.Length() >= box.height; };
    const auto leadsAway = [&](int x, int y, int direction) {
        // Follows the line column by column from the middle of the last run, so it may climb or
        // fall. With a space of 20 pixels it has to go on for 40 columns and be no thicker than 5.
        for (const int end = x + direction * ShortestBracket * s; x != end; x += direction) {
            if (x < 0 || x >= image.Width())
                return false;
            Run line = image.ColumnRunAt(x, y);
            // The line may step by one pixel between columns; a wider break ends it.
            for (const int step : {-1, 1})
                line = line.black ? line : image.ColumnRunAt(x, y + step);
            if (!line.black || line.Length() > reach)
                return false;
            y = line.Middle();
        }
        return true;
    };
    const auto beginsAt = [&](Span stroke, int y, int inwards) {
        const auto leads = [&](int x, int direction) {
            // The first black pixel from the end inwards decides, and ink further along the stroke
            // is not tried.
            for (int i = 0; i <= reach; ++i)
                if (image.IsBlack(x, y + i * inwards))
                    return leadsAway(x, y + i * inwards, direction);
            return false;
        };
        // True when the line leaves on exactly one side; on both or on neither it is no hook.
        return leads(stroke.first - 1, -1) != leads(stroke.end, 1);
    };
    for (int x = box.x, middle = box.CentreY(); x < box.Right(); ++x) {
        const Run run = image.ColumnRunAt(x, middle);
        if (!isUpright(run))
            continue;
        Span stroke{x, x + 1};
        while (stroke.end < box.Right() && isUpright(image.ColumnRunAt(stroke.end, middle)))
            ++stroke.end;
        if (beginsAt(stroke, run.start, 1) || beginsAt(stroke, run.end - 1, -1))
            return true;
        // The column at the end of the stroke is known not to be upright, so the step of the loop
        // may pass over it.
        x = stroke.end;
    }
    return false;
}

bool SingleDigitList::TryAdd(XYWHRect box, int staff)
{
    // Comes before the test of size, which a bare stroke might fail by its width. Below a third of
    // a space means under 6 pixels for a space of 20.
    if (const int s = set.StaffData(staff).context.Space(); box.width < s / 3)
        box = WithThinEnds(set.Image(), box, s);
    const bool mayStandThere =
        MayStandAt(box, staff) && !CoveredByText(box) && !IsPartOfWord(set.StaffData(staff).context, RectFromXYWH(box));
    // The network is asked last, and not at all where no digit may stand.
    const int value = mayStandThere ? Read(box) : -1;
    if (value >= 0)
        digits.push_back({box, value});
    return value >= 0;
}

bool SingleDigitList::TakeKnown(const XYWHRect& box, int value, int staff, const CRect& row)
{
    // The whole row is checked against words, not the box alone. When this refuses, the older
    // reading stays in the list.
    if (!MayStandAt(box, staff) || LiesInKnownWord(box) || IsPartOfWord(set.StaffData(staff).context, row))
        return false;
    const auto isThere = [&](const Digit& digit) {
        // More than half of the new box has to be covered: for 10 by 20 pixels, over 100. A
        // neighbour that merely touches it is kept.
        return 2 * RectIntersectionArea(RectFromXYWH(digit.box), RectFromXYWH(box)) > box.Area();
    };
    digits.erase(std::remove_if(digits.begin(), digits.end(), isThere), digits.end());
    digits.push_back({box, value});
    return true;
}

void SingleDigitList::DropAt(const CRect& sign)
{
    const auto isPart = [&](const Digit& digit) { return RectsOverlap(RectFromXYWH(digit.box), sign); };
    digits.erase(std::remove_if(digits.begin(), digits.end(), isPart), digits.end());
}

void SingleDigitList::DropLowerThan(double height)
{
    digits.erase(
        std::remove_if(digits.begin(), digits.end(), [=](const Digit& digit) { return digit.box.height < height; }),
        digits.end());
}

bool SingleDigitList::MayStandAt(const XYWHRect& box, int staff) const
{
    const StaveParams& context = set.StaffData(staff).context;
    // The page is checked first, because later conditions look at the image under the box.
    return set.IsInsidePage(box) && HasSizeOfDigit(box, context.Space()) &&
           !StandsAtStartOfStaff(set, staff, RectFromXYWH(box)) && !SharesColumnWithSignature(box, staff) &&
           !IsNumberOfVerse(box) && !LiesOnWedge(set, RectFromXYWH(box)) &&
           !IsHookOfBracket(set.Image(), box, context.Space());
}

/// As in "2. Da kommt der Mai".
bool SingleDigitList::IsNumberOfVerse(const XYWHRect& box) const
{
    const auto isItsLine = [&](const LineResult& line) {
        // The test for an empty line has to stay in front of the access to its first word, the
        // only one that can hold the number.
        return !line.empty() && line.front().Recognized.FindAnyOf(".") >= 0 &&
               2 * RectIntersectionArea(line.front().rect, RectFromXYWH(box)) > box.Area() && ReadsLikeVerse(line);
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(), isItsLine);
}

/// The engines make words of several digits in a row, too, but those are in no list.
bool SingleDigitList::LiesInKnownWord(const XYWHRect& box) const
{
    const auto isSuch = [&](const SymbolResult& word) {
        return CountLetters(word.Recognized) > 1 && IsKnownWord(word.Recognized) &&
               2 * RectIntersectionArea(word.rect, RectFromXYWH(box)) > box.Area();
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(),
                       [&](const LineResult& line) { return std::any_of(line.begin(), line.end(), isSuch); });
}

XYWHRect SingleDigitList::SquareAround(const XYWHRect& box)
{
    // Four times the side, with 2 added for rounding: a height of 21 gives 128, thus a side of 32
    // that begins 16 before the centre. The width of the box does not matter.
    const int fourSides = 6 * box.height + 2; // half as much again as the digit
    return {box.CentreX() - fourSides / 8, box.CentreY() - fourSides / 8, fourSides / 4, fourSides / 4};
}

int SingleDigitList::Read(const XYWHRect& box) const
{
    XYWHRect square = SquareAround(box);
    // At the border of the page the cutout is no longer square.
    set.ClipToPage(square);
    const int code = set.engine->RecognizeSingleDigit(square).code;
    // Relies on the codes of the digits following each other from Digit0.
    return trevakin::IsDigitCode(code) ? code - trevakin::SymbolCode::Digit0 : -1;
}

/// The engines read some digits as two letters, but no letters of a word are as narrow as one glyph.
bool SingleDigitList::CoveredByText(const XYWHRect& box) const
{
    constexpr int LeastCoverPerMille = 750;
    for (const LineResult& line : set.TextLines())
        for (const SymbolResult& word : line)
            if (!MayBeFingering(word.Recognized) && 2 * word.rect.Width() > 3 * box.width &&
                PerMille(RectIntersectionArea(RectToXYWH(word.rect), box), box.Area()) >= LeastCoverPerMille)
                return true;
    return false;
}

bool SingleDigitList::SharesColumnWithSignature(const XYWHRect& box, int staff) const
{
    for (const CLocMgr* kind :
         std::initializer_list<const CLocMgr*>{&set.clefs, &set.keySignatures, &set.timeSignatures})
        for (int i = 0; i < kind->GetCount(); ++i)
            if (const auto& sign = kind->GetAt(i);
                sign.staff == staff && 2 * HorizontalOverlap(box, RectToXYWH(sign.rect)) > box.width)
                return true;
    return false;
}

} // namespace vx
