#pragma once

#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Operations/PlaceOperation.h"

namespace vx {

/// A fret number on a tablature stem. Its string and its fret are values of the note, see COpNoteParam.
struct TabNotePlace
{
    using Object = CTabulatureNoteChunk;

    ScoreIdPath stem;
    int32_t id;

    static TabNotePlace Of(const CTabulatureNoteChunk& note);
    bool Create(CScore& score) const;
    bool Restore(CScore& score, LoadedObjects& loaded) const;
    bool Remove(CScore& score, CEnfOutStream& kept) const;
};
using COpTabNoteIns = InsertOperation<TabNotePlace>;
using COpTabNoteDel = DeleteOperation<TabNotePlace>;

} // namespace vx
