#pragma once

#include <QComboBox>

namespace vx {

/// A combo box into which the user may write.
class VXQtEditComboBox : public QComboBox
{
    Q_OBJECT

public:
    explicit VXQtEditComboBox(QWidget* parent = nullptr) : QComboBox(parent) { setEditable(true); }
};

} // namespace vx
