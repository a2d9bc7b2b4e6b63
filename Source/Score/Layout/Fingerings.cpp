/*
 * Works out from positions alone which chord a numeric text belongs to and where it stands there;
 * the result is computed anew at each call. FindFingeredEvent comes first, and the event it
 * returns is what the other functions take. Three places are told apart: beyond the chord
 * (StandsBelow), beside its stem (StandsBesideStemBelow) and at the left of a head
 * (FindNoteBehind). FindEdge and FindEdgeOfHeads give the heights that these are measured against.
 * Heights grow upwards, so the top of an extent is its greater number.
 */
#include "Score/Layout/Fingerings.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Measure.h"
#include "Score/Score.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace vx {

namespace {

constexpr int32_t FarthestBefore = 4; // spaces, from the left of a number to that of its head

/// "3", or "21" for one finger after the other on the same key, or "1 3 2" for an ornament. An open string is a 0.
bool NamesFingers(const std::u32string& line)
{
    constexpr int MostStrings = 6;
    if (line == U"0" || (line.size() == 1 && line[0] >= CircledOne && line[0] < CircledOne + MostStrings))
        return true;
    constexpr size_t MostTogether = 2;
    // Up to two characters must all be digits from 1 to 5. A longer line is read in steps of 2: "1
    // 3 2" has digits at 0, 2 and 4 and spaces at 1 and 3, while "123" fails at its second
    // character.
    const size_t step = line.size() > MostTogether ? 2 : 1;
    for (size_t i = 0; i < line.size(); ++i) {
        if (i % step == 0 ? line[i] < U'1' || line[i] > U'5' : line[i] != U' ')
            return false;
    }
    // "1 3 " passes the loop, as its last space has an odd index, and is refused here.
    return !line.empty() && line.back() != U' ';
}

bool IsFingerNumber(const TextData& text) { return std::all_of(text.lines.begin(), text.lines.end(), NamesFingers); }

/// Where a number stands at the left of a head, an accidental may be between them.
const CVerticalEventChunk* FindEventBehind(const CTextChunk& text)
{
    const CVerticalEventChunk* next = nullptr;
    for (const CVerticalEventChunk* event : text.GetMeasure()->CollectVerticalEvents()) {
        if (event->GetLinearX() > text.GetLinearX() && !event->CollectStems().empty() &&
            (next == nullptr || event->GetLinearX() < next->GetLinearX()))
            next = event;
    }
    // Only the nearest chord to the right is tried. When none of its notes is level with the
    // number, chords farther on are not considered.
    return next != nullptr && FindNoteBehind(text, *next) != nullptr ? next : nullptr;
}

} // namespace

bool IsFigureOfBass(const CTextChunk& text)
{
    const CETextStyleMgr& styles = text.GetMeasure()->GetScore().textStyles;
    return styles.GetStyle(text.GetTextData().styleIndex).name == StyleOfFigures;
}

Extent ExtentOfLetters(const CTextChunk& text)
{
    const Extent reach = ReachOfText(text);
    return {text.GetPitch() + reach.top, text.GetPitch() + reach.bottom};
}

const CVerticalEventChunk* FindFingeredEvent(const CTextChunk& text)
{
    // A figure such as "3" passes as a finger number, so the style has to decide.
    if (!IsFingerNumber(text.GetTextData()) || IsFigureOfBass(text))
        return nullptr;
    const CMeasure& measure = *text.GetMeasure();
    // The limit is exclusive and shrinks with each chord found: where a space is 100, a chord 124
    // away counts and one 125 away does not. Of two equally near, the first stays.
    int32_t least = measure.GetRowLineSpacing() * 5 / 4;
    const CVerticalEventChunk* nearest = nullptr;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const int32_t distance = std::abs(event->GetLinearX() - text.GetLinearX());
        if (distance < least && !event->CollectStems().empty()) {
            nearest = event;
            least = distance;
        }
    }
    return nearest != nullptr ? nearest : FindEventBehind(text);
}

const CNoteChunk* FindNoteBehind(const CTextChunk& fingering, const CVerticalEventChunk& event)
{
    constexpr int32_t MostAside = Steps(1.5); // up or down
    const int32_t space = fingering.GetMeasure()->GetRowLineSpacing();
    const int32_t distance = event.GetLinearX() - fingering.GetLinearX();
    // With a space of 100 the number must stand 50 to 400 to the left of the chord. Anything
    // nearer counts as over or under it.
    if (distance < space / 2 || distance > FarthestBefore * space || fingering.GetTextData().lines.size() > 1)
        return nullptr;
    const Extent letters = ExtentOfLetters(fingering);
    const CNoteChunk* nearest = nullptr;
    int32_t least = MostAside;
    for (const CStemChunk* stem : event.CollectStems()) {
        for (const auto& note : stem->GetNotes()) {
            // Compares the middle of the letters with the centre of the head.
            const int32_t aside = std::abs(note->GetPosition() * HeightOfStep - (letters.top + letters.bottom) / 2);
            if (aside < least) {
                nearest = note.get();
                least = aside;
            }
        }
    }
    return nearest;
}

std::optional<bool> StandsBelow(const CTextChunk& fingering, const CVerticalEventChunk& event)
{
    constexpr int32_t Farthest = Steps(5); // from the chord, or from the next number on its side
    constexpr int32_t Overlap = Steps(1);  // A number may reach a little into the chord.
    const Extent letters = ExtentOfLetters(fingering);
    // The distance on the side where the number does not stand is negative, so the greater one
    // tells the side. For a chord from 40 to 100 and letters from 110 to 120, above is 10 and
    // below is -80: the number stands above.
    const int32_t above = letters.bottom - FindEdge(event, false);
    const int32_t below = FindEdge(event, true) - letters.top;
    const int32_t distance = std::max(above, below);
    if (distance < -Overlap)
        return std::nullopt;
    const bool isBelow = below > above;
    const auto& chunks = event.GetMeasure()->GetChunks();
    // A number too far from the chord still belongs to it when another one between them does, on
    // the same side and at most Farthest away. This calls StandsBelow again for that other number.
    // It comes to an end because each step goes to a number strictly nearer the chord.
    const auto bringsNearer = [&](const auto& chunk) {
        const auto* other = chunk->tag == tags::Text ? static_cast<const CTextChunk*>(chunk.get()) : nullptr;
        if (other == nullptr || other == &fingering || FindFingeredEvent(*other) != &event)
            return false;
        const Extent inner = ExtentOfLetters(*other);
        const int32_t gap = isBelow ? inner.bottom - letters.top : letters.bottom - inner.top;
        const bool isInside = isBelow ? inner.top > letters.top : inner.bottom < letters.bottom;
        return isInside && gap <= Farthest && StandsBelow(*other, event) == isBelow;
    };
    const bool belongs = distance <= Farthest || std::any_of(chunks.begin(), chunks.end(), bringsNearer);
    return belongs ? std::optional(isBelow) : std::nullopt;
}

int32_t FindEdge(const CVerticalEventChunk& event, bool below)
{
    // Starts with the bottom above the top, as an extent that holds nothing yet. A hidden chord
    // counts only if it has a beam.
    Extent extent = {0, INT32_MAX};
    for (const CDurationChunk* chord : event.CollectVoices()) {
        if (!chord->IsHidden() || chord->HasBeam())
            extent.Unite(ExtentOf(*chord));
    }
    return extent.On(below);
}

int32_t FindEdgeOfHeads(const CVerticalEventChunk& event, bool below)
{
    Extent heads = {0, INT32_MAX};
    // A head reaches one step up and down from its position: a note at 4 covers the steps from 3
    // to 5.
    for (const CStemChunk* stem : event.CollectStems())
        heads.Unite(
            {(stem->GetTopNotePosition() + 1) * HeightOfStep, (stem->GetBottomNotePosition() - 1) * HeightOfStep});
    return heads.On(below);
}

std::optional<bool> StandsBesideStemBelow(const CTextChunk& fingering, const CVerticalEventChunk& event)
{
    constexpr int32_t Overlap = Steps(0.5);
    if (FindNoteBehind(fingering, event) != nullptr)
        return std::nullopt;
    const Extent letters = ExtentOfLetters(fingering);
    for (const bool below : {false, true}) {
        const int outwards = below ? -1 : 1;
        // The sign turns both sides into one comparison. With heads up to 50, a stem up to 120 and
        // a number whose bottom is at 60, the inner edge is past the heads but short of the end of
        // the stem, so it stands above the heads.
        const int32_t inner = outwards * letters.On(!below);
        if (inner >= outwards * FindEdgeOfHeads(event, below) - Overlap && inner < outwards * FindEdge(event, below))
            return below;
    }
    return std::nullopt;
}

std::vector<Extent> FindFingerings(const CVerticalEventChunk& event, bool below)
{
    std::vector<Extent> fingerings;
    for (const auto& chunk : event.GetMeasure()->GetChunks()) {
        const auto* text = chunk->tag == tags::Text ? static_cast<const CTextChunk*>(chunk.get()) : nullptr;
        // Where StandsBelow has no answer, the comparison is false for both sides, so numbers
        // beside a stem are left out.
        if (text != nullptr && !text->IsHidden() && FindFingeredEvent(*text) == &event &&
            StandsBelow(*text, event) == below)
            fingerings.push_back(ExtentOfLetters(*text));
    }
    return fingerings;
}

int32_t FindEdgeUnderSlur(const CDurationChunk& chord, bool below)
{
    Extent extent = ExtentOf(chord);
    // These are the fingerings of the whole event, so those of other voices count too.
    for (const Extent& fingering : FindFingerings(*chord.GetVerticalEvent(), below))
        extent.Unite(fingering);
    return extent.On(below);
}

} // namespace vx
