#pragma once

#include "Score/ScoreUnits.h"

namespace vx {

class CEditTransaction;
class CStaff;
class CSystemManager;

// The larger steps of CPart::FinishRecognition.

/// The barlines of a page also cut off pieces that are no bars: the clef and the key before a repeat sign, and the
/// signatures that announce those of the next line. Each joins its neighbour.
void MergeSignatureOnlyBars(CEditTransaction& transaction, CSystemManager& manager);

/// A slur or a hairpin that goes on in the next line comes from the page in two halves. The first one ends at the very
/// end of its measure, and the second one begins at the very start of the next.
namespace broken_spanner {
constexpr int32_t Start = 0, End = MeasureWidth - 1; // positions
}
void JoinBrokenSpanners(CEditTransaction& transaction, CStaff& staff);

/// Gives the numbers of each tablature their rhythm: that of the staff above where both have the same music, and
/// otherwise what their distances suggest.
void CopyRhythmToTablature(CEditTransaction& transaction, CSystemManager& manager);

/// Makes triplets of beamed groups that were printed without their 3, where nothing else lets a measure add up.
void AddUnmarkedTriplets(CEditTransaction& transaction, CStaff& staff);

/// Where the two staves of a piano add up only together, each gets hidden rests for the time that a voice spends on the
/// other. Needs the voices, which must be assigned anew afterwards.
void FillGapsBetweenHands(CEditTransaction& transaction, CSystemManager& manager);

} // namespace vx
