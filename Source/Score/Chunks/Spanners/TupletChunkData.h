#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// So many notes in the time of so many others: three in the time of two for a triplet.
class CTupletChunkData : public CLongChunkData
{
public:
    explicit CTupletChunkData(int32_t id) : CLongChunkData(tags::Tuplet, id) {}

    int GetActualCount() const { return actualCount; } ///< Returns how many notes are played, at least 1.
    int GetNormalCount() const { return normalCount; } ///< Returns how many notes' time they take.
    const CString& GetText() const { return text; }    ///< Returns the text at the bracket.
    void SetRatio(int actual, int normal, const CString& newText);

    int GetVoice() const override { return voice; }
    void SetVoice(int newVoice) override { voice = newVoice; }
    // Heights of the bracket's ends
    int32_t GetStartHeight() const { return startHeight; }
    int32_t GetEndHeight() const { return endHeight; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    bool Covers(const CDurationChunk&) const override { return true; }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int actualCount = 3;
    int normalCount = 2;
    CString text = "3";
    int voice = AllVoices;
    int32_t startHeight = HeightAt(16);
    int32_t endHeight = HeightAt(16);
};

} // namespace vx
