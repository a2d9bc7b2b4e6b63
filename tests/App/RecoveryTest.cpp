#include "App/AutosaveCounter.h"
#include "App/AutosaveFile.h"
#include "App/ProgramTest.h"
#include "Framework/IO/MirrorFile.h"
#include "Score/Score.h"

#include <QDir>

#include <csignal>

namespace vx {

class Recovery : public ProgramTest
{
protected:
    static QStringList ListAutosaves(const char* below = "")
    {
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

    void RunUntilAnswered()
    {
        Start();
        ASSERT_TRUE(QTest::qWaitFor([&] { return replies.empty(); }, 60000));
        Settle();
    }

    static void Die(QWidget&) { std::raise(SIGKILL); }

    void ChangeThreeScoresAndDie()
    {
        Start();
        app->SetPageInt(app_setting::AutosaveRule, app_setting::AutosaveByActions);
        app->SetPageInt(app_setting::AutosaveActions, 2);
        for (const auto& [name, tempo] : {std::pair("a.enf", 61), {"b.enf", 62}, {"c.enf", 63}}) {
            CVexmora4Doc& document = *Open(MakeScore(name));
            for (const int step : {50, tempo, 200}) // the last comes after the autosave
                SetTempo(document, step);
        }
        std::raise(SIGKILL);
    }
};

TEST_F(Recovery, SurvivesBeingKilledAndKilledAgainWhileItRecovers)
{
    const Reply yes = Press(QDialogButtonBox::Yes), no = Press(QDialogButtonBox::No);
    EXPECT_EXIT(ChangeThreeScoresAndDie(), testing::KilledBySignal(SIGKILL), "");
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

TEST_F(Recovery, TheFilesOfARunningProgramAreNeitherOfferedNorReused)
{
    Start({MakeScore("a.enf")});
    ASSERT_TRUE(ActiveDocument()->GetAutosave().Save());
    CMirrorFile beingWritten;
    ASSERT_TRUE(beingWritten.Open(AutosaveFolder() + "recover0001.enf", CFile::Create));
    EXPECT_TRUE(AutosaveFile::ClaimLeftOverFiles().empty());

    const auto unwritten = AutosaveFile::ClaimNextNumber();
    app->SetInt(app_setting::LastAutosaveNumber, 0); // as another program still has it
    EXPECT_EQ(AutosaveFile::ClaimNextNumber()->GetPath(), AutosaveFolder() + "recover0003.enf");
}

TEST_F(Recovery, AFileThatDoesNotOpenIsKeptAsideAndNoDeletesOnlyTheFirst)
{
    Start();
    QFile::copy(MakeScore("a.enf").ToQString(), (AutosaveFolder() + "1.enf").ToQString());
    QFile::copy(MakeFile("b.enf", "ENF damaged").ToQString(), (AutosaveFolder() + "2.enf").ToQString());
    QFile::copy(PathOf("a.enf").ToQString(), (AutosaveFolder() + "3.enf").ToQString());
    replies = {Press(QDialogButtonBox::No)};
    RunUntilAnswered();
    EXPECT_EQ(ListAutosaves().size(), 2);

    replies = {Press(QDialogButtonBox::Yes), Press(QDialogButtonBox::Ok), Press(QDialogButtonBox::No)};
    RunUntilAnswered();
    EXPECT_EQ(CountWindows(), 1);
    EXPECT_THAT(ListAutosaves("Damaged"), testing::ElementsAre(QStringLiteral("2.enf")));
}

TEST_F(Recovery, TheRuleSaysWhatCounts)
{
    using namespace app_setting;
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
    qputenv("TEMP", own.path().toUtf8());
    EXPECT_EQ(AutosaveFolder().ToQString(), own.filePath(QStringLiteral("Autosave/")));
    QFile::setPermissions(own.path(), QFile::permissions(own.path()) | QFile::WriteOther);
    EXPECT_FALSE(AutosaveFolder().ToQString().startsWith(own.path()));
    qunsetenv("TEMP");
}

} // namespace vx
