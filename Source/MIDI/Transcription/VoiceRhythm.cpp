/*
 * Turns the played times of a passage into written values and tuplets. The planner first merges
 * nearly equal starts, ends and cuts into onsets. From these it finds even tuplets, and then
 * triplets around onsets that are still off the plain grid. Writing comes last, because the groups
 * found decide how times are snapped and how long a written unit lasts. It cuts the passage
 * wherever something changes, and splits each stretch into values.
 */
#include "MIDI/Transcription/VoiceRhythm.h"

#include "Score/ScoreUnits.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

namespace vx::rhythm {

namespace {

constexpr int32_t UnitsOfBreve = 1024;
// This comes to 4 units, a 128th note.
constexpr int32_t UnitsOfShortest = ShortestTime / Unit;
constexpr int32_t MostWrittenDots = 3;

struct TupletRatio
{
    int actual;
    int normal;
};
// FindEvenTuplet needs them in rising order of actual, since it gives up at the first that has too
// few onsets left.
constexpr TupletRatio TupletRatios[] = {{3, 2}, {5, 4}, {7, 4}};

// Written values. Lengths are units here.

struct Value
{
    int32_t code;
    int32_t dots;
    int32_t length;
};

/// Its highest bit is the value, and the bits that follow without a gap are dots.
Value LongestValueIn(int32_t length)
{
    Value value = {duration::Breve, 0, UnitsOfBreve};
    // Each halving adds one to the code, so the codes must follow one another from the breve down.
    // A length below the shortest value would still get that value; SplitAtBeats returns before
    // that can happen.
    while (value.length > length && value.length > UnitsOfShortest)
        value = {value.code + 1, 0, value.length / 2};
    // 448 units are 256 + 128 + 64, a half note with two dots. For 320 the missing 128 ends the
    // loop at a plain half, and the caller writes the other 64.
    for (int32_t dot = value.length / 2; value.length + dot <= length && dot >= UnitsOfShortest; dot /= 2) {
        if (value.dots < MostWrittenDots)
            value = {value.code, value.dots + 1, value.length + dot};
    }
    return value;
}

/// A length that one value has stays whole, also across a beat.
void SplitAtBeats(int32_t start, int32_t length, int32_t beat, std::vector<Value>& values)
{
    // Ends the recursion, and passes over the empty parts that the splits below produce.
    if (length < UnitsOfShortest)
        return;
    const int32_t end = start + length;
    const int32_t firstBeat = (start + beat - 1) / beat * beat;
    const int32_t lastBeat = end / beat * beat;
    const int32_t halfBeat = std::max(beat / 2, UnitsOfShortest);
    const Value longest = LongestValueIn(length);
    // The longest value goes first when it fills the length, when both ends are on beats, or when
    // the beat can't be halved further.
    if (longest.length == length || (firstBeat == start && lastBeat == end) || beat == UnitsOfShortest) {
        values.push_back(longest);
        SplitAtBeats(start + longest.length, length - longest.length, beat, values);
    }
    else if (firstBeat > lastBeat) {
        // No beat lies within the stretch or at its ends, so a finer one has to be found.
        SplitAtBeats(start, length, halfBeat, values);
    }
    else {
        // With a beat of 128, 320 units from 64 on are no single value. They become 64 up to the
        // beat at 128, then 256 up to 384, and nothing is left for the last part.
        SplitAtBeats(start, firstBeat - start, halfBeat, values);
        SplitAtBeats(firstBeat, lastBeat - firstBeat, halfBeat, values);
        SplitAtBeats(lastBeat, end - lastBeat, halfBeat, values);
    }
}

Time RoundTo(double time, Time step) { return static_cast<Time>(std::lround(time / step)) * step; }

class VoicePlanner
{
public:
    explicit VoicePlanner(const Passage& passage)
        : passage(passage), tolerance(std::max(passage.tick, ShortestTime / 2.0) + 1)
    {
        std::set<double> all = {static_cast<double>(passage.start), static_cast<double>(passage.end)};
        for (const Span& note : passage.notes)
            all.insert({Limit(note.start), Limit(note.end)});
        for (const double cut : passage.cuts)
            all.insert(Limit(cut));
        for (const double time : all) {
            // Times merge only when they are within both 1.5 ticks and the tolerance. With a tick
            // of 28, times 30 apart become one onset, and times 56 apart stay two. Each is
            // compared with the last onset kept, so a chain of close times can't drift.
            if (onsets.empty() || time - onsets.back() > 1.5 * passage.tick || !IsNear(time, onsets.back()))
                onsets.push_back(time);
        }
    }

    Notation Run()
    {
        for (size_t first = 0; first < onsets.size(); ++first)
            FindEvenTuplet(first);
        for (const double time : onsets) {
            if (!IsStraight(time) && FindGroup(time) == nullptr)
                FindTripletAround(time);
        }
        return Write();
    }

private:
    /// A tuplet, and the grid of the notes in it.
    struct Group : Tuplet
    {
        Time step;
    };

    double Limit(double time) const { return std::clamp<double>(time, passage.start, passage.end); }
    bool IsNear(double a, double b) const { return std::abs(a - b) <= tolerance; }

    /// On a 64th, but for what the ticks have rounded away.
    bool IsStraight(double time) const
    {
        // A third of a quarter note is at 4480, which is 280 from the nearest 64th at 4200, and so
        // isn't straight whatever the tick.
        return std::abs(time - RoundTo(time, 2 * ShortestTime)) < std::min(passage.tick, ShortestTime / 2.0);
    }

    // Tuplets

    const Group* FindGroup(double time) const
    {
        const auto found = std::find_if(groups.begin(), groups.end(),
                                        [&](const Group& group) { return time >= group.start && time < group.end; });
        return found == groups.end() ? nullptr : &*found;
    }

    /// Returns the plain value of which a tuplet has notes of this length.
    std::optional<Time> DetectTupletValue(double length, TupletRatio ratio) const
    {
        // A length of 4480 gives 6720, an eighth, as 6720 * 2 / 3 is 4480. Where the tolerance
        // admits several values, the shortest is taken.
        for (Time value = 2 * ShortestTime; value <= WholeTime; value *= 2) {
            if (IsNear(length, static_cast<double>(value) * ratio.normal / ratio.actual))
                return value;
        }
        return std::nullopt;
    }

    /// It is taken when it lies in the passage beside the others, and all that begins in it does so on its grid.
    bool TryGroup(const Group& group)
    {
        const auto overlaps = [&](const Group& other) { return other.start < group.end && group.start < other.end; };
        // Onsets at the borders or outside don't count. One just before the end may round to the
        // end.
        const auto fits = [&](double time) {
            return time <= group.start || time >= group.end ||
                   IsNear(time - group.start, RoundTo(time - group.start, group.step));
        };
        const bool isTaken = group.start >= passage.start && group.end <= passage.end &&
                             std::none_of(groups.begin(), groups.end(), overlaps) &&
                             std::all_of(onsets.begin(), onsets.end(), fits);
        if (isTaken)
            groups.push_back(group);
        return isTaken;
    }

    /// So many chords or rests of one length, from this onset on.
    void FindEvenTuplet(size_t first)
    {
        for (const auto [actual, normal] : TupletRatios) {
            if (!IsStraight(onsets[first]) || first + actual >= onsets.size())
                return;
            const auto begin = onsets.begin() + static_cast<ptrdiff_t>(first);
            // This is only the average length; TryGroup checks each onset against the grid.
            const std::optional<Time> value = DetectTupletValue((begin[actual] - *begin) / actual, {actual, normal});
            const Time start = RoundTo(*begin, ShortestTime);
            // The last onset must also meet the exact end, and at least one must be off the 64ths,
            // or the run stays plain notes.
            if (value && IsNear(begin[actual], start + *value * normal) &&
                !std::all_of(begin, begin + actual, [&](double time) { return IsStraight(time); }) &&
                TryGroup({{start, start + *value * normal, actual, normal}, *value * normal / actual}))
                return;
        }
    }

    /// For a triplet with rests or unequal notes: first the one that a note at this time suggests, then a beat's.
    void FindTripletAround(double time)
    {
        std::vector<Time> lengths;
        for (const Span& note : passage.notes) {
            // Three such notes fill two plain values, hence twice the value as the length of the
            // group.
            const std::optional<Time> value = DetectTupletValue(note.end - note.start, TupletRatios[0]);
            if (value && (IsNear(note.start, time) || IsNear(note.end, time)))
                lengths.push_back(2 * *value);
        }
        std::sort(lengths.begin(), lengths.end());
        lengths.insert(lengths.end(), {WholeTime / 4, WholeTime / 8, WholeTime / 16, WholeTime / 2});

        constexpr Time FinestStep = WholeTime / 48;
        for (const Time length : lengths) {
            // Groups begin at multiples of their length counted from time 0, not from the start of
            // the passage. For 17920 and a quarter's length of 13440 that is 13440.
            const Time start = static_cast<Time>(time / length) * length;
            // Thirds are tried before sixths, so the finer grid is used only when the coarser
            // fails. Nothing goes below 1120, a triplet 32nd.
            for (Time step = length / 3; step >= std::max(FinestStep, length / 6); step /= 2) {
                if (TryGroup({{start, start + length, 3, 2}, step}))
                    return;
            }
        }
    }

    // Writing

    Time StepAt(double time) const { return FindGroup(time) != nullptr ? FindGroup(time)->step : ShortestTime; }

    // The played time chooses the group, whose grid counts from its own start. Elsewhere the grid
    // is that of 128ths from time 0.
    Time Snap(double time) const
    {
        time = Limit(time);
        const Time origin = FindGroup(time) != nullptr ? FindGroup(time)->start : 0;
        return std::clamp(origin + RoundTo(time - origin, StepAt(time)), passage.start, passage.end);
    }

    Notation Write() const
    {
        std::set<Time> edges = {passage.start, passage.end};
        std::vector<std::pair<Time, Time>> notes;
        for (const Span& note : passage.notes) {
            // However short it was played, it gets the shortest value.
            const Time start = std::min(Snap(note.start), passage.end - StepAt(passage.end - 1));
            // Without a tuplet, a note from 100 to 150 has both ends at 0, and so lasts until 420.
            // The order stays that of the passage, as pieces refer to notes by index.
            notes.emplace_back(start, std::max(Snap(note.end), start + StepAt(start)));
            edges.insert({notes.back().first, notes.back().second});
        }
        for (const double cut : passage.cuts)
            edges.insert(Snap(cut));

        Notation notation;
        for (const Group& group : groups) {
            // No stretch may cross the border of a tuplet, since WriteStretch takes its unit from
            // the start alone.
            edges.insert({group.start, group.end});
            notation.tuplets.push_back(group);
        }
        for (auto edge = edges.begin(); std::next(edge) != edges.end(); ++edge) {
            std::vector<size_t> sounding;
            for (size_t i = 0; i < notes.size(); ++i) {
                // A note that ends at this edge no longer sounds. With none sounding, the stretch
                // becomes a rest.
                if (notes[i].first <= *edge && *edge < notes[i].second)
                    sounding.push_back(i);
            }
            WriteStretch(*edge, *std::next(edge), sounding, notation.pieces);
        }
        return notation;
    }

    /// Rests are split at whole notes, then at halves and so on; notes at the beats.
    void WriteStretch(Time start, Time end, const std::vector<size_t>& sounding, std::vector<Piece>& pieces) const
    {
        const Group* group = FindGroup(start);
        const Time origin = group != nullptr ? group->start : 0;
        // In a triplet a unit lasts 70 instead of 105, so a written eighth of 64 units takes 4480.
        // Time's factors of 3, 5 and 7 keep this whole for each ratio.
        const Time unit = group != nullptr ? Unit * group->normal / group->actual : Unit;
        const Time beat = sounding.empty() ? WholeTime : passage.beat;
        std::vector<Value> values;
        SplitAtBeats((start - origin) / unit, (end - start) / unit, std::max(beat / Unit, UnitsOfShortest), values);
        for (const Value& value : values) {
            pieces.push_back({start, value.code, value.dots, sounding});
            start += value.length * unit;
        }
    }

    const Passage& passage;
    const double tolerance;
    std::vector<double> onsets; ///< Where anything begins or ends, in their order.
    // They never overlap, but are in the order they were found, not that of time.
    std::vector<Group> groups;
};

} // namespace

Notation PlaceVoiceEvents(const Passage& passage)
{
    // A passage shorter than a 128th gives no pieces at all. For the rest, start and end differ,
    // so Write has at least two edges.
    return passage.end - passage.start < ShortestTime ? Notation() : VoicePlanner(passage).Run();
}

} // namespace vx::rhythm
