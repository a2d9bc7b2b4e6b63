// Undoable edits of dynamic marks, expressions and chord symbols.

#include "Score/Chunks/PasteAssociations.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"

#include <utility>

namespace vx {

namespace {

// Lets ValueOperation read and write the volume of a mark, so one generic operation serves for it.
struct DynamicVolumeSetting : ScoreSetting<CDynaSymbolChunk, int32_t>
{
    int32_t Get(const CDynaSymbolChunk& mark) const { return mark.GetVolume(); }
    void Set(CDynaSymbolChunk& mark, int32_t volume) const { mark.SetVolume(volume); }
};
using COpDynamicsSymbolVolume = ValueOperation<DynamicVolumeSetting>;

/// The chord with its appearance.
struct GuitarChordSetting : ScoreSetting<CGuitarChordChunk, std::pair<CGuitarChunkData, int32_t>>
{
    // Chord and appearance travel as one value, so a single operation changes both together.
    Value Get(const CGuitarChordChunk& symbol) const { return {symbol.GetChord(), symbol.GetAppearance()}; }
    void Set(CGuitarChordChunk& symbol, const Value& value) const { symbol.SetChord(value.first, value.second); }
};
using COpGuitarChordChunkChange = ValueOperation<GuitarChordSetting>;

} // namespace

// Dynamic marks

CDynaSymbolChunk& InsertDynamic(CEditTransaction& transaction, CMeasure& measure, int32_t kind, int32_t position)
{
    // The kind goes along with the insertion, so no second operation has to set it. The cast
    // relies on the tag making a chunk of this class.
    return static_cast<CDynaSymbolChunk&>(*InsertChunk(transaction, measure, tags::Dynamic, position, kind));
}

void CDynaSymbolChunk::SetVolumeWithUndo(CEditTransaction& transaction, int32_t velocity)
{
    // The level lasts until the end of the scope, so the operation runs inside it.
    const EditLevel level(transaction, undo::DynamicSymbolProperties);
    transaction.Run<COpDynamicsSymbolVolume>(*this, velocity);
}

// The base class makes the copy, and the volume of this mark follows as a second operation.
CMeasureChunk* CDynaSymbolChunk::PasteInto(CEditTransaction& transaction, CMeasure& target, int32_t newPosition,
                                           CPasteAssociationsMap& pasted) const
{
    CMeasureChunk* copy = CSimpleMeasureChunk::PasteInto(transaction, target, newPosition, pasted);
    // Runs the operation directly instead of SetVolumeWithUndo, which would open a level named
    // after a change of properties in the midst of pasting.
    transaction.Run<COpDynamicsSymbolVolume>(static_cast<CDynaSymbolChunk&>(*copy), volume);
    return copy;
}

// Expressions

CExpressionChunk& InsertExpression(CEditTransaction& transaction, CMeasure& measure, int32_t position)
{
    return static_cast<CExpressionChunk&>(*InsertChunk(transaction, measure, tags::Expression, position));
}

// Does what the base class does, but inside a level that names the deletion of an expression. The
// result is that of the base class.
bool CExpressionChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteExpression);
    return CSimpleMeasureChunk::DeleteWithUndo(transaction);
}

// Chord symbols

CGuitarChordChunk& CGuitarChordChunk::Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position,
                                             const CGuitarChunkData& chord, int32_t appearance)
{
    // The symbol enters the bar first and gets its chord by a second operation, so both belong in
    // the caller's transaction.
    auto& symbol = static_cast<CGuitarChordChunk&>(*InsertChunk(transaction, measure, tags::GuitarChord, position));
    symbol.ChangeWithUndo(transaction, chord, appearance);
    return symbol;
}

// Opens no level of its own, so Insert and PasteInto can use it as a part of their own work.
void CGuitarChordChunk::ChangeWithUndo(CEditTransaction& transaction, const CGuitarChunkData& newChord,
                                       int32_t newAppearance)
{
    transaction.Run<COpGuitarChordChunkChange>(*this, std::pair(newChord, newAppearance));
}

// Builds the copy through Insert, not through the base class, so whatever else a copy needs has to
// be carried over here: the association, the pitch and the hidden state.
CMeasureChunk* CGuitarChordChunk::PasteInto(CEditTransaction& transaction, CMeasure& target, int32_t newPosition,
                                            CPasteAssociationsMap& pasted) const
{
    CGuitarChordChunk& copy = Insert(transaction, target, newPosition, chord, appearance);
    // Records the copy under the id of the original, so that whoever holds the map can get from
    // one to the other.
    pasted.AddAssociation(GetId(), copy);
    copy.SetPitchWithUndo(transaction, GetPitch());
    // Insert is not told about hiding, so a hidden original needs this further step, and a visible
    // one adds no operation.
    if (IsHidden())
        copy.SetHiddenWithUndo(transaction, true);
    return &copy;
}

bool CGuitarChordChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteGuitarChord);
    return CMeasureSimplePosChunk::DeleteWithUndo(transaction);
}

} // namespace vx
