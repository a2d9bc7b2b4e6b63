// The vertical events of a measure and their voices.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"

#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include <algorithm>

namespace vx {

std::vector<CVerticalEventChunk*> CMeasure::CollectVerticalEvents() const
{
    std::vector<CVerticalEventChunk*> events;
    events.reserve(chunks.size());
    for (const auto& chunk : chunks) {
        if (chunk->tag == tags::VerticalEvent)
            events.push_back(static_cast<CVerticalEventChunk*>(chunk.get()));
    }
    return events;
}

CVerticalEventChunk* CMeasure::GetNextVerticalEvent(const CMeasureChunk* after) const
{
    return static_cast<CVerticalEventChunk*>(FindNextChunkByTag(after, tags::VerticalEvent));
}

CVerticalEventChunk* CMeasure::GetNextMainEvent(const CMeasureChunk* after) const
{
    CVerticalEventChunk* event = GetNextVerticalEvent(after);
    while (event != nullptr && event->IsGrace())
        event = GetNextVerticalEvent(event);
    return event;
}

CVerticalEventChunk* CMeasure::GetPrevMainEvent(const CMeasureChunk* before) const
{
    const auto previous = [&](const CMeasureChunk* chunk) {
        return static_cast<CVerticalEventChunk*>(FindPrevChunkByTag(chunk, tags::VerticalEvent));
    };
    CVerticalEventChunk* event = previous(before);
    while (event != nullptr && event->IsGrace())
        event = previous(event);
    return event;
}

CVerticalEventChunk* CMeasure::FindEventOfSign(int32_t position) const
{
    CMeasureChunk* before = nullptr;
    CMeasureChunk* after = nullptr;
    for (const auto& chunk : chunks) {
        if (chunk->tag != tags::VerticalEvent)
            continue;
        if (chunk->GetPosition() > position) {
            after = chunk.get();
            break;
        }
        before = chunk.get();
    }
    const int64_t head = GetNominalClearance();
    const int64_t behind = before == nullptr ? INT32_MAX : int64_t{position} - before->GetPosition();
    const int64_t ahead = after == nullptr ? INT32_MAX : int64_t{after->GetPosition()} - position;
    if (behind + ahead < head || head > MeasureWidth) // The bar has not been laid out yet.
        return nullptr;
    // More signs begin behind the start of their head than before it, and some only at its end.
    const bool isOfNext = 2 * ahead <= behind;
    const bool standsAtHead = isOfNext ? ahead <= head : behind <= head * 3 / 2;
    return standsAtHead ? static_cast<CVerticalEventChunk*>(isOfNext ? after : before) : nullptr;
}

CVerticalEventChunk* CMeasure::FindVerticalEventAtPosition(int32_t position, bool skipGrace, bool backwards) const
{
    std::vector<CVerticalEventChunk*> events = CollectVerticalEvents();
    if (backwards)
        std::reverse(events.begin(), events.end());
    const auto found = std::find_if(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
        return event->GetPosition() == position && !(skipGrace && event->IsGrace());
    });
    return found == events.end() ? nullptr : *found;
}

CVerticalEventChunk* CMeasure::FindNearestVerticalEvent(int32_t position, int direction) const
{
    CVerticalEventChunk* nearest = nullptr;
    const auto distance = [&](const CVerticalEventChunk* event) { return std::abs(event->GetPosition() - position); };
    for (CVerticalEventChunk* event : CollectVerticalEvents()) {
        if ((direction < 0 && event->GetPosition() > position) || (direction > 0 && event->GetPosition() < position))
            continue;
        if (nearest == nullptr || distance(event) < distance(nearest))
            nearest = event;
    }
    return nearest;
}

int CMeasure::CountVerticalEvents() const { return static_cast<int>(CollectVerticalEvents().size()); }

int CMeasure::CountSelectedVerticalEvents() const
{
    const auto events = CollectVerticalEvents();
    return static_cast<int>(
        std::count_if(events.begin(), events.end(), [](const auto* event) { return event->HasSelection(0); }));
}

int CMeasure::FindContents() const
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
    contents.store(static_cast<int8_t>(found), std::memory_order_relaxed);
    return found;
}

// Voices

bool CMeasure::HasVoice(int voice) const
{
    return voice >= 0 && voice < CVerticalEventChunk::VoiceCount && (FindContents() & FirstVoice << voice) != 0;
}

int CMeasure::CountUsedVoices() const
{
    int count = 0;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
        count += HasVoice(voice) ? 1 : 0;
    return count;
}

CDurationChunk* CMeasure::GetNextVoiceChunk(const CDurationChunk* after, int voice) const
{
    const CVerticalEventChunk* event = after == nullptr ? nullptr : after->GetVerticalEvent();
    while ((event = GetNextVerticalEvent(event)) != nullptr) {
        if (CDurationChunk* chunk = event->GetVoiceChunk(voice))
            return chunk;
    }
    return nullptr;
}

CDurationChunk* CMeasure::GetPrevVoiceChunk(const CDurationChunk* before, int voice) const
{
    const CMeasureChunk* event = before == nullptr ? nullptr : before->GetVerticalEvent();
    while ((event = FindPrevChunkByTag(event, tags::VerticalEvent)) != nullptr) {
        if (CDurationChunk* chunk = static_cast<const CVerticalEventChunk*>(event)->GetVoiceChunk(voice))
            return chunk;
    }
    return nullptr;
}

CDurationChunk* CMeasure::GetNextReadingChunk(const CDurationChunk* after) const
{
    const CVerticalEventChunk* event = after == nullptr ? nullptr : after->GetVerticalEvent();
    CDurationChunk* next = event == nullptr ? nullptr : event->NextVoiceChunk(after);
    if (next == nullptr && (event = GetNextVerticalEvent(event)) != nullptr)
        next = event->NextVoiceChunk(nullptr);
    return next;
}

CRestChunk* CMeasure::GetWholeMeasureRest() const
{
    const CVerticalEventChunk* event = GetNextVerticalEvent(nullptr);
    if (event == nullptr || event->CountVoices() != 1 || GetNextVerticalEvent(event) != nullptr)
        return nullptr;
    CDurationChunk* rest = event->NextVoiceChunk(nullptr);
    const bool isWhole = rest->tag == tags::Rest && rest->GetDurationCode() == duration::Whole;
    return isWhole ? static_cast<CRestChunk*>(rest) : nullptr;
}

void CMeasure::MarkVoices(const std::vector<int>& voices, bool clearOthers)
{
    for (const auto& chunk : chunks) {
        const auto* marker = dynamic_cast<const CLongChunkEnd*>(chunk.get());
        if (chunk->tag == tags::VerticalEvent)
            static_cast<CVerticalEventChunk&>(*chunk).MarkVoices(voices, clearOthers);
        else if (marker != nullptr && marker->GetData() != nullptr)
            marker->GetData()->MarkIfVoiceIn(voices);
        else // MIDI events, such as the volume that the mixer has set, may be those of one voice.
            chunk->SetMarked(chunk->GetVoice() < 0 || std::count(voices.begin(), voices.end(), chunk->GetVoice()) > 0);
    }
    if (keySignature != nullptr)
        keySignature->SetMarked(true);
}

} // namespace vx
