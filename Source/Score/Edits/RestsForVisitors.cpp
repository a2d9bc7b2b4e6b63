// A beam of one hand may have its first notes on the staff of the other, before those of that staff's own. They stand
// for a rest that is not printed. A staff counts its time by itself, so without that rest its own notes would move to
// the beginning.

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>

namespace vx {

namespace {

/// When the hand goes on at or behind the position, if it stands on the staff beside it before that; else 0.
int32_t FindEndOfVisit(const CMeasure& hand, int32_t position, bool (CDurationChunk::*standsBeside)() const)
{
    // Grace notes are passed over, as they take up no time of the bar. Each other event before the
    // position is searched for a chord that stands wholly on the staff beside the hand's own.
    bool hasVisitor = false;
    for (const CVerticalEventChunk* event : hand.CollectVerticalEvents()) {
        if (event->IsGrace())
            continue;
        // The first event at or behind the position ends the search. With visitors at times 0 and
        // 240 and this event at 480, the result is 480; without a visitor before it, it is 0,
        // which callers take for "no visit".
        if (event->GetPosition() >= position)
            return hasVisitor ? event->GetTime() : 0;
        for (const CDurationChunk* chunk : event->CollectVoices())
            hasVisitor |= chunk->HoldsNotes() && (chunk->*standsBeside)();
    }
    // Nothing of the hand stands at or behind the position, so the visit lasts until its content
    // ends.
    return hasVisitor ? hand.GetContentLength() : 0;
}

/// Takes out the hidden rests behind all that is seen, and returns their voices.
std::vector<int> CutHiddenEnds(CEditTransaction& transaction, CMeasure& measure, int32_t endOfSeen)
{
    std::vector<int> voices;
    // The times are taken once, before the loop, so deleting one rest doesn't move the starts of
    // those that follow. The caller passes the latest end of all that isn't a hidden rest, hence
    // what begins there or later is hidden.
    for (const TimedVoice& timed : TimeVoices(measure))
        if (timed.start >= endOfSeen - TimedVoice::Tolerance) {
            // The voice is noted before its chunk goes. One with two such rests is listed twice.
            voices.push_back(timed.chunk->GetVoice());
            timed.chunk->DeleteWithUndo(transaction);
        }
    measure.DeleteEmptyVerticalEvents(transaction);
    return voices;
}

} // namespace

// Asks the staff above first, and the one below only when that gives 0. The hand may be set
// although the time is 0, so callers have to test the time.
BesideVisitors FindTimeBesideVisitors(const CMeasure& measure, int32_t position)
{
    const CStaff& staff = measure.GetStaff();
    const int32_t headWidth = measure.GetNominalClearance();
    const auto lookAt = [&](const CStaff* other, bool (CDurationChunk::*standsHere)() const) {
        if (other == nullptr || !other->IsInGrandStaffWith(staff))
            return BesideVisitors{};
        // An event up to one head to the left still counts as standing at the position: with
        // position 100 and a head of 12, the visit ends at the first event from 88 on.
        const CMeasure& hand = *other->GetMeasure(measure.GetIndex());
        return BesideVisitors{FindEndOfVisit(hand, position - headWidth, standsHere), &hand};
    };
    const BesideVisitors above = lookAt(staff.GetPrevStaff(), &CDurationChunk::IsAllOnStaffBelow);
    return above.time > 0 ? above : lookAt(staff.GetNextStaff(), &CDurationChunk::IsAllOnStaffAbove);
}

// Puts hidden rests as long as the visit before the staff's own notes, in the voice of the first
// of them, so that those notes begin when the hand goes on. Hidden rests at the end make room for
// that, and their voices are filled up again afterwards.
void RestWhileOtherHandVisits(CEditTransaction& transaction, CMeasure& measure)
{
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    const auto first = std::find_if(events.begin(), events.end(), [](const auto* event) { return !event->IsGrace(); });
    // Where the first event that isn't a grace note has no notes in its first voice, the measure
    // stays as it is.
    if (first == events.end() || !(*first)->IsNonEmpty() || !(*first)->CollectVoices().front()->HoldsNotes())
        return;
    const auto [start, hand] = FindTimeBesideVisitors(measure, (*first)->GetPosition());
    // Hidden rests don't count here, since they can give way. With a note from 0 to 480 and a
    // hidden rest from 480 to 1920, the end of what is seen is 480.
    int32_t endOfSeen = 0;
    for (const TimedVoice& timed : TimeVoices(measure))
        endOfSeen = IsHiddenRest(*timed.chunk) ? endOfSeen : std::max(endOfSeen, timed.end);
    // In a measure of 1920, a visit of 960 before 960 of seen music fits exactly. With a visit of
    // 1440 the sum is 2400, and nothing is changed.
    if (start == 0 || start + endOfSeen > measure.GetMeasureLength() + TimedVoice::Tolerance)
        return;

    const bool wasDoubtful = measure.IsDoubtful();
    const int voice = (*first)->CollectVoices().front()->GetVoice();
    const std::vector<int> filled = CutHiddenEnds(transaction, measure, endOfSeen);
    // The position comes from the other hand's measure, because that one has events at these
    // times. Its pointer is set here, as a start other than 0 comes only with a hand.
    for (const auto& [time, code] : SplitIntoRests(0, start))
        InsertRest(transaction, InsertVerticalEvent(transaction, measure, hand->TimeToPosition(time)), voice, code)
            ->HideWithUndo(transaction, true);
    // The seen notes begin later now, and the pauses can only be filled from their new times. The
    // second update then counts the rests that filling adds.
    measure.UpdateTiming();
    for (const int other : filled)
        FillPausesOfVoice(transaction, measure, other);
    measure.UpdateTiming();
    if (wasDoubtful)
        measure.SetDoubtful();
}

/// When this is all that is seen of the hand, which stands on the other staff before it.
static void FillBehindOnlyChord(CEditTransaction& transaction, const CVerticalEventChunk& event)
{
    CMeasure& measure = *event.GetMeasure();
    const auto isUnseen = [&](const CVerticalEventChunk* other) {
        return other == &event || HasOnlyHiddenRests(*other);
    };
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    if (std::all_of(events.begin(), events.end(), isUnseen))
        FillPausesOfVoice(transaction, measure, event.CollectVoices().front()->GetVoice());
}

// Handles a chord that lost the time `freed`, when it is the last event of its measure and has no
// other voice beside it. If the other hand has a chord at the same time but well to the left, the
// lost time goes before this chord as hidden rests. If the other hand has one well to the right
// where this chord now ends, only the pauses behind are filled.
void RestBehindOtherHand(CEditTransaction& transaction, CDurationChunk& shortened, int32_t freed)
{
    constexpr double LeastDistance = 1.5; // heads; seconds and the voices of one hand stand closer
    const CVerticalEventChunk& event = *shortened.GetVerticalEvent();
    CMeasure& measure = *shortened.GetMeasure();
    if (!shortened.HoldsNotes() || measure.CollectVerticalEvents().back() != &event || event.CollectVoices().size() > 1)
        return;
    const int32_t start = event.GetTime(), distance = int32_t(LeastDistance * measure.GetNominalClearance());
    const auto findOfOtherHand = [&](int32_t time, int direction) { // before the chord (-1) or behind it (+1)
        for (const CStaff* staff : {measure.GetStaff().GetPrevStaff(), measure.GetStaff().GetNextStaff()})
            if (staff != nullptr && staff->IsInGrandStaffWith(measure.GetStaff()))
                for (const CVerticalEventChunk* other : staff->GetMeasure(measure.GetIndex())->CollectVerticalEvents())
                    if (!other->IsGrace() && other->GetNoteCount() > 0 &&
                        direction * (other->GetPosition() - event.GetPosition()) >= distance &&
                        std::abs(other->GetTime() - time) <= TimedVoice::Tolerance)
                        return other;
        // The cast gives both returns the same type, which the lambda needs to deduce its own.
        return static_cast<const CVerticalEventChunk*>(nullptr);
    };
    if (const CVerticalEventChunk* other = findOfOtherHand(start, -1)) {
        // With a start of 0 and 480 freed, the rests cover 0 to 480 to the left of the chord,
        // which then begins at 480.
        for (const auto& [time, code] : SplitIntoRests(start, start + freed))
            InsertRest(transaction, InsertVerticalEvent(transaction, measure, event.GetPosition() - distance),
                       shortened.GetVoice(), code)
                ->HideWithUndo(transaction, true);
        measure.UpdateTiming();
        FillBehindOnlyChord(transaction, *other);
    }
    else if (findOfOtherHand(start + shortened.GetLength(true), 1) != nullptr) {
        FillBehindOnlyChord(transaction, event);
    }
}

void RestWhileHandsVisit(CScore& score)
{
    // Bars without a metre are left out: whether the rests fit is judged by the length of the
    // measure.
    CEditTransaction loading(score.GetDocument(), nullptr);
    for (const auto& part : score.GetParts())
        for (const auto& bar : part->GetSystemManager().GetSystems())
            for (const auto& measure : bar->GetMeasures())
                if (bar->FollowsMetre() && bar->GetTimeSignature() != nullptr)
                    RestWhileOtherHandVisits(loading, *measure);
}

} // namespace vx
