/*
 * Lets eight threads copy one text and read settings while the main thread keeps changing those
 * settings. Workers count contradictions in an atomic and the main thread checks the sum at the
 * end, after joining them.
 */
#include "Framework/IO/PropertiesOwner.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace vx {

// Recognition reads settings and passes texts around on many threads while the user goes on working
TEST(Workers, CopyTheSameTextsAndSettings)
{
    constexpr uint32_t Count = 1, Name = 2, Block = 3;
    IPropertiesOwner settings;
    settings.CreateMainMap(false);
    settings.DeclareInt(Count, false, 0);
    settings.DeclareString(Name, false, "0");
    settings.DeclareBinary(Block, false, {0});
    const CString shared = "the same for all";

    std::atomic<int> wrong = 0;
    // Set to the full number before any thread starts, so the writing loop cannot end early.
    std::atomic<int> running = 8;
    std::vector<std::thread> workers;
    for (int worker = 0; worker < 8; ++worker)
        workers.emplace_back([&] {
            std::vector<CString> copies;
            for (int i = 0; i < 5000; ++i) {
                copies.push_back(shared);
                // Shares its content with the other copies at most until it is changed; shared
                // must stay as it was.
                CString changed = copies.back();
                changed += 'x';
                const int before = settings.GetInt(Count);
                const int text = std::atoi(settings.GetString(Name)); // set after the number
                // The number is read first and written first, so the text may lag by one: with
                // number 5 just set, text 4 is still right and 3 is not. A later text is fine, as
                // the writer may have gone on.
                wrong += changed == shared || text < before - 1 || settings.GetBinary(Block).size() != 1;
                if (copies.size() == 100)
                    copies.clear();
            }
            --running;
        });
    for (int value = 1; running > 0; ++value) {
        settings.SetInt(Count, value);
        settings.SetString(Name, std::to_string(value).c_str());
        // The byte wraps after 255, which does not matter because workers check just the size.
        settings.SetBinary(Block, {uint8_t(value)});
    }
    for (std::thread& worker : workers)
        worker.join();
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(shared, "the same for all");
}

} // namespace vx
