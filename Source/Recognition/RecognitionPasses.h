#pragma once

#include "Recognition/XYWHRect.h"
#include "Recognition/staves/BarlineTable.h"

#include <cstdint>
#include <future>
#include <memory>
#include <vector>

namespace vx {

class CLocMgrSet;
class LeftoverGlyphPass;

/// What the passes find on a page, a bit for each kind.
namespace Found {
enum : std::uint32_t
{
    Barlines = 1 << 0,
    Text = 1 << 1,
    Arpeggios = 1 << 2,
    NoSymbols = 1 << 3, ///< what is known to be none (CLocMgrSet::trash)
    Clefs = 1 << 4,
    Times = 1 << 5,
    Keys = 1 << 6,
    Directions = 1 << 7, ///< rehearsal and breath marks, jumps, and tempos that are given as notes
    Diagrams = 1 << 8,   ///< of chords
    Dynamics = 1 << 9,   ///< and pedal marks
    Trills = 1 << 10,
    Stems = 1 << 11, ///< with their heads and all that hangs on them
    Beams = 1 << 12,
    GraceNotes = 1 << 13,
    Frets = 1 << 14,
    Rests = 1 << 15, ///< and measure repeats
    OctaveLines = 1 << 16,
    ErasedPage = 1 << 17, ///< CLocMgrSet::eraser
    Digits = 1 << 18,     ///< that stand alone
    Lines = 1 << 19,      ///< slurs, ties, hairpins, tuplets, endings and pedal lines
    Fingerings = 1 << 20,
    Unread = 1 << 21, ///< ink that makes its measure doubtful
    Everything = ~0U, ///< so far
};
}

/// The page that the passes work on, with what only some of them hand to each other.
struct PageInWork
{
    CLocMgrSet& symbols;
    const BarlineTable& barlines;
    std::future<std::unique_ptr<LeftoverGlyphPass>> leftoversAhead;
    std::unique_ptr<LeftoverGlyphPass> leftovers;
    std::vector<XYWHRect> unexplained; ///< glyphs of the erased page
};

struct RecognitionPass
{
    const char* name;
    std::uint32_t needs;  ///< What has been found so far of all other kinds doesn't matter to it.
    std::uint32_t leaves; ///< what it finds, completes or takes back
    void (*run)(PageInWork& page);
};

} // namespace vx
