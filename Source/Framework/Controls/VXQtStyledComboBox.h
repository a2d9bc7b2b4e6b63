#pragma once

#include <QComboBox>

namespace vx {

/// A combo box in the program's own look, with or without its arrow.
class VXQtStyledComboBox : public QComboBox
{
    Q_OBJECT

public:
    explicit VXQtStyledComboBox(QWidget* parent = nullptr);

    void SetArrowVisible(bool visible);
    bool IsArrowVisible() const { return arrowVisible; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool arrowVisible = true;
};

/// Lets the background of an editable combo box show through its text field.
void MakeComboTextTransparent(QComboBox& comboBox);

} // namespace vx
