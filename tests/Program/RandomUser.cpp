/*
 * Drives the running program with random input from one seeded generator and logs a step before
 * doing it, so that the end of the log shows what led to a crash. Act takes a step in one of the
 * open windows, Answer in a given dialog or menu, and both come down to helpers that send key and
 * mouse events to the native window. Such an event may run a nested event loop or delete the
 * window, so handles are kept in QPointer and tested again before the next event. Adding or
 * removing a random draw changes whatever follows for the same seed.
 */
#include "Program/RandomUser.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "UI/Palettes/PaletteCommands.h"
#include "UI/PointsInScore.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QTest>
#include <QWindow>

namespace vx {

namespace {

// Past this many a dialog is left at its next action, and past twice as many its window is closed
// outright.
constexpr int LongestAnswer = 40; // actions in one dialog

/// They would end the test instead of the program's work.
constexpr CommandId Forbidden[] = {commands::Exit, commands::FactoryReset};

/// Each of them would close and open a document again, with the edits lost.
bool IsOldRecentFile(CommandId id) { return id > commands::RecentFile1 && id <= commands::RecentFile16; }

// A plain QAction, such as an entry of Qt's own context menus, is no VXQtAction and so is never
// forbidden.
bool IsForbidden(const QAction& action)
{
    const auto* command = qobject_cast<const VXQtAction*>(&action);
    return command != nullptr &&
           std::count(std::begin(Forbidden), std::end(Forbidden), CommandId(command->GetCommandId())) > 0;
}

// Class name and object name for the log; a widget without an object name gets no trailing space.
std::string Describe(const QWidget& widget)
{
    const QString name = widget.objectName();
    return (QLatin1String(widget.metaObject()->className()) + (name.isEmpty() ? name : QLatin1Char(' ') + name))
        .toStdString();
}

// Null when there is no active view, when it is of another kind, or when it has no context yet, so
// callers must test the result.
CVexmora4View* ActiveScoreView()
{
    auto* view = dynamic_cast<CVexmora4View*>(TheApp().GetActiveView());
    return view != nullptr && view->GetContext() != nullptr ? view : nullptr;
}

// Any event may delete the window.

/// One event after the other: the press of Alt alone may close a menu, which Qt's function would go on sending to.
void ClickKey(const QPointer<QWindow>& window, Qt::Key key, Qt::KeyboardModifiers modifiers = {})
{
    // Modifier keys go down before the key itself and come up after it. Ctrl+A becomes: press
    // Ctrl, press A, release A, release Ctrl.
    std::vector<Qt::Key> keys;
    for (const auto& [modifier, own] : {std::pair(Qt::ShiftModifier, Qt::Key_Shift),
                                        {Qt::ControlModifier, Qt::Key_Control},
                                        {Qt::AltModifier, Qt::Key_Alt}})
        if (modifiers.testFlag(modifier))
            keys.push_back(own);
    keys.push_back(key);
    // The text belongs to the press of the key proper; modifiers, and keys for which this is 0,
    // are sent with an empty text.
    const char letter = QTest::keyToAscii(key);
    for (const Qt::Key pressed : keys)
        if (window != nullptr)
            qt_handleKeyEvent(window, QEvent::KeyPress, pressed, modifiers,
                              pressed == key && letter != 0 ? QString(QLatin1Char(letter)) : QString());
    std::reverse(keys.begin(), keys.end());
    for (const Qt::Key released : keys)
        if (window != nullptr)
            qt_handleKeyEvent(window, QEvent::KeyRelease, released, modifiers);
}

void ClickMouse(const QPointer<QWindow>& window, Qt::MouseButton button, Qt::KeyboardModifiers modifiers, QPoint place)
{
    // The press may already close the window, hence the second test before the release.
    if (window != nullptr)
        QTest::mousePress(window, button, modifiers, place);
    if (window != nullptr)
        QTest::mouseRelease(window, button, modifiers, place);
}

template <class Widget>
QList<Widget*> ShownIn(const QWidget& window)
{
    // findChildren also returns what lies in dialogs owned by this window. Comparing window()
    // keeps those out, since their coordinates would mean nothing here. Empty widgets are dropped
    // because UseMouse cannot pick a point in them.
    QList<Widget*> found;
    for (Widget* widget : window.findChildren<Widget*>())
        if (widget->isVisible() && widget->isEnabled() && widget->window() == &window && !widget->size().isEmpty())
            found.append(widget);
    return found;
}

} // namespace

// Collects the numbers of the existing commands once, with the symbols apart so that they can be
// chosen on their own. RunOneOf uses FindAction's result without a null test and relies on this
// filter for both lists.
RandomUser::RandomUser(unsigned seed, const QDir& folder, std::ostream& log) : random(seed), folder(folder), log(log)
{
    for (CommandId id = 1; id <= 0xFFFF; ++id) {
        const VXQtAction* action = GetAcceleratorManager().FindAction(int(id));
        if (action != nullptr && !IsForbidden(*action) && !IsOldRecentFile(id))
            (vx::symbols::All.Contains(id) ? symbols : otherCommands).push_back(id);
    }
}

void RandomUser::Act()
{
    // Makes Answer treat the next dialog as a new one, with a fresh count, even if it is the same
    // object shown again.
    answered = nullptr;
    QList<QWidget*> windows;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && !window->size().isEmpty() && window->windowType() != Qt::ToolTip)
            windows.append(window);
    if (windows.isEmpty())
        return;
    // Mostly stays in the active window, but one time in five takes any visible one, so that
    // windows beside the main one get their turn.
    QWidget* window = QApplication::activeWindow();
    if (window == nullptr || Happens(20))
        window = OneOf(windows);
    // With a document open, of 100 draws 1 opens a file, 29 run a command, 3 copy and paste, 7
    // press keys, 40 use the document window and 20 some widget. Without one, 0 to 59 open a file,
    // 60 to 79 go to the document window and 80 to 99 to a widget; the branches between are out of
    // reach.
    const int kind = Below(100);
    if (TheApp().CollectDocuments().empty() ? kind < 60 : kind < 1)
        OpenFile();
    else if (kind < 30)
        RunOneOf(Happens(10) ? symbols : otherCommands);
    else if (kind < 33)
        CopyAndPaste();
    else if (kind < 40)
        PressKeys(*window);
    else if (kind < 80)
        UseDocumentWindow();
    else
        UseSomethingIn(*window);
}

// Triggers one of the given commands that is enabled now, or does nothing if none is. Each number
// passed in must belong to an existing action.
void RandomUser::RunOneOf(const std::vector<CommandId>& commands)
{
    // Must come first, because the choice below goes by isEnabled and the last action may have
    // changed what is possible.
    GetAcceleratorManager().UpdateCommandStates();
    std::vector<VXQtAction*> enabled;
    for (const CommandId command : commands)
        if (VXQtAction* action = GetAcceleratorManager().FindAction(int(command)); action->isEnabled())
            enabled.push_back(action);
    if (enabled.empty())
        return;
    VXQtAction& action = *OneOf(enabled);
    // Written and flushed before the trigger, which may not return for a long time if the command
    // opens a dialog.
    log << "command " << action.GetCommandId() << ' ' << action.text().toStdString() << std::endl;
    action.trigger();
}

// The steps are separate calls of RunOneOf, so command states are refreshed between them and a
// paste can become enabled by the copy just made. The view is looked up last, since a command may
// have changed it.
void RandomUser::CopyAndPaste()
{
    if (Happens(50))
        RunOneOf({commands::SelectAll});
    RunOneOf({commands::Copy, commands::Cut});
    RunOneOf({commands::Paste, commands::PasteReplace, commands::PasteSpecial});
    if (CVexmora4View* view = ActiveScoreView())
        UseScore(*view);
}

void RandomUser::UseDocumentWindow()
{
    const CVexmora4View* view = ActiveScoreView();
    // One time in five the click goes anywhere in the document's window, its frame included,
    // rather than to a place in the score. This is also the way for windows that show no score.
    if (view == nullptr || Happens(20)) {
        if (QMdiSubWindow* window = TheApp().GetFrame()->GetMdiArea()->activeSubWindow())
            UseMouse(*window);
        return;
    }
    // 30% choose a symbol and then the insert tool; of the other 70%, 15% choose another tool,
    // which is about one call in ten. Otherwise the current tool stays.
    if (Happens(30)) {
        RunOneOf(symbols);
        RunOneOf({commands::InsertTool});
    }
    else if (Happens(15)) {
        RunOneOf({commands::SelectTool, commands::DeleteTool, commands::PropertiesTool});
    }
    // The commands above may have closed the view. The old pointer is therefore just compared,
    // never followed, and the view is fetched afresh.
    if (ActiveScoreView() == view)
        UseScore(*ActiveScoreView());
}

void RandomUser::UseScore(CVexmora4View& view)
{
    CScore& score = static_cast<CVexmora4Doc*>(view.GetDocument())->GetScore();
    QWidget& canvas = *static_cast<QAbstractScrollArea*>(view.GetWidget())->viewport();
    // The line that it scrolls to may be wider than the window.
    const auto findShownPoint = [&](bool mayScroll) {
        // Starts outside the canvas so that the loop runs at least once. After ten misses the last
        // point is returned as it is, which is why both points are tested again before the drag.
        QPoint point(-1, -1);
        for (int left = 10; left > 0 && !canvas.rect().contains(point); --left)
            point = FindPointInScore(view, score, random, mayScroll);
        return point;
    };
    // The first point may scroll the score, the second may not: scrolling then would move the
    // first one away from what it was chosen for. In 60% both are the same, which makes a click.
    const QPoint from = findShownPoint(true);
    const QPoint to = Happens(60) ? from : findShownPoint(false);
    if (canvas.rect().contains(from) && canvas.rect().contains(to))
        DragMouse(canvas, from, to);
}

void RandomUser::OpenFile()
{
    const QStringList files = folder.entryList(QDir::Files);
    // OneOf takes the remainder by the size of the list, so an empty list has to be turned away
    // before it.
    if (files.isEmpty())
        return;
    const QString path = folder.filePath(OneOf(files));
    log << "open " << path.toStdString() << std::endl;
    TheApp().OpenDocumentPath(path);
}

Qt::KeyboardModifiers RandomUser::SomeModifiers()
{
    // Each modifier has its own 7%, so about 80% of the calls return none (0.93 cubed) and
    // combinations are rare.
    Qt::KeyboardModifiers modifiers;
    for (const Qt::KeyboardModifier modifier : {Qt::ShiftModifier, Qt::ControlModifier, Qt::AltModifier})
        if (Happens(7))
            modifiers |= modifier;
    return modifiers;
}

void RandomUser::PressKeys(QWidget& window)
{
    static constexpr Qt::Key Keys[] = {Qt::Key_Return,   Qt::Key_Escape, Qt::Key_Tab,    Qt::Key_Backspace,
                                       Qt::Key_Delete,   Qt::Key_Left,   Qt::Key_Right,  Qt::Key_Up,
                                       Qt::Key_Down,     Qt::Key_Home,   Qt::Key_End,    Qt::Key_PageUp,
                                       Qt::Key_PageDown, Qt::Key_Space,  Qt::Key_Insert, Qt::Key_F2,
                                       Qt::Key_F5,       Qt::Key_F8,     Qt::Key_Menu};
    QPointer<QWindow> handle = window.windowHandle();
    // One to four keys. A key may hide or delete the window, so the handle is tested before each
    // of them.
    for (int left = 1 + Below(4); left > 0 && handle != nullptr && handle->isVisible(); --left) {
        // Half of the keys come from the list, the others from the 59 codes between Space and Z,
        // which include digits and punctuation.
        const auto key = Happens(50) ? OneOf(Keys) : Qt::Key(Qt::Key_Space + Below(Qt::Key_Z - Qt::Key_Space + 1));
        const Qt::KeyboardModifiers modifiers = SomeModifiers();
        // Ctrl+Q is the usual shortcut for quitting. It is skipped with any further modifiers too,
        // and still counts as one of the keys.
        if (modifiers.testFlag(Qt::ControlModifier) && key == Qt::Key_Q)
            continue;
        log << "key " << QKeySequence(int(key | modifiers)).toString().toStdString() << std::endl;
        ClickKey(handle, key, modifiers);
    }
}

// The widget must not be empty, as Below divides by the limit it is given. In 40% a second point
// is drawn, which makes a drag unless it happens to be the same.
void RandomUser::UseMouse(QWidget& widget)
{
    const auto somewhere = [&] { return QPoint(Below(size_t(widget.width())), Below(size_t(widget.height()))); };
    const QPoint from = somewhere();
    DragMouse(widget, from, Happens(40) ? somewhere() : from);
}

void RandomUser::DragMouse(QWidget& widget, QPoint from, QPoint to)
{
    const Qt::MouseButton button = Happens(20) ? Qt::RightButton : Qt::LeftButton;
    const Qt::KeyboardModifiers modifiers = SomeModifiers();
    // The events go to the native window and not to the widget, so both points are turned into
    // window coordinates, which are also those in the log.
    from = widget.mapTo(widget.window(), from);
    to = widget.mapTo(widget.window(), to);
    const bool isDouble = from == to && Happens(15);
    log << (from != to ? "drag "
            : isDouble ? "double-click "
                       : "click ")
        << Describe(widget) << ' ' << from.x() << ',' << from.y();
    if (from != to)
        log << " to " << to.x() << ',' << to.y();
    log << (button == Qt::RightButton ? " right" : "") << " with " << int(modifiers) << std::endl;

    QPointer<QWindow> window = widget.window()->windowHandle();
    if (window == nullptr)
        return;
    QTest::mouseMove(window, from);
    // A double click is a whole click here followed by the ordinary press and release below at the
    // same place.
    if (isDouble)
        ClickMouse(window, button, modifiers, from); // and the second one at once
    if (window != nullptr)
        QTest::mousePress(window, button, modifiers, from);
    // A drag moves in three equal steps, so that the program sees the mouse on its way: from 0,0
    // to 30,60 it passes 10,20 and 20,40 and ends at 30,60. For a click the loop does not run.
    for (int step = 1; step <= 3 && from != to && window != nullptr; ++step)
        QTest::mouseMove(window, from + (to - from) * step / 3);
    if (window != nullptr)
        QTest::mouseRelease(window, button, modifiers, to);
}

// Sends Escape to the active window, or to the main window if there is none.
void RandomUser::LetGo()
{
    QWidget* window = QApplication::activeWindow();
    if (window == nullptr) // The drag began in a dialog that has been closed meanwhile.
        window = TheApp().GetFrame();
    if (window->windowHandle() == nullptr)
        return;
    log << "let go" << std::endl;
    ClickKey(window->windowHandle(), Qt::Key_Escape);
}

QString RandomUser::SomeText()
{
    // Besides ordinary input there are an empty text, a negative number, one that does not fit
    // into 32 bits, and characters outside ASCII.
    static const char* const Texts[] = {"",    "0",   "1",     "3",    "-7",         "64",           "12.5",
                                        "4/4", "120", "Large", "Cm7b", "la-la le_i", "999999999999", "Straße \u266F"};
    return QString::fromUtf8(OneOf(Texts));
}

void RandomUser::UseSomethingIn(QWidget& window)
{
    const QList<QWidget*> widgets = ShownIn<QWidget>(window);
    if (widgets.isEmpty())
        return UseMouse(window);
    QWidget* widget = OneOf(widgets);
    // A scroll area receives its mouse events through the viewport, so that takes its place.
    if (auto* scrollArea = qobject_cast<QAbstractScrollArea*>(widget);
        scrollArea && !scrollArea->viewport()->size().isEmpty())
        widget = scrollArea->viewport();

    if (auto* edit = qobject_cast<QLineEdit*>(widget); edit != nullptr && !edit->isReadOnly() && Happens(80)) {
        const QString text = SomeText();
        log << "type into " << Describe(*edit) << ": " << text.toStdString() << std::endl;
        // With everything selected, the first character typed replaces the old text. An empty text
        // types nothing, so Delete clears the field instead.
        edit->setFocus();
        edit->selectAll();
        const QPointer<QWindow> handle = window.windowHandle();
        if (text.isEmpty())
            ClickKey(window.windowHandle(), Qt::Key_Delete);
        // The key code is that of the capital letter, as Qt numbers its keys, while the text
        // carries the character as it is. The handle is tested for each event, as typing may close
        // the window.
        for (const QChar character : text)
            for (const QTest::KeyAction action : {QTest::Press, QTest::Release})
                if (handle != nullptr)
                    QTest::sendKeyEvent(action, handle, Qt::Key(character.toUpper().unicode()), QString(character),
                                        Qt::NoModifier);
    }
    else if (auto* box = qobject_cast<QComboBox*>(widget); box != nullptr && box->count() > 0 && Happens(70)) {
        const int index = Below(size_t(box->count()));
        log << "choose " << index << " in " << Describe(*box) << std::endl;
        const QPointer<QComboBox> changed = box;
        box->setFocus();
        // Qt emits activated for a choice by the user but not for setCurrentIndex, so it is
        // emitted by hand. A handler of the first change may have deleted the box, hence the
        // QPointer.
        box->setCurrentIndex(index);
        if (changed != nullptr)
            emit box->activated(index);
    }
    else {
        UseMouse(*widget);
    }
}

void RandomUser::Answer(QWidget& window)
{
    // A new window starts its count again. For a progress dialog the number of calls before
    // cancelling is drawn here; in 75% it is -1, which the count never reaches.
    if (answered != &window) {
        answered = &window;
        patience = 0;
        cancelAt = Happens(25) ? Below(1000) : -1;
        log << "  in " << Describe(window) << " \"" << window.windowTitle().toStdString() << '"' << std::endl;
    }
    ++patience;
    // Progress dialogs are mostly just waited for. They return before the limits below, which
    // would otherwise cut off long work.
    if (window.objectName() == QLatin1String("CProgressDlg")) {
        if (patience == cancelAt)
            Leave(window);
        return;
    }
    log << "  ";
    // Order matters. Menus come first because UseMenu has its own, smaller limit. Other dialogs
    // are left from the 41st action on and closed from the 81st, while file dialogs are answered
    // at once and message boxes by a button.
    if (auto* menu = qobject_cast<QMenu*>(&window)) {
        UseMenu(*menu);
    }
    else if (patience > LongestAnswer * 2) {
        log << "close" << std::endl;
        window.close();
    }
    else if (auto* fileDialog = qobject_cast<QFileDialog*>(&window)) {
        ChooseFile(*fileDialog);
    }
    else if (window.inherits("QMessageBox") || patience > LongestAnswer || Happens(12)) {
        Leave(window);
    }
    else if (Happens(10)) {
        PressKeys(window);
    }
    else {
        UseSomethingIn(window);
    }
}

void RandomUser::UseMenu(QMenu& menu)
{
    QList<QAction*> entries;
    for (QAction* action : menu.actions())
        if (action->isEnabled() && action->isVisible() && !action->isSeparator() && !IsForbidden(*action))
            entries.append(action);
    // Leaves after five actions in the same menu at the latest, which ends the round if its
    // entries do not close it.
    if (entries.isEmpty() || patience > 5 || Happens(20)) {
        log << "leave the menu" << std::endl;
        menu.close();
        return;
    }
    QAction* entry = OneOf(entries);
    log << "menu " << entry->text().toStdString() << std::endl;
    // The menu is a window of its own, so the geometry of the entry is already in window
    // coordinates.
    const QPoint place = menu.actionGeometry(entry).center();
    const QPointer<QWindow> window = menu.windowHandle();
    QTest::mouseMove(window, place);
    ClickMouse(window, Qt::LeftButton, {}, place);
}

void RandomUser::ChooseFile(QFileDialog& dialog)
{
    if (Happens(25)) {
        log << "cancel" << std::endl;
        return dialog.reject();
    }
    const QStringList filters = dialog.nameFilters();
    if (!filters.isEmpty())
        dialog.selectNameFilter(OneOf(filters));
    const QStringList files = folder.entryList(QDir::Files);
    const bool isDocument = !dialog.selectedNameFilter().contains(QLatin1String("(*)")); // and no printed page
    QString name;
    // A new name is used for saving, and also for opening when the folder is empty. An existing
    // file is overwritten in one of five saves as a document. The counter keeps the new names of
    // one run apart.
    if (dialog.fileMode() == QFileDialog::Directory)
        name = folder.path();
    else if (!files.isEmpty() && (dialog.acceptMode() == QFileDialog::AcceptOpen || (isDocument && Happens(20))))
        name = folder.filePath(OneOf(files));
    else
        name = folder.filePath(QStringLiteral("saved%1").arg(++filesNamed));
    log << "file " << name.toStdString() << " as " << dialog.selectedNameFilter().toStdString() << std::endl;
    // The line edit of Qt's own file dialog goes by this object name.
    if (auto* edit = dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit")))
        edit->setText(name);
    // accept is protected in QFileDialog but public in QDialog. It is virtual, so the call still
    // reaches the file dialog's version.
    static_cast<QDialog&>(dialog).accept();
}

// Tries to close the dialog by one of the buttons in its button boxes. Without those it takes any
// push button in 70%, and Escape otherwise.
void RandomUser::Leave(QWidget& dialog)
{
    QList<QAbstractButton*> buttons;
    for (const QDialogButtonBox* box : ShownIn<QDialogButtonBox>(dialog))
        for (QAbstractButton* button : box->buttons())
            if (button->isEnabled() && button->isVisible())
                buttons.append(button);
    if (buttons.isEmpty() && Happens(70))
        for (QPushButton* button : ShownIn<QPushButton>(dialog))
            buttons.append(button);
    // Every 40th action is Escape even if there are buttons, in case none of them closes the
    // dialog. After the 80th, Answer closes the window itself.
    if (buttons.isEmpty() || patience % LongestAnswer == 0) {
        log << "escape" << std::endl;
        ClickKey(dialog.windowHandle(), Qt::Key_Escape);
        return;
    }
    QAbstractButton* button = OneOf(buttons);
    log << "press " << button->text().toStdString() << std::endl;
    // With the mouse, which the program holds back until a closed dialog has returned to its caller.
    ClickMouse(dialog.windowHandle(), Qt::LeftButton, {}, button->mapTo(&dialog, button->rect().center()));
}

} // namespace vx
