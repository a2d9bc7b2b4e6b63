/*
 * Lets the user enter the numbers of one palette symbol, and writes them straight into values that
 * the caller owns. Each derived constructor sets up its form and binds spin boxes to numbers;
 * after that the base class does the work. Entries flow from box to number through Bind, and
 * changes from elsewhere flow back through ShowValues. The same dialog runs either as a floating
 * tool window, which hands the keyboard back on Return, or as a modal dialog with OK and Cancel.
 */
#include "UI/Palettes/CustomValueDialogs.h"

#include "Framework/Document/VXQtMdiWidget.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "UI/Palettes/PaletteManager.h"
#include "forms/ui_CPalCustomRestDlg.h"
#include "forms/ui_CPalCustomRhytmicGroupDlg.h"
#include "forms/ui_CPalCustomTimeSignatureDlg.h"

#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLineEdit>

namespace vx {

CPalCustomDlg::CPalCustomDlg(CommandId symbol, CWnd* parentWindow) : CDialog(parentWindow), symbol(symbol)
{
    SetHeightPolicy(Size::Fixed);
}

void CPalCustomDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    ShowValues();
    // The modal form returns from this branch, so it gets neither the tool window flag nor the key
    // filter below.
    if (hasButtons) {
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        widget->layout()->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &CDialog::OnOK);
        connect(buttons, &QDialogButtonBox::rejected, this, &CDialog::Cancel);
        return;
    }
    widget->setWindowFlag(Qt::Tool);
    VXQtMdiWidget::LetKeepKeys(*widget); // on its way to the bar where the symbol goes
    auto* filter = new LambdaEventFilter(widget);
    filter->SetHandler(QEvent::KeyPress, [this](QObject*, QEvent* event) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        const bool isEntered = key == Qt::Key_Return || key == Qt::Key_Enter;
        if (isEntered)
            widget->parentWidget()->activateWindow();
        // Return and Enter stop here; other keys go on to the field.
        return isEntered;
    });
    filter->SetHandler(QEvent::WindowDeactivate, [this](QObject*, QEvent*) {
        for (QLineEdit* field : widget->findChildren<QLineEdit*>())
            field->deselect(); // else it would still look as if it took what is typed
        return false;
    });
    widget->installEventFilter(filter);
}

int CPalCustomDlg::RunWithButtons()
{
    // Must be set before RunModal, since OnInitDialog chooses the form of the window by it.
    hasButtons = true;
    return RunModal();
}

/// The first time it keeps to the side of the music. The first number can be typed at once.
void CPalCustomDlg::Show(bool shown)
{
    constexpr int FromRightEdge = 40;
    const QWidget* owner = widget->parentWidget();
    // Qt sets WA_Moved on a widget once it has been moved, so this placing happens once and later
    // positions are kept.
    if (shown && owner != nullptr && !widget->testAttribute(Qt::WA_Moved)) {
        widget->adjustSize();
        // For an owner whose right edge is at 1199 and which is 800 high, a window 200 wide starts
        // at 1199 - 200 - 40 = 959, and 200 below the top.
        widget->move(owner->geometry().topRight() + QPoint(-widget->width() - FromRightEdge, owner->height() / 4));
    }
    widget->setVisible(shown);
    if (!shown)
        return;
    widget->activateWindow();
    // Relies on at least one bound box; the one bound first gets the focus.
    bindings.front().first->setFocus();
    bindings.front().first->selectAll();
}

void CPalCustomDlg::Bind(QSpinBox& box, uint16_t& value)
{
    bindings.emplace_back(&box, &value);
    // The handler keeps a reference to the number, and reads the box instead of the signal's
    // argument. The range of the box has to fit into 16 bits.
    connect(&box, qOverload<int>(&QSpinBox::valueChanged), this, [&] { value = uint16_t(box.value()); });
}

void CPalCustomDlg::ShowValues()
{
    for (const auto& [box, value] : bindings) {
        // The pointer to a box turns null when Qt deletes the box, and such a binding is skipped.
        if (box && box->value() != *value) {
            // Silenced, so that showing a number does not run the handlers that react to the user.
            const QSignalBlocker silence(box);
            box->setValue(*value);
        }
    }
}

CPalCustomRestDlg::CPalCustomRestDlg(CustomValues& values, CWnd* parentWindow, std::function<int(int)> barsTakenIn)
    : CPalCustomDlg(commands::PaletteMultiMeasureRest, parentWindow)
{
    SetForm<Ui::CPalCustomRestDlg>(*this, [&, barsTakenIn = std::move(barsTakenIn)](Ui::CPalCustomRestDlg& form) {
        // Copies the function, because the connection below lives on after this setup. Without a
        // function, a rest of 8 shows "up to 7".
        const auto tell = [&form, barsTakenIn](int count) {
            form.labelEmptyBars->setText(
                barsTakenIn ? QObject::tr("Empty measures that it takes in: %1").arg(barsTakenIn(count))
                            : QObject::tr("Empty measures that it takes in: up to %1").arg(count - 1));
        };
        connect(form.scrollBar1, qOverload<int>(&QSpinBox::valueChanged), this, tell);
        // The text for the largest count is set first, only to measure it. Its width becomes the
        // minimum, so the label does not grow while the user counts up.
        tell(form.scrollBar1->maximum());
        form.labelEmptyBars->setMinimumWidth(form.labelEmptyBars->sizeHint().width());
        tell(values.measureCount);
        Bind(*form.scrollBar1, values.measureCount);
    });
}

CPalCustomTimeSignatureDlg::CPalCustomTimeSignatureDlg(CustomValues& values, CWnd* parentWindow)
    : CPalCustomDlg(commands::PaletteCustomTime, parentWindow)
{
    SetForm<Ui::CPalCustomTimeSignatureDlg>(*this, [&](Ui::CPalCustomTimeSignatureDlg& form) {
        QSpinBox& denominator = *form.scrollBar2;
        denominator.setKeyboardTracking(false); // else the 3 of 32 would become a 4 while it is typed
        // Connected before Bind, as Qt calls handlers in that order and the comparison needs the
        // former number. From 8, stepping down enters 7, which is below 8 and becomes 6; stepping
        // up enters 9 and becomes 10. Bind's handler then reads the corrected box.
        connect(&denominator, qOverload<int>(&QSpinBox::valueChanged), this, [&](int entered) {
            if (entered % 2 != 0 && entered != 1)
                denominator.setValue(entered < values.denominator ? entered - 1 : entered + 1);
        });
        Bind(*form.scrollBar1, values.numerator);
        Bind(denominator, values.denominator);
    });
}

CPalCustomRhytmicGroupDlg::CPalCustomRhytmicGroupDlg(CustomValues& values, CWnd* parentWindow)
    : CPalCustomDlg(commands::PaletteCustomTuplet, parentWindow)
{
    SetForm<Ui::CPalCustomRhytmicGroupDlg>(*this, [&](Ui::CPalCustomRhytmicGroupDlg& form) {
        Bind(*form.scrollBar1, values.divisions);
        Bind(*form.scrollBar2, values.value);
    });
}

} // namespace vx
