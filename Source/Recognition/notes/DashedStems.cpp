// Worn print leaves only dashes of thin stems, too short for the search for strokes. But a solid head must have a stem:
// where one has none, what is printed in line with its side is followed across the gaps. Half notes look like letters
// and accidentals: the networks have to know them. They also have to know a head that has lost all of its stem, and
// then it gets the one that it must have had.

#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/notes/StemCandidateList.h"

namespace vx {

namespace {

// In spaces
constexpr double RowsFromMiddle = 0.25;               // where a head is as wide on a line as in a space
constexpr double NarrowestRow = 0.7, WidestRow = 1.7; // of a head
constexpr double LeastInCommon = 0.5;                 // of these rows
constexpr double LowestHead = 0.65, HighestChord = 4; // in its middle column: thick barlines are longer
constexpr double ShortestStem = 2, LongestStem = 4.5; // from the middle of the head
constexpr double UsualStem = 3;                       // the same, where a word follows
constexpr double WholeStem = 1.8;                     // of a known one, beyond the head
constexpr double LongestGap = 1.2;
constexpr double NearestBeam = 1.5;                   // to the middle of the head
constexpr double LeastBeam = 0.3, ReachOfBeam = 0.75; // its thickness, and to one side at least
constexpr double LeastBeamToLine = 1.7;               // as often as thick as a staff line
// Per cent of the rows that no staff line crosses
constexpr int LeastInk = 35, LeastInkToBeam = 12;

constexpr int OutermostLedgerLines = 5;

class DashedStemSearch
{
public:
    explicit DashedStemSearch(const StaffLocData& staff)
        : staff(staff), image(staff.owner.Image()), space(staff.context.Space()),
          lineThickness(double(staff.context.LineSum()) / std::max(staff.context.LineCount(), 1)),
          widest(std::max(int(lineThickness) + 2, space / 4))
    {}

    std::vector<CRect> Find() const
    {
        std::vector<CRect> stems;
        const int steps = 2 * staff.context.LineCount() - 2, beyond = 2 * OutermostLedgerLines;
        const int left = staff.context.record->xStart, right = staff.context.record->xEnd;
        for (int step = -beyond; step <= steps + beyond; ++step)
            for (int x = left + space; x < right;) {
                const int y = StaffStepY(staff.context.LinesAt(x), step);
                const CRect solid = HeadAt(x, y), head = solid.IsEmpty() ? RingAt(x, y) : solid;
                x = head.IsEmpty() ? x + std::max(space / 3, 1) : head.right + 1;
                if (head.IsEmpty() || HasWholeStem(head) || staff.owner.NearestStaff(head) != &staff || IsOfSign(head))
                    continue;
                const Dashes down = Follow(head, true), up = Follow(head, false);
                const Dashes& best = up.ink > down.ink ? up : down;
                const bool isSolid = !solid.IsEmpty(), hasDashes = best.ink > 0;
                if ((hasDashes ? !LeadsThroughText(head, best.stem) : !IsInWord(head.Center()) && !HasStemNear(head)) &&
                    ((isSolid && hasDashes) || IsHeadToNetworks(head, isSolid)))
                    stems.push_back(hasDashes ? best.stem : LostStem(head));
            }
        return stems;
    }

private:
    struct Dashes
    {
        CRect stem;
        int ink = 0; ///< per cent
        bool meetBeam = false;
    };

    /// The box of a solid patch of the size of a head, whose middle lies in that row.
    CRect HeadAt(int x, int y) const
    {
        const int dy = std::max(int(RowsFromMiddle * space), int(lineThickness / 2 + 2)); // clear of a line
        const Run upper = image.RowRunAt(x, y - dy), lower = image.RowRunAt(x, y + dy);
        const auto isRow = [&](const Run& run) {
            return run.black && run.Length() >= NarrowestRow * space && run.Length() <= WidestRow * space;
        };
        const int common = std::min(upper.end, lower.end) - std::max(upper.start, lower.start);
        if (!isRow(upper) || !isRow(lower) || common < LeastInCommon * space)
            return {};
        const Run column =
            image.ColumnRunAt((std::min(upper.end, lower.end) + std::max(upper.start, lower.start)) / 2, y);
        if (!column.black || column.Length() < LowestHead * space || column.Length() > HighestChord * space)
            return {};
        return {std::min(upper.start, lower.start), y - space / 2, std::max(upper.end, lower.end), y + space / 2};
    }

    /// The same for the rim of a half note.
    CRect RingAt(int x, int y) const
    {
        const int dy = std::max(int(RowsFromMiddle * space), int(lineThickness / 2 + 2));
        const auto rowAt = [&](int row) {
            const Run first = image.RowRunAt(x, row), left = first.black ? first : image.RowRunAt(first.end, row);
            if (left.start > x + space / 2 || left.Length() >= NarrowestRow * space)
                return Span();
            const Run hole = image.RowRunAt(left.end, row), right = image.RowRunAt(hole.end, row);
            const int width = right.end - left.start;
            return hole.Length() < NarrowestRow * space && right.Length() < NarrowestRow * space &&
                           width >= NarrowestRow * space && width <= WidestRow * space
                       ? Span{left.start, right.end}
                       : Span();
        };
        const Span upper = rowAt(y - dy), lower = rowAt(y + dy);
        if (upper.IsEmpty() || lower.IsEmpty() ||
            std::min(upper.end, lower.end) - std::max(upper.first, lower.first) < LeastInCommon * space)
            return {};
        return {std::min(upper.first, lower.first), y - space / 2, std::max(upper.end, lower.end), y + space / 2};
    }

    bool IsOfSign(const CRect& head) const
    {
        const CLocMgrSet& set = staff.owner;
        CRect sign = head;
        return set.clefs.HasIntersecting(sign) || set.trash.HasIntersecting(sign) || set.HasDynamicOrPedalAt(sign);
    }

    /// Strokes of letters above each other are dashes, too.
    bool LeadsThroughText(const CRect& head, const CRect& stem) const
    {
        const int x = stem.Center().x;
        for (const int y : {head.Center().y, stem.Center().y, stem.top, stem.bottom})
            if (IsInWord({x, y}))
                return true;
        return false;
    }

    bool IsInWord(CPoint point) const
    {
        const int side = std::max(space / 3, 2);
        return LiesInTextBesideStaff(staff.owner,
                                     CRect(CPoint(point.x - side / 2, point.y - side / 2), CSize(side, side)));
    }

    /// Or is it the strokes of a tremolo, through the middle of which a stem goes?
    bool HasWholeStem(const CRect& head) const
    {
        CRect around = head;
        around.Grow(2, 0);
        return AnyStem([&](const CLocStem& stem) {
            const int above = head.top - stem.stemRect.top, below = stem.stemRect.bottom - head.bottom;
            const bool crosses =
                std::min(above, below) > 0 && 4 * std::abs(stem.stemRect.Center().x - head.Center().x) <= head.Width();
            return RectsMeet(stem.stemRect, around) && (crosses || std::max(above, below) >= WholeStem * space);
        });
    }

    /// Be it a short one, or that of the next head in a chord.
    bool HasStemNear(const CRect& head) const
    {
        CRect around = head;
        around.Grow(2, space);
        return AnyStem([&](const CLocStem& stem) { return RectsMeet(stem.stemRect, around); });
    }

    template <class Condition>
    bool AnyStem(Condition condition) const
    {
        for (int index = 0; index < staff.owner.StaffCount(); ++index) // One between two staves may be the other's.
            if (const auto& stems = staff.owner.StaffData(index).stems;
                std::any_of(stems.begin(), stems.end(), condition))
                return true;
        return false;
    }

    /// What is printed below the left side of a head, or above the right one.
    Dashes Follow(const CRect& head, bool down) const
    {
        Dashes best;
        const int side = down ? head.left : head.right - 1;
        for (int x = side - 1; x <= side + 1; ++x) {
            const Dashes found = FollowColumn(head, x, down, LongestGap);
            const int length = down ? found.stem.bottom - head.Center().y : head.Center().y - found.stem.top;
            if (found.ink > best.ink && length >= ShortestStem * space &&
                found.ink >= (found.meetBeam ? LeastInkToBeam : LeastInk))
                best = found;
        }
        return best;
    }

    Dashes FollowColumn(const CRect& head, int x, bool down, double longestGap) const
    {
        const int towards = down ? 1 : -1, first = down ? head.bottom : head.top - 1, middle = head.Center().y;
        int rows = 0, rowsToEnd = 0, ink = 0, gap = 0, end = first;
        bool meetsBeam = false;
        for (int y = first; !meetsBeam && std::abs(y - middle) <= LongestStem * space && gap <= longestGap * space;
             y += towards) {
            const Run row = DarkRow(x, y);
            const bool isDash = row.black && row.Length() <= widest;
            if (isDash && gap > 0 && std::abs(y - middle) >= UsualStem * space && IsInWord({x, y})) // beyond its end
                break;
            meetsBeam = row.black && !isDash && std::abs(y - middle) >= NearestBeam * space && IsBeam(row, x, y);
            if (isDash || !row.black) // else a line of the staff
                ++rows, ink += isDash, gap = isDash ? 0 : gap + 1;
            if (isDash || meetsBeam)
                end = y, rowsToEnd = rows;
        }
        if (meetsBeam)
            end = OuterEdge(x, end, towards);
        return {StemTo(end, head, x, down), rowsToEnd > 0 ? 100 * ink / rowsToEnd : 0, meetsBeam};
    }

    CRect StemTo(int end, const CRect& head, int x, bool down) const
    {
        return {x, down ? head.top : end, x + std::max(staff.context.stemWidth, 2), down ? end + 1 : head.bottom};
    }

    /// One of them takes the bars of rests for solid heads, the other the hooks of old quarter rests.
    bool IsHeadToNetworks(const CRect& head, bool isSolid) const
    {
        using namespace trevakin::SymbolCode;
        if (staff.owner.engine == nullptr)
            return false;
        const trevakin::Trevakin& engine = *staff.owner.engine;
        return engine.RecognizeMusicalSymbol(RectToXYWH(head))->code == (isSolid ? FilledHeadAlone : HollowHeadAlone) &&
               engine.RecognizeSolidNotehead(NetSquare(head, space)).code == (isSolid ? FilledNotehead : Notehead);
    }

    /// It led to a beam, or else to where something is left of it, or as most stems do, towards the middle of the
    /// staff.
    CRect LostStem(const CRect& head) const
    {
        const Dashes below = FollowColumn(head, head.left, true, LongestStem),
                     above = FollowColumn(head, head.right - 1, false, LongestStem);
        if (below.meetBeam || above.meetBeam)
            return below.meetBeam ? below.stem : above.stem;
        const StaffSegment lines = staff.context.LinesAt(head.Center().x);
        const bool down =
            below.ink != above.ink ? below.ink > above.ink : 2 * head.Center().y <= lines.Top() + lines.Bottom();
        const int length = int(UsualStem * space), middle = head.Center().y;
        return StemTo(down ? middle + length : middle - length, head, down ? head.left : head.right - 1, down);
    }

    Run DarkRow(int x, int y) const
    {
        for (const int dx : {0, 1, -1})
            if (const Run run = image.RowRunAt(x + dx, y); run.black)
                return run;
        return {};
    }

    /// Of all lines of a beam: a stem goes through to the last one.
    int OuterEdge(int x, int y, int towards) const
    {
        int edge = y;
        for (int gap = 0; gap <= sizes::WidestGapOfBeams * space; ++gap, y += towards)
            if (const Run row = DarkRow(x, y); row.black && IsBeam(row, x, y))
                edge = y, gap = 0;
        return edge;
    }

    bool IsBeam(const Run& row, int x, int y) const
    {
        if (CRect letter(x, y, x + 1, y + 1); staff.owner.HasDynamicOrPedalAt(letter)) // an m is as wide and as dark
            return false;
        const int reach = int(ReachOfBeam * space);
        const double leastBeam = std::max(LeastBeam * space, LeastBeamToLine * lineThickness);
        for (const int side : {-1, 1})
            if (image.ColumnRunAt(x + side * reach, y).black &&
                image.ColumnRunAt(x + side * reach / 2, y).Length() >= leastBeam &&
                (side < 0 ? x - row.start : row.end - x) >= reach)
                return true;
        return false;
    }

    const StaffLocData& staff;
    const CRunLengthImage& image;
    const int space;
    const double lineThickness;
    const int widest;
};

} // namespace

std::vector<CRect> FindDashedStems(const StaffLocData& staff)
{
    return staff.context.LineCount() > 5 ? std::vector<CRect>() : DashedStemSearch(staff).Find();
}

void AddDashedStems(StaffLocData& staff, const std::vector<CRect>& dashed)
{
    for (CRect stem : dashed) {
        for (int i = staff.StemCount() - 1; i >= 0; --i) { // takes in the dashes that were long enough
            const CRect dash = staff.stems[i].stemRect;
            CRect around = stem;
            around.Grow(2, 2);
            if (!RectsMeet(dash, around))
                continue;
            stem = {dash.left, std::min(stem.top, dash.top), dash.right, std::max(stem.bottom, dash.bottom)};
            staff.RemoveStemAt(i);
        }
        staff.InsertStem(CLocStem::At(stem));
    }
}

} // namespace vx
