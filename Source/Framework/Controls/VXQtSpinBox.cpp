/*
 * Keeps a spin box and a hidden text field in step. Signals do this in both directions for
 * ordinary changes; the silent setters block them and write both sides themselves.
 */
#include "Framework/Controls/VXQtSpinBox.h"

#include <QLineEdit>
#include <QSignalBlocker>

namespace vx {

VXQtSpinBox::VXQtSpinBox(QWidget* parent) : QSpinBox(parent), lineEdit(new QLineEdit(this))
{
    // Without any size the field stays unseen.
    lineEdit->setMaximumSize(0, 0);
    lineEdit->setFocusPolicy(Qt::NoFocus);
    lineEdit->setFocusProxy(this);
    lineEdit->setText(QString::number(value()));
    connect(lineEdit, &QLineEdit::textChanged, this, [this](const QString& text) { setValue(text.toInt()); });
    connect(this, QOverload<int>::of(&QSpinBox::valueChanged), lineEdit, [this](int newValue) {
        // Writing the field calls setValue again through the connection above; this keeps that
        // call from reporting anything.
        const QSignalBlocker silence(this);
        lineEdit->setText(QString::number(newValue));
    });
}

void VXQtSpinBox::SetValueSilently(int value)
{
    const QSignalBlocker silence(this);
    setValue(value);
    const QSignalBlocker fieldToo(lineEdit);
    // Takes the value after limiting: 150 in a range of 0 to 100 writes "100".
    lineEdit->setText(QString::number(this->value()));
}

void VXQtSpinBox::SetTextSilently(const QString& text)
{
    SetValueSilently(text.toInt());
    const QSignalBlocker silence(lineEdit);
    // Puts back the text as given: "007" sets 7, but the field keeps "007".
    lineEdit->setText(text);
}

void VXQtSpinBox::SetReversed(bool on)
{
    reversed = on;
    update();
}

void VXQtSpinBox::stepBy(int steps) { QSpinBox::stepBy(reversed ? -steps : steps); }

QAbstractSpinBox::StepEnabled VXQtSpinBox::stepEnabled() const
{
    const StepEnabled enabled = QSpinBox::stepEnabled();
    if (!reversed || isReadOnly() || wrapping())
        return enabled;
    // Reversed, the down arrow raises the number, so it is enabled below the maximum.
    return (value() < maximum() ? StepDownEnabled : StepNone) | (value() > minimum() ? StepUpEnabled : StepNone);
}

} // namespace vx
