#include "Score/Instruments/InstrumentTable.h"

#include <gtest/gtest.h>

namespace vx {

namespace {

TEST(InstrumentSearch, KnowsTheNamesThatScoresPrint)
{
    InstrumentTable table;
    table.InitBuiltIn();
    const std::pair<const char*, const char*> cases[] = {
        {"Violoncello", "Cello"},
        {"Violin 2", "Violin II"},
        {"violin", "Violin I"},
        {"1st Violin", "Violin I"},
        {"Violino II", "Violin II"},
        {"Bratsche", "Viola"},
        {"Double Bass", "Contrabass"},
        {"Clarinet in B\u266D 1", "Clarinet (Bb)"},
        {"Klarinette in A", "Clarinet (A)"},
        {"Horn 3", "Horn (F)"},
        {"Fl\u00F6te 2", "Flute"},
        {"Bass", "Bass"},
    };
    for (const auto& [printed, name] : cases)
        EXPECT_STREQ(table.GetEntry(table.FindByPrintedName(printed)).name, name) << printed;
    EXPECT_EQ(table.FindByPrintedName("Theremin"), -1);
    EXPECT_EQ(table.FindByPrintedName("2"), -1);
    EXPECT_EQ(table.FindByPrintedName(""), -1);

    table.entries[3].name = "Violoncello"; // an instrument of the user's own
    EXPECT_EQ(table.FindByPrintedName("violoncello"), 3);
}

} // namespace

} // namespace vx
