// Which object a command goes to, and how the command looks meanwhile.

#include "Framework/AppTest.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/View.h"

#include <QTest>

namespace vx {

namespace {

constexpr int Command = 40000;

class PlainView : public CView
{
    VX_CLASS(PlainView, CView)
public:
    void OnDraw(CDC&) override {}
};

// Derived from PlainView so that a handler registered for it does not answer for a plain view.
class SpecialView : public PlainView
{
    VX_CLASS(SpecialView, PlainView)
};

class Document : public CDocument
{
    VX_CLASS(Document, CDocument)
public:
    // The documents of these tests live on the stack and must not delete themselves.
    Document() { autoDelete = false; }
};

class ChildFrame : public CFrameWnd
{
    VX_CLASS(ChildFrame, CFrameWnd)
};

/// A main window, around the frame that it is given.
class MainFrame : public CFrameWnd
{
    VX_CLASS(MainFrame, CFrameWnd)
public:
    MainFrame() { GetModuleState().mainWindow = this; }
    CFrameWnd* GetCurrentFrame() override { return current; }
    // The tests set this to choose where the search for a handler begins; it may be this window,
    // another frame or null.
    CFrameWnd* current = this;
};

class Commands : public AppTest
{
protected:
    // Registers a handler for the one command that leaves its name in answered. The name is kept
    // as a pointer, so it has to be a literal or live as long as the handler.
    template <class Target>
    void Register(CommandTarget kind, const char* name)
    {
        RegisterCommandTable<Target>(kind, {{Command, [this, name](Target*) { answered = name; }}});
    }

    /// Who answers the command now; "" when nobody does.
    std::string WhoAnswers()
    {
        answered.clear();
        GetAcceleratorManager().UpdateCommandStates();
        VXQtAction& action = *GetAcceleratorManager().FindAction(Command);
        const bool enabled = action.isEnabled();
        // Executed even when disabled, since a disabled action must reach nobody. The check after
        // it demands that the action is enabled exactly when some handler has answered.
        action.Execute();
        EXPECT_EQ(enabled, !answered.empty());
        return answered;
    }

    std::string answered;
};

} // namespace

TEST_F(Commands, GoToTheNearestObjectThatAnswersThem)
{
    // All handlers are there from the start. Each step below then takes the nearest object out of
    // reach, and the next one has to answer.
    Register<CWinApp>(CommandTarget::Application, "application");
    Register<CFrameWnd>(CommandTarget::Frame, "base class of the frame");
    Register<MainFrame>(CommandTarget::MainWindow, "main window");
    Register<ChildFrame>(CommandTarget::Frame, "frame");
    Register<SpecialView>(CommandTarget::View, "view");
    Register<Document>(CommandTarget::Document, "document");

    Document document;
    SpecialView special;
    PlainView plain, alone;
    document.AddView(&special);
    document.AddView(&plain);
    ChildFrame frame;
    {
        // The main window lives only in this block, so that the last check finds nothing but the
        // application.
        MainFrame mainFrame;
        mainFrame.current = &frame;

        frame.SetCurrentView(&special, false);
        EXPECT_EQ(WhoAnswers(), "view");
        // The plain view has no handler but belongs to the document, which answers instead. The
        // view named alone has no document, so the search goes on to the frame.
        frame.SetCurrentView(&plain, false);
        EXPECT_EQ(WhoAnswers(), "document");
        frame.SetCurrentView(&alone, false);
        EXPECT_EQ(WhoAnswers(), "frame");
        // As its own current frame, the main window is asked as a frame first. The handler for
        // ChildFrame does not fit it, but the one for CFrameWnd does, and it comes before the one
        // for the main window.
        mainFrame.current = &mainFrame;
        EXPECT_EQ(WhoAnswers(), "base class of the frame");
        mainFrame.current = nullptr;
        EXPECT_EQ(WhoAnswers(), "main window");
        frame.SetCurrentView(nullptr, false);
    }
    EXPECT_EQ(WhoAnswers(), "application");
}

TEST_F(Commands, WithoutAnybodyWhoAnswersTheyAreDisabled)
{
    MainFrame mainFrame;
    Register<Document>(CommandTarget::Document, "document");
    // A handler is registered, but no document can be reached through the frame yet, so the
    // command stays off.
    EXPECT_EQ(WhoAnswers(), "");

    Document document;
    PlainView view;
    document.AddView(&view);
    mainFrame.SetCurrentView(&view, false);
    EXPECT_EQ(WhoAnswers(), "document");
    // The view is declared after the frame and so destroyed before it; the frame must not keep it
    // as its current view.
    mainFrame.SetCurrentView(nullptr, false);
}

TEST_F(Commands, RunLaterAndNotWhileTheyAreOff)
{
    bool ready = false;
    int runs = 0;
    RegisterCommandTable<CWinApp>(
        CommandTarget::Application,
        {{Command, [&runs](CWinApp*) { ++runs; }, [&ready](CWinApp*, CCmdUI* ui) { ui->SetEnabled(ready); }}});
    VXQtActionManager& registry = GetAcceleratorManager();
    // With ready still false this marks the command as disabled, the state in which it is then
    // posted.
    registry.UpdateCommandStates();

    // What happens before the command's turn comes counts
    registry.PostCommand(Command);
    ready = true;
    registry.ScheduleUpdate();
    // Posting only puts the command in a queue. It runs when qWait lets the event loop turn, and
    // by then it is enabled.
    EXPECT_EQ(runs, 0);
    QTest::qWait(0);
    EXPECT_EQ(runs, 1);

    // SetEnabled returns the former state, so true here and false when it is switched back on.
    // What is posted or triggered in between is dropped, not kept: the later trigger takes the
    // count only from 1 to 2.
    EXPECT_TRUE(registry.SetEnabled(false));
    registry.PostCommand(Command);
    registry.FindAction(Command)->trigger();
    QTest::qWait(0);
    EXPECT_EQ(runs, 1);
    EXPECT_FALSE(registry.SetEnabled(true));
    registry.FindAction(Command)->trigger();
    EXPECT_EQ(runs, 2);
}

namespace {

// Handles its commands through a message map. Command 1 has a handler, command 2 also has a state
// handler that turns it off.
class Target : public CCmdTarget
{
public:
    void Run() {}
    void Disable(CCmdUI* ui) { ui->SetEnabled(false); }

    const MessageMap& GetClassMessageMap() const override
    {
        static constexpr MessageMapEntry Entries[] = {
            on::Command<1, &Target::Run>,
            on::Command<2, &Target::Run>,
            on::CommandState<2, &Target::Disable>,
        };
        static const MessageMap map(CCmdTarget::GetClassMessageMap(), Entries);
        return map;
    }
};

} // namespace

TEST(CommandState, FollowsFromTheHandlersOfTheTarget)
{
    Target target;
    const struct
    {
        // Commands without a handler, such as 3, are disabled, but 0xFFFF is left enabled although
        // this map has no entry for it.
        uint32_t command;
        bool enabled;
    } cases[] = {{1, true}, {2, false}, {3, false}, {0xFFFF, true}};
    for (const auto& test : cases) {
        CTestCmdUI ui(test.command);
        ui.QueryTargetState(target, true);
        EXPECT_EQ(ui.enabled, test.enabled) << test.command;
    }
}

} // namespace vx
