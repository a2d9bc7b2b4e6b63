/*
 * Opens splitter frames in an MDI area and checks their panes: sizes, moving up, joint scrolling
 * and the end of it all. OpenFrame builds a SplitFrame, whose CreateClientView either lets the
 * splitter make its own panes or sets up a given number of rows that the test fills with
 * CreatePaneView. Pane counts its living objects, so a test can tell after DestroyWindow whether
 * the views were deleted. The creation context in the fixture carries the view class and, where a
 * test sets one, the document.
 */
#include "Framework/Windows/SplitterWnd.h"

#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIChildWnd.h"
#include "Framework/Document/ScrView.h"
#include "Framework/Document/ViewTest.h"
#include "Framework/GuiTest.h"

#include <QMdiArea>
#include <QMdiSubWindow>
#include <QScrollBar>
#include <QSplitter>

namespace vx {

namespace {

int livingPanes = 0;

class Pane : public CScrView
{
    VX_CREATABLE_CLASS(Pane, CScrView)

public:
    Pane() { ++livingPanes; }
    ~Pane() override { --livingPanes; }
};

class SplitFrame : public CMDIChildWnd
{
public:
    bool CreateClientView(CreateContext* context) override
    {
        // The context is passed on just here, where the splitter creates its panes itself; with
        // CreateStatic they are still missing afterwards.
        return rows == 0 ? splitter.Create(this, {10, 10}, context, 0, CSplitterWnd::FirstPaneId)
                         : splitter.CreateStatic(this, rows, 1, 0, CSplitterWnd::FirstPaneId);
    }

    CSplitterWnd splitter;
    int rows = 0; ///< 0: as many as a splitter makes by itself
};

} // namespace

class SplitterWndTest : public GuiTest
{
protected:
    SplitterWndTest()
    {
        area.resize(600, 500);
        mainFrame.AttachWidget(&area);
        area.show();
        context.viewClass = Pane::ClassRecord();
    }

    SplitFrame* OpenFrame(int rows = 0)
    {
        auto* frame = new SplitFrame;
        frame->rows = rows;
        EXPECT_TRUE(frame->CreateSubWindow("", 0, CRect(0, 0, 400, 430), &mainFrame, &context));
        auto* subWindow = static_cast<QMdiSubWindow*>(frame->GetWidget());
        // Without a title bar and border the 400 x 400 pixels set below go to the content.
        subWindow->setWindowFlag(Qt::FramelessWindowHint);
        area.addSubWindow(subWindow);
        subWindow->setGeometry(0, 0, 400, 400);
        subWindow->show();
        QApplication::processEvents();
        return frame;
    }

    QMdiArea area;
    CWnd mainFrame;
    CreateContext context;
};

TEST_F(SplitterWndTest, OpensItsUpperPaneWhereItIsTold)
{
    SplitFrame* frame = OpenFrame();
    CSplitterWnd& splitter = frame->splitter;
    const auto sizes = [&] { return static_cast<QSplitter*>(splitter.GetWidget())->sizes(); };
    const int height = splitter.GetClientArea().Height();
    EXPECT_EQ(splitter.GetRowCount(), 2);
    EXPECT_EQ(splitter.GetColumnCount(), 1);
    // Two rows are there from the start, the upper one closed.
    EXPECT_EQ(sizes()[0], 0);
    EXPECT_EQ(splitter.GetPane(1, 0)->FindParentFrame(), frame);

    splitter.SetSplitPosition(height / 2);
    EXPECT_NEAR(splitter.GetFirstPaneHeight(), height / 2, 4) << "the bar takes a few pixels";
    splitter.SetSplitPosition(10 * height);
    // Ten times the height is cut down so that about a twentieth stays below: 20 of 400 pixels,
    // for instance.
    EXPECT_NEAR(sizes()[1], height / 20, 4) << "something of the lower pane stays";
    splitter.CollapseFirstPane();
    EXPECT_EQ(splitter.GetFirstPaneHeight(), 0);

    frame->DestroyWindow();
    EXPECT_EQ(livingPanes, 0);
}

TEST_F(SplitterWndTest, PanesMoveUpWhenARowGoes)
{
    SplitFrame* frame = OpenFrame(3);
    CSplitterWnd& splitter = frame->splitter;
    for (int row = 0; row < 3; ++row)
        ASSERT_TRUE(splitter.CreatePaneView(row, 0, &context));
    CWnd* const last = splitter.GetPane(2, 0);
    EXPECT_EQ(last->GetControlId(), 0xE920);
    // The frame's current view is put into the row that goes, so deleting it has to hand that role
    // to the new top pane.
    frame->SetCurrentView(static_cast<CView*>(splitter.GetPane(0, 0)), true);

    splitter.DeleteRow(0);
    EXPECT_EQ(splitter.GetRowCount(), 2);
    EXPECT_EQ(livingPanes, 2);
    EXPECT_EQ(splitter.GetPane(1, 0), last);
    EXPECT_EQ(splitter.GetPane(2, 0), nullptr);
    EXPECT_EQ(frame->GetCurrentView(), splitter.GetPane(0, 0));
    frame->DestroyWindow();
    EXPECT_EQ(livingPanes, 0);
}

TEST_F(SplitterWndTest, PanesOfAColumnScrollSidewaysTogether)
{
    SplitFrame* frame = OpenFrame();
    frame->splitter.SetSplitPosition(200);
    auto& upper = static_cast<Pane&>(*frame->splitter.GetPane(0, 0));
    auto& lower = static_cast<Pane&>(*frame->splitter.GetPane(1, 0));
    // Hiding the upper pane's sideways bar must not stop it from following the lower one.
    upper.ShowScrollBar(0, false);
    for (Pane* pane : {&upper, &lower})
        pane->SetScrollExtents({3000, 3000}, {10, 10});
    auto& area = static_cast<QAbstractScrollArea&>(*lower.GetWidget());

    area.horizontalScrollBar()->setSliderPosition(122);
    area.horizontalScrollBar()->triggerAction(QAbstractSlider::SliderSingleStepAdd);
    area.verticalScrollBar()->triggerAction(QAbstractSlider::SliderSingleStepAdd);
    TurnWheel(*area.viewport(), {-120, 0});
    // 122, 10 for the step and 10 for the wheel make 142. The step down stays with the lower pane,
    // so the upper one keeps 0.
    EXPECT_EQ(lower.GetDeviceScrollPosition(), CPoint(142, 10));
    EXPECT_EQ(upper.GetDeviceScrollPosition(), CPoint(142, 0));
    frame->DestroyWindow();
}

TEST_F(SplitterWndTest, AFrameWithoutACurrentViewStillKnowsItsDocument)
{
    struct Song : CDocument
    {
    } song;
    // The document lives on the stack, so it must not be deleted when its last view closes.
    song.autoDelete = false;
    context.document = &song;
    SplitFrame* frame = OpenFrame();
    ASSERT_EQ(frame->GetCurrentView(), nullptr);
    EXPECT_EQ(frame->GetActiveDocument(), &song);
    frame->DestroyWindow();
}

/// Whoever goes first: the frame, a pane or the splitter.
TEST_F(SplitterWndTest, EndsInAnyOrder)
{
    for (int round = 0; round < 30; ++round) {
        SplitFrame* frame = OpenFrame();
        frame->splitter.SetSplitPosition(100);
        // Of the 30 rounds ten begin with a pane, ten with the splitter and ten with the frame
        // itself.
        if (round % 3 == 1)
            frame->splitter.DeleteView(1, 0);
        if (round % 3 == 2)
            frame->splitter.DestroyWindow();
        frame->DestroyWindow();
        EXPECT_EQ(livingPanes, 0);
        // Deferred deletions wait for an event loop, which this loop over rounds does not run, so
        // they are delivered by hand before the list is looked at.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_TRUE(area.subWindowList().isEmpty());
    }
}

} // namespace vx
