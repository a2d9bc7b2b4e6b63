#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vx {

struct CGuitarChunkData;

/// A chord symbol in the terms of MusicXML's harmony element.
struct HarmonyDescription
{
    struct Note
    {
        std::string step; ///< A letter; empty when there is no such note.
        int alter = 0;    ///< In semitones.
    };
    Note root;
    Note bass;
    std::string kind;     ///< Such as "minor-seventh".
    std::string kindText; ///< How the score shows it, without the degrees that are printed.

    /// A tone that is added or altered
    struct Degree
    {
        const char* type; ///< "add" or "alter"
        int value;
        int alter = 0;          ///< In semitones.
        bool plusMinus = false; ///< It is written with "+" or "-" in place of "#" or "b".
        bool isPrinted = true;
    };
    std::vector<Degree> degrees;
    bool parentheses = false; ///< Around the degrees.
};

/// Returns the quality and the extension of a chord from its kind and its extension, however they are spelled: "M" and
/// "7" for "Maj7", "aug" and "7" for "7+". What nobody knows is left as it is.
std::pair<std::string, std::string> ReadChordKind(std::string_view kind, std::string_view extension);

/// The other way round: returns the quality and the extension of a kind that DescribeChordAsHarmony names, or nothing.
std::optional<std::pair<std::string_view, std::string_view>> FindChordKind(std::string_view nameOfHarmony);

/// Returns whether words are a chord such as "E7(#5)", or say that there is none. A mere letter may mean anything.
bool NamesChord(const std::string& words);

/// With longKinds the text has "min" in place of "m".
HarmonyDescription DescribeChordAsHarmony(const CGuitarChunkData& chord, bool longKinds);

} // namespace vx
