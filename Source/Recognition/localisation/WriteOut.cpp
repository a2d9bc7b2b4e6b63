// The order in which the symbols of a page go into its score.

#include "Recognition/localisation/LocMgrSet.h"

namespace vx {

void CLocMgrSet::WriteToScore(CScoreBuilder& builder, int cursor)
{
    const auto write = [&](std::initializer_list<CLocMgr*> kinds) {
        for (CLocMgr* kind : kinds)
            kind->EmitAll(builder, cursor);
    };

    // Barlines split the bars, and all positions count from behind the signatures and clefs.
    write({&barlines, &keySignatures, &timeSignatures, &clefs, &beams});
    WriteStems(builder, cursor);
    write({&rests, &pedalPed, &pedalStar});
    arpeggios.AttachToChords(builder, cursor);
    for (CDynamicSymbol* mark : dynamics.all)
        mark->EmitAll(builder, cursor);
    longSymbols.HandOverAll(builder, cursor);

    // A measure repeat asks whether its measure has stayed empty.
    write({&jumps, &multiMeasureRests, &graceNotes, &measureRepeats, &longPedals, &octaveLines, &trills, &tabNumbers,
           &fingerings});
}

} // namespace vx
