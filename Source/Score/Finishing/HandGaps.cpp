// A voice that wanders between the two staves of a piano leaves gaps on each, for which no rests are printed. A staff
// counts its time by itself, so what follows a gap would sound too early.

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/HandColumns.h"
#include "Score/Finishing/MetreRepair.h"
#include "Score/Measure.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <optional>
#include <set>

namespace vx {

namespace {

using Column = HandColumn;

/// Each column begins when the next of all that sounds has ended. Returns the times at which something ends on each
/// staff; nothing unless all that sounds at last ends together.
std::optional<std::array<std::set<int32_t>, 2>> TimeColumns(std::vector<Column>& columns)
{
    std::array<std::set<int32_t>, 2> endsOfHand;
    std::set<int32_t> ends;
    int32_t time = 0;
    for (Column& column : columns) {
        column.time = time;
        for (size_t hand = 0; hand < column.events.size(); ++hand)
            for (const CDurationChunk* chunk :
                 column.events[hand] ? column.events[hand]->CollectVoices() : std::vector<CDurationChunk*>())
                ends.insert(*endsOfHand[hand].insert(time + std::max(chunk->GetLength(true), 1)).first);
        time = *ends.upper_bound(time);
    }
    return !ends.empty() && time == *ends.rbegin() ? std::optional(endsOfHand) : std::nullopt;
}

int32_t LastEnd(const std::array<std::set<int32_t>, 2>& ends)
{
    int32_t last = 0;
    for (const std::set<int32_t>& ofHand : ends)
        last = std::max(last, ofHand.empty() ? 0 : *ofHand.rbegin());
    return last;
}

/// A staff puts an event where the first of its voices ends after the event before.
bool ArrivesByItself(const std::vector<Column>& columns, size_t index, size_t hand, const std::set<int32_t>& ends)
{
    for (size_t earlier = index; earlier-- > 0;)
        if (columns[earlier].events[hand] != nullptr) {
            const auto next = ends.upper_bound(columns[earlier].time);
            return next != ends.end() && *next == columns[index].time;
        }
    return false;
}

/// The lengths of a staff's voices, if it has several.
std::vector<int64_t> LengthsOfVoices(const CMeasure& hand)
{
    std::vector<int64_t> lengths;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount && hand.CountUsedVoices() > 1; ++voice)
        if (hand.HasVoice(voice)) {
            lengths.push_back(0);
            for (const CDurationChunk* chunk = nullptr; (chunk = hand.GetNextVoiceChunk(chunk, voice)) != nullptr;)
                lengths.back() += chunk->GetVerticalEvent()->IsGrace() ? 0 : chunk->GetLength(true);
        }
    return lengths;
}

/// A gap belongs to a voice that has gone over to the other staff if another one fills the bar, or if the other staff
/// has one that does not. Elsewhere a rest was not read.
bool HasWandered(const CMeasure& hand, const CMeasure& other)
{
    const auto isWhole = [&](int64_t length) { return length == hand.GetMeasureLength(); };
    const std::vector<int64_t> own = LengthsOfVoices(hand), others = LengthsOfVoices(other);
    return std::any_of(own.begin(), own.end(), isWhole) || !std::all_of(others.begin(), others.end(), isWhole);
}

struct RestValue
{
    int32_t code, dots;
};

/// That is not longer than this.
RestValue LongestRest(int32_t length)
{
    int32_t code = duration::Whole;
    while (code < duration::HundredTwentyEighth && DurationLength(code, 0) > length)
        ++code;
    return {code, DurationLength(code, 1) <= length};
}

/// In a free voice of the event, if a single rest without a dot is so long.
void InsertPlainRest(CEditTransaction& transaction, CVerticalEventChunk& event, int32_t length)
{
    for (int32_t code = duration::Half; code <= duration::ThirtySecond; ++code)
        if (DurationLength(code, 0) == length)
            InsertRest(transaction, event, -1, code);
}

/// Whether one line passes from hand to hand, as a broken chord does: neither fills the bar, but both together do.
bool TakeTurns(const Hands& hands)
{
    return std::all_of(hands.begin(), hands.end(), [](const CMeasure* hand) {
        return hand->CountUsedVoices() == 1 && hand->GetContentLength() < hand->GetMeasureLength();
    });
}

/// The hand rests while the other one has its turn.
void RestBetweenTurns(CEditTransaction& transaction, CMeasure& hand, size_t side, const std::vector<Column>& columns)
{
    const auto timeOf = [&](size_t index) {
        return index < columns.size() ? columns[index].time : hand.GetMeasureLength();
    };
    int32_t endOfNote = 0;
    for (size_t begin = 0, end; begin < columns.size(); begin = end) {
        end = begin + 1;
        if (const CVerticalEventChunk* event = columns[begin].events[side])
            endOfNote = columns[begin].time + event->CollectVoices().front()->GetLength(true);
        if (columns[begin].time < endOfNote)
            continue;
        while (end < columns.size() && columns[end].events[side] == nullptr)
            ++end;
        const auto isOneRest = [&] {
            const int32_t gap = timeOf(end) - timeOf(begin);
            const auto [code, dots] = LongestRest(gap);
            return DurationLength(code, dots) == gap;
        };
        while (end > begin + 1 && !isOneRest())
            --end;
        if (isOneRest())
            InsertHiddenRest(transaction, InsertVerticalEvent(transaction, hand, columns[begin].position),
                             timeOf(end) - timeOf(begin));
    }
}

/// A tied note lasts until the next one begins. A tie that starts right beside its note may hide the dot there.
bool DotTiedNoteBefore(CEditTransaction& transaction, const CVerticalEventChunk& event, int32_t gap)
{
    for (const CStemChunk* stem : event.CollectStems())
        for (const auto& note : stem->GetNotes()) {
            const CNoteChunk* tied = note->GetPrevTiedNote();
            CStemChunk* before = tied != nullptr ? tied->GetStem() : nullptr;
            if (before != nullptr && before->GetMeasure() == event.GetMeasure() && before->GetDots() == 0 &&
                before->GetLength(true) == 2 * gap) {
                before->ChangeDots(transaction, 1, false);
                return true;
            }
        }
    return false;
}

void FillGaps(CEditTransaction& transaction, const Hands& hands)
{
    const auto holds = [&](auto test) { return std::any_of(hands.begin(), hands.end(), test); };
    if (!holds([](CMeasure* hand) { return hand->HasDurationError(); }) ||
        holds([](CMeasure* hand) { return hand->GetWholeMeasureRest() != nullptr; }))
        return;
    std::vector<Column> columns = CollectColumns(hands);
    const auto ends = TimeColumns(columns);
    if (!ends || LastEnd(*ends) != hands[0]->GetMeasureLength())
        return;
    if (TakeTurns(hands)) {
        for (const size_t hand : {0, 1})
            RestBetweenTurns(transaction, *hands[hand], hand, columns);
        return;
    }
    // Without a second voice a gap is a rest that was not read, and the user should see the measure marked.
    if (!holds([](CMeasure* hand) { return hand->CountUsedVoices() > 1; }))
        return;

    for (size_t hand = 0; hand < hands.size(); ++hand) {
        const bool hasWandered = HasWandered(*hands[hand], *hands[1 - hand]);
        for (size_t index = columns.size() - 1; index > 0; --index) {
            Column &column = columns[index], &before = columns[index - 1];
            if (column.events[hand] == nullptr || ArrivesByItself(columns, index, hand, (*ends)[hand]))
                continue;
            const int32_t gap = column.time - before.time;
            if (DotTiedNoteBefore(transaction, *column.events[hand], gap))
                continue;
            CVerticalEventChunk*& event = before.events[hand];
            if (event == nullptr)
                event = &InsertVerticalEvent(transaction, *hands[hand], before.position);
            const auto [code, dots] = LongestRest(gap);
            if (!hasWandered) {
                InsertPlainRest(transaction, *event, gap);
                hands[hand]->SetDoubtful(); // The note before it may just as well be longer than it was read.
            }
            else if (DurationLength(code, dots) == gap)
                InsertHiddenRest(transaction, *event, gap);
        }
        hands[hand]->DeleteEmptyVerticalEvents(transaction);
    }
}

} // namespace

/// The heads of a second stand on both sides of the stem, so such a chord begins a head's width before the one below.
static bool StandAboveEachOther(const CVerticalEventChunk& event, const CVerticalEventChunk& other)
{
    const RecogRect a = event.GetRecogRect(), b = other.GetRecogRect();
    const int shared = std::min(a.rect.right, b.rect.right) - std::max(a.rect.left, b.rect.left);
    return a.HasPlace() && b.HasPlace() && 2 * shared > std::min(a.rect.Width(), b.rect.Width());
}

std::vector<HandColumn> CollectColumns(const Hands& hands)
{
    std::vector<std::pair<CVerticalEventChunk*, size_t>> events;
    for (size_t hand = 0; hand < hands.size(); ++hand)
        for (CVerticalEventChunk* event : hands[hand]->CollectVerticalEvents())
            if (!event->IsGrace())
                events.emplace_back(event, hand);
    std::stable_sort(events.begin(), events.end(),
                     [](const auto& a, const auto& b) { return a.first->GetPosition() < b.first->GetPosition(); });

    const int32_t headWidth = hands[0]->GetNominalClearance();
    std::vector<HandColumn> columns;
    for (const auto& [event, hand] : events) {
        const CVerticalEventChunk* const other = columns.empty() ? nullptr : columns.back().events[1 - hand];
        if (columns.empty() || columns.back().events[hand] ||
            (event->GetPosition() - columns.back().position > headWidth &&
             (other == nullptr || !StandAboveEachOther(*event, *other))))
            columns.push_back({event->GetPosition()});
        columns.back().events[hand] = event;
    }
    return columns;
}

CRestChunk* InsertHiddenRest(CEditTransaction& transaction, CVerticalEventChunk& event, int32_t length)
{
    if (event.FirstFreeVoice() < 0)
        return nullptr;
    const auto [code, dots] = LongestRest(length);
    CRestChunk* rest = InsertRest(transaction, event, -1, code);
    rest->ChangeDots(transaction, dots, false);
    rest->HideWithUndo(transaction, true);
    return rest;
}

int32_t LengthOfHands(CMeasure& upper, CMeasure& lower)
{
    std::vector<Column> columns = CollectColumns({&upper, &lower});
    const auto ends = TimeColumns(columns);
    return ends ? LastEnd(*ends) : 0;
}

void FillGapsBetweenHands(CEditTransaction& transaction, CSystemManager& manager,
                          const std::vector<DoubtfulNumber>& numbers)
{
    const auto hasNumber = [&](const CMeasure* hand) {
        for (const CVerticalEventChunk* event : hand->CollectVerticalEvents())
            for (const CDurationChunk* chunk : event->CollectVoices())
                for (const DoubtfulNumber& number : numbers)
                    if (std::count(number.chunks.begin(), number.chunks.end(), chunk->GetId()) > 0)
                        return true;
        return false;
    };
    for (const auto& staff : manager.GetStaves())
        if (const CStaff* lower = staff->GetNextStaff(); lower != nullptr && staff->IsInGrandStaffWith(*lower))
            for (CMeasure* measure : staff->GetMeasures())
                if (const Hands hands{measure, lower->GetMeasure(measure->GetIndex())};
                    TakeTurns(hands) || std::none_of(hands.begin(), hands.end(), hasNumber))
                    FillGaps(transaction, hands);
}

/// Whether one more voice begins there on a staff that has another one, and lasts to the end of the bar.
static bool TakesFurtherVoice(const CMeasure& hand, int32_t time)
{
    const std::vector<TimedVoice> chunks = TimeVoices(hand);
    const int32_t end = hand.GetMeasureLength();
    const auto isOf = [](int voice) {
        return [=](const TimedVoice& timed) { return timed.chunk->GetVoice() == voice; };
    };
    for (auto entry = chunks.begin(); entry != chunks.end(); ++entry) {
        const int voice = entry->chunk->GetVoice();
        if (!entry->chunk->HoldsNotes() || std::abs(entry->start - time) > TimedVoice::Tolerance)
            continue;
        const auto before = std::find_if(std::make_reverse_iterator(entry), chunks.rend(), isOf(voice)),
                   last = std::find_if(chunks.rbegin(), chunks.rend(), isOf(voice));
        const auto isBeside = [&](const TimedVoice& other) {
            return other.chunk->GetVoice() != voice && other.Overlaps(entry->start, entry->end);
        };
        if ((before == chunks.rend() || !before->chunk->HoldsNotes()) && last->end >= end - TimedVoice::Tolerance &&
            std::any_of(chunks.begin(), chunks.end(), isBeside))
            return true;
    }
    return false;
}

/// Whether a voice of the hand has a chord at that time that stands on the staff beside it, or comes from there.
static bool SharesVoiceWithStaffBeside(const CMeasure& hand, int32_t time, bool (CDurationChunk::*standsThere)() const)
{
    std::array<const CDurationChunk*, CVerticalEventChunk::VoiceCount> before{};
    for (const TimedVoice& timed : TimeVoices(hand)) {
        const CDurationChunk*& last = before[timed.chunk->GetVoice()];
        const auto isThere = [&](const CDurationChunk* chunk) {
            return chunk != nullptr && chunk->HoldsNotes() && (chunk->*standsThere)();
        };
        if (std::abs(timed.start - time) <= TimedVoice::Tolerance && (isThere(timed.chunk) || isThere(last)))
            return true;
        last = timed.chunk;
    }
    return false;
}

/// A melody may go over to the other staff of a piano, where it is one voice more, or where one of both staves has it.
/// Print has no rests for it then.
static bool GoesOnInOtherHand(const CMeasure& measure, int32_t time)
{
    const CStaff& staff = measure.GetStaff();
    const auto takesOver = [&](const CStaff* other, bool (CDurationChunk::*standsHere)() const) {
        if (other == nullptr || !other->IsInGrandStaffWith(staff))
            return false;
        const CMeasure& hand = *other->GetMeasure(measure.GetIndex());
        return TakesFurtherVoice(hand, time) || SharesVoiceWithStaffBeside(hand, time, standsHere);
    };
    return time > 0 && (takesOver(staff.GetPrevStaff(), &CDurationChunk::IsAllOnStaffBelow) ||
                        takesOver(staff.GetNextStaff(), &CDurationChunk::IsAllOnStaffAbove));
}

/// Until when something sounds or rests in the measure all the time.
static int32_t EndOfContent(std::vector<TimedVoice> chunks)
{
    std::stable_sort(chunks.begin(), chunks.end(), [](const auto& a, const auto& b) { return a.start < b.start; });
    int32_t end = 0;
    for (const TimedVoice& timed : chunks)
        if (timed.start <= end + TimedVoice::Tolerance)
            end = std::max(end, timed.end);
    return end;
}

/// Voices share a rest that is printed once.
static bool IsRestOfOtherVoice(const std::vector<TimedVoice>& chunks, int32_t start, int32_t end)
{
    return std::any_of(chunks.begin(), chunks.end(), [&](const TimedVoice& timed) {
        return !timed.chunk->HoldsNotes() && std::abs(timed.start - start) <= TimedVoice::Tolerance &&
               std::abs(timed.end - end) <= TimedVoice::Tolerance;
    });
}

bool HasAllButRests(const CMeasure& measure)
{
    constexpr int32_t Eighth = DurationLength(duration::Eighth, 0);
    const CSystem& bar = measure.GetSystem();
    const int32_t length = bar.FollowsMetre() ? measure.GetMeasureLength() : bar.GetContentLength();
    const std::vector<TimedVoice> chunks = TimeVoices(measure);
    std::array<const TimedVoice*, CVerticalEventChunk::VoiceCount> lasts{};
    for (const TimedVoice& timed : chunks) {
        const TimedVoice*& last = lasts[timed.chunk->GetVoice()];
        if (const CTupletChunkData* tuplet = timed.chunk->GetTuplet(0);
            tuplet != nullptr && tuplet->GetVoice() == CLongChunkData::AllVoices)
            return false; // It would also hold the new rests.
        if ((last != nullptr && std::abs(timed.start - last->end) > TimedVoice::Tolerance &&
             !IsRestOfOtherVoice(chunks, last->end, timed.start)) ||
            timed.end > length + TimedVoice::Tolerance)
            return false; // Something was misread.
        last = &timed;
    }
    const int32_t filled = EndOfContent(chunks);
    if (filled < length - TimedVoice::Tolerance && !GoesOnInOtherHand(measure, filled))
        return false;
    // Without a rest no voice falls silent between two eighths: there a note or a flag was misread.
    return std::none_of(lasts.begin(), lasts.end(), [&](const TimedVoice* last) {
        const int32_t behind =
            last != nullptr && last->chunk->HoldsNotes() && last->end != filled ? last->end % Eighth : 0;
        return std::min(behind, Eighth - behind) > TimedVoice::Tolerance;
    });
}

void FillEndsOfVoices(CEditTransaction& transaction, CMeasure& measure)
{
    if (!HasAllButRests(measure))
        return;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
        if (measure.HasVoice(voice))
            FillPausesOfVoice(transaction, measure, voice);
}

void FillEndsOfVoices(CEditTransaction& transaction, CSystemManager& manager)
{
    for (const auto& bar : manager.GetSystems())
        for (const auto& measure : bar->GetMeasures())
            if (bar->FollowsMetre() && bar->GetTimeSignature() != nullptr && CanBeJudged(*measure) &&
                measure->HasDurationError()) {
                RestWhileOtherHandVisits(transaction, *measure);
                FillEndsOfVoices(transaction, *measure);
            }
    manager.UpdateTiming();
}

/// For how long only hidden rests stand in the measure.
static int32_t LengthOfSilence(const CMeasure& measure)
{
    std::vector<TimedVoice> chunks = TimeVoices(measure);
    std::stable_sort(chunks.begin(), chunks.end(), [](const auto& a, const auto& b) { return a.start < b.start; });
    int32_t silence = 0, seenUntil = 0, end = 0;
    for (const TimedVoice& timed : chunks) {
        end = std::max(end, timed.end);
        if (timed.chunk->IsHidden())
            continue;
        silence += std::max(timed.start - seenUntil, 0);
        seenUntil = std::max(seenUntil, timed.end);
    }
    return silence + end - seenUntil;
}

template <class Test>
static bool AnyOtherHand(const CMeasure& measure, Test test)
{
    const CStaff& staff = measure.GetStaff();
    const auto passes = [&](const CStaff* other) {
        return other != nullptr && other->IsInGrandStaffWith(staff) && test(*other->GetMeasure(measure.GetIndex()));
    };
    return passes(staff.GetPrevStaff()) || passes(staff.GetNextStaff());
}

void DoubtSilentMeasures(const CSystemManager& manager)
{
    // The voice may go on in the other hand of a piano, which then has several, or gaps as well.
    const auto mayHoldVoice = [](const CMeasure& hand) {
        return hand.CountUsedVoices() > 1 || LengthOfSilence(hand) > 0;
    };
    for (const auto& bar : manager.GetSystems())
        for (const auto& measure : bar->GetMeasures())
            if (const int32_t silence = LengthOfSilence(*measure);
                silence > 0 && 2 * silence >= measure->GetMeasureLength() && !AnyOtherHand(*measure, mayHoldVoice))
                measure->SetDoubtful();
}

static bool GoesOverToOtherHand(const CMeasure& measure)
{
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
        for (const CDurationChunk* chunk : event->CollectVoices())
            if (chunk->IsAllOnStaffAbove() || chunk->IsAllOnStaffBelow())
                return true;
    return false;
}

void DoubtHandsThatShareVoices(const CSystemManager& manager)
{
    const auto isMarked = [](const CMeasure& hand) { return hand.HasDurationError() || hand.WasEverDoubtful(); };
    for (const auto& bar : manager.GetSystems())
        for (const auto& measure : bar->GetMeasures())
            if (!isMarked(*measure) && AnyOtherHand(*measure, isMarked) &&
                (GoesOverToOtherHand(*measure) || LengthOfSilence(*measure) > 0))
                measure->SetDoubtful();
}

} // namespace vx
