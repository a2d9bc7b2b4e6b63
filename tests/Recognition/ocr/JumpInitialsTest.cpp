/*
 * Runs ReadJumpInitials on one fixed row of classifier glyphs, "3*.p.", and varies only what the
 * neural network saw in the same places. Read() turns the given guesses into network symbols, lets
 * the function change the row in place and joins the result, so guesses that are turned down leave
 * "3*.p." as it was.
 */
#include "Recognition/ocr/JumpInitials.h"

#include "Recognition/neural/SymbolCodes.h"

#include <gtest/gtest.h>

#include <string>

namespace vx {
namespace {

struct Seen
{
    // Left, top, width and height, whereas the classifier's boxes below end in right and bottom:
    // {94, 20, 14, 22} is the "3" at {94, 20, 108, 42}.
    XYWHRect box;
    char character;
    float probability;
};

/// What is read where both engines see these.
std::string Read(const std::vector<Seen>& glyphs)
{
    NeuralSymbols seen;
    for (const Seen& glyph : glyphs)
        seen.push_back(std::make_shared<trevakin::ComplexSymbolData>(
            trevakin::ComplexSymbolData{glyph.box, {{trevakin::CodeOfCharacter(glyph.character), glyph.probability}}}));
    SymbolList symbols{{{94, 20, 108, 42}, "3", {}, SymbolGroup::Recognized}, {{195, 45, 221, 73}, "*", {}}};
    symbols.push_back({{223, 67, 229, 72}, ".", {}, SymbolGroup::Recognized});
    symbols.push_back({{244, 43, 267, 67}, "p", {}, SymbolGroup::Recognized});
    symbols.push_back({{269, 66, 275, 72}, ".", {}, SymbolGroup::Recognized});
    ReadJumpInitials(symbols, seen);
    std::string text;
    for (const SymbolResult& symbol : symbols)
        text += symbol.Recognized;
    return text;
}

TEST(JumpInitials, AreReadTogetherWhereNobodyIsSureOfOne)
{
    // The small "c" begins at 53, ten pixels lower than the other.
    const Seen three{{94, 20, 14, 22}, '3', 0.9F}, d{{195, 45, 26, 28}, 'D', 0.08F}, point{{223, 67, 6, 5}, '.', 0.96F},
        c{{244, 43, 23, 27}, 'c', 0.08F}, small{{244, 53, 17, 18}, 'c', 0.9F}, last{{269, 66, 6, 6}, '.', 0.97F};
    EXPECT_EQ(Read({three, d, point, c, last}), "3D.C.");
    EXPECT_EQ(Read({three, d, point, {c.box, 'S', 0.3F}, last}), "3D.S.");
    EXPECT_EQ(Read({three, d, point, c}), "3*.p.") << "a name";
    EXPECT_EQ(Read({three, d, point, small, last}), "3*.p.") << "a small letter";
    EXPECT_EQ(Read({three, {d.box, 'O', 0.1F}, point, c, last}), "3*.p.");
}

} // namespace
} // namespace vx
