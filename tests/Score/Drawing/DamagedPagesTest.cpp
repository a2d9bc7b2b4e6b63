// Whatever file can be opened can also be laid out and drawn.

#include "Score/Drawing/PageFixture.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreFiles.h"

#include <algorithm>
#include <random>

namespace vx {

using DamagedPages = PageFixture;

// RANDOM_RUNS asks for a longer search.
TEST_F(DamagedPages, AreDrawn)
{
    constexpr int LowResolution = 40;
    constexpr int LargestPage = 2000; // dots; a damaged paper size could take all memory
    const int runs = std::max(40, qEnvironmentVariableIntValue("RANDOM_RUNS"));
    int drawn = 0;
    for (const char* name : {"elements.txt", "links.txt"}) {
        const FileBytes sound = ComposeScore(QString::fromLatin1(name));
        for (int run = 0; run < runs; ++run) {
            std::mt19937 random(run);
            FileBytes bytes = sound;
            for (int changes = 1 + run % 6; changes > 0; --changes) {
                const size_t place = random() % bytes.size();
                bytes[place] = static_cast<uint8_t>(random());
            }
            const LoadedScore loaded = LoadScore(bytes);
            if (loaded.result != ScoreLoadResult::Loaded)
                continue;
            PagePrinter printer(loaded.document->GetScore(), LowResolution);
            ASSERT_GT(printer.GetPageCount(), 0) << name << ", run " << run;
            const CSize size = printer.GetPageSize(0);
            if (std::max(size.cx, size.cy) > LargestPage)
                continue;
            EXPECT_FALSE(printer.Render(0).isNull()) << name << ", run " << run;
            ++drawn;
        }
    }
    EXPECT_GT(drawn, runs / 2);
}

} // namespace vx
