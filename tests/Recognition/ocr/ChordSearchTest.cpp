/*
 * Lets FindPartsOfName choose a chord name from the competing readings of each glyph and compares
 * what comes out with the expected name. NameOf lays the glyphs out ten pixels apart and joins the
 * texts of the chosen parts, so the first test can work with plain strings. The second test builds
 * its parts by hand, because there one part spans two glyphs.
 */
#include "Recognition/ocr/ChordSearch.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

namespace vx {
namespace {

/// For each glyph what it may be, and the price of that.
using Glyphs = std::vector<std::vector<std::pair<const char*, double>>>;

std::string NameOf(const Glyphs& glyphs)
{
    std::vector<std::vector<ChordPart>> partsAt;
    for (const auto& readings : glyphs) {
        const int left = 10 * int(partsAt.size());
        partsAt.emplace_back();
        // partsAt already counts this glyph, so its size is the index of the next glyph, where the
        // part ends.
        for (const auto& [text, price] : readings)
            partsAt.back().push_back({{left, 0, left + 8, 10}, partsAt.size(), text, price});
    }
    std::string name;
    for (const ChordPart& part : FindPartsOfName(partsAt))
        name += part.text.ToStdString();
    return name;
}

TEST(ChordSearch, FindsTheCheapestNameUnlessAnotherChordCostsTheSame)
{
    EXPECT_EQ(NameOf({{{"C", 0}}, {{"y", 0.1}, {"9", 0.2}}}), "C9") << "no name has a y";
    EXPECT_EQ(NameOf({{{"o", 0}, {"D", 0.1}}, {{"%", 0}}, {{"o", 0}, {"a", 0.2}}, {{"d", 0}}, {{"d", 0}}, {{"9", 0}}}),
              "D%add9")
        << "what a glyph is may depend on those behind it";
    // "A6" and "A%" both cost 0.1, so the second sign is left open as "*".
    EXPECT_EQ(NameOf({{{"A", 0}}, {{"6", 0.1}, {"%", 0.1}}}), "A*");
    EXPECT_EQ(NameOf({{{"A", 0}}, {{"6", 0.1}, {"%", 0.1}}, {{"m", 0}}}), "A%m") << "A6m is none";
    EXPECT_EQ(NameOf({{{"C", 0}, {"c", 0}}, {{"7", 0}}}), "C7") << "both are one chord";
    EXPECT_EQ(NameOf({{{"o", 0}, {"G", 0.1}}, {{"7", 0}}, {{"3", 0}}}), "G7") << "the 3 is that of a triplet";
    EXPECT_EQ(NameOf({{{"C", 0}}, {{"1", 0}}, {{"3", 0}}}), "C13");
    EXPECT_EQ(NameOf({{{"F", 0}}, {{"i", 0}}, {{"n", 0}, {"u", 0.1}}, {{"e", 0}}}), "Fine");
}

TEST(ChordSearch, APartMayTakeSeveralGlyphs)
{
    const CRect left(0, 0, 8, 10), middle(10, 0, 14, 10), right(15, 0, 19, 10), both(10, 0, 19, 10);
    // The "m" costs 0.2 and ends at glyph 3; "l" and "n" together cost 0.4.
    const std::vector<ChordPart> parts =
        FindPartsOfName({{{left, 1, "A", 0}}, {{both, 3, "m", 0.2}, {middle, 2, "l", 0.3}}, {{right, 3, "n", 0.1}}});
    ASSERT_EQ(parts.size(), 2u);
    EXPECT_STREQ(parts[1].text, "m");
}

} // namespace
} // namespace vx
