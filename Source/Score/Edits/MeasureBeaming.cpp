/*
 * Works out from the metre which stems of a measure share a beam, and adds, extends or deletes
 * beams to match. The stems are collected voice by voice, divided into runs by the beam grid of
 * the time signature, and joined within their run. Groups that differ from the runs can be listed
 * before an edit and handed back to the rebeaming after it, which then leaves what remains of them
 * alone. Start times have to be up to date before any of this, as the runs are read from them.
 */
#include "Score/Edits/MeasureBeaming.h"

#include "Score/BeamGroups.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/BeamsByHand.h"
#include "Score/Measure.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace vx {

namespace {

using Stems = std::vector<CDurationChunk*>;

// A single group as long as the type can express, so that no beat divides the stems.
constexpr BeamGrid OneGroup = {std::numeric_limits<int32_t>::max()};

// Without a time signature the beats are quarters.
BeamGrid GetGrid(const CMeasure& measure)
{
    const CTimeSignatureChunk* signature = measure.GetTimeSignature();
    if (signature == nullptr)
        return {QuarterNote};
    const auto [numerator, denominator] = signature->GetSignature();
    return GetBeamGrid(numerator, denominator);
}

/// Rests are left out, and so do not interrupt a beam.
Stems CollectStems(const CMeasure& measure, int voice)
{
    Stems stems;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        CDurationChunk* chunk = event->GetVoiceChunk(voice);
        if (chunk != nullptr && chunk->HoldsNotes())
            stems.push_back(chunk);
    }
    return stems;
}

/// Grace notes, or the notes that they stand between.
Stems OnlyLike(const Stems& stems, bool isGrace)
{
    Stems alike;
    std::copy_if(stems.begin(), stems.end(), std::back_inserter(alike),
                 [&](const CDurationChunk* stem) { return (stem->GetGraceKind() != 0) == isGrace; });
    return alike;
}

/// Divides the stems where a new beat begins, between grace notes and others, and at values without a flag. A beat that
/// begins while a note of a tuplet lasts leaves the tuplet whole.
std::vector<Stems> DivideIntoRuns(const Stems& stems, const BeamGrid& grid)
{
    std::vector<Stems> runs;
    const CDurationChunk* previous = nullptr;
    int32_t groupOfPrevious = 0;
    for (CDurationChunk* stem : stems) {
        // Higher codes are shorter values. A quarter or longer ends the run, and with no previous
        // stem the next one with a flag opens another.
        if (stem->GetDurationCode() < duration::Eighth) {
            previous = nullptr;
            continue;
        }
        const int32_t time = stem->GetStartTime();
        const bool isInTuplet = previous != nullptr && stem->GetTuplet(0) != nullptr &&
                                stem->GetTuplet(0) == previous->GetTuplet(0) && stem->GetGraceKind() == 0;
        // Five eighths in the time of two quarters start at 0, 0.4, 0.8, 1.2 and 1.6 beats. The
        // fourth comes 0.2 after the second beat began, so it keeps the group of the third, and
        // all five stay together. In six triplet eighths the fourth starts on the beat itself and
        // opens a new group.
        const int32_t group =
            isInTuplet && time - grid.StartAt(time) > TupletRounding ? groupOfPrevious : grid.GroupAt(time);
        // The first stem has no previous one, so there is a run to append to from the start.
        if (previous == nullptr || groupOfPrevious != group ||
            (previous->GetGraceKind() != 0) != (stem->GetGraceKind() != 0))
            runs.emplace_back();
        runs.back().push_back(stem);
        previous = stem;
        groupOfPrevious = group;
    }
    return runs;
}

void BeamTogether(CEditTransaction& transaction, CStaff& staff, const Stems& stems)
{
    // Callers pass on whatever they have gathered, which may be a single stem or none.
    if (stems.size() < 2)
        return;
    CBeamChunkData& beam = CreateBeam(transaction, staff);
    for (CDurationChunk* stem : stems)
        beam.AssociateWithUndo(transaction, *stem);
    beam.FitToStems(transaction);
}

/// Stems that have a beam already part those on their two sides, and so do single ones that are to stay so.
void BeamRuns(CEditTransaction& transaction, CStaff& staff, const Stems& stems, const BeamGrid& grid,
              const Stems& single = {})
{
    for (const Stems& run : DivideIntoRuns(stems, grid)) {
        Stems joined;
        for (CDurationChunk* stem : run) {
            // In a run of a, b, C, D, e, f where C and D have a beam, a and b are joined when C is
            // reached, and e and f after the loop. The exchange empties the list, so D finds
            // nothing left to join.
            if (!stem->HasBeam() && std::count(single.begin(), single.end(), stem) == 0)
                joined.push_back(stem);
            else
                BeamTogether(transaction, staff, std::exchange(joined, {}));
        }
        BeamTogether(transaction, staff, joined);
    }
}

/// The stem alone, when it has no beam.
Stems GroupOf(CDurationChunk& stem) { return stem.HasBeam() ? stem.GetBeam()->GetStems() : Stems{&stem}; }

// Ids can still be compared after an edit, when a pointer to a stem may no longer be valid.
std::vector<int32_t> IdsOf(const Stems& stems)
{
    std::vector<int32_t> ids;
    for (const CDurationChunk* stem : stems)
        ids.push_back(stem->GetId());
    return ids;
}

/// A single stem that has lost its partners looks for others.
bool IsLeftOf(const std::vector<int32_t>& before, const std::vector<int32_t>& group)
{
    // From a group 1, 2, 3, 4 the stems 1, 2, 4 are still a remainder, but 4 alone is not, nor are
    // 1, 2, 5. A stem that was single before matches as an equal group.
    return group == before || (group.size() > 1 && std::all_of(group.begin(), group.end(), [&](int32_t id) {
                                   return std::count(before.begin(), before.end(), id) > 0;
                               }));
}

} // namespace

void AutoBeam(CEditTransaction& transaction, CMeasure& measure)
{
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
        AutoBeamVoice(transaction, measure, CollectStems(measure, voice));
}

// The stems must be in order of time, because runs are found by comparing neighbours.
void AutoBeamVoice(CEditTransaction& transaction, CMeasure& measure, const Stems& stems)
{
    BeamRuns(transaction, measure.GetStaff(), stems, GetGrid(measure));
}

StemGroups FindGroupsByHand(const CMeasure& measure)
{
    StemGroups groups;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        for (const Stems& run : DivideIntoRuns(CollectStems(measure, voice), GetGrid(measure))) {
            for (CDurationChunk* stem : run) {
                // A group is listed once, at its first stem. Four eighths of one run beamed in
                // pairs give two groups, and a stem without a beam in a longer run gives a group
                // of one. A beam that begins in an earlier measure is not listed, as its first
                // stem is not met here.
                if (const Stems group = GroupOf(*stem); group != run && group.front() == stem)
                    groups.push_back(IdsOf(group));
            }
        }
    }
    return groups;
}

void RebeamAround(CEditTransaction& transaction, CMeasure& measure, const StemGroups& kept)
{
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        const Stems stems = CollectStems(measure, voice);
        const std::vector<Stems> runs = DivideIntoRuns(stems, GetGrid(measure));
        // Grace notes part the notes that are beamed anew, but a beam may pass over them, as it does in print.
        const std::vector<Stems> runsOverGraces = DivideIntoRuns(OnlyLike(stems, false), GetGrid(measure));
        const auto isKept = [&](CDurationChunk& stem) {
            const Stems group = GroupOf(stem);
            const Stems alike = OnlyLike(stems, stem.GetGraceKind() != 0);
            // What is left must also stand in one unbroken sequence among the stems of its kind in
            // this measure. A new note in the midst of the group ends its protection.
            return std::any_of(kept.begin(), kept.end(),
                               [&](const auto& before) { return IsLeftOf(before, IdsOf(group)); }) &&
                   std::search(alike.begin(), alike.end(), group.begin(), group.end()) != alike.end();
        };
        // Holds the kept stems, whether beamed or not. BeamRuns needs them so that it does not
        // join those that were left without a beam on purpose.
        Stems single;
        for (CDurationChunk* stem : stems) {
            if (!kept.empty() && isKept(*stem)) {
                single.push_back(stem);
                continue;
            }
            // A beam is judged once, at its first stem, so one that comes in from the measure
            // before is not touched.
            if (!stem->IsBeamStart())
                continue;
            // A beam that is right stays, with the heights that the user may have given it.
            CBeamChunkData& beam = *stem->GetBeam();
            const bool isRight =
                beam.IsValid() && (std::count(runs.begin(), runs.end(), beam.GetStems()) > 0 ||
                                   std::count(runsOverGraces.begin(), runsOverGraces.end(), beam.GetStems()) > 0);
            if (!isRight && !beam.IsGrace() && beam.GetLastStem()->GetMeasure() == &measure)
                beam.DeleteWithUndo(transaction);
        }
        // This has to follow the deletions, since only stems without a beam are joined.
        BeamRuns(transaction, measure.GetStaff(), stems, GetGrid(measure), single);
    }
}

/// The beam that all others of its tuplet have, or null.
static CBeamChunkData* FindBeamOfTuplet(const CDurationChunk& stem)
{
    const CTupletChunkData* tuplet = stem.GetTuplet(0);
    Stems others = tuplet == nullptr ? Stems() : tuplet->GetCovered();
    // Rests and the stem itself have no part in the beam that is looked for, and would keep the
    // others from having one in common.
    others.erase(std::remove_if(others.begin(), others.end(),
                                [&](const CDurationChunk* other) { return other == &stem || !other->HoldsNotes(); }),
                 others.end());
    return CommonBeam(others, 0, others.size());
}

/// A chord that comes to stand first would turn the whole beam.
static void TurnLike(CEditTransaction& transaction, CDurationChunk& stem, const CDurationChunk& other)
{
    // The sign of the length tells the direction of the stem; zero counts with the negative ones.
    if ((stem.GetSignedLength() <= 0) != (other.GetSignedLength() <= 0))
        stem.FlipStem(transaction, true);
}

// Tries the existing beams around the stem first, then the beam of its tuplet, and last the other
// stems of its beat. A later step is reached only when the stem still has no beam.
void JoinBeamOfBeat(CEditTransaction& transaction, CDurationChunk& stem, bool mayBeginBeam)
{
    FitIntoBeams(transaction, stem);
    if (stem.HasBeam() || stem.GetDurationCode() < duration::Eighth)
        return;
    if (CBeamChunkData* beam = FindBeamOfTuplet(stem)) {
        TurnLike(transaction, stem, *beam->GetFirstStem());
        beam->AssociateWithUndo(transaction, stem);
        return beam->FitToStems(transaction);
    }
    const CMeasure& measure = *stem.GetMeasure();
    for (Stems& run : DivideIntoRuns(CollectStems(measure, stem.GetVoice()), GetGrid(measure))) {
        const auto own = std::find(run.begin(), run.end(), &stem);
        if (own == run.end() || run.size() < 2)
            continue;
        // Takes the stem out of its run and keeps the order of the others, which the comparison
        // with the stems of the beam relies on.
        std::rotate(own, own + 1, run.end());
        run.pop_back();
        CBeamChunkData* beam = run.front()->HasBeam() ? run.front()->GetBeam() : nullptr;
        // The beam must cover exactly the rest of the run. One that covers less, or reaches beyond
        // it, is grouped differently and is not extended.
        if (beam != nullptr && beam->GetStems() == run) {
            TurnLike(transaction, stem, *run.front());
            beam->AssociateWithUndo(transaction, stem);
            beam->FitToStems(transaction);
        }
        const bool isSung = stem.GetVerticalEvent()->CountLyricLines() > 0;
        // A new beam is made only for a pair, and not where the stem has lyrics.
        if (mayBeginBeam && beam == nullptr && run.size() == 1 && !isSung) {
            TurnLike(transaction, stem, *run.front());
            BeamTogether(transaction, measure.GetStaff(), {run.front(), &stem});
        }
    }
}

void Rebeam(CEditTransaction& transaction, CMeasure& measure) { RebeamAround(transaction, measure, {}); }

void CopyBeamingFrom(CEditTransaction& transaction, CMeasure& measure, const CMeasure& other)
{
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        const Stems own = CollectStems(measure, voice);
        for (const CDurationChunk* model : CollectStems(other, voice)) {
            if (!model->IsBeamStart())
                continue;
            const CDurationChunk& last = *model->GetBeam()->GetLastStem();
            // When the beam ends in another measure, the time of its last stem does not belong to
            // this one, so the stretch runs on to the end.
            const int32_t end = last.GetMeasure() == &other ? last.GetStartTime() : std::numeric_limits<int32_t>::max();
            Stems covered;
            std::copy_if(own.begin(), own.end(), std::back_inserter(covered), [&](const CDurationChunk* stem) {
                return stem->GetStartTime() >= model->GetStartTime() && stem->GetStartTime() <= end;
            });
            // The metre does not divide the stretch, but longer values, grace notes and stems that
            // already have a beam still do.
            BeamRuns(transaction, measure.GetStaff(), covered, OneGroup);
        }
    }
}

} // namespace vx
