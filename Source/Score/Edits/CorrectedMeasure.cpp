#include "Score/Edits/CorrectedMeasure.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/DurationOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/ScoreUpdates.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

namespace vx {

namespace {

constexpr int32_t Tolerance = TimedVoice::Tolerance;

void DeleteRests(CEditTransaction& transaction, const std::vector<CDurationChunk*>& rests)
{
    for (CDurationChunk* rest : rests) {
        CVerticalEventChunk& event = *rest->GetVerticalEvent();
        rest->DeleteWithUndo(transaction);
        if (!event.IsNonEmpty())
            event.DeleteWithUndo(transaction);
    }
}

/// What a measure shows, in one voice or in the two that its stems ask for.
class ShownVoices
{
public:
    /// Returns false for a measure that is no simple case, or was not read from a page.
    bool Collect(const CMeasure& measure)
    {
        bool isRead = false;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            std::vector<CDurationChunk*> shown;
            for (CDurationChunk* chunk : event->CollectVoices()) {
                if (IsHiddenRest(*chunk)) {
                    hiddenRests.push_back(chunk);
                    continue;
                }
                if (chunk->IsHidden() || event->IsGrace() || chunk->GetTuplet(0) != nullptr)
                    return false;
                hasMixedBeams |= IsInMixedBeam(*chunk);
                isRead |= chunk->GetRecogRect().IsRecognized();
                shown.push_back(chunk);
            }
            if (shown.size() > 2)
                return false;
            if (!shown.empty())
                events.push_back(std::move(shown));
        }
        return isRead;
    }

    /// Finds out whether all notes are one voice that fills the time, or else those of each direction.
    bool Fill(int32_t length)
    {
        isOneVoice = std::all_of(events.begin(), events.end(), [](const auto& event) { return event.size() == 1; });
        if (isOneVoice && DoFill(length))
            return true;
        isOneVoice = false;
        return !hasMixedBeams && DoFill(length);
    }

    bool HaveHiddenRests() const { return !hiddenRests.empty(); }

    void WriteTo(CEditTransaction& transaction) const
    {
        DeleteRests(transaction, hiddenRests);
        for (const std::vector<CDurationChunk*>& event : events) {
            for (CDurationChunk* chunk : event) {
                if (chunk->GetVoice() != VoiceOf(*chunk))
                    transaction.Run<COpDurationChunkVoice>(*chunk, VoiceOf(*chunk));
            }
        }
    }

private:
    /// Two voices must also agree on when the events are.
    bool DoFill(int32_t length) const
    {
        std::array<int32_t, 2> reached = {0, 0};
        int32_t last = -1;
        for (const std::vector<CDurationChunk*>& event : events) {
            const int32_t time = reached[VoiceOf(*event.front())];
            if (time <= last || (event.size() > 1 && (VoiceOf(*event[0]) == VoiceOf(*event[1]) ||
                                                      std::abs(reached[VoiceOf(*event[1])] - time) > Tolerance)))
                return false;
            last = time;
            for (const CDurationChunk* chunk : event)
                reached[VoiceOf(*chunk)] += chunk->GetLength(true);
        }
        return std::all_of(reached.begin(), reached.end(),
                           [&](int32_t end) { return end == 0 || std::abs(end - length) <= Tolerance; });
    }

    static bool IsInMixedBeam(const CDurationChunk& chunk)
    {
        if (!chunk.HasBeam())
            return false;
        const auto& stems = chunk.GetBeam()->GetStems();
        return std::any_of(stems.begin(), stems.end(),
                           [&](const CDurationChunk* stem) { return stem->IsStemDown() != chunk.IsStemDown(); });
    }

    /// Rests lie on the side of their voice.
    int VoiceOf(const CDurationChunk& chunk) const
    {
        if (isOneVoice)
            return 0;
        const bool isLower = chunk.HoldsNotes()
                                 ? chunk.IsStemDown()
                                 : chunk.GetBottomNotePosition() + chunk.GetTopNotePosition() < 2 * NotePositionAt(4);
        return isLower ? 1 : 0;
    }

    std::vector<std::vector<CDurationChunk*>> events;
    std::vector<CDurationChunk*> hiddenRests;
    bool hasMixedBeams = false;
    bool isOneVoice = false;
};

} // namespace

bool SettleCorrectedMeasure(CEditTransaction& transaction, const CMeasure& measure)
{
    CSystem& bar = measure.GetSystem();
    const int32_t length = measure.GetMeasureLength();
    const bool isTooLong = !bar.FollowsMetre() && bar.GetContentLength() > length + Tolerance;
    ShownVoices voices;
    if ((!isTooLong && !bar.FollowsMetre()) || measure.GetStaff().IsTablature() || !voices.Collect(measure) ||
        !voices.Fill(length) || !(isTooLong || measure.HasDurationError() || voices.HaveHiddenRests()))
        return false;
    std::vector<CDurationChunk*> waiting; // on the other staves, for the notes that were too long
    for (const auto& other : bar.GetMeasures()) {
        if (!isTooLong || other.get() == &measure)
            continue;
        for (const TimedVoice& timed : TimeVoices(*other)) {
            if (timed.end <= length + Tolerance)
                continue;
            if (!IsHiddenRest(*timed.chunk) || timed.start < length - Tolerance)
                return false;
            waiting.push_back(timed.chunk);
        }
    }
    const ScoreUpdates::Pause pause(measure.FindScore());
    DeleteRests(transaction, waiting);
    voices.WriteTo(transaction);
    if (isTooLong)
        bar.SetParamWithUndo(transaction, CSystem::FollowMetre, true);
    return true;
}

} // namespace vx
