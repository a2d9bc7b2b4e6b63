/*
 * Checks small helpers around Qt widgets: a guard that blocks signals, actions that move list
 * rows, a list that sizes itself, a filter that steps a spin box, and the split of command texts.
 * The tests share no state and need no order. Where widgets are involved, a helper acts on them
 * first and the result is then read from the widgets themselves.
 */
#include "Framework/GuiTest.h"

#include "Framework/Controls/VXQtAutoSizeListWidget.h"
#include "Framework/Windows/VXQtStepSpinFilter.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Framework/Windows/WidgetSignalBlocker.h"

#include <QSpinBox>
#include <QTest>

using namespace vx;

using WidgetHelpersTest = GuiTest;

TEST_F(WidgetHelpersTest, BlockersRestoreWhatTheyFound)
{
    QObject free, blocked;
    blocked.blockSignals(true);
    {
        const WidgetSignalBlocker outer{&free, &blocked, nullptr};
        {
            // The inner guard finds the signals already blocked, so its end has to leave them
            // blocked for the outer one.
            const WidgetSignalBlocker inner{&free};
        }
        EXPECT_TRUE(free.signalsBlocked());
    }
    EXPECT_FALSE(free.signalsBlocked());
    EXPECT_TRUE(blocked.signalsBlocked());
}

TEST_F(WidgetHelpersTest, RowsMoveWithinTheList)
{
    QListWidget list;
    list.addItems({QStringLiteral("a"), QStringLiteral("b"), QStringLiteral("c")});
    const auto up = MakeMoveRowUpAction(&list), down = MakeMoveRowDownAction(&list),
               remove = MakeDeleteRowAction(&list);
    const auto order = [&] {
        QString text;
        for (int row = 0; row < list.count(); ++row)
            text += list.item(row)->text();
        // The letters in order, then the current row: "bca2" means that a has reached the bottom
        // and is still current.
        return text + QString::number(list.currentRow());
    };
    list.setCurrentRow(0);
    up();
    EXPECT_EQ(order(), QStringLiteral("abc0"));
    down();
    down();
    // The first two steps take a to row 2; the third finds it at the end and changes nothing.
    down();
    EXPECT_EQ(order(), QStringLiteral("bca2"));
    up();
    EXPECT_EQ(order(), QStringLiteral("bac1"));
    remove();
    EXPECT_EQ(list.count(), 2);
    list.clear();
    // With no row left the action has to do nothing.
    remove();
}

TEST_F(WidgetHelpersTest, ListsAskForTheRoomOfTheirItems)
{
    VXQtAutoSizeListWidget list;
    // An empty list asks for no height, not even for its frame.
    EXPECT_EQ(list.sizeHint().height(), 0);
    for (int i = 0; i < 3; ++i)
        list.addItem(QStringLiteral("x"));
    const int row = list.sizeHintForRow(0), frame = 2 * list.frameWidth();
    EXPECT_EQ(list.sizeHint().height(), 3 * row + frame);
    list.SetRowLimit(2);
    EXPECT_EQ(list.sizeHint().height(), 2 * row + frame);

    list.setWrapping(true);
    list.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list.addItem(QStringLiteral("x"));
    // Four items now share a height of two rows, so the third, item 2, has to start a new column.
    list.resize(200, list.sizeHint().height());
    list.doItemsLayout();
    EXPECT_EQ(list.visualItemRect(list.item(1)).left(), 0);
    EXPECT_GT(list.visualItemRect(list.item(2)).left(), 0) << "the second column";
}

TEST_F(WidgetHelpersTest, OtherWidgetsStepASpinBox)
{
    QWidget watched;
    QSpinBox box;
    box.setValue(5);
    watched.installEventFilter(new VXQtStepSpinFilter(&box, &watched));
    QTest::keyClick(&watched, Qt::Key_Up);
    QTest::keyClick(&watched, Qt::Key_Up);
    QTest::keyClick(&watched, Qt::Key_Down);
    QTest::keyClick(&watched, Qt::Key_A);
    // 5 + 1 + 1 - 1 = 6; the letter key does not count.
    EXPECT_EQ(box.value(), 6);
    QWheelEvent wheel({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&watched, &wheel);
    EXPECT_EQ(box.value(), 5);
}

TEST_F(WidgetHelpersTest, CommandsHaveAPromptAndATip)
{
    const CommandTexts both = SplitCommandString(142);
    EXPECT_EQ(both.prompt, "Rotate image left");
    EXPECT_EQ(both.tip, "Rotate left");
    const CommandTexts one = SplitCommandString(162); // a text without a line feed
    EXPECT_FALSE(one.prompt.IsEmpty());
    EXPECT_EQ(one.prompt, one.tip);
}
