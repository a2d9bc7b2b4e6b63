/*
 * Checks a spin button wrapper against the Qt box that it drives. The fixture adds the box to a
 * form first and then fetches the wrapper by the same number, so tests can press keys on one and
 * read the other.
 */
#include "Framework/Controls/SpinButtonCtrl.h"

#include "Framework/Controls/VXQtSpinBox.h"
#include "Framework/Form.h"

#include <QLineEdit>
#include <QTest>

namespace {

using namespace vx;

class SpinButton : public FormTest
{
protected:
    VXQtSpinBox& box = Add<VXQtSpinBox>(2);
    CSpinButtonCtrl& spin = static_cast<CSpinButtonCtrl&>(*form.GetDialogItem(2));
};

TEST_F(SpinButton, AnInvertedRangeTurnsTheArrowsRound)
{
    // The range is kept as 1 to 10, but Up now counts down, from 5 to 4.
    spin.SetRange(10, 1);
    int lower = 0;
    int upper = 0;
    spin.GetRange(lower, upper);
    EXPECT_EQ(lower, 1);
    EXPECT_EQ(upper, 10);
    spin.SetPosition(5);
    QTest::keyClick(&box, Qt::Key_Up);
    EXPECT_EQ(spin.GetPosition(), 4);

    spin.SetRange(0, 70000);
    QTest::keyClick(&box, Qt::Key_Up);
    EXPECT_EQ(spin.GetPosition(), 5);
    // Returns the position before the change; 70000 would not fit in 16 bits.
    EXPECT_EQ(spin.SetPosition(70000), 5);
    EXPECT_EQ(spin.GetPosition(), 70000);
}

TEST_F(SpinButton, TheNumberAndItsFieldSayTheSame)
{
    AssignControlId(box.GetLineEdit(), 1);
    CWnd* field = form.GetDialogItem(1);
    spin.SetLinkedControl(field);
    spin.SetRange(0, 100);
    spin.SetPosition(7);
    EXPECT_EQ(field->GetText(), "7");
    QTest::keyClick(&box, Qt::Key_Up);
    EXPECT_EQ(field->GetText(), "8");
    field->SetText("30");
    EXPECT_EQ(box.value(), 30);
    EXPECT_EQ(spin.GetPosition(), 30);

    // The suffix belongs to the box alone; the linked field keeps the bare number.
    box.setSuffix(QStringLiteral(" %"));
    QTest::keyClick(&box, Qt::Key_Up);
    EXPECT_EQ(box.value(), 31);
    EXPECT_EQ(field->GetText(), "31");
}

} // namespace
