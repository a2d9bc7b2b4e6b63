/*
 * Checks how radio buttons behave as a group that is read, set and enabled through its leader, how
 * the checked button in a range of ids is found, and which widget class each button style creates.
 * The group tests reach the leader as a CButton by its dialog id, and then compare the result with
 * the Qt widgets.
 */
#include "Framework/Controls/Button.h"

#include "Framework/Controls/VXQtRadioButtonG.h"
#include "Framework/Form.h"

#include <QButtonGroup>
#include <QGroupBox>

namespace {

using namespace vx;

class RadioButtons : public FormTest
{
protected:
    RadioButtons()
    {
        // The cast gives all three pointers one type, without which the braced list has no element
        // type. The order of adding matters: the check state counts 0, 1, 2 along it.
        for (QRadioButton* button : {static_cast<QRadioButton*>(&leader), &second, &third})
            group.addButton(button);
    }

    QGroupBox& box = Add<QGroupBox>(900);
    QButtonGroup group;
    VXQtRadioButtonG leader{&box};
    QRadioButton second{&box};
    QRadioButton third{&box};
};

TEST_F(RadioButtons, AGroupIsReadAndSetByItsLeader)
{
    AssignControlId(&leader, 1000);
    auto& button = static_cast<CButton&>(*form.GetDialogItem(1000));
    // The state is the index of the checked button in its group, and -1 as long as none is
    // checked.
    EXPECT_EQ(button.GetCheckState(), -1);
    third.setChecked(true);
    EXPECT_EQ(button.GetCheckState(), 2);
    button.SetCheckState(0);
    EXPECT_TRUE(leader.isChecked());
    EXPECT_FALSE(third.isChecked());
    // Index 3 is behind the last of three buttons, so the call changes nothing and the leader
    // stays checked.
    button.SetCheckState(3);
    EXPECT_EQ(button.GetCheckState(), 0);
}

TEST_F(RadioButtons, AGroupIsEnabledAndDisabledByItsLeader)
{
    leader.setEnabled(false);
    EXPECT_FALSE(third.isEnabled());
    leader.setEnabled(true);
    EXPECT_TRUE(third.isEnabled());

    // Disabling the box disables its children only implicitly. If the leader passed that on to the
    // others as an explicit setEnabled(false), they would stay disabled once the box is enabled
    // again.
    box.setEnabled(false);
    box.setEnabled(true);
    EXPECT_TRUE(leader.isEnabled());
    EXPECT_TRUE(third.isEnabled());
}

TEST_F(FormTest, TheCheckedRadioButtonOfARangeExistsAndIsChecked)
{
    Add<QRadioButton>(1000);
    Add<QRadioButton>(1001);
    // Id 1002 is missing from the range on purpose; the search has to step over it. 0 means that
    // no button in the range is checked.
    EXPECT_EQ(form.GetCheckedRadioButton(1000, 1003), 0);
    Add<QRadioButton>(1003).setChecked(true);
    EXPECT_EQ(form.GetCheckedRadioButton(1000, 1003), 1003);
}

TEST_F(FormTest, ButtonsMadeInCodeAreWhatTheirStyleSays)
{
    const struct
    {
        uint32_t style;
        const char* widgetClass;
    } kinds[] = {{CButton::PushButton, "QPushButton"},
                 {CButton::CheckBox, "QCheckBox"},
                 {CButton::GroupBox, "QGroupBox"},
                 {CButton::RadioButton, "QRadioButton"},
                 {CButton::RadioButtonGroup, "vx::VXQtRadioButtonG"}};
    int id = 1;
    for (const auto& kind : kinds) {
        CButton button;
        ASSERT_TRUE(button.CreateControl("Größe", kind.style, {0, 0, 50, 20}, &form, id++));
        EXPECT_STREQ(button.GetWidget()->metaObject()->className(), kind.widgetClass);
    }
    CButton unknown;
    // A style that stands for no kind of button makes creation fail.
    EXPECT_FALSE(unknown.CreateControl("", 1, {0, 0, 50, 20}, &form, id));
}

} // namespace
