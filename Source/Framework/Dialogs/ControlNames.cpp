/*
 * Gives an accessible name to each control that Tab reaches and that has neither a name nor a
 * caption. One pass over the window sorts its widgets into labels with a buddy, other captions and
 * nameless controls; a second names each of the latter from its own label, else from the nearest
 * caption, else from its surroundings. Captions are found by geometry, so the hidden pages are
 * laid out first.
 */
#include "Framework/Dialogs/ControlNames.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLayout>
#include <QMap>
#include <QStackedWidget>

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

/// Pages of tabs have no size until they are first shown.
void LayOutHiddenPages(QWidget& window)
{
    // Without sizes and positions, FindCaption would measure distances between controls that all
    // lie in the wrong place.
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
    // "&Width:" becomes "Width": neither the colon nor the mnemonic mark should be read out.
    if (text.endsWith(QLatin1Char(':')))
        text.chop(1);
    return text.remove(QLatin1Char('&')).trimmed();
}

bool IsNameless(const QWidget& control)
{
    // A control with a focus proxy hands the focus on, as the edit inside a spin box does, so it
    // needs no name.
    const bool isReached = (control.focusPolicy() & Qt::TabFocus) != 0 && control.focusProxy() == nullptr;
    return isReached && control.accessibleName().isEmpty() && CaptionOf(control).isEmpty();
}

/// How far a caption is from a control that stands right of it or below it. Negative anywhere else.
int DistanceOf(const QRect& caption, const QRect& control)
{
    constexpr int FarthestAbove = 40;
    constexpr int PreferRow = 1000; // a caption in the same row wins
    // A caption ending at x = 50 beside a control starting at 60 gives 10; one that stands 5 above
    // the control gives 1005 and loses.
    if (caption.left() < control.left() && std::abs(caption.center().y() - control.center().y()) < caption.height())
        return std::max(control.left() - caption.right(), 0);
    const int gap = control.top() - caption.bottom();
    // A caption 20 high may overlap the control's top by less than 10, and the two must share some
    // horizontal range.
    const bool isAbove = gap > -caption.height() / 2 && gap < FarthestAbove && caption.left() <= control.right() &&
                         caption.right() >= control.left();
    return isAbove ? PreferRow + std::max(gap, 0) : -1;
}

QWidget* FindCaption(const QWidget& window, const QWidget& control, const QList<QWidget*>& captions)
{
    // Both rectangles are brought into the window's coordinates before they are compared.
    const auto placeOf = [&](const QWidget& widget) { return QRect(widget.mapTo(&window, QPoint()), widget.size()); };
    QWidget* nearest = nullptr;
    int least = 0;
    for (QWidget* caption : captions) {
        // Only siblings count, so a caption in another group or page is not taken. Of two equally
        // near, the first found stays.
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
    // From the most specific to the least: tool tip, innermost group with a title, window title.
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
    QMap<QWidget*, QWidget*> labels; // of the controls whose form says so
    for (QWidget* widget : window.findChildren<QWidget*>()) {
        const auto* label = qobject_cast<const QLabel*>(widget);
        if (label != nullptr && label->buddy() != nullptr)
            labels[label->buddy()] = widget;
        else if (!CaptionOf(*widget).isEmpty())
            captions << widget;
        else if (IsNameless(*widget))
            nameless << widget;
    }
    for (QWidget* control : nameless) {
        QWidget* caption = labels.contains(control) ? labels[control] : FindCaption(window, *control, captions);
        control->setAccessibleName(caption != nullptr ? CaptionOf(*caption) : NameOfSurroundings(window, *control));
        // A list that drops down tells its current entry in place of its name; for that, its label is asked.
        auto* label = qobject_cast<QLabel*>(caption);
        // With a buddy, QLabel turns "&" into a mnemonic instead of showing it, so such a text
        // would change on screen. A buddy set already is kept.
        const bool mayPoint =
            label != nullptr && label->buddy() == nullptr && !label->text().contains(QLatin1Char('&'));
        if (mayPoint && qobject_cast<QComboBox*>(control) != nullptr)
            label->setBuddy(control);
    }
}

} // namespace vx
