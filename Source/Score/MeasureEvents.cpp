// The vertical events of a measure and their voices.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/MeasureContents.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

// Picks the vertical events out of the elements of a measure and walks through the chords and
// rests of their voices. The walks compare tags first, and the casts to the event class rely on
// that. A voice walk goes from a chunk to its event, on to a neighbouring event, and there to the
// chunk of the wanted voice. Questions about which voices are used go to FindContents, which keeps
// its answer until ForgetContents discards it. The events returned still belong to the measure, so
// a collected list must not outlive a change of its elements.
std::vector<CVerticalEventChunk*> MeasureContents::CollectVerticalEvents() const
{
    std::vector<CVerticalEventChunk*> events;
    events.reserve(chunks.size());
    for (const auto& chunk : chunks) {
        if (chunk->tag == tags::VerticalEvent)
            events.push_back(static_cast<CVerticalEventChunk*>(chunk.get()));
    }
    return events;
}

CVerticalEventChunk* MeasureContents::GetNextVerticalEvent(const CMeasureChunk* after) const
{
    return static_cast<CVerticalEventChunk*>(FindNextChunkByTag(after, tags::VerticalEvent));
}

CVerticalEventChunk* MeasureContents::GetNextMainEvent(const CMeasureChunk* after) const
{
    CVerticalEventChunk* event = GetNextVerticalEvent(after);
    while (event != nullptr && event->IsGrace())
        event = GetNextVerticalEvent(event);
    return event;
}

CVerticalEventChunk* MeasureContents::GetPrevMainEvent(const CMeasureChunk* before) const
{
    const auto previous = [&](const CMeasureChunk* chunk) {
        return static_cast<CVerticalEventChunk*>(FindPrevChunkByTag(chunk, tags::VerticalEvent));
    };
    CVerticalEventChunk* event = previous(before);
    while (event != nullptr && event->IsGrace())
        event = previous(event);
    return event;
}

CVerticalEventChunk* MeasureContents::FindVerticalEventAtPosition(int32_t position, bool skipGrace,
                                                                  bool backwards) const
{
    std::vector<CVerticalEventChunk*> events = CollectVerticalEvents();
    // Several events can share one position, a grace event and its chord for instance. Reversing
    // the list makes the last of them the first match.
    if (backwards)
        std::reverse(events.begin(), events.end());
    const auto found = std::find_if(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
        return event->GetPosition() == position && !(skipGrace && event->IsGrace());
    });
    return found == events.end() ? nullptr : *found;
}

CVerticalEventChunk* MeasureContents::FindNearestVerticalEvent(int32_t position, int direction) const
{
    CVerticalEventChunk* nearest = nullptr;
    const auto distance = [&](const CVerticalEventChunk* event) { return std::abs(event->GetPosition() - position); };
    for (CVerticalEventChunk* event : CollectVerticalEvents()) {
        // An event exactly at the position passes for every direction, and with direction 0 both
        // sides are searched.
        if ((direction < 0 && event->GetPosition() > position) || (direction > 0 && event->GetPosition() < position))
            continue;
        // Equal distances keep the earlier event: for position 100 and direction 0, events at 90
        // and 110 give the one at 90.
        if (nearest == nullptr || distance(event) < distance(nearest))
            nearest = event;
    }
    return nearest;
}

int MeasureContents::CountVerticalEvents() const { return static_cast<int>(CollectVerticalEvents().size()); }

int MeasureContents::CountSelectedVerticalEvents() const
{
    const auto events = CollectVerticalEvents();
    return static_cast<int>(
        std::count_if(events.begin(), events.end(), [](const auto* event) { return event->HasSelection(0); }));
}

// Gathers one bit for each used voice and one for each of the three other facts, then stores the
// sum. An event with voices 0 and 2 and with lyrics gives 1 + 4 + 32 = 37. All bits together make
// 127, which still fits int8_t and cannot be taken for Unknown. A measure without events stores 0,
// so it is not searched again either.
int MeasureContents::FindContents() const
{
    int found = contents.load(std::memory_order_relaxed);
    if (found != Unknown)
        return found;
    found = 0;
    for (const auto& chunk : chunks) {
        if (chunk->tag != tags::VerticalEvent)
            continue;
        const auto& event = static_cast<const CVerticalEventChunk&>(*chunk);
        found |= event.GetLyrics().empty() ? 0 : Lyrics;
        for (const CDurationChunk* voice = nullptr; (voice = event.NextVoiceChunk(voice)) != nullptr;) {
            found |= FirstVoice << voice->GetVoice();
            found |= voice->HoldsNotes() && !voice->IsAllOnOwnStaff() ? NotesElsewhere : 0;
            found |= voice->GetFermata() == 0 ? 0 : Fermatas;
        }
    }
    // Threads that ask at the same time may each do the search, but they store the same value.
    // Relaxed order is enough because no other data is handed over with it.
    contents.store(static_cast<int8_t>(found), std::memory_order_relaxed);
    return found;
}

// Voices

bool MeasureContents::HasVoice(int voice) const
{
    // The range has to be tested before the shift: voice 4 would hit the bit of NotesElsewhere,
    // and shifting by a negative number is undefined.
    return voice >= 0 && voice < CVerticalEventChunk::VoiceCount && (FindContents() & FirstVoice << voice) != 0;
}

int MeasureContents::CountUsedVoices() const
{
    int count = 0;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
        count += HasVoice(voice) ? 1 : 0;
    return count;
}

CDurationChunk* MeasureContents::GetNextVoiceChunk(const CDurationChunk* after, int voice) const
{
    // The search begins behind the whole event of the given chunk, so that chunk may also belong
    // to another voice.
    const CVerticalEventChunk* event = after == nullptr ? nullptr : after->GetVerticalEvent();
    while ((event = GetNextVerticalEvent(event)) != nullptr) {
        if (CDurationChunk* chunk = event->GetVoiceChunk(voice))
            return chunk;
    }
    return nullptr;
}

CDurationChunk* MeasureContents::GetPrevVoiceChunk(const CDurationChunk* before, int voice) const
{
    const CMeasureChunk* event = before == nullptr ? nullptr : before->GetVerticalEvent();
    while ((event = FindPrevChunkByTag(event, tags::VerticalEvent)) != nullptr) {
        if (CDurationChunk* chunk = static_cast<const CVerticalEventChunk*>(event)->GetVoiceChunk(voice))
            return chunk;
    }
    return nullptr;
}

CDurationChunk* MeasureContents::GetNextReadingChunk(const CDurationChunk* after) const
{
    const CVerticalEventChunk* event = after == nullptr ? nullptr : after->GetVerticalEvent();
    CDurationChunk* next = event == nullptr ? nullptr : event->NextVoiceChunk(after);
    // Only one further event is tried, which counts on each event having at least one voice.
    if (next == nullptr && (event = GetNextVerticalEvent(event)) != nullptr)
        next = event->NextVoiceChunk(nullptr);
    return next;
}

CRestChunk* MeasureContents::GetWholeMeasureRest() const
{
    const CVerticalEventChunk* event = GetNextVerticalEvent(nullptr);
    // Signs between the events do not matter here, but a second event does, even a grace event.
    // The single voice also guarantees that the chunk fetched below is not null.
    if (event == nullptr || event->CountVoices() != 1 || GetNextVerticalEvent(event) != nullptr)
        return nullptr;
    CDurationChunk* rest = event->NextVoiceChunk(nullptr);
    const bool isWhole = rest->tag == tags::Rest && rest->GetDurationCode() == duration::Whole;
    return isWhole ? static_cast<CRestChunk*>(rest) : nullptr;
}

} // namespace vx
