/*
 * Keeps a metronome mark as a beat unit, its dots and a number of beats, and derives the tempo in
 * quarters from them on request. Values from dialogs and files alike pass through the limits of
 * SetTempoData.
 */
#include "Score/Chunks/Signs/TempoMarkChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/DurationChunk.h"

#include <algorithm>

namespace vx {

void CTempoMarkChunk::SetTempoData(int32_t unit, int32_t dots, int32_t beats, bool isShown)
{
    beatUnit = std::clamp(unit, duration::Breve, duration::HundredTwentyEighth);
    beatDots = std::clamp(dots, 0, CDurationChunk::MostDots);
    // The upper limit is what the 16 bits of the record can hold; a count of 0 becomes 1.
    beatsPerMinute = std::clamp(beats, 1, MostBeatsPerMinute);
    shown = isShown;
}

int32_t CTempoMarkChunk::GetTempo() const { return UnitBpmToQuarter(beatsPerMinute, beatUnit, beatDots); }

uint32_t CTempoMarkChunk::GetCommandId() const { return commands::PaletteMetronomeMark; }

void CTempoMarkChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureSimplePosChunk::ReadBody(stream);
    // Read one by one, since the order in which a call evaluates its arguments is not fixed.
    const int32_t unit = stream.Read<uint8_t>();
    const int32_t dots = stream.Read<uint8_t>();
    SetTempoData(unit, dots, stream.Read<uint16_t>(), shown);
    hidden = stream.Read<bool>(); // once more: only here did it stand in older files
    // Before version 522 the record ends here, and the mark keeps the value it had.
    if (stream.GetVersion() >= 522)
        shown = stream.Read<bool>();
}

void CTempoMarkChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureSimplePosChunk::WriteBody(stream, markedOnly);
    stream.Write<uint8_t>(static_cast<uint8_t>(beatUnit));
    stream.Write<uint8_t>(static_cast<uint8_t>(beatDots));
    stream.Write<uint16_t>(static_cast<uint16_t>(beatsPerMinute));
    stream.Write<bool>(hidden);
    stream.Write<bool>(shown);
}

} // namespace vx
