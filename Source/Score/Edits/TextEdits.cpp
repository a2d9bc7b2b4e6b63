// Undoable edits of texts and rehearsal marks.

#include "Score/Edits/UndoTexts.h"
#include "Score/JumpWords.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MarkOperations.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Score.h"

#include <algorithm>

namespace vx {

// Returns null when the chunk made for this tag is not a text, so callers must check the result.
CTextChunk* CTextChunk::Insert(CEditTransaction& transaction, CMeasure& measure, int32_t position, RecordTag tag)
{
    return dynamic_cast<CTextChunk*>(InsertChunk(transaction, measure, tag, position));
}

void CTextChunk::SetTextDataWithUndo(CEditTransaction& transaction, const TextData& newText)
{
    const EditLevel level(transaction, undo::ChangeText);
    transaction.Run<COpTextChangeData>(*this, newText);
}

void CTextChunk::SetStyleWithUndo(CEditTransaction& transaction, int32_t styleIndex)
{
    // An unchanged index records no operation. ChangeTextStylesWithUndo relies on this, as it
    // calls here for every text of the score.
    if (styleIndex == text.styleIndex)
        return;
    // The style is part of the text data, so a changed copy goes through the same operation as new
    // words do.
    TextData restyled = text;
    restyled.styleIndex = styleIndex;
    SetTextDataWithUndo(transaction, restyled);
}

bool CTextChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::DeleteText);
    CJumpChunk* jump = FindJumpOf(*this); // Nobody would see why the music goes back.
    // This text still counts among the words here, so a size of 1 means that it is the last one.
    // The jump must therefore go first; with two words left, it stays.
    if (jump != nullptr && FindWordsOf(*jump).size() == 1)
        jump->DeleteWithUndo(transaction);
    return CMeasureSimplePosChunk::DeleteWithUndo(transaction);
}

void CTextChunk::SettleOnStaff(CEditTransaction& transaction)
{
    const int32_t from = GetPitch() & HeightFlags;
    const bool isAbove = from == HeightFromStaffAbove, isBelow = from == HeightFromStaffBelow;
    CMeasure* other = isAbove   ? GetMeasure()->GetPrevShownStaffMeasure()
                      : isBelow ? GetMeasure()->GetNextShownStaffMeasure()
                                : nullptr;
    // Only the origin is exchanged: the offset was already counted from the other staff, so the
    // text keeps its place on the page.
    const int32_t height = GetPitch() - from + HeightFromOwnStaff;
    // The text moves only if it stands beyond the far side of the other staff, over its top or
    // under its bottom. Between the two staves it stays with its own.
    if (other == nullptr || (isAbove ? height <= ExtentOfLines(*other).top : height >= ExtentOfLines(*other).bottom))
        return;
    ChangeMeasure(transaction, *other);
    SetPitchWithUndo(transaction, height);
}

void CScore::ChangeTextStylesWithUndo(CEditTransaction& transaction, const CETextStyleMgr& styles,
                                      const std::vector<int>& newIndices, int styleOfSelection)
{
    const EditLevel level(transaction, undo::ChangeTextStyles);
    transaction.Run<COpScoreTextStylesChange>(*this, styles);
    ScoreObjectList objects;
    CollectInto(objects);
    for (CScoreObject* object : objects) {
        if (object->tag != tags::Text)
            continue;
        auto& text = static_cast<CTextChunk&>(*object);
        // Selected texts take the chosen style whatever they had before; the others follow their
        // old index to its new place.
        text.SetStyleWithUndo(transaction, text.IsSelected() ? styleOfSelection
                                                             : FindNewStyle(text.GetTextData().styleIndex, newIndices));
    }
}

} // namespace vx
