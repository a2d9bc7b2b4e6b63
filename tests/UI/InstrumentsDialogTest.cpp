/*
 * Drives the dialog for a score's instruments as a user would, and checks what it leaves in the
 * staff, the sound and the list kept for later scores. Use queues replies and runs a command; the
 * windows that open take them in order, so a list of replies reads as the clicks and keys in their
 * order. The file with the user's list outlives a test, so it is removed before and after.
 */
#include "Score/DocumentSettings.h"
#include "Score/Instruments/UsersInstruments.h"
#include "UI/EditingTest.h"

#include <QColorDialog>
#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QWindow>

namespace vx {

namespace {

using namespace commands;

class InstrumentsDialog : public EditingTest
{
protected:
    void SetUp() override
    {
        EditingTest::SetUp();
        QFile::remove(GetUsersInstrumentsFile().ToQString());
        Score().instrumentTable.InitBuiltIn();
        // Staff 0 gets entry 2 here, which is why the tests edit row 2.
        Staff().SetTemplateWithUndo(Edit(), 2);
        ActiveDocument()->SetPageInt(setting::PartNames, setting::NamesOnly);
        ShowScore();
    }
    void TearDown() override { QFile::remove(GetUsersInstrumentsFile().ToQString()); }

    // The replies must be queued before Run, as they are used up while it lasts. One left over
    // points to a window that did not open or closed too early.
    void Use(CommandId command, std::deque<Reply> userDoes)
    {
        replies = std::move(userDoes);
        ActionOf(command);
        Run(command);
        EXPECT_TRUE(replies.empty());
    }

    /// The point of the window that lies in the row, under a heading or in the strip of colours.
    static QPoint PointIn(QWidget& window, int row, const char* column)
    {
        // Nothing scrolls, so the row has to be in view. The heading's x counts from its own
        // parent, which has to start at the left edge of the window.
        auto& list = Find<QListWidget>(window, "listWidget");
        const QPoint inRow = list.viewport()->mapTo(&window, list.visualItemRect(list.item(row)).center());
        return {Find<QWidget>(window, column).x() + 10, inRow.y()};
    }
    static Reply ClickCell(int row, const char* column)
    {
        return [=](QWidget& window) {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, PointIn(window, row, column));
        };
    }
    static Reply Typing(const char* text)
    {
        // The focus must be in a line edit, as the cast is unchecked. Selected text is replaced.
        return [=](QWidget& window) { static_cast<QLineEdit*>(window.focusWidget())->insert(QString::fromUtf8(text)); };
    }
    static Reply Key(Qt::Key key)
    {
        return [=](QWidget& window) { QTest::keyClick(window.focusWidget(), key); };
    }

    CStaff& Staff() const { return *Bars().GetStaff(0); }
    QByteArray Played() const
    {
        EXPECT_TRUE(ActiveDocument()->SaveInFormat(PathOf("played.mid"), SaveFormat::MidiFormat1, true));
        return Contents(PathOf("played.mid"));
    }

    const Reply enter = Key(Qt::Key_Return), escape = Key(Qt::Key_Escape), down = Key(Qt::Key_Down);
};

TEST_F(InstrumentsDialog, CellsAreEditedInPlaceAndUndoneInOneStep)
{
    const Reply doubleClickColour = [](QWidget& window) {
        // The colour dialog would hold up this reply until it closes, so the timer lets the reply
        // return first.
        QTimer::singleShot(0, &window, [&window] {
            QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, PointIn(window, 2, "colorsFrame"));
        });
    };
    const Reply chooseRed = [](QWidget& window) {
        static_cast<QColorDialog&>(window).setCurrentColor(Qt::red);
        static_cast<QDialog&>(window).accept();
    };
    InstrumentEntry wanted = Staff().GetInstrumentEntry();
    const CString oldName = Staff().GetName();
    // Of the eight letters typed for the abbreviation five stay. One step down adds 1 to the
    // program, two lower the transposition by 2, and red is the lowest byte.
    wanted = {2, "Gusli", "Гусли", int16_t(wanted.program + 1), int16_t(wanted.transposition - 2), 0x0000FF};
    const QByteArray sound = Played();
    const QImage page = Shown();

    // The abbreviation gets no enter: the click on the next cell must keep it. Escape drops only
    // what is being typed in a cell.
    Use(Instruments, {ClickCell(2, "labelName"), Typing("Gusli"), enter, ClickCell(2, "labelAbbr"), Typing("Гуслишки"),
                      ClickCell(2, "labelInstrument"), down, enter, ClickCell(2, "labelTranspose"), down, down, enter,
                      ClickCell(2, "labelName"), Typing("dropped"), escape, doubleClickColour, chooseRed, enter});
    EXPECT_EQ(Staff().GetInstrumentEntry(), wanted);
    EXPECT_EQ(Staff().GetName(), "Gusli");
    EXPECT_NE(Played(), sound);
    EXPECT_NE(Shown(), page);

    Run(Undo);
    EXPECT_EQ(Staff().GetName(), oldName);
    EXPECT_EQ(Played(), sound);
    EXPECT_EQ(Shown(), page);

    // The first escape leaves the cell, the second the dialog, which must drop even the name
    // confirmed with enter.
    Use(Instruments, {ClickCell(2, "labelName"), Typing("kept?"), enter, ClickCell(3, "labelName"), escape, escape});
    EXPECT_EQ(Staff().GetName(), oldName);
}

TEST_F(InstrumentsDialog, TheUsersListIsSavedLoadedAndReset)
{
    // Entries count from 0, so this is also the index of the first one added.
    const int builtIn = Score().instrumentTable.GetCount();
    app->SetPageBool(app_setting::ExplainSuperSystem, false);
    Use(SystemManager, {Click("btnInstrumentTemplates"), Click("btnAdd"), Typing("Zither"), enter,
                        Click("checkBoxApplySettings"), Press(QDialogButtonBox::Ok), Press(QDialogButtonBox::Cancel)});
    EXPECT_EQ(Score().instrumentTable.GetEntry(builtIn).abbreviation, "Pia");

    Run(Undo);
    Use(Instruments, {Click("btnDefault"), Press(QDialogButtonBox::Ok)});
    EXPECT_EQ(Score().instrumentTable.GetEntry(builtIn).name, "Zither");
    Use(New, {Press(QDialogButtonBox::Ok)});
    EXPECT_EQ(Score().instrumentTable.GetEntry(builtIn).name, "Zither");

    Use(Instruments, {Click("btnResetDefault"), Press(QDialogButtonBox::Ok)});
    EXPECT_EQ(Score().instrumentTable.GetCount(), builtIn);
    EXPECT_EQ(LoadUsersInstruments().GetCount(), builtIn);
}

} // namespace

} // namespace vx
