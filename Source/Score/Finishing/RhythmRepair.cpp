// A dot, a flag or a 3 that was not read shifts all that follows in its measure. What the symbols may have been as well
// is known, and so are the metre and the other staves: the likeliest reading that fills the bar is put in.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Finishing/MeasureRepair.h"
#include "Score/Finishing/MetreRepair.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <array>
#include <map>

namespace vx {

namespace {

constexpr int CostOfLackingNote = 7; // more than any rhythm that fills the bar
constexpr int CostOfNone = 15;       // of a measure that is hopeless

/// When the events of a measure that adds up begin.
void AddTimes(const CMeasure& measure, std::vector<TimedPlace>& places)
{
    if (measure.GetWholeMeasureRest() != nullptr) // It stands in the middle.
        return;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const std::vector<CDurationChunk*> chunks = event->CollectVoices();
        const bool isOfRest = event->CollectNotes().empty();
        const auto isPrinted = [](const CDurationChunk* chunk) { return !chunk->GetRecogRect().rect.IsEmpty(); };
        if (!event->IsGrace() && (!isOfRest || std::any_of(chunks.begin(), chunks.end(), isPrinted)))
            places.push_back({event->GetPosition(), event->GetTime() - event->GetTimeShift(), isOfRest});
    }
}

bool AddsUp(const CMeasure& measure) { return CanBeJudged(measure) && !measure.HasDurationError(); }

/// Whether notes of both stand in another order than their times say. A single one may have been moved aside.
bool Contradict(const CMeasure& a, const CMeasure& b)
{
    constexpr int FewestNotes = 2;
    std::vector<TimedPlace> places, others;
    AddTimes(a, places);
    AddTimes(b, others);
    const int32_t unsure = 3 * a.GetNominalClearance() / 2;
    const auto isMisplaced = [&](const TimedPlace& place) {
        return !place.isOfRest && std::any_of(others.begin(), others.end(), [&](const TimedPlace& other) {
            const int32_t distance = place.position - other.position;
            return !other.isOfRest && ((distance > unsure && place.time <= other.time) ||
                                       (distance < -unsure && place.time >= other.time));
        });
    };
    return std::count_if(places.begin(), places.end(), isMisplaced) >= FewestNotes;
}

bool IsHandOfPiano(const CMeasure& measure)
{
    const CStaff &staff = measure.GetStaff(), *above = staff.GetPrevStaff(), *below = staff.GetNextStaff();
    return (above != nullptr && staff.IsInGrandStaffWith(*above)) ||
           (below != nullptr && staff.IsInGrandStaffWith(*below));
}

/// A measure may add up by chance, as where a triplet has lost its number, and its last notes stand on the other staff.
/// Most other staves contradict it then. Between two, the hand of a piano has the harder rhythm.
std::vector<CMeasure*> FindContradicted(const CSystem& bar)
{
    std::map<CMeasure*, std::vector<CMeasure*>> against;
    const auto& measures = bar.GetMeasures();
    for (size_t i = 0; i < measures.size(); ++i)
        for (size_t j = i + 1; j < measures.size(); ++j)
            if (CMeasure* a = measures[i].get(), *b = measures[j].get(); AddsUp(*a) && AddsUp(*b) && Contradict(*a, *b))
                against[a].push_back(b), against[b].push_back(a);
    std::vector<CMeasure*> contradicted;
    for (const auto& [measure, others] : against)
        if (std::all_of(others.begin(), others.end(), [&, measure = measure, count = others.size()](CMeasure* other) {
                return count > against[other].size() || (count == against[other].size() && IsHandOfPiano(*measure));
            }))
            contradicted.push_back(measure);
    return contradicted;
}

/// The length that most staves of a bar have.
int32_t UsualLength(const CSystem& bar)
{
    std::map<int32_t, int> votes;
    for (const auto& measure : bar.GetMeasures())
        if (CanBeJudged(*measure) && measure->GetWholeMeasureRest() == nullptr)
            ++votes[measure->GetContentLength()];
    const auto isRarer = [](const auto& a, const auto& b) { return a.second < b.second; };
    return votes.empty() ? 0 : std::max_element(votes.begin(), votes.end(), isRarer)->first;
}

/// An upbeat is short, and so is each part of a bar that a repeat sign or the end of a line cuts in two.
int32_t LengthOf(const CSystem& bar, const std::vector<SectionEnd>& sections)
{
    const int32_t metre = bar.GetTimeSignature()->GetMeasureLength(), usual = UsualLength(bar);
    const auto isWhole = [=](const auto& measure) {
        return CanBeJudged(*measure) && measure->GetWholeMeasureRest() == nullptr &&
               measure->GetContentLength() == metre;
    };
    if (std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(), isWhole))
        return metre;
    const auto completes = [&](const CSystem* other) {
        return other != nullptr && UsualLength(*other) + usual == metre;
    };
    const auto completesSection = [&](const SectionEnd& section) {
        return (section.end == &bar && completes(section.upbeat)) || (section.upbeat == &bar && completes(section.end));
    };
    const bool isCut = completes(bar.GetPrevSystem()) || completes(bar.GetNextSystem()) ||
                       std::any_of(sections.begin(), sections.end(), completesSection) || CompletesUnseenUpbeat(bar) ||
                       MayBeUpbeat(bar, usual);
    return usual > 0 && usual < metre && isCut ? usual : metre;
}

/// Where no rhythm fills the measure, it gets the tuplets that were read, if the user wants all kinds of them. Those of
/// up to four notes are mostly fingers.
void AddNumberedTuplets(CEditTransaction& transaction, const CMeasure& measure,
                        const std::vector<DoubtfulNumber>& numbers)
{
    constexpr int LargestFinger = 4;
    for (const DoubtfulNumber& number : numbers) {
        if (number.value <= LargestFinger)
            continue;
        std::vector<CDurationChunk*> notes;
        for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
            for (CDurationChunk* chunk : event->CollectVoices())
                if (std::count(number.chunks.begin(), number.chunks.end(), chunk->GetId()) > 0 && !chunk->GetTuplet(0))
                    notes.push_back(chunk);
        if (notes.size() == number.chunks.size() && HoldsSoMany(notes, number.value))
            AddUnmarkedTuplet(transaction, notes, number.value, number.normal);
    }
}

int CostOf(const std::vector<std::pair<int, CMeasure*>>& repairs, const CMeasure* measure)
{
    for (const auto& [cost, repaired] : repairs)
        if (repaired == measure)
            return cost;
    return CostOfNone;
}

/// Both hands of a piano together, if that is no dearer than one by one.
bool RepairHands(std::array<MeasureRepair, 2> hands, const std::array<CMeasure*, 2>& measures, int32_t length,
                 int costApart)
{
    if (!hands[0].Read() || !hands[1].Read())
        return false;
    const auto rhythms =
        FindRhythmOfHands({hands[0].AsHand(), hands[1].AsHand()}, length, measures[0]->GetNominalClearance());
    if (!rhythms || (*rhythms)[0].lacksNote || (*rhythms)[0].cost > costApart)
        return false;
    for (const size_t hand : {0, 1}) {
        const bool mayLackNote = hands[hand].MayLackNote((*rhythms)[hand]);
        hands[hand].Apply((*rhythms)[hand]);
        if (mayLackNote)
            measures[hand]->SetDoubtful();
    }
    return true;
}

/// The length is the one that its measures should have.
void RepairBar(CEditTransaction& transaction, const CSystem& bar, int32_t length, const TupletClues& clues)
{
    const std::vector<CMeasure*> contradicted = FindContradicted(bar);
    const auto isContradicted = [&](const CMeasure* measure) {
        return std::find(contradicted.begin(), contradicted.end(), measure) != contradicted.end();
    };
    std::vector<CMeasure*> faulty;
    std::vector<TimedPlace> times;
    for (const auto& measure : bar.GetMeasures())
        if (CanBeJudged(*measure) && (measure->HasDurationError() || isContradicted(measure.get())))
            faulty.push_back(measure.get());
        else if (CanBeJudged(*measure))
            AddTimes(*measure, times);
    // The plainest first: its times help with the others.
    const auto repairOf = [&](CMeasure* measure) { return MeasureRepair(transaction, *measure, length, times, clues); };
    std::vector<std::pair<int, CMeasure*>> order;
    for (CMeasure* measure : faulty)
        if (const std::optional<Rhythm> rhythm = repairOf(measure).Find())
            order.emplace_back(rhythm->cost + (rhythm->lacksNote ? CostOfLackingNote : 0), measure);
    const auto costOf = [&](const CMeasure* measure) {
        return isContradicted(measure) ? CostOfNone : CostOf(order, measure);
    };
    for (CMeasure* upper : faulty)
        if (const int upperCost = costOf(upper); upperCost > 0)
            if (const CStaff* below = upper->GetStaff().GetNextStaff();
                below != nullptr && upper->GetStaff().IsInGrandStaffWith(*below))
                if (CMeasure* lower = below->GetMeasure(upper->GetIndex());
                    std::count(faulty.begin(), faulty.end(), lower) > 0 && costOf(lower) > 0 &&
                    RepairHands({repairOf(upper), repairOf(lower)}, {upper, lower}, length, upperCost + costOf(lower)))
                    for (CMeasure* hand : {upper, lower}) {
                        AddTimes(*hand, times);
                        order.erase(std::remove_if(order.begin(), order.end(),
                                                   [&](const auto& entry) { return entry.second == hand; }),
                                    order.end());
                    }
    std::stable_sort(order.begin(), order.end(), [](auto& a, auto& b) { return a.first < b.first; });
    for (const auto& [cost, measure] : order) {
        MeasureRepair repair = repairOf(measure);
        const std::optional<Rhythm> rhythm = repair.Find();
        if (!rhythm)
            continue;
        const bool isDoubtful = repair.IsDoubtful(*rhythm);
        repair.Apply(*rhythm);
        if (isDoubtful)
            measure->SetDoubtful();
        if (!rhythm->lacksNote)
            AddTimes(*measure, times);
    }
    for (CMeasure* measure : FindContradicted(bar))
        measure->SetDoubtful();
}

bool MostBeamsHoldThreeEighths(const CSystemManager& manager)
{
    constexpr int FewestBeams = 8;
    int withThree = 0, others = 0;
    for (const auto& bar : manager.GetSystems())
        for (const auto& measure : bar->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CDurationChunk* chunk : event->CollectVoices())
                    if (chunk->IsBeamStart() && !event->IsGrace())
                        ++(HoldsThreeEighths(*chunk->GetBeam()) ? withThree : others);
    return withThree >= FewestBeams && withThree > 2 * others;
}

} // namespace

void RepairRhythm(CEditTransaction& transaction, CSystemManager& manager, const std::vector<DoubtfulNumber>& numbers)
{
    RepairMetres(transaction, manager);
    std::map<const CTimeSignatureChunk*, LengthVotes> lengths;
    for (const auto& bar : manager.GetSystems())
        if (const CTimeSignatureChunk* metre = bar->GetTimeSignature().get(); metre != nullptr && !lengths.count(metre))
            lengths[metre] = CountLengths(MeasuresUnder(manager, metre));
    // A metre was misread itself if more measures have another length.
    const auto isBelievable = [&](CTimeSignatureChunk& metre) {
        if (metre.IsHidden()) // It comes from the measures.
            return true;
        const LengthVotes& votes = lengths[&metre];
        const auto own = votes.find(metre.GetMeasureLength());
        return own != votes.end() &&
               std::all_of(votes.begin(), votes.end(), [&](const auto& other) { return other.second <= own->second; });
    };
    const std::vector<SectionEnd> sections = FindSectionEnds(manager);
    const TupletClues clues = {numbers, MostBeamsHoldThreeEighths(manager)};
    for (const auto& bar : manager.GetSystems())
        if (bar->GetTimeSignature() != nullptr && bar->FollowsMetre() && bar->GetMultiRestCount() == 0 &&
            isBelievable(*bar->GetTimeSignature()))
            RepairBar(transaction, *bar, LengthOf(*bar, sections), clues);
    if (!ProgramSettings().GetBool(app_setting::OnlyTriplets))
        for (const auto& bar : manager.GetSystems())
            for (const auto& measure : bar->GetMeasures())
                if (CanBeJudged(*measure) && measure->HasDurationError())
                    AddNumberedTuplets(transaction, *measure, numbers);
}

} // namespace vx
