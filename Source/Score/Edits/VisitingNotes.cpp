/*
 * Notes and rests that look to a neighbouring staff are redirected here while the staves of a bar
 * change. Redirect stores the pitches and then rewrites staff flags and steps; SendHomeFrom is a
 * Redirect that concerns a single visited measure. Both run before the edit, as they look up
 * neighbouring staves and clefs that the edit may replace. Settle comes after it and works on what
 * Redirect has left in pitches and movedStems, so the moved stems must still exist by then.
 */
#include "Score/Edits/VisitingNotes.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Layout/ArpeggioEnds.h"
#include "Score/Measure.h"
#include "Score/System.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

namespace vx {

namespace {

bool IsVisitor(const CDurationChunk& chunk)
{
    if (chunk.tag == tags::Stem)
        return !chunk.IsAllOnOwnStaff();
    const auto* rest = dynamic_cast<const CRestChunk*>(&chunk);
    return rest != nullptr && StaffFlagOf(rest->GetPitch()) != PositionOnOwnStaff;
}

bool HasVisitors(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const auto voices = event->CollectVoices();
        if (std::any_of(voices.begin(), voices.end(), [](const CDurationChunk* chunk) { return IsVisitor(*chunk); }))
            return true;
    }
    return false;
}

int32_t FlagFor(VisitingNotes::Way way)
{
    // Unchanged has no flag and would come out as PositionOnStaffBelow, so callers sort it out
    // first.
    return way == VisitingNotes::Home           ? PositionOnOwnStaff
           : way == VisitingNotes::ToStaffAbove ? PositionOnStaffAbove
                                                : PositionOnStaffBelow;
}

/// At home the clef may be another one.
int32_t FindPositionAtHome(const CVerticalEventChunk& event, int32_t notePosition)
{
    const CClefChunk& there = event.GetClefForStaff(notePosition);
    const CClefChunk& here = event.GetClefForStaff(PositionOnOwnStaff);
    const int32_t step = StepOf(notePosition);
    const bool haveSteps = there.GetKind() != CClefChunk::Percussion && here.GetKind() != CClefChunk::Percussion;
    // The pitch is kept by adding the difference between the clefs: if step 2 reads as 30 there
    // and as 18 here, the note goes to step 2 + 12 = 14. With a percussion clef on either side the
    // step stays as it is.
    return PositionOnOwnStaff + step + (haveSteps ? there.PositionToStep(step) - here.PositionToStep(step) : 0);
}

} // namespace

void VisitingNotes::Redirect(CSystem& bar, const FindWay& findWay)
{
    const auto& measures = bar.GetMeasures();
    if (std::none_of(measures.begin(), measures.end(), [](const auto& measure) { return HasVisitors(*measure); }))
        return;
    pitches.Remember(bar); // Notes of other staves may rely on the accidentals of those that go.
    for (const auto& measure : measures) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const auto wayFrom = [&](int32_t notePosition) {
                const CMeasure& host = *event->GetMeasureForStaff(notePosition);
                return &host == measure.get() ? Unchanged : findWay(*measure, host);
            };
            CArpeggioChunk* arpeggio = event->GetArpeggio();
            // Its ends are taken while the notes still stand where they did, to find them again
            // after the move.
            const std::optional<ArpeggioEnds> ends =
                arpeggio == nullptr ? std::nullopt : std::make_optional<ArpeggioEnds>(*arpeggio);
            for (CDurationChunk* chunk : event->CollectVoices()) {
                if (!IsVisitor(*chunk))
                    continue;
                if (auto* rest = dynamic_cast<CRestChunk*>(chunk)) {
                    if (const Way way = wayFrom(rest->GetPitch()); way != Unchanged)
                        rest->SetRestPositionWithUndo(transaction, FlagFor(way) + StepOf(rest->GetPitch()));
                    continue;
                }
                // What IsVisitor lets through is a rest or has the Stem tag, so the cast holds.
                auto& stem = static_cast<CStemChunk&>(*chunk);
                // All new positions are worked out before one is set, so a changed order of the
                // notes cannot upset the walk over them. In a chord on two staves, each note gets
                // its own way.
                std::vector<std::pair<CNoteChunk*, int32_t>> moves;
                for (const auto& note : stem.GetNotes()) {
                    const int32_t position = note->GetPosition();
                    const Way way = wayFrom(position);
                    if (way != Unchanged)
                        moves.emplace_back(note.get(), way == Home ? FindPositionAtHome(*event, position)
                                                                   : FlagFor(way) + StepOf(position));
                }
                for (const auto& [note, position] : moves)
                    note->SetPositionWithUndo(transaction, position, true);
                if (!moves.empty())
                    movedStems.push_back(&stem);
            }
            if (ends) {
                const auto [top, bottom] = ends->FindRange(*arpeggio);
                if (top != arpeggio->GetTop() || bottom != arpeggio->GetBottom())
                    arpeggio->SetRangeWithUndo(transaction, top, bottom);
            }
        }
    }
}

void VisitingNotes::SendHomeFrom(const CMeasure& host)
{
    // The host's own visitors are not sent anywhere below; they count only so that Redirect gets
    // to remember the pitches.
    bool concerns = HasVisitors(host); // They leave their accidentals to others.
    ForEachNeighbourWithNotesOn(host, [&](const CMeasure& other) { concerns = concerns || HasVisitors(other); });
    if (!concerns)
        return;
    Redirect(host.GetSystem(),
             [&](const CMeasure&, const CMeasure& visited) { return &visited == &host ? Home : Unchanged; });
}

void VisitingNotes::Settle() const
{
    pitches.WriteAccidentals(transaction);
    for (CStemChunk* stem : movedStems) {
        if (stem->GetMeasure()->CountUsedVoices() == 1 && stem->GetGraceKind() == CVerticalEventChunk::NoGrace)
            stem->TurnToUsualSide(transaction);
    }
    // Several moved stems may share a beam. The set has it fitted once, and only after the stems
    // have been turned.
    std::set<CBeamChunkData*> beams;
    for (const CStemChunk* stem : movedStems) {
        if (stem->HasBeam() && beams.insert(stem->GetBeam()).second)
            stem->GetBeam()->FitToStems(transaction);
    }
    // Slurs come last, when stems and beams have their new shape.
    for (CStemChunk* stem : movedStems)
        stem->ReplaceSlurs(transaction);
}

} // namespace vx
