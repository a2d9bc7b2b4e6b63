#pragma once

#include "Framework/Core/String.h"
#include "Framework/GDI/GdiObject.h"

#include <QFont>
#include <QFontMetrics>

#include <cstddef>
#include <cstdint>

class QPaintDevice;
class QPainter;

namespace vx {

/// A font as dialogs, settings and documents exchange it; these 284 bytes are also its stored form.
struct FontDescription
{
    int32_t height = 0;      ///< in device pixels; only its amount counts for the size
    int32_t width = 0;       ///< average width of a character to stretch texts to; 0: as the font has it
    int32_t escapement = 0;  ///< only kept
    int32_t orientation = 0; ///< 900: texts run upwards; 0: to the right
    int32_t weight = 0;      ///< 400 normal, 700 bold; 0: the font's own
    uint8_t italic = 0;
    uint8_t underline = 0;
    uint8_t strikeOut = 0;
    uint8_t characterSet = 0; ///< 2: a symbol font, whose byte b shows the character U+F000 + b
    uint8_t outPrecision = 0;
    uint8_t clipPrecision = 0;
    uint8_t quality = 0;
    uint8_t pitchAndFamily = 0;
    char faceName[256] = {}; ///< UTF-8, always terminated

    void SetFaceName(const char* name); ///< cut between characters when it is too long
};
static_assert(sizeof(FontDescription) == 284);

/// A Win32-style font. Qt's font and its metrics are made when first needed for a resolution and then kept, for each
/// thread by itself: texts may be measured on worker threads too.
class CFont : public CGdiObject
{
    VX_CLASS(CFont, CGdiObject)

public:
    static constexpr int SymbolCharacterSet = 2;
    static constexpr int Upwards = 900;
    static constexpr int StockSystemFont = 12;
    static constexpr int StockDialogFont = 17;

    // Creation
    bool CreateFromAttributes(int height, int width, int escapement, int orientation, int weight, int italic,
                              int underline, int strikeOut, int characterSet, int outPrecision, int clipPrecision,
                              int quality, int pitchAndFamily, const char* faceName);
    bool CreateFromQFont(const QFont& font, const QPaintDevice* device);
    bool CreateStock(int id) override;
    bool SetDescription(const FontDescription& newDescription);
    const FontDescription& GetDescription() const { return description; }

    // Qt's side. A null device stands for the screen.
    QFont GetQFont(const QPaintDevice* device) const;
    QFontMetrics GetMetrics(const QPaintDevice* device) const;
    void ApplyToPainter(QPainter& painter) const;
    static QFont ToQFont(const FontDescription& description, const QPaintDevice* device);
    static FontDescription FromQFont(const QFont& font, const QPaintDevice* device);

    // Texts: UTF-8, their lengths in bytes
    QString ToQString(const char* text, int length) const; ///< as it is drawn; symbol fonts have letters of their own
    int MeasureText(const QPainter& painter, const char* text, int length) const;
    /// How many bytes of the text fit into a width; never ends inside a character.
    int FitChars(const QPainter& painter, const char* text, int length, int width) const;

    bool IsSymbolFont() const { return description.characterSet == SymbolCharacterSet; }

    /// "Arial Bold Italic"
    static CString StyledFaceName(const char* faceName, bool italic, bool bold);

private:
    FontDescription description;
};

} // namespace vx
