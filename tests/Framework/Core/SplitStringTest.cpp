/*
 * Checks splitting at a delimiter and joining again.
 */
#include "Framework/Core/SplitString.h"

#include <gtest/gtest.h>

namespace vx {

TEST(SplitString, ADelimiterEndsAPiece)
{
    using Pieces = std::vector<std::string>;
    // The final comma ends b without starting an empty piece after it.
    EXPECT_EQ(SplitString("a,,b,", ','), (Pieces{"a", "", "b"}));
    EXPECT_EQ(SplitString(",a b", ','), (Pieces{"", "a b"}));
    EXPECT_EQ(SplitString("", ','), Pieces());
    EXPECT_EQ(JoinWithSeparator(SplitString("a,,b", ','), ';'), "a;;b");
}

} // namespace vx
