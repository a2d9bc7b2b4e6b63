#include "Score/Layout/SignsAtHeads.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

namespace vx {

namespace {

template <class Function>
void ForEachStemWithMarks(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (CStemChunk* stem : event->CollectStems()) {
                    const StemArticulations& marks = stem->GetArticulations();
                    if (marks.HasMarkAbove() || marks.HasMarkBelow())
                        function(*stem, marks.Turned(stem->IsStemDown()));
                }
            }
        }
    }
}

template <class Function>
void ForEachTie(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const auto& spanner : staff->GetSpanners()) {
            auto* tie = dynamic_cast<CTieChunkData*>(spanner.get());
            if (tie != nullptr && tie->IsComplete() && !staff->IsTablature())
                function(*tie, static_cast<const CNoteChunk&>(*tie->GetStartNote()));
        }
    }
}

} // namespace

SignsAtHeads::SignsAtHeads(const CPart& part)
{
    ForEachStemWithMarks(part, [&](const CStemChunk& stem, const StemArticulations& atHeads) {
        if (stem.GetArticulations() == atHeads)
            stems.insert(stem.GetId());
    });
    ForEachTie(part, [&](const CTieChunkData& tie, const CNoteChunk& note) {
        if (tie.IsBelow() == TieLiesBelow(note) || tie.IsBelow() == note.TiesBelow())
            ties.insert(tie.GetId());
    });
}

void SignsAtHeads::PutBack(const CPart& part) const
{
    ForEachStemWithMarks(part, [&](CStemChunk& stem, const StemArticulations& atHeads) {
        if (stems.count(stem.GetId()) != 0)
            stem.SetArticulations(atHeads);
    });
    ForEachTie(part, [&](CTieChunkData& tie, const CNoteChunk& note) {
        if (ties.count(tie.GetId()) != 0)
            tie.SetProperty(CTieChunkData::Below, TieLiesBelow(note));
    });
}

} // namespace vx
