#pragma once

#include "Framework/Core/String.h"

#include <Qt>

#include <cstdint>
#include <functional>

class QKeySequence;
class QListWidget;
class QShortcut;
class QWidget;

namespace vx {

/// Keys that call a function while the parent, or what the context says, is active. Belongs to the parent.
QShortcut* CreateShortcut(const QKeySequence& keys, QWidget* parent, std::function<void()> function,
                          Qt::ShortcutContext context);

/// Keeps the widget as large as the other one, in its top left corner.
void FitWidgetOnResize(QWidget* container, QWidget* widget);

// For the buttons of dialogs in which a list is edited: what they do with the list's current row.
std::function<void()> MakeMoveRowUpAction(QListWidget* list);
std::function<void()> MakeMoveRowDownAction(QListWidget* list);
std::function<void()> MakeDeleteRowAction(QListWidget* list);

/// What a command tells the user about itself. Each takes the place of the other when only one is written.
struct CommandTexts
{
    CString prompt; ///< for the status bar
    CString tip;
};
CommandTexts SplitCommandString(uint32_t commandId);

} // namespace vx
