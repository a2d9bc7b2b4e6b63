#pragma once

#include "Score/Chunks/MeasureChunk.h"

namespace vx {

class CLongChunkData;

/// A spanner's part in one measure, made by the spanner and drawn by it. It has the id of the spanner and is never
/// stored.
class CLongChunk : public CMeasureChunk
{
public:
    CLongChunk(CLongChunkData& data, RecordTag tag);

    CLongChunkData& GetData() const { return data; }
    virtual bool IsFirstPiece() const = 0;
    virtual bool IsLastPiece() const = 0;

    bool IsHidden() const override;
    void SetHidden(bool on) override;
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    bool IsLongChunk() const override { return true; }

    // In its measure, and of all pieces before and behind it
    int32_t startX = 0;
    int32_t endX = 0;
    int32_t lengthBefore = 0;
    int32_t lengthAfter = 0;

private:
    CLongChunkData& data;
};

} // namespace vx
