/*
 * Turns the fermatas and accelerandi of a part into tempo events in its first track.
 * MakeTempoGroups only records where each one starts and ends and its percentages.
 * RenderTempoGroups then works on the whole part with three tempo lines, each built on the one
 * before: the stated tempos, those with the accelerandi, and those with the fermatas too. Each
 * tempo in the last line that has an owner goes to the wanted list of that group, and PlaceEvents
 * brings the events of the group in line with the list.
 */
#include "MIDI/Performance/TempoRenderers.h"

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Performance/MidiMarkGroup.h"
#include "MIDI/Performance/WrittenTicks.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <map>

namespace vx {

namespace {

constexpr int32_t AccelerandoSteps = 10;
constexpr int32_t BehindAllMarks = INT32_MAX; // as the order of an event

/// A place in a bar. The end of one bar is not the start of the next: a repeat may come between them.
struct Moment
{
    // Bars are compared before offsets. In a bar of 1920 ticks, offset 1920 and offset 0 of the
    // next bar have the same time but are two different keys, and the first sorts before the
    // second.
    CMidiMeasure* measure;
    int32_t offset;

    int32_t GetTime() const { return measure->GetSystem().GetStartTime() + offset; }
    bool operator<(const Moment& other) const
    {
        return std::pair(measure->GetSystem().GetIndex(), offset) <
               std::pair(other.measure->GetSystem().GetIndex(), other.offset);
    }
};

class TempoGroup;

// The owner decides who writes the event. A tempo without one already stands in the track as a
// mark, or is the default, so no event is generated for it.
struct Tempo
{
    int32_t microseconds;
    TempoGroup* owner;     ///< null for one that a mark states
    bool isRubato = false; ///< It only bends the stated one.
};

/// All tempos of a part. It begins with one at the very start.
class TempoLine : public std::map<Moment, Tempo>
{
public:
    int32_t GetMicrosecondsAt(const Moment& moment) const
    {
        // The last entry at or before the moment counts, so a tempo that is set exactly there is
        // already in force. There has to be such an entry, or std::prev would step before the
        // beginning; CollectStatedTempos provides it.
        return std::prev(upper_bound(moment))->second.microseconds;
    }
    // The same conversion works in both directions, since each value is 60,000,000 divided by the
    // other: 500,000 microseconds per quarter are 120 beats per minute, and the reverse.
    int32_t GetBpmAt(const Moment& moment) const { return BpmToMicroseconds(GetMicrosecondsAt(moment)); }
};

Tempo TempoOfBpm(int64_t quarters, TempoGroup* owner)
{
    // The lower limit keeps a tempo of zero out of the division. The value is clamped while it
    // still has 64 bits, so the narrowing cast cannot cut it off.
    return {BpmToMicroseconds(static_cast<int32_t>(std::clamp<int64_t>(quarters, 1, INT16_MAX))), owner};
}

class TempoGroup : public CMidiMarkGroup
{
public:
    TempoGroup(Kind kind, Moment start, Moment end) : CMidiMarkGroup(kind, *start.measure), start(start), end(end)
    {
        AddMeasure(*end.measure);
    }

    /// Makes its events equal to those that are wanted.
    void PlaceEvents()
    {
        // Counts the events at the front of the list that already lie in the right measure. They
        // are kept and only get new values. Example: with events in bars 1, 1, 2 and wanted ones
        // in 1, 2, 2, the first is kept, two are detached and two are made.
        size_t kept = 0;
        for (; kept < std::min(wanted.size(), GetGenerated().size()); ++kept) {
            if (GetGenerated()[kept]->GetMeasure() != wanted[kept].first.measure)
                break;
        }
        // Detaching must also take the event off the generated list, as that is what ends this
        // loop. When nothing is wanted, all old events go.
        while (GetGenerated().size() > kept)
            GetGenerated().back()->DetachFromMeasure();
        for (size_t index = 0; index < wanted.size(); ++index) {
            const auto& [moment, microseconds] = wanted[index];
            if (index >= kept)
                Generate(std::make_unique<CMidiTempo>(home.GetMidi().NextObjectId()), *moment.measure, moment.offset);
            auto& tempo = static_cast<CMidiTempo&>(*GetGenerated()[index]);
            tempo.SetTimeOffsets(moment.offset, moment.offset);
            // A mark may stand on the same tick. The generated tempo has to come after it to be
            // the one in force.
            tempo.SetOrder(BehindAllMarks);
            tempo.SetMicroseconds(microseconds);
        }
        // RenderTempoGroups appends to this list, so it must be empty before the next rendering.
        wanted.clear();
    }

    const Moment start;
    const Moment end;
    std::vector<std::pair<Moment, int32_t>> wanted;
};

class CMidiAccelerando : public TempoGroup
{
public:
    CMidiAccelerando(Moment start, Moment end, const CAccelerandoChunkData& line)
        : TempoGroup(Kind::Accelerando, start, end), beginPercent(line.GetBeginValue()), endPercent(line.GetEndValue())
    {}

    // A time on a barline belongs to two bars, as the end of one or the start of the next, and the
    // side tells which is meant.
    Moment FindMoment(int32_t time, AtBarline side) const
    {
        CMidiMeasure* measure = home.GetTrack().GetMeasureInSystem(time, side);
        return {measure, time - measure->GetSystem().GetStartTime()};
    }

    const int32_t beginPercent;
    const int32_t endPercent;
};

/// The tempo goes from one percentage to another in nine steps. With the tenth the stated tempo is back. A singer's
/// "rit." may begin before that of the pianist: where such lines overlap, they are one change.
class TempoPassage
{
public:
    explicit TempoPassage(CMidiAccelerando& line) : lines{&line}, last(&line), endPercent(line.endPercent) {}

    /// The lines must come in the order of their starts. Returns false for one that is no part of this change.
    bool Join(CMidiAccelerando& line)
    {
        // The direction is that of the first line, and each line that joins must share it. A line
        // that starts exactly where the change ends does not overlap it, and is refused.
        const bool getsFaster = endPercent > lines.front()->beginPercent;
        if (!(line.start < last->end) || getsFaster != (line.endPercent > line.beginPercent))
            return false;
        lines.push_back(&line);
        last = last->end < line.end ? &line : last;
        // The furthest value wins: lines that slow down to 80 and to 70 percent together go to 70.
        // Where a joined line begins in percent plays no part.
        endPercent = getsFaster ? std::max(endPercent, line.endPercent) : std::min(endPercent, line.endPercent);
        return true;
    }

    // Example: 120 bpm, from 100 to 75 percent over 1920 ticks. The step is 192, first is 120 and
    // change is -30. At 192 the tempo is 120 - 3 = 117, at 1728 it reaches 90, and at 1920 the
    // stated tempo returns.
    void AddTo(TempoLine& tempos, const TempoLine& stated) const
    {
        const Moment& start = lines.front()->start;
        const Moment end = FindEnd(stated);
        // The end of a line is not limited to its bar when the group is made, so that happens
        // here.
        const int32_t span = std::min(end.GetTime(), end.measure->GetSystem().GetEndTime()) - start.GetTime();
        const int32_t step = span / AccelerandoSteps;
        const int64_t first = int64_t{stated.GetBpmAt(start)} * lines.front()->beginPercent / 100;
        const int64_t change = int64_t{stated.GetBpmAt(start)} * endPercent / 100 - first;
        // A span of less than ten ticks gives a step of 0, with which the loop below would not
        // advance. The change can be 0 for different percentages too, when both round down to the
        // same tempo.
        if (step <= 0 || change == 0)
            return;
        for (int32_t passed = step; passed <= span; passed += step) {
            const bool isLast = passed + step > span;
            // The closing event belongs to the bar that ends on a barline, the others to the bar
            // that begins there.
            const Moment moment =
                last->FindMoment(start.GetTime() + passed, isLast ? AtBarline::Earlier : AtBarline::Later);
            // A tempo that the score states at this very place is left alone, a rubato mark
            // included.
            if (stated.count(moment) == 0) {
                TempoGroup* owner = FindLineAt(moment);
                tempos[moment] = isLast ? Tempo{stated.GetMicrosecondsAt(moment), owner}
                                        : TempoOfBpm(first + passed * change / (span - step), owner);
            }
        }
    }

private:
    /// An "a tempo" ends it, wherever the line does.
    Moment FindEnd(const TempoLine& stated) const
    {
        // The search starts behind the start, so a mark at the beginning of the line does not end
        // it. Rubato marks are skipped.
        auto next = stated.upper_bound(lines.front()->start);
        while (next != stated.end() && next->second.isRubato)
            ++next;
        return next != stated.end() && next->first < last->end ? next->first : last->end;
    }

    /// Each line has events only in its own bars.
    CMidiAccelerando* FindLineAt(const Moment& moment) const
    {
        const auto line = std::find_if(lines.begin(), lines.end(), [&](const CMidiAccelerando* each) {
            return !(moment < each->start) && !(each->end < moment);
        });
        return line == lines.end() ? last : *line;
    }

    std::vector<CMidiAccelerando*> lines;
    CMidiAccelerando* last; ///< the one that ends last
    int32_t endPercent;
};

// Sorting comes first because Join relies on it. Only the latest passage is offered a line; if it
// refuses, the line opens a passage of its own.
void AddTempoPassages(TempoLine& tempos, std::vector<CMidiAccelerando*> lines, const TempoLine& stated)
{
    std::stable_sort(lines.begin(), lines.end(),
                     [](const CMidiAccelerando* a, const CMidiAccelerando* b) { return a->start < b->start; });
    std::vector<TempoPassage> passages;
    for (CMidiAccelerando* line : lines) {
        // Equal percentages mean no change of tempo, so such a line must neither open a passage
        // nor join one.
        const bool isSwitchedOff = line->endPercent == line->beginPercent;
        if (!isSwitchedOff && (passages.empty() || !passages.back().Join(*line)))
            passages.emplace_back(*line);
    }
    for (const TempoPassage& passage : passages)
        passage.AddTo(tempos, stated);
}

/// Slows the tempo down for as long as its chord or rest lasts.
class CMidiFermata : public TempoGroup
{
public:
    CMidiFermata(Moment start, Moment end, int percent) : TempoGroup(Kind::Fermata, start, end), percent(percent) {}

    Tempo GetSlowTempo(const TempoLine& moving)
    {
        // Takes the tempo that an accelerando has reached at the start of the fermata. Adding 50
        // rounds to the nearest: 50 percent of 121 gives 6100 / 100 = 61.
        return TempoOfBpm((percent * moving.GetBpmAt(start) + 50) / 100, this);
    }

private:
    const int percent;
};

/// Where a fermata ends while others hold, the one that ends last goes on.
Tempo FindTempoAfter(CMidiFermata& ending, const std::vector<CMidiFermata*>& inBar, const TempoLine& moving)
{
    // Looks for the fermata that has begun before this end and lasts beyond it, and takes the one
    // with the latest end.
    CMidiFermata* holding = nullptr;
    for (CMidiFermata* other : inBar) {
        if (other->start < ending.end && ending.end < other->end && (holding == nullptr || holding->end < other->end))
            holding = other;
    }
    const int32_t held = holding == nullptr ? 0 : holding->GetSlowTempo(moving).microseconds;
    // More microseconds mean a slower tempo, so the maximum picks the slower one. With 500,000 in
    // the line and a fermata still holding at 1,000,000, the latter stays in force. When none
    // holds, 0 leaves the tempo of the line.
    return {std::max(moving.GetMicrosecondsAt(ending.end), held), &ending};
}

// An accelerando pauses under a fermata. Of fermatas that begin together the slowest counts.
void AddFermatas(TempoLine& tempos, const std::vector<CMidiFermata*>& inBar, const TempoLine& moving)
{
    // The order of the three loops matters: accelerando steps under a fermata go first, then the
    // ends are set, then the starts. A fermata that begins where another ends thereby overwrites
    // the tempo after the other one.
    for (const CMidiFermata* fermata : inBar) {
        // Only generated tempos strictly inside the fermata are erased; marks stay. The loop head
        // has no increment because erase already returns the next entry.
        for (auto tempo = tempos.upper_bound(fermata->start); tempo != tempos.end() && tempo->first < fermata->end;)
            tempo = tempo->second.owner != nullptr ? tempos.erase(tempo) : std::next(tempo);
    }
    for (CMidiFermata* fermata : inBar) {
        const Tempo after = FindTempoAfter(*fermata, inBar, moving);
        // An entry with the right tempo keeps its owner, so a mark at this place does not get a
        // second event on top.
        if (const auto there = tempos.find(fermata->end);
            there == tempos.end() || there->second.microseconds != after.microseconds)
            tempos[fermata->end] = after;
    }
    TempoLine starts;
    for (CMidiFermata* fermata : inBar) {
        const Tempo slow = fermata->GetSlowTempo(moving);
        // A missing entry is created with 0 microseconds, so the first fermata at a place is
        // always taken, and a later one only if it is slower: 1,500,000 replaces 1,000,000.
        if (starts[fermata->start].microseconds < slow.microseconds)
            tempos[fermata->start] = starts[fermata->start] = slow;
    }
}

TempoLine CollectStatedTempos(CMidiPart& part)
{
    CMidi& midi = part.GetMidi();
    TempoLine stated;
    // Offset -1 lies before all places in the part, so each lookup finds an entry, and a mark at
    // offset 0 does not replace this one.
    stated[{part.GetFirstTrack().GetFirstMeasure(), -1}] =
        TempoOfBpm(midi.GetScore()->GetDefaultQuarterTempo(), nullptr);
    for (const CMidiTrackEvent* event : part.GetFirstTrack().CollectEvents()) {
        // Generated tempos are results of an earlier rendering. If they counted as stated, each
        // new rendering would build on the last one.
        if (!event->IsMeta(meta::Tempo) || event->GetGeneratingGroup() != nullptr || midi.IsTempoEvent(*event))
            continue;
        const auto& tempo = static_cast<const CMidiTempo&>(*event);
        const bool isRubato = dynamic_cast<const CTempoRubatoChunk*>(tempo.GetTempoChange()) != nullptr;
        stated[{event->GetMeasure(), event->GetTimeOffset()}] = {tempo.GetMicroseconds(), nullptr, isRubato};
    }
    return stated;
}

void MakeGroupsOf(const CDurationChunk& chunk, CMidiMeasure& measure,
                  std::vector<std::unique_ptr<CMidiNoteGroup>>& groups)
{
    if (chunk.GetFermata() == 0 && chunk.GetSpanners().empty())
        return;
    const WrittenTicks written(chunk, measure.GetSystem());
    const Moment start = {&measure, written.start};
    const auto percent = static_cast<int8_t>(chunk.GetPlaybackValue());
    // A fermata without a positive percentage or without length makes no group, so a later
    // division or an empty range need not be feared.
    if (chunk.GetFermata() != 0 && percent > 0 && written.GetLength() > 0)
        groups.push_back(std::make_unique<CMidiFermata>(start, Moment{&measure, written.end}, percent));

    for (const CLongChunkData* line : chunk.GetSpanners(tags::Accelerando)) {
        // Each chord or rest under the line lists it among its spanners, but only the first may
        // make the group, or there would be one for each of them.
        if (line->GetCovered().front() != &chunk)
            continue;
        const CDurationChunk& last = *line->GetCovered().back();
        CMidiMeasure& lastMeasure = *measure.GetTrack().GetMeasure(last.GetMeasure()->GetIndex());
        const int32_t end =
            lastMeasure.GetSystem().ScoreLengthToTicks(std::max(last.GetStartTime() + last.GetLength(false), 0));
        groups.push_back(std::make_unique<CMidiAccelerando>(start, Moment{&lastMeasure, end},
                                                            static_cast<const CAccelerandoChunkData&>(*line)));
    }
}

} // namespace

std::vector<std::unique_ptr<CMidiNoteGroup>> MakeTempoGroups(CMidiMeasure& measure)
{
    std::vector<std::unique_ptr<CMidiNoteGroup>> groups;
    for (const auto& source : measure.GetSystem().GetScoreSystem()->GetMeasures()) {
        if (source == nullptr || source->GetStaff().IsOssia())
            continue;
        for (const CVerticalEventChunk* event : source->CollectVerticalEvents()) {
            // Null both starts the walk through the voices and ends it.
            for (const CDurationChunk* chunk = nullptr; (chunk = event->NextVoiceChunk(chunk)) != nullptr;)
                MakeGroupsOf(*chunk, measure, groups);
        }
    }
    return groups;
}

void RenderTempoGroups(CMidiPart& part)
{
    std::vector<TempoGroup*> groups;
    std::vector<std::vector<CMidiFermata*>> fermatasOfBars;
    for (const auto& measure : part.GetFirstTrack().GetMeasures()) {
        std::vector<CMidiFermata*> fermatas;
        for (const auto& group : measure->GetOwnGroups()) {
            // The cast is unchecked: measures of the first track may own only groups that derive
            // from TempoGroup.
            groups.push_back(static_cast<TempoGroup*>(group.get()));
            if (group->GetKind() == CMidiNoteGroup::Kind::Fermata)
                fermatas.push_back(static_cast<CMidiFermata*>(group.get()));
        }
        fermatasOfBars.push_back(std::move(fermatas));
    }
    if (groups.empty() || part.GetMidi().GetScore() == nullptr)
        return;

    // The stated line stays untouched while passages are added, and the moving one while fermatas
    // are, so each step computes from finished input and not from what its neighbours have just
    // written.
    const TempoLine stated = CollectStatedTempos(part);
    TempoLine moving = stated;
    std::vector<CMidiAccelerando*> lines;
    for (TempoGroup* group : groups) {
        if (group->GetKind() == CMidiNoteGroup::Kind::Accelerando)
            lines.push_back(static_cast<CMidiAccelerando*>(group));
    }
    AddTempoPassages(moving, std::move(lines), stated);
    TempoLine tempos = moving;
    for (const std::vector<CMidiFermata*>& fermatas : fermatasOfBars)
        AddFermatas(tempos, fermatas, moving);

    // The map is sorted by place, so each group receives its tempos in order, which PlaceEvents
    // needs to find the events it can keep.
    for (const auto& [moment, tempo] : tempos) {
        if (tempo.owner != nullptr)
            tempo.owner->wanted.emplace_back(moment, tempo.microseconds);
    }
    // Groups that want nothing are visited too, so that they drop the events of an earlier
    // rendering.
    for (TempoGroup* group : groups)
        group->PlaceEvents();
}

} // namespace vx
