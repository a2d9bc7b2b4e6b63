#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CMeasureChunk;
class CSystem;

/// An element of a measure that sets the tempo at its time: a metronome mark, a tempo word or a rubato mark.
class ITempoChange
{
public:
    virtual int32_t GetTempo() const = 0; ///< In quarter notes a minute.
    virtual void SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters) = 0;
    /// Takes it, on its staff, to a time in duration units from the start of a bar.
    void MoveToTime(CEditTransaction& transaction, CSystem& bar, int32_t time);

protected:
    virtual ~ITempoChange() = default;
};

/// Does that for any element whose time follows from its position among the notes.
void MoveChunkToTime(CEditTransaction& transaction, CMeasureChunk& chunk, CSystem& bar, int32_t time);

} // namespace vx
