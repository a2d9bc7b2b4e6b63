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

        bool isLong = false;    ///< played on the beat, as small notes without a slash are
        bool isQuarter = false; ///< has no flag either
    };

    using CLocMgr::CLocMgr;

    const Record& NoteAt(int index) const { return static_cast<const Record&>(GetAt(index)); }
    Record* AddGroup(int staff, const CRect& rect, int position, bool isLong); ///< null when there is one at that place

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

} // namespace vx
