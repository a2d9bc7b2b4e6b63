#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <vector>

namespace vx {

namespace {

struct Half
{
    CLongChunkData* spanner;
    CMeasure* measure;                ///< that beside the line's end
    bool below;                       ///< the notes; only arcs have a side
    const CNoteChunk* tied = nullptr; ///< the note beyond the line's end, when it has the same pitch
};

/// For a slur behind the line's end. It may be level where the line cut it, so the bend at its other end tells.
bool IsSecondHalfBelow(const CLongChunkData& half)
{
    return half.tag == tags::Slur &&
           static_cast<const CSlurChunkData&>(half).GetPoints()[CSlurChunkData::SecondControl].y < 0;
}

bool IsFirstHalfBelow(const CLongChunkData& half)
{
    return half.tag == tags::Slur && static_cast<const CSlurChunkData&>(half).IsBelow();
}

/// The note at the same pitch in the chord that the tie leads to, or comes from; null when there is none. In the line
/// before, notes of another voice may come behind it: their stems point the other way, or it has the first half of the
/// tie itself.
const CNoteChunk* FindPartner(const CNoteChunk& note, bool isFirst)
{
    const CMeasure* beyond =
        isFirst ? note.GetMeasure()->GetNextSystemMeasure() : note.GetMeasure()->GetPrevSystemMeasure();
    if (beyond == nullptr)
        return nullptr;
    std::vector<CVerticalEventChunk*> events = beyond->CollectVerticalEvents();
    if (!isFirst)
        std::reverse(events.begin(), events.end());
    bool isHidden = false; // by a later one that may be of its voice
    for (const CVerticalEventChunk* event : events) {
        const std::vector<CStemChunk*> stems = event->CollectStems();
        for (const CStemChunk* stem : stems)
            if (const CNoteChunk* same = stem->FindNoteAt(note.GetPosition());
                same != nullptr && (isFirst ? note.KeepsPitchInto(*same) : same->KeepsPitchInto(note)) &&
                (!isHidden || (same->GetOutgoingTie() != nullptr && !same->GetOutgoingTie()->IsComplete())))
                return same;
        const auto pointsLikeNote = [&](const CStemChunk* stem) {
            return stem->IsStemDown() == note.GetStem()->IsStemDown();
        };
        if (isFirst)
            break;
        isHidden |= stems.empty() || std::any_of(stems.begin(), stems.end(), pointsLikeNote);
    }
    return nullptr;
}

bool MayBeCut(const CLongChunkData& spanner)
{
    return spanner.tag == tags::Slur || spanner.tag == tags::Hairpin || spanner.tag == tags::PedalLine ||
           spanner.tag == tags::Trill || spanner.tag == tags::OctaveLine;
}

CLongChunkEnd& MarkerAt(const CLongChunkData& spanner, bool end)
{
    if (spanner.tag != tags::PedalLine)
        return end ? *spanner.GetEndMarker() : *spanner.GetStartMarker();
    const std::vector<CLongChunkEnd*>& steps = static_cast<const CLongPedalChunkData&>(spanner).GetSteps();
    return end ? *steps.back() : *steps.front();
}

/// Each line repeats the 8 of an octave line, over its first chord. There begins the second half of a diminuendo, too,
/// open as any other: only the first half shows that it goes on.
bool IsBrokenAt(const CLongChunkEnd& marker, const CLongChunkData& spanner, bool isFirst)
{
    const bool beginsLikeAnyOther =
        spanner.tag == tags::OctaveLine ||
        (spanner.tag == tags::Hairpin && spanner.GetKind() == CHairpinChunkData::Diminuendo);
    if (isFirst || !beginsLikeAnyOther)
        return marker.GetPosition() == (isFirst ? broken_spanner::End : broken_spanner::Start);
    const std::vector<CVerticalEventChunk*> events = marker.GetMeasure()->CollectVerticalEvents();
    return !events.empty() && marker.GetPosition() <= events.front()->GetPosition();
}

/// The halves at the ends of lines, or those at their starts. Slurs come before what only looks like a tie: the half of
/// a slur that has a single note in its line. Last come those that are ties unless they face the half of a slur.
std::vector<Half> CollectHalves(const CStaff& staff, bool isFirst)
{
    std::vector<Half> halves, ties, likelyTies;
    for (const auto& spanner : staff.GetSpanners()) {
        if (MayBeCut(*spanner) && spanner->IsComplete()) {
            const CLongChunkEnd& marker = MarkerAt(*spanner, isFirst);
            if (IsBrokenAt(marker, *spanner, isFirst))
                halves.push_back({spanner.get(), marker.GetMeasure(),
                                  isFirst ? IsFirstHalfBelow(*spanner) : IsSecondHalfBelow(*spanner)});
        }
        else if (const auto* tie = dynamic_cast<const CTieChunkData*>(spanner.get()); tie && !tie->IsComplete()) {
            const auto* note = dynamic_cast<const CNoteChunk*>(isFirst ? tie->GetStartNote() : tie->GetEndNote());
            if (note == nullptr)
                continue;
            const CNoteChunk* partner = FindPartner(*note, isFirst);
            if (partner == nullptr)
                ties.push_back({spanner.get(), note->GetMeasure(), tie->IsBelow()});
            else if ((isFirst ? partner->GetIncomingTie() : partner->GetOutgoingTie()) == nullptr)
                likelyTies.push_back({spanner.get(), note->GetMeasure(), tie->IsBelow(), partner});
        }
    }
    halves.insert(halves.end(), ties.begin(), ties.end());
    halves.insert(halves.end(), likelyTies.begin(), likelyTies.end());
    return halves;
}

/// Two halves of one kind that face each other. Slurs of two voices lie on both sides of their notes.
bool GoesOnIn(const Half& first, const Half& second)
{
    const auto kindOf = [](const Half& half) { // What looks like a tie may be a slur.
        return half.spanner->tag == tags::Tie ? tags::Slur : half.spanner->tag;
    };
    const bool areTied = (first.tied != nullptr && second.spanner->tag == tags::Tie) ||
                         (second.tied != nullptr && first.spanner->tag == tags::Tie);
    return !areTied && kindOf(first) == kindOf(second) && first.spanner->GetKind() == second.spanner->GetKind() &&
           first.below == second.below && first.measure->GetNextSystemMeasure() == second.measure;
}

/// Half of a tie may touch another head or a line, and pass for a slur. It covers nothing but the chord that the other
/// half is tied to, in that voice.
void DropSlurThatTies(CEditTransaction& transaction, const Half& tie, std::vector<Half>& opposite, bool isFirst)
{
    if (tie.tied == nullptr)
        return;
    const auto* note = static_cast<const CTieChunkData*>(tie.spanner);
    const CNoteBaseChunk* own = isFirst ? note->GetStartNote() : note->GetEndNote();
    const auto slur = std::find_if(opposite.begin(), opposite.end(), [&](const Half& half) {
        return half.spanner->tag == tags::Slur && half.below == tie.below && half.measure == tie.tied->GetMeasure() &&
               static_cast<const CSlurChunkData*>(half.spanner)->CountCoveredChords() == 1;
    });
    if (slur == opposite.end() || own->GetStem()->IsStemDown() != tie.tied->GetStem()->IsStemDown())
        return;
    slur->spanner->DeleteWithUndo(transaction);
    opposite.erase(slur);
}

/// Puts a slur in the place of what is no tie.
CLongChunkData& AsMarked(CEditTransaction& transaction, const Half& half, bool isFirst)
{
    if (half.spanner->tag != tags::Tie)
        return *half.spanner;
    const auto& tie = static_cast<const CTieChunkData&>(*half.spanner);
    const int32_t position = (isFirst ? tie.GetStartNote() : tie.GetEndNote())->GetVerticalEvent()->GetPosition();
    half.measure->GetStaff().RemoveLongChunkData(*half.spanner);
    const MeasurePosition start = {half.measure, isFirst ? position - 1 : broken_spanner::Start};
    const MeasurePosition end = {half.measure, isFirst ? broken_spanner::End : position + 1};
    CSlurChunkData& slur = CreateSlur(transaction, start, end);
    slur.PlaceSlur(transaction, half.below);
    return slur;
}

/// Bends the slur over the outermost of its chords. It rises and falls as steeply as its halves did on the page; the
/// last control point's x comes from the second half.
void ShapeJoinedSlur(CEditTransaction& transaction, CSlurChunkData& slur, int32_t lastControlX)
{
    constexpr int32_t Distance = 2 * HeightOfStep;
    const bool below = slur.IsBelow();
    slur.PlaceSlur(transaction, below);
    const int outwards = below ? -1 : 1;
    const auto bendFrom = [&](bool start) {
        int32_t rise = 0;
        for (const CDurationChunk* stem : slur.GetCovered()) {
            const CVerticalEventChunk& event = *stem->GetVerticalEvent();
            const int32_t reach = CompleteHeight(below ? event.GetBottom() : event.GetTop());
            const int32_t end = CompleteHeight(slur.GetEndHeight(start));
            if (((reach ^ end) & HeightFlags) == 0) // else one of them is a height on the other staff of a piano
                rise = std::max(rise, outwards * (reach - end));
        }
        return outwards * (rise + Distance) * 4 / 3; // The curve reaches three quarters of it.
    };
    const int32_t firstControlX = slur.GetPoints()[CSlurChunkData::FirstControl].x;
    slur.SetPointWithUndo(transaction, CSlurChunkData::FirstControl, {firstControlX, bendFrom(true)});
    slur.SetPointWithUndo(transaction, CSlurChunkData::SecondControl, {lastControlX, bendFrom(false)});
}

/// The pedal stays down where the line was cut.
void JoinPedalLines(CEditTransaction& transaction, CLongPedalChunkData& first, CLongPedalChunkData& second)
{
    CLongChunkEnd& cut = MarkerAt(first, true);
    for (size_t i = 1; i < second.GetSteps().size(); ++i) {
        const CLongChunkEnd& step = *second.GetSteps()[i];
        first.InsertStepWithUndo(transaction, {step.GetMeasure(), step.GetPosition()});
    }
    cut.DeleteWithUndo(transaction);
    second.DeleteWithUndo(transaction);
}

void Join(CEditTransaction& transaction, CLongChunkData& first, CLongChunkData& second)
{
    if (first.tag == tags::PedalLine)
        return JoinPedalLines(transaction, static_cast<CLongPedalChunkData&>(first),
                              static_cast<CLongPedalChunkData&>(second));
    const CLongChunkEnd& end = *second.GetEndMarker();
    first.GetEndMarker()->MoveToMeasure(transaction, *end.GetMeasure(), end.GetPosition());
    const int32_t lastControlX = second.tag == tags::Slur
                                     ? static_cast<CSlurChunkData&>(second).GetPoints()[CSlurChunkData::SecondControl].x
                                     : 0;
    second.DeleteWithUndo(transaction);
    if (first.tag == tags::Slur)
        ShapeJoinedSlur(transaction, static_cast<CSlurChunkData&>(first), lastControlX);
}

/// Where one half of a slur was read and the other wasn't, that one is so short that it lies within a clef, a key or a
/// staff line: the slur reaches the note next to the line's end. A second ending goes on from another place. At the
/// first and the last bar the half stays as it is, since the other one stands on a page that was not read.
void ReachOverLineEnd(CEditTransaction& transaction, const Half& half, bool isFirst)
{
    if ((half.spanner->tag != tags::Slur && half.spanner->tag != tags::Tie) || half.tied != nullptr)
        return;
    const CMeasure* beyond = isFirst ? half.measure->GetNextSystemMeasure() : half.measure->GetPrevSystemMeasure();
    if (beyond == nullptr) {
        AsMarked(transaction, half, isFirst);
        return;
    }
    const std::vector<CVerticalEventChunk*> events = beyond->CollectVerticalEvents();
    const CVerticalEventChunk* chord = events.empty() ? nullptr : isFirst ? events.front() : events.back();
    const CMeasure& second = isFirst ? *beyond : *half.measure;
    if (chord == nullptr || chord->CollectStems().empty() ||
        second.GetSystem().GetStartBarline()->GetStartingEndings() != 0)
        return;
    auto& slur = static_cast<CSlurChunkData&>(AsMarked(transaction, half, isFirst));
    MarkerAt(slur, isFirst).MoveToMeasure(transaction, *chord->GetMeasure(), chord->GetPosition() + (isFirst ? 1 : -1));
    ShapeJoinedSlur(transaction, slur, slur.GetPoints()[CSlurChunkData::SecondControl].x);
}

} // namespace

void JoinBrokenSpanners(CEditTransaction& transaction, CStaff& staff)
{
    std::vector<Half> firstHalves = CollectHalves(staff, true), secondHalves = CollectHalves(staff, false);
    for (const Half& first : firstHalves)
        DropSlurThatTies(transaction, first, secondHalves, true);
    for (const Half& second : secondHalves)
        DropSlurThatTies(transaction, second, firstHalves, false);
    std::vector<Half> loneSecondHalves;
    for (const Half& second : secondHalves) {
        const auto first = std::find_if(firstHalves.begin(), firstHalves.end(),
                                        [&](const Half& half) { return GoesOnIn(half, second); });
        if (first == firstHalves.end()) {
            loneSecondHalves.push_back(second);
            continue;
        }
        CLongChunkData& whole = AsMarked(transaction, *first, true);
        firstHalves.erase(first);
        for (Half& half : firstHalves) {
            if (half.spanner == second.spanner) // it goes on in a third line
                half.spanner = &whole;
        }
        Join(transaction, whole, AsMarked(transaction, second, false));
    }
    for (const Half& half : firstHalves)
        ReachOverLineEnd(transaction, half, true);
    for (const Half& half : loneSecondHalves)
        ReachOverLineEnd(transaction, half, false);
}

} // namespace vx
