/*
 * Builds Qt style sheets as plain strings, which the caller has to apply. The members of CTheme
 * fill colours into templates by role, so a sheet made earlier doesn't follow a later change of
 * colours. The free functions fill in paths of images instead, and most leave it to RulesForStates
 * to repeat one rule for several states. There an image id of 0 means that the state has no
 * picture of its own.
 */
#include "UI/Theme/StyleSheets.h"

#include "Framework/GDI/Bitmap.h"
#include "UI/Theme/Theme.h"

#include <initializer_list>
#include <utility>

namespace vx {

namespace {

QString ImagePathOf(ImageId image) { return QString::fromUtf8(FindResourcePath(ResourcePathTable::Images, image)); }

/// The rule once for each state that has an image: its "%1" is the state, "%2" the image's path.
QString RulesForStates(const QString& rule, std::initializer_list<std::pair<const char*, ImageId>> states)
{
    QString sheet;
    // A state without an image gets no rule, so the widget's general rule goes on showing. State
    // and path are filled in by a single call, which keeps a percent sign in a path from being
    // taken for a placeholder.
    for (const auto& [state, image] : states)
        if (image != 0)
            sheet += rule.arg(QLatin1String(state), ImagePathOf(image));
    return sheet;
}

QString OrientationWord(bool horizontal)
{
    return horizontal ? QStringLiteral("horizontal") : QStringLiteral("vertical");
}

} // namespace

// Of the theme's colours

QString CTheme::MakeTabWidgetStyleSheet() const
{
    using Role = ThemeColorRole;
    // The pane and the tabs that aren't selected share the accent colour, while the selected tab
    // takes that of the window. Hovering is limited to tabs that aren't selected, so the selected
    // one keeps its colour under the mouse.
    return QStringLiteral("QTabWidget:pane { background: %1;}\n"
                          "QTabWidget::tab-bar { height: 38px; left: 58px;}\n"
                          "QTabBar::tab { background: %1; color: %2; border-top-left-radius: 5px; "
                          "border-top-right-radius: 5px;\tmin-width: 144px; min-height: 38px;}\n"
                          "QTabBar::tab:selected { background: %3; color: %4; }\n"
                          "QTabBar::tab:hover:!selected { background: %5;}\n"
                          "QTabBar::tab:disabled { background: %1; color: %6;}")
        .arg(NameOf(Role::Accent), NameOf(Role::AccentText), NameOf(Role::Window), NameOf(Role::SelectedTabText),
             NameOf(Role::AccentHover), NameOf(Role::AccentDisabledText));
}

QString CTheme::MakeAccentBackgroundStyleSheet() const
{
    return QStringLiteral("QWidget {background: %1;}").arg(NameOf(ThemeColorRole::Accent));
}

QString CTheme::MakeWindowBackgroundStyleSheet() const
{
    return QStringLiteral("QWidget {background: %1;}").arg(NameOf(ThemeColorRole::Window));
}

QString CTheme::MakeToolTipStyleSheet() const
{
    // The border uses the text's colour, so there are two colours for three places.
    return QStringLiteral("QToolTip {background: %1; color: %2; border: 1px solid %2;}")
        .arg(NameOf(ThemeColorRole::ToolTipBase), NameOf(ThemeColorRole::ToolTipText));
}

QString CTheme::MakeSeparatorStyleSheet(int width, int height) const
{
    // Equal minimum and maximum fix the size, so a layout can't stretch the line: a width of 1
    // gives both min-width and max-width 1px.
    return QStringLiteral("QFrame[frameShape=\"5\"] {    border: none;    background: %1;    min-width: %2px;    "
                          "max-width: %2px;    min-height: %3px;    max-height: %3px; }")
        .arg(NameOf(ThemeColorRole::Dark), QString::number(width), QString::number(height));
}

QString CTheme::MakeToolBarStyleSheet() const
{
    return QStringLiteral("QToolBar { border:none; background: %1; }").arg(NameOf(ThemeColorRole::Window));
}

QString CTheme::MakeStatusBarStyleSheet() const
{
    return QStringLiteral("QStatusBar { background-color: %1; }").arg(NameOf(ThemeColorRole::Window));
}

QString CTheme::MakeMenuTitleStyleSheet() const
{
    return QStringLiteral("QLabel { qproperty-alignment: AlignCenter; background: %1; font: bold; color: %2; }")
        .arg(NameOf(ThemeColorRole::Accent), NameOf(ThemeColorRole::AccentText));
}

QString CTheme::MakeToolButtonColorStyleSheet() const
{
    using Role = ThemeColorRole;
    // The order of the rows matters. Where several states hold at once and their rules weigh the
    // same, Qt takes the last one, so a pressed or checked button under the mouse shows its own
    // colours and not those of hovering.
    constexpr struct
    {
        const char* state;
        Role text, border, background;
    } Rules[] = {
        {"", Role::Text, Role::ButtonBorder, Role::Window},
        {":hover", Role::Text, Role::ButtonHoverBorder, Role::ButtonHoverBackground},
        {":checked", Role::CheckedText, Role::ButtonCheckedBorder, Role::ButtonCheckedBackground},
        {":pressed", Role::CheckedText, Role::ButtonCheckedBorder, Role::ButtonCheckedBackground},
        {":disabled", Role::DisabledText, Role::ButtonBorder, Role::Window},
    };
    QString sheet;
    for (const auto& [state, text, border, background] : Rules)
        sheet += QStringLiteral("QToolButton%1 { color: %2; border: 1px solid %3; background-color: %4;}\n")
                     .arg(QLatin1String(state), NameOf(text), NameOf(border), NameOf(background));
    return sheet;
}

// Of pictures

QString MakeToolButtonImageStyleSheet(ImageId normal, ImageId checked, ImageId hover, ImageId disabled)
{
    const QString rule = QStringLiteral("QToolButton%1 { border: none; image: url(%2) top center no-repeat;}\n");
    // The normal picture is written without a test for 0, so it must exist; the other three may be
    // 0. The checked picture serves for pressing too, and both come after hovering so that they
    // win over it.
    return rule.arg(QString(), ImagePathOf(normal)) +
           RulesForStates(rule,
                          {{":hover", hover}, {":checked", checked}, {":pressed", checked}, {":disabled", disabled}});
}

QString MakeCheckBoxStyleSheet(ImageId unchecked, ImageId checked, ImageId hover, ImageId disabled)
{
    const QString rule = QStringLiteral("QCheckBox::indicator%1 { image: url(%2); subcontrol-position: center; }");
    // A checked box under the mouse matches both the hover and the checked rule, and the later one
    // wins, so it keeps its tick. An unchecked box changes to the hover picture, whose rule
    // follows its own.
    return rule.arg(QStringLiteral(":unchecked"), ImagePathOf(unchecked)) +
           RulesForStates(rule, {{":hover", hover}, {":checked", checked}, {":disabled", disabled}});
}

QString MakeSliderStyleSheet(ImageId pressed, ImageId hover, ImageId disabled, bool horizontal)
{
    // The orientation is joined in, not filled in, so that the placeholders are still there for
    // RulesForStates.
    const QString rule = QStringLiteral("QSlider::handle:") + OrientationWord(horizontal) +
                         QStringLiteral(":%1 { border: none; image: url(%2)}\n");
    // Covers just the special states; the handle's usual picture comes from
    // MakeSliderBodyStyleSheet. With all three ids 0 the sheet is empty.
    return RulesForStates(rule,
                          {{":hover", hover}, {":checked", pressed}, {":pressed", pressed}, {":disabled", disabled}});
}

QString MakeSliderBodyStyleSheet(ImageId groove, ImageId handle, ImageId addPage, ImageId subPage, bool horizontal)
{
    const auto shown = [=](const char* part, ImageId image, const QString& more = {}) {
        return QStringLiteral("QSlider%1:%2 { image: url(%3) top center no-repeat; %4 }\n")
            .arg(QLatin1String(part), OrientationWord(horizontal), ImagePathOf(image), more);
    };
    const auto page = [&](const char* part, ImageId image) {
        // The parts of the groove on either side of the handle may lack a picture. They then get
        // no extent along the slider: width 0 when it is horizontal, height 0 when vertical.
        if (image != 0)
            return shown(part, image);
        return QStringLiteral("QSlider%1:%2 { %3: 0px; }\n")
            .arg(QLatin1String(part), OrientationWord(horizontal), QLatin1String(horizontal ? "width" : "height"));
    };

    QString sheet = shown("::groove", groove);
    if (handle != 0) {
        // The bitmap is loaded just for its size, which the rule states outright: a picture of 16
        // by 24 gives "width: 16; height: 24;".
        const CSize size = CBitmap(handle).GetSize();
        sheet += shown("::handle", handle, QStringLiteral("width: %1; height: %2;").arg(size.cx).arg(size.cy));
    }
    return sheet + page("::add-page", addPage) + page("::sub-page", subPage);
}

// The groove's second rule has the same selector as the one from MakeSliderBodyStyleSheet, so it
// must stay behind it to replace the plain image. Both page images are 0, which gives those parts
// no width.
QString MakeSliderSkinStyleSheet(ImageId groove, ImageId handle, ImageId pressed, ImageId hover, ImageId disabled)
{
    // As a border image the groove is stretched over the whole way of the handle.
    return MakeSliderBodyStyleSheet(groove, handle, 0, 0, true) + MakeSliderStyleSheet(pressed, hover, disabled, true) +
           QStringLiteral("QSlider::groove:horizontal { image: none; border-image: url(%1); }\n")
               .arg(ImagePathOf(groove));
}

} // namespace vx
