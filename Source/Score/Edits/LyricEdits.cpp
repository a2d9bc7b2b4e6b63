// Undoable edits of what is sung at a vertical event.

#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>

namespace vx {

// Gaps are not counted: with the first verse empty and the second one filled, the result is 1.
int CVerticalEventChunk::CountLyricLines() const
{
    return static_cast<int>(std::count_if(GetLyrics().begin(), GetLyrics().end(),
                                          [](const LyricSyllable& syllable) { return !syllable.IsEmpty(); }));
}

bool CVerticalEventChunk::SetLyricWithUndo(CEditTransaction& transaction, int line, const LyricSyllable& syllable)
{
    // Emptying a line is allowed beyond MostVerses too; only a syllable with content is refused
    // there.
    if (line < 0 || (line >= MostVerses && !syllable.IsEmpty()))
        return false;
    const EditLevel level(transaction, undo::SetLyric);
    return transaction.Run<COpVeLyric>(*this, line, syllable);
}

bool CVerticalEventChunk::SetLyricTextWithUndo(CEditTransaction& transaction, int line, const CString& text,
                                               char separator)
{
    LyricSyllable syllable;
    syllable.text = text;
    syllable.separator = separator;
    return SetLyricWithUndo(transaction, line, syllable);
}

bool CVerticalEventChunk::InsertLyricLine(CEditTransaction& transaction, int line)
{
    const int count = static_cast<int>(GetLyrics().size());
    if (line < 0 || (line < count && count >= MostVerses))
        return false;
    const EditLevel level(transaction, undo::SetLyric);
    for (int verse = count; verse >= line && line < count; --verse)
        SetLyricWithUndo(transaction, verse, verse == line ? LyricSyllable() : GetLyric(verse - 1));
    return true;
}

void CVerticalEventChunk::DeleteLyricLine(CEditTransaction& transaction, int line)
{
    const EditLevel level(transaction, undo::SetLyric);
    // The lines behind move up by one, front to back. The size is read anew on each pass, as the
    // edits may change it. A negative line changes nothing.
    for (int verse = line; verse >= 0 && verse < static_cast<int>(GetLyrics().size()); ++verse)
        SetLyricWithUndo(transaction, verse, GetLyric(verse + 1));
}

bool StaffLine::InsertLyricLineWithUndo(CEditTransaction& transaction, int verse)
{
    // The limit is tested for the whole staff line before the first event changes. A refusal by a
    // single event would go unnoticed below, and its verses would no longer match those of the
    // others.
    if (verse < 0 || MaxLyricLineCount() >= CVerticalEventChunk::MostVerses)
        return false;
    const EditLevel level(transaction, undo::SetLyric);
    for (const CMeasure* measure : measures) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
            event->InsertLyricLine(transaction, verse);
    }
    return true;
}

void StaffLine::DeleteLyricLineWithUndo(CEditTransaction& transaction, int verse)
{
    const EditLevel level(transaction, undo::SetLyric);
    for (const CMeasure* measure : measures) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
            event->DeleteLyricLine(transaction, verse);
    }
}

} // namespace vx
