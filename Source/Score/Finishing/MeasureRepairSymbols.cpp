// What each symbol of a measure may have been as well.

#include "Score/Finishing/MeasureRepairSearch.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Finishing/MetreRepair.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <set>

namespace vx {

namespace {

// What it costs to believe that a symbol was misread. A flag, a dot and the line of a beam are more easily missed than
// invented.
constexpr int MissedDot = 4, MissedDotInBeam = 5, DotOfPair = 2, LineOfPair = 3, MissedDotOfRest = 7, InventedDot = 5,
              MissedFlag = 4, MissedFlags = 7, InventedFlag = 6, InventedLine = 6, SecondDot = 4, SecondDotInBeam = 7,
              MissedBeam = 1, WrongFill = 9;
// Rests and small notes. Block rests are confused at the lowest cost; to drop a rest altogether
// costs the most of these.
constexpr int WrongRest = 5, SlimRest = 6, WrongBlockRest = 3, InventedRest = 7, SmallNote = 6;
// What it costs that a voice enters late or pauses without a rest. The more the stems and beams
// explain it, the cheaper it is. SilentVoice is as high as the limit FarFetched.
constexpr int SecondVoice = 4, ShownVoice = 1, SilentVoice = 9, SilentHand = 6, ShortBeam = 1;
// Undoing what was read together is cheaper than putting together what was read apart.
constexpr int ApartAfterAll = 1, TogetherAfterAll = 3, TogetherBehindDot = 5;

// A symbol without a rectangle was not found on the page, so nothing can be told from where it
// stands.
bool IsPlaced(const CDurationChunk& chunk) { return !chunk.GetRecogRect().rect.IsEmpty(); }

using OpenBeams = std::array<const CBeamChunkData*, RhythmSound::MostBeams>;

// Gives each open beam a small number that its notes share. The chunk must have a beam, since null
// marks a free place.
void PutIntoBeam(RhythmSound& sound, const CDurationChunk& chunk, OpenBeams& openBeams)
{
    const CBeamChunkData* beam = chunk.GetBeam();
    auto place = std::find(openBeams.begin(), openBeams.end(), beam);
    sound.opensBeam = place == openBeams.end();
    if (sound.opensBeam)
        place = std::find(openBeams.begin(), openBeams.end(), nullptr);
    // More beams are open at once than there are places, so this one goes without a number.
    if (place == openBeams.end())
        return;
    sound.beam = int(place - openBeams.begin());
    // The last stem frees the place, and a later beam may use the same number again.
    sound.closesBeam = beam->GetStems().back() == &chunk;
    *place = sound.closesBeam ? nullptr : beam;
}

/// Whether its stem stands between those of a beam, on the same side of the heads. Then it probably touches it.
bool StandsInBeam(const CDurationChunk& chunk)
{
    const int32_t position = chunk.GetVerticalEvent()->GetPosition();
    for (const CVerticalEventChunk* event : chunk.GetMeasure()->CollectVerticalEvents())
        for (const CDurationChunk* other : event->CollectVoices()) {
            // Only beams that begin earlier and have their stems on the same side can run across
            // this stem.
            if (event->IsGrace() || event->GetPosition() >= position || !other->IsBeamStart() ||
                other->IsStemDown() != chunk.IsStemDown())
                continue;
            // The beam also has to end behind the note within the same measure; positions in
            // another measure could not be compared.
            const CDurationChunk& last = *other->GetBeam()->GetStems().back();
            if (last.GetMeasure() == chunk.GetMeasure() && last.GetVerticalEvent()->GetPosition() > position)
                return true;
        }
    return false;
}

/// Whether its stem is on the side where only one of two voices has it.
bool ShowsVoice(const CDurationChunk& chunk)
{
    // Top and bottom are added and compared with twice the middle, which saves halving. A chord
    // centred on the middle line shows nothing, as either side is usual there.
    const int32_t middle = NotePositionAt(4), heads = chunk.GetTopNotePosition() + chunk.GetBottomNotePosition();
    return chunk.HoldsNotes() && chunk.IsAllOnOwnStaff() && !chunk.HasBeam() &&
           (chunk.IsStemDown() ? heads < 2 * middle : heads > 2 * middle);
}

int32_t SpacingOfEighths(const CBeamChunkData& beam, const CVerticalEventChunk& first)
{
    const std::vector<CDurationChunk*>& stems = beam.GetStems();
    // Plain eighths of this one measure are required, as other values would not be spaced alike.
    const bool isEven = std::all_of(stems.begin(), stems.end(), [&](const CDurationChunk* stem) {
        return stem->GetDurationCode() == duration::Eighth && stem->GetDots() == 0 &&
               stem->GetMeasure() == first.GetMeasure();
    });
    // Four eighths whose stems span 300 have three gaps and give 100. A single stem has no gap and
    // gives 0, which also avoids dividing by zero.
    const int32_t width = stems.back()->GetVerticalEvent()->GetPosition() - first.GetPosition();
    return isEven && stems.size() > 1 ? width / int32_t(stems.size() - 1) : 0;
}

/// Notes without flags may stand before a beam of eighths, as close to it as those to each other: then it was not
/// found to reach them. Returns how far apart its notes stand; 0 for any other note.
int32_t SpacingOfNextBeam(const CDurationChunk& chunk)
{
    const CVerticalEventChunk* event = chunk.GetVerticalEvent();
    const CVerticalEventChunk* next = event->NextVerticalEvent(true, true);
    if (next == nullptr || chunk.HasBeam() || chunk.GetDurationCode() != duration::Quarter || chunk.GetDots() > 0)
        return 0;
    for (const CDurationChunk* other : next->CollectVoices())
        if (other->HoldsNotes() && other->IsStemDown() == chunk.IsStemDown()) {
            // Behind a quarter the search goes on to the right, so that several quarters in a row
            // may all belong to the beam after them. It stops at the first note that is not a
            // plain quarter without a beam.
            const int32_t spacing =
                other->IsBeamStart() ? SpacingOfEighths(*other->GetBeam(), *next) : SpacingOfNextBeam(*other);
            // The gap may be a fifth wider than the spacing: at 100, a gap of 120 passes and 121
            // does not. A spacing of 0 fails here, so a chain that reaches no beam gives 0.
            if (5 * (next->GetPosition() - event->GetPosition()) <= 6 * spacing)
                return spacing;
        }
    return 0;
}

} // namespace

// Sorts the symbols into columns by where they stand on the page, whatever events they were put
// into. It gives up on the whole measure if one symbol has no place, is part of a tremolo or is in
// a tuplet that GetTuplet(1) returns. The columns must be empty before.
bool MeasureRepair::Search::CollectColumns()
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
            // The partition is stable, and whole rests leave the columns here. They are kept in
            // silentVoices, as Apply deletes them if two voices sound together after all.
            const auto rests = std::stable_partition(chunks.begin(), chunks.end(), std::not_fn(IsWholeRest));
            silentVoices.insert(silentVoices.end(), rests, chunks.end());
            chunks.erase(rests, chunks.end());
        }
        // From left to right, since AddToColumns compares a symbol with the last column only.
        std::stable_sort(chunks.begin(), chunks.end(), [](const auto* a, const auto* b) {
            return a->GetRecogRect().rect.left < b->GetRecogRect().rect.left;
        });
        for (CDurationChunk* chunk : chunks)
            AddToColumns(*event, *chunk);
    }
    // A single note may also lack its neighbours, unless it is an upbeat, which the other staves share.
    return columns.size() > 1 || (columns.size() == 1 && length < measure.GetMeasureLength());
}

void MeasureRepair::Search::AddToColumns(CVerticalEventChunk& event, CDurationChunk& chunk)
{
    const CRect rect = chunk.GetRecogRect().rect;
    const bool isFirst = columns.empty() || columns.back().event != &event;
    // A symbol of the same event shares the column if it overlaps it by more than a quarter of its
    // own width. With the column ending at 100 and a width of 20, it has to begin left of 95.
    if (!isFirst && rect.left < columns.back().rect.right - rect.Width() / 4) {
        columns.back().chunks.push_back(&chunk);
        // The rectangle grows, so that the next symbol is measured against all those before it in
        // the column.
        columns.back().rect.UnionWith(rect);
        return;
    }
    // Only the event has a position, so a further column gets one from its distance on the page,
    // measured in widths of the symbol. At 30 to the right with a width of 20 and a headWidth of
    // 40 it is 30 * 40 / 20 = 60 farther. The width is not 0, as IsPlaced was checked.
    const int32_t position =
        isFirst ? event.GetPosition()
                : std::min(columns.back().position + (rect.left - columns.back().rect.left) * headWidth / rect.Width(),
                           MeasureWidth);
    columns.push_back({&event, {&chunk}, rect, position, !isFirst});
}

// Turns the columns into what the search for a rhythm works on: one moment for each column and one
// sound for each chunk, in the same order. Other steps rely on these indices. The tuplets have to
// be collected before, as groupOf is read here.
void MeasureRepair::Search::CollectMoments()
{
    std::set<int> opened;
    OpenBeams openBeams{};
    for (size_t i = 0; i < columns.size(); ++i) {
        const Column& column = columns[i];
        RhythmMoment moment;
        moment.position = column.position;
        // Comes first, because the earliest and latest time are needed below to judge a small
        // note.
        LookAtOtherStaves(moment, column.chunks.size() == 1 && column.chunks[0]->tag == tags::Rest);
        for (const CDurationChunk* chunk : column.chunks) {
            RhythmSound sound;
            sound.values = ValuesOf(*chunk);
            // A pause costs nothing if the voice may be on the other staff meanwhile, and little
            // before a beam that lacks its first note.
            sound.costOfGap = GoesOver(*chunk) || (i > 0 && GoesOver(*columns[i - 1].chunks[0])) ? 0
                              : LacksFirstNote(*chunk)                                           ? ShortBeam
                                                                                                 : SilentHand;
            if (const auto group = groupOf.find(chunk); group != groupOf.end()) {
                sound.group = group->second;
                // Inserting succeeds once for each group, so its first note in the bar opens it.
                sound.opensGroup = opened.insert(sound.group).second;
            }
            // The last stem of a beam that goes over may be in another measure, so its place might
            // not be freed.
            if (chunk->HasBeam() && !GoesOver(*chunk))
                PutIntoBeam(sound, *chunk, openBeams);
            moment.sounds.push_back(sound);
        }
        if (column.wasJoined)
            moment.costOfJoining = 0, moment.costOfFollowing = ApartAfterAll;
        else if (i > 0 && columns[i - 1].event->CanMergeWith(*column.event))
            moment.costOfJoining = CostOfJoining(column, columns[i - 1]);
        // The first reason that fits sets the price: a beam from the other staff, a beam short of
        // one note, stems that turn away and clearly show two voices, then a weaker hint of a
        // second voice. Without any hint it is dearest. At the first column there is none before
        // to compare, so it counts as a weak hint.
        moment.costOfEntry = column.chunks[0]->IsBeamStart() && LeadsOver(*column.chunks[0]) ? 0
                             : LacksFirstNote(*column.chunks[0])                             ? ShortBeam
                             : i > 0 && TurnsAway(column, columns[i - 1]) &&
                                     (ShowsVoice(*column.chunks[0]) || ShowsVoice(*columns[i - 1].chunks[0]))
                                 ? ShownVoice
                             : i == 0 || TurnsAway(column, columns[i - 1]) || FollowsWholeNote(i) ? SecondVoice
                                                                                                  : SilentVoice;
        // Only the first column behind a note that fills the bar gets this. If three quarters
        // follow in a bar of four, they start at 4 - 3 = 1 quarter, so that they end with the bar.
        if (i > 0 && FollowsWholeNote(i) && !FollowsWholeNote(i - 1))
            moment.startToFillBar = length - LengthFrom(i);
        const bool isRest = column.chunks.size() == 1 && column.chunks[0]->tag == tags::Rest;
        if (isRest && IsWholeRest(column.chunks[0])) {
            // Beside notes it says that another voice is silent, or it was misread.
            moment.costOfNothing = 0;
            // Its own value is ruled out, so the rest can only count as nothing, which is free.
            moment.sounds[0].values[0].cost = RhythmMoment::Never;
        }
        else if (isRest)
            moment.costOfNothing = InventedRest;
        else if (MayBeSmall(i, moment.earliest == moment.latest))
            moment.costOfNothing = SmallNote;
        moments.push_back(moment);
    }
}

// With a beat of a quarter, a beam of three sixteenths is one short, and 3 + 1 fill the beat. The
// missing note is taken to have the plain value of this one.
bool MeasureRepair::Search::LacksFirstNote(const CDurationChunk& chunk) const
{
    if (!chunk.IsBeamStart())
        return false;
    const int32_t sum = SumOf(chunk.GetBeam()->GetStems());
    return sum % Beat() != 0 && (sum + DurationLength(chunk.GetDurationCode(), 0)) % Beat() == 0;
}

// In 4/4 a beat is a quarter; in 6/8 the length of six eighths gives 6 / 6 * 3 = 3 eighths. It
// uses the length by the time signature, not that of an upbeat.
int32_t MeasureRepair::Search::Beat() const
{
    return measure.GetMeasureLength() / measure.GetTimeSignature()->GetSignature().numerator *
           (HasCompoundTime(measure) ? 3 : 1);
}

int32_t MeasureRepair::Search::SumOf(const std::vector<CDurationChunk*>& notes)
{
    // Adds the written lengths; tuplets are not taken into account.
    int32_t sum = 0;
    for (const CDurationChunk* note : notes)
        sum += DurationLength(note->GetDurationCode(), note->GetDots());
    return sum;
}

bool MeasureRepair::Search::GoesOver(const CDurationChunk& chunk) const
{
    const auto isElsewhere = [&](const CDurationChunk* stem) { return stem->GetMeasure() != &measure; };
    return chunk.HasBeam() &&
           std::any_of(chunk.GetBeam()->GetStems().begin(), chunk.GetBeam()->GetStems().end(), isElsewhere);
}

bool MeasureRepair::Search::LeadsOver(const CDurationChunk& chunk) const
{
    const auto isElsewhere = [](const CDurationChunk* stem) { return !stem->IsAllOnOwnStaff(); };
    return GoesOver(chunk) || (chunk.HasBeam() && std::any_of(chunk.GetBeam()->GetStems().begin(),
                                                              chunk.GetBeam()->GetStems().end(), isElsewhere));
}

int MeasureRepair::Search::CostOfJoining(const Column& column, const Column& before) const
{
    const int32_t distance = column.position - before.position;
    // With a headWidth of 40, columns less than 40 apart may be joined at the lower price. Up to
    // 120 that needs a dot at the earlier one and stems that turn away. Farther apart they cannot
    // begin together.
    return distance < headWidth ? TogetherAfterAll
           : distance < 3 * headWidth && before.chunks[0]->GetDots() > 0 && TurnsAway(column, before)
               ? TogetherBehindDot
               : RhythmMoment::Never;
}

bool MeasureRepair::Search::TurnsAway(const Column& column, const Column& before)
{
    // The first chunk speaks for its column. A rest has no stem and so tells nothing.
    const CDurationChunk &chunk = *column.chunks[0], &other = *before.chunks[0];
    return chunk.tag != tags::Rest && other.tag != tags::Rest && chunk.IsStemDown() != other.IsStemDown();
}

bool MeasureRepair::Search::FollowsWholeNote(size_t index) const
{
    // Measured against this bar: a whole note fills 4/4 and 3/4 but not 3/2. At index 0 there is
    // nothing before, and the answer is false.
    const auto fillsBar = [&](const CDurationChunk* chunk) {
        return chunk->tag != tags::Rest && chunk->GetDurationCode() <= duration::Whole &&
               DurationLength(chunk->GetDurationCode(), chunk->GetDots()) >= length;
    };
    return std::any_of(columns.begin(), columns.begin() + index, [&](const Column& column) {
        return std::any_of(column.chunks.begin(), column.chunks.end(), fillsBar);
    });
}

int32_t MeasureRepair::Search::LengthFrom(size_t index) const
{
    int32_t sum = 0;
    for (; index < columns.size(); ++index)
        sum += DurationLength(columns[index].chunks[0]->GetDurationCode(), columns[index].chunks[0]->GetDots());
    return sum;
}

bool MeasureRepair::Search::MayBeSmall(size_t index, bool isDated) const
{
    const Column& column = columns[index];
    // The last column is measured against the barline.
    const int32_t next = index + 1 < columns.size() ? columns[index + 1].position : MeasureWidth;
    const CDurationChunk& chunk = *column.chunks[0];
    // A grace note stands alone in its event, with one head, no beam and no dot. Half notes are
    // admitted, although MakesGraceNote then reports them as doubtful.
    return column.event->CountVoices() == 1 && chunk.GetFirstNote() == chunk.GetLastNote() && !chunk.HasBeam() &&
           chunk.GetDurationCode() >= duration::Half && chunk.GetDots() == 0 &&
           next - column.position < 3 * headWidth && (!isDated || LooksSmall(chunk));
}

bool MeasureRepair::Search::LooksSmall(const CDurationChunk& chunk) const
{
    constexpr int LongestOfSmallNote = 6; // steps; others have seven at least
    // Rests have an area of 0 and so do not affect the comparison.
    const auto areaOfHead = [](const CDurationChunk& other) {
        const CRect head = other.HoldsNotes() ? other.GetFirstNote()->GetRecogRect().rect : CRect();
        return head.Width() * head.Height();
    };
    int largest = 0; // of the others
    for (const Column& column : columns)
        for (const CDurationChunk* other : column.chunks)
            largest = std::max(largest, other == &chunk ? 0 : areaOfHead(*other));
    // Both signs are needed here. If the largest other head has an area of 140, this one has to
    // stay below 120. Without another note to compare, the stem decides alone.
    return std::abs(chunk.GetSignedLength()) < LongestOfSmallNote * HeightOfStep &&
           (largest == 0 || 7 * areaOfHead(chunk) < 6 * largest);
}

bool MeasureRepair::Search::FillsPair(const CDurationChunk& chunk, int32_t code, int32_t dots) const
{
    if (!chunk.HasBeam() || chunk.GetBeam()->GetStems().size() != 2 || GoesOver(chunk))
        return false;
    // An eighth and a sixteenth make three sixteenths, which do not fill a quarter. With a dot on
    // the eighth they make 3 + 3 - 2 = 4, and they do. A pair that fills its beats already needs
    // no correction.
    const int32_t sum = SumOf(chunk.GetBeam()->GetStems());
    return sum % Beat() != 0 &&
           (sum + DurationLength(code, dots) - DurationLength(chunk.GetDurationCode(), chunk.GetDots())) % Beat() == 0;
}

// Lists what the symbol may be, each with its cost. What was read has to come first and is free,
// as CollectMoments and the checks for doubt use it as values[0].
std::vector<RhythmValue> MeasureRepair::Search::ValuesOf(const CDurationChunk& chunk) const
{
    const int32_t code = chunk.GetDurationCode(), dots = chunk.GetDots();
    std::vector<RhythmValue> values;
    // Codes grow as notes get shorter, and nothing shorter than a 128th is offered.
    const auto add = [&](int32_t otherCode, int32_t otherDots, int cost) {
        if (otherCode <= duration::HundredTwentyEighth)
            values.push_back({otherCode, otherDots, DurationLength(otherCode, otherDots), cost});
    };
    add(code, dots, 0);
    const bool isRest = chunk.tag == tags::Rest;
    // Either takes the dots away or adds one. Where that completes a pair under a beam, it is the
    // cheapest.
    add(code, dots > 0 ? 0 : 1,
        FillsPair(chunk, code, dots > 0 ? 0 : 1) ? DotOfPair
        : dots > 0                               ? InventedDot
        : isRest                                 ? MissedDotOfRest
        : chunk.HasBeam()                        ? MissedDotInBeam
                                                 : MissedDot);
    if (dots == 1 && !isRest && !HasCompoundTime(*chunk.GetMeasure())) // There one dot already fills the beat.
        add(code, 2, chunk.HasBeam() ? SecondDotInBeam : SecondDot);
    if (isRest) {
        // Half and whole rests are the same block at another line, so each may be the other.
        if (code <= duration::Half)
            add(code == duration::Half ? duration::Whole : duration::Half, dots, WrongBlockRest);
        if (code >= duration::Quarter)
            add(code + 1, dots, WrongRest);
        // A quarter rest is not offered as a half rest, since that one is a block and looks
        // different.
        if (code > duration::Quarter)
            add(code - 1, dots, WrongRest);
        // The sum minus the code swaps the two: a quarter gives a sixteenth and the other way
        // round.
        if (code == duration::Quarter || code == duration::Sixteenth) // Both are tall and slim.
            add(duration::Quarter + duration::Sixteenth - code, dots, SlimRest);
        // With a length of 0 the rest is dropped while the other voices of its event stay. A rest
        // that stands alone is dropped as a whole moment instead, by costOfNothing.
        if (chunk.GetVerticalEvent()->CountVoices() > 1)
            values.push_back({code, dots, 0, InventedRest});
    }
    else if (chunk.HasBeam()) {
        add(code + 1, dots, MissedLine);
        // An eighth has a single line, and without it there would be no beam, so it is not offered
        // as a longer note.
        if (code > duration::Eighth)
            add(code - 1, dots, FillsPair(chunk, code - 1, dots) ? LineOfPair : InventedLine);
    }
    else if (code >= duration::Quarter) {
        add(code + 1, dots, StandsInBeam(chunk) || SpacingOfNextBeam(chunk) > 0 ? MissedBeam : MissedFlag);
        if (code == duration::Quarter)
            add(duration::Sixteenth, dots, MissedFlags);
        // One code longer than a quarter is a half note, where the head and not a flag was
        // misread. A whole note gets no other code at all, only another dot.
        add(code - 1, dots, code == duration::Quarter ? WrongFill : InventedFlag);
    }
    else if (code == duration::Half) {
        add(duration::Quarter, dots, WrongFill);
    }
    return values;
}

// Narrows the time of a moment by the notes of other staves. One at the same place fixes it; those
// clearly to the left or right set bounds.
void MeasureRepair::Search::LookAtOtherStaves(RhythmMoment& moment, bool isRest) const
{
    // Heads a step apart stand on both sides of their stem, so that a chord may begin a head farther left.
    const int32_t near = headWidth / 2, unsure = 3 * headWidth / 2, aside = FindShiftOfOthers();
    for (const TimedPlace& other : others) {
        const int32_t distance = other.position - moment.position;
        // Rests may date a rest, but not a note. A match replaces the bounds found so far and ends
        // the search.
        if (std::abs(distance) <= near && (isRest || !other.isOfRest)) {
            moment.earliest = moment.latest = other.time;
            return;
        }
        if (other.isOfRest)
            continue;
        // Even with the shift allowed for, the other note stands clearly before this one, so this
        // one begins later by at least 1. With a headWidth of 40, distances between 20 and 60 tell
        // nothing.
        if (std::max(distance, distance - aside) < -unsure)
            moment.earliest = std::max(moment.earliest, other.time + 1);
        else if (std::min(distance, distance - aside) > unsure)
            moment.latest = std::min(moment.latest, other.time - 1);
    }
}

int32_t MeasureRepair::Search::FindShiftOfOthers() const
{
    // The notes at time 0 should stand above each other, so the first one shows how far the staves
    // are apart.
    const auto first = std::find_if(others.begin(), others.end(),
                                    [](const TimedPlace& other) { return other.time == 0 && !other.isOfRest; });
    const auto distanceTo = [&](const Column& column) { return first->position - column.position; };
    const auto isLevel = [&](const Column& column) { return std::abs(distanceTo(column)) <= headWidth / 2; };
    // There is no shift if a column is level with that note, or if the note is more than two heads
    // away from the first column and hence no mere displacement. With a headWidth of 40, a note at
    // 130 and a first column at 100 give 30. The columns must not be empty.
    return first == others.end() || std::any_of(columns.begin(), columns.end(), isLevel) ||
                   std::abs(distanceTo(columns.front())) > 2 * headWidth
               ? 0
               : distanceTo(columns.front());
}

bool MeasureRepair::Search::IsWholeRest(const CDurationChunk* chunk)
{
    // Goes by the code that the chunk has now; a half rest that may have been a whole one does not
    // count.
    return chunk->tag == tags::Rest && chunk->GetDurationCode() == duration::Whole;
}

} // namespace vx
