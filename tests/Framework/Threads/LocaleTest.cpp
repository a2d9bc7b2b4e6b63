/*
 * Starts an application under a German locale, made for the test, and checks that formatting and
 * reading numbers still use a point.
 */
#include "Framework/Core/String.h"
#include "Framework/Threads/WinApp.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>

namespace vx {

TEST(Locale, NumbersInFilesKeepTheirPointUnderGermanSettings)
{
    const QTemporaryDir locales;
    const CString folder = locales.path();
    const CString make = CString("localedef -i de_DE -f UTF-8 '") + folder + "/de_DE.UTF-8'";
    ASSERT_EQ(std::system(make), 0) << "is the package locales installed?";
    // Set before the application is made, since that is where the locale is taken from the
    // environment.
    setenv("LOCPATH", folder, 1);
    setenv("LC_ALL", "de_DE.UTF-8", 1);

    int argumentCount = 1;
    char name[] = "test";
    char* arguments[] = {name, nullptr};
    const CWinApp application("Locale Test", argumentCount, arguments);
    // Proves that the German settings are in force; otherwise the checks below would hold
    // trivially.
    ASSERT_STREQ(std::setlocale(LC_TIME, nullptr), "de_DE.UTF-8");

    CString text;
    text.Format("%.2f", 3.75);
    EXPECT_EQ(text, "3.75");
    EXPECT_EQ(std::atof(text), 3.75);
}

} // namespace vx
