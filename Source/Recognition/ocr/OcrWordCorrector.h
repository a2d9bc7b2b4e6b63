#pragma once

#include "Framework/Core/String.h"
#include "Recognition/ocr/WordList.h"

#include <string>
#include <vector>

namespace vx {

/// A word as it was read.
struct ReadWord
{
    /// Of a text in which marks stand behind the letters that are sure.
    static ReadWord Of(std::string_view text);

    void Replace(size_t at, size_t count, std::string_view by);

    std::string letters;
    std::vector<bool> isSure; ///< for each byte
};

/// A dictionary, against which misread letters and the marks of unread ones (OcrTexts.h) are put right. Letters that
/// the engine was sure of stay. Any thread may use it.
class OcrWordCorrector
{
public:
    static constexpr int AnySyllables = -1;

    explicit OcrWordCorrector(WordList words = WordList()) : words(words) {}

    /// Free text: a word that is corrected keeps its capitals.
    void CorrectWord(CString& text) const;
    /// A verse, with "|" between its syllables: a word that is corrected takes the dictionary's form, which has as
    /// many. A capital at its beginning stays.
    void CorrectText(CString& verse) const;

    /// Whether a text, with "|" between its syllables, is in a language for which this dictionary would only spoil it:
    /// few of its longer words are in the list. False when it has not enough of them to tell.
    bool IsForeign(CString text) const;

    /// Whether it is in the list, or in the one of musical terms and of words in titles, which all languages share.
    bool Knows(const std::string& word) const;

    /// Whether the word is in a list without a capital that it does not have: "ing" is none, whatever "ING" may be.
    bool KnowsAsWritten(const std::string& word) const;

    /// Whether two words of a verse, with its marks and with "|" between their syllables, are one: together they are in
    /// a list, and the first alone is in none. Behind a longer word that is in one, it may be the second.
    bool IsDividedWord(const std::string& first, const std::string& second) const;

private:
    using Matches = std::vector<std::string_view>;

    Matches Find(const std::string& letters, int syllables) const;
    /// The words that were meant; the reading then becomes them. None when it cannot be put right.
    Matches FindCorrection(ReadWord& word, int syllables) const;
    Matches FindConfusions(ReadWord& word, int syllables) const;
    Matches ResolveMarks(ReadWord& word, int syllables, bool capitals) const;

    WordList words;
};

/// The dictionary for a value of the setting app_setting::Dictionary; null when the user wants none.
const OcrWordCorrector* GetWordCorrector(int index);

/// Whatever the user has chosen: in the list of either language, or of the words that all musicians know.
bool IsInAnyWordList(const std::string& word);
bool IsKnownWord(const CString& word);                  ///< likewise, with its punctuation
bool IsWrittenSoInAnyWordList(const std::string& word); ///< not only with more capitals
/// As they have it, with "|" between its syllables.
std::vector<std::string> FormsInWordLists(const std::string& word);
/// Whether the dictionaries that have the word write it with a capital.
bool IsNameInWordLists(const std::string& word);

/// A small letter inside a word may look like a capital, as in "motO". Names such as "MacDowell" keep theirs.
void ReadInnerCapitals(CString& word);

/// The position of the byte behind the word that begins there; -1 when it runs to the end.
int FindWordEnd(const std::string& text, int from);
/// The word with and without each of its marks; first with all of them, last without any.
std::vector<ReadWord> MakeMarkVariants(const ReadWord& word);

} // namespace vx
