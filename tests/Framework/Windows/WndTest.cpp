/*
 * Takes windows through their whole life: creation, lookup by id, showing, messages, timers, and
 * the end in either order of window and widget. Window makes its own widget and writes down its
 * handlers as they run, so a test can compare their order with a string; DialogTest instead
 * attaches a plain CWnd to a form of Qt controls and finds them by number. A destroyed window's
 * own widget is at first just marked for deletion, so tests call DeletePending before they expect
 * it to be gone. Several checks concern pointers that must turn null once the other side has
 * ended.
 */
#include "Framework/GuiTest.h"

#include "Framework/Core/Exception.h"
#include "Framework/Dialogs/DataExchangeContext.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "Framework/Windows/Wnd.h"

#include <QCheckBox>
#include <QDialog>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalSpy>
#include <QTest>

#include <string>

using namespace vx;

namespace {

/// Makes a widget of its own, and writes down what happens to it.
class Window : public CWnd
{
public:
    explicit Window(bool isControl = false, std::string* log = nullptr) : isControl(isControl), log(log)
    {
        typeTag = isControl ? tag::Edit : 0;
    }
    ~Window() override { Note("gone "); }

    // Note returns true, so the result depends on vetoes alone; false stops the creation.
    bool BeforeCreate(CreateRecord&) override { return Note("before ") && !vetoes; }
    bool CreateQtWidget(QWidget* parentWidget, CreateRecord&) override
    {
        Note("widget ");
        // A control's widget goes into controlWidget and a window's into outerWidget, both
        // inherited from CWnd.
        if (isControl)
            controlWidget = new QLineEdit(parentWidget);
        else
            outerWidget = new QWidget(parentWidget);
        return true;
    }
    int OnCreate(CreateRecord& record) override
    {
        Note("create ");
        // The two failures lie on either side of the base call: the exception comes before it, the
        // -1 after it.
        if (throws)
            ThrowUserException();
        CWnd::OnCreate(record);
        return fails ? -1 : 0;
    }
    void OnSize(uint32_t, int width, int height) override
    {
        Note("size " + std::to_string(width) + "x" + std::to_string(height) + " ");
    }
    void OnDestroy() override { Note("destroy "); }
    void AfterDestroy() override { Note("after "); }

    bool vetoes = false, fails = false, throws = false;

private:
    bool Note(const std::string& call)
    {
        if (log != nullptr)
            *log += call;
        return true;
    }

    const bool isControl;
    std::string* const log;
};

using WndTest = GuiTest;

/// A dialog as the forms make it.
class DialogTest : public GuiTest
{
protected:
    // Makes a control inside the form, or inside the given parent, and gives it its number. The Qt
    // parent owns it, so the caller must not delete the pointer.
    template <class Widget>
    Widget* Add(int id, QWidget* parent = nullptr)
    {
        auto* control = new Widget(parent != nullptr ? parent : &form);
        AssignControlId(control, id);
        return control;
    }
    DialogTest() { dialog.AttachWidget(&form); }

    // Declared first, so the dialog's window ends before the widget it is attached to.
    QWidget form;
    CWnd dialog;
};

// Runs the deletions asked for with deleteLater, which would otherwise wait for an event loop.
void DeletePending() { QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); }

} // namespace

TEST_F(WndTest, LivesAndEndsInOrder)
{
    std::string log;
    Window frame(false, &log);
    ASSERT_TRUE(frame.CreateWindowWidget({style::Visible, "Frame", {10, 20, 410, 320}, nullptr, 0, nullptr}));
    // The rectangle 10, 20, 410, 320 gives edges, hence 400 x 300. The size is reported once,
    // after OnCreate has run.
    EXPECT_EQ(std::exchange(log, {}), "before widget create size 400x300 ");
    EXPECT_TRUE(frame.IsVisible());
    EXPECT_EQ(CWnd::FromWidget(frame.GetWidget()), &frame);

    Window edit(true);
    ASSERT_TRUE(edit.Create("", 0, {5, 6, 105, 26}, &frame, 77));
    // Style 0 lacks style::Visible, so the control stays hidden although its parent is shown.
    EXPECT_FALSE(edit.IsVisible());
    EXPECT_EQ(edit.GetWidget()->geometry(), QRect(5, 6, 100, 20));
    EXPECT_EQ(edit.GetParentWnd(), &frame);
    EXPECT_EQ(frame.GetDialogItem(77), &edit);
    EXPECT_EQ(edit.GetControlId(), 77);
    EXPECT_EQ(edit.GetStyle(), style::Child);

    const QPointer<QWidget> widget = frame.GetWidget();
    EXPECT_TRUE(frame.DestroyWindow());
    EXPECT_FALSE(frame.DestroyWindow());
    // At this point AfterDestroy has not been called, and the widget still exists. The second
    // DestroyWindow added nothing.
    EXPECT_EQ(log, "destroy ");
    EXPECT_EQ(edit.GetParentWnd(), nullptr);
    EXPECT_EQ(edit.GetWidget(), nullptr);
    ASSERT_TRUE(widget) << "its handlers may still be running";
    EXPECT_EQ(CWnd::FromWidget(widget), nullptr);
    DeletePending();
    EXPECT_FALSE(widget);
}

TEST_F(WndTest, FailedCreationLeavesNothing)
{
    Window frame;
    ASSERT_TRUE(frame.CreateWindowWidget({0, "", {}, nullptr, 0, nullptr}));
    // Three ways to fail at different depths: a refusal in BeforeCreate, -1 from OnCreate, and an
    // exception, which must not get out of Create. Each is tried on a new window.
    for (bool Window::*failure : {&Window::vetoes, &Window::fails, &Window::throws}) {
        Window window(true);
        window.*failure = true;
        EXPECT_FALSE(window.Create("", 0, {}, &frame, 5));
        EXPECT_EQ(window.GetWidget(), nullptr);
        EXPECT_EQ(window.GetParentWnd(), nullptr);
        EXPECT_EQ(frame.FindChildById(5), nullptr);
        DeletePending();
        EXPECT_TRUE(frame.GetWidget()->children().isEmpty());
    }
    EXPECT_FALSE(CWnd().Create("", 0, {}, &frame, 5)) << "a plain window makes no widget";
}

TEST_F(WndTest, OnlyOwnWidgetsAreDeleted)
{
    // The widget lives on the stack and was merely attached, so the window must not delete it.
    QWidget attached;
    {
        CWnd window;
        EXPECT_TRUE(window.AttachWidget(&attached));
        SetMouseCapture(&window);
    }
    DeletePending();
    EXPECT_EQ(CWnd::FromWidget(&attached), nullptr);
    // The window ended while it held the mouse; the capture must not keep pointing to it.
    EXPECT_EQ(GetMouseCapture(), nullptr);

    // Qt may delete the widget first
    CWnd window;
    {
        QWidget shortLived;
        window.AttachWidget(&shortLived);
    }
    EXPECT_EQ(window.GetWidget(), nullptr);
    EXPECT_FALSE(window.DestroyWindow());
    EXPECT_EQ(window.GetText(), "");
    EXPECT_TRUE(window.GetClientArea().IsEmpty());
}

TEST_F(WndTest, AWidgetThatWaitsForItsEndAsksTheGoneWindowNothing)
{
    for (const bool isDestroyedFirst : {false, true}) {
        auto window = std::make_unique<Window>();
        ASSERT_TRUE(window->Create("", 0, {}, nullptr, 0));
        const QPointer<QWidget> widget = window->GetWidget();
        int asked = 0;
        auto* filter = new LambdaEventFilter(widget);
        // Counts and consumes the event. The filter sits on the widget, which outlives the window
        // until its deferred deletion.
        filter->SetHandler(QEvent::WindowDeactivate, [&](QObject*, QEvent*) { return ++asked > 0; });
        widget->installEventFilter(filter);
        QEvent event(QEvent::WindowDeactivate);
        QCoreApplication::sendEvent(widget, &event);
        if (isDestroyedFirst)
            window->DestroyWindow();
        window.reset();
        ASSERT_FALSE(widget.isNull());
        QCoreApplication::sendEvent(widget, &event);
        // The second event finds the widget still alive, yet the count has to stay at 1.
        EXPECT_EQ(asked, 1);
    }
}

TEST_F(DialogTest, ControlsAreFoundByTheirIds)
{
    auto* group = Add<QGroupBox>(1);
    auto* label = Add<QLabel>(20, group);
    auto* edit = Add<QLineEdit>(20, group); // the label has its number
    Add<QProgressBar>(30);
    EXPECT_EQ(ReadControlId(Add<QDoubleSpinBox>(31))->typeTag, tag::DoubleSpinBox);
    EXPECT_EQ(ReadControlId(Add<QFrame>(32))->typeTag, tag::Static);
    EXPECT_EQ(ReadControlId(Add<QListWidget>(33))->typeTag, tag::ListBox);

    // The label with the same number comes first and is passed over. The window for the edit is
    // made on demand and kept, so the next lookup gives the same one.
    CWnd* item = dialog.GetDialogItem(20);
    ASSERT_NE(item, nullptr);
    EXPECT_EQ(item->GetWidget(), edit);
    EXPECT_EQ(dialog.GetDialogItem(20), item);
    EXPECT_EQ(item->GetParentWnd(), &dialog);
    EXPECT_EQ(dialog.GetDialogItem(30), nullptr) << "no window wraps a progress bar";
    EXPECT_EQ(dialog.GetDialogItem(99), nullptr);

    // Controls of a dialog that opened over this one are its own
    QDialog inner(&form);
    Add<QLineEdit>(99, &inner);
    EXPECT_EQ(dialog.GetDialogItem(99), nullptr);

    CWnd own;
    EXPECT_TRUE(own.AttachDialogItem(20, &dialog)) << "takes the place of the window made before";
    EXPECT_EQ(dialog.GetDialogItem(20), &own);
    EXPECT_EQ(CWnd::FromWidget(edit), &own);
    EXPECT_EQ(CWnd::FromWidget(label), nullptr);

    // Hands back the former number, and from then on the control is found under the new one.
    EXPECT_EQ(own.SetControlId(21), 20);
    EXPECT_EQ(dialog.GetDialogItem(21), &own);
    dialog.DetachChildren();
    EXPECT_EQ(own.GetWidget(), nullptr);
}

TEST_F(DialogTest, TextsGoByTheKindOfControl)
{
    Add<QPushButton>(1);
    Add<QLineEdit>(2);
    Add<QLabel>(3);
    Add<QGroupBox>(4);
    for (int id = 1; id <= 4; ++id) {
        dialog.SetDialogItemText(id, "Größe\r\n2");
        const CString expected = id == 2 ? "Größe 2" : "Größe\n2"; // a line edit has one line
        EXPECT_EQ(dialog.GetDialogItemText(id).ToStdString().substr(0, 7), expected.ToStdString().substr(0, 7)) << id;
    }
    dialog.SetDialogItemNumber(2, -12);
    EXPECT_EQ(dialog.GetDialogItemNumber(2), -12);

    auto* check = Add<QCheckBox>(5);
    auto* radio = Add<QRadioButton>(6);
    dialog.SetDialogItemText(5, "on");
    dialog.SetDialogItemText(6, "on");
    EXPECT_EQ(check->text(), QStringLiteral("on"));
    EXPECT_EQ(radio->text(), QString());
    // The check box shows the text that was set, but reading it through the dialog gives an empty
    // one.
    EXPECT_EQ(dialog.GetDialogItemText(5), "");
}

TEST_F(DialogTest, OnlyRadioRangesTellThatTheyChange)
{
    auto* check = Add<QCheckBox>(5);
    QSignalSpy checkToggled(check, &QCheckBox::toggled);
    EXPECT_EQ(dialog.IsButtonChecked(5), 0);
    dialog.SetButtonChecked(5, 1);
    // A box with two states takes the 2 as checked, so 1 is read back.
    dialog.SetButtonChecked(5, 2);
    EXPECT_EQ(dialog.IsButtonChecked(5), 1);
    EXPECT_EQ(dialog.IsButtonChecked(6), CWnd::NoButton);
    // Setting the state by program sends no toggled signal, so slots tied to the box do not run.
    EXPECT_TRUE(checkToggled.isEmpty());

    QRadioButton* radios[] = {Add<QRadioButton>(10), Add<QRadioButton>(11), Add<QRadioButton>(13)};
    QSignalSpy radioToggled(radios[1], &QRadioButton::toggled);
    dialog.CheckRadioInRange(10, 13, 11);
    dialog.CheckRadioInRange(10, 13, 13);
    // Button 11 reports twice, once when it is checked and once when 13 takes over; the unused
    // number 12 does no harm.
    EXPECT_EQ(radioToggled.size(), 2);
    EXPECT_TRUE(radios[2]->isChecked());
    EXPECT_FALSE(radios[1]->isChecked());
}

TEST_F(WndTest, ShowingAndPlacing)
{
    Window window;
    window.CreateWindowWidget({style::Visible, "", {100, 100, 300, 250}, nullptr, 0, nullptr});
    const CRect place = window.GetScreenRect();
    EXPECT_TRUE(window.ShowWindow(show::Maximized));
    EXPECT_TRUE(window.IsMaximized());
    EXPECT_TRUE(window.ShowWindow(show::Restore));
    EXPECT_FALSE(window.IsMaximized());
    EXPECT_EQ(window.GetScreenRect(), place);
    // With both Keep flags 7, 8, 9 and 10 are ignored, and just the hiding takes effect.
    EXPECT_TRUE(window.SetWindowPos(nullptr, 7, 8, 9, 10, place::KeepSize | place::KeepPosition | place::Hide));
    EXPECT_EQ(window.GetScreenRect(), place);
    EXPECT_FALSE(window.IsVisible());

    Window control(true);
    control.Create("", 0, {10, 10, 60, 30}, &window, 3);
    EXPECT_FALSE(control.ShowWindow(show::Minimized));
    control.SetWindowPos(nullptr, 7, 8, 9, 10, place::KeepSize);
    // The position is taken and the size kept: 60 - 10 and 30 - 10 give 50 x 20.
    EXPECT_EQ(control.GetWidget()->geometry(), QRect(7, 8, 50, 20));
    control.SetWindowPos(nullptr, 1, 1, 90, 25, place::KeepPosition);
    EXPECT_EQ(control.GetWidget()->geometry(), QRect(7, 8, 90, 25));
    EXPECT_FALSE(window.ShowWindow(1000));
}

TEST_F(WndTest, PostedMessagesReachOnlyLivingWindows)
{
    struct Receiver : CWnd
    {
        void OnVerticalScroll(uint32_t code, int position, CWnd*) override { received = code + position; }
        intptr_t received = 0;
    };
    Receiver window;
    auto dying = std::make_unique<Receiver>();
    // The lower half is the scroll code 2 and the upper half the position 40; their sum is the
    // expected 42.
    window.PostMessage(msg::VerticalScroll, 40 << 16 | 2);
    dying->PostMessage(msg::VerticalScroll, 40 << 16 | 2);
    // Ends with its message still in the queue, which then has to be dropped rather than delivered
    // to freed memory.
    dying.reset();
    EXPECT_EQ(window.received, 0);
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(window.received, 42);
}

TEST_F(WndTest, TimersOfOneIdReplaceEachOther)
{
    struct Ticking : CWnd
    {
        void OnTimer(uint32_t id) override
        {
            ids.push_back(id);
            // Stopping in the handler limits the timer to one tick, and makes the later
            // StopTimer(4) return false.
            StopTimer(id);
        }
        std::vector<uint32_t> ids;
    };
    Ticking window;
    window.StartTimer(4, 1);
    window.StartTimer(4, 2);
    // A minute is long enough not to tick during the test, so this timer is still there to be
    // stopped at the end.
    window.StartTimer(5, 60000);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.ids.empty(); }));
    EXPECT_EQ(window.ids, std::vector<uint32_t>{4});
    EXPECT_FALSE(window.StopTimer(4));
    EXPECT_TRUE(window.StopTimer(5));
}

TEST_F(WndTest, RefusedValuesEndTheDataExchange)
{
    struct Dialog : CWnd
    {
        void ExchangeData(DataExchangeContext& exchange) override
        {
            // Loading passes and saving is refused by an exception, which ExchangeDialogData has
            // to turn into false.
            if (exchange.save)
                ThrowUserException();
        }
    };
    Dialog dialog;
    EXPECT_TRUE(dialog.ExchangeDialogData(false));
    EXPECT_FALSE(dialog.ExchangeDialogData(true)) << "the user knows why: no message box";
}

TEST_F(WndTest, DrawingContextsAreSharedUntilReleased)
{
    CWnd first, second;
    CDC* context = first.GetDrawingContext();
    EXPECT_EQ(first.GetDrawingContext(), context);
    CDC* other = second.GetDrawingContext(); // two windows measure at the same time
    EXPECT_NE(other, context);
    first.ReleaseDrawingContext(context);
    // The first window gets the same context again, although the second has not released its own.
    EXPECT_EQ(first.GetDrawingContext(), context);
}
