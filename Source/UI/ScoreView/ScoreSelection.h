#pragma once

#include "UI/ScoreView/SelectionRect.h"

#include <optional>
#include <vector>

namespace vx {

class CChunk;
class CMeasure;
class CPart;
class CSystemManager;
class HitItem;

/// Elements and measures that a command works on. It only looks at them, so it is good until the next edit or layout.
/// What stays selected beyond that is noted in the objects themselves (MarkObjects), and OfPart collects it again.
struct ScoreSelection
{
    static constexpr int MixedVoices = -1;
    static constexpr int NoChunks = -2;

    std::vector<HitItem*> items; ///< Those in the rubber band, while there is one.
    std::vector<CChunk*> chunks;
    std::vector<CMeasure*> measures;    ///< Selected as a whole.
    std::optional<CSelectionRect> rect; ///< The rubber band that has just made it.
    CRect bounds;                       ///< In pixels of the canvas.

    static ScoreSelection OfPart(CPart& part);

    bool IsEmpty() const { return items.empty() && chunks.empty() && measures.empty(); }
    int CommonVoice() const;
    int FirstBarIndex() const; ///< Of the measures; the largest number without any.
    int LastBarIndex() const;  ///< -1 without any.
    /// Returns the earliest measure of the staff; for -1, of the highest staff that has one. Null when there is none.
    CMeasure* FirstMeasure(int staffIndex = -1) const;

    void AddMeasureWithContents(CMeasure& measure);
    void CollectChunksFromItems();    ///< Each of them once.
    void CollectMeasuresFromChunks(); ///< Keeps its measures when no chunk stands in one.
    /// Widens the measures to all that lie between their outer staves and bars, staff by staff.
    void FillBlock(const CSystemManager& manager);
    void MarkObjects() const;
};

} // namespace vx
