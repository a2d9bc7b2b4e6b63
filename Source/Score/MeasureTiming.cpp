// When the events of a measure begin, whether its voices add up, and how times and positions answer to each other.

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ScoreMidiLink.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/TimedVoice.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <limits>
#include <numeric>
#include <optional>
#include <utility>

namespace vx {

namespace {

using Events = std::vector<CVerticalEventChunk*>;

constexpr int VoiceCount = CVerticalEventChunk::VoiceCount;
constexpr int32_t LengthTolerance = 4;     // duration units; the lengths in tuplets are rounded down
constexpr int64_t LatestTime = 1 << 30;    // duration units; later events of a damaged measure all stand here
constexpr int64_t MostDivisions = 1 << 20; // of a quarter note; finer values are rounded
constexpr int32_t Unplaced = -1;           // the time of a grace event that has no room before its chord

int32_t Bounded(int64_t time) { return static_cast<int32_t>(std::min(time, LatestTime)); }

/// The lengths in a tuplet are rounded down, so its last note would end just before the beat, and the notes behind it
/// would no longer begin with those of other voices and staves.
int64_t EndOf(int64_t start, int32_t length)
{
    constexpr int64_t Shortest = DurationLength(duration::HundredTwentyEighth, 0);
    constexpr int64_t MostRoundedAway = 24;
    const int64_t end = start + length;
    const int64_t lacking = (Shortest - end % Shortest) % Shortest;
    return lacking <= MostRoundedAway ? end + lacking : end;
}

/// Gives main events their times, one after the other: each voice goes on where it has ended.
class VoiceClock
{
public:
    explicit VoiceClock(int32_t longestRest) : longestRest(longestRest) {}

    void Time(CVerticalEventChunk& event)
    {
        const int32_t onset = FindOnset(event);
        int32_t restStart = onset;
        bool onlyLongRests = true;
        for (int voice = 0; voice < VoiceCount; ++voice) {
            const CDurationChunk* chunk = event.GetVoiceChunk(voice);
            if (chunk == nullptr)
                continue;
            if (chunk->IsLongRest()) {
                restStart = ends[voice];
                ends[voice] = Bounded(EndOf(restStart, std::min(chunk->GetLength(true), longestRest)));
            }
            else {
                onlyLongRests = false;
                ends[voice] = Bounded(EndOf(onset, chunk->GetLength(true)));
            }
        }
        event.SetTime(onlyLongRests ? restStart : onset);
        if (!onlyLongRests)
            anchor = &event;
    }

    int32_t GetEnd() const { return *std::max_element(ends.begin(), ends.end()); }
    int32_t GetEnd(int voice) const { return ends[voice]; }

private:
    int32_t FindOnset(const CVerticalEventChunk& event) const
    {
        int32_t onset = 0;
        for (int voice = 0; voice < VoiceCount; ++voice) {
            if (event.GetVoiceChunk(voice) != nullptr)
                onset = std::max(onset, ends[voice]);
        }
        // A voice that enters late does so when the first voice of the event before has ended.
        if (anchor != nullptr && onset <= anchor->GetTime())
            onset = Bounded(EndOf(anchor->GetTime(), anchor->GetShortestLength(true)));
        return onset;
    }

    const int32_t longestRest;
    std::array<int32_t, VoiceCount> ends = {};
    const CVerticalEventChunk* anchor = nullptr; ///< the last event with more than long rests
};

int32_t WrittenTime(const CVerticalEventChunk& event) { return event.GetTime() - event.GetTimeShift(); }

/// Places the grace notes of one voice, one after the other. Appoggiaturas sound on the beat and delay their chord, by
/// half of its length at most. Others sound before it, in the last half of what comes before them at most: those with a
/// stroke, those behind the last chord of a bar, or before a rest, and those that close a trill. On the first beat of a
/// bar these also delay their chord, but hardly: nobody wants to hear the main stroke of a flam late.
class GracePlacer
{
public:
    /// The voice ends there, when nothing of it follows on the grace notes.
    GracePlacer(int voice, int32_t end) : voice(voice), end(end) {}

    void Run(const Events& events)
    {
        for (CVerticalEventChunk* event : events) {
            const CDurationChunk* chunk = event->GetVoiceChunk(voice);
            if (event->IsGrace()) {
                if (chunk != nullptr && event->NextVoiceChunk(nullptr) == chunk)
                    group.push_back(event);
                continue;
            }
            const auto voices = event->CollectVoices();
            if (chunk == nullptr &&
                std::all_of(voices.begin(), voices.end(), [](const auto* other) { return other->IsLongRest(); }))
                continue;
            if (!group.empty())
                PlaceBefore(*event);
            group.clear();
            if (chunk != nullptr) {
                previous = chunk;
                previousStart = WrittenTime(*event);
            }
        }
        if (!group.empty())
            PlaceUntil(end);
    }

private:
    void PlaceBefore(CVerticalEventChunk& main) const
    {
        const CDurationChunk* next = main.GetVoiceChunk(voice);
        const bool leadsToChord = next != nullptr ? next->HoldsNotes() : main.GetNoteCount() != 0;
        const bool hasAppoggiatura = std::any_of(group.begin(), group.end(), [](const auto* event) {
            return event->GetGraceKind() == CVerticalEventChunk::Appoggiatura;
        });
        const bool closesTrill = group.size() > 1 && previous != nullptr && !previous->GetSpanners(tags::Trill).empty();
        const int32_t start = WrittenTime(main);
        if (start > 0 && (closesTrill || !(hasAppoggiatura && leadsToChord)))
            return PlaceUntil(start);

        constexpr int32_t LongestCrushed = DurationLength(duration::SixtyFourth, 0);
        constexpr int32_t LongestCrushedGroup = DurationLength(duration::ThirtySecond, 0);
        const auto count = static_cast<int32_t>(group.size());
        int32_t mostEach = main.GetShortestLength(true) / 2 / count;
        if (!hasAppoggiatura)
            mostEach = std::min({mostEach, LongestCrushed, LongestCrushedGroup / count});
        int32_t time = start;
        for (CVerticalEventChunk* event : group) {
            event->SetTime(time);
            time = Bounded(int64_t{time} + std::min(event->GetLength(false), mostEach));
        }
        if (time > main.GetTime()) {
            main.SetTime(time);
            main.SetTimeShift(time - start);
        }
    }

    void PlaceUntil(int32_t time) const
    {
        if (time <= 0)
            return;
        const int32_t mostEach = std::max(time - previousStart, 0) / 2 / static_cast<int32_t>(group.size());
        for (auto event = group.rbegin(); event != group.rend(); ++event) {
            time -= std::min((*event)->GetLength(false), mostEach);
            (*event)->SetTime(time);
        }
    }

    const int voice;
    const int32_t end;
    Events group;                             ///< What has been found since the last main event.
    const CDurationChunk* previous = nullptr; ///< the last chord or rest of the voice
    int32_t previousStart = 0;
};

/// Follows where each voice of a measure ends, by what is written in it.
class VoiceEnds
{
public:
    explicit VoiceEnds(int32_t measureLength) : measureLength(measureLength) {}

    /// False when a voice has a gap before the event, or has not ended yet.
    bool Add(const CVerticalEventChunk& event)
    {
        ++eventCount;
        const int64_t start = event.GetTime() - event.GetTimeShift();
        for (int voice = 0; voice < VoiceCount; ++voice) {
            const CDurationChunk* chunk = event.GetVoiceChunk(voice);
            if (chunk == nullptr)
                continue;
            std::optional<int64_t>& end = ends[voice];
            // A whole rest lasts as long as the measure, also where only one of its voices is silent.
            const bool restsThroughout = !end && chunk->IsLongRest() && chunk->GetDurationCode() == duration::Whole;
            const int32_t length =
                restsThroughout ? std::min(chunk->GetLength(true), measureLength) : chunk->GetLength(true);
            // One rest serves all voices that pause together.
            const bool servesAll =
                voice == 0 && chunk->tag == tags::Rest && event.CountVoices() == 1 && AllEndWithFirst();
            if (chunk->IsLongRest()) {
                hasWholeRest |= restsThroughout;
                const int64_t restStart = end.value_or(0);
                if (servesAll) {
                    SetAll(restStart);
                    sharedRest = {restStart, EndOf(restStart, length)};
                }
                end = EndOf(restStart, length);
            }
            else if (servesAll) {
                end = start;
                SetAll(EndOf(start, length));
            }
            else if (end && !Reaches(*end, start)) {
                return false;
            }
            else {
                end = EndOf(start, length);
            }
        }
        return true;
    }

    bool AllReach(int32_t length) const
    {
        const bool restsThroughout = eventCount == 1 && hasWholeRest; // whatever the metre is
        return restsThroughout || std::all_of(ends.begin(), ends.end(), [&](const std::optional<int64_t>& end) {
                   return !end || Reaches(*end, length, LengthTolerance);
               });
    }

private:
    /// Whether a voice that has ended at one time may go on at the other.
    bool Reaches(int64_t end, int64_t time, int32_t tolerance = 0) const
    {
        return std::abs(end - time) <= tolerance ||
               (end == sharedRest.start && std::abs(sharedRest.end - time) <= tolerance);
    }

    bool AllEndWithFirst() const
    {
        return std::all_of(ends.begin(), ends.end(),
                           [&](const auto& end) { return !end || (ends[0] && Reaches(*end, *ends[0])); });
    }

    void SetAll(int64_t time)
    {
        for (std::optional<int64_t>& end : ends)
            end = end ? time : end;
    }

    struct SharedRest
    {
        int64_t start = -1;
        int64_t end = -1;
    };

    const int32_t measureLength;
    std::array<std::optional<int64_t>, VoiceCount> ends;
    SharedRest sharedRest; ///< A long one. The other voices have paused with it, or go on beside it.
    int eventCount = 0;
    bool hasWholeRest = false;
};

/// An event, or an end of the measure.
struct TimedPosition
{
    int64_t time;
    int32_t position;

    static TimedPosition Of(const CVerticalEventChunk& event) { return {event.GetTime(), event.GetPosition()}; }
};

} // namespace

void CMeasure::UpdateTiming()
{
    TimeEvents();
    if (bar->CheckLengths())
        GetSystemManager().RenumberBars(GetIndex());
}

void CMeasure::TimeEvents()
{
    const Events events = CollectVerticalEvents();
    VoiceClock clock(GetTimeSignature() == nullptr ? std::numeric_limits<int32_t>::max() : GetMeasureLength());
    for (CVerticalEventChunk* event : events) {
        event->SetTimeShift(0);
        if (event->IsGrace())
            event->SetTime(Unplaced);
        else
            clock.Time(*event);
    }
    contentLength = clock.GetEnd();
    ForgetContents(); // Somebody may have asked too early.
    FindContents();   // Layouts will ask, and now all events are in the processor's cache.
    if (std::none_of(events.begin(), events.end(), std::mem_fn(&CVerticalEventChunk::IsGrace)))
        return;
    const bool hasMetre = GetTimeSignature() != nullptr && bar->FollowsMetre();
    int32_t end = hasMetre ? std::min(contentLength, GetMeasureLength()) : contentLength;
    if (contentLength == 0) // They lead to notes of another staff.
        end = static_cast<int32_t>(int64_t{GetMeasureLength()} * events.back()->GetPosition() / MeasureWidth);
    for (int voice = 0; voice < VoiceCount; ++voice) {
        const int32_t voiceEnd = clock.GetEnd(voice);
        GracePlacer(voice, voiceEnd == 0 ? end : std::min(voiceEnd, end)).Run(events);
    }
}

std::vector<TimedVoice> TimeVoices(const CMeasure& measure)
{
    std::vector<TimedVoice> voices;
    std::array<int32_t, VoiceCount> ends = {};
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (CDurationChunk* chunk : event->IsGrace() ? std::vector<CDurationChunk*>() : event->CollectVoices()) {
            int32_t& end = ends[chunk->GetVoice()];
            // A long rest may be written in the middle of its time, and a whole one lasts as long as the measure.
            const bool isLongRest = chunk->IsLongRest();
            const int32_t start = isLongRest ? end : event->GetTime() - event->GetTimeShift();
            const int32_t length = chunk->GetLength(true);
            end = Bounded(EndOf(start, isLongRest ? std::min(length, measure.GetMeasureLength()) : length));
            voices.push_back({chunk, start, end});
        }
    }
    return voices;
}

std::vector<RestValue> SplitIntoRests(int32_t start, int32_t end)
{
    std::vector<RestValue> rests;
    while (true) {
        int32_t code = duration::Whole;
        while (code <= duration::HundredTwentyEighth &&
               (start % DurationLength(code, 0) != 0 || start + DurationLength(code, 0) > end + TimedVoice::Tolerance))
            ++code;
        if (code > duration::HundredTwentyEighth)
            return rests;
        rests.push_back({start, code});
        start += DurationLength(code, 0);
    }
}

CMeasure::VoiceFit CMeasure::CheckVoiceLengths(int32_t expectedLength) const
{
    VoiceEnds ends(expectedLength);
    for (const auto& chunk : chunks) {
        const auto* event =
            chunk->tag == tags::VerticalEvent ? static_cast<CVerticalEventChunk*>(chunk.get()) : nullptr;
        if (event != nullptr && !event->IsGrace() && !ends.Add(*event))
            return VoiceFit::Broken;
    }
    return ends.AllReach(expectedLength) ? VoiceFit::Fits : VoiceFit::WrongLength;
}

/// Never 0. It is the same for music that has been moved up or down as a whole, together with its key.
uint32_t CMeasure::DigestOfMusic() const
{
    constexpr uint32_t FnvPrime = 16777619;
    uint32_t digest = 1;
    const auto add = [&](int32_t value) { digest = (digest ^ uint32_t(value)) * FnvPrime; };
    std::optional<int32_t> first;
    CKeySignatureChunk::Alterations inKey = {};
    if (keySignature != nullptr)
        keySignature->FillAccidentals(inKey);
    for (const CVerticalEventChunk* event : CollectVerticalEvents())
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            add(event->IsGrace() ? -1 : event->GetTime());
            add(chunk->GetLength(true));
            for (const CNoteBaseChunk* note = chunk->GetFirstNote(); note != nullptr; note = chunk->GetNextNote(note)) {
                const int32_t position = note->GetParam(CNoteBaseChunk::PositionParam);
                first = first.value_or(position);
                add(position - *first);
                if (const auto* head = dynamic_cast<const CNoteChunk*>(note))
                    add(head->ComputeAlteration() - inKey[head->ComputeDiatonicStep() % StepsInOctave]);
            }
        }
    return (digest >> (32 - DoubtBits)) | 1;
}

bool CMeasure::IsDoubtful() const { return doubt != 0 && doubt == DigestOfMusic(); }

void CMeasure::SetDoubtful() { doubt = DigestOfMusic(); }

static int64_t CommonDivisions(int64_t divisions, int64_t other)
{
    const int64_t finer = std::lcm(divisions, std::min(other, MostDivisions));
    return finer <= MostDivisions ? finer : divisions;
}

int32_t CPart::GetDivisions() const
{
    int64_t divisions = 1;
    for (const auto& bar : systemManager->GetSystems()) {
        for (const auto& measure : bar->GetMeasures())
            divisions = CommonDivisions(divisions, measure->GetDurationDivisions());
    }
    return static_cast<int32_t>(divisions);
}

int32_t CMeasure::GetDurationDivisions() const
{
    int64_t divisions = 1;
    for (const CDurationChunk* chunk = nullptr; (chunk = GetNextReadingChunk(chunk)) != nullptr;)
        divisions = CommonDivisions(divisions, chunk->GetTimeUnit());
    return static_cast<int32_t>(divisions);
}

// Times and positions

int32_t CMeasure::TimeToPosition(int32_t time) const
{
    const Events events = CollectVerticalEvents();
    TimedPosition before = {0, 0};
    for (auto event = events.begin(); event != events.end() && (*event)->GetTime() <= time; ++event)
        before = TimedPosition::Of(**event);
    TimedPosition after = {GetMeasureLength(), MeasureWidth};
    for (auto event = events.rbegin(); event != events.rend() && (*event)->GetTime() >= time; ++event)
        after = TimedPosition::Of(**event);

    if (after.time <= before.time)
        return static_cast<int32_t>((int64_t{before.position} + after.position) / 2);
    const double share = static_cast<double>(time - before.time) / static_cast<double>(after.time - before.time);
    return before.position + static_cast<int32_t>(share * (after.position - before.position));
}

int32_t CMeasure::TimeToSymbolPosition(int32_t time) const
{
    TimedPosition before = {0, 0};
    TimedPosition after = {GetMeasureLength(), MeasureWidth};
    for (const CVerticalEventChunk* event : CollectVerticalEvents()) {
        if (event->GetTime() >= time) {
            after = TimedPosition::Of(*event);
            break;
        }
        before = TimedPosition::Of(*event);
    }
    if (before.time == after.time)
        return 0;
    const int64_t offset = (time - before.time) * (after.position - before.position) / (after.time - before.time);
    return Bounded(std::max<int64_t>(before.position + offset, 0));
}

CVerticalEventChunk* CMeasure::FindVerticalEventAtTime(int32_t time, bool backwards) const
{
    CVerticalEventChunk* found = nullptr;
    for (CVerticalEventChunk* event : CollectVerticalEvents()) {
        if (event->GetTime() == time && (backwards || found == nullptr))
            found = event;
    }
    return found;
}

CVerticalEventChunk* CMeasure::FindVerticalEventAtFraction(double fraction, bool backwards) const
{
    return FindVerticalEventAtTime(static_cast<int32_t>(std::ceil(GetMeasureLength() * fraction)), backwards);
}

// The bar

void CSystem::UpdateTiming()
{
    for (const auto& measure : measures) {
        if (measure != nullptr)
            measure->TimeEvents();
    }
    if (CheckLengths())
        manager->RenumberBars(GetIndex());
}

void CSystem::CatchUpTiming()
{
    if (TimeChangedMeasures())
        manager->RenumberBars(GetIndex());
}

bool CSystem::TimeChangedMeasures()
{
    bool anyChanged = false;
    for (const auto& measure : measures) {
        if (measure == nullptr || measure->waitsIn == nullptr)
            continue;
        measure->TimeEvents();
        anyChanged = true;
    }
    return anyChanged && CheckLengths();
}

bool CSystem::CheckLengths()
{
    std::vector<CMeasure*> present;
    int32_t longest = 0;
    const int32_t formerLength = std::exchange(contentLength, 0);
    for (const auto& measure : measures) {
        if (measure == nullptr)
            continue;
        present.push_back(measure.get());
        longest = std::max(longest, measure->GetContentLength());
        // One whole rest lasts as long as the bar does, whatever that is.
        if (measure->GetWholeMeasureRest() == nullptr)
            contentLength = std::max(contentLength, measure->GetContentLength());
    }
    if (contentLength == 0)
        contentLength = longest;
    const bool changesNumbers = contentLength != formerLength && IsAtRepeat() && params[FollowMetre] == 0;
    // It may also have grown by an ossia, which nobody plays.
    if (contentLength != formerLength && !FollowsMetre())
        IScoreMidiLink::Tell(&IScoreMidiLink::BarChanged, *this);

    // Without a metre the staves can only be held against each other, and nobody knows which of them is wrong.
    const bool hasMetre = timeSignature != nullptr && FollowsMetre();
    bool staffAboveIsWrong = false;
    bool stavesDiffer = false;
    for (CMeasure* measure : present) {
        auto fit = CMeasure::VoiceFit::Fits;
        const bool isChecked = !measure->GetStaff().IsOssia() && !measure->RepeatsLast() && multiRestCount == 0;
        if (isChecked && !hasMetre && staffAboveIsWrong)
            fit = CMeasure::VoiceFit::Broken;
        else if (isChecked)
            fit = measure->CheckVoiceLengths(hasMetre ? measure->GetMeasureLength() : contentLength);
        measure->durationError = fit != CMeasure::VoiceFit::Fits;
        staffAboveIsWrong |= measure->durationError;
        stavesDiffer |= !hasMetre && fit == CMeasure::VoiceFit::WrongLength;
    }
    for (CMeasure* measure : present)
        measure->durationError |= stavesDiffer;
    return changesNumbers;
}

bool CSystem::AnyDurationError() const
{
    return std::any_of(measures.begin(), measures.end(),
                       [](const auto& measure) { return measure->HasDurationError(); });
}

} // namespace vx
