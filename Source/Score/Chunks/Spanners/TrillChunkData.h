#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// Notes played in fast turns with the note above.
class CTrillChunkData : public CLongChunkData
{
public:
    explicit CTrillChunkData(int32_t id);

    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }
    bool IsMeasureAnchored() const override { return true; }
    int32_t GetBasePitch() const override { return height; }
    void SetBasePitch(int32_t newHeight) override { height = newHeight; }

    int GetSpeed() const { return speed & SpeedBits; } ///< Returns how many notes are played in a quarter.
    uint16_t GetStoredSpeed() const { return speed; }
    void SetSpeed(uint16_t value);
    uint8_t GetAccidental() const { return accidental; } ///< Returns the CNoteChunk::Accidental of the upper note.
    void SetAccidental(uint8_t value);

    bool HasLine() const; ///< Returns whether a wavy line leads on behind the sign and its note; only when complete.

    // Edits: Edits/TrillEdits.cpp
    void ChangeTrillSpeed(CEditTransaction& transaction, uint16_t notesInQuarter);
    void ChangeTrillAccidental(CEditTransaction& transaction, uint8_t code);
    /// For a trill that was recognised: it begins at the event within a head's width of its start, if there is one.
    /// A trill within one measure then covers only that event.
    void SnapToNote(CEditTransaction& transaction);
    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;

    int32_t GetEndExtension(int32_t glyphUnit) const override { return HeadWidth(glyphUnit, false); }
    void ReadBody(CEnfInStream& stream) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override; ///< See Drawing/TrillAndTupletDrawing.cpp.
    bool Covers(const CDurationChunk& chunk) const override { return IsStem(chunk); }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    static constexpr uint16_t SpeedBits = 0x3F;

    int voice = 0;
    int32_t height = HeightAt(16);
    uint16_t speed;
    uint8_t accidental = 0;
};

} // namespace vx
