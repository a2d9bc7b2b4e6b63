#pragma once

#include "Score/Chunks/MeasureChunk.h"

namespace vx {

class CLongChunkData;

/// The marker of a spanner's start or end. It is never drawn.
class CLongChunkEnd : public CMeasureChunk
{
public:
    using CMeasureChunk::CMeasureChunk;
    ~CLongChunkEnd() override;

    CLongChunkData* GetData() const { return data; }          ///< null when the spanner is missing
    void SetData(CLongChunkData* newData) { data = newData; } ///< only for CLongChunkData
    bool IsStartMarker() const;
    bool IsEndMarker() const;

    bool DeleteWithUndo(CEditTransaction& transaction) override; ///< the whole spanner
    int GetVoice() const override;
    bool IsLongChunkEnd() const override { return true; }
    void SetMarked(bool on) override; ///< with the spanner
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CLongChunkData* data = nullptr;
};

} // namespace vx
