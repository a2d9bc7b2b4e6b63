/*
 * Gives each voice its own slur when the chords under one slur are divided between two voices.
 * Before the division, Remember stores the slur with the stems that stand at its first and last
 * event. Afterwards GiveToBothVoices looks there for stems that are new, lays a copy of the slur
 * below for their voice and puts the original above. The stored slurs and stems are used again in
 * the second step, so they must still exist then.
 */
#include "Score/Edits/SlursOverSplitChords.h"

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Edits/VoiceChange.h"

#include <algorithm>

namespace vx {

namespace {

// A selected single note passes too, so that it does not keep the chords around it from getting
// two slurs.
bool IsDivided(const CDurationChunk* chunk)
{
    const auto* chord = dynamic_cast<const CStemChunk*>(chunk);
    return chord != nullptr && chord->IsSelected() && (IsDivisible(*chord) || chord->GetNotes().size() == 1);
}

} // namespace

void SlursOverSplitChords::Remember(const CStemChunk& chord)
{
    for (CLongChunkData* spanner : chord.GetSpanners(tags::Slur)) {
        const std::vector<CDurationChunk*>& covered = spanner->GetCovered();
        // Only the chord at which a slur starts stores it, so calls for the other chords under it
        // add no duplicates.
        if (covered.front() == &chord && spanner->GetVoice() == chord.GetVoice() &&
            std::all_of(covered.begin(), covered.end(), IsDivided))
            slurs.push_back({static_cast<CSlurChunkData*>(spanner), chord.GetVerticalEvent()->CollectStems(),
                             covered.back()->GetVerticalEvent()->CollectStems()});
    }
}

void SlursOverSplitChords::GiveToBothVoices(CEditTransaction& transaction) const
{
    for (const auto& [upper, startedWith, endedWith] : slurs) {
        const CStemChunk* first = FindNew(startedWith);
        const CStemChunk* last = FindNew(endedWith);
        // Both ends must have gained a stem, and in the same voice. Otherwise the slur stays as it
        // is.
        if (first == nullptr || last == nullptr || first->GetVoice() != last->GetVoice())
            continue;
        const CLongChunkEnd& start = *upper->GetStartMarker();
        const CLongChunkEnd& end = *upper->GetEndMarker();
        CSlurChunkData& lower =
            CreateSlur(transaction, {start.GetMeasure(), start.GetPosition()}, {end.GetMeasure(), end.GetPosition()});
        lower.CopyAttributesWithUndo(transaction, *upper);
        lower.ChangeVoice(transaction, first->GetVoice());
        lower.PlaceSlur(transaction, true);
        if (upper->IsBelow())
            upper->PlaceSlur(transaction, false);
    }
}

const CStemChunk* SlursOverSplitChords::FindNew(const Stems& before)
{
    const Stems now = before.front()->GetVerticalEvent()->CollectStems();
    const auto found = std::find_if(now.begin(), now.end(), [&](const CStemChunk* stem) {
        return std::find(before.begin(), before.end(), stem) == before.end();
    });
    return found == now.end() ? nullptr : *found;
}

} // namespace vx
