// The search for upright strokes. Needs the clefs and what else is no stem; leaves the staff's table of stems.

#include "Recognition/notes/StemCandidateList.h"

#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteheadTests.h"

namespace vx {

namespace {

constexpr int MostStrokes = 1000;
constexpr int WidenColumns = 4;       // a stem that leans is longer in these than in its first column
constexpr int NoNeighbour = 1000;     // rows to a staff that is not there
constexpr double TallestDot = 0.65;   // spaces
constexpr int LeastInkOfStem = 700;   // per mille of its rows, however badly it is printed
constexpr double CloseEndShare = 0.2; // of the longer of two strokes that are one
constexpr size_t MostNarrowStrokes =
    4 * StaffLocData::MostStems / 5; // which leaves room for stems that are found later

/// A stem is about as thick as a staff line. A pixel on each side is for rough edges, and a third more for one that
/// leans.
int WidestStem(const StaveParams& staff) { return std::max(6, int((staff.LineSum() / 5 + 2) * 1.3)); }

/// Takes the stroke into the entry when both are the same, or pieces of one.
bool Merge(CRect& entry, const CRect& stroke)
{
    if (!RectsMeet(entry, stroke))
        return false;
    const double reach = CloseEndShare * std::max(entry.Height(), stroke.Height());
    if (std::abs(entry.top - stroke.top) < reach && std::abs(entry.bottom - stroke.bottom) < reach)
        return entry.UnionWith(stroke);
    if (std::abs(entry.left - stroke.left) > 1 || std::abs(entry.right - stroke.right) > 1)
        return false;
    entry.top = std::min(entry.top, stroke.top);
    entry.bottom = std::max(entry.bottom, stroke.bottom);
    return true;
}

bool ComesBefore(const CRect& a, const CRect& b) { return a.left != b.left ? a.left > b.left : a.top > b.top; }

/// Of a stem that leans, a part is also found in the columns beside it.
bool LiesInside(const CRect& inner, const CRect& outer)
{
    return inner.left < outer.right && outer.left < inner.right && inner.top >= outer.top &&
           inner.bottom <= outer.bottom;
}

/// Leaves the longer part of the stroke that is outside the symbol.
void CutAt(CRect& stroke, const CRect& symbol)
{
    if (stroke.bottom - symbol.bottom >= std::max(1, symbol.top - stroke.top))
        stroke.top = symbol.bottom;
    else
        stroke.bottom = symbol.top;
}

/// The letters of several verses have more strokes than a staff has room for. Those that are farthest from it are left
/// out.
std::vector<CRect> NearestStrokes(const StaffLocData& staff, std::vector<CRect> strokes)
{
    if (strokes.size() <= MostNarrowStrokes)
        return strokes;
    const auto isNearer = [&](const CRect& a, const CRect& b) {
        return staff.DistanceToStaff(RectToXYWH(a)) < staff.DistanceToStaff(RectToXYWH(b));
    };
    std::stable_sort(strokes.begin(), strokes.end(), isNearer);
    strokes.resize(MostNarrowStrokes);
    std::sort(strokes.begin(), strokes.end(), ComesBefore);
    return strokes;
}

} // namespace

StemCandidateList::StemCandidateList(const StaffLocData& staff, int extraWidth)
    : staff(staff), image(staff.owner.Image()), space(staff.context.Space()), edgeRise(4 * space / 10),
      maxWidth(WidestStem(staff.context) + extraWidth)
{}

void StemCandidateList::Scan(const SearchZones& zones)
{
    for (const CRect& region : {zones.above, zones.staff, zones.below})
        ScanRegion(region, zones.staff.right);
}

/// The black around a pixel, with short gaps bridged; or else the long gap in which the pixel lies.
Run StemCandidateList::ColumnStretch(int x, int y, int gapBridge) const
{
    const auto goesOn = [&](const Run& run) {
        return run.black || (run.Length() <= gapBridge && run.start > 0 && run.end < image.Height());
    };
    Run stretch = image.ColumnRunAt(x, y);
    if (!goesOn(stretch))
        return stretch;
    stretch.black = true;
    for (Run run; goesOn(run = image.ColumnRunAt(x, stretch.start - 1));)
        stretch.start = run.start;
    for (Run run; goesOn(run = image.ColumnRunAt(x, stretch.end));)
        stretch.end = run.end;
    return stretch;
}

void StemCandidateList::ScanRegion(const CRect& region, int rightLimit)
{
    image.ColumnProfile(region, profile);
    for (int n = profile.Size() - 2; n >= 0; --n)
        if (profile[n + 1] - profile[n] > edgeRise || (n <= 1 && profile[n] > edgeRise))
            ScanColumn(region.left + n + 1, region, rightLimit);
}

void StemCandidateList::ScanColumn(int x, const CRect& region, int rightLimit)
{
    staff.owner.StopIfCancelled();
    const int gapBridge = 3 * space / 10;
    for (int y = region.top; y < region.bottom;) {
        const Run stretch = ColumnStretch(x, y, gapBridge);
        if (!stretch.black) {
            y = std::max(stretch.end, y + 1);
            continue;
        }
        CRect stroke(x, stretch.start, x, stretch.end);
        bool isStroke = WidenStroke(stroke, gapBridge);
        if (isStroke && !FitStrokeWidth(stroke, rightLimit)) {
            stroke = {x, stretch.start, x, stretch.end};
            isStroke = WidenStroke(stroke, 0) && FitStrokeWidth(stroke, rightLimit);
        }
        y = std::max(stretch.end, stroke.bottom) + 2;
        if (isStroke && !IsColumnOfDots(stroke) && !staff.owner.arpeggios.AreMostOf(stroke) && IsNearestStaff(stroke) &&
            AvoidSymbols(stroke, staff.owner.guitarBoxes) && AvoidSymbols(stroke, staff.owner.clefs) &&
            AvoidSymbols(stroke, staff.owner.trash))
            Add(stroke);
    }
}

bool StemCandidateList::WidenStroke(CRect& stroke, int gapBridge) const
{
    const int middle = (stroke.top + stroke.bottom) / 2;
    stroke.top = stroke.bottom = middle;
    for (int x = stroke.left; x <= stroke.left + WidenColumns; ++x)
        if (const Run stretch = ColumnStretch(x, middle, gapBridge); stretch.black) {
            stroke.top = std::min(stroke.top, stretch.start);
            stroke.bottom = std::max(stroke.bottom, stretch.end);
        }
    return stroke.Height() > space;
}

bool StemCandidateList::FitStrokeWidth(CRect& stroke, int rightLimit) const
{
    const auto inkOf = [&](int x) { return image.ColumnBlackCount(x, stroke.top, stroke.bottom); };
    const int limit = std::min(rightLimit, stroke.left + maxWidth);
    stroke.right = stroke.left + 1;
    for (int ink = inkOf(stroke.left), next; stroke.right < limit && ink - (next = inkOf(stroke.right)) < edgeRise;)
        ink = next, ++stroke.right;
    while (stroke.Width() < maxWidth && inkOf(stroke.left - 1) == stroke.Height())
        --stroke.left;
    if (stroke.Width() >= maxWidth)
        return false;

    // It may have begun at the rim of its head.
    const int leastInk = (image.ColumnProfile(image.Clipped(stroke)).max + 1) / 2;
    while (stroke.Width() > 1 && inkOf(stroke.left) < leastInk)
        ++stroke.left;
    while (stroke.Width() > 1 && inkOf(stroke.right - 1) < leastInk)
        --stroke.right;
    return true;
}

/// Those of a chord fill the spaces beside it, and leave gaps to the staff lines that are as short as those of a worn
/// stem.
bool StemCandidateList::IsColumnOfDots(const CRect& stroke) const
{
    int ink = 0, longest = 0;
    image.ForEachBlackRunOfColumn(stroke.Center().x, stroke.top, stroke.bottom, [&](const Run& run) {
        ink += run.Length();
        longest = std::max(longest, run.Length());
    });
    return longest <= TallestDot * space && PerMille(ink, stroke.Height()) < LeastInkOfStem;
}

bool StemCandidateList::IsNearestStaff(const CRect& stroke) const
{
    const int x = stroke.Center().x;
    const StaffSegment own = staff.context.LinesAt(x);
    if (stroke.top >= own.Top() && stroke.bottom <= own.Bottom())
        return true;
    const auto meetsLines = [&](const auto& neighbours) {
        return !neighbours.IsEmpty() && stroke.top <= neighbours[0]->context.LinesAt(x).Bottom() &&
               stroke.bottom >= neighbours[0]->context.LinesAt(x).Top();
    };
    const auto above = staff.owner.NeighboursAt(staff.staffIndex, -1, x),
               below = staff.owner.NeighboursAt(staff.staffIndex, +1, x);
    const bool crossesStaff =
        stroke.top <= own.Top() && stroke.bottom >= own.Bottom(); // such as that of a guitar chord
    if (crossesStaff && !meetsLines(above) && !meetsLines(below))
        return true;
    const int distance = stroke.bottom <= own.Bottom() ? own.Top() - stroke.bottom
                         : stroke.top < own.Top()      ? std::min(own.Top() - stroke.top, stroke.bottom - own.Bottom())
                                                       : stroke.top - own.Bottom();
    int toAbove = NoNeighbour, toBelow = NoNeighbour;
    if (!above.IsEmpty()) {
        const StaffSegment lines = above[0]->context.LinesAt(x);
        toAbove = stroke.top > lines.Top() ? stroke.top - lines.Bottom() : lines.Top() - stroke.top;
    }
    if (!below.IsEmpty()) {
        const StaffSegment lines = below[0]->context.LinesAt(x);
        toBelow = stroke.bottom < lines.Bottom() ? lines.Top() - stroke.bottom : stroke.bottom - lines.Bottom();
    }
    return std::min(toAbove, toBelow) >= distance;
}

bool StemCandidateList::AvoidSymbols(CRect& stroke, const CLocMgr& symbols) const
{
    if (CRect symbol = stroke; symbols.HasIntersecting(symbol) || staff.owner.HasDynamicOrPedalAt(symbol))
        CutAt(stroke, symbol);
    return stroke.Height() > space;
}

void StemCandidateList::Add(const CRect& stroke)
{
    if (entries.size() == MostStrokes)
        return;
    CRect merged = stroke;
    for (auto entry = entries.begin(); entry != entries.end(); ++entry)
        if (Merge(*entry, stroke)) {
            merged = *entry;
            entries.erase(entry);
            break;
        }
    entries.insert(std::upper_bound(entries.begin(), entries.end(), merged, ComesBefore), merged);
}

void StemCandidateList::RemoveNested()
{
    for (size_t i = 0; i + 1 < entries.size(); ++i)
        if (LiesInside(entries[i], entries[i + 1]))
            entries.erase(entries.begin() + i);
        else if (LiesInside(entries[i + 1], entries[i]))
            entries.erase(entries.begin() + i + 1);
}

void FillStaffStems(StaffLocData& staff, const StemCandidateList& narrow, const StemCandidateList& wide)
{
    if (!staff.context.IsBuilt())
        throw CLocExc_BadStaveParams();
    for (const CRect& stroke : wide.Entries())
        staff.candidateRects.push_back(RectToXYWH(stroke));
    staff.stems.reserve(narrow.Entries().size() + wide.Entries().size());
    for (const CRect& stroke : NearestStrokes(staff, narrow.Entries()))
        staff.InsertStemAt(staff.StemCount(), CLocStem::At(stroke));

    for (const CRect& stroke : wide.Entries()) {
        const auto isThatStroke = [&](const CRect& other) { return MostlyOverlaps(stroke, other); };
        if (std::none_of(narrow.Entries().begin(), narrow.Entries().end(), isThatStroke) &&
            staff.owner.engine->RecognizeStemMiddle(SquareAround(stroke, 3 * staff.context.Space())).code ==
                trevakin::SymbolCode::StemMiddle)
            staff.InsertStem(CLocStem::At(stroke));
    }
}

} // namespace vx
