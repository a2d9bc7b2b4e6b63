#pragma once

#include "Score/Chunks/MeasureChunk.h"

namespace vx {

class CLongChunkData;
class StaffLine;

/// The marker of a spanner's start or end. It is never drawn.
class CLongChunkEnd : public CMeasureChunk
{
public:
    using CMeasureChunk::CMeasureChunk;
    ~CLongChunkEnd() override;

    CLongChunkData* GetData() const { return data; }          ///< Returns null when its spanner is missing.
    void SetData(CLongChunkData* newData) { data = newData; } ///< Only the spanner calls this.
    bool IsStartMarker() const;
    bool IsEndMarker() const;

    // Dragging. The marker never passes the spanner's other ones.
    /// A position outside the measure takes it to the neighbouring one, unless it is at that end of the row.
    void MoveToPosition(CEditTransaction& transaction, int32_t position, const CMeasure& firstInRow,
                        const CMeasure& lastInRow);
    void MoveToX(CEditTransaction& transaction, const StaffLine& line, int32_t x); ///< from the left edge of the line

    bool DeleteWithUndo(CEditTransaction& transaction) override; ///< Deletes the whole spanner.
    int GetVoice() const override;
    bool IsLongChunkEnd() const override { return true; }
    void SetMarked(bool on) override; ///< Also marks its spanner.
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CLongChunkData* data = nullptr;
};

} // namespace vx
