/*
 * Checks the lookup of texts by number and the filling of their placeholders.
 */
#include "Framework/Core/StringTable.h"

#include <gtest/gtest.h>

namespace vx {

TEST(StringTable, LoadsTextsByTheirNumber)
{
    CString text = "before";
    EXPECT_FALSE(text.LoadById(503));
    EXPECT_EQ(text, "before");
    EXPECT_TRUE(text.LoadById(128));
    EXPECT_EQ(text, "Vexmora 64 Folio Edition");
    EXPECT_TRUE(text.LoadById(61446));
    EXPECT_EQ(text, "The file is unnamed");
    EXPECT_TRUE(text.LoadById(0xFFFFFFF0));
    EXPECT_EQ(text, "");
    text.FormatById(61714, 1, 16);
    EXPECT_EQ(text, "Please enter an integer between 1 and 16.");
}

TEST(StringTable, FillsPlaceholders)
{
    // %3 has no argument and becomes a question mark; what is no placeholder stays.
    EXPECT_EQ(FormatPlaceholders("%2 by %1, %3 (100%% %0 %", {"Bach", "Fugue"}), "Fugue by Bach, ? (100%% %0 %");
    // A stands for the tenth argument, and null fills in nothing.
    EXPECT_EQ(FormatPlaceholders("%A%1%2", {"1", nullptr, "3", "4", "5", "6", "7", "8", "9", "ten"}), "ten1");
    // The %1 inside the inserted name is not filled again.
    EXPECT_EQ(FormatStringById1(61699, "%1.enf"), "Save changes to %1.enf?");
}

} // namespace vx
