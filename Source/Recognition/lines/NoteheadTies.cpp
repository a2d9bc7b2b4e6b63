// Short ties have no run that is long enough for a seed. They are looked for between heads at the same position, and
// confirmed by a network.

#include "Recognition/lines/ArcStrokes.h"
#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/page/RegionFill.h"

namespace vx {

namespace {

constexpr int LeastPartOfArm = 6; // of the width of a tie

/// Tests the runs above or below two heads for being the apex of a tie between them.
class TieSearch
{
public:
    TieSearch(const StaffGauge& staff, const XYWHRect& left, const XYWHRect& right, int dy)
        : staff(staff), image(staff.image), left(left), right(right), dy(dy)
    {}

    CRect Area() const
    {
        const int reach = (3 * staff.space + 1) / 2;
        return image.Clipped({left.CentreX(), dy > 0 ? left.y - reach : left.CentreY() + 1, right.CentreX() + 1,
                              (dy > 0 ? right.CentreY() : right.Bottom() + reach) + 1});
    }

    /// None either for a tie that an earlier run has given.
    std::optional<CArcheInfo> TieFromRun(const Run& run, int y)
    {
        const auto isThin = [&](int x) { return image.ColumnRunAt(x, y).Length() < staff.thickestStroke; };
        if (run.Length() < (staff.space + 1) / 2 || !isThin(run.start) || !isThin(run.end - 1))
            return std::nullopt;
        const std::pair ends(TraceTieEnd({run.start, y}, -1), TraceTieEnd({run.end - 1, y}, 1));
        if (!AcceptTie(run, y, ends.first, ends.second) || std::count(found.begin(), found.end(), ends) > 0)
            return std::nullopt;
        found.push_back(ends);

        CArcheInfo tie;
        tie.kind = CArcheInfo::Tie;
        tie.betweenNotes = true;
        tie.convexDown = dy < 0;
        tie.apexRect = ApexRect(staff, {run.start, y, run.end, y}, dy);
        std::tie(tie.start, tie.end) = ends;
        tie.UpdateInnerRect();
        tie.staff = staff.StaffForSymbol(-dy, {tie.apexRect.left, tie.apexRect.Center().y});
        return tie;
    }

private:
    struct Column
    {
        int x;
        Interval rows;
    };

    Interval RowsAt(CPoint point) const
    {
        const Run run = image.ColumnRunAt(point.x, point.y);
        return {run.start, run.end - 1};
    }
    bool IsOnLine(const Column& column) const { return staff.TouchesStaffLine(column.rows, column.x) >= 0; }
    int InnerEdge(const Column& column) const { return dy > 0 ? column.rows.last : column.rows.first; }
    CPoint EndAt(const Column& column) const { return {column.x, InnerEdge(column)}; }

    CPoint TraceTieEnd(CPoint from, int dx)
    {
        const int lookBack = std::max(3, (2 * staff.space + 5) / 10);
        GrowingStroke stroke(image, from.x, RowsAt(from), dx);
        history.assign(1, {stroke.x, stroke.Rows()});
        bool wasOnLine = IsOnLine(history.back());
        while (stroke.Step()) {
            if (wasOnLine)
                stroke.KeepOnlyOuterRun(dy); // or it would run along the line
            if (stroke.Thickness() >= staff.thickestStroke && !JumpPastLine(stroke))
                break;
            const Column column{stroke.x, stroke.Rows()};
            const bool onLine = IsOnLine(column);
            if (onLine && wasOnLine && (InnerEdge(history.back()) - InnerEdge(column)) * dy >= staff.line)
                break; // only the line is left

            const auto earlier = std::find_if(history.rbegin(), history.rend(),
                                              [&](const Column& each) { return (column.x - each.x) * dx >= lookBack; });
            if (earlier != history.rend() && (column.rows.first - earlier->rows.first) * dy <= 0 &&
                (column.rows.last - earlier->rows.last) * dy <= 0)
                return EndAt(*earlier); // it goes no further away from the apex
            history.push_back(column);
            wasOnLine = onLine;
        }
        return EndAt(history.back());
    }

    /// Where the tie and a staff line are thick together, goes on to where they are thin again.
    bool JumpPastLine(GrowingStroke& stroke) const
    {
        for (int steps = (staff.space + 1) / 2; steps > 0 && stroke.Step(); --steps)
            if (stroke.Thickness() < staff.thickestStroke && IsOnLine({stroke.x, stroke.Rows()}))
                return true;
        return false;
    }

    bool AcceptTie(const Run& run, int y, CPoint start, CPoint end) const
    {
        const int shortestArm = std::min((2 * staff.space + 5) / 10, (end.x - start.x) / LeastPartOfArm);
        if (end.x - start.x > staff.height || start.x < left.x || end.x >= right.Right() ||
            run.start - start.x < shortestArm || end.x - (run.end - 1) < shortestArm)
            return false;
        const int drop = std::min((start.y - y) * dy, (end.y - y) * dy);
        const auto [top, bottom] = std::minmax({start.y, end.y, y});
        const CPoint middle((start.x + end.x) / 2, (top + bottom) / 2);
        if (drop < staff.space / 6 || IsInHead(middle) || IsStrokeOfAccidental(start, end) ||
            (drop < staff.space / 3 && IsInAccidental(middle)))
            return false;
        return drop >= staff.space / 4 || !IsOnLine({start.x, RowsAt(start)}) || !IsOnLine({end.x, RowsAt(end)});
    }

    template <class Test>
    bool AnyNote(Test test) const
    {
        for (int index = 0; index < staff.set.StaffCount(); ++index)
            for (const CLocStem& stem : staff.set.StaffData(index).stems)
                if (std::any_of(stem.notes.begin(), stem.notes.end(), test))
                    return true;
        return false;
    }

    bool IsInHead(CPoint point) const
    {
        return AnyNote([&](const CLocNote& note) { return note.headRect.Contains(point); });
    }

    /// The strokes of a sharp and the line of the staff that it touches look like a tie.
    bool IsInAccidental(CPoint point) const
    {
        return AnyNote([&](const CLocNote& note) {
            CRect core = note.accRect;
            core.Shrink(core.Width() / 4, 0);
            return note.HasAccidental() && core.Contains(point);
        });
    }

    /// A tie may run into the accidental of another note, but most of it lies before that.
    bool IsStrokeOfAccidental(CPoint start, CPoint end) const
    {
        return (IsInAccidental(start) || IsInAccidental(end)) && AnyNote([&](const CLocNote& note) {
                   const int shared = std::min(end.x, note.accRect.right) - std::max(start.x, note.accRect.left);
                   return note.HasAccidental() && 2 * shared > end.x - start.x &&
                          (note.accRect.Contains(start) || note.accRect.Contains(end));
               });
    }

    const StaffGauge& staff;
    const CRunLengthImage& image;
    const XYWHRect left;
    const XYWHRect right;
    const int dy;
    std::vector<Column> history;
    std::vector<std::pair<CPoint, CPoint>> found;
};

bool NetworkSeesTie(const StaffGauge& staff, const CArcheInfo& tie)
{
    const CPoint centre = tie.innerRect.Center();
    const XYWHRect square{centre.x - staff.height / 2, centre.y - staff.height / 2, staff.height, staff.height};
    return staff.set.engine != nullptr && staff.set.IsInsidePage(square) &&
           staff.set.engine->RecognizeShortTie(square).code ==
               (tie.convexDown ? trevakin::SymbolCode::TieBelow : trevakin::SymbolCode::TieAbove);
}

/// Beside a flag the network sees no tie. A flat arch that touches nothing, with its ends at one height, is none of the
/// other signs that stand between two equal notes.
bool IsLoneArch(const StaffGauge& staff, const CArcheInfo& tie)
{
    const int slack = std::max(2, staff.space / 8), width = tie.end.x - tie.start.x;
    CPoint apex = tie.apexRect.Center();
    if (const Run paper = staff.image.ColumnRunAt(apex.x, apex.y); !paper.black) // below its thin stroke
        apex.y = tie.convexDown ? paper.end : paper.start - 1;
    if (std::abs(tie.start.y - tie.end.y) > slack || std::abs(tie.start.x + tie.end.x - 2 * apex.x) > 2 * slack)
        return false;
    const CRect area = staff.image.Clipped(
        {tie.start.x - staff.space, apex.y - staff.space, tie.end.x + staff.space, apex.y + staff.space});
    const trevakin::Image ink = MakeInkImage(staff.image, area);
    const XYWHRect glyph = RegionFill(ink).Fill({apex.x - area.left, apex.y - area.top});
    return glyph.width >= width && glyph.width <= width + 2 * slack && glyph.height <= staff.space / 2;
}

/// The nearest head right of a head that has its position; null when there is none within the reach of a short tie.
const CLocNote* PartnerOf(const StaffGauge& staff, const std::vector<CLocStem*>& stems, size_t stem,
                          const CLocNote& head)
{
    while (stem-- > 0)
        for (const CLocNote& note : stems[stem]->notes)
            if (note.position == head.position &&
                std::abs(head.headRect.right - 1 - note.headRect.left) <= staff.space + staff.height)
                return &note;
    return nullptr;
}

} // namespace

void CLongSymbolRecognizer::FindNoteheadTies(const StaffGauge& staff)
{
    const auto search = [&](const CRect& left, const CRect& right) {
        for (const Pass pass : {Downward, Upward})
            FindTieBetween(staff, RectToXYWH(left), RectToXYWH(right), pass);
    };
    std::vector<CLocStem*> stems = set.StaffData(staff.index).StemOrder(); // from right to left
    stems.erase(std::remove_if(stems.begin(), stems.end(), [](const CLocStem* stem) { return stem->notes.IsEmpty(); }),
                stems.end());
    if (stems.empty())
        return;
    for (size_t stem = stems.size(); stem-- > 0;)
        for (const CLocNote& note : stems[stem]->notes)
            if (const CLocNote* partner = PartnerOf(staff, stems, stem, note))
                search(note.headRect, partner->headRect);

    // Ties from the line before, and into the next one
    for (const CLocNote& note : stems.back()->notes)
        search(note.headRect.Moved({-staff.height, 0}), note.headRect);
    for (const CLocNote& note : stems.front()->notes)
        search(note.headRect, note.headRect.Moved({staff.height, 0}));
}

void CLongSymbolRecognizer::FindTieBetween(const StaffGauge& staff, const XYWHRect& left, const XYWHRect& right,
                                           Pass pass)
{
    TieSearch search(staff, left, right, pass);
    const CRect area = search.Area();
    const auto isSame = [&](const CArcheInfo& arc, const CArcheInfo& tie) {
        const int slack = staff.space / 4;
        return !arc.IsHairpin() && arc.convexDown == tie.convexDown && std::abs(arc.start.x - tie.start.x) <= slack &&
               std::abs(arc.end.x - tie.end.x) <= slack;
    };
    const auto take = [&](const CArcheInfo& tie) {
        const auto known = std::find_if(arcs.begin(), arcs.end(), [&](const CArcheInfo& arc) {
            return MostlyOverlaps(arc.innerRect, tie.innerRect);
        });
        // Of an arc that its run alone has given, the notes at its ends say that it is none of the other strokes.
        const bool isNews = known == arcs.end() || (!known->betweenNotes && isSame(*known, tie));
        if (!isNews || !(NetworkSeesTie(staff, tie) || IsLoneArch(staff, tie)))
            return;
        if (known == arcs.end())
            AddArc(tie);
        else
            *known = tie;
    };
    for (int y = pass == Downward ? area.top : area.bottom - 1; area.top <= y && y < area.bottom; y += pass)
        staff.image.ForEachBlackRunOfRow(y, area.left, area.right, [&](const Run& run) {
            if (run.start < area.left || run.end > area.right)
                return;
            if (const std::optional<CArcheInfo> tie = search.TieFromRun(run, y))
                take(*tie);
        });
}

} // namespace vx
