// Vertical values are note positions here, horizontal ones quarters of a head's width from the event.

#include "Score/Chunks/Notes/VoicePlacement.h"

#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <map>
#include <tuple>
#include <utility>
#include <vector>

namespace vx {

namespace {

using Voices = VoiceList<CDurationChunk>;

constexpr int StemWidth = 1;
constexpr int FlagWidth = 6;
constexpr int WholeHeadQuarters = 6;
constexpr int AccidentalGap = 1;

CStemChunk* AsStem(CDurationChunk* chunk)
{
    return chunk->tag == tags::Stem ? static_cast<CStemChunk*>(chunk) : nullptr;
}

int32_t TopStep(const CDurationChunk& chunk) { return chunk.GetTop() / HeightOfStep; }

int32_t BottomStep(const CDurationChunk& chunk) { return chunk.GetBottom() / HeightOfStep; }

/// The steps that the flag takes. Under a head it begins below that.
std::pair<int32_t, int32_t> StepsOfFlag(const CStemChunk& stem)
{
    const int32_t top = stem.GetFlagTop() / HeightOfStep - 1;
    return {stem.GetFlagBottom() / HeightOfStep + 1,
            stem.IsStemDown() ? std::min(top, stem.GetBottomNotePosition() - 1) : top};
}

/// What takes one place among the voices: a rest, or chords whose stems are one line.
struct Neighbour
{
    CDurationChunk* first; ///< of its voices
    VoiceList<CStemChunk> chords = {};

    const CStemChunk& GetHighest() const
    {
        return **std::max_element(chords.begin(), chords.end(), [](const CStemChunk* a, const CStemChunk* b) {
            return a->GetTopNotePosition() < b->GetTopNotePosition();
        });
    }
    const CStemChunk& GetLowest() const
    {
        return **std::min_element(chords.begin(), chords.end(), [](const CStemChunk* a, const CStemChunk* b) {
            return a->GetBottomNotePosition() < b->GetBottomNotePosition();
        });
    }
    bool HasStem() const { return first->GetDurationCode() >= duration::Half; }
    bool HasLeftColumn() const
    {
        return std::any_of(chords.begin(), chords.end(), std::mem_fn(&CStemChunk::HasLeftColumn));
    }
    const CNoteChunk* FindNoteAt(int32_t step) const
    {
        const CNoteChunk* found = nullptr;
        for (const CStemChunk* chord : chords)
            found = found == nullptr ? chord->FindNoteAt(step) : found;
        return found;
    }
};

bool IsChosen(const CDurationChunk& chunk) { return chunk.GetLayoutOrder() >= CVerticalEventChunk::FirstChosenOrder; }

/// Returns whether the chord may stand on the stem of another one that leads the same way. A flag would hang among the
/// heads of the outer one, and nobody could see or click two notes in one head.
bool CanShareStem(const CStemChunk& chord, const CStemChunk& other)
{
    if (chord.GetDurationCode() < duration::Half || other.GetDurationCode() < duration::Half ||
        chord.IsStemDown() != other.IsStemDown())
        return false;
    const bool isOuter = chord.IsStemDown() ? chord.GetBottomNotePosition() < other.GetBottomNotePosition()
                                            : chord.GetTopNotePosition() > other.GetTopNotePosition();
    const auto& notes = chord.GetNotes();
    return !(isOuter ? other : chord).ShowsFlag() && std::all_of(notes.begin(), notes.end(), [&](const auto& note) {
        const int32_t step = note->GetPosition();
        const bool touches = other.FindNoteAt(step - 1) != nullptr || other.FindNoteAt(step + 1) != nullptr;
        return !(touches && (IsChosen(chord) || IsChosen(other))) && other.FindNoteAt(step) == nullptr;
    });
}

std::vector<Neighbour> JoinStems(const Voices& voices)
{
    std::vector<Neighbour> neighbours;
    for (CDurationChunk* chunk : voices) {
        CStemChunk* chord = AsStem(chunk);
        const auto found = std::find_if(neighbours.begin(), neighbours.end(), [&](const Neighbour& neighbour) {
            return chord != nullptr && !neighbour.chords.empty() &&
                   std::all_of(neighbour.chords.begin(), neighbour.chords.end(),
                               [&](const CStemChunk* other) { return CanShareStem(*chord, *other); });
        });
        Neighbour& neighbour = found == neighbours.end() ? neighbours.emplace_back(Neighbour{chunk}) : *found;
        if (chord != nullptr)
            neighbour.chords.Add(chord);
    }
    for (const Neighbour& neighbour : neighbours) {
        if (neighbour.chords.size() > 1)
            CStemChunk::SpreadHeads(neighbour.chords);
    }
    return neighbours;
}

bool FlagMeetsHeads(const Neighbour& flagged, const Neighbour& other)
{
    return std::any_of(flagged.chords.begin(), flagged.chords.end(), [&](const CStemChunk* stem) {
        const auto [bottom, top] = StepsOfFlag(*stem);
        bool meets = false;
        for (int32_t step = bottom; stem->ShowsFlag() && step <= top; ++step)
            meets |= other.FindNoteAt(step) != nullptr;
        return meets;
    });
}

/// Returns whether the chord with the stem down stands left of the one with the stem up. That keeps both stems outside
/// where the voices cross or share heads, and the dots of a unison beside their head. A flag between them would push
/// the other one far behind the beat, so that its notes limp.
bool LowerStandsLeft(const Neighbour& up, const Neighbour& down)
{
    const CStemChunk& lowest = up.GetLowest();
    const CStemChunk& highest = down.GetHighest();
    const int32_t distance = lowest.GetBottomNotePosition() - highest.GetTopNotePosition();
    const bool goesOutside = distance < 0 || lowest.CanShareHeadWith(highest) || lowest.GetDots() > highest.GetDots();
    return distance <= 0 && goesOutside && !FlagMeetsHeads(down, up);
}

bool StandsLeftOf(const Neighbour& a, const Neighbour& b)
{
    const int order = a.first->GetLayoutOrder();
    const int otherOrder = b.first->GetLayoutOrder();
    if ((IsChosen(*a.first) || IsChosen(*b.first)) && order != otherOrder)
        return order < otherOrder;
    const bool isBefore = a.first->GetVoice() < b.first->GetVoice();
    if (a.chords.empty() || b.chords.empty())
        return isBefore;
    if (!a.HasStem() || !b.HasStem()) {
        const int32_t height = a.chords.front()->GetMiddle();
        const int32_t otherHeight = b.chords.front()->GetMiddle();
        return height == otherHeight ? isBefore : height > otherHeight;
    }
    if (a.first->IsStemDown() == b.first->IsStemDown())
        return isBefore;
    return a.first->IsStemDown() ? LowerStandsLeft(b, a) : !LowerStandsLeft(a, b);
}

/// Orders them from left to right: each comes behind as many as stand left of it.
std::vector<Neighbour> Ordered(const std::vector<Neighbour>& neighbours)
{
    std::vector<std::pair<std::ptrdiff_t, const Neighbour*>> ranks;
    for (const Neighbour& neighbour : neighbours) {
        const auto isLeft = [&](const Neighbour& other) {
            return &other != &neighbour && StandsLeftOf(other, neighbour);
        };
        ranks.emplace_back(std::count_if(neighbours.begin(), neighbours.end(), isLeft), &neighbour);
    }
    std::stable_sort(ranks.begin(), ranks.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<Neighbour> ordered;
    for (const auto& [rank, neighbour] : ranks)
        ordered.push_back(*neighbour);
    return ordered;
}

/// How far to the right each step of the own staff is taken by the voices placed so far.
class Skyline
{
public:
    explicit Skyline(const Voices& voices)
    {
        for (const CDurationChunk* chunk : voices) {
            lower = std::min(lower, std::max(BottomStep(*chunk) - Margin, LowestStep));
            upper = std::max(upper, std::min(TopStep(*chunk) + Margin, HighestStep));
        }
        steps.resize(std::max(upper - lower, 0));
    }

    void Place(const Neighbour& neighbour)
    {
        // Between the heads of whole notes there is no stem that others could touch.
        const bool hasStem = neighbour.HasStem();
        const int leftWidth = neighbour.HasLeftColumn() ? HeadQuarters : 0;
        bool shares = false;
        int shift = 0;
        for (const CStemChunk* chord : neighbour.chords)
            shift = std::max(shift, ClearLeftHeads(*chord, shares));

        int32_t bottom = upper;
        int32_t top = lower;
        for (const CStemChunk* chord : neighbour.chords) {
            bottom = std::min(bottom, BottomStep(*chord));
            top = std::max(top, TopStep(*chord) + 1);
        }
        const Range range = Within(bottom, top);
        for (int32_t step = range.first; hasStem && step <= range.last; ++step) {
            const CNoteChunk* note = neighbour.FindNoteAt(step);
            if (At(step).edge > leftWidth + shift && (note == nullptr || note->IsLeftOfStem())) {
                shift = At(step).edge - leftWidth + (shares ? 1 : 0);
                shares = false;
            }
        }
        for (const CStemChunk* chord : neighbour.chords)
            shift = ClearRightHeads(*chord, leftWidth + (hasStem ? StemWidth : 0), shift);

        const int stemX = shift + leftWidth;
        if (hasStem || leftWidth > 0)
            Take(range, stemX + StemWidth);
        for (CStemChunk* chord : neighbour.chords) {
            chord->SetShift(stemX - (chord->HasLeftColumn() ? HeadQuarters : 0));
            TakeRightHeads(*chord, stemX);
            for (const auto& note : chord->GetNotes()) {
                if (note->IsLeftOfStem() && Holds(note->GetPosition()))
                    At(note->GetPosition()).edgeOfLeftHead = stemX;
            }
            if (chord->ShowsFlag())
                TakeFlag(*chord, stemX);
        }
    }

    /// It keeps a step free above and below. Two rests above each other may share that, and two at one place are seen
    /// as one.
    void PlaceRest(CDurationChunk& rest)
    {
        for (const CDurationChunk* other : rests) {
            if (other->GetDurationCode() == rest.GetDurationCode() && other->GetDots() == rest.GetDots() &&
                other->GetTopNotePosition() == rest.GetTopNotePosition())
                return rest.SetShift(other->GetShift());
        }
        rests.Add(&rest);
        const Range range = Within(BottomStep(rest) - 1, TopStep(rest) + 1);
        int shift = 0;
        for (int32_t step = range.first; step <= range.last; ++step) {
            const bool isGap = step == range.first || step == range.last;
            if (!isGap || !At(step).isGapOfRest)
                shift = std::max(shift, At(step).edge);
        }
        rest.SetShift(shift);
        Take({range.first + 1, range.last - 1}, rest.GetHeadOffset());
        for (const int32_t gap : {range.first, range.last}) {
            const bool wasFree = At(gap).edge == 0;
            Take({gap, gap}, rest.GetHeadOffset());
            At(gap).isGapOfRest = wasFree;
        }
    }

private:
    static constexpr int32_t Margin = 5;
    static constexpr int32_t LowestStep = NotePositionAt(-256);
    static constexpr int32_t HighestStep = NotePositionAt(256);

    struct Step
    {
        int edge = 0;
        int edgeOfLeftHead = 0;             ///< Of one left of its stem, which does not take the steps beside it.
        const CStemChunk* headOf = nullptr; ///< The chord whose head makes the edge, if a head does.
        bool isGapOfRest = false;           ///< Nothing is there but the room that one rest keeps free.
    };
    struct Range
    {
        int32_t first;
        int32_t last;
    };

    bool Holds(int32_t step) const { return step >= lower && step < upper; }
    Step& At(int32_t step) { return steps[step - lower]; }
    Range Within(int32_t first, int32_t last) const { return {std::max(first, lower), std::min(last, upper - 1)}; }

    void Take(Range range, int edge)
    {
        for (int32_t step = range.first; step <= range.last; ++step)
            At(step) = {std::max(At(step).edge, edge), At(step).edgeOfLeftHead, nullptr};
    }

    /// Returns the shift that the heads left of the stem need. The lowest ones may lie on heads that are there already,
    /// but none beside one that is a second away.
    int ClearLeftHeads(const CStemChunk& stem, bool& shares)
    {
        int shift = 0;
        bool blocked = false;
        for (const auto& note : stem.GetNotes()) {
            if (!note->IsLeftOfStem() || !Holds(note->GetPosition()))
                continue;
            const Step& step = At(note->GetPosition());
            shares = !blocked && step.headOf != nullptr && step.headOf->CanShareHeadWith(stem);
            if (!shares)
                blocked = true;
            shift = std::max(shift, shares ? step.headOf->FindNoteAt(note->GetPosition())->GetColumn() : step.edge);
            shift = std::max(shift, EdgeOfLeftHeadsBeside(note->GetPosition()));
        }
        return shift;
    }

    int EdgeOfLeftHeadsBeside(int32_t position)
    {
        int edge = 0;
        for (const int32_t neighbour : {position - 1, position + 1})
            edge = std::max(edge, Holds(neighbour) ? At(neighbour).edgeOfLeftHead : 0);
        return edge;
    }

    /// A head right of the stem must not cover another head either, though it may touch a stem.
    int ClearRightHeads(const CStemChunk& stem, int headX, int shift)
    {
        for (const auto& note : stem.GetNotes()) {
            if (note->IsLeftOfStem() || !Holds(note->GetPosition()))
                continue;
            shift = std::max(shift, At(note->GetPosition()).edge - headX);
            if (const int edge = EdgeOfLeftHeadsBeside(note->GetPosition()); edge > 0)
                shift = std::max(shift, edge + StemWidth - headX);
        }
        return shift;
    }

    void TakeRightHeads(const CStemChunk& stem, int stemX)
    {
        const int width = stem.GetDurationCode() < duration::Half ? WholeHeadQuarters : HeadQuarters;
        for (const auto& note : stem.GetNotes()) {
            const int32_t step = note->GetPosition();
            if (!note->IsLeftOfStem() && Holds(step)) {
                Take(Within(step - 1, step + 1), stemX + width);
                At(step).headOf = &stem;
            }
        }
    }

    void TakeFlag(const CStemChunk& stem, int stemX)
    {
        const auto [bottom, top] = StepsOfFlag(stem);
        Take(Within(bottom, top), stemX + FlagWidth);
    }

    int32_t lower = HighestStep;
    int32_t upper = LowestStep;
    std::vector<Step> steps;
    Voices rests;
};

void ShiftVoices(const Voices& voices)
{
    Skyline skyline(voices);
    for (const Neighbour& neighbour : Ordered(JoinStems(voices))) {
        if (neighbour.chords.empty())
            skyline.PlaceRest(*neighbour.first);
        else
            skyline.Place(neighbour);
    }
}

/// Returns whether nothing but the end of a stem parts the chord from the heads before it: the stems go apart.
bool TouchesHeads(const CStemChunk& chord, const Voices& voices)
{
    return chord.IsStemDown() && chord.GetShift() == HeadQuarters + StemWidth &&
           std::all_of(voices.begin(), voices.end(), [&](CDurationChunk* other) {
               const CStemChunk* upper = AsStem(other);
               return upper == nullptr || upper == &chord ||
                      (!upper->IsStemDown() && upper->GetBottomNotePosition() >= chord.GetTopNotePosition());
           });
}

// Accidentals

/// The accidental of one position. Voices that have a note there share it.
struct AccidentalEntry
{
    int32_t position;
    CNoteChunk::AccidentalExtents extents;
    int column;
    bool rightOfStem;
    std::vector<CNoteChunk*> notes = {};
    int x = 0; ///< Its right edge.
};

std::vector<AccidentalEntry> CollectAccidentals(const Voices& voices)
{
    std::vector<AccidentalEntry> entries;
    for (CDurationChunk* chunk : voices) {
        if (AsStem(chunk) == nullptr)
            continue;
        for (const auto& note : AsStem(chunk)->GetNotes()) {
            const CNoteChunk::AccidentalExtents extents = note->GetAccidentalExtents();
            if (extents.width == 0)
                continue;
            auto entry = std::find_if(entries.begin(), entries.end(), [&](const AccidentalEntry& other) {
                return other.position == note->GetPosition() &&
                       other.notes[0]->GetAccidental() == note->GetAccidental();
            });
            if (entry == entries.end())
                entry = entries.insert(entry, {note->GetPosition(), extents, note->GetColumn(), !note->IsLeftOfStem()});
            entry->column = std::min(entry->column, note->GetColumn());
            entry->notes.push_back(note.get());
        }
    }
    return entries;
}

/// Returns them in the order in which they get their places: column by column, each filled from the top with those that
/// do not reach into the one above.
std::vector<AccidentalEntry> OrderAccidentals(std::vector<AccidentalEntry> waiting)
{
    std::stable_sort(waiting.begin(), waiting.end(), [](const AccidentalEntry& a, const AccidentalEntry& b) {
        return std::tie(a.column, a.rightOfStem, a.position) > std::tie(b.column, b.rightOfStem, b.position);
    });
    std::vector<AccidentalEntry> ordered;
    while (!waiting.empty()) {
        std::vector<AccidentalEntry> later;
        int32_t highestFree = std::numeric_limits<int32_t>::max();
        for (AccidentalEntry& entry : waiting) {
            const bool fits = entry.position + entry.extents.above <= highestFree;
            if (fits)
                highestFree = entry.position - entry.extents.below + 1;
            (fits ? ordered : later).push_back(std::move(entry));
        }
        waiting = std::move(later);
    }
    return ordered;
}

/// Returns the left edge of what a voice has at a step, or the largest number when it has nothing there.
int LeftEdgeAt(CDurationChunk& chunk, int32_t step)
{
    if (step < BottomStep(chunk) || step > TopStep(chunk))
        return std::numeric_limits<int>::max();
    const CStemChunk* stem = AsStem(&chunk);
    if (stem == nullptr || !stem->HasLeftColumn())
        return chunk.GetShift();
    const CNoteChunk* note = stem->FindNoteAt(step);
    return note == nullptr ? stem->GetShift() + HeadQuarters : note->GetColumn();
}

void PlaceAccidentals(const Voices& voices)
{
    std::map<int32_t, int> takenFrom; // by step: the left edge of the accidentals placed so far
    for (AccidentalEntry& entry : OrderAccidentals(CollectAccidentals(voices))) {
        const int32_t bottom = entry.position - entry.extents.below;
        const int32_t top = entry.position + entry.extents.above;
        entry.x = entry.column;
        for (int32_t step = bottom; step < top; ++step) {
            for (CDurationChunk* chunk : voices)
                entry.x = std::min(entry.x, LeftEdgeAt(*chunk, step));
            if (const auto taken = takenFrom.find(step); taken != takenFrom.end())
                entry.x = std::min(entry.x, taken->second);
        }
        for (int32_t step = bottom + 1; step < top; ++step)
            takenFrom[step] = entry.x - entry.extents.width;
        for (CNoteChunk* note : entry.notes)
            note->SetAccidentalX(entry.x - AccidentalGap);
    }
}

} // namespace

const CNoteChunk* FindPrintedTwin(const CDurationChunk& chord)
{
    if (!chord.IsHidden() || chord.tag != tags::Stem || chord.GetVerticalEvent() == nullptr)
        return nullptr;
    for (const CStemChunk* other : chord.GetVerticalEvent()->CollectStems()) {
        for (const auto& note : static_cast<const CStemChunk&>(chord).GetNotes()) {
            const CNoteChunk* twin = other->IsHidden() ? nullptr : other->FindNoteAt(note->GetPosition());
            if (twin != nullptr)
                return twin;
        }
    }
    return nullptr;
}

void VoicePlacement::Run(const CVerticalEventChunk& event)
{
    Voices voices;
    std::vector<std::pair<CStemChunk*, const CNoteChunk*>> twins;
    for (CDurationChunk* chunk : event.CollectVoices()) {
        chunk->SetShift(0);
        if (CStemChunk* stem = AsStem(chunk))
            stem->SpreadHeads();
        const bool onlyKeepsTime = chunk->tag == tags::Rest && chunk->IsHidden();
        if (const CNoteChunk* twin = FindPrintedTwin(*chunk))
            twins.emplace_back(AsStem(chunk), twin);
        else if (chunk->IsNonEmpty() && chunk->tag != tags::TabulatureStem && !onlyKeepsTime)
            voices.Add(chunk);
    }
    if (voices.size() > 1)
        ShiftVoices(voices);
    for (CDurationChunk* chunk : voices) {
        if (CStemChunk* stem = AsStem(chunk))
            stem->SetTouchesHeads(TouchesHeads(*stem, voices));
    }
    PlaceAccidentals(voices);
    for (const auto& [hidden, twin] : twins)
        hidden->SetShift(twin->GetColumn() - hidden->FindNoteAt(twin->GetPosition())->GetColumn());
}

} // namespace vx
