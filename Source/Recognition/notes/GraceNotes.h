#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/notes/LocStem.h"

namespace vx {

/// The rectangle holds stem and head, and the value is the head's position.
class CLocMgrGraceNotes : public CLocMgr
{
public:
    static constexpr int QuarterCode = 4, EighthCode = 5; ///< as of CLocStem::DurationCode

    struct Record : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;

        bool isLong = false; ///< played on the beat, as small notes without a slash are
        int code = EighthCode;
        int beam = 0; ///< the same number for all notes that it joins; 0 for a note without one
        int accidental = AccidentalCode::None;
        CRect accRect;
        bool isUpperHead = false; ///< of a chord, whose lowest head has a record with the same rectangle
    };

    using CLocMgr::CLocMgr;

    std::vector<Rect16> Rects() const; ///< and those of their accidentals
    const Record& NoteAt(int index) const { return static_cast<const Record&>(GetAt(index)); }
    Record* AddGroup(int staff, const CRect& rect, int position, bool isLong); ///< null when there is one at that place

    Record& AddUpperHead(const Record& lowest, int position);

    void EmitAll(CScoreBuilder& builder, int cursor) override;
    void MarkOccupied(CPageEraser& eraser) const override; ///< with their beams
};

} // namespace vx
