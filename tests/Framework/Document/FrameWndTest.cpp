/*
 * Checks the layout a frame gives its view and status bar, and what happens when the view cannot
 * be created. PlainFrame attaches itself to a plain widget and routes its resize events, so
 * resizing the widget lays the frame out anew.
 */
#include "Framework/Document/FrameWnd.h"
#include "Framework/AppTest.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/ScrView.h"

namespace vx {

namespace {

/// A frame in a window of its own.
class PlainFrame : public CFrameWnd
{
public:
    bool Open(const RuntimeClassRecord* viewClass)
    {
        AttachWidget(&window);
        RouteQtEvents({QEvent::Resize});
        CreateContext context;
        context.viewClass = viewClass;
        return CreateWindow("Frame", 0, CRect(0, 0, 400, 300), nullptr, &context);
    }
    // The frames are local variables of the tests, so the end of the window must not free them.
    void AfterDestroy() override {}

    QWidget window;
};

} // namespace

using FrameWndTest = AppTest;

TEST_F(FrameWndTest, AFrameGivesItsViewTheRoomAboveTheStatusBar)
{
    PlainFrame frame;
    ASSERT_TRUE(frame.Open(CScrView::ClassRecord()));
    frame.InitialUpdate(nullptr, true);
    const CWnd* view = frame.FindChildById(0xE900);
    EXPECT_EQ(view->GetWidget()->geometry(), QRect(0, 0, 400, 300));
    const CStatusBarMac* statusBar = frame.GetStatusBar();
    EXPECT_TRUE(statusBar->isVisible());
    EXPECT_EQ(statusBar->geometry(), QRect(0, 280, 385, 20));
    frame.window.resize(500, 400);
    // The status bar takes 20 at the bottom: 400 - 20 = 380.
    EXPECT_EQ(view->GetWidget()->geometry(), QRect(0, 0, 500, 380));
    frame.DestroyWindow();
}

TEST_F(FrameWndTest, AFrameWhoseViewCannotBeMadeFails)
{
    PlainFrame frame;
    EXPECT_FALSE(frame.Open(CView::ClassRecord()));
    // A frame whose creation failed halfway must still be destroyed without trouble.
    EXPECT_TRUE(frame.DestroyWindow());
}

} // namespace vx
