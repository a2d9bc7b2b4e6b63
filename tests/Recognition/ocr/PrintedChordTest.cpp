#include "Recognition/ocr/PrintedChord.h"

#include "Recognition/ocr/CharRecognizer.h"

#include <gtest/gtest.h>

namespace vx {
namespace {

TEST(PrintedChord, ASixAndAFlatAreToldApartByTheirPlace)
{
    const struct
    {
        const char *read, *guess;
        int bottom;
        const char* name;
    } cases[] = {
        {"b", "6", 40, "A6"}, // raised
        {"b", "6", 60, "A*"}, // either may stand there
        {"6", "b", 60, "A*"},
        {"b", "b", 60, "Ab"},
    };
    for (const auto& test : cases) {
        CCharRecognizer recognizer;
        SymbolResult letter{{0, 20, 30, 60}, "A", {}, SymbolGroup::Recognized};
        SymbolResult figure{{32, test.bottom - 28, 48, test.bottom}, test.read, {}, SymbolGroup::Recognized};
        figure.Guess = test.guess;
        recognizer.results.symbols = {letter, figure};
        letter.Merge(figure);
        EXPECT_STREQ(PrintedChord(letter, recognizer).ReadWhole(1000).Recognized, test.name);
    }
}

} // namespace
} // namespace vx
