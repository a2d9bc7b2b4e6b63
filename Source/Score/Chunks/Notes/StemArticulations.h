#pragma once

#include <cstdint>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// What the user can add to a chord.
enum class ArticulationKind
{
    Staccato = 1,
    Tenuto,
    Accent,
    SoftAccent,
    Tremolo1,
    Tremolo2,
    Tremolo3,
    Tremolo4,
    DownBow,
    UpBow,
    Sforzando,
    Sforzato,
    Turn,
    Mordent,
    InvertedMordent
};

/// The marks at a chord. Where only a side is asked: 0 none, below 0 above the chord, above 0 below it. Where a
/// percentage is asked, bit 7 switches it off for playback. A value: stems change it as a whole.
struct StemArticulations
{
    int8_t staccato = 0; // sides
    int8_t accent = 0;
    int8_t softAccent = 0;
    int8_t turn = 0;
    int8_t tenuto = 0;
    int8_t mordent = 0;
    int8_t invertedMordent = 0;

    uint8_t tremoloStrokes = 0; ///< up to 4
    int8_t bowing = 0;          ///< 1 down, 2 up; negative above
    uint8_t sforzato = 0;       ///< 1 sforzato, 2 sforzando

    uint8_t staccatoPercent = 50; ///< of the written length
    uint8_t tenutoPercent = 30;   ///< added to the length
    uint8_t accentPercent = 15;   ///< added to the velocity

    uint8_t upperAccidental = 0; ///< of the ornament's note above, as in CNoteChunk
    uint8_t lowerAccidental = 0;

    /// Returns no marks, with the percentages that the user has chosen for new chords.
    static StemArticulations FromSettings();
    /// Returns these marks and one more. Ornaments replace each other; bowings always stand above.
    StemArticulations With(ArticulationKind kind, bool above) const;
    StemArticulations WithoutSide(bool above) const;

    bool HasMarkAbove() const;
    bool HasMarkBelow() const;

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
