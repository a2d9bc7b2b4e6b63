#include "Recognition/neural/LearnedNet.h"

#include <QImage>

#include <gtest/gtest.h>

namespace vx::trevakin {

/// The built-in networks on examples from a music font that no training saw. Each picture holds a row of examples for
/// every class, in their order; tools/symbol-training paints them.
class TrainedNets : public testing::TestWithParam<int>
{};

TEST_P(TrainedNets, KnowTheirSymbolsInUnknownPrint)
{
    LearnedNet net{NetId(GetParam())};
    ASSERT_TRUE(net.Load());
    QImage sheet(QStringLiteral(TEST_DATA "/recognition/%1.png").arg(QLatin1String(net.Name())));
    ASSERT_FALSE(sheet.isNull());
    sheet = sheet.convertToFormat(QImage::Format_Grayscale8);
    Image page{sheet.width(), sheet.height(), 1, {}};
    for (int y = 0; y < page.height; ++y)
        page.pixels.insert(page.pixels.end(), sheet.constScanLine(y), sheet.constScanLine(y) + page.width);

    constexpr int Side = NetShape::Input;
    ASSERT_EQ(page.height, net.ClassCount() * Side);
    int right = 0, all = 0;
    for (int row = 0; row < net.ClassCount(); ++row)
        for (int x = 0; x < page.width; x += Side, ++all)
            right += net.Classify(page, {x, row * Side, Side, Side}).code == net.SymbolCodeOf(row);
    // Characters of the same shape, such as "o" and "O", only their line can tell apart.
    EXPECT_GE(right, all * (NetId(GetParam()) == NetId::AllNet ? 0.78 : 0.93)) << net.Name();
}

INSTANTIATE_TEST_SUITE_P(AllNetworks, TrainedNets, testing::Range(0, NetCount),
                         [](const auto& info) { return std::string(LearnedNet{NetId(info.param)}.Name()); });

} // namespace vx::trevakin
