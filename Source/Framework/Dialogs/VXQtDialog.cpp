#include "Framework/Dialogs/VXQtDialog.h"

#include <QCloseEvent>
#include <QKeyEvent>
#include <QPointer>

namespace vx {

VXQtDialog::VXQtDialog(QWidget* parent) : QDialog(parent) { setWindowFlag(Qt::WindowContextHelpButtonHint, false); }

void VXQtDialog::closeEvent(QCloseEvent* event)
{
    const QPointer<QWidget> alive(this);
    emit CloseRequested();
    event->setAccepted(!alive || !alive->isVisible());
}

void VXQtDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Cancel))
        close();
    else
        QDialog::keyPressEvent(event);
}

} // namespace vx
