#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/staves/BarlineTable.h"

namespace vx {

/// The fret numbers on the staves of four or six lines. The value of a record is the fret.
class TabNumberRecognizer : public CLocMgr
{
public:
    struct Number : TLocMgrData
    {
        using TLocMgrData::TLocMgrData;
        int line = 0; ///< from the top
    };

    using CLocMgr::CLocMgr;

    void Run(const BarlineTable& barlines);
    const Number& NumberAt(int index) const { return static_cast<Number&>(GetAt(index)); }
    bool IsNumber(const CRect& rect) const; ///< it shares half of the smaller of the two with one

    /// Numbers above each other become a chord. Without a stem its value is a placeholder until the part is finished.
    void EmitAll(CScoreBuilder& builder, int cursor) override;

private:
    bool IsPercussion(int staff) const; ///< one of four lines
    void ScanLine(int staff, int line, int left, int right);
    void AddDigit(int staff, int line, const CRect& box, int digit);
    int NextNumber(int staff, const CRect& chord) const; ///< the column where it begins, or the end of the staff
};

} // namespace vx
