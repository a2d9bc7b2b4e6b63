#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;

/// An element of a measure that sets the tempo from its place on: a metronome mark, a tempo word or a rubato mark.
/// Tempos are in quarter notes a minute, whatever beat the element shows.
class ITempoChange
{
public:
    virtual int32_t GetTempo() const = 0;
    virtual void SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters) = 0;

protected:
    ~ITempoChange() = default;
};

/// Converts a tempo that counts a written value (see DurationLength) into one that counts quarter notes, and back.
int32_t UnitBpmToQuarter(int32_t beats, int32_t beatUnit, int32_t dots);
int32_t QuarterBpmToUnit(int32_t quarters, int32_t beatUnit, int32_t dots);

} // namespace vx
