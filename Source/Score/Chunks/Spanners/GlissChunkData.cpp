/*
 * Links a slide to its two notes and keeps both sides of each link in step: the pointer here and
 * the outgoing or incoming pointer in the note. Editing goes through AssociateChunk, which checks
 * a note before AddNote puts it in the first free place. Loading goes from ReadBody through
 * ResolveLinks to AfterLoad, which removes a slide that did not get both notes.
 */
#include "Score/Chunks/Spanners/GlissChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Staff.h"

namespace vx {

CGlissChunkData::~CGlissChunkData()
{
    // The notes are not owned, so they must forget this slide before it goes.
    if (startNote != nullptr)
        startNote->SetOutgoingGlissando(nullptr);
    if (endNote != nullptr)
        endNote->SetIncomingGlissando(nullptr);
}

void CGlissChunkData::AddNote(CNoteChunk& note)
{
    // The order of the calls decides the roles. After the start note was removed, the next note
    // added becomes the start again, even if an end is there.
    if (startNote == nullptr) {
        startNote = &note;
        note.SetOutgoingGlissando(this);
    }
    else if (endNote == nullptr) {
        endNote = &note;
        note.SetIncomingGlissando(this);
    }
}

void CGlissChunkData::RemoveNote(CNoteChunk& note)
{
    if (startNote == &note) {
        startNote = nullptr;
        note.SetOutgoingGlissando(nullptr);
    }
    if (endNote == &note) {
        endNote = nullptr;
        note.SetIncomingGlissando(nullptr);
    }
}

bool CGlissChunkData::AssociateChunk(CChunk& chunk)
{
    auto* note = dynamic_cast<CNoteChunk*>(&chunk);
    if (note == nullptr || note == startNote || note == endNote)
        return false;
    // Only the side that would be used must be free. A note that already ends one slide can
    // therefore begin another, so slides can follow each other in a chain.
    const bool fits = startNote == nullptr ? note->GetOutgoingGlissando() == nullptr
                                           : endNote == nullptr && note->GetIncomingGlissando() == nullptr;
    if (fits)
        AddNote(*note);
    return fits;
}

bool CGlissChunkData::DeassociateChunk(CChunk& note)
{
    const bool isOwn = &note == startNote || &note == endNote;
    // The cast needs no check of the type, because the chunk has just been found to be one of the
    // two notes.
    if (isOwn)
        RemoveNote(static_cast<CNoteChunk&>(note));
    return isOwn;
}

ScoreObjectList CGlissChunkData::GetAnchors() const { return {startNote, endNote}; }

bool CGlissChunkData::UpdateMarked()
{
    // One marked end is not enough: the stems of both notes must be marked.
    marked = IsComplete() && startNote->GetStem()->IsMarked() && endNote->GetStem()->IsMarked();
    return marked;
}

void CGlissChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    const int32_t startId = stream.Read<int32_t>();
    const int32_t endId = stream.Read<int32_t>();
    SetLinks(ChunkIds, {startId, endId});
}

void CGlissChunkData::ResolveLinks(LoadedObjects& loaded)
{
    auto* start = loaded.Find<CNoteChunk>(GetLinks(ChunkIds)[0]);
    auto* end = loaded.Find<CNoteChunk>(GetLinks(ChunkIds)[1]);
    // Both notes must exist, differ and be free on the side that is used. Otherwise a normal load
    // links neither of them, and AfterLoad finds the slide empty.
    const bool isSound = start != nullptr && end != nullptr && start != end &&
                         start->GetOutgoingGlissando() == nullptr && end->GetIncomingGlissando() == nullptr;
    // An undo takes whatever was found, so a slide may come back with one note.
    if (!isSound && !loaded.IsFromUndo())
        return;
    startNote = start;
    endNote = end;
    if (start != nullptr)
        start->SetOutgoingGlissando(this);
    if (end != nullptr)
        end->SetIncomingGlissando(this);
}

void CGlissChunkData::AfterLoad(ScoreObjectList& removed)
{
    if (startNote != nullptr && endNote != nullptr)
        return;
    removed.push_back(this);
    GetStaff()->RemoveLongChunkData(*this);
}

void CGlissChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    // Start before end, as ReadBody expects.
    stream.Write<int32_t>(IdOf(startNote));
    stream.Write<int32_t>(IdOf(endNote));
}

} // namespace vx
