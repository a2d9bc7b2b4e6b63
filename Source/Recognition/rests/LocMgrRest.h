#pragma once

#include "Recognition/localisation/LocMgr.h"

namespace vx {

/// The values of located rests. The score knows their durations by the same numbers.
namespace RestKind {
enum : int
{
    None = 0,
    Breve,
    Whole,
    Half,
    Quarter,
    Eighth,
    Sixteenth,
    ThirtySecond,
    SixtyFourth,
    HundredTwentyEighth,
};
}

/// The rests of a page. Their dots and fermatas are looked for when they go into the score.
class CLocMgrRest : public CLocMgr
{
public:
    struct Record : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;

        int code = 0; ///< the SymbolCode under which a network has found it, or 0
        CRect fermataRect;
    };

    using CLocMgr::CLocMgr;

    /// A piece of a rest that is there already becomes a part of it, and a repetition is dropped.
    void AddRest(int staff, const CRect& rect, int kind, int code = 0);
    /// One that is printed over a head of another voice, where AddRest would take it for a part of that chord. Its
    /// upper part may be there already, and looks like a longer one.
    void AddRestOnHead(int staff, const CRect& rect, int kind);
    Record& RestAt(int index) const { return static_cast<Record&>(GetAt(index)); }
    int CountDots(const TLocMgrData& rest) const;

    /// Whether both points lie at the fermata of a rest that is in the score.
    bool ContainsPoints(CPoint first, CPoint second) const;

protected:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;

private:
    bool IsMadeOfFingers(const XYWHRect& box, int staff) const;
    bool LiesBeyondBeam(const CRect& rect, int staff) const;
};

} // namespace vx
