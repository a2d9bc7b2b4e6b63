#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <QImage>

#include <gtest/gtest.h>

#include <numeric>

namespace vx::trevakin {

/// How many letters have to be changed, added or left out to make one text of the other.
static int Difference(const QString& a, const QString& b)
{
    std::vector<int> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (int i = 0; i < a.size(); ++i) {
        int diagonal = std::exchange(row[0], i + 1);
        for (int j = 0; j < b.size(); ++j) {
            const int changed = diagonal + (a[i] != b[j]);
            diagonal = row[j + 1];
            row[j + 1] = std::min({changed, row[j] + 1, row[j + 1] + 1});
        }
    }
    return row.back();
}

/// A line of a face that no training saw, 12 points high at 300 dpi.
TEST(TextReading, ReadsALineOfPrint)
{
    const QImage line = QImage(QStringLiteral(TEST_DATA "/recognition/textLine.png"));
    ASSERT_EQ(line.format(), QImage::Format_Grayscale8);
    auto page = std::make_shared<Image>(Image{line.width(), line.height(), 1, {}});
    for (int y = 0; y < page->height; ++y)
        page->pixels.insert(page->pixels.end(), line.constScanLine(y), line.constScanLine(y) + page->width);

    Trevakin engine;
    engine.SetPageImage(page);
    engine.LoadNets();
    std::vector<std::shared_ptr<ComplexSymbolData>> symbols{nullptr}; // what is there already stays
    engine.RecognizeTextSymbols({}, symbols, 4);
    ASSERT_EQ(symbols[0], nullptr);

    QString text;
    for (std::size_t i = 1; i < symbols.size(); ++i) {
        ASSERT_EQ(symbols[i]->ranking.size(), 4U);
        const RankedSymbol& best = symbols[i]->ranking[0];
        const QChar character(best.code + '!' - SymbolCode::FirstCharacter);
        text += best.marks == RankedSymbol::TwoDots && character == QLatin1Char('o') ? QChar(0xF6) : character;
    }
    // Capitals that look like the small letter only the height of their line tells apart.
    const QString expected = QStringLiteral("kommt,ihrschönentöchter:singtdemherrneinneueslied!");
    EXPECT_LE(Difference(text.toLower(), expected) * 20, expected.size()) << text.toStdString();
    for (QChar sign : QStringLiteral("!:iö"))
        EXPECT_EQ(text.count(sign), expected.count(sign)) << text.toStdString();
}

} // namespace vx::trevakin
