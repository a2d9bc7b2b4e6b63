/*
 * Checks that a save which fails or is given up leaves the old document behind. CMirrorFile keeps
 * what is written apart from the target until Close puts it in place; CloseQuietly or the
 * destructor drops it. Where the folder does not let the file be replaced, Replace overwrites it
 * and restores the old contents if that fails. Size limits, user changes and mounts stay with a
 * process, so those tests run in a child that answers with its exit code.
 */
#include "Framework/IO/MirrorFile.h"

#include "Framework/Core/Exception.h"
#include "Framework/IO/EnfOutStream.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>
#include <functional>

#include <sched.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace vx {

namespace {

/// A folder with one document in it.
class MirrorFile : public testing::Test
{
protected:
    MirrorFile()
    {
        QFile file(target.ToQString());
        file.open(QFile::WriteOnly);
        file.write("the old score");
    }

    std::string Contents() const
    {
        QFile file(target.ToQString());
        file.open(QFile::ReadOnly);
        return file.readAll().toStdString();
    }

    // Hidden files are listed too, so a leftover under a dotted name would be noticed.
    QStringList FilesInFolder() const { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden); }

    void ExpectOldFileAlone() const
    {
        EXPECT_EQ(Contents(), "the old score");
        EXPECT_EQ(FilesInFolder(), QStringList(QStringLiteral("score.enf")));
    }

    const QTemporaryDir folder;
    // Built from folder, which therefore has to be declared first.
    const CString target = folder.filePath(QStringLiteral("score.enf"));
};

/// Runs the steps in a process of its own that cannot make a file longer than this; the answer is its exit code.
int RunWithFileLimit(rlim_t bytes, const std::function<int()>& steps)
{
    const pid_t child = fork();
    if (child == 0) {
        std::signal(SIGXFSZ, SIG_IGN); // a write then fails as on a full disk
        const rlimit limit{bytes, bytes};
        setrlimit(RLIMIT_FSIZE, &limit);
        // Leaves without running the parent's destructors or the remaining tests in the child.
        _exit(steps());
    }
    int status = -1;
    waitpid(child, &status, 0);
    // A child killed by a signal gives -1, so a crash is not mistaken for one of the outcomes.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

} // namespace

TEST_F(MirrorFile, ClosingReplacesTheTargetAndKeepsItsRightsAndLinks)
{
    chmod(target, 0640);
    const CString link = folder.filePath(QStringLiteral("link"));
    ASSERT_EQ(symlink("score.enf", link), 0);

    CMirrorFile file;
    // Opened through the link: the file behind it has to be replaced, not the link.
    ASSERT_TRUE(file.Open(link, CFile::Create | CFile::ForWriting));
    file.Write("new", 3);
    // The bytes leave the buffer here, yet the target must stay as it was until Close.
    file.Flush();
    EXPECT_EQ(Contents(), "the old score") << "changed before the end";
    file.Close();

    EXPECT_EQ(Contents(), "new");
    EXPECT_EQ(FilesInFolder().size(), 2) << "the link and its file";
    struct stat status;
    // lstat looks at the link itself. Had the new file been put in its place, this would be a
    // plain file.
    ASSERT_EQ(lstat(link, &status), 0);
    EXPECT_TRUE(S_ISLNK(status.st_mode));
    ASSERT_EQ(stat(target, &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
}

TEST_F(MirrorFile, GivingUpLeavesTheOldFile)
{
    {
        CMirrorFile file;
        ASSERT_TRUE(file.Open(target, CFile::Create));
        file.Write("new", 3);
        file.CloseQuietly();
        ExpectOldFileAlone();
        // The same object can be opened again after giving up.
        ASSERT_TRUE(file.Open(target, CFile::Create));
        // This time the file is left open, and its destructor has to drop the new contents.
        file.Write("new", 3);
    }
    ExpectOldFileAlone();
}

TEST_F(MirrorFile, AFullDiskLeavesTheOldFileAndIsReported)
{
    // Twice what the limit below lets a file hold.
    const std::vector<char> contents(100'000, 'x');
    enum Outcome
    {
        Saved,
        Reported,
        OpenFailed
    };

    const int outcome = RunWithFileLimit(50'000, [&] {
        CMirrorFile file;
        if (!file.Open(target, CFile::Create))
            return OpenFailed;
        try {
            file.Write(contents.data(), contents.size());
        }
        catch (CException* exception) {
            exception->Discard(); // whoever does not care here still learns it at the end
        }
        try {
            // The failed write must be remembered although its exception was discarded, or a cut
            // file would replace the old one.
            file.Close();
        }
        catch (CException* exception) {
            exception->Discard();
            return Reported;
        }
        return Saved;
    });
    EXPECT_EQ(outcome, Reported);
    ExpectOldFileAlone();

    // What fits into the buffer fails only when it is flushed.
    const int stream = RunWithFileLimit(5, [&] {
        CEnfOutStream score(target);
        // The header is six bytes, one more than the limit.
        score.WriteFileHeader();
        return score.SaveFile() ? Saved : Reported;
    });
    EXPECT_EQ(stream, Reported);
    ExpectOldFileAlone();
}

TEST_F(MirrorFile, AReadOnlyFileIsRefused)
{
    // Putting a new file in place takes rights on the folder alone, so the file's own protection
    // has to be asked about separately.
    chmod(target, 0444);
    CMirrorFile file;
    CFileException error;
    EXPECT_FALSE(file.Open(target, CFile::Create, &error));
    EXPECT_EQ(error.cause, FileCause::AccessDenied);
    ExpectOldFileAlone();
}

/// In a folder where the user may write the old file, but may not put another one in its place.
TEST(SharedFolder, TheOldFileIsOverwrittenOrAsItWas)
{
    constexpr uid_t Nobody = 65534;
    // In a 0555 folder no new file can be made. With 01777 one can, but the sticky bit keeps
    // others from replacing a file that belongs to root. In the last case 12 bytes of room are one
    // too few for the 13 of the new text, so the old text must be put back at its old length.
    const struct
    {
        mode_t folderMode;
        uid_t fileOwner;
        rlim_t room;
        const char* result;
    } cases[] = {
        {0555, Nobody, RLIM_INFINITY, "the new score"},
        {01777, 0, RLIM_INFINITY, "the new score"},
        {0555, Nobody, 12, "the old"},
    };
    for (const auto& [folderMode, fileOwner, room, result] : cases) {
        if (geteuid() != 0 && fileOwner == 0)
            continue;                                                     // Only root can make such a file.
        const QTemporaryDir folder(QStringLiteral("/tmp/shared-XXXXXX")); // where any user gets to
        const CString target = folder.filePath(QStringLiteral("score.enf"));
        // Done while the folder can still be written to; its rights are taken away below.
        CMirrorFile::Replace(target, "the old", 7);
        chmod(target, 0666);
        EXPECT_TRUE(geteuid() != 0 || chown(target, fileOwner, fileOwner) == 0);
        chmod(folder.path().toUtf8(), folderMode);
        const bool isWritten = RunWithFileLimit(room, [&] {
                                   // Root is not held back by these rights, so the child first
                                   // becomes an ordinary user. WritesOver must foresee that the
                                   // file will be overwritten and not replaced.
                                   if ((geteuid() == 0 && setuid(Nobody) != 0) || !CMirrorFile::WritesOver(target))
                                       return 1;
                                   try {
                                       return CMirrorFile::Replace(target, "the new score", 13) ? 0 : 1;
                                   }
                                   catch (CException* exception) {
                                       exception->Discard();
                                       return 1;
                                   }
                               }) == 0;
        QFile file(target.ToQString());
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        EXPECT_EQ(file.readAll().toStdString(), result) << folderMode << " " << room;
        EXPECT_EQ(isWritten, room == RLIM_INFINITY);
        // Gives the owner the rights needed to delete the folder.
        chmod(folder.path().toUtf8(), 0700);
    }
}

/// The first half of the old file fits into the new one's place, and has to be put back.
TEST(SharedFolder, AFullDiskGivesTheOldContentsBack)
{
    constexpr uid_t Nobody = 65534;
    // Differs from 0 and 1, which the steps use for success and failure, so that the test can be
    // skipped.
    constexpr int CannotMount = 77;
    const QTemporaryDir folder(QStringLiteral("/tmp/shared-XXXXXX"));
    const CString target = folder.filePath(QStringLiteral("score.enf"));
    const std::string old = "the old score" + std::string(200'000, '\0');
    const int outcome = RunWithFileLimit(RLIM_INFINITY, [&] {
        // The child gets mounts of its own, marked private, so the small disk is not seen outside
        // and goes away with the child. Its mode 0755 keeps the later user from making a second
        // file there.
        if (unshare(CLONE_NEWNS) != 0 || mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
            mount("small", folder.path().toUtf8(), "tmpfs", 0, "size=100k,mode=0755") != 0)
            return CannotMount;
        // Opened while still root and kept open, so the same handle can check the file afterwards.
        QFile file(target.ToQString());
        file.open(QFile::ReadWrite);
        file.write(old.data(), 13);
        file.resize(qint64(old.size())); // a hole, which takes room only when it is written to
        chmod(target, 0666);
        bool isTold = false;
        try {
            const std::string wanted(old.size(), 'x');
            // If the user cannot be changed, isTold stays false and the test fails rather than
            // passing untried.
            if (setuid(Nobody) == 0)
                CMirrorFile::Replace(target, wanted.data(), wanted.size());
        }
        catch (CFileException* exception) {
            isTold = exception->cause == FileCause::DiskFull;
            exception->Discard();
        }
        file.seek(0);
        // The comparison covers the length and the zeros of the hole as well as the text at the
        // start.
        return isTold && file.readAll().toStdString() == old ? 0 : 1;
    });
    if (outcome == CannotMount)
        GTEST_SKIP() << "only root can make a disk";
    EXPECT_EQ(outcome, 0);
}

TEST_F(MirrorFile, AProgramKilledInTheMiddleLeavesTheOldFile)
{
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
        CMirrorFile file;
        file.Open(target, CFile::Create);
        file.Write("half of the new", 15);
        // Brings the half document out of the buffer, so that the kill meets a file already partly
        // written.
        file.Flush();
        // Tells the parent that this point is reached; killing earlier would test nothing.
        const bool told = write(ready[1], "x", 1) == 1;
        // pause returns after a handled signal, hence the loop.
        while (told)
            pause();
        _exit(1);
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    // SIGKILL cannot be caught, so no destructor gets to tidy up. That is why the contents alone
    // are checked below and not what else lies in the folder.
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(ready[0]);
    close(ready[1]);
    EXPECT_EQ(Contents(), "the old score");
}

TEST_F(MirrorFile, ADeviceIsWrittenToAndNeverReplaced)
{
    CMirrorFile file;
    ASSERT_TRUE(file.Open("/dev/null", CFile::Create));
    file.Write("x", 1);
    file.Close();
    struct stat status;
    ASSERT_EQ(stat("/dev/null", &status), 0);
    // Had Close put a new file in place, this would be a plain file.
    EXPECT_TRUE(S_ISCHR(status.st_mode));
}

} // namespace vx
