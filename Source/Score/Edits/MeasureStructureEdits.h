#pragma once

#include <cstdint>

/// Undoable edits that move the elements of a measure.
namespace vx {

class CEditTransaction;
class CMeasure;

/// What stands right of x, which counts from the left edge of the bar, goes to the other measure. Both parts are
/// stretched over their whole measures.
void SplitAt(CEditTransaction& transaction, CMeasure& measure, int32_t x, CMeasure& right);
/// Takes all elements of the other measure. Unless they keep their positions, each of the two gets its bar's share of
/// the width.
void JoinWith(CEditTransaction& transaction, CMeasure& measure, CMeasure& other, bool keepPositions);
/// Exchanges elements, own keys and settings. Call CStaff::RecreateSpanners when all measures are where they belong.
void SwapWithUndo(CEditTransaction& transaction, CMeasure& measure, CMeasure& other);
/// A clef at its start and its own key signature go to the other measure, unless that has its own.
void HandOverSignatures(CEditTransaction& transaction, CMeasure& measure, CMeasure& other);
void MoveTextsTo(CEditTransaction& transaction, CMeasure& measure, CMeasure& other); ///< with tempo marks and words

void CombineSelectedEvents(CEditTransaction& transaction, CMeasure& measure); ///< Selected neighbours become one event.
void SplitSelectedEvents(CEditTransaction& transaction,
                         CMeasure& measure); ///< Takes back what has joined their voices.

/// Brings the markers before its first event, or behind its last one, to the nearest note inside their spanner. A
/// spanner without notes goes.
void FixLeadingMarkers(CEditTransaction& transaction, CMeasure& measure);
void FixTrailingMarkers(CEditTransaction& transaction, CMeasure& measure);

} // namespace vx
