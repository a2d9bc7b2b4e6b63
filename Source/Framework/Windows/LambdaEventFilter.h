#pragma once

#include <QEvent>
#include <QObject>

#include <functional>
#include <map>

namespace vx {

/// An event filter made of functions: one for each type of event. A function answers true to consume the event.
/// Belongs to its parent; install it on the objects it shall watch.
class LambdaEventFilter : public QObject
{
public:
    using Handler = std::function<bool(QObject* watched, QEvent* event)>;

    using QObject::QObject;

    void SetHandler(QEvent::Type type, Handler handler); ///< the first one of a type stays
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    std::map<QEvent::Type, Handler> handlers;
};

} // namespace vx
