/*
 * Packs the value of a chord or rest into two characters and turns a string of such pairs back
 * into words. Equal pairs are counted together, so the phrase follows the order of the codes,
 * chords before rests, and not that of the music.
 */
#include "Score/Chunks/Notes/NoteValueCodes.h"

#include "Resources/ResourceTables.h"
#include "Score/Chunks/Notes/DurationChunk.h"

#include <map>

namespace vx {

namespace {

constexpr char BeforeChords = 64;
constexpr char BeforeRests = 96;

enum Word : TextId
{
    WordBreve = 25101, ///< The shorter values follow it.
    WordNote = 25110,
    WordNotes = 25111,
    WordRest = 25112,
    WordRests = 25113,
    WordDotted = 25114,
    WordAnd = 25129
};

CString Describe(char value, char dots, int count)
{
    const bool isRest = value > BeforeRests;
    // Telling the two apart works only while duration codes lie between 1 and 32.
    const int code = value - (isRest ? BeforeRests : BeforeChords);
    CString words = CString(ResourceText(WordBreve + code - duration::Breve)) + " ";
    if (dots > '0')
        words += CString(ResourceText(WordDotted)) + " ";
    return words + CString(ResourceText(isRest      ? (count > 1 ? WordRests : WordRest)
                                        : count > 1 ? WordNotes
                                                    : WordNote));
}

} // namespace

void AppendNoteValueCode(CString& codes, const CDurationChunk& chunk)
{
    codes += static_cast<char>((chunk.tag == tags::Rest ? BeforeRests : BeforeChords) + chunk.GetDurationCode());
    codes += static_cast<char>('0' + chunk.GetDots());
}

CString DescribeNoteValueCodes(const CString& codes)
{
    std::map<std::pair<char, char>, int> counts;
    // An unpaired last character is ignored.
    for (int i = 0; i + 1 < codes.GetLength(); i += 2)
        ++counts[{codes[i], codes[i + 1]}];

    CString phrase;
    size_t named = 0;
    for (const auto& [code, count] : counts) {
        // The counter already includes the current entry, so three values are joined as "a, b and
        // c".
        if (named++ > 0)
            phrase += named == counts.size() ? " " + CString(ResourceText(WordAnd)) + " " : CString(", ");
        phrase += Describe(code.first, code.second, count);
    }
    return phrase;
}

} // namespace vx
