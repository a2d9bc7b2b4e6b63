#pragma once

#include "Recognition/localisation/LocMgr.h"

namespace vx {

/// The octave lines of a page: an 8, a row of dashes, and a hook towards the staff. The rectangle of a record runs from
/// the 8 to the last dash; its value is the hook.
class OctaveLineRecogniser : public CLocMgr
{
public:
    enum Hook
    {
        Up = -1,
        None, ///< as at the end of a system, when the line goes on in the next
        Down
    };

    using CLocMgr::CLocMgr;

    void Run();
    void FilterLines(); ///< leaves each to one staff

private:
    void ScanBand(int staff, const CRect& band);
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;
};

} // namespace vx
