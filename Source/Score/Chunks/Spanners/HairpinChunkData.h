#pragma once

#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// The wedge that opens towards the loud end.
class CHairpinChunkData : public CRelativeDynamicChunkData
{
public:
    explicit CHairpinChunkData(int32_t id, int32_t kind = 0)
        : CRelativeDynamicChunkData(tags::Hairpin, id, kind, HeightAt(19))
    {}

    int32_t GetOpening() const { return opening; } ///< half the height of the open end
    void SetOpening(int32_t height) { opening = height; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream) const override;

private:
    int32_t opening = 2 * HeightOfStep;
};

} // namespace vx
