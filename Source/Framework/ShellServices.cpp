/*
 * Holds the one table of services that the framework asks the program for, and the defaults for
 * slots that the program leaves alone. The default tool button runs its command through the action
 * found for it.
 */
#include "Framework/ShellServices.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Framework/Document/ScrollZoomView.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Resources/ResourceTables.h"

#include <QLineEdit>
#include <QToolButton>

namespace vx {

ShellServices& Shell()
{
    // Made at the first call and shared by all later ones, so a slot filled through one reference
    // is seen through each other one.
    static ShellServices services;
    return services;
}

std::vector<void (*)()> ShellServices::FrameworkRegistrations()
{
    return {&CWinApp::RegisterCommands, &CMDIFrameWnd::RegisterCommands, &CDocument::RegisterCommands,
            &CScrollZoomView::RegisterCommands};
}

QToolButton* ShellServices::PlainToolButton(QSize size, uint32_t command, QWidget* parent)
{
    auto* button = new QToolButton(parent);
    button->setFixedSize(size);
    button->setAutoRaise(true);
    if (const char* picture = FindResourcePath(ResourcePathTable::Images, GetCommandImageId(command, 0)))
        button->setIcon(QIcon(QLatin1String(picture)));
    button->setToolTip(SplitCommandString(command).tip.ToQString());
    // Looked up only once, here: an action added later does not enable this button.
    VXQtAction* action = GetAcceleratorManager().FindAction(command);
    button->setEnabled(action != nullptr);
    if (action != nullptr)
        QObject::connect(button, &QToolButton::clicked, action, &QAction::trigger);
    return button;
}

ShellServices::ToolSearchBox ShellServices::PlainSearchBox(QWidget* parent)
{
    auto* edit = new QLineEdit(parent);
    edit->hide(); // it has nothing to search in
    // Widget and edit are the same object here, so hiding the edit hides the whole box.
    return {edit, edit};
}

} // namespace vx
