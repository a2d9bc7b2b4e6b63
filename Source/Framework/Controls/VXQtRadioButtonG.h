#pragma once

#include <QRadioButton>

namespace vx {

/// A radio button that also stands for its whole group, the QButtonGroup that its form puts it into: by it the group is
/// read, set, enabled and disabled. Buttons are counted from 0 in the order of the form.
class VXQtRadioButtonG : public QRadioButton
{
    Q_OBJECT

public:
    using QRadioButton::QRadioButton;

    int GetCheckedIndex() const;     ///< -1: none
    void SetCheckedIndex(int index); ///< not reported

protected:
    void changeEvent(QEvent* event) override;
};

} // namespace vx
