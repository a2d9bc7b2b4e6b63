#pragma once

#include "Score/Chunks/Spanners/LongChunkEnd.h"

#include <vector>

namespace vx {

class CLongPedalChunkData;

/// One place of a pedal line. The staves under one brace share their pedal, so a step acts on all of them.
class CLongPedalStepChunk : public CLongChunkEnd
{
public:
    explicit CLongPedalStepChunk(int32_t id) : CLongChunkEnd(id, tags::PedalStep) {}

    CLongPedalChunkData* GetLine() const; ///< null while it belongs to none

    enum Action
    {
        Nothing, ///< It has no line.
        Press,
        Change,
        Release
    };
    Action GetAction() const;
    /// The values of the damper controller that each voice gets at the step's time, in this order.
    std::vector<uint8_t> GetDamperValues() const;

    /// Tells the MIDI model that the damper may have changed on the other staves that share the pedal.
    void TellOtherStaves() const;
    void SetMeasure(CMeasure* newMeasure) override;

    /// The step alone; the whole line when that would keep only one.
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    // Drawing/PedalLineDrawing.cpp
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;
};

} // namespace vx
