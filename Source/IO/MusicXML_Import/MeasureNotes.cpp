#include "IO/MusicXML_Import/MeasureNotes.h"

#include "Score/Chunks/Notes/PitchSpelling.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <set>
#include <tuple>
#include <utility>

namespace vx::musicxml {

namespace {

constexpr int LargestTupletNumber = 512;
constexpr double RatioTolerance = 1e-5; // lengths that differ by less are the same
constexpr size_t DeepestTuplets = 6;

// Positions
constexpr int32_t RoomOfGrace = 4;  // itself and a marker on each side
constexpr int32_t RoomOfMoment = 8; // its markers, and a clef

// Tuplets

/// Follows the tuplets that are open in one voice.
class TupletStack
{
public:
    explicit TupletStack(std::vector<Tuplet>& tuplets) : tuplets(tuplets) {}

    void Add(Chord& chord)
    {
        Ratio total = chord.timeModification;
        if (!chord.tremoloType.empty() && total.actual % 2 == 0)
            total.actual /= 2;
        if (!total.Scales())
            open.clear();

        const auto lastStart = std::find_if(chord.tupletEnds.rbegin(), chord.tupletEnds.rend(),
                                            [](const TupletEnd& end) { return !end.stops; });
        for (const TupletEnd& end : chord.tupletEnds) {
            if (!end.stops && total.Scales())
                Start(end, total, &end == &*lastStart);
        }
        for (const auto& [number, index] : open)
            chord.tuplets.push_back(index);
        for (const TupletEnd& end : chord.tupletEnds) {
            if (end.stops)
                open.erase(end.number);
        }
    }

private:
    /// A note's time modification is the product of all its tuplets: the innermost one has what the others leave.
    void Start(const TupletEnd& start, Ratio total, bool isInnermost)
    {
        open.erase(start.number);
        double outer = 1;
        for (const auto& [number, index] : open)
            outer *= static_cast<double>(tuplets[index].ratio.actual) / tuplets[index].ratio.normal;
        const Ratio ratio = !isInnermost   ? start.shown
                            : open.empty() ? total
                                           : FindRatio(total.actual, total.normal * outer);
        if (!ratio.Scales() || open.size() >= DeepestTuplets)
            return;
        open[start.number] = tuplets.size();
        tuplets.push_back({ratio, start.hidden, start.hasBracket, start.below, start.showsBothNumbers});
    }

    std::vector<Tuplet>& tuplets;
    std::map<int, size_t> open; ///< By their numbers.
};

// Ornaments

/// Whether a sign makes more strokes of it than one.
bool IsOrnamented(const Chord& chord)
{
    constexpr ArticulationKind Ornaments[] = {ArticulationKind::Tremolo1,       ArticulationKind::Tremolo2,
                                              ArticulationKind::Tremolo3,       ArticulationKind::Tremolo4,
                                              ArticulationKind::Turn,           ArticulationKind::Mordent,
                                              ArticulationKind::InvertedMordent};
    return chord.hasTrill || !chord.tremoloType.empty() ||
           std::any_of(chord.marks.begin(), chord.marks.end(), [&](const Mark& mark) {
               return std::find(std::begin(Ornaments), std::end(Ornaments), mark.kind) != std::end(Ornaments);
           });
}

/// Whether hidden notes play some of an ornament: as long as its note lasts, and as high or a little beside it.
bool WritesOut(const Chord& hidden, const Chord& ornamented)
{
    constexpr int WidestStep = 3; // semitones
    const auto isNear = [](const Head& head, const Head& other) {
        return head.staff == other.staff && std::abs(head.GetKey() - other.GetKey()) <= WidestStep;
    };
    return ornamented.onset <= hidden.onset && hidden.GetEnd() <= ornamented.GetEnd() &&
           std::all_of(hidden.heads.begin(), hidden.heads.end(), [&](const Head& head) {
               return std::any_of(ornamented.heads.begin(), ornamented.heads.end(),
                                  [&](const Head& other) { return isNear(head, other); });
           });
}

// Stems

/// A chord, or all those of a beam: what turns together.
struct StemGroup
{
    std::vector<Chord*> chords;

    int GetVoice() const { return chords.front()->voice; }
    int GetStaff() const { return chords.front()->heads.front().staff; }
    int GetDirection() const { return chords.front()->stemDirection; }

    /// Not when it has notes on two staves, nor when its beam leads to another measure.
    bool CanTurn() const
    {
        const auto suits = [&](const Chord* chord) {
            return chord->stemDirection == GetDirection() &&
                   std::all_of(chord->heads.begin(), chord->heads.end(),
                               [&](const Head& head) { return head.staff == GetStaff(); });
        };
        return GetDirection() != 0 && std::all_of(chords.begin(), chords.end(), suits) &&
               (!chords.front()->beam ||
                (chords.front()->beamRole == "begin" && chords.back()->beamRole == "end" && chords.size() > 1));
    }
};

std::vector<StemGroup> GroupStems(std::vector<Chord>& chords)
{
    std::vector<StemGroup> groups;
    std::map<size_t, size_t> ofBeams;
    for (Chord& chord : chords) {
        if (chord.IsRest() || chord.IsGrace() || chord.hidden || chord.durationCode < duration::Half)
            continue;
        const size_t index = chord.beam ? ofBeams.emplace(*chord.beam, groups.size()).first->second : groups.size();
        groups.resize(std::max(groups.size(), index + 1));
        groups[index].chords.push_back(&chord);
    }
    return groups;
}

/// How two groups of different voices stand to each other, over all the time for which both sound on one staff.
struct Meeting
{
    bool meets = false;
    bool isOneChord = true; ///< They begin and end together, and have no flags.
    int height = 0;         ///< Above 0 when the first one is higher.
};

/// Returns the middle of its notes, doubled.
int HeightOf(const Chord& chord)
{
    const auto [low, high] = std::minmax_element(chord.heads.begin(), chord.heads.end(),
                                                 [](const Head& a, const Head& b) { return a.step < b.step; });
    return low->step + high->step;
}

Meeting FindMeeting(const StemGroup& group, const StemGroup& other)
{
    Meeting meeting;
    if (group.GetVoice() == other.GetVoice())
        return meeting;
    for (const Chord* chord : group.chords) {
        for (const Chord* with : other.chords) {
            if (chord->onset >= with->GetEnd() || with->onset >= chord->GetEnd() ||
                chord->heads.front().staff != with->heads.front().staff)
                continue;
            meeting.meets = true;
            meeting.height += HeightOf(*chord) - HeightOf(*with);
            meeting.isOneChord &= chord->onset == with->onset && chord->length == with->length &&
                                  std::max(chord->durationCode, with->durationCode) <= duration::Quarter;
        }
    }
    if (meeting.height == 0)
        meeting.height = group.GetVoice() < other.GetVoice() ? 1 : -1;
    return meeting;
}

/// Returns whether the stems lead into another voice whose stems do the same.
bool LeadsIntoOther(const StemGroup& group, const std::vector<StemGroup>& groups)
{
    return std::any_of(groups.begin(), groups.end(), [&](const StemGroup& other) {
        const Meeting meeting = FindMeeting(group, other);
        return meeting.meets && !meeting.isOneChord && meeting.height * group.GetDirection() < 0 &&
               other.GetDirection() == group.GetDirection();
    });
}

/// Not when it has the stems of a third voice behind it.
bool HasRoomToTurn(const StemGroup& group, const std::vector<StemGroup>& groups)
{
    return group.CanTurn() && std::none_of(groups.begin(), groups.end(), [&](const StemGroup& other) {
               const Meeting meeting = FindMeeting(group, other);
               return meeting.meets && meeting.height * group.GetDirection() > 0 &&
                      other.GetDirection() == -group.GetDirection();
           });
}

// Voices

/// The chords that one voice has so far, by their onsets. Grace notes come before the chord that they lead to.
class VoiceInTheMaking
{
public:
    bool HasRoomFor(const Chord& chord) const
    {
        if (chord.IsGrace())
            return true;
        const auto later = main.lower_bound(chord.onset);
        return (later == main.end() || later->first >= chord.GetEnd()) &&
               (later == main.begin() || std::prev(later)->second.GetEnd() <= chord.onset);
    }

    void Add(Chord chord)
    {
        if (chord.IsGrace())
            graces.push_back(std::move(chord));
        else
            main.emplace(chord.onset, std::move(chord));
    }

    bool JoinChord(const Chord& chord)
    {
        const auto found = main.find(chord.onset);
        if (found == main.end() || found->second.IsRest())
            return false;
        found->second.heads.insert(found->second.heads.end(), chord.heads.begin(), chord.heads.end());
        return true;
    }

    Voice Finish(Time measureLength)
    {
        Voice voice = std::move(graces);
        if (main.empty())
            return voice;
        voice.reserve(voice.size() + main.size() + 1);
        Time end = 0;
        for (auto& [onset, chord] : main) {
            FillGap(voice, end, onset);
            end = chord.GetEnd();
            voice.push_back(std::move(chord));
        }
        FillGap(voice, end, measureLength);
        std::stable_sort(voice.begin(), voice.end(), [](const Chord& a, const Chord& b) { return a.onset < b.onset; });
        return voice;
    }

private:
    /// What plain rests cannot fill gets a single one, which a hidden tuplet will bring to its length.
    static void FillGap(Voice& voice, Time from, Time to)
    {
        constexpr Time Shortest = TimeOfValue(duration::HundredTwentyEighth, 0);
        constexpr Time LongestPlainGap = 16 * QuarterTime;
        while (from < to) {
            const Time gap = to - from;
            Chord& rest = voice.emplace_back();
            rest.hidden = true;
            rest.onset = from;
            rest.durationCode = duration::Whole;
            while (rest.durationCode < duration::HundredTwentyEighth && TimeOfValue(rest.durationCode, 0) > gap)
                ++rest.durationCode;
            rest.length = gap % Shortest == 0 && gap <= LongestPlainGap ? TimeOfValue(rest.durationCode, 0) : gap;
            from += rest.length;
        }
    }

    std::map<Time, Chord> main;
    std::vector<Chord> graces;
};

} // namespace

int Head::GetKey() const { return KeyOfDiatonicStep(step) + alteration; }

bool Chord::TakesTie(const Head& from, Time end) const
{
    return end == onset && std::any_of(heads.begin(), heads.end(),
                                       [&](const Head& head) { return head.stopsTie && from.CanBeTiedTo(head); });
}

bool Chord::ReachesFrom(int otherStaff) const
{
    return std::all_of(heads.begin(), heads.end(),
                       [&](const Head& head) { return std::abs(head.staff - otherStaff) <= 1; });
}

Ratio FindRatio(double written, double played)
{
    const double wanted = played / written;
    Ratio best;
    double leastError = std::abs(1 / wanted - 1);
    for (int actual = 1; actual <= LargestTupletNumber && leastError > RatioTolerance; ++actual) {
        const double normal = std::clamp<double>(std::round(wanted * actual), 1, LargestTupletNumber);
        const double error = std::abs(normal / actual / wanted - 1);
        if (error < leastError - RatioTolerance / 2) {
            best = {actual, static_cast<int>(normal)};
            leastError = error;
        }
    }
    return best;
}

std::vector<Tuplet> FindTuplets(std::vector<Chord>& chords)
{
    std::vector<Tuplet> tuplets;
    std::map<int, TupletStack> stacks; // by voice
    for (Chord& chord : chords) {
        if (!chord.IsGrace())
            stacks.try_emplace(chord.voice, tuplets).first->second.Add(chord);
    }
    return tuplets;
}

void DropWrittenOutOrnaments(std::vector<Chord>& chords)
{
    const auto findOrnament = [&](const Chord& hidden) {
        return std::find_if(chords.begin(), chords.end(), [&](const Chord& chord) {
            return !chord.hidden && !chord.IsGrace() && IsOrnamented(chord) && WritesOut(hidden, chord);
        });
    };
    std::vector<size_t> dropped;
    for (const Chord& chord : chords) {
        const bool isOnlyHeard = chord.hidden && !chord.IsRest() && !chord.IsGrace() && chord.slurs.empty();
        const auto ornament = isOnlyHeard ? findOrnament(chord) : chords.end();
        if (ornament == chords.end())
            continue;
        ornament->wavyLines.insert(ornament->wavyLines.end(), chord.wavyLines.begin(), chord.wavyLines.end());
        dropped.push_back(static_cast<size_t>(&chord - chords.data()));
    }
    for (auto index = dropped.rbegin(); index != dropped.rend(); ++index)
        chords.erase(chords.begin() + static_cast<std::ptrdiff_t>(*index));
}

void TieLongerOnesOfUnisons(std::vector<Chord>& chords)
{
    Time barline = 0;
    for (const Chord& chord : chords)
        barline = std::max(barline, chord.GetEnd());
    const auto mayGoOn = [&](const Head& head, Time end, bool isSure) {
        return end == barline || std::any_of(chords.begin(), chords.end(), [&](const Chord& next) {
                   return next.onset == end &&
                          std::any_of(next.heads.begin(), next.heads.end(), [&](const Head& other) {
                              return (other.stopsTie || !isSure) && head.CanBeTiedTo(other);
                          });
               });
    };
    const auto findLonger = [&](const Head& head, const Chord& tied) -> Head* {
        for (Chord& chord : chords) {
            if (chord.onset != tied.onset || chord.length <= tied.length || !mayGoOn(head, chord.GetEnd(), true))
                continue;
            for (Head& other : chord.heads) {
                if (other.GetKey() == head.GetKey() && other.staff == head.staff && !other.startsTie)
                    return &other;
            }
        }
        return nullptr;
    };
    for (Chord& chord : chords) {
        for (Head& head : chord.heads) {
            const bool leadsNowhere = head.startsTie && !chord.IsGrace() && !mayGoOn(head, chord.GetEnd(), false);
            if (Head* longer = leadsNowhere ? findLonger(head, chord) : nullptr)
                std::swap(head.startsTie, longer->startsTie);
        }
    }
}

void TurnStemsApart(std::vector<Chord>& chords)
{
    const std::vector<StemGroup> groups = GroupStems(chords);
    const auto sideOf = [](const StemGroup& group) {
        return std::tuple(group.GetStaff(), group.GetVoice(), group.GetDirection());
    };
    std::vector<const StemGroup*> free;
    std::set<std::tuple<int, int, int>> turning;
    for (const StemGroup& group : groups) {
        if (!HasRoomToTurn(group, groups))
            continue;
        free.push_back(&group);
        if (LeadsIntoOther(group, groups))
            turning.insert(sideOf(group));
    }
    // Where the other voice pauses, its neighbour keeps to its side.
    free.erase(std::remove_if(free.begin(), free.end(),
                              [&](const StemGroup* group) { return turning.count(sideOf(*group)) == 0; }),
               free.end());
    for (const StemGroup* group : free) {
        for (Chord* chord : group->chords)
            chord->stemDirection = -chord->stemDirection;
    }
}

std::vector<SlurSpan> FindSlurs(const std::vector<Chord*>& chords, const OpenNumbers& openBefore)
{
    constexpr size_t None = SIZE_MAX;
    std::vector<SlurSpan> slurs;
    std::array<size_t, SpannerNumbers> open = {}; // their indices
    std::array<Chord*, SpannerNumbers> earlyStops = {};
    for (size_t number = 0; number < open.size(); ++number) {
        open[number] = openBefore[number] ? slurs.size() : None;
        if (openBefore[number])
            slurs.push_back({static_cast<int>(number) + 1});
    }
    for (Chord* chord : chords) {
        std::vector<SpannerEnd> ends = chord->slurs;
        std::stable_partition(ends.begin(), ends.end(),
                              [](const SpannerEnd& end) { return end.type == SpannerEnd::Stop; });
        for (const SpannerEnd& end : ends) {
            size_t& current = open[end.number - 1];
            Chord*& earlyStop = earlyStops[end.number - 1];
            if (end.type == SpannerEnd::Start) {
                const bool hasEnded = earlyStop != nullptr && earlyStop->onset > chord->onset;
                current = hasEnded ? None : slurs.size();
                slurs.push_back({end.number, chord, hasEnded ? earlyStop : nullptr, end.below});
                earlyStop = nullptr;
            }
            else if (current == None) {
                earlyStop = end.type == SpannerEnd::Stop ? chord : earlyStop;
            }
            else if (end.type == SpannerEnd::Stop) {
                slurs[std::exchange(current, None)].last = chord;
            }
            else {
                slurs[current].passed.push_back(chord);
            }
        }
    }
    return slurs;
}

std::vector<Voice> ArrangeVoices(std::vector<Chord> chords, size_t mostVoices, Time measureLength)
{
    // The voices of the file keep their order, but those that show nothing come last. Two that are at home on the staff
    // have its upper and its lower place, whoever else comes there.
    std::set<int> shown;
    std::set<int> atHome;
    for (const Chord& chord : chords) {
        if (chord.hidden || chord.IsGrace())
            continue;
        shown.insert(chord.voice);
        if (!chord.isAway)
            atHome.insert(chord.voice);
    }
    const auto orderOf = [&](const Chord& chord) {
        return std::tuple(shown.count(chord.voice) == 0, atHome.size() > 1 && atHome.count(chord.voice) == 0,
                          chord.voice);
    };
    std::map<std::tuple<bool, bool, int>, size_t> places;
    for (const Chord& chord : chords) {
        if (!chord.isGuest)
            places.emplace(orderOf(chord), 0);
    }
    size_t count = 0;
    for (auto& [order, place] : places)
        place = count++;

    std::vector<VoiceInTheMaking> voices(mostVoices);
    std::vector<Chord*> leftOver;
    for (Chord& chord : chords) {
        const size_t place = chord.isGuest ? mostVoices - 1 : places[orderOf(chord)];
        if (place < mostVoices && voices[place].HasRoomFor(chord))
            voices[place].Add(std::move(chord));
        else if (!chord.hidden || !chord.IsRest())
            leftOver.push_back(&chord);
    }
    for (Chord* chord : leftOver) {
        const auto free = std::find_if(voices.begin(), voices.end(),
                                       [&](const VoiceInTheMaking& voice) { return voice.HasRoomFor(*chord); });
        if (free != voices.end()) {
            free->Add(std::move(*chord));
            continue;
        }
        for (auto voice = voices.rbegin(); voice != voices.rend() && !chord->hidden; ++voice) {
            if (voice->JoinChord(*chord))
                break;
        }
    }

    std::vector<Voice> finished;
    for (VoiceInTheMaking& voice : voices)
        finished.push_back(voice.Finish(measureLength));
    return finished;
}

// The grid

void MeasureGrid::Spread(Time measureLength)
{
    length = measureLength;
    const auto roomOf = [](const Moment& moment) { return RoomOfMoment + double{RoomOfGrace} * moment.graceCount; };
    double needed = RoomOfMoment;
    for (const auto& [time, moment] : moments)
        needed += roomOf(moment);
    const double squeeze = std::min(MeasureWidth / needed, 1.0);
    const double free = MeasureWidth - needed * squeeze;
    const auto span = static_cast<double>(std::max(measureLength, moments.empty() ? 1 : moments.rbegin()->first) + 1);

    double taken = 0;
    for (auto& [time, moment] : moments) {
        taken += roomOf(moment) * squeeze;
        moment.position = static_cast<int32_t>(taken + free * static_cast<double>(time) / span);
    }
}

int32_t MeasureGrid::TakeGracePosition(Time time)
{
    Moment& moment = moments.at(time);
    return std::max(moment.position - RoomOfGrace * (moment.graceCount - moment.gracesTaken++), 1);
}

int32_t MeasureGrid::GetClefPosition(Time time) const
{
    const Moment& moment = moments.at(time);
    return std::max(moment.position - RoomOfGrace * (moment.graceCount + 1), 1);
}

int32_t MeasureGrid::GetPositionBefore(Time time) const
{
    const auto moment = moments.find(time);
    const int32_t before = moment == moments.begin() ? 0 : std::prev(moment)->second.position;
    return std::max((before + GetClefPosition(time)) / 2, before + 1);
}

} // namespace vx::musicxml
