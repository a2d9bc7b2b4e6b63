/*
 * Stores a jump's kind and place, and converts them to a palette command and to the record in a
 * score file. The record names the barline by its id, so a jump must be at a barline when it is
 * written. Reading only notes that id as a link and leaves the barline pointer as it was.
 */
#include "Score/Chunks/Signs/JumpChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Signs/BarlineChunk.h"

namespace vx {

std::unique_ptr<CJumpChunk> CJumpChunk::Detach() { return barline == nullptr ? nullptr : barline->RemoveJump(*this); }

void CJumpChunk::SetPlace(int32_t newHeight, int32_t offset)
{
    height = newHeight;
    xOffset = offset;
}

uint32_t CJumpChunk::GetCommandId() const
{
    static constexpr uint32_t Commands[KindCount] = {
        commands::PaletteSegno,          // None
        commands::PaletteDaCapoAlCoda,   //
        commands::PaletteDalSegnoAlCoda, //
        commands::PaletteDaCapoAlFine,   //
        commands::PaletteDaCapoAlSegno,  //
        commands::PaletteFine,           //
        commands::PaletteSegno,          //
        commands::PaletteDalSegnoAlFine, //
        commands::PaletteCoda,           //
        commands::PaletteToCoda,         //
        commands::PaletteRepeatMeasure,  //
        commands::PaletteDaCapo,         //
        commands::PaletteDalSegno,
    };
    // Files are read without a check of the kind, so any number from 0 to 255 may arrive here. A
    // kind of 200 gets the entry of None instead of reaching past the table, whose order must stay
    // that of the enum.
    return Commands[kind >= 0 && kind < KindCount ? kind : None];
}

void CJumpChunk::ReadBody(CEnfInStream& stream)
{
    kind = static_cast<Kind>(stream.Read<uint8_t>());
    SetLink(OwnerLink, stream.Read<int32_t>());
    xOffset = stream.Read<int32_t>();
    height = stream.Read<int32_t>();
    hidden = stream.Read<bool>();
}

void CJumpChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    // The order and the sizes must stay those of ReadBody.
    stream.Write<uint8_t>(static_cast<uint8_t>(kind));
    stream.Write<int32_t>(barline->GetId());
    stream.Write<int32_t>(xOffset);
    stream.Write<int32_t>(height);
    stream.Write<bool>(hidden);
}

} // namespace vx
