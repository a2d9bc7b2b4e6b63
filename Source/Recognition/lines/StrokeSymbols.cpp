// What the seeds cannot give. A short or steep symbol has no long run, the apex of an arc may lie in a staff line, and
// an arm that is traced by rows ends at the first stem. So the thin strokes of the staff are followed by columns, too:
// a bent one completes an arc or is a new one, and two straight ones that meet are a hairpin.

#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinStrokes.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <cmath>

namespace vx {

namespace {

// In spaces
constexpr double LeastBulge = 0.13, DeepestDent = 0.1;
constexpr double ShortArc = 5;                               // letters and signs have such curves too
constexpr double FarthestAcross = 1.6, FarthestFromNote = 2; // the end of a short arc
constexpr double NarrowestWedge = 2.3;                       // an accent is narrower
constexpr double LeastMouth = 0.5, WidestMouth = 2.5, WidestTip = 0.3;

// Of the length of an arc's chord
constexpr double LeastBulgeOfLength = 0.015, MostBulgeOfLength = 0.4;
constexpr double SteepestChord = 1.3;

bool IsStraight(const StaffGauge& staff, const ThinStroke& stroke)
{
    return std::abs(stroke.Bulge()) < std::max(LeastBulge * staff.space, LeastBulgeOfLength * stroke.Chord().Length());
}

bool IsBentLikeArc(const StaffGauge& staff, const ThinStroke& stroke)
{
    const ArcSegment chord = stroke.Chord();
    const double bulge = std::abs(stroke.Bulge());
    return !IsStraight(staff, stroke) && bulge <= MostBulgeOfLength * chord.Length() &&
           std::abs(chord.to.y - chord.from.y) <= SteepestChord * stroke.Width() &&
           stroke.Dent() <= std::min(bulge / 2, 1 + DeepestDent * staff.space + bulge / 10);
}

CArcheInfo ArcOf(const StaffGauge& staff, const ThinStroke& stroke)
{
    CArcheInfo arc;
    arc.convexDown = stroke.Bulge() > 0;
    arc.start = stroke.Chord().from;
    arc.end = stroke.Chord().to;
    const int side = arc.convexDown ? 1 : -1;
    const double apex = std::max_element(stroke.points.begin(), stroke.points.end(), [side](auto a, auto b) {
                            return side * a.y < side * b.y;
                        })->y;
    for (const ThinStroke::Point& point : stroke.points)
        if (std::abs(point.y - apex) <= 1)
            arc.apexRect.UnionWith({CPoint(point.x, int(apex) - stroke.thickness / 2), CSize(1, stroke.thickness + 1)});
    arc.UpdateInnerRect();
    arc.kind = std::abs(arc.end.y - arc.start.y) < staff.beam ? CArcheInfo::Tie : CArcheInfo::Slur;
    arc.staff = staff.StaffForSymbol(side, arc.apexRect.Center());
    return arc;
}

/// Two lines that come together at one end.
std::optional<CArcheInfo> WedgeOf(const StaffGauge& staff, const ArcSegment& upper, const ArcSegment& lower)
{
    const int s = staff.space;
    const auto opening = [&](int x) { return lower.YAt(x) - upper.YAt(x); };
    const int left = std::min(upper.from.x, lower.from.x), right = std::max(upper.to.x, lower.to.x);
    const bool opensRight = opening(right) > opening(left);
    const int mouth = opensRight ? right : left, tip = opensRight ? left : right;
    const int shared = std::min(upper.to.x, lower.to.x) - std::max(upper.from.x, lower.from.x);

    // One that goes on from the system before, or into the next one, is open at both ends.
    const StaffRecord& record = *staff.params.record;
    const bool isCut = opensRight ? left < record.xStart + 3 * staff.height : right > record.xEnd - 2 * s;
    if (right - left < NarrowestWedge * s || 2 * shared < right - left || opening(mouth) < LeastMouth * s ||
        opening(mouth) > WidestMouth * s || opening(tip) < -WidestTip * s ||
        opening(tip) > (isCut ? opening(mouth) - WidestTip * s : WidestTip * s))
        return std::nullopt;

    CArcheInfo wedge;
    wedge.kind = opensRight ? CArcheInfo::Crescendo : CArcheInfo::Decrescendo;
    wedge.upperLine = upper;
    wedge.lowerLine = lower;
    wedge.apexRect = wedge.innerRect = {left, upper.YAt(mouth), right, lower.YAt(mouth)};
    return wedge.IsBetweenStaffMisplaced(staff) ? std::nullopt : std::optional(wedge);
}

/// Whether a note, or the edge of the system, is near enough for an arc to end there.
bool MayEndAt(const StaffGauge& staff, CPoint end, bool isStart)
{
    bool isOutermost = true;
    for (const CLocStem& stem : staff.set.StaffData(staff.index).stems) {
        if (stem.notes.IsEmpty())
            continue;
        CRect around = BoundsOf(stem.notesRect, stem.stemless ? stem.notesRect : stem.stemRect);
        isOutermost &= isStart ? around.left > end.x : around.right < end.x;
        around.right = std::max(around.right, stem.dotsRight);
        around.Grow(int(FarthestAcross * staff.space), int(FarthestFromNote * staff.space));
        if (around.Contains(end))
            return true;
    }
    return isOutermost;
}

/// Whether it is a curve of a note, a clef or a rest.
bool IsPartOfSymbol(const StaffGauge& staff, const CArcheInfo& arc)
{
    const auto holds = [&](CRect rect) {
        rect.Grow(staff.space / 4, staff.space / 4);
        return PerMille(RectIntersectionArea(rect, arc.innerRect), arc.innerRect.Width() * arc.innerRect.Height()) >
               750;
    };
    const CLocMgrSet& set = staff.set;
    for (const CLocStem& stem : set.StaffData(staff.index).stems)
        if ((stem.flags > 0 && holds(stem.flagRect)) ||
            std::any_of(stem.notes.begin(), stem.notes.end(), [&](auto& note) { return holds(note.headRect); }))
            return true;
    for (const CLocMgr* kind : std::initializer_list<const CLocMgr*>{&set.clefs, &set.rests, &set.timeSignatures})
        for (int i = 0; i < kind->GetCount(); ++i)
            if (holds(kind->GetAt(i).rect))
                return true;
    return false;
}

} // namespace

void CLongSymbolRecognizer::FollowThinStrokes(const StaffGauge& staff, const CRect& region)
{
    std::vector<ArcSegment> lines;
    for (const ThinStroke& stroke : FindThinStrokes(staff, region)) {
        if (IsStraight(staff, stroke) && !staff.Holds(stroke.Chord().from))
            lines.push_back(stroke.Chord());
        else if (IsBentLikeArc(staff, stroke))
            AddOrCompleteArc(staff, stroke);
    }
    for (const ArcSegment& upper : lines)
        for (const ArcSegment& lower : lines)
            if (const std::optional<CArcheInfo> wedge = WedgeOf(staff, upper, lower))
                AddOrCompleteHairpin(*wedge);
}

void CLongSymbolRecognizer::AddOrCompleteArc(const StaffGauge& staff, const ThinStroke& stroke)
{
    CArcheInfo arc = ArcOf(staff, stroke);
    const auto isPieceOfIt = [&](const CArcheInfo& known) {
        return !known.IsHairpin() && stroke.Passes(known.apexRect.Center(), staff.beam / 2);
    };
    arc.betweenNotes = std::any_of(arcs.begin(), arcs.end(),
                                   [&](const CArcheInfo& known) { return known.betweenNotes && isPieceOfIt(known); });
    arcs.erase(std::remove_if(arcs.begin(), arcs.end(), isPieceOfIt), arcs.end());
    AddArc(arc);
}

void CLongSymbolRecognizer::AddOrCompleteHairpin(const CArcheInfo& hairpin)
{
    const auto known = std::find_if(arcs.begin(), arcs.end(), [&](const CArcheInfo& other) {
        return other.kind == hairpin.kind && MostlyOverlaps(other.apexRect, hairpin.apexRect);
    });
    if (known == arcs.end())
        AddArc(hairpin);
    else
        known->apexRect = known->innerRect = BoundsOf(known->apexRect, hairpin.apexRect);
}

void CLongSymbolRecognizer::DropStrayArcs()
{
    const auto isStray = [&](const CArcheInfo& arc) {
        if (arc.IsHairpin() || arc.betweenNotes)
            return false;
        const StaffGauge staff(set, arc.staff);
        return IsPartOfSymbol(staff, arc) || (arc.innerRect.Width() < ShortArc * staff.space &&
                                              !(MayEndAt(staff, arc.start, true) && MayEndAt(staff, arc.end, false)));
    };
    arcs.erase(std::remove_if(arcs.begin(), arcs.end(), isStray), arcs.end());
}

} // namespace vx
