#pragma once

#include "Framework/Windows/LambdaEventFilter.h"

class QAbstractSpinBox;

namespace vx {

/// Steps a spin box with the wheel and the arrow keys of another widget.
class VXQtStepSpinFilter : public LambdaEventFilter
{
public:
    VXQtStepSpinFilter(QAbstractSpinBox* spinBox, QObject* parent);
};

} // namespace vx
