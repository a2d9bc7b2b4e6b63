/*
 * Lists a folder tree that contains a link to its own top, and hands a file to the desktop's
 * opener. For the second test a shell script named xdg-open is put first in PATH, so that no real
 * program starts and the script records what it was given.
 */
#include "Framework/IO/Folders.h"

#include "Framework/GuiTest.h"
#include "Framework/Platform/Desktop.h"
#include "Framework/WinApi/Files.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

namespace vx {

TEST(Folders, EveryFileIsFoundOnceThroughLinksThatGoRound)
{
    const QTemporaryDir top;
    const CString path = top.path();
    CreateFolderPath(path + "/a/b");
    for (const char* name : {"/one.vxd", "/a/two", "/a/b/three.vxd"})
        fclose(fopen(path + name, "w"));
    // Following this link leads to the top again, so a search that does not remember where it has
    // been would not end.
    QFile::link(top.path(), top.filePath(QStringLiteral("a/b/back")));
    // Sorted by whole path, so the deepest file comes first.
    EXPECT_EQ(CollectFolderFiles(path, true),
              (std::vector<CString>{path + "/a/b/three.vxd", path + "/a/two", path + "/one.vxd"}));
    EXPECT_EQ(CollectFolderFiles(path, false), (std::vector<CString>{path + "/one.vxd"}));
    EXPECT_TRUE(CollectFolderFiles(path + "/missing", true).empty());
}

using DesktopHandler = GuiTest;

TEST_F(DesktopHandler, OpensAFileByItsOwnNameOrSaysThatNothingCan)
{
    const QTemporaryDir folder;
    const QByteArray programs = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ":" + programs);
    for (const int answer : {0, 3}) {
        QFile opener(folder.filePath(QStringLiteral("xdg-open")));
        ASSERT_TRUE(opener.open(QIODevice::WriteOnly));
        // The script writes its argument to a file and exits with 0 or 3, the latter meaning that
        // nothing could open the file.
        opener.write(QStringLiteral("#!/bin/sh\nprintf %s \"$1\" >%1/opened\nexit %2\n")
                         .replace(QStringLiteral("%1"), folder.path())
                         .replace(QStringLiteral("%2"), QString::number(answer))
                         .toUtf8());
        opener.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        // Closed before it is started, so that the whole script has reached the disk.
        opener.close();
        bool failed = false;
        OpenExternalFile("/Manuals/100% #1?.pdf", [&] { failed = true; });
        QFile opened(folder.filePath(QStringLiteral("opened")));
        // The opener runs as a separate process. It writes before it exits, so the test has to
        // wait for both the text and the answer.
        EXPECT_TRUE(QTest::qWaitFor([&] { return opened.size() > 0 && failed == (answer != 0); }));
        ASSERT_TRUE(opened.open(QIODevice::ReadOnly));
        // The space, %, # and ? mean something in a URL and must arrive encoded to give the same
        // path again.
        EXPECT_EQ(QUrl::fromEncoded(opened.readAll()).toLocalFile(), QStringLiteral("/Manuals/100% #1?.pdf"));
        // The next round would otherwise see this round's text.
        opened.remove();
    }
    qputenv("PATH", programs);
}

} // namespace vx
