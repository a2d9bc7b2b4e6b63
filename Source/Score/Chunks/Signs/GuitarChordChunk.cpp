#include "Score/Chunks/Signs/GuitarChordChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/Commands.h"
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
    chord.root = stream.Read<uint8_t>();
    chord.bass = stream.Read<uint8_t>();
    stream.ReadStringToBuffer(chord.kind, sizeof chord.kind);
    stream.ReadStringToBuffer(chord.alteration, sizeof chord.alteration);
    stream.ReadStringToBuffer(chord.secondAlteration, sizeof chord.secondAlteration);
    chord.stringsAndRows = stream.Read<uint8_t>();
    chord.firstFret = stream.Read<uint8_t>();
    for (size_t string = 0; string < chord.GetStringCount(); ++string)
        chord.strings[string] = stream.Read<uint16_t>();
    if (stream.GetVersion() >= 515)
        appearance = stream.Read<uint8_t>();
}

void CGuitarChordChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureSimplePosChunk::WriteBody(stream, markedOnly);
    stream.Write<uint8_t>(chord.root);
    stream.Write<uint8_t>(chord.bass);
    stream.WriteStringBytes(chord.kind, sizeof chord.kind);
    stream.WriteStringBytes(chord.alteration, sizeof chord.alteration);
    stream.WriteStringBytes(chord.secondAlteration, sizeof chord.secondAlteration);
    stream.Write<uint8_t>(chord.stringsAndRows);
    stream.Write<uint8_t>(chord.firstFret);
    for (size_t string = 0; string < chord.GetStringCount(); ++string)
        stream.Write<uint16_t>(chord.strings[string]);
    stream.Write<uint8_t>(static_cast<uint8_t>(appearance));
}

} // namespace vx
