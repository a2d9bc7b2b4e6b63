#pragma once

#include "Framework/Core/String.h"

#include <array>
#include <string>
#include <vector>

namespace vx {

/// A dictionary, against which misread letters and the marks of unread ones (OcrTexts.h) are put right. Once it is
/// loaded, any thread may use it. Only the letters of ASCII have a case here, and all positions count bytes.
class OcrWordCorrector
{
public:
    static constexpr int NotFound = -1;
    static constexpr int FoundButForMarks = -2;
    static constexpr int AnySyllables = -1;

    /// The file has a word in each line, with "|" between its syllables. One that is missing adds nothing.
    void LoadDictionary(const CString& path);
    void AddWord(std::string_view word); ///< its id is the number of those before it

    /// Free text: a word that is corrected keeps its capitals.
    void CorrectWord(CString& text) const;
    /// A verse, with "|" between its syllables: a word that is corrected takes the dictionary's form, which has as
    /// many.
    void CorrectText(CString& verse) const;

    /// Whether a text, with "|" between its syllables, is in a language for which this dictionary would only spoil it:
    /// few of its longer words are in the list. False when it has not enough of them to tell.
    bool IsForeign(CString text) const;

    /// The id of the first word that matches. The candidates are all of them, also when the text has marks.
    int Lookup(const std::string& text, int syllables, bool allowMarks, std::vector<int>* candidates = nullptr) const;
    /// The id of the word that was meant, which the text then becomes; or NotFound.
    int FindCorrection(std::string& text, int syllables) const;

private:
    /// For the words of one length, and one position in them: the ids of those with each byte there, in their order.
    using WordsByLetter = std::array<std::vector<int>, 256>;

    int LookupConfusions(std::string& text, int syllables) const;
    int ResolveMarks(std::string& text, int syllables, bool capitals) const;

    std::vector<std::string> words;
    std::vector<std::string> plainWords;                 ///< without "|"
    std::vector<std::vector<WordsByLetter>> letterIndex; ///< by length and position
};

/// The dictionary for a value of the setting app_setting::Dictionary, which is loaded when it is first asked for; null
/// when the user wants none.
const OcrWordCorrector* GetWordCorrector(int index);

/// The position of the byte behind the word that begins there; -1 when it runs to the end.
int FindWordEnd(const std::string& text, int from);
/// The word with and without each of its marks; first with all of them, last without any.
std::vector<std::string> MakeMarkVariants(const std::string& word);

} // namespace vx
