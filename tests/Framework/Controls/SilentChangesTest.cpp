// Who sets a value from code knows it already: only what the user does is reported, whichever way the value is set.
// Ranges of radio buttons, list controls and progress bars are the exceptions.

#include "Framework/Controls/Button.h"
#include "Framework/Controls/ComboBox.h"
#include "Framework/Controls/DoubleSpinButtonCtrl.h"
#include "Framework/Controls/Edit.h"
#include "Framework/Controls/ListBox.h"
#include "Framework/Controls/ScrollBar.h"
#include "Framework/Controls/SliderCtrl.h"
#include "Framework/Controls/SpinButtonCtrl.h"
#include "Framework/Controls/VXQtEditComboBox.h"
#include "Framework/Controls/VXQtRadioButtonG.h"
#include "Framework/Controls/VXQtSpinBox.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Form.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QSlider>

// QSignalSpy stores the arguments of a signal as QVariant, which needs this type to be known to
// Qt. The macro has to stand outside any namespace.
Q_DECLARE_METATYPE(QListWidgetItem*)

namespace {

using namespace vx;

// Dialog ids of the controls that the fixture creates. SpinEdit is the field inside the box
// SpinBox, and Group the leader of a radio group.
enum Id
{
    Edit = 1000,
    SpinBox,
    SpinEdit,
    DoubleSpin,
    Check,
    Push,
    FirstRadio,
    SecondRadio,
    Group,
    Combo,
    EditCombo,
    List,
    Slider,
    Scroll
};

/// Listens to every signal that a dialog may be connected to.
class Listener
{
public:
    void Watch(const QObject& object)
    {
        const QMetaObject* type = object.metaObject();
        // Starts behind the methods of QWidget, so signals that every widget inherits, such as
        // destroyed or windowTitleChanged, are not listened to.
        for (int i = QWidget::staticMetaObject.methodCount(); i < type->methodCount(); ++i)
            if (type->method(i).methodType() == QMetaMethod::Signal)
                spies.push_back(std::make_unique<QSignalSpy>(&object, type->method(i)));
    }
    // Returns the signatures of the signals that were emitted, so a failed test names them instead
    // of giving only a count.
    std::string WhatWasHeard()
    {
        std::string heard;
        for (const auto& spy : spies)
            if (!spy->isEmpty())
                heard += spy->signal().toStdString() + ' ';
        return heard;
    }

private:
    // A QSignalSpy is a QObject and can be neither copied nor moved, so the vector holds pointers.
    std::vector<std::unique_ptr<QSignalSpy>> spies;
};

// One way to change a control from code, with the name under which a failure shows it.
struct Setter
{
    const char* name;
    std::function<void(CWnd& form)> set;
};

// The cast is not checked: the id must belong to a control that exists and is of the type asked
// for.
template <class Control>
Control& Item(CWnd& form, int id)
{
    return static_cast<Control&>(*form.GetDialogItem(id));
}

// Turns a data exchange function into a setter. The type is named at each call, so that "new"
// becomes a CString and 7 a double where the function wants one.
template <class Value>
std::function<void(CWnd&)> Load(void (*exchange)(DataExchangeContext&, int, Value&), int id, Value value)
{
    return [=](CWnd& form) {
        // false chooses the direction from the variable to the control.
        DataExchangeContext toControls{form, false};
        // The exchange takes its value by a reference that it may write to, while what the lambda
        // captured is constant. A fresh copy also lets the setter run more than once.
        Value copy = value;
        exchange(toControls, id, copy);
    };
}

// Each entry becomes a test with a fresh form. The values are chosen against the state that the
// fixture sets up, because a setter that changes nothing would be silent anyway: "old" becomes
// "new", the check moves from the first radio button to the second, and a range from 5 to 10
// pushes a double spin box at 0 up to 5. A new way to set a control needs only a line here,
// provided that its control exists in the fixture.
const Setter AllSetters[] = {
    {"SetText of an edit", [](CWnd& form) { form.SetDialogItemText(Edit, "new"); }},
    {"SetText of a spin box's field", [](CWnd& form) { form.SetDialogItemNumber(SpinEdit, 7); }},
    {"SetText of an editable combo box", [](CWnd& form) { form.SetDialogItemText(EditCombo, "new"); }},
    {"SetButtonChecked", [](CWnd& form) { form.SetButtonChecked(Check, 1); }},
    {"CButton::SetChecked", [](CWnd& form) { Item<CButton>(form, SecondRadio).SetChecked(true); }},
    {"CButton::SetCheckState of a button", [](CWnd& form) { Item<CButton>(form, Push).SetCheckState(1); }},
    {"CButton::SetCheckState of a group", [](CWnd& form) { Item<CButton>(form, Group).SetCheckState(1); }},
    {"CEdit::SetSelection", [](CWnd& form) { Item<CEdit>(form, Edit).SetSelection(0, -1); }},
    {"CEdit::ClearUndo", [](CWnd& form) { Item<CEdit>(form, Edit).ClearUndo(); }},
    {"CComboBox::SetCurrentIndex", [](CWnd& form) { Item<CComboBox>(form, Combo).SetCurrentIndex(1); }},
    {"CComboBox::SelectItemText", [](CWnd& form) { Item<CComboBox>(form, EditCombo).SelectItemText(-1, "two"); }},
    {"CComboBox::InsertItem", [](CWnd& form) { Item<CComboBox>(form, Combo).InsertItem(0, "new"); }},
    {"CComboBox::DeleteItem", [](CWnd& form) { Item<CComboBox>(form, EditCombo).DeleteItem(0); }},
    {"CComboBox::Clear", [](CWnd& form) { Item<CComboBox>(form, Combo).Clear(); }},
    {"CListBox::AddItem", [](CWnd& form) { Item<CListBox>(form, List).AddItem("new"); }},
    {"CListBox::SetCurrentRow", [](CWnd& form) { Item<CListBox>(form, List).SetCurrentRow(1); }},
    {"CListBox::SelectItems", [](CWnd& form) { Item<CListBox>(form, List).SelectItems(1, true); }},
    {"CListBox::SetItemPointer", [](CWnd& form) { Item<CListBox>(form, List).SetItemPointer(0, &form); }},
    {"CListBox::DeleteItem", [](CWnd& form) { Item<CListBox>(form, List).DeleteItem(0); }},
    {"CListBox::Clear", [](CWnd& form) { Item<CListBox>(form, List).Clear(); }},
    {"CSpinButtonCtrl::SetPosition", [](CWnd& form) { Item<CSpinButtonCtrl>(form, SpinBox).SetPosition(7); }},
    {"CSpinButtonCtrl::SetRange", [](CWnd& form) { Item<CSpinButtonCtrl>(form, SpinBox).SetRange(5, 10); }},
    {"CDoubleSpinButtonCtrl::SetValue", [](CWnd& form) { Item<CDoubleSpinButtonCtrl>(form, DoubleSpin).SetValue(7); }},
    {"CDoubleSpinButtonCtrl::SetRange",
     [](CWnd& form) { Item<CDoubleSpinButtonCtrl>(form, DoubleSpin).SetRange(5, 10); }},
    {"CSliderCtrl::SetPosition", [](CWnd& form) { Item<CSliderCtrl>(form, Slider).SetPosition(7); }},
    {"CScrollBar::SetPosition", [](CWnd& form) { Item<CScrollBar>(form, Scroll).SetPosition(7); }},
    {"DataExchangeText", Load<CString>(DataExchangeText, Edit, "new")},
    {"DataExchangeInt of an edit", Load<int32_t>(DataExchangeInt, Edit, 7)},
    {"DataExchangeInt of a spin box", Load<int32_t>(DataExchangeInt, SpinBox, 7)},
    {"DataExchangeInt of its field", Load<int32_t>(DataExchangeInt, SpinEdit, 7)},
    {"DataExchangeDouble", Load<double>(DataExchangeDouble, DoubleSpin, 7)},
    {"DataExchangeCheck", Load<int32_t>(DataExchangeCheck, Check, 2)},
    {"DataExchangeRadio of a group", Load<int32_t>(DataExchangeRadio, Group, 1)},
    {"DataExchangeRadio of a button", Load<int32_t>(DataExchangeRadio, SecondRadio, 1)},
    {"DataExchangeComboIndex", Load<int32_t>(DataExchangeComboIndex, Combo, 1)},
    {"DataExchangeComboText", Load<CString>(DataExchangeComboText, EditCombo, "new")},
    {"DataExchangeSlider", Load<int32_t>(DataExchangeSlider, Slider, 7)},
};

// GoogleTest finds this function by the namespace of Setter and prints the name; without it a
// failure would show the bytes of the struct.
void PrintTo(const Setter& setter, std::ostream* out) { *out << setter.name; }

// Fills one form with a control for each id, in a known state, before any signal is listened to.
class SilentChanges : public FormTest, public testing::WithParamInterface<Setter>
{
protected:
    SilentChanges()
    {
        // Makes the type known at run time as well, so that a spy can record the arguments of the
        // list's signals.
        qRegisterMetaType<QListWidgetItem*>();
        Add<QLineEdit>(Edit).setText(QStringLiteral("old"));
        // Gives the line edit its own id, so that setters can reach the field directly and not
        // only through its spin box.
        AssignControlId(Add<VXQtSpinBox>(SpinBox).GetLineEdit(), SpinEdit);
        Add<QDoubleSpinBox>(DoubleSpin);
        Add<QCheckBox>(Check);
        Add<QPushButton>(Push);
        // One button is checked from the start, so checking the second changes both: one goes on,
        // the other off.
        Add<QRadioButton>(FirstRadio).setChecked(true);
        Add<QRadioButton>(SecondRadio);

        // A group of its own in another box, so that it leaves the two above alone
        auto* box = new QGroupBox(&window);
        // The leader is added to the group before the follower, which makes it index 0 and the
        // follower index 1.
        auto* leader = new VXQtRadioButtonG(box);
        auto* follower = new QRadioButton(box);
        AssignControlId(leader, Group);
        buttonGroup.addButton(leader);
        buttonGroup.addButton(follower);
        // Setting the group to 1 thus has to uncheck the leader and check the follower.
        leader->setChecked(true);

        const QStringList texts{QStringLiteral("one"), QStringLiteral("two"), QStringLiteral("three")};
        // Qt makes the first text current when an empty combo box is filled, so choosing index 1
        // is a real change.
        Add<QComboBox>(Combo).addItems(texts);
        Add<VXQtEditComboBox>(EditCombo).addItems(texts);
        Add<QListWidget>(List).addItems(texts);
        Add<QSlider>(Slider);
        Add<QScrollBar>(Scroll);
    }

    QButtonGroup buttonGroup;
};

TEST_P(SilentChanges, AreNotReported)
{
    // Created only now, after the constructor has filled the form, so the signals of the setup are
    // not heard.
    Listener listener;
    listener.Watch(buttonGroup);
    // findChildren also returns the widgets inside other widgets. The condition keeps those whose
    // parent is the window itself, a group box, a VXQtSpinBox or a VXQtEditComboBox, which brings
    // in the fields of the last two. Inner parts of other controls, such as the viewport of the
    // list or the line edit of the double spin box, are left out. A new control with a field that
    // a dialog may listen to has to be added here.
    for (const QWidget* widget : window.findChildren<QWidget*>())
        if (const QObject* inner = widget->parent(); inner->parent() == nullptr || inner->inherits("QGroupBox") ||
                                                     inner->inherits("vx::VXQtSpinBox") ||
                                                     inner->inherits("vx::VXQtEditComboBox"))
            listener.Watch(*widget);
    // The only change made while the spies listen, so whatever was heard comes from this setter.
    GetParam().set(form);
    EXPECT_EQ(listener.WhatWasHeard(), "");
}

// Makes one test of each entry in the table, so a setter that is heard does not hide the others.
INSTANTIATE_TEST_SUITE_P(Setters, SilentChanges, testing::ValuesIn(AllSetters));

} // namespace
