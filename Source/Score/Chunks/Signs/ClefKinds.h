#pragma once

#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <iterator>
#include <string_view>

namespace vx {

/// All that the program knows of a kind of clef, whoever asks: reading and drawing notes, clicks, MusicXML files. Lines
/// and heights are in steps above the bottom line of the staff.
struct ClefKind
{
    using KeyPositions = std::array<int8_t, 7>;

    /// Where the signs of a key stand, in their order.
    struct KeyLayout
    {
        KeyPositions sharps;
        KeyPositions flats;
    };

    CClefChunk::Kind kind;
    CommandId command; ///< puts it in

    // On the page
    ClefGlyph glyph;
    int line;
    int above; ///< How far the small clef of a change reaches from its line.
    int below;

    // Its notes. A G clef has its G on its line, and so on; the names are those of MusicXML.
    const char* sign;
    int octaveChange;      ///< Its notes sound so many octaves higher.
    const KeyLayout* keys; ///< null where notes have no pitch of their own

    /// The signs of other clefs are words. The keys would tell it, too, but are no constant under a sanitizer.
    constexpr bool HasPitches() const { return sign[1] == '\0'; }
    constexpr bool HasSign(std::string_view name) const { return name == sign; }
    /// Where middle C stands, in the octave that is written.
    constexpr int WrittenMiddleC() const
    {
        return HasPitches() ? line + (HasSign("G") ? -4 : HasSign("F") ? 4 : 0) : 0;
    }
    constexpr int MiddleC() const { return WrittenMiddleC() - 7 * octaveChange; }
    /// In MusicXML, where the lines count from 1; 0 for none.
    constexpr int LineNumber() const { return HasPitches() ? line / 2 + 1 : HasSign("TAB") ? 5 : 0; }
};

namespace detail {

inline constexpr ClefKind::KeyLayout OnTreble = {{8, 5, 9, 6, 3, 7, 4}, {4, 7, 3, 6, 2, 5, 1}};
inline constexpr ClefKind::KeyLayout OnBass = {{6, 3, 7, 4, 1, 5, 2}, {2, 5, 1, 4, 0, 3, -1}};
inline constexpr ClefKind::KeyLayout OnMezzoSoprano = {{5, 2, 6, 3, 7, 4, 8}, {8, 4, 7, 3, 6, 2, 5}};
inline constexpr ClefKind::KeyLayout OnAlto = {{7, 4, 8, 5, 9, 6, 3}, {3, 6, 2, 5, 1, 4, 0}};
inline constexpr ClefKind::KeyLayout OnTenor = {{2, 6, 3, 7, 4, 8, 5}, {5, 8, 4, 7, 3, 6, 2}};

} // namespace detail

// clang-format off
inline constexpr ClefKind ClefKinds[] = {
    // kind, command, glyph, line, above, below, sign, octaves, keys
    {CClefChunk::Treble,       commands::PaletteTrebleClef,       ClefGlyph::Treble,       2, 7, 4,  "G", 0,  &detail::OnTreble},
    {CClefChunk::Bass,         commands::PaletteBassClef,         ClefGlyph::Bass,         6, 2, 3,  "F", 0,  &detail::OnBass},
    {CClefChunk::MezzoSoprano, commands::PaletteMezzosopranoClef, ClefGlyph::C,            2, 3, 3,  "C", 0,  &detail::OnMezzoSoprano},
    {CClefChunk::Alto,         commands::PaletteAltoClef,         ClefGlyph::C,            4, 3, 3,  "C", 0,  &detail::OnAlto},
    {CClefChunk::Tenor,        commands::PaletteTenorClef,        ClefGlyph::C,            6, 3, 3,  "C", 0,  &detail::OnTenor},
    {CClefChunk::TrebleUp,     commands::PaletteTrebleClef8Above, ClefGlyph::TrebleUp,     2, 8, 4,  "G", 1,  &detail::OnTreble},
    {CClefChunk::TrebleDown,   commands::PaletteTrebleClef8Below, ClefGlyph::TrebleDown,   2, 7, 5,  "G", -1, &detail::OnTreble},
    {CClefChunk::BassUp,       commands::PaletteBassClef8Above,   ClefGlyph::BassUp,       6, 4, 3,  "F", 1,  &detail::OnBass},
    {CClefChunk::BassDown,     commands::PaletteBassClef8Below,   ClefGlyph::BassDown,     6, 2, 5,  "F", -1, &detail::OnBass},
    {CClefChunk::Percussion,   commands::PalettePercussionClef,   ClefGlyph::Percussion,   4, 2, 2,  "percussion", 0, nullptr},
    {CClefChunk::Tablature,    commands::PaletteTrebleClef,       ClefGlyph::Tablature,    6, 2, 6,  "TAB", 0, nullptr},
};
// clang-format on

namespace detail {

constexpr bool EachKindHasItsRow()
{
    int kind = CClefChunk::Treble;
    for (const ClefKind& row : ClefKinds) {
        if (row.kind != kind++)
            return false;
    }
    return kind == CClefChunk::AfterLast;
}

/// The sharps stand on F C G D A E B, and the flats the other way round.
constexpr bool HasItsKeys(const ClefKind& clef)
{
    constexpr int StepsFromC[] = {3, 0, 4, 1, 5, 2, 6};
    for (int i = 0; clef.HasPitches() && i < 7; ++i) {
        const auto stepOf = [&](int position) { return (position - clef.WrittenMiddleC() + 14) % 7; };
        if (stepOf(clef.keys->sharps[i]) != StepsFromC[i] || stepOf(clef.keys->flats[i]) != StepsFromC[6 - i])
            return false;
    }
    return true;
}

constexpr bool EachKindHasItsKeys()
{
    for (const ClefKind& row : ClefKinds) {
        if (!HasItsKeys(row))
            return false;
    }
    return true;
}

} // namespace detail

static_assert(detail::EachKindHasItsRow(), "ClefKinds has a row for each CClefChunk::Kind, in the same order");
static_assert(detail::EachKindHasItsKeys(),
              "the sharps of each row stand on F C G D A E B, its flats on B E A D G C F");

/// Files may hold kinds that this program doesn't know: they count as treble clefs.
constexpr const ClefKind& GetClefKind(int kind)
{
    for (const ClefKind& row : ClefKinds) {
        if (row.kind == kind)
            return row;
    }
    return ClefKinds[0];
}

/// Whether low notes are written in it, as in that of a left hand.
constexpr bool IsBassClef(int kind) { return GetClefKind(kind).HasSign("F"); }

constexpr const ClefKind* FindClefOfCommand(CommandId command)
{
    for (const ClefKind& row : ClefKinds) {
        if (row.command == command)
            return &row;
    }
    return nullptr;
}

} // namespace vx
