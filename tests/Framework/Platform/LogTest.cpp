/*
 * Writes log lines to a temporary file and reads them back, checking the severity, the source
 * file's name and the text, that a line logged after closing stays out, and that an unusable path
 * is reported.
 */
#include "Framework/Platform/Log.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>

namespace vx {

TEST(Log, LinesReachTheFileWithSeverityAndPlace)
{
    const std::string path = testing::TempDir() + "log-test.txt";
    ASSERT_TRUE(SetLogFile(path));
    VX_LOG(Warning) << "disk " << 7 << " is slow";
    SetLogFile("");
    VX_LOG(Info) << "after closing";

    std::ifstream file(path);
    const std::string text((std::istreambuf_iterator<char>(file)), {});
    // The line number after the colon is left out of the comparison, so the test can be moved
    // about.
    EXPECT_NE(text.find("WARNING LogTest.cpp:"), std::string::npos) << text;
    EXPECT_NE(text.find("] disk 7 is slow\n"), std::string::npos) << text;
    EXPECT_EQ(text.find("after closing"), std::string::npos) << text;
    std::remove(path.c_str());

    EXPECT_FALSE(SetLogFile("/no/such/folder/log.txt"));
}

} // namespace vx
