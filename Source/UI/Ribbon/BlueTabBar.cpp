#include "UI/Ribbon/BlueTabBar.h"

#include "Resources/Commands.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Ribbon/VXQtBluePageWidget.h"
#include "UI/Theme/Theme.h"

#include <QBoxLayout>
#include <QFrame>
#include <QTabBar>
#include <QTabWidget>

#include <algorithm>

namespace vx {

namespace {

constexpr int RibbonHeight = 110;
constexpr int TabsAndPageHeight = 98;
constexpr double TabFontScale = 1.2;

constexpr QSize RibbonButtonSize(44, 44);
constexpr QSize HistoryButtonSize(33, 45);
constexpr QSize HistoryListButtonSize(15, 45);
constexpr int ButtonGroupSpacing = 3;
constexpr int SeparatorWidth = 2;

/// All tabs are as wide as the widest.
class VXQtBlueTabBar : public QTabBar
{
protected:
    QSize tabSizeHint(int index) const override
    {
        QSize size = QTabBar::tabSizeHint(index);
        for (int other = 0; other < count(); ++other)
            size.setWidth(std::max(size.width(), QTabBar::tabSizeHint(other).width()));
        return size;
    }
};

class VXQtBlueTabWidget : public QTabWidget
{
public:
    VXQtBlueTabWidget()
    {
        setStyleSheet(GetCurrentTheme().MakeTabWidgetStyleSheet());
        setTabBar(new VXQtBlueTabBar);
        tabBar()->setDrawBase(false);
        tabBar()->setFocusPolicy(Qt::NoFocus); // the keys stay with the document
        setFocusPolicy(Qt::NoFocus);
    }
};

} // namespace

CBlueTabBar::CBlueTabBar(QWidget* parent) : QToolBar(parent), tabWidget(new VXQtBlueTabWidget)
{
    setObjectName(QStringLiteral("CBlueTabBar"));
    setMovable(false);
    setFloatable(false);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setStyleSheet(GetCurrentTheme().MakeToolBarStyleSheet());
    layout()->setContentsMargins({});

    auto* band = new QWidget;
    band->setFixedHeight(RibbonHeight);
    band->setStyleSheet(GetCurrentTheme().MakeAccentBackgroundStyleSheet());
    auto* column = new QVBoxLayout(band);
    column->setSpacing(0);
    column->setContentsMargins({});
    column->addStretch();
    column->addWidget(tabWidget);
    addWidget(band);

    tabWidget->setFixedHeight(TabsAndPageHeight);
    QFont tabFont = tabWidget->font();
    tabFont.setBold(true);
    if (tabFont.pointSize() > 0) // a desktop may give its font in pixels
        tabFont.setPointSize(int(tabFont.pointSize() * TabFontScale));
    tabWidget->tabBar()->setFont(tabFont);

    for (const RibbonPage& page : ListRibbonPages())
        AddPage(page);
}

// Filling the pages

void CBlueTabBar::AddPage(const RibbonPage& description)
{
    const int kind = description.kind;
    auto* page = new VXQtBluePageWidget;
    page->setObjectName(QLatin1String(description.objectName));
    pages[kind] = {page, description.title};
    tabWidget->addTab(page, description.title);

    for (const std::vector<CommandId>& group : description.groups) {
        if (!page->GetRow().isEmpty())
            AddSeparator(kind);
        for (const CommandId command : group)
            if (command == commands::Undo || command == commands::Redo)
                AddButtonGroup(kind, command, command == commands::Undo ? commands::UndoList : commands::RedoList);
            else
                AddCommandButton(kind, command);
    }
    page->GetRow().addStretch();
}

void CBlueTabBar::AddCommandButton(int kind, CommandId command)
{
    pages.at(kind).widget->GetRow().addWidget(new CVXToolBtn(RibbonButtonSize, int(command), nullptr));
}

void CBlueTabBar::AddButtonGroup(int kind, CommandId command, CommandId listCommand)
{
    auto* group = new QHBoxLayout;
    group->setSpacing(ButtonGroupSpacing);
    pages.at(kind).widget->GetRow().addLayout(group);
    group->addWidget(new CVXToolBtn(HistoryButtonSize, int(command), nullptr));
    group->addWidget(new CVXToolBtn(HistoryListButtonSize, int(listCommand), nullptr));
}

void CBlueTabBar::AddSeparator(int kind)
{
    auto* line = new QFrame;
    line->setFrameStyle(QFrame::VLine | QFrame::Plain);
    line->setStyleSheet(GetCurrentTheme().MakeSeparatorStyleSheet(SeparatorWidth, RibbonButtonSize.height()));
    auto* room = new QHBoxLayout;
    room->setContentsMargins(RibbonButtonSize.width() / 4, 0, RibbonButtonSize.width() / 4, 0);
    pages.at(kind).widget->GetRow().addLayout(room);
    room->addWidget(line);
}

void CBlueTabBar::InsertWidget(int kind, QWidget* widget, int index)
{
    QHBoxLayout& row = pages.at(kind).widget->GetRow();
    row.insertWidget(index < 0 ? row.count() - 1 : index, widget); // the last item is the stretch
}

void CBlueTabBar::AppendGroup(int kind, QWidget* widget)
{
    QHBoxLayout& row = pages.at(kind).widget->GetRow();
    QLayoutItem* stretch = row.takeAt(row.count() - 1);
    AddSeparator(kind);
    row.addWidget(widget);
    row.addItem(stretch);
}

// Pages and tabs

QWidget* CBlueTabBar::GetPage(int kind) const
{
    const auto found = pages.find(kind);
    return found != pages.end() ? found->second.widget : nullptr;
}

CVXToolBtn* CBlueTabBar::FindButton(int kind, int command) const
{
    if (const QWidget* page = GetPage(kind))
        for (CVXToolBtn* button : page->findChildren<CVXToolBtn*>())
            if (button->GetCommand() == command)
                return button;
    return nullptr;
}

int CBlueTabBar::GetCurrentTabKind() const
{
    for (const auto& [kind, page] : pages)
        if (page.widget == tabWidget->currentWidget())
            return kind;
    return ribbon_page::InputOutput;
}

void CBlueTabBar::ShowTab(int kind)
{
    if (const int index = tabWidget->indexOf(GetPage(kind)); tabWidget->isTabEnabled(index))
        tabWidget->setCurrentIndex(index);
}

void CBlueTabBar::SetTabPresent(int kind, bool present)
{
    const Page& page = pages.at(kind);
    const int index = tabWidget->indexOf(page.widget);
    if (present && index < 0)
        tabWidget->addTab(page.widget, page.title);
    else if (!present && index >= 0)
        tabWidget->removeTab(index);
}

void CBlueTabBar::SetTabsEnabled(int kinds, bool enabled)
{
    for (const auto& [kind, page] : pages)
        if ((kind & kinds) != 0) {
            page.widget->setEnabled(enabled);
            tabWidget->setTabEnabled(tabWidget->indexOf(page.widget), enabled);
        }
}

} // namespace vx
