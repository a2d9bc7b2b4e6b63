#pragma once

#include "Score/Chunks/Spanners/ArcChunkData.h"

namespace vx {

class CVerticalEventChunk;

/// Notes to be played legato: each lasts some percent longer. It covers the chords of its voice between its markers.
class CSlurChunkData : public CArcChunkData
{
public:
    explicit CSlurChunkData(int32_t id);

    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }
    /// Recognised slurs name no voice: they are those of the chords that they begin and end at.
    bool ConcernsVoice(int wanted) const override;

    int GetExtendDuration() const { return extension & PercentBits; } ///< In percent of each note's length.
    bool IsExtendOff() const { return (extension & SwitchedOffBit) != 0; }
    void SetExtendDuration(int percent, bool on);

    bool IsBelow() const { return points[FirstControl].y < 0; }
    int32_t GetEndHeight(bool start) const { return points[start ? Start : End].y; }
    /// Returns the chord at which it begins or ends. Where several voices do so, it is the one that its end is nearest
    /// to. Only for a slur that covers something.
    const CDurationChunk& GetStemAt(PointIndex end) const;
    /// Brings its ends to the chords that they belong to. It still has to be placed.
    void SetEndsAt(const CDurationChunk& first, const CDurationChunk& last);
    int CountCoveredChords() const; ///< The stems of one event count once.
    bool IsStartStemEvent(const CVerticalEventChunk& event) const;
    bool IsEndStemEvent(const CVerticalEventChunk& event) const;

    // Edits: Edits/SlurEdits.cpp

    /// Puts its ends two steps beyond its first and last chord, and bends it away from them.
    void PlaceSlur(CEditTransaction& transaction, bool below);
    void ChangeSlurProperties(CEditTransaction& transaction, int percent, bool on);
    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    /// For an end that the user has dropped: it belongs to the nearest note, also a little beyond that.
    void BringEndToNote(CEditTransaction& transaction, CLongChunkEnd& marker);

    // It begins over the middle of its first head, and ends over the right half of its last one.
    int32_t GetStartExtension(int32_t glyphUnit) const override;
    int32_t GetEndExtension(int32_t glyphUnit) const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    // At its first and last chord, unless the marker stands at the very edge of its measure.
    int32_t FindStartX(const CScoreObject& firstAnchor) const override;
    int32_t FindEndX(const CScoreObject& lastAnchor) const override;
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override; ///< See Drawing/ArcDrawing.cpp.
    bool Covers(const CDurationChunk& chunk) const override { return IsStem(chunk); }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t GetHeightOfHead(const CDurationChunk& stem) const;
    void BendOverNotes(CEditTransaction& transaction, bool below);

    static constexpr uint8_t PercentBits = 0x7F;
    static constexpr uint8_t SwitchedOffBit = 0x80;

    int voice = AllVoices;
    uint8_t extension;
    bool flag = false; ///< Files have it; nothing uses it.
};

CSlurChunkData& CreateSlur(CEditTransaction& transaction, MeasurePosition start, MeasurePosition end);

} // namespace vx
