#include "Score/Edits/TupletVoices.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Staff.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <map>
#include <optional>
#include <tuple>
#include <vector>

namespace vx {

namespace {

constexpr int32_t Rounding = 64; // duration units; so much may the lengths in tuplets be wrong

/// Finds out for which voice a tuplet is meant that covers several.
class VoicesUnderTuplet
{
public:
    explicit VoicesUnderTuplet(const CTupletChunkData& tuplet) : tuplet(tuplet)
    {
        for (const CDurationChunk* chunk : tuplet.GetCovered()) {
            if (chunk->GetGraceKind() == CVerticalEventChunk::NoGrace)
                voices[chunk->GetVoice()].push_back(chunk);
        }
    }

    /// The voice whose notes make up the whole group, best of all with as many notes as it says, and that then end with
    /// those of the others. When several do, or none, it is the one that lies next to the bracket.
    int FindMeant() const
    {
        const int besideBracket = FindBesideBracket();
        const auto costOf = [&](int voice) {
            const bool hasItsCount = static_cast<int>(voices[voice].size()) == tuplet.GetActualCount();
            return std::tuple(!IsWholeGroup(voice), !hasItsCount, !EndsWithOthers(voice), voice != besideBracket);
        };
        int meant = besideBracket;
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            if (!voices[voice].empty() && costOf(voice) < costOf(meant))
                meant = voice;
        }
        return meant;
    }

    /// The voices whose notes meet those of the model where these have got equally far: at two moments, or with a
    /// single equal note that would not last to the end of the group without the tuplet.
    std::vector<int> FindWithRhythmOf(int model) const
    {
        std::vector<int> found;
        for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
            if (!voices[voice].empty() && (voice == model || SharesRhythm(voice, model)))
                found.push_back(voice);
        }
        return found;
    }

    int CountVoices() const
    {
        return static_cast<int>(
            std::count_if(voices.begin(), voices.end(), [](const Chunks& chunks) { return !chunks.empty(); }));
    }

private:
    using Chunks = std::vector<const CDurationChunk*>;

    int FindBesideBracket() const
    {
        const std::vector<CDurationChunk*>& covered = tuplet.GetCovered();
        const bool below = tuplet.IsBelow();
        return (*std::min_element(covered.begin(), covered.end(),
                                  [&](const CDurationChunk* a, const CDurationChunk* b) {
                                      return below ? a->GetBottom() < b->GetBottom() : a->GetTop() > b->GetTop();
                                  }))
            ->GetVoice();
    }

    bool SharesRhythm(int voice, int model) const
    {
        std::map<const CVerticalEventChunk*, int64_t> starts;
        int64_t time = 0;
        for (const CDurationChunk* chunk : voices[model]) {
            starts[chunk->GetVerticalEvent()] = time;
            time += chunk->GetLength(true);
        }
        std::optional<int64_t> entry;
        int meetings = 0;
        time = 0;
        for (const CDurationChunk* chunk : voices[voice]) {
            if (const auto there = starts.find(chunk->GetVerticalEvent()); there != starts.end()) {
                if (!entry)
                    entry = there->second - time;
                if (std::abs(*entry + time - there->second) > Rounding)
                    return false;
                ++meetings;
            }
            time += chunk->GetLength(true);
        }
        if (meetings != 1 || voices[voice].size() != 1)
            return meetings > 1 && LengthInTuplet(voice) <= LengthInTuplet(model) + Rounding;
        const CDurationChunk& only = *voices[voice].front();
        const CDurationChunk& beside = *only.GetVerticalEvent()->GetVoiceChunk(model);
        const bool fillsTheRest = std::abs(*entry + WrittenLength(voice) - LengthInTuplet(model)) <= Rounding;
        return !fillsTheRest && beside.GetDurationCode() == only.GetDurationCode() &&
               beside.GetDots() == only.GetDots();
    }

    int64_t LengthInTuplet(int voice) const
    {
        int64_t length = 0;
        for (const CDurationChunk* chunk : voices[voice])
            length += chunk->GetLength(true);
        return length;
    }
    int64_t WrittenLength(int voice) const
    {
        return LengthInTuplet(voice) * tuplet.GetActualCount() / tuplet.GetNormalCount();
    }

    /// Three halves, quarters, eighths and so on for a triplet. A single long note is no group.
    bool IsWholeGroup(int voice) const
    {
        if (voices[voice].size() < 2)
            return false;
        for (int32_t code = duration::Breve; code <= duration::HundredTwentyEighth; ++code) {
            if (std::abs(DurationLength(code, 0) * int64_t{tuplet.GetActualCount()} - WrittenLength(voice)) <= Rounding)
                return true;
        }
        return false;
    }

    bool EndsWithOthers(int voice) const
    {
        const std::vector<int> sharing = FindWithRhythmOf(voice);
        for (int other = 0; other < CStaff::VoiceCount; ++other) {
            const bool isShared = std::find(sharing.begin(), sharing.end(), other) != sharing.end();
            if (!voices[other].empty() && !isShared &&
                std::abs(WrittenLength(other) - LengthInTuplet(voice)) > Rounding)
                return false;
        }
        return true;
    }

    const CTupletChunkData& tuplet;
    std::array<Chunks, CStaff::VoiceCount> voices;
};

} // namespace

void LeaveOtherRhythmsAlone(CEditTransaction& transaction, CTupletChunkData& tuplet, int meant)
{
    const VoicesUnderTuplet voices(tuplet);
    if (voices.CountVoices() == 0)
        return;
    if (meant == CLongChunkData::AllVoices)
        meant = voices.FindMeant();
    const std::vector<int> sharing = voices.FindWithRhythmOf(meant);
    if (voices.CountVoices() > 1 && static_cast<int>(sharing.size()) == voices.CountVoices())
        return;
    tuplet.ChangeVoice(transaction, meant);
    for (const int voice : sharing) {
        if (voice != meant)
            tuplet.CopyToVoice(transaction, voice).HideWithUndo(transaction, true);
    }
}

} // namespace vx
