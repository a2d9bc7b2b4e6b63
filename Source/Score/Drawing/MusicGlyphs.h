#pragma once

#include <QChar>

#include <cstdint>

class QPainterPath;

namespace vx {

constexpr const char* MusicFontFace = "Brevicor12";
constexpr double MusicFontHeight = 440.0 / 75; ///< in staff spaces

/// The music font keeps its glyphs in a private range.
constexpr QChar MusicFontChar(uint8_t code) { return QChar(0xF000 + code); }

// A glyph in staff spaces, with y downward from its baseline. A code without a glyph has no outline and no width.
const QPainterPath& GetGlyphOutline(uint8_t code);
double GetGlyphWidth(uint8_t code);

/// The codes of the glyphs; `tools/fonts/make_music_font.py` makes them.
namespace glyph {

constexpr uint8_t None = 0;
constexpr uint8_t FirstDigit = 0x30;
constexpr uint8_t CommonTime = 0x6A;
constexpr uint8_t CutTime = 0x6B;

constexpr uint8_t BreveHead = 0x45;
constexpr uint8_t WholeHead = 0x44;
constexpr uint8_t OpenHead = 0x4F;
constexpr uint8_t BlackHead = 0x4D;
constexpr uint8_t SmallHead = 0x5B;
constexpr uint8_t FirstShapedHead = 0xC4; ///< of five
constexpr uint8_t QuarterNote = 0x3E;
constexpr uint8_t HalfNote = 0x40;
constexpr uint8_t Dot = 0x42;
constexpr uint8_t FirstUpFlag = 0x46;   ///< of five
constexpr uint8_t FirstDownFlag = 0x54; ///< of five
constexpr uint8_t FirstTremolo = 0x8F;  ///< of four

constexpr uint8_t Sharp = 0x72;
constexpr uint8_t Flat = 0x74;

constexpr uint8_t RepeatLastMeasure = 0x8B;
constexpr uint8_t MultiRest = 0x7B;
constexpr uint8_t Coda = 0x7D;
constexpr uint8_t Segno = 0x7E;

constexpr uint8_t Tenuto = 0x50;
constexpr uint8_t Accent = 0x53;
constexpr uint8_t StrongAccentAbove = 0x51;
constexpr uint8_t StrongAccentBelow = 0x52;
constexpr uint8_t Mordent = 0x77;
constexpr uint8_t InvertedMordent = 0x78;
constexpr uint8_t Turn = 0x79;
constexpr uint8_t DownBow = 0xB1;
constexpr uint8_t UpBow = 0xB2;

constexpr uint8_t Trill = 0x9B;
constexpr uint8_t TrillWithSharp = 0x9C;
constexpr uint8_t TrillWithFlat = 0x9D;
constexpr uint8_t TrillWithNatural = 0x9E;
constexpr uint8_t TrillWave = 0x5E;
constexpr uint8_t ArpeggioWave = 0x60;
constexpr uint8_t BreathMark = 0x21;
constexpr uint8_t UpperBracketEnd = 0x24;
constexpr uint8_t LowerBracketEnd = 0x25;
constexpr uint8_t ProgramChangeAbove = 0xD0;
constexpr uint8_t ProgramChangeBelow = 0xCF;

} // namespace glyph

} // namespace vx
