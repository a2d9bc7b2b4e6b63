// Needs the notes and beams, the digits that stand alone, and the page as it was printed. Erases nothing.

#include "Recognition/lines/LongSymbolRecognizer.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/lines/ArcStrokes.h"
#include "Recognition/lines/SlursInStaffLines.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/StrokesBetweenStaves.h"
#include "Recognition/lines/ThinStrokes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"
#include "Recognition/notes/LooseTremolos.h"
#include "Recognition/notes/StemStrokes.h"
#include "Recognition/staves/StaffZones.h"

#include <cmath>
#include <set>

namespace vx {

namespace {

constexpr int StaffHeightsAbove = 2, StaffHeightsBelow = 3; // are searched where no other staff is near
constexpr double MostRunsInSpace = 0.6;                     // of a column, on average and without the staff lines
constexpr int NearestEndsOfTwoArcs = 10;  // pixels; opposite arcs that are closer make a loop, as in a letter
constexpr double WidestGapAtNumber = 1.5; // spaces, in the bracket of a tuplet
constexpr int FarthestFromArc = 4;        // spaces, from its end to the chord there

/// The rows that belong to a staff: up to the middle of the gaps above and below it.
CRect RegionOf(const StaffGauge& staff)
{
    const StaffTable& table = staff.set.Staves();
    const StaffRecord& record = table[staff.index];
    const int x = record.xStart;
    CRect region(x, staff.TopAt(x) - StaffHeightsAbove * staff.height, record.xEnd,
                 staff.BottomAt(x) + StaffHeightsBelow * staff.height);
    const auto neighbour = [&](int direction) { // -1 without one
        int i = staff.index + direction;
        while (i >= 0 && i < table.Count() && StandBesideEachOther(record, table[i]))
            i += direction;
        return i < table.Count() ? i : -1;
    };
    if (const int above = neighbour(-1); above >= 0)
        region.top = (StaffGauge(staff.set, above).BottomAt(x) + staff.TopAt(x)) / 2;
    if (const int below = neighbour(+1); below >= 0)
        region.bottom = (staff.BottomAt(x) + StaffGauge(staff.set, below).TopAt(x)) / 2;
    return staff.image.Clipped(region);
}

/// Whether a picture or dirt fills the region: its columns cross far more pieces of ink than music and words have.
bool IsClutter(const StaffGauge& staff, const CRect& region)
{
    int runs = 0, columns = 0;
    for (int x = region.left; x < region.right; x += staff.space, ++columns)
        staff.image.ForEachBlackRunOfColumn(x, region.top, region.bottom, [&](const Run&) { ++runs; });
    return (runs - columns * staff.params.LineCount()) * staff.space > MostRunsInSpace * columns * region.Height();
}

/// Two ties of a chord curve away from each other, too, where the notes between them are close: theirs are the same
/// heads, and letters have none.
bool MakeLoop(const CLocMgrSet& set, const CArcheInfo& a, const CArcheInfo& b)
{
    const auto isTie = [&](const CArcheInfo& arc) { return IsTieBetweenNotes(StaffGauge(set, arc.staff), arc); };
    const auto areNear = [](CPoint p, CPoint q) { return std::hypot(p.x - q.x, p.y - q.y) < NearestEndsOfTwoArcs; };
    return (areNear(a.start, b.start) || areNear(a.end, b.end)) && !(isTie(a) && isTie(b));
}

bool LiesInBowl(const CArcheInfo& arc, const CArcheInfo& bowl)
{
    return arc.apexRect.bottom < bowl.apexRect.bottom && bowl.start.x < arc.apexRect.left &&
           arc.apexRect.right < bowl.end.x;
}

/// Whether a chord at each of its ends reaches up higher than the arc.
bool HangsUnderNotes(const CLocMgrSet& set, const CArcheInfo& arc)
{
    const int space = set.Staves()[arc.staff].space;
    const std::vector<CLocStem>& stems = set.StaffData(arc.staff).stems;
    const auto hangsAt = [&](CPoint end) {
        return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
            const CRect& chord = stem.notesRect;
            return !stem.notes.IsEmpty() && chord.top < end.y && chord.left - space <= end.x &&
                   end.x <= chord.right + space;
        });
    };
    return hangsAt(arc.start) && hangsAt(arc.end);
}

/// Where a slur crosses a line of the staff, its tracing may end, and another one begin that has only one arm. Gives
/// the first arc the end of the second, if that goes on from it.
bool TakeRest(CArcheInfo& arc, const CArcheInfo& rest, int space)
{
    constexpr double FarthestFromArm = 0.6, ShortestArm = 0.25; // spaces
    if (arc.IsHairpin() || rest.IsHairpin() || (arc.followed && rest.followed) || arc.convexDown != rest.convexDown ||
        arc.staff != rest.staff)
        return false;
    const auto liesOn = [&](const ArcSegment& arm, CPoint end) {
        return std::abs(end.y - arm.YAt(end.x)) <= FarthestFromArm * space;
    };
    const int y = arc.apexRect.Center().y, shortest = int(ShortestArm * space);
    const bool goesOnRight = rest.LeftArm() < shortest && rest.start.x > arc.apexRect.right &&
                             rest.start.x <= arc.end.x && rest.end.x > arc.end.x &&
                             liesOn({{arc.apexRect.right, y}, arc.end}, rest.start);
    const bool goesOnLeft = rest.RightArm() < shortest && rest.end.x < arc.apexRect.left && rest.end.x >= arc.start.x &&
                            rest.start.x < arc.start.x && liesOn({arc.start, {arc.apexRect.left, y}}, rest.end);
    if (goesOnRight)
        arc.end = rest.end;
    else if (goesOnLeft)
        arc.start = rest.start;
    else
        return false;
    arc.UpdateInnerRect();
    return true;
}

/// The chords of each staff as the score will have them: all that hang on one beam are on one staff.
class WrittenChords
{
public:
    explicit WrittenChords(const CLocMgrSet& set) : set(set), chords(set.StaffCount())
    {
        std::set<const CLocStem*> beamed;
        for (const CLocBeamPage& beam : set.beams.Beams())
            for (const CLocBeamPage::Stem& place : beam.stems)
                if (const CLocStem& stem = set.StemRecordOf(place.staff, place.index);
                    stem.ends[place.side].HasBeams() && stem.filledHeads && beamed.insert(&stem).second)
                    chords[beam.StaffAndSide().first].push_back(&stem);
        for (int staff = 0; staff < set.StaffCount(); ++staff)
            for (const CLocStem& stem : set.StaffData(staff).stems)
                if (!stem.notes.IsEmpty() && beamed.count(&stem) == 0)
                    chords[staff].push_back(&stem);
    }

    /// High chords of a lower staff may reach so far up that their slur is nearest to the staff above, and one beam may
    /// lead from staff to staff, together with its slur. Where no staff has both of its chords, that of the first
    /// counts.
    void TakeArc(CArcheInfo& arc) const
    {
        if (arc.IsHairpin())
            return;
        const StaffGauge own(set, arc.staff);
        int least = DistanceTo(arc, own) - own.space;
        for (const int direction : {-1, 1})
            if (const std::optional<StaffGauge> other = own.Neighbour(direction, arc.apexRect.Center().x))
                if (const int distance = DistanceTo(arc, *other); distance < least)
                    least = distance, arc.staff = other->index;
    }

private:
    int DistanceTo(const CArcheInfo& arc, const StaffGauge& staff) const
    {
        return DistanceTo(arc.start, arc.convexDown, staff) * 3 / 2 + DistanceTo(arc.end, arc.convexDown, staff);
    }

    /// How far the end of an arc is from the chords of a staff at which it may point. A chord lies on the inner side of
    /// its arc, so that only the edge of its heads or its stem that faces the arc counts.
    int DistanceTo(CPoint end, bool isBelow, const StaffGauge& staff) const
    {
        int least = FarthestFromArc * staff.space;
        const auto measure = [&](const CRect& ink) {
            if (!ink.IsEmpty() && ink.left - staff.space <= end.x && end.x <= ink.right + staff.space)
                least = std::min(least, std::abs((isBelow ? ink.bottom : ink.top) - end.y));
        };
        for (const CLocStem* stem : chords[staff.index])
            measure(stem->notesRect), measure(stem->stemRect);
        return least;
    }

    const CLocMgrSet& set;
    std::vector<std::vector<const CLocStem*>> chords;
};

/// The strokes between two notes are as long as a slur between them, and almost as thin in small print.
void DropArcsInTremolos(const CLocMgrSet& set, std::vector<CArcheInfo>& arcs)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const LooseTremolo& tremolo : FindLooseTremolos(set.UnerasedImage(), set.StaffData(staff))) {
            CRect strokes = tremolo.rect;
            strokes.Grow(2, 2);
            const auto isStroke = [&](const CArcheInfo& arc) {
                const CPoint middle((arc.start.x + arc.end.x) / 2, (arc.start.y + arc.end.y) / 2);
                return strokes.Contains(middle) && (strokes.Contains(arc.start) || strokes.Contains(arc.end));
            };
            arcs.erase(std::remove_if(arcs.begin(), arcs.end(), isStroke), arcs.end());
        }
}

} // namespace

void CLongSymbolRecognizer::FindOnPage()
{
    apexesByRow.assign(set.PageHeight(), {});
    if (set.options.tuplets)
        FindBeamGroupTuplets();
    std::vector<StaffGauge> staves;
    for (int index = 0; index < set.StaffCount(); ++index)
        if (const StaffGauge staff(set, index); !IsClutter(staff, RegionOf(staff)))
            staves.push_back(staff);
    // What the ink alone tells is looked up side by side. What is then taken of it depends on what was taken before.
    constexpr int Bands = 4; // of a region, so that no full staff keeps the others waiting
    std::vector<std::array<std::vector<Seed>, Bands>> seeds(staves.size());
    std::vector<std::vector<ThinStroke>> strokes(staves.size());
    ShareWork(int(staves.size()) * (Bands + 1), [&](int number) {
        const int index = number / (Bands + 1), band = number % (Bands + 1);
        const StaffGauge& staff = staves[index];
        const CRect region = RegionOf(staff);
        const auto top = [&](int of) { return region.top + region.Height() * of / Bands; };
        if (band < Bands)
            seeds[index][band] = FindSeeds(staff, {region.left, top(band), region.right, top(band + 1)});
        else
            strokes[index] = FindThinStrokes(staff, region);
    });
    for (size_t i = 0; i < staves.size(); ++i) {
        std::vector<Seed> ofStaff;
        for (const std::vector<Seed>& ofBand : seeds[i])
            ofStaff.insert(ofStaff.end(), ofBand.begin(), ofBand.end());
        TryAllSeeds(staves[i], ofStaff);
        FindNoteheadTies(staves[i]);
    }
    FindEndingsWithoutLine();
    for (size_t i = 0; i < staves.size(); ++i) // A slur between the hands may reach up to the staff above them.
        for (size_t other = i + 1; other < std::min(i + 3, staves.size()); ++other)
            JoinStrokesBetweenStaves(staves[i], strokes[i], strokes[other]);
    for (size_t i = 0; i < staves.size(); ++i)
        TakeThinStrokes(staves[i], strokes[i]);
    const WrittenChords chords(set);
    for (CArcheInfo& arc : arcs)
        chords.TakeArc(arc);
    for (const StaffGauge& staff : staves)
        LeadTiesPastAccidentals(staff);
    DropStrayArcs();
    for (const StaffGauge& staff : staves) {
        FindTiesAlongLines(staff);
        FindTiesIntoAccidentals(staff);
    }
    for (size_t i = arcs.size(); i-- > 0;)
        if (std::any_of(arcs.begin(), arcs.end(), [&](CArcheInfo& arc) {
                return &arc != &arcs[i] && TakeRest(arc, arcs[i], set.Staves()[arc.staff].space);
            }))
            arcs.erase(arcs.begin() + i);
    RemoveArcPairs();
    for (const StaffGauge& staff : staves)
        FindSlursOfGraceNotes(staff);
    for (const StaffGauge& staff : staves)
        for (const CArcheInfo& slur : FindSlursInStaffLines(staff, set.StaffData(staff.index).StemOrder(), arcs))
            AddArc(slur);
    DropHairpinsOnHeads();
    DropArcsInTremolos(set, arcs);
    TakeShortHairpins();
    ReadNarrowHairpinsAsAccents();
    if (set.options.tuplets)
        CompleteTuplets();
    else // They are known only so that nobody takes their brackets for pedal lines.
        DropArcsInBrackets(), tuplets.clear();
    DropMarksOnPedalLines();
    DropDotsOfTies();
}

void CLongSymbolRecognizer::CompleteTuplets()
{
    FindBracketsByNumbers();
    for (CTuplet& tuplet : tuplets)
        if (!tuplet.HasBothParts())
            tuplet.CompleteFromOneSide(StaffGauge(set, tuplet.staff));
    WidenWornBrackets();
    DropArcsInBrackets();
    TakeArcsOfTuplets();
    FindBareNumbers();
    DropPedalLinesOfBrackets();
}

/// Each half of a bracket under the notes, up to its number, looks like a pedal line, and so does a whole one over it.
void CLongSymbolRecognizer::DropPedalLinesOfBrackets()
{
    set.longPedals.RemoveIf([&](const CLocMgr::TLocMgrData& pedal) {
        const int s = set.Staves()[pedal.staff].space;
        return std::any_of(tuplets.begin(), tuplets.end(), [&](const CTuplet& tuplet) {
            const CRect& number = tuplet.numberRect;
            const int gap = std::max(number.left - pedal.rect.right, pedal.rect.left - number.right);
            const bool isBeside = gap >= 0 && gap <= WidestGapAtNumber * s && number.top <= pedal.rect.bottom &&
                                  pedal.rect.top <= number.bottom;
            const int rows = number.top - pedal.rect.bottom;
            const bool isUnderMiddle = std::abs(number.Center().x - pedal.rect.Center().x) <= number.Width() / 2 &&
                                       rows >= 0 && rows <= WidestGapAtNumber * s;
            return !number.IsEmpty() && (isBeside || isUnderMiddle);
        });
    });
}

/// A notch under a note looks like its accent, and the tip of one like a dot, as that of a hook does.
void CLongSymbolRecognizer::DropMarksOnPedalLines()
{
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (CLocStem& stem : set.StaffData(staff).stems)
            for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
                if (stem.marks >> mark & 1 && set.longPedals.HasHookAt(stem.markRects[mark]))
                    stem.marks &= ~(1u << mark);
}

/// The ends of a tie seem to be staccato dots where staff lines cut them off, in fat print. A real dot lies between its
/// head and the arc, or in a space of its own where the arc begins behind it.
void CLongSymbolRecognizer::DropDotsOfTies()
{
    for (const CArcheInfo& arc : arcs) {
        const StaffGauge staff(set, arc.staff);
        if (arc.IsHairpin() || !IsTieBetweenNotes(staff, arc))
            continue;
        for (CLocStem& stem : set.StaffData(arc.staff).stems)
            for (const std::uint32_t mark : {NoteMark::StaccatoAbove, NoteMark::StaccatoBelow}) {
                const CRect& dot = stem.markRects[MarkIndex(mark)];
                const CPoint middle = dot.Center();
                if (stem.marks & mark && arc.start.x <= dot.right && dot.left <= arc.end.x && staff.IsBesideLine(dot) &&
                    2 * std::abs(arc.YAt(std::clamp(middle.x, arc.start.x, arc.end.x)) - middle.y) <= dot.Height())
                    stem.marks &= ~mark;
            }
    }
}

void CLongSymbolRecognizer::ClearAll()
{
    arcs.clear();
    tuplets.clear();
    endings.clear();
    shortWedges.clear();
    apexesByRow.clear();
}

// Seeds

std::vector<CLongSymbolRecognizer::Seed> CLongSymbolRecognizer::FindSeeds(const StaffGauge& staff,
                                                                          const CRect& region) const
{
    std::vector<Seed> seeds;
    for (int y = region.top; y < region.bottom; ++y) {
        set.StopIfCancelled();
        staff.image.ForEachBlackRunOfRow(y, region.left, region.right, [&](const Run& run) {
            const CRect rect(run.start, y, run.end, y);
            if (run.Length() <= staff.noteWidth || staff.IsOnLine(rect.Center()))
                return;
            Seed& seed = seeds.emplace_back(Seed{rect, staff.Holds(rect.Center()), IsThickSeed(staff, rect)});
            if (seed.isInStaff)
                return;
            seed.isOfBracket = IsBracketLine(staff, rect);
            seed.ending = FindEndingLine(staff, rect);
            for (const CArcheInfo::Kind kind : {CArcheInfo::Crescendo, CArcheInfo::Decrescendo})
                if (!seed.hairpin && !seed.isThick) // or a beam would make one with the slur under it
                    seed.hairpin = FindHairpin(staff, rect, kind);
        });
    }
    return seeds;
}

void CLongSymbolRecognizer::TryAllSeeds(const StaffGauge& staff, const std::vector<Seed>& seeds)
{
    for (const Seed& seed : seeds)
        DispatchSeed(staff, seed, Downward);
    const int topRow = RegionOf(staff).top; // Nothing can bulge down from there.
    for (size_t end = seeds.size(), first = end; end > 0; end = first) {
        while (first > 0 && seeds[first - 1].run.top == seeds[end - 1].run.top)
            --first;
        for (size_t i = first; i < end && seeds[i].run.top > topRow; ++i)
            DispatchSeed(staff, seeds[i], Upward);
    }
}

void CLongSymbolRecognizer::DispatchSeed(const StaffGauge& staff, const Seed& seed, Pass pass)
{
    set.StopIfCancelled();
    if (IsInKnownApex(seed.run))
        return;
    if (seed.ending && pass == Downward)
        TakeEnding(*seed.ending);
    if (seed.isOfBracket && pass == Downward)
        TakeBracket(staff, seed.run);
    if (seed.hairpin)
        AddArc(*seed.hairpin);
    else if (!seed.isThick)
        FindArc(staff, seed.run, pass);
}

bool CLongSymbolRecognizer::IsInKnownApex(const CRect& seed) const
{
    const std::vector<Interval>& apexes = apexesByRow[seed.top];
    return std::any_of(apexes.begin(), apexes.end(),
                       [&](Interval apex) { return apex.first <= seed.right && seed.left <= apex.last; });
}

void CLongSymbolRecognizer::NoteApex(const CRect& apex)
{
    for (int y = std::max(apex.top, 0); y <= std::min(apex.bottom, set.PageHeight() - 1); ++y)
        apexesByRow[y].push_back({apex.left, apex.right});
}

void CLongSymbolRecognizer::AddArc(const CArcheInfo& arc)
{
    arcs.push_back(arc);
    NoteApex(arc.apexRect);
}

// What only looks like arcs

void CLongSymbolRecognizer::RemoveArcPairs()
{
    std::vector<bool> dropped(arcs.size());
    for (size_t i = 0; i < arcs.size(); ++i) {
        const CArcheInfo& arc = arcs[i];
        if (dropped[i] || arc.IsHairpin())
            continue;
        // Above the first staff it is a part of the title, unless it hangs under high notes.
        const bool isInTitle = arc.staff == 0 && arc.convexDown &&
                               arc.apexRect.bottom < StaffGauge(set, 0).TopAt(arc.apexRect.left) &&
                               !HangsUnderNotes(set, arc);
        for (size_t k = i + 1; k < arcs.size() && !dropped[i]; ++k)
            if (const CArcheInfo& other = arcs[k]; !dropped[k] && !other.IsHairpin() &&
                                                   other.convexDown != arc.convexDown &&
                                                   (isInTitle ? LiesInBowl(other, arc) : MakeLoop(set, arc, other)))
                dropped[k] = true, dropped[i] = !isInTitle;
        dropped[i] = dropped[i] || isInTitle;
    }
    for (size_t i = arcs.size(); i-- > 0;)
        if (dropped[i])
            arcs.erase(arcs.begin() + i);
}

/// The edge of an open head and the ledger line beside it meet like the lines of a hairpin, and so do the strokes of
/// a tremolo on ledger lines.
void CLongSymbolRecognizer::DropHairpinsOnHeads()
{
    const auto liesOnHead = [&](const CArcheInfo& arc) {
        const CRect& wedge = arc.innerRect;
        if (!arc.IsHairpin() || wedge.Width() > sizes::WidestAccent * set.Staves()[arc.staff].space)
            return false;
        for (int staff = 0; staff < set.StaffCount(); ++staff)
            for (const CLocStem& stem : set.StaffData(staff).stems) {
                for (const CLocNote& note : stem.notes)
                    if (RectsOverlap(note.headRect, wedge))
                        return true;
                if (stem.stemless && stem.tremoloStrokes > 0 &&
                    RectsOverlap(FindStemStrokes(set.UnerasedImage(), set.StaffData(staff).context, stem).rect, wedge))
                    return true;
            }
        return false;
    };
    arcs.erase(std::remove_if(arcs.begin(), arcs.end(), liesOnHead), arcs.end());
}

void CLongSymbolRecognizer::DropArcsInBrackets()
{
    for (const CTuplet& tuplet : tuplets) {
        if (!tuplet.HasBothParts() || tuplet.kind != CTuplet::Bracket)
            continue;
        const auto isPartOfIt = [&](const CArcheInfo& arc) {
            const CRect& apex = arc.apexRect;
            const int shared =
                std::max(RectIntersectionArea(apex, tuplet.leftPart), RectIntersectionArea(apex, tuplet.rightPart));
            return PerMille(shared, apex.Width() * apex.Height()) >= 500;
        };
        arcs.erase(std::remove_if(arcs.begin(), arcs.end(), isPartOfIt), arcs.end());
    }
}

} // namespace vx
