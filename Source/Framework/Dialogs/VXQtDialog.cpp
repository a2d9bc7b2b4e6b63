#include "Framework/Dialogs/VXQtDialog.h"

#include <QKeyEvent>

namespace vx {

VXQtDialog::VXQtDialog(QWidget* parent) : QDialog(parent)
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setAttribute(Qt::WA_QuitOnClose, false); // the last window is the main one, even while it is hidden
}

void VXQtDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Cancel))
        close();
    else
        QDialog::keyPressEvent(event);
}

} // namespace vx
