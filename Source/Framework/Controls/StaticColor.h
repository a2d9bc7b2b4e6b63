#pragma once

#include "Framework/Controls/Static.h"
#include "Framework/GDI/ColorRef.h"

#include <QFrame>

namespace vx {

/// The widget of a CStaticColor in a form.
class VXQtStaticColor : public QFrame
{
    Q_OBJECT

public:
    explicit VXQtStaticColor(QWidget* parent = nullptr) : QFrame(parent) {}

    void SetColor(ColorRef color);
};

/// A patch that shows a colour.
class CStaticColor : public CStatic
{
    VX_CREATABLE_CLASS(CStaticColor, CStatic)

public:
    CStaticColor();

    void SetColor(ColorRef color);
};

} // namespace vx
