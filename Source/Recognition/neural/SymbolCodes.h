#pragma once

#include <utility>

namespace vx::trevakin {

/// What a network can answer. One row of numbers holds the characters and the musical symbols.
namespace SymbolCode {
enum : int
{
    None = 0, // no answer

    FirstCharacter = 2, // "!": every printable character is its value less 31
    DoubleQuote = 3,
    ClosingParenthesis = 10,
    Apostrophe = 8,
    Comma = 13,
    Hyphen = 14,
    Dot = 15, // a full stop, or an augmentation dot
    Digit0 = 17,
    Digit9 = 26,
    Colon = 27,
    Semicolon = 28,
    Greater = 31,
    CapitalA = 34,
    CapitalZ = 59,
    GraveAccent = 65,
    SmallA = 66,
    SmallZ = 91,
    VerticalBar = 93,
    LastCharacter = 95,

    WholeNote = 97,
    TrebleClef = 99,
    BassClef,
    CClef,
    WholeRest = 112,
    HalfRest,
    QuarterRest,
    EighthRest,
    SixteenthRest,
    ThirtySecondRest,
    SixtyFourthRest,
    HundredTwentyEighthRest,
    Sharp = 120,
    Flat,
    Natural,
    DoubleFlat,
    DoubleSharp,
    CommonTime = 125,
    CutTime,
    FilledHeadAlone = 141, // without a stem
    HollowHeadAlone = 142, // that of a half note
    PedalDown = 158,
    PedalRelease,

    Notehead = 169, // not filled, or any head beside a stem
    FilledNotehead,
    OtherSymbol = 171, // none of the network's own symbols
    TimeSignNumber1 = 172,
    TimeSignNumber19 = 190,
    StemMiddle = 191,
    MeasureRepeat = 193,
    RestBar = 194, // the bar of a whole or half rest
    OldQuarterRest = 195,
    QuarterRestTop = 197,
    QuarterRestBottom,
    EighthRestTop,
    EighthRestBottom,
    Trill = 201,
    Flags1 = 202,
    Flags5 = 206,
    TieBelow = 207, // below its notes
    TieAbove,
};
}

/// The code of a printable character from "!" to "~".
constexpr int CodeOfCharacter(char character) { return character - 31; }

// Time signatures that have a code of their own: (numerator, denominator), or (-1, -1) for any other code
std::pair<int, int> TimeSignatureOfCode(int code);
int CodeOfTimeSignature(int numerator, int denominator); // 0 for a signature without a code
int TimeSignNumberOfCode(int code);                      // 1 to 19, or -1

// Kinds of characters, by their code
bool IsDigitCode(int code);
bool IsLetterCode(int code);
bool IsAlphanumeric(int code);
bool IsTallCharacter(int code); // reaches well above a small "x"
bool HasDescender(int code);

} // namespace vx::trevakin
