// Assigning the voices of measures anew.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <array>
#include <optional>

namespace vx {

namespace {

using Events = std::vector<CVerticalEventChunk*>;

std::vector<const CDurationChunk*> ListSlots(const Events& events)
{
    std::vector<const CDurationChunk*> chunks;
    for (const CVerticalEventChunk* event : events) {
        for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
            chunks.push_back(event->GetVoiceChunk(voice));
    }
    return chunks;
}

/// From the last to the first, because each takes after the event that follows it.
void AssignGraceVoices(CEditTransaction& transaction, const CMeasure& measure)
{
    const Events events = measure.CollectVerticalEvents();
    for (auto event = events.rbegin(); event != events.rend(); ++event) {
        if ((*event)->IsGrace())
            (*event)->AssignVoices(transaction, VoiceChoice::Anew);
    }
}

/// Returns whether each chord and each rest follows on in its voice, as in most measures: then all stay there.
bool AreVoicesUnbroken(const CMeasure& measure)
{
    std::array<std::optional<int32_t>, CVerticalEventChunk::VoiceCount> ends;
    for (const TimedVoice& timed : TimeVoices(measure)) {
        const int voice = timed.chunk->GetVoice();
        if (timed.start - ends[voice].value_or(timed.start) > TimedVoice::Tolerance ||
            (timed.chunk->HasBeam() && timed.chunk->GetBeam()->GetVoice() != voice))
            return false;
        ends[voice] = timed.end;
    }
    return true;
}

/// Returns whether a chunk changed its voice.
bool AssignAllVoices(CEditTransaction& transaction, const CMeasure& measure, VoiceChoice choice)
{
    const Events events = measure.CollectVerticalEvents();
    const auto before = ListSlots(events);
    const bool mayChange = choice == VoiceChoice::Anew || !AreVoicesUnbroken(measure);
    for (CVerticalEventChunk* event : mayChange ? events : Events()) {
        if (!event->IsGrace())
            event->AssignVoices(transaction, choice);
    }
    AssignGraceVoices(transaction, measure);
    return ListSlots(events) != before;
}

/// Only these spanners carry a voice over a barline.
bool BindsNextMeasure(const CMeasure& measure)
{
    return std::any_of(measure.GetPieces().begin(), measure.GetPieces().end(), [](const CLongChunk* piece) {
        const RecordTag kind = SpannerTag(piece->tag);
        return !piece->IsLastPiece() && (kind == tags::Beam || kind == tags::Tie || kind == tags::Tremolo);
    });
}

} // namespace

void CMeasure::AssignVoicesAnew(CEditTransaction& transaction)
{
    if (!staff->IsTablature())
        AssignAllVoices(transaction, *this, VoiceChoice::Anew);
}

void CMeasure::UpdateVoices(CEditTransaction& transaction)
{
    if (staff->IsTablature())
        return;
    int last = GetIndex();
    while (const CMeasure* measure = staff->GetMeasure(last)) {
        const bool changed = AssignAllVoices(transaction, *measure, VoiceChoice::KeepUnbroken);
        if (measure != this && !changed && !BindsNextMeasure(*measure))
            break;
        ++last;
    }
    // Grace notes at the end of a measure lead to the next one.
    for (int index = last - 1; index >= std::max(GetIndex() - 1, 0); --index)
        AssignGraceVoices(transaction, *staff->GetMeasure(index));
}

void CSystem::UpdateVoices(CEditTransaction& transaction)
{
    for (const auto& measure : measures) {
        if (!measure->GetStaff().IsTablature())
            AssignAllVoices(transaction, *measure, VoiceChoice::KeepUnbroken);
    }
}

} // namespace vx
