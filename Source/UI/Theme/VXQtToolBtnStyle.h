#pragma once

#include "Resources/ResourceTables.h"

#include <QProxyStyle>

#include <array>

namespace vx {

/// Draws a tool button as one of four pictures, on the theme's colours and inside a thin border. Never its text.
class VXQtToolBtnStyle : public QProxyStyle
{
public:
    /// In the order of VisualState.
    explicit VXQtToolBtnStyle(const std::array<ImageId, 4>& stateImages) : images(stateImages) {}

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;

private:
    std::array<ImageId, 4> images;
};

} // namespace vx
