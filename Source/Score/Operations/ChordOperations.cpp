/*
 * Reorders the voices of an event, puts stems and rests into voices and heads onto stems, and
 * hands heads from one stem to another. Owners are found by path in each call, and the checks come
 * before the first change, so that a failed call alters nothing. Restore takes an object out of
 * what was loaded and attaches it to its owner after Bind and Finish, and Remove writes the record
 * before it detaches.
 */
#include "Score/Operations/ChordOperations.h"

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"

#include <algorithm>

namespace vx {

// Events

bool COpVeReorderVoices::Execute()
{
    auto* found = event.Find<CVerticalEventChunk>(*score);
    // The order must name each voice once. With a duplicate, such as 0, 0, 1, one voice would be
    // lost and the inverse would have a gap.
    if (found == nullptr || !std::is_permutation(order.begin(), order.end(), UnchangedVoiceOrder.begin()))
        return false;
    found->ReorderVoices(order);
    return true;
}

std::unique_ptr<CAtomOperation> COpVeReorderVoices::CreateInverse() const
{
    VoiceOrder back;
    // Inverts the permutation by swapping index and value. If order begins 2, 0, 1, then back[2] =
    // 0, back[0] = 1 and back[1] = 2, so back begins 1, 2, 0.
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
        back[order[voice]] = voice;
    return std::make_unique<COpVeReorderVoices>(event, back);
}

// Stems and rests

StemPlace StemPlace::Of(const CDurationChunk& chunk)
{
    return {ScoreIdPath::To(*chunk.GetVerticalEvent()), chunk.GetVoice(), chunk.tag, chunk.GetDurationCode(),
            chunk.GetId()};
}

bool StemPlace::Create(CScore& score) const
{
    auto* owner = event.Find<CVerticalEventChunk>(score);
    // A voice holds one stem or rest, so a taken voice is refused before anything is made.
    if (owner == nullptr || !owner->IsVoiceFree(voice))
        return false;
    std::unique_ptr<CDurationChunk> chunk;
    if (tag == tags::Stem) {
        auto stem = std::make_unique<CStemChunk>(id, durationCode);
        // Only a new stem starts with the marks from the settings. A restored one comes from its
        // record and does not pass here.
        stem->SetArticulations(StemArticulations::FromSettings());
        chunk = std::move(stem);
    }
    else if (tag == tags::Rest) {
        chunk = std::make_unique<CRestChunk>(id, durationCode);
    }
    else if (tag == tags::TabulatureStem) {
        chunk = std::make_unique<CTabulatureStemChunk>(id, durationCode);
    }
    else {
        return false;
    }
    // The layout order counts from 1 while voices count from 0, so voice 0 gets 1.
    chunk->SetLayoutOrder(static_cast<uint8_t>(voice + 1));
    owner->AttachDurationChunk(std::move(chunk), voice);
    return true;
}

bool StemPlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* owner = event.Find<CVerticalEventChunk>(score);
    // Tested before Take, so that a taken voice leaves the loaded object where it is.
    if (owner == nullptr || !owner->IsVoiceFree(voice))
        return false;
    std::unique_ptr<CDurationChunk> chunk = loaded.Take<CDurationChunk>(id, *owner);
    if (chunk == nullptr)
        return false;
    loaded.Bind();
    loaded.Finish();
    owner->AttachDurationChunk(std::move(chunk), voice);
    return true;
}

bool StemPlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    auto* owner = event.Find<CVerticalEventChunk>(score);
    const CDurationChunk* chunk = owner == nullptr ? nullptr : owner->GetVoiceChunk(voice);
    // The voice may hold another stem or rest by now. The id keeps that one from being deleted in
    // its place.
    if (chunk == nullptr || chunk->GetId() != id)
        return false;
    chunk->Write(kept, false);
    owner->DetachDurationChunk(voice);
    return true;
}

// Notes

namespace {

// Accepts a null stem, so that callers need only one test for a missing stem and a missing note.
// The cast is unchecked: the id must be that of a note.
CNoteChunk* FindNote(const CStemChunk* stem, int32_t id)
{
    return stem == nullptr ? nullptr : static_cast<CNoteChunk*>(stem->FindChild(id));
}

} // namespace

NotePlace NotePlace::Of(const CNoteChunk& note)
{
    return {ScoreIdPath::To(*note.GetStem()), note.GetId(), note.GetPosition()};
}

bool NotePlace::Create(CScore& score) const
{
    auto* owner = stem.Find<CStemChunk>(score);
    if (owner == nullptr)
        return false;
    owner->AddNote(std::make_unique<CNoteChunk>(id, position));
    return true;
}

bool NotePlace::Restore(CScore& score, LoadedObjects& loaded) const
{
    auto* owner = stem.Find<CStemChunk>(score);
    std::unique_ptr<CNoteChunk> note = owner == nullptr ? nullptr : loaded.Take<CNoteChunk>(id, *owner);
    if (note == nullptr)
        return false;
    loaded.Bind();
    loaded.Finish();
    owner->AddNote(std::move(note));
    return true;
}

bool NotePlace::Remove(CScore& score, CEnfOutStream& kept) const
{
    auto* owner = stem.Find<CStemChunk>(score);
    CNoteChunk* note = FindNote(owner, id);
    if (note == nullptr)
        return false;
    note->Write(kept, false);
    // RemoveNote hands the note back, and as nobody takes it here, it is deleted. Its record has
    // to be written before.
    owner->RemoveNote(*note);
    return true;
}

// Works for one pair of stem and note classes. Both stems and the note are found before the note
// is taken off, so it cannot end up without a stem.
template <class Stem, class Note>
static bool HandNoteOver(CScore& score, int32_t noteId, const ScoreIdPath& from, const ScoreIdPath& to)
{
    auto* source = from.Find<Stem>(score);
    auto* target = to.Find<Stem>(score);
    auto* note = source == nullptr ? nullptr : static_cast<Note*>(source->FindChild(noteId));
    if (note == nullptr || target == nullptr)
        return false;
    // Ownership passes straight from one stem to the other. It stays the same object with the same
    // id, which lets the inverse find it on the target.
    target->AddNote(source->RemoveNote(*note));
    return true;
}

bool COpNoteHeadChgStem::Execute()
{
    // The types of the stems decide which pair fits. A failed first try has changed nothing, so
    // the second starts from the same state.
    return HandNoteOver<CStemChunk, CNoteChunk>(*score, noteId, from, to) ||
           HandNoteOver<CTabulatureStemChunk, CTabulatureNoteChunk>(*score, noteId, from, to);
}

std::unique_ptr<CAtomOperation> COpNoteHeadChgStem::CreateInverse() const
{
    return std::make_unique<COpNoteHeadChgStem>(noteId, to, from);
}

} // namespace vx
