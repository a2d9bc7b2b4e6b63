#pragma once

#include "UI/Ribbon/RibbonPages.h"

#include <QToolBar>

#include <map>

class QTabWidget;

namespace vx {

class CVXToolBtn;
class VXQtBluePageWidget;

/// The ribbon: the pages of buttons across the top of the main window, which owns it. Kinds are those of ribbon_page::.
class CBlueTabBar : public QToolBar
{
    Q_OBJECT

public:
    explicit CBlueTabBar(QWidget* parent = nullptr); ///< With all pages of ListRibbonPages.

    QWidget* GetPage(int kind) const;                        ///< Null when it is not the kind of one page.
    CVXToolBtn* FindButton(int kind, int command) const;     ///< Null when that page has none.
    void InsertWidget(int kind, QWidget* widget, int index); ///< Into the page's row; -1 is behind its last button.
    void AppendGroup(int kind, QWidget* widget);             ///< At the end of the row, behind a separator.

    int GetCurrentTabKind() const;
    void ShowTab(int kind);                     ///< Does nothing while that page is disabled or absent.
    void SetTabPresent(int kind, bool present); ///< A tab comes back at the end.
    void SetTabsEnabled(int kinds, bool enabled);

private:
    struct Page
    {
        VXQtBluePageWidget* widget;
        QString title;
    };

    void AddPage(const RibbonPage& description);
    void AddCommandButton(int kind, CommandId command);
    void AddButtonGroup(int kind, CommandId command, CommandId listCommand);
    void AddSeparator(int kind);

    QTabWidget* tabWidget;
    std::map<int, Page> pages;
};

} // namespace vx
