#pragma once

#include <QSlider>
#include <QSpinBox>

namespace vx {

/// From now on the two show one value. The slider reports each change, whichever of them it came from.
inline void LinkSliderWithNumber(QSlider& slider, QSpinBox& number)
{
    number.setRange(slider.minimum(), slider.maximum());
    number.setValue(slider.value());
    QObject::connect(&slider, &QSlider::rangeChanged, &number, &QSpinBox::setRange);
    QObject::connect(&slider, &QSlider::valueChanged, &number, &QSpinBox::setValue);
    QObject::connect(&number, qOverload<int>(&QSpinBox::valueChanged), &slider, &QSlider::setValue);
}

} // namespace vx
