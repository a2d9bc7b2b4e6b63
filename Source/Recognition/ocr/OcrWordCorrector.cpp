/*
 * Corrects misread words against word lists. ChangeWords splits a text with FindWordEnd, hands
 * each word over as a ReadWord, which knows the sure bytes, and writes the result back.
 * FindCorrection then tries the word with and without its marks, looks each variant up, swaps one
 * commonly confused group of letters if that fails, and finally settles the marks that are left.
 * CorrectWord uses this for free text, and CorrectText for verses, where the number of syllables
 * must agree. The free functions ask the English and German lists together, whichever one the user
 * has chosen.
 */
#include "Recognition/ocr/OcrWordCorrector.h"

#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/OcrTexts.h"

#include <algorithm>

namespace vx {

namespace {

constexpr size_t Nowhere = std::string::npos;
constexpr int FewestUnresolvableMarks = 3;
constexpr size_t ShortestDividedWord = 3; // that is also a word by itself
constexpr size_t ShortestDoubtedName = 3; // nearly any two letters are some abbreviation

// Of the words of songs with four letters or more, a third are in the list of another language at the most, and in
// that of their own, three quarters when they are read well. Shorter words are often in both.
constexpr int ShortestTellingWord = 4, FewestTellingWords = 6;
constexpr double FewestKnownWords = 0.4;

/// Those that fit the size of the mark come first.
std::string LettersForMark(char mark, bool capitals)
{
    // ResolveMarks stops at the first letter that leads to a word, so the order within each string
    // decides between several candidates. The default case tries capitals even if the word is not
    // written in them, but after all small letters.
    const std::string allCapitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ", more = capitals ? allCapitals : "";
    switch (mark) {
    case '*':
        return "'abcdefghijklmnopqrtsuvwxyz" + more;
    case '@':
        return "'acemnosuvwxrzibdfghjklpqty" + more;
    case '^':
        return more + "bdfhkltij'acegmnopqrsuvwxyz";
    case '$':
        return "gpqjyf'abcdehiklmnortsuvwxz" + more;
    default:
        return "'abcdefghijklmnopqrtsuvwxyz" + allCapitals;
    }
}

char AsCapitalLetter(char byte) { return IsSmallLetter(byte) ? char(byte - 'a' + 'A') : byte; }

/// Bare strokes, which only their company tells apart.
bool AreStrokes(std::string_view letters) { return letters.size() == 1 && letters.find_first_of("lI1") != Nowhere; }

// Decides whether the letters at a position may be exchanged for others. A capital is never put
// behind a small letter. Otherwise one unsure byte is enough, and even sure letters may go if they
// begin with a capital behind a small letter, as the "O" in "motO", or if one stroke replaces
// another. Neither text may be empty.
bool MayBeMisread(const ReadWord& word, size_t at, std::string_view read, std::string_view printed)
{
    const auto first = word.isSure.begin() + long(at), end = first + long(read.size());
    const bool isInside = at > 0 && IsSmallLetter(word.letters[at - 1]);
    if (isInside && IsCapitalLetter(printed[0]))
        return false;
    const bool isCapitalInside = isInside && IsCapitalLetter(read[0]); // which is rarely printed
    return isCapitalInside || std::find(first, end, false) != end || (AreStrokes(read) && AreStrokes(printed));
}

bool IsWrittenInCapitals(const std::string& word)
{
    const auto small = std::count_if(word.begin(), word.end(), IsSmallLetter);
    // A word without small letters counts as capitals, even if it has only marks. "MOz" does too,
    // with one small letter against two capitals, but "Ma" does not.
    return small == 0 || small < std::count_if(word.begin(), word.end(), IsCapitalLetter);
}

/// What all musicians know, whatever their language.
const WordList& MusicWords()
{
    // Loaded at the first call and kept; threads that arrive together wait for one initialisation.
    static const WordList music = BuiltInWordList("music");
    return music;
}

std::string WithoutSyllableMarks(std::string_view word)
{
    std::string plain(word);
    plain.erase(std::remove(plain.begin(), plain.end(), '|'), plain.end());
    return plain;
}

/// With one letter changed, nearly every foreign word would be some name or abbreviation.
bool HasCapitalsOf(const std::string& read, std::string_view word)
{
    const std::string plain = WithoutSyllableMarks(word);
    // Only the case is compared, not the letters, so the form must come from a lookup of the same
    // word. Without its bars it must be at least as long as the reading. "Moon" may be "moon", but
    // "ing" may not be "ING".
    return std::equal(read.begin(), read.end(), plain.begin(),
                      [](char a, char b) { return !(IsSmallLetter(a) && IsCapitalLetter(b)); });
}

bool IsAnyWrittenSo(const std::vector<std::string_view>& forms, const std::string& word)
{
    return std::any_of(forms.begin(), forms.end(), [&](std::string_view form) { return HasCapitalsOf(word, form); });
}

// Each mark doubles the number of variants. "a*b*" gives "a*b*", "a*b", "ab*" and "ab", in this
// order, because the branch that keeps a mark runs before the one that drops it.
void AppendMarkVariants(ReadWord word, size_t from, std::vector<ReadWord>& variants)
{
    const size_t mark = word.letters.find_first_of(MarksOfLetters, from);
    if (mark == Nowhere)
        return variants.push_back(word);
    AppendMarkVariants(word, mark + 1, variants);
    word.Replace(mark, 1, "");
    AppendMarkVariants(word, mark, variants);
}

/// Lets a function change each word of a text. Afterwards the sure letters have no marks.
template <class Change>
void ChangeWords(CString& whole, Change change)
{
    std::string text = whole.ToStdString();
    for (size_t start = 0; start < text.size(); ++start) {
        const int end = FindWordEnd(text, int(start));
        // The length is 0 when a separator stands at the start. The word is then empty and is not
        // handed over.
        const size_t length = (end < 0 ? text.size() : end) - start;
        ReadWord word = ReadWord::Of(std::string_view(text).substr(start, length));
        if (!word.letters.empty())
            change(word);
        text.replace(start, length, word.letters);
        // Moves on by the new length, which may differ from the old one. The loop's own step then
        // passes the separator.
        start += word.letters.size();
    }
    whole = text;
}

} // namespace

const OcrWordCorrector* GetWordCorrector(int index)
{
    // Both dictionaries are built at the first call, whatever the index, and stay until the
    // program ends. The caller must not delete them.
    static const OcrWordCorrector english(BuiltInWordList("en")), german(BuiltInWordList("ger"));
    return index == 0 ? &english : index == 1 ? &german : nullptr;
}

bool IsInAnyWordList(const std::string& word)
{
    return GetWordCorrector(0)->Knows(word) || GetWordCorrector(1)->Knows(word);
}

bool IsKnownWord(const CString& word)
{
    return IsInAnyWordList(std::string(WithoutPunctuation(std::string_view(word))));
}

bool IsWrittenSoInAnyWordList(const std::string& word)
{
    return GetWordCorrector(0)->KnowsAsWritten(word) || GetWordCorrector(1)->KnowsAsWritten(word);
}

// Unlike Knows, this leaves out the musical terms. The forms are copies, and a word that both
// languages have appears once for each.
std::vector<std::string> FormsInWordLists(const std::string& word)
{
    static const WordList lists[] = {BuiltInWordList("en"), BuiltInWordList("ger")};
    std::vector<std::string> forms;
    for (const WordList& list : lists)
        for (const std::string_view form : list.Find(word))
            forms.emplace_back(form);
    return forms;
}

bool IsNameInWordLists(const std::string& word)
{
    const std::vector<std::string> forms = FormsInWordLists(word);
    // Without forms all_of would be true, hence the first test. A single form that begins with a
    // small letter is enough to make the word no name.
    return !forms.empty() &&
           std::all_of(forms.begin(), forms.end(), [](const std::string& form) { return IsCapitalLetter(form[0]); });
}

void ReadInnerCapitals(CString& word)
{
    // In a QString an umlaut is one letter, so it can be tested and made small like any other.
    const QString text = word.ToQString();
    int start = 0, end = text.size();
    while (start < end && !text[start].isLetter())
        ++start;
    while (end > start && !text[end - 1].isLetter())
        --end;
    // Only the first letter keeps its case: "motO" becomes "moto", and "DeWitt" becomes "Dewitt".
    const QString read = text.mid(start, end - start), small = read.left(1) + read.mid(1).toLower();
    const bool isPlainWord = std::all_of(read.begin(), read.end(), [](QChar letter) { return letter.isLetter(); });
    // An empty text ends here as well, because it equals its small form; the code below may
    // therefore look at the first letter.
    if (!isPlainWord || read == small || read == read.toUpper())
        return;
    const std::vector<std::string> forms = FormsInWordLists(read.toStdString());
    const bool isWrittenSo = std::any_of(forms.begin(), forms.end(), [&](const std::string& form) {
        return WithoutSyllableMarks(form) == read.toStdString();
    });
    const bool isName = read[0].isUpper() && IsNameInWordLists(small.toStdString()); // "DeWitt"
    const bool hasInnerUmlaut = std::any_of(read.begin() + 1, read.end(), [](QChar letter) {
        return QStringLiteral("ÄÖÜ").contains(letter); // no name has one
    });
    // A spelling that a dictionary has stays in any case. Otherwise an inner capital umlaut is
    // enough for the change, while other capitals go only if the small form is a known word and
    // not a name. The punctuation around the word is put back.
    if (!isWrittenSo && (hasInnerUmlaut || (!isName && IsInAnyWordList(small.toStdString()))))
        word = CString(text.left(start) + small + text.mid(end));
}

ReadWord ReadWord::Of(std::string_view text)
{
    ReadWord word;
    for (const char byte : text)
        if (byte != SureMark) {
            word.letters += byte;
            word.isSure.push_back(false);
        }
        else { // all bytes of the character before it
            // Runs back over the continuation bytes to the first byte of the character, so both
            // bytes of an "ä" become sure. A mark with nothing before it is dropped.
            for (size_t i = word.letters.size(); i-- > 0;) {
                word.isSure[i] = true;
                if ((word.letters[i] & 0xC0) != 0x80)
                    break;
            }
        }
    return word;
}

// Keeps one flag for each byte. The new bytes are not sure, so a later step may change them again.
// The range must lie inside the word, because the flags are erased through iterators that check
// nothing.
void ReadWord::Replace(size_t at, size_t count, std::string_view by)
{
    letters.replace(at, count, by);
    const auto first = isSure.begin() + long(at);
    isSure.insert(isSure.erase(first, first + long(count)), by.size(), false);
}

int FindWordEnd(const std::string& text, int from)
{
    // An apostrophe and the "|" between syllables are not among these, so both stay inside a word.
    size_t end = text.find_first_of(" ,.-?!:\"_", from);
    // Inside a word, a parenthesis is a part of a broken letter.
    if (const size_t open = text.find('(', from); open < end && (open == 0 || text[open - 1] == ' '))
        end = open;
    // A closing parenthesis ends the word only at the end of the text or before a blank, comma or
    // point. In "(arco)" the word that begins at 1 ends at 5.
    if (const size_t close = text.find(')', from);
        close < end && (close + 1 == text.size() || std::string_view(" ,.").find(text[close + 1]) != Nowhere))
        end = close;
    return end == Nowhere ? -1 : int(end);
}

std::vector<ReadWord> MakeMarkVariants(const ReadWord& word)
{
    std::vector<ReadWord> variants;
    AppendMarkVariants(word, 0, variants);
    return variants;
}

// Correcting a word

OcrWordCorrector::Matches OcrWordCorrector::Find(const std::string& letters, int syllables) const
{
    Matches matches = words.Find(letters);
    // Musical terms help out only in free text, where the number of syllables is open, and not for
    // very short words.
    if (matches.empty() && syllables == AnySyllables && letters.size() >= ShortestTellingWord)
        matches = MusicWords().Find(letters);
    if (syllables > 0)
        matches.erase(std::remove_if(matches.begin(), matches.end(),
                                     [&](std::string_view word) {
                                         // "mo|to" has one bar and so two syllables.
                                         return std::count(word.begin(), word.end(), '|') + 1 != syllables;
                                     }),
                      matches.end());
    return matches;
}

bool OcrWordCorrector::Knows(const std::string& word) const
{
    // A word with a mark left in it is not known, whatever a lookup would return for it.
    return word.find_first_of(OcrMarks) == Nowhere && (!words.Find(word).empty() || !MusicWords().Find(word).empty());
}

bool OcrWordCorrector::IsDividedWord(const std::string& first, const std::string& second) const
{
    const std::string start = WithoutSyllableMarks(ReadWord::Of(first).letters);
    std::string rest = WithoutSyllableMarks(ReadWord::Of(second).letters);
    // Cuts off what follows the word, so "der," counts as "der". Without punctuation the result is
    // -1, which as a size_t takes in the whole rest.
    rest = rest.substr(0, size_t(FindWordEnd(rest, 0)));
    // Punctuation inside the first part means that the word has ended there, and a capital at the
    // start of the second that a new one begins. If the first part is a word by itself, it needs
    // at least three bytes, and the second must not be a word as it is written.
    return !start.empty() && !rest.empty() && FindWordEnd(start, 0) < 0 && !IsCapitalLetter(rest.front()) &&
           Knows(start + rest) &&
           (!IsAnyWrittenSo(words.Find(start), start) ||
            (start.size() >= ShortestDividedWord && !KnowsAsWritten(rest)));
}

bool OcrWordCorrector::KnowsAsWritten(const std::string& word) const
{
    return word.find_first_of(OcrMarks) == Nowhere &&
           (IsAnyWrittenSo(words.Find(word), word) || IsAnyWrittenSo(MusicWords().Find(word), word));
}

OcrWordCorrector::Matches OcrWordCorrector::FindCorrection(ReadWord& word, int syllables) const
{
    const std::string& letters = word.letters;
    // A word of one or two bytes with a capital is left alone.
    if (letters.size() < ShortestDoubtedName && std::any_of(letters.begin(), letters.end(), IsCapitalLetter))
        return {};
    // The limit grows with the word: up to three bytes allow no mark, four or five allow one, and
    // longer words two. That also keeps the variants below to four at the most.
    if (std::count_if(letters.begin(), letters.end(), IsMarkOfLetter) >=
        std::min(int(letters.size()) / 2, FewestUnresolvableMarks))
        return {};
    // The variants with the most marks come first, so a mark is taken for a speck only if keeping
    // it leads to nothing. The first variant with a match decides, even if its marks cannot be
    // resolved afterwards.
    for (ReadWord& variant : MakeMarkVariants(word)) {
        Matches matches = Find(variant.letters, syllables);
        if (matches.empty())
            matches = FindConfusions(variant, syllables);
        if (matches.empty())
            continue;
        if (variant.letters.find_first_of(MarksOfLetters) != Nowhere)
            matches = ResolveMarks(variant, syllables, IsWrittenInCapitals(variant.letters));
        // The caller's word changes only on success; otherwise it keeps its marks.
        if (!matches.empty())
            word = variant;
        return matches;
    }
    return {};
}

/// Tries one confusion at a time. The word becomes the first form that is found.
OcrWordCorrector::Matches OcrWordCorrector::FindConfusions(ReadWord& word, int syllables) const
{
    // The order of the table decides between several possible corrections, and within one entry
    // the leftmost place comes first.
    for (const Misreading& each : OcrConfusionTable)
        for (size_t at = word.letters.find(each.read); at != Nowhere; at = word.letters.find(each.read, at + 1)) {
            if (!MayBeMisread(word, at, each.read, each.printed))
                continue;
            // Each attempt starts from the word as it was read, so confusions never add up.
            ReadWord changed = word;
            changed.Replace(at, each.read.size(), each.printed);
            const Matches matches = Find(changed.letters, syllables);
            // One form with fitting capitals is enough, and then all matches go back to the
            // caller, including those that would not fit.
            if (std::any_of(matches.begin(), matches.end(),
                            [&](std::string_view match) { return HasCapitalsOf(changed.letters, match); }))
                return word = changed, matches;
        }
    return {};
}

/// Each mark was either a speck or a letter. The word stays as it is when nothing comes of it.
OcrWordCorrector::Matches OcrWordCorrector::ResolveMarks(ReadWord& word, int syllables, bool capitals) const
{
    const size_t at = word.letters.find_first_of(OcrMarks);
    if (at == Nowhere)
        return Find(word.letters, syllables);
    // Puts a letter, or nothing, in place of the first mark and goes on with the next. Only a
    // success is copied into the word, so failed attempts leave no trace.
    const auto resolveAs = [&](std::string_view letter) {
        ReadWord changed = word;
        changed.Replace(at, 1, letter);
        const Matches matches = ResolveMarks(changed, syllables, capitals);
        if (!matches.empty())
            word = changed;
        return matches;
    };
    // The mark is taken for a speck first, and a letter is tried only if no word results.
    if (const Matches matches = resolveAs(""); !matches.empty())
        return matches;

    const char mark = word.letters[at];
    // For the last mark, one lookup with the mark still in place can spare a lookup for each of up
    // to 53 letters: no match ends the search, and a single match names the letter.
    if (at == word.letters.find_last_of(OcrMarks)) {
        const Matches matches = Find(word.letters, syllables);
        if (matches.empty())
            return {};
        if (matches.size() == 1) {
            // The bars have to go, because the position counts bytes of the reading. If "mo*o"
            // matches only "mo|to", byte 2 is the "t" of "moto" and not the bar.
            const char letter = WithoutSyllableMarks(matches[0])[at];
            word.letters[at] = capitals && (mark == '*' || mark == '^') ? AsCapitalLetter(letter) : letter;
            return matches;
        }
    }
    // Comes into play when more marks follow or several words match; the order of the letters then
    // chooses.
    for (const char letter : LettersForMark(mark, capitals))
        if (const Matches matches = resolveAs({&letter, 1}); !matches.empty())
            return matches;
    return {};
}

// Correcting texts

bool OcrWordCorrector::IsForeign(CString text) const
{
    int telling = 0, known = 0;
    // The text is the function's own copy, so what ChangeWords does to it never reaches the
    // caller.
    ChangeWords(text, [&](const ReadWord& word) {
        const std::string plain = WithoutSyllableMarks(word.letters);
        // Counts characters, not bytes, so that an umlaut does not make a word look longer. Words
        // with unread glyphs would pass for unknown ones and are left out.
        if (CountCharacters(plain.c_str()) < ShortestTellingWord || plain.find_first_of(OcrMarks) != Nowhere)
            return;
        ++telling;
        // Only the list of the language itself counts here, since the musical terms say nothing
        // about the language.
        known += !words.Find(plain).empty();
    });
    // With 6 telling words the limit is 2.4, so 2 known ones make the text foreign and 3 do not.
    return telling >= FewestTellingWords && known < FewestKnownWords * telling;
}

void OcrWordCorrector::CorrectWord(CString& text) const
{
    // Has to come before the split, because a quotation mark ends a word and an apostrophe does
    // not.
    text.ReplaceAll("''", "\"");
    ChangeWords(text, [this](ReadWord& word) {
        // Bare numbers and known words stay. The matches that FindCorrection returns are not
        // needed, as it has already changed the word itself.
        if (word.letters.find_first_not_of("0123456789") != Nowhere && !Knows(word.letters) &&
            !IsShortDirection(word.letters)) // as "1st"
            FindCorrection(word, AnySyllables);
    });
}

void OcrWordCorrector::CorrectText(CString& verse) const
{
    ChangeWords(verse, [this](ReadWord& word) {
        // Singers divide words in other places than printers do, so any word of the dictionary is right as it is.
        ReadWord plain = word;
        for (size_t at; (at = plain.letters.find('|')) != Nowhere;)
            plain.Replace(at, 1, "");
        // A bar at either end means that only a part of a word stands here, which no dictionary
        // could confirm. The word has at least one byte, since ChangeWords passes over empty ones.
        const bool isWhole = word.letters.front() != '|' && word.letters.back() != '|';
        if (!isWhole || Knows(plain.letters))
            return;
        // Each removed bar shortened the word by one byte: "mo|to" has 5 against 4, which makes 2
        // syllables. The correction must have as many, so that they still fit the notes.
        const Matches forms = FindCorrection(plain, int(word.letters.size() - plain.letters.size()) + 1);
        if (forms.empty())
            return;
        // Names come first in the list: "moon" is not to become "Moon".
        const auto same = std::find_if(forms.begin(), forms.end(), [&](std::string_view form) {
            return WithoutSyllableMarks(form) == plain.letters;
        });
        const bool hasCapital = IsCapitalLetter(plain.letters.front());
        // The flags in isSure no longer fit the letters from here on. ChangeWords reads back only
        // the letters.
        word.letters = same != forms.end() ? *same : forms.front();
        if (hasCapital)
            word.letters.front() = AsCapitalLetter(word.letters.front());
    });
}

} // namespace vx
