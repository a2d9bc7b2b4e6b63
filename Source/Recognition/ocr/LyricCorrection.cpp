/*
 * Works on lyrics that already hang on the notes of a staff, in three passes that read syllables
 * from the vertical events and write them back with SetLyric. CorrectLyrics strings each verse
 * together as one text, has divided words joined and misread ones corrected, and deals the words
 * out again by counting separators. CompareLyrics gathers whole words from several staves and
 * replaces doubtful ones by what another staff has at the same place. ContinueVerses moves
 * syllables from the first verse to the one whose word they finish. The passes share no state but
 * the score itself.
 */
#include "Recognition/ocr/LyricCorrection.h"

#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <map>

namespace vx {

namespace {

/// One verse of a staff as a text: behind each syllable stands a blank, or "|" when its word goes on.
struct LyricTextLine
{
    // Leaves out bare extenders and hyphens, so WriteBack does not touch them. "Won" with a hyphen
    // and then "der" give "Won|der ", with ends at 3 and 7.
    void Append(CVerticalEventChunk& event, const LyricSyllable& syllable)
    {
        // A "|" among the letters would pass for a separator and shift the words behind it to
        // other notes.
        CString letters = syllable.text;
        letters.ReplaceAll("|", "");
        if (letters.IsEmpty() || letters == "_" || letters == "-")
            return;
        // Several words may be sung on one note.
        chunks.push_back({&event, 1 + int(std::count(&letters[0], &letters[0] + letters.GetLength(), ' '))});
        text += letters + (syllable.separator == LyricSyllable::Hyphen ? '|' : ' ');
        chunks.back().end = text.GetLength() - 1;
    }

    /// Where syllables stand close, printers leave out the hyphen between them.
    void JoinDividedWords(const OcrWordCorrector& dictionary)
    {
        std::string joined = text.ToStdString();
        for (Chunk& chunk : chunks) {
            const size_t end = size_t(chunk.end), next = end + 1;
            if (joined[end] != ' ' || next >= joined.size())
                continue;
            // Without an earlier blank, rfind gives npos, and adding 1 wraps that to 0. As joined
            // separators have become "|", the first part reaches back over the syllables joined so
            // far.
            const size_t start = end == 0 ? 0 : joined.rfind(' ', end - 1) + 1;
            chunk.goesOn = dictionary.IsDividedWord(joined.substr(start, end - start),
                                                    joined.substr(next, joined.find(' ', next) - next));
            if (chunk.goesOn)
                joined[end] = '|';
        }
        // One character took the place of one other, so the ends of the chunks still hold.
        text = joined;
    }

    // Goes by the number of words and not by the ends, since a correction may change lengths. The
    // text must still have as many separators as Append wrote, or later syllables land on the
    // wrong notes.
    void WriteBack(int verse) const
    {
        CString rest = text;
        for (const Chunk& chunk : chunks) {
            LyricSyllable syllable = chunk.event->GetLyric(verse);
            if (chunk.goesOn)
                syllable.separator = LyricSyllable::Hyphen;
            syllable.text.Clear();
            for (int i = 0; i < chunk.words; ++i) {
                // A chunk "und der" has two words: it takes two runs and gets its blank back
                // between them. The 1 skips the separator.
                const CString word = rest.LeadingRunNotIn(" |");
                syllable.text += i == 0 ? word : " " + word;
                rest = rest.MidFrom(word.GetLength() + 1);
            }
            // The marks stay in until here, so that the corrector still sees where a glyph was not
            // read.
            ReplaceOcrMarks(syllable.text, false);
            chunk.event->SetLyric(verse, syllable);
        }
    }

    // What one call of Append added. The event is not owned.
    struct Chunk
    {
        CVerticalEventChunk* event;
        int words;
        int end = 0; ///< where the text has the separator behind it
        bool goesOn = false;
    };
    std::vector<Chunk> chunks;
    CString text;
};

// The index of a line is the number of its verse, so a verse without words keeps an empty line.
std::vector<LyricTextLine> CollectLyricText(const CStaff& staff)
{
    std::vector<LyricTextLine> verses;
    for (const CMeasure* measure : staff.GetMeasures())
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const std::vector<LyricSyllable>& lyrics = event->GetLyrics();
            verses.resize(std::max(verses.size(), lyrics.size()));
            for (size_t verse = 0; verse < lyrics.size(); ++verse)
                verses[verse].Append(*event, lyrics[verse]);
        }
    return verses;
}

/// Of the built-in lists, the only one that a verse may be written in.
const OcrWordCorrector* FindLanguageOf(const CString& verse)
{
    const OcrWordCorrector *const english = GetWordCorrector(0), *const german = GetWordCorrector(1);
    const bool isEnglish = !english->IsForeign(verse), isGerman = !german->IsForeign(verse);
    // A text that fits both lists, or neither, leaves the language open.
    return isEnglish == isGerman ? nullptr : isEnglish ? english : german;
}

// A whole word, put together from its syllables without hyphens. The texts are copies, as they
// were read; only its beginning has a place, for the rest may lie in later bars.
struct SungWord
{
    const CStaff* staff;
    int bar, position; ///< where it begins
    int verse;
    std::vector<std::pair<CVerticalEventChunk*, CString>> syllables;
    CString text;
    bool isKnown = false;
};

void CollectSungWords(const CStaff& staff, std::vector<SungWord>& words)
{
    // Indices and not pointers, because the vector of words grows meanwhile; -1 where no word is
    // open.
    std::vector<int> unfinished; // the word of each verse that goes on
    for (const CMeasure* measure : staff.GetMeasures()) {
        const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
        // This also holds for a measure without events.
        if (std::all_of(events.begin(), events.end(), [](const auto* event) { return event->GetNoteCount() == 0; }))
            unfinished.clear(); // The end of the word was not read.
        for (CVerticalEventChunk* event : events)
            for (size_t verse = 0; verse < event->GetLyrics().size(); ++verse) {
                const LyricSyllable& syllable = event->GetLyrics()[verse];
                // An extender or a lone sign neither begins a word nor ends an open one.
                if (CountLetters(syllable.text) == 0)
                    continue;
                unfinished.resize(std::max(unfinished.size(), verse + 1), -1);
                int& word = unfinished[verse];
                if (word < 0) {
                    word = int(words.size());
                    words.push_back({&staff, measure->GetIndex(), event->GetPosition(), int(verse), {}, {}});
                }
                words[word].syllables.emplace_back(event, syllable.text);
                words[word].text += syllable.text;
                if (syllable.separator != LyricSyllable::Hyphen)
                    word = -1;
            }
    }
}

std::string_view LettersOf(const SungWord& word) { return WithoutPunctuation(std::string_view(word.text)); }

/// As another staff has it at the same place, in the same syllables: the word that is nearest to what was read here, or
/// else what two staves have in common. Null when there is none.
const SungWord* FindSameWord(const SungWord& word, const std::vector<const SungWord*>& others)
{
    // A word of six letters may cost at most 3.
    constexpr double MostPerLetter = 0.5;
    const SungWord* same = nullptr;
    double least = MostPerLetter * double(LettersOf(word).size());
    for (const SungWord* other : others) {
        const auto agrees = [&](const SungWord* third) {
            return third != other && LettersOf(*third) == LettersOf(*other);
        };
        const double price = PriceOfReading(LettersOf(word), LettersOf(*other), least);
        // A word that is not known counts only if another candidate has the same letters, and it
        // never displaces a known one.
        if (price <= least && (other->isKnown || std::any_of(others.begin(), others.end(), agrees)) &&
            (same == nullptr || other->isKnown || !same->isKnown))
            same = other, least = price;
    }
    return same;
}

/// How far a verse has come.
struct EndOfVerse
{
    void Append(const LyricSyllable& syllable, int event)
    {
        // After "won" with a hyphen, "der" makes "wonder"; without the hyphen it would start
        // afresh.
        word = (goesOn ? word : CString()) + syllable.text;
        goesOn = syllable.separator == LyricSyllable::Hyphen;
        last = event;
    }

    // The syllable must not be empty, as its first character is looked at; ContinueVerses asks
    // only where there are letters.
    bool GoesOnWith(const CString& syllable) const
    {
        CString whole = word + syllable;
        ReplaceOcrMarks(whole, false);
        return goesOn && IsSmallLetter(syllable[0]) &&
               IsInAnyWordList(std::string(WithoutPunctuation(std::string_view(whole))));
    }

    CString word;        ///< the last one, as far as it was read
    bool goesOn = false; ///< behind that
    int last = -1;       ///< the event of its last syllable
};

} // namespace

void ContinueVerses(CStaff& staff)
{
    std::vector<EndOfVerse> ends;
    int event = 0;
    size_t singing = 0; // who has the words that stand alone
    for (const CMeasure* measure : staff.GetMeasures())
        for (CVerticalEventChunk* note : measure->CollectVerticalEvents()) {
            // Counts through all measures, so that the ends of two verses can be compared by age.
            ++event;
            const auto hasWords = [&](size_t verse) { return CountLetters(note->GetLyric(int(verse)).text) > 0; };
            ends.resize(std::max({ends.size(), note->GetLyrics().size(), size_t(1)}));
            for (size_t verse = 1; verse < ends.size(); ++verse)
                if (hasWords(verse))
                    singing = 0;
                else if (hasWords(0) && !ends[0].goesOn && ends[verse].last > ends[0].last &&
                         ends[verse].GoesOnWith(note->GetLyric(0).text))
                    singing = verse;
            // Takes extenders along too. No words are overwritten, since words in that verse on
            // this note would have changed the choice above.
            if (singing > 0 && !note->GetLyric(0).IsEmpty()) {
                note->SetLyric(int(singing), note->GetLyric(0));
                note->SetLyric(0, {});
            }
            // Comes after the move, so that the syllable counts for the verse it now belongs to.
            for (size_t verse = 0; verse < ends.size(); ++verse)
                if (hasWords(verse))
                    ends[verse].Append(note->GetLyric(int(verse)), event);
        }
}

void CompareLyrics(const std::vector<CStaff*>& staves, const OcrWordCorrector& dictionary)
{
    constexpr int FarthestBeside = MeasureWidth / 20, ShortestWord = 3;
    std::vector<SungWord> words;
    for (const CStaff* staff : staves)
        CollectSungWords(*staff, words);
    CString text;
    for (const SungWord& word : words)
        text += word.text + " ";
    // The words of all staves decide together. If no language is found, no word is known, and only
    // what two other staves agree on can correct a third.
    const OcrWordCorrector* const language = dictionary.IsForeign(text) ? FindLanguageOf(text) : &dictionary;
    for (SungWord& word : words)
        word.isKnown = language != nullptr && language->Knows(std::string(LettersOf(word)));
    // Pointers into the vector are kept from here on, so it must not grow any more.
    std::map<std::pair<int, int>, std::vector<const SungWord*>> places; // bar and verse
    for (const SungWord& word : words)
        places[{word.bar, word.verse}].push_back(&word);

    std::vector<std::pair<const SungWord*, const SungWord*>> changes;
    for (const SungWord& word : words) {
        if (word.isKnown || CountLetters(word.text) < ShortestWord)
            continue;
        // Equal numbers of syllables let the changes below go syllable by syllable.
        std::vector<const SungWord*> others;
        for (const SungWord* other : places[{word.bar, word.verse}])
            if (other->staff != word.staff && other->syllables.size() == word.syllables.size() &&
                std::abs(other->position - word.position) <= FarthestBeside)
                others.push_back(other);
        if (const SungWord* same = FindSameWord(word, others))
            changes.emplace_back(&word, same);
    }
    for (const auto& [word, same] : changes)
        for (size_t i = 0; i < word->syllables.size(); ++i) {
            CVerticalEventChunk* const event = word->syllables[i].first;
            LyricSyllable syllable = event->GetLyric(word->verse);
            const CString& other = same->syllables[i].second;
            // Where only punctuation differs, the staff keeps its own. The separator stays in
            // either case.
            if (WithoutPunctuation(std::string_view(syllable.text)) != WithoutPunctuation(std::string_view(other))) {
                syllable.text = other;
                event->SetLyric(word->verse, syllable);
            }
        }
}

void CorrectLyrics(CStaff& staff, const OcrWordCorrector* dictionary)
{
    std::vector<LyricTextLine> verses = CollectLyricText(staff);
    for (size_t verse = 0; verse < verses.size(); ++verse) {
        LyricTextLine& line = verses[verse];
        if (dictionary != nullptr && !dictionary->IsForeign(line.text)) {
            // Joining comes first: it needs the ends of the chunks, which no longer fit once the
            // correction has changed a length.
            line.JoinDividedWords(*dictionary);
            dictionary->CorrectText(line.text);
        }
        else if (const OcrWordCorrector* const language = FindLanguageOf(line.text)) {
            line.JoinDividedWords(*language); // which changes no letter
        }
        // Also for a verse in no known language, since this takes out the marks.
        line.WriteBack(int(verse));
    }
}

} // namespace vx
