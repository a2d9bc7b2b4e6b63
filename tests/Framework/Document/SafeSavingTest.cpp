/*
 * Checks that a failed save leaves the old file, the document's path and its modified mark as they
 * were and gives exactly one message. The fixture writes a small old file and ties a modified
 * Score to it; FullDisk or a read-only mode then makes saving fail.
 */
#include "Framework/Core/Exception.h"
#include "Framework/Document/Document.h"
#include "Framework/IO/MirrorFile.h"
#include "Framework/Threads/WinApp.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>
#include <vector>

#include <sys/resource.h>
#include <sys/stat.h>

namespace vx {

namespace {

class Application : public CWinApp
{
public:
    using CWinApp::CWinApp;

    // Collects the messages instead of showing them, so no test waits for a user.
    int ShowAppMessageBox(const CString& text, uint32_t) override
    {
        messages.push_back(text);
        return 1;
    }

    std::vector<CString> messages;
};

class Score : public CDocument
{
public:
    bool OnSaveDocument(const CString& target) override
    {
        const std::vector<char> contents(100'000, 'x');
        CMirrorFile file;
        CFileException error;
        // The exception is a local variable and must not be deleted by whoever handles it.
        error.autoDelete = false;
        if (!file.Open(target, CFile::Create, &error)) {
            ReportFileError(target, &error, 0);
            return false;
        }
        file.Write(contents.data(), contents.size());
        file.Close();
        return true;
    }
};

/// While it lives, no file can become longer: writing fails as on a full disk.
class FullDisk
{
public:
    // Exceeding the limit raises SIGXFSZ, which would end the process; ignored, it lets the write
    // fail with an error instead.
    FullDisk() : handler(std::signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &before);
        // Half of what Score writes, so the failure comes in the middle. The hard limit stays, as
        // an unprivileged process could not raise it again.
        const rlimit limit{50'000, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, handler);
    }

private:
    rlimit before;
    void (*const handler)(int);
};

class SafeSaving : public testing::Test
{
protected:
    SafeSaving() : application("Saving Test", argumentCount, arguments)
    {
        QFile file(path.ToQString());
        file.open(QFile::WriteOnly);
        file.write("the old score");
        file.close();
        score.autoDelete = false;
        score.SetPathName(path, false);
        score.SetModified(true);
    }

    void ExpectOldFileAndAMessage()
    {
        QFile file(path.ToQString());
        file.open(QFile::ReadOnly);
        EXPECT_EQ(file.readAll(), QByteArray("the old score"));
        // Just the old file: no temporary one may be left behind, hidden or not.
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
        EXPECT_EQ(score.GetPathName(), path);
        EXPECT_TRUE(score.IsModified());
        ASSERT_EQ(application.messages.size(), 1u);
        EXPECT_FALSE(application.messages[0].IsEmpty());
    }

private:
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};

protected:
    Application application;
    const QTemporaryDir folder;
    // Is built from folder and must stay below it. The name also takes characters beyond ASCII
    // through saving.
    const CString path = folder.filePath(QStringLiteral("三重奏.enf"));
    Score score;
};

} // namespace

TEST_F(SafeSaving, AFullDiskIsReportedAndTheOldFileStays)
{
    {
        // The block ends the limit before the file is checked and saved again.
        const FullDisk fullDisk;
        EXPECT_FALSE(score.Save());
    }
    ExpectOldFileAndAMessage();
    EXPECT_TRUE(score.Save());
    EXPECT_EQ(QFile(path.ToQString()).size(), 100'000);
}

TEST_F(SafeSaving, AReadOnlyFileIsReportedAndStays)
{
    // The folder stays writable, so replacing the file by a new one would still be possible; the
    // save has to respect the file's own mode.
    chmod(path, 0444);
    EXPECT_FALSE(score.SaveAs(path, true));
    ExpectOldFileAndAMessage();
}

} // namespace vx
