#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

namespace vx {

/// The chord diagrams of a page, as they were read.
class CLocMgrGuitarChord : public CLocMgr
{
public:
    struct Record : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;
        CGuitarChunkData diagram;
    };

    using CLocMgr::CLocMgr;

    void AddChord(int staff, const CRect& rect, const CGuitarChunkData& diagram);
    Record& ChordAt(int index) const { return static_cast<Record&>(GetAt(index)); }

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

} // namespace vx
