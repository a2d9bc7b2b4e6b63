/*
 * Wraps Qt's colour picker for callers that work with ColorRef and answer:: codes.
 */
#include "Framework/Dialogs/ColorDialog.h"

#include "Framework/WinApi/MessageBox.h"

namespace vx {

CColorDialog::CColorDialog(ColorRef color) : QColorDialog(QColorFromColorRef(color))
{
    // Closing the picker must not quit the application.
    setAttribute(Qt::WA_QuitOnClose, false);
}

int CColorDialog::RunModal() { return exec() == Accepted ? answer::Ok : answer::Cancel; }

} // namespace vx
