#include "Framework/Commands/VXQtActionManager.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Framework/ShellServices.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Threads/WinApp.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Resources/Commands.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QWindow>

#include <array>

namespace vx {

namespace {

/// Keys of a command that menus show beside it; the first is the one shown.
struct MenuKeys
{
    CommandId command;
    std::array<const char*, 2> keys;
};

const MenuKeys KeysOfMenus[] = {
    {commands::Exit, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Q")}},
    {commands::Bracketing, {QT_TRANSLATE_NOOP("QObject", "Ctrl+B")}},
    {commands::SystemManager, {QT_TRANSLATE_NOOP("QObject", "Ctrl+M")}},
    {commands::PartLinking, {QT_TRANSLATE_NOOP("QObject", "Ctrl+L")}},
    {commands::GoTo, {QT_TRANSLATE_NOOP("QObject", "Ctrl+G")}},
    {commands::Instruments, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Shift+I")}},
    {commands::New, {QT_TRANSLATE_NOOP("QObject", "Ctrl+N")}},
    {commands::Open, {QT_TRANSLATE_NOOP("QObject", "Ctrl+O")}},
    {commands::Save, {QT_TRANSLATE_NOOP("QObject", "Ctrl+S")}},
    {commands::TaskWindow, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Shift+T")}},
    {commands::Print, {QT_TRANSLATE_NOOP("QObject", "Ctrl+P")}},
    {commands::SelectAll, {QT_TRANSLATE_NOOP("QObject", "Ctrl+A")}},
    {commands::Undo, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Z"), QT_TRANSLATE_NOOP("QObject", "Alt+Backspace")}},
    {commands::Cut, {QT_TRANSLATE_NOOP("QObject", "Ctrl+X"), QT_TRANSLATE_NOOP("QObject", "Shift+Del")}},
    {commands::Copy, {QT_TRANSLATE_NOOP("QObject", "Ctrl+C"), QT_TRANSLATE_NOOP("QObject", "Ctrl+Ins")}},
    {commands::Paste, {QT_TRANSLATE_NOOP("QObject", "Ctrl+V"), QT_TRANSLATE_NOOP("QObject", "Shift+Ins")}},
    {commands::Redo, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Y")}},
    {commands::PasteReplace, {QT_TRANSLATE_NOOP("QObject", "Ctrl+R")}},
    {commands::Delete, {QT_TRANSLATE_NOOP("QObject", "Del"), QT_TRANSLATE_NOOP("QObject", "Backspace")}},
    {commands::RestoreDefaultVoices, {QT_TRANSLATE_NOOP("QObject", "Ctrl+U")}},
    {commands::Transpose, {QT_TRANSLATE_NOOP("QObject", "Ctrl+T")}},
    {commands::ZoomTool, {QT_TRANSLATE_NOOP("QObject", "Shift+Z")}},
    {commands::NewMidiView, {QT_TRANSLATE_NOOP("QObject", "Ctrl+I")}},
    {commands::PlaybackConsole, {QT_TRANSLATE_NOOP("QObject", "Ctrl+9")}},
    {commands::ScoreStructure, {QT_TRANSLATE_NOOP("QObject", "Shift+S")}},
    {commands::ShowVelocityControllers, {QT_TRANSLATE_NOOP("QObject", "Shift+V")}},
    {commands::ShowTempoControllers, {QT_TRANSLATE_NOOP("QObject", "Shift+R")}},
    {commands::ImageTestTool, {QT_TRANSLATE_NOOP("QObject", "Ctrl+Shift+F5")}},
};

/// Keys that work anywhere in the program and stand in no menu: single keys, digits, function keys.
struct ProgramKey
{
    CommandId command;
    const char* keys;
};

const ProgramKey ProgramKeys[] = {
    {commands::FocusToolSearch, QT_TRANSLATE_NOOP("QObject", "Ctrl+F")},
    {commands::PaletteNoteWhole, QT_TRANSLATE_NOOP("QObject", "1")},
    {commands::PaletteNoteHalf, QT_TRANSLATE_NOOP("QObject", "2")},
    {commands::PaletteNoteQuarter, QT_TRANSLATE_NOOP("QObject", "3")},
    {commands::PaletteNote8th, QT_TRANSLATE_NOOP("QObject", "4")},
    {commands::PaletteNote16th, QT_TRANSLATE_NOOP("QObject", "5")},
    {commands::PaletteNote32nd, QT_TRANSLATE_NOOP("QObject", "6")},
    {commands::PaletteNote64th, QT_TRANSLATE_NOOP("QObject", "7")},
    {commands::PaletteNote128th, QT_TRANSLATE_NOOP("QObject", "8")},
    {commands::PaletteNoteBreve, QT_TRANSLATE_NOOP("QObject", "9")},
    {commands::KeyNextBeam, QT_TRANSLATE_NOOP("QObject", "A")},
    {commands::BeamNotes, QT_TRANSLATE_NOOP("QObject", "B")},
    {commands::KeyInsertTool, QT_TRANSLATE_NOOP("QObject", "C")},
    {commands::KeyDot, QT_TRANSLATE_NOOP("QObject", "D")},
    {commands::ChangeHalfBeamDirection, QT_TRANSLATE_NOOP("QObject", "F")},
    {commands::DeleteArticulations, QT_TRANSLATE_NOOP("QObject", "G")},
    {commands::SplitVoices, QT_TRANSLATE_NOOP("QObject", "H")},
    {commands::PaletteBarline, QT_TRANSLATE_NOOP("QObject", "I")},
    {commands::SwapStems, QT_TRANSLATE_NOOP("QObject", "L")},
    {commands::SelectTool, QT_TRANSLATE_NOOP("QObject", "O")},
    {commands::PaletteDynamicP, QT_TRANSLATE_NOOP("QObject", "P")},
    {commands::FlipStem, QT_TRANSLATE_NOOP("QObject", "S")},
    {commands::PaletteTriplet, QT_TRANSLATE_NOOP("QObject", "T")},
    {commands::UnifySignatures, QT_TRANSLATE_NOOP("QObject", "U")},
    {commands::KeyMultipleTie, QT_TRANSLATE_NOOP("QObject", "V")},
    {commands::KeyDeleteTool, QT_TRANSLATE_NOOP("QObject", "X")},
    {commands::VerticalAlignment, QT_TRANSLATE_NOOP("QObject", "Y")},
    {commands::KeyCluster, QT_TRANSLATE_NOOP("QObject", "Z")},
    {commands::ApplyAutoSpacing, QT_TRANSLATE_NOOP("QObject", "Shift+A")},
    {commands::PaletteNatural, QT_TRANSLATE_NOOP("QObject", "Ctrl+1")},
    {commands::PaletteFlat, QT_TRANSLATE_NOOP("QObject", "Ctrl+2")},
    {commands::PaletteSharp, QT_TRANSLATE_NOOP("QObject", "Ctrl+3")},
    {commands::PaletteRestWhole, QT_TRANSLATE_NOOP("QObject", "Shift+1")},
    {commands::PaletteRestHalf, QT_TRANSLATE_NOOP("QObject", "Shift+2")},
    {commands::PaletteRestQuarter, QT_TRANSLATE_NOOP("QObject", "Shift+3")},
    {commands::PaletteRest8th, QT_TRANSLATE_NOOP("QObject", "Shift+4")},
    {commands::PaletteRest16th, QT_TRANSLATE_NOOP("QObject", "Shift+5")},
    {commands::PaletteRest32nd, QT_TRANSLATE_NOOP("QObject", "Shift+6")},
    {commands::PaletteCrescendoHairpin, QT_TRANSLATE_NOOP("QObject", "<")},
    {commands::PaletteDecrescendoHairpin, QT_TRANSLATE_NOOP("QObject", ">")},
    {commands::SymbolsNotes, QT_TRANSLATE_NOOP("QObject", "F1")},
    {commands::SymbolsAccidentals, QT_TRANSLATE_NOOP("QObject", "F2")},
    {commands::SymbolsRests, QT_TRANSLATE_NOOP("QObject", "F3")},
    {commands::SymbolsDynamics, QT_TRANSLATE_NOOP("QObject", "F4")},
    {commands::SymbolsArticulations, QT_TRANSLATE_NOOP("QObject", "F5")},
    {commands::SymbolsTempo, QT_TRANSLATE_NOOP("QObject", "F6")},
    {commands::SymbolsTuplets, QT_TRANSLATE_NOOP("QObject", "F7")},
    {commands::SymbolsText, QT_TRANSLATE_NOOP("QObject", "F8")},
    {commands::SymbolsKeySignatures, QT_TRANSLATE_NOOP("QObject", "F9")},
    {commands::SymbolsTimeSignatures, QT_TRANSLATE_NOOP("QObject", "F10")},
    {commands::SymbolsClefs, QT_TRANSLATE_NOOP("QObject", "F11")},
    {commands::SymbolsBarlines, QT_TRANSLATE_NOOP("QObject", "F12")},
    {commands::PaletteText, QT_TRANSLATE_NOOP("QObject", "Shift+T")},
    {commands::PaletteLyric, QT_TRANSLATE_NOOP("QObject", "Shift+L")},
    {commands::HandTool, QT_TRANSLATE_NOOP("QObject", "Shift+H")},
};

QKeySequence KeysOf(const char* text) { return QKeySequence(QObject::tr(text), QKeySequence::NativeText); }

bool IsCharacter(const QKeyEvent& key)
{
    return (key.modifiers() & ~Qt::ShiftModifier) == 0 && !key.text().isEmpty() && key.text().at(0).isPrint();
}

/// Qt keeps typed keys from the shortcuts only for text fields. Menus and lists that have dropped down need them all,
/// to find their entries; a list in a dialog needs at least the two that are the keys for playing elsewhere, and a
/// button there the one that presses it.
bool IsMeantForReceiver(const QObject& receiver, const QKeyEvent& key)
{
    if (receiver.inherits("QMenu") || receiver.inherits("QMenuBar"))
        return true;
    if (receiver.inherits("QAbstractButton") || receiver.inherits("QComboBox"))
        return key.key() == Qt::Key_Space && static_cast<const QWidget&>(receiver).window()->inherits("QDialog");
    const auto* list = qobject_cast<const QAbstractItemView*>(&receiver);
    if (list == nullptr)
        return false;
    if (list->window()->windowType() == Qt::Popup)
        return true;
    return list->window()->inherits("QDialog") && (key.key() == Qt::Key_Space || key.key() == Qt::Key_Comma);
}

/// When one dialog closes and another opens for a moment, Qt can miss that the window below them is active again, and
/// would find no shortcut. A key that comes to the window tells it as well.
void ActivateWindowOfKey(const QObject& receiver)
{
    const QWidget* dialog = QApplication::activeModalWidget();
    if (QApplication::activeWindow() != nullptr || (dialog != nullptr && dialog->windowHandle() != &receiver))
        return;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->windowHandle() == &receiver)
            return QApplication::setActiveWindow(window);
}

} // namespace

std::vector<std::pair<int, QKeySequence>> ListCommandKeys()
{
    std::vector<std::pair<int, QKeySequence>> all;
    for (const MenuKeys& line : KeysOfMenus)
        for (const char* keys : line.keys)
            if (keys)
                all.emplace_back(line.command, KeysOf(keys));
    for (const ProgramKey& line : ProgramKeys)
        all.emplace_back(line.command, KeysOf(line.keys));
    return all;
}

VXQtActionManager& GetAcceleratorManager()
{
    static QPointer<VXQtActionManager> registry;
    if (!registry) {
        registry = new VXQtActionManager;
        // Only after the pointer is set: the registrations ask for the registry.
        registry->RegisterAll();
        registry->BuildAcceleratorTable();
    }
    return *registry;
}

VXQtActionManager::VXQtActionManager() : QObject(QCoreApplication::instance()) { parent()->installEventFilter(this); }

void VXQtActionManager::RegisterAll()
{
    for (const auto registerCommands : Shell().CommandRegistrations)
        registerCommands();
}

void VXQtActionManager::BuildAcceleratorTable()
{
    for (const MenuKeys& line : KeysOfMenus)
        if (VXQtAction* action = FindAction(line.command)) {
            QList<QKeySequence> shortcuts;
            for (const char* keys : line.keys)
                if (keys)
                    shortcuts.append(KeysOf(keys));
            action->setShortcuts(shortcuts);
        }
    for (const ProgramKey& line : ProgramKeys)
        AddShortcut(line.command, KeysOf(line.keys));
}

VXQtAction* VXQtActionManager::FindAction(int command) const
{
    const auto found = actionsById.find(command);
    return found == actionsById.end() ? nullptr : found->second;
}

VXQtAction& VXQtActionManager::FindOrAddAction(int command)
{
    VXQtAction*& action = actionsById[command];
    if (!action) {
        action = new VXQtAction(this, command);
        connect(action, &QAction::triggered, this, &VXQtActionManager::ScheduleUpdate);
        actions.push_back(action);
    }
    return *action;
}

void VXQtActionManager::PostCommand(int command)
{
    if (VXQtAction* action = FindAction(command))
        PostTask([this, action] {
            if (enabled)
                action->trigger();
            else
                heldCommands.push_back(action->GetCommandId());
        });
}

void VXQtActionManager::UpdateCommandStates()
{
    updateDue = false;
    const CommandTargets targets = CommandTargets::Current();
    for (VXQtAction* action : actions)
        action->UpdateState(targets);
}

void VXQtActionManager::ScheduleUpdate()
{
    if (updateDue)
        return;
    updateDue = true;
    QCoreApplication::postEvent(this, new QEvent(QEvent::UpdateRequest), Qt::LowEventPriority);
}

bool VXQtActionManager::event(QEvent* event)
{
    if (event->type() != QEvent::UpdateRequest)
        return QObject::event(event);
    if (updateDue)
        UpdateCommandStates();
    return true;
}

bool VXQtActionManager::eventFilter(QObject* watched, QEvent* event)
{
    // Comes before Qt looks the key up among the shortcuts. Keys typed fast wait in one turn of the event loop, and the
    // second may need what the first has made possible.
    if (event->type() != QEvent::ShortcutOverride)
        return false;
    ActivateWindowOfKey(*watched);
    if (updateDue)
        UpdateCommandStates();
    const auto& key = static_cast<QKeyEvent&>(*event);
    const bool isTyped = key.key() != Qt::Key_Space && Shell().IsTyping(); // a space also presses buttons elsewhere
    if (!IsCharacter(key) || !(isTyped || IsMeantForReceiver(*watched, key)))
        return false;
    event->accept();
    return true;
}

bool VXQtActionManager::SetEnabled(bool on)
{
    if (on)
        for (const int command : std::exchange(heldCommands, {}))
            PostCommand(command);
    return std::exchange(enabled, on);
}

void VXQtActionManager::SetActionShortcut(int command, const QKeySequence& keys)
{
    if (VXQtAction* action = FindAction(command))
        action->setShortcut(keys);
}

void VXQtActionManager::AddShortcut(int command, const QKeySequence& keys)
{
    VXQtAction* action = FindAction(command);
    CWnd* mainWindow = GetMainWindow();
    if (!action || !mainWindow || !mainWindow->GetWidget())
        return;
    CreateShortcut(
        keys, mainWindow->GetWidget(), [action] { action->trigger(); }, Qt::ApplicationShortcut);
}

void VXQtActionManager::AddShortcuts(int command, const QList<QKeySequence>& keys)
{
    for (const QKeySequence& sequence : keys)
        AddShortcut(command, sequence);
}

} // namespace vx
