#pragma once

#include "Recognition/localisation/LocMgr.h"

namespace vx {

/// The rectangle holds stem and head, and the value is the head's position.
class CLocMgrGraceNotes : public CLocMgr
{
public:
    struct Record : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;

        bool isLong = false; ///< played on the beat, as small notes without a slash are
    };

    using CLocMgr::CLocMgr;

    const Record& NoteAt(int index) const { return static_cast<const Record&>(GetAt(index)); }
    bool AddGroup(int staff, const CRect& rect, int position, bool isLong); ///< false when there is one at that place

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

} // namespace vx
