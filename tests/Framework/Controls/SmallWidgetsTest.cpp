/*
 * Checks small Qt widgets through key presses, drawing and wheel turns. The spin box tests follow
 * the value from the arrows and from a second text field. The combo box test plugs a style factory
 * into the shell services, and the rest compare size hints with contents.
 */
#include "Framework/Controls/VXQtAutoSizeListWidget.h"
#include "Framework/Controls/VXQtAutoSizeScrollArea.h"
#include "Framework/Controls/VXQtSpinBox.h"
#include "Framework/Controls/VXQtStyledComboBox.h"
#include "Framework/GuiTest.h"
#include "Framework/ShellServices.h"

#include <QLabel>
#include <QLineEdit>
#include <QProxyStyle>
#include <QScrollBar>
#include <QStyleOptionComplex>
#include <QTest>

namespace vx {

using SpinBox = GuiTest;

TEST_F(SpinBox, ReversedArrowsStopWhereTheNumbersEnd)
{
    VXQtSpinBox box;
    box.setRange(0, 10);
    box.setValue(9);
    box.SetReversed(true);
    // Down counts up once the box is reversed: 9 goes to 10 and stays there, without wrapping to
    // 0.
    QTest::keyClick(&box, Qt::Key_Down);
    EXPECT_EQ(box.value(), 10);
    QTest::keyClick(&box, Qt::Key_Down);
    EXPECT_EQ(box.value(), 10);
    QTest::keyClick(&box, Qt::Key_Up);
    EXPECT_EQ(box.value(), 9);
}

TEST_F(SpinBox, ItsSecondFieldGoesWithTheValue)
{
    VXQtSpinBox box;
    box.setRange(0, 1000);
    int reports = 0;
    // The three reports are 0 to 120, 120 to 7, and 7 to 0 for the text that is no number.
    QObject::connect(&box, QOverload<int>::of(&QSpinBox::valueChanged), [&] { ++reports; });
    box.GetLineEdit()->setText(QStringLiteral("120"));
    EXPECT_EQ(box.value(), 120);
    box.setValue(7);
    EXPECT_EQ(box.GetLineEdit()->text(), QStringLiteral("7"));
    box.GetLineEdit()->setText(QStringLiteral("x"));
    EXPECT_EQ(box.value(), 0);
    EXPECT_EQ(reports, 3);
}

/// Notes what it is asked to draw.
class RecordingStyle : public QProxyStyle
{
public:
    // Draws nothing and passes nothing on; the flags in the option are what matters.
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter*,
                            const QWidget*) const override
    {
        if (control == CC_ComboBox)
            arrowDrawn = option->subControls.testFlag(SC_ComboBoxArrow);
    }

    mutable bool arrowDrawn = false;
};

using StyledComboBox = GuiTest;

TEST_F(StyledComboBox, OwnsTheProgramsStyleAndHidesItsArrow)
{
    QPointer<RecordingStyle> style;
    Shell().MakeComboBoxStyle = [&] { return style = new RecordingStyle; };
    {
        VXQtStyledComboBox box;
        ASSERT_EQ(box.style(), style);
        box.grab();
        EXPECT_TRUE(style->arrowDrawn);
        box.SetArrowVisible(false);
        box.grab();
        EXPECT_FALSE(style->arrowDrawn);
    }
    EXPECT_EQ(style, nullptr);
    // The factory refers to a local variable and must not outlive this test.
    Shell() = {};
}

using AutoSize = GuiTest;

TEST_F(AutoSize, ListsAreAsHighAsTheirRowsUpToALimit)
{
    VXQtAutoSizeListWidget list;
    EXPECT_EQ(list.sizeHint().height(), 0);
    list.SetRowLimit(3);
    list.addItem(QStringLiteral("one"));
    const int one = list.sizeHint().height();
    list.addItem(QStringLiteral("two"));
    // The growth from one item to two is a bare row, free of any fixed margin in the first height.
    const int row = list.sizeHint().height() - one;
    EXPECT_EQ(row, list.sizeHintForRow(0));
    list.addItems({QStringLiteral("three"), QStringLiteral("four")});
    // Four items under a limit of three get the first height plus two rows.
    EXPECT_EQ(list.sizeHint().height(), one + 2 * row);
}

TEST_F(AutoSize, ScrollAreasFitTheirContentsAndScrollOneWay)
{
    VXQtAutoSizeScrollArea area(nullptr, Qt::Horizontal);
    auto* contents = new QLabel(QString(200, QLatin1Char('M')));
    area.setWidget(contents);
    EXPECT_EQ(area.sizeHint(), contents->sizeHint());
    EXPECT_EQ(area.minimumSizeHint().width(), 0);
    area.resize(200, 120);
    area.show();
    // A vertical turn has to move the horizontal bar, the only way this area scrolls.
    QWheelEvent event(QPoint(50, 50), QPoint(50, 50), QPoint(), QPoint(0, -120), Qt::NoButton, {}, Qt::NoScrollPhase,
                      false);
    QApplication::sendEvent(area.viewport(), &event);
    EXPECT_GT(area.horizontalScrollBar()->value(), 0);
}

} // namespace vx
