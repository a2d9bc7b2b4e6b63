// Undoable edits of single kinds of spanners: dynamics, tempo changes, tremolos and pedal lines.

#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ValueOperation.h"

#include <utility>

namespace vx {

namespace {

using BeginAndEnd = std::pair<int32_t, int32_t>;

// Begin and end form one value, so a single operation carries both and neither can be set through
// it alone.
struct DynamicsRangeSetting : ScoreSetting<CRelativeDynamicChunkData, BeginAndEnd>
{
    Value Get(const Object& dynamic) const { return {dynamic.GetBeginPermill(), dynamic.GetEndPermill()}; }
    void Set(Object& dynamic, const Value& range) const { dynamic.SetPermills(range.first, range.second); }
};
using COpDynamicsBeginEndPermill = ValueOperation<DynamicsRangeSetting>;

// As with the dynamics, a caller that wants to move one end must also pass the current value of
// the other.
struct TempoRangeSetting : ScoreSetting<CAccelerandoChunkData, BeginAndEnd>
{
    Value Get(const Object& change) const { return {change.GetBeginValue(), change.GetEndValue()}; }
    void Set(Object& change, const Value& range) const { change.SetValues(range.first, range.second); }
};
using COpAccelBeginEndValues = ValueOperation<TempoRangeSetting>;

} // namespace

// Dynamics

void CRelativeDynamicChunkData::ChangePermillsWithUndo(CEditTransaction& transaction, int32_t begin, int32_t end)
{
    // The level is a named local, so it lives until the function returns and the operation below
    // runs inside it.
    const EditLevel level(transaction, undo::DynamicsProperties);
    transaction.Run<COpDynamicsBeginEndPermill>(*this, BeginAndEnd(begin, end));
}

// Copies what the base class copies, then both permills in one operation. It opens no level of its
// own, unlike ChangePermillsWithUndo.
void CRelativeDynamicChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CLongChunkData::CopyAttributesWithUndo(transaction, source);
    // The cast is unchecked, so the source must really be a relative dynamic although the
    // signature accepts any long chunk.
    const auto& model = static_cast<const CRelativeDynamicChunkData&>(source);
    transaction.Run<COpDynamicsBeginEndPermill>(*this, BeginAndEnd(model.beginPermill, model.endPermill));
}

// The attributes are copied in layers: general ones, then the permills, then Opening. The middle
// layer casts the source, so its precondition holds here too.
void CHairpinChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CRelativeDynamicChunkData::CopyAttributesWithUndo(transaction, source);
    ChangeProperty(transaction, Opening, source.GetProperty(Opening));
}

// Tempo changes

void CAccelerandoChunkData::ChangeValuesWithUndo(CEditTransaction& transaction, int32_t begin, int32_t end)
{
    const EditLevel level(transaction, undo::AccelerandoProperties);
    transaction.Run<COpAccelBeginEndValues>(*this, BeginAndEnd(begin, end));
}

void CAccelerandoChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CLongChunkData::CopyAttributesWithUndo(transaction, source);
    // Unchecked as well: the source must be a tempo change of this class.
    const auto& model = static_cast<const CAccelerandoChunkData&>(source);
    transaction.Run<COpAccelBeginEndValues>(*this, BeginAndEnd(model.beginValue, model.endValue));
}

// Tremolos

CLongTremoloChunkData* CLongTremoloChunkData::CreateWithUndo(CEditTransaction& transaction, CStemChunk& first,
                                                             CStemChunk& second)
{
    // A tremolo needs two different stems, neither of them in a tremolo already. Refusal comes
    // before any edit, so a null result means that nothing was created or associated.
    if (&first == &second || first.IsTremoloPart() || second.IsTremoloPart())
        return nullptr;
    // The staff is taken from the first stem alone.
    CLongChunkData* tremolo =
        CLongChunkData::CreateWithUndo(transaction, first.GetMeasure()->GetStaff(), tags::Tremolo);
    tremolo->AssociateWithUndo(transaction, first);
    tremolo->AssociateWithUndo(transaction, second);
    return static_cast<CLongTremoloChunkData*>(tremolo);
}

// Only Strokes is copied. Unlike the other overrides here, this one does not call the base
// version.
void CLongTremoloChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    ChangeProperty(transaction, Strokes, source.GetProperty(Strokes));
}

// Pedal lines

CLongPedalChunkData& CLongPedalChunkData::CreateWithUndo(CEditTransaction& transaction, Kind kind,
                                                         MeasurePosition first, MeasurePosition last)
{
    // The result is dereferenced at once, so this function has no failure value, unlike the
    // creation of a tremolo.
    auto& line = static_cast<CLongPedalChunkData&>(
        *CLongChunkData::CreateWithUndo(transaction, first.measure->GetStaff(), tags::PedalLine, kind));
    // The line gets a step at each end, which makes the two that DeleteWithUndo takes as its
    // threshold.
    line.InsertStepWithUndo(transaction, first);
    line.InsertStepWithUndo(transaction, last);
    return line;
}

CLongPedalStepChunk& CLongPedalChunkData::InsertStepWithUndo(CEditTransaction& transaction, MeasurePosition place)
{
    return static_cast<CLongPedalStepChunk&>(*CreateMarkerWithUndo(transaction, tags::PedalStep, place));
}

void CLongPedalChunkData::CopyAttributesWithUndo(CEditTransaction& transaction, const CLongChunkData& source)
{
    CLongChunkData::CopyAttributesWithUndo(transaction, source);
    // Read through the general property interface, so the source needs no cast.
    ChangeProperty(transaction, HookHeight, source.GetProperty(HookHeight));
}

// A step is detached from its line first only if at least two others remain. Of three steps, 3 > 2
// holds and the line keeps two. With two steps the test fails, and the step is still associated
// when the base class deletes it. A step without a line goes straight to the base class.
bool CLongPedalStepChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    if (GetLine() != nullptr && GetLine()->GetSteps().size() > 2)
        GetLine()->DeassociateWithUndo(transaction, *this);
    return CLongChunkEnd::DeleteWithUndo(transaction);
}

} // namespace vx
