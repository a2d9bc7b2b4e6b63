#include "Recognition/notes/StemPasses.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/notes/CueNotes.h"
#include "Recognition/notes/StemCandidateList.h"
#include "Recognition/notes/StemLocalisation.h"

namespace vx {

namespace {

constexpr int WideStemAllowance = 2;    // columns more for strokes that the network has to confirm
constexpr int WidestThinStem = 2;       // columns
constexpr int ShortestStemBelowBow = 2; // spaces

/// In tight print the last stem of a measure stands in the margin before its barline: the zones go on to the lightest
/// column there. The margin is wider where the barline is thin, because that is entered with one of its own.
void ReachTowardsBarline(SearchZones& zones, const CRunLengthImage& image, const BarlineEntry* barline)
{
    const CRect& staff = zones.staff;
    const int unit = image.Scale().unit;
    const bool isThin = barline != nullptr && barline->Width() <= 3 * unit + 1;
    int right = staff.right;
    for (int x = right; x <= std::min(staff.right + (isThin ? 2 : 1) * unit, image.Width() - 1); ++x)
        if (image.ColumnBlackCount(x, staff.top, staff.bottom) <=
            image.ColumnBlackCount(right, staff.top, staff.bottom))
            right = x;
    zones.above.right = zones.staff.right = zones.below.right = right;
}

/// The row below the legs of a down bow over the staff, which are joined by a thick bar; 0 when a stroke is none of
/// them. A stem may go on below it, so the other one need not have been found as a stroke.
int EndOfDownBow(const StaveParams& params, const CRect& leg)
{
    const CRunLengthImage& image = *params.image;
    const int s = params.Space(), x = leg.Center().x, row = leg.top + s / 6;
    const Run bar = image.RowRunAt(x, row);
    const bool isAtEnd = std::min(x - bar.start, bar.end - x) <= s / 4;
    if (!bar.black || !isAtEnd || bar.Length() < s || 4 * bar.Length() > 9 * s ||
        leg.top > params.LinesAt(bar.Middle()).Top())
        return 0;
    const Run thickness = image.ColumnRunAt(bar.Middle(), row);
    const bool isThick = 4 * thickness.Length() >= s && 8 * thickness.Length() <= 7 * s;
    if (!isThick || std::abs(thickness.start - leg.top) > s / 4)
        return 0;
    const int below = thickness.end + s / 4;
    const Run paper = image.RowRunAt(bar.Middle(), below);
    const bool liesBetweenLegs = !paper.black && paper.start > bar.start && paper.start <= bar.start + s / 2 &&
                                 paper.end < bar.end && paper.end >= bar.end - s / 2;
    if (!liesBetweenLegs)
        return 0;
    const auto endOfLeg = [&](int left) { // an edge may be ragged
        int end = 0;
        for (int column = left; column <= left + s / 6; ++column)
            if (const Run run = image.ColumnRunAt(column, below); run.black)
                end = std::max(end, run.end);
        return end;
    };
    const int end = std::min(endOfLeg(bar.start), endOfLeg(bar.end - 1 - s / 6));
    const int height = end - thickness.start; // two notes under a beam are taller
    return 4 * height >= 3 * s && 4 * height <= 7 * s ? end : 0;
}

/// The legs of a down bow are no stems, but one may have been joined to the stem below it.
void CutOffDownBows(StaffLocData& staff)
{
    const CRunLengthImage& image = *staff.context.image;
    for (int i = staff.StemCount() - 1; i >= 0; --i) {
        CRect& stem = staff.stems[i].stemRect;
        const int end = EndOfDownBow(staff.context, stem);
        if (end == 0)
            continue;
        const Run below = image.ColumnRunAt(stem.Center().x, end);
        const int top = below.black ? end : below.end;
        if (stem.bottom - top < ShortestStemBelowBow * staff.context.Space())
            staff.RemoveStemAt(i);
        else
            stem.top = top;
    }
}

/// The rims of whole notes that stand above each other make a stroke as upright as a stem, but nowhere as thin.
void DropRimsOfHeads(StaffLocData& staff)
{
    constexpr double ThinnestRim = 0.4, ThickestRim = 0.85; // spaces; stems are thinner, and filled heads wider
    constexpr double LeastOfStem = 0.5, LeastOfRims = 1.2;  // of the rows of a stroke, in spaces
    const int s = staff.context.Space();
    for (int i = int(staff.stems.size()) - 1; i >= 0; --i) {
        const CRect& stem = staff.stems[i].stemRect;
        int thinRows = 0, rimRows = 0;
        for (int y = stem.top; y < stem.bottom; ++y) {
            const int width = staff.context.image->RowRunAt(stem.Center().x, y).Length();
            thinRows += width < ThinnestRim * s;
            rimRows += width >= ThinnestRim * s && width <= ThickestRim * s;
        }
        if (thinRows < LeastOfStem * s && rimRows > LeastOfRims * s)
            staff.RemoveStemAt(i);
    }
}

/// The stems in the clef and key at the start of each staff.
void DropLeadingRecords(CLocMgrSet& set)
{
    for (const auto& staff : set.EachStaff())
        while (!staff->stems.empty() && StandsBeforeMusic(set, staff->staffIndex, staff->stems.back().stemRect))
            set.RemoveStemRecord(staff->staffIndex, staff->StemCount() - 1);
}

} // namespace

void FindStems(CLocMgrSet& set, const BarlineTable& bars)
{
    ShareWork(set.StaffCount(), [&](int index) {
        StaffLocData& staff = set.StaffData(index);
        if (staff.context.LineCount() > 5) // its numbers are no notes, and stand in rows like stems
            return;
        StemCandidateList narrow(staff, 0), wide(staff, WideStemAllowance);
        const BarlineRow& row = bars[index];
        for (int bar = 0; auto zones = BarZones(set.UnerasedImage(), set.Staves(), index, row, bar); ++bar) {
            ReachTowardsBarline(*zones, set.UnerasedImage(), bar + 1 < int(row.size()) ? &row[bar + 1] : nullptr);
            narrow.Scan(*zones);
            wide.Scan(*zones);
        }
        narrow.RemoveNested();
        wide.RemoveNested();
        try {
            FillStaffStems(staff, narrow, wide);
        }
        catch (const CLocExc&) { // the staff keeps those that had room
        }
    });
    const std::vector<std::vector<CRect>> dashed =
        ShareResults(set.StaffCount(), [&](int index) { return FindDashedStems(set.StaffData(index)); });
    ShareWork(set.StaffCount(), [&](int index) {
        StaffLocData& staff = set.StaffData(index);
        AddDashedStems(staff, dashed[index]);
        CutOffDownBows(staff);
        DropRimsOfHeads(staff);
        FindEndStrokes(staff);
        UpdateMedianStemWidth(staff);
    });
}

void DropStrokesOfSignatures(CLocMgrSet& set)
{
    set.timeSignatures.RemoveNotesUnderTimeSignatures();
    DropLeadingRecords(set);
    set.keySignatures.RemoveNotesUnderKeySignatures();
}

void TraceAllEndStrokes(CLocMgrSet& set)
{
    const std::vector<std::vector<int>> leastRuns =
        ShareResults(set.StaffCount(), [&](int staff) { return FindEndStrokes(set.StaffData(staff)); });
    std::vector<std::pair<int, int>> stems; // the staff and the index of each
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (int index = 0; index < set.StaffData(staff).StemCount(); ++index)
            stems.emplace_back(staff, index);
    ShareWork(int(stems.size()), [&](int number) {
        const auto [staff, index] = stems[number];
        set.StopIfCancelled();
        FindEndBands(set.StaffData(staff).stems[index], set.StaffData(staff).context, leastRuns[staff][index]);
    });
}

void CensusStemWidths(CLocMgrSet& set)
{
    int thin = 0, wide = 0;
    for (const auto& staff : set.EachStaff())
        for (const CLocStem& stem : staff->stems)
            ++(stem.stemRect.Width() <= WidestThinStem ? thin : wide);
    set.thinStemPage = 2 * thin >= wide;
}

void LocaliseAllNotes(CLocMgrSet& set)
{
    ShareWork(set.StaffCount(), [&](int staff) {
        for (CLocStem& stem : set.StaffData(staff).stems)
            CountBeamLines(stem, set.StaffData(staff).context);
    });
    set.beams.CarryLinesAcross();
    // The fullest staff goes first, so that nobody waits for it in the end.
    std::vector<StaffLocData*> byStems;
    for (const auto& staff : set.EachStaff())
        byStems.push_back(staff.get());
    std::stable_sort(byStems.begin(), byStems.end(), [](auto a, auto b) { return a->StemCount() > b->StemCount(); });
    ShareWork(set.StaffCount(), [&](int number) { LocaliseStaffNotes(*byStems[number]); });
    set.beams.DropBeamsToAccidentals();
    set.beams.ReleaseStemsOfOtherVoice();
    FindDiamondHeads(set);
    LocaliseMissedHeads(set);
    LocaliseRoundHalfNotes(set);
    FindCueHeads(set);
}

} // namespace vx
