/*
 * Resolves a chord symbol's look and name against the settings of its document, and reads and
 * writes its record: base data, then the chord, then one byte of appearance.
 */
#include "Score/Chunks/Signs/GuitarChordChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/DocumentSettings.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

namespace vx {

void CGuitarChordChunk::SetChord(const CGuitarChunkData& newChord, int32_t newAppearance)
{
    chord = newChord;
    appearance = newAppearance;
}

int32_t CGuitarChordChunk::GetAppearanceInForce() const
{
    // The stored value is one higher than the choice, which leaves 0 free for following the
    // document: 3 stands for choice 2.
    return appearance != 0 ? appearance - 1
                           : GetMeasure()->GetScore().GetDocument().GetPageInt(setting::ChordAppearance);
}

CString CGuitarChordChunk::BuildDocumentChordName() const
{
    return chord.BuildChordName(GetMeasure()->GetScore().GetDocument().GetPageBool(setting::LongChordNames));
}

uint32_t CGuitarChordChunk::GetCommandId() const { return commands::PaletteGuitarChord; }

void CGuitarChordChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureSimplePosChunk::ReadBody(stream);
    chord.Read(stream);
    // Earlier records end after the chord, so a new chunk keeps 0 and follows the document.
    if (stream.GetVersion() >= 515)
        appearance = stream.Read<uint8_t>();
}

void CGuitarChordChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureSimplePosChunk::WriteBody(stream, markedOnly);
    chord.Write(stream);
    stream.Write<uint8_t>(static_cast<uint8_t>(appearance));
}

} // namespace vx
