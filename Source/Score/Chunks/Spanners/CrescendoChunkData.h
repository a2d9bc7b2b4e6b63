#pragma once

#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// "crescendo" or "decrescendo", or a text of the user's own, with a line to its end.
class CCrescendoChunkData : public CRelativeDynamicChunkData
{
public:
    explicit CCrescendoChunkData(int32_t id, int32_t kind = 0)
        : CRelativeDynamicChunkData(tags::Crescendo, id, kind, HeightAt(16))
    {}

    CString GetName() const override { return name; } ///< Empty when it shows the word of its kind.
    void SetName(const CString& text) override { name = text; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    std::unique_ptr<CLongChunk> CreatePiece(CMeasure& measure) override;
    void WriteBody(CEnfOutStream& stream) const override;

private:
    CString name;
};

} // namespace vx
