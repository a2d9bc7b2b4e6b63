#pragma once

#include "Resources/Commands.h"

#include <QDir>
#include <QPointer>
#include <QWidget>

#include <fstream>
#include <random>

class QFileDialog;
class QMenu;

namespace vx {

class CVexmora4View;

/// Uses whatever window is open without knowing what it is for: runs commands, clicks, drags and types. The same seed
/// does the same again, as far as timers and threads let it. All files that it names lie in one folder.
class RandomUser
{
public:
    RandomUser(unsigned seed, const QDir& folder, std::ostream& log);

    void Act();                   ///< In the main window and those beside it.
    void Answer(QWidget& window); ///< Does one thing in an open dialog or menu. Sooner or later it closes it.
    void LetGo();                 ///< Of the mouse, after a drag that a nested event loop has swallowed.

private:
    int Below(size_t limit) { return int(random() % limit); }
    bool Happens(int percent) { return Below(100) < percent; }
    template <class List>
    auto OneOf(const List& list)
    {
        return list[Below(std::size(list))];
    }

    void RunOneOf(const std::vector<CommandId>& commands);
    void OpenFile();
    void PressKeys(QWidget& window);
    void CopyAndPaste();
    void UseDocumentWindow();
    void UseScore(CVexmora4View& view);
    void UseMouse(QWidget& widget);
    void DragMouse(QWidget& widget, QPoint from, QPoint to);
    void UseSomethingIn(QWidget& window);
    void UseMenu(QMenu& menu);
    void ChooseFile(QFileDialog& dialog);
    void Leave(QWidget& dialog);
    QString SomeText();
    Qt::KeyboardModifiers SomeModifiers();

    std::mt19937 random;
    const QDir folder;
    std::ostream& log; ///< Each action is written before it is done.
    std::vector<CommandId> symbols, otherCommands;
    QPointer<QWidget> answered; ///< The window that it last did something in, and how often so far.
    int patience = 0;
    int cancelAt = 0; ///< In a progress dialog; -1 waits for its end.
    int filesNamed = 0;
};

} // namespace vx
