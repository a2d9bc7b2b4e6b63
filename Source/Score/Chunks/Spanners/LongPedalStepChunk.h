#pragma once

#include "Score/Chunks/ControlChange.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"

namespace vx {

class CLongPedalChunkData;

/// One place of a pedal line. The staves under one brace share their pedal, so a step acts on all of them: see
/// CollectControlChanges.
class CLongPedalStepChunk : public CLongChunkEnd, public IControlChange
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
    std::vector<Event> GetControlEvents() const override;

    /// The step alone; the whole line when that would keep only one.
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    // Drawing/PedalLineDrawing.cpp
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;
};

} // namespace vx
