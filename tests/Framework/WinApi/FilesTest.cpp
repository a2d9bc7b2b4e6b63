/*
 * Runs the file helpers against the real file system and checks paths, rights and results. Pattern
 * matching and error numbers are tried with plain values, while the temporary folder and the
 * removal leave traces on disk. The test of the folder is one chain, in which each step needs the
 * state left by the step before it.
 */
#include "Framework/WinApi/Files.h"

#include "Framework/Platform/ErrorCodes.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

namespace vx {

TEST(ErrorCodes, EveryFailureHasANumber)
{
    for (int error = 0; error < 200; ++error)
        EXPECT_NE(ErrorCodeOfErrno(error), 0) << error;
}

TEST(Files, NamePatterns)
{
    // *.* takes "name" although it has no dot, while . and .. are refused by patterns that would
    // fit their letters.
    const struct
    {
        const char* name;
        const char* pattern;
        bool matches;
    } cases[] = {
        {"score.enf", "*.enf", true},
        {"score.enf", "s?ore.*", true},
        {"score.enf", "*.ENF", false},
        {"abc", "*?c", true},
        {"aXbXc", "a*Xc", true},
        {"aXbXd", "a*Xc", false},
        {"name.", "*.", true},
        {"name", "*.*", true},
        {"..", "*.*", false},
        {".", "*", false},
        {"a[1].tif", "a[1].tif", true},
        {"ü.enf", "?.enf", true},
        {"", "*", true},
        {"abc", "", false},
        {"abc", "abc**", true},
    };
    for (const auto& test : cases)
        EXPECT_EQ(MatchFileNamePattern(test.name, test.pattern), test.matches) << test.name << " " << test.pattern;
}

TEST(Files, TheTemporaryFolderBelongsToTheUserAlone)
{
    QCoreApplication::setApplicationName(QStringLiteral("temporary-folder-test"));
    const CString folder = GetAppTempFolder();
    struct stat status;
    ASSERT_EQ(stat(folder, &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);
    EXPECT_EQ(status.st_uid, geteuid());

    // The next call has to narrow 0777 back to 0700 instead of accepting the folder as it finds
    // it.
    chmod(folder, 0777);
    EXPECT_EQ(GetAppTempFolder(), folder);
    ASSERT_EQ(stat(folder, &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);

    const CString first = MakeTempFileName(folder, "mid");
    EXPECT_TRUE(first.ToQString().startsWith(folder.ToQString() + QStringLiteral("/mid")));
    EXPECT_NE(first, MakeTempFileName(folder, "mid"));

    // Somebody else may have put a link in its place.
    rmdir(folder);
    // symlink fails while the name is taken, so this needs rmdir to have succeeded, which takes an
    // empty folder: making the names above must leave no files in it.
    ASSERT_EQ(symlink("/tmp", folder), 0);
    EXPECT_EQ(GetAppTempFolder(), "");
    unlink(folder);
}

TEST(Files, TemporaryFilesStandInTheirFolderWhateverItsName)
{
    // %1, %4 and %2C look like the place markers of QString::arg, yet have to come through
    // unchanged.
    for (const char* folder : {"/music/Quartet%2C%20spring", "/100%/%1 %4"})
        EXPECT_TRUE(
            MakeTempFileName(folder, "enf").ToQString().startsWith(QLatin1String(folder) + QStringLiteral("/enf")));
}

TEST(Files, TheProgramFindsItselfWithoutAnApplicationObject)
{
    EXPECT_EQ(QFileInfo(GetModulePath().ToQString()).fileName(), QLatin1String("FrameworkTests"));
}

TEST(Files, RemovingTellsWhetherThereWasAFile)
{
    const CString path = (testing::TempDir() + "remove-test").c_str();
    fclose(fopen(path, "w"));
    EXPECT_TRUE(RemoveFile(path));
    EXPECT_FALSE(RemoveFile(path));
    EXPECT_FALSE(RemoveFile("/proc/self/status")) << "a failure is no reason to end the program";
}

} // namespace vx
