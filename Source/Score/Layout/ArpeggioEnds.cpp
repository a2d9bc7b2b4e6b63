/*
 * Ties the ends of an arpeggio to notes, so that its range can be worked out again after they have
 * moved. The constructor looks for the highest and the lowest note within the arpeggio and keeps
 * their ids and the distances to its ends. FindRange finds the notes by these ids and adds the
 * distances. An object must therefore be made before the notes change and asked afterwards.
 */
#include "Score/Layout/ArpeggioEnds.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

ArpeggioEnds::ArpeggioEnds(const CArpeggioChunk& arpeggio)
    : top{arpeggio.GetTop(), 0, 0}, bottom{arpeggio.GetBottom(), 0, 0}
{
    const CNoteChunk* highest = nullptr;
    const CNoteChunk* lowest = nullptr;
    for (const CStemChunk* stem : arpeggio.GetVerticalEvent()->CollectStems()) {
        for (const auto& note : stem->GetNotes()) {
            // Notes beyond the arpeggio do not belong to it, and it must not follow them.
            if (note->GetPosition() < bottom.position || note->GetPosition() > top.position)
                continue;
            if (highest == nullptr || note->GetPosition() > highest->GetPosition())
                highest = note.get();
            if (lowest == nullptr || note->GetPosition() < lowest->GetPosition())
                lowest = note.get();
        }
    }
    const auto hangOn = [](End& end, const CNoteChunk* note) {
        // A position that the limit would change is no real note position. Such an end keeps the
        // id 0, and FindRange returns it as it is.
        const bool wasNeverSet = end.position != LimitNotePosition(end.position);
        // The distance has a sign: a top at 12 over a note at 10 keeps 2, a bottom at 3 under a
        // note at 5 keeps -2. When the upper note moves to 13, the top becomes 15, if the limit
        // allows it.
        if (note != nullptr && !wasNeverSet)
            end = {end.position, note->GetId(), end.position - note->GetPosition()};
    };
    hangOn(top, highest);
    hangOn(bottom, lowest);
}

std::pair<int32_t, int32_t> ArpeggioEnds::FindRange(const std::function<const CNoteChunk*(int32_t id)>& findNote) const
{
    const auto find = [&](const End& end) {
        const CNoteChunk* note = end.note == 0 ? nullptr : findNote(end.note);
        return note == nullptr ? end.position : LimitNotePosition(note->GetPosition() + end.distance);
    };
    return {find(top), find(bottom)};
}

std::pair<int32_t, int32_t> ArpeggioEnds::FindRange(const CArpeggioChunk& arpeggio) const
{
    return FindRange([&](int32_t id) -> const CNoteChunk* {
        for (const CStemChunk* stem : arpeggio.GetVerticalEvent()->CollectStems()) {
            for (const auto& note : stem->GetNotes()) {
                if (note->GetId() == id)
                    return note.get();
            }
        }
        return nullptr;
    });
}

} // namespace vx
