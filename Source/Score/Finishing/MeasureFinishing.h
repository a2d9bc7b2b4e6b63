#pragma once

#include <vector>

/// What a measure needs whose symbols were read from a page one by one. There is no undo for it.
namespace vx {

class CEditTransaction;
class CMeasure;
class CNoteChunk;
struct ArcEnd;

/// Events that stand as close on the page as the user's setting says become the voices of one.
void MergeCloseEvents(CEditTransaction& transaction, CMeasure& measure);

/// The note of this measure or of a neighbour at which a recognised arc ends; null when there is none. When one other
/// arc ends at the same note, the two are spread over the notes of its chord.
CNoteChunk* FindNoteForArcEnd(const CMeasure& measure, const ArcEnd& end, const std::vector<ArcEnd>& otherArcs);

/// Gives the first voice the values that the distances of its events suggest.
void FitTablatureDurations(CMeasure& measure);

} // namespace vx
