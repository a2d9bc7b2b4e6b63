/*
 * Handles a rehearsal mark as a text whose style is fixed: each way of setting the text here puts
 * the style back afterwards, whatever style came with it.
 */
#include "Score/Chunks/Signs/RehearsalChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/Layout/ETextStyleMgr.h"

namespace vx {

CRehearsalChunk::CRehearsalChunk(int32_t id) : CTextChunk(id, tags::Rehearsal)
{
    text.styleIndex = CETextStyleMgr::RehearsalStyle;
}

void CRehearsalChunk::SetTextData(const TextData& newText)
{
    text = newText;
    text.styleIndex = CETextStyleMgr::RehearsalStyle;
}

uint32_t CRehearsalChunk::GetCommandId() const { return commands::PaletteRehearsalMark; }

void CRehearsalChunk::ReadBody(CEnfInStream& stream)
{
    if (stream.GetVersion() >= 586) {
        CTextChunk::ReadBody(stream);
    }
    else {
        // Earlier marks were a number from 0 on.
        CMeasureSimplePosChunk::ReadBody(stream);
        // The stored number counts from 0 and the text from 1, so 2 becomes "3".
        text.lines = {std::u32string(1, static_cast<char32_t>(U'1' + stream.Read<uint16_t>()))};
    }
    text.styleIndex = CETextStyleMgr::RehearsalStyle;
    // In both formats this flag follows the rest of the record, so it is read after either branch.
    hidden = stream.Read<bool>();
}

void CRehearsalChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CTextChunk::WriteBody(stream, markedOnly);
    stream.Write<bool>(hidden);
}

} // namespace vx
