/*
 * Judges whether a bar belongs to music for several voices, and gives stems and rests their usual
 * place back once an edit has left a voice alone. The judgements compare a bar with its neighbours
 * on the staff, by counting visible voices, comparing their lengths and telling written bars from
 * empty ones. StemsBesideVoices has to be constructed before the edit, while both voices are still
 * there to be compared. TurnBackWhenAlone follows the edit, scans the bar again and changes just
 * those chunks that were recorded.
 */
#include "Score/Edits/StemsBesideVoices.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <map>
#include <set>

namespace vx {

namespace {

/// The visible chords of notes that have stems.
std::vector<TimedVoice> FindStems(const CMeasure& measure)
{
    std::vector<TimedVoice> stems = TimeVoices(measure);
    const auto hasNone = [](const TimedVoice& timed) {
        // Duration codes grow as notes get shorter, so a code below Half is a whole note or
        // longer, which has no stem.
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
    // A voice whose chunks are all hidden does not count, and a bar without chunks gives 0, so
    // callers distinguish 0, 1 and more.
    std::set<int> voices;
    for (const TimedVoice& timed : TimeVoices(measure)) {
        if (!timed.chunk->IsHidden())
            voices.insert(timed.chunk->GetVoice());
    }
    return voices.size();
}

bool HasNotes(const CMeasure& measure)
{
    const std::vector<TimedVoice> chords = TimeVoices(measure);
    return std::any_of(chords.begin(), chords.end(), [](const TimedVoice& timed) { return timed.chunk->HoldsNotes(); });
}

/// Whether the music goes on to its end. Who writes bar by bar leaves no empty ones behind.
bool IsFinishedAfter(const CMeasure& measure)
{
    const std::vector<CMeasure*>& all = measure.GetStaff().GetMeasures();
    // For the last bar this is the end, and the result is false. Filled, empty, filled counts as
    // finished, because music follows the gap; filled, empty, empty does not.
    const auto next = all.begin() + measure.GetSystem().GetIndex() + 1;
    const auto isFilled = [](const CMeasure* each) { return HasNotes(*each); };
    const auto empty = std::find_if_not(next, all.end(), isFilled);
    return next != all.end() && (empty == all.end() || std::any_of(empty, all.end(), isFilled));
}

constexpr double MostOfBar = 0.75;

/// Each has single notes, but for a few chords, and the one that is heard less still for such a part of the other's
/// time.
bool HasTwoSingers(const CMeasure& measure, double leastShare)
{
    constexpr int NotesForChord = 3;
    int singleNotes = 0;
    int chords = 0;
    std::map<int, int32_t> lengths; // by voices
    for (const TimedVoice& timed : TimeVoices(measure)) {
        if (const auto* stem = dynamic_cast<const CStemChunk*>(timed.chunk))
            ++(stem->GetNotes().size() > 1 ? chords : singleNotes);
        // Visible rests add to the length as well, so a voice that pauses is not taken for a
        // missing one.
        if (!timed.chunk->IsHidden())
            lengths[timed.chunk->GetVoice()] += timed.end - timed.start;
    }
    // Nine single notes beside three chords pass, eight do not. Exactly two voices are needed, as
    // the first and last entries of the map are compared below.
    if (lengths.size() != 2 || singleNotes < NotesForChord * chords)
        return false;
    // With a share of 0.75, three quarters against four pass and two against four do not. A share
    // of 0 accepts any two voices.
    const auto [least, most] = std::minmax(lengths.begin()->second, lengths.rbegin()->second);
    return least >= leastShare * most;
}

/// Whether neither of two voices has far more notes than the other, as an accompaniment over a bass.
bool MoveAlike(const std::map<int, int>& noteCounts)
{
    constexpr int MostForOne = 3;
    // The map must not be empty. 8 notes against 24 pass, 8 against 25 do not.
    const auto [least, most] = std::minmax(noteCounts.begin()->second, noteCounts.rbegin()->second);
    return most <= MostForOne * least;
}

} // namespace

bool StandsAmongVoices(const CMeasure& measure)
{
    const CMeasure* before = measure.GetPrevSystemMeasure();
    const CMeasure* after = measure.GetNextSystemMeasure();
    const bool isBefore = before != nullptr && HasNotes(*before); // What is still to be written says nothing.
    const bool isAfter = after != nullptr && HasNotes(*after);
    // One neighbour with notes is enough, but each that has notes must have several voices: two
    // voices before and an empty bar after give true, two before and one after give false.
    return (isBefore || isAfter) && (!isBefore || CountVisibleVoices(*before) > 1) &&
           (!isAfter || CountVisibleVoices(*after) > 1);
}

bool IsWrittenForTwoSingers(const CMeasure& measure)
{
    constexpr int BarsOfChoir = 8; // A piano has two such voices, too, but not for so long.
    const CMeasure* before = measure.GetPrevSystemMeasure();
    const CMeasure* after = measure.GetNextSystemMeasure();
    const bool isComplete = IsFinishedAfter(measure);
    // In finished music, a bar that is written again has them like those around it.
    const auto isSungByTwo = [](const CMeasure* bar) { return bar == nullptr || HasTwoSingers(*bar, MostOfBar); };
    // The share of 0 lets a second voice count that has only just begun here.
    if (HasTwoSingers(measure, 0) && (!isComplete || (isSungByTwo(before) && isSungByTwo(after))))
        return true;
    if (after != nullptr && CountVisibleVoices(*after) > 1)
        return false;
    std::map<int, int> noteCounts; // by voices
    // Finished music needs all eight bars before this one, so a bar nearer to the start fails. The
    // null test in the body comes before the step that dereferences the pointer.
    for (int bar = 0; bar < (isComplete ? BarsOfChoir : 1); ++bar, before = before->GetPrevSystemMeasure()) {
        if (before == nullptr || !HasTwoSingers(*before, MostOfBar))
            return false;
        for (const TimedVoice& timed : TimeVoices(*before))
            noteCounts[timed.chunk->GetVoice()] += timed.chunk->HoldsNotes() ? 1 : 0;
    }
    return !isComplete || MoveAlike(noteCounts);
}

bool IsFinishedForOneVoice(const CMeasure& measure)
{
    const CMeasure* before = measure.GetPrevSystemMeasure();
    // IsFinishedAfter is false for the last bar, which therefore counts as finished when the bar
    // before it has notes.
    const bool endsPiece = measure.GetNextSystemMeasure() == nullptr && before != nullptr && HasNotes(*before);
    return CountVisibleVoices(measure) == 1 && (endsPiece || IsFinishedAfter(measure)) && !StandsAmongVoices(measure) &&
           !IsWrittenForTwoSingers(measure);
}

StemsBesideVoices::StemsBesideVoices(const CMeasure& measure) : measure(measure)
{
    // Nothing is recorded for tablature, so TurnBackWhenAlone returns at once.
    if (measure.GetStaff().IsTablature())
        return;
    const std::vector<TimedVoice> stems = FindStems(measure);
    const auto isBesideOther = [&](const TimedVoice& stem) {
        return std::any_of(stems.begin(), stems.end(), [&](const TimedVoice& other) {
            return other.chunk->GetVoice() != stem.chunk->GetVoice() && other.Overlaps(stem.start, stem.end) &&
                   other.chunk->IsStemDown() != stem.chunk->IsStemDown();
        });
    };
    // One meeting marks the whole side of a voice in the bar. If only the first of four upward
    // stems overlaps a downward one of another voice, all four are recorded, but no downward stems
    // of the same voice.
    std::set<std::pair<int, bool>> sides; // of the voices, where they met another one
    for (const TimedVoice& stem : stems) {
        if (isBesideOther(stem))
            sides.emplace(stem.chunk->GetVoice(), stem.chunk->IsStemDown());
    }
    for (const TimedVoice& stem : stems) {
        if (sides.count({stem.chunk->GetVoice(), stem.chunk->IsStemDown()}) > 0)
            madeWay.push_back(stem.chunk);
    }
    // Rests need no overlap, just a second visible voice. One that stands aside in a bar for a
    // single voice is not recorded and stays where it is.
    if (CountVisibleVoices(measure) > 1) {
        const std::vector<CRestChunk*> rests = FindRestsAside(measure);
        madeWay.insert(madeWay.end(), rests.begin(), rests.end());
    }
}

void StemsBesideVoices::TurnBackWhenAlone(CEditTransaction& transaction) const
{
    // The voices are counted anew here, after the edit, whereas madeWay still describes the bar
    // before it.
    if (madeWay.empty() || CountVisibleVoices(measure) != 1 || StandsAmongVoices(measure))
        return;
    const auto hasMadeWay = [&](const CDurationChunk* chunk) {
        // Compares addresses only. The recorded pointers must not be dereferenced, so the chunks
        // to change come from a new scan of the bar.
        return std::find(madeWay.begin(), madeWay.end(), chunk) != madeWay.end();
    };
    for (CRestChunk* rest : FindRestsAside(measure)) {
        if (hasMadeWay(rest))
            rest->SetRestPositionWithUndo(transaction, NotePositionAt(4));
    }
    for (const TimedVoice& timed : FindStems(measure)) {
        if (!hasMadeWay(timed.chunk))
            continue;
        // FindStems keeps nothing but chunks with the Stem tag, on which this cast relies.
        auto& stem = static_cast<CStemChunk&>(*timed.chunk);
        if (stem.HasBeam())
            stem.TurnToUsualSide(transaction);
        else if (stem.IsStemDown() != CallsForStemDown(stem.GetMiddle())) // as a new note's
            stem.FlipStem(transaction);
    }
}

} // namespace vx
