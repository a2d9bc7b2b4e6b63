#include "Recognition/rests/LocMgrRest.h"

#include "Recognition/SignSizes.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/notes/DotDetection.h"
#include "Recognition/notes/StemAttachments.h"
#include "Score/Chunks/Notes/RestChunk.h"

namespace vx {

namespace {

// In spaces
constexpr double DotsFrom = 0.3, DotsUpTo = 1.2; // behind the rest
constexpr double FarthestDot = 2.2;              // of wide old print
constexpr double SmallestDot = 0.2, LargestDot = 0.7;
constexpr double NarrowestRest = 0.66;  // heavy dots above each other are no wider
constexpr double LowestShortRest = 1.5; // that has two knobs or more
constexpr int FarthestRest = 3;         // from the staff

/// The kind of rest whose pieces a network reports under that code.
int FamilyOf(int code)
{
    using namespace trevakin::SymbolCode;
    switch (code) {
    case WholeRest:
    case HalfRest:
        return RestKind::Whole;
    case QuarterRest:
    case QuarterRestTop:
    case QuarterRestBottom:
        return RestKind::Quarter;
    case EighthRest:
    case EighthRestTop:
    case EighthRestBottom:
        return RestKind::Eighth;
    default:
        return RestKind::None;
    }
}

/// A chord claims the ink between its accidentals and their heads, and its ledger lines with the slurs that cross them.
bool LiesInChord(const CRect& rest, const StaffLocData& staff)
{
    const CPoint middle = rest.Center();
    const StaffSegment lines = staff.context.LinesAt(middle.x);
    return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
        const CRect& heads = stem.notesRect;
        const CRect withLedgerLines(heads.left, std::min(heads.top, lines.Bottom()), heads.right,
                                    std::max(heads.bottom, lines.Top()));
        return withLedgerLines.Contains(middle) ||
               std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                   const CRect& sign = note.accRect;
                   return note.HasAccidental() &&
                          CRect(sign.Center().x, sign.top, note.headRect.Center().x, sign.bottom).Contains(middle);
               });
    });
}

} // namespace

/// A finger above another one outside the staff, or a 1 above anything, is as tall as a quarter rest. So is a finger
/// within the staff with the edge of the head below it.
bool CLocMgrRest::IsMadeOfFingers(const XYWHRect& box, int staff) const
{
    if (set.engine == nullptr)
        return false;
    const StaffLocData& data = set.StaffData(staff);
    const StaffSegment lines = data.context.LinesAt(box.CentreX());
    const XYWHRect upper{box.x, box.y, box.width, box.height / 2},
        lower{box.x, upper.Bottom(), box.width, upper.height};
    const int digit = set.singleDigits.Read(upper);
    const auto reachesIntoHead = [&](const CLocStem& stem) {
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
            const CRect& head = note.headRect;
            return head.left < box.CentreX() && head.right > box.CentreX() && head.top >= lower.y &&
                   head.top < lower.Bottom();
        });
    };
    return (digit == 1 && box.width < data.context.Space()) ||
           (digit >= 0 && std::any_of(data.stems.begin(), data.stems.end(), reachesIntoHead)) ||
           ((box.CentreY() < lines.Top() || box.CentreY() > lines.Bottom()) && digit >= 0 &&
            set.singleDigits.Read(lower) >= 0);
}

void CLocMgrRest::AddRest(int staff, const CRect& rect, int kind, int code)
{
    const StaffRecord& lines = set.Staves()[staff];
    const int s = lines.space, halfSpace = (s + 1) / 2, family = FamilyOf(code);
    const XYWHRect box = RectToXYWH(rect);
    const StaffSegment segment = set.StaffData(staff).context.LinesAt(box.CentreX());
    const bool isTabClef = lines.LineCount() != 5 && rect.left - lines.First().x < sizes::TabClefReach * s;
    const int distance = std::max(segment.Top() - rect.bottom, rect.top - segment.Bottom());
    const bool isNarrow = kind >= RestKind::Quarter && rect.Width() < NarrowestRest * s;
    const bool isLow = kind >= RestKind::Sixteenth && rect.Height() < LowestShortRest * s; // a piece of a slur
    // The 9 of a metronome mark and the g of a syllable look like the rest of an eighth.
    if (isTabClef || distance > FarthestRest * s || isNarrow || isLow || LiesInTextBesideStaff(set, rect) ||
        (kind == RestKind::Quarter && IsMadeOfFingers(box, staff)) || LiesBeyondBeam(rect, staff) ||
        LiesInChord(rect, set.StaffData(staff)))
        return;
    for (int i = 0; i < GetCount(); ++i) {
        Record& rest = RestAt(i);
        const XYWHRect other = RectToXYWH(rest.rect);
        if (family == RestKind::Whole && rest.value <= RestKind::Half && VerticalOverlap(box, other) > 0 &&
            HorizontalGap(box, other) <= s) {
            if (other.width <= halfSpace)
                rest.rect.UnionWith(rect);
            return;
        }
        if (family >= RestKind::Quarter && family == FamilyOf(rest.code) && HorizontalOverlap(box, other) > 0 &&
            VerticalGap(box, other) <= halfSpace) {
            rest.rect.UnionWith(rect);
            return;
        }
        if (kind == rest.value && RectIntersectionArea(box, other) > 0)
            return;
        // The lower part of a tall rest looks like a shorter one.
        if (std::min(kind, rest.value) >= RestKind::Quarter && MostlyOverlaps(rect, rest.rect)) {
            if (rect.Height() > rest.rect.Height())
                rest.rect = rect, rest.value = kind, rest.code = code;
            return;
        }
    }
    Append<Record>(staff, rect, kind).code = code;
}

void CLocMgrRest::AddRestOnHead(int staff, const CRect& rect, int kind)
{
    for (int i = 0; i < GetCount(); ++i)
        if (Record& rest = RestAt(i); RectsOverlap(rect, rest.rect)) {
            if (kind > rest.value && rest.value >= RestKind::Eighth)
                rest.rect = rect, rest.value = kind;
            return;
        }
    Append<Record>(staff, rect, kind);
}

/// Outside the staff, and on the far side of the beam of the notes there, stand fingers: a 5 looks like a short rest.
bool CLocMgrRest::LiesBeyondBeam(const CRect& rect, int staff) const
{
    const int x = rect.Center().x;
    const StaffSegment lines = set.StaffData(staff).context.LinesAt(x);
    const std::vector<CLocBeamPage>& beams = set.beams.Beams();
    return std::any_of(beams.begin(), beams.end(), [&](const CLocBeamPage& beam) {
        if (x <= beam.x1 || x >= beam.x2 || beam.stems.IsEmpty())
            return false;
        const auto [home, side] = beam.StaffAndSide();
        const int outer = beam.YAt(x);
        return home == staff && (side == CLocStem::Upper ? rect.bottom <= std::min(outer, lines.Top())
                                                         : rect.top >= std::max(outer, lines.Bottom()));
    });
}

int CLocMgrRest::CountDots(const TLocMgrData& rest) const
{
    const StaffLocData& staff = set.StaffData(rest.staff);
    const int s = staff.context.Space();
    const auto pixels = [s](double spaces) { return int(spaces * s); };
    const CRect& rect = rest.rect;
    const CRect band(rect.right + pixels(DotsFrom), rect.top - pixels(DotsFrom), rect.right + pixels(DotsUpTo),
                     rect.bottom);
    if (const int dots = FindDotRow(staff, band, pixels(DotsUpTo), pixels(SmallestDot), pixels(LargestDot)).count)
        return dots;
    // Far behind it there may also be the staccato of the next note, or those of a repeat.
    const CRect window(rect.right, rect.top, rect.right + pixels(FarthestDot), rect.bottom);
    const CRect dot = RectFromXYWH(FindDotInWindow(set, staff.context, RectToXYWH(window), nullptr, 0, true));
    const std::vector<CRect> ofRepeats = set.barlines.DotsBeforeRepeats(rest.staff);
    const bool isOther =
        std::any_of(ofRepeats.begin(), ofRepeats.end(), [&](const CRect& dots) { return RectsOverlap(dots, dot); });
    return dot.IsEmpty() || isOther || set.IsExplained(dot) ? 0 : 1;
}

void CLocMgrRest::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    Record& rest = RestAt(index);
    MarkRects rects;
    const std::uint32_t fermata = FindFermatas(set.StaffData(rest.staff).context, rest.rect, rects);
    if (fermata == NoteMark::FermataAbove || fermata == NoteMark::FermataBelow)
        rest.fermataRect = rects[MarkIndex(fermata)];
    CRestChunk* chunk = builder.AddRest(cursor, rest.rect.left, rest.value, CountDots(rest), rest.rect);
    if (chunk && (fermata != 0 || !rest.fermataRect.IsEmpty()))
        chunk->SetParam(CDurationChunk::Fermata,
                        rest.fermataRect.IsEmpty() || rest.fermataRect.bottom > rest.rect.Center().y ? 1 : -1);
}

bool CLocMgrRest::ContainsPoints(CPoint first, CPoint second) const
{
    for (int i = 0; i < GetCount(); ++i) {
        CRect around = RestAt(i).fermataRect;
        around.Grow(around.Width() / 2, around.Height() / 2);
        if (around.Contains(first) && around.Contains(second))
            return true;
    }
    return false;
}

} // namespace vx
