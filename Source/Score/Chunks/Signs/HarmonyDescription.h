#pragma once

#include <string>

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
    std::string kindText; ///< How a suspended chord is shown; empty for all others.

    // At most one tone that is added or altered
    std::string degreeType; ///< "add" or "alter"; empty when there is none.
    int degreeValue = 0;
    int degreeAlter = 0;
    bool parentheses = false;
    bool plusMinus = false; ///< It is written with "+" or "-" in place of "#" or "b".
    bool degreePrinted = true;
};

/// With longKinds the text of a suspended chord has "min" in place of "m".
HarmonyDescription DescribeChordAsHarmony(const CGuitarChunkData& chord, bool longKinds);

} // namespace vx
