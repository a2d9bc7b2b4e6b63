#include "Recognition/neural/TextSymbolRecognizer.h"

#include <gtest/gtest.h>

#include <string>

namespace vx::trevakin {

/// A rectangle and what the network takes it for.
struct Reading
{
    XYWHRect box;
    char character;
    float probability = 0.98F;
};

/// Reads these pieces of ink in an area of 400 x 200 pixels. The common rectangle of some of them reads as a character
/// as well, any other as none.
static TextSymbols Read(const std::vector<Reading>& pieces, const std::vector<Reading>& unions)
{
    std::vector<VerObject> objects;
    for (const Reading& piece : pieces) {
        VerObject& object = objects.emplace_back();
        for (int x = piece.box.x; x < piece.box.x + piece.box.width; ++x)
            object.push_back({x, piece.box.y, piece.box.y + piece.box.height - 1});
    }
    TextSymbolRecognizer recognizer({0, 0, 400, 200}, objects, [&](const XYWHRect& box) {
        for (const std::vector<Reading>* known : {&pieces, &unions})
            for (const Reading& reading : *known)
                if (reading.box == box)
                    return std::vector<RankedSymbol>{{CodeOfCharacter(reading.character), reading.probability}};
        return std::vector<RankedSymbol>{{CodeOfCharacter('~'), 0.001F}};
    });
    recognizer.Run();
    return recognizer.GetSymbols();
}

TEST(TextSymbolRecognizer, PutsTogetherWhatIsOneCharacter)
{
    constexpr char NoAnswer = 31;
    struct Case
    {
        std::string text; // after the "x" that makes the line
        std::vector<Reading> pieces, unions;
        XYWHRect last{}; // the box of the last symbol, where it is not that of a piece
    };
    const Case cases[] = {
        // Signs of two parts
        {"i", {{{45, 100, 8, 20}, 'l', 0.7F}, {{44, 90, 6, 6}, '.'}}, {{{44, 90, 9, 30}, 'i'}}, {44, 90, 9, 30}},
        {"!", {{{45, 85, 6, 25}, '|', 0.8F}, {{45, 114, 6, 6}, '.'}}, {}, {45, 85, 6, 35}},
        {"?", {{{45, 85, 16, 25}, '?'}, {{50, 114, 6, 6}, '.'}}, {}, {45, 85, 16, 35}},
        {":", {{{45, 100, 5, 5}, '.'}, {{45, 115, 5, 5}, '.'}}, {}, {45, 100, 5, 20}},
        {";", {{{47, 100, 5, 5}, '.'}, {{45, 115, 7, 10}, ','}}, {}, {45, 100, 7, 25}},
        {"\"", {{{45, 85, 5, 10}, ','}, {{55, 85, 5, 10}, ',', 0.8F}}, {}, {45, 85, 15, 10}},

        // Characters in pieces
        {"o", {{{45, 100, 8, 20}, '('}, {{54, 100, 8, 20}, ')'}}, {{{45, 100, 17, 20}, 'o', 0.9F}}},
        {"n", {{{45, 100, 8, 20}, '~', 0.001F}, {{55, 100, 8, 20}, 'l'}}, {{{45, 100, 18, 20}, 'n', 0.7F}}},
        {"m",
         {{{45, 100, 8, 20}, 'l'}, {{55, 100, 8, 20}, 'l'}, {{65, 100, 8, 20}, 'l'}},
         {{{45, 100, 18, 20}, 'n'}, {{55, 100, 18, 20}, 'u'}, {{45, 100, 28, 20}, 'm', 0.97F}}},
        {"li", // not "h": it would have no use for the dot
         {{{45, 90, 8, 30}, 'l', 0.8F}, {{55, 100, 8, 20}, 'l', 0.7F}, {{56, 90, 6, 6}, '.'}},
         {{{45, 90, 18, 30}, 'h', 0.95F}, {{55, 90, 8, 30}, 'i'}}},
        {"ll", {{{45, 90, 8, 30}, 'l'}, {{58, 90, 8, 30}, 'l'}}, {{{45, 90, 21, 30}, 'h'}}}, // too far apart

        // What belongs to the text
        {"o", {{{45, 100, 18, 20}, 'o'}, {{50, 108, 7, 6}, '-'}}, {}},
        {",", {{{45, 116, 4, 4}, ','}, {{53, 110, 4, 4}, '-'}}, {}},
        {"a-", {{{60, 150, 18, 20}, 'a'}, {{80, 158, 10, 5}, '-'}}, {}}, // a line of its own
        {"", {{{300, 100, 6, 6}, '.'}, {{0, 100, 18, 20}, 'a'}, {{45, 100, 18, 20}, NoAnswer}}, {}},
    };
    for (const Case& c : cases) {
        std::vector<Reading> pieces{{{20, 100, 18, 20}, 'x'}};
        pieces.insert(pieces.end(), c.pieces.begin(), c.pieces.end());
        const TextSymbols symbols = Read(pieces, c.unions);
        std::string text;
        for (const auto& symbol : symbols)
            text += char(BestCode(*symbol) + '!' - SymbolCode::FirstCharacter);
        EXPECT_EQ(text, "x" + c.text);
        if (!c.last.IsEmpty()) {
            EXPECT_EQ(static_cast<XYWHRect&>(*symbols.back()), c.last) << c.text;
        }
    }
}

TEST(TextSymbolRecognizer, MarksALetterWithTwoDots)
{
    const TextSymbols symbols = Read({{{45, 100, 18, 20}, 'o'}, {{48, 90, 5, 5}, '.'}, {{57, 91, 5, 5}, '.'}}, {});
    ASSERT_EQ(symbols.size(), 1U);
    EXPECT_EQ(symbols.front()->ranking[0].marks, RankedSymbol::TwoDots);
    EXPECT_EQ(static_cast<XYWHRect&>(*symbols.front()), (XYWHRect{45, 90, 18, 30}));
}

} // namespace vx::trevakin
