// Cuts the columns of a staff into glyphs, in a way of its own for each kind of clef, and lets the scorers judge them.

#include "Recognition/signatures/ClefDetection.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <array>
#include <cstdlib>
#include <map>

namespace vx {

namespace {

// The scores that a clef must exceed
constexpr double GAtStart = 0.64, FAtStart = 0.66, CAtStart = 0.55;
constexpr double InsideStaff = 0.86;   // among notes there is much that looks a little like one
constexpr double BeforeBarline = 0.7;  // where most clefs change, and no notes stand so close
constexpr double FBeforeBarline = 0.8; // The end of a slur at the last note looks a little like a bass clef.
// Where the network sees the same clef. Two naturals of a key look much like a treble clef, and two numbers like a C
// clef.
constexpr double Confirmed = 0.83, WithoutNetwork = 0.95;
constexpr double LikeClef = 0.65;   // one cut of it, where another is better
constexpr double WornAtStart = 0.5; // where other systems show the same clef
constexpr int LeastWitnesses = 2;   // such systems; where only the first one has a clef, the others begin with notes

constexpr int WidestGapBeforeClef = 2; // spaces from the start of the staff

/// The stretches above a level. They go on through a few columns that are slightly lighter.
std::vector<Span> SpansAbove(const Profile& columns, int level)
{
    std::vector<Span> spans;
    for (int x = 0; x < columns.Size(); ++x) {
        if (columns[x] <= level)
            continue;
        const int first = x;
        for (int light = 0; columns[x] > 5 * level / 6 && light <= level / 4; ++x)
            light = columns[x] > level ? light / 4 : light + 1;
        spans.push_back({first, x});
    }
    return spans;
}

/// The humps of a profile: each rises out of a flat stretch or a valley, and ends in the next.
std::vector<Span> Humps(Profile columns, int leastWidth)
{
    for (int pass = 0; pass < 2; ++pass)
        for (int x = 1; x + 1 < columns.Size(); ++x)
            columns.counts[x] = (columns[x - 1] + 2 * columns[x] + columns[x + 1] + 2) / 4;

    std::vector<Span> humps;
    int start = 0, direction = 0, flatSince = 0;
    const auto endAt = [&](int x) {
        if (x - start >= leastWidth)
            humps.push_back({start, x + 1}), start = x;
        direction = 0;
    };
    for (int x = 2; x < columns.Size(); ++x) {
        const auto [low, high] = std::minmax({columns[x - 2], columns[std::max(0, x - 3)]});
        const bool rises = columns[x] >= low + 3, falls = columns[x] <= high - 3;
        if (rises && direction < 0)
            endAt(x - 1);
        if (rises || falls)
            direction = rises ? 1 : -1, flatSince = x + 1;
        else if (direction < 0 && x - flatSince > 2)
            endAt(x - 3);
        else if (direction == 0 || (x - flatSince >= 3 && x - flatSince > 3 * std::abs(columns[x] - columns[start])))
            direction = 0, start = x;
    }
    endAt(columns.Size() - 1);
    return humps;
}

std::vector<Span> Joined(const std::vector<Span>& spans, int widestGap)
{
    std::vector<Span> joined;
    for (const Span span : spans)
        if (!joined.empty() && span.first - joined.back().end <= widestGap)
            joined.back().end = span.end;
        else
            joined.push_back(span);
    return joined;
}

class ClefScanner
{
public:
    ClefScanner(const CRunLengthImage& image, const StaffRecord& staff, int left, int right, ClefPlace place)
        : image(image), staff(staff), place(place), scan(OnStaff(left, right)), h(scan.Height()),
          columns(image.Columns(scan))
    {}

    std::vector<FoundClef> ScanFClefCandidates() const
    {
        std::vector<FoundClef> found;
        for (const std::vector<Span>& spans : {Humps(columns, h / 8 - 1), InkedSpans()})
            for (const Rect16& candidate : Candidates(spans, h / 8, h)) {
                const ClefScore clef = ScoreFClef(image, staff, candidate, place);
                found.push_back({clef, LeavesTopSpaceFree(clef.box) ? ClefCode::BaritoneF : ClefCode::Bass});
            }
        return found;
    }

    /// Its bowl may stand out better from its neighbours than the whole of it.
    std::vector<FoundClef> ScanGClefCandidates() const
    {
        int level = (5 * h + 8) / 16 + (h < 30);
        if (const int lines = columns.min; lines > 2)
            level = std::min(
                {std::max(level, lines + (h + 4) / 7), (5 * lines + 1) / 2 - 1, lines + (h - lines) / 6 * 3 / 2});
        const Profile lower = image.Columns({scan.left, scan.top + (5 * h + 4) / 8, scan.right, scan.bottom});
        const int lowerLevel = std::max({(level - 1) / 2 - 2, (h + 5) / 10 + 1, lower.min + 1});

        std::vector<FoundClef> found;
        for (const std::vector<Span>& spans : {SpansAbove(columns, level), SpansAbove(lower, lowerLevel)})
            for (const Rect16& candidate : Candidates(spans, h / 2, h))
                found.push_back({ScoreGClef(image, candidate, place), ClefCode::Treble});
        return found;
    }

    std::vector<FoundClef> ScanCClefCandidates() const
    {
        std::vector<FoundClef> found;
        std::vector<Rect16> candidates = Candidates(SpansAbove(MiddleBand(), (5 * h + 8) / 16), h / 2, h);
        // Where its middle lies on a staff line, its strokes and curves are all apart.
        for (const std::vector<Span>& spans : {InkedSpans(), Joined(InkedSpans(), h / 16)})
            for (const Rect16& whole : Candidates(spans, h / 8, h))
                candidates.push_back(whole);
        for (const Rect16& candidate : candidates) {
            const ClefScore clef = ScoreCClef(image, candidate);
            const int lowness = (clef.box.top - candidate.top) - (candidate.bottom - clef.box.bottom);
            const bool isFar = 3 * std::abs(lowness) >= 2 * h;
            found.push_back({clef, std::abs(lowness) < (h + 2) / 4 ? ClefCode::Alto
                                   : lowness < 0                   ? (isFar ? ClefCode::BaritoneC : ClefCode::Tenor)
                                                 : (isFar ? ClefCode::Soprano : ClefCode::MezzoSoprano)});
        }
        return found;
    }

    /// Two bars close together, a space above and below the middle of the staff.
    FoundClef TestPercussionClef() const
    {
        const int s = staff.space, middle = scan.Center().y;
        const auto isBar = [&](Span span) {
            const Run run = image.ColumnRunAt(scan.left + (span.first + span.end) / 2, middle);
            const auto endsWell = [&](int reach) { return reach > s * 4 / 5 && reach < s * 3 / 2; };
            return run.black && endsWell(middle - run.start) && endsWell(run.end - middle);
        };
        const std::vector<Span> bars =
            image.Columns({scan.left, middle - s, scan.right, middle + s}).StretchesAtLeast(s * 9 / 5);
        for (size_t i = 1; i < bars.size(); ++i)
            if (bars[i].first - bars[i - 1].end < s && isBar(bars[i - 1]) && isBar(bars[i]))
                return {{1, {scan.left + bars[i - 1].first, middle - s, scan.left + bars[i].end, middle + s}},
                        ClefCode::Percussion};
        return {};
    }

private:
    /// Where its tail has ink in the lowest one. A bass clef has its head there.
    bool LeavesTopSpaceFree(const Rect16& clef) const
    {
        const StaffSegment lines = StaffLinesAt(staff, clef.Center().x);
        const int margin = staff.space / 4;
        const auto inkBelow = [&](int line) {
            const int top = lines.lineY[line];
            return image.BlackCount(Rect16(clef.left, top + margin, clef.right, top + staff.space - margin));
        };
        return 4 * inkBelow(0) < inkBelow(3);
    }

    Rect16 OnStaff(int left, int right) const
    {
        const StaffSegment lines = StaffLinesAt(staff, (left + right) / 2);
        const int toFiveLines = std::max(0, 5 - lines.lineCount) * staff.space / 2;
        return {left, lines.Top() - toFiveLines, right, lines.Bottom() + toFiveLines};
    }

    /// A large clef has more humps than are ever joined; on a clean page it is simply what holds more than the lines.
    std::vector<Span> InkedSpans() const { return columns.StretchesAtLeast(staff.lineSum + std::max(2, h / 24)); }

    Profile MiddleBand() const
    {
        return image.Columns({scan.left, scan.top + (h + 2) / 4, scan.right, scan.bottom - (h + 2) / 4});
    }

    /// Each span, and each with the one or two before it.
    std::vector<Rect16> Candidates(const std::vector<Span>& spans, int widestGap, int widest) const
    {
        std::vector<Rect16> candidates;
        for (int last = 0; last < int(spans.size()); ++last)
            for (int first = last; first >= std::max(0, last - 2); --first) {
                const int width = spans[last].end - spans[first].first;
                if (width > widest || (first < last && spans[first + 1].first - spans[first].end > widestGap))
                    break;
                if (width >= h / 4)
                    candidates.push_back(OnStaff(scan.left + spans[first].first, scan.left + spans[last].end));
            }
        return candidates;
    }

    const CRunLengthImage& image;
    const StaffRecord& staff;
    const ClefPlace place;
    const Rect16 scan;
    const int h;
    const Profile columns;
};

bool HasLowerScore(const FoundClef& a, const FoundClef& b) { return a.score < b.score; }

FoundClef BestAbove(double least, const std::vector<FoundClef>& clefs)
{
    const auto best = std::max_element(clefs.begin(), clefs.end(), HasLowerScore);
    return best != clefs.end() && best->score > least ? *best : FoundClef();
}

/// The runs of ink in the rows of an area, but for specks.
std::vector<CRect> InkWithoutSpecks(const CRunLengthImage& image, const CRect& area, int largestSpeck)
{
    std::vector<CRect> ink;
    for (int y = area.top; y < area.bottom; ++y)
        image.ForEachBlackRunOfRow(y, area.left, area.right, [&](const Run& run) {
            Rect16 before, piece(run.start, y, run.end - 1, y);
            bool isSpeck = true;
            while (isSpeck && before != piece) {
                before = piece;
                isSpeck = image.GrowBoxLimited(piece, largestSpeck);
            }
            if (!isSpeck)
                ink.emplace_back(std::max(run.start, area.left), y, std::min(run.end, area.right), y + 1);
        });
    return ink;
}

/// What hangs below a treble clef
struct HangingInk
{
    CRect box;            ///< empty when there is nothing
    bool isEight = false; ///< or else it is what may be left of one
};

/// A small 8 that hangs below a treble clef, from a row on. It is too small to be read, but nothing else of its size
/// stands so close to the clef's tail.
HangingInk FindEightBelow(const CRunLengthImage& image, const StaffRecord& staff, const CRect& clef, int firstRow)
{
    const int s = staff.space;
    const int middle = clef.Center().x, reach = 11 * s / 10; // the tip of a bracket may stand to the left of it
    const CRect area = image.Clipped(
        {std::max(clef.left, middle - reach), firstRow, std::min(clef.right, middle + reach), firstRow + 5 * s / 2});
    if (area.IsEmpty())
        return {};
    const std::vector<CRect> ink = InkWithoutSpecks(image, area, s / 3);
    Profile rows, inkColumns;
    rows.counts.resize(area.Height());
    for (const CRect& run : ink)
        rows.counts[run.top - area.top] += run.Width();
    // The clef's tail may touch it: then the lightest row parts them.
    int top = s / 4;
    for (int row = top; row <= s; ++row)
        if (rows[row] <= rows[top])
            top = row;
    const bool standsApart = rows[top] == 0;
    while (top < rows.Size() && top <= 5 * s / 4 && rows[top] == 0)
        ++top;
    const int bottom = rows.Widened({top, top}, 1).end;
    inkColumns.counts.resize(area.Width());
    for (const CRect& run : ink)
        if (run.top >= area.top + top && run.top < area.top + bottom)
            for (int x = run.left; x < run.right; ++x)
                ++inkColumns.counts[x - area.left];
    const std::vector<Span> columns = inkColumns.StretchesAtLeast(1);
    if (columns.size() != 1 || bottom - top > 7 * s / 4 || columns[0].Length() > 6 * s / 5)
        return {};
    const CRect glyph(area.left + columns[0].first, area.top + top, area.left + columns[0].end, area.top + bottom);
    const bool hangsOnClef = image.Rows({area.left, glyph.top - s / 3 - 1, area.right, glyph.top}).max > 0;
    // An 8 has holes; the end of a long tail has none. Thin print wears an 8 down to its thick stroke, but that stands
    // apart from the tail.
    int mostStrokes = 0;
    for (int x = glyph.left + glyph.Width() / 4; x < glyph.right - glyph.Width() / 4; ++x) {
        int strokes = 0, end = -s;
        image.ForEachBlackRunOfColumn(x, glyph.top, glyph.bottom, [&](const Run& run) {
            strokes += run.start - end >= std::max(2, s / 8); // or else it is a ragged edge
            end = run.end;
        });
        mostStrokes = std::max(mostStrokes, strokes);
    }
    const int smallerSide = std::min(glyph.Width(), glyph.Height());
    if (!hangsOnClef || smallerSide <= s / 3 || std::abs(glyph.Center().x - clef.Center().x) > s / 2)
        return {};
    return {glyph, smallerSide >= s / 2 && (mostStrokes >= 2 || standsApart)};
}

/// The patches of paper in an area that ink closes in.
std::vector<CRect> FindHoles(const CRunLengthImage& image, const CRect& area)
{
    const int width = area.Width(), height = area.Height();
    std::vector<bool> isPaper(width * height, true);
    for (int row = 0; row < height; ++row)
        image.ForEachBlackRunOfRow(area.top + row, area.left, area.right, [&](const Run& run) {
            for (int x = std::max(run.start, area.left); x < std::min(run.end, area.right); ++x)
                isPaper[row * width + x - area.left] = false;
        });
    std::vector<CRect> holes;
    std::vector<CPoint> reached;
    const auto visit = [&](int column, int row) {
        if (column >= 0 && row >= 0 && column < width && row < height && isPaper[row * width + column]) {
            isPaper[row * width + column] = false;
            reached.emplace_back(column, row);
        }
    };
    for (int i = 0; i < width * height; ++i) {
        CRect patch;
        for (visit(i % width, i / width); !reached.empty();) {
            const CPoint at = reached.back();
            reached.pop_back();
            patch.UnionWith({at, CSize(1, 1)});
            visit(at.x - 1, at.y), visit(at.x + 1, at.y), visit(at.x, at.y - 1), visit(at.x, at.y + 1);
        }
        if (patch.left > 0 && patch.top > 0 && patch.right < width && patch.bottom < height && !patch.IsEmpty())
            holes.push_back(patch.Moved({area.left, area.top}));
    }
    return holes;
}

/// The box of a small 8 between two rows over or under a clef; empty when there is none. It may touch the clef or a
/// staff line, but it has two holes, one above the other, and a number of several digits there has more.
CRect FindEight(const CRunLengthImage& image, int space, const CRect& clef, Span rows)
{
    const int middle = clef.Center().x;
    const std::vector<CRect> holes =
        FindHoles(image, image.Clipped({middle - 5 * space / 4, rows.first, middle + 5 * space / 4, rows.end}));
    const auto isSmall = [=](const CRect& hole) {
        return 2 * hole.Width() <= space && 2 * hole.Height() <= space && 8 * hole.Height() >= space;
    };
    if (holes.size() != 2 || !isSmall(holes[0]) || !isSmall(holes[1]))
        return {};
    const bool isFirstAbove = holes[0].top < holes[1].top;
    const CRect &upper = holes[isFirstAbove ? 0 : 1], &lower = holes[isFirstAbove ? 1 : 0];
    const int gap = lower.top - upper.bottom;
    if (gap <= 0 || 3 * gap > space || 4 * std::abs(upper.Center().x - lower.Center().x) > space)
        return {};
    CRect eight = BoundsOf(upper, lower);
    eight.Grow(space / 5, space / 5);
    return eight;
}

/// Makes a clef that of another octave, if it has a small 8.
void FindOctave(const CRunLengthImage& image, const StaffRecord& staff, FoundClef& clef, ClefPlace place)
{
    const int s = staff.space, nearer = place == ClefPlace::Change ? 3 * s / 4 : 0; // such clefs are smaller
    const StaffSegment lines = StaffLinesAt(staff, clef.box.Center().x);
    const auto takeEight = [&](int kind, const CRect& eight) {
        if (!eight.IsEmpty())
            clef.kind = kind, clef.eight = eight, clef.box = BoundsOf(clef.box, eight);
        return !eight.IsEmpty();
    };
    // That of a treble clef keeps clear of the staff. Some printers put that of a bass clef into the lowest space.
    if (clef.kind == ClefCode::Treble) {
        const HangingInk below = FindEightBelow(image, staff, clef.box, lines.Bottom() + s - nearer * 2 / 3);
        if (below.isEight)
            takeEight(ClefCode::TrebleOctaveLower, below.box);
        else if (!takeEight(ClefCode::TrebleOctaveHigher,
                            FindEight(image, s, clef.box,
                                      {lines.Top() - 13 * s / 4 + nearer, lines.Top() - 3 * s / 2 + nearer})))
            clef.wornEight = below.box;
    }
    else if (clef.kind == ClefCode::Bass)
        takeEight(ClefCode::BassOctaveLower,
                  FindEight(image, s, clef.box, {lines.Bottom() - 6 * s / 5, lines.Bottom() + 7 * s / 4})) ||
            takeEight(ClefCode::BassOctaveHigher,
                      FindEight(image, s, clef.box, {lines.Top() - 7 * s / 4, lines.Top()}));
}

/// Notes that look like a clef have stems, which are longer than any stroke in that part of one.
class StemsInClef
{
public:
    /// From a column on, the barline behind the clef would pass for a stem if it leans.
    StemsInClef(const CRunLengthImage& image, const StaffRecord& staff, const FoundClef& clef, int clearOfBarline)
        : image(image), box(clef.box), kind(clef.kind), space(staff.space), clearOfBarline(clearOfBarline)
    {}

    bool AreThere() const
    {
        const int quarter = box.Width() / 4, beforeClef = box.left - space / 4;
        if (ClefCode::IsFClef(kind)) // It has no long stroke at all, but a dotted third does.
            return HasStroke(beforeClef, box.right, UsualStem);
        // A C clef begins with a thick and a thin one, like the sign that opens a repeat. Neither kind ends with one.
        const bool isTreble = ClefCode::IsGClef(kind);
        const int behindClef = box.right + (isTreble ? space / 3 : 0);
        return HasStroke(box.right - quarter, behindClef, UsualStem) ||
               (isTreble && (HasStroke(beforeClef, box.left + quarter, ShortStem) ||
                             HasStroke(box.right - quarter, behindClef, ShortStem, box.top + box.Height() / 4) ||
                             HasStroke(box.left, box.right, StemOfWideChord)));
    }

    /// A half third with its sharp and dots looks like a treble clef, but few of those have so long a stroke.
    bool MayBeOfThird() const { return HasStroke(box.left, box.right, LongStem); }

private:
    /// In half spaces. The stroke of a treble clef slants, and so is never as long in one column as the last of these.
    static constexpr int ShortStem = 6, UsualStem = 7, LongStem = 8, StemOfWideChord = 11;

    /// In the middle row of the clef. The stem of an upper voice may end above it.
    bool HasStroke(int first, int end, int halfSpaces) const
    {
        return HasStroke(first, end, halfSpaces, box.Center().y);
    }

    bool HasStroke(int first, int end, int halfSpaces, int row) const
    {
        for (int x = first; x < std::min(end, clearOfBarline); ++x)
            if (const Run run = image.ColumnRunAt(x, row); run.black && 2 * run.Length() > halfSpaces * space)
                return true;
        return false;
    }

    const CRunLengthImage& image;
    const CRect box;
    const int kind, space, clearOfBarline;
};

/// The tail of every treble clef does; the numbers of a time signature do not.
bool ReachesBelowStaff(const CRunLengthImage& image, const StaffRecord& staff, const CRect& clef)
{
    const int below = StaffLinesAt(staff, clef.Center().x).OuterBottom();
    return image.Rows({clef.left, below + staff.space / 4, clef.right, below + staff.space * 3 / 4}).max > 0;
}

/// Whether the network sees the same clef. It wants a little paper above and below it.
bool IsClefToNetwork(const trevakin::Trevakin& engine, const StaffRecord& staff, const FoundClef& clef)
{
    const int margin = staff.space / 5;
    const Rect16& box = clef.box;
    const int code =
        engine.RecognizeMusicalSymbol({box.left, box.top - margin, box.Width(), box.Height() + 2 * margin})->code;
    return code == (ClefCode::IsGClef(clef.kind)   ? trevakin::SymbolCode::TrebleClef
                    : ClefCode::IsFClef(clef.kind) ? trevakin::SymbolCode::BassClef
                                                   : trevakin::SymbolCode::CClef);
}

ClefScanner StartScanner(const CRunLengthImage& image, const StaffRecord& staff)
{
    const int left = staff.xStart + 2 * image.Scale().unit; // behind the opening line
    return {image, staff, left, staff.xStart + 5 * staff.space, ClefPlace::Start};
}

/// Old bass clefs are so wide that only their right part is taken for one. But nothing stands before a first clef.
FoundClef WithLeftPart(FoundClef clef, const StaffRecord& staff)
{
    if (clef.kind != ClefCode::None && clef.box.left > staff.xStart + WidestGapBeforeClef * staff.space)
        clef.box.left = staff.xStart + staff.space / 2;
    return clef;
}

/// The clef at the start of a staff, if that looks more like this kind than like any other.
FoundClef DetectWornClef(const CRunLengthImage& image, const StaffRecord& staff, int kind)
{
    const ClefScanner scanner = StartScanner(image, staff);
    const FoundClef best = std::max({BestAbove(WornAtStart, scanner.ScanGClefCandidates()),
                                     BestAbove(WornAtStart, scanner.ScanFClefCandidates()),
                                     BestAbove(WornAtStart, scanner.ScanCClefCandidates())},
                                    HasLowerScore);
    return best.kind == kind ? WithLeftPart(best, staff) : FoundClef();
}

/// The section of the piece, the size of the system and the place in it: staves that share them are of one instrument.
using StaffPlace = std::array<int, 3>;

std::vector<StaffPlace> PlacesOfStaves(const CLocMgrSet& set)
{
    std::vector<StaffPlace> places;
    int section = 0;
    for (const StaffRange& system : set.Staves().Systems()) {
        for (int staff = system.first; staff < system.end; ++staff)
            places.push_back({section, system.Count(), staff - system.first});
        section += set.barlines.ClosesSection(system.first);
    }
    return places;
}

/// By staff; where one is too worn to be known by itself, the other systems tell what to look for.
std::vector<FoundClef> DetectStartClefs(const CLocMgrSet& set)
{
    const StaffTable& staves = set.Staves();
    const std::vector<StaffPlace> places = PlacesOfStaves(set);
    std::vector<FoundClef> clefs(staves.Count());
    ShareWork(staves.Count(), [&](int staff) { clefs[staff] = DetectStartClef(set.Image(), staves[staff]); });
    std::map<StaffPlace, std::map<int, int>> witnesses; // for each kind
    for (int staff = 0; staff < staves.Count(); ++staff)
        ++witnesses[places[staff]][clefs[staff].kind];
    for (int staff = 0; staff < staves.Count(); ++staff)
        for (const auto& [kind, count] : witnesses[places[staff]])
            if (clefs[staff].kind == ClefCode::None && kind != ClefCode::None && count >= LeastWitnesses)
                clefs[staff] = DetectWornClef(set.Image(), staves[staff], kind);
    // A page may hold a single system. Where all other staves of that show theirs, the last one has one of those, too.
    for (const StaffRange& system : staves.Systems()) {
        const auto first = clefs.begin() + system.first, end = clefs.begin() + system.end;
        const auto hasNone = [](const FoundClef& clef) { return clef.kind == ClefCode::None; };
        const auto worn = std::find_if(first, end, hasNone);
        if (system.Count() <= LeastWitnesses || std::count_if(first, end, hasNone) != 1)
            continue;
        for (auto other = first; other != end && hasNone(*worn); ++other)
            if (!hasNone(*other))
                *worn = DetectWornClef(set.Image(), staves[int(worn - clefs.begin())], other->kind);
    }
    return clefs;
}

/// Whether as much ink stands at a clef as at another one, where that has its 8.
bool HasInkOfEight(const CLocMgrSet& set, int staff, const FoundClef& clef, int otherStaff, const FoundClef& other)
{
    constexpr int LeastShare = 60; // per cent
    const auto topOf = [&](int index, const FoundClef& at) {
        return StaffLinesAt(set.Staves()[index], at.box.Center().x).Top();
    };
    const CRect place = other.eight.Moved(
        {set.Staves()[staff].xStart - set.Staves()[otherStaff].xStart, topOf(staff, clef) - topOf(otherStaff, other)});
    return 100 * set.Image().BlackCount(Rect16(place)) >= LeastShare * set.Image().BlackCount(Rect16(other.eight));
}

/// The number of a bar also stands above the first clef of a line, and may be an 8.
bool OpensEighthBar(const CLocMgrSet& set, int staff, const BarlineTable& barlines)
{
    int bars = 0;
    for (const StaffRange& system : set.Staves().Systems())
        if (system.end <= staff)
            bars += int(barlines[system.first].size()) - 1;
    return bars == 7 || bars == 8; // with an upbeat
}

/// Thin print may leave so little of the 8 below a tenor's clef that it could be dirt or the end of the clef's tail.
/// But dirt does not come back in the next system, and all treble clefs of a page have the same tail.
void TakeWornEights(const std::map<std::pair<StaffPlace, int>, std::vector<int>>& rows,
                    std::vector<std::vector<FoundClef>>& clefs)
{
    const auto showsEight = [&](int staff) {
        const FoundClef& clef = clefs[staff].front();
        return clef.kind == ClefCode::TrebleOctaveLower || !clef.wornEight.IsEmpty();
    };
    const bool isTailBare = std::any_of(clefs.begin(), clefs.end(), [](const std::vector<FoundClef>& ofStaff) {
        return ofStaff.front().kind == ClefCode::Treble && ofStaff.front().wornEight.IsEmpty();
    });
    for (const auto& [place, staves] : rows)
        if (isTailBare && std::count_if(staves.begin(), staves.end(), showsEight) >= LeastWitnesses)
            for (const int staff : staves)
                if (FoundClef& clef = clefs[staff].front(); !clef.wornEight.IsEmpty())
                    clef.kind = ClefCode::TrebleOctaveLower, clef.eight = clef.wornEight,
                    clef.box = BoundsOf(clef.box, clef.eight);
}

/// The 8 at a clef is easily lost: where half of a row of systems show it, it also belongs to those clefs that have
/// some ink in its place.
void SpreadOctaveClefs(const CLocMgrSet& set, const BarlineTable& barlines, std::vector<std::vector<FoundClef>>& clefs)
{
    using ClefCode::WithoutOctave;
    const std::vector<StaffPlace> places = PlacesOfStaves(set);
    std::map<std::pair<StaffPlace, int>, std::vector<int>> rows; // their staves
    for (int staff = 0; staff < int(clefs.size()); ++staff) {
        FoundClef& clef = clefs[staff].front();
        if (clef.kind == ClefCode::TrebleOctaveHigher && OpensEighthBar(set, staff, barlines))
            clef.kind = ClefCode::Treble, clef.eight = {};
        rows[{places[staff], WithoutOctave(clef.kind)}].push_back(staff);
    }
    TakeWornEights(rows, clefs);
    for (const auto& [place, staves] : rows) {
        std::map<int, std::vector<int>> witnesses; // of each octave
        for (const int staff : staves)
            if (!clefs[staff].front().eight.IsEmpty())
                witnesses[clefs[staff].front().kind].push_back(staff);
        for (const auto& [kind, staffs] : witnesses)
            for (const int staff : staves) {
                FoundClef& clef = clefs[staff].front();
                const int model = staffs.front();
                if (2 * staffs.size() >= staves.size() && clef.kind == place.second &&
                    HasInkOfEight(set, staff, clef, model, clefs[model].front()))
                    clef.kind = kind;
            }
    }
}

} // namespace

FoundClef DetectStartClef(const CRunLengthImage& image, const StaffRecord& staff)
{
    const ClefScanner scanner = StartScanner(image, staff);
    const FoundClef best = std::max({BestAbove(GAtStart, scanner.ScanGClefCandidates()),
                                     BestAbove(FAtStart, scanner.ScanFClefCandidates()),
                                     BestAbove(CAtStart, scanner.ScanCClefCandidates())},
                                    HasLowerScore);
    return best.kind != ClefCode::None ? WithLeftPart(best, staff) : scanner.TestPercussionClef();
}

/// The clefs between two columns of a five-line staff, from left to right.
static std::vector<FoundClef> DetectClefChanges(const CLocMgrSet& set, const StaffRecord& staff, int left, int right)
{
    const CRunLengthImage& image = set.Image();
    const ClefScanner scanner(image, staff, left, right, ClefPlace::Change);
    const int clearOfBarline = right - staff.space / 4;
    std::vector<FoundClef> candidates; // of one kind
    // Notes that touch a clef spoil one cut of it, and the network knows it in another.
    const auto isKnownToNetwork = [&](const FoundClef& clef) {
        return IsClefToNetwork(*set.engine, staff, clef) ||
               (clef.score > InsideStaff &&
                std::any_of(candidates.begin(), candidates.end(), [&](const FoundClef& cut) {
                    return cut.kind == clef.kind && cut.score > LikeClef && cut.box != clef.box &&
                           MostlyOverlaps(cut.box, clef.box) && IsClefToNetwork(*set.engine, staff, cut);
                }));
    };
    const auto isLikely = [&](const FoundClef& clef) {
        const bool isBeforeBarline = right - clef.box.right <= staff.space;
        const StemsInClef stems(image, staff, clef, clearOfBarline);
        if (ClefCode::IsFClef(clef.kind)) // A head above the end of a slur looks like one, too.
            return clef.score > (isBeforeBarline ? FBeforeBarline : InsideStaff) && !stems.AreThere() &&
                   ((isBeforeBarline && clef.score >= WithoutNetwork) || isKnownToNetwork(clef));
        const bool isTreble = ClefCode::IsGClef(clef.kind);
        const bool isPlain =
            isTreble ? clef.score >= WithoutNetwork && !stems.MayBeOfThird() : clef.score >= InsideStaff;
        return clef.score >= (isBeforeBarline ? BeforeBarline : Confirmed) && !stems.AreThere() &&
               (!isTreble || ReachesBelowStaff(image, staff, clef.box)) && (isPlain || isKnownToNetwork(clef));
    };
    std::vector<FoundClef> likely;
    for (const auto& clefs :
         {scanner.ScanFClefCandidates(), scanner.ScanGClefCandidates(), scanner.ScanCClefCandidates()}) {
        candidates = clefs;
        std::copy_if(clefs.begin(), clefs.end(), std::back_inserter(likely), isLikely);
    }

    // Of those at one place, the best
    std::stable_sort(likely.rbegin(), likely.rend(), HasLowerScore);
    std::vector<FoundClef> changes;
    for (const FoundClef& clef : likely)
        if (std::none_of(changes.begin(), changes.end(),
                         [&](const FoundClef& better) { return OverlapsHorizontally(better.box, clef.box); }))
            changes.push_back(clef);
    std::sort(changes.begin(), changes.end(),
              [](const FoundClef& a, const FoundClef& b) { return a.box.left < b.box.left; });
    return changes;
}

/// The clefs of one staff as its ink shows them: first that at its start, then the changes. On a staff alone, the
/// strokes of a C clef pass for a barline. In a system, the other staves have vouched for that: a clef stands behind
/// it.
static std::vector<FoundClef> ReadClefs(const CLocMgrSet& set, int index, FoundClef start, const BarlineRow& barlines)
{
    const StaffRecord& staff = set.Staves()[index];
    const bool isAlone = set.SystemOfStaff(index).Count() == 1;
    FindOctave(set.Image(), staff, start, ClefPlace::Start);
    std::vector<FoundClef> clefs{start};
    for (size_t i = 0; staff.LineCount() == 5 && i < barlines.size(); ++i) {
        const int behind = isAlone ? barlines[i].x0 - staff.space / 2 : barlines[i].x1;
        const int left = std::max({behind, start.box.right, staff.xStart + 4 * staff.space});
        const int right = i + 1 < barlines.size() ? barlines[i + 1].x0 : staff.xEnd;
        if (right - left < 2 * staff.space)
            continue;
        std::vector<FoundClef> changes = DetectClefChanges(set, staff, left, right);
        for (FoundClef& change : changes)
            FindOctave(set.Image(), staff, change, ClefPlace::Change);
        clefs.insert(clefs.end(), changes.begin(), changes.end());
    }
    return clefs;
}

void FindClefs(CLocMgrSet& set, const BarlineTable& barlines)
{
    const std::vector<FoundClef> starts = DetectStartClefs(set);
    std::vector<std::vector<FoundClef>> found(starts.size());
    ShareWork(int(found.size()),
              [&](int index) { found[index] = ReadClefs(set, index, starts[index], barlines[index]); });
    SpreadOctaveClefs(set, barlines, found);
    // An arpeggio and its chord look like a clef, but the next one after a clef may touch its end.
    const auto isArpeggio = [&](CRect clef) {
        clef.right = clef.Center().x;
        return set.arpeggios.StandAt(clef);
    };
    for (int index = 0; index < int(found.size()); ++index) {
        const FoundClef& start = found[index].front();
        if (start.kind != ClefCode::None)
            set.clefs.Add(index, start.box, start.kind);
        for (size_t i = 1; i < found[index].size(); ++i)
            if (const FoundClef& change = found[index][i];
                !set.clefs.Overlaps(RectToXYWH(change.box)) && !isArpeggio(change.box)) {
                set.clefs.Add(index, change.box, change.kind | ClefCode::Change);
                if (ClefCode::IsCClef(change.kind))
                    set.barlines.RemoveBarlinesIn(index, change.box);
            }
    }
}

} // namespace vx
