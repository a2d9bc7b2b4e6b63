#include "Score/Chunks/Notes/NeighbourStaff.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/VisitingNotes.h"
#include "Score/Edits/VoiceRoom.h"
#include "Score/Measure.h"
#include "Score/ScoreUpdates.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <set>
#include <vector>

// Where the hand of a pianist goes on in the staff of the other one, its own staff only waits: it has hidden rests
// there, and one sees the time by what stands above or below. Who gets it alone needs the notes that stand there, and
// rests.

namespace vx {

namespace {

/// Whether it is a hidden rest, or one that goes on with hidden ones, as in a triplet whose notes stand elsewhere.
bool OnlyWaits(const CDurationChunk& chunk)
{
    const CTupletChunkData* tuplet = chunk.GetTuplet(0);
    if (IsHiddenRest(chunk) || tuplet == nullptr)
        return IsHiddenRest(chunk);
    const std::vector<CDurationChunk*>& members = tuplet->GetCovered();
    return std::all_of(members.begin(), members.end(), [](const auto* member) { return member->tag == tags::Rest; });
}

constexpr int32_t Tolerance = TimedVoice::Tolerance;

struct Pause
{
    int voice;
    int32_t start;
    int32_t end;
};

/// The times at which nothing else is to be seen in the measure, each with a voice that waits throughout.
std::vector<Pause> FindGaps(const CMeasure& measure)
{
    std::vector<TimedVoice> seen, waiting;
    for (const TimedVoice& timed : TimeVoices(measure))
        (OnlyWaits(*timed.chunk) ? waiting : seen).push_back(timed);
    const int32_t length = measure.GetSystem().GetContentLength();
    seen.push_back({nullptr, length, length});
    std::stable_sort(seen.begin(), seen.end(), [](const auto& a, const auto& b) { return a.start < b.start; });
    std::vector<Pause> gaps;
    int32_t reached = 0;
    for (const TimedVoice& next : seen) {
        for (int voice = 0; voice < CStaff::VoiceCount && next.start > reached + Tolerance; ++voice) {
            int32_t waits = 0;
            bool isHidden = false;
            for (const TimedVoice& rest : waiting) {
                if (rest.chunk->GetVoice() != voice || !rest.Overlaps(reached, next.start))
                    continue;
                waits += std::min(rest.end, next.start) - std::max(rest.start, reached);
                isHidden |= rest.chunk->IsHidden();
            }
            if (isHidden && waits >= next.start - reached - 2 * Tolerance) {
                gaps.push_back({voice, reached, next.start});
                break;
            }
        }
        reached = std::max(reached, next.end);
    }
    return gaps;
}

bool ShowsTime(const CMeasure& measure, const Pause& gap)
{
    const std::vector<TimedVoice> voices = TimeVoices(measure);
    return measure.IsVisible() && std::any_of(voices.begin(), voices.end(), [&](const TimedVoice& timed) {
               return !IsHiddenRest(*timed.chunk) && timed.Overlaps(gap.start, gap.end);
           });
}

/// Whether one rest says all.
bool HoldsOnlyRests(const CMeasure& measure)
{
    const std::vector<TimedVoice> voices = TimeVoices(measure);
    return measure.GetSystem().GetContentLength() == measure.GetMeasureLength() &&
           std::all_of(voices.begin(), voices.end(), [](const TimedVoice& timed) {
               return timed.chunk->tag == tags::Rest && timed.chunk->GetFermata() == 0;
           });
}

/// Whether a measure has no notes of its own and says so, though those of another staff may stand there.
bool ShowsOnlyRests(const CMeasure& measure)
{
    const std::vector<TimedVoice> voices = TimeVoices(measure);
    return measure.IsVisible() &&
           std::all_of(voices.begin(), voices.end(), [](const auto& each) { return each.chunk->tag == tags::Rest; }) &&
           std::any_of(voices.begin(), voices.end(), [](const auto& each) { return !each.chunk->IsHidden(); });
}

/// Makes plain hidden rests of those that stand in tuplets without a note, or of all in a measure that has no notes, so
/// that others can take their place.
void MakeRestsPlain(CEditTransaction& transaction, CMeasure& measure, bool hasNoNotes)
{
    std::vector<Pause> pauses;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        std::optional<Pause> pause;
        bool mustChange = false;
        for (const TimedVoice& timed : TimeVoices(measure)) {
            if (timed.chunk->GetVoice() != voice)
                continue;
            if (hasNoNotes || OnlyWaits(*timed.chunk)) {
                pause = {voice, pause ? pause->start : timed.start, timed.end};
                mustChange |= hasNoNotes || timed.chunk->GetTuplet(0) != nullptr;
                continue;
            }
            if (pause && mustChange)
                pauses.push_back(*pause);
            pause.reset();
            mustChange = false;
        }
        if (pause && mustChange)
            pauses.push_back(*pause);
    }
    for (const Pause& pause : pauses)
        WriteRestsAnew(transaction, measure, pause.voice, pause.start, pause.end, false);
}

/// Shows rests where a measure has nothing else to be seen, if it had some there before or none of those that stay in
/// its bar tells the time.
void ShowRestsInGaps(CEditTransaction& transaction, CMeasure& measure,
                     const std::function<bool(const CMeasure& other)>& staysBehind, bool hadRests)
{
    if (!measure.IsVisible() || measure.GetStaff().IsTablature())
        return;
    for (const Pause& gap : FindGaps(measure)) {
        bool wasTold = false, isTold = false;
        for (const auto& other : measure.GetSystem().GetMeasures()) {
            if (other.get() != &measure && ShowsTime(*other, gap))
                (staysBehind(*other) ? wasTold : isTold) = true;
        }
        if (!hadRests && (!wasTold || isTold))
            continue;
        if (HoldsOnlyRests(measure)) {
            for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
                measure.DeleteVoiceWithUndo(transaction, voice);
            return measure.InsertWholeRest(transaction);
        }
        WriteRestsAnew(transaction, measure, gap.voice, gap.start, gap.end, true);
    }
}

bool StandsOn(const CDurationChunk& chord, const CMeasure& host)
{
    const auto* stem = dynamic_cast<const CStemChunk*>(&chord);
    return stem == nullptr || std::all_of(stem->GetNotes().begin(), stem->GetNotes().end(), [&](const auto& note) {
               return stem->GetVerticalEvent()->GetMeasureForStaff(note->GetPosition()) == &host;
           });
}

/// A chord of another staff, or a rest beside it in its tuplet.
struct Visitor
{
    TimedVoice timed;
    bool isRest;
};

/// In a measure that waits for notes of another staff.
bool OnlyWaitsThen(const CMeasure& host, int32_t start, int32_t end, bool hasNoNotes)
{
    bool isAwaited = false;
    for (const TimedVoice& each : TimeVoices(host)) {
        if (!each.Overlaps(start, end))
            continue;
        if (!hasNoNotes && !OnlyWaits(*each.chunk))
            return false;
        isAwaited = true;
    }
    return isAwaited;
}

bool IsOnGrid(int32_t time)
{
    constexpr int32_t Shortest = DurationLength(duration::HundredTwentyEighth, 0);
    return (time + TimedVoice::Tolerance) % Shortest <= 2 * TimedVoice::Tolerance;
}

/// All members of a tuplet. Where one is missing at its start or end, because it stands on the other staff, a rest
/// takes its place. Returns nothing when the tuplet isn't complete then.
std::vector<Visitor> CompleteTuplet(std::vector<Visitor> members)
{
    if (members.front().timed.chunk->GetTuplet(0) == nullptr)
        return members;
    const TimedVoice first = members.front().timed, last = members.back().timed;
    if (!IsOnGrid(first.start))
        members.insert(members.begin(), {{first.chunk, 2 * first.start - first.end, first.start}, true});
    else if (!IsOnGrid(last.end))
        members.push_back({{last.chunk, last.end, 2 * last.end - last.start}, true});
    const bool isComplete = IsOnGrid(members.front().timed.start) && IsOnGrid(members.back().timed.end);
    return isComplete ? members : std::vector<Visitor>();
}

/// Whether all of its beam stands on this staff, and no tuplet tells its length.
bool IsWholeFigure(const std::vector<Visitor>& figure, const CMeasure& host)
{
    const CDurationChunk& chord = *figure.front().timed.chunk;
    const std::vector<CDurationChunk*> beamed =
        chord.HasBeam() ? chord.GetBeam()->GetStems() : std::vector{figure.front().timed.chunk};
    return chord.GetTuplet(0) == nullptr &&
           std::all_of(beamed.begin(), beamed.end(), [&](const CDurationChunk* each) { return StandsOn(*each, host); });
}

/// Lists the chords of other staves that stand where this one waits for them. Those in a tuplet bring all its members
/// along, of which some may stand elsewhere.
std::vector<std::vector<Visitor>>
FindVisitorsInGaps(const CMeasure& host, const std::function<bool(const CMeasure& own)>& staysBehind, bool hasNoNotes)
{
    std::vector<std::vector<Visitor>> figures;
    ForEachNeighbourWithNotesOn(host, [&](const CMeasure& other) {
        for (const TimedVoice& timed : staysBehind(other) ? TimeVoices(other) : std::vector<TimedVoice>()) {
            const CTupletChunkData* tuplet = timed.chunk->GetTuplet(0);
            auto figure = std::find_if(figures.begin(), figures.end(), [&](const std::vector<Visitor>& each) {
                return tuplet != nullptr && each.front().timed.chunk->GetTuplet(0) == tuplet;
            });
            if (figure == figures.end())
                figure = figures.insert(figure, std::vector<Visitor>());
            figure->push_back({timed, timed.chunk->tag != tags::Stem || !StandsOn(*timed.chunk, host)});
        }
    });
    const auto staysOut = [&](const std::vector<Visitor>& figure) {
        return std::all_of(figure.begin(), figure.end(), [](const Visitor& each) { return each.isRest; }) ||
               std::any_of(figure.begin(), figure.end(),
                           [&](const Visitor& each) {
                               return each.timed.chunk->GetVoice() != figure.front().timed.chunk->GetVoice() ||
                                      each.timed.chunk->GetTuplet(1) != nullptr;
                           }) ||
               !OnlyWaitsThen(host, figure.front().timed.start, figure.back().timed.end, hasNoNotes);
    };
    std::transform(figures.begin(), figures.end(), figures.begin(), CompleteTuplet);
    figures.erase(std::remove_if(figures.begin(), figures.end(), staysOut), figures.end());
    return figures;
}

/// Without it the notes would last longer.
void CopyTuplet(CEditTransaction& transaction, const CTupletChunkData& tuplet, const PlaceInVoice& first,
                const PlaceInVoice& last)
{
    CMeasure& measure = *first.event->GetMeasure();
    CTupletChunkData& copy = CreateTuplet(transaction, {&measure, first.event->GetPosition() - 1},
                                          {&measure, last.event->GetPosition() + 1});
    copy.SetTupletRatioWithText(transaction, tuplet.GetActualCount(), tuplet.GetNormalCount());
    copy.ChangeVoice(transaction, first.voice);
    copy.PlaceBracket(transaction);
    copy.HideWithUndo(transaction, tuplet.IsHidden());
}

using CopiedVisitors = std::vector<std::pair<TimedVoice, CStemChunk*>>;

void PasteVisitors(CEditTransaction& transaction, const std::vector<std::vector<Visitor>>& figures, CMeasure& target,
                   PasteContext& context, CopiedVisitors& copies)
{
    std::vector<ChordTime> times;
    for (const std::vector<Visitor>& figure : figures) {
        for (const auto& [timed, isRest] : figure)
            times.push_back({timed.start, timed.end, timed.chunk->GetPosition()});
    }
    const std::vector<PlaceInVoice> places = MakeRoomAtTimes(transaction, target, times);
    const ScoreUpdates::Pause pause(target.FindScore());
    auto place = places.begin();
    for (const std::vector<Visitor>& figure : figures) {
        const auto first = place;
        for (const auto& [timed, isRest] : figure) {
            const auto& [event, voice] = *place++;
            if (event == nullptr)
                continue;
            if (isRest) {
                InsertRest(transaction, *event, voice, timed.chunk->GetDurationCode())
                    ->ChangeDots(transaction, timed.chunk->GetDots(), false);
                continue;
            }
            for (const auto& note : static_cast<const CStemChunk*>(timed.chunk)->GetNotes())
                note->StorePitch();
            PasteChordInto(transaction, context, *event, *timed.chunk, voice);
            if (auto* copy = context.Find<CStemChunk>(timed.chunk->GetId()))
                copies.emplace_back(timed, copy);
        }
        const CTupletChunkData* tuplet = figure.front().timed.chunk->GetTuplet(0);
        if (tuplet != nullptr && first->event != nullptr && std::prev(place)->event != nullptr)
            CopyTuplet(transaction, *tuplet, *first, *std::prev(place));
    }
}

} // namespace

std::unordered_map<int32_t, int32_t> TakeInVisitors(CEditTransaction& transaction,
                                                    const std::vector<std::pair<const CMeasure*, CMeasure*>>& hosts,
                                                    const std::function<bool(const CMeasure& own)>& staysBehind,
                                                    bool isPart)
{
    PasteContext context;
    context.options.lacksStaffAbove = context.options.lacksStaffBelow = true;
    CopiedVisitors copies;
    for (const auto& [host, target] : hosts) {
        const bool hasNoNotes = isPart && ShowsOnlyRests(*host);
        std::vector<std::vector<Visitor>> visitors = FindVisitorsInGaps(*host, staysBehind, hasNoNotes);
        const auto staysOut = [&, host = host](const auto& figure) { return !IsWholeFigure(figure, *host); };
        if (!isPart)
            visitors.erase(std::remove_if(visitors.begin(), visitors.end(), staysOut), visitors.end());
        if (!visitors.empty() && !target->GetStaff().IsTablature() && !target->GetStaff().IsPercussion()) {
            if (isPart)
                MakeRestsPlain(transaction, *target, hasNoNotes);
            PasteVisitors(transaction, visitors, *target, context, copies);
        }
        if (isPart)
            ShowRestsInGaps(transaction, *target, staysBehind, hasNoNotes && !visitors.empty());
    }
    std::set<std::pair<const CStaff*, CStaff*>> staves; // from which to which
    for (const auto& [visitor, copy] : copies) {
        staves.emplace(&visitor.chunk->GetMeasure()->GetStaff(), &copy->GetMeasure()->GetStaff());
        // The octave line of its new staff holds for it now.
        const int octaves = copy->GetOctaveShift() - static_cast<const CStemChunk*>(visitor.chunk)->GetOctaveShift();
        std::vector<CNoteChunk*> moved;
        for (const auto& note : copy->GetNotes())
            moved.push_back(note.get());
        for (CNoteChunk* note : octaves != 0 ? moved : std::vector<CNoteChunk*>())
            note->SetPositionWithUndo(transaction, note->GetPosition() - octaves * StepsInOctave, true);
        if (std::abs(copy->GetStoredLength()) > copy->GetUsualLength()) // It has led to a beam between the staves.
            copy->ChangeStemHeight(transaction,
                                   copy->GetStoredLength() > 0 ? copy->GetUsualLength() : -copy->GetUsualLength());
    }
    for (const auto& [from, to] : staves) {
        for (const auto& spanner : from->GetSpanners()) {
            if (spanner->tag == tags::Tie || spanner->tag == tags::Beam)
                spanner->CopyToStaff(transaction, *to, context);
        }
    }
    for (const auto& [visitor, copy] : copies) {
        if (copy->IsBeamStart()) // Its height was that on another staff.
            copy->GetBeam()->FitToStems(transaction);
        if (isPart && copy->GetMeasure()->CountUsedVoices() == 1)
            copy->TurnToUsualSide(transaction);
    }
    context.pitches.WriteAccidentals(transaction);
    std::unordered_map<int32_t, int32_t> startTimes;
    for (const auto& [visitor, copy] : copies) {
        startTimes[copy->GetId()] = visitor.start;
        for (const auto& note : copy->GetNotes())
            note->StorePitch(); // It may be pasted in its turn.
    }
    return startTimes;
}

void LeaveNotesInGaps(CEditTransaction& transaction, const std::vector<CMeasure*>& going)
{
    const std::set<const CMeasure*> gone(going.begin(), going.end());
    std::vector<std::pair<const CMeasure*, CMeasure*>> hosts;
    for (const CMeasure* measure : going) {
        for (const auto& host : measure->GetSystem().GetMeasures()) {
            if (gone.count(host.get()) == 0)
                hosts.emplace_back(host.get(), host.get());
        }
    }
    TakeInVisitors(
        transaction, hosts, [&](const CMeasure& own) { return gone.count(&own) != 0; }, true);
}

} // namespace vx
