// Needs the staves of the table; leaves their flags and linkFlags, and moves their ends onto the lines that stand
// there.

#include "Recognition/staves/StaffGrouping.h"

#include "Recognition/staves/StrokeTests.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

constexpr int LargestLevelDrop = 15; // pixels from one end of a staff to the other
constexpr int LeastIndent = 4;       // spaces
constexpr int LeastWholeSystems = 2; // that show how many staves one has
constexpr int LeastSlopedWidth = 16; // sixths of an inch; a shorter staff says little about the page

class StaffGrouper
{
public:
    StaffGrouper(const CRunLengthImage& image, StaffTable& table) : image(image), table(table), u(image.Scale().unit) {}

    void Run()
    {
        for (StaffRecord& staff : table.staves)
            FindLeftEnd(staff);
        for (int lower = 1; lower < table.Count(); ++lower)
            LinkLeftEnds(lower);
        JoinPiecesOfSystems();
        for (const StaffRange& system : table.Systems()) {
            for (int lower = system.first + 1; lower < system.end; ++lower)
                LinkRightEnds(table[lower - 1], table[lower]);
            CallForVotes(system);
        }
    }

private:
    const Profile& Measure(const Rect16& rect)
    {
        window = image.Clipped(rect);
        return image.ColumnProfile(window, columns);
    }
    /// Counts for each column the rows with ink there or right beside it: a thin line that leans goes over from one
    /// column to the next.
    void MeasureWithNeighbours()
    {
        std::vector<char> inked(size_t(window.Height()));
        const auto mark = [&](const vx::Run& run) {
            const auto first = inked.begin() - window.top;
            std::fill(first + std::max<int>(run.start, window.top), first + std::min<int>(run.end, window.bottom), 1);
        };
        columns.max = 0;
        for (int x = window.left + 1; x < window.right - 1; ++x) {
            std::fill(inked.begin(), inked.end(), 0);
            for (const int column : {x - 1, x, x + 1})
                image.ForEachBlackRunOfColumn(column, window.top, window.bottom, mark);
            columns.counts[x - window.left] = int(std::count(inked.begin(), inked.end(), 1));
            columns.max = std::max(columns.max, columns[x - window.left]);
        }
    }
    /// In the window that was measured last; the column before it when there is none.
    int LastColumnAtLeast(int threshold) const { return window.left + columns.LastAtLeast(threshold); }
    int LastColumnBelow(int threshold) const { return window.left + columns.LastBelow(threshold); }

    /// The staff lines begin at the stroke that joins the staves. To the first stroke of a clef they lead from the
    /// left.
    bool IsReachedByStaffLines(int column, int strokeLevel, int inkLevel, int staffSpace) const
    {
        const int left = columns.Widened({column, column + 1}, strokeLevel).first;
        return columns.Min({left - std::max(3, staffSpace / 3), left}) >= inkLevel;
    }

    /// A system whose opening line is faint has fallen into pieces. Where they have as many staves together as the
    /// other systems of the page, it is enough that a line joins their right ends.
    void JoinPiecesOfSystems()
    {
        const std::vector<StaffRange> systems = table.Systems();
        int size = 0;
        for (const StaffRange& system : systems)
            size = std::max(size, system.Count());
        const auto isWhole = [=](const StaffRange& system) { return system.Count() == size; };
        if (std::count_if(systems.begin(), systems.end(), isWhole) < LeastWholeSystems)
            return;
        for (auto first = systems.begin(); first != systems.end(); ++first) {
            const auto last = std::find_if(first, systems.end(),
                                           [&](const StaffRange& piece) { return piece.end >= first->first + size; });
            if (last == systems.end() || last->end != first->first + size)
                continue;
            const bool areJoined = std::all_of(first, last, [&](const StaffRange& piece) {
                return RightConnection(table[piece.end - 1], table[piece.end]).has_value();
            });
            for (auto piece = first; areJoined && piece != last; ++piece)
                Join(table[piece->end - 1], table[piece->end]);
        }
    }

    static void Join(StaffRecord& upper, StaffRecord& lower)
    {
        upper.flags |= StaffLink::Below;
        lower.flags |= StaffLink::Above;
        const int start = std::max(upper.xStart, lower.xStart);
        upper.SetStart(start);
        lower.SetStart(start);
    }

    void FindLeftEnd(StaffRecord& staff)
    {
        const int s = staff.space, top = staff.First().Top(), bottom = staff.First().Bottom();
        staff.flags = staff.linkFlags = staff.barlineLinks = 0;
        const int x = staff.First().x, lineLevel = 2 * s + s / 2;
        const int inkLevel = std::min(std::max(2, u), staff.LineCount() - 1);
        Measure({x - s, top - 2 * s, x + s, top + 3 * s});
        if (columns.max >= lineLevel &&
            !IsReachedByStaffLines(columns.LastAtLeast(lineLevel), lineLevel, inkLevel, s)) {
            staff.flags = StaffLink::Line;
            staff.SetStart(LastColumnAtLeast(lineLevel) - u);
            return;
        }
        // Lines so thin that they never reach the level begin where the detector saw them.
        if (const int lastEmpty = LastColumnBelow(inkLevel); lastEmpty >= window.left && lastEmpty < window.right - 1)
            staff.xStart = lastEmpty;
        if (Measure({staff.xStart - s, bottom - 3 * s, staff.xStart + s, bottom + 2 * s}).max > 4 * s)
            staff.SetStart(LastColumnAtLeast(4 * s) - u);
    }

    /// Where the line stands that joins the left ends of two staves.
    std::optional<int> JoiningLine(const StaffRecord& upper, const StaffRecord& lower)
    {
        const int s = std::max(upper.space, lower.space);
        const auto [leftStart, rightStart] = std::minmax(upper.xStart, lower.xStart);
        const int top = upper.First().Bottom(), bottom = lower.First().Top();
        const int inset = std::max(0, bottom - top - 2 * s) / 4;
        Measure({std::max(u, leftStart - 2 * s), top + inset, rightStart + 2 * s, bottom - inset});
        const int h = window.Height(), level = h / 2 + h / 4;
        if (window.IsEmpty())
            return std::nullopt;
        if (columns.max < level)
            MeasureWithNeighbours();
        if (columns.max < level)
            return std::nullopt;
        int x = LastColumnAtLeast(level) - u;
        if (x <= window.left + u || x - window.left >= 4 * h)
            return std::nullopt;

        if (x + 2 * u < leftStart) { // that was a bracket: the line itself may be broken
            if (const int weaker = LastColumnAtLeast(h / 2) - u; weaker < window.right - 2 * u)
                x = weaker;
        }
        else if (x - 2 * u > rightStart) { // that was a clef
            if (const int stronger = LastColumnAtLeast(h - h / 8) - u; stronger > window.left + 2 * u)
                x = stronger;
        }
        // Between an indented staff and the next one, the side of a frame may stand above that of a letter.
        const bool isIndented = rightStart - leftStart > LeastIndent * s;
        if (isIndented && 4 * Measure({x - u, top, x + 3 * u, bottom}).max < 3 * (bottom - top))
            return std::nullopt;
        return x;
    }

    void LinkLeftEnds(int lowerIndex)
    {
        StaffRecord &upper = table[lowerIndex - 1], &lower = table[lowerIndex];
        const std::optional<int> x = JoiningLine(upper, lower);
        if (!x) {
            linkColumns.clear();
            return;
        }
        upper.flags |= StaffLink::Below;
        lower.flags |= StaffLink::Above;
        upper.SetStart(*x);
        lower.SetStart(*x);
        if (LastLinkWasAstray(*x) && table[lowerIndex - 2].xStart >= *x - 2 * u)
            table[lowerIndex - 2].SetStart(*x);
        linkColumns.push_back(*x);

        const int upperBottom = upper.First().Bottom(), lowerTop = lower.First().Top();
        RefineStart(upper, upperBottom - 2 * upper.space, upperBottom + 2 * upper.space);
        RefineStart(lower, lowerTop - 2 * lower.space, lowerTop + 2 * lower.space);
    }

    bool LastLinkWasAstray(int x) const
    {
        const int tolerance = u < 3 ? 4 : 2 * u, count = int(linkColumns.size());
        return count >= 1 && std::abs(x - linkColumns[count - 1]) > tolerance &&
               (count == 1 || std::abs(x - linkColumns[count - 2]) <= tolerance);
    }

    void RefineStart(StaffRecord& staff, int top, int bottom)
    {
        Measure({staff.xStart - staff.space / 2, top, staff.xStart + staff.space / 2, bottom});
        if (const int x = LastColumnAtLeast(3 * staff.space) - u; std::abs(x - staff.xStart) < 2 * u)
            staff.SetStart(x);
    }

    /// The columns of a narrow stroke that crosses the gap near the right end of two staves.
    std::optional<Span> RightConnection(const StaffRecord& upper, const StaffRecord& lower)
    {
        const int s = std::max(upper.space, lower.space);
        const int left = std::min(upper.xEnd, lower.xEnd) - 4 * s;
        int right = std::max(upper.xEnd, lower.xEnd) + s / 2;
        for (const auto& [margin, end] : {upper.rightEndRange, lower.rightEndRange})
            if (margin != 0)
                right = std::min(right, (margin + end) / 2);
        const int top = upper.Last().Bottom(), bottom = lower.Last().Top(), h = bottom - top;
        const auto isCrossed = [&](int bandTop, int height) {
            return Measure({left, bandTop, right, bandTop + height}).max > height / 2;
        };
        const bool isFine = image.Scale().IsFine();
        int threshold = h / 2 + (isFine ? h / 16 : 0);
        if (!isCrossed(top - upper.space, 3 * upper.space) || !isCrossed(bottom - 2 * lower.space, 3 * lower.space) ||
            Measure({left, top, right, bottom}).max <= threshold) {
            // Signatures for the next line may stand behind the last barline.
            threshold = isFine ? h - h / 4 : h - h / 2;
            if (Measure({left - 8 * s, top, right, bottom}).max <= threshold)
                return std::nullopt;
        }
        const int found = columns.LastAtLeast(threshold - threshold / 4);
        const Span stroke{
            columns.Widened({found, found}, std::max(2 * lower.space, columns.max - columns.Range() / 3)).first,
            columns.Widened({found, found}, lower.space).end};
        if (h <= 0 || stroke.Length() >= lower.space + u)
            return std::nullopt;
        return Span{window.left + stroke.first, window.left + stroke.end};
    }

    void LinkRightEnds(StaffRecord& upper, StaffRecord& lower)
    {
        const std::optional<Span> stroke = RightConnection(upper, lower);
        if (!stroke)
            return;
        if (const int overhang = lower.xEnd - stroke->end; overhang > u && overhang < lower.space + u)
            lower.SetEnd(stroke->end);
        for (StaffRecord* staff : {&upper, &lower}) {
            const StaffSegment lines = StaffLinesAt(*staff, stroke->end);
            const Rect16 band(std::min(stroke->first - u / 2, stroke->end - 2 * u), lines.OuterTop(),
                              stroke->end + 2 * u, lines.OuterBottom());
            if (CheckGapRunSides(image, *staff, band, staff->lineSum / 8 + staff->space))
                staff->linkFlags |= StaffLink::Line;
            if (staff->xEnd < stroke->end - 1)
                ExtendToLastLine(*staff, std::max(upper.space, lower.space));
        }
        if (upper.linkFlags & lower.linkFlags & StaffLink::Line) {
            upper.linkFlags |= StaffLink::Below;
            lower.linkFlags |= StaffLink::Above;
        }
    }

    void ExtendToLastLine(StaffRecord& staff, int space)
    {
        Measure({staff.xEnd - u, staff.Last().OuterTop(), staff.xEnd + 2 * space, staff.Last().OuterBottom()});
        staff.SetEnd(std::max(staff.xEnd, LastColumnAtLeast(window.Height() - window.Height() / 8)));
    }

    /// Unless a plain line joins the right ends of just two staves, every gap is searched and the barlines decide.
    void CallForVotes(const StaffRange& system)
    {
        const auto first = table.staves.begin() + system.first, end = first + system.Count();
        const auto has = [](int bit) { return [bit](const StaffRecord& staff) { return staff.linkFlags & bit; }; };
        if (!std::all_of(first, end, has(StaffLink::Line))) {
            for (auto upper = first; upper + 1 != end; ++upper) {
                upper[0].linkFlags |= StaffLink::Below | StaffLink::Vote;
                upper[1].linkFlags |= StaffLink::Above | StaffLink::Vote;
            }
        }
        if (system.Count() > 2 && std::all_of(first, end - 1, has(StaffLink::Below)))
            for (auto staff = first; staff != end; ++staff)
                staff->linkFlags |= StaffLink::Vote;
    }

    const CRunLengthImage& image;
    StaffTable& table;
    const int u;
    Rect16 window;
    Profile columns;
    std::vector<int> linkColumns; // of the system so far
};

} // namespace

int EstimatePageSkew(const StaffTable& table, const PageScale& scale)
{
    struct Slope
    {
        int sum = 0, count = 0;
    };
    Slope dropping, rising;
    int level = 0;
    for (const StaffRecord& staff : table.staves) {
        const int width = staff.xEnd - staff.xStart, drop = staff.Last().Top() - staff.First().Top();
        if (width <= LeastSlopedWidth * scale.sixth || std::abs(drop) <= LargestLevelDrop) {
            ++level;
            continue;
        }
        Slope& slope = drop > 0 ? dropping : rising;
        slope.sum += (width + std::abs(drop) / 2) / std::abs(drop);
        ++slope.count;
    }
    const auto prevails = [](int agreeing, int others) { return others <= 2 && agreeing > 3 * others; };
    if (prevails(rising.count, dropping.count + level))
        return -RoundedMean(rising.sum, rising.count);
    if (prevails(dropping.count, rising.count + level))
        return RoundedMean(dropping.sum, dropping.count);
    return 0;
}

void GroupStaves(const CRunLengthImage& image, StaffTable& table)
{
    StaffGrouper(image, table).Run();
    PairGrandStaves(table);
}

void PairGrandStaves(StaffTable& table)
{
    const auto halfOf = [](int staff) { return staff % 2 == 0 ? StaffLink::Below : StaffLink::Above; };
    int unlinked = 0;
    for (int i = 0; i < table.Count(); ++i) {
        if ((table[i].flags & StaffLink::Both) != halfOf(i))
            return;
        unlinked += (table[i].linkFlags & StaffLink::Both) != halfOf(i);
    }
    if (unlinked < table.Count() / 2)
        for (int i = 0; i < table.Count(); ++i)
            table[i].linkFlags |= halfOf(i);
}

} // namespace vx
