#pragma once

#include "Recognition/notes/LocStem.h"

#include <vector>

namespace vx {

class CLocMgrSet;
struct StaffLocData;

/// The head of a whole note.
struct StemlessHead
{
    CRect rect;
    int position = 0;
};
using StemlessHeads = FixedList<StemlessHead, 20>;

/// The ledger lines between a staff and a head; 0 for a head on the staff.
int LedgerLinesFor(const StemlessHead& head, const StaveParams& staff);

/// Makes chords of the whole notes that are found on the erased page, and then puts them among the stems.
class StemlessNoteCollector
{
public:
    explicit StemlessNoteCollector(CLocMgrSet& set);

    /// The heads stand in one column. They join the chord that stands there already.
    void AddHeads(int staff, const StemlessHeads& heads);
    /// Gives the chords their accidentals, dots and marks. The image of the set must show the unerased page.
    void Finish();

private:
    bool IsLetter(const StemlessHead& head, int staff) const;
    void Complete(CLocStem& chord, StaffLocData& staff);

    CLocMgrSet& set;
    std::vector<std::vector<CLocStem>> chords; ///< by staff
};

} // namespace vx
