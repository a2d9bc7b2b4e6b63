/*
 * Holds the light and dark colour tables and answers which colour, picture or settings number a
 * piece of the user interface gets. CTheme's constructor takes the two highlight colours from the
 * desktop, and the derived constructor then adds its own column of the table. The two derived
 * classes differ only in that column, their fader pictures, their image column and their karaoke
 * setting ids. InstallTheme copies a theme's colours into the application's palette, keeps the
 * theme in one static pointer and sets the shell's hooks for styles and style sheets. Later
 * readers reach it through GetCurrentTheme.
 */
#include "UI/Theme/Theme.h"

#include "Framework/ShellServices.h"
#include "Score/ProgramSettings.h"
#include "UI/Theme/StyleSheets.h"
#include "UI/Theme/VXQtComboBoxStyle.h"
#include "UI/Theme/VXQtWindowStyle.h"

#include <QApplication>
#include <QPalette>
#include <QToolTip>

#include <array>

namespace vx {

namespace {

struct RoleColors
{
    ThemeColorRole role;
    // Written as 0xRRGGBB without alpha. QColor's constructor from QRgb ignores the alpha byte, so
    // 0x1e1e1e still becomes an opaque colour.
    QRgb light, dark;
};

// Highlight and HighlightedText have no row because CTheme's constructor sets them. Any other new
// role needs a row here, since GetColor uses map::at, which throws for a role that was not filled
// in.
constexpr RoleColors ColorsOfRoles[] = {
    {ThemeColorRole::Base, 0xffffff, 0x1e1e1e},
    {ThemeColorRole::Text, 0x3a393a, 0xdddddd},
    {ThemeColorRole::CheckedText, 0xffffff, 0xdddddd},
    {ThemeColorRole::DisabledText, 0x939393, 0x777777},
    {ThemeColorRole::Window, 0xececec, 0x3a3a3a},
    {ThemeColorRole::Dark, 0xcccccc, 0x757575},
    {ThemeColorRole::Accent, 0x0b74c3, 0x494949},
    {ThemeColorRole::AccentText, 0xececec, 0xdddddd},
    {ThemeColorRole::AccentHover, 0x1f5074, 0x424242},
    {ThemeColorRole::SelectedTabText, 0x0b74c3, 0xdddddd},
    {ThemeColorRole::AccentDisabledText, 0x78a5d6, 0x777777},
    {ThemeColorRole::ConsoleRowEven, 0xffffff, 0x494949},
    {ThemeColorRole::ConsoleRowOdd, 0xececec, 0x3a3a3a},
    {ThemeColorRole::ButtonBorder, 0xd3d3d3, 0x525252},
    {ThemeColorRole::ButtonHoverBackground, 0xcccccc, 0x2e2e2e},
    {ThemeColorRole::ButtonHoverBorder, 0xb3b3b3, 0x525252},
    {ThemeColorRole::ButtonCheckedBackground, 0x0b74c3, 0x212121},
    {ThemeColorRole::ButtonCheckedBorder, 0x0b74c3, 0x0b74c3},
    {ThemeColorRole::DisabledBase, 0xececec, 0x303030},
    {ThemeColorRole::DisabledWindow, 0xececec, 0x303030},
    {ThemeColorRole::DisabledDark, 0x3a393a, 0x4f4f4f},
    {ThemeColorRole::ToolTipBase, 0xffffc0, 0xffffc0},
    {ThemeColorRole::ToolTipText, 0x3a3a3a, 0x3a3a3a},
    {ThemeColorRole::BracketMark1, 0xffff00, 0x909000},
    {ThemeColorRole::BracketMark2, 0x00ff00, 0x009900},
    {ThemeColorRole::BracketMark3, 0xffffff, 0x999999},
};

struct PaletteEntry
{
    QPalette::ColorRole entry;
    ThemeColorRole enabled, disabled;
};

// Several palette entries share one role, such as Button and Window. The tool tip and highlight
// entries name the same role twice, so they look alike when disabled.
constexpr PaletteEntry PaletteEntries[] = {
    {QPalette::Base, ThemeColorRole::Base, ThemeColorRole::DisabledBase},
    {QPalette::Window, ThemeColorRole::Window, ThemeColorRole::DisabledWindow},
    {QPalette::Button, ThemeColorRole::Window, ThemeColorRole::DisabledWindow},
    {QPalette::Light, ThemeColorRole::Window, ThemeColorRole::DisabledWindow},
    {QPalette::Midlight, ThemeColorRole::Window, ThemeColorRole::DisabledWindow},
    {QPalette::Mid, ThemeColorRole::Window, ThemeColorRole::DisabledWindow},
    {QPalette::WindowText, ThemeColorRole::Text, ThemeColorRole::DisabledText},
    {QPalette::Text, ThemeColorRole::Text, ThemeColorRole::DisabledText},
    {QPalette::ButtonText, ThemeColorRole::Text, ThemeColorRole::DisabledText},
    {QPalette::PlaceholderText, ThemeColorRole::Text, ThemeColorRole::DisabledText},
    {QPalette::Dark, ThemeColorRole::Dark, ThemeColorRole::DisabledDark},
    {QPalette::Shadow, ThemeColorRole::Dark, ThemeColorRole::DisabledDark},
    {QPalette::ToolTipBase, ThemeColorRole::ToolTipBase, ThemeColorRole::ToolTipBase},
    {QPalette::ToolTipText, ThemeColorRole::ToolTipText, ThemeColorRole::ToolTipText},
    {QPalette::Highlight, ThemeColorRole::Highlight, ThemeColorRole::Highlight},
    {QPalette::HighlightedText, ThemeColorRole::HighlightedText, ThemeColorRole::HighlightedText},
};

// Columns 0 to 3 belong to the light theme in the order of VisualState, and the dark ones follow
// in the same order: dark Hover is 4 + 1 = 5.
constexpr int FirstDarkColumn = 4;

/// In the order of FaderPart.
using FaderTable = std::map<FaderImages, std::array<ImageId, 6>>;

// Returns a reference, so that callers can replace the pointer as well as read it. It is null
// until InstallTheme or GetCurrentTheme fills it.
std::unique_ptr<CTheme>& CurrentTheme()
{
    static std::unique_ptr<CTheme> theme;
    return theme;
}

} // namespace

CTheme::CTheme()
{
    // Runs before the derived constructor's loop, which has no rows for these two roles and so
    // leaves them as they are set here.
    const QPalette desktop = QGuiApplication::palette();
    colors[ThemeColorRole::Highlight] = desktop.color(QPalette::Active, QPalette::Highlight);
    colors[ThemeColorRole::HighlightedText] = desktop.color(QPalette::Active, QPalette::HighlightedText);
}

void CTheme::FillApplicationPalette(QPalette& palette) const
{
    for (const auto& [entry, enabled, disabled] : PaletteEntries) {
        // Without a colour group, setColor writes the active, inactive and disabled groups alike.
        // The disabled colour must therefore come second, or this call would overwrite it.
        palette.setColor(entry, GetColor(enabled));
        palette.setColor(QPalette::Disabled, entry, GetColor(disabled));
    }
}

ImageId CTheme::GetCommandImage(uint32_t command, VisualState state, int variant, bool alternative) const
{
    // The virtual GetImageColumn is what makes the same command and state yield a different
    // picture in each theme.
    return GetCommandImageId(command, GetImageColumn(state), variant, alternative);
}

ColorRef CTheme::GetConfiguredColor(KaraokeColor color) const
{
    // The id comes from the derived theme, so reading and writing a karaoke colour touches the
    // current theme's setting and leaves the other theme's alone.
    return ProgramSettings().GetPageDword(GetKaraokeColorId(color));
}

void CTheme::SetConfiguredColor(KaraokeColor color, ColorRef value) const
{
    ProgramSettings().SetPageDword(GetKaraokeColorId(color), value);
}

// The light theme

CLightTheme::CLightTheme()
{
    for (const RoleColors& row : ColorsOfRoles)
        colors[row.role] = row.light;
}

ImageId CLightTheme::GetFaderImage(FaderImages set, FaderPart part) const
{
    // Built once, at the first call. Tempo and Console share their four knob pictures, and Console
    // has one groove for both the enabled and the disabled state. An unlisted set makes at()
    // throw; the part is an unchecked index and must stay within FaderPart.
    static const FaderTable faders = {
        {FaderImages::Tempo, {668, 669, 670, 671, 64249, 672}},
        {FaderImages::Position, {64717, 64718, 64713, 64714, 64716, 64715}},
        {FaderImages::Console, {761, 761, 670, 671, 64249, 672}},
    };
    return faders.at(set)[size_t(part)];
}

int CLightTheme::GetImageColumn(VisualState state) const { return int(state); }

uint32_t CLightTheme::GetKaraokeColorId(KaraokeColor color) const
{
    using namespace app_setting;
    // The array follows the order of KaraokeColor, because the enumerator is the index: Lyric is 2
    // and picks KaraokeLyric.
    return std::array{KaraokeBackground, KaraokeCurrentLyric, KaraokeLyric}[size_t(color)];
}

// The dark theme

CDarkTheme::CDarkTheme()
{
    for (const RoleColors& row : ColorsOfRoles)
        colors[row.role] = row.dark;
}

ImageId CDarkTheme::GetFaderImage(FaderImages set, FaderPart part) const
{
    // Has to list the same sets as the light theme's table, as at() throws for a missing one.
    static const FaderTable faders = {
        {FaderImages::Tempo, {647952, 647953, 647942, 647944, 647943, 647945}},
        {FaderImages::Position, {647950, 647951, 647946, 647949, 647947, 647948}},
        {FaderImages::Console, {647941, 647941, 647942, 647944, 647943, 647945}},
    };
    return faders.at(set)[size_t(part)];
}

int CDarkTheme::GetImageColumn(VisualState state) const { return FirstDarkColumn + int(state); }

uint32_t CDarkTheme::GetKaraokeColorId(KaraokeColor color) const
{
    using namespace app_setting;
    // Same order as in the light theme: Background, CurrentLyric, Lyric.
    return std::array{DarkKaraokeBackground, DarkKaraokeCurrentLyric, DarkKaraokeLyric}[size_t(color)];
}

// The current theme

void InstallTheme(std::unique_ptr<CTheme> theme)
{
    // Starts from the palette in force, so that entries PaletteEntries does not name, such as the
    // link colours, keep their values.
    QPalette palette = QGuiApplication::palette();
    theme->FillApplicationPalette(palette);
    QApplication::setPalette(palette);
    // Tool tips have a palette of their own, which the application's palette does not replace.
    QToolTip::setPalette(palette);
    // The move leaves the parameter null, so the palette has to be filled before it. A theme
    // installed earlier is destroyed here, and references that GetCurrentTheme gave out for it end
    // with it.
    CurrentTheme() = std::move(theme);

    // Each call makes a new style that is not kept here; its lifetime is up to whoever calls the
    // hook.
    Shell().MakeSubWindowStyle = []() -> QStyle* { return new VXQtWindowStyle; };
    Shell().MakeComboBoxStyle = []() -> QStyle* { return new VXQtComboBoxStyle; };
    // Looks the theme up when it is called and captures nothing, so it follows a theme that is
    // installed later.
    Shell().ContextMenuTitleStyleSheet = [] { return GetCurrentTheme().MakeMenuTitleStyleSheet(); };
    // The five ids stand in the order of the parameters: groove, handle, pressed, hover, disabled.
    Shell().SliderStyleSheet = [](const std::array<int, 5>& ids) {
        return MakeSliderSkinStyleSheet(ids[0], ids[1], ids[2], ids[3], ids[4]);
    };
}

const CTheme& GetCurrentTheme()
{
    // Lets colours be asked for before InstallTheme has run. This fallback changes neither the
    // application's palette nor the shell's hooks.
    if (!CurrentTheme())
        CurrentTheme() = std::make_unique<CLightTheme>();
    return *CurrentTheme();
}

ColorRef GetThemeColorRef(ThemeColorRole role) { return ColorRefFromQColor(GetCurrentTheme().GetColor(role)); }

} // namespace vx
