#pragma once

#include "Recognition/localisation/LocMgr.h"

namespace vx {

/// The rectangle holds stem and head, and the value is the head's position.
class CLocMgrGraceNotes : public CLocMgr
{
public:
    using CLocMgr::CLocMgr;

    bool AddGroup(int staff, const CRect& rect, int position); ///< false when there is one at that place

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

} // namespace vx
