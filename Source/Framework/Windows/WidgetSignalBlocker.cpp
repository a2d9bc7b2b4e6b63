/*
 * Blocks the signals of a group of widgets on construction and restores them on destruction.
 */
#include "Framework/Windows/WidgetSignalBlocker.h"

namespace vx {

WidgetSignalBlocker::WidgetSignalBlocker(std::initializer_list<QObject*> widgets)
    : WidgetSignalBlocker(std::vector<QObject*>(widgets))
{}

WidgetSignalBlocker::WidgetSignalBlocker(const std::vector<QObject*>& widgets)
{
    for (QObject* widget : widgets)
        if (widget != nullptr && !(widget->parent() != nullptr && widget->parent()->inherits("vx::VXQtSpinBox")))
            blocked.emplace_back(widget, widget->blockSignals(true));
}

WidgetSignalBlocker::~WidgetSignalBlocker()
{
    // Backwards, for a widget listed twice: its second entry recorded "blocked", so the first must
    // be restored last.
    for (auto entry = blocked.rbegin(); entry != blocked.rend(); ++entry)
        if (entry->first)
            entry->first->blockSignals(entry->second);
}

} // namespace vx
