/*
 * Translates between the networks' answer codes and their meaning: time signatures by a search
 * through one table, characters by ranges of codes. The tests for characters build on each other,
 * from digits and letters up to the shapes that TextLine uses to place a character between its
 * rows. Nothing here keeps state.
 */
#include "Recognition/neural/SymbolCodes.h"

#include <cstring>

namespace vx::trevakin {

namespace {

struct TimeSignatureCode
{
    int code, numerator, denominator;
};

// No code and no signature occurs twice, so the two searches undo each other. 4/4 gives 130, never
// CommonTime.
constexpr TimeSignatureCode TimeSignatures[] = {
    {127, 2, 2}, {128, 2, 4}, {129, 3, 4}, {130, 4, 4}, {131, 3, 8},  {132, 6, 8},
    {152, 1, 2}, {153, 5, 8}, {154, 7, 8}, {155, 9, 8}, {156, 12, 8}, {160, 5, 4},
    {161, 6, 4}, {162, 7, 4}, {163, 2, 1}, {164, 4, 1}, {165, 3, 2},  {166, 4, 2},
};

bool IsSmallLetterOf(const char* letters, int code)
{
    // Adding 31 gives the character back: 72 becomes 103, "g". The range is tested first because
    // strchr also finds the closing zero, which code -31 would match.
    return code >= SymbolCode::SmallA && code <= SymbolCode::SmallZ && std::strchr(letters, code + 31);
}

} // namespace

std::pair<int, int> TimeSignatureOfCode(int code)
{
    for (const TimeSignatureCode& entry : TimeSignatures)
        if (entry.code == code)
            return {entry.numerator, entry.denominator};
    return {-1, -1};
}

int CodeOfTimeSignature(int numerator, int denominator)
{
    for (const TimeSignatureCode& entry : TimeSignatures)
        if (entry.numerator == numerator && entry.denominator == denominator)
            return entry.code;
    return SymbolCode::None;
}

int TimeSignNumberOfCode(int code)
{
    const bool isNumber = code >= SymbolCode::TimeSignNumber1 && code <= SymbolCode::TimeSignNumber19;
    // 172 gives 1 and 190 gives 19.
    return isNumber ? code - SymbolCode::TimeSignNumber1 + 1 : -1;
}

bool IsDigitCode(int code) { return code >= SymbolCode::Digit0 && code <= SymbolCode::Digit9; }

bool IsLetterCode(int code)
{
    return (code >= SymbolCode::CapitalA && code <= SymbolCode::CapitalZ) ||
           (code >= SymbolCode::SmallA && code <= SymbolCode::SmallZ);
}

bool IsAlphanumeric(int code) { return IsDigitCode(code) || IsLetterCode(code); }

bool IsTallCharacter(int code)
{
    return IsDigitCode(code) || (code >= SymbolCode::CapitalA && code <= SymbolCode::CapitalZ) ||
           IsSmallLetterOf("bdfhijklt", code);
}

bool HasDescender(int code) { return IsSmallLetterOf("gjpqy", code); }

} // namespace vx::trevakin
