/*
 * Follows Qt events on their way to the handlers of a CWnd and checks who has the last word on
 * them. RouteQtEvents names the event kinds that are to arrive; the Recorder notes the calls and
 * then either consumes the event or passes it on with DefaultHandler, after which Qt's own widget
 * acts on it. TakeCalls empties the notes, so a comparison covers what happened since the one
 * before. Later tests delete windows and widgets inside a running handler, and the last one lets a
 * frame paint what its window draws.
 */
#include "Framework/GuiTest.h"

#include "Framework/GDI/DC.h"
#include "Framework/Windows/VXQtPaintFrame.h"
#include "Framework/Windows/Wnd.h"

#include <QCloseEvent>
#include <QEventLoop>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

#include <functional>
#include <string>
#include <vector>

using namespace vx;

namespace {

/// Writes down which handlers are called with what, and then consumes the event or leaves it to Qt.
class Recorder : public CWnd
{
public:
    explicit Recorder(QWidget& widget) { AttachWidget(&widget); }

    void OnLeftButtonDown(uint32_t flags, CPoint at) override { Note("down", {flags, at.x, at.y}); }
    void OnLeftButtonUp(uint32_t flags, CPoint at) override { Note("up", {flags, at.x, at.y}); }
    bool OnMouseWheel(uint32_t flags, int delta, CPoint) override
    {
        Note("wheel", {flags, delta});
        return true;
    }
    void OnKeyDown(uint32_t key, uint32_t repeats, uint32_t) override { Note("key", {key, repeats}); }
    void OnChar(uint32_t character, uint32_t, uint32_t) override { Note("char", {character}); }
    void OnClose() override { Note("close", {}); }
    bool OnCursorRequest(CWnd*, int hitTest, uint32_t) override
    {
        Note("cursor", {hitTest});
        return true;
    }

    // Delivers posted events first, so that calls which come by way of the queue are in the list;
    // the list is handed over and left empty.
    std::vector<std::string> TakeCalls()
    {
        QCoreApplication::sendPostedEvents();
        return std::exchange(calls, {});
    }

    bool leavesToQt = false;
    std::function<void()> during = [] {}; ///< done once

private:
    // The order matters: the call is logged and the event passed on before the function in
    // "during" runs, because that function may delete this Recorder. Nothing after it may touch a
    // member.
    void Note(std::string call, std::initializer_list<int64_t> values)
    {
        for (const int64_t value : values)
            call += " " + std::to_string(value);
        calls.push_back(call);
        if (leavesToQt)
            DefaultHandler();
        // Exchanging first moves the function into a temporary, so it survives the end of the
        // Recorder, and a nested Note finds an empty one instead of running it again.
        std::exchange(during, [] {})();
    }

    std::vector<std::string> calls;
};

using Calls = std::vector<std::string>;

class EventPathTest : public GuiTest
{
protected:
    QLineEdit edit;
    Recorder window{edit};
};

void SendWheel(QWidget& widget, QPoint angle, Qt::KeyboardModifiers modifiers = {})
{
    // Angles are in eighths of a degree, so 120 is one notch of a common wheel; x is the sideways
    // part.
    QWheelEvent wheel({5, 6}, widget.mapToGlobal(QPointF(5, 6).toPoint()), {}, angle, {}, modifiers, Qt::NoScrollPhase,
                      false);
    QCoreApplication::sendEvent(&widget, &wheel);
}

} // namespace

TEST_F(EventPathTest, InputArrivesWithItsArguments)
{
    window.RouteQtEvents({QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::Wheel, QEvent::KeyPress});
    window.RouteQtEvents({QEvent::InputMethod, QEvent(QEvent::Type(1002)).type()});

    QTest::mouseClick(&edit, Qt::LeftButton, Qt::ShiftModifier, {7, 9});
    // 5 is the left button, 1, plus the shift key, 4; at the release the button is up and 4
    // remains.
    EXPECT_EQ(window.TakeCalls(), (Calls{"down 5 7 9", "up 4 7 9"}));

    SendWheel(edit, {-120, 240}, Qt::ControlModifier);
    // One event with two axes becomes two calls. 8 is the control key, and 32776 is 32768 + 8,
    // where the high bit marks the sideways turn.
    EXPECT_EQ(window.TakeCalls(), (Calls{"wheel 32776 -120", "wheel 8 240"})); // sideways first

    QTest::keyClick(&edit, Qt::Key_D, Qt::NoModifier);
    EXPECT_EQ(window.TakeCalls(), (Calls{"key 68 1", "char 100"}));

    QInputMethodEvent accented;
    accented.setCommitString(QString::fromUtf8("é"));
    QCoreApplication::sendEvent(&edit, &accented);
    QInputMethodEvent beyondFirstPlane;
    beyondFirstPlane.setCommitString(QString::fromUtf8("𝄞a"));
    QCoreApplication::sendEvent(&edit, &beyondFirstPlane);
    // The é is U+00E9, 233. The clef is U+1D11E, 119070, and takes two UTF-16 units in the
    // QString, which have to arrive as one character.
    EXPECT_EQ(window.TakeCalls(), (Calls{"char 233", "char 119070", "char 97"}));

    EXPECT_EQ(edit.text(), QString()) << "all of it was consumed";
}

TEST_F(EventPathTest, WhatTheHandlerLeavesAloneReachesTheWidget)
{
    window.RouteQtEvents({QEvent::KeyPress, QEvent::MouseButtonPress, QEvent::Close});
    window.leavesToQt = true;
    QTest::keyClicks(&edit, QStringLiteral("ab"));
    EXPECT_EQ(edit.text(), QStringLiteral("ab"));
    EXPECT_EQ(window.TakeCalls(), (Calls{"key 65 1", "key 66 1"})) << "no characters: they were not asked for";

    window.leavesToQt = false;
    QTest::keyClicks(&edit, QStringLiteral("c"));
    EXPECT_EQ(edit.text(), QStringLiteral("ab"));

    // A window that deals with its closing stays open; one that does not is closed
    edit.show();
    EXPECT_FALSE(edit.close());
    EXPECT_TRUE(edit.isVisible());
    window.leavesToQt = true;
    EXPECT_TRUE(edit.close());
    EXPECT_FALSE(edit.isVisible());
}

TEST_F(EventPathTest, MovesAskForTheCursorOnlyWhenRouted)
{
    window.RouteQtEvents({QEvent::MouseMove, QEvent::Type(1001)});
    QTest::mouseMove(&edit, {3, 3});
    QMouseEvent move(QEvent::MouseMove, {4, 4}, Qt::NoButton, Qt::NoButton, {});
    QCoreApplication::sendEvent(&edit, &move);
    // The Recorder has no handler for the move itself, so the cursor request is the one trace; 1
    // is the hit test of the client area.
    EXPECT_EQ(window.TakeCalls(), (Calls{"cursor 1"}));
}

// The verdict on an event is its own, whatever other events its handler causes
TEST_F(EventPathTest, NestedEventsKeepTheirVerdictsApart)
{
    window.RouteQtEvents({QEvent::KeyPress, QEvent::Close});
    // Runs inside the key handler, after the fate of that key was settled: the switch to
    // leavesToQt concerns the nested close event alone.
    window.during = [this] {
        window.leavesToQt = true;
        edit.close();
    };
    QTest::keyClicks(&edit, QStringLiteral("a"));
    EXPECT_EQ(edit.text(), QString()) << "the close event was left to Qt, the key was not";
}

TEST_F(EventPathTest, WindowsAndWidgetsMayEndInTheirHandlers)
{
    auto* dying = new QLineEdit;
    auto* dyingWindow = new Recorder(*dying);
    dyingWindow->RouteQtEvents({QEvent::KeyPress, QEvent::Wheel, QEvent::Type(1002)});
    dyingWindow->during = [&] { delete std::exchange(dyingWindow, nullptr); };
    SendWheel(*dying, {120, 120}); // the second handler must not be called any more
    EXPECT_EQ(dyingWindow, nullptr);
    QTest::keyClicks(dying, QStringLiteral("a"));
    EXPECT_EQ(dying->text(), QStringLiteral("a")) << "without its window the widget is as Qt made it";

    Recorder killer(*dying);
    killer.RouteQtEvents({QEvent::KeyPress});
    killer.during = [&] { delete std::exchange(dying, nullptr); };
    // Sent directly, because QTest::keyClick would go on to a release on the widget that the press
    // has just deleted.
    QKeyEvent key(QEvent::KeyPress, Qt::Key_A, {}, QStringLiteral("a"));
    QCoreApplication::sendEvent(dying, &key);
    EXPECT_EQ(killer.GetWidget(), nullptr);
}

// A message box in a handler runs an event loop, in which Qt deletes what was given up meanwhile
TEST_F(EventPathTest, WindowsMayEndWhileTheirHandlerWaits)
{
    auto* dying = new QLineEdit;
    auto* dyingWindow = new Recorder(*dying);
    dyingWindow->RouteQtEvents({QEvent::KeyPress, QEvent::MouseMove});
    dyingWindow->during = [&] {
        QEventLoop loop;
        // The timer fires inside the nested loop, while the handler is still on the stack; the
        // loop ends once the widget is really destroyed.
        QTimer::singleShot(0, [&] {
            delete std::exchange(dyingWindow, nullptr);
            dying->deleteLater();
        });
        QObject::connect(dying, &QObject::destroyed, &loop, &QEventLoop::quit);
        loop.exec();
    };
    QKeyEvent key(QEvent::KeyPress, Qt::Key_A, {}, QStringLiteral("a"));
    QCoreApplication::sendEvent(dying, &key);
    EXPECT_EQ(dyingWindow, nullptr);
}

TEST_F(EventPathTest, AFramePaintsWhatItsWindowDraws)
{
    struct Red : CWnd
    {
        // Colours carry red in the low byte, so 0x0000FF is red.
        void OnDraw(CDC& context) override { context.FillRectColor({0, 0, 100, 100}, 0x0000FF); }
    };
    VXQtPaintFrame frame;
    frame.setFrameStyle(QFrame::Box | QFrame::Plain);
    frame.setPalette(QPalette(Qt::green));
    frame.resize(20, 20);
    const QImage empty = frame.grab().toImage();
    EXPECT_EQ(empty.pixelColor(0, 0), empty.pixelColor(10, 10)) << "not even a border";

    Red window;
    frame.SetPaintWindow(&window);
    const QImage painted = frame.grab().toImage();
    EXPECT_EQ(painted.pixelColor(10, 10), QColor(Qt::red));
    EXPECT_NE(painted.pixelColor(0, 0), QColor(Qt::red)) << "the border lies over it";
}
