/*
 * Makes the fonts for score texts and measures texts in them. A height with a fraction is split
 * into a font of the next whole pixel size and a scale of at most 1, which both Measure and
 * Ink::Write apply. Fonts are kept in a map for each thread and handed out as shared pointers, so
 * one that is still in use survives when the map is emptied.
 */
#include "Score/Drawing/InkFont.h"

#include "Framework/GDI/Font.h"
#include "Score/Drawing/SymbolsInText.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <string>
#include <tuple>

namespace vx {

namespace {

constexpr int TallestFont = 16000; // pixels; the font engine fails on larger ones
constexpr size_t MostFontsKept = 256;

QFont MakeQFont(FontDescription description, int height)
{
    description.height = 0;
    QFont font = CFont::ToQFont(description, nullptr);
    font.setPixelSize(height);
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::StyleStrategy(QFont::PreferAntialias | QFont::NoSubpixelAntialias));
    return font;
}

} // namespace

std::shared_ptr<const InkFont> InkFont::Get(const FontDescription& description)
{
    // The sign of the height does not count: -12 and 12 give the same font.
    return Get(description, std::abs(static_cast<double>(description.height)));
}

std::shared_ptr<const InkFont> InkFont::Get(const FontDescription& description, double height)
{
    constexpr int StepsOfPixel = 64;
    using Key = std::tuple<int, int, bool, bool, bool, std::string>;
    thread_local std::map<Key, std::shared_ptr<const InkFont>> fonts;

    height = std::clamp<double>(height, 1, TallestFont);
    // Heights are told apart by 64ths of a pixel; those that round to the same step share
    // whichever font was made first.
    const Key key(int(std::lround(height * StepsOfPixel)), description.weight, description.italic,
                  description.underline, description.strikeOut, description.faceName);
    if (const auto found = fonts.find(key); found != fonts.end())
        return found->second;
    if (fonts.size() >= MostFontsKept)
        fonts.clear();
    // A height of 10.5 becomes a font of 11 pixels with a scale of about 0.955.
    const int pixels = int(std::ceil(height)); // Qt has no others.
    return fonts[key] = std::make_shared<const InkFont>(MakeQFont(description, pixels), height / pixels);
}

double InkFont::Measure(const QString& text) const
{
    if (!HasTextSymbols(text))
        return metrics.horizontalAdvance(text) * scale;
    double width = 0;
    for (const TextPiece& piece : SplitAtTextSymbols(text)) {
        const auto* const* symbol = std::get_if<const TextSymbol*>(&piece);
        width += symbol != nullptr ? (*symbol)->width * GetHeight() * scale : Measure(std::get<QString>(piece));
    }
    return width;
}

} // namespace vx
