#include "Framework/IO/Folders.h"

#include "Framework/GuiTest.h"
#include "Framework/Platform/Desktop.h"
#include "Framework/WinApi/Files.h"

#include <QDesktopServices>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QUrl>

namespace vx {

TEST(Folders, EveryFileIsFoundOnceThroughLinksThatGoRound)
{
    const QTemporaryDir top;
    const CString path = top.path();
    CreateFolderPath(path + "/a/b");
    for (const char* name : {"/one.vxd", "/a/two", "/a/b/three.vxd"})
        fclose(fopen(path + name, "w"));
    QFile::link(top.path(), top.filePath(QStringLiteral("a/b/back")));
    EXPECT_EQ(CollectFolderFiles(path, true),
              (std::vector<CString>{path + "/a/b/three.vxd", path + "/a/two", path + "/one.vxd"}));
    EXPECT_EQ(CollectFolderFiles(path, false), (std::vector<CString>{path + "/one.vxd"}));
    EXPECT_TRUE(CollectFolderFiles(path + "/missing", true).empty());
}

using DesktopHandler = GuiTest;

/// Stands in for the desktop's programs.
class Opener : public QObject
{
    Q_OBJECT

public slots:
    void Open(const QUrl& url) { path = url.toLocalFile(); }

public:
    QString path;
};

TEST_F(DesktopHandler, OpensAFileByItsOwnName)
{
    Opener opener;
    QDesktopServices::setUrlHandler(QStringLiteral("file"), &opener, "Open");
    OpenExternalUrl("/Manuals/100% #1?.pdf");
    EXPECT_EQ(opener.path, QStringLiteral("/Manuals/100% #1?.pdf"));
    QDesktopServices::unsetUrlHandler(QStringLiteral("file"));
}

} // namespace vx

#include "FoldersTest.moc"
