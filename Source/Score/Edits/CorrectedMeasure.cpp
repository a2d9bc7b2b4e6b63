/*
 * Rearranges the voices of a measure read from a page, so that after a correction its notes and
 * rests fill the bar exactly. The visible chunks are collected event by event, then several ways
 * of dividing them into voices are tried on paper, and the first that adds up is written to the
 * score. Trying changes nothing in the score; the chosen division is remembered and read again
 * when writing. Hidden rests are left out of the sums and deleted at the end. A bar that was too
 * long is also set to follow the metre again, provided that the other staves have nothing but
 * hidden rests beyond its end.
 */
#include "Score/Edits/CorrectedMeasure.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/TupletVoices.h"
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
#include <utility>
#include <vector>

namespace vx {

namespace {

constexpr int32_t Tolerance = TimedVoice::Tolerance;

// The event is looked up before its rest is deleted, as the rest can't be asked for it afterwards.
// An event that still holds something stays.
void DeleteRests(CEditTransaction& transaction, const std::vector<CDurationChunk*>& rests)
{
    for (CDurationChunk* rest : rests) {
        CVerticalEventChunk& event = *rest->GetVerticalEvent();
        rest->DeleteWithUndo(transaction);
        if (!event.IsNonEmpty())
            event.DeleteWithUndo(transaction);
    }
}

/// What a measure shows, in the voices that it has, in one, or in the two that its stems ask for.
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
                // Hidden rests don't count towards the time, but their hidden tuplets may have to
                // go with them.
                if (IsHiddenRest(*chunk)) {
                    hiddenRests.push_back(chunk);
                    AddHiddenTuplets(*chunk);
                    continue;
                }
                // A tuplet at index 1 means that the chunk is in more than one; hidden ones among
                // them are doubtful.
                if (chunk->GetTuplet(1) != nullptr)
                    AddHiddenTuplets(*chunk);
                if (chunk->IsHidden() || event->IsGrace())
                    return false;
                hasTuplets |= chunk->GetTuplet(0) != nullptr;
                hasMixedBeams |= IsInMixedBeam(*chunk);
                isRead |= chunk->GetRecogRect().IsRecognized();
                shown.push_back(chunk);
            }
            if (!shown.empty())
                events.push_back(std::move(shown));
        }
        // One recognized chunk among the shown ones is enough.
        return isRead;
    }

    /// Finds voices that fill the time. Where the user has just chosen them, they have to be those that there are.
    bool Fill(int32_t length, bool keepsVoices)
    {
        // The division is stored before the attempt because VoiceOf reads it. After a success it
        // stays for WriteTo.
        const auto fits = [&](Division one) {
            division = one;
            return DoFill(length);
        };
        // Only without tuplets, and with at most two chunks in each event, may chunks change their
        // voice.
        const bool isSimple = !hasTuplets && !keepsVoices &&
                              std::all_of(events.begin(), events.end(), [](auto& event) { return event.size() <= 2; });
        // The existing voices come first, so nothing is moved when they already add up.
        if (fits(Division::AsBefore) || (isSimple && AreSingle() && fits(Division::OneVoice)) ||
            (isSimple && !hasMixedBeams && fits(Division::ByStems)))
            return true;
        // A tuplet that was wrong may have left a copy in the voice to which its notes have gone.
        dropsTuplets = !doubtful.empty();
        // The flag is set before this second attempt because LengthOf reads it.
        return dropsTuplets && fits(Division::AsBefore);
    }

    bool HaveHiddenRests() const { return !hiddenRests.empty(); }

    // Expects that Fill has returned true. The hidden rests go first, so that a doubtful tuplet
    // that covered only them is found empty after rebuilding and is deleted. Chunks get their
    // voices before they are brought to other events.
    void WriteTo(CEditTransaction& transaction) const
    {
        DeleteRests(transaction, hiddenRests);
        for (CTupletChunkData* tuplet : doubtful) {
            tuplet->RebuildPieces();
            if (dropsTuplets || tuplet->GetCovered().empty())
                tuplet->DeleteWithUndo(transaction);
        }
        for (const std::vector<CDurationChunk*>& event : events) {
            for (CDurationChunk* chunk : event) {
                if (chunk->GetVoice() != VoiceOf(*chunk))
                    transaction.Run<COpDurationChunkVoice>(*chunk, VoiceOf(*chunk));
            }
        }
        for (const auto& [chunk, beside] : joining)
            BringToEvent(transaction, *chunk, *beside->GetVerticalEvent());
    }

private:
    enum class Division
    {
        // Each chunk keeps its voice. OneVoice puts all in voice 0, and ByStems divides them
        // between voices 0 and 1.
        AsBefore,
        OneVoice,
        ByStems
    };

    // GetTuplet ends the loop with null. Chunks of one tuplet share it, so it is added only once.
    void AddHiddenTuplets(const CDurationChunk& chunk)
    {
        for (size_t i = 0; CTupletChunkData* tuplet = chunk.GetTuplet(i); ++i) {
            if (tuplet->IsHidden() && std::count(doubtful.begin(), doubtful.end(), tuplet) == 0)
                doubtful.push_back(tuplet);
        }
    }

    bool AreSingle() const
    {
        return std::all_of(events.begin(), events.end(), [](const auto& event) { return event.size() == 1; });
    }

    /// The voices must also agree on when the events are. What begins with the event before it will join that.
    bool DoFill(int32_t length)
    {
        // Clears what an earlier attempt has left, as WriteTo would otherwise join those chunks
        // too.
        joining.clear();
        std::array<int32_t, CVerticalEventChunk::VoiceCount> reached = {};
        std::vector<const CDurationChunk*> together;
        int32_t last = -1;
        for (const std::vector<CDurationChunk*>& event : events) {
            // An event begins where the voice of its first chunk has got to. Say voice 0 has a
            // chunk of 960 in the first event, and voice 1 has chunks of 480 in the next two. The
            // second event begins at 0 like the first and joins it; the third begins at 480. Both
            // voices end at 960.
            const int32_t time = reached[VoiceOf(*event.front())];
            const bool joins = division == Division::AsBefore && last >= 0 && std::abs(time - last) <= Tolerance;
            if (!joins && time <= last)
                return false;
            if (!joins)
                together.clear();
            for (CDurationChunk* chunk : event) {
                const int voice = VoiceOf(*chunk);
                // Each chunk has to begin with its event, give or take the tolerance, and no voice
                // may occur twice at one time, also across joined events.
                if (std::abs(reached[voice] - time) > Tolerance ||
                    std::any_of(together.begin(), together.end(), [&](auto* one) { return VoiceOf(*one) == voice; }))
                    return false;
                if (joins)
                    joining.emplace_back(chunk, together.front());
                together.push_back(chunk);
            }
            // Joined events keep the time of the first one, so small deviations don't add up.
            last = joins ? last : time;
            for (const CDurationChunk* chunk : event)
                reached[VoiceOf(*chunk)] += LengthOf(*chunk);
        }
        // A voice that ends at 0 is not used. The others have to reach the end of the bar.
        return std::all_of(reached.begin(), reached.end(),
                           [&](int32_t end) { return end == 0 || std::abs(end - length) <= Tolerance; });
    }

    // For tuplets about to be dropped, the length is scaled back and rounded up: with an actual
    // count of 3 and a normal count of 2, 341 becomes (341 * 3 + 1) / 2 = 512.
    int32_t LengthOf(const CDurationChunk& chunk) const
    {
        int64_t length = chunk.GetLength(true);
        for (size_t i = 0; const CTupletChunkData* tuplet = chunk.GetTuplet(i); ++i) {
            if (dropsTuplets && std::count(doubtful.begin(), doubtful.end(), tuplet) != 0)
                length = (length * tuplet->GetActualCount() + tuplet->GetNormalCount() - 1) / tuplet->GetNormalCount();
        }
        return static_cast<int32_t>(length);
    }

    // True when stems of one beam point both ways. Dividing by stems would then tear the beam
    // apart between two voices.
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
        if (division != Division::ByStems)
            return division == Division::AsBefore ? chunk.GetVoice() : 0;
        // The sum of both positions is compared with twice the limit, which avoids halving it. A
        // rest exactly at the limit counts as upper.
        const bool isLower = chunk.HoldsNotes()
                                 ? chunk.IsStemDown()
                                 : chunk.GetBottomNotePosition() + chunk.GetTopNotePosition() < 2 * NotePositionAt(4);
        return isLower ? 1 : 0;
    }

    // In the order of the measure. Collect adds no empty ones, and DoFill relies on that when it
    // takes the front.
    std::vector<std::vector<CDurationChunk*>> events;
    std::vector<CDurationChunk*> hiddenRests;
    std::vector<CTupletChunkData*> doubtful; ///< hidden, of hidden rests or within others
    std::vector<std::pair<CDurationChunk*, const CDurationChunk*>> joining; ///< and what they will stand beside
    bool hasTuplets = false;
    bool hasMixedBeams = false;
    bool dropsTuplets = false;
    Division division = Division::AsBefore;
};

} // namespace

// Returns false if the measure is left as it was: each check comes before the first edit.
bool SettleCorrectedMeasure(CEditTransaction& transaction, CMeasure& measure, bool keepsVoices)
{
    CSystem& bar = measure.GetSystem();
    const int32_t length = measure.GetMeasureLength();
    const bool isTooLong = !bar.FollowsMetre() && bar.GetContentLength() > length + Tolerance;
    ShownVoices voices;
    // The order matters: Collect has to succeed before Fill and HaveHiddenRests have anything to
    // go by. The last condition leaves a measure alone that fits and has nothing to put right.
    if ((!isTooLong && !bar.FollowsMetre()) || measure.GetStaff().IsTablature() || !voices.Collect(measure) ||
        !voices.Fill(length, keepsVoices) || !(isTooLong || measure.HasDurationError() || voices.HaveHiddenRests()))
        return false;
    std::vector<CDurationChunk*> waiting; // on the other staves, for the notes that were too long
    for (const auto& other : bar.GetMeasures()) {
        if (!isTooLong || other.get() == &measure)
            continue;
        for (const TimedVoice& timed : TimeVoices(*other)) {
            if (timed.end <= length + Tolerance)
                continue;
            // Only a hidden rest that begins at the end of the bar or later can go. With a length
            // of 960, one from 960 to 1440 is deleted, while one from 720 would leave a gap, so
            // the whole correction is given up.
            if (!IsHiddenRest(*timed.chunk) || timed.start < length - Tolerance)
                return false;
            waiting.push_back(timed.chunk);
        }
    }
    const ScoreUpdates::Pause pause(measure.FindScore());
    DeleteRests(transaction, waiting);
    voices.WriteTo(transaction);
    // Joining chunks to other events can leave their former events empty.
    measure.DeleteEmptyVerticalEvents(transaction);
    // Comes last, when the contents beyond the end are gone.
    if (isTooLong)
        bar.SetParamWithUndo(transaction, CSystem::FollowMetre, true);
    return true;
}

} // namespace vx
