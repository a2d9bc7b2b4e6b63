#pragma once

#include "Score/Chunks/PasteAssociations.h"
#include "Score/Edits/ControlHandover.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/OrnamentNotes.h"
#include "Score/Edits/StaffPlayer.h"
#include "Score/Operations/ScoreAtomOperation.h"

#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace vx {

/// How a paste treats what is there already.
struct PasteOptions
{
    // When whole bars are pasted
    bool barPaste = false;
    bool insertBars = false;   ///< They are new bars. Otherwise their contents go into the bars that are there.
    bool beforeBarline = true; ///< New bars go before the barline that the user chose, not behind it.
    bool replaceContent = false;
    /// The barline was chosen as the end of a piece that others follow: new bars behind it still belong to that one.
    bool staysInPiece = false;

    // When a score is put together from the staves of others
    bool structureCopy = false;
    bool continuesStaff = false; ///< The staff has its names and its instrument from the music before.
    bool keepsBars = false;      ///< Another staff has given them their widths, metres and barlines.
    // The staff beside it is another one than in the source: notes that stood there come to their own staff.
    bool lacksStaffAbove = false;
    bool lacksStaffBelow = false;

    /// Whether clefs, keys, metres and the sizes of staves come with the notes.
    bool CarriesSignatures() const { return structureCopy || (barPaste && insertBars); }

    /// Whether the staff becomes what the source is, with its names, its instrument and its drums.
    bool TakesInstrument() const { return structureCopy && !continuesStaff; }
};

/// What some notes had to put up with, for the user to know.
struct PasteCompromises
{
    bool otherOctave = false;   ///< No string of a tablature reaches them.
    bool crowdedVoices = false; ///< No voice had room for them, so they have joined the chords of others or stayed out.
};

/// An index outside the map counts as 0. An empty map leaves all as they are.
inline int MapIndex(const std::vector<int>& map, int index)
{
    return map.empty() ? index : map[index >= 0 && static_cast<size_t>(index) < map.size() ? index : 0];
}

/// What a copied staff was in its own score.
struct StaffOrigin
{
    int index;
    int number;  ///< how many staves with its instrument stood above
    double size; ///< See GetRelativeSize.
    StaffPlayer player;
    StaffControls controls; ///< where the copy begins
    bool wasSelected;       ///< Otherwise it only keeps apart those above and below it.
    bool isEmpty;
};

/// All that one paste needs to know and to remember. The clipboard makes one for each paste, and hands it to the
/// PasteInto of the part, the staves or the measures that it holds.
class PasteContext : public CPasteAssociationsMap
{
public:
    PasteOptions options;

    // For each index in the tables of the copy, the index in the target's: see MapIndex
    std::vector<int> textStyleMap;
    std::vector<int> instrumentMap;
    // The indices in the target's tables that the paste has used
    std::set<int> usedTextStyles;
    std::set<int> usedInstruments;

    /// When each chord and rest began in the score, by the ids of the copy: it may lack what stood before them.
    std::unordered_map<int32_t, int32_t> startTimes;
    std::unordered_set<int32_t> heldNotes; ///< the ids of those in the copy to which a tie led that it lacks
    std::unordered_map<int32_t, StaffOrigin> staffOrigins; ///< by the ids of the copy's staves

    const StaffOrigin* FindOrigin(const CStaff& staff) const; ///< Returns null for a staff of no clipboard.

    // The ids of the copy's texts
    std::unordered_set<int32_t> headings;       ///< They belong to the page from which they were copied.
    std::unordered_set<int32_t> titlesOfPieces; ///< Of those, the ones that go with pieces which were cut out.
    bool StaysOnItsPage(int32_t text) const { return headings.count(text) != 0 && titlesOfPieces.count(text) == 0; }

    /// All staves that show in those bars were copied. Then what is replaced goes from all staves too.
    bool copiesWholeBars = false;

    std::unordered_map<const CStaff*, int> freeVerses; ///< where the words of each copied staff begin

    /// The score has no notes yet whose tempo could change.
    bool fillsEmptyScore = false;

    /// Whether the copied music begins where a piece does. Otherwise it is a part of one, which ends once.
    bool beginsPiece = true;

    /// In the score from which whole pieces were copied: each stays as large beside the others as it was there.
    int32_t usualStaffSpace = 1;

    PasteCompromises compromises;
    /// By the ids of copied chords that are held over the end of their new bar, the rests that keep their place behind
    /// it: see HoldOverBarlines.
    std::map<int32_t, std::vector<ScoreIdPath>> heldOver;
    std::unordered_set<int32_t>
        tupletsOfJoinedChords; ///< the ids of those in the copy; the chords there have their own

    KeptPitches pitches;
    OrnamentNotes ornaments;
    std::unordered_map<int32_t, ScoreIdPath> pastedSpanners; ///< by the ids of the copy's spanners
};

/// Only one chord of an event, among others. The notes must have stored their pitches.
void PasteChordInto(CEditTransaction& transaction, PasteContext& context, CVerticalEventChunk& event,
                    const CDurationChunk& chord, int voice);

/// After KeepSoundingPitch: what was pasted at another time of its bar than it had may last beyond that. It goes on
/// behind the barline, tied.
void HoldOverBarlines(CEditTransaction& transaction, PasteContext& context);

/// After KeepSoundingPitch: chord names that already stood over the same notes don't stand there twice.
void DropDoubledChordNames(CEditTransaction& transaction, const CStaff& source, PasteContext& context);

/// Notes that have come to another place on the staff, because its clef differs. Their beams must be there already.
void TurnMovedStems(CEditTransaction& transaction, const CMeasure& source, const PasteContext& context);

} // namespace vx
