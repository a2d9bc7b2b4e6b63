/*
 * Turns Win32-style font descriptions into Qt fonts and back, and measures UTF-8 texts with them.
 * A font holds only its description; the QFont and its metrics come from a cache that each thread
 * has for itself, looked up by description and resolution. Drawing and measuring therefore share
 * one entry, and a changed description leads to another without any clearing up. Texts are
 * converted by ToQString before they are measured, so that symbol fonts are measured with their
 * own characters.
 */
#include "Framework/GDI/Font.h"

#include <QImage>
#include <QPainter>
#include <QTextBoundaryFinder>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>
#include <unordered_map>

namespace vx {

namespace {

/// Each row: Win32 weights up to this one become this Qt weight, and the other way round.
struct WeightStep
{
    int weight;
    int qtWeight;
};
// Both columns must rise, because the searches in either direction stop at the first row that is
// large enough.
constexpr WeightStep WeightSteps[] = {{100, 0},  {200, 12}, {300, 25}, {400, 50}, {500, 57},
                                      {600, 63}, {700, 75}, {800, 81}, {900, 87}};
constexpr int HeaviestQtWeight = 99;

// 450 falls into the row of 500 and becomes 57. Above 900 the formula takes over: 950 becomes 94,
// and from 1000 on it stays at 99.
int ToQtWeight(int weight)
{
    for (const WeightStep& step : WeightSteps)
        if (weight <= step.weight)
            return step.qtWeight;
    return std::min((weight - 1) / 10, HeaviestQtWeight);
}

int FromQtWeight(int qtWeight)
{
    // 0 is the weight that ToQFont leaves to the font itself.
    if (qtWeight < 0)
        return 0;
    for (const WeightStep& step : WeightSteps)
        if (qtWeight <= step.qtWeight)
            return step.weight;
    return (qtWeight + 1) * 10;
}

constexpr double PointsPerInch = 72;

int GetDpi(const QPaintDevice* device)
{
    return device != nullptr ? device->logicalDpiY() : QImage(1, 1, QImage::Format_Mono).logicalDpiY();
}

/// A font made for one resolution.
struct ReadyFont
{
    QFont font;
    QFontMetrics metrics;
};

struct FontKey
{
    FontDescription description;
    int dpi;

    // All bytes before the name. They can be compared raw because there is no padding among them:
    // 28 bytes and the 256 of the name make up the 284.
    std::string_view GetAttributes() const
    {
        return {reinterpret_cast<const char*>(&description), offsetof(FontDescription, faceName)};
    }
    bool operator==(const FontKey& other) const
    {
        // The name counts only up to its terminator, so leftovers behind it do not make two fonts
        // different. The hash stops there too, as equal keys must have equal hashes.
        return dpi == other.dpi && GetAttributes() == other.GetAttributes() &&
               std::strcmp(description.faceName, other.description.faceName) == 0;
    }
};

struct FontKeyHash
{
    size_t operator()(const FontKey& key) const
    {
        const std::hash<std::string_view> hash;
        return (hash(key.GetAttributes()) * 31 + hash(key.description.faceName)) * 31 + size_t(key.dpi);
    }
};

/// Found by what the description says, so that a font made anew for each painting is ready too. Valid until the next
/// call on this thread.
const ReadyFont& GetReadyFont(const FontDescription& description, const QPaintDevice* device)
{
    constexpr size_t MostFonts = 256;
    thread_local std::unordered_map<FontKey, ReadyFont, FontKeyHash> fonts;
    // The device enters the key only through its resolution, so devices with the same one share
    // their fonts.
    const FontKey key{description, GetDpi(device)};
    const auto found = fonts.find(key);
    if (found != fonts.end())
        return found->second;
    // Keeps the cache bounded by dropping everything. This ends the life of references handed out
    // earlier, which is why callers copy or use the result at once.
    if (fonts.size() >= MostFonts)
        fonts.clear();
    const QFont font = CFont::ToQFont(description, device);
    QPaintDevice* const metricsDevice = const_cast<QPaintDevice*>(device); // Qt only reads its resolution
    return fonts.emplace(key, ReadyFont{font, QFontMetrics(font, metricsDevice)}).first->second;
}

// In UTF-8, the second and later bytes of a character have the form 10xxxxxx.
bool StartsCharacter(char byte) { return (byte & 0xC0) != 0x80; }

} // namespace

void FontDescription::SetFaceName(const char* name)
{
    size_t length = strnlen(name, sizeof faceName);
    // No terminator within 256 bytes: at most 255 may stay, and the cut moves back until the first
    // byte left out starts a character. With a two-byte character at 254 and 255, the length
    // becomes 254.
    if (length == sizeof faceName)
        for (--length; length > 0 && !StartsCharacter(name[length]);)
            --length;
    std::memset(faceName, 0, sizeof faceName);
    std::memcpy(faceName, name, length);
}

bool CFont::CreateFromAttributes(int height, int width, int escapement, int orientation, int weight, int italic,
                                 int underline, int strikeOut, int characterSet, int outPrecision, int clipPrecision,
                                 int quality, int pitchAndFamily, const char* faceName)
{
    // The old description is overwritten before the name is copied, so faceName must not point
    // into it.
    description = {height,
                   width,
                   escapement,
                   orientation,
                   weight,
                   uint8_t(italic != 0),
                   uint8_t(underline != 0),
                   uint8_t(strikeOut != 0),
                   uint8_t(characterSet),
                   uint8_t(outPrecision),
                   uint8_t(clipPrecision),
                   uint8_t(quality),
                   uint8_t(pitchAndFamily),
                   {}};
    description.SetFaceName(faceName);
    return MarkCreated();
}

bool CFont::CreateFromQFont(const QFont& font, const QPaintDevice* device)
{
    return device != nullptr && SetDescription(FromQFont(font, device));
}

bool CFont::CreateStock(int id)
{
    if (id != StockSystemFont && id != StockDialogFont)
        return false;
    // Both stock fonts are the same: 10 pixels high, with the weight left to the font.
    return CreateFromAttributes(-10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Arial");
}

bool CFont::SetDescription(const FontDescription& newDescription)
{
    description = newDescription;
    description.faceName[sizeof description.faceName - 1] = 0; // it may come from a file
    return MarkCreated();
}

QFont CFont::GetQFont(const QPaintDevice* device) const { return GetReadyFont(description, device).font; }

QFontMetrics CFont::GetMetrics(const QPaintDevice* device) const { return GetReadyFont(description, device).metrics; }

void CFont::ApplyToPainter(QPainter& painter) const
{
    painter.setFont(GetReadyFont(description, painter.device()).font);
}

QFont CFont::ToQFont(const FontDescription& description, const QPaintDevice* device)
{
    QFont font(QString::fromUtf8(description.faceName));
    if (description.weight > 0)
        font.setWeight(ToQtWeight(description.weight));
    // The sign is ignored: 16 and -16 both give 12 points at 96 dpi. A height of 0 keeps Qt's
    // default size.
    if (description.height != 0)
        font.setPointSizeF(std::abs(double(description.height)) * PointsPerInch / GetDpi(device));
    font.setItalic(description.italic != 0);
    font.setUnderline(description.underline != 0);
    font.setStrikeOut(description.strikeOut != 0);
    return font;
}

FontDescription CFont::FromQFont(const QFont& font, const QPaintDevice* device)
{
    constexpr double RoundingError = 1e-6; // a height must survive the way to points and back
    // Qt answers a pixel size of -1 for fonts that were sized in points; these are converted with
    // the resolution.
    const double pixels = font.pixelSize() > 0 ? font.pixelSize() : font.pointSizeF() * GetDpi(device) / PointsPerInch;
    FontDescription description;
    // The cast cuts off decimals, so without the small addition 12.9999999 would shrink to 12
    // instead of giving 13.
    description.height = -int(pixels + RoundingError);
    description.weight = FromQtWeight(font.weight());
    description.italic = font.italic();
    description.underline = font.underline();
    description.strikeOut = font.strikeOut();
    description.SetFaceName(font.family().toUtf8());
    return description;
}

QString CFont::ToQString(const char* text, int length) const
{
    if (!IsSymbolFont())
        return QString::fromUtf8(text, length);
    constexpr int FirstSymbol = 0xF000;
    QString symbols(length, Qt::Uninitialized);
    // Byte 0x41 becomes U+F041. The cast to uint8_t keeps bytes from 0x80 on from counting as
    // negative where char is signed.
    std::transform(text, text + length, symbols.begin(), [](char byte) { return QChar(FirstSymbol + uint8_t(byte)); });
    return symbols;
}

int CFont::MeasureText(const QPainter& painter, const char* text, int length) const
{
    // The painter only supplies the device; the font set on it does not matter.
    return GetReadyFont(description, painter.device()).metrics.horizontalAdvance(ToQString(text, length));
}

int CFont::FitChars(const QPainter& painter, const char* text, int length, int width) const
{
    // Where characters end. Accents that combine with the letter before them stay with it.
    std::vector<int> ends;
    if (IsSymbolFont()) {
        for (int end = 1; end <= length; ++end)
            ends.push_back(end);
    }
    else {
        const QString whole = ToQString(text, length);
        QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, whole);
        // Walks over whole UTF-8 characters, with end in bytes and position in the UTF-16 units
        // that the finder counts in. For "e" followed by a combining acute accent (two bytes),
        // position 1 is no boundary but position 2 is, so the only end is 3.
        for (int start = 0, end = 1, position = 0; start < length; start = end++) {
            while (end < length && !StartsCharacter(text[end]))
                ++end;
            position += QString::fromUtf8(text + start, end - start).length();
            finder.setPosition(position);
            if (finder.isAtBoundary())
                ends.push_back(end);
        }
    }
    // A binary search, which measures few of the beginnings but relies on longer ones not being
    // narrower. With ends 1, 2, 3 at widths 7, 14, 21 and a limit of 15, it finds 3, and the
    // answer is the end before it, 2. When not even the first character fits, or the text is
    // empty, the answer is 0.
    const auto firstTooLong = std::partition_point(ends.begin(), ends.end(),
                                                   [&](int end) { return MeasureText(painter, text, end) <= width; });
    return firstTooLong == ends.begin() ? 0 : firstTooLong[-1];
}

CString CFont::StyledFaceName(const char* faceName, bool italic, bool bold)
{
    CString name(faceName);
    if (bold)
        name += " Bold";
    if (italic)
        name += " Italic";
    return name;
}

} // namespace vx
