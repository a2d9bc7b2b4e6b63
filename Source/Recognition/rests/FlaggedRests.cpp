// The shapes of eighth, sixteenth and thirty-second rests: a slanted stroke with flags, a space apart, at its left.

#include "Recognition/rests/ShapeAnalyzer.h"

#include <cmath>

namespace vx {

namespace {

// Each is compared with the mean of the scores in its test, so a poor measure can be made up for
// by good ones.
constexpr double LeastEighthScore = 0.87, LeastSixteenthScore = 0.85, LeastThirtySecondScore = 0.88;
constexpr double LineRowFill = 0.85; // of the width

// In spaces
constexpr double FirstFlagBand = 0.7, LowerFlagBand = 0.6, ThinFlag = 0.47, ThinBand = 0.3;
constexpr double ShortestStroke = 0.4, ThickestStroke = 0.5;
constexpr double LeastCurl = 0.6;

} // namespace

/// Its lower part, up to the lowest flag. Length and width are in spaces.
struct CShapeAnalyzer::Stroke
{
    CRect rect;
    // The width is the mean of the traced runs, while rect has that mean rounded up to whole
    // pixels.
    double length = 0, width = 0;
};

/// The knob of a flag. Height and width are in spaces.
struct CShapeAnalyzer::Flag
{
    CRect rect;
    // The density is the black share of rect, from 0 to 1. A refused flag keeps zeros throughout.
    double height = 0, width = 0, density = 0;
};

// Trims the box, measures knob and stroke, checks how they stand to each other and then scores
// them. The order matters: lowestFlag must be set before TraceStroke, which uses it to lengthen a
// stroke that broke off early. It stays set after the call, also on failure, and the other tests'
// strokes read it too. The result changes only on success.
bool CShapeAnalyzer::TestEighthRest(CRect& result)
{
    CRect box = WithoutLineAtBottom(result);
    const Profile rows = image.Rows(box);
    // Goes up from the bottom until four inked rows follow each other, and cuts at each empty row
    // on the way. Specks of up to three rows under the rest are dropped like this. Row i is at
    // result.top + i because only the bottom has been trimmed so far.
    for (int i = rows.Size() - 1, inked = 0; i >= 0 && inked <= 3; --i) {
        inked = rows[i] == 0 ? 0 : inked + 1;
        if (rows[i] == 0)
            box.bottom = result.top + i;
    }
    // Within the top fifth, the box starts at the last row with hardly any ink, which drops thin
    // remains above the knob.
    for (int i = 0; i < int((rows.Size() - 1) * 0.2); ++i)
        if (rows[i] < s * 0.2)
            box.top = result.top + i;

    // Looks a fifth of the width farther right, so that a stroke leaning out of the box doesn't
    // leave rows that seem empty. Of 45 rows, 3 may be empty but not 4; below 10 rows none may be.
    const Profile wider = image.Rows({box.left, box.top, box.right + result.Width() / 5, box.bottom});
    const int emptyRows = wider.Size() - wider.CountAtLeast(1);
    if (box.IsEmpty() || (emptyRows > 0 && emptyRows >= box.Height() / 10) || HasIrregularColumns(box))
        return false;

    const Flag flag = MeasureEighthFlag(box);
    lowestFlag = flag.rect;
    const Stroke stroke = TraceStroke(box);
    const int widestGap = std::max(s / 10, 2);
    const bool hangsOnLedgerLine = box.top >= lines.Bottom() && wider.Max({0, 2}) > 0.9 * result.Width();
    // The stroke must begin at most half a space below the knob, be narrower and taller than it,
    // and not start clearly to its right. A stroke that was not traced has height 0 and fails
    // here.
    if (stroke.rect.top - flag.rect.bottom > s * 0.5 || stroke.rect.Width() >= flag.rect.Width() ||
        flag.rect.Height() >= stroke.rect.Height() || hangsOnLedgerLine ||
        flag.rect.right + widestGap < stroke.rect.left)
        return false;

    const double sum = SumOf({
        {HeightRatio(box, 2), 0.84, 1.31, 1.034},
        {WidthRatio(box), 0.57, 1.01, 0.926},
        {ColumnFillFraction(box), 0.93, 1.01, 1},
        {LineFreeFraction(box), 0.86, 1.01, 1},
        {flag.height, 0.19, 1.83, 0.664},
        {flag.width, 0.29, 0.93, 0.586},
        {flag.density, 0.7, 1.01, 1},
        {stroke.length, 0.39, 1.51, 1},
        {stroke.width, -0.01, 0.456, 0.242},
    });
    // The divisor is the number of rows in the table above and must change with it. Nine scores
    // have to add up to at least 7.83.
    if (sum / 9 < LeastEighthScore)
        return false;
    result = box;
    return true;
}

// Counts rows of the candidate's lower half with much ink, leaving out those at staff lines, which
// would look wide in any shape. With s = 20, at least 4 rows must have more than 12 black pixels.
bool CShapeAnalyzer::CurlsAtBottom() const
{
    int wide = 0; // rows
    for (int y = candidate.Center().y; y < candidate.bottom; ++y)
        wide += !IsOnLine(y) && image.BlackCount(CRect(candidate.left, y, candidate.right, y + 1)) > LeastCurl * s;
    return wide > LeastCurl * s / 4;
}

// Compares the first inked row of the right quarter with that of the left half. A side without ink
// gives candidate.bottom, so an empty right quarter makes the result false.
bool CShapeAnalyzer::RisesAboveKnobs() const
{
    const auto firstRow = [&](int left, int right, int leastInk) {
        int y = candidate.top;
        while (y < candidate.bottom && (IsOnLine(y) || image.BlackCount(CRect(left, y, right, y + 1)) < leastInk))
            ++y;
        return y;
    };
    const int middle = candidate.Center().x, endOfStroke = candidate.right - candidate.Width() / 4;
    return firstRow(endOfStroke, candidate.right, 2) < firstRow(candidate.left, middle, std::max(2, s / 6));
}

/// Of the staff, with its thickness.
bool CShapeAnalyzer::IsOnLine(int y) const
{
    // Takes in a full thickness on both sides: a line at 100 with thickness 3 covers rows 97 to
    // 103.
    return std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                       [&](int line) { return std::abs(y - line) <= lineThickness; });
}

// Measures the knobs from the top down, because the second needs the first to tell whether it has
// found the same knob again.
bool CShapeAnalyzer::TestSixteenthRest(CRect& result) const
{
    const CRect box = WithoutLineAtBottom(result);
    const Stroke stroke = TraceStroke(box);
    const Flag first = MeasureFirstFlag(box, RestKind::Sixteenth);
    const Flag second = MeasureLowerFlag(box, 1, first, RestKind::Sixteenth);
    const auto [narrower, wider] = std::minmax(first.width, second.width);
    // A missing knob has width 0 and fails the first condition. The others hold the shape to its
    // slant, with the upper knob no farther left than the lower one, and ask for a thin stroke
    // that starts near the lower knob.
    if (2 * narrower <= wider || first.rect.left < second.rect.left ||
        std::abs(stroke.rect.top - second.rect.bottom) >= s * 0.5 || stroke.rect.Width() >= second.rect.Width() ||
        stroke.rect.Height() < second.rect.Height())
        return false;

    const double sum = SumOf({
        {HeightRatio(box, 3), 0.83, 1.245, 1.098},
        {WidthRatio(box), 0.64, 1.01, 0.882},
        {ColumnFillFraction(box), 0.99, 1.01, 1},
        {LineFreeFraction(box), 0.79, 1.01, 1},
        {first.height, 0.46, 0.851, 0.625},
        {first.width, 0.39, 0.81, 0.567},
        {first.density, 0.732, 1.01, 0.865},
        {second.height, 0.39, 0.82, 0.631},
        {second.width, 0.39, 0.973, 0.599},
        {second.density, 0.69, 1.01, 0.836},
        {stroke.length, 0.89, 1.91, 1.611},
        {stroke.width, 0.08, 0.41, 0.21},
    });
    // The mean of twelve scores, so they must add up to at least 10.2.
    if (sum / 12 < LeastSixteenthScore)
        return false;
    result = box;
    return true;
}

bool CShapeAnalyzer::TestThirtySecondRest(CRect& result) const
{
    const CRect box = WithoutLineAtBottom(result);
    const Stroke stroke = TraceStroke(box);
    const Flag first = MeasureFirstFlag(box, RestKind::ThirtySecond);
    const Flag second = MeasureLowerFlag(box, 1, first, RestKind::ThirtySecond);
    const Flag third = MeasureLowerFlag(box, 2, second, RestKind::ThirtySecond);
    // The lowest knob must meet the stroke within 0.3 of a space, closer than the half space
    // allowed for a sixteenth rest.
    if (std::abs(stroke.rect.top - third.rect.bottom) > s * 0.3)
        return false;

    double sum = SumOf({
        {HeightRatio(box, 4), 0.99, 1.31, 1.15},
        {WidthRatio(box), 0.49, 0.91, 0.882},
        {ColumnFillFraction(box), 0.99, 1.01, 1},
        {LineFreeFraction(box), 0.99, 1.01, 1},
        {first.height, 0.34, 0.76, 0.625},
        {second.height, 0.34, 0.81, 0.625},
        {third.height, 0.34, 0.76, 0.625},
        {stroke.length, 0.79, 1.31, 0.9},
        {stroke.width, 0.09, 0.41, 0.21},
    });
    // The three knobs share one range for width and density. These six scores and the nine above
    // make up the divisor 15.
    for (const Flag& flag : {first, second, third})
        sum += SumOf({{flag.width, 0.434, 0.81, 0.567}, {flag.density, 0.732, 1.01, 0.865}});
    if (sum / 15 < LeastThirtySecondScore)
        return false;
    result = box;
    return true;
}

CRect CShapeAnalyzer::WithoutLineAtBottom(CRect box) const
{
    const Profile rows = image.Rows(box);
    // Drops rows while one of the lowest three is nearly full, so that the box ends just above the
    // line and loses the rows below it too. With 40 rows and row 37 full, the height becomes 37.
    // The profile stays valid because the top doesn't move.
    while (box.Height() > 1 && rows.Max({box.Height() - 3, box.Height()}) > LineRowFill * box.Width())
        --box.bottom;
    return box;
}

// The stroke

CShapeAnalyzer::Stroke CShapeAnalyzer::TraceStroke(const CRect& box) const
{
    Stroke stroke;
    // Runs in the lowest rows are tried from the bottom up until one gives a long and thin enough
    // stroke. If none does, the last attempt is returned, and the callers have to judge its
    // measures.
    const auto isFound = [&] { return stroke.length > ShortestStroke && stroke.width < ThickestStroke; };
    for (int up = 1; up <= std::max(5, lineThickness + 2); ++up)
        image.ForEachBlackRunOfRow(box.bottom - up, box.left, box.right, [&](const Run& run) {
            if (!isFound() && run.start >= box.left - 0.3 * s)
                stroke = StrokeFrom(box, run);
        });
    return stroke;
}

CShapeAnalyzer::Stroke CShapeAnalyzer::StrokeFrom(const CRect& box, Run before) const
{
    // Follows the stroke upwards from run to run, looking above the middle of the last accepted
    // one. It ends where the ink widens into a flag or breaks off.
    const int start = before.start, leap = std::max(5, lineThickness + 2);
    int y = box.bottom - 3, sum = 0, rows = 0;
    for (; y > box.top; --y) {
        Run run = image.BlackRunFrom(before.Middle(), y);
        // A single row without ink at this place is bridged by looking at the one above it.
        if (!run.black || run.start >= box.right)
            run = image.RowRunAt(before.Middle(), y - 1);
        if (!run.black)
            break;
        const int width = run.Length(), last = before.Length();
        // A sudden widening marks the flag. With lineThickness = 3, leap is 5: a run of 8 after
        // one of 4 counts because it is doubled, and 11 after 5 because it is more than 5 longer.
        // After a single pixel only the leap counts, since doubling means little there.
        const bool isHook = width > last + leap || (last > 1 && width >= 2 * last) ||
                            (last > 4 && width >= 1.6 * last) || (rows > 5 && last >= 2 * sum / rows);
        // A hook isn't added to the sum, so it can't distort the mean. If it is a staff line,
        // before stays as it was and the search goes on above the line.
        if (!isHook)
            sum += width, ++rows, before = run;
        else if (run.end - box.right < leap) // one that goes on is a staff line
            break;
    }
    // The box stands upright at the start of the lowest run even when the stroke slants. Its width
    // is the mean rounded up: 50 pixels in 12 rows give 61 / 12 = 5.
    Stroke stroke{{start, y, start + (sum + rows - 1) / std::max(rows, 1), box.bottom}};
    if (stroke.rect.Height() < s * 0.8 && !lowestFlag.IsEmpty())
        stroke.rect.top = ExtendStrokeToFlag(box, stroke.rect);

    const auto isLine = [&](int row) {
        const Run run = image.RowRunAt(box.Center().x, row);
        return run.black && run.start < start && run.end > box.right && run.Length() > 2 * box.Width();
    };
    // Moves the top of a long stroke below a staff line. Looking at two rows also removes a stray
    // row just above the line.
    if (Spaces(stroke.rect.Height() - 1) >= 1.5)
        while (stroke.rect.top < box.bottom && (isLine(stroke.rect.top) || isLine(stroke.rect.top + 1)))
            ++stroke.rect.top;
    stroke.length = Spaces(stroke.rect.Height() - 1);
    stroke.width = rows > 0 ? Spaces(sum) / rows : 0;
    return stroke;
}

/// The top of a stroke whose trace has ended early, when the rows above it are as thin as it is.
int CShapeAnalyzer::ExtendStrokeToFlag(const CRect& box, const CRect& stroke) const
{
    // Every thin row or staff line row lifts the top by one; broader rows are passed without being
    // counted. Ink is counted as far as box.right because the stroke may lean that way.
    int top = stroke.top, faintRows = 0;
    for (int y = stroke.top; y > lowestFlag.Center().y; --y) {
        const int ink = image.BlackCount(CRect(stroke.left, y, box.right, y + 1));
        const Run run = image.RowRunAt(stroke.left, y);
        const bool isLine = run.black && run.start < box.left && run.end > box.right && run.Length() > 2 * box.Width();
        top -= (ink > 0 && ink <= stroke.Width()) || isLine;
        faintRows += ink == 0 || (stroke.Width() > 5 && ink <= stroke.Width() / 2);
        // Too many faint rows mean the stroke has ended, so their number is added back. With s =
        // 20 the fifth one decides: if rows 90 to 86 are empty, the top becomes 86 + 5 = 91.
        if (faintRows > s * 0.2)
            return y + faintRows;
    }
    return top;
}

// The flags

CShapeAnalyzer::Flag CShapeAnalyzer::FlagIn(const CRect& rect) const
{
    // Refusing an empty box also keeps the density below from dividing by zero.
    if (rect.IsEmpty() || std::max(rect.Width(), rect.Height()) > staffHeight)
        return {};
    return {rect, Spaces(rect.Height()), Spaces(rect.Width()),
            double(image.BlackCount(rect)) / (rect.Width() * rect.Height())};
}

void CShapeAnalyzer::SkipLightColumns(CRect& band) const
{
    // Moves the left side to the first column that is at least half black, 4 of 7 rows for
    // instance. Without such a column the band stays as it is.
    if (const std::vector<Span> dark = image.Columns(band).StretchesAtLeast((band.Height() + 1) / 2); !dark.empty())
        band.left += dark.front().first;
}

/// Follows the right side of the knob down to where the tail leaves it.
void CShapeAnalyzer::FindRightEdgeOfFlag(CRect& flag) const
{
    // Stops before a row that reaches more than two pixels farther. Ends at 31, 33 and 36 give a
    // right side of 33.
    for (int y = flag.top + 1; y < flag.bottom; ++y)
        if (const Run run = image.RowRunAt(flag.left, y); run.black) {
            flag.right = run.end;
            if (const Run next = image.RowRunAt(flag.left, y + 1); !next.black || next.end > run.end + 2)
                break;
        }
    // A knob still a space wide or more has probably been measured along a line or the tail, so
    // the first black run one and then two pixels farther in is tried.
    for (int inside = 1; inside <= 2 && flag.Width() >= s; ++inside)
        for (int y = flag.top; y < flag.bottom; ++y)
            if (const Run run = image.RowRunAt(flag.left + inside, y); run.black) {
                flag.right = run.end;
                break;
            }
}

/// A band that a staff line has cut short gets the mean depth of the ink at its bottom.
void CShapeAnalyzer::DeepenThinBand(CRect& band) const
{
    if (band.Height() >= s * ThinBand)
        return;
    // Only columns with ink just below the band count, and runs of a space or more are left out as
    // strokes. With the top at 50 and runs ending at 58 and 60, the mean depth is 9 and the bottom
    // becomes 59.
    int sum = 0, count = 0;
    for (int x = band.left; x < band.right; ++x)
        if (const Run run = image.ColumnRunAt(x, band.bottom); run.black && run.Length() < s)
            sum += run.end - std::max(run.start, band.top), ++count;
    if (count > 0)
        band.bottom = band.top + sum / count;
}

CShapeAnalyzer::Flag CShapeAnalyzer::MeasureFirstFlag(const CRect& box, int restKind) const
{
    CRect band(box.left, box.top, box.right, box.top + Pixels(FirstFlagBand));
    FitVertical(band, {box.left, box.Center().x});
    band.top += image.BlackCount(CRect(box.left, band.top, box.Center().x, band.top + 1)) == 0;
    SkipLightColumns(band);
    FindRightEdgeOfFlag(band);
    // A flat band may have lost its upper rows to a staff line, so these are taken back. Then
    // everything down to the last empty row is cut off, leaving one connected piece.
    if (restKind == RestKind::Sixteenth && !band.IsEmpty()) {
        const auto isLine = [&](int y) {
            const Run run = image.RowRunAt(band.Center().x, y);
            return run.black && run.Length() > s;
        };
        if (Spaces(band.Height()) < ThinFlag)
            while (isLine(band.top - 1))
                --band.top;
        band.top += image.Rows(band).LastBelow(1) + 1;
    }
    return FlagIn(band);
}

CShapeAnalyzer::Flag CShapeAnalyzer::MeasureLowerFlag(const CRect& box, int spacesDown, const Flag& above,
                                                      int restKind) const
{
    const auto fitted = [&](int spaces) {
        CRect band(box.left, box.top + spaces * s, box.right, box.top + spaces * s + Pixels(LowerFlagBand));
        FitVertical(band, {box.left, box.Center().x});
        return band;
    };
    CRect band = fitted(spacesDown);
    // Fitting can pull the band up to the knob already measured. An equal top shows this, and the
    // search moves one space down.
    if (band.top == above.rect.top)
        band = fitted(spacesDown + 1);
    if (restKind == RestKind::ThirtySecond && spacesDown == 1)
        SkipLightColumns(band);
    // For the third knob, bottom rows with no ink in the leftmost 15% of the width belong to the
    // stroke or tail rather than the knob.
    if (spacesDown == 2)
        while (band.Height() > 1 && image.BlackCount(CRect(band.left, band.bottom - 1,
                                                           band.left + int(box.Width() * 0.15), band.bottom)) == 0)
            --band.bottom;
    FindRightEdgeOfFlag(band);
    DeepenThinBand(band);

    const Profile rows = image.Rows(band);
    // The profile and top are kept from here on, so row i is still top + i after the bottom has
    // moved. For a thirty-second rest, gaps in the first ten rows are ignored.
    const int top = band.top, firstRow = restKind == RestKind::Sixteenth ? 0 : 10;
    // In the lower half, a row with more than 1.5 times the ink of the one above is where the tail
    // or a line begins. The loop goes upwards, so the highest such row sets the bottom: 14 after 8
    // cuts, 12 after 8 does not.
    if (restKind == RestKind::Sixteenth)
        for (int i = rows.Size() - 1; i > rows.Size() / 2; --i)
            if (rows[i] > 1.5 * rows[i - 1])
                band.bottom = top + i;
    for (int i = firstRow; i < band.Height(); ++i)
        if (rows[i] == 0)
            band.bottom = top + i;
    // A band still too flat is lengthened first through the rows of a staff line, then through the
    // short runs of the knob below it. The second pass is skipped if the first was enough.
    if (restKind == RestKind::Sixteenth)
        for (const bool overLine : {true, false}) {
            if (Spaces(band.Height()) >= ThinFlag)
                break;
            for (Run run; (run = image.RowRunAt(band.Center().x, band.bottom)).black && (run.Length() > s) == overLine;)
                ++band.bottom;
        }
    return FlagIn(band);
}

/// Grows a box from inside the knob until the ink gets longer again, which is where a staff line or the tail begins.
CShapeAnalyzer::Flag CShapeAnalyzer::MeasureEighthFlag(const CRect& box) const
{
    // The knob is looked for in the left 55% of the box. With a width of 20 and left at 0, knobEnd
    // is 11 and x is 5.
    const int knobEnd = box.right - int(box.Width() * 0.45), x = (box.left + knobEnd) / 2;
    const int bandBottom = box.top + Pixels(FirstFlagBand), inside = box.top + int((bandBottom - box.top) * 0.35);
    CRect flag(box.left, inside, knobEnd, bandBottom - int((bandBottom - inside) * 0.45));

    const auto reachOfRow = [&](int y) {
        const Run run = image.RowRunAt(x, y);
        return std::min(run.Length(), knobEnd - run.start);
    };
    // Two longer rows in succession are needed to stop, so a single ragged row doesn't end the
    // knob. The comparison is with the shortest reach so far.
    for (int reach = knobEnd - box.left; flag.bottom < box.bottom; ++flag.bottom) {
        if (reachOfRow(flag.bottom) > reach && reachOfRow(flag.bottom + 1) > reach)
            break;
        reach = std::min(reach, reachOfRow(flag.bottom));
    }
    // Going up, each row is compared with the one just below it, and white at x ends the search.
    // The loop stops on a row that doesn't belong, so the top is moved back by one.
    for (int reach = knobEnd - box.left; image.IsBlack(x, flag.top); --flag.top) {
        const Run run = image.RowRunAt(x, flag.top);
        const int here = std::min(run.end, knobEnd) - run.start;
        if (std::min(run.end - box.left, here) > reach)
            break;
        reach = here;
    }
    ++flag.top;

    const Profile rows = image.Rows(flag);
    // An empty row splits the knob, and the larger part is kept: of 12 rows, a gap at row 3 moves
    // the top and one at row 8 the bottom.
    if (const int empty = int(std::find(rows.counts.begin(), rows.counts.end(), 0) - rows.counts.begin());
        empty < rows.Size())
        (empty < rows.Size() / 2 ? flag.top : flag.bottom) = flag.top + empty;

    const int core = knobEnd - (knobEnd - box.left) / 5;
    int left = box.left + (core - box.left) / 5;
    // Goes left from inside the knob until the column is white at mid-height or its ink gets
    // longer. Past box.left the loop ends by itself, and left + 1 is then box.left.
    for (int reach = flag.bottom - box.top; left >= box.left; --left) {
        const Run run = image.ColumnRunAt(left, flag.Center().y);
        if (!run.black || std::min({run.end - flag.top, run.Length(), flag.bottom - run.start}) > reach)
            break;
        reach = std::min(run.end, flag.bottom) - run.start;
    }
    flag.left = left + 1;
    FindRightEdgeOfFlag(flag);
    if (std::max(flag.Width(), flag.Height()) > staffHeight / 2)
        return {};

    if (flag.Width() >= box.Width()) { // it has run into the stroke: it ends at the lightest column between them
        const Profile columns = image.Columns(flag);
        int end = box.Width() / 2;
        // The lightest column lies in the searched range, so the loop finds it before the profile
        // ends. Of equal columns the leftmost is taken.
        while (columns[end] > columns.Min({box.Width() / 2, columns.Size()}))
            ++end;
        flag.right = flag.left + end;
    }
    return FlagIn(flag);
}

} // namespace vx
