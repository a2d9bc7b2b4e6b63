#include "UI/Controls/VXToolBtn.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/ShellServices.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "UI/Theme/Theme.h"
#include "UI/Theme/VXQtToolBtnStyle.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QStyleOptionToolButton>
#include <QVBoxLayout>

#include <algorithm>

namespace vx {

namespace {

constexpr int HoldTimer = 12;
constexpr int HoldTime = 1000; // milliseconds
constexpr int DropDownMargin = 3;
constexpr int CornerArrowMargin = 2;
constexpr QSize CornerArrowSize(6, 6);

} // namespace

namespace detail {

/// The column of further buttons that a tool button offers.
class VXQtToolBtnMenu : public QWidget
{
public:
    VXQtToolBtnMenu(CVXToolBtn& owner, const std::vector<int>& commands) : QWidget(&owner, Qt::Popup)
    {
        auto* column = new QVBoxLayout(this);
        column->setContentsMargins(QMargins() + DropDownMargin);
        column->setSpacing(1);
        for (const int command : commands) {
            auto* entry = new CVXToolBtn(owner.size(), command, this);
            column->addWidget(entry);
            connect(entry, &QToolButton::clicked, this, [this, &owner, command] {
                owner.SetCommand(command);
                close();
            });
        }
    }
};

} // namespace detail

CVXToolBtn::CVXToolBtn(QWidget* parentWidget) : QToolButton(parentWidget)
{
    setAttribute(Qt::WA_Hover);
    AttachWidget(this);
    RouteQtEvents({QEvent::MouseButtonPress, QEvent::MouseButtonRelease});
}

CVXToolBtn::CVXToolBtn(QSize size, int command, QWidget* parentWidget, int imageVariant, bool withToolTip)
    : CVXToolBtn(parentWidget)
{
    variant = imageVariant;
    Setup(command, size, withToolTip);
}

CVXToolBtn::~CVXToolBtn() = default;

// Its command

void CVXToolBtn::Setup(int command, QSize size, bool withToolTip)
{
    setFixedSize(size);
    BindCommand(command, withToolTip);
}

void CVXToolBtn::BindCommand(int command, bool withToolTip)
{
    showsToolTip = withToolTip;
    SetCommand(command);
}

void CVXToolBtn::SetCommand(int command)
{
    if (QAction* former = defaultAction())
        removeAction(former);
    commandId = command;
    SetStyleFromCommand(command, size() == StandardSize);
    if (VXQtAction* action = GetAcceleratorManager().FindAction(command))
        setDefaultAction(action);
    else {
        setCheckable(false);
        setEnabled(command == NoCommand);
        setToolTip(SplitCommandString(uint32_t(command)).tip.ToQString());
    }
    setAccessibleName(toolTip());
    TakeOffTexts();
}

void CVXToolBtn::SetStyleFromCommand(int command, bool isStandardSize)
{
    const auto image = [&](VisualState state) {
        return GetCurrentTheme().GetCommandImage(uint32_t(command), state, variant, isStandardSize);
    };
    stateStyle =
        std::make_unique<VXQtToolBtnStyle>(std::array{image(VisualState::Normal), image(VisualState::Hover),
                                                      image(VisualState::Pressed), image(VisualState::Disabled)});
    update();
}

/// Qt copies the action's texts to the button whenever the action changes.
void CVXToolBtn::actionEvent(QActionEvent* event)
{
    QToolButton::actionEvent(event);
    TakeOffTexts();
}

/// Qt forgets to tell a button that the pointer has left it when a dialog was opened from a menu above the button. So
/// it looks where the pointer goes.
void CVXToolBtn::enterEvent(QEvent* event)
{
    QToolButton::enterEvent(event);
    qApp->installEventFilter(this);
}

bool CVXToolBtn::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::MouseMove && underMouse() && !isDown() &&
        !rect().contains(mapFromGlobal(static_cast<const QMouseEvent*>(event)->globalPos()))) {
        QEvent leave(QEvent::Leave);
        QCoreApplication::sendEvent(this, &leave);
    }
    return QToolButton::eventFilter(watched, event);
}

void CVXToolBtn::leaveEvent(QEvent* event)
{
    qApp->removeEventFilter(this);
    update();
    QToolButton::leaveEvent(event);
    if (defaultAction() != nullptr)
        Shell().ShowCommandPrompt(0); // its command's prompt came with the pointer
}

void CVXToolBtn::TakeOffTexts()
{
    setText({});
    if (!showsToolTip)
        setToolTip({});
}

// The drop-down

void CVXToolBtn::SetDropDownCommands(const std::vector<int>& commands)
{
    dropDown = std::make_unique<detail::VXQtToolBtnMenu>(*this, commands);
    update();
}

void CVXToolBtn::ShowDropDown()
{
    if (!dropDown || !isEnabled())
        return;
    setDown(false); // the pop-up takes the mouse, so the button will not see it released
    dropDown->adjustSize();
    const QPoint corner = mapToGlobal(QPoint(width(), -DropDownMargin));
    const int lowestTop = screen()->availableGeometry().bottom() + 1 - dropDown->height();
    dropDown->move(corner.x(), std::min(corner.y(), lowestTop));
    dropDown->show();
}

void CVXToolBtn::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    StartTimer(HoldTimer, HoldTime);
    CWnd::OnLeftButtonDown(flags, point);
}

void CVXToolBtn::OnLeftButtonUp(uint32_t flags, CPoint point)
{
    StopTimer(HoldTimer);
    CWnd::OnLeftButtonUp(flags, point);
}

void CVXToolBtn::OnRightButtonUp(uint32_t flags, CPoint point)
{
    ShowDropDown();
    CWnd::OnRightButtonUp(flags, point);
}

void CVXToolBtn::OnTimer(uint32_t)
{
    StopTimer(HoldTimer);
    ShowDropDown();
}

// Painting

/// The style is asked directly. Set on the widget, each of some hundred would make a desktop style of its own, and the
/// style sheets of ribbon and palettes would come between.
void CVXToolBtn::paintEvent(QPaintEvent* event)
{
    if (!stateStyle)
        return QToolButton::paintEvent(event);
    QPainter painter(this);
    QStyleOptionToolButton option;
    initStyleOption(&option);
    if (hasFocus())
        option.state |= QStyle::State_MouseOver; // the keys are on it, as the mouse might be
    stateStyle->drawComplexControl(QStyle::CC_ToolButton, &option, &painter, this);
    if (!dropDown)
        return;
    const bool isPlain = isEnabled() && !isDown() && !isChecked();
    const QIcon arrow(isPlain ? QStringLiteral(":/icons/palettes/expandArrow_up.svg")
                              : QStringLiteral(":/icons/palettes/expandArrow_down.svg"));
    const QSize corner = size() - CornerArrowSize - QSize(CornerArrowMargin, CornerArrowMargin);
    arrow.paint(&painter, QRect(QPoint(corner.width(), corner.height()), CornerArrowSize));
}

} // namespace vx
