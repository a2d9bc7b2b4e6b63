#pragma once

#include "Resources/Commands.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <iterator>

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

    // Its notes
    int middleC;
    const KeyLayout* keys; ///< null where notes have no pitch of their own

    // In MusicXML
    const char* sign;
    int lineNumber; ///< 0 for none
    int octaveChange;

    bool HasPitches() const { return keys != nullptr; }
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
    // kind, command,                                                 glyph, line, above, below,    middle C, keys,     MusicXML
    {CClefChunk::Treble,       commands::PaletteTrebleClef,       ClefGlyph::Treble,     2, 7, 4,  -2, &detail::OnTreble,       "G", 2, 0},
    {CClefChunk::Bass,         commands::PaletteBassClef,         ClefGlyph::Bass,       6, 2, 3,  10, &detail::OnBass,         "F", 4, 0},
    {CClefChunk::MezzoSoprano, commands::PaletteMezzosopranoClef, ClefGlyph::C,          2, 3, 3,   2, &detail::OnMezzoSoprano, "C", 2, 0},
    {CClefChunk::Alto,         commands::PaletteAltoClef,         ClefGlyph::C,          4, 3, 3,   4, &detail::OnAlto,         "C", 3, 0},
    {CClefChunk::Tenor,        commands::PaletteTenorClef,        ClefGlyph::C,          6, 3, 3,   6, &detail::OnTenor,        "C", 4, 0},
    {CClefChunk::TrebleUp,     commands::PaletteTrebleClef8Above, ClefGlyph::TrebleUp,   2, 8, 4,  -9, &detail::OnTreble,       "G", 2, 1},
    {CClefChunk::TrebleDown,   commands::PaletteTrebleClef8Below, ClefGlyph::TrebleDown, 2, 7, 5,   5, &detail::OnTreble,       "G", 2, -1},
    {CClefChunk::BassUp,       commands::PaletteBassClef8Above,   ClefGlyph::BassUp,     6, 4, 3,   3, &detail::OnBass,         "F", 4, 1},
    {CClefChunk::BassDown,     commands::PaletteBassClef8Below,   ClefGlyph::BassDown,   6, 2, 5,  17, &detail::OnBass,         "F", 4, -1},
    {CClefChunk::Percussion,   commands::PalettePercussionClef,   ClefGlyph::Percussion, 4, 2, 2,   0, nullptr,                 "percussion", 0, 0},
    {CClefChunk::Tablature,    commands::PaletteTrebleClef,       ClefGlyph::Tablature,  6, 2, 6,   0, nullptr,                 "TAB", 5, 0},
};
// clang-format on
static_assert(std::size(ClefKinds) == CClefChunk::AfterLast - 1, "each kind has its row");

/// Files may hold kinds that this program doesn't know: they count as treble clefs.
constexpr const ClefKind& GetClefKind(int kind)
{
    for (const ClefKind& row : ClefKinds) {
        if (row.kind == kind)
            return row;
    }
    return ClefKinds[0];
}

constexpr const ClefKind* FindClefOfCommand(CommandId command)
{
    for (const ClefKind& row : ClefKinds) {
        if (row.command == command)
            return &row;
    }
    return nullptr;
}

} // namespace vx
