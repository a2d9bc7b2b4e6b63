// How a measure is stored, loaded and marked for a copy.

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

/// Of the number that says which staff lines are hidden. No staff has more lines, so the bits above them, which all
/// versions have kept and none has looked at, tell which music is doubtful.
static constexpr uint32_t LineBits = (1U << CMeasure::MostLines) - 1;

// Reads the fields in the order in which Write puts them; a field that is added needs its own
// version check here, or older files are misread from that place on. Ids are only noted as links,
// because the objects they name may not have been read yet.
void CMeasure::ReadBody(CEnfInStream& stream)
{
    const uint16_t version = stream.GetVersion();
    SetLink(OwnerLink, stream.Read<int32_t>());
    stream.Read<int32_t>(); // the staff: the bar's measures stand in the order of the staves
    SetLink(KeySignatureId, stream.Read<int32_t>());
    SetParam(SpaceAbove, stream.Read<int32_t>());
    SetParam(SpaceBelow, stream.Read<int32_t>());
    SetParam(LineSpacing, stream.Read<uint16_t>());
    if (version >= 518)
        SetParam(BasePosition, stream.Read<int32_t>());
    if (version >= 576) {
        SetParam(BottomLinePosition, stream.Read<int32_t>());
        SetParam(LineCount, stream.Read<int32_t>());
    }
    if (version >= 580) {
        // One number holds two things: the low MostLines bits are the hidden lines, and the rest
        // is shifted down into doubt. Write joins them again with the same shift.
        const auto lines = stream.Read<uint32_t>();
        SetParam(HiddenLines, static_cast<int32_t>(lines & LineBits));
        doubt = lines >> MostLines;
    }
    recogRect.Read(stream);
    visible = stream.Read<bool>();
    repeatLast = stream.Read<bool>();
    SetLinks(ChunkIds, stream.ReadIntArray());
}

void CMeasure::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t chunkId : GetLinks(ChunkIds)) {
        // Take returns null for a chunk that names another owner, has another class or was taken
        // before, so an id that is listed twice adds its chunk once.
        if (auto chunk = loaded.Take<CMeasureChunk>(chunkId, *this)) {
            chunk->SetMeasure(this);
            CountChunk(*chunk, 1);
            chunks.push_back(std::move(chunk));
        }
    }
    SortChunks();
    // A key signature belongs to one staff.
    std::shared_ptr<CKeySignatureChunk> signature = loaded.Share<CKeySignatureChunk>(GetLink(KeySignatureId));
    // Measures can share one signature, and the first that uses it settles the staff. One that
    // comes later from another staff goes without it. The staff pointers must be set before this
    // runs, since they are compared here.
    const CMeasure* user = signature == nullptr ? nullptr : signature->GetFirstMeasure();
    if (signature != nullptr && (user == nullptr || user->staff == staff))
        SetKeySignature(std::move(signature));
}

void CMeasure::Write(CEnfOutStream& stream, bool markedOnly) const
{
    // The ids in the record and the records that follow it come from this one list, so a copy
    // names no chunk that it leaves out.
    const std::vector<const CMeasureChunk*> written = GetWrittenChunks(markedOnly);

    stream.BeginRecord(tag, GetId());
    stream.Write<int32_t>(bar->GetId());
    stream.Write<int32_t>(staff->GetId());
    // Measures in which the signature merely goes on write 0, for which Share finds nothing.
    stream.Write<int32_t>(BeginsKeySignature() ? keySignature->GetId() : 0);
    stream.Write<int32_t>(params[SpaceAbove]);
    stream.Write<int32_t>(params[SpaceBelow]);
    stream.Write<uint16_t>(params[LineSpacing]);
    stream.Write<int32_t>(params[BasePosition]);
    stream.Write<int32_t>(params[BottomLinePosition]);
    stream.Write<int32_t>(params[LineCount]);
    stream.Write<uint32_t>((static_cast<uint32_t>(params[HiddenLines]) & LineBits) | doubt << MostLines);
    recogRect.Write(stream);
    stream.Write<bool>(visible);
    stream.Write<bool>(repeatLast);
    stream.WriteCount(written.size());
    for (const CMeasureChunk* chunk : written)
        stream.Write<int32_t>(chunk->GetId());
    stream.EndRecord();

    // The chunks are records of their own, so they have to wait until the measure's record is
    // closed.
    for (const CMeasureChunk* chunk : written)
        chunk->Write(stream, markedOnly);
    // In a copy, an unmarked signature leaves its id in the measure without a record behind it.
    // The link then leads nowhere, and ResolveLinks sets no signature.
    if (BeginsKeySignature() && (!markedOnly || keySignature->IsMarked()))
        keySignature->Write(stream, markedOnly);
}

std::vector<const CMeasureChunk*> CMeasure::GetWrittenChunks(bool markedOnly) const
{
    // A copy always has the clef that it begins with, and never the texts for MIDI.
    std::vector<const CMeasureChunk*> written;
    // The start clef may stand in an earlier measure, which then is the one that has it among its
    // chunks.
    const bool ownsStartClef = startClef != nullptr && startClef->GetMeasure() == this;
    if (markedOnly && ownsStartClef)
        written.push_back(startClef);
    for (const auto& chunk : chunks) {
        // The start clef is left out here because a copy already has it from above, marked or not;
        // otherwise its id would be listed twice.
        if (!markedOnly || (chunk->IsMarked() && chunk.get() != startClef && chunk->tag != tags::MetaEvent))
            written.push_back(chunk.get());
    }
    return written;
}

void CMeasure::SetMarked(bool on)
{
    marked = on;
    for (const auto& chunk : chunks)
        chunk->SetMarked(on && chunk->tag != tags::MetaEvent);
    if (keySignature != nullptr)
        keySignature->SetMarked(on);
}

bool CMeasure::UpdateMarked()
{
    // The measure is marked when it is selected itself or when something in it is. The loop does
    // not stop at the first marked chunk, because each one has to update its own mark.
    marked = measureSelected;
    const auto update = [this](CChunk& chunk) {
        if (measureSelected)
            chunk.SetMarked(true);
        else if (chunk.UpdateMarked())
            marked = true;
    };
    for (const auto& chunk : chunks) {
        if (chunk->tag == tags::MetaEvent)
            chunk->SetMarked(false);
        else
            update(*chunk);
    }
    if (keySignature != nullptr)
        update(*keySignature);
    return marked;
}

void CMeasure::MarkVoices(const std::vector<int>& voices, bool clearOthers)
{
    for (const auto& chunk : chunks) {
        const auto* marker = dynamic_cast<const CLongChunkEnd*>(chunk.get());
        if (chunk->tag == tags::VerticalEvent)
            static_cast<CVerticalEventChunk&>(*chunk).MarkVoices(voices, clearOthers);
        else if (marker != nullptr && marker->GetData() != nullptr)
            marker->GetData()->MarkIfVoiceIn(voices);
        else // MIDI events, such as the volume that the mixer has set, may be those of one voice.
            chunk->SetMarked(chunk->GetVoice() < 0 || std::count(voices.begin(), voices.end(), chunk->GetVoice()) > 0);
    }
    if (keySignature != nullptr)
        keySignature->SetMarked(true);
}

void CMeasure::CollectInto(ScoreObjectList& list)
{
    for (const auto& chunk : chunks)
        chunk->CollectInto(list);
    // Asking where the signature begins keeps one that several measures share from being listed by
    // each of them.
    if (BeginsKeySignature())
        keySignature->CollectInto(list);
}

} // namespace vx
