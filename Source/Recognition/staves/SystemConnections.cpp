// Needs the strokes in the gaps of a system; leaves those of them that cross its staves as well in their barline rows,
// and takes the link bits from staves whose barlines mostly stop at the gap.

#include "Recognition/staves/BarlineSearch.h"
#include "Recognition/staves/RunClassifiers.h"
#include "Recognition/staves/StrokeTests.h"
#include "Recognition/staves/SystemGeometry.h"

namespace vx {

namespace {

constexpr int LeastInkedPercent = 65; // of a barline on a staff; a stem with its head has 85, a flat 55

class ConnectionTracer
{
public:
    ConnectionTracer(const CRunLengthImage& image, StaffTable& table, const StaffRange& system, PageBarlines& barlines)
        : image(image), table(table), system(system), barlines(barlines), u(image.Scale().unit),
          geometry(table, system, u), stops(table.Count())
    {}

    void Run()
    {
        MergeSystemConnections();
        for (size_t i = 0; i < connections.size() && i < MostBarlinesInRow; ++i)
            TraceConnection(i);
        if (barlines.onStaves[system.first].size() < 2) {
            Unlink();
            return;
        }
        for (int i = system.first; i < system.end; ++i)
            table[i].barlineLinks |= StaffLink::Line;
        if (table[system.first].linkFlags & StaffLink::Vote)
            CountVotes();
    }

private:
    /// The strokes of all gaps, each where it would meet the first staff, and each once. What one gap shows side by
    /// side are the lines of a double barline or of a repeat.
    void MergeSystemConnections()
    {
        const int tolerance = u + (system.Count() > 2 ? u / 2 : 0);
        for (int i = system.first + 1; i < system.end; ++i) {
            auto next = connections.begin();
            for (BarlineEntry stroke : barlines.inGaps[i]) {
                const int shift = (geometry.Shift(i - 1, stroke.x0) + geometry.Shift(i, stroke.x0)) / 2;
                stroke.x0 -= shift, stroke.x1 -= shift;
                next = std::find_if(next, connections.end(),
                                    [&](const auto& known) { return known.x0 >= stroke.x0 - tolerance; });
                if (next == connections.end() || next->x0 > stroke.x0 + tolerance)
                    next = connections.insert(next, stroke);
                ++next;
            }
        }
    }

    void TraceConnection(size_t index)
    {
        const BarlineEntry& connection = connections[index];
        const bool standsAlone =
            (index == 0 || connection.x0 - connections[index - 1].x1 >= 2 * u) &&
            (index + 1 == connections.size() || connections[index + 1].x0 - connection.x1 >= 2 * u);
        BarlineRow strokes;
        for (int i = system.first, drift = 0; i < system.end; ++i) {
            const bool opens = connection.x0 - table[system.first].xStart < table[i].space;
            const int expected = opens ? table[i].xStart : connection.x0 + geometry.Shift(i, connection.x0);
            strokes.push_back(StrokeOnStaff(i, expected + drift, connection.Width(), standsAlone));
            if (strokes.back().kind != StrokeKind::None)
                drift = strokes.back().x0 - expected;
        }
        if (!IsAccepted(strokes, standsAlone))
            return;
        for (int i = system.first; i < system.end; ++i) {
            const BarlineEntry& stroke = strokes[i - system.first];
            barlines.onStaves[i].push_back(stroke);
            if (!IsNearStart(table[i], stroke))
                Vote(table[i], stroke, stops[i]);
        }
    }

    /// The stroke nearest to where one is expected; of kind None when the staff does not confirm it.
    BarlineEntry StrokeOnStaff(int index, int x, int width, bool standsAlone)
    {
        const StaffRecord& staff = table[index];
        const int s = staff.space;
        const StaffSegment lines = StaffLinesAt(staff, x);
        const Rect16 window =
            image.Clipped({x - s / 2, lines.OuterTop() - u, x + width + s / 2, lines.OuterBottom() + u});
        const BarlineEntry missing{x, window.top, x + width, window.bottom};

        image.ColumnProfile(window, columns);
        const int darkEnough = image.Scale().IsFine() ? 2 * s + s / 2 : 2 * s - s / 2;
        const int level = columns.max > darkEnough ? columns.max - columns.max / 16 - u : s + s / 2;
        const int found = NearestColumnAtLeast(columns, x + width / 2 - window.left, level);
        if (found < 0)
            return missing;
        Span dark = columns.Widened({found, found + 1}, level - (image.Scale().IsFine() ? 0 : level / 16));
        if (width > WidestBarline(staff, u))
            dark = {x - window.left, x + width - window.left};
        BarlineEntry stroke{window.left + dark.first, window.top, window.left + dark.end, window.bottom};
        stroke.kind = dark.Length() <= std::max(4, 2 * u) ? StrokeKind::Thin : StrokeKind::Thick;

        const BarlineRow& row = barlines.onStaves[index];
        const bool isBlot = stroke.kind == StrokeKind::Thick && columns.max < lines.OuterHeight() - s / 2;
        if (isBlot || (!row.empty() && stroke.x0 < row.back().x1))
            return missing;
        if (stroke.x0 + u < staff.xStart)
            stroke.x0 = staff.xStart, stroke.x1 = staff.xStart + std::max(3, u);
        if (stroke.x0 - 2 * u < staff.xStart)
            stroke.kind = StrokeKind::Opening;

        const bool isInside = stroke.x0 - staff.xStart >= s && staff.xEnd - stroke.x1 >= s;
        if (isInside && standsAlone && !(staff.linkFlags & StaffLink::Both) &&
            !CheckStrokeNeighbourhood(image, staff, {stroke.x0, stroke.y0 + u, stroke.x1, stroke.y1 - u},
                                      s + staff.lineSum / 8))
            stroke.kind = StrokeKind::None;
        return stroke;
    }

    static bool IsNearStart(const StaffRecord& staff, const BarlineEntry& stroke)
    {
        return std::abs(stroke.x0 - staff.xStart) <= 2 * staff.space;
    }

    /// Half of the staves must show a plain line. A few may show too little, and a few more have it end in the wrong
    /// way. In heavy print the lines of a repeat nearly touch, so that neither looks plain; but no stem comes so close
    /// to a barline.
    bool IsAccepted(const BarlineRow& strokes, bool standsAlone)
    {
        const int count = system.Count();
        int faint = 0, illEnded = 0, plain = 0;
        for (int i = system.first; i < system.end; ++i) {
            const StaffRecord& staff = table[i];
            const BarlineEntry& stroke = strokes[i - system.first];
            faint += StrokeRows::Of(image, staff, stroke).inkedPercent < LeastInkedPercent ||
                     (!IsNearStart(staff, stroke) && IsChordOfNumbers(image, staff, stroke));
            plain += IsNearStart(staff, stroke) ||
                     (stroke.kind != StrokeKind::None && (!standsAlone || IsPlainLine(image, staff, stroke)));
            illEnded += !IsNearStart(staff, stroke) && !EndsLikeBarline(staff, stroke);
        }
        const bool isVotedOn = table[system.first].linkFlags & StaffLink::Vote;
        return 2 * plain >= count && faint <= count / 4 && illEnded <= (isVotedOn ? count / 2 : 0) + count / 4;
    }

    const Profile& ColumnsAround(const StaffRecord& staff, const BarlineEntry& stroke, int top, int bottom)
    {
        const int room = staff.space / 2;
        return image.ColumnProfile(image.Clipped({stroke.x0 - room, top, stroke.x1 + room, bottom}), columns);
    }

    /// Whether the stroke fills the rows, and has sharp edges there.
    bool IsLineOver(const StaffRecord& staff, const BarlineEntry& stroke, int top, int bottom)
    {
        if (ColumnsAround(staff, stroke, top, bottom).max <= bottom - top - u / 2 - u)
            return false;
        if (staff.xEnd - stroke.x0 < 4 * staff.space)
            return true;
        const int level = columns.max - 2 * u;
        const int found = NearestColumnAtLeast(columns, columns.Size() / 2, level, columns.Size() / 4);
        const Span core = columns.Widened({found, found + 1}, level);
        const Span whole = columns.Widened(core, staff.lineSum + staff.lineSum / 4);
        return found >= 0 && whole.Length() - core.Length() < u + u / 2 && whole.Length() <= WidestBarline(staff, u);
    }

    /// Whether the stroke goes on into the gaps that barlines cross, and stops at the others.
    bool EndsLikeBarline(const StaffRecord& staff, const BarlineEntry& stroke)
    {
        const int s = staff.space;
        const bool linkedAbove = staff.barlineLinks & StaffLink::Above,
                   linkedBelow = staff.barlineLinks & StaffLink::Below;
        const auto isEmpty = [&](int top) { return ColumnsAround(staff, stroke, top, top + s).max < u; };
        if ((linkedAbove || isEmpty(stroke.y0 - u - s)) && (linkedBelow || isEmpty(stroke.y1 + u)) &&
            IsLineOver(staff, stroke, stroke.y0 + (linkedAbove ? -s : u), stroke.y1 + (linkedBelow ? s : -u)))
            return true;
        return (linkedAbove || CheckStrokeEndsAbove(image, staff, stroke.Rect())) &&
               (linkedBelow || CheckStrokeEndsBelow(image, staff, stroke.Rect()));
    }

    /// How many barlines of a staff there are, and how many of them stop at its edges.
    struct Stops
    {
        int barlines = 0;
        int above = 0;
        int below = 0;
    };

    void Vote(const StaffRecord& staff, const BarlineEntry& stroke, Stops& count)
    {
        const StrokeProbe probe(image, stroke.x0, stroke.x1);
        const int s = staff.space;
        ++count.barlines;
        count.above += probe.Columns(stroke.y0 - s, stroke.y0, u).max < s - s / 4;
        count.below += probe.Columns(stroke.y1, stroke.y1 + s, u).max < s - s / 4;
    }

    void CountVotes()
    {
        for (int lower = system.first + 1; lower < system.end; ++lower) {
            const int upper = lower - 1;
            if (2 * stops[upper].below <= stops[upper].barlines && 2 * stops[lower].above <= stops[lower].barlines)
                continue;
            table[upper].linkFlags &= ~StaffLink::Below;
            table[upper].barlineLinks &= ~StaffLink::Below;
            table[lower].linkFlags &= ~StaffLink::Above;
            table[lower].barlineLinks &= ~StaffLink::Above;
        }
    }

    void Unlink()
    {
        for (int i = system.first; i < system.end; ++i) {
            table[i].linkFlags &= StaffLink::Line;
            table[i].barlineLinks = 0;
            barlines.onStaves[i].clear();
        }
    }

    const CRunLengthImage& image;
    StaffTable& table;
    const StaffRange system;
    PageBarlines& barlines;
    const int u;
    const SystemGeometry geometry;
    BarlineRow connections;
    std::vector<Stops> stops; // by staff
    Profile columns;
};

} // namespace

void BuildSystemBarlines(const CRunLengthImage& image, StaffTable& table, const StaffRange& system,
                         PageBarlines& barlines)
{
    ConnectionTracer(image, table, system, barlines).Run();
}

} // namespace vx
