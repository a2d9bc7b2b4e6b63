// What each symbol of a measure may have been as well, and what it costs to believe that.

#include "Score/Finishing/MeasureRepair.h"

#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Finishing/MetreRepair.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <set>
#include <tuple>

namespace vx {

namespace {

// What it costs to believe that a symbol was misread. A flag, a dot and the line of a beam are more easily missed than
// invented.
constexpr int MissedDot = 4, MissedDotInBeam = 5, DotOfPair = 2, LineOfPair = 3, MissedDotOfRest = 7, InventedDot = 5,
              MissedFlag = 4, MissedFlags = 7, InventedFlag = 6, MissedLine = 5, InventedLine = 6, SecondDot = 4,
              SecondDotInBeam = 7, MissedBeam = 1, MiscountedLines = 8, FurtherBeam = 1, WrongFill = 9;
constexpr int WrongRest = 5, SlimRest = 6, WrongBlockRest = 3, InventedRest = 7, SmallNote = 6;
constexpr int UnmarkedTuplet = 2, FurtherTuplet = 1, LongRun = 3, IgnoredNumber = 1, InventedTuplet = 4;
constexpr int SecondVoice = 4, SilentVoice = 9, SilentHand = 6, ShortBeam = 1;
constexpr int FarFetched = 9; // Nearly all rhythms that cost so much are wrong.
constexpr int ApartAfterAll = 1, TogetherAfterAll = 3, TogetherBehindDot = 5;

constexpr int32_t TimeTolerance = DurationLength(duration::HundredTwentyEighth, 0) / 2;

/// Those that begin at one column of the page.
struct Column
{
    CVerticalEventChunk* event;
    std::vector<CDurationChunk*> chunks;
    CRect rect;
    int32_t position;
    bool wasJoined; ///< with the column before
};

bool IsWholeRest(const CDurationChunk* chunk)
{
    return chunk->tag == tags::Rest && chunk->GetDurationCode() == duration::Whole;
}

bool IsPlaced(const CDurationChunk& chunk) { return !chunk.GetRecogRect().rect.IsEmpty(); }

/// Which voices of a measure are free at a time.
class VoicesInUse
{
public:
    /// One that ends then, if possible; -1 when there is none.
    int Choose(int32_t time, const CDurationChunk& chunk) const
    {
        if (const int voice = BoundVoice(chunk); voice >= 0)
            return voice;
        if (const CDurationChunk* tied = chunk.GetTiedStem(false))
            if (const int voice = VoiceOf(*tied); ends[voice] <= time + TimeTolerance)
                return voice;
        for (int voice = 0; voice < int(ends.size()); ++voice)
            if (std::abs(ends[voice] - time) <= TimeTolerance && !openBeams[voice])
                return voice;
        for (int voice = 0; voice < int(ends.size()); ++voice)
            if (ends[voice] <= time && !openBeams[voice])
                return voice;
        return -1;
    }

    /// That of the notes behind it, or else one that nobody else will want.
    int ChooseForSilence(int32_t time, const CDurationChunk& followedBy) const
    {
        if (const int voice = BoundVoice(followedBy); voice >= 0 && ends[voice] <= time + TimeTolerance)
            return voice;
        for (int voice = int(ends.size()); --voice >= 0;)
            if (ends[voice] <= time + TimeTolerance)
                return voice;
        return -1;
    }

    void Take(int voice, const CDurationChunk& chunk, int32_t time)
    {
        chosen[&chunk] = voice;
        ends[voice] = time + chunk.GetLength(true);
        openBeams[voice] = chunk.HasBeam() && chunk.GetBeam()->GetStems().back() != &chunk;
    }

private:
    /// A beam stays in the voice in which it begins.
    static int BoundVoice(const CDurationChunk& chunk)
    {
        return chunk.HasBeam() && !chunk.IsBeamStart() ? chunk.GetPermanentVoice() : -1;
    }

    int VoiceOf(const CDurationChunk& earlier) const
    {
        const auto found = chosen.find(&earlier);
        return found == chosen.end() ? earlier.GetVoice() : found->second;
    }

    std::array<int32_t, CVerticalEventChunk::VoiceCount> ends{};
    std::array<bool, CVerticalEventChunk::VoiceCount> openBeams{}; ///< whether the voice has to wait for its next note
    std::map<const CDurationChunk*, int> chosen;
};

} // namespace

/// Whether the notes last as long as so many of one plain value. Dotted ones alone are no tuplet.
bool HoldsSoMany(const std::vector<CDurationChunk*>& notes, int number)
{
    if (std::all_of(notes.begin(), notes.end(), [](const CDurationChunk* note) { return note->GetDots() > 0; }))
        return false;
    int32_t sum = 0;
    for (const CDurationChunk* note : notes)
        sum += DurationLength(note->GetDurationCode(), note->GetDots());
    for (int32_t code = duration::Half; code <= duration::HundredTwentyEighth; ++code)
        if (sum == number * DurationLength(code, 0))
            return true;
    return false;
}

class MeasureRepair::Search
{
public:
    /// The times are those of the other staves.
    Search(CEditTransaction& transaction, CMeasure& measure, int32_t length, const std::vector<TimedPlace>& others,
           const TupletClues& clues)
        : transaction(transaction), measure(measure), length(length), others(others), clues(clues),
          headWidth(measure.GetNominalClearance())
    {}

    /// Finds what its symbols may be. False where that makes no sense.
    bool Read()
    {
        if (!CollectColumns())
            return false;
        CollectTuplets();
        if (ProgramSettings().GetBool(app_setting::RecognizeTuplets)) {
            CollectNumberedNotes();
            CollectEqualNotes();
            CollectCompanions();
        }
        CollectMoments();
        return true;
    }

    HandToRead AsHand() const { return {moments, groups}; }

    /// Returns nothing where no rhythm makes sense.
    std::optional<Rhythm> Find()
    {
        if (!Read())
            return std::nullopt;
        const std::optional<Rhythm> rhythm = FindRhythm(moments, groups, length);
        const int cost = !rhythm || rhythm->lacksNote ? RhythmMoment::Never : rhythm->cost;
        const auto isPlain = [](const Column& column) { return column.chunks[0]->GetDots() == 0; };
        const bool hasWholeBeats = length > 0 && length % DurationLength(duration::Quarter, 1) == 0;
        if (!HasCompoundTime(measure) || !hasWholeBeats || cost <= UnmarkedTuplet ||
            std::none_of(columns.begin(), columns.end(), isPlain))
            return rhythm;
        const auto readAlone = std::tuple(moments, groups, members);
        PutAllIntoDuplets();
        if (const std::optional<Rhythm> inDuplets = FindRhythm(moments, groups, length);
            inDuplets && !inDuplets->lacksNote && inDuplets->tuplets.back() && inDuplets->cost < cost)
            return inDuplets;
        std::tie(moments, groups, members) = readAlone;
        return rhythm;
    }

    /// A voice that enters without a rest may lack a note.
    bool MayLackNote(const Rhythm& rhythm) const
    {
        const bool allAreDated = std::all_of(moments.begin(), moments.end(), IsDated);
        for (size_t i = 0; i < moments.size(); ++i)
            if (rhythm.moments[i].silence > 0 && !(i == 0 && allAreDated) && !HasWanderedBefore(i) &&
                !FollowsHeldNote(rhythm, i) && !(IsDated(moments[i]) && EntersBelowLongNote(rhythm, i)))
                return true;
        return false;
    }

    /// A small note has a small head or a short stem. Where only the lack of time speaks for one, it may as well be
    /// another misreading.
    bool MakesGraceNote(const Rhythm& rhythm) const
    {
        for (size_t i = 0; i < moments.size(); ++i)
            if (rhythm.moments[i].values.empty() && columns[i].chunks[0]->tag != tags::Rest &&
                !HasShortStem(*columns[i].chunks[0]))
                return true;
        return false;
    }

    /// The other staves decide between rhythms that are about as likely as each other.
    bool IsDoubtful(const Rhythm& rhythm) const
    {
        const size_t dated = std::count_if(moments.begin(), moments.end(), IsDated);
        return MayLackNote(rhythm) || MakesGraceNote(rhythm) ||
               (rhythm.cost - CostOfRepeats(rhythm) >= FarFetched && dated < moments.size()) ||
               (2 * dated < moments.size() && !OnlyLosesSpecks(rhythm) && HasRival(rhythm, moments, groups, length));
    }

    void Apply(const Rhythm& rhythm)
    {
        const auto hasTwoVoices = [](const Column& column) { return column.chunks.size() > 1; };
        std::vector<CDurationChunk*> specks;
        if (std::any_of(columns.begin(), columns.end(), hasTwoVoices))
            specks = silentVoices; // None is silent.
        for (size_t i = columns.size(); i-- > 0;) {
            const Rhythm::Moment& moment = rhythm.moments[i];
            for (size_t n = 0; n < moment.values.size(); ++n)
                if (const RhythmValue& value = moments[i].sounds[n].values[moment.values[n]]; value.length > 0)
                    SetValue(*columns[i].chunks[n], value);
                else
                    specks.push_back(columns[i].chunks[n]);
            if (moment.values.empty() && columns[i].chunks[0]->tag != tags::Rest)
                MakeGraceNote(*columns[i].chunks[0]);
            else if (moment.values.empty() && !IsWholeRest(columns[i].chunks[0]))
                specks.push_back(columns[i].chunks[0]);
            else if (columns[i].wasJoined && !moment.joins)
                Separate(i);
            else if (!columns[i].wasJoined && moment.joins)
                JoinWithPrevious(i);
        }
        CVerticalEventChunk* before = nullptr;
        for (size_t i = 0; i < columns.size(); ++i) {
            if (rhythm.moments[i].silence > 0)
                FillSilence(before ? *before : InsertVerticalEvent(transaction, measure, 0), rhythm, i);
            before = rhythm.moments[i].values.empty() ? before : columns[i].event;
        }
        for (size_t group = 0; group < groups.size(); ++group)
            if (group < read.size() && !rhythm.tuplets[group])
                read[group]->DeleteWithUndo(transaction);
            else if (group < read.size() && read[group]->GetNormalCount() != groups[group].normal)
                read[group]->SetTupletRatioWithText(transaction, groups[group].actual, groups[group].normal);
            else if (rhythm.tuplets[group] && IsMiscountedBeam(groups[group]))
                for (CDurationChunk* chunk : members[group])
                    chunk->SetDurationCodeWithUndo(transaction, chunk->GetDurationCode() + groups[group].actual -
                                                                    groups[group].normal);
            else if (group >= read.size() && rhythm.tuplets[group])
                AddTuplet(group);
        for (CDurationChunk* speck : specks)
            speck->DeleteWithUndo(transaction);
        measure.DeleteEmptyVerticalEvents(transaction);
        UpdateVoices();
        if (!rhythm.lacksNote && !IsTimedAs(rhythm))
            FixVoices(rhythm);
    }

private:
    /// Whether another staff says when it begins.
    static bool IsDated(const RhythmMoment& moment) { return moment.earliest == moment.latest; }

    /// Whether no more was taken back than dots of notes that stand as evenly as the others of their beam.
    bool OnlyLosesSpecks(const Rhythm& rhythm) const
    {
        for (size_t i = 0; i < moments.size(); ++i) {
            if (rhythm.moments[i].values.empty())
                return false;
            for (size_t n = 0; n < rhythm.moments[i].values.size(); ++n) {
                const std::vector<RhythmValue>& values = moments[i].sounds[n].values;
                const RhythmValue& taken = values[rhythm.moments[i].values[n]];
                if (taken.code != values[0].code || taken.dots > values[0].dots ||
                    (taken.dots < values[0].dots && !StandsInEvenBeam(*columns[i].chunks[n])))
                    return false;
            }
        }
        for (size_t group = 0; group < groups.size(); ++group)
            if (rhythm.tuplets[group] && groups[group].costOfTuplet > 0)
                return false;
        return true;
    }

    static bool StandsInEvenBeam(const CDurationChunk& chunk)
    {
        const std::vector<CDurationChunk*> stems =
            chunk.HasBeam() ? chunk.GetBeam()->GetStems() : std::vector<CDurationChunk*>();
        int32_t narrowest = MeasureWidth, widest = 0;
        for (size_t i = 1; i < stems.size(); ++i) {
            const int32_t step =
                stems[i]->GetVerticalEvent()->GetPosition() - stems[i - 1]->GetVerticalEvent()->GetPosition();
            narrowest = std::min(narrowest, step), widest = std::max(widest, step);
            if (stems[i]->GetDurationCode() != chunk.GetDurationCode() || stems[i]->GetMeasure() != chunk.GetMeasure())
                return false;
        }
        return stems.size() > 2 && 5 * widest <= 6 * narrowest;
    }

    /// What all tuplets but the first of each kind have cost: print hardly ever numbers them.
    int CostOfRepeats(const Rhythm& rhythm) const
    {
        std::set<std::pair<int, int>> kinds;
        int cost = 0;
        for (size_t group = 0; group < groups.size(); ++group)
            if (rhythm.tuplets[group] && !kinds.insert({groups[group].actual, groups[group].normal}).second)
                cost += groups[group].costOfTuplet;
        return cost;
    }

    /// Whether a beam leads away to the other hand there, or comes back from it.
    bool HasWanderedBefore(size_t index) const
    {
        return GoesOver(*columns[index].chunks[0]) || (index > 0 && GoesOver(*columns[index - 1].chunks[0])) ||
               IsVisitedBefore(index);
    }

    /// Whether notes of the other hand stand on this staff between the column and the one before.
    bool IsVisitedBefore(size_t index) const
    {
        const int32_t from = index > 0 ? columns[index - 1].position : 0, to = columns[index].position;
        const auto visits = [&](const CStaff* other, bool (CDurationChunk::*standsHere)() const) {
            if (other == nullptr)
                return false;
            for (const CVerticalEventChunk* event : other->GetMeasure(measure.GetIndex())->CollectVerticalEvents())
                for (const CDurationChunk* chunk : event->CollectVoices())
                    if (event->GetPosition() >= from && event->GetPosition() < to && chunk->HoldsNotes() &&
                        (chunk->*standsHere)())
                        return true;
            return false;
        };
        const CStaff& staff = measure.GetStaff();
        return visits(staff.GetPrevStaff(), &CDurationChunk::IsAllOnStaffBelow) ||
               visits(staff.GetNextStaff(), &CDurationChunk::IsAllOnStaffAbove);
    }

    /// The first note of a broken chord may be held, and stand for the first of the equal notes that fill its beat.
    bool FollowsHeldNote(const Rhythm& rhythm, size_t index) const
    {
        constexpr int FewestNotes = 3;
        const int32_t step = rhythm.moments[index].silence, begin = rhythm.moments[index].time - step;
        const auto hasNote = [&](int32_t time, auto fits) {
            for (size_t i = 0; i < moments.size(); ++i)
                for (size_t n = 0; n < rhythm.moments[i].values.size(); ++n)
                    if (std::abs(rhythm.moments[i].time - time) <= TimeTolerance &&
                        columns[i].chunks[n]->HoldsNotes() &&
                        fits(moments[i].sounds[n].values[rhythm.moments[i].values[n]].length))
                        return true;
            return false;
        };
        int count = 0;
        for (int32_t time = begin + step; time < begin + Beat(); time += step, ++count)
            if (!hasNote(time, [=](int32_t value) { return value == step; }))
                return false;
        return count >= FewestNotes && begin % Beat() == 0 &&
               hasNote(begin, [&](int32_t value) { return value >= Beat(); });
    }

    /// Beside a note that fills the rest of the bar, print needs no rests for a voice that begins later.
    bool EntersBelowLongNote(const Rhythm& rhythm, size_t index) const
    {
        const auto lastsToEnd = [&](size_t i) {
            const auto& [values, time, joins, silence] = rhythm.moments[i];
            for (size_t n = 0; n < values.size(); ++n)
                if (time + moments[i].sounds[n].values[values[n]].length >= length)
                    return true;
            return false;
        };
        for (size_t i = 0; i < index; ++i)
            if (lastsToEnd(i))
                return columns[i].chunks[0]->GetDurationCode() <= duration::Whole ||
                       TurnsAway(columns[index], columns[i]);
        return false;
    }

    // What was read

    bool CollectColumns()
    {
        for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            if (event->IsGrace())
                continue;
            std::vector<CDurationChunk*> chunks = event->CollectVoices();
            if (!std::all_of(chunks.begin(), chunks.end(), [](auto* chunk) {
                    return IsPlaced(*chunk) && !chunk->IsTremoloPart() && chunk->GetTuplet(1) == nullptr;
                }))
                return false;
            // A whole rest says that the other voice is silent.
            if (chunks.size() > 1) {
                const auto rests = std::stable_partition(chunks.begin(), chunks.end(), std::not_fn(IsWholeRest));
                silentVoices.insert(silentVoices.end(), rests, chunks.end());
                chunks.erase(rests, chunks.end());
            }
            std::stable_sort(chunks.begin(), chunks.end(), [](const auto* a, const auto* b) {
                return a->GetRecogRect().rect.left < b->GetRecogRect().rect.left;
            });
            for (CDurationChunk* chunk : chunks)
                AddToColumns(*event, *chunk);
        }
        // A single note may also lack its neighbours, unless it is an upbeat, which the other staves share.
        return columns.size() > 1 || (columns.size() == 1 && length < measure.GetMeasureLength());
    }

    void AddToColumns(CVerticalEventChunk& event, CDurationChunk& chunk)
    {
        const CRect rect = chunk.GetRecogRect().rect;
        const bool isFirst = columns.empty() || columns.back().event != &event;
        if (!isFirst && rect.left < columns.back().rect.right - rect.Width() / 4) {
            columns.back().chunks.push_back(&chunk);
            columns.back().rect.UnionWith(rect);
            return;
        }
        const int32_t position =
            isFirst
                ? event.GetPosition()
                : std::min(columns.back().position + (rect.left - columns.back().rect.left) * headWidth / rect.Width(),
                           MeasureWidth);
        columns.push_back({&event, {&chunk}, rect, position, !isFirst});
    }

    /// Those that were read may be fingers, or belong to another voice.
    void CollectTuplets()
    {
        for (const Column& column : columns)
            for (CDurationChunk* chunk : column.chunks)
                if (CTupletChunkData* tuplet = chunk->GetTuplet(0)) {
                    const auto known = std::find(read.begin(), read.end(), tuplet);
                    groupOf[chunk] = int(known - read.begin());
                    if (known == read.end()) {
                        read.push_back(tuplet);
                        groups.push_back({tuplet->GetActualCount(), tuplet->GetNormalCount(), 0, InventedTuplet});
                        members.emplace_back();
                    }
                    members[groupOf[chunk]].push_back(chunk);
                }
        // One that does not hold as many notes as its number says has been read in the wrong place, and goes. With the
        // right number of chords it may also have a misread one.
        for (size_t group = 0; group < read.size(); ++group)
            if (!HoldsSoMany(members[group], groups[group].actual) &&
                int(members[group].size()) != groups[group].actual)
                for (const CDurationChunk* chunk : std::exchange(members[group], {}))
                    groupOf.erase(chunk);
        for (size_t group = 0; group < read.size(); ++group)
            if (FillsBarInDuplets(members[group]))
                groups[group].normal = groups[group].actual * 3 / 2;
    }

    /// Of six eighths with a 6 in 9/8 each lasts longer, not half as long.
    bool FillsBarInDuplets(const std::vector<CDurationChunk*>& notes) const
    {
        return HasCompoundTime(measure) && 3 * SumOf(notes) == 2 * length;
    }

    /// Where a number stands that may be that of a tuplet.
    void CollectNumberedNotes()
    {
        for (const DoubtfulNumber& number : clues.numbers) {
            std::vector<CDurationChunk*> notes;
            size_t first = 0;
            for (size_t index = 0; index < columns.size(); ++index)
                for (CDurationChunk* chunk : columns[index].chunks)
                    if (std::count(number.chunks.begin(), number.chunks.end(), chunk->GetId()) > 0 &&
                        !groupOf.count(chunk)) {
                        first = notes.empty() ? index : first;
                        notes.push_back(chunk);
                    }
            if (notes.size() < 2)
                continue;
            // A 6 is easily taken for a 5 when the first of its notes is a rest.
            int value = number.value;
            if (value == 5 && notes.size() == 5)
                if (CDurationChunk* rest = RestBefore(first, notes[0]->GetDurationCode()))
                    notes.insert(notes.begin(), rest), value = 6;
            if (const int normal = FillsBarInDuplets(notes) ? value * 3 / 2 : NormalCount(value, *notes[0]);
                normal > 0 && HoldsSoMany(notes, value))
                AddGroups(notes, notes.size(), {value, normal, 0, IgnoredNumber});
        }
    }

    /// The usual one for a number in this metre; 0 when it makes no sense there.
    int NormalCount(int number, const CDurationChunk& first) const
    {
        // Three eighths are a beat as they are. Each of them is divided as in any other metre.
        const bool isPartOfBeat = first.GetDurationCode() > (number == 3 ? duration::Eighth : duration::Sixteenth);
        const bool inThrees = HasCompoundTime(measure) && !isPartOfBeat;
        if (inThrees && number == 3)
            return 0;
        int normal = inThrees ? 3 : 2;
        while (2 * normal < number)
            normal *= 2;
        return number > normal || inThrees ? normal : 0;
    }

    /// Where the number of a tuplet may be missing: at equal notes under a beam, and the rest that may stand before
    /// them.
    void CollectEqualNotes()
    {
        const bool isCompound = HasCompoundTime(measure);
        for (size_t index = 0; index < columns.size(); ++index)
            for (CDurationChunk* first : columns[index].chunks) {
                if (groupOf.count(first) || first->GetDurationCode() < duration::Eighth || first->GetDots() > 0 ||
                    first->tag == tags::Rest)
                    continue;
                std::vector<CDurationChunk*> notes = EqualNotesFrom(*first);
                if (notes.size() % 3 == 2 || (isCompound && notes.size() == 1)) {
                    if (CDurationChunk* rest = RestBefore(index, first->GetDurationCode()))
                        notes.insert(notes.begin(), rest);
                    else if (CDurationChunk* misread = isCompound ? nullptr : MisreadRestOfSextuplet(index, notes)) {
                        notes.insert(notes.begin(), misread);
                        AddGroups(notes, 6, {6, 4, UnmarkedTuplet, 0, first->GetLength(true)});
                        continue;
                    }
                    else if (CDurationChunk* last = isCompound ? nullptr : RestBehind(*notes.back()))
                        notes.push_back(last);
                }
                if (notes.empty())
                    continue;
                if (!isCompound && notes.size() == 1 && IsUnequalPair(*first)) {
                    AddGroups(first->GetBeam()->GetStems(), 2, {3, 2, UnmarkedTuplet, 0});
                    continue;
                }
                const size_t size = notes.size() % 6 == 0 ? 6 : notes.size() % 3 == 0 ? 3 : 0;
                if (const int room = RoomForRun(notes); room > 0)
                    AddGroups(notes, notes.size(), {int(notes.size()), room, LongRun, 0});
                else if ((!isCompound && size > 0) || (size == 3 && EndBeamOfEighths(notes)))
                    AddGroups(notes, size, {int(size), int(size) / 3 * 2, CostOfTriplets(*first), 0});
                else if (isCompound && notes.size() % 2 == 0)
                    AddGroups(notes, 2, {2, 3, UnmarkedTuplet, 0});
                else if (notes.size() > 1 && (first->GetDurationCode() > duration::Eighth || IsTooLong()))
                    AddGroups(notes, notes.size(), MiscountedBeam());
            }
    }

    /// Another voice may share a triplet, as a quarter and an eighth below three eighths.
    void CollectCompanions()
    {
        for (size_t group = 0, count = groups.size(); group < count; ++group) {
            if (groups[group].actual <= groups[group].normal || groups[group].normal == 1 || members[group].empty())
                continue;
            const auto holds = [&](const CDurationChunk* member) {
                return [=](const Column& column) {
                    return std::count(column.chunks.begin(), column.chunks.end(), member) > 0;
                };
            };
            const auto first = std::find_if(columns.begin(), columns.end(), holds(members[group].front())),
                       last = std::find_if(first, columns.end(), holds(members[group].back()));
            std::vector<CDurationChunk*> notes;
            for (auto column = first; column != columns.end() && column <= last; ++column)
                std::copy_if(column->chunks.begin(), column->chunks.end(), std::back_inserter(notes),
                             [&](const CDurationChunk* chunk) { return groupOf.count(chunk) == 0; });
            if (notes.size() > 1 && std::count(first->chunks.begin(), first->chunks.end(), notes.front()) > 0 &&
                SumOf(notes) == SumOf(members[group]))
                AddGroups(notes, notes.size(), {groups[group].actual, groups[group].normal, 0, 0});
        }
    }

    /// Whether a beam goes over from eighths to these shorter notes.
    static bool EndBeamOfEighths(const std::vector<CDurationChunk*>& notes)
    {
        if (!notes.front()->HasBeam() || notes.front()->GetDurationCode() <= duration::Eighth)
            return false;
        const std::vector<CDurationChunk*>& stems = notes.front()->GetBeam()->GetStems();
        return stems.back() == notes.back() && stems.front()->GetDurationCode() == duration::Eighth;
    }

    int CostOfTriplets(const CDurationChunk& first) const
    {
        return clues.tripletsAreUsual && first.GetDurationCode() == duration::Eighth ? 0 : UnmarkedTuplet;
    }

    /// Runs are printed without a number, too. A beam that is too long for the bar by itself takes the time that the
    /// other notes leave. Returns how many of its notes that is; 0 where it makes no sense.
    int RoomForRun(const std::vector<CDurationChunk*>& notes) const
    {
        constexpr int ShortestRun = 5, MostSpeed = 3;
        const CDurationChunk& first = *notes.front();
        const int count = int(notes.size());
        if (count < ShortestRun || count % 6 == 0 || !IsTooLong() || !first.IsBeamStart() ||
            first.GetBeam()->GetStems().size() != notes.size())
            return 0;
        const int32_t value = DurationLength(first.GetDurationCode(), 0);
        const int32_t left = length - (measure.GetContentLength() - count * value);
        return left > 0 && left % value == 0 && left < count * value && MostSpeed * left >= count * value ? left / value
                                                                                                          : 0;
    }

    /// All notes of a beam are half or twice as long when one of its lines was overlooked or invented. That is likely
    /// where the whole measure is half or twice as long as it should be, and then for all its beams.
    RhythmGroup MiscountedBeam() const
    {
        const int32_t content = measure.GetContentLength();
        const bool isFirst = std::none_of(groups.begin(), groups.end(), IsMiscountedBeam);
        const int cost = 2 * content != length && content != 2 * length ? MiscountedLines
                         : isFirst                                      ? MissedLine
                                                                        : FurtherBeam;
        return IsTooLong() ? RhythmGroup{2, 1, cost, 0} : RhythmGroup{1, 2, cost, 0};
    }
    bool IsTooLong() const { return measure.GetContentLength() > length; }
    static bool IsMiscountedBeam(const RhythmGroup& group) { return std::min(group.actual, group.normal) == 1; }

    std::vector<CDurationChunk*> EqualNotesFrom(CDurationChunk& first) const
    {
        if (!first.HasBeam())
            return {&first};
        const std::vector<CDurationChunk*>& stems = first.GetBeam()->GetStems();
        const auto differs = [&](const CDurationChunk* note) {
            return note->GetDots() > 0 || note->GetDurationCode() != first.GetDurationCode() ||
                   note->GetMeasure() != &measure || groupOf.count(note) > 0;
        };
        const auto begin = std::find(stems.begin(), stems.end(), &first);
        if (begin != stems.begin() && !differs(begin[-1]))
            return {}; // They have been looked at together.
        return {begin, std::find_if(begin, stems.end(), differs)};
    }

    /// Whether the note and its only neighbour under the beam last as long as three of the shorter one.
    bool IsUnequalPair(const CDurationChunk& first) const
    {
        const std::vector<CDurationChunk*> stems =
            first.IsBeamStart() ? first.GetBeam()->GetStems() : std::vector<CDurationChunk*>();
        return stems.size() == 2 && HoldsSoMany(stems, 3) && !GoesOver(first) && groupOf.count(stems[1]) == 0;
    }

    /// Before five sixteenths, one that was taken for a quarter: both are tall and slim.
    CDurationChunk* MisreadRestOfSextuplet(size_t index, const std::vector<CDurationChunk*>& notes) const
    {
        return notes.size() == 5 && notes.front()->GetDurationCode() == duration::Sixteenth
                   ? RestBefore(index, duration::Quarter)
                   : nullptr;
    }

    CDurationChunk* RestBehind(const CDurationChunk& note) const
    {
        const auto holdsNote = [&](const Column& column) {
            return std::count(column.chunks.begin(), column.chunks.end(), &note) > 0;
        };
        const auto column = std::find_if(columns.begin(), columns.end(), holdsNote);
        return column == columns.end() ? nullptr : RestBefore(column - columns.begin() + 2, note.GetDurationCode());
    }

    CDurationChunk* RestBefore(size_t index, int32_t code) const
    {
        if (index == 0 || index > columns.size())
            return nullptr;
        for (CDurationChunk* chunk : columns[index - 1].chunks)
            if (chunk->tag == tags::Rest && chunk->GetDurationCode() == code && !groupOf.count(chunk))
                return chunk;
        return nullptr;
    }

    void AddGroups(const std::vector<CDurationChunk*>& notes, size_t size, const RhythmGroup& group)
    {
        for (size_t i = 0; i < notes.size(); ++i) {
            if (i % size == 0) {
                groups.push_back(group), members.emplace_back();
                // One that follows others is hardly ever marked.
                if (i > 0)
                    groups.back().costOfTuplet = std::min(group.costOfTuplet, FurtherTuplet);
            }
            members.back().push_back(notes[i]);
            groupOf[notes[i]] = int(groups.size()) - 1;
        }
    }

    void CollectMoments()
    {
        std::set<int> opened;
        OpenBeams openBeams{};
        for (size_t i = 0; i < columns.size(); ++i) {
            const Column& column = columns[i];
            RhythmMoment moment;
            moment.position = column.position;
            LookAtOtherStaves(moment, column.chunks.size() == 1 && column.chunks[0]->tag == tags::Rest);
            for (const CDurationChunk* chunk : column.chunks) {
                RhythmSound sound;
                sound.values = ValuesOf(*chunk);
                sound.costOfGap = GoesOver(*chunk) || (i > 0 && GoesOver(*columns[i - 1].chunks[0])) ? 0
                                  : LacksFirstNote(*chunk)                                           ? ShortBeam
                                                                                                     : SilentHand;
                if (const auto group = groupOf.find(chunk); group != groupOf.end()) {
                    sound.group = group->second;
                    sound.opensGroup = opened.insert(sound.group).second;
                }
                if (chunk->HasBeam() && !GoesOver(*chunk))
                    PutIntoBeam(sound, *chunk, openBeams);
                moment.sounds.push_back(sound);
            }
            if (column.wasJoined)
                moment.costOfJoining = 0, moment.costOfFollowing = ApartAfterAll;
            else if (i > 0 && columns[i - 1].event->CanMergeWith(*column.event))
                moment.costOfJoining = CostOfJoining(column, columns[i - 1]);
            moment.costOfEntry = LacksFirstNote(*column.chunks[0])             ? ShortBeam
                                 : i == 0 || TurnsAway(column, columns[i - 1]) ? SecondVoice
                                                                               : SilentVoice;
            const bool isRest = column.chunks.size() == 1 && column.chunks[0]->tag == tags::Rest;
            if (isRest && IsWholeRest(column.chunks[0])) {
                // Beside notes it says that another voice is silent, or it was misread.
                moment.costOfNothing = 0;
                moment.sounds[0].values[0].cost = RhythmMoment::Never;
            }
            else if (isRest)
                moment.costOfNothing = InventedRest;
            else if (MayBeSmall(i, moment.earliest == moment.latest))
                moment.costOfNothing = SmallNote;
            moments.push_back(moment);
        }
    }

    bool HoldsAll(const std::vector<CDurationChunk*>& notes) const
    {
        size_t count = 0;
        for (const Column& column : columns)
            count += column.chunks.size();
        return notes.size() == count;
    }

    /// In compound time all voices of a bar may go in duplets, with one 6 for six eighths or with none.
    void PutAllIntoDuplets()
    {
        const int32_t eighths = length / DurationLength(duration::Eighth, 0);
        for (RhythmGroup& group : groups)
            group.costOfTuplet = RhythmMoment::Never, group.costOfPlain = 0;
        groups.push_back({eighths / 3 * 2, eighths, UnmarkedTuplet, 0});
        members.emplace_back();
        for (size_t i = 0; i < columns.size(); ++i)
            for (size_t n = 0; n < columns[i].chunks.size(); ++n) {
                moments[i].sounds[n].group = int(groups.size()) - 1;
                moments[i].sounds[n].opensGroup = i == 0 && n == 0;
                members.back().push_back(columns[i].chunks[n]);
            }
    }

    using OpenBeams = std::array<const CBeamChunkData*, RhythmSound::MostBeams>;

    static void PutIntoBeam(RhythmSound& sound, const CDurationChunk& chunk, OpenBeams& openBeams)
    {
        const CBeamChunkData* beam = chunk.GetBeam();
        auto place = std::find(openBeams.begin(), openBeams.end(), beam);
        sound.opensBeam = place == openBeams.end();
        if (sound.opensBeam)
            place = std::find(openBeams.begin(), openBeams.end(), nullptr);
        if (place == openBeams.end())
            return;
        sound.beam = int(place - openBeams.begin());
        sound.closesBeam = beam->GetStems().back() == &chunk;
        *place = sound.closesBeam ? nullptr : beam;
    }

    /// Whether a beam would end on a beat if it had one note more: a long note of another voice stands for its first.
    bool LacksFirstNote(const CDurationChunk& chunk) const
    {
        if (!chunk.IsBeamStart())
            return false;
        const int32_t sum = SumOf(chunk.GetBeam()->GetStems());
        return sum % Beat() != 0 && (sum + DurationLength(chunk.GetDurationCode(), 0)) % Beat() == 0;
    }

    int32_t Beat() const
    {
        return measure.GetMeasureLength() / measure.GetTimeSignature()->GetSignature().numerator *
               (HasCompoundTime(measure) ? 3 : 1);
    }

    static int32_t SumOf(const std::vector<CDurationChunk*>& notes)
    {
        int32_t sum = 0;
        for (const CDurationChunk* note : notes)
            sum += DurationLength(note->GetDurationCode(), note->GetDots());
        return sum;
    }

    /// Whether its voice has notes on the other staff, too.
    bool GoesOver(const CDurationChunk& chunk) const
    {
        const auto isElsewhere = [&](const CDurationChunk* stem) { return stem->GetMeasure() != &measure; };
        return chunk.HasBeam() &&
               std::any_of(chunk.GetBeam()->GetStems().begin(), chunk.GetBeam()->GetStems().end(), isElsewhere);
    }

    /// A dot may stand between the chords of two voices.
    int CostOfJoining(const Column& column, const Column& before) const
    {
        const int32_t distance = column.position - before.position;
        return distance < headWidth ? TogetherAfterAll
               : distance < 3 * headWidth && before.chunks[0]->GetDots() > 0 && TurnsAway(column, before)
                   ? TogetherBehindDot
                   : RhythmMoment::Never;
    }

    /// Whether the stems show that another voice enters.
    static bool TurnsAway(const Column& column, const Column& before)
    {
        const CDurationChunk &chunk = *column.chunks[0], &other = *before.chunks[0];
        return chunk.tag != tags::Rest && other.tag != tags::Rest && chunk.IsStemDown() != other.IsStemDown();
    }

    /// Whether a column may be a grace note: one that stands close before the next chord or the barline. If another
    /// staff has a note there, only a short stem can tell.
    bool MayBeSmall(size_t index, bool isDated) const
    {
        const Column& column = columns[index];
        const int32_t next = index + 1 < columns.size() ? columns[index + 1].position : MeasureWidth;
        const CDurationChunk& chunk = *column.chunks[0];
        return column.event->CountVoices() == 1 && chunk.GetFirstNote() == chunk.GetLastNote() && !chunk.HasBeam() &&
               chunk.GetDurationCode() >= duration::Half && chunk.GetDots() == 0 &&
               next - column.position < 3 * headWidth && (!isDated || HasShortStem(chunk));
    }
    static bool HasShortStem(const CDurationChunk& chunk)
    {
        constexpr int LongestOfSmallNote = 6; // steps; others have seven at least
        return std::abs(chunk.GetSignedLength()) < LongestOfSmallNote * HeightOfStep;
    }

    /// Whether its stem stands between those of a beam, on the same side of the heads. Then it probably touches it.
    static bool StandsInBeam(const CDurationChunk& chunk)
    {
        const int32_t position = chunk.GetVerticalEvent()->GetPosition();
        for (const CVerticalEventChunk* event : chunk.GetMeasure()->CollectVerticalEvents())
            for (const CDurationChunk* other : event->CollectVoices()) {
                if (event->IsGrace() || event->GetPosition() >= position || !other->IsBeamStart() ||
                    other->IsStemDown() != chunk.IsStemDown())
                    continue;
                const CDurationChunk& last = *other->GetBeam()->GetStems().back();
                if (last.GetMeasure() == chunk.GetMeasure() && last.GetVerticalEvent()->GetPosition() > position)
                    return true;
            }
        return false;
    }

    /// Notes without flags may stand before a beam of eighths, as close to it as those to each other: then it was not
    /// found to reach them. Returns how far apart its notes stand; 0 for any other note.
    static int32_t SpacingOfNextBeam(const CDurationChunk& chunk)
    {
        const CVerticalEventChunk* event = chunk.GetVerticalEvent();
        const CVerticalEventChunk* next = event->NextVerticalEvent(true, true);
        if (next == nullptr || chunk.HasBeam() || chunk.GetDurationCode() != duration::Quarter || chunk.GetDots() > 0)
            return 0;
        for (const CDurationChunk* other : next->CollectVoices())
            if (other->HoldsNotes() && other->IsStemDown() == chunk.IsStemDown()) {
                const int32_t spacing =
                    other->IsBeamStart() ? SpacingOfEighths(*other->GetBeam(), *next) : SpacingOfNextBeam(*other);
                if (5 * (next->GetPosition() - event->GetPosition()) <= 6 * spacing)
                    return spacing;
            }
        return 0;
    }

    static int32_t SpacingOfEighths(const CBeamChunkData& beam, const CVerticalEventChunk& first)
    {
        const std::vector<CDurationChunk*>& stems = beam.GetStems();
        const bool isEven = std::all_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
            return stem->GetDurationCode() == duration::Eighth && stem->GetDots() == 0 &&
                   stem->GetMeasure() == first.GetMeasure();
        });
        const int32_t width = stems.back()->GetVerticalEvent()->GetPosition() - first.GetPosition();
        return isEven && stems.size() > 1 ? width / int32_t(stems.size() - 1) : 0;
    }

    /// Whether the note has but one neighbour under its beam, and both would fill a beat if it had that value.
    bool FillsPair(const CDurationChunk& chunk, int32_t code, int32_t dots) const
    {
        if (!chunk.HasBeam() || chunk.GetBeam()->GetStems().size() != 2 || GoesOver(chunk))
            return false;
        const int32_t sum = SumOf(chunk.GetBeam()->GetStems());
        return sum % Beat() != 0 &&
               (sum + DurationLength(code, dots) - DurationLength(chunk.GetDurationCode(), chunk.GetDots())) % Beat() ==
                   0;
    }

    std::vector<RhythmValue> ValuesOf(const CDurationChunk& chunk) const
    {
        const int32_t code = chunk.GetDurationCode(), dots = chunk.GetDots();
        std::vector<RhythmValue> values;
        const auto add = [&](int32_t otherCode, int32_t otherDots, int cost) {
            if (otherCode <= duration::HundredTwentyEighth)
                values.push_back({otherCode, otherDots, DurationLength(otherCode, otherDots), cost});
        };
        add(code, dots, 0);
        const bool isRest = chunk.tag == tags::Rest;
        add(code, dots > 0 ? 0 : 1,
            FillsPair(chunk, code, dots > 0 ? 0 : 1) ? DotOfPair
            : dots > 0                               ? InventedDot
            : isRest                                 ? MissedDotOfRest
            : chunk.HasBeam()                        ? MissedDotInBeam
                                                     : MissedDot);
        if (dots == 1 && !isRest && !HasCompoundTime(*chunk.GetMeasure())) // There one dot already fills the beat.
            add(code, 2, chunk.HasBeam() ? SecondDotInBeam : SecondDot);
        if (isRest) {
            if (code <= duration::Half)
                add(code == duration::Half ? duration::Whole : duration::Half, dots, WrongBlockRest);
            if (code >= duration::Quarter)
                add(code + 1, dots, WrongRest);
            if (code > duration::Quarter)
                add(code - 1, dots, WrongRest);
            if (code == duration::Quarter || code == duration::Sixteenth) // Both are tall and slim.
                add(duration::Quarter + duration::Sixteenth - code, dots, SlimRest);
            if (chunk.GetVerticalEvent()->CountVoices() > 1)
                values.push_back({code, dots, 0, InventedRest});
        }
        else if (chunk.HasBeam()) {
            add(code + 1, dots, MissedLine);
            if (code > duration::Eighth)
                add(code - 1, dots, FillsPair(chunk, code - 1, dots) ? LineOfPair : InventedLine);
        }
        else if (code >= duration::Quarter) {
            add(code + 1, dots, StandsInBeam(chunk) || SpacingOfNextBeam(chunk) > 0 ? MissedBeam : MissedFlag);
            if (code == duration::Quarter)
                add(duration::Sixteenth, dots, MissedFlags);
            add(code - 1, dots, code == duration::Quarter ? WrongFill : InventedFlag);
        }
        else if (code == duration::Half) {
            add(duration::Quarter, dots, WrongFill);
        }
        return values;
    }

    void LookAtOtherStaves(RhythmMoment& moment, bool isRest) const
    {
        // Heads a step apart stand on both sides of their stem, so that a chord may begin a head farther left.
        const int32_t near = headWidth / 2, unsure = 3 * headWidth / 2;
        for (const TimedPlace& other : others) {
            const int32_t distance = other.position - moment.position;
            if (std::abs(distance) <= near && (isRest || !other.isOfRest)) {
                moment.earliest = moment.latest = other.time;
                return;
            }
            if (other.isOfRest)
                continue;
            if (distance < -unsure)
                moment.earliest = std::max(moment.earliest, other.time + 1);
            else if (distance > unsure)
                moment.latest = std::min(moment.latest, other.time - 1);
        }
    }

    // What it becomes

    bool IsTimedAs(const Rhythm& rhythm) const
    {
        for (size_t i = 0; i < columns.size(); ++i)
            for (const CDurationChunk* chunk : ChunksThatRemain(rhythm, i))
                if (std::abs(chunk->GetStartTime() - rhythm.moments[i].time) > TimeTolerance)
                    return false;
        return true;
    }

    /// A voice that still sounds delays what is put into it.
    void FixVoices(const Rhythm& rhythm)
    {
        std::vector<Silence> chunks = silences;
        for (size_t i = 0; i < columns.size(); ++i)
            for (CDurationChunk* chunk : ChunksThatRemain(rhythm, i))
                chunks.push_back({chunk, rhythm.moments[i].time, nullptr});
        // Of those that begin together, a tied one chooses first: it has to stay in its voice.
        const auto order = [](const Silence& each) {
            return std::pair(each.time, each.rest->GetTiedStem(false) == nullptr);
        };
        std::stable_sort(chunks.begin(), chunks.end(), [&](auto& a, auto& b) { return order(a) < order(b); });

        VoicesInUse voices;
        std::map<const CDurationChunk*, int> chosen;
        for (const auto& [chunk, time, followedBy] : chunks) {
            const int voice =
                followedBy != nullptr ? voices.ChooseForSilence(time, *followedBy) : voices.Choose(time, *chunk);
            if (voice < 0)
                return;
            chosen[chunk] = voice;
            chunk->ChangePermanentVoice(transaction, voice); // and those of its beam
            voices.Take(voice, *chunk, time);
        }
        // One after the other, as each event asks whether those behind it still fit.
        for (const auto& each : chunks)
            each.rest->ClearPermanentVoice(transaction);
        for (CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
            for (CDurationChunk* chunk : event->CollectVoices())
                if (const auto voice = chosen.find(chunk); voice != chosen.end())
                    chunk->ChangePermanentVoice(transaction, voice->second);
            if (!event->IsGrace())
                event->AssignVoices(transaction, VoiceChoice::Anew);
            measure.UpdateTiming();
        }
    }

    std::vector<CDurationChunk*> ChunksThatRemain(const Rhythm& rhythm, size_t index) const
    {
        std::vector<CDurationChunk*> chunks;
        const std::vector<int>& values = rhythm.moments[index].values;
        for (size_t n = 0; n < values.size(); ++n)
            if (moments[index].sounds[n].values[values[n]].length > 0)
                chunks.push_back(columns[index].chunks[n]);
        return chunks;
    }

    void AddTuplet(size_t group)
    {
        const std::vector<CDurationChunk*>& notes = members[group];
        const int actual = groups[group].actual, normal = groups[group].normal;
        if (!HoldsAll(notes)) {
            AddUnmarkedTuplet(transaction, notes, actual, normal);
            return;
        }
        const auto isNumbered = [&](const DoubtfulNumber& number) {
            return std::any_of(notes.begin(), notes.end(), [&](const CDurationChunk* note) {
                return std::count(number.chunks.begin(), number.chunks.end(), note->GetId()) > 0;
            });
        };
        AddUnmarkedTuplet(transaction, notes, actual, normal, CLongChunkData::AllVoices)
            .SetHidden(std::none_of(clues.numbers.begin(), clues.numbers.end(), isNumbered));
    }

    /// With hidden rests that lead from the event to the column.
    void FillSilence(CVerticalEventChunk& event, const Rhythm& rhythm, size_t index)
    {
        const Rhythm::Moment& moment = rhythm.moments[index];
        const std::vector<CDurationChunk*> following = ChunksThatRemain(rhythm, index);
        const int32_t begin = moment.time - moment.silence, from = event.GetPosition();
        // A tuplet of all voices will hold the rests, too.
        const RhythmGroup plain{1, 1, 0, 0},
            tuplet = !groups.empty() && rhythm.tuplets.back() && HoldsAll(members.back()) ? groups.back() : plain;
        if (moment.silence * tuplet.actual / tuplet.normal % DurationLength(duration::HundredTwentyEighth, 0) != 0)
            return;
        CVerticalEventChunk* place = &event;
        for (int32_t time = begin; time < moment.time;) {
            CRestChunk* rest =
                InsertHiddenRest(transaction, *place, (moment.time - time) * tuplet.actual / tuplet.normal);
            if (rest == nullptr)
                return;
            silences.push_back({rest, time, following.empty() ? rest : following[0]});
            time += rest->GetLength(true) * tuplet.normal / tuplet.actual;
            if (time < moment.time)
                place = &InsertVerticalEvent(
                    transaction, measure,
                    from + int32_t(int64_t{columns[index].position - from} * (time - begin) / moment.silence));
        }
    }

    void UpdateVoices()
    {
        measure.UpdateTiming();
        measure.AssignVoicesAnew(transaction);
        measure.UpdateTiming();
    }

    void SetValue(CDurationChunk& chunk, const RhythmValue& value)
    {
        if (value.code != chunk.GetDurationCode())
            chunk.SetDurationCodeWithUndo(transaction, value.code);
        if (value.dots != chunk.GetDots())
            chunk.ChangeDots(transaction, value.dots, false);
    }

    /// A slash goes through a flag, so that small notes without one are long.
    void MakeGraceNote(CDurationChunk& chunk)
    {
        const bool hasFlag = chunk.GetDurationCode() >= duration::Eighth;
        chunk.SetDurationCodeWithUndo(transaction, hasFlag ? duration::Eighth : duration::Quarter);
        chunk.GetVerticalEvent()->SetGraceWithUndo(transaction, hasFlag ? CVerticalEventChunk::Acciaccatura
                                                                        : CVerticalEventChunk::Appoggiatura);
    }

    void JoinWithPrevious(size_t index)
    {
        CVerticalEventChunk &old = *columns[index].event, &previous = *columns[index - 1].event;
        old.MergeVoicesInto(transaction, previous);
        for (size_t i = index; i < columns.size() && columns[i].event == &old; ++i)
            columns[i].event = &previous;
    }

    /// The column and those behind it that are in its event get one of their own.
    void Separate(size_t index)
    {
        CVerticalEventChunk& old = *columns[index].event;
        const CVerticalEventChunk* next = old.NextVerticalEvent(true, false);
        const int32_t limit = next != nullptr ? next->GetPosition() : MeasureWidth;
        const int32_t position = std::min(columns[index].position, (old.GetPosition() + limit) / 2);
        CVerticalEventChunk& own = InsertVerticalEvent(transaction, measure, position);
        for (size_t i = index; i < columns.size() && columns[i].event == &old; ++i)
            for (CDurationChunk* chunk : columns[i].chunks)
                chunk->MoveToVerticalEventWithUndo(transaction, own);
        for (size_t i = index; i < columns.size() && columns[i].event == &old; ++i)
            columns[i].event = &own;
        own.NudgeSpannerEnds(transaction);
        old.NudgeSpannerEnds(transaction);
    }

    CEditTransaction& transaction;
    CMeasure& measure;
    const int32_t length;
    const std::vector<TimedPlace>& others;
    const TupletClues& clues;
    const int32_t headWidth; ///< as a difference of positions
    std::vector<Column> columns;
    std::vector<CDurationChunk*> silentVoices; ///< the whole rests that say so
    /// A rest that was put in, with what comes behind it; itself where only specks do.
    struct Silence
    {
        CDurationChunk* rest;
        int32_t time;
        const CDurationChunk* followedBy;
    };
    std::vector<Silence> silences;
    std::vector<CTupletChunkData*> read;
    std::vector<std::vector<CDurationChunk*>> members; ///< by group; those of the read tuplets come first
    std::map<const CDurationChunk*, int> groupOf;
    std::vector<RhythmGroup> groups;
    std::vector<RhythmMoment> moments;
};

MeasureRepair::MeasureRepair(CEditTransaction& transaction, CMeasure& measure, int32_t length,
                             const std::vector<TimedPlace>& others, const TupletClues& clues)
    : search(std::make_unique<Search>(transaction, measure, length, others, clues))
{}
MeasureRepair::MeasureRepair(MeasureRepair&&) noexcept = default;
MeasureRepair::~MeasureRepair() = default;

bool MeasureRepair::Read() { return search->Read(); }
HandToRead MeasureRepair::AsHand() const { return search->AsHand(); }
std::optional<Rhythm> MeasureRepair::Find() { return search->Find(); }
bool MeasureRepair::IsDoubtful(const Rhythm& rhythm) const { return search->IsDoubtful(rhythm); }
bool MeasureRepair::MayLackNote(const Rhythm& rhythm) const { return search->MayLackNote(rhythm); }
void MeasureRepair::Apply(const Rhythm& rhythm) { search->Apply(rhythm); }

} // namespace vx
