#pragma once

#include "Score/Chunks/Notes/MarkCommands.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "UI/Palettes/PaletteManager.h"

#include <optional>

/// What the buttons of the palettes stand for in a score.
namespace vx {

namespace symbols {

constexpr CommandRange Accidentals = {commands::PaletteSharp, commands::PaletteNatural};
constexpr CommandRange Barlines = {commands::PaletteBarline, commands::PaletteDoubleRepeat};
constexpr CommandRange Metres = {commands::PaletteCommonTime, commands::PaletteTime68};
constexpr CommandRange Keys = {commands::PaletteKeyNatural, commands::PaletteKeyFlat7};
constexpr CommandRange TwoNoteTremolos = {commands::PaletteTwoNoteTremolo1, commands::PaletteTwoNoteTremolo4};
constexpr CommandRange RehearsalNumbers = {commands::PaletteRehearsalMark1, commands::PaletteRehearsalMark10};

} // namespace symbols

// What goes with a note or a rest
CommandId FindActive(const PaletteManager& palette, CommandRange range); ///< Returns the lowest, or 0.
uint8_t GetActiveHeadKind(const PaletteManager& palette);
CVerticalEventChunk::Grace GetActiveGraceKind(const PaletteManager& palette);

// These return nothing for a command of another family.

uint8_t AccidentalOf(CommandId command); ///< A CNoteChunk::Accidental; none for other commands.
std::optional<CJumpChunk::Kind> JumpOf(CommandId command);

/// A dynamic mark, a tempo word, a pedal mark, a breath mark or a rehearsal number.
struct SimpleSymbol
{
    RecordTag tag;
    int32_t kind;
    TextId undoText;
};
std::optional<SimpleSymbol> SimpleSymbolOf(CommandId command);

/// Whether the user drags a rubber band over the notes that the symbol is meant for.
bool IsRangeSymbol(CommandId command);

} // namespace vx
