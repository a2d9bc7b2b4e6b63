#pragma once

#include "Recognition/localisation/StaffLocData.h"

#include <optional>

namespace vx {

/// Traces the beams from both ends of every stem, and learns from them how thick they are. Returns for each stem the
/// least black in a column of a beam, as far as it was known by then.
std::vector<int> FindEndStrokes(StaffLocData& staff);
/// A second opinion on the beams of a stem, with that least black.
void FindEndBands(CLocStem& stem, const StaveParams& staff, int leastRun);
void UpdateMedianStemWidth(StaffLocData& staff);
/// Adds the stems that hardly show between their beams and their heads. Before the beams are joined.
void FindShortStems(CLocMgrSet& page);

void CountBeamLines(CLocStem& stem, const StaveParams& staff); ///< at both ends, once the beams have been attached
/// Then finds the heads of every stem, with their accidentals, dots and flags.
void LocaliseStaffNotes(StaffLocData& staff);
void LocaliseStem(CLocStem& stem, StaffLocData& staff);    ///< the same for one whose beams have changed
void FindFlags(CLocStem& stem, const StaffLocData& staff); ///< at its free end
/// Afterwards: the thin circles of old print. A single ring at the end of a bare stem may be anything, such as a slur
/// on a line; only where a page has several are they notes.
void LocaliseRoundHalfNotes(const CLocMgrSet& page);
/// Before that: the heads that are too worn to be known by their shape, or parted from their stem.
void LocaliseMissedHeads(const CLocMgrSet& page);
/// At the very end: puts heads right that were taken half a space too high or too low, and has the user look at the
/// measures in which a chord may lack a head or have one too many.
void CheckChords(CLocMgrSet& page);
/// The heads of harmonics. After LocaliseStaffNotes.
void FindDiamondHeads(const CLocMgrSet& page);
/// Gives a stem one more head, and finds anew what belongs to them.
void CompleteWithHead(CLocStem& stem, const CLocNote& head, StaffLocData& staff);
/// Finds only the heads, of a stem that is made up for a test. The staff learns nothing from them.
void ProbeStem(CLocStem& stem, const StaffLocData& staff);

/// The first break in a stem, of two rows or more, on the way from one row to another. Unless it must be clean, it
/// may then be one in which only the left half of the stem has ink.
std::optional<Interval> FindWhiteGap(const CRunLengthImage& image, const CRect& stem, int fromY, int toY,
                                     bool mustBeClean);

} // namespace vx
