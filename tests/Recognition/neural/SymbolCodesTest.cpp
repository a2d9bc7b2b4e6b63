/*
 * Checks the symbol codes as plain arithmetic, without images or networks. Time signatures are
 * turned from code to fraction and back, and the kinds of characters are collected over the
 * printable range and compared as strings.
 */
#include "Recognition/neural/SymbolCodes.h"

#include <gtest/gtest.h>

#include <string>

namespace vx::trevakin {

TEST(SymbolCodes, TimeSignaturesHaveTheirCodesBothWays)
{
    for (int code = 0; code < 210; ++code) {
        const auto [numerator, denominator] = TimeSignatureOfCode(code);
        // Codes that stand for no fraction give a numerator of -1 or the like and are passed over;
        // CommonTime is one of them.
        if (numerator > 0) {
            EXPECT_EQ(CodeOfTimeSignature(numerator, denominator), code);
        }
    }
    EXPECT_EQ(CodeOfTimeSignature(4, 4), 130);
    EXPECT_EQ(CodeOfTimeSignature(3, 8), 131);
    EXPECT_EQ(CodeOfTimeSignature(2, 3), 0);
    EXPECT_EQ(TimeSignatureOfCode(SymbolCode::CommonTime), std::make_pair(-1, -1));
    EXPECT_EQ(TimeSignNumberOfCode(171), -1);
    EXPECT_EQ(TimeSignNumberOfCode(190), 19);
}

TEST(SymbolCodes, KindsOfCharacters)
{
    std::string tall, descending, alphanumeric;
    for (char character = '!'; character <= '~'; ++character) {
        const int code = CodeOfCharacter(character);
        if (IsTallCharacter(code))
            tall += character;
        if (HasDescender(code))
            descending += character;
        if (IsAlphanumeric(code))
            alphanumeric += character;
    }
    // The kinds may overlap: "j" is both tall and descending.
    EXPECT_EQ(tall, "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZbdfhijklt");
    EXPECT_EQ(descending, "gjpqy");
    EXPECT_EQ(alphanumeric, "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");
}

} // namespace vx::trevakin
