/*
 * Runs tools/make_tables.py on a small program in a temporary folder and compares what it prints
 * with the errors that are expected. Before a test the fixture writes sound tables, a list of
 * pictures and one source; the test then overwrites or adds files and starts the script through
 * one helper, with "make" to build tables or "check" to look through sources. The script is
 * expected to be silent when it succeeds, so empty output stands for success throughout.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

namespace {

/// The text files of a small program, and the script that turns them into tables.
class MakeTables : public testing::Test
{
protected:
    // The cases below count on these ids: texts 7 and 9, command 57603, shared menu 5, menu bar 1,
    // image 3, cursor 4 and the file icons/a.svg. A change here can make a wrong case sound, or a
    // sound one wrong.
    void SetUp() override
    {
        Write("resources/texts.tsv", "id\ttext\n7\tSeven\n9\tNine\n");
        Write("resources/commands.tsv", "id\tname\n57603\tSave\n");
        Write("resources/menus.txt", "menu 5 &More\n    &Save  [Save]\nbar 1\n    &File\n        > 5\n");
        Write("pictures.tsv", "image\t3\ncursor\t4\nfile\ticons/a.svg\n");
        Write("Source/Ids.h", "constexpr TextId seven = 7;\n");
    }

    void Write(const char* name, const QByteArray& content)
    {
        const QString path = folder.filePath(QString::fromUtf8(name));
        // QFile does not create folders, so the one that holds the file has to be there before it
        // is opened.
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        // WriteOnly empties a file that exists, so a second Write under the same name replaces the
        // content. A failed assertion leaves only this method; the test itself goes on.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    /// What the build prints when it stops; empty when all is well.
    QString Complaint(const char* action, const char* where)
    {
        QProcess python;
        // Errors may come on either channel; merged, they all arrive in readAll().
        python.setProcessChannelMode(QProcess::MergedChannels);
        python.start(QStringLiteral("python3"),
                     {QStringLiteral(PROJECT_ROOT "/tools/make_tables.py"), QString::fromUtf8(action),
                      folder.filePath(QStringLiteral("resources")), folder.filePath(QString::fromUtf8(where)),
                      folder.filePath(QStringLiteral("pictures.tsv"))});
        // Also false when python3 cannot be started.
        EXPECT_TRUE(python.waitForFinished());
        const QString output = QString::fromUtf8(python.readAll());
        // Ties the two signs of failure together: exit code 0 with some output fails here, and so
        // does another exit code without a word.
        EXPECT_EQ(python.exitCode() == 0, output.isEmpty()) << output.toStdString();
        return output;
    }

    QTemporaryDir folder;
};

TEST_F(MakeTables, AcceptsSoundFiles)
{
    EXPECT_EQ(Complaint("make", "made"), QString());
    // Source/Ids.h uses text 7, which texts.tsv holds, so there is nothing to report.
    EXPECT_EQ(Complaint("check", "Source"), QString());
    EXPECT_TRUE(QFile::exists(folder.filePath(QStringLiteral("made/Resources/Commands.h"))));
}

TEST_F(MakeTables, NamesWhatIsDoubledOrMissingInTheTables)
{
    const struct
    {
        const char* file;
        const char* content;
        const char* complaint;
    } cases[] = {
        {"resources/texts.tsv", "id\ttext\n7\tSeven\n9\tNine\n7\tSieben\n", "texts.tsv:4: error: id 7 stands here"},
        {"resources/commands.tsv", "id\tname\n57603\tSave\n57604\tSave\n", "two commands are called \"Save\""},
        {"resources/menus.txt", "menu 5 &More\n    &Open  [Open]\n", "menus.txt:2: error: commands.tsv has no command"},
        {"resources/menus.txt", "bar 1\n    &File\n        > 6\n", "menus.txt:3: error: there is no shared menu 6"},
        {"resources/menus.txt", "bar 1\n    use help\n", "menus.txt:2: error: there is no part \"help\""},
    };
    for (const auto& wrong : cases) {
        // Puts back the file that the case before has spoiled; otherwise the doubled id 7 would
        // still be there when the commands are tried.
        SetUp();
        Write(wrong.file, wrong.content);
        const QString complaint = Complaint("make", "made");
        EXPECT_TRUE(complaint.contains(QString::fromUtf8(wrong.complaint)))
            << wrong.content << "gives: " << complaint.toStdString();
    }
}

TEST_F(MakeTables, NamesWhatTheSourcesUseAndNoTableHolds)
{
    // Each source goes into a file of its own. An enumerator without a value counts on from the
    // one before, so `no` after `yes = 7` is 8. Kinds are kept apart: 3 is an image but no cursor,
    // 4 a cursor but no image. Cursor 32512 passes although pictures.tsv lacks it. A "//" inside a
    // string starts no comment, so 0x10 behind it is still found and reported as 16.
    const struct
    {
        const char* source;
        const char* complaint; // null when all is well
    } cases[] = {
        {"\nconstexpr TextId eight = 8;\n", "2: error: eight is 8"},
        {"constexpr TextId a = 7, b = 10;", "1: error: b is 10"},
        {"constexpr TextId days[] = {7, 9, 11};", "1: error: days[] is 11"},
        {"enum Answer : TextId { yes = 7, no };", "1: error: no is 8"},
        {"constexpr CommandId open = 57601;", "1: error: open is 57601"},
        {"constexpr MenuBarId bar = 2;", "1: error: bar is 2"},
        {"constexpr ImageId knob = 4;", "1: error: knob is 4"},
        {"constexpr CursorId hand = 3, arrow = 32512;", "1: error: hand is 3"},
        {"QPixmap logo(\":/icons/b.svg\"), sign(\":icons/a.svg\");", "1: error: there is no picture :/icons/b.svg"},
        {"void f() { ResourceText(8); }", "1: error: ResourceText is 8"},
        {"void f() { const EditLevel level(transaction, 8); }", "1: error: EditLevel is 8"},
        {"void f() { FindMenuDefinition(menu, 6); }", "1: error: FindMenuDefinition is 6"},
        {"const char* a = \"//\"; constexpr TextId c = 0x10;", "1: error: c is 16"},
        {"/* constexpr TextId none = 8; */ // TextId x = 8;", nullptr},
        {"TextId Next(TextId id); constexpr TextId nine = 9;", nullptr},
    };
    QStringList expected;
    for (size_t n = 0; n < std::size(cases); ++n) {
        // Counting from 10 gives all names two digits, 10.cpp to 24.cpp, so their alphabetical
        // order is that of the cases. From 0 on, 10.cpp would sort before 2.cpp, and the
        // comparison by index below would mix them up.
        const QByteArray name = "Source/" + QByteArray::number(int(n + 10)) + ".cpp";
        Write(name, cases[n].source);
        if (cases[n].complaint)
            expected.append(folder.filePath(QString::fromUtf8(name)) + u':' + QString::fromUtf8(cases[n].complaint));
    }
    const QStringList complaints = Complaint("check", "Source").split(u'\n', Qt::SkipEmptyParts);
    // Has to stop the test, as the loop reads complaints at the indexes of the expected ones. It
    // also catches a complaint about a source that should have none.
    ASSERT_EQ(complaints.size(), expected.size()) << complaints.join(u'\n').toStdString();
    for (int n = 0; n < expected.size(); ++n)
        EXPECT_TRUE(complaints[n].startsWith(expected[n])) << complaints[n].toStdString();
}

} // namespace
