/*
 * Scores how well a lone line of lyrics carries on each verse of the system before, and picks the
 * best. The events are first boiled down to one End per verse: its last word, whether that is
 * unfinished, and the silent notes since. Fit then compares such an end with the first word of a
 * line, both for the line itself and for the lines of the system after it.
 */
#include "Recognition/ocr/VerseContinuation.h"

#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/WordList.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"

#include <algorithm>
#include <climits>

namespace vx {

namespace {

// How well two lines go together
constexpr int KnownWord = 3, UnknownWord = 1, NoWord = -3; // when the first ends within a word
constexpr int NewSentence = 1, SameSentence = 1, OddSentence = -2, LoneRest = -2;
constexpr int SilentBefore = -2;

/// Where a verse breaks off, or where a line does.
struct End
{
    void Append(const CString& syllable, bool hasHyphen)
    {
        // A held syllable is neither a new word nor silence, so it leaves everything as it is.
        if (syllable == "_")
            return;
        // "glo" and "ri" with hyphens, then "a" without one, make "gloria" and end the word.
        word = (goesOn ? word : std::string()) + syllable.ToStdString();
        goesOn = hasHyphen;
        silentNotes = 0;
    }

    std::string word; ///< the last one, as far as it has come
    bool goesOn = false;
    int silentNotes = 0;
};

bool IsKnown(const std::string& word) { return IsInAnyWordList(std::string(WithoutPunctuation(word))); }

/// The first word of a line.
std::string FirstWord(const SymbolList& pieces)
{
    std::string word;
    // Syllables stand at even places as long as hyphens join them: "Glo", "-", "ria", "in" gives
    // "Gloria".
    for (size_t i = 0; i < pieces.size(); i += 2) {
        word += pieces[i].Recognized.ToStdString();
        if (i + 1 >= pieces.size() || pieces[i + 1].Recognized != "-")
            break;
    }
    return word;
}

End EndOf(const SymbolList& pieces)
{
    End end;
    for (size_t i = 0; i < pieces.size(); ++i)
        if (pieces[i].Recognized != "-")
            end.Append(pieces[i].Recognized, i + 1 < pieces.size() && pieces[i + 1].Recognized == "-");
    return end;
}

int Fit(const End& end, const SymbolList& line)
{
    const std::string next = FirstWord(line);
    if (end.word.empty() || next.empty())
        return 0;
    // A first letter outside ASCII does not count as small.
    const bool beginsSmall = IsSmallLetter(next[0]);
    if (end.goesOn)
        return !beginsSmall ? NoWord : IsKnown(end.word + next) ? KnownWord : UnknownWord;
    // A small beginning that is no known word is probably the rest of a broken one, which does not
    // suit an end with a complete word.
    if (beginsSmall && !IsKnown(next))
        return LoneRest;
    if (end.word.find_first_of(".!?") != std::string::npos)
        return beginsSmall ? OddSentence : NewSentence;
    return beginsSmall ? SameSentence : 0;
}

} // namespace

int FindContinuedVerse(const std::vector<CVerticalEventChunk*>& before, const SymbolList& line,
                       const std::vector<SymbolList>& next)
{
    std::vector<End> ends;
    for (const CVerticalEventChunk* event : before) {
        ends.resize(std::max(ends.size(), event->GetLyrics().size()));
        for (size_t verse = 0; verse < ends.size(); ++verse)
            if (const LyricSyllable syllable = event->GetLyric(int(verse)); !syllable.IsEmpty())
                ends[verse].Append(syllable.text, syllable.separator == LyricSyllable::Hyphen);
            else
                ++ends[verse].silentNotes;
    }
    int fewest = INT_MAX;
    for (const End& end : ends)
        fewest = std::min(fewest, end.silentNotes);

    const bool isFollowed = next.size() == ends.size();
    const auto fitOf = [&](size_t verse) {
        // One silent note more than the verse with the fewest is tolerated: if that has 2, the
        // penalty starts at 4.
        int fit = Fit(ends[verse], line) + (ends[verse].silentNotes > fewest + 1 ? SilentBefore : 0);
        // Supposes that the line belongs to this verse: the next system must then go on from the
        // line there, and from the old ends in all other verses.
        for (size_t other = 0; isFollowed && other < ends.size(); ++other)
            fit += Fit(other == verse ? EndOf(line) : ends[other], next[other]);
        return fit;
    };
    size_t best = 0;
    // Only a better fit replaces the best one, so a tie goes to the upper verse.
    for (size_t verse = 1; verse < ends.size(); ++verse)
        if (fitOf(verse) > fitOf(best))
            best = verse;
    return int(best);
}

} // namespace vx
