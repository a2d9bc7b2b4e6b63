#pragma once

#include "Outline.h"
#include "Random.h"

#include <map>

namespace vx::training {

/// The musical glyphs that the fonts hold.
enum class Glyph
{
    FilledHead,
    HollowHead,
    WholeHead,
    Sharp,
    Flat,
    Natural,
    DoubleFlat,
    DoubleSharp,
    QuarterRest,
    OldQuarterRest,
    EighthRest,
    SixteenthRest,
    ThirtySecondRest,
    SixtyFourthRest,
    HundredTwentyEighthRest,
    CommonTime,
    CutTime,
    ClefG,
    ClefF,
    ClefC,
    ClefDrum,
    Flag1,
    Flag2,
    Flag3,
    Flag4,
    Flag5,
    FlagDown1, // of stems that point down; missing in most fonts
    FlagDown2,
    FlagDown3,
    FlagDown4,
    FlagDown5,
    Pedal,
    PedalStar,
    Trill,
    Coda,
    Segno,
    MeasureRepeat,
    Fermata,
    Accent,
    Marcato,
    Staccatissimo,
    UpBow,
    DownBow,
    Turn,
    Mordent,
    InvertedMordent,
    Arpeggio,
    LetterP,
    LetterM,
    LetterF,
    LetterS,
    LetterZ,
    LetterR,
    Count,
};

/// How large a glyph is printed, whatever its font thinks.
struct GlyphSize
{
    double height;    // in staff spaces
    double reference; // where its place on the staff is, as a part of the height from the top
};
GlyphSize SizeOf(Glyph glyph);

/// One look of printed music: a music font with the text fonts that stand beside it.
struct Design
{
    int musicFont;
    std::string text;        // lyrics, fingerings
    std::string numbers;     // time signatures; empty where the music font has them
    std::string accidentals; // sharps, flats and naturals; usually empty: those of the music font

    std::map<Glyph, Outline> ownShapes = {}; // in place of those of the fonts
    std::map<int, Outline> ownDigits = {};
    std::map<Glyph, double> heightScales = {};
    double boldness = 0; // by how many staff spaces all glyphs are fatter than their outlines

    double HeightOf(Glyph glyph) const; // in staff spaces
    const Outline* Find(Glyph glyph) const;
    /// As the music font itself has it, with all letters on one baseline; null where it has none.
    const Outline* FontOutline(Glyph glyph) const;
    const Outline* Digit(int digit) const; // of a time signature
    bool HasDownFlags() const;
    void WriteDigitsByHand(Random& random);

    /// A look for training, or one of the fonts that no training ever sees.
    static Design Chosen(Random& random, bool heldBack);

private:
    void MakeOld(Random& random);
};

/// Of a music font, cut heavier than those of time signatures, for fingerings.
const Outline* SmallDigit(int digit, Random& random);
/// A text face, upright or slanted, light or bold.
const std::string& ChosenTextFont(Random& random, bool heldBack);

} // namespace vx::training
