// Which words of a score are sung when a bar is played for the first, the second or a later time.

#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Measure.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

/// A moment of the measure at which something is sung
struct SungMoment
{
    std::vector<MidiLyricSyllable> verses; ///< a syllable for each
    bool isAfterRest = false;

    bool Has(int verse) const
    {
        return verse >= 0 && verse < static_cast<int>(verses.size()) && !verses[verse].IsEmpty();
    }
    bool HasAnyOf(const SungMoment& other) const
    {
        for (int verse = 0; verse < static_cast<int>(verses.size()); ++verse) {
            if (Has(verse) && other.Has(verse))
                return true;
        }
        return false;
    }
};
using SungMoments = std::vector<SungMoment>;

SungMoments CollectMoments(const CMidiMeasure& measure)
{
    SungMoments moments;
    if (measure.GetScoreMeasure() == nullptr)
        return moments;
    bool isAfterRest = false;
    for (const CVerticalEventChunk* event : measure.GetScoreMeasure()->CollectVerticalEvents()) {
        const CMidiSystem& system = measure.GetSystem();
        const int32_t start = system.ScoreLengthToTicks(std::max(event->GetTime(), 0));
        const int32_t length =
            std::min(system.ScoreLengthToTicks(event->GetLength(true)), measure.GetDuration() - start);
        isAfterRest |= event->CollectNotes().empty();
        if (event->GetLyrics().empty() || length <= 0)
            continue;
        SungMoment& moment = moments.emplace_back();
        moment.isAfterRest = std::exchange(isAfterRest, false);
        for (const LyricSyllable& syllable : event->GetLyrics())
            moment.verses.push_back({syllable, start, length});
    }
    return moments;
}

bool IsInEnding(const CSystem& bar)
{
    for (const CSystem* first = &bar; first != nullptr; first = first->GetPrevSystem()) {
        const CBarlineChunk& start = *first->GetStartBarline();
        if (start.GetStartingEndings() != 0 || start.OpensRepeat() || start.ClosesRepeat())
            return start.GetStartingEndings() != 0;
    }
    return false;
}

/// Under the last notes before a repeat sign, songs print the upbeat of the next verse in the row of that verse: "A"
/// for "A day or two ago". There the first verse is over, and rests or a new row of words lie between. Returns the
/// first of its moments.
SungMoments::const_iterator FindNextUpbeat(const SungMoments& moments, const CSystem& bar)
{
    if (!bar.GetEndBarline()->ClosesRepeat())
        return moments.end();
    auto first = moments.end();
    while (first != moments.begin() && !std::prev(first)->Has(0))
        --first;
    const auto behindRest = std::find_if(first, moments.end(), [](const SungMoment& one) { return one.isAfterRest; });
    if (behindRest != moments.end())
        return behindRest;
    const bool isNewRow = std::none_of(moments.begin(), first, [&](const SungMoment& earlier) {
        return std::any_of(first, moments.end(), [&](const SungMoment& one) { return one.HasAnyOf(earlier); });
    });
    return isNewRow && first != moments.begin() && IsInEnding(bar) ? first : moments.end();
}

/// An ending that is never closed stands only over its first bar.
bool IsUnderBracket(const CSystem& bar)
{
    for (const CSystem* first = &bar; first != nullptr; first = first->GetPrevSystem()) {
        const CBarlineChunk& start = *first->GetStartBarline();
        if (start.GetStartingEndings() != 0)
            return first == &bar || start.FindEndingClose() != nullptr;
        if (start.ClosesEnding() || start.OpensRepeat())
            return false;
    }
    return false;
}

/// A last ending is played once, but with the verse of the music that leads to it.
int FindPass(const PlayOrder& order, int orderIndex)
{
    int before = orderIndex;
    while (before > 0 && IsUnderBracket(*order.GetEntries()[before].bar))
        --before;
    return std::max(order.GetEntries()[orderIndex].pass, order.GetEntries()[before].pass);
}

} // namespace

// Where the verse of this pass has no more words, a refrain has begun, which is written in an earlier verse; or this is
// a later ending, which is written in a later one. But a verse that goes on in the next measure only holds its last
// word over notes that others sing.
std::vector<MidiLyricSyllable> CMidiMeasure::CollectLyrics(const PlayOrder& order, int orderIndex) const
{
    const PlayOrderEntry& played = order.GetEntries()[orderIndex];
    const SungMoments moments = CollectMoments(*this);
    if (moments.empty())
        return {};
    const auto end = FindNextUpbeat(moments, *played.bar);
    const SungMoments following = GetNext() != nullptr ? CollectMoments(*GetNext()) : SungMoments();
    std::vector<MidiLyricSyllable> sung;
    int verse = FindPass(order, orderIndex);
    for (auto moment = moments.begin(); moment != end; ++moment) {
        const auto goesOn = [&](int wanted) {
            const auto hasIt = [&](const SungMoment& one) { return one.Has(wanted); };
            return std::any_of(moment, end, hasIt) ||
                   (!sung.empty() && std::any_of(following.begin(), following.end(), hasIt));
        };
        while (verse >= 0 && !goesOn(verse))
            --verse;
        if (verse < 0 && sung.empty())
            verse = static_cast<int>(moment->verses.size()) - 1;
        if (moment->Has(verse))
            sung.push_back(moment->verses[verse]);
    }

    const bool leadsBack =
        orderIndex + 1 < order.GetCount() && order.GetEntries()[orderIndex + 1].barIndex <= played.barIndex;
    for (auto moment = end; leadsBack && moment != moments.end(); ++moment) {
        if (const int next = order.GetEntries()[orderIndex + 1].pass; moment->Has(next))
            sung.push_back(moment->verses[next]);
    }
    return sung;
}

} // namespace vx
