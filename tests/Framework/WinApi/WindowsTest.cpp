/*
 * Checks the functions that answer window questions for plain Qt widgets: style and id, relatives,
 * cursors, the active window and paths. Windows and controls are treated differently, since a
 * window's style follows the widget's state while a control's style is a stored value. The type
 * tag set with a control's id also counts: a child tagged as a view passes as a window.
 */
#include "Framework/GuiTest.h"

#include "Framework/WinApi/Compatibility.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/Cursor.h"
#include "Framework/Windows/WindowConstants.h"

#include <QApplication>
#include <QLineEdit>

#include <cstring>
#include <string>

using namespace vx;

using WindowsTest = GuiTest;

TEST_F(WindowsTest, StylesFollowTheWindowAndStayWithControls)
{
    QWidget window(nullptr, Qt::Window | Qt::WindowTitleHint | Qt::WindowMinMaxButtonsHint | Qt::CustomizeWindowHint);
    window.show();
    const uint32_t framed =
        style::SizeFrame | style::Caption | style::MinimizeBox | style::MaximizeBox | style::Visible;
    EXPECT_EQ(GetWindowLongValue(&window, StyleIndex), framed);
    // Returns the former style but changes nothing: the 1 is dropped, as the next read shows.
    EXPECT_EQ(SetWindowLongA(&window, StyleIndex, 1), framed);
    EXPECT_EQ(GetWindowLongValue(&window, StyleIndex), framed);
    window.setProperty("WPID", 12); // a window's id does not make it a control
    EXPECT_EQ(SetWindowLongA(&window, IdIndex, 13), 0u);
    EXPECT_TRUE(IsWindowWidget(&window));

    QLineEdit control(&window);
    SetControlIdProperty(&control, {5, tag::Edit});
    // Until a style is stored, a control reports style::Child as its former one.
    EXPECT_EQ(SetWindowLongA(&control, StyleIndex, 0x50000004), style::Child);
    EXPECT_EQ(GetWindowLongValue(&control, StyleIndex), 0x50000004u);
    // Changing the id hands back the old 5 and leaves the type tag as it was.
    EXPECT_EQ(SetWindowLongA(&control, IdIndex, 6), 5u);
    EXPECT_EQ(ReadControlId(&control), (ControlID{6, tag::Edit}));
    SetControlIdProperty(&control, {5, tag::View});
    EXPECT_TRUE(IsWindowWidget(&control));
}

TEST_F(WindowsTest, RelativesSkipWhatIsNoWidget)
{
    QWidget window;
    QWidget first(&window);
    // A plain QObject sits among the window's children, so stepping between first and last has to
    // pass over it, in both directions.
    QObject between(&window);
    QWidget last(&window);
    EXPECT_EQ(GetWindow(&window, WindowRelation::FirstChild), &first);
    EXPECT_EQ(GetWindow(&first, WindowRelation::Next), &last);
    EXPECT_EQ(GetWindow(&last, WindowRelation::Next), nullptr);
    EXPECT_EQ(GetWindow(&last, WindowRelation::Previous), &first);
    EXPECT_EQ(GetWindow(&window, WindowRelation::Next), nullptr);
}

TEST_F(WindowsTest, CursorsAreFoundByNumber)
{
    ASSERT_NE(LoadCursorById(32645), nullptr);
    EXPECT_EQ(LoadCursorById(32645), LoadCursorById(32645));
    EXPECT_EQ(LoadCursorById(32645)->GetQCursor().shape(), Qt::SizeVerCursor);
    EXPECT_EQ(LoadCursorById(1), nullptr);
    ClearCursorCache();
}

TEST_F(WindowsTest, ADialogThatHasEndedIsNoLongerTheActiveWindow)
{
    QWidget window;
    QWidget dialog(&window, Qt::Dialog);
    window.show();
    dialog.show();
    QApplication::setActiveWindow(&dialog);
    EXPECT_EQ(GetActiveWindow(), &dialog);
    EXPECT_EQ(GetLastActivePopup(&window), nullptr);
    dialog.hide();
    QApplication::setActiveWindow(&dialog); // as under X11, until another window is chosen
    // The hidden dialog was just made Qt's active window again, so the answer has to be its parent
    // instead.
    EXPECT_EQ(GetActiveWindow(), &window);
}

TEST_F(WindowsTest, ALongPathIsCutToItsBuffer)
{
    // Of 290 characters 259 are kept, which with the closing zero makes 260, though this buffer
    // has room for 300.
    char path[300] = {};
    EXPECT_TRUE(SHGetPathFromIDListA(std::string(290, 'a').c_str(), path));
    EXPECT_EQ(std::strlen(path), 259u);
    EXPECT_FALSE(SHGetPathFromIDListA(nullptr, path));
}
