// Which notes of a measure may be tuplets, with or without a number.

#include "Score/Finishing/MeasureRepairSearch.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Finishing/MetreRepair.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

// What it costs to believe in it
constexpr int FurtherTuplet = 1, LongRun = 3, IgnoredNumber = 1, InventedTuplet = 4, MiscountedLines = 8,
              FurtherBeam = 1;

constexpr int MostUsualNumber = 7; // The time of larger ones is whatever the other notes leave.

/// Whether a beam goes over from eighths to these shorter notes.
bool EndBeamOfEighths(const std::vector<CDurationChunk*>& notes)
{
    // Codes grow as notes get shorter, so anything up to an eighth is turned away here, and so is
    // a note without a beam.
    if (!notes.front()->HasBeam() || notes.front()->GetDurationCode() <= duration::Eighth)
        return false;
    const std::vector<CDurationChunk*>& stems = notes.front()->GetBeam()->GetStems();
    // The notes must run to the end of the beam, and the beam must open with an eighth. An eighth
    // followed by three sixteenths passes if the sixteenths are the notes asked about.
    return stems.back() == notes.back() && stems.front()->GetDurationCode() == duration::Eighth;
}

} // namespace

/// Whether the notes last as long as so many of one plain value. Dotted ones alone are no tuplet.
bool HoldsSoMany(const std::vector<CDurationChunk*>& notes, int number)
{
    // Two dotted eighths last as long as three eighths and would otherwise pass for a three. An
    // empty list also ends here, since the test holds for no notes at all.
    if (std::all_of(notes.begin(), notes.end(), [](const CDurationChunk* note) { return note->GetDots() > 0; }))
        return false;
    int32_t sum = 0;
    for (const CDurationChunk* note : notes)
        sum += DurationLength(note->GetDurationCode(), note->GetDots());
    // Tries each plain value from a half downwards. A quarter and an eighth make three eighths, so
    // they hold three although they are only two notes.
    for (int32_t code = duration::Half; code <= duration::HundredTwentyEighth; ++code)
        if (sum == number * DurationLength(code, 0))
            return true;
    return false;
}

// Takes over the tuplets that were read, giving each the same index in read, groups and members.
// This relies on groups and members being empty at the start, because the index is worked out from
// read alone.
void MeasureRepair::Search::CollectTuplets()
{
    for (const Column& column : columns)
        for (CDurationChunk* chunk : column.chunks)
            if (CTupletChunkData* tuplet = chunk->GetTuplet(0)) {
                const auto known = std::find(read.begin(), read.end(), tuplet);
                // For a tuplet not met before this is the size of read, the very index it gets
                // below. It must be taken before push_back, which may invalidate the iterator.
                groupOf[chunk] = int(known - read.begin());
                if (known == read.end()) {
                    read.push_back(tuplet);
                    // Believing the tuplet costs nothing, while taking its notes as plain costs
                    // InventedTuplet. A group that is dropped later only loses its members. Its
                    // slot stays, so that the indices in groupOf remain right.
                    groups.push_back({tuplet->GetActualCount(), tuplet->GetNormalCount(), 0, InventedTuplet});
                    members.emplace_back();
                }
                members[groupOf[chunk]].push_back(chunk);
            }
    // One that does not hold as many notes as its number says has been read in the wrong place, and goes. With the
    // right number of chords it may also have a misread one.
    for (size_t group = 0; group < read.size(); ++group)
        if (!HoldsSoMany(members[group], groups[group].actual) && int(members[group].size()) != groups[group].actual)
            for (const CDurationChunk* chunk : std::exchange(members[group], {}))
                groupOf.erase(chunk);
    // When the written notes come to two thirds of a compound bar, the ratio is turned round so
    // that they fill it: two go in the time of three, four in the time of six.
    for (size_t group = 0; group < read.size(); ++group)
        if (FillsBarInDuplets(members[group]))
            groups[group].normal = groups[group].actual * 3 / 2;
}

bool MeasureRepair::Search::FillsBarInDuplets(const std::vector<CDurationChunk*>& notes) const
{
    // Whole numbers avoid a division. With a bar of six eighths, four written eighths fit, as 3 *
    // 4 equals 2 * 6.
    return HasCompoundTime(measure) && 3 * SumOf(notes) == 2 * length;
}

// Makes one group for each doubtful number from the notes it names that no group has yet. Notes in
// a group are left alone, so whatever collects first has the first claim.
void MeasureRepair::Search::CollectNumberedNotes()
{
    for (const DoubtfulNumber& number : clues.numbers) {
        std::vector<CDurationChunk*> notes;
        size_t first = 0;
        for (size_t index = 0; index < columns.size(); ++index)
            for (CDurationChunk* chunk : columns[index].chunks)
                if (std::count(number.chunks.begin(), number.chunks.end(), chunk->GetId()) > 0 &&
                    !groupOf.count(chunk)) {
                    // Keeps the column of the first note found, because the search for a rest
                    // below starts from there.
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
        // Where the beats go in threes, seven may also stand for six.
        const int left = RoomForRun(notes, true);
        // Here the room left in the bar decides even for a number up to seven, for instance seven
        // notes in the time of six. With no room left, NormalCount is asked instead.
        const bool inThrees = measure.GetTimeSignature()->GetSignature().numerator % 3 == 0 && left % 3 == 0;
        const int room = value > MostUsualNumber || inThrees ? left : 0;
        // Filling a compound bar goes before the room left, and that before the usual ratio. A
        // ratio of zero, or notes whose written lengths don't add up to the number, leave the
        // notes ungrouped.
        if (const int normal = FillsBarInDuplets(notes) ? value * 3 / 2
                               : room > 0               ? room
                                                        : NormalCount(value, *notes[0]);
            normal > 0 && HoldsSoMany(notes, value))
            AddGroups(notes, notes.size(), {value, normal, 0, IgnoredNumber});
    }
}

// Gives how many plain notes the number stands for, or 0 if it makes no tuplet. The length of the
// first note tells whether a compound beat or a part of it is divided.
int MeasureRepair::Search::NormalCount(int number, const CDurationChunk& first) const
{
    // Three eighths are a beat as they are. Each of them is divided as in any other metre.
    const bool isPartOfBeat = first.GetDurationCode() > (number == 3 ? duration::Eighth : duration::Sixteenth);
    const bool inThrees = HasCompoundTime(measure) && !isPartOfBeat;
    if (inThrees && number == 3)
        return 0;
    // Doubles from 2, or from 3 for a compound beat, until twice the result is no less than the
    // number. Thus 5, 6 and 7 go in the time of 4, while in threes 7 goes in the time of 6 and 4
    // in the time of 3.
    int normal = inThrees ? 3 : 2;
    while (2 * normal < number)
        normal *= 2;
    // In twos a number must exceed its normal count, so 2 gives nothing. In threes it may be
    // smaller, as with 2 in the time of 3.
    return number > normal || inThrees ? normal : 0;
}

// Looks for tuplets without a number among plain, undotted notes from an eighth down that have no
// group yet. The first reading that fits takes the notes, so the order of the branches matters.
void MeasureRepair::Search::CollectEqualNotes()
{
    const bool isCompound = HasCompoundTime(measure);
    for (size_t index = 0; index < columns.size(); ++index)
        for (CDurationChunk* first : columns[index].chunks) {
            if (groupOf.count(first) || first->GetDurationCode() < duration::Eighth || first->GetDots() > 0 ||
                first->tag == tags::Rest)
                continue;
            std::vector<CDurationChunk*> notes = EqualNotesFrom(*first);
            // Two, five or eight notes are one short of full threes, and a single note in compound
            // time is one short of a duplet. A rest of the same value may supply it, first from
            // the column before, then from the one behind.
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
            // A beamed eighth and sixteenth differ in value, so EqualNotesFrom gives only one of
            // them. The group is made from the whole beam instead, as three sixteenths in the time
            // of two.
            if (!isCompound && notes.size() == 1 && IsUnequalPair(*first)) {
                AddGroups(first->GetBeam()->GetStems(), 2, {3, 2, UnmarkedTuplet, 0});
                continue;
            }
            // Twelve notes become two sixes and nine become three threes. Zero means that the
            // count does not divide by three.
            const size_t size = notes.size() % 6 == 0 ? 6 : notes.size() % 3 == 0 ? 3 : 0;
            // A long run that exactly fills the room left goes before triplets. Nine notes under
            // one beam may thus be a single group instead of three.
            if (const int room = RoomForRun(notes); room > 0)
                AddGroups(notes, notes.size(), {int(notes.size()), room, LongRun, 0});
            else if ((!isCompound && size > 0) ||
                     (size == 3 && (EndBeamOfEighths(notes) || HasNumberedTriplet(first->GetDurationCode()))))
                AddGroups(notes, size, {int(size), int(size) / 3 * 2, CostOfTriplets(*first), 0});
            else if (isCompound && notes.size() % 2 == 0)
                AddGroups(notes, 2, {2, 3, UnmarkedTuplet, 0});
            else if (notes.size() > 1 && (first->GetDurationCode() > duration::Eighth || IsTooLong()))
                AddGroups(notes, notes.size(), MiscountedBeam());
        }
}

// Gives notes sounding against a tuplet the same ratio, such as a quarter and an eighth against
// three eighths. Both readings cost nothing, as the tuplet they go with already bears the cost.
void MeasureRepair::Search::CollectCompanions()
{
    // The count is fixed beforehand because AddGroups appends to groups, and companions are not to
    // be given companions themselves.
    for (size_t group = 0, count = groups.size(); group < count; ++group) {
        // Passes over duplets, beams taken at half their length and groups that have lost their
        // members.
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
        // The notes must start in the same column as the tuplet and have the same written length.
        // The size is tested first: if no column was found, notes is empty and first must not be
        // dereferenced.
        if (notes.size() > 1 && std::count(first->chunks.begin(), first->chunks.end(), notes.front()) > 0 &&
            SumOf(notes) == SumOf(members[group]))
            AddGroups(notes, notes.size(), {groups[group].actual, groups[group].normal, 0, 0});
    }
}

// A numbered triplet of the same value elsewhere in the measure makes one without a number cheaper
// to believe in.
int MeasureRepair::Search::CostOfTriplets(const CDurationChunk& first) const
{
    return clues.tripletsAreUsual && first.GetDurationCode() == duration::Eighth ? 0
           : HasNumberedTriplet(first.GetDurationCode())                         ? FurtherTuplet
                                                                                 : UnmarkedTuplet;
}

bool MeasureRepair::Search::HasNumberedTriplet(int32_t code) const
{
    // Stops at the size of read, so only tuplets that were read count, not groups added since.
    for (size_t group = 0; group < read.size(); ++group)
        if (groups[group].actual == 3 && groups[group].normal == 2 && !members[group].empty() &&
            members[group].front()->GetDurationCode() == code)
            return true;
    return false;
}

int MeasureRepair::Search::RoomForRun(const std::vector<CDurationChunk*>& notes, bool hasNumber) const
{
    constexpr int ShortestRun = 5, MostSpeed = 3;
    const CDurationChunk& first = *notes.front();
    const int count = int(notes.size());
    // The bar must be too long, and the notes must be one whole beam. Without a number, six or a
    // multiple of it is left to the sextuplets.
    if (count < ShortestRun || (!hasNumber && count % 6 == 0) || !IsTooLong() || !first.IsBeamStart() ||
        first.GetBeam()->GetStems().size() != notes.size())
        return 0;
    const int32_t value = DurationLength(first.GetDurationCode(), 0);
    // Takes the run out of the content to see what the other notes leave. With a bar of sixteen
    // sixteenths, three quarters and seven sixteenths, that is 16 - (19 - 7) = 4, so seven go in
    // the time of four.
    const int32_t left = length - (measure.GetContentLength() - count * value);
    const bool isTooFast = !hasNumber && MostSpeed * left < count * value;
    return left > 0 && left % value == 0 && left < count * value && !isTooFast ? left / value : 0;
}

// Reads a beam as having one line too few or too many: notes last half as long in a bar that is
// too long, otherwise twice as long.
RhythmGroup MeasureRepair::Search::MiscountedBeam() const
{
    const int32_t content = measure.GetContentLength();
    const bool isFirst = std::none_of(groups.begin(), groups.end(), IsMiscountedBeam);
    // This is cheap only if the content is exactly half or double the bar. Then the first such
    // beam costs MissedLine and later ones FurtherBeam.
    const int cost = 2 * content != length && content != 2 * length ? MiscountedLines
                     : isFirst                                      ? MissedLine
                                                                    : FurtherBeam;
    return IsTooLong() ? RhythmGroup{2, 1, cost, 0} : RhythmGroup{1, 2, cost, 0};
}

std::vector<CDurationChunk*> MeasureRepair::Search::EqualNotesFrom(CDurationChunk& first) const
{
    if (!first.HasBeam())
        return {&first};
    const std::vector<CDurationChunk*>& stems = first.GetBeam()->GetStems();
    const auto differs = [&](const CDurationChunk* note) {
        return note->GetDots() > 0 || note->GetDurationCode() != first.GetDurationCode() ||
               note->GetMeasure() != &measure || groupOf.count(note) > 0;
    };
    const auto begin = std::find(stems.begin(), stems.end(), &first);
    // An equal note before this one means that the run was already tried from its start. The empty
    // result makes the caller move on, so that no part of a run is tried by itself.
    if (begin != stems.begin() && !differs(begin[-1]))
        return {}; // They have been looked at together.
    return {begin, std::find_if(begin, stems.end(), differs)};
}

bool MeasureRepair::Search::IsUnequalPair(const CDurationChunk& first) const
{
    const std::vector<CDurationChunk*> stems =
        first.IsBeamStart() ? first.GetBeam()->GetStems() : std::vector<CDurationChunk*>();
    // Needs the first note of a beam of two. Any other note leaves stems empty, and the size test
    // must fail before stems[1] is read.
    return stems.size() == 2 && HoldsSoMany(stems, 3) && !GoesOver(first) && groupOf.count(stems[1]) == 0;
}

CDurationChunk* MeasureRepair::Search::MisreadRestOfSextuplet(size_t index,
                                                              const std::vector<CDurationChunk*>& notes) const
{
    // Five sixteenths right after a quarter rest may be a sextuplet whose first rest was misread.
    // The caller passes the length of a sixteenth along with the group.
    return notes.size() == 5 && notes.front()->GetDurationCode() == duration::Sixteenth
               ? RestBefore(index, duration::Quarter)
               : nullptr;
}

CDurationChunk* MeasureRepair::Search::RestBehind(const CDurationChunk& note) const
{
    const auto holdsNote = [&](const Column& column) {
        return std::count(column.chunks.begin(), column.chunks.end(), &note) > 0;
    };
    const auto column = std::find_if(columns.begin(), columns.end(), holdsNote);
    // RestBefore looks one column before its index, so adding 2 reaches the column after the note.
    // Behind the last column the index is too large and gives null.
    return column == columns.end() ? nullptr : RestBefore(column - columns.begin() + 2, note.GetDurationCode());
}

CDurationChunk* MeasureRepair::Search::RestBefore(size_t index, int32_t code) const
{
    if (index == 0 || index > columns.size())
        return nullptr;
    for (CDurationChunk* chunk : columns[index - 1].chunks)
        if (chunk->tag == tags::Rest && chunk->GetDurationCode() == code && !groupOf.count(chunk))
            return chunk;
    return nullptr;
}

// Cuts the notes into groups of the given size, which must not be zero, and records them in
// groupOf so that later searches pass them by. Leftover notes would form a smaller last group.
void MeasureRepair::Search::AddGroups(const std::vector<CDurationChunk*>& notes, size_t size, const RhythmGroup& group)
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

bool MeasureRepair::Search::HoldsAll(const std::vector<CDurationChunk*>& notes) const
{
    // Compares counts only, which is enough as long as the notes are distinct and come from these
    // columns.
    size_t count = 0;
    for (const Column& column : columns)
        count += column.chunks.size();
    return notes.size() == count;
}

// Puts the whole bar into one group, replacing the groups given to the sounds so far. The moments
// must already match the columns, chunk for sound.
void MeasureRepair::Search::PutAllIntoDuplets()
{
    const int32_t eighths = length / DurationLength(duration::Eighth, 0);
    // Earlier groups stay so that indices hold, but their tuplets are priced out and their plain
    // reading is free.
    for (RhythmGroup& group : groups)
        group.costOfTuplet = RhythmMoment::Never, group.costOfPlain = 0;
    // Six eighths give four in the time of six, nine give six in the time of nine.
    groups.push_back({eighths / 3 * 2, eighths, UnmarkedTuplet, 0});
    members.emplace_back();
    for (size_t i = 0; i < columns.size(); ++i)
        for (size_t n = 0; n < columns[i].chunks.size(); ++n) {
            moments[i].sounds[n].group = int(groups.size()) - 1;
            // The group opens once, at the first sound of the bar, and all the others continue it.
            moments[i].sounds[n].opensGroup = i == 0 && n == 0;
            members.back().push_back(columns[i].chunks[n]);
        }
}

} // namespace vx
