/*
 * Exercises a toolbar button and a slider with mouse events made in code, then checks what comes
 * out: how often the bound action is triggered, which command or value the widget holds, and the
 * colours of grabbed pixels. A test first takes the action of a command through Serve, puts a
 * signal spy on it where runs are counted, and then builds the widget with the same command. Test
 * and widget thus meet in the one action that the shared manager hands out. The order matters,
 * because Serve cuts the connections that exist, those of a spy included.
 */
#include "UI/Controls/VXToolBtn.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/GuiTest.h"
#include "Resources/Commands.h"
#include "Resources/SymbolCommands.h"
#include "UI/Controls/VXToolBoxSlider.h"
#include "UI/Theme/Theme.h"

#include <QMouseEvent>
#include <QSignalSpy>
#include <QTest>

#include <optional>

namespace {

using namespace vx;

class ToolButtonTest : public GuiTest
{
protected:
    /// The action of a command that is always enabled.
    static QAction& Serve(CommandId command)
    {
        // Cuts whatever listens to triggered, so that a click is counted but runs no handler from
        // outside the test. A spy made before this call would stay at 0.
        VXQtAction& action = GetAcceleratorManager().FindOrAddAction(int(command));
        QObject::disconnect(&action, &QAction::triggered, nullptr, nullptr);
        return action;
    }
};

TEST_F(ToolButtonTest, FollowsTheCommandThatItIsBoundToNow)
{
    QAction& sharp = Serve(commands::PaletteSharp);
    QAction& flat = Serve(commands::PaletteFlat);
    const QSignalSpy sharps(&sharp, &QAction::triggered), flats(&flat, &QAction::triggered);
    CVXToolBtn button(CVXToolBtn::StandardSize, commands::PaletteSharp, nullptr, 0, false);
    const QImage sharpPicture = button.grab().toImage();

    button.SetCommand(commands::PaletteFlat);
    // A button still tied to its first command would now be disabled and swallow the click below,
    // so the counts 0 and 1 tell which action it follows.
    sharp.setEnabled(false);
    flat.setText(QStringLiteral("Flat"));
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_EQ(sharps.count(), 0);
    EXPECT_EQ(flats.count(), 1);
    EXPECT_NE(button.grab().toImage(), sharpPicture);
    EXPECT_TRUE(button.text().isEmpty());
    EXPECT_TRUE(button.toolTip().isEmpty());

    button.BindCommand(commands::PaletteNatural); // which nobody answers
    EXPECT_FALSE(button.isEnabled());
    EXPECT_FALSE(button.toolTip().isEmpty());
}

TEST_F(ToolButtonTest, HasTheColoursOfItsState)
{
    using Role = ThemeColorRole;
    // An empty fill means that the background of the button's palette shows through. The last row
    // is checked and hovered and still looks like the plain first one: being disabled outranks
    // both.
    const struct
    {
        bool enabled, checked, hovered;
        std::optional<Role> fill;
        Role border;
    } cases[] = {
        {true, false, false, {}, Role::ButtonBorder},
        {true, false, true, Role::ButtonHoverBackground, Role::ButtonHoverBorder},
        {true, true, true, Role::ButtonCheckedBackground, Role::ButtonCheckedBorder},
        {false, true, true, {}, Role::ButtonBorder},
    };
    QAction& action = Serve(commands::PaletteDot);
    // setChecked has no effect on an action that is not checkable.
    action.setCheckable(true);
    CVXToolBtn button(CVXToolBtn::StandardSize, commands::PaletteDot, nullptr);
    for (const auto& [enabled, checked, hovered, fill, border] : cases) {
        action.setChecked(checked);
        action.setEnabled(enabled);
        // Sets the flag that underMouse reads, since no pointer takes part here.
        button.setAttribute(Qt::WA_UnderMouse, hovered);
        const QImage picture = button.grab().toImage();
        const QColor behind = button.palette().color(QPalette::Window);
        EXPECT_EQ(picture.pixel(2, 2), (fill ? GetCurrentTheme().GetColor(*fill) : behind).rgb());
        // The middles of the four sides: the button is 30 pixels wide and high, so its outermost
        // rows and columns are 0 and 29.
        for (const QPoint edge : {QPoint(0, 15), QPoint(29, 15), QPoint(15, 0), QPoint(15, 29)})
            EXPECT_EQ(picture.pixel(edge), GetCurrentTheme().GetColor(border).rgb());
    }
}

TEST_F(ToolButtonTest, LosesItsLightWithThePointerAlsoWhenNobodySaysSo)
{
    QWidget window;
    window.resize(200, 200);
    Serve(commands::PaletteDot);
    CVXToolBtn button(CVXToolBtn::StandardSize, commands::PaletteDot, &window);
    window.show();
    // Delivering an Enter event sets the under-mouse flag. From here on the moves go to the window
    // and the button is sent no Leave, so it has to find out by itself: (6, 6) still lies within
    // its 30 pixels, (100, 100) does not.
    QEnterEvent enter({5, 5}, {5, 5}, button.mapToGlobal(QPoint(5, 5)));
    QCoreApplication::sendEvent(&button, &enter);
    const auto moveTo = [&](QPoint point) {
        QMouseEvent move(QEvent::MouseMove, point, window.mapToGlobal(point), Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(&window, &move);
    };
    moveTo({6, 6});
    EXPECT_TRUE(button.underMouse());
    moveTo({100, 100});
    EXPECT_FALSE(button.underMouse());
}

TEST_F(ToolButtonTest, AnEntryOfTheDropDownRunsAndTakesTheButton)
{
    const QSignalSpy sharps(&Serve(commands::PaletteSharp), &QAction::triggered);
    const QSignalSpy flats(&Serve(commands::PaletteFlat), &QAction::triggered);
    CVXToolBtn button(CVXToolBtn::StandardSize, commands::PaletteSharp, nullptr);
    button.SetDropDownCommands({commands::PaletteSharp, commands::PaletteFlat});
    button.show();

    QTest::mousePress(&button, Qt::LeftButton);
    // The wait ends as soon as a popup is there; the minute is merely the upper limit.
    ASSERT_TRUE(QTest::qWaitFor([] { return QApplication::activePopupWidget() != nullptr; }, 60000));
    QApplication::activePopupWidget()->close();
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_EQ(sharps.count(), 0) << "holding is no click";

    QTest::mouseClick(&button, Qt::RightButton);
    QWidget* panel = QApplication::activePopupWidget();
    ASSERT_NE(panel, nullptr);
    const QList<CVXToolBtn*> entries = panel->findChildren<CVXToolBtn*>();
    EXPECT_EQ(panel->pos(), button.mapToGlobal(QPoint(30, -3)));
    // The entries are buttons too, in the order given to SetDropDownCommands, so index 1 is the
    // flat.
    QTest::mouseClick(entries[1], Qt::LeftButton);
    EXPECT_EQ(flats.count(), 1);
    EXPECT_EQ(button.GetCommand(), int(commands::PaletteFlat));
    EXPECT_FALSE(panel->isVisible());
}

TEST_F(ToolButtonTest, TheSliderFollowsADrag)
{
    const QSignalSpy runs(&Serve(commands::MiniConsoleTempo), &QAction::triggered);
    CVXToolBoxSlider slider;
    slider.Setup(commands::MiniConsoleTempo, {29, 20}, {120, 26});
    const QSignalSpy changes(&slider, &CVXToolBoxSlider::ValueChanged);
    const auto valueAt = [&](int x) {
        QMouseEvent move(QEvent::MouseMove, QPoint(x, 10), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&slider, &move);
        return slider.GetValue();
    };

    // 500 is cut to 100. Set from code with true, the value runs the command once but emits no
    // ValueChanged.
    slider.SetValue(500, true);
    EXPECT_EQ(slider.GetValue(), 100);
    EXPECT_EQ(changes.count(), 0);
    EXPECT_EQ(runs.count(), 1);
    EXPECT_EQ(valueAt(14), 100) << "it was not pressed";

    QTest::mousePress(&slider, Qt::LeftButton);
    // The values fit (x - 14) * 100 / 91, rounded down, with 91 = 120 - 29 from Setup: x = 60
    // gives 4600 / 91 = 50, and x = 104 gives 9000 / 91 = 98.
    for (const auto& [x, value] : {std::pair(14, 0), {60, 50}, {104, 98}, {105, 100}, {-40, 0}})
        EXPECT_EQ(valueAt(x), value) << x;
    // One change for each move, as each value differs from the one before it; the press itself
    // adds none.
    EXPECT_EQ(changes.count(), 5);

    slider.maximum = 2'000'000'000; // the ticks of a long piece
    // 2,000,000,000 times 91 is far beyond 32 bits, so such a product needs a wider type.
    EXPECT_EQ(valueAt(105), slider.maximum);
    // With an empty range, neither the value nor the painting that grab causes may divide by the
    // maximum.
    slider.maximum = 0;
    EXPECT_EQ(valueAt(60), 0);
    EXPECT_FALSE(slider.grab().isNull());
}

} // namespace
