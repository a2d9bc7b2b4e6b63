// The measures know their metre, even where its sign was misread, or stands on an earlier page.

#include "Score/Finishing/MetreRepair.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int32_t Eighth = DurationLength(duration::Eighth, 0);

/// Frets are read without a rhythm. Some also stand on a staff that has notes in most of its lines.
bool HasFrets(const CMeasure& measure)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    return std::any_of(events.begin(), events.end(), [](const auto* event) { return event->HasTablatureStem(); });
}

int VotesFor(const LengthVotes& votes, int32_t length)
{
    const auto found = votes.find(length);
    return found == votes.end() ? 0 : found->second;
}

/// How often notes and beams go against a beat: they begin between two beats and last beyond the second.
int CountSyncopations(const std::vector<const CMeasure*>& measures, int32_t measureLength, int32_t beat)
{
    int count = 0;
    for (const CMeasure* measure : measures)
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CDurationChunk* chunk : event->CollectVoices()) {
                if (measure->GetContentLength() != measureLength || event->IsGrace() ||
                    (chunk->HasBeam() && !chunk->IsBeamStart()))
                    continue;
                const CDurationChunk& last = chunk->HasBeam() ? *chunk->GetBeam()->GetStems().back() : *chunk;
                const int32_t start = chunk->GetStartTime(), end = last.GetStartTime() + last.GetLength(true);
                count += last.GetMeasure() == measure && start % beat != 0 && end > (start / beat + 1) * beat;
            }
    return count;
}

bool HasDuplet(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
        for (const CDurationChunk* chunk : event->CollectVoices())
            if (const auto ratio = chunk->GetTupletRatio(); ratio && ratio->actual == 2 && ratio->normal == 3)
                return true;
    return false;
}

/// Two eighths with a 2 last as long as three, where the other beams hold three eighths. So few measures may show it
/// that most others, whose 2 was not read, agree on a length that is none. Returns 0 where there is no such length.
int32_t LengthWithDuplets(const std::vector<const CMeasure*>& measures)
{
    LengthVotes votes;
    int ofThree = 0, others = 0;
    for (const CMeasure* measure : measures) {
        if (HasDuplet(*measure))
            ++votes[measure->GetContentLength()];
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            for (const CDurationChunk* chunk : event->CollectVoices())
                if (chunk->IsBeamStart() && chunk->GetTupletRatio() == std::nullopt)
                    ++(HoldsThreeEighths(*chunk->GetBeam()) ? ofThree : others);
    }
    const bool agree = votes.size() == 1 && votes.begin()->second >= 2 && votes.begin()->first % (3 * Eighth) == 0;
    return agree && ofThree > 2 * others ? votes.begin()->first : 0;
}

bool RecursInAnotherBar(const std::vector<const CMeasure*>& measures, int32_t length)
{
    const auto isSoLong = [=](const CMeasure* measure) { return measure->GetContentLength() == length; };
    const auto first = std::find_if(measures.begin(), measures.end(), isSoLong);
    return first != measures.end() && std::any_of(first, measures.end(), [&](const CMeasure* other) {
               return isSoLong(other) && other->GetIndex() != (*first)->GetIndex();
           });
}

/// The usual length of the measures under one time signature; 0 where too few agree. Most print has no number over
/// triplets that go on for long: where many measures have one length, longer ones agree to it that may hold triplets.
int32_t AgreedLength(const std::vector<const CMeasure*>& measures)
{
    constexpr int FewestThatAgree = 2, LeastPercent = 35, LeastPercentBesideTriplets = 25;
    const int total = int(measures.size());
    if (total == 0 || measures.front()->GetIndex() == measures.back()->GetIndex())
        return 0; // one bar alone may be an upbeat
    if (const int32_t length = LengthWithDuplets(measures))
        return length;
    const LengthVotes votes = CountLengths(measures);
    const auto mayBeMetre = [](int32_t length) { return length % Eighth == 0 && length >= 2 * Eighth; };
    const auto recurs = [&](int32_t length) { return RecursInAnotherBar(measures, length); };
    const bool anyRecurs = std::any_of(votes.begin(), votes.end(),
                                       [&](const auto& vote) { return mayBeMetre(vote.first) && recurs(vote.first); });
    int32_t usual = 0;
    int most = 0;
    for (const auto& [length, count] : votes) {
        // Many staves may share the length of a single bar, such as an upbeat.
        if (!mayBeMetre(length) || (anyRecurs && !recurs(length)))
            continue;
        int agreeing = count;
        if (100 * count >= LeastPercentBesideTriplets * total)
            agreeing += int(std::count_if(measures.begin(), measures.end(), [length = length](const CMeasure* measure) {
                return MayHoldTriplets(*measure, length);
            }));
        if (agreeing >= most) // the last bar of a piece may be shorter, by its upbeat
            usual = length, most = agreeing;
    }
    return most >= FewestThatAgree && 100 * most >= LeastPercent * total ? usual : 0;
}

/// Where a voice wanders between the hands of a piano, no staff has a length of its own, but both together do.
int32_t AgreedLengthOfHands(const CSystemManager& manager)
{
    constexpr int FewestThatAgree = 2, LeastPercent = 35;
    LengthVotes votes;
    int total = 0;
    for (const auto& staff : manager.GetStaves())
        if (const CStaff* lower = staff->GetNextStaff(); lower != nullptr && staff->IsInGrandStaffWith(*lower))
            for (CMeasure* measure : staff->GetMeasures()) {
                CMeasure& other = *lower->GetMeasure(measure->GetIndex());
                if (measure->GetTimeSignature() != nullptr || !CanBeJudged(*measure) || !CanBeJudged(other))
                    continue;
                ++total;
                if (const int32_t length = LengthOfHands(*measure, other); length >= 2 * Eighth && length % Eighth == 0)
                    ++votes[length];
            }
    const auto isRarer = [](const auto& a, const auto& b) { return a.second < b.second; };
    const auto usual = std::max_element(votes.begin(), votes.end(), isRarer);
    const bool agree =
        usual != votes.end() && usual->second >= FewestThatAgree && 100 * usual->second >= LeastPercent * total;
    return agree ? usual->first : 0;
}

/// 3/4 and 6/8 are as long as each other: notes and beams begin where either has its beats.
CTimeSignatureChunk::Metre MetreOf(const std::vector<const CMeasure*>& measures, int32_t length)
{
    const int32_t eighths = length / Eighth;
    const bool isCompound =
        eighths % 3 == 0 && eighths > 3 &&
        CountSyncopations(measures, length, 3 * Eighth) < CountSyncopations(measures, length, 2 * Eighth);
    if (isCompound || eighths % 2 != 0)
        return {eighths, 8};
    return eighths == 12 ? CTimeSignatureChunk::Metre{3, 2} : CTimeSignatureChunk::Metre{eighths / 2, 4};
}

/// One digit of a worn time signature is easily taken for another, and a stroke for a sign. The measures know better,
/// if most of them agree and hardly one has the length that is written.
void CorrectMetre(CEditTransaction& transaction, CTimeSignatureChunk& metre,
                  const std::vector<const CMeasure*>& measures)
{
    constexpr int FewestMeasures = 12, MostPercentAsWritten = 10;
    const LengthVotes votes = CountLengths(measures);
    const auto isRarer = [](const auto& a, const auto& b) { return a.second < b.second; };
    const auto [usual, most] = *std::max_element(votes.begin(), votes.end(), isRarer);
    const int total = int(measures.size()), asWritten = VotesFor(votes, metre.GetMeasureLength());
    if (total < FewestMeasures || 2 * most <= total || 100 * asWritten > MostPercentAsWritten * total)
        return;
    const CTimeSignatureChunk::Metre read = metre.GetSignature();
    const int32_t beat = metre.GetMeasureLength() / read.numerator;
    if (usual >= 2 * beat && usual % beat == 0) {
        metre.ChangeWithUndo(transaction, usual / beat, read.denominator, metre.ShowsAtSystemEnd());
    }
    else if (usual >= 2 * Eighth && usual % Eighth == 0) {
        const CTimeSignatureChunk::Metre found = MetreOf(measures, usual);
        metre.ChangeWithUndo(transaction, found.numerator, found.denominator, metre.ShowsAtSystemEnd());
    }
}

/// Strokes and fingers within the music look like time signatures. Behind those the bars are as long as before.
bool IsIgnored(const CTimeSignatureChunk& metre, const CTimeSignatureChunk& before,
               const std::vector<const CMeasure*>& measures)
{
    constexpr int FewestMeasures = 2, TimesAsMany = 3;
    const LengthVotes votes = CountLengths(measures);
    const int asBefore = VotesFor(votes, before.GetMeasureLength());
    return before.GetMeasureLength() != metre.GetMeasureLength() && asBefore >= FewestMeasures &&
           asBefore > TimesAsMany * VotesFor(votes, metre.GetMeasureLength());
}

} // namespace

bool CanBeJudged(const CMeasure& measure)
{
    return measure.IsVisible() && !measure.GetStaff().IsOssia() && !measure.RepeatsLast() &&
           measure.CountVerticalEvents() > 0 && !measure.GetStaff().IsTablature() && !HasFrets(measure);
}

bool HoldsThreeEighths(const CBeamChunkData& beam)
{
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    return stems.size() == 3 && std::all_of(stems.begin(), stems.end(), [](const CDurationChunk* stem) {
               return stem->GetDurationCode() == duration::Eighth && stem->GetDots() == 0;
           });
}

bool HasCompoundTime(const CMeasure& measure)
{
    const CTimeSignatureChunk* metre = measure.GetTimeSignature();
    const int32_t beats = metre != nullptr ? metre->GetSignature().numerator : 0;
    return beats % 3 == 0 && beats > 3;
}

std::vector<const CMeasure*> MeasuresUnder(const CSystemManager& manager, const CTimeSignatureChunk* metre)
{
    std::vector<const CMeasure*> measures;
    for (const auto& bar : manager.GetSystems())
        for (const auto& measure : bar->GetMeasures())
            if (bar->GetTimeSignature().get() == metre && CanBeJudged(*measure) &&
                measure->GetWholeMeasureRest() == nullptr)
                measures.push_back(measure.get());
    return measures;
}

LengthVotes CountLengths(const std::vector<const CMeasure*>& measures)
{
    LengthVotes votes;
    for (const CMeasure* measure : measures)
        ++votes[measure->GetContentLength()];
    return votes;
}

void RepairMetres(CEditTransaction& transaction, CSystemManager& manager)
{
    const CTimeSignatureChunk* before = nullptr;
    for (const auto& bar : manager.GetSystems()) {
        CTimeSignatureChunk* metre = bar->GetTimeSignature().get();
        if (metre == before)
            continue;
        const std::vector<const CMeasure*> measures = MeasuresUnder(manager, metre);
        if (before != nullptr && IsIgnored(*metre, *before, measures)) {
            metre->DeleteWithUndo(transaction);
            continue;
        }
        if (!measures.empty() && !metre->IsHidden())
            CorrectMetre(transaction, *metre, measures);
        before = metre;
    }
    manager.UpdateTiming();
}

void AddUnwrittenMetre(CEditTransaction& transaction, CSystemManager& manager)
{
    const std::vector<const CMeasure*> measures = MeasuresUnder(manager, nullptr);
    int32_t length = AgreedLength(measures);
    if (length == 0)
        length = AgreedLengthOfHands(manager);
    if (length == 0)
        return;
    const CTimeSignatureChunk::Metre found = MetreOf(measures, length);
    CTimeSignatureChunk& metre = *CTimeSignatureChunk::Insert(transaction, *manager.GetFirstSystem());
    metre.ChangeWithUndo(transaction, found.numerator, found.denominator, metre.ShowsAtSystemEnd());
    metre.SetHiddenWithUndo(transaction, true);
    manager.UpdateTiming();
}

} // namespace vx
