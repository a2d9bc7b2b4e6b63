/*
 * Sends commands and messages to a window whose handlers are listed in message maps, and checks
 * which handler runs. Base and Derived each hold a table that is linked to the map of their parent
 * class, so a search starts at Derived and goes on upwards. Commands enter through RouteCommand,
 * which can run a handler, update a state or just name the target; window messages enter through
 * HandleMessage or DispatchMessage. The handlers write to a log, which the tests compare with the
 * expected order.
 */
#include "Framework/GuiTest.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Windows/Wnd.h"

#include <QPushButton>

#include <string>
#include <vector>

using namespace vx;

namespace {

// The table holds the address of this variable, so its number may still be assigned while the
// program runs.
uint32_t registeredMessage = 0xC005; // given out while the program runs

class Base : public CWnd
{
public:
    void OnInherited() { log.push_back("inherited"); }
    void OnOverridden() { log.push_back("base"); }
    const MessageMap& GetClassMessageMap() const override
    {
        static constexpr MessageMapEntry Entries[] = {
            on::Command<100, &Base::OnInherited>,
            on::Command<101, &Base::OnOverridden>,
        };
        // The map is linked to the parent's map and built once, at the first call.
        static const MessageMap map(CWnd::GetClassMessageMap(), Entries);
        return map;
    }

    std::vector<std::string> log;
};

class Derived : public Base
{
public:
    // Not virtual: Derived wins for command 101 because its own table names it and is searched
    // before Base's.
    void OnOverridden() { log.push_back("derived"); }
    void OnRange(uint32_t id) { log.push_back("range " + std::to_string(id)); }
    // False means not taken, so routing reports the command as unhandled.
    bool OnRefused() { return false; }
    void OnControl() { log.push_back("control"); }
    void OnReflected() { log.push_back("reflected"); }
    void OnUpdate(CCmdUI* ui)
    {
        ui->SetEnabled(false);
        // True asks the router to go on to the next handler, as if this one had not answered.
        ui->continueRouting = leaveToNext;
    }
    bool OnNotification(uint32_t id, NotifyHeader* header, intptr_t* result)
    {
        log.push_back("notification " + std::to_string(id) + " " + std::to_string(header->code));
        *result = 7;
        return true;
    }
    intptr_t OnRegistered(uintptr_t w, intptr_t l) { return static_cast<intptr_t>(w) + l; }
    intptr_t OnOwnMessage() { return 5; }
    void OnTimer(uint32_t id) override { log.push_back("timer " + std::to_string(id)); }
    bool OnCursorRequest(CWnd*, int, uint32_t) override
    {
        ++cursorRequests;
        return true;
    }

    const MessageMap& GetClassMessageMap() const override
    {
        // The handlers differ in their parameters. 0xFD2E is the notification code -722 in sixteen
        // bits, and the range 200 to 209 includes both ends.
        static constexpr MessageMapEntry Entries[] = {
            on::Command<101, &Derived::OnOverridden>,
            on::Commands<200, 209, &Derived::OnRange>,
            on::Command<210, &Derived::OnRefused>,
            on::Control<300, 2, &Derived::OnControl>,
            on::ReflectedControl<3, &Derived::OnReflected>,
            on::CommandState<100, &Derived::OnUpdate>,
            on::Notifications<400, 401, 0xFD2E, &Derived::OnNotification>,
            on::RegisteredMessage<&registeredMessage, &Derived::OnRegistered>,
            on::Message<msg::User, &Derived::OnOwnMessage>,
            on::Message<msg::Timer, &Derived::OnTimer>,
        };
        static const MessageMap map(Base::GetClassMessageMap(), Entries);
        return map;
    }

    bool leaveToNext = false;
    int cursorRequests = 0;
};

using Log = std::vector<std::string>;

class MessageMapTest : public GuiTest
{
protected:
    // The null in the last place means that the handler is really run and not just looked up.
    bool Run(uint32_t id, int32_t code = CCmdTarget::RunCommand) { return window.RouteCommand(id, code, {}, nullptr); }

    Derived window;
};

} // namespace

TEST_F(MessageMapTest, CommandsFindTheirHandlers)
{
    EXPECT_TRUE(Run(100));
    EXPECT_TRUE(Run(101));
    EXPECT_TRUE(Run(200));
    EXPECT_TRUE(Run(209));
    EXPECT_TRUE(Run(300, 2));
    // The upper half may name the message: with msg::Command there, the lower half 2 counts as the
    // same report as the bare 2 above.
    EXPECT_TRUE(Run(300, static_cast<int32_t>(msg::Command << 16 | 2)));
    EXPECT_EQ(window.log, (Log{"inherited", "derived", "range 200", "range 209", "control", "control"}));

    EXPECT_FALSE(Run(210)) << "the handler did not take it";
    EXPECT_FALSE(Run(211));
    EXPECT_FALSE(Run(300)) << "a control's report is no plain command";
    EXPECT_FALSE(Run(0, msg::Timer << 16)) << "window messages are not routed";
}

TEST_F(MessageMapTest, StatesAndQuestionsRunNoCommand)
{
    CTestCmdUI ui(100);
    EXPECT_TRUE(window.RouteCommand(100, CCmdTarget::UpdateCommand, &ui, nullptr));
    EXPECT_FALSE(ui.enabled);
    window.leaveToNext = true;
    EXPECT_FALSE(window.RouteCommand(100, CCmdTarget::UpdateCommand, &ui, nullptr));
    // The flag that asked for the next handler is down again after the call, so it cannot affect a
    // later search.
    EXPECT_FALSE(ui.continueRouting);
    EXPECT_FALSE(window.RouteCommand(101, CCmdTarget::UpdateCommand, &ui, nullptr)) << "it has no update handler";

    HandlerInfo info;
    // With a HandlerInfo the call names the target and leaves the handler alone, so the log stays
    // empty.
    EXPECT_TRUE(window.RouteCommand(101, CCmdTarget::RunCommand, {}, &info));
    EXPECT_EQ(info.target, &window);
    EXPECT_EQ(window.log, Log());
}

TEST_F(MessageMapTest, TheCursorIsRefreshedAfterCommands)
{
    Run(100);
    EXPECT_EQ(window.cursorRequests, 1);
    CWnd other;
    SetMouseCapture(&other);
    Run(100);
    EXPECT_EQ(window.cursorRequests, 1) << "another window has the mouse";
    ReleaseMouseCapture();
}

TEST_F(MessageMapTest, MessagesFindTheirHandlers)
{
    // So many numbers that some share a place in the cache; twice, for what it remembers
    for (int round = 0; round < 2; ++round)
        for (uint32_t message = 1000; message < 3000; ++message) {
            intptr_t result = -1;
            EXPECT_EQ(window.DispatchMessage(message, 0, 0, &result), message == msg::User);
            // An unhandled message must leave the result untouched, which the starting value of -1
            // shows.
            EXPECT_EQ(result, message == msg::User ? 5 : -1);
        }
    EXPECT_EQ(window.HandleMessage(registeredMessage, 40, 2), 42);
    EXPECT_EQ(window.HandleMessage(registeredMessage + 1, 40, 2), 0);
    window.HandleMessage(msg::Timer, 12, 0);
    EXPECT_EQ(window.log, (Log{"timer 12"}));
}

TEST_F(MessageMapTest, ControlsAreAskedBeforeTheirParent)
{
    QWidget dialog;
    QPushButton button(&dialog);
    AssignControlId(&button, 300);
    window.AttachWidget(&dialog);
    Derived control;
    const auto send = [&](uint32_t code) {
        // The lower half carries the id, the upper half the control's report code, and the last
        // argument the control itself.
        return window.HandleMessage(msg::Command, code << 16 | 300, reinterpret_cast<intptr_t>(&button));
    };
    // From here the button has a window of its own, with the same table as its parent. It answers
    // just the reflected code 3; code 2 goes on to the parent.
    control.AttachWidget(&button);
    EXPECT_EQ(send(2), 1);
    EXPECT_EQ(send(3), 1);
    EXPECT_EQ(window.log, (Log{"control"}));
    EXPECT_EQ(control.log, (Log{"reflected"}));

    NotifyHeader header{&button, 300, -722};
    AssignControlId(&button, 401);
    // The 7 is what OnNotification stored through its result pointer.
    EXPECT_EQ(window.HandleMessage(msg::Notify, 401, reinterpret_cast<intptr_t>(&header)), 7);
    EXPECT_EQ(window.log.back(), "notification 401 -722");
}

TEST_F(MessageMapTest, MenuCommandsRunOnlyWhileEnabled)
{
    EXPECT_EQ(window.HandleMessage(msg::Command, 100, 0), 1) << "swallowed: its update handler disables it";
    // Without an update handler a command counts as enabled.
    EXPECT_EQ(window.HandleMessage(msg::Command, 101, 0), 1);
    EXPECT_EQ(window.HandleMessage(msg::Command, 0, 0), 0);
    EXPECT_EQ(window.log, (Log{"derived"}));
}
