#pragma once

#include <QPainterPath>
#include <QString>

#include <variant>
#include <vector>

namespace vx {

/// The notes and signs of music that may stand among the letters of a text, as in "♩. = ♪". Fonts for letters have few
/// of them, so they are drawn with the outlines of the music font, whatever the machine has.
struct TextSymbol
{
    QPainterPath outline; ///< in heights of the letters' font, from the baseline
    double width;
};

/// Letters, or one of those symbols.
using TextPiece = std::variant<QString, const TextSymbol*>;

bool HasTextSymbols(const QString& text);
std::vector<TextPiece> SplitAtTextSymbols(const QString& text);

} // namespace vx
