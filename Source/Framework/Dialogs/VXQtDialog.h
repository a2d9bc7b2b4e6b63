#pragma once

#include <QDialog>

namespace vx {

/// The window of a CDialog. Never ends by itself: accept and reject do nothing, and Esc closes it as the close box
/// does, which is for the CDialog to decide.
class VXQtDialog : public QDialog
{
    Q_OBJECT

public:
    explicit VXQtDialog(QWidget* parent);

    void accept() override {}
    void reject() override {}

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
};

} // namespace vx
