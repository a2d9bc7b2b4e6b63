#include "Framework/Dialogs/ControlNames.h"

#include <QAbstractButton>
#include <QGroupBox>
#include <QLabel>
#include <QLayout>
#include <QStackedWidget>

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

/// Pages of tabs have no size until they are first shown.
void LayOutHiddenPages(QWidget& window)
{
    for (QStackedWidget* pages : window.findChildren<QStackedWidget*>()) {
        for (int index = 0; index < pages->count(); ++index) {
            QWidget& page = *pages->widget(index);
            if (page.layout() == nullptr || index == pages->currentIndex())
                continue;
            page.resize(page.size().expandedTo(page.sizeHint()));
            page.layout()->activate();
        }
    }
}

QString CaptionOf(const QWidget& widget)
{
    const auto* label = qobject_cast<const QLabel*>(&widget);
    const auto* button = qobject_cast<const QAbstractButton*>(&widget);
    QString text = label != nullptr ? label->text() : button != nullptr ? button->text() : QString();
    if (text.endsWith(QLatin1Char(':')))
        text.chop(1);
    return text.trimmed();
}

bool IsNameless(const QWidget& control)
{
    const bool isReached = (control.focusPolicy() & Qt::TabFocus) != 0 && control.focusProxy() == nullptr;
    return isReached && control.accessibleName().isEmpty() && CaptionOf(control).isEmpty();
}

/// How far a caption is from a control that stands right of it or below it. Negative anywhere else.
int DistanceOf(const QRect& caption, const QRect& control)
{
    constexpr int FarthestAbove = 40;
    constexpr int PreferRow = 1000; // a caption in the same row wins
    if (caption.left() < control.left() && std::abs(caption.center().y() - control.center().y()) < caption.height())
        return std::max(control.left() - caption.right(), 0);
    const int gap = control.top() - caption.bottom();
    const bool isAbove = gap > -caption.height() / 2 && gap < FarthestAbove && caption.left() <= control.right() &&
                         caption.right() >= control.left();
    return isAbove ? PreferRow + std::max(gap, 0) : -1;
}

QWidget* FindCaption(const QWidget& window, const QWidget& control, const QList<QWidget*>& captions)
{
    const auto placeOf = [&](const QWidget& widget) { return QRect(widget.mapTo(&window, QPoint()), widget.size()); };
    QWidget* nearest = nullptr;
    int least = 0;
    for (QWidget* caption : captions) {
        if (caption->parentWidget() != control.parentWidget())
            continue;
        const int distance = DistanceOf(placeOf(*caption), placeOf(control));
        if (distance >= 0 && (nearest == nullptr || distance < least)) {
            nearest = caption;
            least = distance;
        }
    }
    return nearest;
}

QString NameOfSurroundings(const QWidget& window, const QWidget& control)
{
    if (!control.toolTip().isEmpty())
        return control.toolTip();
    for (const QWidget* around = control.parentWidget(); around != nullptr && around != &window;
         around = around->parentWidget()) {
        const auto* group = qobject_cast<const QGroupBox*>(around);
        if (group != nullptr && !group->title().isEmpty())
            return group->title();
    }
    return window.windowTitle();
}

} // namespace

void NameControlsByLabels(QWidget& window)
{
    LayOutHiddenPages(window);
    QList<QWidget*> captions, nameless;
    QList<const QWidget*> buddies;
    for (QWidget* widget : window.findChildren<QWidget*>()) {
        const auto* label = qobject_cast<const QLabel*>(widget);
        if (label != nullptr && label->buddy() != nullptr)
            buddies << label->buddy();
        else if (!CaptionOf(*widget).isEmpty())
            captions << widget;
        else if (IsNameless(*widget))
            nameless << widget;
    }
    for (QWidget* control : nameless) {
        if (buddies.contains(control))
            continue;
        QWidget* caption = FindCaption(window, *control, captions);
        auto* label = qobject_cast<QLabel*>(caption);
        // Lists tell nobody their own name, but whose label it is that names them.
        if (label != nullptr && label->buddy() == nullptr && !label->text().contains(QLatin1Char('&')))
            label->setBuddy(control);
        else
            control->setAccessibleName(caption != nullptr ? CaptionOf(*caption) : NameOfSurroundings(window, *control));
    }
}

} // namespace vx
