#pragma once

#include "Framework/GDI/ColorRef.h"

#include <QColorDialog>

namespace vx {

/// Asks for a colour.
class CColorDialog : public QColorDialog
{
public:
    explicit CColorDialog(ColorRef color);

    int RunModal(); ///< answer::Ok or answer::Cancel
    ColorRef GetColour() const { return ColorRefFromQColor(currentColor()); }
};

} // namespace vx
