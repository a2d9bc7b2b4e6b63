#include "Framework/Controls/VXQtSpinBox.h"

#include <QLineEdit>
#include <QSignalBlocker>

namespace vx {

VXQtSpinBox::VXQtSpinBox(QWidget* parent) : QSpinBox(parent), lineEdit(new QLineEdit(this))
{
    lineEdit->setMaximumSize(0, 0);
    connect(lineEdit, &QLineEdit::textChanged, this, [this](const QString& text) { setValue(text.toInt()); });
    connect(this, &QSpinBox::textChanged, lineEdit, [this](const QString& text) {
        const QSignalBlocker silence(this);
        lineEdit->setText(text);
    });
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
    return (value() < maximum() ? StepDownEnabled : StepNone) | (value() > minimum() ? StepUpEnabled : StepNone);
}

} // namespace vx
