// The program itself, as its user starts it: mouse and keys go through the X server, and each work is judged by the
// file that comes of it.

#include "Framework/IO/EnfInStream.h"
#include "MIDI/Listening.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/ShortScore.h"

#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QThread>

#include <gmock/gmock.h>

namespace vx {
namespace {

using testing::StartsWith;

class FiveWorks : public testing::Test
{
protected:
    static constexpr char MainWindow[] = "Folio Edition$";

    void SetUp() override
    {
        LeaveSoundCardAlone();
        qputenv("ASAN_OPTIONS", "detect_leaks=0"); // those of libraries; other tests tell them apart
        const QDir ownFolder = QFileInfo(QFileInfo(QStringLiteral("/proc/self/exe")).symLinkTarget()).dir();
        program.setProcessChannelMode(QProcess::ForwardedChannels);
        program.start(ownFolder.filePath(QStringLiteral("vexmora")), QStringList());
        ASSERT_TRUE(program.waitForStarted(-1));
    }
    ~FiveWorks() override
    {
        program.kill();
        program.waitForFinished();
    }

    /// Waits for a window with this title, and then uses it as xdotool is told.
    void In(const std::string& title, const std::string& actions)
    {
        if (HasFailure())
            return; // and would only wait for what cannot come any more
        // xdotool fails when another window closes while it looks through them.
        int result = 1;
        for (int attempt = 0; attempt < 5 && result == 1; ++attempt)
            result = RunTool("search --sync --onlyvisible --limit 1 --name \"" + title + "\" windowfocus --sync");
        EXPECT_EQ(result, 0) << '"' << title << "\" did not open";
        EXPECT_EQ(RunTool(actions), 0) << actions;
    }

    void ClickIn(const std::string& title, int x, int y)
    {
        In(title, "getwindowfocus mousemove --window %1 " + std::to_string(x) + ' ' + std::to_string(y));
        EXPECT_EQ(RunTool("click 1"), 0);
    }

    void ChooseFile(const std::string& title, const CString& path)
    {
        In(title, "type \"" + path.ToStdString() + '"');
        // The first Enter may only close the list of the names that fit.
        const std::string search = "search --onlyvisible --name \"" + title + '"';
        const auto isOpen = [&] { return RunTool(search) == 0 || RunTool(search) == 0; };
        for (int wait = 0; wait < 50 && !HasFailure() && isOpen(); ++wait) {
            if (wait % 10 == 0)
                RunTool("key Return");
            QThread::msleep(300);
        }
    }

    /// Waits until the file is there, or is another than it was, and has been written to its end.
    void WaitForFile(const CString& path, const QDateTime& before = {})
    {
        QElapsedTimer timer;
        timer.start();
        int64_t size = -1;
        const auto isComplete = [&] {
            const QFileInfo file(path.ToQString());
            return file.exists() && file.lastModified() != before && std::exchange(size, file.size()) == size;
        };
        while (!HasFailure() && !isComplete()) {
            EXPECT_FALSE(timer.hasExpired(60'000)) << path << " was not written";
            QThread::msleep(200);
        }
    }

    /// Saves the score under its name, and returns the music of its first staff.
    std::string SavedMusic(const CString& path)
    {
        const QDateTime before = QFileInfo(path.ToQString()).lastModified();
        In(MainWindow, "key ctrl+s");
        WaitForFile(path, before);
        return ReadMusic(path);
    }

    static std::string ReadMusic(const CString& path)
    {
        if (HasFailure())
            return {};
        CScoreDocument document;
        const auto context = std::make_shared<EnfReadContext>();
        context->document = &document;
        CEnfInStream file(path, context);
        EXPECT_TRUE(file.LoadFile());
        EXPECT_EQ(document.GetScore().Load(file), ScoreLoadResult::Loaded);
        return ListShortScore(document.GetScore().GetParts().at(0)->GetSystemManager(), 0);
    }

    CString PathOf(const char* name) const { return folder.filePath(QLatin1String(name)); }

    static int RunTool(const std::string& command)
    {
        QProcess tool;
        tool.setProcessChannelMode(QProcess::ForwardedChannels);
        tool.start(QStringLiteral("timeout"),
                   QProcess::splitCommand(QStringLiteral("60 xdotool ") + QString::fromStdString(command)));
        return tool.waitForFinished(-1) ? tool.exitCode() : -1;
    }

    QProcess program;

private:
    const QTemporaryDir folder;
};

TEST_F(FiveWorks, FromAPageToASoundFileAndMusicXml)
{
    const CString score = PathOf("page.enf");
    In("Language Settings", "key Return");
    In("About Vexmora", "key Return");
    In("User Guide$", "key Escape");
    In("Task Window", "key Escape");

    In(MainWindow, "key --delay 200 alt+f r");
    ClickIn("Begin Recognition", 750, 14);
    ChooseFile("Select one or more", QDir().absoluteFilePath(QStringLiteral(TEST_DATA "/pages/melody-large.tif")));
    In("Begin Recognition", "key Return");
    In("System Report", "key Return");
    In("Unify Score", "key Return");
    In(MainWindow, "key ctrl+s");
    ChooseFile("Save as", score);
    const std::string recognised = SavedMusic(score);
    EXPECT_THAT(recognised, StartsWith("1:55 | 4:41 8:47 8:55 8:53 8:57 4:43 | 2:r 2:r | 4:r 8:59"));

    // A quarter note between the two rests
    In(MainWindow, "key --delay 200 3 c");
    ClickIn(MainWindow, 562, 590);
    EXPECT_NE(SavedMusic(score), recognised);
    In(MainWindow, "key ctrl+z");
    EXPECT_EQ(SavedMusic(score), recognised);

    In(MainWindow, "key --delay 200 alt+f");
    RunTool("key --repeat 9 --delay 50 Down"); // to "Save as MP3"
    RunTool("key Return");
    ChooseFile("Save as", PathOf("page.mp3"));
    WaitForFile(PathOf("page.mp3"));
    EXPECT_GT(Sound::OfMp3(PathOf("page.mp3").ToQString()).GetPeak(0, 2), 1000);

    In(MainWindow, "key --delay 200 alt+p i e");
    In("MIDI Views", "key --delay 200 Tab Down Return");
    ClickIn(MainWindow, 925, 295); // the pitch of the second note
    ClickIn(MainWindow, 925, 295); // opens the list there
    RunTool("key --delay 200 Up Return");
    ClickIn(MainWindow, 861, 181); // "Apply"
    const std::string edited = SavedMusic(score);
    EXPECT_THAT(edited, StartsWith("1:55 | 4:42 8:47"));

    In(MainWindow, "key --delay 200 alt+f a");
    ChooseFile("Save as", PathOf("exchanged.xml"));
    WaitForFile(PathOf("exchanged.xml"));
    In(MainWindow, "key ctrl+o");
    ChooseFile("Select one or more", PathOf("exchanged.xml"));
    In("exchanged.*Folio Edition$", "key ctrl+s");
    ChooseFile("Save as", PathOf("back.enf"));
    WaitForFile(PathOf("back.enf"));
    EXPECT_EQ(ReadMusic(PathOf("back.enf")), edited);

    In(MainWindow, "key ctrl+q");
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
}

} // namespace
} // namespace vx
