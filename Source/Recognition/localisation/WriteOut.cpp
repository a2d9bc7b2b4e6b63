// The order in which the symbols of a page go into its score.

#include "Framework/Platform/Log.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Articulations.h"

#include <algorithm>
#include <set>

namespace vx {

void CLocMgrSet::WriteToScore(CScoreBuilder& builder, int cursor)
{
    std::set<const CLocMgr*> known = {&texts, &guitarChords, &guitarBoxes, &trash}; // written with the words, or never
    const auto write = [&](const std::initializer_list<CLocMgr*> kinds) {
        for (CLocMgr* kind : kinds)
            kind->EmitAll(builder, cursor);
        known.insert(kinds.begin(), kinds.end());
    };

    // Bows that nobody wants are found all the same, because an accent of the staff above may look like one.
    if (!options.bowingMarks)
        for (const auto& staff : staffData)
            for (CLocStem& stem : staff->stems)
                stem.marks &= ~(NoteMark::UpBow | NoteMark::DownBow);

    // Barlines split the bars, and all positions count from behind the signatures and clefs.
    write({&barlines, &keySignatures, &timeSignatures, &clefs, &beams});
    WriteStems(builder, cursor);
    write({&rests, &graceNotes, &pedalPed, &pedalStar});
    arpeggios.AttachToChords(builder, cursor);
    for (CDynamicSymbol* mark : dynamics.all)
        write({mark});
    longSymbols.HandOverAll(builder, cursor);

    // A measure repeat asks whether its measure has stayed empty.
    write({&jumps, &breathMarks, &multiMeasureRests, &measureRepeats, &longPedals, &octaveLines, &trills, &tabNumbers,
           &fingerings, &rehearsalMarks, &metronomeMarks, &unread});

    if (!std::all_of(managers.begin(), managers.end(), [&](const CLocMgr* kind) { return known.count(kind) != 0; }))
        VX_LOG(Error) << "A kind of symbol is erased from the page and never written";
}

} // namespace vx
