/*
 * Kills a child process in the middle of its work and checks that the next clean-up removes what
 * it left behind, but nothing that a living process has registered.
 */
#include "Framework/IO/UnfinishedFile.h"

#include "Framework/IO/MirrorFile.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include <csignal>

namespace vx {

TEST(UnfinishedFile, OfAProgramThatWasKilledGoesAtTheNextStart)
{
    const QTemporaryDir folder;
    const CString own = folder.filePath(QStringLiteral("own")), sounds = folder.filePath(QStringLiteral("sounds"));
    const auto listFolder = [&] {
        return QDir(folder.path()).entryList(QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot);
    };
    // SIGKILL ends the process without running destructors, so neither the registered folder nor
    // the open mirror file gets tidied up.
    const auto workAndDie = [&] {
        const UnfinishedFile unfinished(sounds);
        QDir().mkdir(sounds.ToQString());
        CFile(sounds + "/left", CFile::Create).Close();
        CMirrorFile saving;
        saving.Open(folder.filePath(QStringLiteral("score")).toUtf8(), CFile::Create);
        std::raise(SIGKILL);
    };
    UnfinishedFile::ClearLeftOvers();
    // The lambda runs in a child process, so the signal does not end the test itself.
    EXPECT_EXIT(workAndDie(), testing::KilledBySignal(SIGKILL), "");
    const UnfinishedFile unfinished(own);
    CFile(own, CFile::Create).Close();
    // Three entries: own, the folder sounds, and what the unfinished save of score left.
    EXPECT_EQ(listFolder().size(), 3);

    UnfinishedFile::ClearLeftOvers();
    EXPECT_EQ(listFolder(), QStringList(QStringLiteral("own")));
}

} // namespace vx
