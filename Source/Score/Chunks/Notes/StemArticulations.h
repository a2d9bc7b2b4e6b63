#pragma once

#include "Score/ProgramSettings.h"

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
    StrongAccent, ///< "^". The English menus call it a soft accent.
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

/// The marks at a chord; a stem changes them as a whole. A side is negative for a mark above the chord, positive for
/// one below and 0 for none. A percentage may have the bit that switches the effect off for playback.
struct StemArticulations
{
    static constexpr uint8_t SwitchedOff = 0x80;

    // Sides
    int8_t staccato = 0;
    int8_t accent = 0;
    int8_t strongAccent = 0; ///< "^"
    int8_t turn = 0;
    int8_t tenuto = 0;
    int8_t mordent = 0;         ///< Goes to the upper note and back. MusicXML calls it an inverted mordent.
    int8_t invertedMordent = 0; ///< Goes to the lower note. It has a stroke through it; MusicXML calls it a mordent.

    uint8_t tremoloStrokes = 0; ///< At most 4.
    int8_t bowing = 0;          ///< 1 is a down bow and 2 an up bow; they are negative above the chord.
    uint8_t sforzato = 0;       ///< 1 is a sforzato, 2 a sforzando.

    uint8_t staccatoPercent = 50; ///< Percent of the written length.
    uint8_t tenutoPercent = 30;   ///< Percent added to the length.
    uint8_t accentPercent = 15;   ///< Percent added to the velocity.

    uint8_t upperAccidental = 0; ///< The CNoteChunk::Accidental of an ornament's upper note.
    uint8_t lowerAccidental = 0;

    /// Returns whether there is such a mark, and playback follows it.
    static bool IsHeard(int8_t side, uint8_t percent) { return side != 0 && (percent & SwitchedOff) == 0; }

    /// Returns no marks, with the percentages that the user has chosen for new chords.
    static StemArticulations FromSettings();
    /// Returns these marks and one more. Ornaments replace each other; bowings always stand above.
    StemArticulations With(ArticulationKind kind, bool above) const;
    StemArticulations Joined(const StemArticulations& more) const; ///< Here ornaments stand beside each other.
    StemArticulations Without(ArticulationKind kind) const;        ///< Kinds that replace each other count as one.
    StemArticulations WithoutSide(bool above) const;
    /// Returns these marks with all on one side that may stand on either. Ornaments and bowings keep theirs.
    StemArticulations Turned(bool above) const;

    int SideOf(ArticulationKind kind) const; ///< 0 without such a mark, and for a tremolo or a sforzato.
    bool HasUpperNote() const;               ///< Its ornament goes to the note above; there is an accidental for that.
    bool HasLowerNote() const;
    bool HasMarks() const; ///< above or below
    bool HasMarkAbove() const;
    bool HasMarkBelow() const;

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

/// The percentages of the marks, with the settings that new chords take them from.
struct MarkPercent
{
    uint8_t StemArticulations::*percent;
    uint32_t setting;
};
inline constexpr MarkPercent MarkPercents[] = {
    {&StemArticulations::staccatoPercent, app_setting::StaccatoPercent},
    {&StemArticulations::tenutoPercent, app_setting::TenutoPercent},
    {&StemArticulations::accentPercent, app_setting::AccentPercent},
};

} // namespace vx
