/*
 * Drives the dialog that rearranges documents, score parts, staves and voices and builds new
 * scores from them. Each test hands Use a list of replies, which are carried out in order on the
 * dialog and on the messages that it brings. The helpers find boxes by column and by place within
 * the column, counted from 0 in row order, and send real mouse events to the window. Afterwards
 * the tests look at the windows, the messages and the two source documents, which a build must
 * leave as they were.
 */
#include "Score/Edits/UndoTexts.h"
#include "UI/Dialogs/Structure/ScrStrucDlg.h"
#include "UI/EditingTest.h"

#include <QLabel>
#include <QWindow>

#include <set>

namespace vx {

namespace {

using namespace commands;
using Layout = ScrStrucLayout;

/// Two scores of two staves are open: six bars of which two have notes, and a copy with four.
class ScoreStructureDialog : public EditingTest
{
protected:
    void SetUp() override
    {
        EditingTest::SetUp();
        AddNote({1, 0, 0});
        first = ActiveDocument();
        // If saving fails, the assertion leaves SetUp and the test body is not run, so the tests
        // never see second as null.
        ASSERT_TRUE(first->SaveInFormat(PathOf("second.enf"), SaveFormat::Enf, true) && first->Save());
        second = Open(PathOf("second.enf"));
        // The copy is active now, so Bars and Edit mean it and not the original. The higher bar
        // goes first, because deleting bar 4 would move bar 5 to its place.
        for (const int bar : {5, 4}) {
            const EditLevel step(Edit(), undo::Properties);
            Bars().GetSystem(bar)->DeleteWithUndo(Edit());
        }
        ASSERT_TRUE(second->Save());
    }

    // Runs the dialog from opening to closing. The list must lead to its end, by Ok or Cancel, and
    // the check below fails if a reply was left unused.
    void Use(std::deque<Reply> userDoes)
    {
        replies = std::move(userDoes);
        replies.push_front([](QWidget& window) { window.resize(1200, 800); }); // so that nothing has to be scrolled
        Run(ScoreStructure);
        EXPECT_TRUE(replies.empty());
    }

    // The cast is unchecked, so this is for the structure dialog's own window and not for a
    // message above it.
    static const CScrStrucDlg& DialogOf(QWidget& window)
    {
        return *static_cast<CScrStrucDlg*>(CWnd::FromWidget(&window));
    }
    static QPoint PointOfBox(QWidget& window, int column, int place)
    {
        const Layout& layout = DialogOf(window).GetLayout();
        const QRect box =
            DialogOf(window).GetControl().GetBoxRect(column, layout.At(layout.GetByRows(column).at(place)));
        // The box is given in the coordinates of the paint frame, but the events go to the whole
        // window.
        return Find<QWidget>(window, "paintFrame").mapTo(&window, box.center());
    }
    static Reply ClickBox(int column, int place, Qt::KeyboardModifiers keys = {})
    {
        // Captures by value, since the reply runs after this function has returned. The point is
        // worked out only then, from the layout that earlier replies have left.
        return [=](QWidget& window) {
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, keys, PointOfBox(window, column, place));
        };
    }
    /// The message that it may bring gets the next reply.
    static Reply Drag(int column, int place, int toColumn, int toPlace)
    {
        return [=](QWidget& window) {
            // Taken before the button goes down, while the boxes still stand in their old places.
            const QPoint to = PointOfBox(window, toColumn, toPlace);
            QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, PointOfBox(window, column, place));
            QTest::mouseMove(window.windowHandle(), to);
            // Letting go may bring a message that waits for its own answer. The timer lets this
            // reply return first, so that the next one can serve that message.
            QTimer::singleShot(0, &window,
                               [&window, to] { QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, to); });
        };
    }
    // Put off by a timer for the same reason as in Drag: building may bring a message.
    static void Ok(QWidget& window)
    {
        QTimer::singleShot(0, &window, [&window] { Press(QDialogButtonBox::Ok)(window); });
    }

    // Writes the score to memory, so that a source can be compared without saving its document.
    static std::vector<uint8_t> StoredOf(const CVexmora4Doc& document)
    {
        CEnfOutStream stream;
        document.GetScore().Write(stream);
        return stream.GetBytes();
    }

    CVexmora4Doc* first = nullptr;
    CVexmora4Doc* second = nullptr;
};

TEST_F(ScoreStructureDialog, MovementsAreJoinedAndTheirSourcesStay)
{
    // Bytes, number of undo steps and modified flag together show whether building has touched a
    // source in any way.
    const auto state = [](const CVexmora4Doc* source) {
        return std::tuple(StoredOf(*source), source->GetHistory().UndoCount(), source->IsModified());
    };
    const auto before = std::pair(state(first), state(second));
    // The Shift click extends the selection to both documents for the merge. The drag then puts
    // the second score part before the first, and the Ctrl click leaves both chosen for the join.
    Use({ClickBox(Layout::Documents, 0), ClickBox(Layout::Documents, 1, Qt::ShiftModifier), Click("btnMerge"),
         Drag(Layout::ScoreParts, 1, Layout::ScoreParts, 0), ClickBox(Layout::ScoreParts, 1, Qt::ControlModifier),
         Click("btnJoin"), Ok});

    ASSERT_EQ(CountWindows(), 3);
    ASSERT_EQ(Bars().GetSystemCount(), 10);
    // Each source has notes in its bars 0 and 1. With the four bars first, the six start at bar 4
    // and their second bar is 5; the other way round it would be bar 7.
    for (const int bar : {1, 5})
        EXPECT_EQ(Measure(0, bar).CountVerticalEvents(), 4) << "the shorter one was dragged to the front";
    EXPECT_FALSE(ActionOf(Undo).isEnabled());
    EXPECT_TRUE(View().GetContext() != nullptr);
    EXPECT_TRUE(before == std::pair(state(first), state(second)));
    // The source's own history still works after its score has been used.
    EXPECT_TRUE(second->GetHistory().Undo());
}

TEST_F(ScoreStructureDialog, APieceWithoutATitleIsSavedUnderTheNameOfItsPart)
{
    for (const CVexmora4Doc* source : {first, second})
        source->GetScore().GetParts().front()->name = "Waltz";
    // One source has a title and the other none, so both ways of finding a name are met.
    first->GetScore().title = "Album";
    second->GetScore().title.Clear();
    Use({Ok});
    std::set<QString> proposed;
    for (CDocument* document : app->GetTemplateByMask(window_kind::Score)->GetDocuments()) {
        // The sources have been saved and have a path; the scores just built have none, which
        // tells them apart.
        if (document->GetPathName().IsEmpty())
            proposed.insert(static_cast<CVexmora4Doc*>(document)->DefaultSaveName().ToQString());
    }
    EXPECT_EQ(proposed, (std::set<QString>{PathOf("Album").ToQString(), PathOf("Waltz").ToQString()}));
}

TEST_F(ScoreStructureDialog, ARightClickOnAnotherStaffMeansThatOneAlone)
{
    const auto selected = [](QWidget& window) { return DialogOf(window).GetLayout().GetSelection(); };
    // The menu opened by the right click waits for a choice and would hold up the reply, so a
    // timer looks every 10 ms for an open popup and closes it.
    QTimer closeMenu;
    QObject::connect(&closeMenu, &QTimer::timeout, [] {
        if (QWidget* menu = QApplication::activePopupWidget())
            menu->close();
    });
    closeMenu.start(10);
    const Reply rightClick = [](QWidget& window) {
        QTest::mouseClick(window.windowHandle(), Qt::RightButton, {}, PointOfBox(window, Layout::Parts, 1));
    };
    Use({ClickBox(Layout::Parts, 0), rightClick,
         [&](QWidget& window) {
             ASSERT_EQ(selected(window).size(), 1u);
             EXPECT_EQ(DialogOf(window).GetLayout().At(selected(window).front()).row,
                       DialogOf(window).GetLayout().At(DialogOf(window).GetLayout().GetByRows(Layout::Parts)[1]).row);
         },
         Press(QDialogButtonBox::Cancel)});
}

TEST_F(ScoreStructureDialog, BoxesAreReachedAndSelectedByKeys)
{
    // Writes the selection column by column, one character for each box: places 0 and 1 are
    // documents, 2 and 3 score parts, 4 to 7 staves. Voices are cut off.
    const auto selected = [](QWidget& window) {
        std::string rows;
        const Layout& layout = DialogOf(window).GetLayout();
        for (int column = 0; column < Layout::ColumnCount; ++column)
            for (const Layout::Location box : layout.GetByRows(column))
                rows += layout.At(box).isSelected ? 'x' : '-';
        return rows.substr(0, 8); // two documents, two score parts, four staves
    };
    Use({[&](QWidget& window) {
             ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
             // Tabbing starts from a known button, and the loop ends only when the focus arrives
             // at the boxes.
             Find<QWidget>(window, "btnReset").setFocus();
             while (window.focusWidget() != &Find<QWidget>(window, "paintFrame"))
                 QTest::keyClick(window.windowHandle(), Qt::Key_Tab);
             const struct
             {
                 Qt::Key key;
                 Qt::KeyboardModifiers held;
                 const char* selection;
             } steps[] = {
                 {Qt::Key_Space, {}, "x-------"},
                 {Qt::Key_Down, {}, "-x------"},
                 {Qt::Key_Up, Qt::ShiftModifier, "xx------"},
                 {Qt::Key_Right, {}, "--x-----"},
                 {Qt::Key_Right, {}, "----x---"},
                 {Qt::Key_Down, Qt::ControlModifier, "----x---"},
                 {Qt::Key_Down, Qt::ControlModifier, "----x---"},
                 {Qt::Key_Space, {}, "----x-x-"},
                 {Qt::Key_Left, {}, "---x----"},
                 {Qt::Key_Left, {}, "-x------"},
                 {Qt::Key_Left, {}, "-x------"},
             };
             // Ctrl with Down moves on without selecting: two of them go from staff 0 to staff 2,
             // which Space then adds. Left from there leads to the second score part, its parent,
             // then to its document, where another Left changes nothing.
             for (const auto& [key, held, selection] : steps) {
                 QTest::keyClick(window.windowHandle(), key, held);
                 EXPECT_EQ(selected(window), selection);
             }
         },
         Press(QDialogButtonBox::Cancel)});
}

TEST_F(ScoreStructureDialog, WhatCannotBeBuiltIsRefusedWithItsReason)
{
    // This notice is a dialog with labels, so its text is looked for there and not in messages.
    const Reply notice = [](QWidget& window) {
        const QList<QLabel*> labels = window.findChildren<QLabel*>();
        EXPECT_TRUE(std::any_of(labels.begin(), labels.end(),
                                [](QLabel* label) { return label->text().startsWith(QLatin1String("Mixing of")); }));
        static_cast<CDialog*>(CWnd::FromWidget(&window))->OnOK();
    };
    // The refused voice must hang on its old parent, 0, again.
    const Reply isPutBack = [](QWidget& window) {
        EXPECT_EQ(DialogOf(window).GetLayout().GetBoxes(Layout::Voices).front().parent, 0);
    };
    // The first Ok is refused because the duplicated staff has no parent. Then two more staves are
    // dragged to a score part that holds two; that makes four, more than the three allowed, and
    // the second Ok is refused too.
    Use({Drag(Layout::Voices, 0, Layout::Parts, 1), notice, isPutBack, ClickBox(Layout::Parts, 0),
         Click("btnDuplicate"), Ok, Press(QDialogButtonBox::Ok), Drag(Layout::Parts, 1, Layout::ScoreParts, 1),
         Drag(Layout::Parts, 0, Layout::ScoreParts, 1), Ok, Press(QDialogButtonBox::Ok),
         Press(QDialogButtonBox::Cancel)});
    EXPECT_THAT(messages,
                testing::ElementsAre(
                    QStringLiteral("This item has no parent.\nEvery ScorePart, Part & Voice should have a parent."),
                    QStringLiteral("This item has too much child.\nENF ScorePart should not exceed 3 children.")));
    EXPECT_EQ(CountWindows(), 2);
}

TEST_F(ScoreStructureDialog, APartThatIsShorterThanTheOthersIsNamed)
{
    // Staff 2 is the first one of the shorter score, with 4 bars, and it is put among staves with
    // 6.
    Use({Drag(Layout::Parts, 2, Layout::ScoreParts, 0), Ok, Press(QDialogButtonBox::Ok)});
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages[0].endsWith(QLatin1String(": 4 bars instead of 6"))) << messages[0].toStdString();
}

TEST_F(ScoreStructureDialog, ASourceInTheMiddleOfAnEditIsNamedAndTheOtherIsBuilt)
{
    // Stays open until the end of the test, so the first document is in the middle of an edit
    // while the dialog builds.
    const EditLevel open(first->GetTransaction(), undo::Properties);
    Use({Ok, Press(QDialogButtonBox::Ok)});
    EXPECT_EQ(messages, QStringList(QStringLiteral("These scores could not be made:\nedited")));
    // The two sources and the one score that could be made.
    EXPECT_EQ(CountWindows(), 3);
    EXPECT_FALSE(app->isBusy);
}

} // namespace

} // namespace vx
