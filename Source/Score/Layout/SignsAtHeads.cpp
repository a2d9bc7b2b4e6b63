/*
 * Records how the marks, ties, fingerings and arpeggios of a part stand to their notes, and puts
 * them back into that relation once the notes have changed. The constructor and PutBack walk the
 * score through the same helpers, so both judge a sign by the same rule, and ids link what was
 * recorded to what is found later. Build the object before the edit and call PutBack after it; a
 * stem, tie or arpeggio whose id was not recorded is left alone.
 */
#include "Score/Layout/SignsAtHeads.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Layout/ArcSides.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

// The second argument is the marks turned for the stem's present direction, worked out afresh on
// each walk. So one comparison tells before the edit whether they stand there, and afterwards
// whether they still do.
template <class Function>
void ForEachStemWithMarks(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (CStemChunk* stem : event->CollectStems()) {
                    const StemArticulations& marks = stem->GetArticulations();
                    if (marks.HasMarks())
                        function(*stem, marks.Turned(stem->IsStemDown()));
                }
            }
        }
    }
}

// Only complete ties are passed on, since the start note is dereferenced without a further check.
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

std::pair<bool, bool> SidesOfTie(const CNoteChunk& note) { return {TieLiesBelow(note), note.TiesBelow()}; }

template <class Function>
void ForEachArpeggio(const CPart& part, Function function)
{
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : staff->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                if (event->GetArpeggio() != nullptr)
                    function(*event->GetArpeggio());
            }
        }
    }
}

} // namespace

SignsAtHeads::SignsAtHeads(const CPart& part) : fingers(part)
{
    ForEachStemWithMarks(part, [&](const CStemChunk& stem, const StemArticulations& atHeads) {
        if (stem.GetArticulations() == atHeads)
            stems.insert(stem.GetId());
    });
    ForEachTie(part, [&](const CTieChunkData& tie, const CNoteChunk& note) {
        // One match is enough, but what is stored is the pair of answers, not the tie's own side.
        if (tie.IsBelow() == TieLiesBelow(note) || tie.IsBelow() == note.TiesBelow())
            ties.emplace(tie.GetId(), SidesOfTie(note));
    });
    ForEachArpeggio(part, [&](const CArpeggioChunk& arpeggio) { arpeggios.emplace(arpeggio.GetId(), arpeggio); });
}

void SignsAtHeads::PutBack(const CPart& part) const
{
    ForEachStemWithMarks(part, [&](CStemChunk& stem, const StemArticulations& atHeads) {
        if (!(stem.GetArticulations() == atHeads) && stems.count(stem.GetId()) != 0)
            stem.SetArticulations(atHeads);
    });
    ForEachTie(part, [&](CTieChunkData& tie, const CNoteChunk& note) {
        const auto before = ties.find(tie.GetId());
        // The answers are compared, not the tie itself: if {false, true} is still {false, true}, a
        // tie below stays below, though the layout alone would put it above.
        if (before != ties.end() && before->second != SidesOfTie(note))
            tie.SetProperty(CTieChunkData::Below, TieLiesBelow(note));
    });
    fingers.PutBack(part);
    ForEachArpeggio(part, [&](CArpeggioChunk& arpeggio) {
        if (const auto ends = arpeggios.find(arpeggio.GetId()); ends != arpeggios.end()) {
            const auto [top, bottom] = ends->second.FindRange(arpeggio);
            arpeggio.SetRange(top, bottom);
        }
    });
}

} // namespace vx
