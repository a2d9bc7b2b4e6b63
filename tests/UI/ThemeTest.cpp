/*
 * Checks what the themes and the styles built on them hand to Qt: palette colours, the places of
 * parts, and painted pixels. InstallTheme changes the whole application, so the fixture puts the
 * light theme back after each test. Places are asked for through subControlRect with a filled-in
 * style option, while painting goes into small images whose pixels are then read. Most colours are
 * judged by bounds such as lightness or saturation, which leaves the exact shades free.
 */
#include "UI/Theme/Theme.h"

#include "Framework/Controls/VXQtStyledComboBox.h"
#include "Framework/GuiTest.h"
#include "Framework/Platform/ProgramStyle.h"
#include "Framework/ShellServices.h"
#include "UI/Theme/StyleSheets.h"
#include "UI/Theme/VXQtWindowStyle.h"

#include <QPainter>
#include <QSlider>
#include <QStyleOption>

#include <algorithm>

namespace {

using namespace vx;

class Themes : public GuiTest
{
protected:
    ~Themes() override
    {
        InstallTheme(std::make_unique<CLightTheme>());
        // The shell services are shared by the whole program like the theme, so they are reset as
        // well.
        Shell() = {};
    }
};

TEST_F(Themes, TheDarkOneReachesThePaletteButLeavesTheDesktopsHighlight)
{
    // Has to be read before the dark theme is installed, or the comparison would prove nothing.
    const QColor highlight = QApplication::palette().color(QPalette::Active, QPalette::Highlight);
    InstallTheme(std::make_unique<CDarkTheme>());
    const QPalette palette = QApplication::palette();
    EXPECT_EQ(palette.color(QPalette::Inactive, QPalette::Button).rgb(), 0xff3a3a3a);
    EXPECT_EQ(palette.color(QPalette::Disabled, QPalette::Text).rgb(), 0xff777777);
    EXPECT_EQ(palette.color(QPalette::Disabled, QPalette::Highlight), highlight);
    // A COLORREF keeps blue in the high byte, unlike Qt's rgb(): this is red 0x0b, green 0x74,
    // blue 0xc3.
    EXPECT_EQ(GetThemeColorRef(ThemeColorRole::ButtonCheckedBorder), 0xc3740bu);
}

TEST_F(Themes, TheTitleBarHasItsButtonsAtTheRight)
{
    QStyleOptionTitleBar bar;
    bar.rect = {0, 0, 400, 28};
    bar.titleBarFlags = Qt::WindowSystemMenuHint | Qt::WindowMinMaxButtonsHint;
    const VXQtWindowStyle style;
    const auto placeOf = [&](QStyle::SubControl part) {
        return style.subControlRect(QStyle::CC_TitleBar, &bar, part, nullptr);
    };
    // Each button is 30 wide, with one pixel left free at the right edge: close covers 369 to 398,
    // the middle one 339 to 368, minimize 309 to 338.
    EXPECT_EQ(placeOf(QStyle::SC_TitleBarMinButton), QRect(309, 0, 30, 28));
    EXPECT_EQ(placeOf(QStyle::SC_TitleBarCloseButton), QRect(369, 0, 30, 28));
    // Built from two corners, both of which belong to the rectangle, so the label ends at 305,
    // three pixels short of the first button.
    EXPECT_EQ(placeOf(QStyle::SC_TitleBarLabel), QRect(QPoint(33, 0), QPoint(305, 27)));
    EXPECT_TRUE(placeOf(QStyle::SC_TitleBarNormalButton).isNull());
    // Restore and maximize share the middle place, and the one that does not apply has a null
    // rectangle.
    bar.titleBarState = Qt::WindowMaximized;
    EXPECT_EQ(placeOf(QStyle::SC_TitleBarNormalButton), QRect(339, 0, 30, 28));
    EXPECT_TRUE(placeOf(QStyle::SC_TitleBarMaxButton).isNull());

    bar.activeSubControls = QStyle::SC_TitleBarCloseButton;
    bar.state = QStyle::State_MouseOver;
    QImage picture(bar.rect.size(), QImage::Format_RGB32);
    QPainter painter(&picture);
    style.drawComplexControl(QStyle::CC_TitleBar, &bar, &painter, nullptr);
    // Column 368 is the last of the middle button and 369 the first of the close button, so this
    // pair shows that the hover colour stops exactly at the edge.
    EXPECT_EQ(picture.pixel(368, 1), 0xffdddddd);
    EXPECT_GT(qRed(picture.pixel(369, 1)), 2 * qGreen(picture.pixel(369, 1))) << "under the mouse it is red";

    InstallTheme(std::make_unique<CDarkTheme>());
    bar.activeSubControls = QStyle::SC_None;
    style.drawComplexControl(QStyle::CC_TitleBar, &bar, &painter, nullptr);
    EXPECT_LT(qGray(picture.pixel(368, 1)), 100);
    // The middle of the close button: 369 + 15 across and 28 / 2 down.
    EXPECT_GT(qGray(picture.pixel(384, 14)), 180) << "the cross is light";
}

TEST_F(Themes, AListIsAsWideAsItsLongestEntry)
{
    // Declared before the list because setStyle does not take ownership, and the style must
    // outlive the widget.
    ProgramStyle style;
    QComboBox list;
    list.setStyle(&style);
    // The ink of such a text ends far before the next letter would begin.
    const QString text = QString(30, QLatin1Char('r')) + QString(8, QLatin1Char(' '));
    list.addItem(text);
    QStyleOptionComboBox option;
    option.initFrom(&list);
    option.rect.setSize(list.sizeHint());
    const QRect room = style.subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, &list);
    // The advance counts the trailing spaces, which a measure of the ink would leave out, so a
    // size hint based on ink would come out too narrow.
    EXPECT_GE(room.width(), list.fontMetrics().horizontalAdvance(text));
}

TEST_F(Themes, InTheDarkOneTabsCanBeReadAndSelectedPicturesKeepTheirColours)
{
    InstallTheme(std::make_unique<CDarkTheme>());
    const ProgramStyle style;
    QImage picture(200, 30, QImage::Format_RGB32);
    QPainter painter(&picture);

    QStyleOption cross;
    cross.rect = {0, 0, 16, 16};
    cross.state = QStyle::State_Enabled | QStyle::State_Raised;
    cross.palette = QApplication::palette();
    picture.fill(cross.palette.window().color());
    style.drawPrimitive(QStyle::PE_IndicatorTabClose, &cross, &painter, nullptr);
    int lightest = 0;
    // Walks the square row by row: i = 17 is column 1 of row 1.
    for (int i = 0; i < 16 * 16; ++i)
        lightest = std::max(lightest, qGray(picture.pixel(i % 16, i / 16)));
    EXPECT_GT(lightest, 180);

    const auto drawTab = [&](QStyle::State state) {
        QStyleOptionTab tab;
        tab.rect = picture.rect();
        tab.palette = cross.palette;
        tab.state = QStyle::State_Enabled | state;
        style.drawControl(QStyle::CE_TabBarTabShape, &tab, &painter, nullptr);
        // A point near the top edge, halfway along the tab, where no text is drawn.
        return QColor(picture.pixel(100, 3));
    };
    EXPECT_EQ(drawTab(QStyle::State_Selected), cross.palette.highlight().color());
    EXPECT_LT(drawTab({}).saturation(), 20);

    QPixmap white(8, 8);
    white.fill(Qt::white);
    // Qt's common style tints the pixmap of a selected icon with the highlight; here it must come
    // back untouched.
    EXPECT_EQ(style.generatedIconPixmap(QIcon::Selected, white, &cross).toImage(), white.toImage());
}

TEST_F(Themes, AComboBoxWithoutItsArrowGivesAllRoomToItsText)
{
    InstallTheme(std::make_unique<CLightTheme>());
    VXQtStyledComboBox box;
    box.resize(100, 20);
    QImage blank(box.size(), QImage::Format_RGB32);
    blank.fill(box.palette().color(QPalette::Window));
    // Proves that the arrow leaves a mark at all, without which the empty picture below would say
    // nothing.
    EXPECT_NE(box.grab().toImage(), blank);
    box.SetArrowVisible(false);
    EXPECT_EQ(box.grab().toImage(), blank);
    QStyleOptionComboBox option;
    option.initFrom(&box);
    // The text gets the whole widget, including the strip where the arrow was.
    EXPECT_EQ(box.style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, &box),
              box.rect());
}

TEST_F(Themes, ASliderOfPicturesChangesItsHandleWithItsState)
{
    const auto part = [](FaderPart wanted) { return GetCurrentTheme().GetFaderImage(FaderImages::Console, wanted); };
    const auto pictureWith = [&](ImageId disabledHandle) {
        QSlider slider(Qt::Horizontal);
        slider.setStyleSheet(MakeSliderSkinStyleSheet(part(FaderPart::Groove), part(FaderPart::Knob),
                                                      part(FaderPart::PressedKnob), 0, disabledHandle));
        slider.resize(90, 20);
        slider.setEnabled(false);
        return slider.grab().toImage();
    };
    // Both sliders are disabled and differ only in the picture for that state. Equal results would
    // mean that the style sheet's rule for it has no effect.
    EXPECT_NE(pictureWith(part(FaderPart::DisabledKnob)), pictureWith(0));
}

} // namespace
