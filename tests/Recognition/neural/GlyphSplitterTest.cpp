#include "Recognition/neural/GlyphSplitter.h"

#include <gtest/gtest.h>

namespace vx::trevakin {
namespace {

/// Reads an "a" and, close behind it, two blocks of ink that a thin line joins at their feet. The network takes the two
/// together for an "m", and by themselves for the letters given.
std::string Read(float probabilityOfWhole, char left, char right, float probabilityOfParts)
{
    constexpr int Start = 20, Split = 32, End = 48, Top = 100, Bottom = 120;
    VerObject object;
    for (int x = Start; x < End; ++x)
        object.push_back({x, x == Split || x == Split - 1 ? Bottom - 1 : Top, Bottom - 1});
    const auto answer = [](char character, float probability) {
        return std::vector<RankedSymbol>{{CodeOfCharacter(character), probability}};
    };
    const RankFunction rank = [&](const XYWHRect& box) {
        const bool isLeft = box.x == Start && box.width<Split + 2 - Start, isRight = box.x> Start && box.x >= Split - 2;
        return isLeft ? answer(left, probabilityOfParts) : isRight ? answer(right, probabilityOfParts) : answer('~', 0);
    };
    TextSymbols symbols{
        std::make_shared<ComplexSymbolData>(ComplexSymbolData{{5, Top, 12, Bottom - Top}, answer('a', 0.99F)}),
        std::make_shared<ComplexSymbolData>(
            ComplexSymbolData{{Start, Top, End - Start, Bottom - Top}, answer('m', probabilityOfWhole)})};
    const std::vector<VerObject> objects{object};
    GlyphSplitter(symbols, objects, rank).Run();
    std::string text;
    for (const auto& symbol : symbols)
        text += char(BestCode(*symbol) - CodeOfCharacter(0));
    return text;
}

TEST(GlyphSplitter, CutsLettersThatTouchOnlyWhereThePartsReadBetter)
{
    EXPECT_EQ(Read(0.93F, 'r', 'n', 0.99F), "arn");
    EXPECT_EQ(Read(0.999F, 'r', 'n', 0.99F), "am");
    EXPECT_EQ(Read(0.93F, 'r', 'n', 0.96F), "am");
    EXPECT_EQ(Read(0.9F, 'l', 'l', 0.99F), "am"); // bare strokes say little
}

} // namespace
} // namespace vx::trevakin
