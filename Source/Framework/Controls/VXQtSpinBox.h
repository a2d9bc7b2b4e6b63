#pragma once

#include <QSpinBox>

class QLineEdit;

namespace vx {

/// A spin box with a second text field, never seen itself, that a dialog's own edit field is tied to. Its arrows can be
/// turned round, for numbers that grow downwards.
class VXQtSpinBox : public QSpinBox
{
    Q_OBJECT

public:
    explicit VXQtSpinBox(QWidget* parent = nullptr);

    QLineEdit* GetLineEdit() const { return lineEdit; } ///< the spin box deletes it
    void SetReversed(bool on);
    void stepBy(int steps) override;

    // Both, the number and the text of the field, without a word to anybody
    void SetValueSilently(int value);
    void SetTextSilently(const QString& text); ///< a text that is no whole number counts as 0

protected:
    StepEnabled stepEnabled() const override;

private:
    QLineEdit* lineEdit;
    bool reversed = false;
};

} // namespace vx
