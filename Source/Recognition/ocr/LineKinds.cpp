#include "Recognition/ocr/LineKinds.h"

#include "Recognition/ocr/ChordSuffix.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LyricPlacement.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int FewestSyllablesOfVerse = 6;
constexpr int ShortestWord = 3;

bool IsSingable(const SymbolResult& piece)
{
    const CString& text = piece.Recognized;
    const bool hasVowel =
        text.FindAnyOf("aeiouyAEIOUY") >= 0 || text.Find("ä") >= 0 || text.Find("ö") >= 0 || text.Find("ü") >= 0;
    return hasVowel && CountCharacters(text) > 1 && CountLetters(text) == CountLettersAndDigits(text);
}

} // namespace

bool IsChordName(const CString& word)
{
    CGuitarChunkData chord;
    return InterpretChordSuffix(word, chord);
}

bool ReadsLikeChords(const LineResult& words)
{
    const auto isName = [](const SymbolResult& word) { return IsChordName(word.Recognized); };
    return std::count_if(words.begin(), words.end(), isName) > int(words.size()) / 2;
}

int CountSingable(const SymbolList& pieces)
{
    const auto isSyllable = [](const SymbolResult& piece) { return CountLettersAndDigits(piece.Recognized) > 0; };
    const int singable = int(std::count_if(pieces.begin(), pieces.end(), IsSingable));
    return 2 * singable >= std::count_if(pieces.begin(), pieces.end(), isSyllable) ? singable : 0;
}

bool ReadsLikeVerse(const LineResult& words)
{
    SymbolList pieces;
    for (const SymbolResult& word : words)
        if (LookupExpression(word.Recognized) == nullptr)
            CutIntoSyllables(word, pieces);
    return CountSingable(pieces) >= FewestSyllablesOfVerse;
}

bool HasWord(const CString& text)
{
    int letters = 0;
    for (const QChar character : text.ToQString())
        if ((letters = character.isLetter() ? letters + 1 : 0) == ShortestWord)
            return true;
    return false;
}

} // namespace vx
