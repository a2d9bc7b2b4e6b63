// What reaches a dialog's handlers: its controls' reports, keys, painting.

#include "Framework/AppTest.h"
#include "Framework/Controls/ListBox.h"
#include "Framework/Controls/ListCtrl.h"
#include "Framework/Dialogs/Dialog.h"
#include "Framework/GDI/DC.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSlider>
#include <QTableWidget>
#include <QTest>
#include <QVBoxLayout>

namespace vx {

namespace {

// The numbers matter: Combo and List are neighbours, so one range entry in the message map covers
// just these two.
enum Id
{
    Group = 1000,
    Button,
    Edit,
    Combo,
    List,
    Slider,
    Table
};

// A dialog with one control of each kind that writes down in heard, in order, what its handlers
// are told. Controls are recorded by id and the slider by its position.
class BusyDlg : public CDialog
{
public:
    BusyDlg()
    {
        SetFormFactory([](QWidget* over) {
            auto window = std::make_unique<VXQtDialog>(over);
            window->setMinimumSize(700, 480);
            auto* layout = new QVBoxLayout(window.get());
            const auto add = [&](QWidget* control, int id) {
                // The id connects the widget with the message map and GetDialogItem, so it has to
                // be given to each control.
                AssignControlId(control, id);
                layout->addWidget(control);
                return control;
            };
            // The button sits inside the group box, so its report comes from a grandchild of the
            // window.
            AssignControlId(new QPushButton(add(new QGroupBox, Group)), Button);
            add(new QLineEdit, Edit);
            static_cast<QComboBox*>(add(new QComboBox, Combo))->addItems({QStringLiteral("a"), QStringLiteral("b")});
            static_cast<QListWidget*>(add(new QListWidget, List))->addItems({QStringLiteral("a"), QStringLiteral("b")});
            add(new QSlider(Qt::Horizontal), Slider);
            add(new QTableWidget(0, 1), Table);
            layout->addWidget(new QDialogButtonBox(QDialogButtonBox::Yes | QDialogButtonBox::Ok));
            return window;
        });
    }

    const MessageMap& GetClassMessageMap() const override
    {
        // The command range reaches from answer::Ok up to Button and so takes in the Yes and Ok
        // buttons besides the push button. An entry here goes before the virtual OnOK, which must
        // not be called.
        static constexpr MessageMapEntry Entries[] = {
            on::Commands<answer::Ok, Button, &BusyDlg::Note>,
            on::Control<Edit, report::TextChanged, &BusyDlg::Note>,
            on::Control<Edit, report::LostFocus, &BusyDlg::OnEditLeft>,
            on::Controls<Combo, List, report::SelectionChanged, &BusyDlg::Note>,
        };
        // Built once, at the first call, with the map of CDialog behind it for what has no entry
        // here.
        static const MessageMap map(CDialog::GetClassMessageMap(), Entries);
        return map;
    }

    void Note(uint32_t id) { heard.push_back(id); }
    // The negative id tells leaving the field from changing its text.
    void OnEditLeft() { heard.push_back(-Edit); }
    void OnHorizontalScroll(uint32_t, int position, CWnd*) override { heard.push_back(position); }
    void OnOK() override { ADD_FAILURE() << "the message map answers this button"; }
    // True swallows the message. 'X' is the key code, which is the same for a small x.
    bool PreTranslateEvent(const MessageRecord& message) override { return message.w == 'X'; }
    void OnPaint() override { CPaintDC(this).FillRectColor({0, 0, 5, 5}, 0x0000FF); }
    void OnMeasureItem(uint32_t, MeasureItemRecord* record) override { record->itemHeight = 44; }

    std::vector<int> heard;
};

class DialogHandlers : public AppTest
{
protected:
    DialogHandlers()
    {
        dialog.CreateForm();
        dialog.ShowWindow(show::Normal);
        // Focus changes and keys only work in an active window, so each test starts with one.
        EXPECT_TRUE(QTest::qWaitForWindowActive(dialog.GetWidget()));
    }

    template <class Widget>
    Widget* Find()
    {
        return dialog.GetWidget()->findChild<Widget*>();
    }

    BusyDlg dialog;
};

} // namespace

TEST_F(DialogHandlers, ControlsReportWhatTheUserDoes)
{
    dialog.GetDialogItem(Group); // a wrapper in between does not take the reports
    // Text set by the program must not be reported as if the user had typed it.
    dialog.SetDialogItemText(Edit, "set by code");
    EXPECT_TRUE(dialog.heard.empty());

    Find<QGroupBox>()->findChild<QPushButton*>()->click();
    Find<QLineEdit>()->setFocus();
    QTest::keyClick(Find<QLineEdit>(), 'a');
    // Taking the focus to the combo box is what makes the edit field report that it was left.
    Find<QComboBox>()->setFocus();
    QTest::keyClick(Find<QComboBox>(), Qt::Key_Down);
    QTest::keyClick(Find<QListWidget>(), Qt::Key_End);
    QTest::keyClick(Find<QSlider>(), Qt::Key_End);
    Find<QDialogButtonBox>()->button(QDialogButtonBox::Yes)->click();
    Find<QDialogButtonBox>()->button(QDialogButtonBox::Ok)->click();
    // One entry for each action above, in order. -Edit comes from the focus change, and 99 is the
    // slider's default maximum, reached with End.
    EXPECT_EQ(dialog.heard, (std::vector<int>{Button, Edit, -Edit, Combo, List, 99, answer::Yes, answer::Ok}));
}

TEST_F(DialogHandlers, KeysCanBeTakenFromAControl)
{
    // The x is taken before the field sees it, so only a and e arrive.
    QTest::keyClicks(Find<QLineEdit>(), QStringLiteral("axe"));
    EXPECT_EQ(Find<QLineEdit>()->text().toStdString(), "ae");
}

TEST_F(DialogHandlers, ItPaintsAndKeepsTheSizeOfItsForm)
{
    // The point lies inside the 5 by 5 square that OnPaint fills with red.
    EXPECT_EQ(dialog.GetWidget()->grab().toImage().pixelColor(2, 2), QColor(Qt::red));
    EXPECT_EQ(dialog.GetWidget()->minimumSize(), QSize(700, 480));
    EXPECT_GE(dialog.GetWidget()->width(), 700);
}

TEST_F(DialogHandlers, ItMeasuresTheRowsOfItsList)
{
    // With the delegate installed, the list asks the dialog for its row height, and the 44 from
    // OnMeasureItem comes back as the size hint.
    static_cast<CListBox*>(dialog.GetDialogItem(List))->InstallItemDelegate();
    EXPECT_EQ(Find<QListWidget>()->sizeHintForRow(0), 44);
}

} // namespace vx
