/*
 * Starts the program several times within one test and checks what passes from one run to the
 * next: the window, the settings, the start counter and a factory reset. Further tests cover files
 * from the command line or a drop, the keyboard in menus, the state a new score begins with, and
 * whether commands have an action. Stored values and `replies` have to be prepared before Start,
 * which reads the settings and may already open dialogs. A repeated Start replaces the running
 * program, so pointers into the earlier one must not be kept.
 */
#include "App/ProgramTest.h"
#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "Score/DocumentSettings.h"
#include "Score/ProgramSettings.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Ribbon/RibbonPages.h"

#include <QComboBox>
#include <QMenuBar>
#include <QMimeData>

#include <QLabel>

#include <set>

namespace vx {

using Starting = ProgramTest;

// Walks a menu with its submenus; the set swallows commands that occur in several places. Nothing
// guards against a shared menu that contains itself, which would recurse without end.
static void CollectCommands(const MenuItemDefinition& menu, std::set<CommandId>& commands)
{
    // Works on a copy, because the lookup of a shared menu overwrites the item with the shared
    // definition.
    MenuItemDefinition item = menu;
    if (menu.sharedMenu != 0)
        FindMenuDefinition(item, menu.sharedMenu);
    if (item.kind == MenuItemKind::Command)
        commands.insert(item.command);
    for (const MenuItemDefinition& below : item.items)
        CollectCommands(below, commands);
}

TEST_F(Starting, TheNextRunFindsWindowAndSettingsAsTheyWere)
{
    Start();
    EXPECT_TRUE(app->GetFrame()->isMaximized());
    EXPECT_TRUE(QFileInfo(AppDataFilePath().ToQString()).isDir());
    EXPECT_TRUE(QFileInfo::exists((app->GetString(app_setting::RecognitionFolder) + "/Chorale.tif").ToQString()));
    // The window starts maximized, so it is made normal first for the size to be its own.
    app->GetFrame()->showNormal();
    app->GetFrame()->resize(555, 444);
    Run(commands::TimeInTicks);
    app->SetBool(app_setting::RecognizePedals, true);
    // Closing the frame is what stores the window's state for the next Start.
    EXPECT_TRUE(app->GetFrame()->close());

    Start();
    EXPECT_EQ(app->GetFrame()->size(), QSize(555, 444));
    EXPECT_TRUE(ActionOf(commands::TimeInTicks).isChecked());
    EXPECT_FALSE(app->GetBool(app_setting::RecognizePedals)) << "it holds for one run";
    // The counter begins at 1 and goes up at each start, so it reads 3 after two of them.
    EXPECT_EQ(app->GetInt(app_setting::StartCount), 3);
}

TEST_F(Starting, TheAboutBoxGreetsAtTheFirstStartAndAtEachThousandth)
{
    const Reply isAboutBox = [](QWidget& window) {
        EXPECT_EQ(window.windowTitle(), QStringLiteral("About Vexmora 64 Folio Edition"));
        EXPECT_FALSE(Find<QLabel>(window, "aboutLogo").pixmap(Qt::ReturnByValue).isNull());
        Press(QDialogButtonBox::Ok)(window);
    };
    // Without this flag the fixture does not expect a greeting; the second Start below has no
    // replies left and must show no box.
    greetsAtFirstStart = true;
    replies = {isAboutBox};
    Start();
    EXPECT_TRUE(replies.empty());
    Start();

    // The next start raises the count to 1000. The congratulation comes first and the About box
    // after it, as the order of the replies demands.
    app->SetInt(app_setting::StartCount, 999);
    replies = {Press(QDialogButtonBox::Ok), isAboutBox};
    Start();
    EXPECT_TRUE(replies.empty());
    EXPECT_EQ(messages, QStringList(QStringLiteral("1000!\nCongratulations!")));
}

// The command only asks for confirmation; the reset itself takes place at the next start.
TEST_F(Starting, AFactoryResetHappensOnce)
{
    Start();
    Run(commands::TimeInTicks);
    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::FactoryReset);
    replies = {Press(QDialogButtonBox::Ok)}; // the language is asked for again
    // The counter tells whether the reset was repeated: a second one would give 2 again and not 3.
    // Only one reply is queued for both starts, so the language question may come just once.
    for (const int starts : {2, 3}) {
        Start();
        EXPECT_EQ(app->GetInt(app_setting::StartCount), starts);
        EXPECT_TRUE(ActionOf(commands::TimeInMeasures).isChecked());
    }
}

TEST_F(Starting, OpensTheFileOfTheCommandLineAndLogsWhereItIsTold)
{
    // The file already has contents, to show that a run replaces the log and does not append to
    // it.
    const CString log = MakeFile("log", "of the run before");
    // The name has an umlaut and a capitalized extension; the title must keep the one and lose the
    // other.
    Start({MakeScore("für Elise.ENF"), "--log-file=" + log});
    SetLogFile("");
    ASSERT_EQ(CountWindows(), 1);
    EXPECT_STREQ(ActiveDocument()->GetTitle(), "für Elise");
    EXPECT_TRUE(Contents(log).contains("für Elise"));
    EXPECT_FALSE(Contents(log).contains("before"));
}

TEST_F(Starting, DroppedFilesOpenInTheirOrderAndTheMenusFollow)
{
    Start();
    const int menusWithoutDocument = app->GetFrame()->menuBar()->actions().size();
    QMimeData data;
    // The web address between the two files must be passed over without a message and without
    // stopping the second file.
    data.setUrls({QUrl::fromLocalFile(MakeScore("a.enf").ToQString()), QUrl(QStringLiteral("https://example.org/")),
                  QUrl::fromLocalFile(MakeScore("b.enf").ToQString())});
    // A drop is preceded by a drag entering the window, as in Qt's own sequence, so both events
    // are sent.
    QDragEnterEvent enter({50, 50}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QDropEvent drop({50, 50}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(app->GetFrame(), &enter);
    QCoreApplication::sendEvent(app->GetFrame(), &drop);
    // The files are opened after the drop event has returned, hence the wait. The last one opened
    // is the active one.
    ASSERT_TRUE(QTest::qWaitFor([&] { return CountWindows() == 2; }, 60000));
    EXPECT_STREQ(ActiveDocument()->GetTitle(), "b");
    EXPECT_TRUE(messages.isEmpty());
    EXPECT_GT(app->GetFrame()->menuBar()->actions().size(), menusWithoutDocument);

    Run(commands::Close);
    Run(commands::Close);
    EXPECT_EQ(app->GetFrame()->menuBar()->actions().size(), menusWithoutDocument);
}

TEST_F(Starting, EscapeInAMenuGivesTheKeyboardBackToTheDocument)
{
    Start({MakeScore("a.enf")});
    QMenuBar& bar = *app->GetFrame()->menuBar();
    for (const int menu : {0, 2}) {
        QTest::mouseClick(&bar, Qt::LeftButton, {}, bar.actionGeometry(bar.actions()[menu]).center());
        // Has to stop the test on failure, since the next line sends a key to that popup.
        ASSERT_EQ(QApplication::activePopupWidget(), bar.actions()[menu]->menu());
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
        EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
        EXPECT_EQ(bar.activeAction(), nullptr) << "the next letters would go there";
    }
}

TEST_F(Starting, TheMiniConsoleComesBackWhereItWasOrElseBesideTheScore)
{
    Start();
    app->SetBool(app_setting::MiniConsoleVisible, true); // its place is unknown, as after a change of the screen
    Start({MakeScore("a.enf")});
    // Looks the console up at each call, because every Start makes a new frame.
    const auto console = [this]() -> QWidget& { return Find<QWidget>(*app->GetFrame(), "CVXMiniConsole"); };
    EXPECT_GT(console().x(), 500);
    console().move(50, 60);
    EXPECT_TRUE(app->GetFrame()->close());
    Start({MakeScore("b.enf")});
    EXPECT_EQ(console().pos(), QPoint(50, 60));
}

TEST_F(Starting, ANewScoreBeginsWithAutomaticSpacingAndWithoutATool)
{
    Start({MakeScore("a.enf")});
    EXPECT_TRUE(Palette().HasMode(editmode::AutoSpacing)) << "also in a score of yesterday";
    // Leaves AutoSpacing out, so that its presence later can only come from the new score.
    constexpr uint32_t Before = editmode::Delete | editmode::AutoBeaming;
    // The first argument selects the bits to change; with all of them selected the mode word
    // becomes exactly `Before`.
    Palette().SetModeBits(~0U, Before);

    replies = {Press(QDialogButtonBox::Cancel)};
    Run(commands::New);
    EXPECT_EQ(Palette().GetModeWord(), Before);

    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::New);
    // AutoBeaming, set above only as a bit, is gone together with the Delete tool.
    EXPECT_EQ(Palette().GetModeWord(), editmode::AutoSpacing);

    // Chosen through its command, AutoBeaming does carry over to the next new score.
    Run(commands::AutoBeaming);
    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::New);
    EXPECT_EQ(Palette().GetModeWord(), editmode::AutoSpacing | editmode::AutoBeaming);
}

TEST_F(Starting, ALetterInAnOpenMenuChoosesItsEntryAndIsNoKeyOfACommand)
{
    Start();
    Open(MakeScore("a.enf"));
    QWidget& main = *app->GetFrame()->GetWidget();
    // Shortcuts work only in the active window, so without this the letter could not reach the
    // competing command at all.
    QApplication::setActiveWindow(&main);
    int chosen = 0;
    QMenu menu(&main);
    menu.addAction(QStringLiteral("&Item"), [&] { ++chosen; }); // "I" alone chooses the barlines.
    // popup() returns at once, where exec() would block before the key is sent.
    menu.popup({});
    QTest::keyClick(&menu, Qt::Key_I);
    EXPECT_EQ(chosen, 1);
}

TEST_F(Starting, PreferencesReachNewScoresButNotOpenOnes)
{
    // Both preference dialogs have this control under the same id, so one helper can answer
    // either.
    const auto chooseNames = [](int index) {
        return [=](QWidget& window) {
            CWnd* box = CWnd::FromWidget(&window)->GetDialogItem(setting::PartNames);
            static_cast<QComboBox*>(box->GetWidget())->setCurrentIndex(index);
            Press(QDialogButtonBox::Ok)(window);
        };
    };
    Start({MakeScore("a.enf")});
    // Kept as a reference, as ActiveDocument() is another score after New.
    CVexmora4Doc& score = *ActiveDocument();

    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::DocumentPreferences);
    EXPECT_FALSE(score.IsModified()) << "a mere OK changes nothing";
    // The first reply answers the program's dialog and the second the document's. The open score
    // must end with PartNumbers, a new one with NamesOnly.
    replies = {chooseNames(setting::NamesOnly), chooseNames(setting::PartNumbers)};
    Run(commands::ProgramPreferences);
    Run(commands::DocumentPreferences);
    EXPECT_TRUE(score.IsModified());
    EXPECT_EQ(score.GetPageInt(setting::PartNames), setting::PartNumbers);
    replies = {Press(QDialogButtonBox::Ok)};
    Run(commands::New);
    EXPECT_EQ(ActiveDocument()->GetPageInt(setting::PartNames), setting::NamesOnly);
    EXPECT_EQ(app->GetPageInt(app_setting::FirstDynamicVelocity), 0);
}

TEST_F(Starting, SomeClassAnswersEachCommandOfTheMenusKeysAndRibbon)
{
    constexpr MenuBarId MenuBars[] = {128, 129, 130, 271, 20753};
    constexpr MenuId ContextMenus[] = {22502, 380, 847, 64754, 63577};
    // Nothing comes in from a keyboard.
    const std::set<CommandId> alwaysGrey = {
        commands::Record,       commands::RecordNewTrack,  commands::StepTimeRecording, commands::ExternalTimer,
        commands::SynchroStart, commands::RecordMetronome, commands::MidiEcho};
    std::set<CommandId> reachable;
    for (const MenuBarId bar : MenuBars)
        for (const MenuItemDefinition& menu : LoadMenuBar(bar))
            CollectCommands(menu, reachable);
    for (const MenuId id : ContextMenus) {
        MenuItemDefinition menu;
        ASSERT_TRUE(FindMenuDefinition(menu, id));
        CollectCommands(menu, reachable);
    }
    for (const RibbonPage& page : ListRibbonPages())
        for (const std::vector<CommandId>& group : page.groups)
            reachable.insert(group.begin(), group.end());
    for (const auto& [command, keys] : ListCommandKeys())
        reachable.insert(CommandId(command));

    Start();
    // Empty lists would let the loop below pass without checking anything.
    EXPECT_GT(reachable.size(), 300u);
    // Checks both directions: a command without an action fails unless it is listed as grey, and a
    // listed one fails as soon as it gets an action.
    for (const CommandId command : reachable)
        EXPECT_EQ(GetAcceleratorManager().FindAction(int(command)) == nullptr, alwaysGrey.count(command) != 0)
            << command;
}

} // namespace vx
