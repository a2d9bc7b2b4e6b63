#pragma once

#include <QDialog>

namespace vx {

/// The window of a CDialog. Never ends by itself: the close box and Esc only ask, and accept and reject do nothing.
class VXQtDialog : public QDialog
{
    Q_OBJECT

public:
    explicit VXQtDialog(QWidget* parent);

    void accept() override {}
    void reject() override {}

signals:
    void CloseRequested();

protected:
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
};

} // namespace vx
