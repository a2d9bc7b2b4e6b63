/*
 * Adds, restores and removes one note of a tablature stem, which each change finds anew by its id
 * path, returning false when the stem is missing.
 */
#include "Score/Operations/TablatureOperations.h"

namespace vx {

TabNotePlace TabNotePlace::Of(const CTabulatureNoteChunk& note)
{
    return {ScoreIdPath::To(*note.GetStem()), note.GetId()};
}

bool TabNotePlace::Create(CScore& score) const
{
    auto* owner = stem.Find<CTabulatureStemChunk>(score);
    if (owner != nullptr)
        owner->AddNote(std::make_unique<CTabulatureNoteChunk>(id));
    return owner != nullptr;
}

bool TabNotePlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* owner = stem.Find<CTabulatureStemChunk>(score);
    auto note = owner == nullptr ? nullptr : loaded.Take<CTabulatureNoteChunk>(id, *owner);
    if (note == nullptr)
        return false;
    // Loading is completed while the note is still outside the stem; AddNote then takes over its
    // ownership.
    loaded.Bind();
    loaded.Finish();
    owner->AddNote(std::move(note));
    return true;
}

bool TabNotePlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    auto* owner = stem.Find<CTabulatureStemChunk>(score);
    auto* note = owner == nullptr ? nullptr : static_cast<CTabulatureNoteChunk*>(owner->FindChild(id));
    if (note == nullptr)
        return false;
    // The note is written while it still belongs to its stem, since RemoveNote takes it out.
    note->Write(kept, false);
    owner->RemoveNote(*note);
    return true;
}

} // namespace vx
