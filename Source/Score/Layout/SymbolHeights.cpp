// Whatever has a height gets it here, one kind after the other: for new music, and again at every edit.

#include "Score/Layout/SymbolHeights.h"

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/LineDistances.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignPlacement.h"
#include "Score/Layout/SlursBetweenStaves.h"
#include "Score/Layout/StaffDistances.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

// Stems

/// Notes far from the staff get stems that reach its middle line.
void GiveStemsTheirLengths(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CStemChunk* stem : event->CollectStems()) {
            // The note nearest to the end of the stem decides: the lowest one of a chord whose
            // stem points down, the highest one if it points up.
            const int32_t nearest = stem->IsStemDown() ? stem->GetBottomNotePosition() : stem->GetTopNotePosition();
            // This becomes negative when that note already lies past the middle line in the
            // direction of the stem. The maximum below then keeps the usual length.
            const int32_t toMiddle = (NotePositionAt(4) - nearest) * HeightOfStep * (stem->IsStemDown() ? -1 : 1);
            // Grace notes keep their usual length, and so do chords with a note on another staff,
            // for which the middle line of this staff is no goal.
            const bool reachesIn = stem->GetGraceKind() == 0 && stem->IsAllOnOwnStaff();
            const int32_t usual = std::max(stem->GetUsualLength(), reachesIn ? toMiddle : 0);
            // Stored lengths have a sign: those of stems that point down are negative.
            const int32_t length = stem->IsStemDown() ? -usual : usual;
            // Other stems, such as those of beamed notes without a flag, are left alone here.
            // PlaceBeams comes later.
            const bool standsAlone = stem->ShowsFlag() || stem->GetDurationCode() == duration::Quarter ||
                                     stem->GetDurationCode() == duration::Half;
            if (standsAlone && length != stem->GetStoredLength())
                stem->SetStemLength(length);
        }
    }
}

// Marks that stand at the heads go over to the other end: below a stem that points down, above one
// that points up. Nothing happens if they are there already, so a stem may be given more than
// once, as happens with the stems of a beam.
void PutMarksAtEnd(CStemChunk& stem)
{
    const StemArticulations& marks = stem.GetArticulations();
    if (stem.IsStemDown() ? marks.HasMarkAbove() : marks.HasMarkBelow())
        stem.SetArticulations(marks.Turned(!stem.IsStemDown()));
}

/// Between two voices there is no room for marks: they stand at the end of the stem, and so do all others of its beam.
void TurnMarksOutside(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const std::vector<CDurationChunk*> voices = event->CollectVoices();
        for (CStemChunk* stem : event->CollectStems()) {
            const bool down = stem->IsStemDown();
            // Only a voice that reaches further than this stem on the side of its heads is in the
            // way. Hidden ones do not count, unless they have a beam.
            const bool hasNeighbour = std::any_of(voices.begin(), voices.end(), [&](const CDurationChunk* other) {
                const bool isSeen = !other->IsHidden() || other->HasBeam();
                return other != stem && isSeen &&
                       (down ? other->GetTop() > stem->GetTop() : other->GetBottom() < stem->GetBottom());
            });
            const StemArticulations& marks = stem->GetArticulations();
            if (!hasNeighbour || !(down ? marks.HasMarkAbove() : marks.HasMarkBelow()))
                continue;
            PutMarksAtEnd(*stem);
            if (stem->HasBeam()) {
                // Each stem of the beam follows its own direction, so under a beam with stems to
                // both sides the marks go to different sides. The cast needs every member of the
                // beam to be a CStemChunk.
                for (CDurationChunk* other : stem->GetBeam()->GetStems())
                    PutMarksAtEnd(static_cast<CStemChunk&>(*other));
            }
        }
    }
}

/// Gives all signs their heights and the staves the spaces that these need. Returns what stands around each staff.
std::vector<StaffObstacles> PlaceAroundStaves(const CSystemManager& manager, const std::vector<SystemLine*>& lines,
                                              const SymbolSides& sides, const std::vector<StaffObstacles>& knownNotes,
                                              const std::vector<PassingSlur>& passingSlurs = {})
{
    std::vector<int32_t> staffSpaces;
    for (const SystemLine* line : lines) {
        for (const auto& staffLine : line->GetStaffLines())
            staffSpaces.push_back(staffLine->GetStaffSpace());
    }
    const int32_t typicalStaffSpace = FindTypicalStaffSpace(staffSpaces);

    std::vector<StaffObstacles> obstacles;
    std::vector<DynamicSign> guests;
    // The staves are taken from the top of the list to its end, because the signs that PlaceSigns
    // returns for one staff are handed to the next one as guests.
    for (const auto& staff : manager.GetStaves()) {
        // The number of obstacles collected so far is the index of this staff, so knownNotes must
        // be in the order of the staves and have an entry for each, or be empty.
        if (knownNotes.empty())
            obstacles.emplace_back(*staff);
        else
            obstacles.emplace_back(*staff, knownNotes[obstacles.size()]);
        // Passing slurs must be among the obstacles before the signs are placed, or the signs
        // would not make way for them.
        for (const PassingSlur& slur : passingSlurs) {
            if (&slur.measure->GetStaff() == staff.get())
                obstacles.back().Add(*slur.measure, slur.from, slur.to, slur.extent);
        }
        guests = PlaceSigns(*staff, sides, obstacles.back(), lines, guests, typicalStaffSpace);
    }
    // The space between two staves depends on what both of them hold, so this waits until the
    // obstacles of all staves are complete.
    for (const SystemLine* line : lines)
        CloseUp(*line, obstacles, UsualStaves);
    return obstacles;
}

} // namespace

void PlaceStems(const CSystem& bar)
{
    for (const auto& measure : bar.GetMeasures()) {
        GiveStemsTheirLengths(*measure);
        TurnMarksOutside(*measure);
    }
}

void KeepNotes(const CSystem& bar, std::vector<StaffObstacles>& knownNotes)
{
    const auto& measures = bar.GetMeasures();
    // One staff with something else than notes is enough to make the whole bar unknown on all
    // staves.
    const bool hasOnlyNotes = std::all_of(measures.begin(), measures.end(), [](const auto& measure) {
        return measure->HoldsOnlyVerticalEvents() && measure->GetPieces().empty() && !measure->HasNotesElsewhere();
    });
    for (const auto& measure : measures) {
        StaffObstacles& known = knownNotes[measure->GetStaff().GetIndex()];
        // What was known is dropped in any case. Otherwise a bar that has just got a sign or a
        // piece would keep the extents from before the edit.
        known.ForgetNotes(*measure);
        if (!hasOnlyNotes)
            continue;
        AddNotes(known, *measure, {});
        known.NotesAreKnown(*measure);
    }
}

void PlaceSymbolHeights(CPart& part, const SymbolSides& sides, const std::vector<size_t>& linesOfPages)
{
    {
        // The braces end this pause before the heights are placed, which has a pause of its own
        // for the beams.
        const CSystemManager::UpdatePause pause(part.GetSystemManager());
        for (const auto& bar : part.GetSystemManager().GetSystems())
            PlaceStems(*bar);
    }
    PlaceHeightsAtStems(part, sides, {}, linesOfPages);
}

// The order matters: beams first, then the signs around them and the spaces of the staves, and
// only then the height of whole lines, which is the sum of these spaces.
void PlaceHeightsAtStems(CPart& part, const SymbolSides& sides, const std::vector<StaffObstacles>& knownNotes,
                         const std::vector<size_t>& linesOfPages)
{
    CSystemManager& manager = part.GetSystemManager();
    {
        const CSystemManager::UpdatePause pause(manager);
        for (const auto& staff : manager.GetStaves())
            PlaceBeams(*staff, sides);
    }
    // Systems stand further apart than their staves.
    for (const auto& bar : manager.GetSystems()) {
        // Zero means that no distance has been given. Then the bar takes the staff space of its
        // first staff, and SystemLine::AddBar uses it as padding both above and below the staves.
        // Other values stay.
        if (manager.GetStaffCount() > 1 && bar->GetParam(CSystem::LineSpacing) == 0)
            bar->SetParam(CSystem::LineSpacing, bar->GetMeasure(0)->GetParam(CMeasure::LineSpacing));
    }
    const std::vector<SystemLine*> lines = part.CollectLines();
    std::vector<StaffObstacles> obstacles = PlaceAroundStaves(manager, lines, sides, knownNotes);
    // How far apart the staves stand depends on all the signs between them, and these depend on the beams.
    const std::vector<CBeamChunkData*> beams = FindBeamsBetweenStaves(manager, sides);
    if (!beams.empty()) {
        // Centred beams have left the heights that the first obstacles were built with, so
        // everything around the staves is placed again from new obstacles.
        CentreBeamsBetweenStaves(beams, obstacles);
        obstacles = PlaceAroundStaves(manager, lines, sides, knownNotes);
    }
    for (const SystemLine* line : lines) {
        const int32_t room = line->GetPage().GetContentHeight() - line->GetPage().GetHeaderHeight();
        // The tighter spacings are tried in their order until the line fits. The height is
        // measured anew before each, so those after the first that suffices are skipped.
        for (const RoomOfStaves& tighter : TighterStaves) {
            if (FindNewHeight(*line) > room)
                CloseUp(*line, obstacles, tighter);
        }
        ShrinkToPage(*line, room);
    }
    CloseUpLinesOfPages(part, lines, obstacles, linesOfPages);
}

void CentreBeamsOnPages(CPart& part, const SymbolSides& sides)
{
    const CSystemManager& manager = part.GetSystemManager();
    const std::vector<CBeamChunkData*> beams = FindBeamsBetweenStaves(manager, sides);
    if (beams.empty())
        return;
    const std::vector<SystemLine*> lines = part.CollectLines();
    // These values must be taken before the signs are placed, because PlaceAroundStaves also
    // changes the spaces of the staves by its calls of CloseUp.
    const LayoutValues former(part);
    const std::vector<StaffObstacles> obstacles = PlaceAroundStaves(manager, lines, sides, {});
    // The beams are to be centred between the staves as they stand on the page, so the spaces must
    // be back before that. The second placing changes them again, hence the second restoring.
    former.Of<MeasureParamSetting>().Restore();
    CentreBeamsBetweenStaves(beams, obstacles);
    PlaceAroundStaves(manager, lines, sides, {});
    former.Of<MeasureParamSetting>().Restore();
}

void PlaceSlursOnPages(CPart& part, const SymbolSides& sides)
{
    // The slurs have their shapes after this call. The rest is only needed when some of them pass
    // a staff whose signs must avoid them.
    const std::vector<PassingSlur> passing = BendSlursBetweenStaves(part, sides);
    if (passing.empty())
        return;
    const LayoutValues former(part);
    PlaceAroundStaves(part.GetSystemManager(), part.CollectLines(), sides, {}, passing);
    // Only the parameters of the measures go back, which hold the spaces of the staves. The signs
    // keep their new heights.
    former.Of<MeasureParamSetting>().Restore();
}

} // namespace vx
