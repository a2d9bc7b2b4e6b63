#pragma once

#include <initializer_list>
#include <utility>
#include <vector>

#include <QObject>
#include <QPointer>

namespace vx {

/// While it lives, these widgets tell nobody that they change: for changes that the user did not make. Afterwards each
/// one is as it was before, so blockers may be nested. The text field of a VXQtSpinBox keeps telling its spin box.
class WidgetSignalBlocker
{
public:
    WidgetSignalBlocker(std::initializer_list<QObject*> widgets);
    explicit WidgetSignalBlocker(const std::vector<QObject*>& widgets);
    ~WidgetSignalBlocker();
    WidgetSignalBlocker(const WidgetSignalBlocker&) = delete;
    WidgetSignalBlocker& operator=(const WidgetSignalBlocker&) = delete;

private:
    std::vector<std::pair<QPointer<QObject>, bool>> blocked; ///< with the state found
};

} // namespace vx
