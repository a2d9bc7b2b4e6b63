/*
 * Puts the symbols and words that a text engine has read into order by line, and joins several
 * readings into one. CompleteLines runs the steps in a fixed order on symbols and words that carry
 * only their Line number, and each step relies on what the earlier ones left. AppendReading moves
 * the line numbers of a later reading up before it appends its lists. Single results can be
 * merged, cut in two, or written out with marks behind their sure letters.
 */
#include "Recognition/ocr/OcrResults.h"

#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/TextLineState.h"

#include <algorithm>

namespace vx {

namespace {

template <class Test>
void RemoveResultsIf(SymbolList& list, Test test)
{
    list.erase(std::remove_if(list.begin(), list.end(), test), list.end());
}

void SortResultsByLine(SymbolList& list)
{
    // Stable, so results of one line keep the order in which they came.
    std::stable_sort(list.begin(), list.end(), [](const auto& a, const auto& b) { return a.Line < b.Line; });
}

template <class T>
void AppendAll(std::vector<T>& list, const std::vector<T>& more)
{
    // The two must be different vectors, since a vector cannot insert a range of its own elements.
    list.insert(list.end(), more.begin(), more.end());
}

} // namespace

void SymbolResult::Merge(const SymbolResult& other)
{
    AppendText(other.Recognized, other);
    Alternative += other.Alternative;
    // Rejections are negative, so a rejected character (-1) merged with a recognised one (1)
    // counts as recognised.
    Group = std::max(Group, other.Group);
    iItalic += other.iItalic;
}

void SymbolResult::AppendText(const char* text, const SymbolResult& other)
{
    rect.UnionWith(other.rect);
    Recognized += text;
}

std::pair<SymbolResult, SymbolResult> SymbolResult::CutBehind(int length) const
{
    SymbolResult first = *this, rest = *this;
    first.Recognized = Recognized.Left(length);
    rest.Recognized = Recognized.MidFrom(length);
    first.SureLetters = SureLetters.Left(length);
    rest.SureLetters = SureLetters.MidFrom(length);
    // With a box from 0 to 100 and "abcde" cut behind 2 bytes, both parts meet at 2 * 100 / 5 =
    // 40. The word must have text, as its count of characters is the divisor, and the length must
    // not fall inside a UTF-8 character.
    first.rect.right = rest.rect.left =
        rect.left + CountCharacters(first.Recognized) * rect.Width() / CountCharacters(Recognized);
    return {first, rest};
}

CString SymbolResult::WithSureMarks() const
{
    // Flags that are not known, or do not fit the text byte for byte, are ignored as a whole.
    if (SureLetters.GetLength() != Recognized.GetLength())
        return Recognized;
    CString marked;
    for (int i = 0; i < Recognized.GetLength(); ++i) {
        marked += Recognized[i];
        // A character of several bytes gets one mark, behind its last byte: the next byte must not
        // be a continuation byte (10xxxxxx). ReadWord::Of spreads the mark over all its bytes
        // again.
        const bool endsCharacter = i + 1 == Recognized.GetLength() || (Recognized[i + 1] & 0xC0) != 0x80;
        if (SureLetters[i] == '!' && endsCharacter && IsLetterByte(Recognized[i]))
            marked += SureMark;
    }
    return marked;
}

void OcrResults::CompleteLines()
{
    // Empty symbols go first, because a line that had nothing else then loses its words too.
    // Sorting has to come before the later steps, which compare neighbours only, and the words
    // need their sLine before they are copied into lines.
    RemoveEmptySymbols();
    RemoveOrphanWords();
    SortSymbolsByLine();
    SortWordsByLine();
    BuildLineInfosFromNumberedSymbols();
    RemoveOverlappedFragments();
    BuildLineResultsFromWords();
}

void OcrResults::AppendReading(OcrResults reading)
{
    reading.ShiftLineNumbers(std::max(MaxLineNumber(), 0));
    Append(reading);
}

void OcrResults::RemoveEmptySymbols()
{
    RemoveResultsIf(symbols, [](const SymbolResult& symbol) { return symbol.rect.IsEmpty(); });
}

void OcrResults::RemoveOrphanWords()
{
    RemoveResultsIf(words, [this](const SymbolResult& word) {
        return std::none_of(symbols.begin(), symbols.end(),
                            [&](const auto& symbol) { return symbol.Line == word.Line; });
    });
}

void OcrResults::SortSymbolsByLine() { SortResultsByLine(symbols); }

void OcrResults::SortWordsByLine() { SortResultsByLine(words); }

void OcrResults::BuildLineInfosFromNumberedSymbols()
{
    std::vector<TextLineState> states;
    for (SymbolResult& symbol : symbols) {
        if (states.empty() || states.back().nLine != symbol.Line) {
            states.push_back(StartLine(symbol));
            // The number is set here because the next symbol is compared with it to find out
            // whether a new line begins.
            states.back().nLine = symbol.Line;
            states.back().nChar = 1;
        }
        else {
            const int before = states.back().nChar;
            AddSymbolToLine(states.back(), symbol);
            states.back().nChar = before + 1;
        }
        symbol.sLine = SortedLineBase + symbol.Line;
    }
    for (SymbolResult& word : words)
        word.sLine = SortedLineBase + word.Line;
    lineInfos.clear();
    for (const TextLineState& state : states)
        lineInfos.push_back(InfoOfLine(state));
}

void OcrResults::RemoveOverlappedFragments()
{
    for (size_t i = 0; i + 1 < symbols.size(); ++i) {
        const SymbolResult &a = symbols[i], &b = symbols[i + 1];
        // Positive when the left symbol reaches into the right one, which requires the symbols of
        // a line to stand from left to right.
        const int overlap = a.rect.right - b.rect.left;
        if (a.Line != b.Line || overlap <= 0)
            continue;
        // A neighbour goes when a second reading covers half its width or more: an overlap of 10
        // is enough for a width of 18.
        if (a.Group == SymbolGroup::SecondReading && overlap >= b.rect.Width() / 2)
            symbols.erase(symbols.begin() + i + 1);
        else if (b.Group == SymbolGroup::SecondReading && overlap >= a.rect.Width() / 2)
            symbols.erase(symbols.begin() + i);
    }
}

void OcrResults::BuildLineResultsFromWords()
{
    for (size_t i = 0; i < words.size(); ++i) {
        // The test for the first word opens a new line even if lines already has some from before.
        if (i == 0 || words[i].Line != words[i - 1].Line)
            lines.emplace_back();
        lines.back().push_back(words[i]);
    }
}

int OcrResults::MaxLineNumber() const
{
    int largest = -1;
    for (const LineInfo& info : lineInfos)
        largest = std::max(largest, info.nLine);
    return largest;
}

void OcrResults::ShiftLineNumbers(int by)
{
    const auto shift = [by](SymbolList& list) {
        for (SymbolResult& result : list) {
            result.Line += by;
            result.sLine += by;
        }
    };
    shift(symbols);
    shift(words);
    // The lines hold their own copies of the words, so these have to be shifted as well.
    std::for_each(lines.begin(), lines.end(), shift);
    for (LineInfo& info : lineInfos)
        info.nLine += by;
}

void OcrResults::Append(const OcrResults& other)
{
    AppendAll(symbols, other.symbols);
    AppendAll(words, other.words);
    AppendAll(lines, other.lines);
    AppendAll(lineInfos, other.lineInfos);
    AppendAll(notes, other.notes);
}

CRect BoundsOfLine(const LineResult& line)
{
    CRect bounds;
    for (const SymbolResult& word : line)
        bounds.UnionWith(word.rect);
    return bounds;
}

} // namespace vx
