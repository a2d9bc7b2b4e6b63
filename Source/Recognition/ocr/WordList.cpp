/*
 * Looks words up by binary search in one sorted text, without building an index. Find hands the
 * whole text to Collect, which narrows the range of lines letter by letter and calls itself for
 * each group that fits. Results are views into the text, with their syllable marks.
 */
#include "Recognition/ocr/WordList.h"

#include "Recognition/neural/TrainedTables.h"
#include "Recognition/ocr/OcrTexts.h"

namespace vx {

std::vector<std::string_view> WordList::Find(std::string_view letters) const
{
    std::vector<std::string_view> found;
    if (!letters.empty())
        Collect({0, text.size()}, letters, 0, found);
    return found;
}

uint8_t WordList::LetterAt(size_t line, size_t index) const
{
    // There is no test for the end of the text, so the last word needs its line break, too.
    for (;; ++line)
        if (text[line] == '\n')
            return 0;
        else if (text[line] != '|' && index-- == 0)
            return AsSmallLetter(text[line]);
}

/// Of lines whose letters are the same up to the index: the first one with a later letter there.
size_t WordList::FirstLineAbove(Lines lines, size_t index, uint8_t letter) const
{
    while (lines.begin < lines.end) {
        size_t middle = lines.begin + (lines.end - lines.begin) / 2;
        // The middle may fall inside a word, so it goes back to the start of that line.
        while (middle > lines.begin && text[middle - 1] != '\n')
            --middle;
        if (LetterAt(middle, index) > letter)
            lines.end = middle;
        else
            lines.begin = LineBehind(middle);
    }
    return lines.begin;
}

/// The lines have the first letters already, up to the index.
void WordList::Collect(Lines lines, std::string_view letters, size_t index, std::vector<std::string_view>& found) const
{
    const uint8_t letter = index < letters.size() ? AsSmallLetter(letters[index]) : 0;
    if (letter == 0) {
        // Finished words have 0 here and sort before longer ones, so the loop can stop at the
        // first longer word.
        for (size_t line = lines.begin; line < lines.end && LetterAt(line, index) == 0; line = LineBehind(line))
            found.push_back(text.substr(line, LineBehind(line) - 1 - line));
        return;
    }
    const bool fitsAny = IsMarkOfLetter(char(letter));
    // One letter less finds the first line with the wanted letter or a later one. For a mark, 0
    // skips the words that have ended, and the loop tries each letter that follows.
    size_t line = FirstLineAbove(lines, index, fitsAny ? 0 : letter - 1);
    while (line < lines.end && (fitsAny || LetterAt(line, index) == letter)) {
        const size_t behind = FirstLineAbove({line, lines.end}, index, LetterAt(line, index));
        Collect({line, behind}, letters, index + 1, found);
        line = behind;
    }
}

WordList BuiltInWordList(std::string_view name)
{
    const TrainedTable table = FindTrainedTable(name);
    return WordList({static_cast<const char*>(table.values), table.size});
}

} // namespace vx
