/*
 * Translates palette buttons into what they put into a score. Some functions ask the palette
 * manager which button of a family is pressed, and the others take a command id and translate it
 * without looking at the palette. Most translations are rows of constant tables that share one
 * linear search, while ids that lie in a row are handled as ranges or by subtraction, so their
 * numbering matters. Nothing is stored between calls, and a command outside a table gives an empty
 * result or the neutral value of its family.
 */
#include "UI/ScoreView/Editing/PaletteSymbols.h"

#include "Resources/Commands.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Edits/UndoTexts.h"

#include <algorithm>
#include <utility>

namespace vx {

using namespace commands;

namespace {

// The table comes in by reference to the array, so its length is deduced and a new row needs no
// other change. The first matching row wins, and a command without a row gives an empty optional.
template <class Meaning, size_t Count>
std::optional<Meaning> LookUp(const std::pair<CommandId, Meaning> (&table)[Count], CommandId command)
{
    for (const auto& [button, meaning] : table) {
        if (button == command)
            return meaning;
    }
    return std::nullopt;
}

} // namespace

CommandId FindActive(const PaletteManager& palette, CommandRange range)
{
    // Both ends of the range belong to it. A result of 0 stands for no pressed button, so 0 cannot
    // serve as the id of a button that is looked for here.
    for (CommandId command = range.first; command <= range.last; ++command) {
        if (palette.IsActive(command))
            return command;
    }
    return 0;
}

// The kind is the distance of the command from PaletteHeadDefault, so renumbering these commands
// changes the values returned. With none of the listed heads pressed the result is 0, the same as
// for the default head.
uint8_t GetActiveHeadKind(const PaletteManager& palette)
{
    // Of several that are pressed, the first one here counts.
    for (const CommandId head : {PaletteHeadX, PaletteHeadEmptyTriangle, PaletteHeadEmptyDiamond,
                                 PaletteHeadFullDiamond, PaletteHeadFullTriangle}) {
        if (palette.IsActive(head))
            return static_cast<uint8_t>(head - PaletteHeadDefault);
    }
    return 0;
}

CVerticalEventChunk::Grace GetActiveGraceKind(const PaletteManager& palette)
{
    // The acciaccatura is asked first and wins if both buttons should be active.
    return palette.IsActive(PaletteAcciaccatura)   ? CVerticalEventChunk::Acciaccatura
           : palette.IsActive(PaletteAppoggiatura) ? CVerticalEventChunk::Appoggiatura
                                                   : CVerticalEventChunk::NoGrace;
}

uint8_t AccidentalOf(CommandId command)
{
    static constexpr std::pair<CommandId, CNoteChunk::Accidental> Accidentals[] = {
        {PaletteSharp, CNoteChunk::Sharp},     {PaletteDoubleSharp, CNoteChunk::DoubleSharp},
        {PaletteFlat, CNoteChunk::Flat},       {PaletteDoubleFlat, CNoteChunk::DoubleFlat},
        {PaletteNatural, CNoteChunk::Natural},
    };
    // An unknown command ends as NoAccidental and not as an empty optional, so the result alone
    // does not tell a foreign command from a missing accidental.
    return LookUp(Accidentals, command).value_or(CNoteChunk::NoAccidental);
}

std::optional<CJumpChunk::Kind> JumpOf(CommandId command)
{
    static constexpr std::pair<CommandId, CJumpChunk::Kind> Jumps[] = {
        {PaletteDaCapoAlCoda, CJumpChunk::DaCapoAlCoda},
        {PaletteDalSegnoAlCoda, CJumpChunk::DalSegnoAlCoda},
        {PaletteDaCapoAlFine, CJumpChunk::DaCapoAlFine},
        {PaletteDaCapoAlSegno, CJumpChunk::DaCapoAlSegno},
        {PaletteFine, CJumpChunk::Fine},
        {PaletteSegno, CJumpChunk::Segno},
        {PaletteDalSegnoAlFine, CJumpChunk::DalSegnoAlFine},
        {PaletteCoda, CJumpChunk::Coda},
        {PaletteToCoda, CJumpChunk::ToCoda},
        {PaletteDaCapo, CJumpChunk::DaCapo},
        {PaletteDalSegno, CJumpChunk::DalSegno},
    };
    return LookUp(Jumps, command);
}

std::optional<SimpleSymbol> SimpleSymbolOf(CommandId command)
{
    using Dynamic = CDynaSymbolChunk;
    using Tempo = CTempoSymbolChunk;
    // The kind in the middle of a row has a meaning only together with the tag before it, since
    // each tag numbers its own kinds. A breath mark has no variants and carries 0.
    static constexpr std::pair<CommandId, SimpleSymbol> Symbols[] = {
        {PaletteDynamicPppp, {tags::Dynamic, Dynamic::Pppp, undo::InsertDynamicPppp}},
        {PaletteDynamicPpp, {tags::Dynamic, Dynamic::Ppp, undo::InsertDynamicPpp}},
        {PaletteDynamicPp, {tags::Dynamic, Dynamic::Pp, undo::InsertDynamicPp}},
        {PaletteDynamicP, {tags::Dynamic, Dynamic::P, undo::InsertDynamicP}},
        {PaletteDynamicMp, {tags::Dynamic, Dynamic::Mp, undo::InsertDynamicMp}},
        {PaletteDynamicMf, {tags::Dynamic, Dynamic::Mf, undo::InsertDynamicMf}},
        {PaletteDynamicF, {tags::Dynamic, Dynamic::F, undo::InsertDynamicF}},
        {PaletteDynamicFf, {tags::Dynamic, Dynamic::Ff, undo::InsertDynamicFf}},
        {PaletteDynamicFff, {tags::Dynamic, Dynamic::Fff, undo::InsertDynamicFff}},
        {PaletteDynamicFfff, {tags::Dynamic, Dynamic::Ffff, undo::InsertDynamicFfff}},
        {PaletteDynamicFp, {tags::Dynamic, Dynamic::Fp, undo::InsertDynamicFp}},
        {PaletteLento, {tags::TempoSymbol, Tempo::Lento, undo::InsertLento}},
        {PaletteLargo, {tags::TempoSymbol, Tempo::Largo, undo::InsertLargo}},
        {PaletteAdagio, {tags::TempoSymbol, Tempo::Adagio, undo::InsertAdagio}},
        {PaletteAndante, {tags::TempoSymbol, Tempo::Andante, undo::InsertAndante}},
        {PaletteAllegro, {tags::TempoSymbol, Tempo::Allegro, undo::InsertAllegro}},
        {PaletteAllegretto, {tags::TempoSymbol, Tempo::Allegretto, undo::InsertAllegretto}},
        {PalettePresto, {tags::TempoSymbol, Tempo::Presto, undo::InsertPresto}},
        {PalettePrestissimo, {tags::TempoSymbol, Tempo::Prestissimo, undo::InsertPrestissimo}},
        {PaletteATempo, {tags::TempoSymbol, Tempo::ATempo, undo::InsertATempo}},
        {PalettePedalDown, {tags::Pedal, CPedalChunk::Press, undo::InsertPedalDown}},
        {PalettePedalUp, {tags::Pedal, CPedalChunk::Release, undo::InsertPedalUp}},
        {PaletteBreath, {tags::Breath, 0, undo::InsertBreathMark}},
    };
    // Rehearsal marks need no rows, because the kind is counted from the first button:
    // PaletteRehearsalMark1 gives 0 and the next id gives 1. This holds as long as their ids stay
    // consecutive.
    if (symbols::RehearsalNumbers.Contains(command))
        return SimpleSymbol{tags::Rehearsal, int32_t(command - PaletteRehearsalMark1), undo::InsertRehearsalNumber};
    return LookUp(Symbols, command);
}

bool IsRangeSymbol(CommandId command)
{
    // PaletteSeptuplet is named here, so the answer for it does not depend on where its id lies
    // relative to the tuplet range below.
    static constexpr CommandId Others[] = {PaletteSlur,        PaletteArpeggio,  PaletteRitenuto,  PaletteAccelerando,
                                           PaletteDecelerando, PaletteTrill,     PaletteSeptuplet, PaletteOttavaAlta,
                                           PaletteOttavaBassa, PalettePedalLine, PalettePedalRamp};
    // Any id between the two ends counts as a tuplet, so a command inserted there becomes a range
    // symbol without further notice. The same goes for the crescendos.
    constexpr CommandRange Tuplets = {PaletteDuplet, PaletteCustomTuplet};
    constexpr CommandRange Crescendos = {PaletteCrescendoHairpin, PaletteDecrescendoWord};
    return Tuplets.Contains(command) || Crescendos.Contains(command) ||
           std::find(std::begin(Others), std::end(Others), command) != std::end(Others);
}

} // namespace vx
