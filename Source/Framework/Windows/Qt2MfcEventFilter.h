#pragma once

#include <QEvent>
#include <QObject>

#include <initializer_list>
#include <set>

namespace vx {

class CWnd;

/// Sent to the widget after each mouse move: the window may set the cursor.
class VXQtSetCursorEvent : public QEvent
{
public:
    static constexpr Type EventType = static_cast<Type>(1001);

    VXQtSetCursorEvent() : QEvent(EventType) {}
};

/// Sent to the widget after a key press or when an input method has finished: the text that came of it.
class VXQtCharEvent : public QEvent
{
public:
    static constexpr Type EventType = static_cast<Type>(1002);

    explicit VXQtCharEvent(const QString& text) : QEvent(EventType), text(text) {}

    const QString text;
};

/// Brings events of one Qt object to the handlers of a window. Events that the window did not ask for, and those that
/// its handler leaves alone, go on to Qt. Belongs to the object.
class Qt2MfcEventFilter : public QObject
{
public:
    Qt2MfcEventFilter(CWnd& window, QObject& watched);

    void AddEventTypes(std::initializer_list<QEvent::Type> added) { types.insert(added.begin(), added.end()); }

    /// The window goes. The filter may be in the middle of an event, so it deletes itself later.
    void Release();

    bool eventFilter(QObject* object, QEvent* event) override;

private:
    class Delivery;

    CWnd* window;
    std::set<QEvent::Type> types;
};

} // namespace vx
