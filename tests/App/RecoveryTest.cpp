/*
 * Checks that changed scores survive the death of the program and that finished or unchanged ones
 * are not offered again. Many tests run in two halves: a child process made by EXPECT_EXIT changes
 * scores and is killed, then the test itself starts the program and answers the questions about
 * the files left over. The two share the profile and the folders on disk but no memory, so what
 * the child does to `replies`, `messages` or `app` is not seen afterwards. The tempo is the mark
 * by which a retrieved score is recognised. Autosaves are written in the background, hence the
 * waits before files are listed.
 */
#include "App/AutosaveCounter.h"
#include "App/AutosaveFile.h"
#include "App/FullDisk.h"
#include "App/ProgramTest.h"
#include "App/VexmoraMultiDocTemplate.h"
#include "Framework/IO/Folders.h"
#include "Framework/IO/MirrorFile.h"
#include "IO/MusicXmlComposer.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "Score/Score.h"

#include <QDateTime>
#include <QDir>
#include <QLocale>

#include <chrono>
#include <csignal>
#include <random>
#include <thread>

#include <unistd.h>

namespace vx {

class Recovery : public ProgramTest
{
protected:
    // QDir::Files leaves out folders, so files moved to Damaged are not counted unless that folder
    // is named in `below`.
    static QStringList ListAutosaves(const char* below = "")
    {
        WaitForAutosaves();
        return QDir((AutosaveFolder() + below).ToQString()).entryList(QDir::Files);
    }

    static void SetTempo(CVexmora4Doc& document, int beatsPerMinute)
    {
        DefaultTempo tempo = document.GetScore().GetDefaultTempo();
        tempo.beatsPerMinute = beatsPerMinute;
        document.GetScore().SetDefaultTempoWithUndo(document.GetTransaction(), tempo);
        Settle();
    }

    std::vector<int> ListTempos() const
    {
        std::vector<int> tempos;
        for (CDocument* document : app->GetTemplateByMask(window_kind::Score)->GetDocuments())
            tempos.push_back(static_cast<CVexmora4Doc*>(document)->GetScore().GetDefaultTempo().beatsPerMinute);
        return tempos;
    }

    // Replies must be queued before the call, since the questions come by themselves after the
    // start. A reply leaves the queue before it runs, so the final Settle() lets the last one take
    // effect.
    void RunUntilAnswered()
    {
        Start();
        ASSERT_TRUE(QTest::qWaitFor([&] { return replies.empty(); }, 60000));
        Settle();
    }

    /// Between writing a new file and removing the old one both would be offered.
    static void Die(QWidget&)
    {
        WaitForAutosaves();
        std::raise(SIGKILL);
    }

    void ChangeThreeScoresAndDie()
    {
        Start();
        app->SetPageInt(app_setting::AutosaveRule, app_setting::AutosaveByActions);
        app->SetPageInt(app_setting::AutosaveActions, 2);
        for (const auto& [name, tempo] : {std::pair("a.enf", 61), {"b.enf", 62}, {"c.enf", 63}}) {
            CVexmora4Doc& document = *Open(MakeScore(name));
            // With a limit of 2 the file is written after the second change: for a.enf it holds
            // 61, and the 200 of the third change is lost with the process.
            for (const int step : {50, tempo, 200}) // the last comes after the autosave
                SetTempo(document, step);
        }
        WaitForAutosaves();
        std::raise(SIGKILL);
    }

    /// As a shutdown does it: nothing has been autosaved yet.
    void ChangeAScoreAndBeTerminated()
    {
        Start();
        SetTempo(*Open(MakeScore("a.enf")), 61);
        // Nothing has changed in this score, so saving it must not produce a file that is offered
        // later.
        Open(MakeScore("unchanged.enf"))->GetAutosave().Save();
        std::raise(SIGTERM);
        // The event loop has to go on so that the signal can be dealt with. Should the program
        // outlive the minute, the function returns and EXPECT_EXIT fails.
        QTest::qWait(60000);
    }
};

TEST_F(Recovery, SurvivesBeingKilledAndKilledAgainWhileItRecovers)
{
    const Reply yes = Press(QDialogButtonBox::Yes), no = Press(QDialogButtonBox::No);
    EXPECT_EXIT(ChangeThreeScoresAndDie(), testing::KilledBySignal(SIGKILL), "");
    // One Yes retrieves the scores, then a question about saving comes for each. The child answers
    // it for the first score and dies at the second, when one score has already been taken over
    // into the new program.
    replies = {yes, no, &Die};
    EXPECT_EXIT(RunUntilAnswered(), testing::KilledBySignal(SIGKILL), "");

    replies = {yes, no, no, no};
    RunUntilAnswered();
    EXPECT_THAT(ListTempos(), testing::UnorderedElementsAre(61, 62, 63));
    EXPECT_TRUE(ActiveDocument()->IsModified());
    EXPECT_TRUE(ActiveDocument()->GetPathName().IsEmpty());
    EXPECT_FALSE(ActiveDocument()->DefaultSaveName().ToQString().contains(QLatin1String("Autosave")));
    EXPECT_EQ(ListAutosaves().size(), 3);
    app->CloseAllDocuments();
    EXPECT_EQ(ListAutosaves().size(), 0);
}

TEST_F(Recovery, TheEndOfTheSessionLosesNothing)
{
    EXPECT_EXIT(ChangeAScoreAndBeTerminated(), testing::KilledBySignal(SIGTERM), "");
    replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::No)};
    RunUntilAnswered();
    // Exactly one score: unchanged.enf must not appear beside it.
    EXPECT_THAT(ListTempos(), testing::ElementsAre(61));
}

TEST_F(Recovery, OnlyNoDeletesTheScoreThatTheQuestionNames)
{
    EXPECT_EXIT(ChangeAScoreAndBeTerminated(), testing::KilledBySignal(SIGTERM), "");
    const Reply escape = [](QWidget& question) { QTest::keyClick(&question, Qt::Key_Escape); };
    const Reply close = [](QWidget& question) { question.close(); };
    for (const Reply& reply : {escape, close, Press(QDialogButtonBox::Cancel)}) {
        replies = {reply};
        RunUntilAnswered();
        EXPECT_EQ(ListAutosaves().size(), 1);
        EXPECT_TRUE(messages.last().contains(PathOf("a.enf").ToQString())) << messages.last().toStdString();
    }
    replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::No)};
    RunUntilAnswered();
    EXPECT_THAT(ListTempos(), testing::ElementsAre(61));
    EXPECT_TRUE(messages.last().contains(PathOf("a.enf").ToQString())) << messages.last().toStdString();
    EXPECT_EQ(ActiveDocument()->GetTitle(), "a (retrieved)");
    EXPECT_EQ(ActiveDocument()->DefaultSaveName(), PathOf("a (retrieved)")) << "the original stays for comparison";
}

TEST_F(Recovery, WhatWasSavedLaterIsNotReplacedByTheRetrievedScore)
{
    EXPECT_EXIT(ChangeAScoreAndBeTerminated(), testing::KilledBySignal(SIGTERM), "");
    const QDateTime later = QDateTime::currentDateTime().addSecs(600);
    QFile saved(PathOf("a.enf").ToQString());
    // setFileTime() needs an open file. The time lies ten minutes ahead, so the file counts as
    // saved after the autosave.
    ASSERT_TRUE(saved.open(QIODevice::ReadWrite) && saved.setFileTime(later, QFileDevice::FileModificationTime));
    saved.close();
    replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::No)};
    RunUntilAnswered();
    EXPECT_TRUE(messages.first().contains(QLocale().toString(later, QLocale::ShortFormat)));
    EXPECT_EQ(ActiveDocument()->DefaultSaveName(), PathOf("a (retrieved)"));
}

TEST_F(Recovery, AnOriginalThatIsMissingIsNamedUnlessItNeverWas)
{
    const auto changeAndDie = [&](const CString& path) {
        Start();
        CVexmora4Doc& document = *Open(path);
        SetTempo(document, 61);
        if (document.DefaultSaveName() == PathOf("imported"))
            QFile::remove(path.ToQString()); // what is left is a proposal, as with recognised pages
        document.GetAutosave().Save();
        WaitForAutosaves();
        std::raise(SIGKILL);
    };
    MakeScore("a.enf");
    MakeFile("imported.xml", QByteArray::fromStdString(compose::Song()));
    for (const auto& [name, isNamed] : {std::pair("a.enf", true), {"imported.xml", false}}) {
        EXPECT_EXIT(changeAndDie(PathOf(name)), testing::KilledBySignal(SIGKILL), "");
        // Now neither original exists. The path of a.enf must appear in both messages; that of
        // imported.xml, which was no more than a source, in neither.
        QFile::remove(PathOf(name).ToQString());
        messages.clear();
        replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::No)};
        RunUntilAnswered();
        ASSERT_EQ(messages.size(), 2);
        for (const QString& message : messages)
            EXPECT_EQ(message.contains(PathOf(name).ToQString()), isNamed) << message.toStdString();
        // With no original left to protect, the name comes without the "(retrieved)" that other
        // tests expect.
        EXPECT_EQ(ActiveDocument()->DefaultSaveName(), PathOf(isNamed ? "a" : "imported"));
        // The next child is a copy of this process and would otherwise inherit a running program.
        app.reset();
    }
}

TEST_F(Recovery, APlayersPartKeepsTheNameThatWasProposed)
{
    const auto takePartAndDie = [&] {
        Start();
        CVexmora4Doc& source = *Open(MakeFile("song.xml", QByteArray::fromStdString(compose::Song())));
        source.GetScore().title = "Quartet in D";
        auto& scores = static_cast<CVexmoraMultiDocTemplate&>(*app->GetTemplateByMask(window_kind::Score));
        auto& part = static_cast<CVexmora4Doc&>(*scores.OpenCopyOfDocument(source, nullptr));
        part.NameAfterPlayer("Andante");
        SetTempo(part, 61);
        part.GetAutosave().Save();
        WaitForAutosaves();
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(takePartAndDie(), testing::KilledBySignal(SIGKILL), "");
    replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::No)};
    RunUntilAnswered();
    EXPECT_THAT(ActiveDocument()->DefaultSaveName().ToStdString(), testing::HasSubstr("/Andante - "));
}

TEST_F(Recovery, ASavedScoreIsNotOfferedAgain)
{
    EXPECT_EXIT(ChangeAScoreAndBeTerminated(), testing::KilledBySignal(SIGTERM), "");
    replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::Yes), ChooseFile(PathOf("saved.enf"))};
    RunUntilAnswered();
    // The last reply is taken from the queue before the file is written, so an empty queue does
    // not mean that saving is over.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !ActiveDocument()->IsModified(); }, 60000));
    app->SetPageInt(app_setting::AutosaveRule, app_setting::AutosaveByMinutes);
    app->SetPageInt(app_setting::AutosaveMinutes, 1);
    // The limit is one minute, so this call would write a file at once if the score still counted
    // as changed.
    ActiveDocument()->GetAutosave().CountMinute();
    Settle();
    EXPECT_EQ(ListAutosaves().size(), 0);
}

TEST_F(Recovery, WhatWasTakenBackIsNotOfferedAgain)
{
    Start();
    app->SetPageInt(app_setting::AutosaveRule, app_setting::AutosaveByMinutes);
    app->SetPageInt(app_setting::AutosaveMinutes, 1);
    CVexmora4Doc& document = *Open(MakeScore("a.enf"));
    SetTempo(document, 61);
    // The first minute finds a change and writes a file. Undo then takes the change back, and the
    // second minute must remove the file.
    for (const int files : {1, 0}) {
        document.GetAutosave().CountMinute();
        Settle();
        EXPECT_EQ(ListAutosaves().size(), files);
        Run(commands::Undo);
    }
}

TEST_F(Recovery, AnAutosaveThatFailsIsToldOnce)
{
    Start();
    CVexmora4Doc& document = *Open(MakeScore("a.enf"));
    {
        const FullDisk disk;
        for (int attempt = 0; attempt < 2; ++attempt) {
            document.GetAutosave().Save();
            WaitForAutosaves();
            Settle();
        }
    }
    EXPECT_EQ(messages.filter(QStringLiteral("a cannot be autosaved")).size(), 1);
    EXPECT_EQ(messages.filter(QStringLiteral("Your settings cannot be stored")).size(), 1);
    EXPECT_EQ(ListAutosaves().size(), 0);
}

/// KILLS says how often. The program saves, autosaves and exports all the time, and may be killed at any moment of it.
TEST_F(Recovery, WhoeverIsKilledWhileSavingHasWholeFiles)
{
    const CString score = MakeScore("a.enf"), xml = PathOf("a.xml"), midi = PathOf("a.mid");
    // A copy of this process may inherit a lock of GLib's that nobody is left to open: then it never starts.
    constexpr int NeverStarted = 7;
    constexpr unsigned LongestStart = 30; // seconds
    const auto saveForEver = [&](std::chrono::microseconds untilKilled) {
        std::signal(SIGALRM, [](int) { _exit(NeverStarted); });
        alarm(LongestStart);
        Start();
        alarm(0);
        app->SetPageInt(app_setting::AutosaveRule, app_setting::AutosaveByActions);
        app->SetPageInt(app_setting::AutosaveActions, 1);
        CVexmora4Doc& document = *Open(score);
        // The first file is complete before the clock starts, so even a wait of 0 leaves something
        // to check.
        SetTempo(document, 60);
        WaitForAutosaves();
        // SIGKILL ends the whole process whichever thread raises it. The thread is detached
        // because destroying a joinable one calls std::terminate().
        std::thread([=] {
            std::this_thread::sleep_for(untilKilled);
            std::raise(SIGKILL);
        }).detach();
        for (int round = 0;; ++round) {
            // Gives 61 to 160 and starts over in round 100, so together with the first 60 a whole
            // score has a tempo from 60 to 160.
            SetTempo(document, 61 + round % 100);
            Run(commands::Save);
            document.SaveInFormat(xml, SaveFormat::MusicXml);
            document.SaveInFormat(midi, SaveFormat::MidiFormat1, true);
        }
    };
    std::mt19937 random(std::random_device{}());
    // Without KILLS the variable reads as 0 and four rounds are run; smaller numbers are raised to
    // four too.
    for (int kills = std::max(qEnvironmentVariableIntValue("KILLS"), 4); kills > 0; --kills) {
        const std::chrono::microseconds wait(random() % 100'000);
        bool hasStarted = true;
        // The predicate runs in this process, so it can tell through `hasStarted` why the child
        // ended. A child that got stuck while starting passes as well and its round is skipped,
        // though it counts as one of the kills.
        const auto wasKilled = [&](int status) {
            hasStarted = !testing::ExitedWithCode(NeverStarted)(status);
            return !hasStarted || testing::KilledBySignal(SIGKILL)(status);
        };
        EXPECT_EXIT(saveForEver(wait), wasKilled, "");
        if (!hasStarted)
            continue;
        // The claims end with the temporary at the end of this statement, so the program started
        // below can take the files itself.
        const bool hasCopy = !AutosaveFile::ClaimLeftOverFiles().empty(); // otherwise it had just been saved
        if (hasCopy)
            replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::No)};
        RunUntilAnswered();
        if (!hasCopy)
            Open(score);
        ASSERT_THAT(ListTempos(), testing::ElementsAre(testing::AllOf(testing::Ge(60), testing::Le(160))));
        app->CloseAllDocuments();
        for (const CString& file : {score, xml, midi})
            EXPECT_TRUE(!QFile::exists(file.ToQString()) || Open(file) != nullptr) << file;
        ASSERT_EQ(messages.size(), hasCopy ? 2 : 0) << "only those of the recovery";
        messages.clear();
        app.reset();
    }
}

TEST_F(Recovery, TheFilesOfARunningProgramAreNeitherOfferedNorReused)
{
    Start({MakeScore("a.enf")});
    ActiveDocument()->GetAutosave().Save();
    ASSERT_EQ(ListAutosaves().size(), 1);
    constexpr auto ForOthers = QFile::ReadGroup | QFile::WriteGroup | QFile::ReadOther | QFile::WriteOther;
    EXPECT_FALSE(QFile::permissions((AutosaveFolder() + "recover0001.enf").ToQString()) & ForOthers);
    EXPECT_FALSE(QFile::permissions(AutosaveFolder().ToQString()) & (ForOthers | QFile::ExeGroup | QFile::ExeOther));
    CMirrorFile beingWritten;
    ASSERT_TRUE(beingWritten.Open(AutosaveFolder() + "recover0001.enf", CFile::Create));
    EXPECT_TRUE(AutosaveFile::ClaimLeftOverFiles().empty());

    // Number 1 has a file and number 2 is claimed but has none. With the counter back at 0 both
    // must be passed over, so the next is 3. Keeping `unwritten` alive keeps its claim.
    const auto unwritten = AutosaveFile::ClaimNextNumber();
    app->SetInt(app_setting::LastAutosaveNumber, 0); // as another program still has it
    EXPECT_EQ(AutosaveFile::ClaimNextNumber()->GetPath(), AutosaveFolder() + "recover0003.enf");
}

/// Another program still asks about the score that shows them.
TEST_F(Recovery, PagesOfAKilledProgramStayWhileAnyScoreCanBeRetrieved)
{
    Start();
    const CString pdf = MakeFile("scan.pdf", "%PDF"), tiff = MakeFile("scan.tif", "pages");
    NoteConvertedPages(pdf, tiff);
    const QDir notes(AppDataFilePath("ConvertedPages").ToQString());
    const CString note = notes.filePath(notes.entryList(QDir::Files).value(0));
    // Stages what a killed program leaves: the note is read, KeepConvertedPages() settles it for
    // this program, and then the same bytes are put back.
    const QByteArray written = Contents(note);
    KeepConvertedPages(tiff);
    QFile left(note.ToQString());
    ASSERT_TRUE(left.open(QIODevice::WriteOnly) && left.write(written) == written.size());
    left.close();
    QFile::copy(MakeScore("a.enf").ToQString(), (AutosaveFolder() + "1.enf").ToQString());
    {
        // Holding the claim stands in for the other program: while it lasts, 1.enf could still be
        // retrieved, so the pages must survive this start.
        const auto asked = AutosaveFile::ClaimLeftOverFiles();
        Start();
        EXPECT_EQ(Contents(tiff), "pages");
        asked.front()->Remove();
    }
    Start();
    EXPECT_FALSE(QFile::exists(tiff.ToQString()));
}

TEST_F(Recovery, OnlyADamagedFileIsKeptAsideAndNoDeletesOnlyTheFirst)
{
    Start();
    QFile::copy(MakeScore("a.enf").ToQString(), (AutosaveFolder() + "1.enf").ToQString());
    QFile::copy(MakeFile("b.enf", QByteArray::fromHex("454e462001ff")).ToQString(),
                (AutosaveFolder() + "2.enf").ToQString());
    QFile::copy(PathOf("a.enf").ToQString(), (AutosaveFolder() + "3.enf").ToQString());
    const CString newer = MakeFile("newer.enf", QByteArray::fromHex("454e46207fff"));
    QFile::copy(newer.ToQString(), (AutosaveFolder() + "4.enf").ToQString());
    // No applies to the first file, 1.enf, and leaves 2, 3 and 4.
    replies = {Press(QDialogButtonBox::No)};
    RunUntilAnswered();
    EXPECT_EQ(ListAutosaves().size(), 3);

    // Yes starts the retrieval; the first OK confirms that 2.enf is damaged, No declines to save
    // 3.enf, and the last OK confirms the message about 4.enf.
    replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::Ok), Press(QDialogButtonBox::No),
               Press(QDialogButtonBox::Ok)};
    RunUntilAnswered();
    EXPECT_EQ(CountWindows(), 1);
    EXPECT_THAT(ListAutosaves("Damaged"), testing::ElementsAre(QStringLiteral("2.enf")));
    EXPECT_EQ(messages.filter((AutosaveFolder() + "Damaged/2.enf").ToQString()).size(), 1);
    const QString kept = (AutosaveFolder() + "4.enf").ToQString();
    EXPECT_TRUE(QFile::remove(kept)) << "a newer version of the program can read it";
}

TEST_F(Recovery, TheRuleSaysWhatCounts)
{
    using namespace app_setting;
    // The limit serves both for minutes and for actions. Two minutes and two actions stay below a
    // limit of 3 under AutosaveByBoth, since they are not added up, and a limit of 0 saves at the
    // first action.
    const struct
    {
        AutosaveRuleChoice rule;
        int limit, minutes, actions;
        bool saves;
    } cases[] = {
        {AutosaveByMinutes, 3, 2, 5, false}, {AutosaveByMinutes, 3, 3, 0, true}, {AutosaveByActions, 3, 5, 2, false},
        {AutosaveByBoth, 3, 2, 2, false},    {AutosaveByBoth, 3, 0, 3, true},    {NeverAutosave, 3, 5, 5, false},
        {AutosaveByActions, 0, 0, 1, true},
    };
    Start();
    const CString score = MakeScore("a.enf");
    for (const auto& [rule, limit, minutes, actions, saves] : cases) {
        app->SetPageInt(AutosaveRule, rule);
        app->SetPageInt(AutosaveMinutes, limit);
        app->SetPageInt(AutosaveActions, limit);
        CVexmora4Doc& document = *Open(score);
        // Minutes count for a changed score, and the case without actions would otherwise have no
        // change.
        document.SetModified(true);
        for (int minute = 0; minute < minutes; ++minute)
            document.GetAutosave().CountMinute();
        for (int action = 0; action < actions; ++action)
            SetTempo(document, 40 + action);
        Settle();
        EXPECT_EQ(ListAutosaves().size(), saves ? 1 : 0) << rule << " " << minutes << " " << actions;
        app->CloseAllDocuments();
    }
}

TEST_F(Recovery, TheFolderIsNeverOneThatOthersCanWriteTo)
{
    Start();
    const QTemporaryDir own;
    // QTemporaryDir gives the owner alone access, so this folder is accepted until the step below
    // opens it to others.
    qputenv("TEMP", own.path().toUtf8());
    EXPECT_EQ(AutosaveFolder().ToQString(), own.filePath(QStringLiteral("Autosave/")));
    QFile::setPermissions(own.path(), QFile::permissions(own.path()) | QFile::WriteOther);
    EXPECT_FALSE(AutosaveFolder().ToQString().startsWith(own.path()));
    // The environment belongs to the whole process and would reach later tests, after the folder
    // is gone.
    qunsetenv("TEMP");
}

} // namespace vx
