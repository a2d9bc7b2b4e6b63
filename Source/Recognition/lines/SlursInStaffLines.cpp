/*
 * Looks at each pair of neighbouring chords whose stems point the same way, on the side of the
 * heads away from the stems. There it searches the thin strokes for one that starts near a head
 * and leads outwards into a staff line. That line then stands for the top of the slur, and the arc
 * is built from the two heads and its row, not from the stroke itself.
 */
#include "Recognition/lines/SlursInStaffLines.h"

#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinStrokes.h"
#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

namespace {

// In spaces
constexpr double FarthestNextNote = 4; // from head to head
constexpr double FarthestAcross = 0.7,
                 FarthestOut = 1; // of the arm's free end, from the middle and the edge of its head
constexpr double ShortestArm = 0.6, LeastRise = 0.25;
constexpr double SearchedOut = 1.8;

/// The slur over two heads, or below them (1), of which one arm shows.
class HalfHiddenSlur
{
public:
    HalfHiddenSlur(const StaffGauge& staff, const CRect& left, const CRect& right, int side)
        : staff(staff), left(left), right(right), side(side), s(staff.space)
    {}

    std::optional<CArcheInfo> Find() const
    {
        // The region begins at the head edge that lies farther in and ends 1.8 spaces beyond the
        // outer one. With side 1, a space of 10 and bottoms at 100 and 105, it covers rows 100 to
        // 123. For side -1 the two come in reverse order, hence Normalize.
        const int inner = side > 0 ? std::min(left.bottom, right.bottom) : std::max(left.top, right.top);
        const int outer = side > 0 ? std::max(left.bottom, right.bottom) : std::min(left.top, right.top);
        CRect region(left.Center().x - s / 2, inner, right.Center().x + s / 2, outer + int(side * SearchedOut * s));
        region.Normalize();
        for (const ThinStroke& stroke : FindThinStrokes(staff, region)) {
            const ArcSegment chord = stroke.Chord();
            if (chord.from.x < region.left || chord.to.x > region.right || stroke.Width() < ShortestArm * s)
                continue;
            // The left arm has its free end at the start of the chord, the right arm at its end.
            // The first stroke that fits either way decides.
            std::optional<int> line = LineBehind(stroke, chord.from, chord.to, left);
            if (!line)
                line = LineBehind(stroke, chord.to, chord.from, right);
            if (line)
                return SlurWithTopAt(*line);
        }
        return std::nullopt;
    }

private:
    int EdgeOf(const CRect& head) const { return side > 0 ? head.bottom : head.top; }

    /// The row of the staff line into which an arm leads that begins at the head; none when it is no such arm.
    std::optional<int> LineBehind(const ThinStroke& stroke, CPoint free, CPoint end, const CRect& head) const
    {
        // Multiplied by side, both grow away from the heads. Above a head with its top at 100, an
        // arm from row 95 to row 85 has out 5 and rise 10.
        const int out = (free.y - EdgeOf(head)) * side, rise = (end.y - free.y) * side;
        if (std::abs(free.x - head.Center().x) > FarthestAcross * s || out < -s / 4 || out > FarthestOut * s ||
            rise < LeastRise * s || stroke.Bulge() * side < 0)
            return std::nullopt;
        const int reach = staff.line + 1, line = staff.TouchesStaffLine({end.y - reach, end.y + reach}, end.x);
        const bool clearsBothHeads = (line - EdgeOf(left)) * side > 0 && (line - EdgeOf(right)) * side > 0;
        // The test for -1 cannot be dropped: above the heads, a row of -1 would seem to clear
        // both.
        return line >= 0 && clearsBothHeads ? std::optional(line) : std::nullopt;
    }

    CArcheInfo SlurWithTopAt(int line) const
    {
        CArcheInfo slur;
        slur.staff = staff.index;
        slur.followed = true;
        slur.convexDown = side > 0;
        // The ends lie halfway between head and line: an edge at 100 and a line at 120 give 110.
        // The apex takes the middle third of the width.
        slur.start = {left.Center().x, (EdgeOf(left) + line) / 2};
        slur.end = {right.Center().x, (EdgeOf(right) + line) / 2};
        const int third = (slur.end.x - slur.start.x) / 3;
        slur.apexRect = {slur.start.x + third, line - 1, slur.end.x - third, line + 1};
        slur.UpdateInnerRect();
        return slur;
    }

    const StaffGauge& staff;
    const CRect left, right;
    const int side;
    const int s;
};

} // namespace

std::vector<CArcheInfo> FindSlursInStaffLines(const StaffGauge& staff, const std::vector<CLocStem*>& stems,
                                              const std::vector<CArcheInfo>& known)
{
    std::vector<CArcheInfo> found;
    const CLocStem* last = nullptr;
    for (auto next = stems.rbegin(); next != stems.rend(); ++next) {
        const CLocStem* stem = *next;
        if (stem->notes.IsEmpty())
            continue;
        // Done before the checks, so a stem that fails them still parts its neighbours. Stems
        // without notes were skipped above and part nothing.
        const CLocStem* before = std::exchange(last, stem);
        if (before == nullptr || before->stemless || stem->stemless || before->pointsDown != stem->pointsDown)
            continue;
        const int side = stem->pointsDown ? -1 : 1, gap = stem->notesRect.left - before->notesRect.right;
        const auto outermost = [side](const CLocStem& chord) {
            // The order is reversed, so the minimum is the head farthest out: of tops 80 and 100,
            // side 1 takes 100 and side -1 takes 80. The chord must not be empty.
            return std::min_element(chord.notes.begin(), chord.notes.end(),
                                    [side](const CLocNote& a, const CLocNote& b) {
                                        return side * a.headRect.top > side * b.headRect.top;
                                    })
                ->headRect;
        };
        const CRect left = outermost(*before), right = outermost(*stem);
        // An arc on the same side that overlaps the space between the heads is enough, even a
        // longer one over many notes.
        const bool isKnown = std::any_of(known.begin(), known.end(), [&](const CArcheInfo& arc) {
            return !arc.IsHairpin() && arc.staff == staff.index && arc.convexDown == (side > 0) &&
                   arc.start.x < right.left && left.right < arc.end.x;
        });
        if (gap < 0 || gap > FarthestNextNote * staff.space || isKnown)
            continue;
        if (const std::optional<CArcheInfo> slur = HalfHiddenSlur(staff, left, right, side).Find())
            found.push_back(*slur);
    }
    return found;
}

} // namespace vx
