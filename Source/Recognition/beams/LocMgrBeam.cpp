// From what has been traced at the ends of the stems to whole beams. Needs the stems of all staves; lengthens them to
// their beams, and joins those that are in pieces.

#include "Recognition/beams/LocMgrBeam.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/beams/StemBeams.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/notes/NoteheadFinder.h"
#include "Recognition/notes/StemLocalisation.h"

#include <array>
#include <set>
#include <utility>

namespace vx {

namespace {

// Per mille
constexpr int HomeShare = 650;     // of a beam with its stems that must lie on one side of the gap between two staves
constexpr int JoinedOverlap = 400; // of a piece of a stem with the whole

constexpr double LeastBeyondHeads = 1.8;  // of a stem, in spaces
constexpr double LongestToAccidental = 3; // spaces, of what is no beam

using Stem = CLocBeamPage::Stem;

constexpr int WidestPairOfHeads = 2; // spaces

int ShortestLongBeam(const StaveParams& staff) { return (5 * staff.Space() + 1) / 2; }

bool AreAlike(int a, int b) { return (5 * a + 3) / 6 < b && b < (7 * a + 3) / 6; }

int CountLower(const CLocBeamPage& beam)
{
    return int(
        std::count_if(beam.stems.begin(), beam.stems.end(), [](Stem stem) { return stem.side == CLocStem::Lower; }));
}

/// Whether a stem that stands beyond an end of the beam is joined to it by solid ink.
bool ReachesOut(const CLocBeamPage& beam, const CRect& stem, int y, const StaveParams& staff)
{
    const int slack = std::max(4, (staff.height + 10) / 20);
    if (stem.left <= beam.x2 + slack && stem.right >= beam.x1 - slack)
        return true;
    CRect gap = stem.left > beam.x2 ? CRect(beam.x2 + 1, beam.y2, stem.left - 1, y)
                                    : CRect(stem.right + 1, beam.y1, beam.x1 - 1, y);
    gap.Normalize();
    gap.bottom += beam.thickness;
    staff.ClampToPage(gap);
    return BeamLine::IsSolid(gap, *staff.image);
}

/// The bracket of a pedal or of a tuplet has hooks like stems, but its line is thinner than a beam.
bool IsBracket(const CLocBeamPage& beam, const StaveParams& staff)
{
    constexpr int Places = 9;
    const int least = (3 * staff.beamThickness.Mean() + 3) / 4;
    int thick = 0;
    for (int i = 1; i <= Places; ++i) {
        const int x = beam.x1 + i * beam.Length() / (Places + 1);
        const Run ink = staff.image->ColumnRunAt(x, beam.YAt(x) + beam.thickness / 2);
        thick += ink.black && ink.Length() >= least;
    }
    return 2 * thick < Places;
}

/// The end of a stem that lies at a beam line whose upper edge is in that row.
std::optional<CLocStem::End> EndAt(const CRect& stem, int y, int thickness, const StaveParams& staff)
{
    const int outside = (thickness + 1) / 2, inside = stem.Height() < staff.height ? 2 * outside : outside;
    if (stem.top >= y - outside && stem.top <= y + thickness + inside)
        return CLocStem::Upper;
    if (stem.bottom >= y - inside && stem.bottom <= y + thickness + outside)
        return CLocStem::Lower;
    if (stem.top < y && stem.bottom > y + thickness)
        return y + thickness - stem.top >= stem.bottom - y ? CLocStem::Lower : CLocStem::Upper;
    if (stem.top > y + staff.height || stem.bottom < y - staff.height)
        return std::nullopt;

    // The stem may be broken on its way to the beam.
    const bool isBelow = stem.top > y;
    int whiteRows = 0;
    const Span gap = isBelow ? Span{y, stem.top} : Span{stem.bottom, y};
    for (int row = gap.first; row < gap.end; ++row)
        whiteRows += staff.image->BlackCount(CRect(stem.left, row, stem.right, row + 1)) == 0;
    if (whiteRows > std::max(inside, (gap.Length() + 2) / 3))
        return std::nullopt;
    return isBelow ? CLocStem::Upper : CLocStem::Lower;
}

/// Of a stem that crosses an inner line of four, less may lie towards its head than towards its outermost line. Then
/// the end at which that line has been traced counts, not the one that is nearer.
CLocStem::End EndWithOuterLine(const CLocStem& stem, const CLocBeamPage& beam, CLocStem::End nearer,
                               const StaveParams& staff)
{
    const CLocStem::End other = nearer == CLocStem::Upper ? CLocStem::Lower : CLocStem::Upper;
    const BeamLine& traced = stem.segments[other];
    const int x = stem.stemRect.Center().x;
    const bool isOuterLine = traced.valid && traced.Length() >= ShortestLongBeam(staff) &&
                             std::abs(traced.YAt(x) - beam.YAt(x)) < staff.height;
    const int end = nearer == CLocStem::Upper ? stem.stemRect.top : stem.stemRect.bottom;
    const bool crosses = std::abs(end - beam.YAt(x)) > 2 * staff.Space();
    return crosses && isOuterLine && !stem.segments[nearer].valid ? other : nearer;
}

} // namespace

bool CLocBeamPage::HasStem(int staff, int index) const
{
    return std::any_of(stems.begin(), stems.end(),
                       [&](Stem stem) { return stem.staff == staff && stem.index == index; });
}

void CLocBeamPage::MergeStems(const CLocBeamPage& other)
{
    for (const Stem& stem : other.stems)
        if (!HasStem(stem.staff, stem.index))
            stems.Add(stem);
}

void CLocBeamPage::SortStems()
{
    std::sort(stems.begin(), stems.end(),
              [](Stem a, Stem b) { return a.staff != b.staff ? a.staff < b.staff : a.index > b.index; });
}

std::pair<int, CLocStem::End> CLocBeamPage::StaffAndSide() const
{
    if (stems.IsEmpty())
        throw CLocExc_NoStemsInBeam();
    const auto fellows = [&](Stem stem) {
        return std::count_if(stems.begin(), stems.end(), [&](Stem other) { return other.staff == stem.staff; });
    };
    const Stem* typical =
        std::max_element(stems.begin(), stems.end(), [&](Stem a, Stem b) { return fellows(a) < fellows(b); });
    return {typical->staff, 2 * CountLower(*this) >= stems.Count() ? CLocStem::Lower : CLocStem::Upper};
}

std::optional<CLocStem::End> CLocBeamPage::TakesStem(const CRect& stem, int tolerance, const StaveParams& staff) const
{
    const int y = YAt((stem.left + stem.right + 1) / 2);
    if (stem.left > x2 + tolerance || stem.right < x1 - tolerance)
        return std::nullopt;
    const std::optional<CLocStem::End> side = EndAt(stem, y, thickness, staff);
    if (!side || !ReachesOut(*this, stem, y, staff))
        return std::nullopt;
    const bool hasSuchStems = std::any_of(stems.begin(), stems.end(), [&](Stem other) { return other.side == side; });
    return hasSuchStems || RectsMeet(stem, {x1, y, x2, y + thickness}) ? side : std::nullopt;
}

CRect CLocBeamPage::Box() const { return {x1, std::min(y1, y2), x2, std::max(y1, y2)}; }

void CLocMgrBeam::Complete()
{
    BuildFromStems();
    AttachStems();
    ExtendStems();
    MergeBeams();
    TrimBeams();
    DropShortBeams();
    MergeShared();
    SetPageBeamThickness();
    RecountLines();
    VerifyStems();
}

CLocStem& CLocMgrBeam::RecordOf(const Stem& stem) const { return set.StemRecordOf(stem.staff, stem.index); }

const StaveParams& CLocMgrBeam::StaveParamsOf(const CLocBeamPage& beam) const
{
    return set.StaffData(beam.stems.IsEmpty() ? 0 : beam.stems[0].staff).context;
}

void CLocMgrBeam::BuildFromStems()
{
    beams.clear();
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (int index = 0; index < set.StaffData(staff).StemCount(); ++index)
            for (const CLocStem::End side : {CLocStem::Upper, CLocStem::Lower})
                if (set.StemRecordOf(staff, index).segments[side].valid)
                    AddTrace({staff, index, side});
    std::stable_sort(beams.begin(), beams.end(), [](const auto& a, const auto& b) { return a.x1 < b.x1; });
    for (CLocBeamPage& beam : beams)
        beam.stemCountAtStart = beam.stems.Count();
}

void CLocMgrBeam::AddTrace(const Stem& stem)
{
    const BeamLine& trace = RecordOf(stem).segments[stem.side];
    const StaveParams& staff = set.StaffData(stem.staff).context;
    for (CLocBeamPage& beam : beams)
        if (!beam.stems.IsFull() && beam.TryMerge(trace, staff.height / 6, staff)) {
            if (!beam.HasStem(stem.staff, stem.index))
                beam.stems.Add(stem);
            return;
        }
    beams.emplace_back(trace).stems.Add(stem);
}

void CLocMgrBeam::AttachStems()
{
    for (int staff = 0; staff < set.StaffCount(); ++staff) {
        const StaffLocData& data = set.StaffData(staff);
        for (int index = 0; index < data.StemCount(); ++index)
            for (CLocBeamPage& beam : beams)
                if (const auto side = beam.TakesStem(data.stems[index].stemRect, data.context.height / 4, data.context);
                    side && !beam.HasStem(staff, index) && !StandsBesideLastStem(beam, {staff, index, *side}))
                    beam.stems.Add({staff, index, EndWithOuterLine(data.stems[index], beam, *side, data.context)});
    }
}

/// Whether it is that of the next note, or of the one before the beam: in tight print it nearly touches the beam's own
/// last stem. Notes of one beam are at least a head apart.
bool CLocMgrBeam::StandsBesideLastStem(const CLocBeamPage& beam, const Stem& stem) const
{
    const CRect& stroke = RecordOf(stem).stemRect;
    const int reach = set.StaffData(stem.staff).context.Space() / 2;
    return std::any_of(beam.stems.begin(), beam.stems.end(), [&](const Stem& other) {
        const CRect& last = RecordOf(other).stemRect;
        const int behind = stroke.left - last.right, before = last.left - stroke.right;
        const bool isBeyondEnd = behind > 0 ? stroke.left >= beam.x2 : before > 0 && stroke.right <= beam.x1;
        return other.staff == stem.staff && other.side == stem.side && isBeyondEnd && std::max(behind, before) < reach;
    });
}

/// A stem that has a beam and no head is a piece of a broken one.
void CLocMgrBeam::ExtendStems()
{
    // Joining removes stems, and with them it may remove beams. It begins again with those of the same beam.
    for (std::pair<size_t, int> start; start.first < beams.size();) {
        std::vector<std::pair<size_t, int>> places; // a beam and one of its stems
        for (size_t b = start.first; b < beams.size(); ++b)
            for (int i = b == start.first ? start.second : 0; i < beams[b].stems.Count(); ++i)
                places.emplace_back(b, i);
        const auto found = FindFirst(0, int(places.size()), [&](int number) {
            const auto [b, i] = places[number];
            return FindExtension(beams[b], beams[b].stems[i]);
        });
        if (!found)
            return;
        const auto [b, i] = places[found->first];
        start = {b, JoinStems(Stem(beams[b].stems[i]), found->second) ? 0 : i + 1};
    }
}

/// The whole stem; null when it is no piece of one.
std::optional<CRect> CLocMgrBeam::FindExtension(const CLocBeamPage& beam, const Stem& stem) const
{
    const StaffLocData& staff = set.StaffData(stem.staff);
    const int leastWidth = ShortestLongBeam(staff.context);
    CLocStem copy = RecordOf(stem);
    if ((!copy.segments[0].valid && !copy.segments[1].valid) || beam.Length() + 1 < leastWidth ||
        HomeStaff(beam) != stem.staff || !FitsBeam(copy, beam, stem) || copy.stemRect.IsEmpty() ||
        IsBracket(beam, staff.context))
        return std::nullopt;
    ProbeStem(copy, staff);
    for (const CLocNote& head : copy.notes)
        if (CRect rect = head.headRect; head.leftOfStem == (stem.side == CLocStem::Upper) &&
                                        !set.BeamAt(rect, leastWidth) && !set.BeamCrosses(rect, leastWidth))
            return std::nullopt;
    const CRect area = ExtensionArea(stem);
    return area.IsEmpty() ? std::nullopt : std::optional(area);
}

/// From the beam of a stem to the first head on its way to the next staff; empty when there is none.
CRect CLocMgrBeam::ExtensionArea(const Stem& stem) const
{
    const StaffLocData& staff = set.StaffData(stem.staff);
    const bool down = stem.side == CLocStem::Upper;
    CRect area = RecordOf(stem).stemRect;
    const StaffSegment lines = staff.context.LinesAt(area.left);
    if (down)
        area.bottom =
            stem.staff + 1 < set.StaffCount() ? set.StaffGapY(stem.staff, area.left) : lines.Bottom() + lines.Height();
    else
        area.top = stem.staff > 0 ? set.StaffGapY(stem.staff - 1, area.left) : lines.Top() - lines.Height();
    if (!set.Image().ClipRect(area))
        return {};
    CLocStem stretched = RecordOf(stem);
    stretched.stemRect = area;
    ProbeStem(stretched, staff);
    stretched.notes.RemoveIf([&](CLocNote head) {
        return head.leftOfStem != down || set.BeamAt(head.headRect, 0) || set.BeamCrosses(head.headRect, 0);
    });
    for (const CLocNote& head : stretched.notes)
        if (down)
            area.bottom = std::min(area.bottom, head.headRect.bottom - 1);
        else
            area.top = std::max(area.top, head.headRect.top);
    return stretched.notes.IsEmpty() ? CRect() : area;
}

bool CLocMgrBeam::JoinStems(const Stem& stem, CRect area)
{
    StaffLocData& staff = set.StaffData(stem.staff);
    std::vector<int> pieces;
    for (int index = staff.StemCount() - 1; index >= 0; --index) {
        CRect piece = staff.stems[index].stemRect;
        piece.Grow(2, 0);
        if (index == stem.index || OverlapOfSmaller(piece, area) < JoinedOverlap)
            continue;
        if (stem.side == CLocStem::Upper)
            area.bottom = std::max(area.bottom, piece.bottom);
        else
            area.top = std::min(area.top, piece.top);
        pieces.push_back(index);
    }
    RecordOf(stem).stemRect = RecordOf(stem).boundRect = area;
    for (const int index : pieces)
        set.RemoveStemRecord(stem.staff, index);
    return !pieces.empty();
}

/// -1 for a beam that lies as much on one side of the gap between two staves as on the other.
int CLocMgrBeam::HomeStaff(const CLocBeamPage& beam) const
{
    CRect all = beam.Box();
    all.UnionWith(StemsRect(beam));
    for (int staff = 0; staff + 1 < set.StaffCount(); ++staff) {
        const int shareAbove = PerMille(set.StaffGapY(staff, all.Center().x) - all.top, all.Height());
        if (shareAbove > 1000 - HomeShare)
            return shareAbove >= HomeShare ? staff : -1;
    }
    return set.StaffCount() - 1;
}

CRect CLocMgrBeam::StemsRect(const CLocBeamPage& beam) const
{
    CRect all;
    for (const Stem& stem : beam.stems)
        all.UnionWith(RecordOf(stem).stemRect);
    return all;
}

void CLocMgrBeam::MergeBeams()
{
    for (size_t q = 0; q < beams.size(); ++q) {
        const int tolerance = (3 * beams[q].thickness + 1) / 2;
        for (size_t p = q + 1; p < beams.size() && beams[p].x1 < beams[q].x2 + tolerance; ++p)
            if (beams[q].TryMerge(beams[p], tolerance, StaveParamsOf(beams[q])) || IsContinuation(beams[q], beams[p])) {
                beams[q].MergeStems(beams[p]);
                beams.erase(beams.begin() + p);
                p = q;
            }
    }
}

/// Whether the part is an inner line of the whole.
bool CLocMgrBeam::IsContinuation(const CLocBeamPage& whole, const CLocBeamPage& part) const
{
    const int reach = whole.thickness + part.thickness, margin = (StaveParamsOf(part).height + 2) / 4;
    const auto standsAtPart = [&](const Stem& stem) {
        const CRect& rect = RecordOf(stem).stemRect;
        return rect.right >= part.x1 - margin && rect.left <= part.x2 + margin;
    };
    return whole.x1 <= part.x1 && part.x2 <= whole.x2 && std::abs(whole.YAt(part.x1) - part.y1) <= reach &&
           std::abs(whole.YAt(part.x2) - part.y2) <= reach &&
           std::any_of(whole.stems.begin(), whole.stems.end(), standsAtPart);
}

void CLocMgrBeam::TrimBeams()
{
    for (CLocBeamPage& beam : beams) {
        const CRect stems = StemsRect(beam);
        const auto isInside = [&](int x) { return beam.x1 < x && x < beam.x2; };
        beam.SetRange(isInside(stems.left) ? stems.left : beam.x1, isInside(stems.right) ? stems.right : beam.x2);
    }
}

/// Between two staves, the stems stand on the sides of their heads that face each other, and so they may come very
/// close. Heads that touch look like such a beam, but are thicker, and the strokes of an accidental are shorter.
bool CLocMgrBeam::JoinsNotesOnBothSides(const CLocBeamPage& beam) const
{
    const int height = StaveParamsOf(beam).height, lower = CountLower(beam);
    const auto isLong = [&](const Stem& stem) { return 4 * RecordOf(stem).stemRect.Height() >= 3 * height; };
    return lower > 0 && lower < beam.stems.Count() && 6 * beam.thickness <= height &&
           std::all_of(beam.stems.begin(), beam.stems.end(), isLong);
}

void CLocMgrBeam::DropShortBeams()
{
    for (CLocBeamPage& beam : beams) {
        const int height = StaveParamsOf(beam).height;
        const int tooShort = beam.stemCountAtStart < 2     ? (height + 1) / 2
                             : JoinsNotesOnBothSides(beam) ? height / 4
                                                           : (height + 2) / 3;
        if (beam.stems.Count() < 2 || beam.Length() <= tooShort)
            beam.stems.Clear();
    }
    DropEmptyBeams();
}

/// Of two lines that hold the same stem, the outer one stays. Where stems stand close, their heads touch and look like
/// a beam, too: it joins stems that have a longer one at their other ends.
void CLocMgrBeam::MergeShared()
{
    for (size_t k = 0; k < beams.size(); ++k)
        for (size_t l = k + 1; l < beams.size() && beams[l].x1 - 2 * beams[l].thickness < beams[k].x2; ++l) {
            CLocBeamPage &first = beams[k], &second = beams[l];
            const int shared = int(std::count_if(first.stems.begin(), first.stems.end(), [&](Stem a) {
                return std::any_of(second.stems.begin(), second.stems.end(), [&](Stem b) {
                    return a.staff == b.staff && a.index == b.index && a.side == b.side;
                });
            }));
            if (shared == 0)
                continue;
            const int lower = first.y1 - second.YAt(first.x1);
            const bool firstGoes = CountLower(first) + CountLower(second) > 0 ? lower < 0 : lower > 0;
            CLocBeamPage &inner = firstGoes ? first : second, &outer = firstGoes ? second : first;
            if (shared < inner.stems.Count()) {
                outer.BlendWith(inner);
                outer.MergeStems(inner);
                const CRect stems = StemsRect(outer);
                outer.SetRange(std::min(outer.x1, stems.left), std::max(outer.x2, stems.right));
            }
            inner.stems.Clear();
        }
    for (CLocBeamPage& heads : beams) {
        const auto joinsAll = [&](const CLocBeamPage& beam) {
            return beam.stems.Count() > heads.stems.Count() &&
                   std::all_of(heads.stems.begin(), heads.stems.end(),
                               [&](const Stem& stem) { return beam.HasStem(stem.staff, stem.index); });
        };
        if (heads.Length() < WidestPairOfHeads * StaveParamsOf(heads).Space() &&
            std::any_of(beams.begin(), beams.end(), joinsAll))
            heads.stems.Clear();
    }
    DropEmptyBeams();
}

/// On staves of one size, all beams are equally thick. Staves without beams have only measured what was none. Where
/// there is none at all, slurs are judged by the usual thickness.
void CLocMgrBeam::SetPageBeamThickness()
{
    std::set<int> beamed;
    for (const CLocBeamPage& beam : beams)
        for (const Stem& stem : beam.stems)
            beamed.insert(stem.staff);
    int sum = 0, count = 0;
    for (int i = 0; i < set.StaffCount(); ++i) {
        const StaveParams &staff = set.StaffData(i).context, &before = set.StaffData(std::max(i - 1, 0)).context;
        if (!AreAlike(staff.height, before.height) || !AreAlike(before.height, staff.height))
            return;
        if (staff.beamThickness.IsMeasured() && beamed.count(i) != 0)
            sum += staff.beamThickness.Mean(), ++count;
    }
    for (int i = 0; i < set.StaffCount(); ++i) {
        StaveParams& staff = set.StaffData(i).context;
        staff.ResetBeamThickness(count > 0 ? RoundedMean(sum, count) : (staff.Space() + 1) / 2);
    }
}

void CLocMgrBeam::RecountLines()
{
    for (const CLocBeamPage& beam : beams)
        for (const Stem& stem : beam.stems)
            RecordOf(stem).segments[stem.side].RecountLines(set.StaffData(stem.staff).context);
}

bool CLocMgrBeam::FitsBeam(CLocStem& record, const CLocBeamPage& beam, const Stem& stem) const
{
    const int thickness = (2 * set.StaffData(stem.staff).context.beamThickness.Mean() + beam.thickness + 1) / 3;
    return AttachBeam(record, stem.side, beam.YAt(record.stemRect.Center().x), {beam.x1, beam.x2}, thickness,
                      beam.slope, set.PageHeight());
}

void CLocMgrBeam::VerifyStems()
{
    for (CLocBeamPage& beam : beams) {
        beam.SortStems();
        DropStemsThatMeet(beam);
        beam.stems.RemoveIf([&](const Stem& stem) { return !FitsBeam(RecordOf(stem), beam, stem); });
    }
    DropEmptyBeams();
}

/// A stem of the next staff, or a stroke of a word, may end at a beam just where one of its own stems does. No two
/// notes of a beam stand above each other, so those go that are on the side with the shorter stems.
void CLocMgrBeam::DropStemsThatMeet(CLocBeamPage& beam) const
{
    const int space = StaveParamsOf(beam).Space();
    const auto stems = beam.stems;
    std::array<int, 2> lengths{}; // of the stems on either side; two staves may have read the same
    std::set<std::pair<int, int>> known;
    for (const Stem& stem : stems)
        if (const CRect& rect = RecordOf(stem).stemRect; known.insert({rect.left, rect.top}).second)
            lengths[stem.side] += rect.Height();
    const CLocStem::End shorter =
        lengths[CLocStem::Upper] < lengths[CLocStem::Lower] ? CLocStem::Upper : CLocStem::Lower;
    // A stem that hangs from above has its head on the right, the other one on the left.
    const auto meets = [&](const Stem& stem, const Stem& other) {
        const Stem &above = stem.side == CLocStem::Lower ? stem : other, &below = &above == &stem ? other : stem;
        const int distance = RecordOf(below).stemRect.Center().x - RecordOf(above).stemRect.Center().x;
        return stem.side != other.side && distance > space / 2 && distance <= 3 * space / 2;
    };
    beam.stems.RemoveIf([&](const Stem& stem) {
        return stem.side == shorter &&
               std::any_of(stems.begin(), stems.end(), [&](const Stem& other) { return meets(stem, other); });
    });
}

void CLocMgrBeam::DropEmptyBeams()
{
    beams.erase(
        std::remove_if(beams.begin(), beams.end(), [](const CLocBeamPage& beam) { return beam.stems.IsEmpty(); }),
        beams.end());
}

void CLocMgrBeam::AlignStemSides()
{
    // A letter that hangs down to the beam has a stroke like a stem.
    const auto isOfWord = [&](const Stem& stem) {
        const CRect& stroke = RecordOf(stem).stemRect;
        const int inset = set.StaffData(stem.staff).context.Space() / 4;
        return LiesInSungWord(
            set, {stroke.Center().x, stem.side == CLocStem::Lower ? stroke.top + inset : stroke.bottom - inset});
    };
    for (CLocBeamPage& beam : beams) {
        if (const int lower = CountLower(beam); lower > 0 && lower < beam.stems.Count())
            beam.stems.RemoveIf(isOfWord);
        if (const int lower = CountLower(beam); lower > 0 && lower < beam.stems.Count())
            for (const Stem& stem : beam.stems)
                CountOuterBeamLines(RecordOf(stem), stem.side, set.StaffData(stem.staff).context);
    }
}

void CLocMgrBeam::CarryLinesAcross()
{
    for (const CLocBeamPage& beam : beams)
        for (int i = 1; i < beam.stems.Count(); ++i)
            if (const Stem left = beam.stems[i - 1], right = beam.stems[i];
                left.staff == right.staff && left.side == right.side) {
                CarryLines(RecordOf(left), RecordOf(right), left.side, set.Image());
                CarryLines(RecordOf(right), RecordOf(left), left.side, set.Image());
            }
}

/// The stem of what is no beam, localised anew.
CLocStem CLocMgrBeam::ReadWithoutBeam(const Stem& stem) const
{
    CLocStem alone = RecordOf(stem);
    // It may go on beyond the head to another one.
    (stem.side == CLocStem::Upper ? alone.stemRect.top : alone.stemRect.bottom) = alone.ends[stem.side].strokeEnd;
    alone.ends[stem.side] = {};
    alone.noteSlots.Clear();
    FindProfileCandidates(alone, set.StaffData(stem.staff).context);
    LocaliseStem(alone, set.StaffData(stem.staff));
    return alone;
}

void CLocMgrBeam::DropBeamsToAccidentals()
{
    for (CLocBeamPage& beam : beams) {
        const int space = StaveParamsOf(beam).Space();
        if (beam.stems.Count() < 2 || beam.Length() > LongestToAccidental * space)
            continue;
        const auto stems = std::exchange(beam.stems, {}); // so that it hides no heads of theirs
        auto fromRight = stems;
        std::sort(fromRight.begin(), fromRight.end(),
                  [&](const Stem& a, const Stem& b) { return RecordOf(a).stemRect.left > RecordOf(b).stemRect.left; });
        const auto isStrokeBefore = [&](const CLocStem& chord, const Stem& stem) {
            const CRect& stroke = RecordOf(stem).stemRect;
            const int reach = space / 4, x = stroke.Center().x;
            return std::any_of(chord.notes.begin(), chord.notes.end(), [&](const CLocNote& head) {
                return head.HasAccidental() && RectsOverlap(head.accRect, stroke) && x >= head.accRect.left - reach &&
                       x < head.accRect.right + reach;
            });
        };
        // What has the accidental may stand behind the beam, which then leads to it from a head that touches it.
        const Stem last = fromRight[0];
        const std::vector<CLocStem>& onStaff = set.StaffData(last.staff).stems;
        const auto behind = std::find_if(onStaff.begin(), onStaff.end(), [&](const CLocStem& chord) {
            return &chord != &RecordOf(last) && isStrokeBefore(chord, last);
        });
        // Right of the note that has the accidental, a finger may touch the head: its stroke has none of its own.
        std::vector<std::pair<Stem, CLocStem>> chords;
        if (behind == onStaff.end())
            for (const Stem& stem : fromRight)
                if (chords.emplace_back(stem, ReadWithoutBeam(stem)); !chords.back().second.notes.IsEmpty())
                    break;
        const CLocStem owner = behind == onStaff.end() ? chords.back().second : *behind;
        const auto isStroke = [&](const Stem& stem) { return isStrokeBefore(owner, stem); };
        // The chord before it may stand so close that the accidental touches its stem, too. A beam would lie at the
        // end without heads.
        const auto turnsAway = [&](const Stem& stem) {
            const CLocStem& chord = chords.emplace_back(stem, ReadWithoutBeam(stem)).second;
            return chord.valid && chord.pointsDown != (stem.side == CLocStem::Lower);
        };
        // The strokes of the accidental need not have been found.
        const auto beginsInAccidental = [&](const CLocNote& head) {
            return head.HasAccidental() && head.accRect.Contains({beam.x1, beam.y1});
        };
        const auto others = fromRight.begin() + chords.size();
        if ((std::none_of(others, fromRight.end(), isStroke) &&
             std::none_of(owner.notes.begin(), owner.notes.end(), beginsInAccidental)) ||
            !std::all_of(others, fromRight.end(),
                         [&](const Stem& stem) { return isStroke(stem) || turnsAway(stem); })) {
            beam.stems = stems;
            continue;
        }
        for (const Stem& stem : stems)
            RecordOf(stem).ends[stem.side] = {};
        for (const auto& [stem, chord] : chords)
            RecordOf(stem) = chord;
    }
    DropEmptyBeams();
}

void CLocMgrBeam::ReleaseStemsOfOtherVoice()
{
    for (CLocBeamPage& beam : beams) {
        const int space = StaveParamsOf(beam).Space();
        const auto isOfOtherVoice = [&](const Stem& stem) {
            const CLocStem& record = RecordOf(stem);
            const bool down = stem.side == CLocStem::Lower;
            const int beyondHeads =
                down ? record.notesRect.top - record.stemRect.top : record.stemRect.bottom - record.notesRect.bottom;
            const int x = record.stemRect.Center().x;
            return !record.notes.IsEmpty() && x > beam.x1 + space && x < beam.x2 - space &&
                   beyondHeads > LeastBeyondHeads * space &&
                   std::all_of(record.notes.begin(), record.notes.end(),
                               [&](const CLocNote& head) { return head.leftOfStem == down; });
        };
        const auto liesInBeam = [&](const CLocNote& head) {
            const int y = beam.YAt(head.headRect.Center().x);
            return head.headRect.top < y + beam.thickness && head.headRect.bottom > y;
        };
        for (int i = beam.stems.Count() - 1; i >= 0 && beam.stems.Count() > 2; --i)
            if (const Stem stem = beam.stems[i]; isOfOtherVoice(stem)) {
                const auto stems = beam.stems;
                beam.stems.RemoveIf( // so that it hides no head of this one
                    [&](const Stem& other) { return other.staff == stem.staff && other.index == stem.index; });
                const CLocStem alone = ReadWithoutBeam(stem);
                if (std::any_of(alone.notes.begin(), alone.notes.end(), liesInBeam))
                    RecordOf(stem) = alone;
                else
                    beam.stems = stems;
            }
    }
}

void CLocMgrBeam::DropBeamsThroughSmallHeads()
{
    for (CLocBeamPage& beam : beams) {
        const int space = StaveParamsOf(beam).Space();
        const auto goesThrough = [&](const Rect16& note) { // or lies on its head, which is at the lower end
            const int x = (note.left + note.right) / 2, y = beam.YAt(x);
            return x >= beam.x1 && x <= beam.x2 && 2 * y > 2 * note.bottom - 3 * space && y < note.bottom;
        };
        const auto hasHeads = [&](const Stem& stem) { return !RecordOf(stem).notes.IsEmpty(); };
        if (const std::vector<Rect16> notes = set.graceNotes.Rects();
            std::none_of(notes.begin(), notes.end(), goesThrough) ||
            std::any_of(beam.stems.begin(), beam.stems.end(), hasHeads))
            continue;
        for (const Stem& stem : std::exchange(beam.stems, {}))
            RecordOf(stem) = ReadWithoutBeam(stem);
    }
    DropEmptyBeams();
}

void CLocMgrBeam::RenumberAfterInsert(int staff, int index, bool splitOff)
{
    for (CLocBeamPage& beam : beams)
        for (Stem& stem : beam.stems)
            if (stem.staff == staff &&
                (stem.index >= index || (splitOff && stem.index == index - 1 && stem.side == CLocStem::Lower)))
                ++stem.index;
}

void CLocMgrBeam::RenumberAfterRemove(int staff, int index)
{
    for (CLocBeamPage& beam : beams) {
        beam.stems.RemoveIf([&](Stem stem) { return stem.staff == staff && stem.index == index; });
        for (Stem& stem : beam.stems)
            stem.index -= stem.staff == staff && stem.index > index;
    }
    DropEmptyBeams();
}

bool CLocMgrSet::BeamAt(CRect& rect, int leastWidth) const
{
    for (const CLocBeamPage& beam : beams.Beams())
        if (beam.Length() >= leastWidth && RectsMeet(beam.Box(), rect)) {
            rect = beam.Box();
            return true;
        }
    return false;
}

bool CLocMgrSet::BeamCrosses(const CRect& rect, int leastWidth) const
{
    return std::any_of(beams.Beams().begin(), beams.Beams().end(), [&](const CLocBeamPage& beam) {
        return beam.Length() + 1 >= leastWidth && beam.IsConnected(rect, beams.StaveParamsOf(beam));
    });
}

} // namespace vx
