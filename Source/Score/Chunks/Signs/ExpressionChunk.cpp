/*
 * Sets the text of an expression sign, with its width following, and stores that text right behind
 * the base class's data, so reading and writing must keep the same order.
 */
#include "Score/Chunks/Signs/ExpressionChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"

namespace vx {

void CExpressionChunk::SetName(const CString& newText)
{
    text = newText;
    UpdateWidth();
}

uint32_t CExpressionChunk::GetCommandId() const { return commands::PaletteExpression; }

void CExpressionChunk::ReadBody(CEnfInStream& stream)
{
    CSimpleMeasureChunk::ReadBody(stream);
    text = stream.ReadString();
}

void CExpressionChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CSimpleMeasureChunk::WriteBody(stream, markedOnly);
    stream.WriteString(text);
}

} // namespace vx
