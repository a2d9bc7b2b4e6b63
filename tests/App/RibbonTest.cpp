/*
 * Starts the program for each test, drives it through its main frame and checks the ribbon, the
 * tool search field in the status bar, and what document windows do to focus, prompts and visible
 * bars. Input comes as commands, key and mouse events or direct calls to the frame and its window
 * area, followed by Settle where the result comes later. The fixture turns the tabs into one
 * string and the search popup into a list of command ids, so that expectations compare plain
 * values. Both are read from live widgets, hence a check reflects whichever document and popup are
 * current at that moment.
 */
#include "App/ProgramTest.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/FormCheck.h"
#include "Framework/ShellServices.h"
#include "Resources/Commands.h"
#include "UI/Controls/ToolSearchModel.h"
#include "UI/Controls/ToolSearchWidget.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/Ribbon/BlueTabBar.h"
#include "UI/Theme/Theme.h"

#include <QAbstractItemView>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMenuBar>
#include <QSpinBox>
#include <QStatusBar>
#include <QTabBar>

#include <set>

namespace vx {

// The helpers look their widgets up anew at each call and dereference them unchecked, so Start has
// to run first. A reference kept from one of them must not outlive the window or bar that owns the
// widget.
class Ribbon : public ProgramTest
{
protected:
    CBlueTabBar& GetRibbon() const { return *app->GetFrame()->GetBlueTabBar(); }

    /// Its tabs: the current one in brackets, a disabled one as "-".
    std::string DescribeTabs() const
    {
        const QTabBar& tabs = *GetRibbon().findChild<QTabBar*>();
        QStringList words;
        for (int tab = 0; tab < tabs.count(); ++tab) {
            // Five characters tell the tabs apart, and a longer label may end in a space. "Input
            // [Note ] Tools Playb -" thus means that the second tab is current and the last one
            // disabled.
            const QString word = tabs.isTabEnabled(tab) ? tabs.tabText(tab).left(5) : QStringLiteral("-");
            words << (tab == tabs.currentIndex() ? QStringLiteral("[%1]").arg(word) : word);
        }
        return words.join(u' ').toStdString();
    }

    CToolSearchWidget& GetSearchField() const { return *app->GetFrame()->statusBar()->findChild<CToolSearchWidget*>(); }

    // Types the words into the field and returns the ids in the order of the rows, so a position
    // in the result is also a row of the list. The popup has to be open as soon as setText
    // returns, for nothing waits here.
    std::vector<CommandId> Search(const char* words) const
    {
        GetSearchField().setText(QString::fromUtf8(words));
        std::vector<CommandId> found;
        // The cast gives null both without a popup and for one that is not an item view; the
        // result is then empty.
        if (const auto* list = qobject_cast<QAbstractItemView*>(QApplication::activePopupWidget()))
            for (int row = 0; row < list->model()->rowCount(); ++row)
                found.push_back(list->model()->index(row, 0).data(CToolSearchModel::CommandRole).toUInt());
        return found;
    }
};

TEST_F(Ribbon, FollowsTheActiveWindow)
{
    Start();
    EXPECT_EQ(DescribeTabs(), "[Input] - - - -");
    CVexmora4Doc* score = Open(MakeScore("a.enf"));
    EXPECT_EQ(DescribeTabs(), "Input [Note ] Tools Playb -");
    // A score saved as MIDI gives a second kind of document, for which the two tabs between Input
    // and Playback are disabled.
    ASSERT_TRUE(score->SaveInFormat(PathOf("a.mid"), SaveFormat::MidiFormat1, true));
    Open(PathOf("a.mid"));
    EXPECT_EQ(DescribeTabs(), "Input - - [Playb] -");
    // A page whose tab is disabled cannot be shown: the request leaves Playback current.
    GetRibbon().ShowTab(ribbon_page::Tools);
    EXPECT_EQ(DescribeTabs(), "Input - - [Playb] -");
    // With the MIDI window gone the score is active again, and its own tabs and current page have
    // to come back.
    Run(commands::Close);
    EXPECT_EQ(DescribeTabs(), "Input [Note ] Tools Playb -");

    // As when a dialog comes and goes
    GetRibbon().ShowTab(ribbon_page::Tools);
    // A null window stands for the moment when no document is active. The page chosen by hand,
    // Tools, must survive this instead of falling back to the note page.
    app->GetFrame()->OnSubWindowActivated(nullptr);
    app->GetFrame()->OnSubWindowActivated(app->GetFrame()->GetMdiArea()->currentSubWindow());
    EXPECT_EQ(DescribeTabs(), "Input Note  [Tools] Playb -");

    app->GetFrame()->SetViewMode(CMainFrame::ViewMode::PrintPreview);
    app->GetFrame()->SetViewMode(CMainFrame::ViewMode::Score);
    EXPECT_EQ(DescribeTabs(), "Input - - - - [Print]");
    Run(commands::Close);
    EXPECT_EQ(DescribeTabs(), "[Input] - - - -");
}

TEST_F(Ribbon, EveryButtonHasPicturesOfItsOwnAndAToolTip)
{
    Start();
    for (const RibbonPage& page : ListRibbonPages()) {
        // The set is made anew for each page: a picture may recur on another page, but not twice
        // on the same one.
        std::set<QByteArray> pictures;
        for (const std::vector<CommandId>& group : page.groups)
            for (const CommandId command : group) {
                SCOPED_TRACE(command);
                EXPECT_FALSE(GetRibbon().FindButton(page.kind, int(command))->toolTip().isEmpty());
                const ImageId image = GetCurrentTheme().GetCommandImage(command, VisualState::Normal);
                // Zero means that the theme has no picture for the command. Going on would look up
                // a file for an image that does not exist.
                ASSERT_NE(image, 0u);
                // Compares the bytes of the files, not their ids, so two ids with identical
                // pictures fail as well. insert reports false in its second member when the
                // content was there already.
                EXPECT_TRUE(pictures.insert(Contents(FindResourcePath(ResourcePathTable::Images, image))).second);
            }
    }
}

TEST_F(Ribbon, EveryControlAroundAScoreHasAName)
{
    Start({MakeScore("a.enf")});
    // A maximised window is brought back to normal first, so that the size set next is the one it
    // really has.
    app->GetFrame()->showNormal();
    app->GetFrame()->resize(900, 600); // needs the arrows, too
    Settle();
    // Hidden buttons are excused, whereas the spin boxes below need a name even while they are
    // hidden.
    for (CVXToolBtn* button : app->GetFrame()->findChildren<CVXToolBtn*>())
        EXPECT_FALSE(button->isVisible() && IsNameless(*button))
            << button->objectName().toStdString() << button->GetCommand();
    EXPECT_FALSE(IsNameless(GetSearchField()));
    for (QSpinBox* field : app->GetFrame()->findChildren<QSpinBox*>())
        EXPECT_FALSE(IsNameless(*field));
}

TEST_F(Ribbon, ArrowsScrollARowThatDoesNotFit)
{
    Start({MakeScore("a.enf")});
    QWidget& page = *GetRibbon().GetPage(ribbon_page::NoteEditor);
    auto& right = Find<QToolButton>(page, "rightButton");
    // Serves as the probe for the end of the row: out of sight before scrolling, in full view
    // after it.
    const CVXToolBtn& last = *GetRibbon().FindButton(ribbon_page::NoteEditor, commands::NextPage);
    app->GetFrame()->showNormal();
    app->GetFrame()->resize(900, 600);
    Settle();
    ASSERT_TRUE(right.isVisible());
    EXPECT_TRUE(last.visibleRegion().isEmpty());
    // More clicks than the row should need, so that clicking on at its end is tried as well.
    for (int click = 0; click < 50; ++click)
        right.click();
    // Equal rectangles mean that the button is entirely in view; one cut off at the edge would
    // fail.
    EXPECT_EQ(last.visibleRegion().boundingRect(), last.rect());

    // At this width the row fits, so the arrow has to go away again.
    app->GetFrame()->resize(2000, 600);
    Settle();
    EXPECT_FALSE(right.isVisible());
}

TEST_F(Ribbon, ToolsAreFoundByTheirPhrases)
{
    Start({MakeScore("a.enf")});
    EXPECT_EQ(Search("sharp").size(), 9u);
    // ElementsAre demands exactly these hits in this order, so a surplus hit fails too. Contains,
    // as for the treble clef below, allows others beside it.
    EXPECT_THAT(Search("parenthesis"), testing::ElementsAre(commands::PaletteParenthesis));
    EXPECT_GT(Search("PALETTE").size(), 100u) << "whichever letters are large";
    EXPECT_THAT(Search("1/4"), testing::ElementsAre(commands::PaletteNoteQuarter, commands::PaletteRestQuarter));
    EXPECT_EQ(Search("quarter")[1], commands::PaletteRestQuarter);
    EXPECT_THAT(Search("bowing up"), testing::ElementsAre(commands::PaletteUpBow));
    EXPECT_THAT(Search("Turn"), testing::ElementsAre(commands::PaletteTurn));
    EXPECT_THAT(Search("slur"), testing::ElementsAre(commands::PaletteSlur));
    EXPECT_THAT(Search("treble clef"), testing::Contains(commands::PaletteTrebleClef));
    // Other phrases that hold the same letters come earlier in the table.
    for (const auto& [typed, best] : {std::pair("coda", commands::PaletteCoda),
                                      {"Multiple-", commands::PaletteMultiMeasureRest},
                                      {"multi", commands::PaletteMultipleTie},
                                      {"ff", commands::PaletteDynamicFf},
                                      {"chord", commands::PaletteGuitarChord},
                                      {"key signature", commands::PaletteKeyNatural},
                                      {"beam", commands::AutoBeaming},
                                      {"page break", commands::PropertiesTool},
                                      {"whole rest", commands::PaletteRestWhole},
                                      {"double whole note", commands::PaletteNoteBreve},
                                      {"format", commands::FormatScore},
                                      {"c", commands::PaletteCommonTime}}) {
        SCOPED_TRACE(typed);
        EXPECT_EQ(Search(typed).front(), best);
        const auto* list = qobject_cast<QAbstractItemView*>(QApplication::activePopupWidget());
        // The best hit must also be the current row, since Return acts on the current one.
        EXPECT_EQ(list->currentIndex().row(), 0);
    }

    // Reads the popup that is open now, so a Search has to come right before it.
    const auto nameOfFirst = [] {
        const auto* list = qobject_cast<QAbstractItemView*>(QApplication::activePopupWidget());
        return list->model()->index(0, 0).data().toString();
    };
    EXPECT_EQ(Search("grace").front(), commands::PaletteAcciaccatura);
    EXPECT_EQ(nameOfFirst(), QLatin1String("Acciaccatura (for eighth notes)"));
    // The name shown depends on the note value in use: once the eighth note is chosen, the same
    // search gives the shorter name.
    Run(commands::PaletteNote8th);
    Search("grace");
    EXPECT_EQ(nameOfFirst(), QLatin1String("Acciaccatura"));

    Search("multiple-measure");
    // Return goes to the popup, which holds the keyboard while it is open, and runs the first hit.
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
    Settle();
    // The digit is sent to whatever has the focus after the command, as if the user typed on
    // without a click. A count of 8 shows that the focus went to the field for the number.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_8);
    EXPECT_EQ(Palette().customValues.measureCount, 8) << "its number can be typed at once";
    WaitForClearButton(GetSearchField());
}

TEST_F(Ribbon, TabAndEscLeadFromTheSearchBackToTheDocument)
{
    Start({MakeScore("a.enf")});
    app->GetFrame()->activateWindow();
    const QWidget* document = app->GetFrame()->GetMdiArea()->currentSubWindow();
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Escape}) {
        // Three keys with the list open and closed make six cases, since the key reaches the popup
        // in one state and the field itself in the other.
        for (const bool isListOpen : {true, false}) {
            Run(commands::FocusToolSearch);
            ASSERT_TRUE(GetSearchField().hasFocus());
            // The command does more than move the focus: it opens the list too, even before a word
            // is typed.
            QWidget* list = QApplication::activePopupWidget();
            ASSERT_NE(list, nullptr);
            if (!isListOpen)
                list->hide();
            QTest::keyClick(isListOpen ? list : &GetSearchField(), key);
            EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
            // Having lost the focus altogether fails as well, as isAncestorOf is false for null.
            EXPECT_TRUE(document->isAncestorOf(QApplication::focusWidget())) << key;
        }
    }
}

TEST_F(Ribbon, ShiftClosesTheOpenListSinceTheFirstClickBesideItIsLost)
{
    Start({MakeScore("a.enf")});
    app->GetFrame()->activateWindow();
    Run(commands::FocusToolSearch);
    ASSERT_NE(QApplication::activePopupWidget(), nullptr);
    // Pressed but not released, as when a capital letter is about to be typed. The letter that
    // follows must open the list again, and the release at the end keeps the key from staying
    // down.
    QTest::keyPress(QApplication::activePopupWidget(), Qt::Key_Shift, Qt::ShiftModifier);
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    QTest::keyClick(&GetSearchField(), 'S', Qt::ShiftModifier);
    EXPECT_NE(QApplication::activePopupWidget(), nullptr);
    QTest::keyRelease(&GetSearchField(), Qt::Key_Shift);
}

TEST_F(Ribbon, AFoundCommandMayCloseTheWindowThatItWasFoundIn)
{
    Start({MakeScore("a.enf")});
    const std::vector<CommandId> found = Search("close");
    WaitForClearButton(GetSearchField());
    auto* list = qobject_cast<QAbstractItemView*>(QApplication::activePopupWidget());
    // Search keeps the order of the rows, so the distance from the beginning is the row to select.
    const auto row = std::find(found.begin(), found.end(), commands::Close) - found.begin();
    list->setCurrentIndex(list->model()->index(int(row), 0));
    // A QPointer turns null when its object is deleted, so it can be asked after the command has
    // run. The list still works with the field while it handles Return; the window may therefore
    // close, but the field must not be destroyed within that key press.
    const QPointer<CToolSearchWidget> field = &GetSearchField();
    QTest::keyClick(list, Qt::Key_Return);
    EXPECT_FALSE(field.isNull()) << "Its list is not done with it.";
    Settle();
    EXPECT_EQ(CountWindows(), 0);
}

TEST_F(Ribbon, EachCommandOfTheMenusIsFoundByItsText)
{
    Start();
    for (const UiLanguage language : {UiLanguage::English, UiLanguage::German}) {
        // The language is set ahead of the new start, so that the program comes up in it.
        LanguageManager::SetUiLanguage(language);
        Start({MakeScore("a.enf")});
        Search("");
        QStringList lost;
        // A std::function with a name of its own, because the lambda calls itself for submenus.
        const std::function<void(const QMenu&)> lookIn = [&](const QMenu& menu) {
            for (const QAction* action : menu.actions()) {
                if (action->menu() != nullptr) {
                    lookIn(*action->menu());
                    continue;
                }
                const auto* command = qobject_cast<const VXQtAction*>(action);
                // Strips what belongs to the menu and not to the name: "&Save As...\tCtrl+S"
                // becomes "Save As".
                const QString text = action->text().remove(u'&').section(u'\t', 0, 0).remove(QStringLiteral("..."));
                // Separators and other plain actions have no command id and give null here. The
                // entry for a recent file is exempt too.
                if (command == nullptr || command->GetCommandId() == commands::RecentFile1)
                    continue;
                const std::vector<CommandId> found = Search(text.toUtf8());
                // The command must be among the hits once, neither missing nor listed twice; other
                // commands may be found beside it.
                if (std::count(found.begin(), found.end(), CommandId(command->GetCommandId())) != 1)
                    lost.append(text);
            }
        };
        for (const QAction* menu : app->GetFrame()->menuBar()->actions())
            lookIn(*menu->menu());
        EXPECT_EQ(lost, QStringList());
        WaitForClearButton(GetSearchField());
    }
}

TEST_F(Ribbon, OneStatusBarShowsAndKeepsTheSearchTextAfterManySwitches)
{
    Start({MakeScore("a.enf")});
    Search("Turn");
    Open(MakeScore("b.enf"));
    // An even number of switches between two windows ends where it began, at b.enf, so that Close
    // removes this one and a.enf remains.
    for (int turn = 0; turn < 100; ++turn)
        app->GetFrame()->GetMdiArea()->activateNextSubWindow();
    Run(commands::Close);
    const QList<CStatusBarMac*> bars = app->GetFrame()->findChildren<CStatusBarMac*>();
    // Bars must neither pile up with the switches nor outlive their window.
    ASSERT_EQ(bars.size(), 1);
    EXPECT_TRUE(bars.front()->isVisible());
    EXPECT_STREQ(bars.front()->GetSearchText(), "Turn");
}

/// Hiding a widget moves the focus on, perhaps into another document.
class ActivatesWhenHidden : public QObject
{
public:
    // Neither the area nor the window is owned; both have to exist until the hiding has happened.
    ActivatesWhenHidden(QMdiArea& area, QMdiSubWindow* window) : area(area), window(window) {}

    bool eventFilter(QObject* hidden, QEvent* event) override
    {
        if (event->type() == QEvent::Hide) {
            // Taken off before the activation, which may hide the widget again and would otherwise
            // lead back here.
            hidden->removeEventFilter(this);
            area.setActiveSubWindow(window);
        }
        // False lets the event go on to the widget, so the hiding itself takes its usual course.
        return false;
    }

private:
    QMdiArea& area;
    QMdiSubWindow* window;
};

TEST_F(Ribbon, NoOtherDocumentGetsTheFocusOfAPageThatIsLeft)
{
    Start({MakeScore("a.enf")});
    const CVexmora4Doc* document = Open(MakeScore("b.enf"));
    app->GetFrame()->activateWindow();
    auto& tabs = *GetRibbon().findChild<QTabBar*>();
    const auto clickTab = [&] { QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(0).center()); };
    // There are two ways to leave the page: a click on the first tab and the print preview.
    for (const std::function<void()>& leave :
         {std::function<void()>(clickTab), {[] { Run(commands::PrintPreview); }}}) {
        GetRibbon().ShowTab(ribbon_page::Playback);
        auto& measure = *GetRibbon().GetPage(ribbon_page::Playback)->findChild<QSpinBox*>();
        // The focus has to be inside the page, or hiding it would move no focus and the test would
        // prove nothing.
        measure.setFocus();
        ASSERT_TRUE(measure.hasFocus());
        leave();
        EXPECT_FALSE(measure.isVisible());
        EXPECT_EQ(ActiveDocument(), document);
    }
}

TEST_F(Ribbon, NoWindowKeepsThePromptOfAButtonThatOpensAnother)
{
    Start();
    Open(MakeScore("a.enf"));
    // Asks the current frame at each call, so the same lambda reads the bar of a.enf first and
    // later, after the switch back, again.
    const auto message = [this] { return app->GetFrame()->GetCurrentFrame()->GetStatusBar()->GetMessage(); };
    const QString idle = message();
    GetAcceleratorManager().FindAction(commands::Recognition)->hover();
    EXPECT_NE(message(), idle);
    Open(MakeScore("b.enf"));
    // The prompt is cleared while b.enf is active, so the bar of a.enf does not learn of it by
    // being the current one. Coming back must still show the idle text.
    Shell().ShowCommandPrompt(0); // as the pointer leaves the button
    app->GetFrame()->GetMdiArea()->activatePreviousSubWindow();
    Settle();
    EXPECT_EQ(message(), idle);
}

TEST_F(Ribbon, ADocumentThatIsActivatedDuringASwitchKeepsItsStatusBar)
{
    Start({MakeScore("a.enf")});
    Open(MakeScore("b.enf"));
    Open(MakeScore("c.enf"));
    QMdiArea& area = *app->GetFrame()->GetMdiArea();
    // In order of creation: a.enf is 0, b.enf 1 and c.enf, the active one, 2.
    const QList<QMdiSubWindow*> windows = area.subWindowList();
    ActivatesWhenHidden activator(area, windows[0]);
    // Switching from c.enf to b.enf hides this bar, and in the middle of that the filter activates
    // a.enf. The inner switch has to win, and the outer one must not bring up the bar of b.enf
    // afterwards.
    app->GetFrame()->GetCurrentFrame()->FindStatusBar()->installEventFilter(&activator);
    area.setActiveSubWindow(windows[1]);
    ASSERT_EQ(area.activeSubWindow(), windows[0]);
    for (const CStatusBarMac* bar : app->GetFrame()->findChildren<CStatusBarMac*>())
        EXPECT_EQ(bar->isVisible(), bar == app->GetFrame()->GetCurrentFrame()->FindStatusBar());
}

TEST_F(Ribbon, AMaximisedDocumentLeavesItsRoomToTheNextOneWhenItCloses)
{
    Start({MakeScore("a.enf")});
    QMdiArea& area = *app->GetFrame()->GetMdiArea();
    area.activeSubWindow()->showMaximized();
    // The new document takes over the maximised state of the one before it; closing it has to hand
    // the state back.
    Open(MakeScore("b.enf"));
    ASSERT_TRUE(area.activeSubWindow()->isMaximized());
    area.activeSubWindow()->close();
    Settle();
    ASSERT_EQ(area.subWindowList().size(), 1);
    EXPECT_TRUE(area.activeSubWindow()->isMaximized());
}

} // namespace vx
