#pragma once

/// The two staves of a keyboard share their dynamics: what is written on one of them has a hidden twin on the other.
namespace vx {

class CChunk;
class CDynaSymbolChunk;
class CEditTransaction;
class CLongChunkData;
class CMeasure;
class CMeasureChunk;
class CRelativeDynamicChunkData;
class CScore;
class CScoreObject;

/// Returns the measure of the other hand in the same bar, or null. The two staves under a brace are the hands of one
/// player, whatever their clefs, unless they have different instruments. Of more staves, those two are where a bass
/// clef comes below another one.
CMeasure* FindGrandStaffPartner(const CMeasure& measure);

/// Returns the measure of the other hand for a mark that stands between the two staves, and so concerns both; else
/// null.
CMeasure* FindOtherHandOf(const CDynaSymbolChunk& mark);
/// Only such a mark gets a twin.
void ShareDynamicWithPartner(CEditTransaction& transaction, const CDynaSymbolChunk& mark);
void ShareSpannerWithPartner(CEditTransaction& transaction, const CRelativeDynamicChunkData& hairpinOrWord);

// These return the twin on another staff under a brace, or null.
CDynaSymbolChunk* FindLinkedDynamic(const CDynaSymbolChunk& mark);
CRelativeDynamicChunkData* FindLinkedSpanner(const CRelativeDynamicChunkData& hairpinOrWord);
/// For a hidden mark, or an end of a hidden hairpin or word: returns what the other hand shows in its place, or null.
const CMeasureChunk* FindShownTwin(const CMeasureChunk& markOrEnd);
bool StandTogether(const CDynaSymbolChunk& mark, const CDynaSymbolChunk& twin); ///< And so begin to hold together.

bool SharesDynamics(const CScore& score); ///< Unless the user wants each staff to have its own.
/// Returns the mark or the spanner on the other staff that shares this one. Null when there is none, or when the staves
/// of the score do not share them.
CScoreObject* FindSharedTwin(const CScore& score, const CChunk& markOrPiece);
void DeleteSharedTwin(CEditTransaction& transaction, const CScore& score, const CChunk& markOrPiece);

/// For a measure that goes with its staff: what it has shown for the other hand as well is shown there from now on.
void HandOverSharedDynamics(CEditTransaction& transaction, const CMeasure& going);

/// Keeps the hidden twin of a mark or of a spanner with it:
///
///     const HiddenTwin twin(piece);
///     piece.DragTo(...);           // by which the piece may go
///     twin.Follow(transaction);
class HiddenTwin
{
public:
    /// Also knows the shown one of a hidden one. Two that the user sees are not taken for each other's twins.
    explicit HiddenTwin(const CChunk& markOrPiece);
    void Follow(CEditTransaction& transaction) const;
    void Delete(CEditTransaction& transaction) const;
    void Show(CEditTransaction& transaction) const;

private:
    CDynaSymbolChunk* mark = nullptr;
    CDynaSymbolChunk* twinOfMark = nullptr;
    CRelativeDynamicChunkData* spanner = nullptr;
    CRelativeDynamicChunkData* twinOfSpanner = nullptr;
};

} // namespace vx
