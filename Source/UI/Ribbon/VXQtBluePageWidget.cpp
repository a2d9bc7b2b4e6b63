#include "UI/Ribbon/VXQtBluePageWidget.h"

#include "UI/Controls/VXToolBtn.h"
#include "UI/Theme/Theme.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QScrollArea>
#include <QScrollBar>

namespace vx {

namespace {

constexpr int PageHeight = 60;
constexpr QMargins PageMargins(9, 9, 9, 6);
constexpr int RowSpacing = 9;
constexpr QSize ScrollArrowSize(15, 45);
constexpr int LeftArrowImages = 647965;
constexpr int RightArrowImages = 647966;

} // namespace

VXQtBluePageWidget::VXQtBluePageWidget(QWidget* parent)
    : QWidget(parent), scrollArea(new QScrollArea), row(new QHBoxLayout(new QWidget(scrollArea)))
{
    setFixedHeight(PageHeight);
    setAttribute(Qt::WA_StyledBackground);
    setStyleSheet(GetCurrentTheme().MakeWindowBackgroundStyleSheet() + GetCurrentTheme().MakeToolTipStyleSheet());

    row->setSpacing(RowSpacing);
    row->setContentsMargins({});
    scrollArea->setWidget(row->parentWidget());
    scrollArea->setWidgetResizable(true);
    scrollArea->setFrameShape(QFrame::NoFrame);
    scrollArea->setFocusPolicy(Qt::NoFocus);
    scrollArea->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollArea->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(scrollArea->horizontalScrollBar(), &QScrollBar::rangeChanged, this,
            &VXQtBluePageWidget::ShowArrowsIfNeeded);

    auto* outer = new QHBoxLayout(this);
    outer->setSpacing(0);
    outer->setContentsMargins(PageMargins);
    outer->addWidget(scrollArea);
    leftButton = AddArrow("leftButton", LeftArrowImages, QAbstractSlider::SliderSingleStepSub);
    rightButton = AddArrow("rightButton", RightArrowImages, QAbstractSlider::SliderSingleStepAdd);
}

QToolButton* VXQtBluePageWidget::AddArrow(const char* name, int images, int sliderAction)
{
    auto* arrow = new CVXToolBtn(this);
    arrow->setObjectName(QLatin1String(name));
    arrow->setFixedSize(ScrollArrowSize);
    arrow->SetStyleFromCommand(images);
    arrow->setToolTip(tr("More tools"));
    arrow->setAccessibleName(arrow->toolTip());
    arrow->setAutoRepeat(true);
    arrow->hide();
    layout()->addWidget(arrow);
    connect(arrow, &QToolButton::clicked, this, [this, sliderAction] {
        scrollArea->horizontalScrollBar()->triggerAction(QAbstractSlider::SliderAction(sliderAction));
    });
    return arrow;
}

void VXQtBluePageWidget::resizeEvent(QResizeEvent*) { ShowArrowsIfNeeded(); }

/// Qt would pass the focus on, perhaps into another document, which would choose a page of its own meanwhile.
void VXQtBluePageWidget::hideEvent(QHideEvent*)
{
    if (QWidget* field = QApplication::focusWidget(); field != nullptr && isAncestorOf(field))
        field->clearFocus();
}

/// By the whole width of the page: the arrows must not stay only because they take room themselves.
void VXQtBluePageWidget::ShowArrowsIfNeeded()
{
    const bool isTooLong = row->minimumSize().width() > rect().marginsRemoved(PageMargins).width();
    leftButton->setVisible(isTooLong);
    rightButton->setVisible(isTooLong);
}

} // namespace vx
