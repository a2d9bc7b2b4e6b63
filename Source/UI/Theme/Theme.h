#pragma once

#include "Framework/GDI/ColorRef.h"
#include "Resources/ResourceTables.h"

#include <QColor>
#include <QString>

#include <map>
#include <memory>

class QPalette;

namespace vx {

enum class ThemeColorRole
{
    Base, ///< Behind texts and the items of lists.
    Text,
    CheckedText,
    DisabledText,
    Window,
    Dark,
    Accent, ///< Behind the ribbon's tabs and the titles of context menus.
    AccentText,
    AccentHover,
    SelectedTabText,
    AccentDisabledText,
    ConsoleRowEven,
    ConsoleRowOdd,
    ButtonBorder,
    ButtonHoverBackground,
    ButtonHoverBorder,
    ButtonCheckedBackground,
    ButtonCheckedBorder,
    DisabledBase,
    DisabledWindow,
    DisabledDark,
    ToolTipBase,
    ToolTipText,
    Highlight, ///< The desktop's own in both themes, as is the text on it.
    HighlightedText,
    BracketMark1,
    BracketMark2,
    BracketMark3
};

enum class VisualState
{
    Normal,
    Hover,
    Pressed, ///< Or checked.
    Disabled
};

/// The sets of pictures that faders are made of.
enum class FaderImages
{
    Tempo = 1175,
    Position = 64712,
    Console = 647969
};

enum class FaderPart
{
    Groove,
    DisabledGroove,
    Knob,
    HoverKnob,
    PressedKnob,
    DisabledKnob
};

enum class KaraokeColor
{
    Background,
    CurrentLyric,
    Lyric
};

/// The colours and pictures of the user interface. One theme is chosen at the start and stays for the whole run.
class CTheme
{
public:
    virtual ~CTheme() = default;

    // Colours and pictures: Theme.cpp

    bool IsDark() const { return GetColor(ThemeColorRole::Base).lightness() < 128; }
    QColor GetColor(ThemeColorRole role) const { return colors.at(role); }
    void FillApplicationPalette(QPalette& palette) const;

    /// Also takes the number of a set of pictures that belongs to no command. Returns 0 when there is no picture.
    ImageId GetCommandImage(uint32_t command, VisualState state, int variant = 0, bool alternative = false) const;
    virtual ImageId GetFaderImage(FaderImages set, FaderPart part) const = 0;
    virtual int GetImageColumn(VisualState state) const = 0;

    // Each theme has karaoke colours of its own in the program's settings.
    virtual uint32_t GetKaraokeColorId(KaraokeColor color) const = 0;
    ColorRef GetConfiguredColor(KaraokeColor color) const;
    void SetConfiguredColor(KaraokeColor color, ColorRef value) const;

    // Style sheets: StyleSheets.cpp

    QString MakeTabWidgetStyleSheet() const;
    QString MakeAccentBackgroundStyleSheet() const;
    QString MakeWindowBackgroundStyleSheet() const;
    /// Append it to one of the two above: their background would otherwise pass on to the tool tips of all widgets
    /// inside.
    QString MakeToolTipStyleSheet() const;
    QString MakeSeparatorStyleSheet(int width, int height) const;
    QString MakeToolBarStyleSheet() const;
    QString MakeStatusBarStyleSheet() const;
    QString MakeMenuTitleStyleSheet() const;
    QString MakeToolButtonColorStyleSheet() const;

protected:
    CTheme();

    std::map<ThemeColorRole, QColor> colors;

private:
    QString NameOf(ThemeColorRole role) const { return GetColor(role).name(); }
};

class CLightTheme : public CTheme
{
public:
    CLightTheme();

    ImageId GetFaderImage(FaderImages set, FaderPart part) const override;
    int GetImageColumn(VisualState state) const override;
    uint32_t GetKaraokeColorId(KaraokeColor color) const override;
};

class CDarkTheme : public CTheme
{
public:
    CDarkTheme();

    ImageId GetFaderImage(FaderImages set, FaderPart part) const override;
    int GetImageColumn(VisualState state) const override;
    uint32_t GetKaraokeColorId(KaraokeColor color) const override;
};

/// Makes it the current theme, and gives its looks to the application's palette and to the framework's widgets.
void InstallTheme(std::unique_ptr<CTheme> theme);

const CTheme& GetCurrentTheme(); ///< The light one, until another is installed.
ColorRef GetThemeColorRef(ThemeColorRole role);

} // namespace vx
