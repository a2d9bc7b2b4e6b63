#pragma once

#include <QDoubleSpinBox>

namespace vx {

/// A spin box for real numbers in which "," and "." both are the decimal point, whatever the user's language has.
class VXQtDecimalSpinBox : public QDoubleSpinBox
{
    Q_OBJECT

public:
    using QDoubleSpinBox::QDoubleSpinBox;

    QValidator::State validate(QString& text, int& position) const override
    {
        const QChar point = locale().decimalPoint();
        text.replace(QLatin1Char(','), point).replace(QLatin1Char('.'), point);
        return QDoubleSpinBox::validate(text, position);
    }
};

} // namespace vx
