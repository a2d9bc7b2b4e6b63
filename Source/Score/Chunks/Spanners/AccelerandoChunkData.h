#pragma once

#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A passage that gets faster or slower, with a word or a text of the user's own.
class CAccelerandoChunkData : public CLongChunkData
{
public:
    enum Kind : int32_t
    {
        Accelerando = 3,
        Decelerando = 4,
        Ritenuto = 9
    };

    explicit CAccelerandoChunkData(int32_t id, Kind kind = Accelerando);

    int32_t GetKind() const override { return kind; }
    int32_t GetEndExtension(int32_t glyphUnit) const override { return HeadWidth(glyphUnit, false); }
    bool IsMeasureAnchored() const override { return true; }
    int32_t GetBasePitch() const override { return height; }
    void SetBasePitch(int32_t newHeight) override { height = newHeight; }
    CString GetName() const override { return name; } ///< Empty when it shows the word of its kind.
    void SetName(const CString& text) override { name = text; }

    // These are percentages of the tempo in force before it.
    int32_t GetBeginValue() const { return beginValue; }
    int32_t GetEndValue() const { return endValue; }
    void SetValues(int32_t begin, int32_t end);
    void ChangeValuesWithUndo(CEditTransaction& transaction, int32_t begin, int32_t end);

    void CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source) override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    bool Covers(const CDurationChunk&) const override { return true; }
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t kind;
    int32_t height = HeightAt(16);
    int32_t beginValue = 0;
    int32_t endValue = 0;
    CString name;
};

} // namespace vx
