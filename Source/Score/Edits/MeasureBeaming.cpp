// Beams that follow from the metre, or from another measure.

#include "Score/BeamGroups.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Measure.h"

#include <algorithm>
#include <limits>

namespace vx {

namespace {

using Stems = std::vector<CDurationChunk*>;

int32_t GetBeamGroupLength(const CMeasure& measure)
{
    const CTimeSignatureChunk* signature = measure.GetTimeSignature();
    if (signature == nullptr)
        return QuarterNote;
    const auto [numerator, denominator] = signature->GetSignature();
    return GetBeatsPerGroup(numerator, denominator) * (WholeNote / denominator);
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

/// Divides the stems where a new beat begins, between grace notes and others, and at values without a flag.
std::vector<Stems> DivideIntoRuns(const Stems& stems, int32_t groupLength)
{
    const auto groupOf = [&](const CDurationChunk* stem) {
        return std::pair(stem->GetStartTime() / groupLength, stem->GetGraceKind() != 0);
    };
    std::vector<Stems> runs;
    const CDurationChunk* previous = nullptr;
    for (CDurationChunk* stem : stems) {
        if (stem->GetDurationCode() < duration::Eighth) {
            previous = nullptr;
            continue;
        }
        if (previous == nullptr || groupOf(previous) != groupOf(stem))
            runs.emplace_back();
        runs.back().push_back(stem);
        previous = stem;
    }
    return runs;
}

/// Stems that have a beam already are passed over.
void BeamRuns(CEditTransaction& transaction, CStaff& staff, const Stems& stems, int32_t groupLength)
{
    for (Stems& run : DivideIntoRuns(stems, groupLength)) {
        run.erase(std::remove_if(run.begin(), run.end(), [](const CDurationChunk* stem) { return stem->HasBeam(); }),
                  run.end());
        if (run.size() < 2)
            continue;
        CBeamChunkData& beam = CreateBeam(transaction, staff);
        for (CDurationChunk* stem : run)
            beam.AssociateWithUndo(transaction, *stem);
        beam.FitToStems(transaction);
    }
}

} // namespace

void CMeasure::AutoBeam(CEditTransaction& transaction)
{
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
        AutoBeamVoice(transaction, CollectStems(*this, voice));
}

void CMeasure::AutoBeamVoice(CEditTransaction& transaction, const Stems& stems)
{
    BeamRuns(transaction, *staff, stems, GetBeamGroupLength(*this));
}

void CMeasure::Rebeam(CEditTransaction& transaction)
{
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        const Stems stems = CollectStems(*this, voice);
        const std::vector<Stems> runs = DivideIntoRuns(stems, GetBeamGroupLength(*this));
        for (const CDurationChunk* stem : stems) {
            if (!stem->IsBeamStart())
                continue;
            // A beam that is right stays, with the heights that the user may have given it.
            CBeamChunkData& beam = *stem->GetBeam();
            const bool isRight = beam.IsValid() && std::count(runs.begin(), runs.end(), beam.GetStems()) > 0;
            if (!isRight && !beam.IsGrace() && beam.GetLastStem()->GetMeasure() == this)
                beam.DeleteWithUndo(transaction);
        }
        AutoBeamVoice(transaction, stems);
    }
}

void CMeasure::CopyBeamingFrom(CEditTransaction& transaction, const CMeasure& other)
{
    constexpr int32_t Endless = std::numeric_limits<int32_t>::max();
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        const Stems own = CollectStems(*this, voice);
        for (const CDurationChunk* model : CollectStems(other, voice)) {
            if (!model->IsBeamStart())
                continue;
            const CDurationChunk& last = *model->GetBeam()->GetLastStem();
            const int32_t end = last.GetMeasure() == &other ? last.GetStartTime() : Endless;
            Stems covered;
            std::copy_if(own.begin(), own.end(), std::back_inserter(covered), [&](const CDurationChunk* stem) {
                return stem->GetStartTime() >= model->GetStartTime() && stem->GetStartTime() <= end;
            });
            BeamRuns(transaction, *staff, covered, Endless);
        }
    }
}

} // namespace vx
