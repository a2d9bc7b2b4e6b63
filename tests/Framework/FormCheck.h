#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "Framework/Platform/Log.h"
#include "Framework/WinApi/Windows.h"

#include <QAbstractButton>
#include <QAccessible>
#include <QApplication>
#include <QDirIterator>
#include <QLabel>
#include <QTemporaryDir>
#include <QTranslator>

#include <gmock/gmock.h>

#include <map>

/// Whether the text of a label or button is cut off.
inline bool IsCut(const QWidget& widget)
{
    const auto* label = qobject_cast<const QLabel*>(&widget);
    if (label != nullptr && label->wordWrap())
        return label->isVisible() && label->height() < label->heightForWidth(label->width());
    const bool hasCaption = label != nullptr || widget.inherits("QAbstractButton");
    return hasCaption && widget.isVisible() && widget.width() < widget.minimumSizeHint().width();
}

/// Whether a screen reader has nothing to call it by.
inline bool IsNameless(QWidget& widget)
{
    QAccessibleInterface* reader = QAccessible::queryAccessibleInterface(&widget);
    return reader != nullptr && reader->text(QAccessible::Name).isEmpty();
}

/// Whether Tab reaches it, although it is nameless.
inline bool LacksName(QWidget& widget)
{
    const bool isReached = widget.isVisible() && (widget.focusPolicy() & Qt::TabFocus) != 0 && !widget.focusProxy();
    const bool isFrame = widget.inherits("QScrollArea") || widget.inherits("QTabBar");
    return isReached && !isFrame && IsNameless(widget);
}

/// Each control that the dialog works with is there once, and has a name. No caption is cut off.
inline void CheckDialog(vx::CDialog& dialog)
{
    const QTemporaryDir folder;
    QFile log(folder.filePath(QStringLiteral("log")));
    vx::SetLogFile(log.fileName().toStdString());
    EXPECT_TRUE(dialog.CreateForm());
    dialog.ExchangeDialogData(true);
    vx::SetLogFile("");
    EXPECT_TRUE(log.open(QIODevice::ReadOnly));
    EXPECT_THAT(log.readAll().toStdString(), testing::Not(testing::HasSubstr("no control")));

    dialog.ShowWindow(vx::show::Show);
    std::map<int, int> uses;
    for (QWidget* widget : dialog.GetWidget()->findChildren<QWidget*>()) {
        const auto control = vx::ReadControlId(widget);
        EXPECT_TRUE(!control || ++uses[control->id] == 1) << "control " << control->id;
        EXPECT_FALSE(IsCut(*widget)) << widget->objectName().toStdString();
        EXPECT_FALSE(LacksName(*widget)) << widget->objectName().toStdString();
    }
}

/// Checks the dialogs of a layer, by the names of their forms, in English and German. Every form below Source/<layer>
/// must have one, unless it is that of a view.
inline void CheckForms(const char* layer,
                       const std::map<std::string, std::function<std::unique_ptr<vx::CDialog>()>>& dialogs)
{
    QDirIterator forms(QStringLiteral(PROJECT_ROOT "/Source/") + QString::fromUtf8(layer), {QStringLiteral("*.ui")},
                       QDir::Files, QDirIterator::Subdirectories);
    while (forms.hasNext()) {
        const std::string form = QFileInfo(forms.next()).completeBaseName().toStdString();
        const bool isOfView = forms.filePath().contains(QLatin1String("Views/forms/"));
        EXPECT_TRUE(isOfView || dialogs.count(form) == 1) << "no dialog for " << form;
    }

    QTranslator german;
    ASSERT_TRUE(german.load(QCoreApplication::applicationDirPath() + QStringLiteral("/translations/Vexmora_de.qm")));
    for (const bool isGerman : {false, true}) {
        if (isGerman)
            QCoreApplication::installTranslator(&german);
        for (const auto& [name, make] : dialogs) {
            SCOPED_TRACE(name + (isGerman ? " in German" : ""));
            CheckDialog(*make());
        }
    }
}
