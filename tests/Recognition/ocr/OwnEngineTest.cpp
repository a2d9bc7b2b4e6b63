// All print here is in typefaces that the engine was not trained on, and no network helps it.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/ocr/VXOcr.h"

#include <QImage>
#include <gmock/gmock.h>

namespace vx {
namespace {

// The word's address is compared with that of the line's first one, so a space goes before the
// later words and none trails, even where two words have the same text.
std::vector<std::string> LinesOf(CTextOcr& engine)
{
    std::vector<std::string> lines;
    for (const LineResult& line : engine.LineResults()) {
        lines.emplace_back();
        for (const SymbolResult& word : line)
            lines.back() += (&word == &line.front() ? "" : " ") + word.Recognized.ToStdString();
    }
    return lines;
}

TEST(OwnEngine, ReadsFretNumbersOnTheirLines)
{
    constexpr int Side = 64;
    const QImage sheet(QStringLiteral(TEST_DATA "/recognition/frets.png"));
    DrawnPage page(sheet.width(), sheet.height());
    // The sheet is a grid of 64-pixel cells, ten to a row, where the column is the digit. A dark
    // pixel at (130, 70) widens box 70 / 64 * 10 + 130 / 64 = 12, whose digit is 12 % 10 = 2.
    std::vector<CRect> boxes(sheet.width() / Side * (sheet.height() / Side));
    for (int y = 0; y < sheet.height(); ++y)
        for (int x = 0; x < sheet.width(); ++x)
            if (qGray(sheet.pixel(x, y)) < 128) {
                page.Fill({x, y, x + 1, y + 1});
                boxes[y / Side * 10 + x / Side].UnionWith({x, y, x + 1, y + 1});
            }

    CVXOcr engine(nullptr, nullptr);
    int right = 0;
    for (size_t i = 0; i < boxes.size(); ++i)
        right += engine.RecognizeNumber({&page.bitmap.Header()}, boxes[i]) == int(i % 10);
    ASSERT_EQ(boxes.size(), 300u);
    // Leaves room for nine misses in 300; a wrong digit and a -1 count alike.
    EXPECT_GE(right, 291);
}

TEST(OwnEngine, FindsNoNumberWhereThereIsNone)
{
    DrawnPage page(203, 100);
    page.Fill({0, 60, 100, 62});
    page.Fill({150, 10, 170, 40});
    const OcrPageImages images{&page.bitmap.Header()};
    CVXOcr engine(nullptr, nullptr);
    EXPECT_EQ(engine.RecognizeNumber(images, {10, 10, 30, 40}), -1) << "paper";
    EXPECT_EQ(engine.RecognizeNumber(images, {10, 45, 30, 75}), -1) << "a line";
    EXPECT_EQ(engine.RecognizeNumber(images, {150, 10, 170, 40}), -1) << "a blot";
    EXPECT_EQ(engine.RecognizeNumber(images, {195, 90, 300, 300}), -1) << "the corner";

    engine.ClearResults();
    // None of these covers a pixel of the page: an empty box, one with its sides swapped, one that
    // starts at the right edge and one that ends at (0, 0), as right and bottom are exclusive.
    for (const CRect& box : {CRect(), CRect(170, 40, 150, 10), CRect(203, 0, 230, 30), CRect(-30, -30, 0, 0)}) {
        EXPECT_EQ(engine.RecognizeNumber(images, box), -1);
        engine.RecognizeWord(images, box);
        engine.RecognizeBlock(images, box);
    }
    // Here the box is good and the page image is absent, which must leave no results either.
    engine.RecognizeBlock({}, {0, 0, 203, 100});
    EXPECT_THAT(engine.SymbolResults(), testing::IsEmpty());
}

TEST(OwnEngine, ReadsBlocksAndSingleCharactersWhereTheyStand)
{
    const ToolkitImage page = TestPage("words");
    const OcrPageImages images{&page.Header()};
    CVXOcr engine(nullptr, nullptr);
    engine.RecognizeBlock(images, {1301, 1105, 1830, 1165});
    engine.RecognizeBlock(images, {843, 1480, 1540, 1533});
    ASSERT_THAT(LinesOf(engine), testing::ElementsAre("far be - yond the", "F/A Gsus4"));
    // Copied, because ClearResults follows. It is in page coordinates, not relative to the block
    // that starts at (843, 1480), so it can be handed back as a box below.
    const CRect four = engine.SymbolResults().back().rect;
    EXPECT_EQ(four, CRect(1498, 1490, 1522, 1524));

    engine.ClearResults();
    engine.RecognizeWord(images, four);
    ASSERT_EQ(engine.SymbolResults().size(), 1u);
    EXPECT_STREQ(engine.SymbolResults()[0].Recognized, "4");
    EXPECT_EQ(engine.SymbolResults()[0].rect, four);
}

TEST(OwnEngine, ReadsAPageByItself)
{
    for (const char* name : {"words", "words.tilt-noise"}) {
        const ToolkitImage page = TestPage(name);
        const StaffTable staves{{DrawnPage(1, 1).Staff(100, 2300, 1000)}}; // all that is read lies above it
        CProgressInterface progress;
        CVXOcr engine(nullptr, nullptr);
        engine.RecognizePage({&page.Header()}, staves, progress);
        // A superset in whatever order, since the page may yield further lines. The four must come
        // out of both pages alike.
        EXPECT_THAT(LinesOf(engine),
                    testing::IsSupersetOf({"The Evening River", "Grüße vom Fluß so schön", "C Am Dm7 G7",
                                           "Down the qui - et val - ley road, sil - ver wa - ters wan - der"}))
            << name;
    }
}

} // namespace
} // namespace vx
