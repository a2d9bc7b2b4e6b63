#pragma once

#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

class CGlissChunkData;
class CTieChunkData;

/// A note head.
class CNoteChunk : public CNoteBaseChunk
{
public:
    enum Accidental : uint8_t
    {
        NoAccidental = 0,
        InParentheses = 0x04, ///< added to another one, which then does not change the note
        Natural = 0x08,
        Flat = 0x20,
        DoubleFlat = 0x30,
        Sharp = 0x80,
        DoubleSharp = 0xC0
    };

    explicit CNoteChunk(int32_t id, int32_t position = 0, uint8_t accidental = NoAccidental)
        : CNoteBaseChunk(tags::Note, id), position(position), accidental(accidental)
    {}
    ~CNoteChunk() override;

    int32_t GetPosition() const { return position; } ///< a note position, see ScoreUnits.h
    uint8_t GetAccidental() const { return accidental; }
    uint8_t GetHeadKind() const { return headKind; } ///< 0 normal, up to 5

    // What ends at the note and what begins there. Ties and glissandi set them.
    CTieChunkData* GetIncomingTie() const { return incomingTie; }
    CTieChunkData* GetOutgoingTie() const { return outgoingTie; }
    void SetIncomingTie(CTieChunkData* tie) { incomingTie = tie; }
    void SetOutgoingTie(CTieChunkData* tie) { outgoingTie = tie; }
    CGlissChunkData* GetIncomingGlissando() const { return incomingGlissando; }
    CGlissChunkData* GetOutgoingGlissando() const { return outgoingGlissando; }
    void SetIncomingGlissando(CGlissChunkData* glissando) { incomingGlissando = glissando; }
    void SetOutgoingGlissando(CGlissChunkData* glissando) { outgoingGlissando = glissando; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t position;
    uint8_t accidental;
    int8_t diatonicStep = 0; ///< under the clef in force
    int8_t alteration = 0;   ///< semitones, by key and accidentals in force
    uint8_t headKind = 0;
    CTieChunkData* incomingTie = nullptr;
    CTieChunkData* outgoingTie = nullptr;
    CGlissChunkData* incomingGlissando = nullptr;
    CGlissChunkData* outgoingGlissando = nullptr;
};

} // namespace vx
