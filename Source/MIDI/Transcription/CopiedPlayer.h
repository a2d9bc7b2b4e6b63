#pragma once

#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Instruments/DrumSetMap.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace vx {

class CEditTransaction;
class CMidiNote;
class CMidiTrack;

/// Who plays a copied track, and on which staff he reads it, so that a new staff can be made for him. It needs no
/// document.
struct CopiedPlayer
{
    std::optional<InstrumentEntry> instrument; ///< None for a track without notation.
    CString name;
    CString shortName;
    std::array<int, CStaff::VoiceCount> programs{};
    VoiceTranspositions transpositions{};
    DrumSetMap drumSet;
    CClefChunk::Kind clef = CClefChunk::Treble;
    int lineCount = CMeasure::DefaultLineCount;
    std::vector<uint8_t> tuning; ///< Of a tablature, from the highest string down. Empty for the usual one.
};

/// Of a track's notes, at least one. Without notation, the sound and the name of the track tell who plays, and the
/// notes which clef he needs.
CopiedPlayer CopyPlayer(const CMidiTrack& track, const std::vector<const CMidiNote*>& notes);

/// For a new staff without notes, which has the keys of the staff above it.
void GiveStaffToPlayer(CEditTransaction& transaction, CStaff& staff, const CopiedPlayer& player);

} // namespace vx
