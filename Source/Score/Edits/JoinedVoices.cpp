/*
 * Tidies measures into which notes were pasted beside another voice. The constructor works out
 * from the copied notes which stems, measures and spanners are concerned, and the two passes after
 * it read these sets without changing them. The first turns articulations, fermatas and ties to
 * the free side, for old and pasted stems alike. The second gives slurs that begin or end in those
 * measures to one voice, where their ends show which.
 */
#include "Score/Edits/JoinedVoices.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Layout/ArcSides.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <unordered_set>

namespace vx {

namespace {

class JoinedVoices
{
public:
    JoinedVoices(CEditTransaction& transaction, const CStaff& source, const PasteContext& context)
        : transaction(transaction)
    {
        for (const CMeasure* measure : source.GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (const CNoteBaseChunk* copied : event->CollectNotes()) {
                    // The id of a copied note leads to its pasted counterpart; a copied note
                    // without one adds nothing.
                    if (const auto* note = context.Find<CNoteBaseChunk>(copied->GetId())) {
                        pasted.insert(note->GetStem());
                        measures.insert(note->GetMeasure());
                    }
                }
            }
        }
        for (const auto& [id, path] : context.pastedSpanners)
            pastedSpanners.insert(path.chunk);
    }

    void TurnSignsOutside() const
    {
        for (const CMeasure* measure : measures) {
            std::vector<CStemChunk*> stems;
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (CStemChunk* stem : event->CollectStems())
                    stems.push_back(stem);
            }
            const auto isPasted = [&](const CStemChunk* stem) { return pasted.count(stem) != 0; };
            // There is nothing to set apart when all stems are pasted, which also holds for a
            // measure without stems, or when fewer than two voices are used. Otherwise the stems
            // that were there before are turned too.
            if (std::all_of(stems.begin(), stems.end(), isPasted) || measure->CountUsedVoices() < 2)
                continue;
            for (CStemChunk* stem : stems)
                TurnSignsOutside(*stem);
        }
    }

    void SettleSlurs(const CStaff& target) const
    {
        for (const auto& spanner : target.GetSpanners()) {
            // One end in a changed measure is enough, so a slur that reaches in from outside is
            // settled as well.
            if (spanner->tag == tags::Slur && spanner->IsComplete() &&
                (measures.count(spanner->GetStartMarker()->GetMeasure()) != 0 ||
                 measures.count(spanner->GetEndMarker()->GetMeasure()) != 0))
                Settle(static_cast<CSlurChunkData&>(*spanner));
        }
    }

private:
    void TurnSignsOutside(CStemChunk& stem) const
    {
        const bool below = HasFreeSideBelow(stem);
        const StemArticulations& marks = stem.GetArticulations();
        if (below ? marks.HasMarkAbove() : marks.HasMarkBelow())
            stem.ChangeStemArticulations(transaction, marks.Turned(!below));
        // The sign of the value is its side, 1 for below and -1 for above, and its size is kept:
        // -2 becomes 2 when the free side is below. Zero stays as it is.
        if (const int side = below ? 1 : -1; stem.GetFermata() * side < 0)
            stem.SetFermataWithUndo(transaction, side * std::abs(stem.GetFermata()));
        for (const auto& note : stem.GetNotes()) {
            CTieChunkData* tie = note->GetOutgoingTie();
            if (tie != nullptr && tie->IsBelow() != TieLiesBelow(*note))
                tie->ChangeProperty(transaction, CTieChunkData::Below, !tie->IsBelow());
        }
    }

    void Settle(CSlurChunkData& slur) const
    {
        slur.RebuildPieces();
        if (slur.GetCovered().empty())
            return;
        const bool isPasted = pastedSpanners.count(slur.GetId()) != 0;
        std::set<int> voices;
        bool hasOthers = false;
        const CDurationChunk* first = nullptr;
        for (const CDurationChunk* end : {slur.GetCovered().front(), slur.GetCovered().back()}) {
            for (const CStemChunk* stem : end->GetVerticalEvent()->CollectStems()) {
                // A pasted slur belongs to pasted stems, and an older slur to older ones.
                const bool isOwn = (pasted.count(stem) != 0) == isPasted;
                hasOthers |= !isOwn;
                if (isOwn && voices.insert(stem->GetVoice()).second)
                    first = stem;
            }
        }
        // A slur whose ends have no stems of the other kind stays as it is, and so does one whose
        // own stems are of several voices or none. For a pasted slur with own stems in voice 1
        // beside older ones, voices holds just 1 and the slur goes there. One voice also means
        // that first has been set.
        if (!hasOthers || voices.size() != 1)
            return;
        slur.ChangeVoice(transaction, *voices.begin());
        slur.PlaceSlur(transaction, HasFreeSideBelow(*first));
    }

    CEditTransaction& transaction;
    std::unordered_set<const CDurationChunk*> pasted;
    std::unordered_set<const CMeasure*> measures; ///< into which they have come
    std::unordered_set<int32_t> pastedSpanners;
};

} // namespace

void SettleJoinedVoices(CEditTransaction& transaction, const CStaff& source, const CStaff& target,
                        const PasteContext& context)
{
    const JoinedVoices voices(transaction, source, context);
    voices.TurnSignsOutside();
    voices.SettleSlurs(target);
}

} // namespace vx
