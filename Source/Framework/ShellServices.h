#pragma once

#include <QSize>
#include <QString>

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

class QLineEdit;
class QStyle;
class QToolButton;
class QWidget;

namespace vx {

class CStatusBarMac;
class CWnd;

/// What the framework asks of the program built on it. The program fills the slots before it makes its main window;
/// a slot that nobody filled does nothing harmful, so the framework also runs alone (in tests, in small tools).
struct ShellServices
{
    // Commands

    /// Command registration of every class that handles commands. They run once, in this order; among the classes that
    /// answer a command in the same role the later one is asked first. The framework's own classes are in the list.
    std::vector<void (*)()> CommandRegistrations = FrameworkRegistrations();

    /// Shows the prompt of a command under the pointer in the active frame's status bar.
    std::function<void(uint32_t commandId)> ShowCommandPrompt = [](uint32_t) {};

    /// Whether the user types a text in the active document, or believes to do so. Then letters run no commands,
    /// whichever window has the focus.
    std::function<bool()> IsTyping = [] { return false; };

    // Main window

    std::function<void(CWnd* mainWindow, uint32_t resourceId)> SetMainMenuBar = [](CWnd*, uint32_t) {};
    std::function<void(CWnd* mainWindow, CStatusBarMac* statusBar)> InstallFrameStatusBar = [](CWnd*, CStatusBarMac*) {
    };

    // Widgets of the status bar; each becomes a child of the parent

    std::function<QToolButton*(QSize size, uint32_t commandId, QWidget* parent)> MakeToolButton = &PlainToolButton;

    struct ToolSearchBox
    {
        QWidget* widget;
        QLineEdit* edit;
    };
    std::function<ToolSearchBox(QWidget* parent)> MakeToolSearchBox = &PlainSearchBox;

    // Looks. A null style is the application's own; the widget that gets the style also gets its ownership.

    std::function<QStyle*()> MakeSubWindowStyle = []() -> QStyle* { return nullptr; };
    std::function<QStyle*()> MakeComboBoxStyle = []() -> QStyle* { return nullptr; };
    std::function<QString()> ContextMenuTitleStyleSheet = [] { return QString(); };
    std::function<QString(const std::array<int, 5>& imageIds)> SliderStyleSheet = [](const auto&) { return QString(); };

private:
    static std::vector<void (*)()> FrameworkRegistrations();
    static QToolButton* PlainToolButton(QSize size, uint32_t commandId, QWidget* parent);
    static ToolSearchBox PlainSearchBox(QWidget* parent);
};

/// The services of the running program.
ShellServices& Shell();

} // namespace vx
