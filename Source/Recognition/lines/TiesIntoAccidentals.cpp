// In close print a tie runs into the accidental of another note of the chord, which hides its end. What is left of it
// leads from the first head to the middle of the way and is level there, as only a tie to the next head is.
// Other printers let it stop before the accidental: then there is a whole small arc, which only seems to lead nowhere.

#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/page/RectGeometry.h"

#include <cmath>

namespace vx {

namespace {

// In spaces
constexpr double ShortestWay = 1.5, LongestWay = 7; // from head to head
constexpr double FarthestEnd = 1;                   // from the middle of the heads
constexpr double WidestGap = 0.5;                   // between a head and the end of the tie
constexpr double LeastSag = 0.25, MostSag = 0.75;
constexpr double LongestStoppedWay = 15; // from head to head, where the tie stops before an accidental
constexpr double MostTilt = 0.75;        // of such a tie, between its ends
constexpr double FarthestStart = 2;      // of a tie that stops, from the side of its head, with a dot between them
constexpr double BeyondNextHead = 2.3;   // in a chord of thirds, from the middle of its own
constexpr double NearestHead = 0.8;      // in front of it: otherwise it has reached its end
constexpr double BeforeAccidental = 0.8; // at most
constexpr double LeastInk = 0.8, LeastOfArm = 0.2, LeastInMiddle = 0.2; // that can be seen

constexpr int LeastPercent = 90;   // of the columns in which its course can be seen
constexpr double MostBeside = 1.0; // pixels, from its course

/// The way from a head to the next one at the same position, with accidentals over it.
class WayIntoAccidental
{
public:
    WayIntoAccidental(const StaffGauge& staff, const CRect& left, const CRect& right, std::vector<CRect> accidentals)
        : staff(staff), left(left), right(right), accidentals(std::move(accidentals)), s(staff.space)
    {}

    /// The middle of a tie that bulges down (1) or up (-1).
    std::optional<CPoint> FindTie(int side) const
    {
        for (int gap = 0; gap <= WidestGap * s; gap += 2)
            for (int end = 0; end <= FarthestEnd * s; ++end)
                for (int sag = int(LeastSag * s); sag <= MostSag * s; ++sag)
                    if (IsCourse(gap, side * end, side * sag))
                        return CPoint((left.right + right.left) / 2,
                                      (left.Center().y + right.Center().y) / 2 + side * (end + sag));
        return std::nullopt;
    }

private:
    enum class Sight
    {
        Tie,
        Paper, ///< or the ink of something else
        Accidental,
        Line ///< a barline or a line of the staff, which tells nothing
    };

    Sight At(int x, double y) const
    {
        const int row = int(std::lround(y));
        const auto hides = [&](const CRect& each) {
            return each.left - 1 <= x && x <= each.right && each.top - 1 <= row && row <= each.bottom;
        };
        if (std::any_of(accidentals.begin(), accidentals.end(), hides))
            return Sight::Accidental;
        const Run run = staff.image.ColumnRunAt(x, row);
        if ((run.black && run.Length() >= staff.thickestStroke) || staff.TouchesStaffLine({row - 1, row + 1}, x) >= 0)
            return Sight::Line;
        return run.black && std::abs((run.start + run.end - 1) / 2.0 - y) <= MostBeside ? Sight::Tie : Sight::Paper;
    }

    bool IsCourse(int gap, int end, int sag) const
    {
        const int from = left.right + gap, to = right.left - 1 - gap;
        const double rise = right.Center().y - left.Center().y; // of a staff that is a little aslant
        int hidden = 0, seen = 0, missing = 0, ofArm = 0, inMiddle = 0;
        for (int x = from; x <= to; ++x) {
            const double t = double(x - from) / (to - from);
            const Sight sight = At(x, left.Center().y + rise * t + end + sag * 4 * t * (1 - t));
            const bool isTie = sight == Sight::Tie;
            seen += isTie;
            missing += sight == Sight::Paper;
            hidden += sight == Sight::Accidental;
            ofArm += isTie && t < 0.3;
            inMiddle += isTie && 0.35 < t && t < 0.65;
        }
        return hidden > 0 && seen >= LeastInk * s && 100 * seen >= LeastPercent * (seen + missing) &&
               ofArm >= LeastOfArm * s && inMiddle >= LeastInMiddle * s;
    }

    const StaffGauge& staff;
    const CRect left, right;
    const std::vector<CRect> accidentals;
    const int s;
};

/// The next head at the same position; null when it has an accidental of its own, since then it is another note.
const CLocNote* PartnerOf(const std::vector<CLocStem*>& stems, size_t stem, const CLocNote& head)
{
    while (stem-- > 0)
        for (const CLocNote& note : stems[stem]->notes)
            if (note.position == head.position && note.headRect.left > head.headRect.right)
                return note.HasAccidental() ? nullptr : &note;
    return nullptr;
}

/// How far a tie is from the middle of the head at which it begins; none when it can't begin there.
std::optional<int> DistanceFrom(const CRect& head, const CArcheInfo& tie, int space)
{
    const int distance = (tie.start.y - head.Center().y) * (tie.convexDown ? 1 : -1);
    const bool isBeside = head.left <= tie.start.x && tie.start.x <= head.right + FarthestStart * space;
    return isBeside && distance >= 0 && distance <= BeyondNextHead * space ? std::optional(distance) : std::nullopt;
}

/// Its ends are given half a space off the heads, where those of other ties are.
CArcheInfo TieBetween(const StaffGauge& staff, const CRect& left, const CRect& right, int apex, int side)
{
    CArcheInfo tie;
    tie.kind = CArcheInfo::Tie;
    tie.staff = staff.index;
    tie.betweenNotes = tie.alongLine = true;
    tie.convexDown = side > 0;
    tie.start = {left.right, left.Center().y + side * staff.space / 2};
    tie.end = {right.left, right.Center().y + side * staff.space / 2};
    const int third = (tie.end.x - tie.start.x) / 3;
    tie.apexRect = {tie.start.x + third, apex - 1, tie.end.x - third, apex + 1};
    tie.UpdateInnerRect();
    return tie;
}

} // namespace

/// Leads the ties that stop before an accidental to the heads behind it. They belong to the nearest head that stays in
/// the next chord, as the note whose accidental that is cannot be tied.
void CLongSymbolRecognizer::LeadTiesPastAccidentals(const StaffGauge& staff)
{
    const std::vector<CLocStem*> stems = set.StaffData(staff.index).StemOrder();
    const int s = staff.space;
    const auto stopsBefore = [&](const CArcheInfo& tie, const CRect& head) {
        return tie.end.x < head.left - NearestHead * s &&
               std::any_of(stems.begin(), stems.end(), [&](const CLocStem* stem) {
                   return std::any_of(stem->notes.begin(), stem->notes.end(), [&](const CLocNote& note) {
                       const int gap = note.accRect.left - tie.end.x;
                       return note.HasAccidental() && std::abs(note.headRect.left - head.left) <= 3 * s / 2 &&
                              gap >= -s / 4 && gap <= BeforeAccidental * s && note.accRect.right <= head.left + s / 4 &&
                              note.accRect.top - s / 2 <= tie.end.y && tie.end.y <= note.accRect.bottom + s / 2;
                   });
               });
    };
    for (CArcheInfo& arc : arcs) {
        if (arc.IsHairpin() || arc.staff != staff.index || std::abs(arc.end.y - arc.start.y) > MostTilt * s)
            continue;
        std::optional<int> nearest;
        CArcheInfo whole;
        for (size_t stem = stems.size(); stem-- > 0;)
            for (const CLocNote& head : stems[stem]->notes) {
                const std::optional<int> distance = DistanceFrom(head.headRect, arc, s);
                if (!distance || (nearest && *nearest <= *distance))
                    continue;
                const CLocNote* partner = PartnerOf(stems, stem, head);
                if (partner == nullptr || !stopsBefore(arc, partner->headRect) ||
                    partner->headRect.left - head.headRect.right > LongestStoppedWay * s)
                    continue;
                nearest = distance;
                whole = TieBetween(staff, head.headRect, partner->headRect, arc.apexRect.Center().y,
                                   arc.convexDown ? 1 : -1);
            }
        if (nearest)
            arc = whole;
    }
}

void CLongSymbolRecognizer::FindTiesIntoAccidentals(const StaffGauge& staff)
{
    const std::vector<CLocStem*> stems = set.StaffData(staff.index).StemOrder(); // from right to left
    const int s = staff.space;
    const auto accidentalsIn = [&](const CRect& area) {
        std::vector<CRect> accidentals;
        for (const CLocStem* stem : stems)
            for (const CLocNote& note : stem->notes)
                if (note.HasAccidental() && RectsOverlap(note.accRect, area))
                    accidentals.push_back(note.accRect);
        return accidentals;
    };
    for (size_t stem = stems.size(); stem-- > 0;)
        for (const CLocNote& head : stems[stem]->notes) {
            const CLocNote* partner = PartnerOf(stems, stem, head);
            if (partner == nullptr)
                continue;
            const CRect left = head.headRect, right = partner->headRect;
            const int reach = int((FarthestEnd + MostSag) * s), way = right.left - left.right;
            if (way < ShortestWay * s || way > LongestWay * s)
                continue;
            const std::vector<CRect> accidentals =
                accidentalsIn({left.right, left.Center().y - reach, right.left, left.Center().y + reach});
            if (accidentals.empty())
                continue;
            const WayIntoAccidental between(staff, left, right, accidentals);
            for (const int side : {-1, 1}) {
                const std::optional<CPoint> middle = between.FindTie(side);
                const auto isKnown = [&](const CArcheInfo& arc) {
                    return !arc.IsHairpin() && arc.start.x < middle->x && middle->x < arc.end.x &&
                           std::abs(arc.YAt(middle->x) - middle->y) <= s / 2;
                };
                if (middle && std::none_of(arcs.begin(), arcs.end(), isKnown))
                    AddArc(TieBetween(staff, left, right, middle->y, side));
            }
        }
}

} // namespace vx
