#include "Score/Edits/StemsBesideVoices.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <set>

namespace vx {

namespace {

/// The visible chords of notes that have stems.
std::vector<TimedVoice> FindStems(const CMeasure& measure)
{
    std::vector<TimedVoice> stems = TimeVoices(measure);
    const auto hasNone = [](const TimedVoice& timed) {
        return timed.chunk->tag != tags::Stem || timed.chunk->IsHidden() ||
               timed.chunk->GetDurationCode() < duration::Half;
    };
    stems.erase(std::remove_if(stems.begin(), stems.end(), hasNone), stems.end());
    return stems;
}

/// The visible rests that stand above or below the middle line.
std::vector<CRestChunk*> FindRestsAside(const CMeasure& measure)
{
    std::vector<CRestChunk*> rests;
    for (const TimedVoice& timed : TimeVoices(measure)) {
        auto* rest = timed.chunk->IsHidden() ? nullptr : dynamic_cast<CRestChunk*>(timed.chunk);
        if (rest != nullptr && rest->IsAllOnOwnStaff() && rest->GetPitch() != NotePositionAt(4))
            rests.push_back(rest);
    }
    return rests;
}

size_t CountVisibleVoices(const CMeasure& measure)
{
    std::set<int> voices;
    for (const TimedVoice& timed : TimeVoices(measure)) {
        if (!timed.chunk->IsHidden())
            voices.insert(timed.chunk->GetVoice());
    }
    return voices.size();
}

} // namespace

bool StandsAmongVoices(const CMeasure& measure)
{
    const CMeasure* before = measure.GetPrevSystemMeasure();
    const CMeasure* after = measure.GetNextSystemMeasure();
    return (before != nullptr || after != nullptr) && (before == nullptr || CountVisibleVoices(*before) > 1) &&
           (after == nullptr || CountVisibleVoices(*after) > 1);
}

StemsBesideVoices::StemsBesideVoices(const CMeasure& measure) : measure(measure)
{
    if (measure.GetStaff().IsTablature())
        return;
    const std::vector<TimedVoice> stems = FindStems(measure);
    const auto isBesideOther = [&](const TimedVoice& stem) {
        return std::any_of(stems.begin(), stems.end(), [&](const TimedVoice& other) {
            return other.chunk->GetVoice() != stem.chunk->GetVoice() && other.Overlaps(stem.start, stem.end) &&
                   other.chunk->IsStemDown() != stem.chunk->IsStemDown();
        });
    };
    std::set<std::pair<int, bool>> sides; // of the voices, where they met another one
    for (const TimedVoice& stem : stems) {
        if (isBesideOther(stem))
            sides.emplace(stem.chunk->GetVoice(), stem.chunk->IsStemDown());
    }
    for (const TimedVoice& stem : stems) {
        if (sides.count({stem.chunk->GetVoice(), stem.chunk->IsStemDown()}) > 0)
            madeWay.push_back(stem.chunk);
    }
    if (CountVisibleVoices(measure) > 1) {
        const std::vector<CRestChunk*> rests = FindRestsAside(measure);
        madeWay.insert(madeWay.end(), rests.begin(), rests.end());
    }
}

void StemsBesideVoices::TurnBackWhenAlone(CEditTransaction& transaction) const
{
    if (madeWay.empty() || CountVisibleVoices(measure) != 1 || StandsAmongVoices(measure))
        return;
    const auto hasMadeWay = [&](const CDurationChunk* chunk) {
        return std::find(madeWay.begin(), madeWay.end(), chunk) != madeWay.end();
    };
    for (CRestChunk* rest : FindRestsAside(measure)) {
        if (hasMadeWay(rest))
            rest->SetRestPositionWithUndo(transaction, NotePositionAt(4));
    }
    for (const TimedVoice& timed : FindStems(measure)) {
        if (!hasMadeWay(timed.chunk))
            continue;
        auto& stem = static_cast<CStemChunk&>(*timed.chunk);
        if (stem.HasBeam())
            stem.TurnToUsualSide(transaction);
        else if (stem.IsStemDown() != (stem.GetMiddle() >= NotePositionAt(4))) // as a new note's
            stem.FlipStem(transaction);
    }
}

} // namespace vx
