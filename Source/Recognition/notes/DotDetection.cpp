/*
 * Finds dots in the run-length image of a page by their shape, and leaves doubtful ones to the
 * network. There are two ways in. The search of a window grows a blob from a black run, row by
 * row, and accepts it at once if it is solid and ends in white; the scan behind a head walks from
 * column to column, drops ties and slurs by their proportions, and then asks the network. The
 * tests for white around a dot share one notion of ink that leaves out staff lines, their edges
 * and specks. Nearly all limits are fractions of a staff space, and an empty rectangle means that
 * there is no dot.
 */
#include "Recognition/notes/DotDetection.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <cmath>

namespace vx {

namespace {

constexpr int LeastAspectPerMille = 600; // of the shorter side to the longer one
constexpr int SolidPerMille = 700;       // of its box; a free blob that is so black needs no network
constexpr int MostRunsInRow = 50;

class DotSearch
{
public:
    // The staff must have lines, since their number is a divisor here. With a space of 20 a dot
    // may measure up to 16 pixels behind a head, but 13 elsewhere; with a line sum of 15 for 5
    // lines it needs at least (3 * 3 + 1) / 2 = 5.
    DotSearch(const CLocMgrSet& set, const StaveParams& staff, const XYWHRect& window, bool isBehindHead)
        : set(set), image(set.Image()), staff(staff), window(window),
          least(std::max(4, (3 * (staff.LineSum() / staff.LineCount()) + 1) / 2)),
          most(isBehindHead ? (4 * staff.Space() + 2) / 5 : (4 * staff.Space() + 3) / 6),
          isBehindHead(isBehindHead), room{window.x, window.y, window.width + (isBehindHead ? most : 0), window.height}
    {}

    XYWHRect Find(const XYWHRect* avoid, int avoidCount) const
    {
        // Rows are tried at 0, +least, -least, +2 * least and so on, so the dot nearest to the
        // middle wins. No accepted blob is lower than least, which is why the rows between can be
        // skipped. The first row outside the window ends the search.
        for (int offset = 0;; offset = offset > 0 ? -offset : least - offset) {
            const int y = window.CentreY() + offset;
            if (y < window.y || y >= window.Bottom())
                return {};
            XYWHRect dot;
            image.ForEachBlackRunOfRow(y, window.x, window.Right(), [&](const Run& seed) {
                // Once the leftmost suitable run of the row has given a dot, the others are passed
                // over.
                if (dot.IsEmpty())
                    dot = DotFromRun(seed, y, avoid, avoidCount);
            });
            if (!dot.IsEmpty())
                return dot;
        }
    }

private:
    struct Blob
    {
        CRect rect;
        // The order counts: DotFromRun compares ends with min and max, from the worst to the best.
        enum End
        {
            // Too large, out of the room, or the list of runs could not be had.
            AtLimit,
            AtLine, ///< of the staff
            ByItself
        } end = AtLimit;
    };

    XYWHRect DotFromRun(const Run& seed, int y, const XYWHRect* avoid, int avoidCount) const
    {
        // Both traces begin with the seed's row, so their union has no gap. A seed that is too
        // wide leaves both rectangles empty, which the test for the least size rejects.
        const Blob above = TraceBlobRows(seed, y, -1), below = TraceBlobRows(seed, y, +1);
        CRect both;
        both.Union(above.rect, below.rect);
        const XYWHRect dot = RectToXYWH(both);
        const auto [shorter, longer] = std::minmax(dot.width, dot.height);
        const auto overlaps = [&](const XYWHRect& other) { return RectIntersectionArea(dot, other) > 0; };
        // At least one end must be in white. The cheap measurements come first, and the size test
        // also guarantees IsArch a width of 5 or more, so that its thirds are not empty.
        if (shorter < least || longer > most || PerMille(shorter, longer) < LeastAspectPerMille ||
            std::max(above.end, below.end) < Blob::ByItself || std::any_of(avoid, avoid + avoidCount, overlaps) ||
            IsArch(dot) || (dot.Right() > window.Right() && IsBehindStroke(dot)))
            return {};
        // The worse of the two ends decides whether the blob can do without the network.
        const int ends = std::min(above.end, below.end);
        const bool isPlain =
            (ends == Blob::ByItself || (isBehindHead && ends == Blob::AtLine && StandsFree(dot, staff))) &&
            image.BlackPerMille(dot) >= SolidPerMille;
        return isPlain || IsDotAt(set, dot, staff.height) ? dot : XYWHRect();
    }

    /// A short tie between two heads is as black, but stands on two feet, or hangs from them.
    bool IsArch(const XYWHRect& dot) const
    {
        const int third = dot.width / 3;
        const auto hasFeet = [&](int y) {
            return image.BlackCount(CRect(dot.x, y, dot.x + third, y + 1)) > 0 && !image.IsBlack(dot.CentreX(), y) &&
                   image.BlackCount(CRect(dot.Right() - third, y, dot.Right(), y + 1)) > 0;
        };
        return dot.width > dot.height && (hasFeet(dot.y) || hasFeet(dot.Bottom() - 1));
    }

    /// Far from a head there may be the dots of a repeat, behind its barline.
    bool IsBehindStroke(const XYWHRect& dot) const
    {
        const int s = staff.Space();
        // With a space of 20, a column with more than 25 black pixels in the 40 rows around the
        // dot is a stroke.
        for (int x = window.x + s / 3; x < dot.x; ++x)
            if (image.ColumnBlackCount(x, dot.CentreY() - s, dot.CentreY() + s) > 5 * s / 4)
                return true;
        return false;
    }

    Blob TraceBlobRows(const Run& seed, int y, int direction) const
    {
        // Both directions use the same buffers, so nothing in them may be relied on after a call;
        // each trace starts by overwriting the runs.
        thread_local std::vector<Interval> runs, next; // kept, so that no search allocates
        runs.assign(1, {seed.start, seed.end - 1});
        Blob blob;
        for (CRect grown(seed.start, y, seed.end, y + 1); grown.Width() <= most && grown.Height() <= most;) {
            // A blob that is only partly in the room is given up here, before the row that left it
            // is added.
            if (RectIntersectionArea(RectToXYWH(grown), room) < grown.Width() * grown.Height())
                break;
            blob.rect = grown;
            y += direction;
            next.clear();
            if (!image.RowRunList(runs, y, RunKind::Black, next, MostRunsInRow))
                break;
            if (next.empty())
                return {blob.rect, Blob::ByItself};
            // So wide a row belongs to a staff line. It is left out of the rectangle, which ends
            // at the row before.
            if (next.back().last - next.front().first > 2 * staff.Space())
                return {blob.rect, Blob::AtLine};
            runs.swap(next);
            // Intervals include their last pixel, whereas rectangles end one behind it.
            grown.UnionWith({runs.front().first, y, runs.back().last + 1, y + 1});
        }
        return blob;
    }

    const CLocMgrSet& set;
    const CRunLengthImage& image;
    const StaveParams& staff;
    const XYWHRect window;
    const int least, most; // pixels, in width and in height
    const bool isBehindHead;
    // Must stay declared after most, from which it is initialised. Only the blob may reach into
    // the extra width; seeds are still sought in the window alone.
    const XYWHRect room; // in which the whole dot must lie
};

/// The edges of a line are ragged, and specks are smaller than anything that is drawn.
bool IsInkBesideLines(int x, int y, const StaveParams& staff)
{
    const Run row = staff.image->RowRunAt(x, y);
    if (!row.black || row.Length() >= 2 * staff.Space())
        return false;
    const Run column = staff.image->ColumnRunAt(x, y);
    if (std::max(row.Length(), column.Length()) <= staff.Space() / 6)
        return false;
    // Ink that is joined to a line no more than two rows away counts as the ragged edge of that
    // line.
    for (int line = column.start; line < column.end; ++line)
        if (std::abs(line - y) <= 2 && staff.image->RowRunAt(x, line).Length() >= 2 * staff.Space())
            return false;
    return true;
}

/// A slur is as thick as a dot, but goes on towards both sides.
bool IsWithinStroke(CPoint middle, const StaveParams& staff)
{
    constexpr int Directions = 8;
    const double reach = 0.45 * staff.Space();
    const auto isInk = [&](int x, int y) { // the middle is not quite that of the stroke
        for (int i = 0; i < 9; ++i)
            if (IsInkBesideLines(x + i % 3 - 1, y + i / 3 - 1, staff))
                return true;
        return false;
    };
    // Half a turn is enough, because each step probes two opposite points. With a space of 20 they
    // lie 9 pixels from the middle, and one direction with ink at both ends makes it a stroke.
    for (int i = 0; i < Directions; ++i) {
        const double angle = i * M_PI / Directions;
        const int dx = int(std::lround(reach * std::cos(angle))), dy = int(std::lround(reach * std::sin(angle)));
        if (isInk(middle.x + dx, middle.y + dy) && isInk(middle.x - dx, middle.y - dy))
            return true;
    }
    return false;
}

/// A tie that leads through a dot confuses the network. But it is thinner than the dot, around which there is paper
/// otherwise.
bool IsKnobOnTie(CPoint within, const StaveParams& staff)
{
    constexpr int Directions = 32, MostInked = 3;
    const CRunLengthImage& image = *staff.image;
    const int s = staff.Space();
    const auto isThick = [&](int x) {
        const Run column = image.ColumnRunAt(x, within.y);
        return column.black && 10 * column.Length() > 3 * s;
    };
    // Widens over the columns that are thicker than 0.3 spaces. The tie itself is thinner and
    // stops it; a long thick stroke stops it only when wider than a space, and then fails the
    // limit of 0.7 below.
    int first = within.x, end = within.x + 1;
    while (end - first <= s && isThick(first - 1))
        --first;
    while (end - first <= s && isThick(end))
        ++end;
    const Run column = image.ColumnRunAt((first + end) / 2, within.y);
    const int width = end - first, height = column.Length();
    if (10 * std::max(width, height) > 7 * s || 5 * std::min(width, height) < 3 * std::max(width, height))
        return false;
    // The circle runs an eighth of a space outside the knob: for a height of 12 and a space of 20
    // its radius is 8.5. A thin tie crosses it in few of the 32 points, other ink nearby in more.
    const double x = (first + end - 1) / 2., y = (column.start + column.end - 1) / 2., radius = height / 2. + s / 8.;
    int inked = 0;
    for (int i = 0; i < Directions; ++i) {
        const double angle = 2 * M_PI * i / Directions;
        inked += IsInkBesideLines(int(std::lround(x + radius * std::cos(angle))),
                                  int(std::lround(y + radius * std::sin(angle))), staff);
    }
    return inked <= MostInked;
}

} // namespace

bool StandsFree(const XYWHRect& dot, const StaveParams& staff)
{
    // The reach is at least 2, so the step of 2 * reach below cannot be 0. A dot of 8 by 8 is
    // tested along a square 6 pixels from its centre.
    const int size = std::max({dot.width, dot.height, staff.Space() / 3}), reach = size / 2 + 2;
    const auto isInk = [&](int x, int y) { return IsInkBesideLines(x, y, staff); };
    for (int y = dot.CentreY() - reach; y <= dot.CentreY() + reach; ++y) {
        const bool isRim = std::abs(y - dot.CentreY()) == reach;
        // The top and bottom rows are read in full, those between only at their two outer columns.
        for (int x = dot.CentreX() - reach; x <= dot.CentreX() + reach; x += isRim ? 1 : 2 * reach)
            if (isInk(x, y))
                return false;
    }
    return true;
}

bool IsDotAt(const CLocMgrSet& set, const XYWHRect& rect, int side)
{
    const XYWHRect square{rect.CentreX() - side / 2, rect.CentreY() - side / 2, side, side};
    // Without an engine the answer is no, so the search of a window then finds only plainly solid
    // dots.
    return set.engine && set.IsInsidePage(square) && set.engine->RecognizeDot(square).code == trevakin::SymbolCode::Dot;
}

CRect FindDotByNetwork(const CLocMgrSet& set, const StaveParams& staff, CPoint behindHead)
{
    constexpr float SureMargin = 0.9F;
    const CRunLengthImage& image = set.Image();
    const int s = staff.Space(), core = std::max(s / 4, 2), side = staff.height;
    for (int x = behindHead.x + s / 3; x < behindHead.x + 5 * s / 2; ++x) {
        if (image.ColumnBlackCount(x, behindHead.y - s, behindHead.y + s) > 5 * s / 4)
            break;
        for (int y = behindHead.y - s / 5; y <= behindHead.y + s / 5; ++y) {
            const Run column = image.ColumnRunAt(x, y);
            // The column must be as high as a dot, and a small square around the point wholly
            // black, which thin strokes and edges fail. A failure moves on to the next row of the
            // same column.
            if (!column.black || column.Length() <= s * 3 / 10 || column.Length() > s * 4 / 5 ||
                image.BlackPerMille({x - core / 2, y - core / 2, core, core}) < 1000)
                continue;
            // A short tie between two heads is as thick as a dot, but wider.
            const int width = image.RowRunAt(x, column.Middle()).Length();
            // Runs of two spaces or more are let through, as a staff line through a dot lengthens
            // its row. For a height of 10 and a space of 20, widths from 18 to 39 are refused.
            if (4 * width >= 7 * column.Length() && width < 2 * s)
                continue;
            // The scan comes from the left and meets a dot before its middle, hence the shift to
            // the right.
            const CPoint middle(x + s / 10, (column.Middle() + y) / 2);
            if (IsWithinStroke(middle, staff))
                continue;
            const trevakin::SymbolData answer =
                set.engine->RecognizeDot({middle.x - side / 2, middle.y - side / 2, side, side});
            // The shape may overrule the network only within a space of the head.
            if ((answer.code == trevakin::SymbolCode::Dot && answer.margin >= SureMargin) ||
                (middle.x < behindHead.x + s && IsKnobOnTie({x, column.Middle()}, staff)))
                return {middle.x - s / 4, middle.y - s / 4, middle.x + s / 4 + 1, middle.y + s / 4 + 1};
            // After a refusal the scan jumps ahead, so that the network isn't asked again about
            // nearly the same square.
            x += s / 6;
            break;
        }
    }
    return {};
}

XYWHRect FindDotInWindow(const CLocMgrSet& set, const StaveParams& staff, XYWHRect window, const XYWHRect* avoid,
                         int avoidCount, bool isBehindHead)
{
    set.ClipToPage(window);
    return staff.LineCount() > 0 ? DotSearch(set, staff, window, isBehindHead).Find(avoid, avoidCount) : XYWHRect();
}

} // namespace vx
