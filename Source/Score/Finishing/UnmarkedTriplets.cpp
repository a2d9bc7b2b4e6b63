// Engravers print the 3 over the first triplets of a passage and leave it out over all that follow. A measure that is
// too long, and is exactly right when some of its beamed groups are triplets, gets them.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/MetreRepair.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <bitset>
#include <optional>
#include <set>
#include <utility>

namespace vx {

namespace {

// Also the width of Choice, where bit i stands for group i. Each further group doubles the work:
// 10 groups allow 1023 choices with at least one triplet, and the measure may be timed anew for
// each.
constexpr size_t MostGroups = 10; // of one measure; every choice among them is tried
using Choice = std::bitset<MostGroups>;

using Group = TripletGroup;

/// A hidden tuplet is only a guess.
bool IsPlain(const CDurationChunk& chunk, int32_t durationCode)
{
    // A note under a hidden tuplet still passes, so a measure that was given a guessed one can be
    // read again.
    return chunk.GetDurationCode() == durationCode && chunk.GetDots() == 0 && !chunk.IsTremoloPart() &&
           (chunk.GetTuplet(0) == nullptr || chunk.GetTuplet(0)->IsHidden());
}

int32_t WrittenLength(const CDurationChunk& chunk) { return DurationLength(chunk.GetDurationCode(), chunk.GetDots()); }

CDurationChunk* FindRestBefore(const std::vector<CVerticalEventChunk*>& events, size_t index, int32_t durationCode)
{
    // At index 0 nothing comes before, and the empty group lets the loop run zero times.
    for (CDurationChunk* chunk : index > 0 ? events[index - 1]->CollectVoices() : Group())
        if (chunk->tag == tags::Rest && IsPlain(*chunk, durationCode))
            return chunk;
    return nullptr;
}

/// A quarter gets more room than each of the triplet behind it. Otherwise it is the first of four eighths, whose beam
/// was not found to reach it.
bool LacksFirstNote(const std::vector<CVerticalEventChunk*>& events, const Group& group)
{
    const CVerticalEventChunk* first = group.front()->GetVerticalEvent();
    const auto place = std::find(events.begin(), events.end(), first);
    // The first event has no neighbour before it, so place[-1] may be read only after this test.
    if (place == events.begin() || place == events.end())
        return false;
    const std::vector<CDurationChunk*> before = place[-1]->CollectVoices();
    const auto isLonger = [&](const CDurationChunk* chunk) {
        const bool isPlain = chunk->GetTuplet(0) == nullptr || chunk->GetTuplet(0)->IsHidden();
        return chunk->HoldsNotes() && isPlain && WrittenLength(*chunk) == 2 * WrittenLength(*group.front());
    };
    const int32_t room = first->GetPosition() - place[-1]->GetPosition(),
                  width = group.back()->GetVerticalEvent()->GetPosition() - first->GetPosition();
    // Compares the room with the mean step inside the group, width / (size - 1), plus a tenth,
    // multiplied out to stay with integers. Three notes over a width of 200 allow 220: a note 100
    // before them gives 200 and counts as the missing first one, a note 120 before gives 240 and
    // does not.
    return std::any_of(before.begin(), before.end(), isLonger) && room * int32_t(group.size() - 1) <= width * 11 / 10;
}

std::vector<CVerticalEventChunk*> CollectSoundingEvents(const CMeasure& measure)
{
    std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    // Such events would break the chain of times: FillsMeasure needs an end from each event, and
    // FindRestBefore takes the neighbour in the list for the one before in time.
    const auto takesNoTime = [](const CVerticalEventChunk* event) {
        return event->IsGrace() || event->CollectVoices().empty();
    };
    events.erase(std::remove_if(events.begin(), events.end(), takesNoTime), events.end());
    return events;
}

/// Each event begins when the next of all that sounds has ended. A triplet must begin on a beat of its own length.
bool FillsMeasure(const std::vector<CVerticalEventChunk*>& events, const std::vector<Group>& groups, Choice triplets,
                  int32_t measureLength)
{
    // In thirds of a unit, so that nothing is rounded.
    std::set<int32_t> ends;
    int32_t time = 0;
    for (const CVerticalEventChunk* event : events) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            // At least one unit, so that the chunk ends after time and upper_bound below has
            // something to find.
            int32_t length = 3 * std::max(chunk->GetLength(true), 1);
            for (size_t index = 0; index < groups.size(); ++index) {
                if (std::count(groups[index].begin(), groups[index].end(), chunk) == 0)
                    continue;
                // Notes of a group count by their written length, whatever hidden tuplet they are
                // under now.
                length = 3 * WrittenLength(*chunk);
                if (!triplets[index])
                    break;
                // Here length is still the written one, and 2 * length is what three such notes
                // take as a triplet. A written length of 12 gives 36 thirds, so the triplet may
                // start at 0, 72, 144 and so on.
                if (chunk == groups[index].front() && time % (2 * length) != 0)
                    return false;
                // Exact, as length is a multiple of 3: 36 becomes 24, and three of these fill the
                // 72 of two plain notes.
                length = length / 3 * 2;
            }
            ends.insert(time + length);
        }
        // The nearest end still ahead is where the next event starts. Triplet notes of 24 against
        // a note of 72 move the time to 24, 48 and 72, where both voices meet again.
        time = *ends.upper_bound(time);
    }
    // The last step must land on the barline, and no voice may sound beyond it.
    return time == 3 * measureLength && *ends.rbegin() == time;
}

/// All groups, or else the only choice that fits.
std::optional<Choice> ChooseTriplets(const std::vector<CVerticalEventChunk*>& events, const std::vector<Group>& groups,
                                     int32_t measureLength)
{
    // ReadTriplets has turned away zero groups and more than MostGroups, so this has at least one
    // bit and fits into Choice.
    const unsigned all = (1U << groups.size()) - 1;
    // Taken without looking further, even if a smaller choice would fit too.
    if (FillsMeasure(events, groups, all, measureLength))
        return all;
    std::optional<Choice> only;
    // Two groups leave the partial choices 1 and 2. std::exchange hands back the former value, so
    // a second fit finds it filled, and the measure is left undecided.
    for (unsigned choice = 1; choice < all; ++choice)
        if (FillsMeasure(events, groups, choice, measureLength) && std::exchange(only, choice))
            return std::nullopt;
    return only;
}

/// What those notes may be that were printed without their 3.
struct Reading
{
    // Their order matters: bit i of triplets belongs to groups[i].
    std::vector<Group> groups;
    std::optional<Choice> triplets; ///< nothing where none let the measure have that length
};

Reading ReadTriplets(const CMeasure& measure, int32_t measureLength)
{
    std::vector<Group> groups = CollectPossibleTriplets(measure);
    if (groups.empty() || groups.size() > MostGroups)
        return {};
    // Must be worked out before groups is moved into the result.
    const std::optional<Choice> triplets = ChooseTriplets(CollectSoundingEvents(measure), groups, measureLength);
    return {std::move(groups), triplets};
}

void AddTriplets(CEditTransaction& transaction, CMeasure& measure)
{
    const Reading reading = ReadTriplets(measure, measure.GetMeasureLength());
    // Without a reading no bit is set, and the measure stays as it is.
    const Choice triplets = reading.triplets.value_or(Choice());
    for (size_t index = 0; index < reading.groups.size(); ++index) {
        if (!triplets[index])
            continue;
        const Group& group = reading.groups[index];
        // 3 notes take the time of 2, and 6 the time of 4.
        AddUnmarkedTuplet(transaction, group, int(group.size()), int(group.size()) / 3 * 2);
    }
    if (triplets.any())
        measure.UpdateTiming();
}

} // namespace

// Takes up each beam at its first stem and cuts those of equal plain notes into groups of 3 or 6.
// These are only candidates; ChooseTriplets decides by the length of the measure.
std::vector<TripletGroup> CollectPossibleTriplets(const CMeasure& measure)
{
    const std::vector<CVerticalEventChunk*> events = CollectSoundingEvents(measure);
    std::vector<Group> groups;
    for (size_t index = 0; index < events.size(); ++index)
        for (const CDurationChunk* first : events[index]->CollectVoices()) {
            if (!first->HasBeam() || first->GetBeam()->GetFirstStem() != first)
                continue;
            // A copy, so that a rest can be put in front without changing the beam.
            Group notes = first->GetBeam()->GetStems();
            const int32_t code = first->GetDurationCode();
            const auto fits = [&](const CDurationChunk* note) {
                // A beam that crosses the barline is left out, because FillsMeasure times a single
                // measure.
                return IsPlain(*note, code) && note->GetMeasure() == &measure;
            };
            if (!std::all_of(notes.begin(), notes.end(), fits))
                continue;
            // Two or five stems may lack just a rest at the start: 5 and the rest make 6.
            if (CDurationChunk* rest = notes.size() % 3 == 2 ? FindRestBefore(events, index, code) : nullptr)
                notes.insert(notes.begin(), rest);
            // 12 notes become two groups of six, 9 become three groups of three.
            const size_t size = notes.size() % 6 == 0 ? 6 : 3;
            if (LacksFirstNote(events, notes))
                continue;
            // Other sizes, such as 4 or 8, give no group; the remainder test also keeps begin from
            // stepping past the end.
            for (auto begin = notes.begin(); notes.size() % 3 == 0 && begin != notes.end(); begin += size)
                groups.emplace_back(begin, begin + size);
        }
    return groups;
}

// Needs at least one note, and the notes in order of time, as the first and the last fix the ends.
// The last one also gives the side of the bracket and, if none is passed, the voice.
CTupletChunkData& AddUnmarkedTuplet(CEditTransaction& transaction, const std::vector<CDurationChunk*>& notes,
                                    int actual, int normal, std::optional<int> voice)
{
    CMeasure& measure = *notes.front()->GetMeasure();
    // The ends lie one position outside the outer notes, so that both are enclosed.
    CTupletChunkData& tuplet =
        CreateTuplet(transaction, {&measure, notes.front()->GetVerticalEvent()->GetPosition() - 1},
                     {&measure, notes.back()->GetVerticalEvent()->GetPosition() + 1});
    tuplet.ChangeTupletData(transaction, actual, normal, std::to_string(actual).c_str());
    tuplet.ChangeVoice(transaction, voice.value_or(notes.back()->GetVoice()));
    tuplet.PlaceBracket(transaction, notes.back()->IsStemDown());
    tuplet.SetHidden(true); // as on the page; see ReviewUnmarkedTriplets
    return tuplet;
}

// Tries a length of the caller's choosing and changes nothing, unlike AddTriplets, which uses the
// measure's own length.
bool MayHoldTriplets(const CMeasure& measure, int32_t measureLength)
{
    return measure.GetContentLength() > measureLength && ReadTriplets(measure, measureLength).triplets.has_value();
}

void AddUnmarkedTriplets(CEditTransaction& transaction, CStaff& staff)
{
    // In compound time three beamed notes are a plain beat, so such a beam is no sign of a
    // triplet.
    for (CMeasure* measure : staff.GetMeasures())
        if (measure->GetContentLength() > measure->GetMeasureLength() && !HasCompoundTime(*measure))
            AddTriplets(transaction, *measure);
}

/// One that was read there. Another number below 4 is a finger.
static bool HasNumber(const CTupletChunkData& tuplet, const std::vector<DoubtfulNumber>& numbers)
{
    const std::vector<CDurationChunk*>& covered = tuplet.GetCovered();
    return std::any_of(numbers.begin(), numbers.end(), [&](const DoubtfulNumber& number) {
        // Over a triplet, a 5 counts as a printed number and so does a 3, but a 2 does not.
        const bool isOfTuplet = number.value > 3 || number.value == tuplet.GetActualCount();
        return isOfTuplet && std::any_of(covered.begin(), covered.end(), [&](const CDurationChunk* chunk) {
                   return std::count(number.chunks.begin(), number.chunks.end(), chunk->GetId()) > 0;
               });
    });
}

/// No reader would know its rhythm without its number, so that it was printed, and missed.
static bool IsRun(const CTupletChunkData& tuplet)
{
    // So a 6 stays hidden unless a number was read over it, while a 5 or 7 is shown in either
    // case.
    const int count = tuplet.GetActualCount();
    return count == 5 || count > 6;
}

void ShowTupletNumber(CEditTransaction& transaction, CTupletChunkData& tuplet)
{
    // Comes before the test for covered notes, which only the search for a text needs.
    tuplet.SetHidden(false);
    const std::vector<CDurationChunk*>& covered = tuplet.GetCovered();
    if (covered.empty())
        return;
    const int32_t first = covered.front()->GetVerticalEvent()->GetLinearX(),
                  last = covered.back()->GetVerticalEvent()->GetLinearX();
    const std::string digits = std::to_string(tuplet.GetActualCount());
    const std::u32string number(digits.begin(), digits.end());
    CTextChunk* finger = nullptr;
    // The text must lie within a quarter of the span from its middle. With notes at 100 and 180
    // that is 20 around 140: a number at 155 is taken, and a later one at 150 replaces it.
    int32_t least = (last - first) / 4;
    for (const auto& chunk : tuplet.GetStartMarker()->GetMeasure()->GetChunks()) {
        auto* const text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
        if (text == nullptr || text->GetTextData().lines.size() != 1 || text->GetTextData().lines[0] != number)
            continue;
        if (const int32_t distance = std::abs(text->GetLinearX() - (first + last) / 2); distance <= least)
            finger = text, least = distance;
    }
    // The number had been taken for a separate text and would now stand there twice. It is deleted
    // only after the walk through the chunks has ended.
    if (finger != nullptr)
        finger->DeleteWithUndo(transaction);
}

/// Engravers leave the number out where the passage shows it. A tuplet without any other near it only makes its measure
/// add up, in which something else may have been misread.
static void DoubtLoneTuplets(const CSystemManager& manager)
{
    constexpr int NearestBars = 2;
    struct Place
    {
        CMeasure* measure;
        int count;
        bool isHidden;
    };
    std::vector<Place> tuplets;
    // The staves share one list, so a tuplet on one staff can support a tuplet on another.
    for (const auto& staff : manager.GetStaves())
        for (const auto& spanner : staff->GetSpanners())
            if (const auto* tuplet = dynamic_cast<const CTupletChunkData*>(spanner.get());
                tuplet && tuplet->IsComplete())
                tuplets.push_back(
                    {tuplet->GetStartMarker()->GetMeasure(), tuplet->GetActualCount(), tuplet->IsHidden()});
    for (const Place& lone : tuplets)
        if (lone.isHidden && std::none_of(tuplets.begin(), tuplets.end(), [&](const Place& other) {
                // Keeps a tuplet from supporting itself. Hidden ones in the same measure are no
                // support either, but a visible one is.
                const bool isOther = other.measure != lone.measure || !other.isHidden;
                // A hidden 3 is borne out by a 3 or a 6 nearby, but a hidden 6 only by a 6 or a
                // 12.
                return isOther && (other.count == lone.count || other.count == 2 * lone.count) &&
                       std::abs(other.measure->GetIndex() - lone.measure->GetIndex()) <= NearestBars;
            }))
            lone.measure->SetDoubtful();
}

// Works in two passes, since the verdict on a hidden triplet depends on the tuplets of the whole
// score. The first sets the unnumbered triplets aside and shows what has a number or needs one;
// the second keeps, deletes or shows those set aside.
void ReviewUnmarkedTriplets(CEditTransaction& transaction, CSystemManager& manager,
                            const std::vector<DoubtfulNumber>& numbers)
{
    manager.UpdateTiming();
    constexpr size_t FewestInUse = 6;
    std::vector<CTupletChunkData*> hidden;
    bool anyIsPrinted = false;
    for (const auto& staff : manager.GetStaves())
        for (const auto& spanner : staff->GetSpanners()) {
            auto* tuplet = dynamic_cast<CTupletChunkData*>(spanner.get());
            if (tuplet == nullptr)
                continue;
            const bool isUnmarked = tuplet->IsHidden() && tuplet->IsComplete(), hasNumber = HasNumber(*tuplet, numbers);
            if (isUnmarked && tuplet->GetActualCount() == 3 && !hasNumber) {
                hidden.push_back(tuplet);
                continue;
            }
            // Also reached by a hidden tuplet of another count, even if it stays hidden.
            anyIsPrinted = true;
            if (isUnmarked && (hasNumber || IsRun(*tuplet)))
                ShowTupletNumber(transaction, *tuplet);
        }
    for (CTupletChunkData* tuplet : hidden) {
        CMeasure& measure = *tuplet->GetStartMarker()->GetMeasure();
        if (!measure.HasDurationError()) {
            // The measure adds up, so the triplet stays hidden. With no other kind of tuplet in
            // the score and at most five such triplets, the measure is marked as doubtful as well.
            if (!anyIsPrinted && hidden.size() < FewestInUse)
                measure.SetDoubtful();
            continue;
        }
        // Both are kept, because SetRatio overwrites them and the old ratio may have to come back.
        const int actual = tuplet->GetActualCount(), normal = tuplet->GetNormalCount();
        // A ratio of 3 to 3 gives the notes their written length, which tests the measure as if
        // the triplet were not there.
        tuplet->SetRatio(actual, actual, tuplet->GetText());
        measure.UpdateTiming();
        if (!measure.HasDurationError()) {
            tuplet->DeleteWithUndo(transaction);
            continue;
        }
        tuplet->SetRatio(actual, normal, tuplet->GetText());
        ShowTupletNumber(transaction, *tuplet);
        // Brings back the times with the triplet, so that the next one in this measure is judged
        // by them.
        measure.UpdateTiming();
    }
    // Must come last, as it goes by which tuplets are left and which of them are still hidden.
    DoubtLoneTuplets(manager);
}

} // namespace vx
