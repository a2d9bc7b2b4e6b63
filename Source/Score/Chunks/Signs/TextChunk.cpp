/*
 * Stores a free text as its position record followed by its TextData. Reading and writing must
 * keep that order, or the fields after it would shift.
 */
#include "Score/Chunks/Signs/TextChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"

namespace vx {

uint32_t CTextChunk::GetCommandId() const { return commands::PaletteText; }

void CTextChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureSimplePosChunk::ReadBody(stream);
    text.Read(stream);
}

void CTextChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureSimplePosChunk::WriteBody(stream, markedOnly);
    text.Write(stream);
}

} // namespace vx
