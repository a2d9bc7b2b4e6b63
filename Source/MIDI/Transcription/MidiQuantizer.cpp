/*
 * Moves the notes of a MIDI model onto rhythmic grids and evens out their ends. The overloads for
 * a whole model, part or track walk down to single measures, where Quantize picks the events,
 * rounds their starts and lengths and hands each note to Place. Further passes cut overlaps,
 * lengthen notes let go early, take out grace notes and even out chords, and they too set times
 * through Place, which writes with undo when there is a transaction and straight into the track
 * otherwise. Each collects its notes before it changes them, because placing a note can remove it
 * or append bars.
 */
#include "MIDI/Transcription/MidiQuantizer.h"

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Transcription/TripletSpans.h"

#include <algorithm>
#include <climits>
#include <deque>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <utility>

namespace vx {

namespace {

// Counts from the barline of the event's own measure, unlike GetOriginalAbsoluteTime. Add the
// start time of the bar before passing such a value to Place.
int32_t StartOf(const CMidiTrackEvent& event) { return event.GetTimeOffset(ValueMode::Original); }

/// From this piece of its tie chain to the end.
int32_t LengthOf(const CMidiNote& note)
{
    int32_t length = 0;
    for (const CMidiNote* piece = &note; piece != nullptr; piece = piece->GetNextTiedNote())
        length += piece->GetDuration(ValueMode::Original);
    return length;
}

/// Exactly half of the way rounds down.
int32_t RoundToNearest(int32_t value, int32_t grid)
{
    // With a grid of 120, a value of 60 leaves a rest of 60 and goes down to 0, while 61 goes up
    // to 120. The grid must not be 0.
    const int32_t rest = value % grid;
    return value - rest + (rest > grid / 2 ? grid : 0);
}

/// Those that are written, and begin a tie chain unless the pieces that come from an earlier bar are wanted too.
std::vector<CMidiNote*> CollectWrittenNotes(const CMidiMeasure& measure, bool withContinuations)
{
    std::vector<CMidiNote*> notes;
    for (CMidiNote* note : measure.CollectNotes()) {
        const CMidiNote* before = note->GetPrevTiedNote();
        // With continuations, only the first piece within this measure passes, since the pieces
        // after it have a predecessor in the same measure.
        if (note->CanEdit(ValueMode::Original) &&
            (before == nullptr || (withContinuations && before->GetMeasure() != &measure)))
            notes.push_back(note);
    }
    // The callers compare neighbours and walk in order of time, so they rely on this sorting.
    // Being stable, it keeps the notes of a chord in the order of the measure.
    std::stable_sort(notes.begin(), notes.end(),
                     [](const CMidiNote* a, const CMidiNote* b) { return StartOf(*a) < StartOf(*b); });
    return notes;
}

/// Returns lines between those of the grid, for notes that follow each other too quickly for it. The notes of a chord
/// sound together, however unevenly they are struck.
std::vector<int32_t> FindFinerLines(const CMidiMeasure& measure, int32_t grid)
{
    // The finest line divides the grid by this. With a grid of 120 the lines get no closer than
    // 30.
    constexpr int32_t FinestPart = 4;
    const int32_t latitude = grid / 8;
    const std::vector<CMidiNote*> notes = CollectWrittenNotes(measure, false);
    std::vector<int32_t> lines;
    for (size_t index = 1; index < notes.size(); ++index) {
        const int32_t start = StartOf(*notes[index - 1]), next = StartOf(*notes[index]);
        // With a grid of 120, two notes at most 15 ticks apart pass for a chord, and a first note
        // that sounds more than 15 ticks into the second belongs to something other than a quick
        // succession. Notes that already round to different lines need no finer ones.
        if (next - start <= grid / FinestPart - latitude || start + LengthOf(*notes[index - 1]) > next + latitude ||
            RoundToNearest(start, grid) != RoundToNearest(next, grid))
            continue;
        int32_t unit = grid / 2;
        while (unit > grid / FinestPart && RoundToNearest(start, unit) == RoundToNearest(next, unit))
            unit /= 2;
        for (const int32_t time : {start, next})
            lines.push_back(RoundToNearest(time, std::max(unit, 1)));
    }
    return lines;
}

bool ChoosesSound(const CMidiTrackEvent& event)
{
    // In MIDI the bank is chosen by a controller that takes effect with the next program change,
    // so the two belong together.
    return event.GetKind() == status::ProgramChange || event.Is(status::ControlChange, controller::Bank);
}

/// Whether notation ties it to a note. Pedals, bends, tempos and the like change between the notes as well, and their
/// times are their meaning.
bool IsSign(const CMidiTrackEvent& event)
{
    return event.IsChannelEvent() ? ChoosesSound(event) : !event.IsMeta(meta::EndOfTrack) && !event.IsMeta(meta::Tempo);
}

// Only ever moves the end of the track later. Call it after an event was placed directly in the
// track, with the absolute time that the event reaches.
void KeepEndOfTrackBehind(CMidiTrack& track, int32_t time)
{
    if (track.GetEndOfTrack() != nullptr && track.GetEndOfTrack()->GetAbsoluteTime() < time)
        track.SetEndOfTrackAt(time);
}

/// Builds the groups of one measure, each from the candidates that those before it have left.
class TupletFinder
{
public:
    TupletFinder(const MidiQuantizer& quantizer, const CMidiMeasure& measure, int32_t unit, int32_t grid)
        : quantizer(quantizer), notes(CollectWrittenNotes(measure, false)), measureEnd(measure.GetDuration()),
          unit(unit), grid(grid)
    {
        std::copy_if(notes.begin(), notes.end(), std::back_inserter(candidates),
                     [&](const CMidiNote* note) { return IsOnGrid(LengthOf(*note)); });
    }

    // Begin takes a candidate even when it fails, so the queue shrinks at each turn and the loop
    // ends.
    std::vector<std::vector<CMidiNote*>> Run()
    {
        std::vector<std::vector<CMidiNote*>> groups;
        while (!candidates.empty()) {
            if (Begin() && Continue())
                groups.push_back(group);
        }
        return groups;
    }

private:
    // Differences below the tolerance of the quantizer count as unevenness of playing, whether
    // early or late.
    bool IsSmall(int32_t ticks) const { return std::abs(ticks) < quantizer.tolerance; }
    bool IsOnGrid(int32_t ticks) const { return IsSmall(ticks % grid); }
    bool IsClosed() const { return IsOnGrid(length) && entryCount >= 2; }

    // Adds up rounded lengths, not played ones, so that small deviations do not pile up over the
    // group.
    void AddEntry(int32_t ticks)
    {
        length += quantizer.RoundToGrid(ticks, unit);
        ++entryCount;
    }

    void TakeCandidate()
    {
        group.push_back(candidates.front());
        candidates.pop_front();
        AddEntry(LengthOf(*group.back()));
    }

    /// A group that begins beside the grid begins with a rest.
    bool Begin()
    {
        group.clear();
        length = entryCount = 0;
        TakeCandidate();
        start = StartOf(*group.front());
        if (IsOnGrid(start))
            return true;
        // The notes are sorted, so this becomes the end of the last one that starts earlier. It
        // stays 0, the barline, when there is none.
        int32_t endBefore = 0;
        for (const CMidiNote* note : notes)
            endBefore = StartOf(*note) < start ? StartOf(*note) + LengthOf(*note) : endBefore;
        const int32_t gap = start - endBefore;
        // The gap has to be a real rest of whole units. A gap of 0 or less, a negligible one, or
        // one that leaves too much over a multiple of the unit rules the group out.
        if (gap < 1 || !IsSmall(gap % unit) || IsSmall(gap))
            return false;
        if (const int32_t rest = quantizer.RoundToGrid(gap, unit); rest > 0) {
            // The start moves back by the rest and the length grows by it, so that start + length
            // still points to the end of the note taken above.
            start -= rest;
            AddEntry(rest);
        }
        return true;
    }

    bool Continue()
    {
        while (!IsClosed() && !candidates.empty()) {
            // The next candidate is expected where the group ends so far. A considerable gap
            // counts as an entry of its own, and it may close the group before that candidate is
            // taken, which then stays for the next group.
            if (const int32_t gap = StartOf(*candidates.front()) - (start + length); !IsSmall(gap))
                AddEntry(gap);
            if (!IsClosed())
                TakeCandidate();
        }
        if (IsOnGrid(length))
            return true;
        // Looks among all notes, not just the candidates, since any of them ends a closing rest.
        const auto next = std::find_if(notes.begin(), notes.end(),
                                       [&](const CMidiNote* note) { return StartOf(*note) >= start + length; });
        const int32_t rest =
            quantizer.RoundToGrid((next == notes.end() ? measureEnd : StartOf(**next)) - (start + length), unit);
        // A group left open may still be completed by a rest that reaches up to the next note or
        // the barline. With a grid of 120 and a unit of 80, a length of 160 and a rest of 80 make
        // 240, which is on the grid.
        return rest >= 1 && IsOnGrid(length + rest);
    }

    const MidiQuantizer& quantizer;
    const std::vector<CMidiNote*> notes;
    const int32_t measureEnd;
    const int32_t unit;
    const int32_t grid;
    std::deque<CMidiNote*> candidates;

    // The group that is being built
    std::vector<CMidiNote*> group;
    int32_t start = 0;
    int32_t length = 0;
    int entryCount = 0; ///< Notes and rests.
};

} // namespace

// With a grid of 120, a value of 130 becomes 240 in Lengthen and 120 in the other modes. A value
// of 190 becomes 240 in Lengthen and Justify and 120 otherwise. A value on the grid stays as it is
// in each mode.
int32_t MidiQuantizer::RoundToGrid(int32_t value, int32_t grid) const
{
    grid = std::max(grid, 1);
    if (mode == Justify)
        return RoundToNearest(value, grid);
    return value - value % grid + (mode == Lengthen && value % grid >= 1 ? grid : 0);
}

std::vector<std::vector<CMidiNote*>> MidiQuantizer::FindTupletGroups(const CMidiMeasure& measure, int normal,
                                                                     int actual, int32_t grid) const
{
    grid = std::max(grid, 1);
    // The unit is one member of the group: with a grid of 120, three in the time of two last 80
    // ticks each. It is kept at 1 or more, because the finder divides by it.
    return TupletFinder(*this, measure, std::max(normal * grid / actual, 1), grid).Run();
}

// Quantising. Bars may be appended on the way, so the walks count them anew at each step.

void MidiQuantizer::QuantizeDurations(CMidiMeasure& measure, int32_t startGrid, int32_t durationGrid) const
{
    Quantize(measure, std::max(startGrid, 1), std::max(durationGrid, 1), false);
}

void MidiQuantizer::QuantizeDurations(CMidiTrack& track, int32_t startGrid, int32_t durationGrid) const
{
    for (int bar = 0; bar < track.GetMeasureCount(); ++bar)
        QuantizeDurations(*track.GetMeasure(bar), startGrid, durationGrid);
}

void MidiQuantizer::QuantizeDurations(CMidiPart& part, int32_t startGrid, int32_t durationGrid) const
{
    for (const auto& track : part.GetTracks())
        QuantizeDurations(*track, startGrid, durationGrid);
}

void MidiQuantizer::QuantizeDurations(CMidi& midi, int32_t startGrid, int32_t durationGrid) const
{
    for (const auto& part : midi.GetParts())
        QuantizeDurations(*part, startGrid, durationGrid);
}

// Rounds the end of a note instead of its length, so that a moved start does not shift the end
// along.
void MidiQuantizer::QuantizeEnds(CMidiTrack& track, int32_t startGrid, int32_t endGrid) const
{
    for (int bar = 0; bar < track.GetMeasureCount(); ++bar)
        Quantize(*track.GetMeasure(bar), std::max(startGrid, 1), std::max(endGrid, 1), true);
}

void MidiQuantizer::QuantizeEnds(CMidi& midi, int32_t startGrid, int32_t endGrid) const
{
    for (CMidiTrack* track : midi.CollectTracks())
        QuantizeEnds(*track, startGrid, endGrid);
}

// Both grids must be at least 1, which the public methods see to. If roundsEnds is set, the second
// grid applies to the ends of notes, otherwise to their lengths.
void MidiQuantizer::Quantize(CMidiMeasure& measure, int32_t startGrid, int32_t secondGrid, bool roundsEnds) const
{
    std::set<const CMidiTrackEvent*> exempt;
    if (interpretTuplets) {
        for (const auto& group : FindTupletGroups(measure, 2, 3, std::min(startGrid, secondGrid)))
            exempt.insert(group.begin(), group.end());
    }
    // In a score the move of one event may end others.
    std::deque<MidiEventWatch> watches;
    // The events are chosen before one is moved, since moving may change the list that this loop
    // walks through. The watches then tell which of them are still there.
    for (const auto& event : measure.GetEvents()) {
        const bool isMeant = AsNote(event.get()) != nullptr || (takesSignsAlong && IsSign(*event));
        if (isMeant && !event->IsDependent() && event->CanEdit(ValueMode::Original) && exempt.count(event.get()) == 0 &&
            (!selectedOnly || event->IsSelected()))
            watches.emplace_back(*event);
    }

    CMidiTrack& track = measure.GetTrack();
    const int32_t barStart = measure.GetSystem().GetStartTime();
    const std::optional<TripletSpans> triplets =
        keepsTriplets ? std::optional(TripletSpans(measure, startGrid)) : std::nullopt;
    // Taken from the times as played. Once notes have moved, those that follow each other quickly
    // could no longer be told apart.
    const std::vector<int32_t> finerLines =
        keepsNotesApart ? FindFinerLines(measure, startGrid) : std::vector<int32_t>();
    const auto round = [&](int32_t time, int32_t grid) {
        // A line of a triplet goes before the plain grid. A finer line wins only if it is strictly
        // nearer than the line of the grid, so ties stay with the coarser one.
        if (const std::optional<int32_t> third = triplets ? triplets->FindThird(time) : std::nullopt)
            return *third;
        int32_t nearest = RoundToNearest(time, grid);
        for (const int32_t line : finerLines)
            nearest = std::abs(line - time) < std::abs(nearest - time) ? line : nearest;
        return nearest;
    };
    for (const MidiEventWatch& watch : watches) {
        CMidiTrackEvent* event = watch.GetEvent();
        // The move of an earlier event has ended this one.
        if (event == nullptr)
            continue;
        // The barline is a line of every grid, also where the bar is no multiple of it.
        const int32_t start = std::min(round(StartOf(*event), startGrid), measure.GetDuration());
        if (CMidiNote* note = AsNote(event)) {
            const auto unitOf = [&](int32_t grid) {
                return triplets ? triplets->FindUnit(StartOf(*note), grid) : grid;
            };
            // Rounding the end can give 0: with both grids at 120, a note from 10 to 50 has its
            // start and its end at 0.
            const int32_t length = roundsEnds ? round(StartOf(*note) + LengthOf(*note), secondGrid) - start
                                              : RoundLength(LengthOf(*note), unitOf(secondGrid));
            // A length below 1 makes Place remove the note. Where short notes are to stay, it gets
            // one unit of the finer grid instead.
            const bool staysAnyway = keepsShortNotes || mode == Lengthen;
            Place(*note, barStart + start,
                  length < 1 && staysAnyway ? unitOf(std::min(startGrid, secondGrid)) : length);
        }
        else if (start != StartOf(*event) && transaction != nullptr) {
            event->SetAbsoluteTime(*transaction, barStart + start);
        }
        else if (start != StartOf(*event)) {
            // Without a transaction the end of the track has to be pushed back here, as Place does
            // for notes.
            track.MoveEvent(*event, barStart + start);
            KeepEndOfTrackBehind(track, barStart + start);
        }
    }
}

/// A note that is held a hair too long, as in legato, or let go too early, lasts as long as it was meant to.
int32_t MidiQuantizer::RoundLength(int32_t length, int32_t grid) const
{
    // With a grid of 120 and a tolerance of 10, a length of 125 becomes 120 even in Lengthen,
    // which would make it 240. A length of 115 becomes 120 even where the mode rounds down, which
    // would make it 0. Other lengths follow the mode.
    const int32_t nearest = RoundToNearest(length, grid);
    return std::abs(length - nearest) < tolerance ? nearest : RoundToGrid(length, grid);
}

/// A note that gets before the program that it is played with brings that along. The others stay with theirs.
void MidiQuantizer::RepeatPassedPrograms(const CMidiNote& note, int32_t time) const
{
    // Needs a transaction, and has to run before the note moves, because the search goes back from
    // where the note is now. If a note moves from 490 to 480 past a program change at 485, a copy
    // of that change is put at 480. A note that moves later passes nothing.
    const CMidiTrack& track = *note.GetTrack();
    const CMidiInstrument* player = note.GetInstrument();
    std::vector<const CMidiTrackEvent*> passed;
    const CMidiTrackEvent* event = track.GetPreviousEvent(&note);
    for (; event != nullptr && event->GetAbsoluteTime() > time; event = track.GetPreviousEvent(event)) {
        if (ChoosesSound(*event) && !event->IsDerived() && player != nullptr && event->GetInstrument() != nullptr &&
            event->GetInstrument()->SameOutput(*player))
            passed.push_back(event);
    }
    CMidiMeasure& measure = *track.GetMeasureInSystem(time);
    // The events were found from the latest to the earliest. Copying them in reverse restores
    // their order, so that a bank still comes before its program and the last choice prevails.
    for (auto program = passed.rbegin(); program != passed.rend(); ++program)
        (*program)->CopyToMeasure(*transaction, measure, time - measure.GetSystem().GetStartTime());
}

// The time is absolute, and the length is that of the whole tied note. A length below 1 removes
// the note, so do not use it after such a call.
void MidiQuantizer::Place(CMidiNote& note, int32_t time, int32_t length) const
{
    if (transaction != nullptr) {
        if (length < 1)
            return note.DeleteWithUndo(*transaction);
        // Has to come before the move, as the programs are looked for between the old and the new
        // start.
        RepeatPassedPrograms(note, time);
        return note.SetTimeAndTiedDurationWithUndo(*transaction, time, length);
    }
    CMidiTrack& track = *note.GetTrack();
    if (length < 1)
        track.TakeEvent(note);
    else if (track.PlaceEvent(note, time, length))
        KeepEndOfTrackBehind(track, time + length);
}

void MidiQuantizer::EndNotesStruckAgain(CMidiTrack& track) const
{
    std::vector<CMidiNote*> notes;
    // Separate for each instrument and pitch, so that the same key played by another instrument
    // ends nothing.
    std::map<std::pair<const CMidiInstrument*, int32_t>, std::set<int32_t>> strokes; // of each key
    const auto strokesOf = [&](const CMidiNote& note) -> std::set<int32_t>& {
        return strokes[{note.GetInstrument(), note.GetPitch()}];
    };
    for (const auto& measure : track.GetMeasures()) {
        for (CMidiNote* note : CollectWrittenNotes(*measure, false)) {
            notes.push_back(note);
            strokesOf(*note).insert(note->GetOriginalAbsoluteTime());
        }
    }
    for (CMidiNote* note : notes) {
        const int32_t start = note->GetOriginalAbsoluteTime();
        // Looks strictly after the start, so that notes struck together do not cut each other to
        // nothing. A note from 0 to 480 whose key is struck again at 240 is left with 240.
        const auto next = strokesOf(*note).upper_bound(start);
        if (next != strokesOf(*note).end() && *next < start + LengthOf(*note))
            Place(*note, start, *next - start);
    }
}

void MidiQuantizer::EndSlurredNotes(CMidiTrack& track, bool hasSeveralVoices) const
{
    constexpr int32_t PartOfLength = 4; // which a slur adds
    std::vector<CMidiNote*> notes;
    std::set<int32_t> starts;
    for (const auto& measure : track.GetMeasures()) {
        for (CMidiNote* note : CollectWrittenNotes(*measure, false)) {
            notes.push_back(note);
            starts.insert(note->GetOriginalAbsoluteTime());
        }
    }
    for (CMidiNote* note : notes) {
        const int32_t start = note->GetOriginalAbsoluteTime();
        const int32_t length = LengthOf(*note);
        const int32_t end = start + length;
        // Takes off what the slur has added. A played length of 300 gives 240, since 240 and its
        // quarter of 60 make 300 again.
        const int32_t written = length - length / (PartOfLength + 1);
        const auto next = starts.lower_bound(start + written);
        // In a single voice, any note that starts between the written end and the played one ends
        // this note. With several voices such a start may belong to another voice, so it has to
        // fall exactly on the written end, and no note may begin at the played end.
        const bool isSlurred = hasSeveralVoices
                                   ? next != starts.end() && *next == start + written && starts.count(end) == 0
                                   : next != starts.end();
        // With several voices a slight overlap is cut as well, but only in the second half of the
        // note. With a chordGrid of 30, a note from 0 to 300 is cut by a start at 290, but not by
        // one at 285.
        const auto overlapped = starts.upper_bound(std::max(end - (chordGrid + 1) / 2, start + length / 2));
        if (isSlurred && *next < end)
            Place(*note, start, *next - start);
        else if (hasSeveralVoices && overlapped != starts.end() && *overlapped < end)
            Place(*note, start, *overlapped - start);
    }
}

/// Returns 0 for a barline, and more the less a time weighs in its bar.
static int FindWeakness(const CMidiPart& part, int32_t time, int32_t grid)
{
    // The time must lie within the bars of the part, because the bar is used without a check.
    const CMidiSystem& bar = *part.FindSystemAt(time);
    const int32_t inBar = time - bar.GetStartTime();
    if (inBar == 0 || time == bar.GetEndTime())
        return 0;
    const MidiMetre& metre = bar.GetMetre();
    const bool isCompound = metre.denominator >= 8 && metre.numerator % 3 == 0;
    if (inBar % (bar.GetBeatTicks() * (isCompound ? 3 : 2)) == 0)
        return 1;
    int weakness = 2;
    // With beats of 480 and a grid of 120 in 4/4, 960 gives 1, 480 gives 2, 240 gives 3 and 120
    // gives 4. Lines finer than the grid are not told apart any further.
    for (int32_t unit = bar.GetBeatTicks(); unit > grid && inBar % unit != 0; unit /= 2)
        ++weakness;
    return weakness;
}

/// Returns the end that a note was meant to have which was let go at this one, before the next one begins. That may be
/// of another voice: then the note can last longer.
static int32_t FindWrittenEnd(const CMidiPart& part, int32_t start, int32_t end, int32_t next, int32_t grid,
                              bool endsWithNext)
{
    constexpr double LeastPart = 0.78; // of the written length
    const int32_t latitude = grid / 6; // So near to the grid it ends there.
    const int32_t aboveLine = (end - part.FindSystemAt(end)->GetStartTime()) % grid;
    // With a grid of 120, an end within 20 ticks of a line is left alone, since rounding will
    // bring it there anyway.
    if (aboveLine <= latitude || aboveLine >= grid - latitude)
        return end;
    // A note held for 390 ticks may have been meant to last 500 at most. The limit at the end of
    // the part keeps FindWeakness within existing bars, and it also shuts out INT_MAX, which
    // stands for no next note.
    const double latest = std::min<double>(start + (end - start) / LeastPart, part.GetEndTime());
    int32_t written = next <= latest ? next : end;
    int least = next <= latest ? FindWeakness(part, next, grid) : INT_MAX;
    // The line below counts, too, for whoever holds a note too long.
    const double last = endsWithNext ? std::min<double>(latest, next) : latest;
    // The line below is tried only if the end is at most three eighths of the grid above it. For a
    // note from 0 to 390 with a grid of 120 and beats of 480 in 4/4, 360 has weakness 4 and 480
    // has 2, so 480 wins unless the next note starts at a stronger place in reach.
    for (int32_t line = end - aboveLine + (aboveLine <= grid * 3 / 8 ? 0 : grid); line <= last; line += grid) {
        // Only a strictly stronger line replaces the choice. Of equals the earlier one stays, and
        // the start of the next note goes before both.
        if (const int weakness = FindWeakness(part, line, grid); line > start && weakness < least) {
            least = weakness;
            written = line;
        }
    }
    return written;
}

void MidiQuantizer::LengthenReleasedNotes(CMidiTrack& track, int32_t grid, bool hasSeveralVoices) const
{
    std::vector<CMidiNote*> notes;
    // The sentinel makes sure that the lower_bound below finds something even behind the last
    // note. The starts stay valid throughout, as this pass changes ends only.
    std::set<int32_t> starts = {INT_MAX};
    for (const auto& measure : track.GetMeasures()) {
        for (CMidiNote* note : CollectWrittenNotes(*measure, false)) {
            notes.push_back(note);
            starts.insert(note->GetOriginalAbsoluteTime());
        }
    }
    for (CMidiNote* note : notes) {
        const int32_t start = note->GetOriginalAbsoluteTime(), end = start + LengthOf(*note);
        const int32_t written =
            FindWrittenEnd(track.GetPart(), start, end, *starts.lower_bound(end), grid, !hasSeveralVoices);
        if (written != end)
            Place(*note, start, written - start);
    }
}

/// Returns 0 for a note that begins on a beat, 1 for one half-way between two, and so on.
static int FindLevel(const CMidiNote& note, int32_t grid)
{
    const int32_t latitude = grid / 8;
    int level = 0;
    // With beats of 480 and a grid of 120, a start at 230 is level 1, being within 15 ticks of
    // 240. A start that fits no line down to the grid gets the level after the last, here 3.
    for (int32_t unit = note.GetMeasure()->GetSystem().GetBeatTicks(); unit >= grid; unit /= 2, ++level) {
        const int32_t rest = StartOf(note) % unit;
        if (std::min(rest, unit - rest) <= latitude)
            break;
    }
    return level;
}

// First finds the groups of short notes that lead to a longer one, and lets earlier notes sound on
// through them. Only then does it take the grace notes out and shift the main notes that were
// played late. The grid must be at least 1.
void MidiQuantizer::TakeOutGraceNotes(CMidiTrack& track, int32_t grid) const
{
    const int32_t longest = grid / 3;
    std::vector<CMidiNote*> notes; // by their starts
    for (const auto& measure : track.GetMeasures()) {
        const std::vector<CMidiNote*> ofMeasure = CollectWrittenNotes(*measure, false);
        notes.insert(notes.end(), ofMeasure.begin(), ofMeasure.end());
    }
    const auto startOf = [&](size_t index) { return notes[index]->GetOriginalAbsoluteTime(); };
    const auto isShort = [&](size_t index) { return LengthOf(*notes[index]) <= longest; };
    const auto findNext = [&](size_t index) { // the one that begins as this one ends
        const int32_t end = startOf(index) + LengthOf(*notes[index]);
        // A short note of 40 ticks that ends at 480 leads to a note that starts between 470 and
        // 490. If there is none, the result is notes.size().
        const int32_t latitude = std::max(LengthOf(*notes[index]) / 4, 1); // Played chords begin less evenly.
        size_t next = index + 1;
        while (next < notes.size() && startOf(next) < end - latitude)
            ++next;
        return next < notes.size() && startOf(next) <= end + latitude ? next : notes.size();
    };
    std::multimap<int32_t, size_t> longNotes; // by their ends
    for (size_t index = 0; index < notes.size(); ++index) {
        if (!isShort(index))
            longNotes.emplace(startOf(index) + LengthOf(*notes[index]), index);
    }
    std::set<CMidiNote*> seen, graceNotes;
    std::map<size_t, int32_t> delayed; // with the times at which they are written
    for (size_t first = 0; first < notes.size(); ++first) {
        std::vector<CMidiNote*> group;
        size_t main = first;
        // A short note joins one group at most. A second note of a grace chord opens its own
        // group, which can reach the same main note.
        while (main < notes.size() && isShort(main) && seen.insert(notes[main]).second) {
            group.push_back(notes[main]);
            main = findNext(main);
        }
        // Short notes that fill two units of the grid or more are a passage and have to be written
        // out.
        const bool isRun = main < notes.size() && startOf(main) - startOf(first) >= 2 * grid;
        if (group.empty() || isRun || main == notes.size() || isShort(main))
            continue;
        graceNotes.insert(group.begin(), group.end());
        // With beats of 480 and a grid of 120, a grace note at 480 has level 0 and its main note
        // at 520 has level 3. The main note is then written at 480 and keeps its end, and so do
        // the notes struck with it.
        if (FindLevel(*group.front(), grid) < FindLevel(*notes[main], grid)) { // They begin on the beat themselves.
            for (size_t note = main; note < notes.size() && startOf(note) <= startOf(main) + longest / 2; ++note)
                delayed.emplace(note, startOf(first));
            continue;
        }
        // Otherwise the grace notes took their time from the notes before. Those that end about
        // where the group starts are held until the main note, so that no rest is left there.
        const auto last = longNotes.upper_bound(startOf(first) + longest / 2);
        for (auto before = longNotes.lower_bound(startOf(first) - longest / 2); before != last; ++before) {
            if (const int32_t start = startOf(before->second); start < startOf(first) && before->first < startOf(main))
                Place(*notes[before->second], start, startOf(main) - start);
        }
    }
    // Only now, because the loop above still reads times and lengths from these notes by their
    // indices.
    for (CMidiNote* note : graceNotes)
        track.TakeEvent(*note);
    for (const auto& [index, start] : delayed) {
        // Taken notes are skipped, as a short note struck together with a main note can be in both
        // lists. The length is read anew, so that an end that was extended above is kept.
        if (graceNotes.count(notes[index]) == 0)
            Place(*notes[index], start, startOf(index) + LengthOf(*notes[index]) - start);
    }
}

// Chords

void MidiQuantizer::SmoothChords(CMidi& midi, bool harmonise) const
{
    for (CMidiTrack* track : midi.CollectTracks()) {
        for (int bar = 0; bar < track->GetMeasureCount(); ++bar)
            SmoothChords(*track->GetMeasure(bar), harmonise);
    }
}

void MidiQuantizer::SmoothChords(CMidiMeasure& measure, bool harmonise) const
{
    std::vector<CMidiNote*> chord;
    int32_t chordStart = 0;
    // Pieces tied over from an earlier bar count as members of the chord, with the length that is
    // left from here on.
    for (CMidiNote* note : CollectWrittenNotes(measure, true)) {
        if (!chord.empty() && StartOf(*note) > chordStart) {
            SmoothChord(chord, StartOf(*note) - chordStart, harmonise);
            chord.clear();
        }
        chord.push_back(note);
        chordStart = StartOf(*note);
    }
}

void MidiQuantizer::SmoothChord(const std::vector<CMidiNote*>& chord, int32_t room, bool harmonise) const
{
    std::vector<int32_t> lengths;
    for (const CMidiNote* note : chord)
        lengths.push_back(LengthOf(*note));
    const auto [shortest, longest] = std::minmax_element(lengths.begin(), lengths.end());
    // Added up in 64 bits, since the sum of many long notes could overflow 32.
    const auto average = static_cast<int32_t>(std::accumulate(lengths.begin(), lengths.end(), int64_t{0}) /
                                              static_cast<int64_t>(lengths.size()));
    // Lengths of 200 and 300 with a chordGrid of 120 average 250, so Justify gives 240. The
    // shortest length is the lower limit there, because a small average could round to 0 and Place
    // would then remove the notes.
    const int32_t target = !harmonise || mode == Lengthen || *shortest == *longest ? *longest
                           : mode == Justify ? std::max(RoundToNearest(average, std::max(chordGrid, 1)), *shortest)
                                             : *shortest;
    // Without harmonising there is work only if the longest note reaches into what follows. A
    // single note has nothing to be matched with.
    if (target <= room && (!harmonise || chord.size() == 1))
        return;
    for (CMidiNote* note : chord) {
        if (!selectedOnly || note->IsSelected())
            SetLength(*note, std::min(target, room));
    }
}

void MidiQuantizer::FillBeats(CMidiTrack& track) const
{
    for (int bar = 0; bar < track.GetMeasureCount(); ++bar) {
        const CMidiMeasure& measure = *track.GetMeasure(bar);
        const int32_t beat = std::max(measure.GetSystem().GetBeatTicks(), 1);
        int32_t next = measure.GetDuration();
        int32_t chordStart = next;
        const std::vector<CMidiNote*> notes = CollectWrittenNotes(measure, false);
        for (auto note = notes.rbegin(); note != notes.rend(); ++note) {
            const int32_t start = StartOf(**note);
            // The walk goes backwards. The start of the chord just passed becomes the limit for
            // this one, and notes with the same start share that limit.
            if (start < chordStart)
                next = std::exchange(chordStart, start);
            // A note lasts until the next chord or the next beat, whichever comes first. With
            // beats of 480, a note at 240 gets 240 ticks if nothing follows before 480.
            SetLength(**note, std::min(next, (start / beat + 1) * beat) - start);
        }
    }
}

/// The pieces of its tie chain before this one keep theirs.
void MidiQuantizer::SetLength(CMidiNote& note, int32_t length) const
{
    CMidiNote& first = note.GetFirstTiedNote();
    // If the chain lasts 720 and 240 of that remain from this piece on, setting 120 gives the
    // chain 720 - 240 + 120 = 600.
    Place(first, first.GetOriginalAbsoluteTime(), LengthOf(first) - LengthOf(note) + length);
}

} // namespace vx
