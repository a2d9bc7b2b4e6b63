#include "Framework/ShellServices.h"

#include "Framework/Document/Document.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Framework/Document/ScrollZoomView.h"
#include "Framework/Threads/WinApp.h"

#include <QLineEdit>
#include <QToolButton>

namespace vx {

ShellServices& Shell()
{
    static ShellServices services;
    return services;
}

std::vector<void (*)()> ShellServices::FrameworkRegistrations()
{
    return {&CWinApp::RegisterCommands, &CMDIFrameWnd::RegisterCommands, &CDocument::RegisterCommands,
            &CScrollZoomView::RegisterCommands};
}

QToolButton* ShellServices::PlainToolButton(QSize size, uint32_t, QWidget* parent)
{
    auto* button = new QToolButton(parent);
    button->setFixedSize(size);
    return button;
}

ShellServices::ToolSearchBox ShellServices::PlainSearchBox(QWidget* parent)
{
    auto* edit = new QLineEdit(parent);
    return {edit, edit};
}

} // namespace vx
