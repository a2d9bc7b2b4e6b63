#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/ScoreUnits.h"

#include <array>

namespace vx {

/// A guitar chord: its name and its fret diagram. These 56 bytes are also how the chord library keeps it.
struct CGuitarChunkData
{
    static constexpr size_t MostStrings = 16;

    uint8_t root = 0; ///< 1 to 7 for C to B; 0x40 added for sharp, 0x80 for flat
    uint8_t bass = 0; ///< the same; 0 for none
    char kind[4] = {};
    char alteration[6] = {};
    char secondAlteration[10] = {};
    uint8_t stringsAndRows = 0x65; ///< how many strings and how many rows of frets the diagram has, 4 bits each
    uint8_t firstFret = 0;         ///< of its first row, in 4 bits
    std::array<uint16_t, MostStrings> strings = {}; ///< bits: 0 row, 4 mark, 7 barre, 8 its row, 12 its last string

    size_t GetStringCount() const { return stringsAndRows >> 4; }
};
static_assert(sizeof(CGuitarChunkData) == 56);

/// A chord symbol in the score.
class CGuitarChordChunk : public CMeasureSimplePosChunk
{
public:
    explicit CGuitarChordChunk(int32_t id) : CMeasureSimplePosChunk(id, tags::GuitarChord, HeightAt(12)) {}

    const CGuitarChunkData& GetChord() const { return chord; }
    int32_t GetAppearance() const { return appearance; } ///< 0 as the document's chords, else 1 more than that setting
    void SetChord(const CGuitarChunkData& newChord, int32_t newAppearance);

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CGuitarChunkData chord;
    int32_t appearance = 0;
};

} // namespace vx
