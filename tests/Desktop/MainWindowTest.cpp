// The main window: how document windows stand in it, what it shows of them, and what is the same after a restart.

#include "Desktop/DrawingsTest.h"
#include "Framework/Controls/StatusBarMac.h"

#include <QMenuBar>
#include <QStatusBar>
#include <QTabBar>

namespace vx {

namespace {

class MainWindow : public DrawingsTest
{
protected:
    // Gives the document area exactly this size by adding what the main window needs around it.
    // The layout need not follow at once, hence the wait. A failed ASSERT leaves only this helper,
    // not the test that called it.
    void GiveAreaSize(int width, int height)
    {
        const QSize others = Frame().size() - Area().size();
        Frame().resize(QSize(width, height) + others);
        ASSERT_TRUE(QTest::qWaitFor([&] { return Area().size() == QSize(width, height); }));
    }

    // The rectangles come in the order of subWindowList(), which by default is the order of
    // creation, not of stacking.
    QList<QRect> Places()
    {
        QList<QRect> places;
        for (const QMdiSubWindow* window : Area().subWindowList())
            places.append(window->geometry());
        return places;
    }
};

} // namespace

TEST_F(MainWindow, AKeyFindsItsCommandWhenQtHasMissedThatTheWindowIsActive)
{
    Start();
    {
        // This second top-level window takes the activation and is destroyed at the end of the
        // block. Without a window manager nobody hands the activation back, so Qt is left with no
        // focus window at all.
        QWidget passing;
        passing.show();
        WaitUntilActive(passing);
    }
    ASSERT_TRUE(QTest::qWaitFor([] { return QGuiApplication::focusWindow() == nullptr; }));
    // The key goes to the native window, since no widget can be counted on to have the focus. The
    // two documents are the new drawing that Start begins with and the one made by Ctrl+N.
    QTest::keyClick(Frame().windowHandle(), Qt::Key_N, Qt::ControlModifier);
    EXPECT_EQ(Documents().size(), 2u);
}

TEST_F(MainWindow, ArrangementAndTabsComeBack)
{
    const std::vector<CString> files{MakeFile("first.drawing"), MakeFile("second.DRAWING")};
    Start(files);
    GiveAreaSize(900, 600);
    // Two windows share 900 by 600: side by side each is 900 / 2 = 450 wide, stacked each is 600 /
    // 2 = 300 high.
    EXPECT_EQ(Places(), (QList<QRect>{{0, 0, 450, 600}, {450, 0, 450, 600}}));

    Run(commands::StackWindows);
    EXPECT_EQ(Places(), (QList<QRect>{{0, 0, 900, 300}, {0, 300, 900, 300}}));
    ASSERT_TRUE(Quit());
    // Stop has to come before the next Start, which builds the new application object before it
    // lets go of the old one. Preferences are cleared only in the fixture's constructor, so what
    // one run stores is there for the next.
    Stop();

    Start(files);
    GiveAreaSize(900, 600);
    EXPECT_EQ(Places(), (QList<QRect>{{0, 0, 900, 300}, {0, 300, 900, 300}}));
    Run(commands::TabbedView);
    ASSERT_TRUE(Quit());
    Stop();

    Start(files);
    EXPECT_TRUE(Area().IsTabbedView());
    Run(commands::CascadeWindows);
    EXPECT_FALSE(Area().IsTabbedView());
    EXPECT_TRUE(GetAcceleratorManager().FindAction(commands::CascadeWindows)->isChecked());
    EXPECT_FALSE(GetAcceleratorManager().FindAction(commands::StackWindows)->isChecked());
}

TEST_F(MainWindow, TheOthersTakeTheRoomOfAClosedWindow)
{
    Start({MakeFile("a.drawing"), MakeFile("b.drawing"), MakeFile("c.drawing")});
    GiveAreaSize(900, 600);
    // Pending events run before the places are read, so that the windows have settled.
    const auto close = [this] {
        Run(commands::Close);
        QCoreApplication::processEvents();
        return Places();
    };
    // Three windows become two of 900 / 2 = 450, then a single one with the whole area.
    EXPECT_EQ(close(), (QList<QRect>{{0, 0, 450, 600}, {450, 0, 450, 600}}));
    EXPECT_EQ(close(), (QList<QRect>{{0, 0, 900, 600}}));

    // The window of d is in front and is the one closed. The one that was moved by hand keeps its
    // rectangle instead of growing to 900 by 600 again.
    application->OpenDocumentPath(MakeFile("d.drawing"));
    const QRect moved(20, 30, 400, 500);
    Area().subWindowList().first()->setGeometry(moved);
    EXPECT_EQ(close(), QList<QRect>{moved}) << "where the user has put it";
}

TEST_F(MainWindow, ClosedWindowsThatStoodAboveEachOtherStayAway)
{
    Start({MakeFile("a.drawing"), MakeFile("b.drawing"), MakeFile("c.drawing")});
    Area().PlaceAbove(*Area().subWindowList()[0], *Area().subWindowList()[1]);
    // The list shrinks with each close, so index 0 means a the first time and b the second: the
    // two windows that were placed one above the other.
    Document(0).OnCloseDocument();
    Document(0).OnCloseDocument();
    QCoreApplication::processEvents();
    EXPECT_EQ(Area().subWindowList().size(), 1);
    // A document window that has lost its parent would be a top-level window of its own, so those
    // are searched for visible ones.
    for (const QWidget* window : QApplication::topLevelWidgets())
        EXPECT_FALSE(window->isVisible() && qobject_cast<const QMdiSubWindow*>(window) != nullptr);
}

TEST_F(MainWindow, TabsFillTheAreaWhicheverOfThemIsClosed)
{
    Start({MakeFile("a.drawing"), MakeFile("b.drawing"), MakeFile("c.drawing"), MakeFile("d.drawing")});
    GiveAreaSize(900, 600);
    Run(commands::TabbedView);
    auto& tabs = *Area().findChild<QTabBar*>();
    // Checks that the tab bar and the area name the same window in front, and that it is visible,
    // maximised and fills the viewport. The trace adds the expected title to a failure, as the
    // calls are many.
    const auto expectInFront = [&](const char* title) {
        SCOPED_TRACE(title);
        QCoreApplication::processEvents();
        const QMdiSubWindow* front = Area().currentSubWindow();
        ASSERT_NE(front, nullptr);
        EXPECT_EQ(front->windowTitle(), QLatin1String(title));
        EXPECT_EQ(tabs.tabText(tabs.currentIndex()), QLatin1String(title));
        EXPECT_TRUE(front->isVisible() && front->widget()->isVisible());
        EXPECT_EQ(front->geometry(), Area().viewport()->rect());
        EXPECT_TRUE(front->isMaximized());
    };
    // Only a is modified, so it is the one document that raises a question when closed.
    Document(0).SetModified(true);
    tabs.setCurrentIndex(1);
    expectInFront("b");

    // Cancel keeps a open, but being asked about has brought it to the front, where b was.
    Answer({QMessageBox::Cancel});
    emit tabs.tabCloseRequested(0);
    expectInFront("a");
    tabs.setCurrentIndex(2);
    expectInFront("c");
    // Quitting asks about a as well and brings it forward from behind c. The Cancel makes close()
    // return false.
    EXPECT_FALSE(Quit({QMessageBox::Cancel}));
    expectInFront("a");

    // From here the tabs shrink. Closing a leaves b in front, closing b brings c, and once d, now
    // at index 1, is closed by the command, c is in front again.
    tabs.setCurrentIndex(1);
    Answer({QMessageBox::No});
    emit tabs.tabCloseRequested(0);
    expectInFront("b");
    emit tabs.tabCloseRequested(0);
    expectInFront("c");
    tabs.setCurrentIndex(1);
    expectInFront("d");
    Run(commands::Close);
    expectInFront("c");
}

TEST_F(MainWindow, AnotherDocumentComesAsLargeAsTheOneInFront)
{
    // A new window takes over the state of the active one: b opens maximised behind a maximised a,
    // while c opens at ordinary size once the windows stand side by side.
    Start({MakeFile("a.drawing")});
    Area().activeSubWindow()->showMaximized();
    const auto openAndTell = [this](const char* name) {
        application->OpenDocumentPath(MakeFile(name));
        QCoreApplication::processEvents();
        return Area().activeSubWindow()->isMaximized();
    };
    EXPECT_TRUE(openAndTell("b.drawing"));
    Run(commands::WindowsSideBySide);
    EXPECT_FALSE(openAndTell("c.drawing"));
}

TEST_F(MainWindow, KeysGoFromOneDocumentToTheNext)
{
    Start({MakeFile("a.drawing"), MakeFile("b.drawing"), MakeFile("c.drawing")});
    const auto pressAndTell = [this](Qt::KeyboardModifiers keys) {
        // The focus widget is looked up for each press, because the focus moves along with the
        // active document. The start is c, opened last, so the first Ctrl+Tab wraps round to a.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab, keys);
        return Area().activeSubWindow()->windowTitle();
    };
    EXPECT_EQ(pressAndTell(Qt::ControlModifier), QStringLiteral("a"));
    EXPECT_EQ(pressAndTell(Qt::ControlModifier), QStringLiteral("b"));
    EXPECT_EQ(pressAndTell(Qt::ControlModifier | Qt::ShiftModifier), QStringLiteral("a"));
}

TEST_F(MainWindow, ShowsTitleAndStatusBarOfTheActiveDocument)
{
    // The file opened last is the active one. Each document frame has a status bar of its own, and
    // only that of the active document is visible.
    Start({MakeFile("one.drawing", 1), MakeFile("many.drawing", 7)});
    CStatusBarMac* former = FrameOf(Document(0)).FindStatusBar();
    CStatusBarMac* current = FrameOf(Document(1)).FindStatusBar();
    EXPECT_TRUE(current->isVisible());
    EXPECT_FALSE(former->isVisible());
    EXPECT_EQ(Frame().windowTitle(), QStringLiteral("many - Vexmora 64 Folio Edition"));

    current->SetSearchText("beam");
    Area().setActiveSubWindow(Area().subWindowList().first());
    EXPECT_TRUE(former->isVisible());
    EXPECT_FALSE(current->isVisible());
    EXPECT_EQ(former->GetSearchText(), "beam") << "what the user types stays as the documents change";
    EXPECT_EQ(Frame().windowTitle(), QStringLiteral("one - Vexmora 64 Folio Edition"));

    // A maximised document window adds its title by itself
    Area().activeSubWindow()->showMaximized();
    EXPECT_EQ(Frame().windowTitle(), QStringLiteral("Vexmora 64 Folio Edition - [one]"));
    Run(commands::TabbedView);
    EXPECT_EQ(Frame().windowTitle(), QStringLiteral("one - Vexmora 64 Folio Edition"));

    // The same line twice closes both: with the first document gone, index 0 means the second one.
    // The title then names no document.
    FrameOf(Document(0)).DestroyWindow();
    FrameOf(Document(0)).DestroyWindow();
    EXPECT_EQ(Frame().windowTitle(), QStringLiteral("Vexmora 64 Folio Edition"));
}

TEST_F(MainWindow, IdleTimeShowsTheFramesThatWaitForIt)
{
    Start({MakeFile("a.drawing")});
    CFrameWnd& frame = FrameOf(Document());
    // The frame is hidden, with a request in showDelay to be shown later. OnIdle(1) leaves it
    // alone, while OnIdle(0) shows it and resets showDelay, so the request is carried out once.
    frame.ShowWindow(show::Hide);
    frame.showDelay = show::Normal;
    EXPECT_FALSE(application->OnIdle(1));
    EXPECT_FALSE(frame.IsVisible());
    EXPECT_TRUE(application->OnIdle(0));
    EXPECT_TRUE(frame.IsVisible());
    EXPECT_EQ(frame.showDelay, show::AsAppropriate);
}

TEST_F(MainWindow, CtrlQEndsTheProgram)
{
    // This test does without Start, because it needs Execute to run the event loop and return. The
    // argument variables are declared before the program and so outlive it.
    QCoreApplication::setOrganizationName(QStringLiteral("Vexmora"));
    char name[] = "drawings";
    char* arguments[] = {name, nullptr};
    int count = 1;
    CDrawingApp program(count, arguments);
    // The timer is set before Execute but fires only in its event loop, when the frame is there to
    // take the key.
    QTimer::singleShot(0, [&program] {
        WaitUntilActive(program.GetFrame());
        QTest::keyClick(&program.GetFrame(), Qt::Key_Q, Qt::ControlModifier);
    });
    EXPECT_EQ(program.Execute(), 0);
}

} // namespace vx
